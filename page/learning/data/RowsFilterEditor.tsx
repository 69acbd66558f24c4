/*
 * Renders the controls that choose which rows of a data table are read: a three-way choice and,
 * once a filter is on, a column and the values to match. The component holds no choice itself:
 * mode, column and values are derived from `rows` at each render, and every edit leaves through
 * `onRows` as a complete new filter, so the parent must pass the result back for the controls to
 * move. While a filter is set, a closing text gives its problem or else the number of rows it
 * reads.
 */
import { Dropdown, makeStyles, Option } from '@fluentui/react-components';
import type { DataTable, RowsFilter } from '../../../common/document/documentTypes';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { columnFacts } from '../../model/dataTables/columnTypes';
import { filterRows, rowsFilterProblem } from '../../model/dataTables/dataTables';

const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px', fontSize: '12px' },
  column: { minWidth: '120px' },
  values: { minWidth: '180px', maxWidth: '320px' },
});

/**
 * The keys `only` and `leaveOut` are also the property names of a `RowsFilter`, because `change`
 * writes the values under the mode's key.
 */
const MODES = [
  ['all', 'All rows'],
  ['only', 'Only where'],
  ['leaveOut', 'Leave out where'],
] as const;

type Mode = (typeof MODES)[number][0];

interface RowsFilterEditorProps {
  table: DataTable;
  rows: RowsFilter | undefined;
  onRows(rows: RowsFilter | undefined): void;
}

/** Which rows of the data table are read. */
export function RowsFilterEditor({ table, rows, onRows }: RowsFilterEditorProps) {
  const styles = useStyles();
  // An empty list is truthy, so a filter just switched on, with no value chosen yet, still shows
  // its mode.
  const mode: Mode = rows?.only ? 'only' : rows?.leaveOut ? 'leaveOut' : 'all';
  const column = rows?.column ?? table.columns[0] ?? '';
  const chosen = rows?.only ?? rows?.leaveOut ?? [];
  // `change('only', 'plant', ['1'])` sends `{ column: 'plant', only: ['1'] }`, so a filter never
  // carries both lists. Switching between the two filter modes keeps the column and values, while
  // "All rows" sends undefined and forgets them.
  const change = (next: Mode, name: string, values: string[]) =>
    onRows(next === 'all' ? undefined : { column: name, [next]: values });
  const position = table.columns.indexOf(column);
  // A filter may name a column that the table does not have; its position is then -1 and nothing
  // is offered.
  const values = mode === 'all' || position < 0 ? [] : columnFacts(table.rows, position).present;
  return (
    <div className={styles.row}>
      <AppTooltip
        content="The rows this analysis reads: all of them, or a filter of the data set by one column - the data set itself, and what else reads it, keep every row."
        relationship="description"
      >
        <span>Rows</span>
      </AppTooltip>
      <SegmentedChoice
        ariaLabel="Rows"
        value={mode}
        options={MODES}
        onChange={(next) => change(next, column, chosen)}
      />
      {mode !== 'all' && (
        <>
          <Dropdown
            size="small"
            className={styles.column}
            aria-label="Filter column"
            value={column}
            selectedOptions={[column]}
            onOptionSelect={(_, { optionValue = '' }) =>
              optionValue !== column && change(mode, optionValue, [])
            }
          >
            {table.columns.map((name) => (
              <Option key={name} value={name}>
                {name}
              </Option>
            ))}
          </Dropdown>
          is
          <Dropdown
            size="small"
            multiselect
            className={styles.values}
            aria-label="Filter values"
            placeholder="choose values"
            value={chosen.join(', ')}
            selectedOptions={chosen}
            onOptionSelect={(_, { selectedOptions }) => change(mode, column, selectedOptions)}
          >
            {values.map((value) => (
              <Option key={value} value={value}>
                {value}
              </Option>
            ))}
          </Dropdown>
        </>
      )}
      {rows && (
        <span>
          {rowsFilterProblem(table, rows) ??
            `Reads ${filterRows(table, rows).rows.length} of ${table.rows.length} rows.`}
        </span>
      )}
    </div>
  );
}
