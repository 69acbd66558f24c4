/*
 * Builds the controls of a setup form: a named cell for a field grid, a numbered step heading,
 * fields for one number or a list of numbers, and a chooser of several options. The number fields
 * pass TypedField a commit function that reads the text and answers whether it could. TypedField
 * holds the draft and the text that was last refused, so parsing stays apart from what happens on
 * blur. What is committed isn't kept here: it goes out through the callbacks and is shown from the
 * props.
 */
import { Dropdown, Input, makeStyles, mergeClasses, Option } from '@fluentui/react-components';
import { type ReactNode, useState } from 'react';
import { commitOnEnter } from '../../kit/controls/commitOnEnter';
import { useTypedText } from '../../kit/controls/useTypedText';
import { MutedText } from '../../kit/text/MutedText';
import { typedNumber } from '../../kit/text/typedNumber';
import { chooserButton } from '../../tables/forms/Chooser';
import { tellOfNoNumber } from '../../tables/tellOfNoNumber';

export const useSetupStyles = makeStyles({
  step: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px' },
  circle: {
    display: 'inline-grid',
    placeItems: 'center',
    width: '20px',
    height: '20px',
    borderRadius: '50%',
    background: 'var(--colorBrandBackground2)',
    color: 'var(--colorBrandForeground1)',
    fontSize: '11px',
    fontWeight: 600,
  },
  title: { margin: 0, fontSize: '13px', lineHeight: '18px', fontWeight: 600 },
  card: {
    boxSizing: 'border-box',
    minWidth: 0,
    padding: '10px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
    background: 'var(--colorNeutralBackground1)',
  },
  fields: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fit, minmax(min(180px, 100%), 1fr))',
    alignItems: 'end',
    gap: '10px',
  },
  field: { display: 'flex', flexDirection: 'column', gap: '4px', minWidth: 0 },
  wide: { gridColumn: '1 / -1', ':empty': { display: 'none' } },
  name: { color: 'var(--colorNeutralForeground2)' },
  line: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px' },
  faint: { color: 'var(--colorNeutralForeground3)' },
});

/** A control of a grid under its name. */
export function SetupField({ name, wide, children }: { name: string; wide?: boolean; children: ReactNode }) {
  const styles = useSetupStyles();
  return (
    <div className={mergeClasses(styles.field, wide && styles.wide)}>
      <span className={styles.name}>{name}</span>
      <span className={styles.line}>{children}</span>
    </div>
  );
}

export function SetupStepHeading({ n, title, hint }: { n: number; title: string; hint?: string }) {
  const styles = useSetupStyles();
  return (
    <div className={styles.step}>
      <span className={styles.circle}>{n}</span>
      <h3 className={styles.title}>{title}</h3>
      {hint && <MutedText>{hint}</MutedText>}
    </div>
  );
}

interface NumberFieldProps {
  /**
   * Undefined stands for no number and is shown as an empty field, so 0 stays distinct from
   * nothing.
   */
  value: number | undefined;
  /** Nothing for an emptied field. */
  onCommit(value: number | undefined): void;
  ariaLabel: string;
  width?: number | string;
}

/** A number, taken when the user leaves the field. A text that is no number stays there, and the value is as before. */
export function NumberField({ value, onCommit, ariaLabel, width = '100%' }: NumberFieldProps) {
  const commit = (text: string) => {
    const number = typedNumber(text);
    // An undefined number has two causes. With text left after trimming, the text is unreadable
    // and is refused; a blank text goes on and clears the value.
    if (number === undefined && text.trim()) return false;
    // A text that reads as the number already held isn't reported, but still counts as read, so
    // TypedField puts the stored spelling back.
    if (number !== value) onCommit(number);
    return true;
  };
  return (
    <TypedField
      ariaLabel={ariaLabel}
      stored={value === undefined ? '' : String(value)}
      width={width}
      onCommit={commit}
    />
  );
}

interface NumberListFieldProps {
  /**
   * When absent it is taken as an empty list, which shows as an empty field.
   */
  values: number[] | undefined;
  onCommit(values: number[]): void;
  ariaLabel: string;
}

/** Several numbers, parted by commas, semicolons or room. */
export function NumberListField({ values = [], onCommit, ariaLabel }: NumberListFieldProps) {
  const commit = (text: string) => {
    // Separators at either end, as in "1, 2;", leave empty pieces that the filter drops. As a
    // comma parts numbers, "1,5" is read as 1 and 5, not as a decimal.
    const typed = text
      .split(/[,;\s]+/)
      .filter(Boolean)
      .map(typedNumber);
    const numbers = typed.filter((number) => number !== undefined);
    // One unreadable piece refuses the whole list, so a part of what was typed is never stored
    // alone.
    if (numbers.length < typed.length) return false;
    // An emptied field commits an empty list. There is no comparison with the old values here, so
    // the same numbers with other spacing are committed again.
    onCommit(numbers);
    return true;
  };
  return <TypedField ariaLabel={ariaLabel} stored={values.join(', ')} width="100%" onCommit={commit} />;
}

interface TypedFieldProps {
  ariaLabel: string;
  /**
   * The text for the present value. A draft equal to it counts as unchanged.
   */
  stored: string;
  width: number | string;
  /** Answers whether the text could be read. */
  onCommit(text: string): boolean;
}

/** Keeps what is typed until the user leaves it; then it shows what is stored, unless the text can't be read. */
function TypedField({ ariaLabel, stored, width, onCommit }: TypedFieldProps) {
  const [text, setText] = useTypedText(stored);
  // Holds the refused text itself instead of a flag. The invalid mark therefore goes as soon as
  // the text is edited, and comes back if the same text is typed again.
  const [refused, setRefused] = useState<string>();
  return (
    <Input
      size="small"
      aria-label={ariaLabel}
      inputMode="decimal"
      style={{ width, minWidth: 0 }}
      aria-invalid={refused === text || undefined}
      value={text}
      onChange={(_, data) => setText(data.value)}
      onBlur={() => {
        // Leaving the field again with the same refused text does nothing, so the user is told
        // once and not at every blur.
        if (text === stored || text === refused) return;
        // The draft goes back to the stored text of this render, which is still the one from
        // before the commit; a new value arrives through the prop.
        if (onCommit(text)) return setText(stored);
        setRefused(text);
        tellOfNoNumber(text);
      }}
      onKeyDown={commitOnEnter}
    />
  );
}

interface SeveralChooserProps {
  label: string;
  /**
   * Pairs of the value that is reported and the label that is shown.
   */
  options: readonly (readonly [value: string, label: string])[];
  chosen: string[];
  /** In the order in which they were chosen. */
  onChange(chosen: string[]): void;
  placeholder: string;
  /** Shown for the choice; its labels when absent. */
  text?: string;
  /** Above this the others can't be chosen. */
  most?: number;
}

/** Chooses any number of a few things. */
export function SeveralChooser({
  label,
  options,
  chosen,
  onChange,
  placeholder,
  text,
  most = Infinity,
}: SeveralChooserProps) {
  // A chosen value that is no longer among the options is shown as the bare value, so it doesn't
  // vanish from the summary.
  const names = chosen.map((value) => options.find(([option]) => option === value)?.[1] ?? value);
  // With nothing chosen this is empty even if a text was given, which lets the button fall back to
  // the placeholder.
  const shown = chosen.length ? (text ?? names.join(', ')) : '';
  return (
    <Dropdown
      multiselect
      size="small"
      aria-label={label}
      placeholder={placeholder}
      style={{ flex: '1 1 140px', minWidth: 0, maxWidth: 320 }}
      button={chooserButton(shown || placeholder)}
      value={shown}
      selectedOptions={chosen}
      onOptionSelect={(_, { selectedOptions }) => onChange(selectedOptions)}
    >
      {options.map(([value, name]) => (
        <Option
          key={value}
          value={value}
          text={name}
          disabled={chosen.length >= most && !chosen.includes(value)}
        >
          {name}
        </Option>
      ))}
    </Dropdown>
  );
}
