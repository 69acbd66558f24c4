/*
 * Lets the user set up, or edit, a model of several outcomes learned together. The form state
 * holds the user's choices, outcomeColumns resolves them against the data table into outcomes,
 * covariates and a grouping column, and outcomesSpec turns both into the spec to learn from. The
 * steps draw from these resolved columns and send back functions that change the form, so choices
 * flow in one circle. Starting the analysis hands over the spec, the name and a callback that
 * binds the data table to the new construct.
 */
import { Checkbox, makeStyles } from '@fluentui/react-components';
import { useMemo, useState } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { MultiResponseSpec } from '../../../common/document/learningTypes';
import { learningKindInfo, learningKindLabel } from '../../../common/learning/learningKinds';
import { countOf, grouped } from '../../../common/text/countTexts';
import { specWithPredictionInputs } from '../../engine/constructs/predictionInputs';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { numberOrNull } from '../../model/dataTables/columnTypes';
import { useModelStore } from '../../model/store/modelStore';
import { BuilderDataStep } from '../builders/BuilderDataStep';
import { BuilderShell, type BuilderStep } from '../builders/BuilderShell';
import { dataOfConstruct } from '../builders/builderData';
import { builderName } from '../builders/builderName';
import { LabelledField } from '../builders/LabelledField';
import { LearningWindow } from '../builders/LearningWindow';
import type { LearningBuilderProps } from '../builders/learningBuilder';
import { NetworkNameField } from '../builders/NetworkNameField';
import { useBuilderAnalysis } from '../builders/useBuilderAnalysis';
import { useBuilderDataTable } from '../builders/useBuilderDataTable';
import { DataInputTable } from '../data/DataInputTable';
import { useColumnFacts } from '../data/useColumnFacts';
import { dataAverages } from '../regression/regressionPrediction';
import { joinWithAnd } from '../results/learningTexts';
import { MULTI_RESPONSE_EXAMPLE } from './multivariateExamples';
import { rowsWithBlank } from './multivariateSpec';
import { NO_CHECKS } from './multivariateTexts';
import {
  inputRole,
  MOST_COVARIATES,
  OUTCOMES_START,
  type OutcomeColumns,
  type OutcomeInputRole,
  type OutcomesForm,
  outcomeColumns,
  storedOutcomesForm,
  withAllCovariates,
  withInputRole,
  withOutcome,
  withRenamedOutcomes,
} from './outcomesForm';
import { outcomeRoles, outcomesSpec } from './outcomesSpec';

/**
 * A minimum width of 0 lets these flex items shrink below the width of their content, which they
 * refuse by default.
 */
const useStyles = makeStyles({
  step: { display: 'flex', flexDirection: 'column', gap: '10px', minWidth: 0 },
  boxes: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '0 8px' },
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'flex-end', gap: '8px 12px' },
  number: { width: '84px', minWidth: 0 },
  texts: { maxWidth: '860px' },
});

/** Learns how several outcomes of the same rows depend on other columns, and how they go together beyond that. */
export function MultiResponseBuilder({ editId, typeChoice, onClose }: LearningBuilderProps) {
  const styles = useStyles();
  // The initialiser runs on the first render only, so a later change of the stored construct
  // doesn't overwrite what the user is entering.
  const [form, setForm] = useState(() => openedForm(editId));
  // Undefined until the user types a name; builderName then works out the name in effect.
  const [typedName, setTypedName] = useState<string>();
  const data = useBuilderDataTable({
    editId,
    example: MULTI_RESPONSE_EXAMPLE,
    // Column choices belong to the old table, so other data starts the form afresh. Only carried
    // is kept.
    onOtherData: () => setForm(({ carried }) => ({ ...OUTCOMES_START, carried })),
    // A renamed column is still the same column, so the choices follow it to its new name instead
    // of being reset.
    onRenamed: (nameNow) => setForm((now) => withRenamedOutcomes(now, nameNow)),
  });
  const { table, source } = data;
  // Memoised for its identity as well as its cost: the spec below depends on it and would
  // otherwise be rebuilt on every render.
  const columns = useMemo(() => outcomeColumns(form, table), [form, table]);
  const { outcomes, covariates, group } = columns;
  const model = useModelStore((state) => state.model);
  const title = learningKindLabel('multiResponse');
  const name = builderName(model, editId, typedName, title);
  // The list names what the user can change: the form, the data table and the typed name.
  const { busy, error, analyse } = useBuilderAnalysis(editId, onClose, [form, table, typedName]);
  // An incomplete form is normal while the user is still choosing. The error that outcomesSpec
  // throws is therefore caught and its message kept as the problem, so a render yields either a
  // spec or a problem and never fails on it.
  const { spec, problem } = useMemo((): { spec?: MultiResponseSpec; problem?: string } => {
    try {
      return { spec: outcomesSpec(form, columns, table, source) };
    } catch (missing) {
      return { problem: (missing as Error).message };
    }
  }, [form, columns, table, source]);
  // The checks and the request are made inside the callback, so a problem is thrown to analyse and
  // not to the click handler.
  const start = () =>
    analyse(() => {
      // The first problem found wins: the data, then the name, then the form. If outcomesSpec
      // threw, there is no spec, and its message stops the start here.
      const blocked = data.problem ?? name.problem ?? problem;
      if (blocked) throw new Error(blocked);
      return {
        ...{ kind: 'multiResponse', spec: spec!, name: name.inEffect },
        // The data can be committed only once the construct has an id, so this is left to a
        // callback. The roles tell which column serves as what.
        bindData: (id) => data.commit(id, name.inEffect, outcomeRoles(columns)),
      };
    });

  // The parts that the outcome, input and prediction steps have in common. Passing setForm itself
  // lets a step send a function of the latest form.
  const step = { form, columns, table, onChange: setForm };
  // The columns that play a part, marked in the data step; the others are listed there as unused.
  // The group is compared with undefined, so that a column with an empty name would still count.
  const used = [...outcomes, ...covariates, ...(group === undefined ? [] : [group])];
  // Steps that choose among columns have nothing to offer without rows, so a hint takes their
  // place.
  const withData = (content: BuilderStep): BuilderStep =>
    table.rows.length ? content : { none: 'Choose the data first.' };
  // The prediction step opens only when there is a covariate, as a new row has no values to set
  // without one. The first problem found is passed to the shell as what is missing, so the user
  // can see it before starting.
  return (
    <LearningWindow title={title} textbook={learningKindInfo('multiResponse').textbook} onClose={onClose}>
      <BuilderShell
        head={
          <>
            {typeChoice}
            <div>
              Learn how several measured outcomes of the same rows depend on covariates: each covariate’s
              effect on each outcome, each outcome’s residual spread, how the outcomes’ residuals are
              correlated and, with a grouping column, how much the groups differ. The coefficients and every
              group’s intercepts are summed out exactly for every particle; only the spreads and correlations
              are sampled. A new row predicts every outcome together: enter one and the others follow.
            </div>
            <div>
              <strong>Assumption:</strong> each outcome is a straight-line function of the covariates plus its
              group’s own intercept (normal across groups) plus normal noise, the outcomes’ noise jointly
              normal. Compare with sets it beside the outcomes taken as uncorrelated, without the grouping
              factor, and without each covariate.
            </div>
            <NetworkNameField name={name} onChange={setTypedName} />
          </>
        }
        steps={{
          data: {
            content: (
              <BuilderDataStep
                data={data}
                editId={editId}
                networkName={name.inEffect}
                marked={used}
                unused={table.columns.filter((column) => !used.includes(column))}
              />
            ),
          },
          outcome: withData({ content: <OutcomeBoxes {...step} /> }),
          inputs: withData({ content: <CovariatesStep {...step} blank={spec ? rowsWithBlank(spec) : 0} /> }),
          model: {
            content: (
              <div className={styles.texts}>
                <strong>Prior</strong>{' '}
                <MutedText>
                  Each coefficient is Normal around 0 with 2.5 times the outcome’s standard deviation per
                  covariate standard deviation; each intercept is centred on the outcome’s mean; both are
                  summed out exactly. Each residual standard deviation and each group standard deviation is
                  half-Normal on the outcome’s standard deviation. The correlations are uniform over every
                  valid correlation matrix.
                </MutedText>
              </div>
            ),
          },
          checks: { none: NO_CHECKS },
          prediction: covariates.length
            ? { content: <NewRow {...step} /> }
            : { none: 'Tick a covariate to give a new row its values.' },
        }}
        missing={data.problem ?? problem ?? name.problem}
        error={error}
        busy={busy}
        editing={!!editId}
        onCancel={onClose}
        onAnalyse={start}
      />
    </LearningWindow>
  );
}

/**
 * Gives the form to start from. The store is read directly and not subscribed to, because the
 * result serves only as initial state.
 */
function openedForm(editId: string | null): OutcomesForm {
  const { model } = useModelStore.getState();
  // With no id to edit, or one that is no longer in the model, nothing is found and the form
  // starts empty.
  const edited = model.constructs?.find(({ id }) => id === editId);
  const data = edited && dataOfConstruct(model, edited);
  // A construct whose data can't be found also starts empty. Otherwise the stored spec, first
  // passed through specWithPredictionInputs, is turned back into a form.
  return data
    ? storedOutcomesForm(specWithPredictionInputs(model, edited) as Partial<MultiResponseSpec>, data)
    : OUTCOMES_START;
}

/**
 * The steps read the resolved columns, not the raw form, to see what is in effect; the form holds
 * what was entered.
 */
interface OutcomesStepProps {
  form: OutcomesForm;
  columns: OutcomeColumns;
  table: DataTable;
  /**
   * Takes a function and not a new form, so that two changes made before the next render build on
   * each other and neither is lost.
   */
  onChange(change: (form: OutcomesForm) => OutcomesForm): void;
}

/** Which columns are explained. */
function OutcomeBoxes({ columns, onChange }: OutcomesStepProps) {
  // Only numeric columns are offered as outcomes. Fluent's checkbox can also report "mixed", so
  // the handler counts nothing but true as a tick.
  const styles = useStyles();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set can't be laid out in a line of controls
    <div role="group" aria-label="Outcomes" className={styles.boxes}>
      Outcomes
      {columns.numeric.map((name) => (
        <AppTooltip
          key={name}
          content={`Explain ${name} by the covariates, together with the other outcomes chosen (2 to 8).`}
          relationship="description"
        >
          <Checkbox
            label={name}
            checked={columns.outcomes.includes(name)}
            onChange={(_, { checked }) =>
              onChange((now) => withOutcome(now, columns, name, checked === true))
            }
          />
        </AppTooltip>
      ))}
    </div>
  );
}

/** What explains them. */
function CovariatesStep({ columns, table, blank, onChange }: OutcomesStepProps & { blank: number }) {
  // Columns that are already outcomes are left out of the table, so a column can't explain itself.
  // The count of rows with a blank is 0 while no spec can be built. Clearing all writes the
  // present outcomes into the form along with no covariates and a null group, so that the outcomes
  // stay as they are.
  const styles = useStyles();
  const { facts } = useColumnFacts(table);
  const { numeric, outcomes } = columns;
  // The change starts from the latest form but is given the columns as drawn, since these tell the
  // role that each column has now.
  const setRole = (name: string, role: OutcomeInputRole) =>
    onChange((now) => withInputRole(now, columns, name, role));
  // The order matters: ticking a column gives it the first role in its list. A numeric column thus
  // becomes a covariate and any other a grouping column, which needs no numbers.
  const rolesOf = (name: string): OutcomeInputRole[] =>
    numeric.includes(name) ? ['covariate', 'grouping', 'unused'] : ['grouping', 'unused'];
  return (
    <div className={styles.step}>
      <div>
        Covariates explain every outcome (up to {MOST_COVARIATES}); a grouping column gives each group its own
        intercepts
        <MutedText>
          {' '}
          · {countOf(table.rows.length, 'row')}
          {blank > 0 && ` · ${grouped(blank)} with a blank, left out`}
        </MutedText>
      </div>
      <DataInputTable
        rows={table.columns
          .filter((name) => !outcomes.includes(name))
          .map((name) => ({
            ...{ name, role: inputRole(columns, name), roles: rolesOf(name) },
            ...{ facts: facts[table.columns.indexOf(name)], declared: entryOf(table.types, name) },
          }))}
        onRole={(name, role) => setRole(name, role as OutcomeInputRole)}
        onTick={(name, isTicked) => setRole(name, isTicked ? rolesOf(name)[0] : 'unused')}
        onSelectAll={() => onChange((now) => withAllCovariates(now, columns, table))}
        onClearAll={() => onChange((now) => ({ ...now, outcomes, covariates: [], group: null }))}
      />
    </div>
  );
}

/**
 * Takes the values of the row to predict. They are kept as typed text under the covariate's name,
 * so a half-written number isn't altered while the user types.
 */
function NewRow({ form, columns: { covariates, group }, table, onChange }: OutcomesStepProps) {
  const styles = useStyles();
  // Shown as placeholders, so that an empty field tells the value it stands for.
  const averages = useMemo(() => dataAverages(covariates, table), [covariates, table]);
  // A blank field isn't wrong, as it means the mean. Text counts as wrong only if something is
  // left after trimming and numberOrNull makes no number of it.
  const isWrong = (name: string) =>
    !!entryOf(form.values, name)?.trim() && numberOrNull(entryOf(form.values, name)) === null;
  // Wrong entries don't stop the analysis from here; they mark the field and are named together in
  // one warning.
  const wrong = covariates.filter(isWrong);
  return (
    <div className={styles.step}>
      <div>
        The covariates of a new row{group !== undefined && ' in a new group'}: each is an input node, so it
        can be changed on the canvas. Blank: the column’s mean.
      </div>
      <div className={styles.row}>
        {covariates.map((name) => (
          <LabelledField key={name} label={name} tip={`The new row's ${name}.`}>
            {(id) => (
              <NumberTextInput
                id={id}
                className={styles.number}
                aria-invalid={isWrong(name) || undefined}
                placeholder={entryOf(averages, name)}
                value={entryOf(form.values, name) ?? ''}
                onText={(text) => onChange((now) => ({ ...now, values: { ...now.values, [name]: text } }))}
              />
            )}
          </LabelledField>
        ))}
      </div>
      {wrong.length > 0 && (
        <WarningText>No number for {joinWithAnd(wrong)}: the column’s mean is taken.</WarningText>
      )}
    </div>
  );
}
