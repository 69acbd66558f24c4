/*
 * Provides the sections of the matrix editor: the explanation, the names and counts of states and
 * series, the grids of cells, the first state, the example values of the parameters, and one line
 * for a check. The model lives with the owner. A section shows its part and reports a partial
 * model through `onChange`, which the owner merges. A new count goes through `onResize` instead,
 * because it changes the shape of several matrices at once.
 */
import { Field, makeStyles, SpinButton, Switch } from '@fluentui/react-components';
import { ErrorCircleRegular, WarningRegular } from '@fluentui/react-icons';
import type { StateSpaceModel } from '../../../common/learning/matricesText';
import { CommitNumberField } from '../../kit/controls/CommitNumberField';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { typedNumber } from '../../kit/text/typedNumber';
import { NoteText, TitledSection } from './AnalysisText';
import { MatrixGridEditor } from './MatrixGridEditor';
import { NameListEditor } from './NameListEditor';
import type { MatrixModelCheck } from './stateSpaceChecks';

/**
 * Upper limits of the two count fields; a larger number typed there is ignored, not cut down to
 * the limit.
 */
const MAX_STATES = 12;
const MAX_SERIES = 6;

const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'end', gap: '12px', margin: '8px 0' },
  stack: { display: 'flex', flexDirection: 'column', gap: '8px' },
  count: { width: '80px' },
  parameter: { '& label': { fontFamily: 'var(--fontFamilyMonospace)' }, '& input': { width: '72px' } },
  check: { display: 'flex', gap: '6px', '& svg': { flexShrink: 0, fontSize: '16px', marginTop: '1px' } },
  error: { color: 'var(--colorStatusDangerForeground1)' },
  warning: { color: 'var(--colorStatusWarningForeground1)' },
});

interface MatrixSectionProps {
  model: StateSpaceModel;
  /**
   * Takes only the fields that changed. A field given as undefined is cleared, which is how the
   * first state is switched off.
   */
  onChange(changed: Partial<StateSpaceModel>): void;
}

/**
 * The text is fixed and not derived from the formula reader or the network builder, so a change to
 * the functions a cell may use, or to the names of the built nodes, has to be made here as well.
 */
export function MatrixExplanation() {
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

interface StatesSectionProps extends MatrixSectionProps {
  /**
   * Gets both counts each time, the unchanged one included, since Z has a row for each series and
   * a column for each state and so depends on both.
   */
  onResize(states: number, series: number): void;
}

/**
 * Renaming keeps the number of names and goes through `onChange`; the count fields are the way to
 * add or remove a state or a series.
 */
export function StatesSection({ model: { states, series }, onChange, onResize }: StatesSectionProps) {
  const styles = useStyles();
  return (
    <TitledSection title="States and series">
      <div className={styles.row}>
        <CountField
          label="States"
          value={states.length}
          most={MAX_STATES}
          onChange={(count) => onResize(count, series.length)}
        />
        <CountField
          label="Measured series"
          value={series.length}
          most={MAX_SERIES}
          onChange={(count) => onResize(states.length, count)}
        />
      </div>
      <div className={styles.stack}>
        <NameListEditor label="States" names={states} onChange={(names) => onChange({ states: names })} />
        <NameListEditor label="Series" names={series} onChange={(names) => onChange({ series: names })} />
      </div>
    </TitledSection>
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
          // The spin button gives a number in `value` when it is stepped and the text in
          // `displayValue` when it is typed. "3.4" becomes 3.
          const count = Math.round(typed.value ?? Number(typed.displayValue));
          // Empty text turns into 0 and other text into NaN; both fail the range test, and the
          // model keeps its size. An unchanged count is not reported, so leaving the field does
          // not cause a resize.
          if (count >= 1 && count <= most && count !== value) onChange(count);
        }}
      />
    </Field>
  );
}

/**
 * `rows` and `columns` say which list of names in the model to use, not the names themselves, so
 * the headings of the grids follow a renaming. The sizes follow too: with two states and one
 * series, T and Q are 2 × 2, Z is 1 × 2 and H is 1 × 1.
 */
interface MatrixRow {
  /**
   * The letter is also the key in the model under which the cells are read and written back.
   */
  matrix: 'T' | 'Q' | 'Z' | 'H';
  rows: 'states' | 'series';
  columns: 'states' | 'series';
  symmetric?: boolean;
  label: string;
  tip: string;
}

/**
 * Drives the grids in the order shown. Only covariances are marked symmetric; T and Z must not be,
 * since each of their cells has a meaning of its own.
 */
const MATRIX_SECTIONS: { title: string; matrices: MatrixRow[] }[] = [
  {
    title: 'How the state moves',
    matrices: [
      {
        matrix: 'T',
        rows: 'states',
        columns: 'states',
        label: 'T: each state from the states at the step before',
        tip: 'Row: the state now. Column: a state at the step before. The cell is how much of that state carries into this one (1 on the diagonal: the state stays; dt: a speed moves a position by the time gap).',
      },
      {
        matrix: 'Q',
        rows: 'states',
        columns: 'states',
        symmetric: true,
        label: 'Q: the covariance of the states’ noise each step',
        tip: 'The diagonal: each state’s noise variance (a parameter, or a formula in dt so a longer gap is noisier). Off the diagonal: covariances (0 for independent noises). Symmetric: the cells above the diagonal mirror those below.',
      },
    ],
  },
  {
    title: 'How it is measured',
    matrices: [
      {
        matrix: 'Z',
        rows: 'series',
        columns: 'states',
        label: 'Z: each series from the states',
        tip: 'Row: a measured series. Column: a state. 1 where the series reads the state, 0 where it does not.',
      },
      {
        matrix: 'H',
        rows: 'series',
        columns: 'series',
        symmetric: true,
        label: 'H: the covariance of the measurement noise',
        tip: 'The diagonal: each series’ noise variance. Off the diagonal: covariances between the series’ noises (0 for independent).',
      },
    ],
  },
];

export function MatrixCellSections({ model, onChange }: MatrixSectionProps) {
  const styles = useStyles();
  // The label, the tip and the symmetric mark pass through `row` unchanged. An edit returns the
  // whole matrix, and the computed key makes it a change of that matrix alone.
  return MATRIX_SECTIONS.map(({ title, matrices }) => (
    <TitledSection key={title} title={title}>
      <div className={styles.stack}>
        {matrices.map(({ matrix, rows, columns, ...row }) => (
          <MatrixGridEditor
            key={matrix}
            {...row}
            cells={model[matrix]}
            rows={model[rows]}
            columns={model[columns]}
            onChange={(cells) => onChange({ [matrix]: cells })}
          />
        ))}
      </div>
    </TitledSection>
  ));
}

/**
 * Whether the first state is given is not stored separately: the presence of `a0` is the switch.
 * The mean is a plain list, so it is wrapped as a matrix of one row for the grid and taken out of
 * it again on a change.
 */
export function FirstStateSection({ model: { states, a0, P0 }, onChange }: MatrixSectionProps) {
  // Sets or clears mean and covariance together, so that neither stands without the other. For two
  // states, switching on gives the mean ['0', '0'] and the covariance [['100', '0'], ['0',
  // '100']]. Switching off discards what was typed, and switching on again starts from these
  // values.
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

interface ParametersSectionProps extends MatrixSectionProps {
  /**
   * Names found in the formulas by the owner, so a field appears or goes as the cells are edited.
   */
  parameters: readonly string[];
  /** Columns of the data that the formulas read. */
  inputs: readonly string[];
  /** The example values also make the data. */
  simulates: boolean;
  /** Another number after each choice of a template, which brings its own example values. */
  start: number;
}

export function ParametersSection(props: ParametersSectionProps) {
  // A parameter without an example value shows 1, which enters the model only when the field is
  // committed. An example of 0 is kept, as only null or undefined falls back. The key holds
  // `start` as well as the name, so a new template makes new fields instead of reusing those of a
  // parameter with the same name.
  const { model, onChange, parameters, inputs, simulates, start } = props;
  return (
    <TitledSection title="Parameters">
      <NoteText>
        {parameters.length
          ? `Learned from the data (positive). The example values are used for the checks${simulates ? ' and to simulate the example data' : ''}.`
          : 'The formulas name no parameters: nothing is learned.'}
      </NoteText>
      <div className={useStyles().row}>
        {parameters.map((parameter) => (
          <ExampleField
            key={`${start} ${parameter}`}
            name={parameter}
            value={model.example[parameter] ?? 1}
            onChange={(value) => onChange({ example: { ...model.example, [parameter]: value } })}
          />
        ))}
      </div>
      {inputs.length > 0 && <NoteText>Read from the data each row (inputs): {inputs.join(', ')}.</NoteText>}
    </TitledSection>
  );
}

interface ExampleFieldProps {
  name: string;
  value: number;
  onChange(value: number): void;
}

/**
 * The text is read by `typedNumber` and reported on commit, so the checks that use the example
 * values do not run on each keystroke.
 */
function ExampleField({ name, value, onChange }: ExampleFieldProps) {
  return (
    <Field label={name} size="small" className={useStyles().parameter}>
      <CommitNumberField
        ariaLabel={`Example value of ${name}`}
        style={{ width: 96 }}
        value={value}
        read={typedNumber}
        onCommit={onChange}
      />
    </Field>
  );
}

/**
 * The severity is also the name of the style class, so another severity would need a class of that
 * name. The icon carries the label for a screen reader, as the text does not say whether it is an
 * error or a warning.
 */
export function CheckLine({ severity, where, message }: MatrixModelCheck) {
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
