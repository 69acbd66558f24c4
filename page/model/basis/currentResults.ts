import type { Case, EngineName, Model, Network } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import type { NetworkDiagnostics, NodeResult } from '../../../common/document/resultTypes';
import { type Bases, basesIn, exactPartOf, fitsBasis, isSampledBasis } from './basis';
import { entryOf } from './entryOf';
import { contentDigest } from './networkDigest';
import { basesOfResults, resultsByNetwork } from './resultBases';

/** A network's results that a case does not show at present. */
export interface RememberedResults {
  basis: string;
  /** Stands for the network itself, whatever it reads and the case sets. */
  content: string;
  results: NodeResult[];
  diagnostics?: NetworkDiagnostics;
  engine?: EngineName;
  ess?: number;
}

/** Case uid → network id → results, the last that were shown first. */
export type ResultMemory = Readonly<Record<string, Readonly<Record<string, readonly RememberedResults[]>>>>;

export interface Before {
  model: Model;
  memory: ResultMemory;
}

export interface ComparisonOptions {
  /** The edit changes no figure, only what things are called: what was current stays so. */
  sameFigures?: boolean;
  /** Results go although nothing that they rest on has changed, and do not come back. */
  forgets?: boolean;
}

export interface Comparison extends Before {
  /** Networks that have other figures than before, or none. */
  changed: ReadonlySet<string>;
}

const MOST_KEPT = 6;

/** By its uid a case is known when it has another name. */
export function memoryKey({ uid, id }: Pick<Case, 'uid' | 'id'>): string {
  return uid ?? id;
}

/**
 * The model with the results that are its own: outdated ones go and are remembered, and what is remembered comes back
 * where the model is again as it was then. Without a model before, none of it is compared with the new one.
 */
export function withOwnResults(
  model: Model,
  before: Partial<Before>,
  options: ComparisonOptions = {},
): Comparison {
  const { memory: known = {} } = before;
  const casesBefore = new Map(before.model?.dataSets.map((each) => [memoryKey(each), each]));
  const networksBefore = new Map(before.model?.networks.map((network) => [network.id, network]));
  const changed = new Set<string>();
  let memory = known;
  const dataSets = model.dataSets.map((each) => {
    const key = memoryKey(each);
    const was = casesBefore.get(key);
    const now = basesIn(model, each);
    const then = was && basesIn(before.model!, was);
    if (!options.forgets && then === now && was!.results === each.results && was!.bases === each.bases)
      return each;
    const remembered = entryOf(known, key);
    const compared = compareCase(model, each, { now, then, was, networksBefore, known: remembered }, options);
    for (const id of compared.changed) changed.add(id);
    if (compared.known !== remembered) memory = { ...memory, [key]: compared.known };
    return compared.each;
  });
  const isSame = dataSets.every((each, i) => each === model.dataSets[i]);
  return { model: isSame ? model : { ...model, dataSets }, memory, changed };
}

interface CaseBefore {
  now: Bases;
  then: Bases | undefined;
  was: Case | undefined;
  networksBefore: ReadonlyMap<string, Network>;
  known: ResultMemory[string] | undefined;
}

function compareCase(
  model: Model,
  given: Case,
  { now, then, was, networksBefore, known = {} }: CaseBefore,
  { sameFigures, forgets }: ComparisonOptions,
) {
  const each = withNamedNetworks(model, given);
  const own = resultsByNetwork(each);
  const unnamed = [...own.keys()].filter((id) => entryOf(each.bases, id) === undefined);
  const bases: Record<string, string> = unnamed.length ? basesOfResults(model, each, unnamed) : {};
  let memory = known;
  const changed = new Set<string>();
  const networks = new Set(Object.keys(now));
  const gone = new Set([...own.keys()].filter((id) => !networks.has(id)));
  const back: [string, RememberedResults][] = [];
  const kept: Record<string, string> = Object.create(null);

  for (const network of model.networks) {
    const { id } = network;
    const isHeld = own.has(id);
    let basis = entryOf(each.bases, id) ?? bases[id];
    // Only what was current before can stay so.
    if (sameFigures && then && entryOf(was?.bases, id) === basis && fitsBasis(basis, then[id]))
      basis = isSampledBasis(basis) ? now[id] : exactPartOf(now[id]);
    const stays = isHeld && !forgets && fitsBasis(basis, now[id]);
    if (stays) kept[id] = basis!;
    const last = was && resultsOf(was, networksBefore.get(id));
    if (last && last.basis !== kept[id]) remember(id, forgets ? { ...last, basis: '' } : last);
    if (stays) continue;
    if (isHeld) {
      gone.add(id);
      const held = resultsOf(each, network);
      if (held && held.basis !== last?.basis && !forgets) remember(id, held);
    }
    const found = forgets ? undefined : entryOf(memory, id)?.find((one) => fitsBasis(one.basis, now[id]));
    if (found) {
      back.push([id, found]);
      kept[id] = found.basis;
    }
    if (isHeld || (then?.[id] && exactPartOf(then[id]) !== exactPartOf(now[id]))) changed.add(id);
  }
  return { each: withResults(each, kept, gone, back), known: memory, changed };

  function remember(id: string, results: RememberedResults) {
    const others = (entryOf(memory, id) ?? []).filter(({ basis }) => basis !== results.basis);
    memory = { ...memory, [id]: [results, ...others].slice(0, MOST_KEPT) };
  }
}

/** A result without a network, from an older file, belongs to every network that has the node. */
function withNamedNetworks(model: Model, each: Case): Case {
  if (!each.results?.some(({ network }) => !network)) return each;
  const own = resultsByNetwork(each);
  const results = each.results.flatMap((result) =>
    result.network
      ? [result]
      : model.networks
          .filter(
            (network) =>
              !isDynamicNetwork(network) &&
              !own.get(network.id)?.has(result.node) &&
              network.nodes.some(({ id }) => id === result.node),
          )
          .map(({ id }) => ({ ...result, network: id })),
  );
  return { ...each, results };
}

/** Network id → the results that the case shows. */
export function rememberedOf({ networks }: Model, each: Case): Record<string, RememberedResults> {
  return Object.fromEntries(
    networks.flatMap((network) => {
      const own = resultsOf(each, network);
      return own ? [[network.id, own] as const] : [];
    }),
  );
}

function resultsOf(each: Case, network: Network | undefined): RememberedResults | undefined {
  const own = network && resultsByNetwork(each).get(network.id);
  const basis = network && entryOf(each.bases, network.id);
  if (!own || basis === undefined) return undefined;
  const { engine, ess, diagnostics } = each;
  return {
    basis,
    content: contentDigest(network),
    results: [...own.values()].map(({ entry }) => entry),
    diagnostics: entryOf(diagnostics, network.id),
    engine,
    ess,
  };
}

function withResults(
  each: Case,
  bases: Record<string, string>,
  gone: ReadonlySet<string>,
  back: [string, RememberedResults][],
): Case {
  const isSameBases = sameEntries(each.bases ?? {}, bases);
  if (!gone.size && !back.length) return isSameBases ? each : { ...each, bases };
  const { arcStrengths, diagnostics = {}, engine, ess, ...rest } = each;
  const stays = ({ network }: NodeResult) => !gone.has(network!);
  const results = [...(each.results ?? []).filter(stays), ...back.flatMap(([, one]) => one.results)];
  const told = Object.fromEntries([
    ...Object.entries(diagnostics).filter(([id]) => !gone.has(id)),
    ...back.flatMap(([id, one]) => (one.diagnostics ? [[id, one.diagnostics] as const] : [])),
  ]);
  // What is told of the whole case goes with the results that are left, else with those that came back.
  const isLeft = (each.results ?? []).some(stays);
  const by = isLeft ? { engine, ess } : back[0]?.[1];
  return {
    ...rest,
    results,
    bases,
    ...(by?.engine && { engine: by.engine }),
    ...(by?.ess !== undefined && { ess: by.ess }),
    ...(Object.keys(told).length && { diagnostics: told }),
  };
}

function sameEntries(a: Record<string, string>, b: Record<string, string>) {
  const keys = Object.keys(a);
  return keys.length === Object.keys(b).length && keys.every((key) => a[key] === b[key]);
}
