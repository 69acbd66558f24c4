import { standardNormalCdf, standardNormalQuantile } from '../../common/laws/standardNormal';
import type { SeriesBand } from '../../common/routes/seriesReportTypes';
import type { Course } from '../learning/series/smoother';
import { meanOf } from '../numeric/moments';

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
  const [lowest, highest] = [Math.min(...means) - widest, Math.max(...means) + widest];
  const centre = meanOf(means);
  const spread = Math.sqrt(
    means.reduce((sum, mean, i) => sum + (mean - centre) ** 2 + spreads[i] ** 2, 0) / means.length,
  );
  return SHARES.map((share, k) => {
    let [low, high] = [lowest, highest];
    // One normal law in place of all is near, and each step from there a good one.
    let place = centre + SCORES[k] * spread;
    for (let round = 0; round < 40 && high > low; round++) {
      let below = 0;
      let density = 0;
      for (let i = 0; i < means.length; i++) {
        const z = (place - means[i]) / spreads[i];
        below += spreads[i] > 0 ? standardNormalCdf(z) : Number(means[i] <= place);
        if (spreads[i] > 0) density += Math.exp(-0.5 * z * z) / spreads[i];
      }
      const missing = share * means.length - below;
      if (missing > 0) low = place;
      else high = place;
      const step = (missing * Math.sqrt(2 * Math.PI)) / density;
      if (Math.abs(step) < 1e-7 * spread) break;
      const next = place + step;
      place = next > low && next < high ? next : (low + high) / 2;
    }
    return back(place);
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
