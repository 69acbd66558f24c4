/*
 * Lays out all pairs of columns as one square SVG: names on the diagonal, figures above it and
 * scatter panels below. Panels are added in batches from a timer, counted row by row from the top,
 * while the diagonal and the figures appear at once. Flags come from the marked rows if given,
 * otherwise from the classical fit. The notes above the drawing are built from the same counts, so
 * they tell when points are binned, flags are dropped or panels are still to come.
 */
import { useEffect, useMemo, useState } from 'react';
import type { ClassicalRow, PairCell, PairVariable } from '../../../common/routes/learningRouteTypes';
import { axisNumber } from '../../kit/charts/axisNumber';
import { CHART_FONT, truncateText } from '../../kit/charts/chartText';
import { TipOnDemand } from '../../kit/controls/Tooltips';
import { MultilineText } from '../../kit/text/MultilineText';
import { MutedText } from '../../kit/text/MutedText';
import { useInk } from '../../widgets/charts/useInk';
import { ScatterPanel } from './ScatterPanel';
import { isCategorical, MOST_POINTS, type RowFlags } from './scatterPanels';

/** Panels that are drawn at a time, so that the page stays usable. */
const AT_A_TIME = 8;
/** More flagged rows are not marked at all. */
const MOST_FLAGS = 2000;
/**
 * The panel component has its own limit of the same value; the two must stay equal for the note
 * about outlined cells to match what is drawn.
 */
const MOST_RINGS = 200;
const GAP = 6;
const MARGIN = 8;
/**
 * One shared map, so that the memoised panels see the same object at every render.
 */
const NO_FLAGS: RowFlags = new Map();
const POINT_COLOR = '#2F6FE0';
const HINT = 'var(--colorNeutralForeground3)';

interface ScatterPlotMatrixProps {
  variables: readonly PairVariable[];
  cells: readonly PairCell[];
  /** Of a classical fit, which marks those that stand out. */
  rows?: readonly ClassicalRow[];
  /** Marks these in their place. */
  marked?: RowFlags;
}

/** Every pair of columns: its points below the diagonal, its figures above. */
export function ScatterPlotMatrix({ variables, cells, rows, marked }: ScatterPlotMatrixProps) {
  const ink = useInk();
  const flags = useMemo(() => marked ?? flaggedRows(rows), [marked, rows]);
  const count = variables.length;
  // Each unordered pair once: 5 columns give 10. Panel (i, j) below the diagonal has the number
  // i(i − 1)/2 + j, so (3, 1) is number 4, and the first batch of 8 ends at (4, 1).
  const pairs = (count * (count - 1)) / 2;
  const drawn = useDrawnPanels(variables, pairs);
  // Has to come after the hooks, which must run in the same order at every render.
  if (count < 2) return null;
  const bins = count > 12 ? 16 : 20;
  const { side, size } = scatterMatrixSize(count);
  // Only the panels lose the flags; the notes still get the true number, so the reader learns why
  // nothing is ringed.
  const shownFlags = flags.size > MOST_FLAGS ? NO_FLAGS : flags;
  const head = matrixNotes({ variables, flagged: flags.size, bins, drawn, pairs }).join(' ');
  // A pair may be stored either way round.
  const cellOf = (i: number, j: number) =>
    cells.find(({ a, b }) => (a === i && b === j) || (a === j && b === i));
  return (
    <>
      {head && <MutedText>{head}</MutedText>}
      <svg
        role="img"
        aria-label="Scatter-plot matrix"
        viewBox={`0 0 ${size} ${size}`}
        width="100%"
        fontFamily={CHART_FONT}
        style={{ display: 'block', maxWidth: size, fontVariantNumeric: 'tabular-nums' }}
      >
        {variables.flatMap((up, i) =>
          variables.map((across, j) => (
            <g
              key={`${i} ${j}`}
              transform={`translate(${MARGIN + j * (side + GAP)} ${MARGIN + i * (side + GAP)})`}
            >
              <rect
                width={side}
                height={side}
                rx={2}
                fill={i === j ? 'var(--colorNeutralBackground2)' : 'none'}
                stroke="var(--colorNeutralStroke2)"
              />
              {i === j && <VariableCell variable={up} side={side} />}
              {i < j && <PairFigures cell={cellOf(i, j)} names={[up.name, across.name]} side={side} />}
              {i > j && (i * (i - 1)) / 2 + j < drawn && (
                <ScatterPanel {...{ across, up, bins, side }} flags={shownFlags} color={ink(POINT_COLOR)} />
              )}
            </g>
          )),
        )}
      </svg>
    </>
  );
}

/** In pixels, of a panel and of the whole. */
export function scatterMatrixSize(count: number) {
  const side = count > 6 ? 92 : count > 4 ? 110 : 132;
  // Margins on both sides, and one gap fewer than there are panels: 5 columns have a side of 110,
  // so 16 + 5 × 116 − 6 = 590.
  return { side, size: 2 * MARGIN + count * (side + GAP) - GAP };
}

/** How many panels are drawn by now; it begins anew with other variables. */
function useDrawnPanels(variables: readonly PairVariable[], pairs: number): number {
  // The count is stored with the variables it belongs to, so that a count for other columns can be
  // recognised as stale.
  const [progress, setProgress] = useState({ variables, drawn: AT_A_TIME });
  // New variables start from the first batch in the same render, without waiting for an effect.
  // They are compared by identity, so a new array of the same columns starts anew too. The cap
  // matters for the last batch: with 10 pairs the count goes from 8 to 10, not 16.
  const drawn = Math.min(pairs, progress.variables === variables ? progress.drawn : AT_A_TIME);
  useEffect(() => {
    if (drawn >= pairs) return;
    // The timer lets the browser paint and respond between batches. Each batch changes drawn,
    // which runs the effect again until every pair is drawn.
    const timer = setTimeout(() => setProgress({ variables, drawn: drawn + AT_A_TIME }));
    // Cancels a pending batch when the variables change or the matrix goes away.
    return () => clearTimeout(timer);
  }, [variables, drawn, pairs]);
  return drawn;
}

/**
 * Without a classical fit the default gives an empty map. The texts are what hovering a flagged
 * row shows.
 */
function flaggedRows(rows: readonly ClassicalRow[] = []): RowFlags {
  return new Map(
    rows
      .filter(({ outlier, influential }) => outlier || influential)
      .map(({ row, residual, leverage, cooks }) => [
        row,
        `residual ${axisNumber(residual)}, leverage ${axisNumber(leverage)}, Cook's distance ${axisNumber(cooks)}`,
      ]),
  );
}

interface MatrixFacts {
  variables: readonly PairVariable[];
  flagged: number;
  bins: number;
  drawn: number;
  pairs: number;
}

/** What has to be known to read a matrix of many rows. */
export function matrixNotes({ variables, flagged, bins, drawn, pairs }: MatrixFacts): string[] {
  // Blanks are null and so are not counted.
  const counts = variables.map(({ values }) => values.filter(Number.isFinite).length);
  const largest = Math.max(...counts);
  // The fullest column limits how many points a pair can have, as a point needs both values. 2,000
  // is not yet binned.
  const isBinned = largest > MOST_POINTS;
  const flaggedText = flagged.toLocaleString('en-GB');
  return [
    isBinned &&
      `Panels of over 2,000 points are binned in a ${bins} × ${bins} grid (${largest.toLocaleString('en-GB')} points): the darker a cell, the more points in it.`,
    isBinned &&
      flagged > MOST_RINGS &&
      flagged <= MOST_FLAGS &&
      `${flaggedText} rows are ringed: in a binned panel the cells holding them are outlined, and hovering a cell names them.`,
    flagged > MOST_FLAGS &&
      `${flaggedText} rows are flagged: too many to mark in the matrix - they are in the table below.`,
    drawn < pairs && `Drawing the panels: ${drawn} of ${pairs}…`,
  ].filter((text) => text !== false);
}

/**
 * The tooltip uses the whole phrase; the cell drops its first word, so "a grouping factor" reads
 * "grouping factor".
 */
const ROLES = { outcome: 'the outcome', factor: 'a grouping factor', regressor: 'a regressor' };

function VariableCell({ variable, side }: { variable: PairVariable; side: number }) {
  const { name, role, states } = variable;
  const values = isCategorical(variable)
    ? `levels ${states!.join(', ')}`
    : `range ${numericRange(variable) ?? 'none'}`;
  return (
    <TipOnDemand content={<MultilineText text={[name, ROLES[role], values].join('\n')} />}>
      <g textAnchor="middle">
        <rect width={side} height={side} fill="transparent" />
        <text
          x={side / 2}
          y={side / 2 - 2}
          fontSize={11.5}
          fontWeight={role === 'outcome' ? 700 : 600}
          fill="var(--colorNeutralForeground1)"
        >
          {truncateText(name, 16)}
        </text>
        <text x={side / 2} y={side / 2 + 13} fontSize={10} fill={HINT}>
          {ROLES[role].replace(/^\w+ /, '')}
        </text>
      </g>
    </TipOnDemand>
  );
}

function numericRange({ values }: PairVariable): string | undefined {
  // Reversed infinities, so that the first value replaces both; if every value is blank, low stays
  // above high and there is no range.
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const value of values) {
    // Math.min and Math.max would take null as 0 and stretch the range.
    if (value === null) continue;
    low = Math.min(low, value);
    high = Math.max(high, value);
  }
  return low <= high ? `${axisNumber(low)} to ${axisNumber(high)}` : undefined;
}

interface PairFiguresProps {
  cell: PairCell | undefined;
  names: [string, string];
  side: number;
}

function PairFigures({ cell, names, side }: PairFiguresProps) {
  // A pair without a cell still gets its panel, with every figure undefined.
  const { pearson, spearman, mi, normalisedMi } = cell ?? {};
  const title = [
    names.join(' × '),
    `Pearson ${axisNumber(pearson)}`,
    `Spearman ${axisNumber(spearman)}`,
    `MI ${axisNumber(mi)} bits (${axisNumber(normalisedMi)} of the most possible)`,
  ].join('\n');
  return (
    <TipOnDemand content={<MultilineText text={title} />}>
      <g textAnchor="middle" fontSize={11} fill="var(--colorNeutralForeground2)">
        <rect width={side} height={side} fill="transparent" />
        {[`r ${axisNumber(pearson)}`, `ρ ${axisNumber(spearman)}`, `MI ${axisNumber(mi)}`].map((line, k) => (
          <text key={line} x={side / 2} y={side / 2 - 12 + 16 * k}>
            {line}
          </text>
        ))}
      </g>
    </TipOnDemand>
  );
}
