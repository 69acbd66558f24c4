import type { Law } from '../../common/laws/lawTypes';
import { measureWindow, truncatedQuantile, type Window } from '../../common/laws/truncation';
import { lawRow } from '../expressions/lawColumns';
import { type Axis, NO_SHARE, placeIn } from './bins';
import type { ExpressionStep, Range } from './discretisePlan';
import { type Outline, STRETCH, type Stretch, WHOLE_ATOM } from './firstBins';
import { CLOSED_POINTS } from './points';
import { run, SMOOTH } from './rows';
import { type Context, choicesOf, columnShares, rowsFor, spreadsFor, type TableOptions } from './stepContext';

/** Shares of a law at which its quantiles stand for parts of it. */
const LEVELS = [5e-5, 5e-4, 0.003, 0.02, 0.1, 0.3, 0.5, 0.7, 0.9, 0.98, 0.997, 1 - 5e-4, 1 - 5e-5];
const LEVEL_WEIGHTS = [1e-4, 9e-4, 0.004, 0.035, 0.16, 0.2, 0.2, 0.2, 0.16, 0.035, 0.004, 9e-4, 1e-4];
/** Rows in which the law of a part is looked at. */
const ROWS = 50;
const MOST_ROWS = 400;
const GOLDEN = (Math.sqrt(5) - 1) / 2;
/** What lies further out is left out. */
const OUTSIDE = 1e-12;

/**
 * Where the values of a step lie, as far as its parents' first bins tell; nothing when it has no value. A single value
 * at which a range of a finding ends gets a bin however small its share: the range holds it. `range`: only what laws have
 * there, however little that is.
 */
export function outlineOfStep(
  step: ExpressionStep,
  axes: readonly Axis[],
  options: TableOptions,
  range?: Pick<Range, 'lower' | 'upper'>,
): Outline | undefined {
  const sample = new Sample();
  for (const { within, chance, part } of choicesOf(step, axes)) {
    if (part === undefined || !(chance > 0)) continue;
    const compiled = step.expressions[part];
    const read = [...new Set(compiled.program.inputs.map(({ position }) => position))];
    const turns = step.turns[part];
    const context: Context = {
      step,
      compiled,
      turns,
      read,
      within,
      axes,
      options,
      blur: new Map(),
      reported: { tail: Infinity },
      impossible: new Set(),
    };
    const shares = columnShares(axes, read, within);
    sample.begin(partsOf(axes, read));
    sampleOf(sample, context, (column) => chance * shares[column], range);
  }
  return sample.outline(axes[step.child]);
}

/** By column: which states it has of the axes with states. What hangs on them may lie apart. */
function partsOf(axes: readonly Axis[], read: readonly number[]): Int32Array {
  return read.reduce((before: Int32Array, axis) => {
    const { size, free } = axes[axis];
    const after = new Int32Array(before.length * size);
    for (let i = 0; i < before.length; i++)
      for (let k = 0; k < size; k++) after[i * size + k] = free ? before[i] : before[i] * size + k;
    return after;
  }, new Int32Array(1));
}

function sampleOf(
  sample: Sample,
  context: Context,
  shareOf: (column: number) => number,
  range?: Pick<Range, 'lower' | 'upper'>,
) {
  const { compiled, axes, step, options } = context;
  const child = axes[step.child];
  const { whole } = child;
  if (range && compiled.kind !== 'law') return;
  if (compiled.kind === 'value') {
    const { count, a, d, weights, columns } = spreadsFor(context, 4);
    for (let i = 0; i < count; i++)
      if (!context.impossible.has(columns[i]))
        sample.add(columns[i], a[i], d[i], weights[i] * shareOf(columns[i]), placeIn(child, a[i], d[i], 0.5));
    return;
  }
  const rows = rowsFor(context, [CLOSED_POINTS, SMOOTH[1], SMOOTH[2]]);
  const outs = run(compiled, rows);
  if (compiled.kind === 'histogram') {
    for (let i = 0; i < rows.count; i++) {
      const weight = rows.weights[i] * shareOf(rows.columns[i]);
      for (let k = 0; k + 1 < compiled.edges; k++)
        sample.add(rows.columns[i], outs[k][i], outs[k + 1][i], weight * outs[compiled.edges + k][i]);
    }
  }
  if (compiled.kind !== 'law') return;
  const { law, window } = compiled;
  const row = lawRow(law, outs, window, whole && law.kind === 'continuous', !!step.of.edges);
  const { values, cut } = row;
  const half = whole ? 0.5 : 0;
  const found = { ...cut };
  // Enough rows to see where the law lies in each part, in no step with the points of a bin: each costs several quantiles.
  const taken = Math.min(MOST_ROWS, ROWS * sample.partsHere()) / rows.count;
  const isTaken = (i: number) => (i * GOLDEN) % 1 < taken;
  for (let i = 0; i < rows.count; i++) {
    const column = rows.columns[i];
    let share = rows.weights[i] * shareOf(column);
    if (!(share > OUTSIDE) || !row.load(i)) continue;
    let own = window ? cut : undefined;
    if (own && own.lower === own.upper) {
      const isSought = !range || (own.lower >= range.lower - half && own.lower <= range.upper + half);
      if (isSought) sample.add(column, own.lower, own.upper, share);
      continue;
    }
    if (range) {
      const { lower, upper } = own ?? { lower: -Infinity, upper: Infinity };
      const [from, to] = [Math.max(range.lower - half, lower), Math.min(range.upper + half, upper)];
      const [a, b, c, d] = values;
      own = measureWindow(found, law, from, to, a, b, c, d);
      if (!(own.mass > NO_SHARE)) continue;
      share *= own.mass;
    }
    const quantile = (p: number, q: number) => quantileOf(law, own, p, q, values);
    const tail = range ? OUTSIDE : Math.min(0.5, OUTSIDE / share);
    if (share > 1e-6 || isTaken(i)) sample.reach(column, quantile(tail, 1 - tail), quantile(1 - tail, tail));
    if (!isTaken(i)) continue;
    for (const [k, level] of LEVELS.entries())
      sample.addPoint(column, quantile(level, 1 - level), share * LEVEL_WEIGHTS[k]);
  }
  options.stop.check();
}

function quantileOf(law: Law, cut: Window | undefined, p: number, q: number, [a, b, c, d]: Float64Array) {
  return cut ? truncatedQuantile(law, cut, p, a, b, c, d, q) : law.quantile(p, a, b, c, d, q);
}

/** Values worth a bin of their own have at least this share, or are all that a part of the whole can be. */
const ATOM = 1e-3;
const MOST_ATOMS = 60;
/** As "no damage" and "no damage" make a cost of 0: a value of this share needs no second way to it. */
const PLAIN_ATOM = 0.01;

/** Weighted values, from which the first bins are drawn. */
class Sample {
  private readonly values: number[] = [];
  private readonly weights: number[] = [];
  /** The part of the whole to which each value belongs. */
  private readonly parts: number[] = [];
  private readonly singles = new Map<number, { share: number; count: number }>();
  /** By part: its outer values. */
  private readonly ends: [least: number, greatest: number][] = [];
  private partOf: ArrayLike<number> = [0];
  private first = 0;

  /** Values that are added next belong to the parts that their columns have here. */
  begin(partOf: ArrayLike<number>) {
    this.first = this.ends.length;
    this.partOf = partOf;
  }

  partsHere(): number {
    let highest = 0;
    for (let i = 0; i < this.partOf.length; i++) highest = Math.max(highest, this.partOf[i]);
    return 1 + highest;
  }

  reach(column: number, from: number, to: number) {
    const ends = (this.ends[this.first + this.partOf[column]] ??= [Infinity, -Infinity]);
    if (from < ends[0]) ends[0] = from;
    if (to > ends[1]) ends[1] = to;
  }

  addPoint(column: number, value: number, weight: number) {
    if (!Number.isFinite(value)) return;
    this.values.push(value);
    this.weights.push(weight);
    this.parts.push(this.first + this.partOf[column]);
  }

  add(column: number, from: number, to: number, weight: number, middle = (from + to) / 2) {
    if (!(weight > OUTSIDE)) return;
    if (Number.isFinite(from + to)) {
      this.reach(column, from, to);
      this.addPoint(column, middle, weight);
    }
    if (from !== to) return;
    const known = this.singles.get(from);
    if (known) {
      known.share += weight;
      known.count++;
    } else this.singles.set(from, { share: weight, count: 1 });
  }

  outline(axis: Pick<Axis, 'whole' | 'cuts'>): Outline | undefined {
    const { values, weights, parts, ends } = this;
    if (!values.length && !this.singles.size) return undefined;
    const total = weights.reduce((sum, weight) => sum + weight, 0);
    const atoms = this.atomsOf(total, axis);
    const known = new Set(atoms);
    const order = Uint32Array.from(
      known.size ? values.flatMap((value, i) => (known.has(value) ? [] : i)) : values.keys(),
    ).sort((i, k) => values[i] - values[k]);
    const inParts = new Map<number, number[] | Uint32Array>();
    if (ends.length === 1 && order.length) inParts.set(0, order);
    else
      for (const i of order) {
        const part = inParts.get(parts[i]) as number[] | undefined;
        if (part) part.push(i);
        else inParts.set(parts[i], [i]);
      }
    const stretchOf = (own: ArrayLike<number>, [least, greatest]: [number, number]): Stretch => {
      let all = 0;
      for (let i = 0; i < own.length; i++) all += weights[own[i]];
      let [below, next] = [0, 0];
      const inner = STRETCH.slice(1, -1).map((share) => {
        while (next < own.length - 1 && below + weights[own[next]] < share * all)
          below += weights[own[next++]];
        return values[own[next]];
      });
      return [least, ...inner, greatest];
    };
    const stretches = [...inParts].map(([part, own]) => stretchOf(own, ends[part]));
    if (stretches.length < 2) return { stretches, atoms };
    const least = stretches.reduce((most, places) => Math.min(most, places[0]), Infinity);
    const greatest = stretches.reduce((most, places) => Math.max(most, places[places.length - 1]), -Infinity);
    return { stretches: [stretchOf(order, [least, greatest]), ...stretches], atoms };
  }

  private atomsOf(total: number, { whole, cuts }: Pick<Axis, 'whole' | 'cuts'>): number[] {
    const { singles, values, ends } = this;
    const alone = new Set(ends.flatMap(([least, greatest]) => (least === greatest ? [least] : [])));
    const isAtom = ([value, { share, count }]: [number, { share: number; count: number }]) =>
      !Number.isFinite(value) ||
      (whole
        ? share >= WHOLE_ATOM * total
        : cuts.includes(value) ||
          alone.has(value) ||
          share >= PLAIN_ATOM * total ||
          (share >= ATOM * total && (count > 1 || values.length <= MOST_ATOMS)));
    return [...singles]
      .filter(isAtom)
      .sort(([, a], [, b]) => b.share - a.share)
      .slice(0, MOST_ATOMS)
      .map(([value]) => value);
  }
}
