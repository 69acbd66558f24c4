import type { ExactForm, SummaryStatistics } from '../../common/document/resultTypes';
import { evaluateFormula } from '../../common/expressions/evaluateFormula';
import { FormulaError, parseFormula } from '../../common/expressions/formula';
import { mixtureLaw } from '../../common/laws/exactMixture';
import { lawOf, lawParameters, parameterCounts } from '../../common/laws/lawTable';
import type { Law } from '../../common/laws/lawTypes';
import {
  truncatedCdf,
  truncatedDensity,
  truncatedMean,
  truncatedQuantile,
  type Window,
  windowOf,
} from '../../common/laws/truncation';
import { numberList } from '../document/foreignRecords';
import { Refusal } from '../work/refusal';
import { exactDistribution, tailMeanOf } from './exactForm';

/** A law or a result whose figures can be asked for. Shares run from 0 to 1; NaN = beyond what is known. */
export interface Evaluable {
  source: 'exact' | 'grid' | 'sampled';
  quantile(share: number): number;
  cdf(x: number): number;
  /** P(X > x), with its digits far out where the law has them. */
  survival?(x: number): number;
  /** The mean of what lies above the quantile; NaN when it is not finite. */
  tailMean(share: number): number;
  /** The density, or for a law of whole numbers the probability from one number to another. */
  shape: { kind: 'density'; at(x: number): number } | { kind: 'pmf'; mass(from: number, to: number): number };
  /** Ends of what is possible. */
  lower: number;
  upper: number;
  /** Drawn as steps. */
  tabulated?: boolean;
}

export interface LawSpec {
  family: string;
  params: number[];
  truncation?: [number | null, number | null];
}

export interface Requests {
  curve?: { points?: number; range?: 'auto' | [number, number]; scale?: 'log' };
  exceed?: number[];
  cdf?: number[];
  /** Per cent. */
  quantiles?: number[];
  tailMeans?: number[];
  intervals?: number[];
}

/** Answers in the order asked. What is not known is null. */
export function evaluateRequests(subject: Evaluable, requests: Requests) {
  const { source, quantile, cdf, tailMean } = subject;
  const survival = subject.survival ?? ((x: number) => 1 - cdf(x));
  const share = (percent: number) => {
    const value = percent / 100;
    if (value >= 0 && value <= 1) return value;
    throw new Refusal(`${percent} is no percentage: it must lie between 0 and 100.`);
  };
  const { curve } = requests;
  const [exceed, below, quantiles, tailMeans, intervals] = LISTS.map(
    (name) => requests[name] && numberList(requests[name], name),
  );
  return {
    ...(curve && { curve: curveOf(subject, curve) }),
    ...(exceed && { exceed: exceed.map((x) => ({ value: known(survival(x)), source })) }),
    ...(below && { cdf: below.map((x) => ({ x, value: known(cdf(x)) })) }),
    ...(quantiles && { quantiles: quantiles.map((p) => ({ p, value: known(quantile(share(p))) })) }),
    ...(tailMeans && {
      tailMeans: tailMeans.map((p) => {
        const value = tailMean(share(p));
        // Percentiles that end early don't tell what lies beyond them.
        return { value: known(value) ?? (source === 'grid' ? null : 'no finite mean') };
      }),
    }),
    ...(intervals && {
      intervals: intervals.map((coverage) => {
        const tail = (1 - share(coverage)) / 2;
        return { lower: known(quantile(tail)), upper: known(quantile(1 - tail)) };
      }),
    }),
  };
}

const LISTS = ['exceed', 'cdf', 'quantiles', 'tailMeans', 'intervals'] as const;

function known(value: number) {
  return Number.isFinite(value) ? value : null;
}

/** A finite end of the support is drawn where the density there reaches this share of the peak. */
const VISIBLE = 0.001;

function curveOf(
  subject: Evaluable,
  { points = 200, range = 'auto', scale }: NonNullable<Requests['curve']>,
) {
  const { shape, quantile, lower, upper } = subject;
  const count = Math.min(5000, Math.max(2, Math.round(points)));
  const source = subject.tabulated ? 'tabulated' : subject.source;
  const chosen = Array.isArray(range) ? range.map(Number) : [quantile(0.0005), quantile(0.9995)];
  let [from, to] = chosen;
  if (!(from <= to) || to - from === Infinity)
    throw new Refusal('The range of the curve must run from a lower to a higher number.');
  if (shape.kind === 'pmf') {
    const [first, last] = [Math.ceil(from), Math.floor(to)];
    const step = Math.max(1, Math.ceil((last - first + 1) / count));
    const bars = Array.from({ length: Math.max(0, Math.ceil((last - first + 1) / step)) }, (_, i) => {
      const start = first + i * step;
      return [start, shape.mass(start, Math.min(last, start + step - 1))];
    });
    return { kind: 'pmf', points: bars, source };
  }
  if (range === 'auto' && from < to) {
    const heights = Array.from({ length: 65 }, (_, i) => shape.at(from + (i * (to - from)) / 64));
    const peak = Math.max(...heights.filter(Number.isFinite));
    const nudge = 1e-9 * (to - from);
    if (Number.isFinite(lower) && !(shape.at(lower + nudge) <= VISIBLE * peak)) from = lower;
    if (Number.isFinite(upper) && !(shape.at(upper - nudge) <= VISIBLE * peak)) to = upper;
  }
  const log = scale === 'log' && to > 0;
  if (log && !(from > 0)) from = Math.max(quantile(0.0005), to * 1e-6);
  const xs = Array.from({ length: count }, (_, i) => {
    const t = i / (count - 1);
    if (i === count - 1) return to;
    return log ? from * (to / from) ** t : from + t * (to - from);
  });
  // A density may be infinite or jump exactly at its end.
  const inset = 1e-9 * (to - from);
  const height = (x: number) => {
    const y = shape.at(x);
    return Number.isFinite(y) && y > 0 ? y : shape.at(Math.min(to - inset, Math.max(from + inset, x)));
  };
  return {
    kind: 'density',
    points: xs.map((x) => [x, height(x)]).filter(([x, y]) => Number.isFinite(x) && Number.isFinite(y)),
    source,
  };
}

/** A law with its numbers, or a sentence that says what is wrong with them. */
export function evaluableLaw({ family, params, truncation }: LawSpec): Evaluable {
  const law = lawOf(family);
  if (!law) {
    if (family === 'Atom' || family === 'Tabulated') {
      return evaluableForm({ kind: 'mixture', components: [{ family, params, weight: 1 }] });
    }
    throw new Refusal(`There is no law “${family}”.`);
  }
  const numbers = (Array.isArray(params) ? params : []).map(Number);
  const [least, most] = parameterCounts(law);
  if (numbers.length < least || numbers.length > most || numbers.some(Number.isNaN)) {
    throw new Refusal(`${family} takes these numbers: ${law.parameters.join(', ')}.`);
  }
  const [a, b, c, d] = lawParameters(law, numbers);
  const problem = law.check(a, b, c, d);
  if (problem) throw new Refusal(problem);
  const bounds = Array.isArray(truncation) ? truncation : [];
  const cut = bounds.some((bound) => bound !== null && Number.isFinite(bound));
  const window = windowOf(law, bounds[0] ?? -Infinity, bounds[1] ?? Infinity, a, b, c, d);
  if (cut && !(window.mass > 0)) throw new Refusal(`Nothing of ${family} lies between the two bounds.`);
  const quantile = (share: number) =>
    cut ? truncatedQuantile(law, window, share, a, b, c, d) : law.quantile(share, a, b, c, d);
  const cdf = (x: number) => (cut ? truncatedCdf(law, window, x, a, b, c, d) : law.cdf(x, a, b, c, d));
  const mean = cut ? truncatedMean(law, window, a, b, c, d) : law.mean(a, b, c, d);
  return {
    source: 'exact',
    quantile,
    cdf,
    ...(!cut && { survival: (x: number) => law.survival(x, a, b, c, d) }),
    tailMean: (share) =>
      law.kind === 'discrete' && share > 0
        ? wholeTailMean(law, share, quantile(share), [a, b, c, d])
        : tailMeanOf((rest) => upperQuantile(law, window, cut, rest, [a, b, c, d]), share, mean),
    shape:
      law.kind === 'discrete'
        ? {
            kind: 'pmf',
            mass: (from, to) =>
              from === to && !cut ? law.density(from, a, b, c, d) : cdf(to) - cdf(from - 1),
          }
        : {
            kind: 'density',
            at: (x) => (cut ? truncatedDensity(law, window, x, a, b, c, d) : law.density(x, a, b, c, d)),
          },
    lower: window.lower,
    upper: window.upper,
  };
}

const MOST_TERMS = 10_000_000;

/** From the least whole number of the tail on, every one adds the chance to pass it. */
function wholeTailMean(law: Law, share: number, from: number, [a, b, c, d]: number[]) {
  let sum = 0;
  for (let i = 0; i < MOST_TERMS; i++) {
    const beyond = law.survival(from + i, a, b, c, d);
    sum += beyond;
    if (!(beyond > 1e-16 * (1 - share))) break;
  }
  return share < 1 ? from + sum / (1 - share) : from;
}

/** The value above which the share `rest` lies, exact for the smallest shares. */
function upperQuantile(law: Law, window: Window, cut: boolean, rest: number, [a, b, c, d]: number[]) {
  return cut
    ? truncatedQuantile(law, window, 1 - rest, a, b, c, d, rest)
    : law.quantile(1 - rest, a, b, c, d, rest);
}

/** One call of a law with constant arguments, such as Gamma(2, 1.5). */
export function evaluableExpression(text: string): Evaluable {
  try {
    const call = parseFormula(text);
    if (call.kind !== 'call') throw new Refusal(`“${text}” is no law.`);
    const law = lawOf(call.name);
    const numbers = call.args.map((argument) => Number(evaluateFormula(argument)));
    const most = law ? parameterCounts(law)[1] : numbers.length;
    const bounds = law?.truncatable && numbers.length === most + 2 ? numbers.splice(most) : undefined;
    return evaluableLaw({
      family: call.name,
      params: numbers,
      truncation: bounds as [number, number] | undefined,
    });
  } catch (error) {
    if (error instanceof FormulaError) throw new Refusal(`“${text}” cannot be read: ${error.message}`);
    throw error;
  }
}

export function evaluableForm(form: ExactForm): Evaluable {
  const { quantile, cdf, tailMean } = exactDistribution(form);
  const plain = { source: 'exact' as const, quantile, cdf, tailMean };
  if (form.kind === 'pmf') {
    const mass = (from: number, to: number) =>
      form.values.reduce((sum, value, i) => sum + (value >= from && value <= to ? form.probs[i] : 0), 0);
    return {
      ...plain,
      shape: { kind: 'pmf', mass },
      lower: Math.min(...form.values),
      upper: Math.max(...form.values),
    };
  }
  const law = mixtureLaw(form);
  return {
    ...plain,
    shape: { kind: 'density', at: (x) => law?.pdf(x) ?? 0 },
    lower: quantile(0),
    upper: quantile(1),
    tabulated: form.components.some(({ family }) => family === 'Tabulated'),
  };
}

/** The figures of a result: its exact law, else lines between its percentiles. */
export function evaluableStatistics({ exactForm, percentiles }: SummaryStatistics): Evaluable {
  if (exactForm) {
    const lists = exactForm.kind === 'pmf' ? [exactForm.values, exactForm.probs] : [exactForm.components];
    if (!lists.every(Array.isArray)) throw new Refusal('The law of this result cannot be read.');
    return evaluableForm(exactForm);
  }
  const grid = Object.entries(percentiles ?? {})
    .map(([percent, value]): [number, number] => [Number(percent) / 100, Number(value)])
    .filter(([share, value]) => Number.isFinite(share) && Number.isFinite(value))
    .sort(([a], [b]) => a - b);
  if (grid.length < 2)
    throw new Refusal(
      'This result holds neither a law nor percentiles, so no other figure can be read from it.',
    );
  return evaluableGrid(grid, 'grid');
}

/** Straight lines between known quantiles [share, value], ascending; nothing beyond them. */
export function evaluableGrid(
  grid: [share: number, value: number][],
  source: Evaluable['source'],
): Evaluable {
  const [first, last] = [grid[0], grid[grid.length - 1]];
  const between = (x: number, from: 0 | 1, to: 0 | 1) => {
    if (x < first[from] || x > last[from]) return Number.NaN;
    const i = Math.max(
      1,
      grid.findIndex((point) => point[from] >= x),
    );
    const [a, b] = [grid[i - 1], grid[i]];
    return b[from] > a[from] ? a[to] + ((x - a[from]) / (b[from] - a[from])) * (b[to] - a[to]) : b[to];
  };
  return {
    source,
    quantile: (share) => between(share, 0, 1),
    cdf(x) {
      // At a value that many share the highest of its shares counts.
      const same = grid.findLast(([, value]) => value === x);
      return same ? same[0] : between(x, 1, 0);
    },
    tailMean(share) {
      const start = between(share, 0, 1);
      if (Number.isNaN(start) || last[0] < 1) return Number.NaN;
      let sum = 0;
      let at: [number, number] = [share, start];
      for (const point of grid) {
        if (point[0] <= share) continue;
        sum += ((point[0] - at[0]) * (point[1] + at[1])) / 2;
        at = point;
      }
      return share < 1 ? sum / (1 - share) : start;
    },
    shape: {
      kind: 'density',
      at(x) {
        const i = grid.findIndex(([, value]) => value > x);
        if (i <= 0) return 0;
        const [a, b] = [grid[i - 1], grid[i]];
        return (b[0] - a[0]) / (b[1] - a[1]);
      },
    },
    lower: first[1],
    upper: last[1],
  };
}
