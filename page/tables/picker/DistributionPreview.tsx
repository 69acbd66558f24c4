/*
 * Draws a small chart of one law at several parameter settings, with a legend below. The curves
 * come from the law's token and parameter names, and are then scaled together into SVG paths and
 * axis ticks, so their shapes can be compared directly. Curves, paths and legend entries share one
 * index, which also picks the colour.
 */
import { makeStyles } from '@fluentui/react-components';
import { useMemo } from 'react';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { evenTicks } from '../../kit/charts/axisTicks';
import { useInk } from '../../widgets/charts/useInk';
import { PREVIEW_COLOURS, type PreviewCurve, previewSeries } from '../functions/pickerEntries';
import { previewRange, spikeCap } from './previewRange';

/**
 * Margins in pixels around the plot; the bottom one leaves room for the tick labels.
 */
const LEFT = 6;
const RIGHT = 6;
const TOP = 6;
const BOTTOM = 16;
/** Room above the highest value. */
const HEADROOM = 1.08;

const useStyles = makeStyles({
  preview: { display: 'flex', flexDirection: 'column', gap: '6px' },
  tick: { fontSize: '9.5px', fill: 'var(--colorNeutralForeground3)', fontVariantNumeric: 'tabular-nums' },
  legend: { display: 'flex', flexDirection: 'column', gap: '2px', fontSize: '11px', lineHeight: '15px' },
  entry: { display: 'flex', alignItems: 'baseline', gap: '6px' },
  swatch: { flexShrink: 0, width: '12px', height: '3px', borderRadius: '1px', translate: '0 -3px' },
});

interface DistributionPreviewProps {
  token: string;
  paramNames?: readonly string[];
  width?: number;
  height?: number;
}

/** A law at a few typical parameters, so that its shapes can be seen before it is chosen. */
export function DistributionPreview({
  token,
  paramNames,
  width = 236,
  height = 120,
}: DistributionPreviewProps) {
  const styles = useStyles();
  const ink = useInk();
  // The names are compared by identity, so a new array on each render would compute the curves and
  // the drawing anew.
  const curves = useMemo(() => previewSeries(token, paramNames), [token, paramNames]);
  const drawing = useMemo(() => drawCurves(curves, width, height), [curves, width, height]);
  // Stands after the hooks, as React needs the same hooks on every render.
  if (!curves.length) return null;
  const color = (i: number) => ink(PREVIEW_COLOURS[i % PREVIEW_COLOURS.length]);
  const base = height - BOTTOM;
  return (
    <div className={styles.preview}>
      <svg
        width={width}
        height={height}
        role="img"
        aria-label={`${token} at ${curves.length} settings: ${curves.map(({ label }) => label).join('; ')}`}
      >
        <line x1={LEFT} x2={width - RIGHT} y1={base} y2={base} stroke="var(--colorNeutralStroke1)" />
        {drawing.paths.map(({ line, area, dots }, i) => (
          <g key={i} fill="none" stroke={color(i)} strokeLinejoin="round">
            {area && <path d={area} fill={color(i)} fillOpacity={0.08} stroke="none" />}
            <path d={line} strokeWidth={dots ? 1.2 : 1.6} strokeOpacity={dots ? 0.55 : 1} />
            {dots?.map(([x, y], at) => (
              <circle key={at} cx={x} cy={y} r={1.8} fill={color(i)} stroke="none" />
            ))}
          </g>
        ))}
        {drawing.ticks.map(({ x, text, anchor }) => (
          <text key={text} x={x} y={height - 3} textAnchor={anchor} className={styles.tick}>
            {text}
          </text>
        ))}
      </svg>
      <div className={styles.legend}>
        {curves.map(({ label }, i) => (
          <div key={label} className={styles.entry}>
            <span className={styles.swatch} style={{ background: color(i) }} />
            {label}
          </div>
        ))}
      </div>
    </div>
  );
}

/** All curves over one common range. */
function drawCurves(curves: PreviewCurve[], width: number, height: number) {
  if (!curves.length) return { paths: [], ticks: [] };
  // The first curve decides for all, so one token's curves need to share a kind.
  const discrete = curves[0].series.kind === 'discrete';
  // Discrete curves span their first to last point, so they need at least one point and ascending
  // x. The others use a range chosen for the preview.
  const ranges = curves.map(({ series: { points } }) =>
    discrete ? [points[0].x, points.at(-1)!.x] : previewRange(points),
  );
  const low = Math.min(...ranges.map(([from]) => from));
  const high = Math.max(...ranges.map(([, to]) => to));
  const shown = curves.map(({ series }) => series.points.filter(({ x }) => x >= low && x <= high));
  // The floor keeps toY from dividing by 0 when the values are all 0.
  const top = Math.max(1e-12, ...shown.map(spikeCap));
  const base = height - BOTTOM;
  // When low equals high, the divisor 1 puts the point at the left margin. At the default width of
  // 236, low lies at 6 and high at 230.
  const toX = (x: number) => LEFT + ((x - low) / (high - low || 1)) * (width - LEFT - RIGHT);
  // Values above top are flattened to it. At height 120 the base is 104, so top lies at 104 - 98 /
  // 1.08, about 13, which leaves the headroom free above it.
  const toY = (y: number) => base - (Math.min(y, top) / (HEADROOM * top)) * (base - TOP);

  const paths = shown.map((points) => {
    // A line needs two points. The empty entry stays in the list, so that later curves keep the
    // index of their legend colour.
    if (points.length < 2) return { line: '' };
    const places = points.map(({ x, y }) => [toX(x), toY(y)] as const);
    const line = `M${places.map(([x, y]) => `${x.toFixed(1)},${y.toFixed(1)}`).join('L')}`;
    if (discrete) return { line, dots: places };
    // The area follows the line, drops to the base below its last point and returns to below its
    // first.
    const end = places.at(-1)![0].toFixed(1);
    return { line, area: `${line}L${end},${base}L${places[0][0].toFixed(1)},${base}Z` };
  });
  return { paths, ticks: axisTicks(low, high, discrete).map((tick) => ({ ...tick, x: toX(tick.value) })) };
}

function axisTicks(low: number, high: number, discrete: boolean) {
  const places = evenTicks(low, high, 2);
  // Rounding can make ticks coincide: 0, 0.5 and 1 become 0, 1 and 1, and the Set leaves 0 and 1.
  const values = discrete ? [...new Set(places.map(Math.round))] : places;
  // The outer labels are anchored inwards so they stay within the drawing; a single tick counts as
  // the first.
  return values.map((value, i) => ({
    value,
    text: discrete ? String(value) : formatSignificant(value, 3),
    anchor: i === 0 ? ('start' as const) : i === values.length - 1 ? ('end' as const) : ('middle' as const),
  }));
}
