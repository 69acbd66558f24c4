/*
 * Draws a row of buttons of which the one whose option equals the given value is marked as
 * pressed. It keeps no state: a press hands the option to the parent, and the mark moves only when
 * the parent passes the new value back. Each button stands in a tip of its own; an option without
 * one gets just the button.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import { AppTooltip } from './Tooltips';

const useStyles = makeStyles({
  group: {
    position: 'relative',
    display: 'inline-flex',
    flexShrink: 0,
    maxWidth: 'max-content',
    height: '24px',
    boxSizing: 'border-box',
    overflow: 'hidden',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground1)',
    // Drawn over its parts, which have the whole height to be pressed.
    '::after': {
      content: '""',
      position: 'absolute',
      inset: 0,
      border: '1px solid var(--colorNeutralStroke1)',
      borderRadius: '4px',
      pointerEvents: 'none',
    },
  },
  part: {
    padding: '0 7px',
    border: 'none',
    background: 'transparent',
    color: 'var(--colorNeutralForeground2)',
    fontFamily: 'inherit',
    fontSize: '12px',
    lineHeight: '16px',
    whiteSpace: 'nowrap',
    cursor: 'pointer',
    transitionProperty: 'background, color',
    transitionDuration: '100ms',
    ':not(:first-child)': { borderLeft: '1px solid var(--colorNeutralStroke2)' },
    ':hover:enabled': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-2px' },
    ':disabled, &[aria-disabled="true"]': {
      color: 'var(--colorNeutralForegroundDisabled)',
      cursor: 'default',
    },
  },
  chosen: {
    background: 'var(--colorBrandBackground2)',
    color: 'var(--colorBrandForeground1)',
    fontWeight: 600,
    ':hover:enabled': { background: 'var(--colorBrandBackground2Hover)' },
  },
});

/**
 * A locked part is only marked as disabled for screen readers, so it still takes focus and pointer
 * and can show its tip; its press is dropped in the click handler.
 */
interface OptionMore {
  tip?: string;
  /** It can't be chosen now; its tip says why. */
  locked?: boolean;
}

interface SegmentedChoiceProps<Value> {
  value: Value;
  /**
   * The options have to differ as strings too, since that is their React key: 1 and '1' would
   * clash.
   */
  options: readonly (readonly [value: Value, label: ReactNode, more?: OptionMore])[];
  /**
   * Called for the pressed option even when it is the chosen one already.
   */
  onChange(value: Value): void;
  /**
   * Disables every button natively, so none takes focus or presses, unlike a locked part.
   */
  disabled?: boolean;
  ariaLabel?: string;
  /** Height in pixels; rows of taller controls pass theirs. */
  height?: number;
}

/** Two to four choices as one joined control. */
export function SegmentedChoice<Value extends string | number | boolean>({
  value,
  options,
  onChange,
  disabled,
  ariaLabel,
  height,
}: SegmentedChoiceProps<Value>) {
  const styles = useStyles();
  // Without a height the inline style is empty and the 24px of the class hold.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set can't be laid out in a line of controls
    <div role="group" aria-label={ariaLabel} className={styles.group} style={{ height }}>
      {options.map(([option, label, { tip, locked } = {}]) => (
        <AppTooltip key={String(option)} content={tip} relationship="description">
          <button
            type="button"
            disabled={disabled}
            aria-disabled={locked}
            aria-pressed={option === value}
            className={mergeClasses(styles.part, option === value && styles.chosen)}
            onClick={() => !locked && onChange(option)}
          >
            {label}
          </button>
        </AppTooltip>
      ))}
    </div>
  );
}
