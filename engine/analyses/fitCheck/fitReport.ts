/*
 * Tells whether a network that was fitted to data could have made them. `fitReport` picks the
 * check for the construct, reads draws of the network's parameters and hands both over as one
 * `Fitted`; the check pairs values with their laws, makes data sets and returns findings, from
 * which the verdict is taken. Draw `i` of one parameter belongs to draw `i` of the others, and
 * data set `i` is made from it, so the columns must keep their order. The steps share one random
 * stream, so calling them in another order changes the figures.
 */
import { entryOf } from '../../../common/document/entryOf';
import { safeIdentifiers } from '../../../common/document/identifiers';
import type {
  BetaBinomialSpec,
  DistributionFitSpec,
  EventRateSpec,
  GlmSpec,
  LearningSpec,
  MultinomialSpec,
  ReliabilityGrowthSpec,
} from '../../../common/document/learningTypes';
import { standardNormalQuantile } from '../../../common/laws/standardNormal';
import type { FitCheckConfig } from '../../../common/routes/analysisRouteTypes';
import type { FitCheck, FitCheckReport, TailValue } from '../../../common/routes/learningRouteTypes';
import { grouped } from '../../../common/text/countTexts';
import {
  type AnalysisRequest,
  calculatedCase,
  calculatedNetwork,
  readNodes,
  settingsOf,
} from '../../calculation/caseForAnalyses';
import { heldRun } from '../../calculation/populations';
import { records } from '../../document/foreignRecords';
import { specOf } from '../../learning/kinds/kindTable';
import type { Design } from '../../learning/regression/regressionDesign';
import { type RandomStream, randomStream } from '../../numeric/random';
import { Refusal } from '../../work/refusal';
import type { RouteContext } from '../../work/routeContext';
import type { Stop } from '../../work/stop';
import { numbersOf } from '../nodeColumns';
import { calibrationOf } from './calibration';
import { dependences } from './dependence';
import { checkOf, FIGURES, type FigureSet, misfitCheck } from './fitChecks';
import {
  builtRows,
  type FittedRow,
  isOneLaw,
  mixtureRows,
  type Parameters,
  regressionRows,
} from './fittedRows';
import { dataPanel, scorePanel } from './quantilePlot';
import { survivalOf } from './survival';
import { verdictOf } from './verdict';

/** What the parts of a check find; put together they are the answer. */
type Findings = Omit<FitCheckReport, 'replicates' | 'verdict' | 'notes'> & { notes?: string[] };

const MOST_DRAWS = 1000;
const MOST_CELLS = 5_000_000;
/** More rows tell hardly more of a misfit, but take minutes. */
const MOST_ROWS = 5000;
const SEED_PURPOSE = 331;

/** Whether a network that was fitted to data could have made them. */
export async function fitReport(
  request: AnalysisRequest<FitCheckConfig>,
  context: RouteContext,
): Promise<FitCheckReport> {
  const { networkId = '', construct = '', ...settings } = settingsOf(request);
  const spec = specOf(settings.spec);
  // Only own keys count, so a construct such as “toString” does not find an inherited function.
  const check = Object.hasOwn(KINDS, construct) ? KINDS[construct] : undefined;
  if (!check) throw new Refusal('This engine has no fit check for this kind of network.');
  const calculated = await calculatedCase(request, context);
  const run = await heldRun(context.held, calculated.modelId, calculated.id);
  // Numbers that the case observes at nodes of this network, to stand in for those of the spec.
  // Only a single finite entry counts. The test for blank text is needed because `Number` turns an
  // empty string into 0.
  const changed = new Map(
    records(run?.data?.observations).flatMap(({ node, network, entries }): [string, number][] => {
      const value = Number(records(entries)[0]?.value);
      const own = (!network || network === networkId) && entries.length === 1 && Number.isFinite(value);
      return own && String(entries[0].value).trim() ? [[node, value]] : [];
    }),
  );
  // Specs without a list of rows, such as counts of categories, go as one row, which also keeps
  // the division below from meeting 0.
  const rows = Math.max(1, Array.isArray(spec.rows) ? spec.rows.length : 1);
  const isMixture = construct === 'distributionFit' && spec.family === 'normalmix';
  // Rows of a mixture do not pass through `pickedFrom`, so all of them count towards the work.
  const checked = isMixture ? rows : Math.min(rows, MOST_ROWS);
  // Keeps rows times draws near 5 million: 5,000 rows still get 1,000 draws, a mixture of 20,000
  // rows gets 250. There are at least 100 draws to ask for, however many rows there are.
  const most = Math.max(100, Math.min(MOST_DRAWS, Math.floor(MOST_CELLS / checked)));
  const columns = await parameterDraws(calculated, networkId, most, context);
  // Refuses only when a check asks for a node without numbers; other nodes may lack them without
  // harm.
  const parameters: Parameters = (node) => {
    const column = columns.get(node);
    if (column) return column;
    throw notCalculated(node);
  };
  // The length of the first column stands for all, so the columns have to be equally long.
  const replicates = columns.values().next().value!.length;
  const random = randomStream({ seed: calculated.model.settings.particle.seed, purpose: SEED_PURPOSE });
  const notes: string[] = [];
  const found = await check({
    notes,
    construct,
    spec,
    parameters,
    changed,
    replicates,
    random,
    stop: context.stop,
  });
  // `notes` can be read only after the check has run, since `pickedFrom` adds to it on the way.
  return { replicates, ...found, notes: [...(found.notes ?? []), ...notes], verdict: verdictOf(found) };
}

/** Positions in a list of so many: all, or one from each of as many equal parts as are read. */
function pickedFrom(count: number, { random, notes }: Fitted): number[] {
  const kept = Math.min(count, MOST_ROWS);
  if (kept < count)
    notes.push(`Checked on ${grouped(kept)} of the ${grouped(count)} values, drawn evenly from all of them.`);
  // One start for all keeps them apart, so that none is read twice.
  const start = random.uniform();
  // With 6,000 values and a start of 0.5 the step is 1.2, which picks 0, 1, 3, 4 and so on. The
  // cap guards against rounding at the end of the list.
  return Array.from({ length: kept }, (_, i) =>
    kept === count ? i : Math.min(count - 1, Math.floor(((i + start) * count) / kept)),
  );
}

/** Joint draws of equal weight of all that a network has on the number line. */
async function parameterDraws(
  calculated: Awaited<ReturnType<typeof calculatedCase>>,
  networkId: string,
  most: number,
  context: RouteContext,
): Promise<Map<string, Float64Array>> {
  const network = calculatedNetwork(calculated, networkId);
  const names = network.nodes.map(({ id }) => ({ node: id, network: networkId }));
  let read: Awaited<ReturnType<typeof readNodes>>;
  try {
    read = await readNodes(calculated, names, context);
  } catch (error) {
    // Only a refusal is retold as a network that was not calculated; other errors go up unchanged.
    if (!(error instanceof Refusal)) throw error;
    throw notCalculated(network.name);
  }
  return new Map(
    read.nodes.flatMap((node): [string, Float64Array][] => {
      const numbers = numbersOf(node);
      if (!numbers) return [];
      const { count, index } = node.block;
      // Thinning takes the same evenly spaced places in each column of equal count, which keeps
      // the draws joint: of 4,000 draws and at most 1,000, it reads 0, 4, 8 and so on. Where a
      // block has an `index`, it leads from a draw to its place in the stored numbers.
      const kept = Math.min(count, most);
      const place = (i: number) => Math.floor((i * count) / kept);
      const draws = Float64Array.from(
        { length: kept },
        (_, i) => numbers[index ? index[place(i)] : place(i)],
      );
      return [[node.node, draws]];
    }),
  );
}

interface Fitted {
  construct: string;
  spec: LearningSpec;
  parameters: Parameters;
  /** Values that the case has in place of the spec's, by node. */
  changed: ReadonlyMap<string, number>;
  /** How many draws there are of the parameters, and data sets to make. */
  replicates: number;
  random: RandomStream;
  /** What is to be said of the check itself. */
  notes: string[];
  stop: Stop;
}

type KindCheck = (fitted: Fitted) => Findings | Promise<Findings>;

/**
 * Keyed by construct, not by learning kind. `fitReport` refuses a construct that has no entry
 * here.
 */
const KINDS: Record<string, KindCheck> = {
  async distributionFit(fitted) {
    const spec = fitted.spec as DistributionFitSpec;
    // A mixture lays out its own rows because the same step yields each row's membership in the
    // classes.
    const mixture = spec.family === 'normalmix' ? mixtureRows(spec, fitted.parameters) : undefined;
    const rows = mixture?.rows ?? (await rowsOf(fitted));
    // The law of the first row decides for all, so the rows must be all discrete or all
    // continuous.
    const figures = rows[0].law.discrete ? 'counts' : 'values';
    return {
      ...valuesCheck(rows, fitted, figures),
      ...(mixture && {
        membership: {
          labels: mixture.labels,
          rows: mixture.membership,
          exact: true,
          particles: fitted.replicates,
        },
      }),
    };
  },

  async lifetime(fitted) {
    const rows = await rowsOf(fitted);
    // An open row is known only to have lasted longer than its value, so its quantiles cannot be
    // set beside those of complete lives. One such row is enough to compare by survival instead.
    if (!rows.some(({ open }) => open)) return valuesCheck(rows, fitted, 'values');
    const groups = byGroup(rows, isOneLaw(fitted.spec), '').map(([label, own]) =>
      survivalOf(label, own, madeValues(own, fitted)),
    );
    // Sums over the groups within each draw, not over sorted figures, so that a made total
    // consists of groups from the same parameters.
    const total = (of: (group: (typeof groups)[number]) => { observed: number; made: number[] }) => ({
      observed: groups.reduce((sum, group) => sum + of(group).observed, 0),
      made: of(groups[0]).made.map((_, i) => groups.reduce((sum, group) => sum + of(group).made[i], 0)),
    });
    const [failures, time] = [total((group) => group.failures), total((group) => group.total)];
    return {
      survival: { groups: groups.map(({ plot }) => plot) },
      checks: [
        checkOf('failures', failures.observed, failures.made),
        checkOf('total time on test', time.observed, time.made),
        // A law may well give the right number of failures at the wrong times.
        ...groups.map(({ plot, misfit }) =>
          misfitCheck(
            `largest misfit in survival${groups.length > 1 ? `, ${plot.group}` : ''}`,
            misfit.observed,
            misfit.made,
          ),
        ),
      ],
      values: tailsOf(rows, fitted),
      predictive: 'givenParticles',
    };
  },

  async betaBinomial(fitted) {
    const { rows } = fitted.spec as BetaBinomialSpec;
    // `row` is the position in the spec, so the right size is found even when only some rows were
    // picked.
    return scoresCheck(await rowsOf(fitted), fitted, 'groups', ({ row }) => rows[row].n);
  },

  async eventRate(fitted) {
    const { rows } = fitted.spec as EventRateSpec;
    return scoresCheck(await rowsOf(fitted), fitted, 'groups', ({ row }) => rows[row].exposure);
  },

  async normal(fitted) {
    // With a known variance each row is an average with its own standard error, so its extremes
    // are compared too; single measurements are compared by spread and skewness alone.
    const known = fitted.spec.withinVar === 'known';
    return scoresCheck(await rowsOf(fitted), fitted, known ? 'averages' : 'measurements');
  },

  glm(fitted) {
    const spec = fitted.spec as GlmSpec;
    // The regression does the picking itself, through this callback, so made sets, values and
    // scores below all follow the picked rows.
    const pick = (count: number) => pickedFrom(count, fitted);
    const { design, rows, classes } = regressionRows(spec, fitted.parameters, pick);
    const made = setsOf(rows, fitted);
    const values = Float64Array.from(rows, ({ value }) => value);
    const { scores } = scoresOf(rows, fitted);
    // Leads from a picked row back to the spec, where `dependences` reads the regressors.
    const positions = rows.map(({ row }) => row);
    const outcome = { positions, values, made, scores, hasLabels: !!classes };
    const dependence = dependences(spec, outcome, fitted.random, fitted.stop);
    if (classes) {
      // Values of a classification are positions in this list, so its order must be that of the
      // classes in the design.
      const labels = design.categories.length ? design.categories : yesNoLabels(design);
      const { calibration, check } = calibrationOf(labels, values, classes, made);
      const named = tailsOf(rows, fitted).map((each) => ({ ...each, value: labels[Number(each.value)] }));
      return { calibration, checks: [check], dependence, values: named, predictive: 'givenParticles' };
    }
    const figures = rows[0].law.discrete ? 'regressionCounts' : 'regression';
    return { ...scoresCheck(rows, fitted, figures), dependence };
  },

  reliabilityGrowth({ spec, parameters, random }) {
    const { systems } = spec as ReliabilityGrowthSpec;
    const beta = parameters('beta');
    // Each failure as a share of its own system's test time, which lets systems watched for
    // different times be judged together.
    const parts = systems.flatMap(({ testTime, failures, group }, row) =>
      failures.map((time) => ({ row, group, time, part: time / testTime })),
    );
    if (!parts.length) return { checks: [], notes: ['There are no failures to check.'] };
    // Given how many there were, failures spread evenly on the scale on which their number grows.
    const even = beta.map((shape, i) => {
      // With shape 0.5, a failure at 25 of 100 becomes 0.25 ** 0.5 = 0.5, the middle of the even
      // scale. A shape of 0 or less has no such scale and gives NaN.
      const own = Float64Array.from(parts, ({ part }) => part ** beta[i]);
      return shape > 0 ? unevenness(own) : Number.NaN;
    });
    // Needs no parameters: under the right shape the transformed times are plain uniform numbers,
    // as many as there are failures.
    const made = Array.from(beta, () => {
      const own = new Float64Array(parts.length);
      random.fillUniform(own);
      return unevenness(own);
    });
    // The median over the draws, the upper one of two for an even count. Typed arrays sort by
    // number and put NaN last.
    const middle = Float64Array.from(even).sort()[even.length >> 1];
    const shares = parts.map(({ part }) => beta.reduce((sum, shape) => sum + part ** shape, 0) / beta.length);
    // A failure at the very end of the test has share 1, whose quantile would be infinite without
    // these limits.
    const scores = Float64Array.from(shares, (share) =>
      standardNormalQuantile(Math.min(1 - 1e-6, Math.max(1e-6, share))),
    );
    const { panel } = scorePanel('All failures', scores, random);
    return {
      qq: { scale: 'scores', panels: [panel] },
      checks: [checkOf('distance from an even spread', middle, made, true)],
      values: parts.map(({ row, group, time }, i) => {
        const tail = Math.min(1, 2 * Math.min(shares[i], 1 - shares[i]));
        return { row, group, node: '', value: time, tail, outlier: tail < 0.01 };
      }),
      predictive: 'givenParticles',
    };
  },

  dirichletMultinomial({ spec, parameters, random, replicates }) {
    const { categories, counts = [], labelIds } = spec as MultinomialSpec;
    const total = counts.reduce((sum, count) => sum + count, 0);
    // Also catches a total that is NaN, and a spec without counts.
    if (!(total > 0)) return { checks: [], notes: ['There are no counts to check.'] };
    // The codes derived here must match the ids of the network's nodes, or `parameters` refuses.
    const shares = safeIdentifiers(categories, labelIds?.category).map((code) => parameters(`p_${code}`));
    const misfit = (own: readonly number[], draw: number) =>
      own.reduce((sum, count, k) => {
        const expected = total * shares[k][draw];
        // A category whose expected count is 0 adds nothing, which avoids a division by 0.
        return sum + (expected > 0 ? (count - expected) ** 2 / expected : 0);
      }, 0);
    const pairs = Array.from({ length: replicates }, (_, draw) => {
      const own = categories.map(() => 0);
      for (let i = 0; i < total; i++) {
        // Walks along the shares: with 0.5, 0.3 and 0.2, a number of 0.7 leaves 0.2 after the
        // first category and so falls into the second. The last category takes whatever rounding
        // leaves over.
        let left = random.uniform();
        let k = 0;
        while (k < own.length - 1 && left >= shares[k][draw]) left -= shares[k++][draw];
        own[k]++;
      }
      // Both sets are measured against the same draw, as `misfitCheck` compares them pair by pair.
      return [misfit(counts, draw), misfit(own, draw)] as const;
    });
    return {
      checks: [
        misfitCheck(
          'chi-squared of the counts',
          pairs.map(([data]) => data),
          pairs.map(([, made]) => made),
        ),
      ],
    };
  },
};

async function rowsOf(fitted: Fitted): Promise<FittedRow[]> {
  const { construct, spec, parameters, changed } = fitted;
  const rows = await builtRows(construct, spec, parameters, changed);
  // Picks only after all laws are built; each row keeps its own `row`, so positions in the spec
  // survive.
  return pickedFrom(rows.length, fitted).map((row) => rows[row]);
}

/** Values of each row in as many data sets as there are draws. */
function madeValues(rows: readonly FittedRow[], { replicates, random, stop }: Fitted): Float64Array[] {
  return rows.map(({ law }) => {
    stop.check();
    const made = new Float64Array(replicates);
    random.fillUniform(made);
    // Turns a uniform number into a value of the row's law under the parameters of that same draw.
    for (let draw = 0; draw < replicates; draw++) made[draw] = law.quantile(made[draw], draw);
    return made;
  });
}

/** The same, set by set. */
function setsOf(rows: readonly FittedRow[], fitted: Fitted): Float64Array[] {
  const made = madeValues(rows, fitted);
  // Turns the table around, from one array for each row to one for each draw, with values in the
  // order of `rows`.
  return Array.from({ length: fitted.replicates }, (_, draw) => Float64Array.from(made, (row) => row[draw]));
}

function byGroup(rows: readonly FittedRow[], together: boolean, all = 'All values'): [string, FittedRow[]][] {
  if (together) return [[all, [...rows]]];
  const groups = new Map<string, FittedRow[]>();
  // Groups keep the order in which they first appear; rows without a group name go under `all`.
  for (const row of rows) groups.set(row.group || all, [...(groups.get(row.group || all) ?? []), row]);
  return [...groups];
}

/** The outcome's own labels, the one that counts as yes last. */
function yesNoLabels({ outcomeStates = {} }: Design): string[] {
  // Looks up the label that maps to a state; without one, the plain digits serve.
  const labelOf = (state: string) =>
    Object.keys(outcomeStates).find((label) => entryOf(outcomeStates, label) === state);
  return [labelOf('False') ?? '0', labelOf('True') ?? '1'];
}

function figureChecks(figures: FigureSet, values: Float64Array, sets: readonly Float64Array[]): FitCheck[] {
  // A single value has no spread to compare.
  if (values.length < 2) return [];
  return FIGURES[figures].map(([statistic, of]) => checkOf(statistic, of(values), sets.map(of)));
}

/** Single values, on their own scale. */
function valuesCheck(rows: FittedRow[], fitted: Fitted, figures: FigureSet): Findings {
  const groups = byGroup(rows, isOneLaw(fitted.spec));
  const panels = groups.map(([label, own]) => {
    const sets = setsOf(own, fitted);
    const values = Float64Array.from(own, ({ value }) => value);
    // With several groups the same figure occurs once for each, so the label tells them apart.
    const named = (check: FitCheck) =>
      groups.length > 1 ? { ...check, statistic: `${check.statistic}, ${label}` } : check;
    const { panel, check } = dataPanel(label, values, sets);
    return { panel, checks: [...figureChecks(figures, values, sets), ...(check ? [check] : [])].map(named) };
  });
  return {
    qq: { scale: 'data', panels: panels.map(({ panel }) => panel) },
    checks: panels.flatMap(({ checks }) => checks),
    values: tailsOf(rows, fitted),
    predictive: 'givenParticles',
  };
}

/** Values of different laws, each by its place in its own. `sizeOf`: what a count is divided by. */
function scoresCheck(
  rows: FittedRow[],
  fitted: Fitted,
  figures: FigureSet,
  sizeOf: (row: FittedRow) => number = () => 1,
): Findings {
  const { scores } = scoresOf(rows, fitted);
  const { panel, check } = scorePanel('All values', scores, fitted.random);
  // Data and made sets are divided alike, by position in `rows`, so a count of 5 out of 50 is
  // compared as 0.1.
  const scaled = (values: ArrayLike<number>) => Float64Array.from(rows, (row, i) => values[i] / sizeOf(row));
  const values = scaled(rows.map(({ value }) => value));
  return {
    qq: { scale: 'scores', panels: [panel] },
    checks: [...figureChecks(figures, values, setsOf(rows, fitted).map(scaled)), ...(check ? [check] : [])],
    values: tailsOf(rows, fitted),
    predictive: 'givenParticles',
  };
}

/** How much of a row's law lies below and at its value, over all draws. */
function placeOf({ law, value }: FittedRow, replicates: number) {
  let [upTo, at] = [0, 0];
  for (let draw = 0; draw < replicates; draw++) {
    upTo += law.cdf(value, draw) / replicates;
    at += law.mass(value, draw) / replicates;
  }
  // Subtracting two rounded sums can fall just below 0, hence the limit.
  return { below: Math.max(0, upTo - at), at, upTo };
}

function scoresOf(rows: readonly FittedRow[], { replicates, random }: Fitted) {
  // Shares averaged over so many draws tell little beyond half a draw: with 1,000 draws the limit
  // is 0.0005, a score of about ±3.29.
  const least = 1 / (2 * replicates);
  const scores = Float64Array.from(rows, (row) => {
    const { below, at } = placeOf(row, replicates);
    // A discrete value gets a random place within its own step: with 0.2 below it and 0.3 at it,
    // somewhere from 0.2 to 0.5. Without this, its scores would pile up and not look normal even
    // for a right law.
    const share = below + (row.law.discrete ? random.uniform() * at : 0);
    return standardNormalQuantile(Math.min(1 - least, Math.max(least, share)));
  });
  return { scores };
}

function tailsOf(rows: readonly FittedRow[], { replicates }: Fitted): TailValue[] {
  return rows.map((each) => {
    const { row, group, node, value, open } = each;
    const { below, upTo } = placeOf(each, replicates);
    // What is only known to be longer is surprising only when hardly anything is.
    const tail = open ? 1 - below : Math.min(1, 2 * Math.min(upTo, 1 - below));
    // Two-sided unless open: a value with 0.004 of its law up to it has a tail of 0.008 and is
    // marked.
    return { row, group, node, value, tail, outlier: tail < 0.01 };
  });
}

/** How far numbers between 0 and 1 lie from an even spread. */
function unevenness(values: Float64Array): number {
  // The Cramér–von Mises distance. It sorts in place, so callers hand over arrays of their own.
  // Two values at 0.25 and 0.75 give 1 / 24, the least possible for two.
  const { length } = values;
  return values.sort().reduce((sum, value, i) => sum + (value - (i + 0.5) / length) ** 2, 1 / (12 * length));
}

function notCalculated(name: string) {
  const text = `“${name}” has not been calculated with the particle engine in this case.`;
  return new Refusal(text, { reason: 'not_calculated' });
}
