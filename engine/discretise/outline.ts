import type { Law } from '../../common/laws/lawTypes';
import { truncatedQuantile, type Window } from '../../common/laws/truncation';
import { lawRow } from '../expressions/lawColumns';
import { type Axis, CLOSED_POINTS, type Outline } from './bins';
import type { ExpressionStep } from './plan';
import { SMOOTH } from './rows';
import { type Context, columnShares, rowsFor, run, spreadsFor, type TableOptions } from './stepContext';

/** Shares of a law at which its quantiles stand for parts of it. */
const LEVELS = [0.0025, 0.02, 0.1, 0.3, 0.5, 0.7, 0.9, 0.98, 0.9975];
const LEVEL_WEIGHTS = [0.005, 0.035, 0.16, 0.2, 0.2, 0.2, 0.16, 0.035, 0.005];
/** What lies further out is left out. */
const OUTSIDE = 1e-12;

/**
 * Where the values of a step lie, as far as its parents' first bins tell; nothing when it has no value. A single value
 * at which a range of a finding ends (`cuts`) gets a bin however small its share: the range holds it.
 */
export function outlineOfStep(
  step: ExpressionStep,
  axes: readonly Axis[],
  options: TableOptions,
  cuts: readonly number[] = [],
): Outline | undefined {
  const sample = new Sample();
  const states = new Int32Array(step.partitions.length);
  step.expressions.forEach((compiled) => {
    const within = new Map(step.partitions.map((axis, i) => [axis, states[i]]));
    const chance = step.partitions.reduce((product, axis, i) => product * axes[axis].shares[states[i]], 1);
    const read = [...new Set(compiled.program.inputs.map(({ position }) => position))];
    const context: Context = { step, compiled, read, within, axes, options, blur: new Map(), reported: {} };
    const shares = columnShares(axes, read, within);
    if (chance > 0) sampleOf(sample, context, (column) => chance * shares[column]);
    for (let i = states.length - 1; i >= 0 && ++states[i] === axes[step.partitions[i]].size; i--)
      states[i] = 0;
  });
  return sample.outline(cuts);
}

function sampleOf(sample: Sample, context: Context, shareOf: (column: number) => number) {
  const { compiled, axes, step, options } = context;
  const { whole } = axes[step.child];
  if (compiled.kind === 'value') {
    const { count, a, d, weights, columns } = spreadsFor(context, 4);
    for (let i = 0; i < count; i++) sample.add(a[i], d[i], weights[i] * shareOf(columns[i]));
    return;
  }
  const rows = rowsFor(context, [CLOSED_POINTS, SMOOTH[1], SMOOTH[2]]);
  const outs = run(compiled, rows);
  if (compiled.kind === 'histogram') {
    for (let i = 0; i < rows.count; i++) {
      const weight = rows.weights[i] * shareOf(rows.columns[i]);
      for (let k = 0; k + 1 < compiled.edges; k++)
        sample.add(outs[k][i], outs[k + 1][i], weight * outs[compiled.edges + k][i]);
    }
  }
  if (compiled.kind !== 'law') return;
  const { law, window } = compiled;
  const row = lawRow(law, outs, window, whole && law.kind === 'continuous');
  const { values, cut } = row;
  // Enough rows to see where the law lies; each costs several quantiles.
  const every = Math.max(1, Math.floor(rows.count / 500));
  for (let i = 0; i < rows.count; i++) {
    const share = rows.weights[i] * shareOf(rows.columns[i]);
    if (!(share > OUTSIDE) || !row.load(i)) continue;
    const quantile = (p: number, q: number) => quantileOf(law, window ? cut : undefined, p, q, values);
    const tail = Math.min(0.5, OUTSIDE / share);
    if (share > 1e-6 || i % every === 0) sample.reach(quantile(tail, 1 - tail), quantile(1 - tail, tail));
    if (i % every !== 0) continue;
    for (const [k, level] of LEVELS.entries())
      sample.addPoint(quantile(level, 1 - level), share * LEVEL_WEIGHTS[k]);
  }
  options.stop.check();
}

function quantileOf(law: Law, cut: Window | undefined, p: number, q: number, [a, b, c, d]: Float64Array) {
  return cut ? truncatedQuantile(law, cut, p, a, b, c, d, q) : law.quantile(p, a, b, c, d, q);
}

/** Values worth a bin of their own have at least this share. */
const ATOM = 1e-3;
const MOST_ATOMS = 60;
/** As "no damage" and "no damage" make a cost of 0: a value of this share needs no second way to it. */
const PLAIN_ATOM = 0.01;

/** Weighted values, from which the first bins are drawn. */
class Sample {
  private values: number[] = [];
  private weights: number[] = [];
  private singles = new Map<number, { share: number; count: number }>();
  private least = Infinity;
  private greatest = -Infinity;

  reach(from: number, to: number) {
    if (from < this.least) this.least = from;
    if (to > this.greatest) this.greatest = to;
  }

  addPoint(value: number, weight: number) {
    if (!Number.isFinite(value)) return;
    this.values.push(value);
    this.weights.push(weight);
  }

  add(from: number, to: number, weight: number) {
    if (!(weight > OUTSIDE)) return;
    this.reach(from, to);
    this.addPoint((from + to) / 2, weight);
    if (from !== to) return;
    const known = this.singles.get(from);
    if (known) {
      known.share += weight;
      known.count++;
    } else this.singles.set(from, { share: weight, count: 1 });
  }

  outline(cuts: readonly number[]): Outline | undefined {
    const { values, weights, least, greatest } = this;
    if (!values.length) return undefined;
    const order = Uint32Array.from(values.keys()).sort((i, k) => values[i] - values[k]);
    const total = weights.reduce((sum, weight) => sum + weight, 0);
    const quantile = (share: number) => {
      let below = 0;
      for (const i of order) {
        below += weights[i];
        if (below >= share * total) return values[i];
      }
      return values[order[order.length - 1]];
    };
    const atoms = [...this.singles]
      .filter(
        ([value, { share, count }]) =>
          cuts.includes(value) ||
          share >= PLAIN_ATOM * total ||
          (share >= ATOM * total && (count > 1 || values.length <= MOST_ATOMS)),
      )
      .sort(([, a], [, b]) => b.share - a.share)
      .slice(0, MOST_ATOMS)
      .map(([value]) => value);
    return {
      least,
      greatest,
      low: quantile(0.005),
      middle: quantile(0.5),
      high: quantile(0.995),
      atoms,
      cuts,
    };
  }
}
