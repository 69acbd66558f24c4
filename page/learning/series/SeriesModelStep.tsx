/*
 * Renders the step in which a series' model settings and priors are chosen. It keeps no state of
 * its own: the values shown come from `form` and `test`, and an edit goes up through `change` as a
 * part of the form, from which the caller renders anew. Which controls appear follows from
 * `SERIES_SETTINGS`, filtered by the form, with extra blocks for the kinds `stateSpace` and
 * `proportions`. The priors need a finished `spec`; without one, `problem` stands in their place.
 */
import { Checkbox, makeStyles, Textarea } from '@fluentui/react-components';
import type { SeriesSpec } from '../../../common/document/learningTypes';
import { isChangeKind } from '../../../common/learning/seriesKinds';
import { grouped } from '../../../common/text/countTexts';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { useFunctionsMeta } from '../../widgets/useFunctionsMeta';
import { LabelledField } from '../builders/LabelledField';
import { PriorDefaultsPanel } from '../builders/PriorDefaultsPanel';
import { WholeNumberField } from '../builders/WholeNumberField';
import type { SeriesForm, TestTexts } from './seriesForm';
import { SERIES_SETTINGS, type SeriesSetting } from './seriesSettings';

/**
 * The monospace font reaches the textarea through a nested selector, because the `matrices` class
 * sits on the div around it. `settings` and `box` are used by the test's counts and checkbox too,
 * so a change to them shows in both places.
 */
const useStyles = makeStyles({
  step: { display: 'flex', flexDirection: 'column', gap: '10px' },
  settings: { display: 'flex', flexWrap: 'wrap', alignItems: 'flex-end', gap: '8px 14px' },
  box: { marginLeft: '-8px', whiteSpace: 'nowrap' },
  matrices: {
    display: 'flex',
    flexDirection: 'column',
    gap: '4px',
    maxWidth: '860px',
    '& textarea': { fontFamily: 'var(--fontFamilyMonospace)', fontSize: '12px' },
  },
  heading: { margin: '4px 0 0', fontSize: '12px', lineHeight: '16px', fontWeight: 600 },
  count: { width: '84px', minWidth: 0 },
});

interface SeriesModelStepProps {
  form: SeriesForm;
  /** How the test did where the truth was known; null without mistakes. */
  test: TestTexts | null;
  /** Absent while something is missing, which `problem` says. */
  spec?: SeriesSpec;
  /**
   * Read only while `spec` is absent; a problem passed along with a spec is not displayed.
   */
  problem?: string;
  /**
   * Takes just the members that changed. `priors` and `test` are sent as whole objects, so merging
   * the part into the form at its top level is enough.
   */
  change(part: Partial<SeriesForm>): void;
}

/** What the series is taken to follow, and what is believed before the data. */
export function SeriesModelStep({ form, test, spec, problem, change }: SeriesModelStepProps) {
  const styles = useStyles();
  const meta = useFunctionsMeta();
  // Hiding a control sends no change, so its member keeps its last value in the form: unticking
  // Trend hides Damped but leaves `damped` as it was.
  const settings = SERIES_SETTINGS.filter(({ isShown }) => isShown(form));
  const { kind, priors } = form;
  // A law of null takes the user's choice back. The key must then disappear instead of holding
  // null, since the form's `priors` has texts as values and lists chosen laws alone.
  const setPrior = (key: string, law: string | null) => {
    // Copies all entries but `key`, so the form's own record is not mutated. With priors {a, b}
    // and key b, null sends {a}, and a law sends {a, b} with b replaced.
    const { [key]: _before, ...others } = priors;
    change({ priors: law === null ? others : { ...others, [key]: law } });
  };
  return (
    <div className={styles.step}>
      {settings.length > 0 && (
        <div className={styles.settings}>
          {settings.map((setting) => (
            <SettingControl key={setting.label} {...{ setting, form, change }} />
          ))}
        </div>
      )}
      {kind === 'stateSpace' && <Matrices {...{ form, change }} />}
      {kind === 'proportions' && <ImperfectTest test={test} onChange={(own) => change({ test: own })} />}
      <h3 className={styles.heading}>Priors</h3>
      {spec ? (
        <PriorDefaultsPanel
          construct="timeSeries"
          spec={spec}
          overrides={priors}
          setOverride={setPrior}
          meta={meta}
        />
      ) : (
        <MutedText>{problem}</MutedText>
      )}
      <MutedText>
        Calculated with the particle engine (TRAVEX): exact given the parameters however long the series
        {['counts', 'proportions', 'stochasticVolatility'].includes(kind) &&
          ' (the latent path summed out by a Laplace approximation)'}
        , the parameters sampled.
      </MutedText>
      {spec && isSlow(spec) && (
        <WarningText>
          Several changes with regressors take a minute or more in {grouped(spec.series.length)} rows.
        </WarningText>
      )}
    </div>
  );
}

/** Every pair of rows may be the ends of a stretch, and is weighed anew for each size of an effect. */
function isSlow({ model, changes = 1, covariates = [], series }: SeriesSpec) {
  // The limits are exclusive and absent members count as one change and no regressors: 2 changes,
  // 1 regressor and 1,001 rows give the warning, while 1,000 rows do not.
  return isChangeKind(model) && changes > 1 && covariates.length > 0 && series.length > 1000;
}

type SettingControlProps = Pick<SeriesModelStepProps, 'form' | 'change'> & { setting: SeriesSetting };

function SettingControl({ setting, form, change }: SettingControlProps) {
  const styles = useStyles();
  const { label, tip, member } = setting;
  // The computed key hides from the compiler which type belongs to which member, so each branch
  // below has to send a value that fits: a number, a boolean or one of the options' values.
  const set = (value: number | boolean | string) => change({ [member]: value });
  // Switching on `setting.control` itself narrows `setting`, so that `form[setting.member]` is a
  // number in the first branch and a boolean in the second. A `control` taken out beforehand would
  // not narrow `setting`.
  switch (setting.control) {
    case 'number':
      return (
        <WholeNumberField
          {...{ label, tip }}
          value={form[setting.member]}
          least={setting.least}
          most={setting.most}
          onChange={set}
        />
      );
    case 'box':
      // Fluent's checkbox may report 'mixed' as well as true and false; the comparison with true
      // keeps the form's flag a plain boolean.
      return (
        <AppTooltip content={tip} relationship="description">
          <Checkbox
            className={styles.box}
            label={label}
            checked={form[setting.member]}
            onChange={(_, { checked }) => set(checked === true)}
          />
        </AppTooltip>
      );
    default:
      // Reached by 'choice', the one control left. The chosen option's value, not its label, goes
      // into the form.
      return (
        <LabelledField label={label} tip={tip}>
          {() => (
            <SegmentedChoice
              ariaLabel={label}
              value={form[setting.member] as string}
              options={setting.options}
              onChange={set}
            />
          )}
        </LabelledField>
      );
  }
}

/**
 * Stores the text as typed, without parsing it, so half-written matrices survive between
 * keystrokes. They are read when the spec is made, which is where an unknown matrix is refused.
 */
function Matrices({ form, change }: Pick<SeriesModelStepProps, 'form' | 'change'>) {
  const styles = useStyles();
  return (
    <div className={styles.matrices}>
      <LabelledField label="Matrices">
        {(id) => (
          <Textarea
            id={id}
            rows={3}
            value={form.matrices}
            onChange={(_, { value }) => change({ matrices: value })}
          />
        )}
      </LabelledField>
      <MutedText>
        T (the m × m transition), Z (the 1 × m measurement), Q (the state noise covariance) and H (the
        measurement noise variance), separated by semicolons. c (added to the state at each step), d (added to
        the measured value), a0 (the start’s mean) and P0 (its covariance) are optional. A matrix is written
        [[..], [..]], a vector [..], and diag(..) a diagonal. Entries are expressions with + − * /, pow, exp,
        ln, sqrt, sin, cos, min and max, dt (the time since the previous value) and t (the value’s index);
        every other name is a parameter learned from the data, positive by default.
      </MutedText>
    </div>
  );
}

/**
 * Gives the order of the fields on the screen. The type rejects a misspelt member but does not
 * notice one that is left out.
 */
const TEST_COUNTS: readonly (readonly [keyof TestTexts, string])[] = [
  ['detected', 'Detected'],
  ['infectedTested', 'Infected tested'],
  ['cleared', 'Cleared'],
  ['uninfectedTested', 'Uninfected tested'],
];

/**
 * Four empty texts, which is different from null: the box is ticked and the fields are shown,
 * though nothing is typed yet. Edits spread it into a new object, so the shared constant stays
 * empty.
 */
const NO_COUNTS: TestTexts = { detected: '', infectedTested: '', cleared: '', uninfectedTested: '' };

interface ImperfectTestProps {
  test: TestTexts | null;
  /**
   * Unticking sends null, which drops the typed counts; ticking again starts from empty fields. It
   * must not send undefined, because in `SeriesForm` an absent `test` has a meaning of its own.
   */
  onChange(test: TestTexts | null): void;
}

/** A test that misses some cases and flags others, by how it did where the truth was known. */
function ImperfectTest({ test, onChange }: ImperfectTestProps) {
  const styles = useStyles();
  return (
    <>
      <Checkbox
        className={styles.box}
        style={{ alignSelf: 'flex-start' }}
        label="An imperfect test (correct for its sensitivity and specificity)"
        checked={!!test}
        onChange={(_, { checked }) => onChange(checked ? NO_COUNTS : null)}
      />
      {test && (
        <div className={styles.settings}>
          {TEST_COUNTS.map(([member, label]) => (
            <LabelledField key={member} label={label}>
              {(id) => (
                <NumberTextInput
                  id={id}
                  inputMode="numeric"
                  className={styles.count}
                  value={test[member]}
                  onText={(text) => onChange({ ...test, [member]: text })}
                />
              )}
            </LabelledField>
          ))}
        </div>
      )}
    </>
  );
}
