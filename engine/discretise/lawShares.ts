import { cumulativeEnds } from '../../common/laws/lawBins';
import type { Law } from '../../common/laws/lawTypes';
import { massBetween, truncatedCdf, type Window } from '../../common/laws/truncation';
import { lawRow } from '../expressions/lawColumns';
import { type Axis, NO_SHARE } from './bins';
import { tailOf } from './endless';
import { addNormalShares, normalEdges } from './normalBins';
import { type Rows, run, SMOOTH } from './rows';
import { type Context, rowsFor } from './stepContext';

/** Bins whose law changes by more than this many standard deviations between two points need more of them. */
const FURTHEST_STEP = 1.5;
const MOST_PARTS = 16;
const MOST_LAW_ROWS = 40_000;
/** Less than this share of a law is left out, unless what was found lies there. */
const SLIGHT = 1e-18;

/** Adds the shares of each row's law in the bins of the child. */
export function addLaws(table: Float64Array, context: Context, law: Law) {
  const { compiled, axes, step } = context;
  const { lower, upper, size, whole, far } = axes[step.child];
  let rows = rowsFor(context, SMOOTH);
  let outs = run(compiled, rows);
  const parts = partsNeeded(law, outs, rows, context);
  if (parts.some((count) => count > 1)) {
    rows = rowsFor(context, SMOOTH, parts);
    outs = run(compiled, rows);
  }
  const window = compiled.kind === 'law' && compiled.window;
  const row = lawRow(law, outs, window, whole && law.kind === 'continuous', !!step.of.edges);
  const { values, cut } = row;
  const edges = window || whole ? undefined : normalEdges(law, upper!);
  const { from, to } = cumulativeEnds(law, lower!, upper!);
  let first = 0;
  for (let i = 0; i < rows.count; i++) {
    if (!row.load(i)) continue;
    const start = rows.columns[i] * size;
    const weight = rows.weights[i];
    // Of a law with nothing between the node's ends, the nearest one is left.
    if (window && cut.lower === cut.upper) table[start + binHolding(lower!, upper!, cut.lower)] += weight;
    else if (far) addAllShares(table, start, from, to, law, window ? cut : undefined, values, weight);
    else if (edges) {
      const deviation = law.name === 'Normal' ? Math.sqrt(values[1]) : values[1];
      first = addNormalShares(table, start, edges, first, values[0], deviation, weight);
    } else first = addLawShares(table, start, to, first, law, window ? cut : undefined, values, weight);
  }
  if (axes[step.child].gaps.length) leaveGaps(table, axes[step.child]);
  context.options.stop.check();
}

/** A value at which one bin ends and another begins lies in the second. */
function binHolding(lower: Float64Array, upper: Float64Array, value: number): number {
  const begins = lower.indexOf(value);
  const holds = begins < 0 ? upper.findIndex((to) => to >= value) : begins;
  return holds < 0 ? upper.length - 1 : holds;
}

/** What a law has between the states belongs to all of them alike. */
function leaveGaps(table: Float64Array, { lower, upper, size, gaps }: Axis) {
  const isBetween = (bin: number) => gaps.some(([from, to]) => lower![bin] >= from && upper![bin] <= to);
  const between = Array.from(lower!.keys()).filter(isBetween);
  for (let start = 0; start < table.length; start += size) {
    const lost = between.reduce((sum, bin) => sum + table[start + bin], 0);
    const all = table.subarray(start, start + size).reduce((sum, share) => sum + share, 0);
    if (!(lost > 0 && lost < all)) continue;
    for (const bin of between) table[start + bin] = 0;
    for (let bin = 0; bin < size; bin++) table[start + bin] *= all / (all - lost);
  }
}

/** Every bin's share, as exact in the tails as in the middle. The outer bins take what lies beyond. */
function addAllShares(
  cells: Float64Array,
  start: number,
  lower: ArrayLike<number>,
  upper: ArrayLike<number>,
  law: Law,
  cut: Window | undefined,
  [a, b, c, d]: Float64Array,
  weight: number,
) {
  const last = upper.length - 1;
  for (let bin = 0; bin <= last; bin++) {
    const from = bin ? lower[bin] : -Infinity;
    const share = weight * massBetween(law, cut, from, bin < last ? upper[bin] : Infinity, a, b, c, d);
    if (share > NO_SHARE) cells[start + bin] += share;
  }
}

/** The same as `addNormalShares` for any law. */
function addLawShares(
  cells: Float64Array,
  start: number,
  upper: ArrayLike<number>,
  first: number,
  law: Law,
  cut: Window | undefined,
  values: Float64Array,
  weight: number,
): number {
  const a = values[0];
  const b = values[1];
  const c = values[2];
  const d = values[3];
  const last = upper.length - 1;
  let bin = first;
  let below = 0;
  for (; bin > 0; bin--) {
    below = cut ? truncatedCdf(law, cut, upper[bin - 1], a, b, c, d) : law.cdf(upper[bin - 1], a, b, c, d);
    if (below <= SLIGHT) break;
  }
  if (bin === 0) below = 0;
  let begun = -1;
  let above = 1 - below;
  for (; bin < last && above > SLIGHT; bin++) {
    let share: number;
    if (cut || above > 0.5) {
      const upTo = cut ? truncatedCdf(law, cut, upper[bin], a, b, c, d) : law.cdf(upper[bin], a, b, c, d);
      share = upTo - below;
      below = upTo;
      above = 1 - upTo;
      if (begun < 0 && upTo > SLIGHT) begun = bin;
    } else {
      // From the middle on by what lies above, which keeps its digits there.
      const rest = law.survival(upper[bin], a, b, c, d);
      share = above - rest;
      above = rest;
    }
    if (share > 0) cells[start + bin] += weight * share;
  }
  cells[start + bin] += weight * above;
  return begun < 0 ? bin : begun;
}

/** Laws of one step that are asked how their tails fall; those without a variance always are. */
const TAILS_ASKED = 20;

/** Into how many parts the bins of each axis must be cut so that no law falls between the points. */
function partsNeeded(
  law: Law,
  outs: Float64Array[],
  { count, columns, lengths }: Rows,
  { read, axes, blur, reported, compiled }: Context,
) {
  const isCut = compiled.kind === 'law' && compiled.window;
  const row = lawRow(law, outs, isCut, false);
  const { values, cut } = row;
  const means = new Float64Array(count).fill(Number.NaN);
  const deviations = new Float64Array(count);
  for (let i = 0; i < count; i++) {
    if (!row.load(i)) continue;
    const [a, b, c, d] = values;
    means[i] = law.mean(a, b, c, d);
    deviations[i] = Math.sqrt(law.variance(a, b, c, d));
    if (i < TAILS_ASKED || !Number.isFinite(deviations[i]))
      reported.tail = Math.min(reported.tail, tailOf(law, isCut ? cut : undefined, values));
  }
  let rows = count;
  let step = count;
  return read.map((axis, k) => {
    step /= lengths[k];
    if (!axes[axis].free) return 1;
    let furthest = 0;
    const { size } = axes[axis];
    const own = blur.get(axis) ?? new Float64Array(size);
    blur.set(axis, own);
    const inner = read.slice(k + 1).reduce((product, other) => product * axes[other].size, 1);
    for (let i = 0; i + step < count; i++) {
      if (columns[i] !== columns[i + step]) continue;
      const distance = Math.abs(means[i + step] - means[i]) / Math.min(deviations[i], deviations[i + step]);
      if (!(distance < Infinity)) continue;
      if (distance > furthest) furthest = distance;
      const bin = Math.floor(columns[i] / inner) % size;
      // Points stand about half a bin apart.
      own[bin] = Math.max(own[bin], distance ** 2 / 3);
    }
    const parts = Math.max(
      1,
      Math.min(MOST_PARTS, Math.ceil(furthest / FURTHEST_STEP), Math.floor(MOST_LAW_ROWS / rows)),
    );
    rows *= parts;
    return parts;
  });
}
