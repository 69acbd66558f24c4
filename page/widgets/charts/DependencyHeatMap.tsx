/*
 * Draws one dependency coefficient for all pairs of nodes as an SVG matrix with slanted column
 * names, a colour bar, legends and hover tips. The report becomes a matrix of cells through
 * dependencyMatrix, and matrixSize turns the labels into the measures that the other parts are
 * placed by. Up to MOST_WITH_FIGURES nodes each cell is a shape with its number; beyond that, all
 * cells become one scaled picture. A single hover layer over the grid supplies the tips, worded by
 * pairTitle, and passes clicks on to the caller.
 */
import { memo, useMemo } from 'react';
import type { DependencyNode } from '../../../common/routes/pairReportTypes';
import { GridHoverLayer } from '../../kit/charts/ChartHoverLayers';
import { CHART_FONT, disambiguatedNames, truncateText } from '../../kit/charts/chartText';
import { widestText } from '../../kit/charts/textMeasure';
import { TipOnDemand } from '../../kit/controls/Tooltips';
import { MultilineText } from '../../kit/text/MultilineText';
import {
  CELL_BORDER_COLOR,
  divergingColor,
  NO_FIGURE_COLOR,
  NODE_TYPE_COLORS,
  sequentialColor,
  textColorOnRgb,
} from './chartColors';
import { type DependencyCoefficient, twoDecimals } from './chartNumbers';
import { dependencyMatrix, type MatrixCell, type PairsToDraw } from './dependencyReport';
import { useInk } from './useInk';

/**
 * Longer labels are cut in the drawing, and matrixSize reserves no more room than this.
 */
const MOST_CHARACTERS = 44;
/** With more nodes the figures are too small to be read, and a shape for each cell would hold the page up. */
const MOST_WITH_FIGURES = 60;
/**
 * The colour bar is made of this many flat rectangles rather than a gradient, so it uses the same
 * colour function as the cells.
 */
const BAR_BANDS = 24;
const EXACT_COLOR = 'var(--colorPaletteGreenForeground1)';
const TEXT = 'var(--colorNeutralForeground1)';
const HINT = 'var(--colorNeutralForeground3)';
const LEGEND_FONT = 10.5;
const EXACT_LEGEND = ['exact (closed form) · others estimated from particles'];
const PEARSON_LEGEND = [
  'Pearson exact for this pair (shown under Pearson);',
  'this coefficient from particles',
];

interface DependencyHeatMapProps {
  report: PairsToDraw;
  coefficient: DependencyCoefficient;
  netName?(networkId: string): string;
  onCellClick?(row: DependencyNode, column: DependencyNode): void;
}

/** One measure of all pairs of nodes as a coloured matrix. */
export const DependencyHeatMap = memo(function DependencyHeatMap({
  report,
  coefficient,
  netName = (id) => id,
  onCellClick,
}: DependencyHeatMapProps) {
  const { nodes } = report;
  // The memo holds only while the caller passes the same report object. It also keeps the matrix
  // stable for the picture of a large report, which is costly to redraw.
  const matrix = useMemo(() => dependencyMatrix(report, coefficient), [report, coefficient]);
  if (nodes.length < 2) return <span>Select at least two nodes for a dependency matrix.</span>;
  // Kept in full for the tips of the cells; the text beside the matrix is cut when it is drawn.
  const labels = nodeLabels(nodes, netName);
  // Normalised MI has no sign and takes the scale from 0 to 1; the other coefficients run from −1
  // to 1.
  const colorOf = coefficient === 'mi' ? sequentialColor : divergingColor;
  const isPicture = nodes.length > MOST_WITH_FIGURES;
  // Collects which kinds of exact mark occur, so that a legend appears only for a mark that is
  // drawn. False and undefined may get in too, but just 'shown' and 'only' are looked up. The
  // picture has no marks, hence the empty list.
  const marks = new Set(
    isPicture ? [] : matrix.flatMap((row) => row.map((cell) => hasFigure(cell) && cell.exact)),
  );
  const size = matrixSize(labels, marks.has('only'));
  const { side, left, top, font } = size;
  // The lower edge of the matrix, from which the legends are placed.
  const foot = top + nodes.length * side;
  return (
    <svg
      role="img"
      aria-label="Dependency matrix"
      viewBox={`0 0 ${size.width} ${size.height}`}
      width="100%"
      fontFamily={CHART_FONT}
      style={{ display: 'block', maxWidth: size.width, fontVariantNumeric: 'tabular-nums' }}
    >
      <rect
        x={left - 1}
        y={top - 1}
        width={nodes.length * side + 1}
        height={nodes.length * side + 1}
        rx={4}
        fill={CELL_BORDER_COLOR}
      />
      <g fontSize={font + 1} fill={TEXT}>
        {nodes.map((node, i) => (
          <NodeLabels
            key={i}
            {...{ node, i, size, netName }}
            label={truncateText(labels[i], MOST_CHARACTERS)}
          />
        ))}
      </g>
      {isPicture ? (
        <CellsPicture x={left} y={top} size={nodes.length * side} matrix={matrix} colorOf={colorOf} />
      ) : (
        <g fontSize={font} textAnchor="middle">
          {matrix.flatMap((row, i) =>
            row.map((cell, j) => (
              <Cell
                key={`${i} ${j}`}
                x={left + j * side}
                y={top + i * side}
                side={side}
                cell={cell}
                colorOf={colorOf}
              />
            )),
          )}
        </g>
      )}
      <g fontSize={LEGEND_FONT} fill={HINT}>
        {marks.has('shown') && <ExactLegend x={left} y={foot + 15} filled lines={EXACT_LEGEND} />}
        {marks.has('only') && (
          <ExactLegend x={left} y={foot + (marks.has('shown') ? 29 : 15)} lines={PEARSON_LEGEND} />
        )}
        <ColorBar
          x={left + nodes.length * side + 20}
          y={top}
          height={Math.min(180, nodes.length * side)}
          isShare={coefficient === 'mi'}
          colorOf={colorOf}
        />
      </g>
      <GridHoverLayer
        x0={left}
        y0={top}
        rows={nodes.length}
        cols={nodes.length}
        cellW={side}
        cellH={side}
        titleOf={(i, j) =>
          i === j
            ? labelOf(nodes[i])
            : pairTitle(matrix[i][j], labels[i], labels[j], coefficient, report.isOfData)
        }
        clickableAt={(i, j) => !!onCellClick && i !== j && !!matrix[i][j]?.pair?.sameBlock}
        onPick={(i, j) => onCellClick?.(nodes[i], nodes[j])}
      />
    </svg>
  );
});

/** Their names, with the network's where two share a name. */
export function nodeLabels(
  nodes: readonly DependencyNode[],
  netName: (networkId: string) => string,
): string[] {
  return disambiguatedNames(nodes, netName);
}

/**
 * An empty name counts as none, and the id takes its place.
 */
const labelOf = ({ node, name }: DependencyNode) => name || node;

/** Node names stand slanted above the columns, so they need room above and at the right; the legends below do too. */
export function matrixSize(labels: readonly string[], hasOnlyPearson = false) {
  const count = labels.length;
  // Cells shrink as nodes are added: 14 nodes get 36 units and font 11, 15 to 24 get 28 and 9.5,
  // and 25 or more get 22 and 8.5.
  const [side, font] = count > 24 ? [22, 8.5] : count > 14 ? [28, 9.5] : [36, 11];
  // The 1 keeps the result finite and above zero when there are no labels or all are empty.
  const longest = Math.min(MOST_CHARACTERS, Math.max(1, ...labels.map(({ length }) => length)));
  // Estimates the text width from the character count. Ten characters in a matrix of five nodes
  // give 10 × 12 × 0.58 + 14 = 83.6, so slanted is 61, left is 92 and top is 81.
  const room = longest * (font + 1) * 0.58 + 14;
  // At 45 degrees a name takes about 0.71 of its length both upwards and sideways, so one figure
  // serves the top and the right.
  const slanted = Math.ceil(0.72 * room);
  const left = Math.ceil(room) + 8;
  const top = slanted + 20;
  // Both legends are measured whether or not they show, so the width stays the same when the
  // coefficient changes. The last 4 is a margin.
  const legend = LEGEND_INDENT + widestText([...EXACT_LEGEND, ...PEARSON_LEGEND], LEGEND_FONT) + 4;
  // The height leaves 18 below the matrix for the first legend line and 28 more for the two
  // Pearson lines. Five nodes with ten-character names come to 81 + 180 + 18 = 279.
  return {
    side,
    font,
    left,
    top,
    width: left + Math.max(count * side + Math.max(slanted + 10, 60), legend),
    height: top + count * side + 18 + (hasOnlyPearson ? 28 : 0),
  };
}

interface NodeLabelsProps {
  node: DependencyNode;
  label: string;
  i: number;
  size: ReturnType<typeof matrixSize>;
  netName(networkId: string): string;
}

/** A node's name before its row and above its column. */
function NodeLabels({ node, label, i, size: { side, left, top, font }, netName }: NodeLabelsProps) {
  const ink = useInk();
  // A type that is absent or not in the table falls back to the hint colour.
  const color = NODE_TYPE_COLORS[node.type as keyof typeof NODE_TYPE_COLORS] ?? HINT;
  const middle = (i + 0.5) * side;
  // Gives the full name and id even where the drawn label is cut. A network without a name shows
  // its id, and a node without a network shows a dash.
  const tip = [
    labelOf(node),
    `id: ${node.node}`,
    `network: ${(node.network && (netName(node.network) || node.network)) || '—'}`,
    `type: ${node.type ?? '—'}`,
  ].join('\n');
  // The row label ends at its dot left of the matrix; the column label starts at its dot above and
  // is turned to rise to the right. The two anchors differ, so they can serve as keys below.
  const places = [
    { transform: `translate(${left - 8} ${top + middle})`, x: -7, textAnchor: 'end' as const },
    { transform: `translate(${left + middle} ${top - 8}) rotate(-45)`, x: 7, textAnchor: 'start' as const },
  ];
  return places.map(({ transform, x, textAnchor }) => (
    <TipOnDemand key={textAnchor} content={<MultilineText text={tip} />}>
      <g transform={transform}>
        <circle r={3} fill={ink(color)} />
        <text x={x} y={0.35 * (font + 1)} textAnchor={textAnchor}>
          {label}
        </text>
      </g>
    </TipOnDemand>
  ));
}

interface CellProps {
  x: number;
  y: number;
  side: number;
  cell: MatrixCell | undefined;
  colorOf(value: number): string;
}

/**
 * The value is compared with undefined because 0 is a proper figure and must be drawn. A cell
 * counts only if its two nodes are also together.
 */
function hasFigure(cell: MatrixCell | undefined): cell is MatrixCell & { value: number } {
  return !!cell?.together && cell.value !== undefined;
}

function Cell({ x, y, side, cell, colorOf }: CellProps) {
  // One unit smaller than the step, so the rectangle behind the matrix shows through as grid
  // lines.
  const square = { x, y, width: side - 1, height: side - 1 };
  // A diagonal stroke marks a pair that is not together or a missing cell; a pair that is together
  // but has no value stays plain.
  if (!hasFigure(cell))
    return (
      <>
        <rect {...square} fill={NO_FIGURE_COLOR} />
        {!cell?.together && <path d={`M${x} ${y + side - 1}L${x + side - 1} ${y}`} stroke="#c9c9cf" />}
      </>
    );
  const fill = colorOf(cell.value);
  // The mark is a triangle in the upper right corner, filled when the shown figure is exact and
  // hollow when only Pearson is.
  const corner = x + side - 1;
  return (
    <>
      <rect {...square} fill={fill} />
      <text x={x + (side - 1) / 2} y={y + side / 2} dominantBaseline="central" fill={textColorOnRgb(fill)}>
        {twoDecimals(cell.value)}
      </text>
      {cell.exact && <path d={`M${corner} ${y}v7l-7 -7z`} {...exactMark(cell.exact === 'shown')} />}
    </>
  );
}

interface CellsPictureProps {
  x: number;
  y: number;
  size: number;
  matrix: (MatrixCell | undefined)[][];
  colorOf(value: number): string;
}

/** All cells as one picture, a dot for each. */
function CellsPicture({ x, y, size, matrix, colorOf }: CellsPictureProps) {
  // Paints one pixel per cell and lets the image element stretch it without smoothing, so the page
  // holds one element instead of thousands. The column index is the horizontal position and the
  // row index the vertical one.
  const picture = useMemo(() => {
    const canvas = document.createElement('canvas');
    canvas.width = canvas.height = matrix.length;
    const context = canvas.getContext('2d');
    // Without a drawing context the image has no source and the cells stay blank, while names and
    // hover tips still work.
    if (!context) return undefined;
    for (const [i, row] of matrix.entries()) {
      for (const [j, cell] of row.entries()) {
        context.fillStyle = hasFigure(cell) ? colorOf(cell.value) : NO_FIGURE_COLOR;
        context.fillRect(j, i, 1, 1);
      }
    }
    return canvas.toDataURL();
  }, [matrix, colorOf]);
  return (
    <image {...{ x, y }} width={size} height={size} href={picture} style={{ imageRendering: 'pixelated' }} />
  );
}

/**
 * Shared by cells and legends, so a legend's mark matches what it explains.
 */
const exactMark = (filled: boolean) => ({ fill: filled ? EXACT_COLOR : 'none', stroke: EXACT_COLOR });

interface ExactLegendProps {
  x: number;
  y: number;
  filled?: boolean;
  lines: readonly string[];
}

/**
 * Where the text starts to the right of the mark; matrixSize counts it in the width as well.
 */
const LEGEND_INDENT = 14;

/**
 * y is the baseline of the first line, and further lines follow 14 units apart. That is why the
 * Pearson legend moves from 15 to 29 below the matrix when the one-line legend stands above it.
 */
function ExactLegend({ x, y, filled = false, lines }: ExactLegendProps) {
  return (
    <>
      <path d={`M${x + 8} ${y - 7}v7l-7 -7z`} {...exactMark(filled)} />
      {lines.map((line, i) => (
        <text key={line} x={x + LEGEND_INDENT} y={y + 14 * i}>
          {line}
        </text>
      ))}
    </>
  );
}

interface ColorBarProps {
  x: number;
  y: number;
  height: number;
  /** The scale runs from 0 to 1, else from −1 to 1. */
  isShare: boolean;
  colorOf(value: number): string;
}

function ColorBar({ x, y, height, isShare, colorOf }: ColorBarProps) {
  const band = height / BAR_BANDS;
  const ends = isShare ? ['1', '0'] : ['+1', '0', '−1'];
  return (
    <>
      {Array.from({ length: BAR_BANDS }, (_, i) => {
        // Dividing by one less than the number of bands makes the first band exactly 1 and the
        // last exactly 0.
        const share = 1 - i / (BAR_BANDS - 1);
        // On the signed scale a share of 1 gives 1, 0.5 gives 0 and 0 gives −1. Each band is drawn
        // half a unit too high so that no seam shows between neighbours.
        const fill = colorOf(isShare ? share : 2 * share - 1);
        return <rect key={i} x={x} y={y + i * band} width={12} height={band + 0.5} fill={fill} />;
      })}
      {ends.map((end, i) => (
        <text
          key={end}
          x={x + 16}
          y={y + 4 + (i / (ends.length - 1)) * (height - 8)}
          dominantBaseline="central"
        >
          {end}
        </text>
      ))}
    </>
  );
}

/** What the tip of a pair says. */
export function pairTitle(
  cell: MatrixCell | undefined,
  row: string,
  column: string,
  coefficient: DependencyCoefficient,
  isOfData = false,
): string {
  const lines = [`${row} × ${column}`];
  // Comes first, as neither a value nor an origin is worth stating for nodes without joint
  // particles.
  if (!cell?.together) return [...lines, 'Different particle population — no joint particles'].join('\n');
  const { value, note, pair } = cell;
  if (value !== undefined)
    lines.push(`${coefficient === 'mi' ? 'Normalised MI' : coefficient} = ${twoDecimals(value)}`);
  else if (!note) lines.push('not defined for this pair');
  // Three decimals without trailing zeros: 0.2504 reads as 0.25 bits.
  if (typeof pair?.mi === 'number') lines.push(`MI = ${Number(pair.mi.toFixed(3)) || 0} bits`);
  // A note takes the place of the origin. Figures computed from data get no origin either, since
  // the texts of originOf speak of particle draws.
  if (note) lines.push(note);
  else if (value !== undefined && !isOfData) lines.push(originOf(cell));
  return lines.join('\n');
}

/** Where a figure comes from. */
function originOf({ exact, pair }: MatrixCell) {
  // The order of the tests matters: independence outranks the marks, and the last choice is
  // reached only when the cell has a mark other than 'only'.
  if (pair?.independent)
    return 'Exact: independent - the two are in separate evidence-closed parts of the network';
  if (exact === 'only') return 'Estimated from the particle draws (this pair’s Pearson coefficient is exact)';
  if (!exact) return 'Estimated from the particle draws';
  return pair?.exact
    ? 'Exact — closed form, no sampling error'
    : 'Pearson exact, from the exact covariance; Spearman and MI are estimated from the particle draws';
}
