import type { Case, Model, Network, Node } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import type { GlmSpec, LearningConstruct } from '../../../common/document/learningTypes';
import type {
  NodeResult,
  RoutingNode,
  RoutingRecord,
  SummaryStatistics,
} from '../../../common/document/resultTypes';
import { coefficientId, regressionTerms } from '../../../common/learning/regressionTerms';
import { answerFor } from '../basis/resultBases';
import { networkById } from '../document/modelLookUps';
import { constructOfNetwork } from '../networks/constructLookups';
import { scaledTables } from '../tables/scaledTables';
import { isOnParticles } from './isOnParticles';

/**
 * "exact": computed, not sampled. "unverified": computed too, but no known law claims the shape: that of the node
 * itself (`own`) or of one it depends on (`root`, and `more` of them). `scaled`: the figure rests on tables that don't
 * add up to 1, among those of these nodes.
 */
export type FigureExactness =
  | { state: 'exact' | 'sampled'; scaled?: string[] }
  | { state: 'unverified'; own: boolean; missingLaw?: string; root?: UnclaimedNode; more?: number };

interface UnclaimedNode {
  id: string;
  name: string;
  /** When it lies in another network. */
  network?: string;
}

export function figureExactness(
  model: Model,
  dataSet: Case,
  networkId: string,
  nodeId: string,
  statistics: SummaryStatistics | null | undefined,
): FigureExactness {
  const recordOf = (id: string) => entryOf(dataSet.diagnostics, id)?.routing?.nodes ?? {};
  const entries = recordOf(networkId);
  const entry = entryOf(entries, nodeId);
  const network = networkById(model, networkId);
  if (statistics?.exact) return { state: 'exact' };
  if (!entry?.unlawed) {
    const scaled = statistics?.computed ? scaledFor(model, network).map(({ id, name }) => name || id) : [];
    return scaled.length ? { state: 'exact', scaled } : { state: 'sampled' };
  }
  const { missingLaw, unlawedRoot, unlawedRootNetwork } = entry;
  if (!entry.upstream) return { state: 'unverified', own: true, missingLaw };

  if (unlawedRoot) {
    const home = unlawedRootNetwork ? networkById(model, unlawedRootNetwork) : network;
    const rootEntry = recordOf(unlawedRootNetwork ?? networkId)[unlawedRoot];
    const root = {
      id: unlawedRoot,
      name: nodeName(home, unlawedRoot),
      ...(unlawedRootNetwork && { network: unlawedRootNetwork }),
    };
    return {
      state: 'unverified',
      own: false,
      root,
      more: 0,
      missingLaw: rootEntry?.missingLaw ?? missingLaw,
    };
  }
  const [first, ...others] = unclaimedAncestors(network, nodeId, entries);
  if (!first) return { state: 'unverified', own: false, missingLaw };
  return {
    state: 'unverified',
    own: false,
    root: { id: first, name: nodeName(network, first) },
    more: others.length,
    missingLaw: entries[first].missingLaw ?? missingLaw,
  };
}

/** The nodes above whose own shape no law claims, the nearest first. */
function unclaimedAncestors(
  network: Network | undefined,
  nodeId: string,
  entries: Record<string, RoutingNode>,
): string[] {
  const reached = new Set([nodeId]);
  // A set also goes through what is added to it on the way.
  for (const id of reached)
    for (const { parent, child } of network?.links ?? []) if (child === id) reached.add(parent);
  return [...reached].filter((id) => id !== nodeId && entryOf(entries, id)?.unlawed && !entries[id].upstream);
}

function nodeName(network: Network | undefined, nodeId: string) {
  return network?.nodes.find(({ id }) => id === nodeId)?.name || nodeId;
}

/** The nodes of the network whose tables were scaled, else those of others, which it may read. */
function scaledFor({ networks }: Model, network: Network | undefined): Node[] {
  const own = network ? scaledTables(network) : [];
  return own.length ? own : networks.flatMap(scaledTables);
}

export function isExactState({ state }: FigureExactness): boolean {
  return state !== 'sampled';
}

/** The tables that the calculation had to scale: a computed figure that rests on them is not called exact. */
export function scaledBelow(exactness: FigureExactness): string[] | undefined {
  return 'scaled' in exactness ? exactness.scaled : undefined;
}

export function exactMark(exactness: FigureExactness): string {
  return isExactState(exactness) && !scaledBelow(exactness) ? 'exact' : '';
}

export function exactTooltip(exactness: FigureExactness): string {
  if (!isExactState(exactness)) return '';
  const scaled = scaledBelow(exactness);
  const [word, note] = scaled ? ['Computed', ` ${scaledTablesText(scaled)}`] : ['Exact: computed', ''];
  return `${word}, not sampled - the same result on every run; each figure’s numerical error is in its tooltip.${note}`;
}

/** What is said of figures that rest on tables whose columns don't add up to 1. */
export function scaledTablesText(names: readonly string[]): string {
  const more = names.length > 3 ? ` and ${names.length - 3} more` : '';
  const list = names.slice(0, 3).join(', ') + more;
  return names.length > 1
    ? `The tables of ${list} do not add up to 1 and were scaled.`
    : `The table of ${list} does not add up to 1 and was scaled.`;
}

export function unverifiedExactText(exactness: FigureExactness): string | null {
  if (exactness.state !== 'unverified') return null;
  const { own, root, more, missingLaw } = exactness;
  const law = missingLaw ? ` (${missingLaw})` : '';
  if (own) return `exact - no law yet claims this shape${law}`;
  const words = root ? root.name + (more ? ` and ${more} more` : '') : 'a node it depends on';
  return `exact - no law yet claims the shape of ${words}${law}`;
}

/** What was sampled because its inputs were, one sentence for each node. */
export function estimatedInputsNotes(
  network: Network | undefined,
  routing: RoutingRecord | null | undefined,
): string[] {
  const names = (ids: string[] = []) => ids.map((id) => nodeName(network, id)).join(', ');
  return Object.entries(routing?.nodes ?? {})
    .filter(([, { kind }]) => kind === 'estimated-inputs')
    .map(([id, { estimatedInputs, estimatedThroughEvidence }]) => {
      const inputs = names(estimatedInputs);
      const why = estimatedThroughEvidence?.length
        ? `that shares its part with ${inputs || 'inputs'} (estimated from the particles), which reach it through the observations on ${names(estimatedThroughEvidence)}`
        : `over ${inputs || 'its inputs'}, which were estimated from the particles`;
      return `${nodeName(network, id)}: sampled - a junction tree ${why}`;
    });
}

interface ExactnessCounts {
  /** Null without results. */
  state: 'exact' | 'sampled' | 'partly' | null;
  exact: number;
  total: number;
  /** The sampled nodes as they are to be read. */
  sampled: string[];
  nSampled: number;
}

export function networkExactnessCounts(model: Model, dataSet: Case, networkId: string): ExactnessCounts {
  const results = dataSet.results.filter(({ network }) => network === networkId);
  const sampled = results.filter((result) => !isExactResult(model, dataSet, result));
  const exact = results.length - sampled.length;
  const state = sampled.length ? (exact ? 'partly' : 'sampled') : 'exact';
  return {
    state: results.length ? state : null,
    exact,
    total: results.length,
    sampled: sampledNames(model, networkId, sampled),
    nSampled: sampled.length,
  };
}

function isExactResult(model: Model, dataSet: Case, { network = '', node, summaryStatistics }: NodeResult) {
  return isExactState(figureExactness(model, dataSet, network, node, summaryStatistics));
}

/** Nodes that only serve a learning calculation are counted, not named. */
function sampledNames(model: Model, networkId: string, sampled: readonly NodeResult[]): string[] {
  const network = networkById(model, networkId);
  const construct = constructOfNetwork(model, networkId);
  const ids = sampled.map(({ node }) => node);
  const isWorking = (id: string) => !!entryOf(construct?.roles, id)?.working;
  const working = ids.filter(isWorking).length;
  const coefficients = coefficientNames(construct);
  return [
    ...ids.filter((id) => !isWorking(id)).map((id) => coefficients.get(id) ?? nodeName(network, id)),
    ...(working ? [`${working} per-row value${working > 1 ? 's' : ''}`] : []),
  ];
}

/** What a regression's nodes hold: "b_age" is "age's coefficient". */
function coefficientNames(construct: LearningConstruct | undefined): ReadonlyMap<string, string> {
  if (construct?.kind !== 'glm') return new Map();
  const { terms, equations } = regressionTerms(construct.spec as GlmSpec);
  return new Map(
    equations.flatMap((equation) =>
      terms.flatMap((term): [string, string][] => {
        if (term.kind === 'level') return [];
        const name = term.kind === 'intercept' ? 'the intercept' : `${term.name}'s coefficient`;
        const { category } = equation;
        return [[coefficientId(term, equation), category === undefined ? name : `${name} (${category})`]];
      }),
    ),
  );
}

/** How a network's exactness is told, depending on the place. */
interface ExactnessWording {
  /** Behind the network's name. */
  header: string;
  /** When there is nothing to recalculate. */
  upToDate: string;
  posterior: string;
}

export function exactnessWording(
  { state, exact, total, sampled }: ExactnessCounts,
  particles?: number | null,
): ExactnessWording {
  const upToDate = 'Calculated: nothing has changed since.';
  const count = particles ? `${particles.toLocaleString('en-GB')} particles` : '';
  const after = count && `, ${count}`;
  if (state === 'exact')
    return {
      header: 'exact',
      upToDate: 'Exact: the particle count does not change it - nothing to recalculate.',
      posterior: 'exact',
    };
  if (state === 'sampled')
    return { header: `sampled${after}`, upToDate, posterior: `sampled${count && ` (${count})`}` };
  if (state === null) return { header: '', upToDate, posterior: '' };
  const more = sampled.length > 3 ? ` and ${sampled.length - 3} more` : '';
  const names = sampled.slice(0, 3).join(', ') + more;
  const part = `${exact} of ${total} nodes`;
  return {
    header: `partly exact: ${part} (sampled: ${names}${after})`,
    upToDate,
    posterior: `partly exact (${part}; sampled: ${names}${after})`,
  };
}

/** How many nodes of dynamic networks were sampled in the case. */
export function sampledOverTime({ networks }: Model, { id }: Case): number {
  return networks
    .filter((network) => isDynamicNetwork(network) && !network.unrolledFrom)
    .flatMap((network) => Object.values(answerFor(network, id)?.result?.nodes ?? {}))
    .filter(({ sampled }) => sampled).length;
}

/** The results of the case, and those that a larger run would change; both with what was sampled over time. */
export function sampledResultCounts(model: Model, dataSet: Case): { results: number; sampled: number } {
  const nodes = new Map<string, Node>();
  for (const network of model.networks)
    for (const node of network.nodes) nodes.set(`${network.id} ${node.id}`, node);
  const sampled = dataSet.results.filter(
    (result) =>
      isOnParticles(dataSet, result.network) &&
      !nodes.get(`${result.network} ${result.node}`)?.configuration.input &&
      !isExactResult(model, dataSet, result),
  );
  const overTime = sampledOverTime(model, dataSet);
  return { results: dataSet.results.length + overTime, sampled: sampled.length + overTime };
}

/** What computed figures of the case (of one network of it) are called: those that rest on a guess are not exact. */
export function exactWord(dataSet: Case | undefined, networkId?: string): 'exact' | 'computed' {
  const isGuessed = dataSet?.results.some(
    ({ network, summaryStatistics }) =>
      summaryStatistics?.computed && (networkId === undefined || network === networkId),
  );
  return isGuessed ? 'computed' : 'exact';
}

/**
 * Whether more particles could change no figure of the case (of one network of it): none was drawn, and none of what
 * dynamic networks answer over time.
 */
export function isExactThroughout(model: Model, dataSet: Case | undefined, networkId?: string): boolean {
  if (!dataSet || sampledOverTime(model, dataSet)) return false;
  const { diagnostics = {} } = dataSet;
  const networks = networkId
    ? [diagnostics[networkId]]
    : Object.values(diagnostics).filter(({ particles, ess }) => particles !== undefined || ess !== undefined);
  if (networks.length && networks.every((network) => network?.accuracy === 'exact')) return true;
  return !networkId && dataSet.results.length > 0 && !sampledResultCounts(model, dataSet).sampled;
}
