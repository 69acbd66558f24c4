/*
 * Draws the two small controls for do() interventions: a badge that says what a node is set to,
 * and a switch between observing a node and setting it. Neither writes to the model nor keeps
 * state of its own. Both get what they show through their props and report a click through a
 * callback, so the caller has to store the change and render them again before they look
 * different.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { CutRegular } from '@fluentui/react-icons';
import type { Intervention, Node } from '../../../common/document/documentTypes';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { lostInterventionNote } from '../../rules/entries/lostEntries';
import { IgnoredMark } from './IgnoredMark';

const useStyles = makeStyles({
  badge: {
    display: 'inline-flex',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: '5px',
    maxWidth: '100%',
    minHeight: '24px',
    boxSizing: 'border-box',
    padding: '0 7px',
    border: '1px solid var(--colorPaletteMarigoldBorderActive)',
    borderRadius: '4px',
    background: 'var(--colorPaletteMarigoldBackground1)',
    color: 'var(--colorPaletteMarigoldForeground2)',
    fontFamily: 'inherit',
    fontSize: '11px',
    lineHeight: '15px',
    fontWeight: 600,
    textAlign: 'left',
    overflowWrap: 'anywhere',
  },
  button: {
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  icon: { flexShrink: 0, fontSize: '14px' },
  mode: {
    flexShrink: 0,
    height: '24px',
    padding: '0 6px',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground2)',
    fontFamily: 'inherit',
    fontSize: '11px',
    lineHeight: '15px',
    fontWeight: 700,
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  doing: {
    border: '1px solid var(--colorPaletteMarigoldBorderActive)',
    background: 'var(--colorPaletteMarigoldBackground1)',
    color: 'var(--colorPaletteMarigoldForeground2)',
  },
});

export function interventionText(
  { name, id }: Pick<Node, 'name' | 'id'>,
  { state, value }: Partial<Intervention>,
) {
  // An empty name falls back to the id, whereas only a null or undefined state falls back to the
  // value. A value of 0 is therefore still written out: { value: 0 } on a node named Valve gives
  // "do( Valve = 0 )".
  return `do( ${name || id} = ${state ?? value} )`;
}

interface InterventionBadgeProps {
  node: Node;
  intervention: Intervention;
  tip?: string;
  /** The badge is then a button that takes the setting away. */
  onClear?(): void;
}

/** Shows that a node is set from outside in a case. */
export function InterventionBadge({ node, intervention, tip, onClear }: InterventionBadgeProps) {
  const styles = useStyles();
  const content = (
    <>
      <CutRegular className={styles.icon} aria-hidden />
      {interventionText(node, intervention)}
      <IgnoredMark note={lostInterventionNote(node, intervention)} />
    </>
  );
  // Without onClear the badge is a plain span, which takes neither focus nor clicks. The content
  // is the same in both forms, so the mark for an ignored intervention shows either way.
  return (
    <AppTooltip content={tip} relationship="description">
      {onClear ? (
        <button
          type="button"
          className={mergeClasses(styles.badge, styles.button)}
          onClick={onClear}
          onKeyDown={(event) => {
            // Other keys pass through untouched, so Enter and Space still press the button in the
            // browser's own way and Tab still leaves it.
            if (event.key !== 'Delete' && event.key !== 'Backspace') return;
            // Else the selected node would go with it.
            event.preventDefault();
            onClear();
          }}
        >
          {content}
        </button>
      ) : (
        <span className={styles.badge}>{content}</span>
      )}
    </AppTooltip>
  );
}

interface DoSwitchProps {
  intervening: boolean;
  onChange(intervening: boolean): void;
}

/** Says whether an entry observes the node or sets it. */
export function DoSwitch({ intervening, onChange }: DoSwitchProps) {
  // The label names the present mode, not the one that a click leads to; the click reports the
  // opposite of the mode passed in.
  const styles = useStyles();
  return (
    <AppTooltip
      relationship="description"
      content={
        intervening
          ? 'Setting a do() intervention — click to observe instead'
          : 'Observing — click to set a do() intervention instead'
      }
    >
      <button
        type="button"
        aria-pressed={intervening}
        className={mergeClasses(styles.mode, intervening && styles.doing)}
        onClick={() => onChange(!intervening)}
      >
        {intervening ? 'do()' : 'obs'}
      </button>
    </AppTooltip>
  );
}
