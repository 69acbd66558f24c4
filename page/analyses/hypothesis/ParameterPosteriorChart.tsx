/*
 * Draws one row for each parameter, with its label, a mark for its posterior, and its mean and
 * interval in figures; rows for the population and for new groups follow below a rule. Everything
 * is first turned into one list of rows, from which the widths, the shared number of digits and
 * the value axis are worked out before anything is drawn. The mark is chosen by style and gets the
 * same placement data whichever style it is, so layout stays here and the shape of the mark is
 * left to the chosen component.
 */
import { formatSignificant } from '../../../common/document/stateIntervals';
import type { OverallPosterior, ParameterPosterior } from '../../../common/routes/hypothesisRouteTypes';
import { withMinusSign } from '../../../common/text/minusSign';
import { formatProbabilityAsPercent } from '../../engine/figures/figureTexts';
import { boundedNiceTicks } from '../../kit/charts/axisTicks';
import { intervalAxisRange } from '../../kit/charts/intervalCharts';
import { linearScale } from '../../kit/charts/scales';
import { chartFontFamily, fitTextWithEllipsis, textWidth } from '../../kit/charts/textMeasure';
import { TipOnDemand } from '../../kit/controls/Tooltips';
import { threeSignificant } from '../../kit/text/displayNumbers';
import { figureText } from '../../widgets/charts/figureFormats';
import { useInk } from '../../widgets/charts/useInk';
import { type PlacedPosterior, POSTERIOR_MARKS, type PosteriorMarkStyle } from './posteriorMarks';

/**
 * The plot has a fixed width in viewBox units. The columns for labels and figures grow around it,
 * so long labels widen the picture and do not squeeze the plot.
 */
const PLOT = 382;
const TOP = 22;
const FOOT = 30;
/** Between the parameters and what they say together. */
const GAP = 14;
const MOST_LABEL = 260;
const ROW_HEIGHT: Record<PosteriorMarkStyle, number> = { forest: 28, box: 36, curves: 46 };
const STYLE_NAME: Record<PosteriorMarkStyle, string> = {
  curves: '',
  forest: ', as a forest plot',
  box: ', as a box plot',
};

const TEXT = 'var(--colorNeutralForeground1)';
const HINT = 'var(--colorNeutralForeground3)';
const GRID = 'var(--colorNeutralStroke3)';
const AXIS = 'var(--colorNeutralStroke1)';

const PARAMETER = '#2F6FE0';
const POPULATION = '#3B4256';
const NEW_GROUP = '#8F959E';

interface ParameterPosteriorChartProps {
  parameters: readonly ParameterPosterior[];
  /** The population of the parameters, and groups that are not in the data. */
  overall?: readonly OverallPosterior[];
  /** "95%" */
  levelLabel: string;
  style?: PosteriorMarkStyle;
  showWeights?: boolean;
}

/** Where each parameter lies, with its mean and interval. */
export function ParameterPosteriorChart({
  parameters,
  overall = [],
  levelLabel,
  style = 'curves',
  showWeights = false,
}: ParameterPosteriorChartProps) {
  const ink = useInk();
  const family = chartFontFamily();
  const rows = chartRows(parameters, overall);
  // Asking for weights is not enough: without a weight on at least one parameter the column is
  // dropped, and the marks are sized by precision instead.
  const hasWeights = showWeights && parameters.some(({ weight }) => weight !== undefined);
  // One number of digits for all rows, so the figures in the column can be compared at a glance.
  const digits = neededDigits(rows);
  const valueText = ({ mean, lo, hi }: ChartRow) => {
    const [middle, from, to] = [mean, lo, hi].map((value) => withMinusSign(formatSignificant(value, digits)));
    return `${middle} [${from}, ${to}]`;
  };
  const fontOf = ({ kind }: ChartRow) => `${LABEL_FONT[kind]} 12px ${family}`;
  const labels = rows.map((row) => fitTextWithEllipsis(row.label, MOST_LABEL, fontOf(row)));
  // The widest label, after it is shortened, sets the left margin, with 18 units to spare and
  // never less than 90.
  const left = Math.ceil(Math.max(90, ...rows.map((row, i) => textWidth(labels[i], fontOf(row)) + 18)));
  const head = `mean [${levelLabel} interval]`;
  // Measured in the bold weight that only the population row uses, so the column has room for that
  // row as well as for the lighter ones.
  const values = [head, ...rows.map(valueText)].map((text) => textWidth(text, `600 11px ${family}`));
  const width = left + PLOT + Math.ceil(22 + Math.max(...values) + (hasWeights ? 52 : 0));
  const height = ROW_HEIGHT[style];
  const foot = TOP + rows.length * height + (overall.length ? GAP : 0);

  // A group that is not in the data may lie anywhere: its tails would leave no room for the others.
  const range = intervalAxisRange(rows.filter(({ kind }) => kind !== 'newGroup'));
  // The ticks come from the same range as the scale. The scale's result is used as a share of
  // PLOT, which place turns into a position across the picture.
  const scale = linearScale(range, boundedNiceTicks(...range), threeSignificant);
  const place = (value: number) => left + PLOT * scale.to(value);
  // Weights are used where they are shown, and a row without one counts as 0. Otherwise it is
  // precision, 1 / sd²: an sd of 0.5 gives 4 and an sd of 1 gives 1. An sd of 0 gives 0 and not
  // Infinity, which would shrink the marks of all other rows to nothing.
  const precisionOf = ({ sd, weight = 0 }: ChartRow) => (hasWeights ? weight : sd > 0 ? 1 / sd ** 2 : 0);
  // Only the parameters set the maximum, so the most precise one gets a share of 1, while the
  // population's share can go above 1. The tiny floor prevents division by zero when all
  // precisions are 0.
  const most = Math.max(1e-12, ...rows.filter(({ kind }) => kind === 'group').map(precisionOf));
  const population = rows.find(({ kind }) => kind === 'population');
  const Mark = POSTERIOR_MARKS[style];
  return (
    <svg
      role="img"
      aria-label={`Each parameter's posterior with its ${levelLabel} interval${STYLE_NAME[style]}`}
      viewBox={`0 0 ${width} ${foot + FOOT}`}
      width="100%"
      fontFamily={family}
      style={{ display: 'block', maxWidth: width, fontVariantNumeric: 'tabular-nums' }}
    >
      <g fontSize={11} fill={HINT}>
        {scale.ticks.map(({ value, label }) => (
          <g key={value}>
            <path d={`M${place(value)} ${TOP}V${foot}`} stroke={GRID} />
            <text x={place(value)} y={foot + 18} textAnchor="middle">
              {label}
            </text>
          </g>
        ))}
        <text x={left + PLOT + 12} y={TOP - 8}>
          {head}
        </text>
        {hasWeights && (
          <text x={width - 8} y={TOP - 8} textAnchor="end">
            weight
          </text>
        )}
      </g>
      <path d={`M${left} ${foot + 4}h${PLOT}`} stroke={AXIS} />
      {style === 'forest' && population && (
        <path
          d={`M${place(population.mean)} ${TOP}V${foot}`}
          stroke={ink(POPULATION)}
          strokeOpacity={0.35}
          strokeWidth={1.5}
        />
      )}
      {overall.length > 0 && (
        <path d={`M8 ${TOP + parameters.length * height + GAP / 2}H${width - 8}`} stroke={GRID} />
      )}
      {rows.map((row, i) => {
        const { kind, isGrey, weight } = row;
        // Rows after the parameters are moved down by GAP. In the curves style with three
        // parameters, the population starts at 22 + 3 × 46 + 14 = 174, and the rule above it lies
        // at 167, in the middle of the gap.
        const top = TOP + i * height + (kind === 'group' ? 0 : GAP);
        const middle = top + height / 2;
        const color = ink(kind === 'population' ? POPULATION : isGrey ? NEW_GROUP : PARAMETER);
        // The share that is printed: the population stands for the whole, 100%, and a row with no
        // weight gets no text. It is not the share handed to the mark below, which is relative to
        // the largest precision.
        const share = kind === 'population' ? 1 : weight;
        const placed: PlacedPosterior = {
          ...{ row, place, color, middle, height, ends: [left, left + PLOT] },
          isPopulation: kind === 'population',
          share: precisionOf(row) / most,
        };
        // The transparent rectangle fills the row so that the tip opens anywhere along it, not
        // only over the mark or the letters. A fill of none would not catch the pointer.
        return (
          <TipOnDemand key={row.key} content={tipOf(row, levelLabel)}>
            <g fill={TEXT} dominantBaseline="central">
              <rect x={0} y={top} width={width} height={height} fill="transparent" />
              <Mark {...placed} />
              <text
                x={left - 10}
                y={middle}
                fontSize={12}
                textAnchor="end"
                fontWeight={kind === 'population' ? 600 : undefined}
                fontStyle={kind === 'newGroup' ? 'italic' : undefined}
              >
                {labels[i]}
              </text>
              <g fontSize={11} fontWeight={kind === 'population' ? 600 : undefined}>
                <text x={left + PLOT + 12} y={middle}>
                  {valueText(row)}
                </text>
                {hasWeights && share !== undefined && (
                  <text x={width - 8} y={middle} textAnchor="end">
                    {formatProbabilityAsPercent(share)}
                  </text>
                )}
              </g>
            </g>
          </TipOnDemand>
        );
      })}
    </svg>
  );
}

/**
 * The common shape for both kinds of input. The id is left out because key and kind take over its
 * two uses.
 */
type ChartRow = Omit<OverallPosterior, 'id'> & {
  key: string;
  kind: 'group' | 'population' | 'newGroup';
  /** It is not, or hardly, learned from the data. */
  isGrey: boolean;
  notLearned?: boolean;
  weight?: number;
};

/**
 * Used to measure labels, so it must agree with the fontWeight and fontStyle the labels are drawn
 * with; otherwise they could be cut too early or run into the plot.
 */
const LABEL_FONT: Record<ChartRow['kind'], string> = {
  group: '400',
  population: '600',
  newGroup: 'italic 400',
};

function chartRows(
  parameters: readonly ParameterPosterior[],
  overall: readonly OverallPosterior[],
): ChartRow[] {
  // Parameters must come first: the vertical positions and the rule between the two parts count on
  // it. The "overall" prefix keeps these keys apart from the nodes, and an id other than
  // "population" is treated as a new group.
  return [
    ...parameters.map(
      (each): ChartRow => ({ ...each, key: each.node, kind: 'group', isGrey: !!each.notLearned }),
    ),
    ...overall.map((each): ChartRow => {
      const isPopulation = each.id === 'population';
      return {
        ...each,
        key: `overall ${each.id}`,
        kind: isPopulation ? 'population' : 'newGroup',
        isGrey: !isPopulation,
      };
    }),
  ];
}

/** Three digits, and more where an interval is narrow beside its values. */
function neededDigits(rows: readonly ChartRow[]): number {
  // Compares the larger end with the width of the interval. From 101.2 to 101.8 the ratio is about
  // 170, its logarithm 2.23 rounds up to 3, and 5 digits are needed to tell the ends apart. An
  // interval without width asks for 3, which avoids dividing by zero.
  const needed = rows.map(({ lo, hi }) => {
    const size = Math.max(Math.abs(lo), Math.abs(hi));
    return hi > lo ? Math.ceil(Math.log10(size / (hi - lo))) + 2 : 3;
  });
  // The most demanding row decides for all, within 3 to 6 digits. With no rows the result is 3.
  return Math.min(6, Math.max(3, ...needed));
}

/**
 * The tip formats each figure by itself with figureText, so its digits can differ from those
 * printed in the row.
 */
function tipOf({ label, mean, lo, hi, notLearned }: ChartRow, levelLabel: string) {
  const [middle, from, to] = [mean, lo, hi].map(figureText);
  const grey = notLearned ? ' — not learned from the data' : '';
  return `${label}: mean ${middle}, ${levelLabel} interval ${from} to ${to}${grey}`;
}
