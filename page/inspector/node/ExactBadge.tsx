/*
 * Shows a coloured line with a tooltip when a node's figures count as exact, and nothing
 * otherwise; scaled probabilities are worded without “Exact”.
 */
import { AppTooltip } from '../../kit/controls/Tooltips';
import {
  exactTooltip,
  type FigureExactness,
  isExactState,
  scaledBelow,
} from '../../model/cases/figureExactness';

/** Marks figures that were computed, not sampled. */
export function ExactBadge({ ex, extra = '' }: { ex: FigureExactness; extra?: string }) {
  if (!isExactState(ex)) return null;
  // The extra text is joined on without a space, so a caller brings its own.
  return (
    <AppTooltip relationship="description" content={exactTooltip(ex) + extra}>
      <div style={{ color: 'var(--colorStatusSuccessForeground1)' }}>
        {scaledBelow(ex)
          ? 'Computed, not sampled, from probabilities that were scaled to add up to 1'
          : 'Exact — computed, not sampled'}
      </div>
    </AppTooltip>
  );
}
