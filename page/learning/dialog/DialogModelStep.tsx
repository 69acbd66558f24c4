/*
 * Renders the model part of a learning dialog: how groups are pooled, how the prior is treated,
 * which priors hold before the data, and how the data are laid out in the network. What is shown
 * follows from the kind, family and earlier choices in the form, and edits go back through
 * changeForm, so one choice can open or close fields elsewhere in the step. Fields the user has
 * left alone show values that follow the data. The hook at the end has the engine evaluate a
 * learned mean prior and yields the text that the step can show as an error.
 */
import { Button, Input, makeStyles } from '@fluentui/react-components';
import { useId } from 'react';
import { fitFamilyEntry, SUPPORT_PHRASES, valuesFitSupport } from '../../../common/learning/fitFamilies';
import { lifetimeLawEntry } from '../../../common/learning/lifetimeLaws';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { plainLawExpression } from '../../kit/text/lawText';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { useEngineEvaluate } from '../../tables/laws/engineEvaluation';
import { LawEditor } from '../../tables/laws/LawEditor';
import { useFunctionsMeta } from '../../widgets/useFunctionsMeta';
import { ChoiceRow, FormRowOf } from '../builders/ChoiceRow';
import { DecimalField } from '../builders/DecimalField';
import { PriorDefaultsPanel } from '../builders/PriorDefaultsPanel';
import { TypicalSpreadFields } from '../builders/TypicalSpreadFields';
import { DataLayoutChoice } from '../data/DataLayoutChoice';
import { learningChoiceNote, poolingAssumption } from './choiceNotes';
import { fixedMeanProblem } from './dialogChecks';
import {
  allValues,
  type DialogForm,
  type DialogKind,
  hasRawValues,
  type PriorMember,
  withoutTexts,
  withText,
  withWithinVar,
} from './dialogForm';
import { dialogSpec, fieldText, followsData, usualPriors, usualText } from './dialogSpec';
import { layoutNodesOf } from './layoutNodes';
import { changeForm } from './learnDialog';
import { learningMethodNotes } from './methodNotes';
import { type PriorField, priorFieldsOf } from './priorFields';

const useStyles = makeStyles({
  step: { display: 'flex', flexDirection: 'column', gap: '10px' },
  heading: { margin: '4px 0 0', fontSize: '12px', lineHeight: '16px', fontWeight: 600 },
  fields: { display: 'flex', flexWrap: 'wrap', alignItems: 'flex-start', gap: '12px 24px' },
  law: { display: 'flex', flexDirection: 'column', alignItems: 'flex-start' },
  name: { width: '96px', minWidth: 0 },
  notes: { display: 'flex', flexDirection: 'column', gap: '4px', maxWidth: '860px' },
  error: { color: 'var(--colorStatusDangerForeground1)' },
});

/**
 * Makes the change handler for one prior field. The text is put into the form as it is at that
 * moment, so edits to two fields in a row do not undo each other.
 */
const setText = (key: PriorMember) => (text: string) => changeForm((form) => withText(form, key, text));

/** How the groups belong together, what is believed before the data, and how the data stand in the network. */
export function DialogModelStep({ form, meanProblem }: { form: DialogForm; meanProblem?: string }) {
  const styles = useStyles();
  const { kind } = form;
  // These two kinds have no pooling, family or prior treatment to choose, so their step begins
  // with the priors.
  const hasChoices = kind !== 'multinomial' && kind !== 'reliabilityGrowth';
  // Where the form has no layout to offer this is empty, and the choice is left out. Otherwise its
  // members are handed on as props.
  const layout = layoutNodesOf(form);
  return (
    <div className={styles.step}>
      {hasChoices && <ModelChoices form={form} />}
      <h3 className={styles.heading}>Priors</h3>
      <Priors form={form} />
      {kind !== 'distributionFit' && <MethodNotes form={form} />}
      {meanProblem && <div className={styles.error}>{meanProblem}</div>}
      {layout && (
        <DataLayoutChoice
          value={form.layout}
          onChange={(value) => changeForm({ layout: value })}
          {...layout}
        />
      )}
    </div>
  );
}

/**
 * The word for what is learned, as it stands in the pooling options: “Shared θ” or “Per-group
 * rate”. A kind without an entry falls back to p.
 */
const PARAMETER_WORDS: Partial<Record<DialogKind, string>> = {
  normal: 'θ',
  eventRate: 'rate',
  lifetime: 'life',
  distributionFit: 'parameter',
};

function ModelChoices({ form }: { form: DialogForm }) {
  const { kind, pooling, priorParam, priorTreatment, withinVar, overrides } = form;
  // A law of the user's own replaces the usual note on a fixed prior. It counts only while the
  // prior is fixed; an override left over under a learned prior does not change the note.
  const hasOwnLaw = priorTreatment === 'fixed' && !!(overrides.ratePrior || overrides.lifePrior);
  const word = PARAMETER_WORDS[kind] ?? 'p';
  // A mixture has classes and spreads to choose in place of pooling and prior treatment, so it
  // returns before those rows.
  if (form.family === 'normalmix')
    return (
      <>
        <ChoiceRow
          label="Classes"
          value={form.classes}
          options={['2', '3', '4'].map((count) => [count, count] as const)}
          onChange={(classes) => changeForm({ classes })}
        />
        <ChoiceRow
          label="Spread"
          value={form.spreads}
          options={[
            ['shared', 'One for every class'],
            ['perClass', 'One per class'],
          ]}
          onChange={(spreads) => changeForm({ spreads })}
        />
        <FamilyRow form={form} />
      </>
    );
  // Pooling and prior treatment are separate choices, and the assumption named at the bottom is
  // derived from both together. The rows between them depend on the kind: betaBinomial chooses
  // what its prior is on, normal how the spread within groups is known.
  return (
    <>
      <ChoiceRow
        label="Pooling"
        value={pooling}
        options={[
          ['shared', `Shared ${word}`],
          ['perGroup', `Per-group ${word}`],
        ]}
        onChange={(value) => changeForm({ pooling: value })}
        note={learningChoiceNote(kind, 'pooling', pooling)}
      />
      <FamilyRow form={form} />
      {kind === 'betaBinomial' && (
        <ChoiceRow
          label="Prior on"
          value={priorParam}
          options={[
            ['ab', 'Successes & failures (α, β)'],
            ['meanConc', 'Mean & sample size (μ, κ)'],
            ['meanSpread', 'Mean & spread (μ, s)'],
          ]}
          onChange={(value) => changeForm({ priorParam: value, priorParamChosen: true })}
          note={learningChoiceNote(kind, 'priorParam', priorParam)}
        />
      )}
      {kind === 'normal' && (
        <ChoiceRow
          label="Within-group"
          value={withinVar}
          options={[
            ['known', 'Known standard errors'],
            ['common', 'Learn a common spread (σ)'],
            ['perGroup', 'Learn a spread per group (σ)'],
          ]}
          onChange={(value) => changeForm((now) => withWithinVar(now, value))}
          note={learningChoiceNote(kind, 'withinVar', withinVar)}
        />
      )}
      <ChoiceRow
        label="Prior"
        value={priorTreatment}
        options={[
          ['fixed', 'Fixed'],
          ['learned', 'Learn from data'],
        ]}
        onChange={(value) => changeForm((now) => withPriorTreatment(now, value))}
        note={learningChoiceNote(kind, 'priorTreatment', hasOwnLaw ? 'ownLaw' : priorTreatment)}
      />
      <AppTooltip
        content="Compare with tests one assumption against another on the same data: pooled against separate against hierarchical."
        relationship="description"
      >
        <div>
          <strong>Assumption:</strong> {poolingAssumption(pooling, priorTreatment)}
        </div>
      </AppTooltip>
    </>
  );
}

/** A learned prior of a probability is best given by its mean and spread, unless the user has chosen. */
function withPriorTreatment(form: DialogForm, priorTreatment: DialogForm['priorTreatment']): DialogForm {
  // priorParamChosen is set when the user picks a row under “Prior on”, and from then on that pick
  // stands. Example: with ab and nothing chosen, a switch to learned gives meanSpread; with ab
  // chosen, ab stays. Going back to fixed does not restore the earlier value.
  const isSwitched = priorTreatment === 'learned' && form.kind === 'betaBinomial' && !form.priorParamChosen;
  return { ...form, priorTreatment, ...(isSwitched && { priorParam: 'meanSpread' }) };
}

/**
 * Tells which family is in use without offering another here. Lifetimes and fits have one to name;
 * for other kinds the row is left out.
 */
function FamilyRow({ form }: { form: DialogForm }) {
  const styles = useStyles();
  if (form.kind === 'lifetime') {
    const { label, what } = lifetimeLawEntry(form.family);
    return (
      <FormRowOf label="Family">
        <span>
          <strong>{label}</strong>: {what}
        </span>
      </FormRowOf>
    );
  }
  if (form.kind !== 'distributionFit') return null;
  const { label, what, support } = fitFamilyEntry(form.family);
  // Tested against all values of the form at each render, so the line turns into an error as soon
  // as one edit takes the values out of the family's support.
  const fits = valuesFitSupport(form.family, allValues(form));
  return (
    <FormRowOf label="Family">
      <span className={fits ? undefined : styles.error}>
        <strong>{label}</strong>: {what}.
        {!fits && ` It needs ${SUPPORT_PHRASES[support]}, and these values are not.`}
      </span>
    </FormRowOf>
  );
}

/**
 * The kinds whose learned parameter can be given a name in this step.
 */
const NAMED_KINDS: readonly DialogKind[] = ['betaBinomial', 'normal', 'eventRate', 'multinomial'];

function Priors({ form }: { form: DialogForm }) {
  const styles = useStyles();
  const meta = useFunctionsMeta();
  const nameId = useId();
  const { kind } = form;
  const isRaw = hasRawValues(form);
  const fields: PriorField[] = priorFieldsOf(form);
  // Raw observations with a custom prior on the deviation need a law for σ as well. With
  // spreadForm precision the same spread is given in SpreadPriors instead, so the two do not
  // appear together. The push changes the array that priorFieldsOf returned, so that function has
  // to hand out a new one at each call; a shared array would gain a field with each render.
  if (kind === 'normal' && isRaw && form.spreadForm === 'sd')
    fields.push({
      key: 'sigmaPrior',
      label: form.withinVar === 'perGroup' ? 'σ prior (per-group SD)' : 'σ prior (common within-group SD)',
      law: 'positive',
    });
  // Shared by the two places that show the panel: in full for a fit, and narrowed to the conjugate
  // priors for eventRate and lifetime.
  const defaults = {
    ...{ construct: kind, spec: dialogSpec(form), overrides: form.overrides, meta },
    // A law of null takes the override away, so the default holds again; any other text sets or
    // replaces it.
    setOverride: (key: string, law: string | null) =>
      changeForm((now) => {
        // Splits off the one key and keeps the rest. From overrides with ratePrior and lifePrior,
        // setting ratePrior to null leaves an object with lifePrior alone; the key is gone, not
        // present with an empty value.
        const { [key]: _before, ...others } = now.overrides;
        return { ...now, overrides: law === null ? others : { ...others, [key]: law } };
      }),
  };
  return (
    <>
      {NAMED_KINDS.includes(kind) && (
        <div className={styles.law}>
          <label htmlFor={nameId}>Parameter name</label>
          <Input
            id={nameId}
            size="small"
            className={styles.name}
            value={form.parameter}
            onChange={(_, { value }) => changeForm({ parameter: value })}
          />
        </div>
      )}
      {kind === 'distributionFit' && (
        <>
          <FitScale form={form} />
          <PriorDefaultsPanel {...defaults} />
        </>
      )}
      {fields.length > 0 && (
        <div className={styles.fields}>
          {fields.map(({ key, label, law, caption: own = 'from the data' }) => {
            const value = fieldText(form, key);
            // The caption tells that a value was not typed but follows the data. A field can bring
            // its own wording, else it reads “from the data”; once the user has set the field the
            // caption is blank.
            const caption = followsData(form, key) ? own : '';
            // Fields with a law take a whole distribution, the others a single number with the
            // usual value as placeholder. The law positive is passed on to the editor as a flag.
            return law ? (
              <div key={key} className={styles.law}>
                <LawEditor
                  label={label}
                  value={value}
                  onChange={setText(key)}
                  meta={meta}
                  positive={law === 'positive'}
                />
                <MutedText>{caption}</MutedText>
              </div>
            ) : (
              <DecimalField
                key={key}
                label={label}
                caption={caption}
                value={value}
                placeholder={usualText(form, key)}
                onChange={setText(key)}
              />
            );
          })}
        </div>
      )}
      {(kind === 'eventRate' || kind === 'lifetime') && <PriorDefaultsPanel {...defaults} only="conjugate" />}
      {kind === 'normal' && (form.priorTreatment === 'learned' || isRaw) && <SpreadPriors form={form} />}
    </>
  );
}

/** The scale on which the engine sets the default priors of a fit. */
function FitScale({ form }: { form: DialogForm }) {
  const styles = useStyles();
  // Serves both as the order of the fields and as the list of texts that the button clears. The
  // labels below are matched by index, so the two arrays have to change together.
  const scale = ['center', 'spread'] as const;
  const labels = ['Centre (a typical value)', 'Spread (how much values vary)'];
  return (
    <>
      <div className={styles.fields}>
        {form.family === 'negbinr' && (
          <DecimalField
            label="Successes r (known)"
            width={96}
            value={form.r}
            onChange={(r) => changeForm({ r })}
          />
        )}
        {scale.map((key, i) => (
          <DecimalField
            key={key}
            label={labels[i]}
            caption={followsData(form, key) ? 'from the data' : ''}
            value={fieldText(form, key)}
            placeholder={usualText(form, key)}
            onChange={setText(key)}
          />
        ))}
      </div>
      <div>
        <Button size="small" onClick={() => changeForm((now) => withoutTexts(now, scale))}>
          Centre on the data
        </Button>
      </div>
      <MutedText>
        The default priors are put on the data’s scale, wide enough for the data to decide. Each can be any
        distribution: the conjugate one is learned exactly, any other is sampled.
      </MutedText>
    </>
  );
}

/**
 * Chooses between two ways to give the spread priors. With precision, each spread that is learned
 * gets a typical size and a worth here; with sd, these fields go away and laws are edited among
 * the prior fields above.
 */
function SpreadPriors({ form }: { form: DialogForm }) {
  const { spreadForm, priorTreatment, withinVar } = form;
  // τ is asked for when the prior is learned, σ when the standard errors are not known. Both can
  // show at once, for example with a learned prior and a common spread.
  const isTypical = spreadForm === 'precision';
  return (
    <>
      <ChoiceRow
        label="Spread priors"
        tip="How the spread of the group means (τ) and, when learned, the spread within groups (σ) are given their priors."
        value={spreadForm}
        options={[
          [
            'precision',
            'Recommended — a typical size and its worth',
            {
              tip: 'Give a typical size for the spread and how sure you are of it. This is a Gamma prior on the precision, 1/spread², reported back as a spread.',
            },
          ],
          ['sd', 'Custom prior on the standard deviation'],
        ]}
        onChange={(value) => changeForm({ spreadForm: value })}
        note={learningChoiceNote('normal', 'spreadForm', spreadForm)}
      />
      {isTypical && priorTreatment === 'learned' && (
        <TypicalSpread
          form={form}
          member="betweenSpread"
          label="Between-group spread τ"
          tip="A typical size for the spread of the group means (a standard deviation, in the units of the data)."
        />
      )}
      {isTypical && withinVar !== 'known' && (
        <TypicalSpread
          form={form}
          member="sigmaSpread"
          label={`Within-group spread σ${withinVar === 'perGroup' ? ' (each group)' : ''}`}
          tip="A typical size for the spread of observations within a group (a standard deviation, in the units of the data)."
        />
      )}
      {isTypical && (
        <MutedText>
          The typical size is your best guess for the spread, as a standard deviation in the data’s own units.
          Its worth is how many observations that guess counts as: 1 is a loose hunch that the data easily
          override, 20 is firm.
        </MutedText>
      )}
    </>
  );
}

interface TypicalSpreadProps {
  form: DialogForm;
  /**
   * One name serves twice: as the member of the form that is edited and as the key under which the
   * usual prior is looked up. Both have to keep the same names.
   */
  member: 'betweenSpread' | 'sigmaSpread';
  label: string;
  tip: string;
}

/**
 * The usual typical size is passed as text, and as an empty one where there is none. What the user
 * gives replaces the member as a whole, not its parts.
 */
function TypicalSpread({ form, member, ...words }: TypicalSpreadProps) {
  return (
    <TypicalSpreadFields
      {...words}
      usual={String(usualPriors(form)[member]?.typical ?? '')}
      value={form[member]}
      onChange={(spread) => changeForm({ [member]: spread })}
    />
  );
}

/**
 * The notes are worked out from the form at each render. Each line is its own key, so no two lines
 * may read the same. The remark on sampling stands apart as a warning and is left out when there
 * is none.
 */
function MethodNotes({ form }: { form: DialogForm }) {
  const styles = useStyles();
  const { lines, sampled } = learningMethodNotes(form);
  return (
    <div className={styles.notes}>
      {lines.map((line) => (
        <MutedText key={line}>{line}</MutedText>
      ))}
      {sampled && <WarningText>{sampled}</WarningText>}
    </div>
  );
}

/** A mean that is no probability, or whose prior lies mostly outside 0 to 1. */
export function useMeanProblem(form: DialogForm): string | undefined {
  const { kind, priorParam, priorTreatment } = form;
  // The engine is needed only for a mean that has a prior law of its own. With ab there is no mean
  // to test, and a fixed mean is left to fixedMeanProblem.
  const isLearned = kind === 'betaBinomial' && priorParam !== 'ab' && priorTreatment === 'learned';
  const expression = isLearned ? plainLawExpression(fieldText(form, 'meanPrior')) : undefined;
  // Hooks have to run in the same order at each render, so this one is called in any case, with
  // null when there is nothing to evaluate. It asks for the cumulative probability at 0 and at 1.
  const answer = useEngineEvaluate(expression ? { expression } : null, { cdf: [0, 1] });
  // The two results come in the order asked for: the weight up to 0, then the weight up to 1.
  // Their difference is the weight between. A normal law with mean 0.5 and deviation 0.5 gives
  // about 0.16 and 0.84, so 0.68 lies inside, which is under 0.9 and returns the message. While
  // the answer is pending or has failed both are undefined, and the check is passed over.
  const [below, upTo] = answer.status === 'done' ? (answer.results.cdf ?? []).map(({ value }) => value) : [];
  if (typeof below === 'number' && typeof upTo === 'number' && upTo - below < 0.9)
    return 'The mean (μ) prior puts most of its weight outside 0 to 1. The mean is a probability, so its prior must lie between 0 and 1 — check its bounds.';
  // Reached when the law passes, has no answer yet or does not apply, so a message about the law
  // comes before one about a fixed mean.
  return fixedMeanProblem(form);
}
