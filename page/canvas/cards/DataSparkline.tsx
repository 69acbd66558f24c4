/*
 * Turns one chart input into a compact chart with hover, limited to the width of its container.
 */
import { memo, useMemo } from 'react';
import { MarginalChart } from '../../inspector/charts/MarginalChart';
import type { ChartOverlay, ChartSeries } from '../../inspector/charts/marginalChartScales';
import { chartPropsFromInput, type NodeChartInput } from '../../inspector/charts/nodeChartInput';

interface DataSparklineProps {
  input: NodeChartInput;
  width: number;
  height: number;
  compact?: boolean;
  hover?: boolean;
  overlay?: ChartOverlay;
  series?: readonly ChartSeries[];
  focusLabel?: string;
}

/** A result as a small chart, for a cell of a table. */
export const DataSparkline = memo(function DataSparkline({
  input,
  compact = true,
  hover = true,
  ...props
}: DataSparklineProps) {
  // Hangs on the identity of `input`: a caller that builds a new object on each draw has the props
  // worked out each time.
  const drawn = useMemo(() => chartPropsFromInput(input), [input]);
  // `props` is spread after `drawn`, so a series, overlay or label that is passed in replaces one
  // derived from the input.
  return (
    <div style={{ width: props.width, maxWidth: '100%' }}>
      <MarginalChart {...drawn} {...props} compact={compact} hover={hover} />
    </div>
  );
});
