/*
 * Cuts two drivers into ranges or states and gives the mean of a numeric target in each cell of
 * the grid. The cells are first filled from the weighted draws. Where the three nodes have a joint
 * normal law and the drivers aren't tied to each other, means and probabilities computed from that
 * law are laid over them. Both ways must use the same cuts, as cells are matched by row and column
 * alone.
 */
import { standardNormalCdf, standardNormalDensity } from '../../common/laws/standardNormal';
import type { SurfaceConfig } from '../../common/routes/analysisRouteTypes';
import type { ResponseSurfaceCell, ResponseSurfaceReport } from '../../common/routes/surfaceReportTypes';
import {
  type AnalysisRequest,
  calculatedCase,
  FROM_EXACT_LAW,
  type ReadNode,
  readNodes,
  requireAll,
  requireOneBlock,
  settingsOf,
} from '../calculation/caseForAnalyses';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { exactJoints, type LinearLaw } from './exactJoints';
import {
  type Categories,
  type Category,
  categoriesOf,
  categoryLabels,
  drawnOnLine,
  isNumeric,
  numbersOf,
} from './nodeColumns';
import { named } from './nodeLaw';
import { normalCuts, normalPlaces } from './normalPairs';

const BINS = 8;
const MOST_BINS = 64;

/** The mean of a target over the joint grid of two other nodes. */
export async function surfaceReport(
  request: AnalysisRequest<SurfaceConfig>,
  context: RouteContext,
): Promise<ResponseSurfaceReport> {
  const { target: targetName, nodes: names, bins: asked } = settingsOf(request);
  if (!targetName || names?.length !== 2) throw new Refusal('Choose a numeric target and two drivers.');
  // A missing, zero or unreadable number becomes 8, and the rest is rounded and kept within 2 to
  // 64: 1 gives 2, 500 gives 64.
  const bins = Math.min(MOST_BINS, Math.max(2, Math.round(Number(asked)) || BINS));
  const calculated = await calculatedCase(request, context);
  const nodes = requireAll(await readNodes(calculated, [targetName, ...names], context), calculated);
  if (nodes.length !== 3) throw new Refusal('One of the three nodes is not in the model.');
  const [target, x, y] = nodes.map((node) => ({ ...node, drawn: drawnOnLine(node) }));
  if (!isNumeric(target)) throw new Refusal(`“${target.name}” has no mean: choose a numeric target.`);
  requireOneBlock(nodes);

  // The order is a contract: normalCells takes places 0 and 1 as the drivers and 2 as the target.
  const law = (await exactJoints(calculated, target.block.address, context)).linear([x, y, target]);
  const exact = law?.normal && separates(law) ? law : undefined;
  const rows = exact
    ? normalParts(x, exact.means[0], exact.covariance[0][0], bins)
    : categoriesOf(x, { bins });
  const columns = exact
    ? normalParts(y, exact.means[1], exact.covariance[1][1], bins)
    : categoriesOf(y, { bins });
  const cells = sampledCells(target, rows, columns);
  if (exact) {
    normalCells(exact, bins).forEach((row, i) => {
      row.forEach((cell, j) => {
        // Replaces the sampled mean and adds the probability, while the count of draws stays.
        Object.assign(cells[i][j], cell);
      });
    });
  }
  return {
    x: { ...named(x), categories: told(rows.parts) },
    y: { ...named(y), categories: told(columns.parts) },
    cells,
    target: named(target),
    exact: exact && true,
    ...(calculated.sample && FROM_EXACT_LAW),
  };
}

/** Ranges without an end have a name in its place. */
function told(parts: Category[]): Category[] {
  const labels = categoryLabels(parts);
  return parts.map((part, i) =>
    'label' in part || (Number.isFinite(part.lo) && Number.isFinite(part.hi)) ? part : { label: labels[i] },
  );
}

function sampledCells(target: ReadNode, rows: Categories, columns: Categories): ResponseSurfaceCell[][] {
  const { weights } = target.block;
  const values = numbersOf(target)!;
  const size = columns.parts.length;
  // One flat array, row after row: with 8 columns, row 2 and column 3 are at 2 * 8 + 3 = 19.
  const counts = new Float64Array(rows.parts.length * size);
  const sums = new Float64Array(counts.length);
  const shares = new Float64Array(counts.length);
  const squares = new Float64Array(counts.length);
  for (let i = 0; i < values.length; i++) {
    const weight = weights ? weights[i] : 1;
    // Written as a negation so that a NaN weight is skipped too. A negative category means that
    // the draw belongs to none.
    if (!(weight > 0) || rows.of[i] < 0 || columns.of[i] < 0 || !Number.isFinite(values[i])) continue;
    const cell = rows.of[i] * size + columns.of[i];
    counts[cell]++;
    shares[cell] += weight;
    // Needed for the effective count, the squared sum of weights over the sum of their squares:
    // weights 1 and 1 count as 2, but 1 and 0.01 as 1.
    squares[cell] += weight * weight;
    sums[cell] += weight * values[i];
  }
  return rows.parts.map((_, row) =>
    columns.parts.map((__, column): ResponseSurfaceCell => {
      const cell = row * size + column;
      if (!counts[cell]) return { count: 0, mean: null };
      // Draws that weigh next to nothing make no cell trustworthy.
      return { count: Math.round(shares[cell] ** 2 / squares[cell]), mean: sums[cell] / shares[cell] };
    }),
  );
}

/** The drivers vary, and neither follows from the other. */
function separates({ covariance: [[first, both], [, second]] }: LinearLaw) {
  // Positive variances are checked first, so the division is never by zero. The margin below 1
  // matters to normalCells, which divides by the root of what the squared correlation leaves.
  return first > 0 && second > 0 && (both * both) / (first * second) < 1 - 1e-9;
}

/** Equally probable ranges of a normal driver, with the draws that lie in each. */
function normalParts({ drawn }: ReadNode, mean: number, variance: number, bins: number): Categories {
  const ends = normalCuts(bins).map((z) => mean + z * Math.sqrt(variance));
  const inner = ends.slice(1, -1);
  // A draw's range is the number of inner ends below it, so a value on an end belongs to the lower
  // range, and values beyond the outer ends go to the first or last.
  return {
    parts: ends.slice(1).map((hi, i) => ({ lo: ends[i], hi, mid: Number.NaN })),
    of: Int16Array.from(drawn.column, (value) => inner.filter((end) => value > end).length),
  };
}

/** Probability and mean of the third variable in each cell of the first two. */
function normalCells({ means, covariance }: LinearLaw, bins: number): ResponseSurfaceCell[][] {
  const spreads = covariance.map((row, i) => Math.sqrt(row[i]));
  const correlation = covariance[0][1] / (spreads[0] * spreads[1]);
  const rest = Math.sqrt(1 - correlation * correlation);
  // The target by both drivers in units of their spread.
  const [a, b] = [covariance[0][2] / spreads[0], covariance[1][2] / spreads[1]];
  // Slopes of the target on each driver with the other held fixed. With correlation 0.5, a = 2 and
  // b = 1 they are 1.5 / 0.75 = 2 and 0: y only seemed to matter through x.
  const [byX, byY] = [(a - correlation * b) / rest ** 2, (b - correlation * a) / rest ** 2];
  const cuts = normalCuts(bins);
  return cuts.slice(1).map((to, row) => {
    const { places, shares } = normalPlaces(cuts[row], to);
    return cuts.slice(1).map((end, column): ResponseSurfaceCell => {
      let [probability, sumX, sumY] = [0, 0, 0];
      places.forEach((x, i) => {
        // At a given x, the second driver is normal around correlation * x with spread `rest`, so
        // its cuts are put in those units.
        const [lower, upper] = [cuts[column], end].map((cut) => (cut - correlation * x) / rest);
        const mass = shares[i] * (standardNormalCdf(upper) - standardNormalCdf(lower));
        // The part of y that x doesn't explain, summed over the range: z times the normal density
        // integrates to the density at the lower cut less that at the upper.
        const shift = shares[i] * rest * (standardNormalDensity(lower) - standardNormalDensity(upper));
        probability += mass;
        sumX += mass * x;
        sumY += mass * correlation * x + shift;
      });
      // The sums divided by the probability are the drivers' mean places in the cell, and the
      // slopes turn them into a shift from the target's mean. With strongly correlated drivers a
      // far corner can have practically no probability, and then there is no mean.
      const mean = probability > 1e-300 ? means[2] + (byX * sumX + byY * sumY) / probability : null;
      return { mean, probability, exact: true };
    });
  });
}
