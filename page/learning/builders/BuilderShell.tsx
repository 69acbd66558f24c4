/*
 * Lays out a builder form as a fixed sequence of numbered sections followed by a footer with the
 * status text and the buttons. It holds no state: the caller supplies the content of each step,
 * the busy flag and the messages, and gets button presses back through callbacks. One ordered list
 * drives the numbering, the titles and the keys under which the steps are looked up. The footer
 * goes through `DialogFooterSlot` instead of being a plain part of the scrolled content.
 */
import { Button, makeStyles, mergeClasses, Spinner } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import { WarningText } from '../../kit/text/MutedText';
import { DialogFooterSlot } from '../../widgets/FloatingWindow';

/**
 * The order here is the order on screen, and the badge number is the index plus one, so "Outcome"
 * is 2. `as const` keeps the keys as literals, from which the key type below is derived.
 */
const BUILDER_STEPS = [
  ['data', 'Data'],
  ['outcome', 'Outcome'],
  ['inputs', 'Inputs'],
  ['model', 'Model'],
  ['checks', 'Plots and checks'],
  ['prediction', 'Prediction'],
] as const;

/**
 * A key added to the list becomes required in `steps` of each form, so the compiler points out
 * forms that don't supply it.
 */
type BuilderStepKey = (typeof BUILDER_STEPS)[number][0];

/** What a step shows, or why it does not apply. */
export type BuilderStep = { content: ReactNode } | { none: string };

const useStyles = makeStyles({
  shell: { display: 'flex', flexDirection: 'column', gap: '16px', fontSize: '12px', lineHeight: '16px' },
  head: { display: 'flex', flexDirection: 'column', gap: '10px', maxWidth: '860px' },
  step: {
    display: 'flex',
    flexDirection: 'column',
    gap: '10px',
    paddingTop: '16px',
    borderTop: '1px solid var(--colorNeutralStroke2)',
    ':first-of-type': { paddingTop: '12px' },
  },
  heading: { display: 'flex', alignItems: 'center', gap: '8px' },
  badge: {
    display: 'grid',
    placeItems: 'center',
    flexShrink: 0,
    width: '20px',
    height: '20px',
    borderRadius: '50%',
    fontSize: '11px',
    fontWeight: 600,
    color: 'var(--colorBrandForeground1)',
    background: 'var(--colorBrandBackground2)',
  },
  title: { margin: 0, fontSize: '13px', lineHeight: '18px', fontWeight: 600 },
  none: { color: 'var(--colorNeutralForeground3)' },
  noBadge: { color: 'var(--colorNeutralForeground3)', background: 'var(--colorNeutralBackground4)' },
  footer: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: '8px',
    paddingTop: '10px',
    borderTop: '1px solid var(--colorNeutralStroke2)',
  },
  error: {
    maxHeight: '96px',
    overflowY: 'auto',
    padding: '8px 0',
    fontSize: '12px',
    lineHeight: '16px',
    whiteSpace: 'pre-wrap',
    color: 'var(--colorStatusDangerForeground1)',
  },
  missing: { marginRight: 'auto', fontSize: '12px' },
});

interface BuilderShellProps {
  head: ReactNode;
  /**
   * A step that does not apply still needs an entry, given as `{ none: reason }`; its section then
   * stays in place and the later numbers don't shift.
   */
  steps: Record<BuilderStepKey, BuilderStep>;
  /** Below the steps. */
  notes?: ReactNode;
  /** What is still to be done before the analysis can run; told until an error says more. */
  missing?: string | null;
  /** Why the analysis did not run. It stands by the button that was pressed, wherever the steps are scrolled. */
  error?: string;
  /**
   * While true, both built-in buttons are disabled, so a run can't be started twice from here.
   * `extraActions` are rendered as given and must look after their own disabled state.
   */
  busy: boolean;
  /** The network exists already. */
  editing: boolean;
  onCancel(): void;
  onAnalyse(): void;
  extraActions?: ReactNode;
}

/** The frame of every form that learns a network from data: six steps, then the buttons. */
export function BuilderShell({
  head,
  steps,
  notes,
  missing,
  error,
  busy,
  editing,
  ...props
}: BuilderShellProps) {
  const styles = useStyles();
  // Busy is tested first, then editing: a busy form for an existing network reads "Updating…", an
  // idle one "Analyse again".
  const label = busy ? (editing ? 'Updating…' : 'Creating…') : editing ? 'Analyse again' : 'Analyse';
  return (
    <div className={styles.shell}>
      <div className={styles.head}>{head}</div>
      {BUILDER_STEPS.map(([key, title], i) => {
        const step = steps[key];
        // The presence of the key decides, not its value, and it also narrows the union:
        // `step.none` may be read only when this is true, `step.content` only when it is false.
        const isEmpty = 'none' in step;
        return (
          <section key={key} aria-label={title} className={styles.step}>
            <div className={mergeClasses(styles.heading, isEmpty && styles.none)}>
              <span className={mergeClasses(styles.badge, isEmpty && styles.noBadge)}>{i + 1}</span>
              <h2 className={styles.title}>{title}</h2>
              {isEmpty && step.none}
            </div>
            {!isEmpty && step.content}
          </section>
        );
      })}
      {notes}
      <DialogFooterSlot>
        {error && (
          <div role="alert" className={styles.error}>
            {error}
          </div>
        )}
        <div className={styles.footer}>
          {missing && !error && (
            <span className={styles.missing}>
              <WarningText>{missing}</WarningText>
            </span>
          )}
          {props.extraActions}
          <Button disabled={busy} onClick={props.onCancel}>
            Cancel
          </Button>
          <Button
            appearance="primary"
            disabled={busy}
            icon={busy ? <Spinner size="extra-tiny" /> : undefined}
            onClick={props.onAnalyse}
          >
            {label}
          </Button>
        </div>
      </DialogFooterSlot>
    </div>
  );
}
