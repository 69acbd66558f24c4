/*
 * Builds a tab-separated report on how one network, or each network of a model, was calculated in
 * a case. The case's diagnostics and the model's particle settings decide between a particle table
 * and an entropy table below a shared heading. Both tables draw on the same list of unobserved
 * nodes joined to their results. Rows stay arrays of cells until the end, when non-finite numbers
 * are blanked and the text is made.
 */
import type { Case, Model, Network, Node } from '../../../common/document/documentTypes';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import type { NetworkDiagnostics, SummaryStatistics } from '../../../common/document/resultTypes';
import { isComputed } from '../../../common/results/isComputed';
import { grouped } from '../../../common/text/countTexts';
import { intervalHalfWidth } from '../../engine/figures/figureAccuracy';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { networkById } from '../../model/document/modelLookUps';
import { listQuantile } from './precisionAnalysis';
import { precisionStatusWords } from './runSummary';

type Cell = string | number | undefined;
type Row = Cell[];

/**
 * Rejects NaN and infinities too, so a row guarded by it never prints them.
 */
const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);
const fixed = (value: unknown, decimals: number) => (isNumber(value) ? value.toFixed(decimals) : undefined);

/** A node that was calculated, with its figures. */
interface Figures {
  node: Node;
  name: string;
  /**
   * An empty object when the node has no result, so readers must expect every figure to be
   * missing.
   */
  statistics: SummaryStatistics;
}

/** How the calculation of a network in a case went, as a table for a spreadsheet. */
export function particleDiagnosticsTsv(
  model: Model,
  dataSet: Case | null | undefined,
  networkId: string,
): string {
  // An unknown network or a missing case gives an empty string, which modelDiagnosticsTsv filters
  // out.
  const network = networkById(model, networkId);
  if (!network || !dataSet) return '';
  const diagnostics = dataSet.diagnostics?.[networkId] ?? {};
  const { forceFullJoin, crossNetwork } = model.settings?.particle ?? {};
  // Either model setting selects the particle table for every network, whatever its own
  // diagnostics hold. Without them, a network counts as particle-based once it has an effective or
  // a plain particle count.
  const combined = forceFullJoin === true || crossNetwork === 'combineAll';
  const isParticle = combined || diagnostics.ess !== undefined || diagnostics.particles !== undefined;
  const engine = combined ? 'TRAVEX+' : !dataSet.engine ? '(not calculated)' : isParticle ? 'TRAVEX' : 'DD';
  const head: Row[] = [
    ['Network', network.name || network.id],
    ['Engine', engine],
    ['Case', dataSet.id],
  ];
  // The heading is still written for a case without an engine, so the reader sees which network
  // and case lack results.
  if (!dataSet.engine) return tsvOf([...head, ['', 'No results — calculate the case first.']]);
  const figures = unobservedFigures(network, dataSet);
  return tsvOf([
    ...head,
    ...(isParticle
      ? particleRows(model, network, diagnostics, figures)
      : entropyRows(model, network, figures)),
  ]);
}

/**
 * One table for each network in model order, with a blank line between; without a case the result
 * is an empty string.
 */
export function modelDiagnosticsTsv(model: Model, dataSet: Case | null | undefined): string {
  return model.networks
    .map(({ id }) => particleDiagnosticsTsv(model, dataSet, id))
    .filter(Boolean)
    .join('\n\n');
}

/**
 * The first row is handed over apart from the rest, as the header, so `rows` must hold at least
 * one. Text and undefined cells pass unchanged.
 */
function tsvOf([first, ...rows]: Row[]) {
  const plain = (row: Row) => row.map((cell) => (typeof cell === 'number' && !isNumber(cell) ? '' : cell));
  return tsvFromRows(plain(first), rows.map(plain)) ?? '';
}

function unobservedFigures({ id, nodes }: Network, { observations, results }: Case): Figures[] {
  // An observation or result that names no network is taken to belong to whichever network is
  // being reported.
  const isHere = (network?: string) => network === undefined || network === id;
  // An observation without entries, or one that sets a named constant, does not make its node
  // observed, so the node stays in the tables.
  const observed = new Set(
    observations
      .filter(({ network, entries, constantName }) => isHere(network) && entries.length && !constantName)
      .map(({ node }) => node),
  );
  // If a node has several results, the last one in the list wins.
  const found = new Map(
    results.filter(({ network }) => isHere(network)).map((result) => [result.node, result]),
  );
  return nodes
    .filter((node) => !observed.has(node.id))
    .map((node) => ({
      node,
      name: node.name || node.id,
      statistics: found.get(node.id)?.summaryStatistics ?? {},
    }));
}

function particleRows(
  model: Model,
  { nodes }: Network,
  diagnostics: NetworkDiagnostics,
  all: Figures[],
): Row[] {
  const { logEvidence, ess, replicates, targetSe, pairing, evidenceTolerancePct } = diagnostics;
  const { evidenceGroups = 0, refilled = 0, ladderSteps, observationSurprise = {} } = diagnostics;
  // The run's own count comes first, then the model's setting, then 1000. Percentages and interval
  // widths below depend on it.
  const count = diagnostics.particles ?? model.settings?.particle?.count ?? 1000;
  // Ranked nodes are left out of the error quantile and the node table, but still appear in the
  // lists of exact and unresolved nodes.
  const numeric = all.filter(({ node }) => node.configuration.type !== 'Ranked');
  // Nodes without a usable relative error vanish here because flatMap flattens the empty array.
  // The rest are put in ascending order for the quantile.
  const errors = numeric.flatMap(({ statistics }) => relativeError(statistics) ?? []).sort((a, b) => a - b);
  const p90 = listQuantile(errors, 0.9);
  const exact = all.filter(({ statistics }) => statistics.exact).map(({ name }) => name);
  // Fewer than half of the particle values are distinct; a node without that fraction is not
  // listed.
  const unresolved = all.filter(
    ({ statistics }) => isNumber(statistics.distinctFraction) && statistics.distinctFraction < 0.5,
  );
  const nameOf = (id: string) => nodes.find((node) => node.id === id)?.name || id;
  const introduced =
    evidenceGroups > 1
      ? `introduced one at a time (${evidenceGroups} groups)`
      : `conditioned on all at once (${refilled > 0 ? 'particles refilled' : 'no particle depletion'})`;

  // One computed node is enough to word the status for the whole network as computed.
  const isGuessed = all.some(({ statistics }) => statistics.computed);
  const status = precisionStatusWords(diagnostics, isGuessed ? 'computed' : 'exact');
  // A row whose condition fails becomes false and is filtered out before returning, so the table
  // holds only what was measured. An effective count of 250 among 1000 particles is shown as 25.
  const rows: (Row | false)[] = [
    isNumber(logEvidence) && ['Evidence log-density', fixed(logEvidence, 2)],
    isNumber(ess) && ['Effective particles (%)', Math.round((100 * ess) / count)],
    p90 !== undefined && ['Relative sampling error P90 (%)', fixed(100 * p90, 1)],
    p90 !== undefined && [
      '90% interval half-width P90 (%)',
      fixed(100 * intervalHalfWidth(p90, replicates, count), 1),
      'target (%)',
      isNumber(targetSe) ? fixed(100 * targetSe, 0) : undefined,
    ],
    p90 !== undefined && isNumber(replicates) && ['Replicates', replicates],
    ['Particles', count],
    (pairing?.total ?? 0) > 0 && [
      'Source particles paired by shared ancestor',
      `${grouped(pairing!.exact)} of ${grouped(pairing!.total)}`,
      'paired by position (approximate)',
      pairing!.approximate,
    ],
    !!status && ['Particle count', status],
    exact.length > 0 && ['Exact (closed form, no sampling error)', exact.join('; ')],
    isNumber(evidenceTolerancePct) && ['Evidence tolerance (%)', evidenceTolerancePct],
    ['Observations', introduced],
    refilled > 0 && ['Particles refilled into the evidence support', refilled],
    isNumber(ladderSteps) && ['Temperature steps', ladderSteps],
    ...Object.entries(observationSurprise)
      .sort((a, b) => a[1] - b[1])
      .map(([id, log]): Row => surpriseRow(nameOf(id), log)),
    unresolved.length > 0 && [
      'Unresolved distributions (treat with caution)',
      unresolved
        .map(
          ({ name, statistics }) =>
            `${name} (${fixed(100 * statistics.distinctFraction!, 0)}% distinct particle values)`,
        )
        .join('; '),
    ],
  ];
  // The row with one empty cell separates the summary from the node table.
  return [...rows.filter((row) => row !== false), [''], ...nodeTable(numeric, replicates, count)];
}

/**
 * Divides by the larger of |mean| and standard deviation, so a mean near zero does not inflate the
 * ratio: error 0.1 with mean 2 and deviation 5 gives 0.02. Undefined when there is no error or the
 * scale is practically zero.
 */
function relativeError({ particleSamplingError: error = 0, mean, standardDeviation }: SummaryStatistics) {
  const scale = Math.max(Math.abs(mean ?? 0), standardDeviation ?? 0);
  return error > 0 && scale > 1e-9 ? error / scale : undefined;
}

/**
 * Takes a natural logarithm. Small probabilities switch to exponent form, as four decimals would
 * show them as zero: -2.3 gives 0.1003, -12 gives 6.14e-6.
 */
function surpriseRow(name: string, log: number): Row {
  const p = Math.exp(log);
  const chance = p >= 0.0001 ? p.toFixed(4) : p.toExponential(2);
  return [`Surprise: ${name}`, `log P = ${log.toFixed(2)}`, 'P(obs | earlier)', chance];
}

/** The numeric nodes with their errors, the least certain first. */
function nodeTable(numeric: Figures[], replicates: number | undefined, count: number): Row[] {
  // A computed node is kept even with no sampling error; it then sorts after those that have one.
  const listed = numeric
    .filter(({ statistics }) => (statistics.particleSamplingError ?? 0) > 0 || isComputed(statistics))
    .sort((a, b) => (b.statistics.particleSamplingError ?? 0) - (a.statistics.particleSamplingError ?? 0));
  // Nodes may carry different percentiles, so the columns are the union of all keys. They are
  // sorted as numbers, since as text "10" would come before "5".
  const keys = new Set(listed.flatMap(({ statistics }) => Object.keys(statistics.percentiles ?? {})));
  const percentiles = [...keys].sort((a, b) => Number(a) - Number(b));
  const moved = listed.some(({ statistics }) => isNumber(statistics.moveFraction));
  const header = [
    ...['Node', 'Mean', '± sampling error', '± 90% interval', 'Std dev'],
    ...percentiles.flatMap((p) => [`P${Number(p)}`, `± P${Number(p)}`]),
    ...(moved ? ['Moved (%)', 'Distinct (%)'] : []),
  ];
  const share = (part: number | undefined) => (isNumber(part) ? fixed(100 * part, 1) : undefined);
  const rows = listed.map(({ name, statistics }): Row => {
    const {
      exact,
      computed,
      particleSamplingError: error = 0,
      percentileSamplingErrors: errors,
    } = statistics;
    // The word replaces both error cells. When neither flag is set it is falsy, and the numbers
    // are shown instead.
    const word = exact ? 'exact' : computed && 'computed';
    // The cells must keep the header's order and its condition on `moved`, or the columns shift.
    // Percentile errors are blanked for exact nodes but kept for computed ones.
    return [
      name,
      statistics.mean ?? undefined,
      word || error,
      word || intervalHalfWidth(error, replicates, count),
      statistics.standardDeviation ?? undefined,
      ...percentiles.flatMap((p) => [statistics.percentiles?.[p], exact ? undefined : errors?.[p]]),
      ...(moved ? [share(statistics.moveFraction), share(statistics.distinctFraction)] : []),
    ];
  });
  return [header, ...rows];
}

/** Of a discretised calculation: how far each node's intervals were refined. */
function entropyRows(model: Model, network: Network, all: Figures[]): Row[] {
  // Falls back to the plain entropy figure when no entropy error is stored.
  const errorOf = ({ statistics }: Figures) => statistics.entropyError ?? statistics.entropy ?? undefined;
  // The network's setting overrides the model's, with 0.01 as the last resort; a node's own
  // convergence in turn overrides this in its row.
  const target = network.settings?.convergence ?? model.settings?.convergence ?? 0.01;
  // The largest errors come first; -1 stands in for a missing one, so such nodes sink below any
  // with an error of zero or more.
  const rows = all
    .filter(({ node }) => isSimulationNode(node))
    .sort((a, b) => (errorOf(b) ?? -1) - (errorOf(a) ?? -1))
    .map((each): Row => [each.name, errorOf(each), each.node.configuration.simulationConvergence ?? target]);
  return [[''], ['Node', 'Entropy error', 'Convergence target'], ...rows];
}
