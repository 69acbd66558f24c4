/*
 * Draws one horizontal bar for each network as an SVG, with percent grid lines behind and an
 * optional mark for the prior. The layout comes first: the measured names set the width of the
 * left column, then each row gets its top and height from the lines its name wraps to. The sum of
 * the heights places the axis labels and the size of the view box. All positions are in view box
 * units, which scale down with the page but not above their own size.
 */
import { formatProbabilityAsPercent } from '../../engine/figures/figureTexts';
import { wrapTwoLines } from '../../kit/charts/chartText';
import { BRAND_BLUE } from '../../kit/charts/displayColours';
import { chartFontFamily, textWidth } from '../../kit/charts/textMeasure';
import { TipOnDemand } from '../../kit/controls/Tooltips';
import { useInk } from '../../widgets/charts/useInk';

const PLOT = 380;
const TOP = 8;
const TEXT = 'var(--colorNeutralForeground1)';

interface PosteriorRow {
  name: string;
  posterior: number;
  prior: number;
  /**
   * Sets the name and the percentage in bold, and so also the font that the name is measured in.
   */
  best: boolean;
}

interface PosteriorChartProps {
  rows: readonly PosteriorRow[];
  /** Marks what was believed before. */
  showPrior: boolean;
}

/** How probable each network is. */
export function PosteriorChart({ rows, showPrior }: PosteriorChartProps) {
  const color = useInk()(BRAND_BLUE);
  const family = chartFontFamily();
  // Has to match the size and the weights drawn below, or names would be measured narrower or
  // wider than they appear.
  const fontOf = (best: boolean) => `${best ? 600 : 400} 12px ${family}`;
  const widest = Math.max(...rows.map(({ name, best }) => textWidth(name, fontOf(best))));
  // Between 120 and 300: a widest name of 150 gives 168, one of 400 gives 300 and is wrapped.
  // Without rows the widest is -Infinity, and the lower bound holds.
  const left = Math.ceil(Math.min(300, Math.max(120, widest + 18)));
  // Running bottom edge of the rows: heights of 30 and 45 give tops of 8 and 38, and a foot of 83.
  let foot = TOP;
  const placed = rows.map((row) => {
    // Takes off the same 18 that was added to the widest name, so a name that sets the column's
    // width still fits on one line.
    const lines = wrapTwoLines(row.name, left - 18, fontOf(row.best));
    const height = lines.length > 1 ? 45 : 30;
    const top = foot;
    foot += height;
    return { ...row, lines, top, height };
  });
  // The 70 on the right leaves room for the percentage after a full bar, the 26 below for the axis
  // labels.
  const [width, height] = [left + PLOT + 70, foot + 26];
  return (
    <svg
      role="img"
      aria-label="Probability of each network given the data"
      viewBox={`0 0 ${width} ${height}`}
      width="100%"
      fontFamily={family}
      fontSize={12}
      style={{ display: 'block', maxWidth: width, fontVariantNumeric: 'tabular-nums' }}
    >
      {[0, 0.25, 0.5, 0.75, 1].map((share) => (
        <g key={share} fill="var(--colorNeutralForeground3)" fontSize={11} textAnchor="middle">
          <path
            d={`M${left + PLOT * share} ${TOP}V${foot}`}
            stroke={share ? 'var(--colorNeutralStroke3)' : 'var(--colorNeutralStroke1)'}
          />
          <text x={left + PLOT * share} y={foot + 16}>
            {100 * share}%
          </text>
        </g>
      ))}
      {placed.map(({ name, posterior, prior, best, lines, top, height: own }, i) => {
        // Bar, percentage and name are centred on this. Two lines of a name lie 7.5 above and
        // below it.
        const middle = top + own / 2;
        const bar = PLOT * posterior;
        // The corner radius can't exceed the bar's length: a bar 2 long gets a radius of 2, where
        // 4 would make the path's first horizontal step run backwards.
        const r = Math.min(4, bar);
        const priorText = showPrior ? ` (prior ${formatProbabilityAsPercent(prior)})` : '';
        return (
          <TipOnDemand
            key={i}
            content={`${name}: ${formatProbabilityAsPercent(posterior)} given the data${priorText}`}
          >
            <g fill={TEXT} fontWeight={best ? 600 : 400}>
              <rect x={0} y={top} width={width} height={own} fill="transparent" />
              {lines.map((line, k) => (
                <text
                  key={line}
                  x={left - 10}
                  y={middle + 15 * (k - (lines.length - 1) / 2)}
                  textAnchor="end"
                  dominantBaseline="central"
                >
                  {line}
                </text>
              ))}
              {bar > 0 && (
                <path
                  d={`M${left} ${middle - 8}h${bar - r}q${r} 0 ${r} ${r}v${16 - 2 * r}q0 ${r} ${-r} ${r}h${r - bar}z`}
                  fill={color}
                />
              )}
              {showPrior && <rect x={left + PLOT * prior - 1} y={top + 3} width={2} height={own - 6} />}
              <text x={left + bar + 8} y={middle} dominantBaseline="central">
                {formatProbabilityAsPercent(posterior)}
              </text>
            </g>
          </TipOnDemand>
        );
      })}
    </svg>
  );
}
