/*
 * Keeps the settings of one regression in a form and turns them, together with a data table, into
 * a spec that is analysed. Form and table are combined into `columns`, and the steps, notes,
 * checks and spec read their outcome, inputs and family from there. The steps send edits back
 * through `change`, which updates the form and so leads to new columns. Asking for the analysis
 * goes through `start`, which may pause on a note about size, and then `run`, which builds the
 * spec, completes it for a categorical outcome and passes along how the data are to be stored.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { useMemo, useState } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import type { GlmSpec } from '../../../common/document/learningTypes';
import { experimentDesignEntry } from '../../../common/learning/experimentDesigns';
import { learningKindInfo } from '../../../common/learning/learningKinds';
import { specWithPredictionInputs } from '../../engine/constructs/predictionInputs';
import { describeConstruct } from '../../engine/routes/constructRoutes';
import { Banner } from '../../kit/blocks/Banner';
import { MutedText, WarningText } from '../../kit/text/MutedText';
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
import { withKnownNumbers } from '../data/columnProfile';
import { InputsStep } from './InputsStep';
import { notesAhead, rowNodesNote } from './networkForm';
import { OutcomeStep } from './OutcomeStep';
import { withFoundOutcome, yesChoice } from './outcomeChoice';
import { RegressionChecksStep } from './RegressionChecksStep';
import { RegressionModelStep } from './RegressionModelStep';
import { RegressionPredictionStep } from './RegressionPredictionStep';
import { type RegressionColumns, regressionColumns } from './regressionColumns';
import { REGRESSION_EXAMPLES } from './regressionExamples';
import {
  REGRESSION_START,
  type RegressionForm,
  storedRegressionForm,
  withElicitedInForce,
  withKind,
  withoutColumns,
  withRenamedInputs,
} from './regressionForm';
import { regressionDescription, regressionTitle } from './regressionNotes';
import { hasTerms, NO_YES, outcomeName, regressionSpec } from './regressionSpec';
import type { RegressionStepProps } from './regressionStep';
import { useRegressionChecks } from './useRegressionChecks';

const useStyles = makeStyles({
  notes: { display: 'flex', flexDirection: 'column', gap: '6px' },
});

/**
 * Defined outside the component so that its identity stays the same. React calls a ref callback
 * again when it gets a new function, so an inline one would scroll at every render while the note
 * is open. React may also call it with null on removal.
 */
const showWhole = (note: HTMLElement | null) => note?.scrollIntoView({ block: 'nearest' });

/** Learns how an outcome depends on other columns of a data table. */
export function RegressionBuilder({ editId, preset, typeChoice, onClose }: LearningBuilderProps) {
  const styles = useStyles();
  // The initialiser runs on the first render alone, so a later change of `editId` or `preset` does
  // not reset what the user has entered.
  const [form, setForm] = useState(() => openedForm(editId, preset));
  // The callbacks below use `columns`, which is declared further down and itself depends on this
  // hook's table. That works because they run after the render; calling one during the hook would
  // throw a ReferenceError.
  const data = useBuilderDataTable({
    editId,
    example: REGRESSION_EXAMPLES[form.kind],
    onOtherData: () => setForm(withoutColumns),
    // Further columns wait for their tick, and none takes the outcome's place.
    onJoined: (added) => {
      // These are the columns as they stood before the join. The factors in effect are written
      // into the form, so the added columns cannot alter which ones count as factors. An empty
      // `levels` spreads the number 0, which adds no property and leaves the form's own value in
      // place.
      const { unused, allFactors: factors, levels } = columns;
      setForm((now) => ({
        ...withFoundOutcome(now, columns),
        ...{ unused: [...unused, ...added], factors },
        ...(levels.length && { levels }),
      }));
    },
    // An outcome that was found by its name stays it under another.
    onRenamed: (nameNow) => setForm((now) => withRenamedInputs(withFoundOutcome(now, columns), nameNow)),
  });
  const { source, isExample } = data;
  // Memoised because the identity of the table matters further on: it drives the memo of
  // `columns`, and the pairwise plots count as outdated once `table.rows` is another array.
  const table = useMemo(() => withKnownNumbers(data.table, form.numbers), [data.table, form.numbers]);
  // Takes either the fields to replace or a function of the current form. The functional update
  // lets two changes made in the same event build on each other instead of the second undoing the
  // first.
  const change: RegressionStepProps['change'] = (next) =>
    setForm((now) => {
      // Compares the form before the edit with the one after it. The earlier form carries the
      // factors as `columns` resolved them, while `next` is applied to the plain form, so an edit
      // does not see those resolved factors.
      const changed = withElicitedInForce(
        { ...now, factors: columns.allFactors },
        typeof next === 'function' ? next(now) : { ...now, ...next },
      );
      // Another kind shows another example.
      return isExample && changed.kind !== now.kind ? withoutColumns(changed) : changed;
    });
  // Switches to event counts while staying with the data on show. It calls `setForm` directly
  // because `change` would drop the columns when the kind changes on example data.
  const countEvents = () => {
    // The example given to the data hook follows `form.kind`, so the present data are chosen
    // explicitly before the kind becomes another.
    data.choose(data.data);
    setForm((now) => withKind(now, 'poisson'));
  };
  const columns = useMemo(() => regressionColumns(form, table), [form, table]);
  const title = regressionTitle(form, columns.family);
  const model = useModelStore((state) => state.model);
  const base = `${title}: ${outcomeName(form, columns)}`;
  // Without a setter this keeps the base name from the first render, so `builderName` can compare
  // the name the window opened with and the one the settings give now.
  const [openedBase] = useState(base);
  const name = builderName(model, editId, form.name, base, openedBase);
  const { busy, error, analyse } = useBuilderAnalysis(editId, onClose, [form, table]);
  // Once set it stays true while the window is open, so the checks of large data need to be asked
  // for just once.
  const [isWanted, setWanted] = useState(false);
  const [sizeNote, setSizeNote] = useState('');

  const { covariates, factors, unused, outcome, trials, exposure } = columns;
  // Rows still being edited take precedence over the stored ones. `numberOf` looks a row up by
  // identity, so two rows with equal cells keep their own numbers: the row at index 2 is number 3.
  // A copied row is not found and gives 0.
  const { rows: allRows } = data.draft ?? data.data.table;
  const numberOf = (row: string[]) => allRows.indexOf(row) + 1;
  // Varies the settings but keeps the columns and table of this render, so `own` should differ
  // from `form` just in fields that do not affect the columns.
  const specOf = (own: RegressionForm) => regressionSpec(own, columns, table, { source, numberOf });
  /** What the checks and plots need to know. */
  const makeSpec = () => specOf({ ...form, elicited: undefined, predict: { ...form.predict, on: false } });
  const checks = useRegressionChecks({ form, columns, table, makeSpec, busy, isWanted });

  // Problems are thrown inside the callback given to `analyse`, so a blocked name or table takes
  // the same path as a failing engine call. “Build it anyway” calls this directly and thereby
  // skips the size note.
  const run = () => {
    setSizeNote('');
    return analyse(async () => {
      const blocked = data.problem ?? name.problem;
      if (blocked) throw new Error(blocked);
      const spec = await withCategories(specOf(form));
      return {
        ...{ kind: 'glm', spec, name: name.inEffect },
        // The data are committed when this is called with the construct's id, not while the spec
        // is being built, so a spec that fails to build commits nothing.
        bindData: (id) => data.commit(id, name.inEffect, { y: outcome, trials, exposure }),
      };
    });
  };
  // Has three ways out. Without a note it runs at once; a refused size is sent through `analyse`
  // as a rejected promise so that it appears as an error; any other note is shown and nothing runs
  // until the user confirms. An empty table gets no note here.
  const start = () => {
    const note = table.rows.length ? rowNodesNote(form, columns, table) : undefined;
    if (note && !note.isRefused) return setSizeNote(note.text);
    return note ? analyse(() => Promise.reject(new Error(note.text))) : run();
  };

  const step = { form, columns, table, change, editing: !!editId };
  const withData = (content: BuilderStep): BuilderStep =>
    table.rows.length ? content : { none: 'Choose the data first.' };
  // Columns that already have a role are left out of the unused ones in the data step, so a column
  // is not shown as both.
  const marked = [outcome, trials, exposure].filter((column) => column !== undefined);
  // In `missing` below, the first message that is not null or undefined wins, so the order of the
  // `??` chain is the order in which the user is told what to settle.
  return (
    <LearningWindow title={title} textbook={learningKindInfo('glm', form.kind).textbook} onClose={onClose}>
      <BuilderShell
        head={
          <>
            {typeChoice}
            <div>{regressionDescription(form, columns.family)}</div>
            <NetworkNameField name={name} onChange={(typed) => change({ name: typed })} />
          </>
        }
        steps={{
          data: {
            content: (
              <BuilderDataStep
                data={data}
                editId={editId}
                networkName={name.inEffect}
                exampleNote={exampleNote(form)}
                marked={marked}
                unused={unused.filter((column) => !marked.includes(column))}
              />
            ),
          },
          outcome: withData({
            content: <OutcomeStep {...step} onPoisson={countEvents} numberOf={numberOf} />,
          }),
          inputs: withData({
            content: (
              <InputsStep
                {...step}
                standardisation={checks?.standardisation}
                onMissing={(column, value) => data.changeRows(blanked(table.columns.indexOf(column), value))}
              />
            ),
          }),
          model: { content: <RegressionModelStep {...step} makeSpec={makeSpec} /> },
          checks: withData({
            content: (
              <RegressionChecksStep
                {...step}
                allRows={allRows}
                findings={checks?.diagnostics ?? null}
                makeSpec={makeSpec}
                isWanted={isWanted}
                onWanted={() => setWanted(true)}
              />
            ),
          }),
          prediction: { content: <RegressionPredictionStep {...step} /> },
        }}
        notes={
          <div className={styles.notes}>
            {editId && (
              <MutedText>
                “Analyse again” regenerates the regression network’s nodes from the settings above; data and
                priors come from the stored settings.
              </MutedText>
            )}
            {table.rows.length > 0 &&
              notesAhead(form, columns, table).map((note) => <WarningText key={note}>{note}</WarningText>)}
            {sizeNote && (
              // The button that asked for it may be pressed wherever the steps are scrolled.
              <div ref={showWhole}>
                <Banner
                  intent="warning"
                  actions={
                    <>
                      <Button size="small" onClick={run}>
                        Build it anyway
                      </Button>
                      <Button size="small" onClick={() => setSizeNote('')}>
                        Stop
                      </Button>
                    </>
                  }
                >
                  {sizeNote}
                </Banner>
              </div>
            )}
          </div>
        }
        missing={
          data.problem ??
          missingPart(form, columns, table) ??
          name.problem ??
          (covariates.length || factors.length ? null : 'No input is ticked: only the average is learned.')
        }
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
 * Reads the store through `getState` because it runs inside a state initialiser, where hooks may
 * not be called. An id that matches no construct, or a construct whose data are not found, falls
 * back to a new form of the preset kind.
 */
function openedForm(editId: string | null, preset: string | undefined): RegressionForm {
  const { model } = useModelStore.getState();
  const edited = model.constructs?.find(({ id }) => id === editId);
  const data = edited && dataOfConstruct(model, edited);
  return data
    ? storedRegressionForm(specWithPredictionInputs(model, edited) as Partial<GlmSpec>, data)
    : withKind(REGRESSION_START, preset);
}

/** The engine says which category the others are compared with. */
async function withCategories(spec: GlmSpec): Promise<GlmSpec> {
  // Other families need no categories, so they are spared the engine call. A reply without
  // categories counts as an empty list and raises the same error as a single label.
  if (spec.family !== 'categorical') return spec;
  const { categories = [] } = await describeConstruct('glm', spec);
  if (categories.length < 2) throw new Error('A multinomial outcome needs at least two distinct labels.');
  return { ...spec, categories };
}

/** Where the example's data come from, when they were published. */
function exampleNote({ kind }: RegressionForm) {
  const source = experimentDesignEntry(kind)?.source;
  return source ? `Example data from a published study — ${source} Replace it with your own.` : undefined;
}

/**
 * Makes the row edit that turns one code for a missing value into a blank. With value “-9” a cell
 * “ -9 ” is emptied, but “-9.0” stays because texts are compared. Changed rows are copies and the
 * others keep their identity; a column index of -1 matches nothing.
 */
function blanked(column: number, value: string) {
  return (rows: string[][]) =>
    rows.map((row) => (row[column]?.trim() === value ? row.with(column, '') : row));
}

/** What is still missing before anything can be learned. */
function missingPart(form: RegressionForm, columns: RegressionColumns, table: DataTable) {
  // The order matters: the later tests are reached only with rows and an outcome at hand.
  // Returning undefined lets the caller's chain go on to the name and to the hint about unticked
  // inputs.
  if (!table.rows.length) return 'Choose or paste the data first.';
  if (columns.outcome === undefined) return 'Choose the outcome.';
  const answers = yesChoice(form, columns, table);
  if (answers && answers.yes === undefined) return NO_YES;
  return hasTerms(form, columns) ? undefined : 'Tick an input, or keep the intercept.';
}
