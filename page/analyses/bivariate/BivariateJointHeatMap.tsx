/*
 * Draws a joint probability table as a grid of coloured, numbered cells, the states of x as
 * columns and those of y as rows. jointLayout measures the labels and titles first and fixes the
 * size of the picture; the component then places everything from those numbers. A hover layer over
 * the grid uses the same cell size and the same shareOf, so the tooltip and the printed figure of
 * a cell agree.
 */
import type { BivariateReportOf } from '../../../common/routes/pairReportTypes';
import { axisNumber } from '../../kit/charts/axisNumber';
import { GridHoverLayer } from '../../kit/charts/ChartHoverLayers';
import { CHART_FONT, truncateText, wrapTwoLines } from '../../kit/charts/chartText';
import { textWidth } from '../../kit/charts/textMeasure';
import { MutedText } from '../../kit/text/MutedText';
import { CELL_BORDER_COLOR, mixColor, SEQUENTIAL_SCALE } from '../../widgets/charts/chartColors';

/**
 * The two fonts measure the texts, so they must match the sizes and weight set on the drawn labels
 * and titles; otherwise the margins come out too small or too large.
 */
const LABEL_FONT = `11px ${CHART_FONT}`;
const TITLE_FONT = `600 12px ${CHART_FONT}`;
const LINE = 15;
/** Of a text that stands at 45 degrees. */
const SLANT = Math.SQRT1_2;

/** The joint probabilities of two nodes with states. */
export function BivariateJointHeatMap({ report }: { report: BivariateReportOf<'heatmap'> }) {
  const { x, y, xStates = [], yStates = [], joint, exact } = report;
  // Must stay before jointLayout, which gets the report itself and reads the lengths of both lists
  // without a default.
  if (!xStates.length || !yStates.length) return <MutedText>No joint table to plot.</MutedText>;
  // The table is stored by x state first, then by y state, so the column comes before the row. A
  // missing cell counts as 0.
  const shareOf = (row: number, column: number) => joint?.[column]?.[row] ?? 0;
  // Colours are relative to the largest cell, not to 1, so that a large table with small shares
  // still shows contrast. The floor of 1e-9 avoids dividing by zero when the table is missing or
  // holds nothing but zeros.
  const largest = Math.max(1e-9, ...(joint ?? []).flat());
  const layout = jointLayout(report);
  const { side, left, top, gridWidth, gridHeight, xTitle, yTitle } = layout;
  return (
    <svg
      role="img"
      aria-label="Bivariate joint heatmap"
      viewBox={`0 0 ${layout.width} ${layout.height}`}
      width="100%"
      fontFamily={CHART_FONT}
      style={{ display: 'block', maxWidth: layout.width, fontVariantNumeric: 'tabular-nums' }}
    >
      <rect
        x={left - 1}
        y={top - 1}
        width={gridWidth + 1}
        height={gridHeight + 1}
        rx={4}
        fill={CELL_BORDER_COLOR}
      />
      <g fontSize={11} fill="var(--colorNeutralForeground2)">
        {xStates.map((state, i) => (
          <text key={state} transform={`translate(${left + (i + 0.5) * side} ${top - 6}) rotate(-45)`}>
            <title>{state}</title>
            {truncateText(state, 24)}
          </text>
        ))}
        {yStates.map((state, i) => (
          <text
            key={state}
            x={left - 8}
            y={top + (i + 0.5) * side}
            textAnchor="end"
            dominantBaseline="central"
          >
            <title>{state}</title>
            {truncateText(state, 24)}
          </text>
        ))}
      </g>
      <g fontSize={side === 46 ? 11 : 9.5} textAnchor="middle">
        {yStates.flatMap((_, row) =>
          xStates.map((__, column) => {
            const share = shareOf(row, column);
            // Cells are drawn one pixel smaller than their step, and the rectangle behind them
            // shows through the gaps as grid lines.
            const [cellX, cellY] = [left + column * side, top + row * side];
            return (
              <g key={`${row} ${column}`}>
                <rect
                  x={cellX}
                  y={cellY}
                  width={side - 1}
                  height={side - 1}
                  fill={mixColor(SEQUENTIAL_SCALE.low, SEQUENTIAL_SCALE.high, share / largest)}
                />
                <text
                  x={cellX + side / 2}
                  y={cellY + side / 2}
                  dominantBaseline="central"
                  fill={share / largest < 0.55 ? '#242424' : '#ffffff'}
                >
                  {axisNumber(share)}
                </text>
              </g>
            );
          }),
        )}
      </g>
      <g fontSize={12} fontWeight={600} fill="var(--colorNeutralForeground1)" textAnchor="middle">
        {xTitle.map((line, i) => (
          <text key={line} x={left + gridWidth / 2} y={top + gridHeight + 12 + i * LINE}>
            {line}
          </text>
        ))}
        {yTitle.map((line, i) => (
          <text key={line} transform={`translate(${12 + i * LINE} ${top + gridHeight / 2}) rotate(-90)`}>
            {line}
          </text>
        ))}
      </g>
      <GridHoverLayer
        x0={left}
        y0={top}
        rows={yStates.length}
        cols={xStates.length}
        cellW={side}
        cellH={side}
        titleOf={(row, column) =>
          `P(${x.name} = ${xStates[column]}, ${y.name} = ${yStates[row]}) = ${axisNumber(shareOf(row, column))}${exact ? ' — exact (closed form)' : ''}`
        }
      />
    </svg>
  );
}

/** Room for the slanted labels above, the labels at the left and titles of up to two lines. */
export function jointLayout({
  x,
  y,
  xStates,
  yStates,
}: Pick<BivariateReportOf<'heatmap'>, 'x' | 'y' | 'xStates' | 'yStates'>) {
  // Ten states on the longer side still get cells of 46, eleven get 34. The drawing tests for 46
  // to choose the font size of the figures, so both places must change together.
  const side = Math.max(xStates.length, yStates.length) > 10 ? 34 : 46;
  const [gridWidth, gridHeight] = [side * xStates.length, side * yStates.length];
  const widest = (texts: readonly string[], font: string) =>
    Math.max(0, ...texts.map((text) => textWidth(text, font)));
  const [widestX, widestY] = [xStates, yStates].map((states) =>
    widest(
      states.map((state) => truncateText(state, 24)),
      LABEL_FONT,
    ),
  );
  // A title wraps at the length of the grid but gets at least 200 pixels, so that a grid of two or
  // three states doesn't break it needlessly.
  const xTitle = wrapTwoLines(x.name, Math.max(200, gridWidth), TITLE_FONT);
  const yTitle = wrapTwoLines(y.name, Math.max(200, gridHeight), TITLE_FONT);
  // From the right: a gap of 8, the widest label, a gap of 8 and the lines of the turned title. A
  // label of 60 and one title line give 60 + 8 + 15 + 8 = 91.
  const left = Math.ceil(widestY + 8 + LINE * yTitle.length + 8);
  // A text at 45 degrees rises by about 0.71 of its length: a label of 100 needs 70.7 + 16,
  // rounded up to 87.
  const top = Math.ceil(SLANT * widestX + 16);
  const lastColumn = left + gridWidth - side / 2;
  // The slanted label of the last column or a long title can reach further than the grid, so the
  // furthest of the three sets the width. With left 91, three columns of 46 and labels of 100, the
  // grid needs 241 but the last label 206 + 70.7 + 8, so the width is 285. The widest x label is
  // taken even if it stands in another column, which can leave spare room.
  return {
    side,
    left,
    top,
    gridWidth,
    gridHeight,
    xTitle,
    yTitle,
    width: Math.ceil(
      Math.max(
        left + gridWidth + 12,
        lastColumn + SLANT * widestX + 8,
        left + gridWidth / 2 + widest(xTitle, TITLE_FONT) / 2 + 8,
      ),
    ),
    height: Math.ceil(
      Math.max(
        top + gridHeight + LINE * xTitle.length + 8,
        top + gridHeight / 2 + widest(yTitle, TITLE_FONT) / 2 + 8,
      ),
    ),
  };
}
