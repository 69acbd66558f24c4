import type { Case, EngineName, Model, Network } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import type { NetworkDiagnostics, NodeResult } from '../../../common/document/resultTypes';
import { entryIndex } from '../cases/observationIndex';
import { type Bases, basesIn, exactPartOf, fitsBasis, isSampledBasis } from './basis';
import { contentDigest } from './networkDigest';
import { basesOfResults, resultsByNetwork } from './resultBases';

/** What a run told of the figures of one network. */
type ToldOfOne = Pick<Case, 'sharpen' | 'runStopReason'>;

/** What a run told of all figures of the case together. */
type ToldOfAll = Pick<Case, 'precisionReport' | 'precisionTable' | 'modelCouldBuyTotal'>;

/** A network's results that a case does not show at present. */
export interface RememberedResults extends ToldOfOne {
  basis: string;
  /** Stands for the network itself, whatever it reads and the case sets. */
  content: string;
  results: NodeResult[];
  diagnostics?: NetworkDiagnostics;
  engine?: EngineName;
  ess?: number;
  /** It is true only beside the figures of the other networks that it speaks of. */
  ofAll?: { told: ToldOfAll; bases: Record<string, string> };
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
  const newer = new Map<string, readonly RememberedResults[]>();
  const changed = new Set<string>();
  const networks = new Set(Object.keys(now));
  const gone = new Set([...own.keys()].filter((id) => !networks.has(id)));
  const back: [string, RememberedResults][] = [];
  const kept: Record<string, string> = Object.create(null);

  for (const network of model.networks) {
    const { id } = network;
    const isHeld = own.has(id);
    let basis = entryOf(each.bases, id) ?? entryOf(bases, id);
    // Only what was current before can stay so.
    if (sameFigures && then && entryOf(was?.bases, id) === basis && fitsBasis(basis, entryOf(then, id)))
      basis = isSampledBasis(basis) ? now[id] : exactPartOf(now[id]);
    const stays = isHeld && !forgets && fitsBasis(basis, entryOf(now, id));
    if (stays) kept[id] = basis!;
    const networkBefore = networksBefore.get(id);
    const last = was && networkBefore && basisOfResults(was, id);
    if (last !== undefined && last !== entryOf(kept, id)) {
      const results = resultsOf(was!, networkBefore!);
      remember(id, forgets ? { ...results, basis: '' } : results);
    }
    if (stays) continue;
    if (isHeld) {
      gone.add(id);
      const held = basisOfResults(each, id);
      if (held !== undefined && held !== last && !forgets) remember(id, resultsOf(each, network));
    }
    const found = forgets
      ? undefined
      : rememberedFor(id)?.find((one) => fitsBasis(one.basis, entryOf(now, id)));
    if (found) {
      back.push([id, found]);
      kept[id] = found.basis;
    }
    if (isHeld || (then && entryOf(then, id) && exactPartOf(then[id]) !== exactPartOf(now[id])))
      changed.add(id);
  }
  const memory = newer.size ? { ...known, ...Object.fromEntries(newer) } : known;
  return { each: withResults(each, kept, gone, back), known: memory, changed };

  function rememberedFor(id: string) {
    return newer.get(id) ?? entryOf(known, id);
  }

  function remember(id: string, results: RememberedResults) {
    const others = (rememberedFor(id) ?? []).filter(({ basis }) => basis !== results.basis);
    newer.set(id, [results, ...others].slice(0, MOST_KEPT));
  }
}

/** A result without a network, from an older file, belongs to every network that has the node. */
function withNamedNetworks(model: Model, each: Case): Case {
  if (!each.results?.some(({ network }) => !network)) return each;
  const own = entryIndex(each.results).tagged;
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
      const isKept = basisOfResults(each, network.id) !== undefined;
      return isKept ? [[network.id, resultsOf(each, network)] as const] : [];
    }),
  );
}

/** The basis of the results that the case shows of the network, if it has any. */
function basisOfResults(each: Case, networkId: string): string | undefined {
  return resultsByNetwork(each).has(networkId) ? entryOf(each.bases, networkId) : undefined;
}

function resultsOf(each: Case, network: Network): RememberedResults {
  const { engine, ess, diagnostics, sharpen, runStopReason, bases } = each;
  const told = toldOfAll(each);
  return {
    basis: entryOf(each.bases, network.id)!,
    content: contentDigest(network),
    results: resultsByNetwork(each).get(network.id)!,
    diagnostics: entryOf(diagnostics, network.id),
    engine,
    ess,
    ...(sharpen?.network === network.id && { sharpen }),
    ...(runStopReason?.network === network.id && { runStopReason }),
    ...(bases && Object.keys(told).length && { ofAll: { told, bases } }),
  };
}

function toldOfAll({ precisionReport, precisionTable, modelCouldBuyTotal }: Case): ToldOfAll {
  return {
    ...(precisionReport && { precisionReport }),
    ...(precisionTable && { precisionTable }),
    ...(modelCouldBuyTotal && { modelCouldBuyTotal }),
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
  const { arcStrengths, diagnostics = {}, engine, ess, ...others } = each;
  const { sharpen: _sharpen, runStopReason: _reason, ...besides } = others;
  const { precisionReport: _report, precisionTable: _table, modelCouldBuyTotal: _total, ...rest } = besides;
  const isLeft = [...resultsByNetwork(each).keys()].some((id) => !gone.has(id));
  const left = isLeft ? each.results!.filter(({ network }) => !gone.has(network!)) : [];
  const results = [...left, ...back.flatMap(([, one]) => one.results)];
  const told = Object.fromEntries([
    ...Object.entries(diagnostics).filter(([id]) => !gone.has(id)),
    ...back.flatMap(([id, one]) => (one.diagnostics ? [[id, one.diagnostics] as const] : [])),
  ]);
  /** It goes and comes with the figures. */
  const toldOfOne = <Key extends keyof ToldOfOne>(key: Key): ToldOfOne[Key] => {
    const { [key]: shown }: ToldOfOne = each;
    if (shown && !gone.has(shown.network ?? '')) return shown;
    const returning: ToldOfOne[] = back.map(([, one]) => one);
    return returning.find((one) => one[key])?.[key];
  };
  const sharpen = toldOfOne('sharpen');
  const runStopReason = toldOfOne('runStopReason');
  const returning = back.map(([, { ofAll }]) => ofAll).find((all) => all && sameEntries(all.bases, bases));
  // What is told of the whole case goes with the results that are left, else with those that came back.
  const by = isLeft ? { engine, ess } : back[0]?.[1];
  return {
    ...rest,
    ...(returning?.told ?? (!gone.size && toldOfAll(each))),
    results,
    bases,
    ...(by?.engine && { engine: by.engine }),
    ...(by?.ess !== undefined && { ess: by.ess }),
    ...(Object.keys(told).length && { diagnostics: told }),
    ...(sharpen && { sharpen }),
    ...(runStopReason && { runStopReason }),
  };
}

function sameEntries(a: Record<string, string>, b: Record<string, string>) {
  const keys = Object.keys(a);
  return keys.length === Object.keys(b).length && keys.every((key) => a[key] === b[key]);
}
