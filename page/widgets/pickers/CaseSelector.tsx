import { Dropdown, makeStyles, Option } from '@fluentui/react-components';
import { ownCases } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { ColorSwatch } from './ColorSwatch';

const useStyles = makeStyles({
  selector: { display: 'inline-flex', alignItems: 'center', gap: '6px', maxWidth: '220px', minWidth: 0 },
  dropdown: { minWidth: 0, maxWidth: '200px' },
  option: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
});

/** Chooses the case whose results a card shows; with one case there is nothing to choose. */
export function CaseSelector({ value, onChange }: { value: string; onChange(caseId: string): void }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const cases = ownCases(model);
  if (cases.length <= 1) return null;
  const chosen = Math.max(
    0,
    cases.findIndex(({ id }) => id === value),
  );
  return (
    <span className={styles.selector}>
      <ColorSwatch index={chosen} />
      <Dropdown
        size="small"
        className={styles.dropdown}
        aria-label="Case shown"
        // What is shown may also be a case that was kept for a generated network.
        value={value}
        selectedOptions={[value]}
        onOptionSelect={(_, { optionValue }) => optionValue && onChange(optionValue)}
      >
        {cases.map(({ id }, i) => (
          <Option key={id} value={id} text={id}>
            <span className={styles.option}>
              <ColorSwatch index={i} />
              {id}
            </span>
          </Option>
        ))}
      </Dropdown>
    </span>
  );
}
