/*
 * Lets the user pick one column name from a dropdown, or no column where the caller permits it.
 * The choice is controlled: `value` comes in, and a pick goes out through `onChange`.
 */
import { Dropdown, makeStyles, Option } from '@fluentui/react-components';
import { LabelledField } from './LabelledField';

/** The entry that stands for no column. */
const NONE = '';

const useStyles = makeStyles({
  column: { minWidth: '140px' },
});

interface ColumnChoiceProps {
  label: string;
  tip?: string;
  value: string | undefined;
  names: readonly string[];
  /**
   * Adds the entry for no column. Without it an unset value is still shown, as "—", but can't be
   * picked again.
   */
  mayBeNone?: boolean;
  /**
   * Null means no column; the handler also turns a missing option value into it.
   */
  onChange(name: string | null): void;
}

/** Which column of the data has a part of its own. */
export function ColumnChoice({ label, tip, value, names, mayBeNone, onChange }: ColumnChoiceProps) {
  const styles = useStyles();
  return (
    <LabelledField label={label} tip={tip}>
      {(id) => (
        <Dropdown
          id={id}
          size="small"
          className={styles.column}
          value={value ?? (mayBeNone ? '— none —' : '—')}
          selectedOptions={[value ?? NONE]}
          onOptionSelect={(_, { optionValue }) => onChange(optionValue || null)}
        >
          {mayBeNone && <Option value={NONE}>— none —</Option>}
          {names.map((name) => (
            <Option key={name} value={name}>
              {name}
            </Option>
          ))}
        </Dropdown>
      )}
    </LabelledField>
  );
}
