import type { Law } from '../../common/laws/lawTypes';
import { standardNormalCdf } from '../../common/laws/standardNormal';
import type { Feed } from '../document/groupAnswer';
import type { ModelTable, Variable } from '../document/networkModel';
import { readsLaws } from '../document/nodeExpression';
import { drawBuilder } from '../exact/builderColumns';
import type { DrawnGroup, FedLaw } from '../expressions/freshDraws';
import { drawsAlike } from '../expressions/lawSource';
import { numbersInside } from '../expressions/stateNumbers';
import { type ParentColumns, variableColumns, weighNearness } from '../expressions/variableColumns';
import { NOTHING_OUTSIDE } from '../expressions/variableScope';
import { equalWeightIndex } from '../results/equalWeights';
import { fedColumns, type Pieces } from './fedColumns';
import { type Keeping, keepingOf } from './keeping';
import { arePoints, type Knowledge, type WeighedRange } from './knowledge';
import { rangeDraws } from './ranges';
import { type Draws, readsPlace, type Sampling, valuesOf } from './sampling';
import { spreadOf } from './solving';

/** Draws one variable, whose parents stand in the draws already, and weighs what is known of it. */
export interface Step {
  variable: Variable;
  /** How many standard normal numbers each draw spends on it. */
  noises: number;
  /** What must be drawn before. */
  reads: readonly number[];
  /** Nothing is known of the variable, and it is drawn from a law of its own. */
  free?: boolean;
  /** What an earlier group passes on, where nothing else is known of it. */
  pieces?: Pieces;
  /** A free variable can keep its value while others move. */
  keeping?(): Keeping | undefined;
  /** Its noise decides how likely the findings are, not only what it reads. */
  weighsNoise?: boolean;
  /** Part of its chance lies outside these numbers: it draws its own, or takes what an earlier group has drawn. */
  apart: 'built' | 'fed' | undefined;
  run(draws: Draws, noise: readonly Float64Array[]): void;
  /** The law that findings leave of the variable in each draw, where it has a closed form; their weight is added. */
  learned?(draws: Draws): { law: Law; parameters: Float64Array[] };
}

/** Writes the values of a variable, positions for one with states. */
type Fill = (out: Float64Array, draws: Draws, noise: Float64Array, parents: readonly ParentColumns[]) => void;

interface StepOptions {
  /** What is known of the variable; its draws are weighed with it. */
  known?: Knowledge;
  /** The standard deviation of the variable without any finding: the tolerance of a value that has no density. */
  spread?: number;
  /** Its values stand in the draws already. */
  given?: boolean;
  /** What the draws of earlier groups weigh, where it takes that along with its own. */
  weighed?: readonly Float64Array[];
}

/** A value that a formula misses by so many tolerances is not found but impossible. */
const FARTHEST = 10;
const NO_NOISE = new Float64Array(0);

export function stepOf(
  sampling: Sampling,
  variable: Variable,
  { known = {}, spread = 0, given, weighed }: StepOptions = {},
): Step {
  const place = readsPlace(sampling.group, variable);
  const fill = given ? undefined : fillOf(sampling, variable, { known, spread, weighed });
  const own = fill?.noises ?? 0;
  return {
    variable,
    noises: own + Number(place),
    reads: variable.parents,
    apart: fill?.apart,
    weighsNoise: fill?.weighsNoise,
    free: fill?.free,
    pieces: fill?.pieces,
    keeping: fill?.free ? once(() => keepingOf(sampling, variable)) : undefined,
    run(draws, noise) {
      const columns = draws.columns[variable.index];
      const out = valuesOf(columns);
      fill?.run(
        out,
        draws,
        own ? noise[0] : NO_NOISE,
        variable.parents.map((parent) => draws.columns[parent]),
      );
      if (!place) return;
      const places = columns.numbers;
      for (let i = 0; i < draws.count; i++) places[i] = standardNormalCdf(noise[own][i]);
      numbersInside(places, out, places, variable.node, draws.count);
    },
  };
}

function once<T>(make: () => T): () => T {
  let made: { value: T } | undefined;
  return () => (made ??= { value: make() }).value;
}

interface Filling {
  noises: 0 | 1;
  apart?: Step['apart'];
  weighsNoise?: boolean;
  free?: boolean;
  pieces?: Pieces;
  run: Fill;
}

function fillOf(
  sampling: Sampling,
  variable: Variable,
  { known, spread, weighed }: Required<Pick<StepOptions, 'known' | 'spread'>> & Pick<StepOptions, 'weighed'>,
): Filling {
  const { value, weights, ranges, set } = known;
  if (set !== undefined) return { noises: 0, run: (out, { count }) => out.fill(set, 0, count) };
  const feed = sampling.feeds.get(variable.index);
  if (feed?.draws)
    return weighedAfter(fedFilling(feed.draws, weighed), variable, known, fedSpread(feed, known));
  if (readsLaws(variable) && !feed)
    return weighedAfter(
      builtFilling(sampling, variable),
      variable,
      known,
      tolerance(sampling, variable, known, spread),
    );

  const law: ReturnType<typeof fedColumns> = feed
    ? fedColumns(feed.marginal as Parameters<typeof fedColumns>[0])
    : sampling.law(variable);
  const drawn: Filling = {
    noises: law.determined ? 0 : 1,
    run: (out, { count }, noise, parents) => law.draw(out, noise, parents, count),
  };
  if (value !== undefined) {
    // What earlier groups have drawn may only happen to lie far away.
    const drawnBefore = [...sampling.feeds.values()].some(({ draws }) => draws);
    const farthest = drawnBefore ? Infinity : FARTHEST;
    const width = tolerance(sampling, variable, known, spread);
    if (law.determined && !variable.node.states) return weighedAfter(drawn, variable, known, width, farthest);
    return {
      noises: 0,
      run(out, { count, weight, outside }, _, parents) {
        out.fill(value, 0, count);
        const near = law.partlyDetermined ? { width, farthest, outside } : undefined;
        law.addLogLikelihood(weight, out, parents, count, near);
      },
    };
  }
  if (weights) return law.determined ? weighedAfter(drawn, variable, known, 0) : chosenStates(law, weights);
  if (ranges && law.within) {
    const { total, draw } = law.within(ranges);
    return {
      noises: 1,
      run(out, { count, weight }, noise) {
        draw(out, noise, count);
        for (let i = 0; i < count; i++) weight[i] += Math.log(total);
      },
    };
  }
  if (ranges) {
    const within = rangeDraws(sampling, variable, ranges);
    if (!within) return weighedAfter(drawn, variable, known, tolerance(sampling, variable, known, spread));
    return {
      noises: 1,
      run: (out, { count, weight }, noise, parents) => within(out, weight, noise, parents, count),
    };
  }
  return { ...drawn, free: !feed && !law.determined, pieces: law.pieces };
}

/** Sums a likelihood over the states and draws one of them by its part, so that no draw is spent on the others. */
function chosenStates(law: ReturnType<Sampling['law']>, weights: Float64Array): Filling {
  return {
    noises: 1,
    run(out, { count, weight }, noise, parents) {
      const total = new Float64Array(count);
      const shares = Array.from(weights, (likelihood, state) => {
        const share = new Float64Array(count);
        if (!(likelihood > 0)) return share;
        law.addLogLikelihood(share, out.fill(state, 0, count), parents, count);
        for (let i = 0; i < count; i++) total[i] += share[i] = likelihood * Math.exp(share[i]);
        return share;
      });
      for (let i = 0; i < count; i++) {
        weight[i] += Math.log(total[i]);
        let left = standardNormalCdf(noise[i]) * total[i];
        let state = 0;
        while (state < shares.length - 1 && left >= shares[state][i]) left -= shares[state++][i];
        out[i] = total[i] > 0 ? state : Number.NaN;
      }
    },
  };
}

/** Draws first and weighs what came out: for values that have no density of their own. */
function weighedAfter(
  drawn: Filling,
  { node }: Variable,
  known: Knowledge,
  width: number,
  farthest = Infinity,
): Filling {
  const { value, weights, ranges } = known;
  const weigh: (out: Float64Array, draws: Draws) => void = node.states
    ? (out, { count, weight }) => {
        const likelihood = (state: number) => (weights ? weights[state] : Number(state === value));
        if (weights || value !== undefined)
          for (let i = 0; i < count; i++) weight[i] += Math.log(likelihood(out[i]));
      }
    : value === undefined
      ? ranges
        ? (out, draws) =>
            node.type !== 'IntegerInterval' && arePoints(ranges)
              ? weighPoints(out, draws, ranges, { width, farthest })
              : weighRanges(out, draws, ranges, width)
        : () => {}
      : node.type === 'IntegerInterval'
        ? (out, draws) => {
            weighRanges(
              out,
              draws,
              [{ lower: value - 0.5, upper: value + 0.5, weight: 1 }],
              Math.max(width, 0.5),
            );
            out.fill(value, 0, draws.count);
          }
        : (out, { count, weight, outside }) => {
            const near = { width, farthest, outside };
            for (let i = 0; i < count; i++) weighNearness(weight, i, out[i] - value, near);
            out.fill(value, 0, count);
          };
  return {
    ...drawn,
    weighsNoise: true,
    run(out, draws, noise, parents) {
      drawn.run(out, draws, noise, parents);
      weigh(out, draws);
    },
  };
}

/** Of several values found, each draw takes the nearest. */
function weighPoints(
  out: Float64Array,
  { count, weight, outside }: Draws,
  points: readonly WeighedRange[],
  window: { width: number; farthest: number },
) {
  const near = { ...window, outside };
  for (let i = 0; i < count; i++) {
    if (Number.isNaN(out[i])) {
      weight[i] = -Infinity;
      continue;
    }
    const missed = ({ lower }: WeighedRange) => Math.abs(out[i] - lower);
    const nearest = points.reduce((a, b) => (missed(b) < missed(a) ? b : a));
    weight[i] += Math.log(nearest.weight);
    weighNearness(weight, i, missed(nearest), near);
    out[i] = nearest.lower;
  }
}

/** More than rounding makes of sums: a single value at the border may belong to the next state. */
const LEAST_OUTSIDE = 1e-6;

function weighRanges(
  out: Float64Array,
  { count, weight, outside }: Draws,
  ranges: WeighedRange[],
  width: number,
) {
  for (let i = 0; i < count; i++) {
    let nearest = Infinity;
    let likelihood = 0;
    for (const range of ranges) {
      const distance = Math.max(range.lower - out[i], out[i] - range.upper, 0);
      if (distance > nearest || Number.isNaN(distance)) continue;
      likelihood = distance === nearest ? likelihood + range.weight : range.weight;
      nearest = distance;
    }
    weight[i] += Math.log(likelihood);
    if (nearest > 0) outside[i] += width > 0 ? Math.max(LEAST_OUTSIDE, (nearest / width) ** 2) : Infinity;
  }
}

/** So much of the spread a value counts for at least: one near 0 is no reason for a window that nothing meets. */
const LEAST_SIZE = 0.1;

/** The width within which a value counts as found, as the settings say: per cent of its size or of the spread, if that is less. */
export function tolerance(
  { group }: Sampling,
  { node }: Variable,
  { value: known, ranges }: Knowledge,
  spread: number,
) {
  const points = ranges && arePoints(ranges) ? ranges.map(({ lower }) => lower) : [];
  const value = known ?? points.sort((a, b) => Math.abs(a) - Math.abs(b)).at(0);
  // What lies outside of a range is ruled out in the end, so its width only has to lead there.
  if (value === undefined || node.type === 'IntegerInterval') return spread / 20;
  const size = Math.min(spread, Math.max(LEAST_SIZE * spread, Math.abs(value)));
  return (group.model.networks[node.network].settings.tolerance / 100) * (size || Math.abs(value));
}

function fedFilling(source: Float64Array, weighed: readonly Float64Array[] = []): Filling {
  return {
    noises: 0,
    apart: 'fed',
    run(out, { count, rows, weight }) {
      for (let i = 0; i < count; i++) out[i] = source[rows[i] % source.length];
      for (const weights of weighed)
        for (let i = 0; i < count; i++) weight[i] += Math.log(weights[rows[i] % weights.length]);
    },
  };
}

/** The usual width of a smoothed density of draws. None where all were found: their source was asked for these alone. */
function fedSpread(feed: Feed, { ranges = [] }: Knowledge) {
  const isFound = (value: number) => ranges.some(({ lower, upper }) => lower <= value && value <= upper);
  if (feed.draws!.every(isFound)) return 0;
  return 1.06 * spreadOf(feed.draws!, weightsOf(feed)) * feed.draws!.length ** -0.2;
}

/** What each draw counts in all. */
function weightsOf({ weights }: Feed): Float64Array | undefined {
  const [first, ...others] = weights?.values() ?? [];
  return others.reduce((all, each) => all.map((weight, i) => weight * each[i]), first);
}

/** The draws, each as often as it counts. */
function evened(feed: Feed): Float64Array {
  const draws = feed.draws!;
  const index = equalWeightIndex({ count: draws.length, weights: weightsOf(feed) }, 0, 0);
  return index ? draws.map((_, i) => draws[index[i]]) : draws;
}

type Expressions = Extract<ModelTable, { kind: 'expressions' }>;

function builtFilling(sampling: Sampling, variable: Variable): Filling {
  const { group, setting, feeds } = sampling;
  const { expressions, partitions } = variable.node.table as Expressions;
  const fed = new Map(
    [...feeds].map(([index, feed]): [number, FedLaw] => [
      index,
      feed.draws
        ? { draws: evened(feed) }
        : { law: fedColumns(feed.marginal as Parameters<typeof fedColumns>[0]) },
    ]),
  );
  const sizes = partitions.map(
    (position) => group.variables[variable.parents[position]].node.states?.labels.length ?? 1,
  );
  const fillers = expressions.map((expression): Fill => {
    if (expression.kind === 'builder') {
      return (out, draws) => {
        const { columns, count, key, seeds, stop } = draws;
        const drawn: DrawnGroup = {
          group,
          setting,
          outside: NOTHING_OUTSIDE,
          drawn: (index) => columns[index],
          count,
          fed,
          key,
          seeds: seeds.get(drawsAlike(group, variable)),
          stop,
        };
        const routing = drawBuilder(out, drawn, variable, expression);
        if (routing) draws.built.set(variable.index, routing);
      };
    }
    const table: Expressions = { kind: 'expressions', partitions: [], expressions: [expression] };
    const law = variableColumns(
      group,
      { ...variable, node: { ...variable.node, table } },
      setting,
      NOTHING_OUTSIDE,
    );
    return (out, { count }, noise, parents) => law.draw(out, noise, parents, count);
  });
  return {
    noises: 1,
    apart: 'built',
    run(out, draws, noise, parents) {
      if (fillers.length === 1) return fillers[0](out, draws, noise, parents);
      const part = new Float64Array(out.length);
      fillers.forEach((fill, expression) => {
        fill(part, draws, noise, parents);
        for (let i = 0; i < draws.count; i++) {
          const chosen = partitions.reduce(
            (at, position, k) => at * sizes[k] + (parents[position].states?.[i] ?? 0),
            0,
          );
          if (chosen === expression) out[i] = part[i];
        }
      });
    },
  };
}
