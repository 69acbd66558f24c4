import { Input, makeStyles } from '@fluentui/react-components';
import { AppTooltip } from '../../kit/controls/Tooltips';

const useStyles = makeStyles({
  fields: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px' },
  size: { width: '72px', minWidth: 0 },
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
  onChange(value: TypicalTexts): void;
  /** Between the two fields. */
  between?: string;
}

/** A spread given by its typical size, and how many observations that guess counts as. */
export function TypicalSpreadFields({
  label,
  tip,
  value,
  onChange,
  between = 'typical size, worth',
}: TypicalSpreadFieldsProps) {
  const styles = useStyles();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set can't be laid out in a line of controls
    <div role="group" aria-label={label} className={styles.fields}>
      {label}
      <AppTooltip content={tip} relationship="description">
        <Input
          size="small"
          className={styles.size}
          inputMode="decimal"
          aria-label="Typical size"
          value={value.typical}
          onChange={(_, data) => onChange({ ...value, typical: data.value })}
        />
      </AppTooltip>
      {between}
      <AppTooltip
        content="How sure you are of that typical size, as a number of observations' worth. 1 = barely a hunch; 20 = quite sure."
        relationship="description"
      >
        <Input
          size="small"
          className={styles.worth}
          inputMode="decimal"
          aria-label="Worth, in observations"
          value={value.weight}
          onChange={(_, data) => onChange({ ...value, weight: data.value })}
        />
      </AppTooltip>
      observations
    </div>
  );
}
