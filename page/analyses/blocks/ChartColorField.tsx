/*
 * Shows a labelled colour picker with a button that restores the default. The component holds no
 * colour itself: both controls report through the same callback, and the new colour appears once
 * the caller passes it back.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { useId } from 'react';
import { colorKey } from '../../kit/charts/displayColours';
import { AppTooltip } from '../../kit/controls/Tooltips';

const useStyles = makeStyles({
  field: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
  input: {
    width: '32px',
    height: '24px',
    boxSizing: 'border-box',
    padding: '2px',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground1)',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
});

interface ChartColorFieldProps {
  /**
   * Lower-cased for the picker, since the browser's colour input works with lower-case hex values.
   */
  color: string;
  /**
   * Handed to onChange by the reset button. The button is disabled while this and the current
   * colour have the same colorKey, so a mere difference in spelling need not enable it.
   */
  defaultColor: string;
  /**
   * React calls this on input events, so it may run many times while the user moves through the
   * picker.
   */
  onChange(color: string): void;
  /** For a screen reader; the tip tells more. */
  name: string;
  tip: string;
}

/** The colour of a kind of chart, which all analyses of the kind share. */
export function ChartColorField({ color, defaultColor, onChange, name, tip }: ChartColorFieldProps) {
  const styles = useStyles();
  // Ties the visible label to the input, so clicking the word opens the picker even with several
  // fields on a page.
  const id = useId();
  return (
    <span className={styles.field}>
      <label htmlFor={id}>Colour</label>
      <AppTooltip content={tip} relationship="description">
        <input
          id={id}
          type="color"
          aria-label={name}
          className={styles.input}
          value={color.toLowerCase()}
          onChange={(event) => onChange(event.target.value)}
        />
      </AppTooltip>
      <AppTooltip content="Restore the default app colour" relationship="description">
        <Button
          size="small"
          appearance="subtle"
          disabled={colorKey(color) === colorKey(defaultColor)}
          onClick={() => onChange(defaultColor)}
        >
          Reset to default
        </Button>
      </AppTooltip>
    </span>
  );
}
