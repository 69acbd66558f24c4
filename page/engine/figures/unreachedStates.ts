import type { Case, Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { SummaryStatistics } from '../../../common/document/resultTypes';
import { isOnParticles } from '../../model/cases/isOnParticles';

/** The square of the two-sided 95 % normal quantile. */
const WILSON_Z2 = 3.841458820694124;

/** The 95 % upper limit (Wilson) of a proportion seen in so many draws. */
export function wilsonUpperBound(proportion: number, count: number): number {
  if (!(count > 0)) return Number.NaN;
  const p = Math.min(1, Math.max(0, proportion));
  const spread = Math.sqrt((p * (1 - p)) / count + WILSON_Z2 / (4 * count * count));
  const limit = p + WILSON_Z2 / (2 * count) + Math.sqrt(WILSON_Z2) * spread;
  return Math.min(1, limit / (1 + WILSON_Z2 / count));
}

/** The largest probability that a state can have which no particle of the case reached. */
export function unreachedStateBound(
  model: Pick<Model, 'settings'>,
  dataSet: Case | null | undefined,
  networkId: string,
): number | undefined {
  if (!isOnParticles(dataSet, networkId)) return undefined;
  const own = entryOf(dataSet.diagnostics, networkId)?.particles;
  const bound = wilsonUpperBound(0, own ?? model.settings?.particle?.count ?? 1000);
  return Number.isFinite(bound) ? bound : undefined;
}

export function stateBoundOf(
  statistics: SummaryStatistics | null | undefined,
  fallback?: number,
): number | undefined {
  const bound = statistics?.unresolvedState?.bound;
  return Number.isFinite(bound) && bound! > 0 ? bound : fallback;
}
