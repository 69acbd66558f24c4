/*
 * Shows the probability that a learned node lies above x, with a tooltip on where the figure comes
 * from or why there is none. The node and its result are looked up in the model, useDistribution
 * evaluates them, and exceedanceText turns each evaluation state into text.
 */
import type { Model } from '../../../common/document/documentTypes';
import { firstCase, nodeResult } from '../../engine/constructs/learningNetworks';
import { formatProbability } from '../../engine/figures/figureTexts';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { NO_FIGURE } from '../../kit/text/displayNumbers';
import { networkById } from '../../model/document/modelLookUps';
import type { EvaluationState } from '../../tables/laws/engineEvaluation';
import { useDistribution } from '../../tables/laws/useDistribution';

interface ExceedanceCellProps {
  model: Model;
  networkId: string;
  nodeId: string;
  x: number;
}

/** How likely a learned figure lies above a value. */
export function ExceedanceCell({ model, networkId, nodeId, x }: ExceedanceCellProps) {
  const node = networkById(model, networkId)?.nodes.find(({ id }) => id === nodeId);
  const result = nodeResult(firstCase(model), networkId, nodeId);
  // The hook is called on every render, as React requires, so a node that is not found passes an
  // empty configuration instead of returning early. One threshold is asked for, hence one entry in
  // exceed.
  const { text, tip } = exceedanceText(useDistribution(result, node?.configuration ?? {}, { exceed: [x] }));
  return (
    <AppTooltip content={tip} relationship="description">
      <span>{text}</span>
    </AppTooltip>
  );
}

const SOURCES: Record<string, string> = { exact: 'exact law', drawn: 'particles' };

function exceedanceText(state: EvaluationState): { text: string; tip?: string } {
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
      // A missing error counts as 0, which switches the bounds below off. With an error of 0.001,
      // a value of 0 is shown as below 0.001 and a value of 1 as above 0.999.
      const { value, source = '', error = 0 } = state.results.exceed?.[0] ?? {};
      if (typeof value !== 'number') return { text: value ?? NO_FIGURE };
      const tip = `read from the ${SOURCES[source] ?? 'stored result'}`;
      // No draw lies on one side: the chance there is only known to be small.
      if (error && (value === 0 || value === 1))
        return { text: value ? `> ${formatProbability(1 - error)}` : `< ${formatProbability(error)}`, tip };
      return { text: formatProbability(value), tip };
    }
    default:
      return { text: NO_FIGURE };
  }
}
