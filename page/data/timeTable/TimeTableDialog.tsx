import { Button, Dropdown, Field, Input, makeStyles, Option } from '@fluentui/react-components';
import { useEffect, useMemo, useRef, useState } from 'react';
import type { DataTable, Network } from '../../../common/document/documentTypes';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { useTypedText } from '../../kit/controls/useTypedText';
import { TIME_COLUMN_NAMES } from '../../model/dataTables/timeAxis';
import { timeTableColumns, timeTableOf } from '../../model/document/timeTable';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { networkById } from '../../model/store/storeModelHelpers';
import { useModelLocked } from '../../widgets/useModelLocked';
import { DataTableEditor } from '../tables/DataTableEditor';
import { saveDataTable } from '../tables/saveDataTable';
import { buildForecastStepsTable, forecastStepsOf, inputNodesOf, unobservedNodesOf } from './forecastSteps';
import {
  type ForecastInputs,
  forecastFromTable,
  MOST_FORECAST_STEPS,
  stepsInText,
  TOO_MANY_STEPS,
  withNodeColumnTypes,
} from './forecastTable';

const useStyles = makeStyles({
  note: { margin: 0, color: 'var(--colorNeutralForeground3)' },
  fields: { display: 'flex', flexWrap: 'wrap', gap: '8px 24px' },
  heading: {
    margin: '6px 0 0',
    fontSize: '13px',
    lineHeight: '18px',
    color: 'var(--colorNeutralForeground1)',
  },
});

const NO_COLUMN = '';

/** What was typed into the table of the forecast steps and is not stored yet. */
interface ForecastDraft {
  of: DataTable;
  steps: ForecastInputs;
}

interface TimeTableDialogProps {
  networkId: string;
  open: boolean;
  onClose(): void;
}

/** Edits the time table of a dynamic network and the steps that follow it. */
export function TimeTableDialog({ networkId, open, onClose }: TimeTableDialogProps) {
  const network = useModelStore(({ model }) => networkById(model, networkId));
  return open && network ? <OpenDialog network={network} onClose={onClose} /> : null;
}

function OpenDialog({ network, onClose }: { network: Network; onClose(): void }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const stored = timeTableOf(model, network);
  const { id, nodes, dbn } = network;
  const inputs = inputNodesOf(model, network);
  const naming = timeTableColumns(network, stored);
  // The editors begin anew with another table, so theirs change only when their content does.
  const table = useStableTable(stored && withNodeColumnTypes(stored, network, naming));
  const forecast = useStableTable(buildForecastStepsTable(network, inputs, naming, table?.types))!;
  const drafts = useRef<{ table?: DataTable; forecast?: ForecastDraft }>({});
  const [draft, setDraft] = useState<DataTable>();
  const [problem, setProblem] = useState('');
  const before = useRef(stored);
  const locked = useModelLocked();
  // The editor's own button stores the table while the dialog stays open.
  useEffect(() => {
    const time = stored && addedTimeColumn(network, before.current, stored);
    before.current = stored;
    if (time) useModelStore.getState().setDbnSettings(id, { timeColumn: time });
  }, [stored, network, id]);

  const stepsIn = (edited: DataTable) => forecastFromTable(edited, inputs, naming, dbn?.futureInputs);
  const saveForecast = (steps: ForecastInputs) => {
    if (steps.horizon > MOST_FORECAST_STEPS) throw new Error(TOO_MANY_STEPS);
    drafts.current.forecast = undefined;
    useModelStore.getState().setDbnSettings(id, steps);
  };
  const setHorizon = (horizon: number) => {
    const edited = drafts.current.forecast;
    drafts.current.forecast = undefined;
    // What was typed into the rows stays.
    useModelStore.getState().setDbnSettings(id, { ...edited?.steps, horizon });
  };
  const keepForecast = (edited: DataTable | undefined) => {
    const before = drafts.current.forecast;
    drafts.current.forecast = edited && { of: forecast, steps: stepsIn(edited) };
    // Saving the time table may name the columns otherwise, and the editor then begins anew.
    const isLost = !edited && before && before.of !== forecast;
    if (isLost && before.of.rows.length === forecast.rows.length) saveForecast(before.steps);
  };
  const setTimeColumn = async (timeColumn?: string) => {
    // A column that was just typed or pasted goes into the model first.
    if (draft && timeColumn && !stored?.columns.includes(timeColumn)) await saveDataTable(draft);
    useModelStore.getState().setDbnSettings(id, { timeColumn });
  };
  const close = () => {
    const { table: editedTable, forecast: editedForecast } = drafts.current;
    if ((editedTable || editedForecast) && refusedWhileCalculating()) return;
    try {
      if (editedForecast) saveForecast(editedForecast.steps);
    } catch (error) {
      setProblem((error as Error).message);
      return;
    }
    if (editedTable) {
      const time = addedTimeColumn(network, stored, editedTable);
      if (time) useModelStore.getState().setDbnSettings(id, { timeColumn: time });
      saveDataTable(editedTable);
    }
    drafts.current = {};
    onClose();
  };
  const names = draft ? timeTableColumns(network, draft) : naming;
  const unobserved = unobservedNodesOf(model, network, names).map(({ name }) => name);
  const read = nodes.flatMap((node) => (names.has(node.id) ? [`${names.get(node.id)} → ${node.name}`] : []));
  return (
    <ModalFrame
      title={`Time table: ${network.name}`}
      dense
      width={1080}
      onClose={close}
      actions={<Button onClick={close}>Close</Button>}
    >
      <p className={styles.note}>
        One row per time step, one column per variable, named as its node (id or name). A value is an
        observation of that node at that step; a blank is unknown. An input node's column sets it at each
        step. The table is the same in every case.
      </p>
      {table ? (
        <DataTableEditor
          table={table}
          onDraft={(edited) => {
            drafts.current.table = edited;
            setDraft(edited);
          }}
        />
      ) : (
        'This network has no time table.'
      )}
      <div className={styles.fields}>
        <TimeColumnField
          column={dbn?.timeColumn}
          columns={(draft ?? table)?.columns ?? []}
          disabled={locked}
          onChange={setTimeColumn}
        />
        <HorizonField value={forecastStepsOf(network)} disabled={locked} onChange={setHorizon} />
      </div>
      <h3 className={styles.heading}>Forecast steps</h3>
      <p className={styles.note}>
        A row per step after the table's last row, with no data
        {inputs.length ? ": each input node's column sets it at that step" : ''}. Add rows for more steps.
      </p>
      <DataTableEditor
        key={`${id} ${forecast.rows.length}`}
        table={forecast}
        onSave={(edited) => saveForecast(stepsIn(edited))}
        onDraft={keepForecast}
      />
      <p className={styles.note}>
        {read.length ? `Read as nodes: ${read.join(', ')}.` : 'No column is named as a node yet.'}
        {unobserved.length > 0 && ` No column (unobserved): ${unobserved.join(', ')}.`}
      </p>
      {problem && <div role="alert">{problem}</div>}
    </ModalFrame>
  );
}

/** A new column that bears a time's name, where no column tells the times yet and no node reads it. */
function addedTimeColumn(network: Network, before: DataTable | undefined, after: DataTable) {
  if (network.dbn?.timeColumn) return undefined;
  const read = new Set(timeTableColumns(network, after).values());
  return after.columns.find(
    (column) =>
      TIME_COLUMN_NAMES.test(column.trim()) && !before?.columns.includes(column) && !read.has(column),
  );
}

/** The same object as long as it says the same. */
function useStableTable(table: DataTable | undefined): DataTable | undefined {
  const text = JSON.stringify(table);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the text stands for the table
  return useMemo(() => table, [text]);
}

interface TimeColumnFieldProps {
  column?: string;
  columns: readonly string[];
  disabled: boolean;
  onChange(column?: string): void;
}

function TimeColumnField({ column, columns, disabled, onChange }: TimeColumnFieldProps) {
  return (
    <Field
      label="Time column"
      hint="Numbers: each step's time (dt is the gap). Dates or names: labels only, equally spaced. None: 1, 2, 3 …"
    >
      <Dropdown
        size="small"
        disabled={disabled}
        value={column ?? 'None'}
        selectedOptions={[column ?? NO_COLUMN]}
        onOptionSelect={(_, { optionValue }) => onChange(optionValue || undefined)}
      >
        <Option value={NO_COLUMN}>None</Option>
        {columns.map((each) => (
          <Option key={each} value={each}>
            {each}
          </Option>
        ))}
      </Dropdown>
    </Field>
  );
}

interface HorizonFieldProps {
  value: number;
  disabled: boolean;
  onChange(steps: number): void;
}

function HorizonField({ value, disabled, onChange }: HorizonFieldProps) {
  const [text, setText] = useTypedText(String(value));
  const [isTooLong, setTooLong] = useState(false);
  const commit = () => {
    const steps = stepsInText(text);
    setTooLong(steps > MOST_FORECAST_STEPS);
    if (steps > MOST_FORECAST_STEPS) {
      setText(String(value));
      return;
    }
    setText(String(steps));
    if (steps !== value) onChange(steps);
  };
  return (
    <Field
      label="Forecast steps"
      hint="Steps after the table's last row, with no data: the rows of the forecast table below."
      validationState={isTooLong ? 'warning' : 'none'}
      validationMessage={isTooLong ? TOO_MANY_STEPS : undefined}
    >
      <Input
        size="small"
        type="number"
        min={0}
        disabled={disabled}
        style={{ width: 90, minWidth: 0 }}
        value={text}
        onChange={(_, data) => setText(data.value)}
        onBlur={commit}
        onKeyDown={({ key }) => key === 'Enter' && commit()}
      />
    </Field>
  );
}
