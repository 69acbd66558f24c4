/*
 * Draws one bar for each state of a node, in the first of three layouts that fits: label beside
 * the bar, label above it, or a dense SVG chart. StateBars measures the labels at the clamped font
 * size, compares the height of the rows with maxHeight, and hands over to CompactBars when neither
 * row layout fits. Every layout divides by the same top, the largest value, so bar lengths compare
 * states with one another and not with 100 %. The bar and figure widths are exported because the
 * chart of several cases draws its rows with the same measures.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { memo } from 'react';
import type { ResultValue } from '../../../common/document/resultTypes';
import { BRAND_BLUE } from '../../kit/charts/displayColours';
import { TruncatedAxisTick } from '../../kit/charts/TruncatedAxisTick';
import { figureWidthAt, tickIndices, widestText } from '../../kit/charts/textMeasure';
import { DelayedTooltip, TruncationTooltip } from '../../kit/controls/Tooltips';
import { formatProbabilityPercent, formatProbabilityWithPercent } from './numberFormats';
import { ProbabilityText } from './ProbabilityText';
import { useInk } from './useInk';

/**
 * In pixels. Given to whatever is above zero, so that a very rare state still looks different from
 * a zero.
 */
const MIN_BAR_WIDTH = 2;
/**
 * In pixels. Short figures don't make the column narrower, and an empty list of figures still gets
 * a finite width.
 */
export const MIN_FIGURE_WIDTH = 40;

interface StateBarsProps {
  /** In display order; their labels differ. */
  values: readonly ResultValue[];
  color?: string;
  /** Least height of the compact chart. */
  height?: number;
  /**
   * The compact chart takes it as it is; the rows hold it between 11 and 13 px.
   */
  fontSize?: number;
  /** Height of a state in the compact chart. */
  rowHeight?: number;
  /**
   * Decides which layout fits, and caps the compact chart even where height asks for more.
   */
  maxHeight?: number;
  /**
   * Labels wider than this move above their bars; the compact chart has a limit of its own.
   */
  maxLabelWidth?: number;
  /** The upper bound that a sampled result gives for a state that came out zero. */
  zeroBound?: number;
  /**
   * Matched by label; their zeros are shown as true zeros even when there is a zeroBound.
   */
  impossibleStates?: readonly string[];
  /** A zero is a true zero. */
  exact?: boolean;
}

const useStyles = makeStyles({
  list: { display: 'flex', flexDirection: 'column', gap: '6px', fontVariantNumeric: 'tabular-nums' },
  row: { display: 'flex', alignItems: 'center', gap: '5px' },
  label: {
    flexShrink: 0,
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    // The dots of capital umlauts would be cut.
    padding: '2px 0',
    margin: '-2px 0',
    // As they are measured.
    fontVariantNumeric: 'normal',
    color: 'var(--colorNeutralForeground2)',
  },
  // So light that nobody reads it as 100 %: the widest bar is the largest probability.
  track: { flex: 1, minWidth: 0, borderRadius: '3px', background: 'var(--colorNeutralBackground3)' },
  bar: { height: '100%', borderRadius: '3px' },
  value: { flexShrink: 0, whiteSpace: 'nowrap', textAlign: 'right', fontWeight: 600 },
  bound: { fontWeight: 400, color: 'var(--colorNeutralForeground3)' },
});

/** The probabilities of a node's states as bars; many states in little room become a chart. */
export const StateBars = memo(function StateBars({
  values,
  color = BRAND_BLUE,
  height = 84,
  fontSize = 9,
  rowHeight = 15,
  maxHeight = 180,
  maxLabelWidth = 88,
  zeroBound,
  impossibleStates = [],
  exact = false,
}: StateBarsProps) {
  const styles = useStyles();
  const fill = useInk()(color);
  // 9 becomes 11, 12 stays and 20 becomes 13. The labels are measured at this size, so the rows
  // must be drawn at it too.
  const labelSize = Math.min(13, Math.max(fontSize, 11));
  const barHeight = Math.max(10, labelSize);
  const widest = widestText(
    values.map(({ label }) => label),
    labelSize,
  );
  // With no values, or only zeros, this is 1, so that the shares below never divide by zero.
  const top = Math.max(0, ...values.map(({ value }) => value)) || 1;
  const rows = Math.max(1, values.length);
  // With the defaults a row counts 11 + 8 = 19 px, so nine states (171 px) fit into 180 and ten
  // (190 px) don't.
  const beside = widest + 2 <= maxLabelWidth && rows * (barHeight + 8) <= maxHeight;
  // A label line adds 15 px by default, which makes 34 px for each state: five fit into 180 px,
  // six don't.
  const stacked = rows * (Math.round(labelSize * 1.35) + barHeight + 8) <= maxHeight;
  // The compact height grows with the states but stays within maxHeight: by default 10 states get
  // 150 px, and 20 get 180 instead of 300. The hooks must stay above this return, because React
  // needs the same hooks in each render.
  if (!beside && !stacked)
    return (
      <CompactBars
        values={values}
        top={top}
        fill={fill}
        fontSize={fontSize}
        height={Math.min(maxHeight, Math.max(height, rows * rowHeight))}
      />
    );

  // rowHeight counts only where it exceeds the bar by more than 10 px: 26 with a 12 px bar gives
  // 18, while the default 15 with an 11 px bar gives 13.
  const lineHeight = Math.max(barHeight + 2, rowHeight - 8);
  const labelWidth = Math.min(maxLabelWidth, Math.ceil(widest) + 2);
  // A zero is shown as an upper bound only if a positive bound is given, the result isn't exact
  // and the state isn't listed as impossible.
  const isUnresolved = ({ label, value }: ResultValue) =>
    value === 0 && !!zeroBound && zeroBound > 0 && !exact && !impossibleStates.includes(label);
  const bound = `≤ ${formatProbabilityPercent(zeroBound ?? 0)}`;
  // Measures the text that each row may show, bounds included, so that the widest one sets the
  // column for all rows.
  const figures = values.map((state) =>
    isUnresolved(state) ? bound : formatProbabilityPercent(state.value),
  );
  const width = Math.max(MIN_FIGURE_WIDTH, figuresWidth(figures, labelSize));
  return (
    <div className={styles.list} style={{ fontSize: labelSize, lineHeight: beside ? 1.2 : 1.35 }}>
      {values.map((state) => {
        // Built once and placed either in the bar's own row or in a row above it.
        const label = (
          <TruncationTooltip content={state.label}>
            <span className={styles.label} style={beside ? { width: labelWidth } : { maxWidth: '100%' }}>
              {state.label}
            </span>
          </TruncationTooltip>
        );
        const unresolved = isUnresolved(state);
        // The assertion on zeroBound holds because isUnresolved is true only with a bound above 0.
        const tip = unresolved
          ? `95% upper bound — below the particle resolution (${formatProbabilityPercent(zeroBound!)})`
          : formatProbabilityWithPercent(state.value);
        return (
          <div key={state.label}>
            {!beside && <div className={styles.row}>{label}</div>}
            <div className={styles.row} style={{ minHeight: beside ? lineHeight : undefined }}>
              {beside && label}
              <div className={styles.track} style={{ height: barHeight }}>
                <div className={styles.bar} style={barStyle(state.value, top, fill)} />
              </div>
              <DelayedTooltip content={tip}>
                <span className={mergeClasses(styles.value, unresolved && styles.bound)} style={{ width }}>
                  {unresolved ? bound : <ProbabilityText value={state.value} />}
                </span>
              </DelayedTooltip>
            </div>
          </div>
        );
      })}
    </div>
  );
});

/** The width of a column of bold figures, so that all bars beside it end on one line. */
export function figuresWidth(figures: readonly string[], fontSize: number): number {
  // Weight 600 must match the weight the figures are drawn with, or they could outgrow the column.
  // An empty list gives -Infinity, so the row charts take the maximum with MIN_FIGURE_WIDTH.
  return Math.max(...figures.map((text) => Math.ceil(figureWidthAt(text, fontSize, 600))));
}

/** A bar that fills its share of the track; what isn't zero can always be seen. */
export function barStyle(value: number, top: number, fill: string) {
  // A value of 0.2 under a top of 0.5 fills 40 % of the track. The top must be above 0; negative
  // values get no width.
  return {
    width: `${Math.max(0, (value / top) * 100)}%`,
    minWidth: value > 0 ? MIN_BAR_WIDTH : 0,
    background: fill,
  };
}

interface CompactBarsProps {
  values: readonly ResultValue[];
  /**
   * Above 0, since values are divided by it; StateBars passes 1 when all values are zero.
   */
  top: number;
  fill: string;
  fontSize: number;
  height: number;
}

/** A bar for each state, with the names and the figures that have room. */
function CompactBars({ values, top, fill, fontSize, height }: CompactBarsProps) {
  // The labels that get a tick at this height; the others have a bar and a tooltip, and a figure
  // only if a step is higher than the font.
  const shown = new Set(tickIndices(values.length, height).map((i) => values[i].label));
  // Only the labels that are shown are measured, so a long hidden one takes no room from the bars.
  const axisWidth = Math.min(88, Math.max(30, Math.ceil(widestText([...shown], fontSize)) + 6));
  // Leaves 2 px free above the first state and below the last: 84 px for 10 states give 8 px each.
  const step = (height - 4) / values.length;
  const figures = values.map(({ value }) => formatProbabilityPercent(value));
  // The 8 px are a gap of 4 on either side of the longest bar. With an axis of 60 and figures of
  // 32 the room is 100, so in a 300 px wide chart half of top is drawn 100 px long.
  const room = axisWidth + 8 + figuresWidth(figures, fontSize);
  return (
    <svg width="100%" height={height} role="img" aria-label="Probabilities of the states">
      {values.map(({ label, value }, i) => (
        <g key={label} transform={`translate(0 ${2 + i * step})`}>
          <TruncatedAxisTick
            x={axisWidth}
            y={step / 2}
            payload={{ value: label }}
            fontSize={fontSize}
            show={shown}
            width={axisWidth}
          />
          <rect
            x={axisWidth + 4}
            y={step * 0.1}
            height={step * 0.8}
            rx={Math.min(2, step * 0.4)}
            fill={fill}
            style={{
              width: `max(${value > 0 ? MIN_BAR_WIDTH : 0}px, (100% - ${room}px) * ${value / top})`,
            }}
          >
            <title>{`${label}: ${formatProbabilityWithPercent(value)}`}</title>
          </rect>
          <text
            x="100%"
            y={step / 2}
            dy="0.35em"
            textAnchor="end"
            fontSize={fontSize}
            fontWeight={600}
            fill="var(--colorNeutralForeground1)"
          >
            {(step > fontSize || shown.has(label)) && <ProbabilityText value={value} />}
          </text>
        </g>
      ))}
    </svg>
  );
}
