/*
 * Turns a chart input into chart props and draws them in a frame of the given width that shrinks
 * with its container, compact and with hover unless told otherwise.
 */
import { memo, useMemo } from 'react';
import { FramedMarginalChart } from './MarginalChart';
import type { ChartFrame, ChartOverlay, ChartSeries } from './marginalChartScales';
import { chartPropsFromInput, type NodeChartInput } from './nodeChartInput';

interface CompactMarginalChartProps {
  input: NodeChartInput;
  width: number;
  height: number;
  compact?: boolean;
  hover?: boolean;
  overlay?: ChartOverlay;
  series?: readonly ChartSeries[];
  focusLabel?: string;
  frame?: ChartFrame;
}

/** The chart of a result in little room. */
export const CompactMarginalChart = memo(function CompactMarginalChart({
  input,
  compact = true,
  hover = true,
  ...props
}: CompactMarginalChartProps) {
  // Follows the identity of input, so a changed result has to come as a new object.
  const drawn = useMemo(() => chartPropsFromInput(input), [input]);
  return (
    <div style={{ width: props.width, maxWidth: '100%' }}>
      <FramedMarginalChart {...drawn} {...props} compact={compact} hover={hover} />
    </div>
  );
});
