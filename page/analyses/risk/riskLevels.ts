import type { ExactForm } from '../../../common/document/resultTypes';
import { storedDistribution } from '../../../common/results/distribution';
import type { RiskNodeFigures } from '../../../common/routes/riskReportTypes';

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

/** The law that the engine reads further levels from. Older files name a normal one, of which the percentiles tell as much. */
export function exactLawOf({ exactForm }: Pick<RiskNodeFigures, 'exactForm'>): ExactForm | undefined {
  return (exactForm?.kind as string) === 'normal' ? undefined : exactForm;
}

/** What a node's percentiles tell of all other levels. */
export function percentilesLaw({ percentiles = [] }: Pick<RiskNodeFigures, 'percentiles'>) {
  const summaryStatistics = { percentiles: Object.fromEntries(percentiles) };
  return storedDistribution({ summaryStatistics }, { type: 'ContinuousInterval' });
}
