/*
 * Draws one panel of the scatter-plot matrix inside a parent SVG, from the points, flagged points
 * and optional grid that scatterPanel works out. With a grid, shaded cells carry the counts and
 * hovering works by cell; without one, hovering finds the nearest dot or ring. Flagged rows are
 * ringed one by one, unless a binned panel has so many that their cells are outlined instead.
 */
import { memo, useMemo } from 'react';
import type { PairVariable } from '../../../common/routes/learningRouteTypes';
import { GridHoverLayer, PointHoverLayer } from '../../kit/charts/ChartHoverLayers';
import { truncateText } from '../../kit/charts/chartText';
import { linearScale } from '../../kit/charts/scales';
import {
  axisRangeOf,
  cellTitle,
  isCategorical,
  type RowFlags,
  type ScatterPoint,
  scatterPanel,
  valueText,
} from './scatterPanels';

/**
 * A column with 8 levels is still labelled along the bottom; with 9 the labels are left out.
 */
const MOST_LEVELS_NAMED = 8;
/** With more, a panel of counts outlines the cells that hold them. */
const MOST_RINGS = 200;
const RING = 3.6;

interface ScatterPanelProps {
  across: PairVariable;
  up: PairVariable;
  /**
   * Keyed by zero-based row; the text becomes the last line of that row's hover title.
   */
  flags: RowFlags;
  /** Of the grid that counts many points. */
  bins: number;
  side: number;
  color: string;
}

/** The rows by two of their columns. */
export const ScatterPanel = memo(function ScatterPanel(props: ScatterPanelProps) {
  // The memo compares props by identity, so the parent must pass the same columns and flags
  // objects again to spare panels already drawn.
  const { across, up, flags, bins, side, color } = props;
  const { points, flagged, grid } = useMemo(
    () => scatterPanel(across, up, flags, bins),
    [across, up, flags, bins],
  );
  const [horizontal, vertical] = [linearScale(axisRangeOf(across)), linearScale(axisRangeOf(up))];
  // The scales give fractions of the side. SVG's y grows downwards, so the vertical one is turned
  // over: a fraction of 0.25 on a side of 132 gives x = 33 but y = 99.
  const placeOf = ({ x, y }: ScatterPoint) => ({
    x: horizontal.to(x) * side,
    y: (1 - vertical.to(y)) * side,
  });
  const places = points.map(placeOf);
  const ringed = flagged.map(placeOf);
  // Must list the points in the same order as the hover layer gets their places, flagged first,
  // because the title is looked up by index.
  const all = [...flagged, ...points];
  const cell = side / bins;
  // At least 1, so that a missing or empty grid gives a usable divisor. The square root keeps
  // sparse cells visible: 25 points where the fullest cell has 100 give an opacity of 0.575.
  const most = Math.max(1, ...(grid ?? []).map(({ count }) => count));
  // Exactly 200 flagged points are still ringed, and a panel without a grid rings them however
  // many there are.
  const outlined = !!grid && flagged.length > MOST_RINGS;
  return (
    <>
      {grid?.map(({ row, column, count, flagged: inCell }) => (
        <g key={`${row} ${column}`}>
          <rect
            x={column * cell}
            y={row * cell}
            width={cell}
            height={cell}
            fill={color}
            fillOpacity={0.15 + 0.85 * Math.sqrt(count / most)}
          />
          {outlined && inCell.length > 0 && (
            <rect
              x={column * cell + 0.5}
              y={row * cell + 0.5}
              width={cell - 1}
              height={cell - 1}
              fill="none"
              stroke="var(--colorNeutralForeground1)"
              strokeWidth={1.2}
            />
          )}
        </g>
      ))}
      {/* One path for all dots: a matrix may have tens of thousands. */}
      <path
        d={places.map(({ x, y }) => `M${x.toFixed(1)} ${y.toFixed(1)}h0`).join('')}
        stroke={color}
        strokeOpacity={0.6}
        strokeWidth={4}
        strokeLinecap="round"
      />
      {!outlined && (
        <path
          d={ringed.map(({ x, y }) => circlePath(x, y, RING)).join('')}
          fill="none"
          stroke={color}
          strokeWidth={1.4}
        />
      )}
      {isCategorical(across) && across.states!.length <= MOST_LEVELS_NAMED && (
        <g
          fontSize={8}
          textAnchor="middle"
          fill="var(--colorNeutralForeground3)"
          stroke="var(--colorNeutralBackground1)"
          strokeWidth={3}
          paintOrder="stroke"
        >
          {across.states!.map((state, i) => (
            <text key={state} x={horizontal.to(i) * side} y={side - 3}>
              {truncateText(state, 6)}
            </text>
          ))}
        </g>
      )}
      {grid ? (
        <GridHoverLayer
          x0={0}
          y0={0}
          rows={bins}
          cols={bins}
          cellW={cell}
          cellH={cell}
          titleOf={(row, column) => {
            // A cell without an entry in the grid gets an empty title.
            const found = grid.find((each) => each.row === row && each.column === column);
            return found ? cellTitle(found, across, up, bins) : '';
          }}
        />
      ) : (
        <PointHoverLayer
          x0={0}
          y0={0}
          w={side}
          h={side}
          reach={5}
          points={[...ringed, ...places]}
          titleOf={(i) => rowTitle(all[i].row, across, up, flags)}
        />
      )}
    </>
  );
});

/**
 * Starts at the leftmost point and draws two half circles, out by 2r and back, so that many rings
 * can be joined into one path.
 */
function circlePath(x: number, y: number, r: number) {
  return `M${(x - r).toFixed(1)} ${y.toFixed(1)}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0`;
}

/**
 * Reads the values by row number, so each column's values must be indexed by the row of the data.
 * For an unflagged row the third line is dropped.
 */
function rowTitle(row: number, across: PairVariable, up: PairVariable, flags: RowFlags) {
  const textOf = (variable: PairVariable) => `${variable.name} ${valueText(variable, variable.values[row])}`;
  const flag = flags.get(row);
  return [`Row ${row + 1}`, `${textOf(across)}, ${textOf(up)}`, flag].filter(Boolean).join('\n');
}
