/*
 * Draws the building blocks of the settings pages: titled sections, columns, labelled groups,
 * radio choices, notes and a part that folds away. The parts share one style sheet and keep almost
 * nothing themselves: a choice takes its value from the caller and reports a pick through
 * `onChange`, and the one piece of state here is whether a disclosure is open. Hints go through
 * `FoldedNote`, and so do notes unless they ask to be shown whole.
 */
import { Field, FieldContextProvider, makeStyles, Radio, RadioGroup } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronRightRegular } from '@fluentui/react-icons';
import { type ReactNode, useState } from 'react';
import { FoldedNote } from '../../kit/blocks/FoldedNote';

/**
 * The side margin of -16px in `section` widens it by 16px on both sides, and its padding of 16px
 * sets the content back to where it stood, so just the border line gains width. The line belongs
 * to a section that is not the first child of its parent, so the order of siblings decides which
 * sections have one.
 */
const useStyles = makeStyles({
  // The line reaches from edge to edge of the window.
  section: {
    display: 'flex',
    flexDirection: 'column',
    gap: '12px',
    margin: '0 -16px',
    padding: '16px',
    ':first-child': { paddingTop: '4px' },
    ':not(:first-child)': { borderTop: '1px solid var(--colorNeutralStroke2)' },
    // A switch begins where the fields do.
    '& .fui-Switch__indicator': { marginLeft: 0 },
  },
  title: {
    margin: 0,
    fontSize: '11px',
    lineHeight: '16px',
    fontWeight: 600,
    letterSpacing: '0.06em',
    textTransform: 'uppercase',
    color: 'var(--colorNeutralForeground2)',
  },
  columns: { display: 'grid', gridTemplateColumns: '1fr 1fr', gap: '12px 16px', alignItems: 'start' },
  switches: { display: 'flex', flexDirection: 'column', alignItems: 'flex-start' },
  radios: { flexWrap: 'wrap', marginLeft: '-8px' },
  note: { margin: 0, fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
  disclosure: {
    display: 'flex',
    alignItems: 'center',
    gap: '6px',
    padding: '2px 0',
    border: 'none',
    background: 'transparent',
    color: 'var(--colorNeutralForeground2)',
    font: 'inherit',
    textAlign: 'left',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  summary: { color: 'var(--colorNeutralForeground3)' },
  disclosed: { display: 'flex', flexDirection: 'column', gap: '12px', paddingLeft: '18px' },
});

/** A part of a settings page, under a line of its own. */
export function SettingsSection({ title, children }: { title?: string; children: ReactNode }) {
  // Without a title the section has neither a heading nor an accessible name.
  const styles = useStyles();
  return (
    <section className={styles.section} aria-label={title}>
      {title && <h3 className={styles.title}>{title}</h3>}
      {children}
    </section>
  );
}

/** Fields side by side. */
export function SettingsColumns({ children }: { children: ReactNode }) {
  return <div className={useStyles().columns}>{children}</div>;
}

/**
 * Switches one under the other, each as wide as its own content because `flex-start` keeps the
 * column from stretching them.
 */
export function SettingsSwitches({ children }: { children: ReactNode }) {
  return <div className={useStyles().switches}>{children}</div>;
}

interface SettingsGroupProps {
  label: string;
  hint?: string;
  children: ReactNode;
}

/** Several controls under one label. Each keeps the name of its own. */
export function SettingsGroup({ label, hint, children }: SettingsGroupProps) {
  // The function child receives the ARIA props that tie label and hint to the control, and spreads
  // them on the group's div. The provider then clears the field context for what lies within;
  // otherwise the inner controls would read it and take the group's label for their own.
  return (
    <Field label={label} hint={hint && <FoldedNote>{hint}</FoldedNote>}>
      {(control) => (
        // biome-ignore lint/a11y/useSemanticElements: the field labels it
        <div role="group" {...control}>
          <FieldContextProvider value={undefined}>{children}</FieldContextProvider>
        </div>
      )}
    </Field>
  );
}

interface SettingsNoteProps {
  /** All of its lines are shown. */
  whole?: boolean;
  children: ReactNode;
}

export function SettingsNote({ whole, children }: SettingsNoteProps) {
  return <p className={useStyles().note}>{whole ? children : <FoldedNote>{children}</FoldedNote>}</p>;
}

interface SettingsChoiceProps<Value extends string> {
  label: string;
  /** The label is not drawn: something above the choice says it already. */
  unlabelled?: boolean;
  hint?: string;
  value: Value;
  /**
   * Drawn in the order given. The value is also the React key, so no two options may share one.
   */
  options: readonly (readonly [value: Value, label: string])[];
  onChange(value: Value): void;
  /** One under the other. */
  stacked?: boolean;
}

export function SettingsChoice<Value extends string>({
  label,
  unlabelled,
  hint,
  value,
  options,
  onChange,
  stacked,
}: SettingsChoiceProps<Value>) {
  // The radios are controlled: the mark moves when the caller passes a new `value`, not by the
  // click itself. The group reports a plain string, and the cast to `Value` rests on all radios
  // being drawn from `options`.
  const styles = useStyles();
  // The name goes either to the field's visible label or to `aria-label`, so an undrawn label
  // still reaches screen readers.
  return (
    <Field label={unlabelled ? undefined : label} hint={hint && <FoldedNote>{hint}</FoldedNote>}>
      <RadioGroup
        aria-label={unlabelled ? label : undefined}
        layout={stacked ? 'vertical' : 'horizontal'}
        className={styles.radios}
        value={value}
        onChange={(_, data) => onChange(data.value as Value)}
      >
        {options.map(([option, text]) => (
          <Radio key={option} value={option} label={text} />
        ))}
      </RadioGroup>
    </Field>
  );
}

interface DisclosureProps {
  title: string;
  /** What stands beside the title while it is closed. */
  summary: string;
  children: ReactNode;
}

/** Settings that few people change; closed at first. */
export function Disclosure({ title, summary, children }: DisclosureProps) {
  const styles = useStyles();
  // Closing unmounts the children, so any state they hold themselves is gone when the part is
  // opened again.
  const [isOpen, setOpen] = useState(false);
  return (
    <div>
      <button
        type="button"
        aria-expanded={isOpen}
        className={styles.disclosure}
        onClick={() => setOpen(!isOpen)}
      >
        {isOpen ? <ChevronDownRegular /> : <ChevronRightRegular />}
        {title}
        {!isOpen && <span className={styles.summary}>{summary}</span>}
      </button>
      {isOpen && <div className={styles.disclosed}>{children}</div>}
    </div>
  );
}
