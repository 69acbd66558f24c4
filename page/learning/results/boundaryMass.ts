import type { SummaryStatistics } from '../../../common/document/resultTypes';
import { exactMixtureCdf } from '../../../common/laws/exactMixture';
import { storedDistribution } from '../../../common/results/distribution';
import { isFiniteNumber, threeSignificant } from '../../kit/text/displayNumbers';

/** Probability that is piled up against the ends of what is possible. */
interface BoundaryMass {
  /** The stretch that is looked at: a hundredth of the whole range. */
  width: number;
  /** The share within `width` of an end, where it is piled up there. */
  lo?: number;
  hi?: number;
  text: string;
}

interface Bounds {
  min?: number | null;
  max?: number | null;
}

export function describeBoundaryMass(
  statistics: SummaryStatistics | null | undefined,
  bounds: Bounds | null | undefined,
  threshold = 0.001,
): BoundaryMass | null {
  const { min, max } = bounds ?? {};
  if (!statistics || !isFiniteNumber(min) || !isFiniteNumber(max) || max <= min) return null;
  const cdf = exactMixtureCdf(statistics.exactForm) ?? percentileCdf(statistics, min, max);
  if (!cdf) return null;
  const width = 0.01 * (max - min);
  const share = (from: number, to: number) => Math.min(1, Math.max(0, to - from));
  // A point mass just on the lower bound counts too.
  const justBelow = min - 1e-12 * (max - min);
  const lowest = share(cdf(justBelow), cdf(min + width));
  const highest = share(cdf(max - width), 1);
  const isPiled = (edge: number, beside: number) => edge >= threshold && edge > beside;
  const lo = isPiled(lowest, share(cdf(min + width), cdf(min + 2 * width))) ? lowest : undefined;
  const hi = isPiled(highest, share(cdf(max - 2 * width), cdf(max - width))) ? highest : undefined;
  const edges = [
    [lo, min],
    [hi, max],
  ] as const;
  const parts = edges.flatMap(([mass, bound]) =>
    mass === undefined
      ? []
      : [[shareText(mass), `within ${threeSignificant(width)} of ${threeSignificant(bound)}`] as const],
  );
  if (!parts.length) return null;
  const text = parts
    .map(([percent, place], i) => `${percent} ${i ? '' : 'of the probability is '}${place}`)
    .join('; ');
  return { width, ...(lo !== undefined && { lo }), ...(hi !== undefined && { hi }), text: `${text}.` };
}

function shareText(share: number) {
  const percent = 100 * share;
  const maximumSignificantDigits = percent < 10 ? 2 : 3;
  return `${percent.toLocaleString('en-GB', { maximumSignificantDigits })}%`;
}

/** Between the percentiles of a result, from bound to bound. */
function percentileCdf({ percentiles }: SummaryStatistics, min: number, max: number) {
  const inner = Object.entries(percentiles ?? {}).filter(([percent]) => Number(percent) % 100 !== 0);
  if (inner.length < 2) return undefined;
  const statistics = { percentiles: { ...Object.fromEntries(inner), 0: min, 100: max } };
  return storedDistribution({ summaryStatistics: statistics }, { type: 'ContinuousInterval' })?.cdf;
}
