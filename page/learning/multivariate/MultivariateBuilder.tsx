/*
 * Shows the window where a user sets up a multivariate Normal or a factor model and starts its
 * analysis. One form state holds the choices, while the data hook holds the table. From these two
 * each render derives the columns in effect, then either a finished spec or the sentence that says
 * what is missing. The steps change the form through update functions passed to its setter, so
 * each change starts from the latest form. Starting the analysis hands over the spec together with
 * the roles that let a stored network find its columns again.
 */
import { Checkbox, makeStyles } from '@fluentui/react-components';
import { useMemo, useState } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { MultivariateSpec } from '../../../common/document/learningTypes';
import { learningKindInfo, learningKindLabel } from '../../../common/learning/learningKinds';
import { countOf, grouped } from '../../../common/text/countTexts';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';
import { BuilderDataStep } from '../builders/BuilderDataStep';
import { BuilderShell, type BuilderStep } from '../builders/BuilderShell';
import { dataOfConstruct } from '../builders/builderData';
import { builderName } from '../builders/builderName';
import { LearningWindow } from '../builders/LearningWindow';
import type { LearningBuilderProps } from '../builders/learningBuilder';
import { NetworkNameField } from '../builders/NetworkNameField';
import { useBuilderAnalysis } from '../builders/useBuilderAnalysis';
import { useBuilderDataTable } from '../builders/useBuilderDataTable';
import { WholeNumberField } from '../builders/WholeNumberField';
import { type ColumnProfile, notMeasurementReason } from '../data/columnProfile';
import { DataInputTable } from '../data/DataInputTable';
import { useColumnFacts } from '../data/useColumnFacts';
import { FACTOR_EXAMPLE, MULTIVARIATE_EXAMPLE } from './multivariateExamples';
import {
  factorsInEffect,
  type MultivariateForm,
  type MultivariateKind,
  maxIdentifiableFactors,
  multivariateColumns,
  multivariateSpec,
  newMultivariateForm,
  rangeText,
  rowsWithBlank,
  storedMultivariateForm,
  withAllVariables,
  withVariable,
} from './multivariateSpec';
import { MULTIVARIATE_TEXTS, NO_CHECKS } from './multivariateTexts';

const useStyles = makeStyles({
  step: { display: 'flex', flexDirection: 'column', gap: '10px', minWidth: 0 },
  texts: { maxWidth: '860px' },
  // The box stands under the other controls.
  box: { marginLeft: '-8px', alignSelf: 'flex-start' },
});

/** Learns how several measurements of the same things go together, on their own or through hidden factors. */
export function MultivariateBuilder({ kind: asked, editId, typeChoice, onClose }: LearningBuilderProps) {
  const styles = useStyles();
  // The cast is not checked at run time: a caller must pass one of the two kinds, because the
  // limits and the texts are looked up by it and hold nothing for another kind.
  const kind = asked as MultivariateKind;
  const isFactorModel = kind === 'factorModel';
  // The initializer runs on the first render only, so a later change of kind or editId in a
  // mounted window would keep the form that is already there.
  const [form, setForm] = useState(() => openedForm(kind, editId));
  const [typedName, setTypedName] = useState<string>();
  const data = useBuilderDataTable({
    editId,
    example: isFactorModel ? FACTOR_EXAMPLE : MULTIVARIATE_EXAMPLE,
    // With variables absent the measurements of the new table are ticked afresh; names kept from
    // the old table could match nothing. The number of factors and the prediction tick stay.
    onOtherData: () => setForm((now) => ({ ...now, variables: undefined, limitNote: undefined })),
    // A choice that is still absent stays absent, so the default ticks go on following the table
    // after a renaming.
    onRenamed: (nameNow) => setForm((now) => ({ ...now, variables: now.variables?.map(nameNow) })),
  });
  const { table, source } = data;
  // The variables in effect are not form.variables: that may be absent, and its order is the order
  // of ticking, whereas these come in the order of the table.
  const { candidates, variables } = useMemo(() => multivariateColumns(form, table), [form, table]);
  const model = useModelStore((state) => state.model);
  const name = builderName(model, editId, typedName, learningKindLabel(kind));
  const { busy, error, analyse } = useBuilderAnalysis(editId, onClose, [form, table, typedName]);
  // The spec is built during rendering, so the sentence that multivariateSpec throws is caught
  // here and turned into a value. One of spec and problem is set, not both: two ticked columns of
  // a factor model give the problem "Choose at least 3 numeric columns to learn together."
  const { spec, problem } = useMemo((): { spec?: MultivariateSpec; problem?: string } => {
    try {
      return { spec: multivariateSpec(form, variables, table, source) };
    } catch (missing) {
      return { problem: (missing as Error).message };
    }
  }, [form, variables, table, source]);
  const start = () =>
    analyse(() => {
      // The check stands inside the callback, so the sentence is thrown to analyse and not to the
      // click. The first problem found wins, with that of the data before the others.
      const blocked = data.problem ?? name.problem ?? problem;
      if (blocked) throw new Error(blocked);
      // The keys count from 0 in the order of the variables, as in "v:0" for maths and "v:1" for
      // physics. multivariateSpec uses the same keys and storedMultivariateForm reads them, so a
      // change of the pattern must be made in all three places.
      const roles = Object.fromEntries(variables.map((variable, k) => [`v:${k}`, variable]));
      // The assertion on spec holds because a missing spec comes with a problem, and that has
      // thrown above.
      return {
        ...{ kind, spec: spec!, name: name.inEffect },
        // The table is committed in a callback, as the id it is bound to is not known yet when
        // this object is made.
        bindData: (id) => data.commit(id, name.inEffect, roles),
      };
    });

  const texts = MULTIVARIATE_TEXTS[kind];
  // Replaces a step's content by a hint as long as the table has no rows.
  const withData = (content: BuilderStep): BuilderStep =>
    table.rows.length ? content : { none: 'Choose the data first.' };
  // The upper end named in the tip: 5 variables give 2, 6 or more give 3. The field itself
  // enforces only the least; a larger number is refused by multivariateSpec.
  const bound = maxIdentifiableFactors(Math.max(3, variables.length));
  return (
    <LearningWindow
      title={learningKindLabel(kind)}
      textbook={learningKindInfo(kind).textbook}
      onClose={onClose}
    >
      <BuilderShell
        head={
          <>
            {typeChoice}
            <div>{texts.introduction}</div>
            <div>
              <strong>Assumption:</strong> {texts.assumption}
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
                marked={variables}
                unused={table.columns.filter((column) => !variables.includes(column))}
              />
            ),
          },
          outcome: { none: 'No outcome: the chosen variables are learned together.' },
          inputs: withData({
            content: (
              <VariablesStep
                {...{ form, candidates, variables, table }}
                blank={spec ? rowsWithBlank(spec) : 0}
                onChange={setForm}
              />
            ),
          }),
          model: {
            content: (
              <div className={styles.step}>
                {isFactorModel && (
                  <WholeNumberField
                    label="Number of factors"
                    tip={`How many latent factors explain the variables: ${bound === 1 ? 1 : `1 to ${bound}`} for ${variables.length} variables (more cannot be identified). Compare with sets the others side by side, by their evidence.`}
                    value={factorsInEffect(form, variables.length)}
                    least={1}
                    onChange={(factors) => setForm((now) => ({ ...now, factors }))}
                  />
                )}
                <div className={styles.texts}>
                  <strong>Prior</strong> <MutedText>{texts.prior(spec?.variables.length)}</MutedText>
                </div>
              </div>
            ),
          },
          checks: { none: NO_CHECKS },
          prediction: isFactorModel
            ? { none: 'A factor model gives no new-row prediction yet.' }
            : {
                content: (
                  <AppTooltip
                    content="A node per variable for a new row: what the next observation is likely to be, with the uncertainty in the means, SDs and correlations included (a Student t)."
                    relationship="description"
                  >
                    <Checkbox
                      className={styles.box}
                      label="Predict a new row"
                      checked={form.predict}
                      onChange={(_, { checked }) => setForm((now) => ({ ...now, predict: checked === true }))}
                    />
                  </AppTooltip>
                ),
              },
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
 * Reads the store once without subscribing, which is enough for an initial state. A null editId
 * matches no construct, and then, or when the construct's data is not found, the form starts new.
 * Otherwise the stored spec is turned back into a form, with its columns under the names they have
 * now.
 */
function openedForm(kind: MultivariateKind, editId: string | null): MultivariateForm {
  const { model } = useModelStore.getState();
  const edited = model.constructs?.find(({ id }) => id === editId);
  const data = edited && dataOfConstruct(model, edited);
  return data
    ? storedMultivariateForm(kind, edited.spec as Partial<MultivariateSpec>, data)
    : newMultivariateForm(kind);
}

interface VariablesStepProps {
  form: MultivariateForm;
  candidates: string[];
  /**
   * The ticked ones in effect, a part of the candidates, also when the form itself names none yet.
   */
  variables: string[];
  table: DataTable;
  /** The rows that are left out. */
  blank: number;
  /**
   * Takes a function from form to form, so that setForm can be passed as it is.
   */
  onChange(change: (form: MultivariateForm) => MultivariateForm): void;
}

/** Which columns are learned together. */
function VariablesStep({ form, candidates, variables, table, blank, onChange }: VariablesStepProps) {
  const styles = useStyles();
  const { facts } = useColumnFacts(table);
  // Passes the variables in effect, so the first tick turns the default choice into a stated one:
  // with maths, physics and english ticked by default, unticking english stores the other two. At
  // the kind's maximum a further tick changes only the limit note.
  const tick = (name: string, isTicked: boolean) =>
    onChange((now) => withVariable(now, variables, name, isTicked));
  return (
    <div className={styles.step}>
      <div>
        The variables learned together: {variables.length} chosen of {rangeText(form.kind)}
        <MutedText>
          {' '}
          · {countOf(table.rows.length, 'row')}
          {blank > 0 && ` · ${grouped(blank)} with a blank, left out`}
        </MutedText>
      </div>
      <DataInputTable
        rows={candidates.map((name) => {
          // The facts are looked up by place in the table, not among the candidates: after a
          // leading text column the first candidate reads facts[1].
          const profile = facts[table.columns.indexOf(name)];
          return {
            ...{ name, facts: profile, declared: entryOf(table.types, name) },
            role: variables.includes(name) ? 'covariate' : 'unused',
            roles: ['covariate', 'unused'],
            warning: remarkOn(form.kind, profile, table.rows.length),
          };
        })}
        roleWords={{ covariate: 'variable' }}
        limitNote={form.limitNote}
        onRole={(name, role) => tick(name, role === 'covariate')}
        onTick={tick}
        onSelectAll={() => onChange((now) => withAllVariables(now, table))}
        onClearAll={() => onChange((now) => ({ ...now, variables: [], limitNote: undefined }))}
      />
    </div>
  );
}

/** With so few values a column is rather a grade than a measurement. */
const FEW_VALUES = 6;

/**
 * The remark is shown as a warning and does not stop the column from being ticked. A reason
 * against the column as a measurement goes first; the one on few values is added for factor models
 * alone.
 */
function remarkOn(kind: MultivariateKind, facts: ColumnProfile | undefined, rowCount: number) {
  const reason = notMeasurementReason(facts, rowCount);
  // In a table of 120 rows a column with 5 different values gets the remark and one with 7 does
  // not. Up to 20 rows nothing is said, since few different values are then to be expected.
  if (reason || !facts || kind !== 'factorModel' || rowCount <= 20 || facts.levels > FEW_VALUES)
    return reason;
  return `only ${facts.levels} values: the factor model takes it as a continuous measurement`;
}
