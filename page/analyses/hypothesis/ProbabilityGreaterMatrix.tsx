/*
 * Draws an SVG matrix whose cells give the probability that the row's quantity is greater than the
 * column's. The component first measures labels and percentages to fix the column width, then
 * places heads, rows and legend from those sizes. Each cell off the diagonal looks up its pair
 * with differenceOf in row and column order, so a pair is shown twice, once from each side. Cell
 * and Legend share Shade, which keeps the legend's colours true to the cells.
 */
import type { SVGProps } from 'react';
import { formatProbabilityAsPercent } from '../../engine/figures/figureTexts';
import { chartFontFamily, textWidth, wrapWords } from '../../kit/charts/textMeasure';
import { TipOnDemand } from '../../kit/controls/Tooltips';
import { threeSignificant } from '../../kit/text/displayNumbers';
import { useInk } from '../../widgets/charts/useInk';
import { differenceOf, type PairDifference } from './pairwiseComparison';

/**
 * Heights in the SVG's own units: a matrix row, a line of a column head and the strip for the
 * legend below.
 */
const ROW = 26;
const LINE = 14;
const LEGEND = 34;
const LEGEND_WIDTH = 410;
/** About the width of a letter. */
const LETTER = 7;

const TEXT = 'var(--colorNeutralForeground1)';
const HINT = 'var(--colorNeutralForeground3)';

interface ProbabilityGreaterMatrixProps {
  parameters: readonly { node: string; label: string }[];
  pairs: readonly PairDifference[];
  /** "95%" */
  levelLabel: string;
}

/** How likely the quantity of each row is greater than that of each column. */
export function ProbabilityGreaterMatrix({ parameters, pairs, levelLabel }: ProbabilityGreaterMatrixProps) {
  const family = chartFontFamily();
  const labels = parameters.map(({ label }) => label);
  // Takes strings and lists of lines alike, as both have a length. An empty list gives -Infinity,
  // which the Math.max around each use replaces with a minimum.
  const longest = (items: readonly { length: number }[]) => Math.max(...items.map(({ length }) => length));
  // Room for the row labels, estimated by letter count: 20 letters need 20 × 7 + 18 = 158, while
  // up to 14 fit within the minimum of 118.
  const left = Math.max(118, longest(labels) * LETTER + 18);
  const chances = parameters.flatMap((row) =>
    parameters.flatMap((other) => {
      const pair = row === other ? undefined : differenceOf(pairs, row.node, other.node);
      return pair ? formatProbabilityAsPercent(pair.pGreater) : [];
    }),
  );
  const words = labels.flatMap((label) => label.split(/\s+/));
  // A column must hold the longest single word, because heads wrap between words, and the widest
  // percentage. The percentages are measured in bold, the heavier of the two weights a cell may
  // use.
  const column = Math.max(
    66,
    longest(words) * LETTER + 10,
    ...chances.map((text) => textWidth(text, `700 11px ${family}`) + 18),
  );
  const heads = labels.map((label) => wrapWords(label, column - 8, `600 12px ${family}`));
  // The tallest head sets the height for all: three lines need 12 + 3 × 14 = 54. Heads are aligned
  // at their last line, so shorter ones sit next to the matrix.
  const top = Math.max(ROW, 12 + LINE * longest(heads));
  // The legend can be wider than a small matrix. Two columns of 66 need 140, so the legend's 410
  // decides and the drawing is 118 + 410 = 528 wide.
  const width = left + Math.max(LEGEND_WIDTH, column * labels.length + 8);
  const height = top + ROW * labels.length + LEGEND;
  return (
    <svg
      role="img"
      aria-label="Probability that the row is larger than the column"
      viewBox={`0 0 ${width} ${height}`}
      width="100%"
      fontFamily={family}
      fontSize={12}
      fontWeight={600}
      fill={TEXT}
      style={{ display: 'block', maxWidth: width, fontVariantNumeric: 'tabular-nums' }}
    >
      <text x={0} y={top - 9} fontSize={11} fontWeight={400} fill={HINT}>
        P(row &gt; column)
      </text>
      {heads.map((lines, k) =>
        lines.map((line, i) => (
          <text
            key={`${k} ${i}`}
            x={left + column * (k + 0.5)}
            y={top - 9 - LINE * (lines.length - 1 - i)}
            textAnchor="middle"
          >
            {line}
          </text>
        )),
      )}
      {parameters.map((row, i) => (
        <g key={row.node} transform={`translate(0 ${top + ROW * i})`} dominantBaseline="central">
          <text x={left - 10} y={ROW / 2} textAnchor="end">
            {row.label}
          </text>
          {parameters.map((other, k) => (
            <g key={other.node} transform={`translate(${left + column * k} 0)`}>
              <Cell
                pair={i === k ? undefined : differenceOf(pairs, row.node, other.node)}
                isDiagonal={i === k}
                width={column - 2}
                levelLabel={levelLabel}
              />
            </g>
          ))}
        </g>
      ))}
      <Legend left={left} top={top + ROW * labels.length + 12} />
    </svg>
  );
}

interface CellProps {
  pair: PairDifference | undefined;
  isDiagonal: boolean;
  width: number;
  levelLabel: string;
}

/**
 * The diagonal gets a faint plain rectangle, and a pair that was not found leaves its cell empty.
 * Otherwise the shade and the bold type follow the leaning, ties included, while the printed
 * percentage is pGreater alone. Bold marks a leaning beyond roughly 5% or 95%.
 */
function Cell({ pair, isDiagonal, width, levelLabel }: CellProps) {
  if (isDiagonal) return <rect width={width} height={ROW - 2} rx={2} fill={HINT} fillOpacity={0.06} />;
  if (!pair) return null;
  // Without pEqual there are no ties to share out. With pGreater 0.3 and pEqual 0.4 the leaning is
  // 0.3 + 0.2 = 0.5: the cell is grey although it says about 30%.
  const { pGreater, pEqual = 0, labelA, labelB, difference } = pair;
  // Ties speak for neither.
  const leaning = pGreater + pEqual / 2;
  const percent = formatProbabilityAsPercent(pGreater);
  const [lo, hi] = [difference.lo, difference.hi].map(threeSignificant);
  return (
    <TipOnDemand
      content={`P(${labelA} > ${labelB}) = ${percent}; ${labelA} − ${labelB}: ${levelLabel} interval ${lo} to ${hi}`}
    >
      <g>
        <Shade p={leaning} width={width} height={ROW - 2} rx={2} />
        <text
          x={width - 8}
          y={ROW / 2 - 1}
          textAnchor="end"
          fontSize={11}
          fontWeight={Math.abs(leaning - 0.5) >= 0.45 ? 700 : 400}
        >
          {percent}
        </text>
      </g>
    </TipOnDemand>
  );
}

/**
 * Runs from 0 to 1 in the direction of its captions. The closing text starts after the seven
 * swatches, at 66 + 22 × 7 + 10 = 230, so adding a swatch means changing that 7 and checking
 * LEGEND_WIDTH.
 */
function Legend({ left, top }: { left: number; top: number }) {
  return (
    <g transform={`translate(${left} ${top})`} fontSize={11} fontWeight={400} fill={HINT}>
      <text y={10}>row smaller</text>
      {[0, 0.1, 0.25, 0.5, 0.75, 0.9, 1].map((p, i) => (
        <Shade key={p} p={p} x={66 + 22 * i} width={22} height={11} />
      ))}
      <text x={66 + 22 * 7 + 10} y={10}>
        row larger · grey = can’t tell
      </text>
    </g>
  );
}

const LARGER = '#2F6FE0';
const SMALLER = '#C6402F';

/** Grey for a probability of one half, blue above it and red below. */
function Shade({ p, ...place }: { p: number } & SVGProps<SVGRectElement>) {
  const ink = useInk();
  // Distance from one half, scaled to 0 to 1; the cap keeps the grey layer's opacity from going
  // negative. As colour comes in, grey goes out: p = 0.9 gives a weight of 0.8, so grey is 0.12 ×
  // 0.2 = 0.024 and blue 0.34 × 0.8 = 0.272.
  const weight = Math.min(1, 2 * Math.abs(p - 0.5));
  return (
    <>
      <rect {...place} fill={HINT} fillOpacity={0.12 * (1 - weight)} />
      <rect {...place} fill={ink(p >= 0.5 ? LARGER : SMALLER)} fillOpacity={0.34 * weight} />
    </>
  );
}
