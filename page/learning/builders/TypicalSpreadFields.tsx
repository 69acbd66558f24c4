import { makeStyles } from '@fluentui/react-components';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';

const useStyles = makeStyles({
  fields: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px' },
  size: { width: '72px', minWidth: 0 },
  wide: { width: '104px', minWidth: 0 },
  worth: { width: '56px', minWidth: 0 },
});

export interface TypicalTexts {
  typical: string;
  weight: string;
}

interface TypicalSpreadFieldsProps {
  label: string;
  tip: string;
  value: TypicalTexts;
  /** The typical size of the data, which a blank field means; nothing where only the engine knows it. */
  usual?: string;
  onChange(value: TypicalTexts): void;
  /** Between the two fields. */
  between?: string;
}

/** A spread given by its typical size, and how many observations that guess counts as. */
export function TypicalSpreadFields({
  label,
  tip,
  value,
  usual,
  onChange,
  between = 'typical size, worth',
}: TypicalSpreadFieldsProps) {
  const styles = useStyles();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set can't be laid out in a line of controls
    <div role="group" aria-label={label} className={styles.fields}>
      {label}
      <AppTooltip content={tip} relationship="description">
        <NumberTextInput
          className={usual ? styles.size : styles.wide}
          aria-label="Typical size"
          value={value.typical}
          placeholder={usual || 'from the data'}
          onText={(typical) => onChange({ ...value, typical })}
        />
      </AppTooltip>
      {between}
      <AppTooltip
        content="How sure you are of that typical size, as a number of observations' worth. 1 = barely a hunch; 20 = quite sure."
        relationship="description"
      >
        <NumberTextInput
          className={styles.worth}
          aria-label="Worth, in observations"
          value={value.weight}
          onText={(weight) => onChange({ ...value, weight })}
        />
      </AppTooltip>
      observations
      {usual && !value.typical.trim() && <MutedText>typical size from the data</MutedText>}
    </div>
  );
}
