/*
 * Draws the fitted line over a plot and writes the correlation coefficients above its top right
 * corner. Both parts take their places from the scales of the surrounding plot, so they follow a
 * zoom, and both draw nothing when their figures are missing.
 */
import type { Association } from '../../../common/routes/pairReportTypes';
import { axisNumber } from '../../kit/charts/axisNumber';
import type { PlotScales } from '../../kit/charts/PlotFrame';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useInk } from '../../widgets/charts/useInk';

/**
 * Passed through ink before it is drawn, not used as it stands.
 */
export const TREND_COLOR = '#C6402F';

/** The least-squares line across the whole plot; the plot cuts it off. */
export function TrendLine({ scales, regression }: { scales: PlotScales } & Pick<Association, 'regression'>) {
  const ink = useInk();
  if (!regression || !Number.isFinite(regression.slope)) return null;
  const { slope, intercept } = regression;
  // The two ends of the visible range are enough for the line. With slope 2, intercept 1 and the
  // range 0 to 10, it runs from the value 1 to 21, which may lie above or below the plot.
  const [from, to] = scales.across.range;
  const height = (value: number) => scales.y(slope * value + intercept);
  return (
    <line
      x1={scales.x(from)}
      y1={height(from)}
      x2={scales.x(to)}
      y2={height(to)}
      stroke={ink(TREND_COLOR)}
      strokeWidth={1.75}
    />
  );
}

interface AssociationTextProps {
  scales: PlotScales;
  association: Association;
  tip: string;
  /** Follows the coefficients. */
  word?: string;
}

/** The coefficients at the plot's corner, marked when they are exact. */
export function AssociationText({ scales, association, tip, word }: AssociationTextProps) {
  const { pearson, spearman, exact } = association;
  // Comparing with undefined keeps a coefficient of 0, which is a real result. The filter then
  // drops the false entries and a missing word.
  const parts = [
    pearson !== undefined && `r = ${axisNumber(pearson)}`,
    spearman !== undefined && `ρ = ${axisNumber(spearman)}`,
    word,
  ].filter(Boolean);
  if (!parts.length) return null;
  return (
    <AppTooltip content={tip} relationship="description">
      <text
        x={scales.right}
        y={scales.top - 4}
        textAnchor="end"
        fontSize={12}
        fill="var(--colorNeutralForeground1)"
        style={{ whiteSpace: 'pre' }}
      >
        {parts.join('  ·  ')}
        {exact && <tspan fill="var(--colorPaletteGreenForeground1)"> ▲</tspan>}
      </text>
    </AppTooltip>
  );
}
