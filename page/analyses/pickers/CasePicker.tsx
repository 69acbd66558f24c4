/*
 * Offers the cases that `ownCases` finds in the model as a small dropdown, each with its swatch.
 * The model comes from the store, while the choice belongs to the parent: `value` goes in and a
 * picked id goes out through `onChange`.
 */
import { Dropdown, makeStyles, Option } from '@fluentui/react-components';
import { ownCases } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { CaseSwatch } from '../../widgets/pickers/ColorSwatch';

const useStyles = makeStyles({
  dropdown: { minWidth: '120px', maxWidth: '240px' },
  named: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
});

interface CasePickerProps {
  value: string;
  onChange(caseId: string): void;
  ariaLabel?: string;
  disabled?: boolean;
}

/** Chooses one of the user's own cases. */
export function CasePicker({ value, onChange, ariaLabel = 'Case', disabled }: CasePickerProps) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  // With none or one of them the dropdown is disabled, even when the `disabled` prop is not set.
  const cases = ownCases(model);
  return (
    <Dropdown
      size="small"
      className={styles.dropdown}
      aria-label={ariaLabel}
      disabled={disabled || cases.length < 2}
      value={value}
      button={{ children: <NamedCase caseId={value} /> }}
      selectedOptions={[value]}
      onOptionSelect={(_, { optionValue }) => optionValue && onChange(optionValue)}
    >
      {cases.map(({ id }) => (
        <Option key={id} value={id} text={id}>
          <NamedCase caseId={id} />
        </Option>
      ))}
    </Dropdown>
  );
}

/**
 * Serves the closed button and the options alike, so a case looks the same in both places.
 */
function NamedCase({ caseId }: { caseId: string }) {
  return (
    <span className={useStyles().named}>
      <CaseSwatch caseId={caseId} />
      {caseId}
    </span>
  );
}
