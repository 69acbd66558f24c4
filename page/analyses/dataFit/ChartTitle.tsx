import { truncateText } from '../../kit/charts/chartText';
import type { PlotBox } from '../../kit/charts/PlotFrame';

interface ChartTitleProps {
  box: PlotBox;
  text: string;
  /** In characters. */
  most: number;
  /** Stands at the right end. */
  aside?: string;
}

/** Names one chart of several, inside its picture. */
export function ChartTitle({ box: { left, right }, text, most, aside }: ChartTitleProps) {
  return (
    <>
      <text x={left} y={13} fontSize={12} fontWeight={600} fill="var(--colorNeutralForeground1)">
        {truncateText(text, most)}
      </text>
      {aside && (
        <text x={right} y={13} fontSize={10} textAnchor="end" fill="var(--colorNeutralForeground3)">
          {aside}
        </text>
      )}
    </>
  );
}
