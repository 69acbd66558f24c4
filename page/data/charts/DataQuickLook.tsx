/*
 * Lets the reader choose one or two columns of a table and draws them in the form that suits their
 * kinds. The table is first deferred, then the choice is held as two column positions, checked
 * against the current columns at each render and handed to a function that picks the chart. That
 * function answers with a chart, which gets an image menu, with counts of levels, which are shown
 * as a list of bars, or with nothing, which shows a short notice.
 */
import { Dropdown, makeStyles, Option } from '@fluentui/react-components';
import { type ReactElement, useDeferredValue, useMemo, useState } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { TruncationTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import type { ColumnSummary } from '../../model/dataTables/columnSummaries';
import {
  columnKind,
  columnNumbers,
  columnSummary,
  DATA_VIEW_LIMITS,
  type Point,
  QUICK_LOOK_WIDTH,
  timeValueColumns,
} from './chartData';
import { drawBoxPlots, drawCrosstab, drawDotStrip, drawHistogram, drawScatter } from './DataCharts';

const useStyles = makeStyles({
  look: { display: 'flex', flexDirection: 'column', gap: '8px', maxWidth: '560px' },
  head: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
  title: { fontWeight: 600 },
  field: { minWidth: '140px', maxWidth: '220px' },
  counts: {
    display: 'grid',
    gridTemplateColumns: 'minmax(60px, 140px) 1fr auto',
    alignItems: 'center',
    gap: '4px 8px',
    maxWidth: `${QUICK_LOOK_WIDTH}px`,
    fontVariantNumeric: 'tabular-nums',
  },
  level: { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  bar: { height: '12px', minWidth: '2px', borderRadius: '3px', background: 'var(--colorBrandStroke1)' },
});

/**
 * Below every column position, and the same -1 that the search for the first columns gives for
 * none. Looking up a column name with it gives undefined, which the labels below replace by a
 * text.
 */
const NOTHING = -1;

/** One or two columns of a data table, drawn as what they hold asks for. */
export function DataQuickLook({ table }: { table: DataTable }) {
  // Long columns take a while to go through: the cells are shown before them.
  const shown = useDeferredValue<DataTable | null>(table, null);
  // Null in the first render, so nothing is drawn until the deferred one. The part below is
  // mounted only with a real table, which its initial choice depends on.
  return shown && <ShownColumns table={shown} />;
}

function ShownColumns({ table }: { table: DataTable }) {
  const styles = useStyles();
  // Runs once, so later edits of the table do not move the reader's choice. A time column at 1 and
  // a value column at 3 start as [1, 3]; a value column at 1 alone as [1, -1]; neither as [0, -1].
  const [start] = useState(() => {
    const { time, value } = timeValueColumns(table);
    return time >= 0 && value >= 0 ? [time, value] : [Math.max(0, value), NOTHING];
  });
  const [chosen, setChosen] = useState(start);
  // A column may have been deleted since.
  const [column, against] = chosen.map((place) => (place < table.columns.length ? place : NOTHING));
  // A first column that is gone falls back to column 0. The two positions are listed one by one
  // because the array around them is new at each render and would defeat the memo.
  const drawing = useMemo(() => drawColumns(table, Math.max(0, column), against), [table, column, against]);
  const name = table.columns[Math.max(0, column)];
  // Options carry the position and not the name, so columns of the same name stay apart. Option
  // values are strings and are turned back into numbers when one is selected.
  const options = table.columns.map((label, i) => (
    <Option key={i} value={String(i)} text={label}>
      {label}
    </Option>
  ));
  return (
    <section className={styles.look} aria-label="Quick look">
      <div className={styles.head}>
        <span className={styles.title}>Quick look</span>
        <Dropdown
          size="small"
          className={styles.field}
          aria-label="Column"
          value={name ?? ''}
          selectedOptions={[String(Math.max(0, column))]}
          onOptionSelect={(_, { optionValue }) => setChosen([Number(optionValue), against])}
        >
          {options}
        </Dropdown>
        against
        <Dropdown
          size="small"
          className={styles.field}
          aria-label="Against"
          value={table.columns[against] ?? '(nothing: a histogram)'}
          selectedOptions={[String(against)]}
          onOptionSelect={(_, { optionValue }) => setChosen([column, Number(optionValue)])}
        >
          <Option value={String(NOTHING)}>(nothing: a histogram)</Option>
          {options}
        </Dropdown>
      </div>
      {drawing?.counts && <LevelCounts levels={drawing.counts} />}
      {drawing?.chart && (
        <ChartImageMenu
          maxWidth={QUICK_LOOK_WIDTH}
          baseName={`${table.name} - ${name}${against < 0 ? '' : ` against ${table.columns[against]}`}`}
        >
          {drawing.chart}
        </ChartImageMenu>
      )}
      {!drawing && <MutedText>Nothing to draw for this choice.</MutedText>}
    </section>
  );
}

type Levels = Extract<ColumnSummary, { kind: 'category' }>['levels'];

/**
 * Expects a to be a position from 0 on, while any negative b means that there is no second column.
 * The order of the tests matters: pairs are settled first, and what is left over is drawn as
 * column a alone.
 */
function drawColumns(
  table: DataTable,
  a: number,
  b: number,
): { chart?: ReactElement; counts?: Levels } | undefined {
  if (!table.columns.length) return undefined;
  const kindA = columnKind(table, a);
  const kindB = b < 0 ? undefined : columnKind(table, b);
  const [nameA, nameB] = [table.columns[a], table.columns[b]];
  if (kindA === 'category' && kindB === 'category') return { chart: drawCrosstab(table, a, b) };
  if (kindA === 'number' && kindB === 'category') return { chart: drawBoxPlots(table, a, b) };
  // The box plots take the numbers first and the categories second, so the columns change places
  // here.
  if (kindA === 'category' && kindB === 'number') return { chart: drawBoxPlots(table, b, a) };
  // The second column may also be empty here. Its numbers are then all NaN, no point is left, and
  // there is nothing to draw.
  if (kindB !== undefined && kindA === 'number') {
    const ys = columnNumbers(table, b);
    // Row i of one column belongs to row i of the other, so pairs are made before rows with a
    // missing number are dropped. The order of rows is kept, as it decides whether the points are
    // joined.
    const points = columnNumbers(table, a)
      .map((x, i): Point => [x, ys[i]])
      .filter((point) => point.every(Number.isFinite));
    return points.length ? { chart: drawScatter(points, nameA, nameB) } : undefined;
  }
  // Reached without a second column, and also where a category or an empty column is set against
  // an empty one, or an empty one against anything.
  const summary = columnSummary(table, a);
  if (summary.kind === 'number') {
    // Cells without a number are NaN and would spoil the scale. Ten numbers are still drawn as
    // dots, eleven as a histogram.
    const values = columnNumbers(table, a).filter(Number.isFinite);
    return {
      chart:
        values.length <= DATA_VIEW_LIMITS.dots
          ? drawDotStrip(values, nameA)
          : drawHistogram(values, summary.min, summary.max, nameA),
    };
  }
  return summary.kind === 'category'
    ? { counts: summary.levels.slice(0, DATA_VIEW_LIMITS.levels) }
    : undefined;
}

/**
 * Each level gives three elements in a row, which fill the three columns of the grid; one more or
 * less would shift all that follow.
 */
function LevelCounts({ levels }: { levels: Levels }) {
  const styles = useStyles();
  // The first level sets the full width, so the list must not be empty and must begin with the
  // most frequent: 40 and 10 give bars of 100% and 25%.
  const [{ n: most }] = levels;
  return (
    <div className={styles.counts}>
      {levels.flatMap(({ label, n }) => [
        <TruncationTooltip key={label} content={label}>
          <span className={styles.level}>{label}</span>
        </TruncationTooltip>,
        <span key={`${label} bar`} className={styles.bar} style={{ width: `${(n / most) * 100}%` }} />,
        <span key={`${label} n`}>{n.toLocaleString('en-GB')}</span>,
      ])}
    </div>
  );
}
