/*
 * Draws data as SVG and returns each drawing as a React element, with hover titles laid over all
 * but the histogram. The cross table and the box plots read their columns from the table
 * themselves, while the scatter, the dot strip and the histogram take numbers that are already
 * picked out. Each drawing computes its scale first, then hands the same geometry to its shapes
 * and to its hover layer, so the two must be changed together. A scatter with too many points is
 * passed on to a binned form. Nothing is kept between calls, so a caller that renders often has to
 * hold on to the result itself.
 */
import type { ReactElement, ReactNode } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import { counted } from '../../../common/text/countTexts';
import { GridHoverLayer, PointHoverLayer } from '../../kit/charts/ChartHoverLayers';
import { truncateText } from '../../kit/charts/chartText';
import { formatParameterNumber as figure } from '../../kit/text/displayNumbers';
import { boxSummaries } from './boxSummaries';
import {
  type BoxSummary,
  columnTexts,
  DATA_CHART_WIDTH,
  DATA_VIEW_LIMITS,
  isSeries,
  type Point,
  percentText,
  QUICK_LOOK_WIDTH,
  topCategories,
} from './chartData';

/*
 * Charts of a data table's columns, in the colours of the page.
 */

const BRAND = 'var(--colorBrandStroke1)';
const AXIS = 'var(--colorNeutralStroke1)';
const TEXT = 'var(--colorNeutralForeground1)';
const HINT = 'var(--colorNeutralForeground3)';

/** The column of labels at the left, and how long a label may be. */
const LABELS = 110;
const LABEL_LENGTH = 16;

/**
 * Width and height are units of the viewBox, in which all children give their places. The drawing
 * fills its container but grows no wider than its own width in pixels; in a narrower one
 * everything shrinks together, the text included. The name is what a screen reader gets for the
 * whole picture.
 */
export function Drawing({
  name,
  width,
  height,
  children,
}: {
  name: string;
  width: number;
  height: number;
  children: ReactNode;
}) {
  return (
    <svg
      role="img"
      aria-label={name}
      viewBox={`0 0 ${width} ${height}`}
      width="100%"
      style={{ display: 'block', maxWidth: width, fontSize: 11, fontVariantNumeric: 'tabular-nums' }}
    >
      {children}
    </svg>
  );
}

/**
 * Used as a divisor: where both ends are equal it gives 1 instead of 0. With a range from 5 to 5,
 * the value 5 lands at (5 - 5) / 1 = 0, the start of the axis, and not at NaN.
 */
const span = (from: number, to: number) => to - from || 1;

/** How often the categories of two columns meet. */
export function drawCrosstab(table: DataTable, rowColumn: number, columnColumn: number): ReactElement {
  // The underscore keeps the second name apart from the imported function, which is still being
  // called in this very statement.
  const [rowTexts, columnTexts_] = [columnTexts(table, rowColumn), columnTexts(table, columnColumn)];
  // Either side may get one more label, "other", so there are at most 13 rows and 9 columns.
  const down = topCategories(rowTexts, DATA_VIEW_LIMITS.crosstabRows);
  const across = topCategories(columnTexts_, DATA_VIEW_LIMITS.crosstabColumns);
  // The inner map makes a new array for each row; one shared array would count every hit in all
  // rows.
  const counts = down.labels.map(() => across.labels.map(() => 0));
  rowTexts.forEach((text, i) => {
    // An empty cell has the index -1, so a table row with either text empty is left out of the
    // cells and of the totals alike.
    const [row, column] = [down.index(text), across.index(columnTexts_[i])];
    if (row >= 0 && column >= 0) counts[row][column]++;
  });
  const totals = counts.map((row) => row.reduce((sum, count) => sum + count, 0));
  // A category may have met only empty cells in the other column; its total is then 0 and its
  // share is given as 0 instead of NaN. Counts of 3 and 1 in a row give 0.75 and 0.25.
  const shareOf = (row: number, column: number) => (totals[row] ? counts[row][column] / totals[row] : 0);

  // Room for two lines of headings, the width of the column of totals, and the height of a row.
  const [top, all, cellH] = [34, 56, 28];
  const cols = across.labels.length;
  // The columns share what is left between labels and totals: three get (560 - 110 - 56) / 3,
  // about 131 each. Nine would get 43.8 and are held at 44, which makes the drawing 562 wide; this
  // is why its width is taken from the cells and not from the constant.
  const cellW = Math.max(44, (DATA_CHART_WIDTH - LABELS - all) / Math.max(1, cols));
  const right = LABELS + cols * cellW;
  const [rowName, columnName] = [table.columns[rowColumn], table.columns[columnColumn]];
  // The y of SVG text is its baseline, so 4 is added to make the text look centred: in the first
  // row 34 + 14 + 4 = 52.
  const middle = (row: number) => top + row * cellH + cellH / 2 + 4;
  return (
    <Drawing
      name={`${rowName} by ${columnName}: counts and row %`}
      width={right + all}
      height={top + down.labels.length * cellH + 6}
    >
      <text x={LABELS} y={11} fill={HINT}>
        {columnName} → (each cell: count, % of its row)
      </text>
      {across.labels.map((label, i) => (
        <text key={i} x={LABELS + (i + 0.5) * cellW} y={28} textAnchor="middle" fill={TEXT}>
          {truncateText(label, Math.max(4, Math.floor(cellW / 6.5)))}
        </text>
      ))}
      <text x={right + all / 2} y={28} textAnchor="middle" fill={HINT}>
        all
      </text>
      {down.labels.map((label, row) => (
        <g key={row}>
          <text x={LABELS - 6} y={middle(row)} textAnchor="end" fill={TEXT}>
            {truncateText(label, LABEL_LENGTH)}
          </text>
          {counts[row].map((count, column) => (
            <g key={column}>
              <rect
                x={LABELS + column * cellW + 1}
                y={top + row * cellH + 1}
                width={cellW - 2}
                height={cellH - 2}
                fill="var(--colorBrandBackground)"
                opacity={0.08 + 0.82 * shareOf(row, column)}
              />
              <text
                x={LABELS + (column + 0.5) * cellW}
                y={middle(row)}
                textAnchor="middle"
                fill={shareOf(row, column) > 0.5 ? 'var(--colorNeutralForegroundOnBrand)' : TEXT}
              >
                {count} · {percentText(shareOf(row, column))}
              </text>
            </g>
          ))}
          <text x={right + all / 2} y={middle(row)} textAnchor="middle" fill={HINT}>
            {totals[row]}
          </text>
        </g>
      ))}
      <GridHoverLayer
        {...{ x0: LABELS, y0: top, rows: down.labels.length, cols, cellW, cellH }}
        titleOf={(row, column) =>
          `${rowName} ${down.labels[row]}, ${columnName} ${across.labels[column]}: ${counts[row][column]} rows - ${percentText(shareOf(row, column))} of ${rowName} ${down.labels[row]}`
        }
      />
    </Drawing>
  );
}

/** The spread of a column's numbers in each category of another. */
export function drawBoxPlots(table: DataTable, numberColumn: number, categoryColumn: number): ReactElement {
  // A category without numbers has no box but keeps its row and label. The row index therefore
  // runs over the groups, and the scale over the boxes alone.
  const groups = boxSummaries(table, numberColumn, categoryColumn);
  const boxes = groups.flatMap(({ box }) => box ?? []);
  // The axis spans the whiskers, not all values, so a far outlier does not squeeze the boxes; it
  // is only told of in the hover title. Without any box these are Infinity and -Infinity, which is
  // why the axis and its figures are drawn only if there is a box.
  const low = Math.min(...boxes.map((box) => box.low));
  const high = Math.max(...boxes.map((box) => box.high));
  const [numberName, categoryName] = [table.columns[numberColumn], table.columns[categoryColumn]];
  const [top, figures, rowHeight] = [8, 190, 24];
  // 560 - 110 - 190 leaves 260 for the boxes; the 190 hold the figures at the right.
  const plot = DATA_CHART_WIDTH - LABELS - figures;
  // From a value to its place: with whiskers from 1 to 4 in all, 1 is at 110, 2.5 at 240 and 4 at
  // 370.
  const x = (value: number) => LABELS + ((value - low) / span(low, high)) * plot;
  const foot = top + groups.length * rowHeight;
  return (
    <Drawing name={`${numberName} by ${categoryName}`} width={DATA_CHART_WIDTH} height={foot + 22}>
      {groups.map(({ label, box }, i) => {
        // The middle of the row, to which the box, its label and its figures are all aligned.
        const y = top + (i + 0.5) * rowHeight;
        return (
          <g key={i}>
            <text x={LABELS - 8} y={y + 4} textAnchor="end" fill={TEXT}>
              {truncateText(label, LABEL_LENGTH)}
            </text>
            {box && <Box box={box} x={x} y={y} />}
            {box && (
              <text x={LABELS + plot + 10} y={y + 4} fill={HINT} fontSize={10}>
                n {box.count} · mean {figure(box.mean)} · median {figure(box.median)}
              </text>
            )}
          </g>
        );
      })}
      {boxes.length > 0 && (
        <>
          <line x1={LABELS} x2={LABELS + plot} y1={foot} y2={foot} stroke={AXIS} />
          <text x={LABELS} y={foot + 14} fill={HINT}>
            {figure(low)}
          </text>
          <text x={LABELS + plot} y={foot + 14} textAnchor="end" fill={HINT}>
            {figure(high)}
          </text>
        </>
      )}
      <text x={LABELS + plot / 2} y={foot + 14} textAnchor="middle" fill={TEXT}>
        {numberName}
      </text>
      <GridHoverLayer
        {...{ x0: 0, y0: top, rows: groups.length, cols: 1, cellW: DATA_CHART_WIDTH, cellH: rowHeight }}
        titleOf={(row) => `${categoryName} ${groups[row].label}: ${boxText(numberName, groups[row].box)}`}
      />
    </Drawing>
  );
}

/**
 * The scale comes in as a function, so that the boxes of all rows can be compared on one axis.
 * Later shapes cover earlier ones: the box lies on the whisker line, and the median and the dot of
 * the mean lie on the box. A box whose quartiles are equal is still drawn 1 wide.
 */
function Box({ box, x, y }: { box: BoxSummary; x(value: number): number; y: number }) {
  const { low, high, q1, q3, median, mean } = box;
  return (
    <g stroke={BRAND}>
      <line x1={x(low)} x2={x(high)} y1={y} y2={y} />
      {[low, high].map((end, i) => (
        <line key={i} x1={x(end)} x2={x(end)} y1={y - 4} y2={y + 4} />
      ))}
      <rect
        x={x(q1)}
        y={y - 7}
        width={Math.max(1, x(q3) - x(q1))}
        height={14}
        fill={BRAND}
        fillOpacity={0.35}
      />
      <line x1={x(median)} x2={x(median)} y1={y - 7} y2={y + 7} strokeWidth={2.5} />
      <circle cx={x(mean)} cy={y} r={2.5} fill={TEXT} stroke="none" />
    </g>
  );
}

/**
 * The range here is that of all values and can go past the drawn whiskers. For 1, 2, 3, 4 and 100
 * the whiskers end at 1 and 4, while the range is 1 to 100 with 1 value beyond.
 */
function boxText(name: string, box: BoxSummary | undefined) {
  if (!box) return `no ${name} values`;
  const { count, mean, median, q1, q3, min, max, beyond } = box;
  const text = `${name} n ${count}, mean ${figure(mean)}, median ${figure(median)}, quartiles ${figure(q1)} to ${figure(q3)}, range ${figure(min)} to ${figure(max)}`;
  return beyond ? `${text} (${beyond} beyond the whiskers, at 1.5 times the interquartile range)` : text;
}

/**
 * Smallest and largest values in the units of the data, where y1 is the upper end.
 */
interface Bounds {
  x0: number;
  x1: number;
  y0: number;
  y1: number;
}

/**
 * Goes through the points in a loop, since spreading a very long list into Math.min can exceed the
 * number of arguments an engine takes. There must be at least one point, or the bounds stay
 * infinite.
 */
function boundsOf(points: readonly Point[]): Bounds {
  const bounds = { x0: Infinity, x1: -Infinity, y0: Infinity, y1: -Infinity };
  for (const [x, y] of points) {
    bounds.x0 = Math.min(bounds.x0, x);
    bounds.x1 = Math.max(bounds.x1, x);
    bounds.y0 = Math.min(bounds.y0, y);
    bounds.y1 = Math.max(bounds.y1, y);
  }
  return bounds;
}

/**
 * Edges in units of the drawing, where y grows downwards: top is the smaller number, and the
 * largest y of the data belongs there.
 */
interface PlotArea {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/**
 * Only the ends of both axes get a figure. The smallest y stands at the bottom and the largest at
 * the top, which the places of the points must match.
 */
function Axes({ area: { left, right, top, bottom }, bounds }: { area: PlotArea; bounds: Bounds }) {
  const { x0, x1, y0, y1 } = bounds;
  return (
    <>
      <path d={`M${left} ${top}V${bottom}H${right}`} fill="none" stroke={AXIS} />
      <g fill={HINT}>
        <text x={left} y={bottom + 14}>
          {figure(x0)}
        </text>
        <text x={right} y={bottom + 14} textAnchor="end">
          {figure(x1)}
        </text>
        <text x={left - 4} y={bottom} textAnchor="end">
          {figure(y0)}
        </text>
        <text x={left - 4} y={top + 8} textAnchor="end">
          {figure(y1)}
        </text>
      </g>
    </>
  );
}

/**
 * A cell is then about 6.3 wide and 3.1 high in the area used below.
 */
const BIN_COLUMNS = 80;
const BIN_ROWS = 24;

/** Many points as counts: the darker a cell, the more points in it. */
function drawBinnedScatter(
  points: readonly Point[],
  bounds: Bounds,
  xName: string,
  yName: string,
  series: boolean,
): ReactElement {
  const { x0, x1, y0, y1 } = bounds;
  const { height } = DATA_VIEW_LIMITS;
  // Wider than the area of the plain scatter, and starting lower to leave a line for the caption.
  const area = { left: 46, right: DATA_CHART_WIDTH - 12, top: 18, bottom: height - 28 };
  const cellW = (area.right - area.left) / BIN_COLUMNS;
  const cellH = (area.bottom - area.top) / BIN_ROWS;
  // One flat list, row after row: the cell at row 2 and column 5 is number 2 * 80 + 5 = 165. The
  // drawing and the hover titles turn this number back the same way.
  const counts = new Uint32Array(BIN_COLUMNS * BIN_ROWS);
  const columns = Array.from({ length: BIN_COLUMNS }, () => ({ sum: 0, count: 0 }));
  for (const [x, y] of points) {
    // The largest x would fall into column 80, one past the last, so it is put into column 79.
    // Between 0 and 100, an x of 50 goes to column 40.
    const column = Math.min(BIN_COLUMNS - 1, Math.floor(((x - x0) / span(x0, x1)) * BIN_COLUMNS));
    // Rows count from the top, hence from the largest y; the smallest y is held in the last row in
    // the same manner.
    const row = Math.min(BIN_ROWS - 1, Math.floor(((y1 - y) / span(y0, y1)) * BIN_ROWS));
    counts[row * BIN_COLUMNS + column]++;
    columns[column].sum += y;
    columns[column].count++;
  }
  // The fullest cell gets full colour. The square root lifts thin cells: next to a cell of 100, a
  // single point gets 0.15 + 0.85 * 0.1 = 0.235, where a plain share would give about 0.16.
  const most = counts.reduce((largest, count) => Math.max(largest, count), 1);
  // The mean y of each column of cells, placed at the column's middle, for the line through a
  // series. Columns without points are skipped, so the line runs straight across the gap.
  const means = columns.flatMap(({ sum, count }, i) =>
    count
      ? [
          `${area.left + (i + 0.5) * cellW},${area.top + ((y1 - sum / count) / span(y0, y1)) * (area.bottom - area.top)}`,
        ]
      : [],
  );
  // Turns a share of the way between two bounds back into a value, to name the edges of a cell.
  const at = (from: number, to: number, share: number) => figure(from + share * (to - from));
  return (
    <Drawing
      name={`${yName} ${series ? 'over' : 'against'} ${xName}, binned`}
      width={DATA_CHART_WIDTH}
      height={height}
    >
      <text x={area.left} y={11} fill={HINT}>
        {points.length.toLocaleString('en-GB')} points, binned: the darker a cell, the more points in it
      </text>
      {[...counts].flatMap((count, i) =>
        count
          ? [
              <rect
                key={i}
                x={area.left + (i % BIN_COLUMNS) * cellW}
                y={area.top + Math.floor(i / BIN_COLUMNS) * cellH}
                width={cellW}
                height={cellH}
                fill={BRAND}
                opacity={0.15 + 0.85 * Math.sqrt(count / most)}
              />,
            ]
          : [],
      )}
      {series && <polyline points={means.join(' ')} fill="none" stroke={TEXT} />}
      <Axes area={area} bounds={bounds} />
      <GridHoverLayer
        {...{ x0: area.left, y0: area.top, rows: BIN_ROWS, cols: BIN_COLUMNS, cellW, cellH }}
        titleOf={(row, column) => {
          const xs = [column, column + 1].map((i) => at(x0, x1, i / BIN_COLUMNS)).join(' to ');
          // Shares are counted down from the largest y, so the lower edge of a row is row + 1 and
          // comes first. With y from 0 to 24, the top row reads 23 to 24.
          const ys = [row + 1, row].map((i) => at(y1, y0, i / BIN_ROWS)).join(' to ');
          return `${xName} ${xs}, ${yName} ${ys}: ${counted(counts[row * BIN_COLUMNS + column], 'point')}`;
        }}
      />
    </Drawing>
  );
}

/**
 * Shared by the plain scatter, the dot strip and the histogram. The space at the left is for the
 * figures of the y axis, the 28 below for those under the line.
 */
const QUICK_AREA = { left: 46, right: QUICK_LOOK_WIDTH - 12, top: 10, bottom: DATA_VIEW_LIMITS.height - 28 };

/** Two columns of numbers as points; those that follow one another are joined. */
export function drawScatter(points: readonly Point[], xName: string, yName: string): ReactElement {
  // Asks for x values that strictly increase in the order given. The points are not sorted here,
  // so one repeated or earlier x makes them a cloud without a line.
  const series = isSeries(points);
  const bounds = boundsOf(points);
  const { x0, x1, y0, y1 } = bounds;
  // Exactly at the limit each point is still drawn; one more and they are counted in cells.
  if (points.length > DATA_VIEW_LIMITS.points) return drawBinnedScatter(points, bounds, xName, yName, series);
  const { left, right, top, bottom } = QUICK_AREA;
  // Kept in the order of the points, since the hover layer answers with an index that is looked up
  // in them.
  const places = points.map(([x, y]) => ({
    x: left + ((x - x0) / span(x0, x1)) * (right - left),
    y: bottom - ((y - y0) / span(y0, y1)) * (bottom - top),
  }));
  return (
    <Drawing
      name={`${yName} ${series ? 'over' : 'against'} ${xName}`}
      width={QUICK_LOOK_WIDTH}
      height={DATA_VIEW_LIMITS.height}
    >
      <Axes area={QUICK_AREA} bounds={bounds} />
      {series && (
        <polyline
          points={places.map(({ x, y }) => `${x},${y}`).join(' ')}
          fill="none"
          stroke={BRAND}
          strokeWidth={1.5}
        />
      )}
      {places.map(({ x, y }, i) => (
        <circle key={i} cx={x} cy={y} r={series ? 1.8 : 2.5} fill={BRAND} fillOpacity={series ? 1 : 0.6} />
      ))}
      <PointHoverLayer
        {...{ x0: left, y0: top, w: right - left, h: bottom - top, points: places }}
        titleOf={(i) => `${xName} ${figure(points[i][0])}, ${yName} ${figure(points[i][1])}`}
      />
    </Drawing>
  );
}

/**
 * The dots are 8 across, so stacked ones stay 2 apart.
 */
const DOT_STEP = 10;

/** A few numbers, each as a dot. */
export function drawDotStrip(values: readonly number[], name: string): ReactElement {
  // A sorted copy: the caller's list stays as it is. Dots and hover titles both go by its order.
  // At least one value is needed, as the ends are read from it.
  const sorted = values.toSorted((a, b) => a - b);
  const [min, max] = [sorted[0], sorted.at(-1)!];
  const { left, right, bottom, top } = QUICK_AREA;
  // Equal values stand next to each other once sorted, so the distance to the first of them is the
  // height in the stack: of 2, 5, 5 the last has 2 - 1 = 1 and sits one step up. If all values are
  // equal, they stack in the middle.
  const places = sorted.map((value, i) => ({
    x: max > min ? left + ((value - min) / (max - min)) * (right - left) : (left + right) / 2,
    y: bottom - 8 - (i - sorted.indexOf(value)) * DOT_STEP,
  }));
  return (
    <Drawing
      name={`Dot strip of ${name}: ${counted(values.length, 'value')}`}
      width={QUICK_LOOK_WIDTH}
      height={DATA_VIEW_LIMITS.height}
    >
      <Ends min={min} max={max} />
      {places.map(({ x, y }, i) => (
        <circle key={i} cx={x} cy={y} r={4} fill={BRAND} />
      ))}
      <PointHoverLayer
        {...{ x0: left - 8, y0: top, w: right - left + 16, h: bottom - top, points: places }}
        titleOf={(i) => `${name} ${figure(sorted[i])}`}
      />
    </Drawing>
  );
}

/**
 * The line of values without a y axis. If both ends are equal, the figure is printed once.
 */
function Ends({ min, max }: { min: number; max: number }) {
  const { left, right, bottom } = QUICK_AREA;
  return (
    <>
      <line x1={left} x2={right} y1={bottom} y2={bottom} stroke={AXIS} />
      <text x={left} y={bottom + 14} fill={HINT}>
        {figure(min)}
      </text>
      {max > min && (
        <text x={right} y={bottom + 14} textAnchor="end" fill={HINT}>
          {figure(max)}
        </text>
      )}
    </>
  );
}

/**
 * Min and max must enclose the values, or a value would be counted outside the bins. The largest
 * value is put into the last bin instead of one past it, and if all are equal the first bin takes
 * them.
 */
function histogramCounts(values: readonly number[], min: number, max: number): number[] {
  // The square root of the number of values, held between 6 and 30: 100 values give 10 bins, 20
  // give 6, and from 900 on there are 30.
  const bins = new Array<number>(Math.min(30, Math.max(6, Math.round(Math.sqrt(values.length))))).fill(0);
  for (const value of values)
    bins[
      max > min ? Math.min(bins.length - 1, Math.floor(((value - min) / (max - min)) * bins.length)) : 0
    ]++;
  return bins;
}

/**
 * The heights are relative to the fullest bin, whose count is the figure at the upper left. The
 * ends are given by the caller and are not worked out from the values.
 */
export function drawHistogram(
  values: readonly number[],
  min: number,
  max: number,
  name: string,
): ReactElement {
  const counts = histogramCounts(values, min, max);
  // At least 1, so that without values the bars have no height instead of NaN.
  const most = Math.max(1, ...counts);
  const { left, right, top, bottom } = QUICK_AREA;
  const width = (right - left) / counts.length;
  return (
    <Drawing name={`Histogram of ${name}`} width={QUICK_LOOK_WIDTH} height={DATA_VIEW_LIMITS.height}>
      {counts.map((count, i) => {
        // Bars grow up from the axis, so y is the bottom less this height; each is drawn 1
        // narrower than its bin to leave a gap.
        const height = (count / most) * (bottom - top);
        return (
          <rect
            key={i}
            x={left + i * width}
            y={bottom - height}
            width={width - 1}
            height={height}
            fill={BRAND}
          />
        );
      })}
      <Ends min={min} max={max} />
      <text x={left - 4} y={top + 8} textAnchor="end" fill={HINT}>
        {most.toLocaleString('en-GB')}
      </text>
    </Drawing>
  );
}
