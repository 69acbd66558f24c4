/*
 * Draws a small icon for the calculation status of a case and gives the same wording to its
 * tooltip and its accessible name. The status picks icon and colour from one table, while
 * statusText joins status, case label and failure reason into the text.
 */
import { CheckmarkCircleRegular, CircleRegular, ErrorCircleRegular } from '@fluentui/react-icons';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MultilineText } from '../../kit/text/MultilineText';
import type { CaseCalcStatus } from '../../model/cases/caseCalcStatus';

interface CaseStatusBadgeProps {
  status: CaseCalcStatus;
  caseLabel?: string;
  /** Why the calculation failed. */
  reason?: string;
  size?: number;
}

const LOOKS = {
  failed: { Icon: ErrorCircleRegular, color: 'var(--colorStatusDangerForeground1)' },
  needs: { Icon: CircleRegular, color: 'var(--colorNeutralForeground3)' },
  calculated: { Icon: CheckmarkCircleRegular, color: 'var(--colorStatusSuccessForeground1)' },
};

/** Whether a case is calculated. */
export function CaseStatusBadge({ status, caseLabel, reason, size = 14 }: CaseStatusBadgeProps) {
  const { Icon, color } = LOOKS[status];
  // Built once for both uses: the label on the icon already speaks it, so the tooltip is marked as
  // inaccessible.
  const text = statusText({ status, caseLabel, reason });
  return (
    <AppTooltip content={<MultilineText text={text} />} relationship="inaccessible">
      <span
        role="img"
        aria-label={text}
        style={{
          display: 'inline-flex',
          flexShrink: 0,
          color,
          cursor: status === 'calculated' ? 'default' : 'help',
        }}
      >
        <Icon fontSize={size} />
      </span>
    </AppTooltip>
  );
}

function statusText({ status, caseLabel, reason }: CaseStatusBadgeProps) {
  const label = caseLabel ? ` — ${caseLabel}` : '';
  // The reason is used for a failed case alone and goes on a line of its own, hence the multiline
  // tooltip. With label "Base" and reason "No data" it reads "Calculation failed — Base" and below
  // that "No data".
  if (status === 'failed') return `Calculation failed${label}${reason ? `\n${reason}` : ''}`;
  return status === 'needs' ? `Not calculated${label} — run Calculate` : `Calculated${label}`;
}
