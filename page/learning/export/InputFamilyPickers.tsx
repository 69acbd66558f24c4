/*
 * Draws one row for each input node, with the law chosen for it and a dropdown of the laws it was
 * compared with. The law in effect is the user's pick if there is one, else the chosen one. A
 * selection is only reported through onPick, and the row changes once the caller passes a new
 * picked.
 */
import { Dropdown, makeStyles, Option } from '@fluentui/react-components';
import type { Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { FittedForm } from '../../../common/routes/learningRouteTypes';
import { WarningText } from '../../kit/text/MutedText';
import type { PickedFamilies } from './inputFamilies';

const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px 8px' },
  laws: { minWidth: '220px' },
});

interface InputFamilyPickersProps {
  inputs: readonly Node[];
  inputFamilies?: FittedForm['inputFamilies'];
  picked: PickedFamilies;
  onPick(node: string, family: string): void;
}

/** The law of each input, and others that its values could have. */
export function InputFamilyPickers({ inputs, inputFamilies = [], picked, onPick }: InputFamilyPickersProps) {
  const styles = useStyles();
  return inputs.map(({ id, name, description }) => {
    const { chosen, families = [] } = inputFamilies.find(({ node }) => node === id) ?? {};
    // Without a choice or candidates there is nothing to pick from, so the input's description
    // stands alone, or nothing if it has none.
    if (!chosen || !families.length) return description && <div key={id}>{description}</div>;
    const own = entryOf(picked, id) ?? chosen;
    // A Normal that was chosen at 10 reads "Normal: AIC 10.0 (lowest)"; a Gamma at 12.34 reads
    // "Gamma: AIC 12.3".
    const optionText = ({ family, aic }: (typeof families)[number]) =>
      `${family}: AIC ${aic.toFixed(1)}${family === chosen ? ' (lowest)' : ''}`;
    // A pick that isn't among the candidates would leave the dropdown without a value, so the
    // first candidate stands in.
    const shown = families.find(({ family }) => family === own) ?? families[0];
    return (
      <div key={id} className={styles.row}>
        <span>
          {name || id}: <b>{chosen}</b> chosen, the lowest AIC
        </span>
        <Dropdown
          size="small"
          className={styles.laws}
          aria-label={`The distribution of ${name || id}`}
          value={optionText(shown)}
          selectedOptions={[shown.family]}
          onOptionSelect={(_, { optionValue }) => optionValue && onPick(id, optionValue)}
        >
          {families.map((each) => (
            <Option key={each.family} value={each.family}>
              {optionText(each)}
            </Option>
          ))}
        </Dropdown>
        {own !== chosen && <WarningText>{own}, chosen by hand</WarningText>}
      </div>
    );
  });
}
