/*
 * Draws a bar chart in SVG that ranks inputs by their mutual information with the target, greatest
 * first. The label column is measured from the names, and the bars share what is left up to a
 * fixed right edge, with the values in a column beyond it. All sizes are in units of the view box,
 * which scales down with the page but not above its own width.
 */
import type { MutualInformationRow } from '../../../common/routes/sensitivityReportTypes';
import { CHART_FONT, truncateText } from '../../kit/charts/chartText';
import { figureWidthAt } from '../../kit/charts/textMeasure';
import { TipOnDemand } from '../../kit/controls/Tooltips';
import { MultilineText } from '../../kit/text/MultilineText';
import { MutedText } from '../../kit/text/MutedText';
import { useInk } from '../../widgets/charts/useInk';
import { originLines } from './inputTip';

const WIDTH = 820;
const MARGIN = 6;
const TITLE = 26;
const ROW = 24;
/**
 * `right` is where the bar tracks end; the rest up to `VALUE_END` is kept for the figures in bits.
 */
const BAR = { right: 724, height: 16 };
/** The column of the names is as wide as they are, and no wider than this. */
const MOST_LABEL = 352;
const LABEL_GAP = 18;
/** In characters. */
const MOST_NAME = 54;
const VALUE_END = 812;

interface MutualInformationChartProps {
  rows: readonly MutualInformationRow[];
  targetName?: string;
  /** Given where inputs of several networks stand together. */
  netName?(networkId: string): string;
  color?: string;
}

/** How much each input tells about the target. */
export function MutualInformationChart({ rows, targetName, netName, color }: MutualInformationChartProps) {
  // Called before the early return, since React needs the same hooks in the same order on every
  // render.
  const ink = useInk();
  // An empty list has to leave here: below, `sorted[0]` would be undefined and the widest label
  // minus infinity.
  if (!rows.length)
    return <MutedText>No mutual information to show — no covered inputs in the TRAVEX population.</MutedText>;
  // `toSorted` makes a copy, so the caller's rows keep their order.
  const sorted = rows.toSorted((a, b) => b.mi - a.mi);
  // The greatest value fills the track. The floor keeps the division below defined when every
  // value is 0.
  const scale = Math.max(1e-9, sorted[0].mi);
  const top = MARGIN + (targetName ? TITLE : 0);
  // Three rows under a title give 6 + 26 + 24 * 3 + 6 = 110.
  const height = top + ROW * rows.length + MARGIN;
  const labelEnd = Math.min(MOST_LABEL, Math.ceil(Math.max(...rows.map(labelWidth))));
  const barStart = labelEnd + LABEL_GAP;
  // A widest label of 200 puts the bars at 218 and leaves them 506; at the limit of 352 they start
  // at 370 and keep 354.
  const space = BAR.right - barStart;
  return (
    <svg
      viewBox={`0 0 ${WIDTH} ${height}`}
      role="img"
      aria-label={targetName ? `Mutual information chart — ${targetName}` : 'Mutual information chart'}
      style={{ display: 'block', width: '100%', maxWidth: WIDTH, fontVariantNumeric: 'tabular-nums' }}
      fontFamily={CHART_FONT}
      fontSize={12}
      fill="var(--colorNeutralForeground1)"
    >
      {targetName && (
        <text x={(barStart + BAR.right) / 2} y={17} textAnchor="middle" fontSize={13.5} fontWeight={700}>
          {truncateText(targetName, 80)}
        </text>
      )}
      {sorted.map((row, i) => {
        // The first row under a title is centred at 32 + 12 = 44, so its bar reaches from 36 to
        // 52.
        const center = top + ROW * i + ROW / 2;
        const name = nameOf(row);
        // Without `netName` or a network id this is falsy, and the filter below drops the line
        // from the tip.
        const network = row.sensitivityNetwork && netName?.(row.sensitivityNetwork);
        const tip = [name, network && `Network: ${network}`, ...originLines(row)].filter(Boolean);
        const bar = { x: barStart, y: center - BAR.height / 2, height: BAR.height, rx: 3 };
        return (
          <g key={`${row.sensitivityNetwork}/${row.sensitivityNode}`}>
            <TipOnDemand content={<MultilineText text={tip.join('\n')} />}>
              <text x={labelEnd} y={center + 4} textAnchor="end" fontWeight={600} style={{ cursor: 'help' }}>
                {truncateText(name, MOST_NAME)}
                {row.exact && (
                  <tspan fontSize={10} fill="var(--colorStatusSuccessForeground1)">
                    {' ▲'}
                  </tspan>
                )}
              </text>
            </TipOnDemand>
            <rect {...bar} width={space} fill="var(--colorNeutralBackground4)" />
            <rect
              {...bar}
              width={Math.max(2, (row.mi / scale) * space)}
              fill={color ? ink(color) : 'var(--colorBrandBackground)'}
            />
            <text x={VALUE_END} y={center + 4} textAnchor="end">
              {row.mi.toFixed(3)} bits
            </text>
          </g>
        );
      })}
    </svg>
  );
}

/**
 * Falls back to the node's id when the name is missing or empty.
 */
function nameOf({ sensitivityName, sensitivityNode }: MutualInformationRow): string {
  return sensitivityName || sensitivityNode || '';
}

/**
 * Measures the name as it is drawn: cut to the same length, at size 12 and weight 600. The extra
 * 14 make room for the mark of an exact row.
 */
function labelWidth(row: MutualInformationRow): number {
  return figureWidthAt(truncateText(nameOf(row), MOST_NAME), 12, 600) + (row.exact ? 14 : 0);
}
