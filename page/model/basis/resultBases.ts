import type { Case, Model, Network } from '../../../common/document/documentTypes';
import {
  isDynamicNetwork,
  modelDefaultEngine,
  resolvedNetworkEngine,
} from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import type { DbnResult, DbnResultEntry, NodeResult } from '../../../common/document/resultTypes';
import { isComputed } from '../../../common/results/isComputed';
import { holdsWhatIsRead } from '../dynamic/valuesHeld';
import { basesIn, exactPartOf, fitsBasis, isSampledBasis } from './basis';

const NO_RESULTS: never[] = [];
const byNetwork = new WeakMap<NodeResult[], Map<string, NodeResult[]>>();

/** Network id → its results in the case. */
export function resultsByNetwork({
  results = NO_RESULTS,
}: Pick<Case, 'results'>): ReadonlyMap<string, NodeResult[]> {
  let found = byNetwork.get(results);
  if (found) return found;
  found = new Map();
  for (const result of results) {
    if (!result.network) continue;
    const own = found.get(result.network);
    if (own) own.push(result);
    else found.set(result.network, [result]);
  }
  byNetwork.set(results, found);
  return found;
}

/**
 * The bases under which results are kept that come from this model: `networkIds` are those that were calculated. What
 * read an outdated answer of a dynamic network gets one that fits nothing.
 */
export function basesOfResults(
  model: Model,
  each: Case,
  networkIds: Iterable<string>,
): Record<string, string> {
  const now = basesIn(model, each);
  const asked = new Set(networkIds);
  const sources = sourcesOf(model);
  const networks = new Map(model.networks.map((network) => [network.id, network]));
  const byDefault = modelDefaultEngine(model) === 'particle';
  const results = resultsByNetwork(each);
  const bases: Record<string, string> = Object.create(null);
  const keptBasisOf = (id: string) => {
    const network = networks.get(id);
    if (isDynamicNetwork(network)) return answerFor(network!, each.id)?.basis;
    return asked.has(id) ? bases[id] : entryOf(each.bases, id);
  };
  // Sources come before their readers.
  for (const id of Object.keys(now)) {
    if (!asked.has(id)) continue;
    const read = [...(sources.get(id) ?? [])].filter((source) => source !== id);
    const isOutdated = read.some((source) =>
      isDynamicNetwork(networks.get(source))
        ? !hasCurrentAnswer(model, networks.get(source)!, each)
        : keptBasisOf(source) === '',
    );
    if (isOutdated) {
      bases[id] = '';
      continue;
    }
    const ownEngine = resolvedNetworkEngine(model, networks.get(id), byDefault);
    const isSampled =
      (ownEngine === 'particle' && !isExact(each, id, results.get(id))) ||
      read.some((source) => isSampledBasis(keptBasisOf(source)));
    bases[id] = isSampled ? now[id] : exactPartOf(now[id]);
  }
  return bases;
}

function isExact({ diagnostics }: Case, networkId: string, results: NodeResult[] = NO_RESULTS) {
  const routes = entryOf(diagnostics, networkId)?.routing?.nodes;
  return results.every(
    ({ node, summaryStatistics }) => isComputed(summaryStatistics) || routes?.[node]?.unlawed,
  );
}

const NO_LINKS: never[] = [];
const sources = new WeakMap<object, Map<string, Set<string>>>();

/** Network id → the networks that it reads directly. */
function sourcesOf({ links = NO_LINKS }: Model) {
  let found = sources.get(links);
  if (found) return found;
  found = new Map();
  for (const { sourceNetwork, targetNetwork } of links)
    found.set(targetNetwork, (found.get(targetNetwork) ?? new Set()).add(sourceNetwork));
  sources.set(links, found);
  return found;
}

/** The answer of a dynamic network that counts in the case, current or not. */
export function answerFor(
  { dbnResult, dbnCaseResults }: Network,
  caseId: string,
): DbnResultEntry | undefined {
  return entryOf(dbnCaseResults, caseId) ?? dbnResult;
}

/** Whether the dynamic network needs no run for the case. */
export function hasCurrentAnswer(model: Model, network: Network, each: Case): boolean {
  const answer = answerFor(network, each.id);
  return (
    fitsBasis(answer?.basis, entryOf(basesIn(model, each), network.id)) &&
    holdsWhatIsRead(model, network.id, answer!.result)
  );
}

/** The basis under which an answer is kept: exact ones do not change with particles and seed. */
export function basisOfAnswer({ nodes = {} }: DbnResult, basis: string): string {
  const series = Object.values(nodes);
  const isExact = series.length && series.every(({ exact }) => [exact].flat().every((each) => each === true));
  return isExact ? exactPartOf(basis) : basis;
}
