/*
 * Draws the surface as an SVG grid with one square for each pair of driver categories, coloured by
 * where its mean lies between the lowest and the highest. The layout is worked out from the top
 * down: the size of a cell gives the grid, and the grid and its labels give the places of the
 * titles, the legend and the total height. Cells are stored by column and then row, with the first
 * row at the bottom, while SVG and the hover layer count from the top. The rules for sparse cells
 * and for the hover text stand apart from the drawing and are exported.
 */
import { useId } from 'react';
import { formatSignificant } from '../../../common/document/stateIntervals';
import type { ResponseSurfaceReport } from '../../../common/routes/surfaceReportTypes';
import { type NumberText, numbersInSteps } from '../../kit/charts/axisNumber';
import { GridHoverLayer } from '../../kit/charts/ChartHoverLayers';
import { CHART_FONT, truncateText } from '../../kit/charts/chartText';
import { widestText } from '../../kit/charts/textMeasure';
import { MutedText } from '../../kit/text/MutedText';
import { CELL_BORDER_COLOR, textColorOnRgb } from '../../widgets/charts/chartColors';
import { allMeans, cellMean, isSurface, meanLevel, meanRange, type Surface } from './surfaceReport';
import {
  categoryLabel,
  gridLeft,
  heatMapWidth,
  LABEL_SIZE,
  meanNumber,
  SURFACE_COLOR,
  shortLabels,
  surfaceCellSize,
  tintColour,
} from './surfaceTexts';

const GRID_TOP = 16;
const STEPS = 32;
const TEXT = 'var(--colorNeutralForeground1)';
const HINT = 'var(--colorNeutralForeground3)';

interface ResponseSurfaceHeatMapProps {
  report: ResponseSurfaceReport;
  color?: string;
}

/** The mean of the target in each cell of the drivers' grid, by colour. */
export function ResponseSurfaceHeatMap({ report, color = SURFACE_COLOR }: ResponseSurfaceHeatMapProps) {
  if (!isSurface(report)) return <MutedText>No surface to plot.</MutedText>;
  return <HeatMap report={report} color={color} />;
}

function HeatMap({ report, color }: { report: Surface; color: string }) {
  // Pattern ids hold for the whole document, so two heat maps on one page need different ones.
  const hatching = useId();
  const { x, y, cells } = report;
  const [columns, rows] = [x.categories.length, y.categories.length];
  const side = surfaceCellSize(columns, rows);
  const [gridWidth, gridHeight] = [columns * side, rows * side];
  const foot = GRID_TOP + gridHeight;
  const range = meanRange(report);
  // The leading 0 keeps this finite when there are no cells; a missing cell counts as 0.
  const most = Math.max(0, ...cells.flat().map((cell) => cell?.count ?? 0));
  const left = gridLeft(y);
  const cellText = side >= 44 ? 10.5 : 9;
  // A side of 40 leaves 30 pixels for a number at size 9. Cells narrower than 34 get none.
  const cellNumber = side >= 34 ? numberForCells(report, side - 10, cellText) : undefined;
  const [xLabels, yLabels] = [x, y].map(shortLabels);
  // The slanted labels below the grid need room by their length.
  const titleY = foot + 14 + 4 * Math.max(4, ...xLabels.map(({ length }) => length)) + 16;
  const legendY = titleY + 30;
  const width = heatMapWidth(report);
  const height = legendY + 8 + 24 + 8;
  return (
    <svg
      role="img"
      aria-label="Response surface"
      viewBox={`0 0 ${width} ${height}`}
      width="100%"
      fontFamily={CHART_FONT}
      style={{ display: 'block', maxWidth: width, fontVariantNumeric: 'tabular-nums' }}
    >
      <pattern id={hatching} width={5} height={5} patternUnits="userSpaceOnUse" patternTransform="rotate(45)">
        <rect width={5} height={5} fill="#ffffff" fillOpacity={0.55} />
        <line y2={5} stroke="#9a9a9a" />
      </pattern>
      <rect x={left} y={GRID_TOP} width={gridWidth} height={gridHeight} fill={CELL_BORDER_COLOR} />
      <g fontSize={cellText} textAnchor="middle">
        {x.categories.flatMap((_, i) =>
          y.categories.map((__, j) => {
            const cell = cells[i]?.[j];
            const mean = cellMean(cell);
            // Without a mean the cell is a plain grey, which stays apart from the colour ramp.
            const fill = mean !== undefined && range ? tintColour(color, meanLevel(mean, range)) : '#f4f4f6';
            // Turns the rows over: of 4 rows, `j` = 0 is drawn at 3 sides below the top and `j` =
            // 3 at the top. The hover layer's `titleOf` undoes the same turn, so the two must
            // change together.
            const [cellX, cellY] = [left + i * side, GRID_TOP + (rows - 1 - j) * side];
            // One pixel short, so the rectangle behind the grid shows through as the cell borders.
            const square = { x: cellX, y: cellY, width: side - 1, height: side - 1 };
            return (
              <g key={`${i} ${j}`}>
                <rect {...square} fill={fill} />
                {mean !== undefined && !cell?.exact && isSparse(cell?.count ?? 0, most) && (
                  <rect {...square} fill={`url(#${hatching})`} />
                )}
                {mean !== undefined && cellNumber && (
                  <text
                    x={cellX + side / 2}
                    y={cellY + side / 2}
                    dominantBaseline="central"
                    fill={textColorOnRgb(fill)}
                  >
                    {cellNumber(mean)}
                  </text>
                )}
              </g>
            );
          }),
        )}
      </g>
      <rect
        x={left}
        y={GRID_TOP}
        width={gridWidth}
        height={gridHeight}
        fill="none"
        stroke="var(--colorNeutralStroke1)"
      />
      <g fontSize={LABEL_SIZE} fill={HINT} textAnchor="end">
        {yLabels.map((label, j) => (
          <text key={j} x={left - 8} y={GRID_TOP + (rows - 0.5 - j) * side} dominantBaseline="central">
            {label}
          </text>
        ))}
        {xLabels.map((label, i) => (
          <text key={i} transform={`translate(${left + (i + 0.5) * side} ${foot + 14}) rotate(-35)`}>
            {label}
          </text>
        ))}
      </g>
      <g fontSize={12} fontWeight={600} fill={TEXT} textAnchor="middle">
        <text transform={`translate(16 ${GRID_TOP + gridHeight / 2}) rotate(-90)`}>
          {truncateText(y.name, Math.max(24, Math.floor(gridHeight / 7)))}
        </text>
        <text x={left + gridWidth / 2} y={titleY}>
          {truncateText(x.name, Math.max(24, Math.floor(gridWidth / 7)))}
        </text>
      </g>
      <Legend
        x={left}
        y={legendY}
        width={Math.min(260, gridWidth)}
        title={`mean ${truncateText(report.target?.name ?? 'target', 28)}`}
        ends={range}
        number={meanNumber(report)}
        color={color}
      />
      <GridHoverLayer
        x0={left}
        y0={GRID_TOP}
        rows={rows}
        cols={columns}
        cellW={side}
        cellH={side}
        titleOf={(row, column) => cellTitle(report, column, rows - 1 - row)}
      />
    </svg>
  );
}

/** How the means are written into cells of this width; not at all where they have no room. */
function numberForCells(report: Surface, width: number, size: number): NumberText | undefined {
  const means = allMeans(report);
  // Without any means these are Infinity and -Infinity, so the second way below is not added.
  const [least, greatest] = [Math.min(...means), Math.max(...means)];
  const ways = [meanNumber(report)];
  // A coarser way, by steps of a hundredth of the range: means from 2 to 12 give a step of 0.1.
  // The second argument is the largest size regardless of sign, so means from -30 to 5 give 30.
  if (greatest > least) ways.push(numbersInSteps((greatest - least) / 100, Math.max(-least, greatest)));
  // The widest mean decides for the whole grid, so the cells share one way of writing.
  return ways.find((number) => widestText(means.map(number), size) <= width);
}

/** Too few particles to trust the mean. */
export function isSparse(count: number, most: number): boolean {
  // The limit follows the fullest cell but is at least 3. With 1000 there, 19 is sparse and 20 is
  // not; with 100, the share is only 2, so 3 applies. An empty cell is not sparse.
  return count > 0 && count < Math.max(3, 0.02 * most);
}

/**
 * Also serves cells that are missing, which read as n=0. An exact cell gets a third line, with its
 * probability.
 */
export function cellTitle({ x, y, cells }: Surface, i: number, j: number): string {
  const cell = cells[i]?.[j];
  const place = `${categoryLabel(x, i)} × ${categoryLabel(y, j)}`;
  const mean = `mean ${meanNumber({ cells })(cell?.mean)}`;
  const count = `n=${cell?.count ?? 0}`;
  if (!cell?.exact) return `${place}\n${mean} · ${count}`;
  const { probability } = cell;
  // Tested against undefined, so a probability of 0 is still written as a number.
  const share = probability === undefined ? '—' : formatSignificant(probability, 2);
  return `${place}\n${mean} — exact (closed form)\nP(cell) = ${share} · ${count}`;
}

interface LegendProps {
  x: number;
  y: number;
  width: number;
  title: string;
  ends: readonly [number, number] | undefined;
  number: NumberText;
  color: string;
}

function Legend({ x, y, width, title, ends, number, color }: LegendProps) {
  const top = y + 8;
  // 32 pieces over a width of 260 are 8.125 each. They are drawn half a pixel wider to cover the
  // seams, and dividing by `STEPS - 1` lets the last one reach the full colour.
  const step = width / STEPS;
  return (
    <g fontSize={11} fill={HINT}>
      <text x={x} y={y}>
        {title}
      </text>
      {Array.from({ length: STEPS }, (_, k) => (
        <rect
          key={k}
          x={x + k * step}
          y={top}
          width={step + 0.5}
          height={12}
          fill={tintColour(color, k / (STEPS - 1))}
        />
      ))}
      <rect x={x} y={top} width={width} height={12} fill="none" stroke="var(--colorNeutralStroke1)" />
      <text x={x} y={top + 24}>
        {number(ends?.[0])}
      </text>
      <text x={x + width} y={top + 24} textAnchor="end">
        {number(ends?.[1])}
      </text>
    </g>
  );
}
