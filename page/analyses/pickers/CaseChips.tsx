/*
 * Draws a wrapping row of toggle buttons, one per case id, and marks the chosen ones by style and
 * by `aria-pressed`. It keeps no state of its own: both lists come from the parent, and a click
 * only reports the id through `onToggle`. A chip therefore changes its look once the parent passes
 * a new `chosen` list.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { CaseSwatch } from '../../widgets/pickers/ColorSwatch';

const useStyles = makeStyles({
  chips: { display: 'flex', flexWrap: 'wrap', gap: '4px' },
  chip: {
    display: 'inline-flex',
    alignItems: 'center',
    gap: '5px',
    height: '24px',
    padding: '0 8px',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground2)',
    font: 'inherit',
    cursor: 'pointer',
    ':hover:enabled': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
    ':disabled': { color: 'var(--colorNeutralForegroundDisabled)', cursor: 'default' },
  },
  chosen: {
    border: '1px solid var(--colorBrandStroke1)',
    background: 'var(--colorBrandBackground2)',
    color: 'var(--colorBrandForeground1)',
    fontWeight: 600,
    ':hover:enabled': { background: 'var(--colorBrandBackground2Hover)' },
  },
});

interface CaseChipsProps {
  /**
   * Sets the order of the chips. Each id is also the React key of its button, so an id must not
   * occur twice.
   */
  caseIds: readonly string[];
  /**
   * Its order has no effect. An id that is missing from `caseIds` gets no chip, so it can't be
   * turned off here.
   */
  chosen: readonly string[];
  /**
   * Gets the same id for turning on and for turning off; the caller tells which from its own list.
   */
  onToggle(caseId: string): void;
  ariaLabel: string;
  disabled?: boolean;
}

/** Cases side by side, of which some are chosen. */
export function CaseChips({ caseIds, chosen, onToggle, ariaLabel, disabled }: CaseChipsProps) {
  const styles = useStyles();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set can't be laid out in a line of controls
    <div role="group" aria-label={ariaLabel} className={styles.chips}>
      {caseIds.map((id) => (
        <button
          key={id}
          type="button"
          disabled={disabled}
          aria-pressed={chosen.includes(id)}
          className={mergeClasses(styles.chip, chosen.includes(id) && styles.chosen)}
          onClick={() => onToggle(id)}
        >
          <CaseSwatch caseId={id} />
          {id}
        </button>
      ))}
    </div>
  );
}
