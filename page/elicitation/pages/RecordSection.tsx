/*
 * Shows the provenance of a record in three text fields and commits a whole new record when one of
 * them is left with a changed text. The typed text lives in `RecordField` until then, so the
 * record is not touched at each keystroke.
 */
import { Field, Input, makeStyles, Textarea } from '@fluentui/react-components';

import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { useTypedText } from '../../kit/controls/useTypedText';

type Provenance = NonNullable<ElicitationRecord['provenance']>;

const useStyles = makeStyles({
  fields: { display: 'grid', gridTemplateColumns: 'minmax(0, 2fr) minmax(0, 1fr)', gap: '10px' },
  wide: { gridColumn: '1 / -1' },
});

interface RecordSectionProps {
  record: ElicitationRecord;
  /** Who answers for the node, unless the record names somebody else. */
  expert: string | undefined;
  onCommit(record: ElicitationRecord): void;
}

/** Who answered, when, and in what words. */
export function RecordSection({ record, expert, onCommit }: RecordSectionProps) {
  const styles = useStyles();
  // The old entry is taken out first and put back only when there is text, so clearing a field
  // removes its key: notes cleared from an expert and notes leave just the expert. The other
  // entries are kept.
  const set = (name: keyof Provenance) => (text: string) => {
    const { [name]: _, ...others } = record.provenance ?? {};
    onCommit({ ...record, provenance: text ? { ...others, [name]: text } : others });
  };
  // The node's expert is only shown, not written to the record, until somebody types another name.
  // Clearing a recorded name brings this one back.
  const { elicitedOn, notes, ...given } = record.provenance ?? {};
  return (
    <div className={styles.fields}>
      <RecordField label="Answered by" value={given.expert ?? expert} onCommit={set('expert')} />
      <RecordField label="On" value={elicitedOn} onCommit={set('elicitedOn')} />
      <div className={styles.wide}>
        <RecordField label="Notes" value={notes} onCommit={set('notes')} long />
      </div>
    </div>
  );
}

interface RecordFieldProps {
  label: string;
  value: string | undefined;
  onCommit(text: string): void;
  long?: boolean;
}

function RecordField({ label, value = '', onCommit, long }: RecordFieldProps) {
  const [text, setText] = useTypedText(value);
  const field = {
    value: text,
    onChange: (_: unknown, data: { value: string }) => setText(data.value),
    // Compares the trimmed text with the value, so merely passing through a field, or adding
    // spaces at its end, commits nothing. An absent value counts as empty text here.
    onBlur: () => text.trim() !== value && onCommit(text.trim()),
  };
  return (
    <Field label={label} size="small">
      {long ? <Textarea size="small" resize="vertical" {...field} /> : <Input size="small" {...field} />}
    </Field>
  );
}
