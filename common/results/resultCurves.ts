import type { NodeResult, SummaryStatistics } from '../document/resultTypes';
import { mixtureDensityCurve } from '../laws/exactMixture';
import { type Curve, roundCurve, smoothStepCurve } from './densityCurves';

/**
 * The curve of the result's exact law, else the one that the engine gave. `unverified` says that the figure is
 * exact although no known law claims its shape.
 */
export function exactOrEngineCurve(
  { summaryStatistics }: Pick<NodeResult, 'summaryStatistics'>,
  unverified = false,
): Curve | null {
  if ((summaryStatistics?.exact || unverified) && summaryStatistics?.exactForm?.kind === 'mixture') {
    const ends = [summaryStatistics.percentiles?.['0.05'], summaryStatistics.percentiles?.['99.95']] as const;
    // Beside a single value that hardly ever fails to come, they would cut through the middle of all else.
    const hasSingleValue = summaryStatistics.exactForm.components.some(({ family }) => family === 'Atom');
    const range =
      !hasSingleValue && ends.every((end) => end !== undefined)
        ? (ends as readonly [number, number])
        : undefined;
    const curve = mixtureDensityCurve(summaryStatistics.exactForm, 200, range);
    if (curve) return roundCurve(curve);
  }
  const { x = [], f = [] } = summaryStatistics?.densityCurve ?? {};
  if (x.length !== f.length) return null;
  const points = x
    .map((place, i): Curve[number] => [place, f[i]])
    .filter(([place, density]) => Number.isFinite(place) && Number.isFinite(density) && density >= 0);
  return points.length >= 3 ? roundCurve(points) : null;
}

const exactCurves = new WeakMap<SummaryStatistics, Curve | null>();

function exactMixtureCurve(summaryStatistics: SummaryStatistics | null | undefined): Curve | null {
  if (!summaryStatistics?.exact || summaryStatistics.exactForm?.kind !== 'mixture') return null;
  const known = exactCurves.get(summaryStatistics);
  if (known !== undefined) return known;
  const curve = exactOrEngineCurve({ summaryStatistics });
  exactCurves.set(summaryStatistics, curve);
  return curve;
}

const shownCurves = new WeakMap<Curve, Curve>();

/** The curve that a chart draws over the result's bins, before it is checked against them. */
export function displayCurve(result: NodeResult | null | undefined, integer: boolean): Curve | undefined {
  const curve = (!integer && exactMixtureCurve(result?.summaryStatistics)) || result?.smoothCurve;
  if (!curve) return undefined;
  const shown = shownCurves.get(curve) ?? smoothStepCurve(curve);
  shownCurves.set(curve, shown);
  return shown;
}
