/*
 * Holds the draft of a state-space model while it is edited, from the choice of a template to the
 * creation of the dynamic network. The draft is two pieces of state, the matrices and the choice
 * of data, which the sections below receive and change through callbacks. From both, each relevant
 * change derives the parameters, the input columns and the checks, and these decide whether Create
 * can be pressed. Creation can be aborted, and the dialog closes only when it succeeds.
 */
import { Button, Field, Input, makeStyles, Spinner } from '@fluentui/react-components';
import { useEffect, useMemo, useRef, useState } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import type { StateSpaceModel } from '../../../common/learning/matricesText';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { MutedText } from '../../kit/text/MutedText';
import { numberOrNull } from '../../model/dataTables/columnTypes';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { startMatrixModel } from '../dbnStarters';
import { NoteText, TitledSection } from './AnalysisText';
import { Choice, type MatrixData, MatrixDataSection } from './MatrixDataSection';
import {
  CheckLine,
  FirstStateSection,
  MatrixCellSections,
  MatrixExplanation,
  ParametersSection,
  StatesSection,
} from './MatrixModelSections';
import { MATRIX_TEMPLATES } from './matrixTemplates';
import { validateStateSpaceModel } from './stateSpaceChecks';
import { modelParameters, resizeStateSpaceModel } from './stateSpaceModel';
import { inputCandidates } from './stateSpaceSeriesSpec';

/**
 * Applies to example data only; the length of a data set is not tested against it here.
 */
const FEWEST_ROWS = 5;
const DEFAULT_NAME = 'Own model';

const useStyles = makeStyles({
  content: { display: 'block', paddingRight: '8px' },
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'end', gap: '12px', margin: '8px 0' },
  told: { marginRight: 'auto', minWidth: 0 },
  error: { color: 'var(--colorStatusDangerForeground1)' },
});

/**
 * One shared array, so that a model without data tables gives the same reference on every render.
 */
const NO_TABLES: DataTable[] = [];

/** The guided editor of a state-space model written as its matrices. */
export function MatrixModelDialog({ replaceEmpty }: { replaceEmpty?: string }) {
  const styles = useStyles();
  const tables = useModelStore((state) => state.model.dataTables) ?? NO_TABLES;
  // `start` goes up with each choice of a template. It is part of the keys of the example fields,
  // which therefore begin anew even where two templates use the same parameter name.
  const [{ templateId, start }, setStart] = useState({ templateId: 'trend', start: 0 });
  const template = MATRIX_TEMPLATES.find(({ id }) => id === templateId)!;
  const [model, setModel] = useState<StateSpaceModel>(template.model);
  const [name, setName] = useState(DEFAULT_NAME);
  // Starts with the first data set of the model, or with example data when there is none. Tables
  // added later do not change the choice.
  const [data, setData] = useState<MatrixData>(() => ({
    kind: tables.length ? 'table' : 'example',
    rows: '60',
    tableId: tables[0]?.id,
    seriesColumns: [],
    forecastSteps: '5',
  }));
  const [busy, setBusy] = useState(false);
  const [failure, setFailure] = useState('');
  // Kept in a ref because the cleanup below, which runs on unmount, must reach the controller of
  // the latest creation, not one from an earlier render.
  const creation = useRef<AbortController>(undefined);
  useEffect(() => () => creation.current?.abort(), []);

  const { series } = model;
  // Left undefined for example data, so a data set chosen earlier adds no input columns or time
  // gaps to the checks.
  const table = data.kind === 'table' ? tables.find(({ id }) => id === data.tableId) : undefined;
  // The parameters and the checks work from the same input columns, so both see a name in a
  // formula against the same list. Typing the network name, the rows or the forecast steps does
  // not run them again.
  const { parameters, inputs, checks } = useMemo(() => {
    const inputColumns = inputCandidates(table, data.timeColumn, data.seriesColumns);
    const gaps = timeGaps(table, data.timeColumn);
    return {
      ...modelParameters(model, inputColumns),
      checks: validateStateSpaceModel(model, { inputColumns, gaps }),
    };
  }, [model, table, data.timeColumn, data.seriesColumns]);
  // Empty text counts as 0 rows, and text that is no number gives NaN, which fails the comparison
  // too. For a data set every series needs a column; one not chosen is '' or absent, and both
  // fail.
  const hasData =
    data.kind === 'example'
      ? Number(data.rows) >= FEWEST_ROWS
      : !!table && series.every((_, i) => data.seriesColumns[i]);
  // The reason why Create is disabled, or false when nothing is missing. Errors in the matrices
  // come before missing data, and warnings do not block.
  const missing = checks.some(({ severity }) => severity === 'error')
    ? 'Something cannot be built as it is: see Checks.'
    : !hasData &&
      (data.kind === 'example'
        ? `Example data need at least ${FEWEST_ROWS} rows.`
        : 'Choose a column for every measured series.');

  // Compared by identity: a cell changed and then typed back still counts as input, while choosing
  // a template makes the model count as untouched again.
  const hasInput = model !== template.model || name !== DEFAULT_NAME || data.seriesColumns.length > 0;
  const close = () => useModelStore.getState().openMatrixModel(null);
  const change = (changed: Partial<StateSpaceModel>) => setModel({ ...model, ...changed });
  // Drops the columns of series that are cut off: going from three series to two turns ['a', 'b',
  // 'c'] into ['a', 'b']. A series that is added has no entry yet, which the data section reads as
  // not chosen.
  const resize = (n: number, m: number) => {
    setModel(resizeStateSpaceModel(model, n, m));
    setData({ ...data, seriesColumns: data.seriesColumns.slice(0, m) });
  };
  // Replaces the matrices, names and example values by the template's, so edits made to them are
  // lost. The network name and the choice of data stay.
  const startFrom = (id: string) => {
    setStart({ templateId: id, start: start + 1 });
    setModel(MATRIX_TEMPLATES.find((each) => each.id === id)!.model);
    setFailure('');
  };
  const create = async () => {
    if (refusedWhileCalculating()) return;
    creation.current = new AbortController();
    const { signal } = creation.current;
    setBusy(true);
    setFailure('');
    try {
      // For example data the rows become the number of steps to simulate; for a data set the whole
      // choice goes along.
      const choice =
        data.kind === 'example'
          ? { kind: data.kind, steps: Number(data.rows) }
          : { ...data, kind: data.kind };
      // Empty or unreadable text means no forecast steps.
      const steps = Number(data.forecastSteps) || 0;
      // A name of nothing but spaces falls back to the default. The signal lets the unmounting of
      // the dialog stop the work.
      await startMatrixModel(model, choice, steps, name.trim() || DEFAULT_NAME, replaceEmpty, signal);
      close();
    } catch (error) {
      // The dialog stays open with all that was typed, so the user can correct it and try again.
      setFailure((error as Error).message);
    } finally {
      setBusy(false);
    }
  };

  return (
    <ModalFrame
      title="Your own model from its matrices"
      width={1000}
      contentClass={styles.content}
      onClose={close}
      hasInput={hasInput}
      actions={
        <>
          <div className={styles.told}>
            {failure ? (
              <div role="alert" className={styles.error}>
                {failure}
              </div>
            ) : (
              missing && <MutedText>{missing}</MutedText>
            )}
          </div>
          {busy && <Spinner size="tiny" />}
          <Button appearance="primary" disabled={busy || !!missing} onClick={create}>
            Create the dynamic network
          </Button>
          <Button onClick={close}>Cancel</Button>
        </>
      }
    >
      <TitledSection title="What this network does" first>
        <MatrixExplanation />
        <div className={styles.row}>
          <Choice
            label="Start from"
            value={templateId}
            options={MATRIX_TEMPLATES.map(({ id, label }) => [id, label])}
            onChange={startFrom}
          />
          <Field label="Network name" size="small">
            <Input size="small" value={name} onChange={(_, { value }) => setName(value)} />
          </Field>
        </div>
        <NoteText>{template.description}</NoteText>
      </TitledSection>

      <StatesSection model={model} onChange={change} onResize={resize} />
      <MatrixCellSections model={model} onChange={change} />
      <FirstStateSection model={model} onChange={change} />
      <ParametersSection
        {...{ model, parameters, inputs, start }}
        onChange={change}
        simulates={data.kind === 'example'}
      />
      <MatrixDataSection
        data={data}
        onChange={setData}
        tables={tables}
        series={series}
        hasInputs={inputs.length > 0}
      />

      {checks.length > 0 && (
        <TitledSection title="Checks">
          {checks.map((check, i) => (
            <CheckLine key={i} {...check} />
          ))}
        </TitledSection>
      )}
    </ModalFrame>
  );
}

/** The differences between successive times, each once. */
function timeGaps(table: DataTable | undefined, timeColumn: string | undefined): number[] {
  // Without a time column there are no gaps to report, and the list is empty.
  if (!table || !timeColumn) return [];
  const place = table.columns.indexOf(timeColumn);
  // Rows whose time is not a number are left out before the subtraction, so the gap then spans
  // from the row before to the row after.
  const times = table.rows.map((row) => numberOrNull(row[place])).filter((time) => time !== null);
  // `slice(1)` shifts the list by one, so that times[i] is the time before `time`: 0, 1, 2, 4
  // gives 1, 1, 2 and so [1, 2]. Rounding to six digits makes gaps equal that differ only by
  // floating-point error: 0.3 − 0.2 comes out just under 0.1 and becomes 0.1. Times that repeat or
  // run backwards give zero or negative gaps.
  return [...new Set(times.slice(1).map((time, i) => Number((time - times[i]).toPrecision(6))))];
}
