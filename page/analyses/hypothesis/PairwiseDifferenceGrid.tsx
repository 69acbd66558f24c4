/*
 * Draws a grid of small density charts, one for each pair whose difference has a curve to draw.
 * Each chart first settles its text, because the number of title lines decides where the plot
 * begins, and then a range of values that is mapped onto a fixed width. The curve is drawn once
 * for each side of zero and clipped there, which gives it two colours without splitting its data.
 * The band for practical equality, the zero line and the axis labels all use the same mapping, so
 * they stay in line with the curve.
 */
import { makeStyles } from '@fluentui/react-components';
import { useId } from 'react';
import type { DensityCurve } from '../../../common/routes/hypothesisRouteTypes';
import { formatProbabilityAsPercent } from '../../engine/figures/figureTexts';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { chartFontFamily, fitTextWithEllipsis, textWidth, wrapLines } from '../../kit/charts/textMeasure';
import { TipOnDemand } from '../../kit/controls/Tooltips';
import { threeSignificant } from '../../kit/text/displayNumbers';
import { fullRange } from '../../widgets/charts/chartAxis';
import { useInk } from '../../widgets/charts/useInk';
import { DensityMark, isDrawn, pictureOfDensity } from './DensityMark';
import { type PairDifference, probabilityLess } from './pairwiseComparison';

const useStyles = makeStyles({
  grid: { display: 'grid', gridTemplateColumns: 'repeat(auto-fill, minmax(260px, 1fr))', gap: '12px' },
  cell: {
    position: 'relative',
    minWidth: 0,
    padding: '10px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
    // The menu stands in the corner of the card.
    '& > div > div:first-child': { position: 'absolute', top: '4px', right: '4px' },
  },
});

interface PairwiseDifferenceGridProps {
  pairs: readonly PairDifference[];
  /** Begins the names of the pictures. */
  baseName: string;
}

/** A small chart for each pair of quantities. */
export function PairwiseDifferenceGrid({ pairs, baseName }: PairwiseDifferenceGridProps) {
  const styles = useStyles();
  return (
    <div className={styles.grid}>
      {pairs.map((pair) => {
        // Pairs without a drawable curve are skipped before their card is made, so they leave no
        // empty frame in the grid.
        const { density } = pair.difference;
        return isDrawn(density) ? (
          <div key={`${pair.a} ${pair.b}`} className={styles.cell}>
            <ChartImageMenu baseName={`${baseName}-difference-${pair.labelA}-minus-${pair.labelB}`}>
              <PairwiseDifferenceChart pair={pair} density={density} />
            </ChartImageMenu>
          </div>
        ) : null;
      })}
    </div>
  );
}

/**
 * Widths and heights here are in units of the viewBox, not pixels on the screen: the picture
 * stretches with its card up to 300 pixels wide, and text measured against WIDTH scales along with
 * it.
 */
const WIDTH = 280;
const LINE = 16;
const PLOT = 78;
const LARGER = '#2F6FE0';
const SMALLER = '#C6402F';
const HINT = 'var(--colorNeutralForeground3)';
const TEXT = 'var(--colorNeutralForeground1)';

/** How far one quantity lies above the other: blue where it is the larger one, red where it is not. */
function PairwiseDifferenceChart({ pair, density }: { pair: PairDifference; density: DensityCurve }) {
  const ink = useInk();
  // Clip paths are found by id across the whole page, and many of these charts stand side by side.
  // Without an id of its own a chart could be clipped by another one's rectangle.
  const id = useId();
  const family = chartFontFamily();
  // A missing delta becomes 0, which draws no band.
  const { labelA, labelB, pGreater, difference, delta = 0 } = pair;
  // The 28 units taken off keep the title clear of the menu in the corner of the card. The font
  // must match the one the title is drawn in, or lines would break in the wrong place.
  const title = wrapLines(`${labelA} − ${labelB}`, WIDTH - 28, `600 12px ${family}`);
  // Each entry holds the colour, the quantity said to be larger, the other one, and the
  // probability. The red entry therefore names B and uses probabilityLess.
  const legend = [
    [SMALLER, labelB, labelA, probabilityLess(pair)],
    [LARGER, labelA, labelB, pGreater],
  ] as const;
  // A title of one line with the two legend lines gives 16 × 3 + 6 = 54, so the plot runs from 54
  // to 132 and the whole picture is 150 high.
  const top = LINE * (title.length + legend.length) + 6;
  const bottom = top + PLOT;

  const [lo, hi] = shownRange(density, pair.delta);
  // Maps lo to 0 and hi to WIDTH. shownRange returns ends that differ, so this does not divide by
  // zero.
  const place = (value: number) => ((value - lo) / (hi - lo)) * WIDTH;
  const zero = place(0);
  // Decides between two kinds of axis. With zero in range, an end is labelled only if it lies more
  // than 48 units from zero, so the numbers do not run into each other; otherwise both ends are
  // labelled and a text says on which side zero lies.
  const isZeroShown = lo <= 0 && hi >= 0;
  // Zero can fall outside the plot, so both sides are cut to it. If zero is at −20, red runs from
  // 0 to −20 and is not drawn, while blue covers 0 to 280. Red must stay first, as the index also
  // picks the opacity.
  const sides = [
    { color: ink(SMALLER), from: 0, to: zero },
    { color: ink(LARGER), from: zero, to: WIDTH },
  ].map((side) => ({ ...side, from: Math.max(0, side.from), to: Math.min(WIDTH, side.to) }));
  const interval = [difference.lo, difference.hi].map(threeSignificant).join(' to ');
  return (
    <TipOnDemand
      content={`${labelA} − ${labelB}: mean ${threeSignificant(difference.mean)}, interval ${interval}`}
    >
      <svg
        role="img"
        aria-label={`${labelA} minus ${labelB}: P(${labelA} larger) ${percentText(pGreater)}`}
        viewBox={`0 0 ${WIDTH} ${bottom + 18}`}
        width="100%"
        fontFamily={family}
        fontSize={11}
        fill={TEXT}
        style={{ display: 'block', maxWidth: 300, fontVariantNumeric: 'tabular-nums' }}
      >
        {title.map((text, i) => (
          <text key={i} y={12 + LINE * i} fontSize={12} fontWeight={600}>
            {text}
          </text>
        ))}
        {legend.map(([color, label, other, p], i) => {
          const y = 12 + LINE * (title.length + i);
          const share = percentText(p);
          // A share that begins with ">" brings its own sign, so the equals sign is left out
          // before it.
          const end = ` larger) ${share.startsWith('>') ? '' : '= '}${share}`;
          const font = `11px ${family}`;
          // What is left for the name after the 14 units of indent and the fixed parts of the
          // text. Only a name wider than this loses the words it shares with the other label, and
          // if it is still too wide it is cut with an ellipsis.
          const room = WIDTH - 14 - textWidth(`P(${end}`, font);
          const name = textWidth(label, font) <= room ? label : withoutSharedStart(label, other);
          return (
            <g key={color}>
              <rect y={y - 9} width={9} height={9} rx={1.5} fill={ink(color)} />
              <text x={14} y={y}>
                P({fitTextWithEllipsis(name, room, font)}
                {end}
              </text>
            </g>
          );
        })}
        {delta > 0 && (
          <rect
            x={Math.max(0, place(-delta))}
            y={top}
            width={Math.max(0, Math.min(WIDTH, place(delta)) - Math.max(0, place(-delta)))}
            height={PLOT}
            fill={HINT}
            fillOpacity={0.16}
          />
        )}
        {sides.map(({ color, from, to }, i) =>
          to > from ? (
            <g key={color}>
              <clipPath id={`${id}${i}`}>
                <rect x={from} y={top} width={to - from} height={PLOT} />
              </clipPath>
              <g clipPath={`url(#${id}${i})`}>
                <DensityMark
                  {...{ density, place, color }}
                  ends={[0, WIDTH]}
                  base={bottom}
                  height={0.94 * PLOT}
                  fillOpacity={i ? 0.2 : 0.35}
                />
              </g>
            </g>
          ) : null,
        )}
        <path d={`M0 ${bottom}H${WIDTH}`} stroke="var(--colorNeutralStroke1)" />
        {isZeroShown && <path d={`M${zero} ${top}V${bottom}`} stroke={TEXT} strokeDasharray="3 3" />}
        <g fill={HINT} textAnchor="middle">
          {isZeroShown ? (
            <>
              <text x={Math.min(WIDTH - 4, Math.max(4, zero))} y={bottom + 14}>
                0
              </text>
              {[lo, hi].map((end, i) =>
                Math.abs(place(end) - zero) > 48 ? (
                  <text key={i} x={i ? WIDTH : 0} y={bottom + 14} textAnchor={i ? 'end' : 'start'}>
                    {threeSignificant(end)}
                  </text>
                ) : null,
              )}
            </>
          ) : (
            <>
              <text x={0} y={bottom + 14} textAnchor="start">
                {threeSignificant(lo)}
              </text>
              <text x={WIDTH / 2} y={bottom + 14}>
                0 lies off the chart, to the {lo > 0 ? 'left' : 'right'}
              </text>
              <text x={WIDTH} y={bottom + 14} textAnchor="end">
                {threeSignificant(hi)}
              </text>
            </>
          )}
        </g>
      </svg>
    </TipOnDemand>
  );
}

/** What tells a long label from the other one, where both begin with the same words. */
function withoutSharedStart(label: string, other: string) {
  // Compares word by word from the start. "Mean score north" beside "Mean score south" first
  // differs at index 2 and becomes "… north". The label comes back whole if the first words
  // already differ (0) or if no word differs (−1).
  const [words, others] = [label, other].map((text) => text.split(' '));
  const first = words.findIndex((word, i) => word !== others[i]);
  return first > 0 ? `… ${words.slice(first).join(' ')}` : label;
}

/** The whole curve, with all of the band around 0 where it reaches into that. */
function shownRange(density: DensityCurve, delta = 0): [number, number] {
  // The band widens the range only where it overlaps the curve. A curve from 0.2 to 2 with delta
  // 0.5 gets −0.5 to 2, then 4% of 2.5 on each side, so −0.6 to 2.1. A curve from 1 to 2 is left
  // alone, or a distant band would squeeze it. A range of no width gets 1 on each side, which
  // keeps the ends apart.
  let [lo, hi] = fullRange([pictureOfDensity(density)]);
  if (delta > 0 && lo < delta && hi > -delta) [lo, hi] = [Math.min(lo, -delta), Math.max(hi, delta)];
  const room = 0.04 * (hi - lo) || 1;
  return [lo - room, hi + room];
}

/**
 * An exact 0 is written as 0% directly and does not go through the formatter.
 */
function percentText(p: number) {
  return p === 0 ? '0%' : formatProbabilityAsPercent(p);
}
