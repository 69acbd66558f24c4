/*
 * Shows a number field for the steps after the data, worded in a compact or a full form.
 * Keystrokes stay in local state; leaving the field or pressing Enter parses them and passes the
 * number to the caller, who owns the value.
 */
import { Input, makeStyles } from '@fluentui/react-components';
import { useState } from 'react';
import { counted } from '../../../common/text/countTexts';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MOST_FORECAST_STEPS, stepsInText, TOO_MANY_STEPS } from '../../model/dynamic/forecastTable';
import { notify } from '../../model/notices/notifications';

const useStyles = makeStyles({
  line: { display: 'inline-flex', alignItems: 'center', gap: '4px', whiteSpace: 'nowrap' },
  field: { minWidth: 0, width: '64px' },
  compact: { minWidth: 0, width: '56px' },
});

interface StepsAheadInputProps {
  /** The steps of the data. */
  fromData?: number;
  /** The steps added after them. */
  ahead: number;
  onAhead(steps: number): void;
  /** What the data are called. */
  dataWord: string;
  /** The first sentence of the tip. */
  tip: string;
  disabled?: boolean;
  compact?: boolean;
}

/** Asks how many steps follow the data. */
export function StepsAheadInput({
  fromData = 0,
  ahead,
  onAhead,
  dataWord,
  tip,
  disabled,
  compact,
}: StepsAheadInputProps) {
  const styles = useStyles();
  // Undefined while nothing is being typed. The field then shows `ahead`, so a change from outside
  // appears at once.
  const [typed, setTyped] = useState<string>();
  const commit = () => {
    // Enter commits but leaves the focus in the field, so the later blur comes here again, finds
    // nothing typed and does nothing.
    if (typed === undefined) return;
    setTyped(undefined);
    const steps = stepsInText(typed);
    // Too high a number is refused, not cut down: as the typed text is already cleared, the field
    // falls back to `ahead`.
    if (steps > MOST_FORECAST_STEPS)
      notify({ id: 'too-many-steps', intent: 'warning', timeout: 8000, title: TOO_MANY_STEPS });
    else if (steps !== ahead) onAhead(steps);
  };
  const field = (
    <Input
      size="small"
      type="number"
      min={0}
      aria-label={`Steps after the ${dataWord}`}
      className={compact ? styles.compact : styles.field}
      disabled={disabled}
      value={typed ?? String(ahead)}
      onChange={(_, { value }) => setTyped(value)}
      onBlur={commit}
      onKeyDown={({ key }) => key === 'Enter' && commit()}
    />
  );
  // With 20 steps of data the compact form reads "Steps 20 +" and then the field; the full form
  // names the data too and ends with "more".
  if (compact) {
    const steps = fromData
      ? `${counted(fromData, 'step')} from the ${dataWord}, then the steps entered here after it.`
      : 'The steps entered here.';
    return (
      <AppTooltip content={`${tip} ${steps}`} relationship="description">
        <span className={styles.line}>
          Steps {fromData > 0 && `${fromData} +`}
          {field}
        </span>
      </AppTooltip>
    );
  }
  return (
    <span className={styles.line}>
      <AppTooltip content={tip} relationship="description">
        <span>Time steps: {fromData > 0 && `${fromData} from the ${dataWord} + `}</span>
      </AppTooltip>
      {field}
      {fromData ? 'more' : ahead === 1 ? 'step' : 'steps'}
    </span>
  );
}
