import type { SeriesSpec } from '../../../common/document/learningTypes';

/** What each position of the season adds to the trend, or multiplies it by: the average over all periods. */
export function seasonalEffects(
  { period: given = 12, log = false }: SeriesSpec,
  observed: readonly (number | null)[],
): { method: string; multiplicative: boolean; effects: number[] } {
  const period = Math.round(given);
  // An even period has no middle row, so its two ends count half.
  const half = Math.floor(period / 2);
  const weightOf = (by: number) => (period % 2 === 0 && Math.abs(by) === half ? 0.5 : 1) / period;
  const sums = new Float64Array(period);
  const counts = new Float64Array(period);
  for (let row = half; row < observed.length - half; row++) {
    let trend = 0;
    for (let by = -half; by <= half; by++) trend += weightOf(by) * (observed[row + by] ?? Number.NaN);
    const value = observed[row];
    const effect = value === null ? Number.NaN : log ? value / trend : value - trend;
    if (!Number.isFinite(effect)) continue;
    sums[row % period] += effect;
    counts[row % period] += 1;
  }
  const effects = Array.from(sums, (sum, k) => sum / counts[k]);
  const average = effects.reduce((sum, effect) => sum + effect, 0) / period;
  return {
    method: log ? 'Multiplicative' : 'Additive',
    multiplicative: log,
    effects: effects.map((effect) => (log ? effect / average : effect - average)),
  };
}
