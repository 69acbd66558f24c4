/*
 * Draws one box for each state of a node, with the other node's values on the vertical axis. The
 * plot width is cut into equal slots, and the slot width decides the box width, the room for
 * labels and whether counts are shown. BivariateBoxPlot works out this layout and the scales,
 * labelPlace sets how a label is anchored, and Box draws a single group at the pixel position it
 * is given.
 */
import type { BivariateReportOf, BoxGroup } from '../../../common/routes/pairReportTypes';
import { CHART_FONT, truncateText } from '../../kit/charts/chartText';
import {
  type PlotBox,
  PlotFrame,
  type PlotScales,
  plotScales,
  rangeWithZero,
} from '../../kit/charts/PlotFrame';
import { fitTextWithEllipsis, textWidth } from '../../kit/charts/textMeasure';
import { MutedText } from '../../kit/text/MutedText';
import { BIVARIATE_ACCENT } from '../../widgets/charts/chartColors';
import { useInk } from '../../widgets/charts/useInk';
import { TREND_COLOR } from './TrendLine';

const BOX: PlotBox = { width: 680, height: 440, left: 70, right: 662, top: 16, bottom: 378 };
const WIDEST = 48;

interface BivariateBoxPlotProps {
  report: BivariateReportOf<'box'>;
  color?: string;
}

/** A numeric node within each state of another. */
export function BivariateBoxPlot({ report, color = BIVARIATE_ACCENT }: BivariateBoxPlotProps) {
  const { groups = [], x, y } = report;
  if (!groups.length) return <MutedText>No groups to plot.</MutedText>;
  // The horizontal axis counts slots, not values: group i covers i to i + 1, which is why its
  // middle lies at i + 0.5. The vertical range is built from the minima and maxima, so that the
  // whiskers fit.
  const scales = plotScales(
    BOX,
    [0, groups.length],
    rangeWithZero(groups.flatMap(({ min, max }) => [min, max])),
  );
  const slot = (BOX.right - BOX.left) / groups.length;
  // A box takes half its slot but no more than 48 pixels. The plot is 592 wide: four groups give
  // slots of 148 and boxes of 48, ten give slots of 59.2 and boxes of 29.6.
  const width = Math.min(WIDEST, slot / 2);
  const middleOf = (i: number) => scales.x(i + 0.5);
  // A label that starts or ends at its box has only the rest of the slot.
  const roomOf = (anchor: string) => (anchor === 'middle' ? slot : (slot + width) / 2) - 6;
  // Counts appear under all the boxes or under none: a single one too wide for its slot hides the
  // rest too. The full text stays in the tooltip of the label.
  const hasCounts = groups.every(({ count }) => textWidth(`n = ${count}`, `11px ${CHART_FONT}`) <= slot - 6);
  return (
    <PlotFrame
      scales={scales}
      label="Bivariate box plot"
      xTitle={x.name}
      yTitle={y.name}
      xTicks={groups.map(({ state, count }, i) => {
        const { shift, textAnchor } = labelPlace(i, groups.length);
        // A shift of -1 or 1 moves the anchor from the middle to the left or right edge of the
        // box, in step with the start or end anchor.
        const at = middleOf(i) + (shift * width) / 2;
        return (
          <g key={state} textAnchor={textAnchor}>
            <title>{`${state}, n = ${count}`}</title>
            <text
              x={at}
              y={BOX.bottom + 15}
              fontSize={11.5}
              fontWeight={600}
              fill="var(--colorNeutralForeground1)"
            >
              {fitTextWithEllipsis(truncateText(state, 24), roomOf(textAnchor), `600 11.5px ${CHART_FONT}`)}
            </text>
            {hasCounts && (
              <text x={at} y={BOX.bottom + 29}>
                n = {count}
              </text>
            )}
          </g>
        );
      })}
    >
      {groups.map((group, i) => (
        <Box key={group.state} {...{ group, scales, width, color }} middle={middleOf(i)} />
      ))}
    </PlotFrame>
  );
}

/** The outer labels of several start and end at their boxes, so that they don't leave the picture. */
export function labelPlace(
  i: number,
  count: number,
): { shift: number; textAnchor: 'start' | 'middle' | 'end' } {
  // A lone group is both first and last, so it must not count as outer; its label stays centred.
  if (count > 1 && i === 0) return { shift: -1, textAnchor: 'start' };
  if (count > 1 && i === count - 1) return { shift: 1, textAnchor: 'end' };
  return { shift: 0, textAnchor: 'middle' };
}

interface BoxProps {
  group: BoxGroup;
  scales: PlotScales;
  middle: number;
  width: number;
  color: string;
}

function Box({ group, scales, middle, width, color }: BoxProps) {
  const ink = useInk();
  const stroke = ink(color);
  // From here on these are pixels, which grow downwards: q3 lies above q1, so the box starts at q3
  // and is q1 - q3 high. The height is kept at 1 or more, so that equal quartiles still show.
  const [min, q1, median, q3, max, mean] = (['min', 'q1', 'median', 'q3', 'max', 'mean'] as const).map(
    (key) => scales.y(group[key]),
  );
  const cap = width / 3;
  const left = middle - width / 2;
  return (
    <g stroke={stroke}>
      <path
        d={`M${middle} ${min}V${max}M${middle - cap} ${min}h${2 * cap}M${middle - cap} ${max}h${2 * cap}`}
      />
      {/* The ground keeps the whisker from showing through. */}
      <rect
        x={left}
        y={q3}
        width={width}
        height={Math.max(1, q1 - q3)}
        fill="var(--colorNeutralBackground1)"
        stroke="none"
      />
      <rect x={left} y={q3} width={width} height={Math.max(1, q1 - q3)} fill={stroke} fillOpacity={0.25} />
      <line x1={left} x2={left + width} y1={median} y2={median} strokeWidth={2} />
      <circle cx={middle} cy={mean} r={2.5} fill={ink(TREND_COLOR)} stroke="none" />
    </g>
  );
}
