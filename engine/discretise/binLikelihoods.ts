/*
 * Fills a table with the logarithm of how likely an observed value is in each column, a column
 * being one combination of the parents' bins. Formulas are measured by the share of their spread
 * that falls in a window around the value; laws and histograms by their density at points within
 * the bins, averaged by weight. Narrow laws can slip between those points, so `lookBetween` then
 * replaces the entries concerned. The table must come in filled with zeros, because shares are
 * added to it before the logarithm is taken.
 */
import type { CompiledExpression } from '../expressions/compileNode';
import { lawColumns } from '../expressions/lawColumns';
import { MET, NARROWER } from '../expressions/variableColumns';
import type { Axis } from './bins';
import type { ExpressionStep } from './discretisePlan';
import { CLOSED_POINTS } from './points';
import { type Rows, run } from './rows';
import { spreadBelow } from './spreads';
import { type Context, rowsFor, spreadsFor } from './stepContext';

/** Points further apart than this many standard deviations may have the value between them. */
const WIDE = 1.5;

/** How likely the observed value is in each column, as a logarithm. */
export function fillLogLikelihood(table: Float64Array, context: Context, value: number) {
  const { compiled, step, axes, options } = context;
  const { whole } = axes[step.child];
  if (compiled.kind === 'value') {
    const { count, a, b, c, d, weights, columns } = spreadsFor(context);
    // Half the window. For whole numbers it reaches halfway to both neighbours; else the result is
    // divided by the full width: a share of 0.1 within 10 ± 0.2 gives a density of 0.1 / 0.4 =
    // 0.25.
    const width = whole ? 0.5 : options.tolerance;
    // For a spread without width, which `spreadBelow` cannot divide up: it hits the window or
    // misses it. A near hit, within MET of the half width, counts 1 / NARROWER instead of 1.
    const shareAt = (x: number) => {
      if (whole) return Number(Math.round(x) === value);
      const missed = Math.abs(x - value);
      return missed < MET * width ? 1 / NARROWER : Number(missed <= width);
    };
    for (let i = 0; i < count; i++) {
      if (!(weights[i] > 0)) continue;
      const share =
        a[i] < d[i]
          ? spreadBelow(value + width, a[i], b[i], c[i], d[i]) -
            spreadBelow(value - width, a[i], b[i], c[i], d[i])
          : shareAt(a[i]);
      table[columns[i]] += weights[i] * share;
    }
    // Other states may have a density, so that single values are divided by the window as well.
    for (let i = 0; i < table.length; i++) table[i] = Math.log(table[i] / (whole ? 1 : 2 * width));
    return;
  }
  const rows = rowsFor(context, [CLOSED_POINTS, CLOSED_POINTS, CLOSED_POINTS]);
  const outs = run(compiled, rows);
  const logs = new Float64Array(rows.count);
  const values = new Float64Array(rows.count).fill(value);
  if (compiled.kind === 'law') {
    const { law, window } = compiled;
    const nearest = !!step.of.edges;
    lawColumns(law, outs, { window, whole, nearest }).addLogDensity(logs, values, rows.count);
    // Further observed children are added row by row, before the average: they share the parents'
    // exact values, and that tie would be lost if each were averaged by itself.
    for (const other of step.beside ?? []) addLogDensity(logs, other, rows, axes);
  } else if (compiled.kind === 'histogram') {
    const { edges } = compiled;
    for (let i = 0; i < rows.count; i++) {
      let density = 0;
      // The first `edges` columns are the edges and those after them the shares, so 3 edges have
      // their 2 shares in columns 3 and 4. A share of 0.4 from 2 to 6 is a density of 0.1. On an
      // edge between two pieces the later one wins, and a piece without width counts with its
      // share.
      for (let piece = 0; piece + 1 < edges; piece++) {
        const from = outs[piece][i];
        const to = outs[piece + 1][i];
        if (value >= from && value <= to) density = outs[edges + piece][i] / (to - from || 1);
      }
      logs[i] = Math.log(density);
    }
  }
  // Densities are summed relative to the highest of their column, as exp() of a very low logarithm
  // would be 0. Two rows of weight 0.5 at -1000 and -1001 give 0.5 + 0.184 = 0.684, and so -1000 -
  // 0.38 = -1000.38.
  const highest = new Float64Array(table.length).fill(-Infinity);
  for (let i = 0; i < rows.count; i++) {
    if (rows.weights[i] > 0 && logs[i] > highest[rows.columns[i]]) highest[rows.columns[i]] = logs[i];
  }
  for (let i = 0; i < rows.count; i++) {
    const column = rows.columns[i];
    if (rows.weights[i] > 0 && logs[i] > -Infinity)
      table[column] += rows.weights[i] * Math.exp(logs[i] - highest[column]);
  }
  // A column that no row reached has the sum 0; `|| 1` makes its logarithm 0, and the highest
  // keeps it at -Infinity.
  for (let i = 0; i < table.length; i++) table[i] = highest[i] + Math.log(table[i] || 1);
  // Left out with children beside it, because it overwrites entries and would drop their part.
  if (compiled.kind === 'law' && !whole && !step.beside?.length)
    lookBetween(table, rows, compiled, outs, values);
}

function addLogDensity(
  logs: Float64Array,
  { expressions: [compiled], child, value, of }: ExpressionStep,
  rows: Rows,
  axes: readonly Axis[],
) {
  if (compiled.kind !== 'law') return;
  const { whole } = axes[child];
  const values = new Float64Array(rows.count).fill(value!);
  const options = { window: compiled.window, whole, nearest: !!of.edges };
  lawColumns(compiled.law, run(compiled, rows), options).addLogDensity(logs, values, rows.count);
}

/**
 * A law that is narrow beside its column has the value between two points, or nowhere: its mean density there is the
 * share that it passes over the value, by the way that it goes.
 */
function lookBetween(
  table: Float64Array,
  { count, columns }: Rows,
  { law, window }: Extract<CompiledExpression, { kind: 'law' }>,
  outs: Float64Array[],
  values: Float64Array,
) {
  const [a, b, c, d] = outs;
  const [from, to, deviation] = [Infinity, -Infinity, Infinity].map((start) =>
    new Float64Array(table.length).fill(start),
  );
  // Rows whose parameters the law refuses are passed over. A column with no other rows keeps its
  // infinite starts and never counts as wide.
  for (let i = 0; i < count; i++) {
    if (law.check(a[i], b[i], c[i], d[i])) continue;
    const column = columns[i];
    const mean = law.mean(a[i], b[i], c[i], d[i]);
    from[column] = Math.min(from[column], mean);
    to[column] = Math.max(to[column], mean);
    deviation[column] = Math.min(deviation[column], Math.sqrt(law.variance(a[i], b[i], c[i], d[i])));
  }
  // Compares the way that the mean goes within the column with the smallest deviation there: from
  // 0 to 10 with a deviation of 1 is wide, as 10 > 4 × 1.5 × 1.
  const wide = (column: number) => to[column] - from[column] > 4 * WIDE * deviation[column];
  if (!table.some((_, column) => wide(column))) return;
  const below = new Float64Array(count);
  lawColumns(law, outs, { window }).cdf(below, values, count);
  // Start at the opposite ends of what a cdf can be, so that the first row replaces both.
  const [least, greatest] = [1, 0].map((start) => new Float64Array(table.length).fill(start));
  for (let i = 0; i < count; i++) {
    least[columns[i]] = Math.min(least[columns[i]], below[i]);
    greatest[columns[i]] = Math.max(greatest[columns[i]], below[i]);
  }
  for (let i = 0; i < table.length; i++) {
    // As the mean goes from 0 to 10 past a value of 4, the share below it falls from about 1 to 0,
    // which gives a mean density of 1 / 10. At a value of 20 nothing passes over it, and the entry
    // stays as it was.
    const passed = greatest[i] - least[i];
    if (wide(i) && passed > 1e-9) table[i] = Math.log(passed / (to[i] - from[i]));
  }
}
