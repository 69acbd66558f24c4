import { AppTooltip } from '../../kit/controls/Tooltips';
import { exactTooltip, type FigureExactness, isExactState } from '../../model/cases/figureExactness';

/** Marks figures that were computed, not sampled. */
export function ExactBadge({ ex, extra = '' }: { ex: FigureExactness; extra?: string }) {
  if (!isExactState(ex)) return null;
  return (
    <AppTooltip relationship="description" content={exactTooltip(ex) + extra}>
      <div style={{ color: 'var(--colorStatusSuccessForeground1)' }}>Exact — computed, not sampled</div>
    </AppTooltip>
  );
}
