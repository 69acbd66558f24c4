/*
 * Renders a small warning button that counts the steps a time column skips, with a tooltip that
 * tells what is skipped and what a click does about it. It keeps no state: the caller finds the
 * gaps, inserts the rows in `onFill`, and may pass a reason that locks the button.
 */
import { Button } from '@fluentui/react-components';
import { WarningRegular } from '@fluentui/react-icons';
import { counted } from '../../../common/text/countTexts';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { missingStepsText } from '../../model/dynamic/forecastTable';
import type { TimeGaps } from '../../model/dynamic/timeTableGaps';

interface MissingStepsButtonProps {
  /** Nothing is shown without any. */
  gaps: TimeGaps | null;
  onFill(): void;
  /** Why they cannot be inserted here. */
  lockedReason?: string;
  /** Where the rows go. */
  where: string;
}

/** Offers to insert the steps that a time column skips. */
export function MissingStepsButton({ gaps, onFill, lockedReason, where }: MissingStepsButtonProps) {
  if (!gaps) return null;
  const count = gaps.missing.length;
  const [steps, them] = count === 1 ? ['step', 'it'] : ['steps', 'them'];
  const skips = `The ${gaps.column} skips ${missingStepsText(gaps)}. Each row is one step, so the rows either side of a skip are taken as neighbouring steps.`;
  const invitation = `Insert the missing ${steps} in the ${where}, blank: the engine infers ${them} like any missing value.`;
  // A locked button is `disabledFocusable` and not plainly disabled, so it still takes focus and
  // can show its tooltip, where the reason takes the place of the invitation.
  return (
    <AppTooltip content={`${skips} ${lockedReason ?? invitation}`} relationship="description">
      <Button
        size="small"
        appearance="subtle"
        icon={<WarningRegular style={{ color: 'var(--colorStatusWarningForeground1)' }} />}
        disabledFocusable={lockedReason !== undefined}
        onClick={onFill}
      >
        {counted(count, 'missing step')}
      </Button>
    </AppTooltip>
  );
}
