import type { ChartFrame } from '../../widgets/charts/marginalChartScales';
import type { NodeChartInput } from '../../widgets/charts/nodeChartInput';
import { describeBoundaryMass } from './boundaryMass';

interface ChartNotesProps {
  frame: ChartFrame | null;
  input: Pick<NodeChartInput, 'summaryStatistics' | 'axisBounds'>;
}

/** What the chart above can't show: cut tails, and probability piled up at an end. */
export function ChartNotes({ frame, input }: ChartNotesProps) {
  const texts = [frame?.note, describeBoundaryMass(input.summaryStatistics, input.axisBounds)?.text];
  return texts.map(
    (text) =>
      text && (
        <div key={text} style={{ fontSize: 10, lineHeight: '13px', color: 'var(--colorNeutralForeground3)' }}>
          {text}
        </div>
      ),
  );
}
