import { standardNormalCdf, standardNormalQuantile } from '../../common/laws/standardNormal';
import type { SeriesBand } from '../../common/routes/seriesReportTypes';
import type { Course } from '../learning/series/smoother';

const SHARES = [0.05, 0.25, 0.5, 0.75, 0.95];
const SCORES = SHARES.map((share) => standardNormalQuantile(share));

/** Turns numbers of the model's scale into those of the data. */
export type Back = (value: number) => number;

/** Quantiles of drawn values, which may weigh differently. Nothing where half of them are missing. */
export function drawnBand(values: readonly number[], back: Back, weights?: ArrayLike<number>): SeriesBand {
  const order = [...values.keys()].filter((i) => Number.isFinite(values[i]));
  if (order.length < values.length / 2) return [];
  order.sort((a, b) => values[a] - values[b]);
  const reached: number[] = [];
  let sum = 0;
  for (const i of order) {
    const weight = weights?.[i] ?? 1;
    reached.push(sum + weight / 2);
    sum += weight;
  }
  let at = 0;
  return SHARES.map((share) => {
    const wanted = share * sum;
    while (at < order.length - 1 && reached[at] < wanted) at++;
    const [low, high] = [Math.max(0, at - 1), at];
    const gap = reached[high] - reached[low];
    const part = gap > 0 ? Math.min(1, Math.max(0, (wanted - reached[low]) / gap)) : 0;
    const [from, to] = [values[order[low]], values[order[high]]];
    // Nothing lies between counts.
    if (Number.isInteger(from) && Number.isInteger(to)) return back(part < 0.5 ? from : to);
    return back(from + part * (to - from));
  });
}

/** Quantiles in one row of Normal laws that weigh alike, one for each draw of the parameters. */
export function mixtureBand(found: readonly Course[], row: number, back: Back): SeriesBand {
  const means = found.map(({ mean }) => mean[row]);
  const spreads = found.map(({ variance }) => Math.sqrt(variance[row]));
  if (!means.every(Number.isFinite)) return [];
  if (means.length === 1) return SCORES.map((z) => back(means[0] + z * spreads[0]));
  const widest = 8 * Math.max(...spreads);
  return SHARES.map((share) => {
    let [low, high] = [Math.min(...means) - widest, Math.max(...means) + widest];
    for (let round = 0; round < 40 && high > low; round++) {
      const middle = (low + high) / 2;
      let below = 0;
      for (let i = 0; i < means.length; i++)
        below +=
          spreads[i] > 0 ? standardNormalCdf((middle - means[i]) / spreads[i]) : Number(means[i] <= middle);
      if (below < share * means.length) low = middle;
      else high = middle;
    }
    return back((low + high) / 2);
  });
}

/** The bands of all rows. */
export function mixtureBands(found: readonly Course[], back: Back): SeriesBand[] {
  return Array.from(found[0].mean, (_, row) => mixtureBand(found, row, back));
}

/** The share of values inside the outer band. */
export function coverageOf(
  observed: readonly (number | null)[],
  bands: readonly SeriesBand[],
): number | undefined {
  const told = observed.flatMap((value, row) =>
    value !== null && bands[row]?.length ? [{ value, band: bands[row] }] : [],
  );
  if (!told.length) return undefined;
  return told.filter(({ value, band }) => value >= band[0] && value <= band[4]).length / told.length;
}
