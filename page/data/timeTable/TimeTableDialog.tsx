/*
 * Shows a dialog with two table editors, one for the stored time table of a network and one for
 * the rows of its forecast steps, with fields for the time column and the number of steps between
 * them. Edits of the tables are drafts, found by their place, while the two fields write settings
 * of the network. A setting that depends on a draft waits until that draft is stored. Closing
 * checks the length of the forecast draft and then stores both drafts.
 */
import { Button, Dropdown, Field, Input, makeStyles, Option } from '@fluentui/react-components';
import { useMemo, useState } from 'react';
import type { DataTable, DbnSettings, Network } from '../../../common/document/documentTypes';
import { storeDraft, storeEach } from '../../calculation/run/storeDrafts';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { useTypedText } from '../../kit/controls/useTypedText';
import { networkById } from '../../model/document/modelLookUps';
import {
  timeTableColumns,
  timeTableOf,
  unreadColumns,
  unreadColumnsText,
} from '../../model/document/timeTable';
import { forecastStepsOf, inputNodesOf, unobservedNodesOf } from '../../model/dynamic/forecastSteps';
import {
  MOST_FORECAST_STEPS,
  stepsInText,
  TOO_MANY_STEPS,
  withNodeColumnTypes,
} from '../../model/dynamic/forecastTable';
import { type DraftPlace, FORECAST_STEPS, tableAt } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import { useDraft } from '../../widgets/useDraft';
import { useModelLocked } from '../../widgets/useModelLocked';
import { DataTableEditor } from '../tables/DataTableEditor';

const useStyles = makeStyles({
  // As the tables grow and shrink, the buttons stay where they are.
  surface: { '& > .fui-DialogBody': { height: 'calc(90vh - 34px)', maxHeight: 'none' } },
  note: { margin: 0, color: 'var(--colorNeutralForeground3)' },
  warning: { color: 'var(--colorStatusWarningForeground1)' },
  fields: { display: 'flex', flexWrap: 'wrap', gap: '8px 24px' },
  heading: {
    margin: '6px 0 0',
    fontSize: '13px',
    lineHeight: '18px',
    color: 'var(--colorNeutralForeground1)',
  },
});

const NO_COLUMN = '';

interface TimeTableDialogProps {
  networkId: string;
  open: boolean;
  onClose(): void;
}

/** Edits the time table of a dynamic network and the steps that follow it. */
export function TimeTableDialog({ networkId, open, onClose }: TimeTableDialogProps) {
  // The network is looked up in the current model, so the dialog goes away if the network does.
  // The inner component is mounted only while open, so its state, such as the problem text, starts
  // afresh at each opening.
  const network = useModelStore(({ model }) => networkById(model, networkId));
  return open && network ? <OpenDialog network={network} onClose={onClose} /> : null;
}

function OpenDialog({ network, onClose }: { network: Network; onClose(): void }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const { id, nodes, dbn } = network;
  const stored = timeTableOf(model, network);
  // Gives the column that is read for a node, by node id. It is built from the stored table and
  // ignores unsaved edits, unlike `names` further down.
  const naming = useMemo(() => timeTableColumns(network, stored), [network, stored]);
  const table = useMemo(
    () => stored && withNodeColumnTypes(stored, network, naming),
    [stored, network, naming],
  );
  const inputs = inputNodesOf(model, network);
  // The place of the forecast draft. The object is new at each render and would defeat the memo
  // below as a dependency; `id` is the only part of it that can change.
  const steps = { network: id, field: FORECAST_STEPS };
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is made of the model
  const forecast = useMemo(() => tableAt(model, steps)!, [model, id]);
  const [draft] = useDraft<DataTable>({ table: stored?.id });
  const [editedSteps] = useDraft<DataTable>(steps);
  const [problem, setProblem] = useState('');
  const locked = useModelLocked();

  /** After what was typed before it. */
  const change = async (place: DraftPlace, settings: Partial<DbnSettings>) => {
    // Awaited so that the settings reach a model that already holds the draft. In the other order
    // a new time column would be named by the settings while the stored table still lacks it.
    await storeDraft(place);
    useModelStore.getState().setDbnSettings(id, settings);
  };
  const setTimeColumn = (timeColumn?: string) => {
    // The columns on offer come from the draft when there is one, so the chosen name may not be
    // stored yet. If "year" is stored and the draft adds "month", picking "month" stores the draft
    // first, while "year" or None changes only the setting and leaves the draft pending.
    const isNew = !!timeColumn && !stored?.columns.includes(timeColumn);
    if (isNew) void change({ table: stored?.id }, { timeColumn });
    else useModelStore.getState().setDbnSettings(id, { timeColumn });
  };
  const close = () => {
    // Rows can be added in the editor past the limit, which the field for the number of steps does
    // not see. Such a draft keeps the dialog open with an alert, and neither draft is stored.
    // Exactly MOST_FORECAST_STEPS rows still pass.
    const isTooLong = editedSteps && editedSteps.rows.length > MOST_FORECAST_STEPS;
    setProblem(isTooLong ? TOO_MANY_STEPS : '');
    if (isTooLong) return;
    // Not awaited: the dialog closes while the drafts are being stored.
    void storeEach([steps, { table: stored?.id }]);
    onClose();
  };
  // From here on an unsaved draft counts before the stored table, so the notes on read, unread and
  // unobserved columns follow the edits as they are made.
  const names = draft ? timeTableColumns(network, draft) : naming;
  const unread = unreadColumns(model, network, draft ?? stored);
  const unobserved = unobservedNodesOf(model, network, names).map(({ name }) => name);
  // Nodes without a column are left out, and the others are listed in the order of the network,
  // not of the columns.
  const read = nodes.flatMap((node) => (names.has(node.id) ? [`${names.get(node.id)} → ${node.name}`] : []));
  return (
    <ModalFrame
      title={`Time table: ${network.name}`}
      dense
      width={1080}
      className={styles.surface}
      onClose={close}
      actions={<Button onClick={close}>Close</Button>}
    >
      <p className={styles.note}>
        One row per time step, one column per variable, named as its node (id or name). A value is an
        observation of that node at that step; a blank is unknown. An input node's column sets it at each
        step. The table is the same in every case.
      </p>
      {table ? <DataTableEditor table={table} /> : 'This network has no time table.'}
      {unread.length > 0 && <div className={styles.warning}>{unreadColumnsText(unread)}</div>}
      <div className={styles.fields}>
        <TimeColumnField
          column={dbn?.timeColumn}
          columns={(draft ?? table)?.columns ?? []}
          disabled={locked}
          onChange={setTimeColumn}
        />
        <HorizonField
          value={forecastStepsOf(network)}
          disabled={locked}
          onChange={(horizon) => change(steps, { horizon })}
        />
      </div>
      <h3 className={styles.heading}>Forecast steps</h3>
      <p className={styles.note}>
        A row per step after the table's last row, with no data
        {inputs.length ? ": each input node's column sets it at that step" : ''}. Add rows for more steps.
      </p>
      <DataTableEditor table={forecast} place={steps} onSave={async () => void (await storeDraft(steps))} />
      <p className={styles.note}>
        {read.length ? `Read as nodes: ${read.join(', ')}.` : 'No column is named as a node yet.'}
        {unobserved.length > 0 && ` No column (unobserved): ${unobserved.join(', ')}.`}
      </p>
      {problem && <div role="alert">{problem}</div>}
    </ModalFrame>
  );
}

interface TimeColumnFieldProps {
  column?: string;
  columns: readonly string[];
  disabled: boolean;
  onChange(column?: string): void;
}

/**
 * Shows the stored setting and keeps no choice of its own, so a choice that waits for a draft
 * appears only once the model has changed.
 */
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

/**
 * Keeps the typed text apart from the stored number until blur or Enter. With a value of 5, typing
 * 12 reports 12. A number over the limit puts 5 back with a warning, which stays until the next
 * commit; a plain blur is one too.
 */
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
    // Puts back the number that was understood, so the field shows what counts and not the raw
    // text.
    setText(String(steps));
    // An unchanged number must not be reported: the dialog would store the forecast draft each
    // time the field is left.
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
