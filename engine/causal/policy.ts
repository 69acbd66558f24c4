/*
 * Turns each lever into a list of levels, has combinations of them tried within a budget, and
 * reports which gives the highest or lowest figure of one node. Every policy is forced on the
 * model through the question, its law comes from the shared worlds, and the figure is read from
 * the whole law and again from each independent run of draws. Those parts let two sampled policies
 * be compared by their paired differences, which decides whether the best counts as proven and
 * whether a dose response rises or falls.
 */
import type { Distribution } from '../../common/results/distribution';
import type {
  NodeSetting,
  PolicyConfig,
  PolicyLever,
  PolicyObjective,
  PolicyReport,
} from '../../common/routes/causalRouteTypes';
import { settingsOf } from '../calculation/caseForAnalyses';
import { record, records, texts } from '../document/foreignRecords';
import { standardError } from '../results/errors';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { isDrawn, numbersOf, runsOfLaw } from './outcomeLaw';
import { type CausalRequest, overridden, type Question, readQuestion } from './question';
import { searchPolicies } from './search';
import { worldsOf } from './worlds';

/** What came out under one policy. */
export interface Run {
  policy: NodeSetting[];
  figure: number;
  /** The figure in each independent run of the draws; one where it is exact. */
  parts: number[];
  exact: boolean;
}

const EVALUATIONS = 60;
const MOST_LEVELS = 10_000;

/** Tries policies and recommends the one under which a figure of the outcome is best. */
export async function policyReport(
  request: CausalRequest<PolicyConfig>,
  context: RouteContext,
): Promise<PolicyReport> {
  const question = await readQuestion(request, context.documents);
  const settings = settingsOf<PolicyConfig>(request);
  // Only a cast, so missing fields get their defaults where they are read. Any `kind` other than
  // 'min' is maximised.
  const objective = record(settings.objective) as PolicyObjective;
  const levers = records(settings.policy).map((lever) => levelsOf(lever, question, settings.network));
  if (!levers.length) throw new Refusal('Name at least one node that policies may set.');
  const { statistic = 'mean', kind = 'max' } = objective;
  const node = question.nodeOf(
    statistic === 'utility' ? objective.utilityNode : settings.outcome,
    statistic === 'utility' ? 'utility' : 'outcome',
  );
  const { figure, words } = figureOf(objective);
  const forced = (policy: NodeSetting[]) => question.forced([...records(settings.interventions), ...policy]);
  // Levels of a lever differ in state or value but not in node, so this one policy shows which
  // nodes are forced, which is what `overridden` needs at the end.
  const first = forced(levers.map(([level]) => level));
  const worlds = worldsOf(question, node, [first], context);

  const evaluate = async (policy: NodeSetting[]): Promise<Run> => {
    context.stop.check();
    const law = await worlds.law(forced(policy));
    const read = (each: typeof law) => {
      const numbers = numbersOf(each);
      if (numbers) return figure(numbers);
      throw new Refusal(`“${node.name}” has no numbers, so it has no ${words}.`);
    };
    // An exact law is its own single run, so `parts` then repeats `figure` once. A sampled law
    // gives one part for each replicate.
    return { policy, figure: read(law), parts: runsOfLaw(law).map(read), exact: !isDrawn(law) };
  };
  // A budget of 12.7 becomes 12 and one of 0 becomes 1, so there is a run to rank.
  const budget = Math.max(1, Math.floor(record(settings.budget).evaluations ?? EVALUATIONS));
  const better = (a: Run, b: Run) => (kind === 'min' ? a.figure < b.figure : a.figure > b.figure);
  const { runs, complete } = await searchPolicies(levers, evaluate, better, budget);

  // Figures that are not finite go first, since comparisons with NaN are all false and would upset
  // the order. Equal figures compare as 0 and keep the order in which the search returned them.
  const ranked = runs
    .filter((run) => Number.isFinite(run.figure))
    .sort((a, b) => Number(better(b, a)) - Number(better(a, b)));
  if (!ranked.length) throw new Refusal(`The ${words} of “${node.name}” has no value under any policy.`);
  const [best, second] = ranked;
  const exact = runs.every((run) => run.exact);
  // Needs every combination tried. Sampled figures must also lie more than two standard errors
  // apart: a gap of 0.5 with an error of 0.2 passes (0.5 > 0.4), one of 0.3 does not. A lone
  // finite figure has no rival to beat.
  const provenOptimum =
    complete && (exact || !second || Math.abs(best.figure - second.figure) > 2 * errorBetween(best, second));
  const status = provenOptimum
    ? undefined
    : complete
      ? 'the best policies lie too close together to tell them apart'
      : 'not every policy was tried';
  const numeric = levers.length === 1 && levers[0][0].value !== undefined;
  return {
    design: runs.map(({ policy, figure }) => ({ policy, figure })),
    recommended: { policy: best.policy, figure: best.figure, provenOptimum },
    provenOptimum,
    objective: { label: `${kind === 'min' ? 'Lowest' : 'Highest'} ${words} of ${node.name}` },
    route: complete ? (exact ? 'exhaustive (all exact)' : 'exhaustive') : 'coordinate-ascent',
    evaluations: runs.length,
    gridSize: levers.reduce((size, levels) => size * levels.length, 1),
    ...(status && { status }),
    ...(numeric && complete && { doseResponse: doseResponse(runs) }),
    ...(levers.length === 2 && complete && { crossTab: crossTab(levers, runs, best) }),
    overridden: overridden(question, [first]),
  };
}

function levelsOf(
  { node, network = '', states, domain, steps }: PolicyLever,
  question: Question,
  home?: string,
): NodeSetting[] {
  const reference = { node, network: network || home };
  if (states) {
    const levels = texts(states).map((state) => ({ ...reference, state }));
    if (levels.length) return levels;
    throw new Refusal(`“${node}” has no states to try.`);
  }
  const [from, to] = (domain ?? []).map(Number);
  const count = Math.floor(Number(steps));
  // A missing domain leaves both ends undefined and is refused here too. Two steps are the least
  // that give both ends, and keep `count - 1` below from being zero.
  if (!(Number.isFinite(from) && Number.isFinite(to) && to > from && count >= 2))
    throw new Refusal(`Give “${node}” a range of numbers to try, and at least 2 steps.`);
  if (count > MOST_LEVELS)
    throw new Refusal(`At most ${MOST_LEVELS.toLocaleString('en')} steps of “${node}” can be tried.`);
  const whole = question.nodeOf(reference, 'policy variable').type === 'IntegerInterval';
  if (whole && Math.ceil(from) > Math.floor(to))
    throw new Refusal(`“${node}” takes whole numbers, and there is none from ${from} to ${to}.`);
  const values = Array.from({ length: count }, (_, i) => {
    // The last level is `to` itself, free of rounding error. From 0 to 10 in 5 steps gives 0, 2.5,
    // 5, 7.5, 10, and for whole numbers 0, 3, 5, 8, 10. Clamping matters at broken ends: from 0.4
    // the first level would round to 0, outside the range, and becomes 1.
    const value = i === count - 1 ? to : from + (i * (to - from)) / (count - 1);
    return whole ? Math.min(Math.floor(to), Math.max(Math.ceil(from), Math.round(value))) : value;
  });
  // Rounding can repeat whole numbers: 9 steps from 1 to 3 leave just 1, 2 and 3. Dropping repeats
  // saves evaluations and keeps `gridSize` true to what can be tried.
  return [...new Set(values)].map((value) => ({ ...reference, value }));
}

/** The figure to make best, and its name. */
function figureOf({ statistic = 'mean', q, t }: PolicyObjective): {
  figure: (law: Distribution) => number;
  words: string;
} {
  if (statistic === 'quantile') {
    if (!(q! > 0 && q! < 1)) throw new Refusal('Give the percentile as a share between 0 and 1.');
    // Rounding clears binary remainders from the name: 0.29 times 100 is 28.999999999999996 and is
    // shown as 29.
    return { figure: ({ quantile }) => quantile(q!), words: `${Number((100 * q!).toFixed(4))} % percentile` };
  }
  if (statistic === 'exceedance') {
    if (!Number.isFinite(t)) throw new Refusal('Give the number that the outcome should exceed.');
    return { figure: ({ above }) => above(t!), words: `chance of more than ${t}` };
  }
  // Serves 'utility' as well, where the node is the utility node instead of the outcome.
  return { figure: ({ mean }) => mean, words: 'mean' };
}

/** The standard error of the difference. Both were drawn with the same noise, so most of it cancels out. */
function errorBetween(a: Run, b: Run): number {
  if (a.exact && b.exact) return 0;
  const length = Math.max(a.parts.length, b.parts.length);
  // The single part of an exact run is paired with each part of a sampled one: 5 against 4 and 6
  // gives differences 1 and -1. Other unequal lengths give NaN, which ends as an infinite error,
  // so the gap counts as unproven.
  const part = ({ parts }: Run, i: number) => parts[parts.length === 1 ? 0 : i] ?? Number.NaN;
  const error = standardError(Array.from({ length }, (_, i) => part(a, i) - part(b, i)));
  return Number.isNaN(error) ? Infinity : error;
}

/** How the figure goes along with the only variable. */
function doseResponse(runs: Run[]): PolicyReport['doseResponse'] {
  let [rises, falls] = [false, false];
  // Small steps may hide in the error, but not the way from one end to a far one.
  for (const [i, run] of runs.entries()) {
    // Expects the runs in the order of the levels. With an error of 0.4 a step of 0.5 stays under
    // the threshold of 0.8, but two such steps make 1.0 and count as a rise.
    for (const before of runs.slice(0, i)) {
      const change = run.figure - before.figure;
      // The second term keeps rounding from passing for a change where the error is 0.
      const least = Math.max(2 * errorBetween(run, before), 1e-9 * Math.abs(run.figure));
      if (change > least) rises = true;
      if (change < -least) falls = true;
    }
  }
  if (rises && falls) return 'non_monotone';
  return rises ? 'monotone_increasing' : falls ? 'monotone_decreasing' : 'flat';
}

function crossTab([rows, columns]: NodeSetting[][], runs: Run[], best: Run) {
  const level = ({ state, value }: NodeSetting) => state ?? value;
  // Relies on the runs covering the full grid with the second lever changing fastest. With 3
  // columns, run 5 is row 1, column 2, and `bestRow` and `bestCol` undo the same numbering.
  const cells = rows.map((_, i) => columns.map((_, j) => runs[i * columns.length + j].figure));
  const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
  // Found by identity, so `best` must be one of the objects in `runs`, not a copy.
  const place = runs.indexOf(best);
  return {
    rowNode: rows[0].node,
    colNode: columns[0].node,
    rowLevels: rows.map(level),
    colLevels: columns.map(level),
    cells,
    rowMeans: cells.map(mean),
    colMeans: columns.map((_, j) => mean(cells.map((row) => row[j]))),
    grand: mean(cells.flat()),
    bestRow: Math.floor(place / columns.length),
    bestCol: place % columns.length,
  };
}
