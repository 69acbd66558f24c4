/*
 * Lets the user choose the kind of regression, its link, its terms and the priors held before
 * seeing data. The parts keep no settings of their own: they read the shared form and write each
 * edit back through `change`. What is offered depends largely on the family that `columns`
 * derives, for instance the residual spread, which appears for a gaussian outcome alone. The
 * formula and notes at the bottom are worked out from the same form, so they follow the choices at
 * once.
 */
import { Checkbox, Dropdown, makeStyles, Option, Radio, RadioGroup } from '@fluentui/react-components';
import { useId } from 'react';
import type { GlmSpec } from '../../../common/document/learningTypes';
import { experimentDesignEntry } from '../../../common/learning/experimentDesigns';
import { REGRESSION_KINDS } from '../../../common/learning/regressionKinds';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { numberOrNull } from '../../model/dataTables/columnTypes';
import { LawEditor } from '../../tables/laws/LawEditor';
import { useFunctionsMeta } from '../../widgets/useFunctionsMeta';
import { ChoiceRow, FormRowOf } from '../builders/ChoiceRow';
import { TypicalSpreadFields } from '../builders/TypicalSpreadFields';
import { ElicitedStartControl } from './ElicitedStartControl';
import { NetworkFormNote } from './NetworkFormNote';
import { USUAL_SCALE, withKind } from './regressionForm';
import {
  defaultResidualPrior,
  isClosedForm,
  priorScale,
  regressionFormulaLine,
  regressionMethodNotes,
  regressionTitle,
  usualScaleText,
} from './regressionNotes';
import type { RegressionStepProps } from './regressionStep';
import { learnedTable } from './rowsLearned';

/** With more regressors not every combination can be weighed. */
const MOST_WEIGHED = 12;

const useStyles = makeStyles({
  step: { display: 'flex', flexDirection: 'column', gap: '10px' },
  kinds: { width: '220px' },
  line: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px 12px' },
  number: { width: '64px', minWidth: 0 },
  fields: { display: 'flex', flexWrap: 'wrap', alignItems: 'flex-start', gap: '12px 24px' },
  notes: {
    display: 'flex',
    flexDirection: 'column',
    gap: '4px',
    padding: '10px 12px',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground2)',
  },
});

interface RegressionModelStepProps extends RegressionStepProps {
  /** Throws while something is missing. */
  makeSpec(): GlmSpec;
}

/** Which regression it is, and what is believed before the data. */
export function RegressionModelStep({ makeSpec, ...step }: RegressionModelStepProps) {
  const styles = useStyles();
  // `makeSpec` is kept out of `step`, so the parts below receive the plain step props and just the
  // elicitation control gets the means to build a spec.
  const { form, columns, change, editing } = step;
  // Taken from `columns` and not from `form.kind`, because one kind can stand for several
  // families: a logistic regression on counts of successes is binomial.
  const { family } = columns;
  const notes = regressionMethodNotes(form, columns);
  // The kind can't be changed while editing an existing regression. Elicited coefficients are
  // blocked under a learned scale, since that scale would take the place of their prior.
  return (
    <div className={styles.step}>
      <FormRowOf label="Regression">
        <Dropdown
          size="small"
          className={styles.kinds}
          aria-label="Regression"
          disabled={editing}
          value={regressionTitle(form, family)}
          selectedOptions={[form.kind]}
          onOptionSelect={(_, { optionValue }) => change((now) => withKind(now, optionValue))}
        >
          {REGRESSION_KINDS.map(({ value, label }) => (
            <Option key={value} value={value}>
              {label}
            </Option>
          ))}
        </Dropdown>
      </FormRowOf>
      {form.kind === 'logistic' && <YesNoChoices {...step} />}
      <CoefficientChoice {...step} />
      <Terms {...step} />
      <Selection {...step} />
      <FormRowOf label="Priors">
        <Priors {...step} />
      </FormRowOf>
      <ElicitedStartControl
        value={form.elicited}
        onChange={(elicited) => change({ elicited })}
        makeSpec={makeSpec}
        disabledReason={
          form.coefficients === 'learned'
            ? 'Elicited coefficients need the fixed prior: a learned shared scale replaces them.'
            : undefined
        }
      />
      {family === 'gaussian' && <ResidualSpread {...step} />}
      <div className={styles.notes}>
        <div>{regressionFormulaLine(family, form.link, form)}</div>
        {notes.lines.map((line) => (
          <MutedText key={line}>{line}</MutedText>
        ))}
        {notes.sampled && <WarningText>{notes.sampled}</WarningText>}
        <NetworkFormNote {...step} />
      </div>
    </div>
  );
}

/**
 * The outcome choice writes `isCounted` but shows the derived family, so the user sees what is in
 * force. A link other than probit, also an unset one, shows as logit. In the second `onChange`,
 * `form` is the chosen option and hides the form of the props.
 */
function YesNoChoices({ form, columns, change }: RegressionStepProps) {
  return (
    <>
      <ChoiceRow
        label="Link"
        value={form.link === 'probit' ? 'probit' : 'logit'}
        options={[
          ['probit', 'Probit (closed form)'],
          ['logit', 'Logit (odds ratios)'],
        ]}
        onChange={(link) => change({ link })}
      />
      <ChoiceRow
        label="Outcome"
        value={columns.family === 'binomial' ? 'counts' : 'single'}
        options={[
          ['single', 'One 0/1 outcome per row'],
          ['counts', 'k successes of m trials per row'],
        ]}
        onChange={(form) => change({ isCounted: form === 'counts' })}
      />
    </>
  );
}

function CoefficientChoice({ form, change }: RegressionStepProps) {
  // For an experiment the learned scale can't be newly chosen. If it is already in force its
  // button stays enabled, so the setting remains visible as the current one; after changing to the
  // fixed prior there is no way back to it here.
  const isDesign = !!experimentDesignEntry(form.kind);
  const { coefficients } = form;
  return (
    <FormRowOf label="Coefficients">
      <RadioGroup
        layout="horizontal"
        aria-label="Coefficients"
        value={coefficients}
        onChange={(_, { value }) => change({ coefficients: value as typeof coefficients })}
      >
        <Radio value="fixed" label="Fixed wide prior" />
        <Radio
          value="learned"
          label="Learn a shared scale (ridge)"
          disabled={isDesign && coefficients !== 'learned'}
        />
      </RadioGroup>
      {isDesign && (
        <MutedText>
          An experiment's fixed effects take a wide fixed prior, so they sit with the classical estimates; a
          random factor learns its own spread.
        </MutedText>
      )}
    </FormRowOf>
  );
}

/**
 * Changing the standardisation clears the typed prior scale, because the same number would mean
 * something else in the other units. The field then falls back to its default: the usual scale
 * when standardised, blank when not.
 */
function Terms({ form, columns, change }: RegressionStepProps) {
  const styles = useStyles();
  // The box is shown unticked for an ordinal outcome, yet `form.intercept` is left as it is, since
  // the cut points take over the intercept's part.
  const isOrdinal = columns.family === 'ordinal';
  // The note below matters when centring meets a missing intercept. A covariate with average 50
  // becomes 0 at 50, so the line is forced through 0 at 50 and not at the covariate's own zero.
  return (
    <FormRowOf label="Terms">
      <div className={styles.line}>
        <Checkbox
          label={isOrdinal ? 'Intercept β₀ (the cut points carry it)' : 'Intercept β₀'}
          checked={form.intercept && !isOrdinal}
          disabled={isOrdinal}
          onChange={(_, { checked }) => change({ intercept: checked === true })}
        />
        <Checkbox
          label="Standardise covariates (centre + scale)"
          checked={form.standardise}
          onChange={(_, { checked }) => change({ standardise: checked === true, scale: undefined })}
        />
      </div>
      {!form.intercept && form.standardise && !isOrdinal && columns.covariates.length > 0 && (
        <MutedText>
          Centred covariates are 0 at their averages, so without an intercept the line goes through 0 there.
          For a line through the origin untick “Standardise covariates”.
        </MutedText>
      )}
    </FormRowOf>
  );
}

function Selection({ form, columns, change }: RegressionStepProps) {
  const styles = useStyles();
  const { selection, inclusionPrior } = form;
  // Covariates alone are counted, not factors. With 12 there is no warning and with 13 there is,
  // unless the outcome is gaussian.
  const { length: count } = columns.covariates;
  // The form keeps the text as typed, so a half-written number is not lost; the parsed value
  // serves only to mark the field as invalid.
  const prior = numberOrNull(inclusionPrior);
  // Both ends are excluded, because at 0 or 1 a regressor's place would be settled beforehand and
  // the data could not change it. So “0.5” is accepted, while “0” and “1” are marked.
  const isPrior = prior !== null && prior > 0 && prior < 1;
  return (
    <FormRowOf label="Regressors">
      <div className={styles.line}>
        <AppTooltip
          content="Spike and slab: each regressor is in with a prior probability, and its coefficient is exactly 0 when it is out. Hypothesis tests then give each regressor's probability of being in and its Bayes factor, averaged over the others being in or out. With up to 12 regressors every combination is weighed (seconds); more take much longer."
          relationship="description"
        >
          <Checkbox
            label="Learn which belong (inclusion probabilities)"
            checked={selection}
            onChange={(_, { checked }) => change({ selection: checked === true })}
          />
        </AppTooltip>
        {selection && (
          <>
            prior probability each is in
            <NumberTextInput
              className={styles.number}
              aria-label="Prior probability that each regressor is in"
              aria-invalid={!isPrior}
              placeholder="—"
              value={inclusionPrior}
              onText={(text) => change({ inclusionPrior: text })}
            />
          </>
        )}
      </div>
      {selection && columns.family !== 'gaussian' && count > MOST_WEIGHED && (
        <WarningText>
          With {count} regressors, learning which belong takes the slow path (up to {MOST_WEIGHED} it weighs
          every combination in seconds). Suggest regressors, under the data, picks a shortlist first.
        </WarningText>
      )}
    </FormRowOf>
  );
}

/**
 * Shows one of two priors for the coefficients, a fixed scale or a law for the learned one, and
 * next to it the law of σ if the user chose to give it directly. Switching between them writes
 * other fields, so what was typed here is not cleared by this part.
 */
function Priors({ form, columns, table, change }: RegressionStepProps) {
  const styles = useStyles();
  const meta = useFunctionsMeta();
  // Ties the label to its input with an id that stays unique even if the form is on the page more
  // than once.
  const scaleId = useId();
  // For a gaussian outcome the scales are relative to the outcome's spread, so hints differ: a
  // standardised covariate's s is given in standard deviations of the outcome, which has no
  // counterpart in the other families.
  const isLinear = columns.family === 'gaussian';
  // An undefined scale or σ prior means untouched and shows the default. An emptied field is
  // stored as an empty text, which `??` lets through, so the default does not jump back in while
  // the user is retyping. The default for σ is worked out from the rows learned from, and just as
  // long as no own prior is set.
  return (
    <div className={styles.fields}>
      {form.coefficients === 'fixed' ? (
        <div className={styles.line}>
          <label htmlFor={scaleId}>Coefficient prior (βⱼ ~ Normal(0, s²))</label>
          <NumberTextInput
            id={scaleId}
            className={styles.number}
            value={form.scale ?? (form.standardise ? String(USUAL_SCALE) : '')}
            placeholder={form.standardise ? String(USUAL_SCALE) : '—'}
            onText={(scale) => change({ scale })}
          />
          <MutedText>
            {priorScale(form) === undefined
              ? usualScaleText(isLinear)
              : `Standard deviation s${isLinear && form.standardise ? ', in standard deviations of the outcome' : ''}`}
          </MutedText>
        </div>
      ) : (
        <div>
          <LawEditor
            label="Coefficient scale τ_β prior (βⱼ ~ Normal(0, τ_β²))"
            value={form.scalePrior ?? ''}
            blankLabel="Default"
            onChange={(scalePrior) => change({ scalePrior })}
            positive
            meta={meta}
          />
          {!form.scalePrior?.trim() && (
            <MutedText>{isLinear ? 'up to 2.5 × the outcome’s spread' : 'up to 10'}</MutedText>
          )}
        </div>
      )}
      {isLinear && form.spreadForm === 'sd' && (
        <LawEditor
          label="Residual SD σ prior"
          value={form.sigmaPrior ?? defaultResidualPrior(columns, learnedTable(columns, table))}
          onChange={(sigmaPrior) => change({ sigmaPrior })}
          positive
          meta={meta}
        />
      )}
    </div>
  );
}

/**
 * Offers two ways to state the prior of σ. Choosing one writes `spreadForm` alone, so the typical
 * size and its weight are still there when the user returns to them. The editor for the custom law
 * is not here but among the priors, which test the same field.
 */
function ResidualSpread({ form, columns, change }: RegressionStepProps) {
  const { typical, weight } = form;
  // Whether the closed form applies depends on the other settings as well as the columns, so label
  // and tip can change when the user edits something elsewhere in the step.
  const isExact = isClosedForm(form, columns);
  // Empty when the closed form does not apply, so the tip simply lacks the sentence and makes no
  // promise about precision.
  const exactly = isExact
    ? ' The engine then learns the spread exactly, in a closed-form step rather than by sampling, so results are more precise for the same run time.'
    : '';
  // The prior sits on 1/σ² although the user enters σ: a typical spread of 2 corresponds to a
  // precision of 0.25. `TypicalSpreadFields` gets `change` itself as its handler, so the fields it
  // reports must bear the names they have in the form, `typical` and `weight`.
  return (
    <>
      <ChoiceRow
        label="Residual spread"
        tip="How the residual spread σ (the scatter of the outcome around the regression line) is given its prior."
        value={form.spreadForm}
        options={[
          [
            'precision',
            `Recommended — ${isExact ? 'learned exactly from the data' : 'a typical size and its worth'}`,
            {
              tip: `You give a typical size and how sure you are of it.${exactly} Underneath this is a Gamma prior on the precision 1/σ², reported back as σ.`,
            },
          ],
          ['sd', 'Custom prior on the standard deviation'],
        ]}
        onChange={(spreadForm) => change({ spreadForm })}
      />
      {form.spreadForm === 'precision' && (
        <FormRowOf label="">
          <TypicalSpreadFields
            label="Residual spread σ"
            tip="A typical size for the residual spread (a standard deviation, in the units of the outcome)."
            between="typical, as sure as"
            value={{ typical, weight }}
            onChange={change}
          />
        </FormRowOf>
      )}
    </>
  );
}
