/*
 * Shows the window in which a time series model is set up, from data and columns to model and
 * forecast, and hands the finished specification over for analysis. What the user chose is kept in
 * one state; the columns in use, the season and the specification are derived from it and the
 * table on render, so the steps share one form and one way to change it. The specification is
 * built twice: from a deferred form to show what is missing, and from the current form when the
 * analysis starts. Data is committed only through the callback given to the analysis.
 */
import { Input, makeStyles } from '@fluentui/react-components';
import { useDeferredValue, useMemo, useState } from 'react';
import type { SeriesSpec } from '../../../common/document/learningTypes';
import { parseDelimitedText } from '../../../common/files/delimitedText';
import { isMultiSeriesKind, takesRegressors } from '../../../common/learning/seriesKinds';
import { seriesKindEntry } from '../../../common/learning/timeSeriesCatalogue';
import { specWithPredictionInputs } from '../../engine/constructs/predictionInputs';
import { typedFutureOf } from '../../engine/constructs/typedFuture';
import { MutedText } from '../../kit/text/MutedText';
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
import { WholeNumberField } from '../builders/WholeNumberField';
import { SeriesInputsStep, SeriesOutcomeStep, TimeColumn } from './SeriesColumnSteps';
import { SeriesModelStep } from './SeriesModelStep';
import { seriesColumns, seriesRoles, timesOfRows } from './seriesColumns';
import {
  newSeriesForm,
  type SeriesForm,
  storedSeriesForm,
  testTexts,
  withoutSeriesColumns,
  withRenamedSeries,
  withSeason,
} from './seriesForm';
import { seriesSpec } from './seriesSpec';

const useStyles = makeStyles({
  data: { display: 'flex', flexDirection: 'column', gap: '10px', minWidth: 0 },
  fields: { display: 'flex', flexWrap: 'wrap', alignItems: 'flex-end', gap: '8px 14px' },
  nodes: { width: '150px', minWidth: 0 },
});

/** Learns how values in the order of time go on. */
export function SeriesBuilder({ editId, preset, typeChoice, onClose }: LearningBuilderProps) {
  const styles = useStyles();
  // The initialiser runs on the first render only, so later changes to the document or to the
  // preset don't overwrite what the user has chosen.
  const [chosen, setChosen] = useState(() => openedForm(editId, preset));
  const [typedName, setTypedName] = useState<string>();
  const entry = seriesKindEntry(chosen.kind)!;
  const example = useMemo(() => parseDelimitedText(entry.example)!, [entry]);
  // The callbacks below read columns, which is declared further down. They work only when called
  // after this render has passed that declaration, not during the hook call itself.
  const data = useBuilderDataTable({
    editId,
    example,
    onOtherData: () => setChosen(withoutSeriesColumns),
    // Columns that were found by their names stay the same under others, and a further one is not the series.
    onJoined: () => setChosen((now) => ({ ...now, value: now.value ?? columns.value })),
    onRenamed: (nameNow) => {
      // The columns in use may have been found rather than chosen. They are written into the form
      // before the renaming, so that a found column is carried over to its new name instead of
      // being looked for again.
      const { time = null, value } = columns;
      setChosen((now) => withRenamedSeries({ ...now, time, value: now.value ?? value }, nameNow));
    },
  });
  const { table, source, isExample } = data;
  // Columns are worked out from the user's choices and the table together, so the steps should
  // read columns for what is in effect and not the form.
  const columns = useMemo(() => seriesColumns(chosen, table), [chosen, table]);
  const { season } = timesOfRows(columns, table);
  // The season read from the times is laid over the choices here without being stored, so it can
  // follow the time column when that changes.
  const form = useMemo(() => withSeason(chosen, season), [chosen, season]);
  const change = (part: Partial<SeriesForm>) => {
    // The test is for the key and not its value, so emptying one of these fields also counts as
    // setting the season.
    const setsSeason = 'period' in part || 'harmonics' in part;
    // The season on show is stored before the edit is applied: when only the period is changed,
    // the rest of the season stays as the user saw it. The edit is spread last so that it wins
    // over both.
    setChosen((now) => ({
      ...(setsSeason ? { ...withSeason(now, season), isSeasonSet: true } : now),
      ...part,
    }));
  };
  const model = useModelStore((state) => state.model);
  // Holds the label of the kind the window opened with, while entry.label follows the kind now
  // chosen. The name is worked out from both.
  const [openedLabel] = useState(entry.label);
  const name = builderName(model, editId, typedName, entry.label, openedLabel);
  const { busy, error, analyse } = useBuilderAnalysis(editId, onClose, [chosen, table, typedName]);

  // Counts of a made-up test say nothing about the user's own.
  const exampleTest = isExample ? entry.exampleSpec?.test : undefined;
  // An undefined test falls back on the example's counts, or on null where there are none. Any
  // other value, null included, is used as it stands.
  const test = useMemo(
    () => (form.test === undefined ? (exampleTest ? testTexts(exampleTest) : null) : form.test),
    [form.test, exampleTest],
  );
  // A draft goes before the stored table, so row numbers match what is on screen during editing.
  const shownRows = (data.draft ?? data.data.table).rows;
  // Rows are found by identity, not by content: the first row shown is 1, and a copy of a row
  // would give 0. Callers have to pass the very arrays of the table.
  const context = useMemo(
    () => ({ source, test, numberOf: (row: string[]) => shownRows.indexOf(row) + 1 }),
    [source, test, shownRows],
  );
  // Long series take a moment to read: fields answer at once.
  const settled = useDeferredValue(form);
  // seriesSpec tells what is missing by throwing, and its message becomes the problem shown beside
  // the form. The result therefore holds either a specification or a problem.
  const { spec, problem } = useMemo((): { spec?: SeriesSpec; problem?: string } => {
    try {
      // The columns are worked out again from the deferred form. Taking the current ones could
      // pair new columns with older settings for a moment.
      return { spec: seriesSpec(settled, seriesColumns(settled, table), table, context) };
    } catch (missing) {
      return { problem: (missing as Error).message };
    }
  }, [settled, table, context]);
  const start = () =>
    analyse(() => {
      const blocked = data.problem ?? name.problem;
      if (blocked) throw new Error(blocked);
      // Built from the current form and not the deferred one, so a start right after typing
      // includes the last change. If something is still missing this throws, and nothing is handed
      // over.
      const now = seriesSpec(form, columns, table, context);
      return {
        ...{ kind: 'timeSeries', spec: now, name: name.inEffect },
        // The data is stored under the id that the caller passes in, together with the roles of
        // the columns in use.
        bindData: (id) => data.commit(id, name.inEffect, seriesRoles(columns)),
      };
    });

  const step = { form, columns, table, change };
  // Holds back a step that has no columns to offer until the table has rows.
  const withData = (content: BuilderStep): BuilderStep =>
    table.rows.length ? content : { none: 'Choose the data first.' };
  // Keyed by column name: the keys mark the columns in the preview and the values label them.
  const words = columnWords(form, columns);
  return (
    <LearningWindow title={entry.label} textbook={entry.textbook} onClose={onClose}>
      <BuilderShell
        head={
          <>
            {typeChoice}
            <div>{entry.description}</div>
            <div>
              <strong>Assumption:</strong> {entry.assumption}
            </div>
            <NetworkNameField name={name} onChange={setTypedName} />
          </>
        }
        steps={{
          data: {
            content: (
              <div className={styles.data}>
                <BuilderDataStep
                  data={data}
                  editId={editId}
                  networkName={name.inEffect}
                  exampleNote={entry.exampleNote && `${entry.exampleNote} Replace it with your own.`}
                  marked={Object.keys(words)}
                  words={words}
                />
                {table.rows.length > 0 && (
                  <TimeColumn {...step} changeRows={data.changeRows} isFiltered={!!data.data.rows} />
                )}
              </div>
            ),
          },
          outcome: withData({ content: <SeriesOutcomeStep {...step} /> }),
          inputs: takesRegressors(form.kind)
            ? columns.candidates.length
              ? { content: <SeriesInputsStep {...step} /> }
              : { none: 'No other column to use as a regressor.' }
            : { none: 'This model reads the series alone: no regressors.' },
          model: { content: <SeriesModelStep {...{ form, test, spec, problem, change }} /> },
          checks: {
            none: 'The fit’s checks are on the analysis page once it is calculated (its Forecast tab).',
          },
          prediction: { content: <ForecastStep {...{ form, change }} /> },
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
 * Reads the store once without subscribing, as it only supplies the first state. A construct that
 * is not found, or whose data is not found, opens as a new form with the preset.
 */
function openedForm(editId: string | null, preset: string | undefined): SeriesForm {
  const { model } = useModelStore.getState();
  const edited = model.constructs?.find(({ id }) => id === editId);
  const data = edited && dataOfConstruct(model, edited);
  if (!data) return newSeriesForm(preset);
  const spec = specWithPredictionInputs(model, edited) as SeriesSpec;
  // The typed future values are added last, over whatever the stored form holds under that key.
  return { ...storedSeriesForm(spec, data), typedFuture: typedFutureOf(edited, spec, data.table, data) };
}

/** What the columns in use are, for the preview of the data. */
function columnWords({ kind }: SeriesForm, columns: ReturnType<typeof seriesColumns>) {
  const { time, value, trials, series } = columns;
  // Where one column has several uses the later entry wins, since they end up under the same key.
  // Models of several series leave out 'values', because their columns are already marked as
  // 'series'.
  const words: [string | undefined, string][] = [
    ...series.map((name): [string, string] => [name, 'series']),
    [isMultiSeriesKind(kind) ? undefined : value, 'values'],
    [time, 'time'],
    [trials, kind === 'proportions' ? 'tested' : 'exposure'],
  ];
  // An unset column has to go before this step, or it would become a key spelled "undefined".
  return Object.fromEntries(words.filter(([name]) => name !== undefined)) as Record<string, string>;
}

/**
 * Both fields write straight to the shared form. The nodes stay the text that was typed, such as
 * "1, 6, 12", so a half-typed list is not altered under the user's hands.
 */
function ForecastStep({ form, change }: { form: SeriesForm; change(part: Partial<SeriesForm>): void }) {
  const styles = useStyles();
  return (
    <div className={styles.fields}>
      <WholeNumberField
        label="Forecast steps"
        tip="How many steps beyond the last value to forecast. The Time series chart shows every step; the network holds a few of them as nodes."
        value={form.horizon}
        onChange={(horizon) => change({ horizon })}
      />
      <LabelledField
        label="Forecast nodes"
        tip="The forecast steps that are nodes of the network, to use elsewhere (comma-separated, e.g. 1, 6, 12). Empty: the first and the last."
      >
        {(id) => (
          <Input
            id={id}
            size="small"
            className={styles.nodes}
            placeholder="first and last"
            value={form.forecastNodes}
            onChange={(_, { value }) => change({ forecastNodes: value })}
          />
        )}
      </LabelledField>
      {form.horizon === 0 && <MutedText>With 0 steps nothing is forecast.</MutedText>}
    </div>
  );
}
