import type { Model } from '../../../common/document/documentTypes';
import type { SummaryStatistics } from '../../../common/document/resultTypes';
import { binsPercentile, marginalBins } from '../../../common/results/marginalBins';
import { hasPercentileGrid, percentileGrid } from '../../../common/results/percentileReading';
import { firstCase, nodeResult } from '../../engine/constructs/learningNetworks';
import { formatProbability } from '../../engine/figures/figureTexts';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { NO_FIGURE } from '../../kit/text/displayNumbers';
import { type EvaluationState, useEngineEvaluate } from '../../tables/laws/engineEvaluation';

interface ExceedanceCellProps {
  model: Model;
  networkId: string;
  nodeId: string;
  x: number;
}

/** How likely a learned figure lies above a value. */
export function ExceedanceCell({ model, networkId, nodeId, x }: ExceedanceCellProps) {
  const result = nodeResult(firstCase(model), networkId, nodeId);
  const statistics = result?.summaryStatistics;
  if (statistics && hasPercentileGrid(statistics))
    return <EvaluatedExceedance statistics={statistics} x={x} />;
  const bins = marginalBins(result?.resultValues);
  return bins ? formatProbability(1 - binsPercentile(bins, x) / 100) : NO_FIGURE;
}

function EvaluatedExceedance({ statistics, x }: { statistics: SummaryStatistics; x: number }) {
  const state = useEngineEvaluate({ summaryStatistics: statistics }, { exceed: [x] });
  const { text, tip } = exceedanceText(state, () => boundText(statistics, x));
  return (
    <AppTooltip content={tip} relationship="description">
      <span>{text}</span>
    </AppTooltip>
  );
}

const SOURCES: Record<string, string> = { exact: 'exact law', grid: 'particle grid' };

function exceedanceText(state: EvaluationState, bound: () => string): { text: string; tip?: string } {
  switch (state.status) {
    case 'pending':
      return { text: '…', tip: 'Asking the engine' };
    case 'error':
      return { text: NO_FIGURE, tip: state.message };
    case 'unavailable':
      return {
        text: NO_FIGURE,
        tip: 'Needs the current engine: this engine build cannot read this figure.',
      };
    case 'done': {
      const { value, source = '' } = state.results.exceed?.[0] ?? {};
      if (value === undefined) return { text: NO_FIGURE };
      const text = typeof value === 'string' ? value : value === null ? bound() : formatProbability(value);
      return { text, tip: `read from the ${SOURCES[source] ?? 'bins'}` };
    }
    default:
      return { text: NO_FIGURE };
  }
}

/** Of a value beyond the stored percentiles: "< 0.01" of the probability lies above it. */
function boundText(statistics: SummaryStatistics, x: number) {
  // The least and the greatest draw are no bounds.
  const grid = percentileGrid(statistics).filter(([percent]) => percent > 0 && percent < 100);
  const beyond = (percent: number) => formatProbability(1 - percent / 100);
  const [first, last] = [grid[0], grid.at(-1)];
  if (last && x >= last[1]) return `< ${beyond(last[0])}`;
  return first && x <= first[1] ? `> ${beyond(first[0])}` : NO_FIGURE;
}
