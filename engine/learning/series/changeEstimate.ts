/*
 * Finds by maximum likelihood where a series changes and what holds in each stretch between
 * changes. For given regressor effects, a Fit reads the cost of a stretch from running sums, and
 * dynamic programming picks the cheapest division. With regressors, effects and division depend on
 * each other, so the two are sought in turn until the division repeats or the rounds run out; this
 * is done from two starting divisions and the likelier result is kept. From that come the figures
 * of the stretches, their standard errors and, for normal values, the law of the forecast.
 */
import type { SeriesSpec } from '../../../common/document/learningTypes';
import { logFactorial } from '../../../common/laws/specialFunctions';
import { Refusal } from '../../work/refusal';
import type { Stop } from '../../work/stop';
import { highestLikelihood } from '../likelihoodSearch';
import { priorLaw } from '../priorLaws';
import { cumulative, remainders } from './segments';
import type { SeriesData } from './seriesData';
import type { SeriesEstimate } from './seriesEstimate';
import type { SeriesModel } from './seriesModel';

/**
 * Rows from `from` up to but not including `to`, so that neighbours share a number and a
 * difference of running sums covers just the stretch.
 */
type Stretch = readonly [from: number, to: number];

/** What the rows say once the regressors have had their part. */
interface Fit {
  /** Of a stretch: lower is better. */
  cost(from: number, to: number): number;
  /**
   * In full, with terms that the costs may leave out because no division changes them, so that
   * different regressor effects can be compared by it.
   */
  logLikelihood(stretches: readonly Stretch[]): number;
  /** In the order of the parameters of the stretches, then what these share. */
  figures(stretches: readonly Stretch[]): { estimate: number; se: number }[];
}

/** Equal parts by which regressors are judged first, as changes in level disturb only a few of them. */
const [PARTS, LEAST_PART] = [12, 5];
const MOST_ROUNDS = 20;

/** The changes where they make a series most likely, and each stretch by itself. */
export function placedChanges(
  spec: SeriesSpec,
  data: SeriesData,
  model: SeriesModel,
  stop: Stop,
): SeriesEstimate {
  const { values, mean } = data;
  const rows = values[0].length;
  const counts = spec.model === 'changeRate';
  // Sigma stays out of the search, as the fit finds it directly. The regressors have to come first
  // among the parameters, which the slice further down relies on.
  const regressors = model.parameters.filter(({ id }) => id !== 'sigma');
  const fitOf = (effects: Float64Array) => {
    const added = model.effects!(effects);
    return counts ? countFit(data, added) : normalFit(spec, data, added);
  };
  const placed = (effects: Float64Array) => stretchesOf(bestEnds(rows, model.changes!, fitOf(effects).cost));
  const search = (stretches: readonly Stretch[]) =>
    highestLikelihood(
      {
        quantiles: regressors.map(({ law, name, support }) => priorLaw(law, name, support).quantile),
        names: regressors.map(({ name }) => name),
        // Levels, rates and spreads are already at their best for these effects, so the search
        // runs over the effects alone.
        logLikelihood: (effects) => fitOf(effects).logLikelihood(stretches),
        shown: (effects) => [
          ...effects,
          ...fitOf(effects)
            .figures(stretches)
            .map(({ estimate }) => estimate),
        ],
      },
      stop,
    );
  /** The effects tell where the changes are best placed, and these what the effects are. */
  const settled = (start: readonly Stretch[]) => {
    let found = search(start);
    let stretches = placed(found.values);
    for (let round = 0; round < MOST_ROUNDS; round++) {
      found = search(stretches);
      const next = placed(found.values);
      // The pairs flatten into one list of row numbers, so equal strings mean the same division,
      // and `found` already belongs to it.
      if (String(next) === String(stretches)) break;
      stretches = next;
    }
    return { ...found, stretches };
  };
  const none = new Float64Array();
  // With 40 rows there are 8 parts of 5 rows; with 100 there are 12, ending after rows 8, 17, 25
  // and so on.
  const parts = Math.min(PARTS, Math.floor(rows / LEAST_PART));
  const equal = Array.from({ length: parts }, (_, k) => Math.round(((k + 1) * rows) / parts));
  // Without regressors a single placement settles everything. Otherwise one search starts from the
  // whole series as one stretch and one from equal parts, since either alone may end at a lesser
  // peak. A start whose likelihood is not finite at zero effects is dropped.
  const {
    values: effects,
    stretches,
    errors,
    failures,
  } = regressors.length
    ? [[rows], equal]
        .map(stretchesOf)
        .filter((start) => Number.isFinite(fitOf(new Float64Array(regressors.length)).logLikelihood(start)))
        .map(settled)
        .reduce((a, b) => (b.logLik > a.logLik ? b : a))
    : { values: none, stretches: placed(none), errors: [], failures: [] };

  const fit = fitOf(effects);
  const figures = fit.figures(stretches);
  const changes = stretches.slice(1).map(([row], k) => ({
    id: `change_${k + 1}`,
    name: `Change ${k + 1}: rows before it`,
    estimate: row,
  }));
  // Has to run in the order of `figures`, the stretches' own parameters before the shared one, as
  // the two are matched by index.
  const shown = [...model.closed, ...model.parameters.slice(regressors.length)];
  const own = shown.map(({ id, name }, i) => {
    const { estimate, se } = figures[i];
    // The fit's error holds for given effects; what the search reports for the same figure is
    // added in squares, so 0.3 and 0.4 make 0.5. Without regressors there is nothing to add.
    return { id, name, estimate, se: Math.hypot(se, errors[regressors.length + i] ?? 0) };
  });
  const last = (id: string) =>
    own.find((figure) => figure.id === `${id}_${stretches.length}` || figure.id === id)?.estimate;
  const added = model.effects!(effects).subarray(rows);
  // Placements count as free parameters too: two changes in level with one regressor make 4
  // figures, 2 changes and 1 effect, so 7.
  return {
    method: 'maximum likelihood over all placements of the changes',
    failures,
    parameters: [
      ...changes,
      ...own,
      ...regressors.map(({ id, name }, i) => ({ id, name, estimate: effects[i], se: errors[i] })),
    ],
    logLik: fit.logLikelihood(stretches),
    n: values[0].filter((value) => !Number.isNaN(value)).length,
    free: figures.length + changes.length + regressors.length,
    ...(!counts && {
      later: [
        {
          mean: added.map((each) => (last('mu') ?? mean) + each),
          variance: added.map(() => last('sigma')! ** 2),
        },
      ],
    }),
  };
}

function normalFit({ changeIn = 'level' }: SeriesSpec, data: SeriesData, added: Float64Array): Fit {
  const { numbers, sums, squares } = remainders(data, added);
  const size = (from: number, to: number) => numbers[to] - numbers[from];
  const sum = (from: number, to: number) => sums[to] - sums[from];
  // Squares about the stretch's own mean: 1 and 3 give 10 - 16 / 2 = 2. If the variance alone
  // changes, they are taken about the common mean. The test of the size keeps an empty stretch
  // from dividing 0 by 0.
  const scatter = (from: number, to: number) =>
    squares[to] -
    squares[from] -
    (changeIn === 'variance' || !size(from, to) ? 0 : sum(from, to) ** 2 / size(from, to));
  const shared = changeIn === 'level';
  // A stretch without any spread would be infinitely likely: a few values that level and regressors meet, or equal ones.
  const [fewest, least] = [3 + data.covariates.length, 1e-9 * data.deviation ** 2];
  // With one spread for the whole series the likelihood falls as the total scatter rises, so
  // scatter itself serves as cost. Otherwise the cost is the negative log likelihood at the
  // stretch's best spread, and Infinity bars a stretch from being chosen.
  const cost = (from: number, to: number) => {
    const own = size(from, to);
    if (shared) return scatter(from, to);
    const rest = scatter(from, to);
    return own < fewest || rest < least ? Infinity : 0.5 * own * (Math.log((2 * Math.PI * rest) / own) + 1);
  };
  const all = numbers[numbers.length - 1];
  const total = (stretches: readonly Stretch[]) =>
    stretches.reduce((before, [from, to]) => before + cost(from, to), 0);
  return {
    cost,
    logLikelihood: (stretches) =>
      shared ? -0.5 * all * (Math.log((2 * Math.PI * total(stretches)) / all) + 1) : -total(stretches),
    figures(stretches) {
      const noise = Math.sqrt(total(stretches) / all);
      const each = stretches.flatMap(([from, to]) => {
        const own = size(from, to);
        const spread = shared ? noise : Math.sqrt(scatter(from, to) / own);
        // With spread 2 over 8 values the level's error is 2 / sqrt(8) = 0.71 and the spread's is
        // 2 / sqrt(16) = 0.5.
        const level = { estimate: data.mean + sum(from, to) / own, se: spread / Math.sqrt(own) };
        const width = { estimate: spread, se: spread / Math.sqrt(2 * own) };
        return changeIn === 'level' ? [level] : changeIn === 'variance' ? [width] : [level, width];
      });
      return shared ? [...each, { estimate: noise, se: noise / Math.sqrt(2 * all) }] : each;
    },
  };
}

function countFit({ values: [series], trials }: SeriesData, added: Float64Array): Fit {
  const known = (of: (count: number, row: number) => number) =>
    cumulative(series.map((count, row) => (Number.isNaN(count) ? 0 : of(count, row))));
  const events = known((count) => count);
  const exposure = known((_, row) => trials[row] * Math.exp(added[row]));
  const constants = known((count, row) => count * (Math.log(trials[row]) + added[row]) - logFactorial(count));
  // The negative Poisson log likelihood at the best rate, events over exposure, less the
  // constants. Without events that rate is 0 and so is the cost; the formula itself would give NaN
  // there.
  const cost = (from: number, to: number) => {
    const own = events[to] - events[from];
    return own > 0 ? own - own * Math.log(own / (exposure[to] - exposure[from])) : 0;
  };
  return {
    cost,
    logLikelihood: (stretches) =>
      stretches.reduce((sum, [from, to]) => sum - cost(from, to), constants[series.length]),
    figures: (stretches) =>
      stretches.map(([from, to]) => {
        const [own, size] = [events[to] - events[from], exposure[to] - exposure[from]];
        return { estimate: own / size, se: Math.sqrt(own) / size };
      }),
  };
}

function stretchesOf(ends: readonly number[]): Stretch[] {
  return ends.map((to, k) => [k ? ends[k - 1] : 0, to]);
}

/** Where each stretch ends, so that their costs add up to the least: segment neighbourhoods (Auger and Lawrence, 1989). */
function bestEnds(rows: number, changes: number, cost: (from: number, to: number) => number): number[] {
  // least[k][to] is the lowest cost of the first `to` rows cut by k changes; starts[k - 1][to]
  // tells where the last stretch then begins.
  const least = [Float64Array.from({ length: rows + 1 }, (_, to) => (to ? cost(0, to) : Infinity))];
  const starts: Int32Array[] = [];
  for (let k = 1; k <= changes; k++) {
    const own = new Float64Array(rows + 1).fill(Infinity);
    const start = new Int32Array(rows + 1);
    // Of the last stretch only the end of the series matters.
    for (let to = k === changes ? rows : k + 1; to <= rows; to++)
      for (let from = k; from < to; from++) {
        // `from` begins at k because the k stretches before it need a row each. On a tie the
        // earlier start stays.
        const value = least[k - 1][from] + cost(from, to);
        if (value < own[to]) [own[to], start[to]] = [value, from];
      }
    least.push(own);
    starts.push(start);
  }
  if (least[changes][rows] === Infinity)
    throw new Refusal(
      'Some stretch has too few values, or only equal ones, to tell a spread of its own. Look for fewer changes, or for changes in level alone.',
    );
  const ends = [rows];
  // Read backwards: where the last stretch starts, the one before it ends, and its own start is
  // looked up next.
  for (let k = changes; k > 0; k--) ends.unshift(starts[k - 1][ends[0]]);
  return ends;
}
