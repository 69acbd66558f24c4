/*
 * Offers the cases of the model in a dropdown that keeps no choice of its own: the caller passes
 * in the chosen id and gets the new one through onChange. The cases and the active one are read
 * from the store, so the list follows the model.
 */
import { Dropdown, makeStyles, Option } from '@fluentui/react-components';
import { ownCases } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { CaseSwatch } from '../../widgets/pickers/ColorSwatch';

const useStyles = makeStyles({
  dropdown: { minWidth: '160px' },
  option: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
});

interface CaseChoiceProps {
  label: string;
  /** A case's id, or "" for none. */
  value: string;
  /**
   * Receives "" when the entry for no case is chosen.
   */
  onChange(caseId: string): void;
  /** The choice of no case, when there is one. */
  none?: string;
  placeholder?: string;
  /** The active case is named as such. */
  marksActive?: boolean;
}

/** Chooses one of the user's cases. */
export function CaseChoice({ label, value, onChange, none, placeholder, marksActive }: CaseChoiceProps) {
  const styles = useStyles();
  const cases = ownCases(useModelStore((state) => state.model));
  const activeId = useModelStore((state) => state.activeCaseId);
  // The addition is for display only; the option's value stays the plain id.
  const nameOf = (id: string) => (marksActive && id === activeId ? `${id} (active)` : id);
  // The dropdown needs both the text to show and the selected id, as the two differ for the active
  // case and for no case.
  return (
    <Dropdown
      size="small"
      className={styles.dropdown}
      aria-label={label}
      placeholder={placeholder}
      value={value ? nameOf(value) : (none ?? '')}
      selectedOptions={[value]}
      onOptionSelect={(_, { optionValue }) => optionValue !== undefined && onChange(optionValue)}
    >
      {none && <Option value="">{none}</Option>}
      {cases.map(({ id }) => (
        <Option key={id} value={id} text={nameOf(id)}>
          <span className={styles.option}>
            <CaseSwatch caseId={id} />
            {nameOf(id)}
          </span>
        </Option>
      ))}
    </Dropdown>
  );
}
