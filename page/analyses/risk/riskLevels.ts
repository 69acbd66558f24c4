import type { SummaryStatistics } from '../../../common/document/resultTypes';
import type { RiskNodeFigures } from './riskReport';

/** The levels in per cent at which figures are stored. */
export const RISK_LEVELS = [90, 95, 99, 99.5, 99.9] as const;

/** The per cents at which a discretised distribution is read for its curves. */
export const DD_PERCENTILE_GRID: readonly number[] = [
  ...Array.from({ length: 101 }, (_, i) => i),
  ...[0.1, 0.5, 99.1, 99.5, 99.9, 99.95, 99.99],
].sort((a, b) => a - b);

/** The stored value at risk; undefined where the level was not read. */
export function riskValueAt(
  { var: values, percentiles }: Pick<RiskNodeFigures, 'var' | 'percentiles'>,
  level: number,
): number | undefined {
  const slack = 1e-9 * Math.max(1, level);
  const fromGrid = () => percentiles?.find(([percent]) => Math.abs(percent - level) <= slack)?.[1];
  return values?.[String(level)] ?? fromGrid();
}

/** What the engine can read further levels from. A normal law is left out: its grid tells as much. */
export function riskEvaluateSubject({
  exactForm,
  percentiles,
}: Pick<RiskNodeFigures, 'exactForm' | 'percentiles'>): SummaryStatistics | null {
  const law = (exactForm?.kind as string) === 'normal' ? undefined : exactForm;
  if (!law && !percentiles?.length) return null;
  return {
    ...(law && { exactForm: law }),
    ...(percentiles?.length && { percentiles: Object.fromEntries(percentiles) }),
  } as SummaryStatistics;
}
