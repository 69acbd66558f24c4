/*
 * Lets the user describe one new row, whose outcome is then to be predicted, as part of the
 * regression form. The step holds no form state of its own: each edit builds a new `predict`
 * object from the current one and passes it up through `change`, and the next render reads it
 * back. Covariates become text fields and plain factors become dropdowns, while a size field joins
 * them only where the family or an exposure calls for it. Numbers stay text throughout, so a blank
 * field remains distinct from a zero.
 */
import { Button, Checkbox, Dropdown, makeStyles, Option } from '@fluentui/react-components';
import { useId } from 'react';
import { entryOf } from '../../../common/document/entryOf';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { MutedText } from '../../kit/text/MutedText';
import { levelsOf, referenceOf } from './groupingFactors';
import type { RegressionPredictionForm } from './regressionForm';
import { dataAverages } from './regressionPrediction';
import type { RegressionStepProps } from './regressionStep';
import { learnedTable } from './rowsLearned';

const useStyles = makeStyles({
  step: { display: 'flex', flexDirection: 'column', gap: '8px' },
  // The box stands under the other controls.
  first: { marginLeft: '-8px', alignSelf: 'flex-start' },
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'flex-end', gap: '8px 12px' },
  field: { display: 'flex', flexDirection: 'column', gap: '4px', color: 'var(--colorNeutralForeground2)' },
  number: { width: '84px', minWidth: 0 },
  level: { minWidth: '140px' },
});

/** A new row to learn the outcome of. */
export function RegressionPredictionStep({ form, columns, table, change }: RegressionStepProps) {
  const styles = useStyles();
  const { predict } = form;
  const { covariates, family, exposure } = columns;
  // The levels, the reference and the averages all come from this one table and not from `table`
  // itself, so that the fields agree with one another.
  const learned = learnedTable(columns, table);
  // An interaction has no level of its own to pick: it follows from the levels chosen for the
  // factors it crosses.
  const factors = columns.factors.filter(({ interaction }) => !interaction);
  // The merge is shallow, so a caller that changes one entry of `values` or `levels` must spread
  // the old entries in as well, or the others are lost.
  const set = (part: Partial<RegressionPredictionForm>) => change({ predict: { ...predict, ...part } });
  // Typed text is spread last and so wins over the average, while a field that is blank or holds
  // only spaces gets the average. With a = "3", b = " " and averages of 1 and 2, the result is a =
  // "3" and b = the average 2.
  const fill = () => {
    const averages = dataAverages(covariates, learned);
    const typed = Object.entries(predict.values).filter(([, text]) => text.trim());
    set({ values: { ...averages, ...Object.fromEntries(typed) } });
  };
  // This is both the label and the switch of the size field: undefined hides it. A binomial family
  // asks for its trials even when an exposure is set.
  const size = family === 'binomial' ? 'trials m' : exposure === undefined ? undefined : 'exposure';
  return (
    <div className={styles.step}>
      <Checkbox
        className={styles.first}
        label="Predict the outcome for a new row of covariate values"
        checked={predict.on}
        onChange={(_, { checked }) => set({ on: checked === true })}
      />
      {predict.on && (
        <div className={styles.row}>
          {covariates.map((name) => (
            <NumberField
              key={name}
              label={name}
              name={`${name} for the new row`}
              value={entryOf(predict.values, name) ?? ''}
              onChange={(text) => set({ values: { ...predict.values, [name]: text } })}
            />
          ))}
          {factors.map((factor) => (
            <LevelChoice
              key={factor.name}
              factor={factor.name}
              levels={levelsOf(learned, factor.name)}
              isRandom={factor.effect === 'random'}
              reference={referenceOf(factor, learned)}
              value={entryOf(predict.levels, factor.name) ?? ''}
              onChange={(level) => set({ levels: { ...predict.levels, [factor.name]: level } })}
            />
          ))}
          {size && (
            <NumberField
              label={size}
              name={`${size} for the new row`}
              value={predict.size}
              onChange={(text) => set({ size: text })}
            />
          )}
          {covariates.length > 0 ? (
            <Button size="small" appearance="subtle" onClick={fill}>
              Fill with the data averages
            </Button>
          ) : (
            <MutedText>
              {factors.length
                ? 'No covariates: the new row is the levels chosen here.'
                : 'No covariates: the new row is a new value of the outcome.'}
            </MutedText>
          )}
        </div>
      )}
    </div>
  );
}

interface NumberFieldProps {
  label: string;
  /** For a screen reader. */
  name: string;
  value: string;
  onChange(text: string): void;
}

/**
 * The generated id ties the visible label to its own input, however many fields are shown. Screen
 * readers announce the longer `name` instead, since an aria-label takes precedence over a label
 * element.
 */
function NumberField({ label, name, value, onChange }: NumberFieldProps) {
  const styles = useStyles();
  const id = useId();
  return (
    <div className={styles.field}>
      <label htmlFor={id}>{label}</label>
      <NumberTextInput
        id={id}
        className={styles.number}
        aria-label={name}
        placeholder="—"
        value={value}
        onText={onChange}
      />
    </div>
  );
}

interface LevelChoiceProps {
  factor: string;
  levels: readonly string[];
  isRandom: boolean;
  /**
   * Undefined when the column has no levels, as there is then no first one to fall back on.
   */
  reference?: string;
  /** "": a new level, or the reference. */
  value: string;
  onChange(level: string): void;
}

/**
 * An empty value is shown as what it stands for. For a fixed factor with reference A, "" displays
 * "A (reference)" and marks option A; picking A then stores "A" itself and displays just "A". For
 * a random factor, "" marks the extra option for a new level, which is itself stored as "".
 */
function LevelChoice({ factor, levels, isRandom, reference = '', value, onChange }: LevelChoiceProps) {
  const styles = useStyles();
  const id = useId();
  const fresh = `a new ${factor}`;
  return (
    <div className={styles.field}>
      <label htmlFor={id}>{factor}</label>
      <Dropdown
        id={id}
        size="small"
        className={styles.level}
        aria-label={`${factor} for the new row`}
        value={value || (isRandom ? fresh : `${reference} (reference)`)}
        selectedOptions={[value || (isRandom ? '' : reference)]}
        onOptionSelect={(_, { optionValue = '' }) => onChange(optionValue)}
      >
        {levels.map((level) => (
          <Option key={level} value={level}>
            {level}
          </Option>
        ))}
        {isRandom && <Option value="">{fresh}</Option>}
      </Dropdown>
    </div>
  );
}
