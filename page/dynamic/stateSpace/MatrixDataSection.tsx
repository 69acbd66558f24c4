/*
 * Lets the user say where the measured series get their values: columns of a data set in the
 * model, or example rows simulated from it. The section keeps no state of its own. Each control
 * hands a whole new MatrixData to the owner, which passes it back as `data`. Numbers stay the text
 * that was typed, so that half-typed input survives, and the owner converts them.
 */
import { Dropdown, Field, makeStyles, Option, Radio, RadioGroup } from '@fluentui/react-components';
import type { DataTable } from '../../../common/document/documentTypes';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { NoteText, TitledSection } from './AnalysisText';

/** Where the values of the measured series come from, as it is being typed. */
export interface MatrixData {
  /**
   * Switching the kind leaves the other fields as they are, so the columns chosen for a data set
   * are still there after a look at the example data.
   */
  kind: 'table' | 'example';
  /** Rows of example data. */
  rows: string;
  /**
   * Choosing a data set clears the time column and the series columns, because those are names of
   * columns in the one chosen before.
   */
  tableId?: string;
  /**
   * Undefined stands for the row number, which the list of choices offers as the empty value.
   */
  timeColumn?: string;
  /** In the order of the series; empty where none is chosen. */
  seriesColumns: string[];
  forecastSteps: string;
}

const useStyles = makeStyles({
  fields: { display: 'flex', flexWrap: 'wrap', alignItems: 'end', gap: '12px', margin: '8px 0' },
});

interface MatrixDataSectionProps {
  data: MatrixData;
  onChange(data: MatrixData): void;
  tables: readonly DataTable[];
  series: string[];
  /** The formulas read columns, so that the forecast rows stand in the data set. */
  hasInputs: boolean;
}

export function MatrixDataSection({ data, onChange, tables, series, hasInputs }: MatrixDataSectionProps) {
  const styles = useStyles();
  const { kind, rows, tableId, timeColumn, seriesColumns, forecastSteps } = data;
  // Spreads the data of the current render, so two calls in one event would lose the first change.
  // A choice that touches several fields must pass them in one call.
  const change = (changed: Partial<MatrixData>) => onChange({ ...data, ...changed });
  // Undefined when no data set has the chosen id; the choices of columns are then not shown.
  const table = tables.find(({ id }) => id === tableId);
  // Rebuilds the list at the full length of `series`, filling places not yet chosen with ''. With
  // three series and an empty list, choosing "x" for the second gives ['', 'x', ''], so a place in
  // the list still tells which series it belongs to.
  const chooseSeries = (i: number, column: string) =>
    change({ seriesColumns: series.map((_, k) => (k === i ? column : (seriesColumns[k] ?? ''))) });
  // A column cannot be both the time and a series. Taking "day" as the time turns ['day', 'sales']
  // into ['', 'sales'], and the series lists leave "day" out from then on. The empty choice is
  // stored as undefined.
  const chooseTime = (column: string) =>
    change({
      timeColumn: column || undefined,
      seriesColumns: seriesColumns.map((own) => (own === column ? '' : own)),
    });
  return (
    <TitledSection title="Data">
      <RadioGroup
        layout="horizontal"
        aria-label="Data"
        value={kind}
        onChange={(_, { value }) => change({ kind: value as MatrixData['kind'] })}
      >
        <Radio value="table" label="A data set in this model" disabled={!tables.length} />
        <Radio value="example" label="Example data simulated from the model" />
      </RadioGroup>
      <div className={styles.fields}>
        {kind === 'example' && (
          <NumberField label="Rows" value={rows} onChange={(text) => change({ rows: text })} />
        )}
        {kind === 'table' && (
          <Choice
            label="Data set"
            value={tableId ?? ''}
            options={tables.map(({ id, name }) => [id, name])}
            onChange={(id) => change({ tableId: id, timeColumn: undefined, seriesColumns: [] })}
          />
        )}
        {kind === 'table' && table && (
          <>
            <Choice
              label="Time"
              name="Time column"
              value={timeColumn ?? ''}
              options={[['', 'Row number'], ...table.columns.map((name) => [name, name] as const)]}
              onChange={chooseTime}
            />
            {series.map((name, i) => (
              <Choice
                key={i}
                label={name}
                name={`Column for ${name}`}
                value={seriesColumns[i] ?? ''}
                options={table.columns
                  .filter((column) => column !== timeColumn)
                  .map((column) => [column, column])}
                onChange={(column) => chooseSeries(i, column)}
              />
            ))}
          </>
        )}
        {!hasInputs && (
          <NumberField
            label="Forecast steps"
            value={forecastSteps}
            onChange={(text) => change({ forecastSteps: text })}
          />
        )}
      </div>
      {kind === 'example' && (
        <NoteText>
          One a time unit (dt = 1), at the example values. Replace them in the network’s time table.
        </NoteText>
      )}
      {hasInputs && (
        <NoteText>
          The forecast is the rows at the end of the data set with the inputs and no series value.
        </NoteText>
      )}
    </TitledSection>
  );
}

interface NumberFieldProps {
  label: string;
  value: string;
  onChange(text: string): void;
}

/**
 * Passes on the text as typed, without a check of its range or even that it is a number.
 */
function NumberField({ label, value, onChange }: NumberFieldProps) {
  return (
    <Field label={label} size="small">
      <NumberTextInput
        inputMode="numeric"
        style={{ width: 96, minWidth: 0 }}
        value={value}
        onText={onChange}
      />
    </Field>
  );
}

interface ChoiceProps {
  label: string;
  /** For a screen reader, where the label alone says too little. */
  name?: string;
  value: string;
  /**
   * The values also serve as React keys, so they must differ within one list.
   */
  options: (readonly [value: string, label: string])[];
  onChange(value: string): void;
}

/** One of a few, chosen from a list. */
export function Choice({ label, name = label, value, options, onChange }: ChoiceProps) {
  // A value that is not among the options shows as blank. The test is against undefined and not
  // for truth, because '' is a real choice: it stands for the row number in the list of time
  // columns.
  return (
    <Field label={label} size="small">
      <Dropdown
        size="small"
        aria-label={name}
        style={{ minWidth: 150 }}
        value={options.find(([own]) => own === value)?.[1] ?? ''}
        selectedOptions={[value]}
        onOptionSelect={(_, { optionValue }) => optionValue !== undefined && onChange(optionValue)}
      >
        {options.map(([own, text]) => (
          <Option key={own} value={own}>
            {text}
          </Option>
        ))}
      </Dropdown>
    </Field>
  );
}
