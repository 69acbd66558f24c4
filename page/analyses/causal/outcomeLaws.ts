import type { Model } from '../../../common/document/documentTypes';
import type { NodeResult, ResultValue, SummaryStatistics } from '../../../common/document/resultTypes';
import { binsQuantile, marginalBins } from '../../../common/results/marginalBins';
import { exactPercentile, hasPercentileGrid } from '../../../common/results/percentileReading';
import type { CausalSampling, IndividualEffect } from '../../../common/routes/causalRouteTypes';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { caseById } from '../../model/store/storeModelHelpers';

/** What becomes of an outcome in one world. Older files hold its result values alone. */
export type OutcomeLaw = Pick<
  NodeResult,
  'resultValues' | 'summaryStatistics' | 'smoothCurve' | 'curveShape'
>;
export type StoredLaw = OutcomeLaw | ResultValue[] | null | undefined;

interface MarginalSummary {
  mean: number;
  std: number;
  /** At a share from 0 to 1; NaN where the engine has to be asked. */
  quantile(share: number): number;
}

/** By per cent. */
export type PercentFigures = Readonly<Record<string, number>>;

export function lawOf(stored: StoredLaw): OutcomeLaw | undefined {
  return Array.isArray(stored) ? { resultValues: stored } : (stored ?? undefined);
}

/** The figures of a law on the number line; null when it has none. `more` adds percentiles that it does not hold. */
export function summariseMarginal(
  stored: StoredLaw,
  integer = false,
  more: PercentFigures = {},
): MarginalSummary | null {
  const law = lawOf(stored);
  const bins = marginalBins(law?.resultValues, integer);
  if (!law || !bins) return null;
  const statistics = law.summaryStatistics;
  const mean = isFiniteNumber(statistics?.mean) ? statistics.mean : massMean(bins.bins);
  return {
    mean,
    std:
      spreadOf(statistics) ??
      Math.sqrt(bins.bins.reduce((sum, { x, mass }) => sum + mass * (x - mean) ** 2, 0)),
    quantile(share) {
      const percent = percentOf(share);
      return hasPercentileGrid(statistics)
        ? (exactPercentile(statistics, percent) ?? more[percent] ?? Number.NaN)
        : binsQuantile(bins, percent);
    },
  };
}

/** Without the noise of the multiplication: 0.07 is 7. */
export function percentOf(share: number): number {
  return Math.round(share * 1e11) / 1e9;
}

function massMean(bins: readonly { x: number; mass: number }[]) {
  return bins.reduce((sum, { x, mass }) => sum + x * mass, 0);
}

function spreadOf({ variance, standardDeviation }: SummaryStatistics = {}): number | undefined {
  if (isFiniteNumber(variance)) return Math.sqrt(Math.max(0, variance));
  return isFiniteNumber(standardDeviation) ? Math.abs(standardDeviation) : undefined;
}

export function marginalMean(law: StoredLaw, integer = false): number | null {
  const mean = summariseMarginal(law, integer)?.mean;
  return isFiniteNumber(mean) ? mean : null;
}

export function caseResultOf(
  model: Model,
  caseId: string,
  networkId: string,
  nodeId: string | undefined,
): NodeResult | null {
  const results = nodeId ? caseById(model, caseId)?.results : undefined;
  return results?.find(({ network, node }) => node === nodeId && network === networkId) ?? null;
}

/** How a generated network was calculated in a case. */
export function twinDiagnostics(model: Model, caseId: string, networkId: string) {
  const diagnostics = caseById(model, caseId)?.diagnostics?.[networkId];
  if (!diagnostics) return {};
  const { particles, replicates = 0, routing } = diagnostics;
  const { seed = 7 } = model.settings?.particle ?? {};
  const sampling: CausalSampling | undefined =
    particles === undefined ? undefined : { particleCount: particles, replicates, seed };
  return { ...(sampling && { sampling }), ...(routing && { routing }) };
}

/** The effect on the individual, as the node of a twin holds it. */
export function individualEffect(result: NodeResult | null): (IndividualEffect & { exact?: boolean }) | null {
  const statistics = result?.summaryStatistics;
  if (!isFiniteNumber(statistics?.mean)) return null;
  return {
    mean: statistics.mean,
    sd: spreadOf(statistics) ?? 0,
    quantiles: statistics.percentiles ?? {},
    exact: !!statistics.exact,
  };
}

export function isExactLaw(law: StoredLaw): boolean {
  return !!lawOf(law)?.summaryStatistics?.exact;
}
