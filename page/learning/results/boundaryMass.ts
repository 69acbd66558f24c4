/*
 * Puts into words how much probability lies close to the ends of a bounded range. A cumulative
 * distribution comes from the exact form if there is one, else from the stored percentiles, and
 * the shares near both ends are read from it. The result is null when the bounds, the distribution
 * or a share to report is missing.
 */
import type { SummaryStatistics } from '../../../common/document/resultTypes';
import { exactMixtureCdf } from '../../../common/laws/exactMixture';
import { storedDistribution } from '../../../common/results/distribution';
import { type PiledShares, piledShares } from '../../../common/results/piledShares';
import { isFiniteNumber, threeSignificant } from '../../kit/text/displayNumbers';

interface BoundaryMass extends PiledShares {
  text: string;
}

interface Bounds {
  min?: number | null;
  max?: number | null;
}

/** Tells of probability that is piled up against the ends of what is possible. */
export function describeBoundaryMass(
  statistics: SummaryStatistics | null | undefined,
  bounds: Bounds | null | undefined,
  threshold = 0.001,
): BoundaryMass | null {
  const { min, max } = bounds ?? {};
  // Both bounds must be finite and in order, as a share is measured from each end.
  if (!statistics || !isFiniteNumber(min) || !isFiniteNumber(max) || max <= min) return null;
  const cdf = exactMixtureCdf(statistics.exactForm) ?? percentileCdf(statistics, min, max);
  if (!cdf) return null;
  const piled = piledShares(cdf, [min, max], { threshold });
  const { width, lo, hi } = piled;
  const edges = [
    [lo, min],
    [hi, max],
  ] as const;
  // An end with an undefined share adds no part, so the text may name one end or both.
  const parts = edges.flatMap(([mass, bound]) =>
    mass === undefined
      ? []
      : [[shareText(mass), `within ${threeSignificant(width)} of ${threeSignificant(bound)}`] as const],
  );
  if (!parts.length) return null;
  // Only the first part carries the full wording, as in "2% of the probability is within 0.01 of
  // 0; 3% within 0.01 of 1."
  const text = parts
    .map(([percent, place], i) => `${percent} ${i ? '' : 'of the probability is '}${place}`)
    .join('; ');
  return { ...piled, text: `${text}.` };
}

function shareText(share: number) {
  const percent = 100 * share;
  // A share of 0.01234 reads "1.2%", and 0.1234 reads "12.3%".
  const maximumSignificantDigits = percent < 10 ? 2 : 3;
  return `${percent.toLocaleString('en-GB', { maximumSignificantDigits })}%`;
}

/** Between the percentiles of a result, from bound to bound. */
function percentileCdf({ percentiles }: SummaryStatistics, min: number, max: number) {
  // Stored percentiles 0 and 100 are dropped, because the bounds take their places below.
  const inner = Object.entries(percentiles ?? {}).filter(([percent]) => Number(percent) % 100 !== 0);
  if (inner.length < 2) return undefined;
  const statistics = { percentiles: { ...Object.fromEntries(inner), 0: min, 100: max } };
  return storedDistribution({ summaryStatistics: statistics }, { type: 'ContinuousInterval' })?.cdf;
}
