import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogSurface,
  DialogTitle,
  Field,
  Input,
  makeStyles,
  mergeClasses,
  SpinButton,
  Spinner,
  Switch,
} from '@fluentui/react-components';
import { ErrorCircleRegular, WarningRegular } from '@fluentui/react-icons';
import { useMemo, useState } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import type { StateSpaceModel } from '../../../common/learning/matricesText';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { useDialogStyles } from '../../kit/blocks/useDialogStyles';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useModelStore } from '../../model/store/modelStore';
import { startMatrixModel } from '../dbnStarters';
import { NoteText, TitledSection } from './AnalysisText';
import { Choice, type MatrixData, MatrixDataSection } from './MatrixDataSection';
import { MatrixGridEditor } from './MatrixGridEditor';
import { MATRIX_TEMPLATES } from './matrixTemplates';
import { NameListEditor } from './NameListEditor';
import { type MatrixModelCheck, validateStateSpaceModel } from './stateSpaceChecks';
import { modelParameters, resizeStateSpaceModel } from './stateSpaceModel';
import { cellNumber, inputCandidates } from './stateSpaceSeriesSpec';

const MAX_STATES = 12;
const MAX_SERIES = 6;
const FEWEST_ROWS = 5;
const DEFAULT_NAME = 'Own model';

const useStyles = makeStyles({
  surface: { maxWidth: '1000px', width: '95%' },
  content: { display: 'block', maxHeight: '72vh', paddingRight: '8px', overflow: 'auto' },
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'end', gap: '12px', margin: '8px 0' },
  stack: { display: 'flex', flexDirection: 'column', gap: '8px' },
  count: { width: '80px' },
  parameter: { '& label': { fontFamily: 'var(--fontFamilyMonospace)' }, '& input': { width: '72px' } },
  check: { display: 'flex', gap: '6px', '& svg': { flexShrink: 0, fontSize: '16px', marginTop: '1px' } },
  error: { color: 'var(--colorStatusDangerForeground1)' },
  warning: { color: 'var(--colorStatusWarningForeground1)' },
});

const NO_TABLES: DataTable[] = [];

/** The guided editor of a state-space model written as its matrices. */
export function MatrixModelDialog({ replaceEmpty }: { replaceEmpty?: string }) {
  const dialog = useDialogStyles();
  const styles = useStyles();
  const tables = useModelStore((state) => state.model.dataTables) ?? NO_TABLES;
  const [templateId, setTemplateId] = useState('trend');
  const template = MATRIX_TEMPLATES.find(({ id }) => id === templateId)!;
  const [model, setModel] = useState<StateSpaceModel>(template.model);
  const [name, setName] = useState(DEFAULT_NAME);
  const [data, setData] = useState<MatrixData>(() => ({
    kind: tables.length ? 'table' : 'example',
    rows: '60',
    tableId: tables[0]?.id,
    seriesColumns: [],
    forecastSteps: '5',
  }));
  const [busy, setBusy] = useState(false);
  const [failure, setFailure] = useState('');

  const { states, series } = model;
  const table = data.kind === 'table' ? tables.find(({ id }) => id === data.tableId) : undefined;
  const { parameters, inputs, checks } = useMemo(() => {
    const inputColumns = inputCandidates(table, data.timeColumn, data.seriesColumns);
    const gaps = timeGaps(table, data.timeColumn);
    return {
      ...modelParameters(model, inputColumns),
      checks: validateStateSpaceModel(model, { inputColumns, gaps }),
    };
  }, [model, table, data.timeColumn, data.seriesColumns]);
  const hasData =
    data.kind === 'example'
      ? Number(data.rows) >= FEWEST_ROWS
      : !!table && series.every((_, i) => data.seriesColumns[i]);
  const isReady = hasData && !busy && checks.every(({ severity }) => severity !== 'error');

  const close = () => useModelStore.getState().openMatrixModel(null);
  const change = (changed: Partial<StateSpaceModel>) => setModel({ ...model, ...changed });
  const resize = (n: number, m: number) => {
    setModel(resizeStateSpaceModel(model, n, m));
    setData({ ...data, seriesColumns: data.seriesColumns.slice(0, m) });
  };
  const startFrom = (id: string) => {
    setTemplateId(id);
    setModel(MATRIX_TEMPLATES.find((each) => each.id === id)!.model);
    setFailure('');
  };
  const create = async () => {
    setBusy(true);
    setFailure('');
    try {
      const choice =
        data.kind === 'example'
          ? { kind: data.kind, steps: Number(data.rows) }
          : { ...data, kind: data.kind };
      const steps = Number(data.forecastSteps) || 0;
      await startMatrixModel(model, choice, steps, name.trim() || DEFAULT_NAME, replaceEmpty);
      close();
    } catch (error) {
      setFailure((error as Error).message);
    } finally {
      setBusy(false);
    }
  };

  return (
    <Dialog open surfaceMotion={fadeMotion} onOpenChange={close}>
      <DialogSurface className={mergeClasses(dialog.surface, styles.surface)}>
        <DialogBody className={dialog.body}>
          <DialogTitle className={dialog.title}>Your own model from its matrices</DialogTitle>
          <DialogContent className={mergeClasses(dialog.content, styles.content)}>
            <TitledSection title="What this network does" first>
              <Explanation />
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

            <TitledSection title="States and series">
              <div className={styles.row}>
                <CountField
                  label="States"
                  value={states.length}
                  most={MAX_STATES}
                  onChange={(count) => resize(count, series.length)}
                />
                <CountField
                  label="Measured series"
                  value={series.length}
                  most={MAX_SERIES}
                  onChange={(count) => resize(states.length, count)}
                />
              </div>
              <div className={styles.stack}>
                <NameListEditor
                  label="States"
                  names={states}
                  onChange={(names) => change({ states: names })}
                />
                <NameListEditor
                  label="Series"
                  names={series}
                  onChange={(names) => change({ series: names })}
                />
              </div>
            </TitledSection>

            <TitledSection title="How the state moves">
              <div className={styles.stack}>
                <MatrixGridEditor
                  label="T: each state from the states at the step before"
                  tip="Row: the state now. Column: a state at the step before. The cell is how much of that state carries into this one (1 on the diagonal: the state stays; dt: a speed moves a position by the time gap)."
                  cells={model.T}
                  rows={states}
                  columns={states}
                  onChange={(T) => change({ T })}
                />
                <MatrixGridEditor
                  label="Q: the covariance of the states’ noise each step"
                  tip="The diagonal: each state’s noise variance (a parameter, or a formula in dt so a longer gap is noisier). Off the diagonal: covariances (0 for independent noises). Symmetric: the cells above the diagonal mirror those below."
                  cells={model.Q}
                  rows={states}
                  columns={states}
                  symmetric
                  onChange={(Q) => change({ Q })}
                />
              </div>
            </TitledSection>

            <TitledSection title="How it is measured">
              <div className={styles.stack}>
                <MatrixGridEditor
                  label="Z: each series from the states"
                  tip="Row: a measured series. Column: a state. 1 where the series reads the state, 0 where it does not."
                  cells={model.Z}
                  rows={series}
                  columns={states}
                  onChange={(Z) => change({ Z })}
                />
                <MatrixGridEditor
                  label="H: the covariance of the measurement noise"
                  tip="The diagonal: each series’ noise variance. Off the diagonal: covariances between the series’ noises (0 for independent)."
                  cells={model.H}
                  rows={series}
                  columns={series}
                  symmetric
                  onChange={(H) => change({ H })}
                />
              </div>
            </TitledSection>

            <FirstStateSection model={model} onChange={change} />

            <TitledSection title="Parameters">
              <NoteText>
                {parameters.length
                  ? `Learned from the data (positive). The example values are used for the checks${data.kind === 'example' ? ' and to simulate the example data' : ''}.`
                  : 'The formulas name no parameters: nothing is learned.'}
              </NoteText>
              <div className={styles.row}>
                {parameters.map((parameter) => (
                  <ExampleField
                    key={`${templateId} ${parameter}`}
                    name={parameter}
                    value={model.example[parameter] ?? 1}
                    onChange={(value) => change({ example: { ...model.example, [parameter]: value } })}
                  />
                ))}
              </div>
              {inputs.length > 0 && (
                <NoteText>Read from the data each row (inputs): {inputs.join(', ')}.</NoteText>
              )}
            </TitledSection>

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
          </DialogContent>
          <div className={dialog.actions} style={{ alignItems: 'center' }}>
            {failure && (
              <div role="alert" className={styles.error} style={{ marginRight: 'auto' }}>
                {failure}
              </div>
            )}
            {busy && <Spinner size="tiny" />}
            <Button appearance="primary" disabled={!isReady} onClick={create}>
              Create the dynamic network
            </Button>
            <Button onClick={close}>Cancel</Button>
          </div>
        </DialogBody>
      </DialogSurface>
    </Dialog>
  );
}

/** The differences between successive times, each once. */
function timeGaps(table: DataTable | undefined, timeColumn: string | undefined): number[] {
  if (!table || !timeColumn) return [];
  const place = table.columns.indexOf(timeColumn);
  const times = table.rows.map((row) => cellNumber(row[place])).filter((time) => time !== null);
  return [...new Set(times.slice(1).map((time, i) => Number((time - times[i]).toPrecision(6))))];
}

function Explanation() {
  return (
    <NoteText>
      <p style={{ margin: '0 0 8px' }}>
        A hidden state moves from step to step by the matrix T, with a noise of covariance Q, and is measured
        by Z with a noise of covariance H. A cell holds a number or a formula: your parameters, dt (the time
        since the previous row) and t (the row’s number), the operators + − * / ^ and the functions pow, exp,
        ln, sqrt, sin, cos, tan, abs, min and max. The result is a dynamic network calculated exactly by the
        Kalman filter, with the parameters learned from the data.
      </p>
      <p style={{ margin: 0 }}>
        The matrices become node expressions and are not kept. Each state’s expression is its row of T,
        reading the step before with Previous. Q is split into its Cholesky factor, one node for each entry
        (“Noise factor i,j”, recalculated each step when it reads dt), times standard Normal “Driver” nodes.
        Each series is its row of Z plus a Normal noise of variance H. Afterwards you edit the model as those
        nodes, like any dynamic network.
      </p>
    </NoteText>
  );
}

interface CountFieldProps {
  label: string;
  value: number;
  most: number;
  onChange(count: number): void;
}

/** Taken when the field is left, so that "12" does not pass through 1 and lose cells. */
function CountField({ label, value, most, onChange }: CountFieldProps) {
  return (
    <Field label={label} size="small">
      <SpinButton
        size="small"
        className={useStyles().count}
        value={value}
        onChange={(_, typed) => {
          const count = Math.round(typed.value ?? Number(typed.displayValue));
          if (count >= 1 && count <= most && count !== value) onChange(count);
        }}
      />
    </Field>
  );
}

interface FirstStateSectionProps {
  model: StateSpaceModel;
  onChange(changed: Partial<StateSpaceModel>): void;
}

function FirstStateSection({ model: { states, a0, P0 }, onChange }: FirstStateSectionProps) {
  const give = (isGiven: boolean) =>
    onChange({
      a0: isGiven ? states.map(() => '0') : undefined,
      P0: isGiven ? states.map((_, i) => states.map((__, j) => (i === j ? '100' : '0'))) : undefined,
    });
  return (
    <TitledSection title="The first state">
      <AppTooltip
        content="Off: the first state is vague (mean 0, a very wide variance) and the first rows settle it. On: give its mean and covariance."
        relationship="description"
      >
        <Switch
          label="Give the first state’s mean and covariance"
          checked={!!a0}
          onChange={(_, { checked }) => give(checked)}
        />
      </AppTooltip>
      {a0 && (
        <MatrixGridEditor
          label="Mean"
          tip="The first state’s mean, a formula a state."
          cells={[a0]}
          rows={['Mean']}
          columns={states}
          onChange={([mean]) => onChange({ a0: mean })}
        />
      )}
      {P0 && (
        <MatrixGridEditor
          label="Covariance"
          tip="The first state’s covariance: variances on the diagonal."
          cells={P0}
          rows={states}
          columns={states}
          symmetric
          onChange={(covariance) => onChange({ P0: covariance })}
        />
      )}
    </TitledSection>
  );
}

interface ExampleFieldProps {
  name: string;
  value: number;
  onChange(value: number): void;
}

function ExampleField({ name, value, onChange }: ExampleFieldProps) {
  const [text, setText] = useState(String(value));
  return (
    <Field label={name} size="small" className={useStyles().parameter}>
      <Input
        size="small"
        inputMode="decimal"
        aria-label={`Example value of ${name}`}
        style={{ width: 96, minWidth: 0 }}
        value={text}
        onChange={(_, typed) => {
          setText(typed.value);
          const number = cellNumber(typed.value);
          if (number !== null) onChange(number);
        }}
      />
    </Field>
  );
}

function CheckLine({ severity, where, message }: MatrixModelCheck) {
  const styles = useStyles();
  const Icon = severity === 'error' ? ErrorCircleRegular : WarningRegular;
  return (
    <div className={styles.check}>
      <Icon className={styles[severity]} aria-label={severity === 'error' ? 'Error' : 'Warning'} />
      <span>
        <b>{where}</b>: {message}
      </span>
    </div>
  );
}
