/*
 * Scales the visible points of a law into a tiny SVG: vertical bars for a discrete law, otherwise
 * a line over a faintly filled area.
 */
import type { LawCurveSeries } from '../../../common/laws/lawCurve';
import { BRAND_BLUE } from '../../kit/charts/displayColours';
import { useInk } from '../../widgets/charts/useInk';
import { visibleStretch } from './previewRange';

const WIDTH = 36;
const HEIGHT = 16;

/** A law's shape as a picture beside its name. */
export function SmallCurve({ series }: { series: LawCurveSeries }) {
  const color = useInk()(BRAND_BLUE);
  const points = visibleStretch(series);
  // A single point has no shape to show, so a law with one visible value gets no picture.
  if (points.length < 2) return null;
  const from = points[0].x;
  // Falls back to 1 when the points share one x, which avoids a division by zero.
  const width = points.at(-1)!.x - from || 1;
  const peak = Math.max(...points.map(({ y }) => y)) || 1;
  // Leaves a one-pixel margin: x runs from 1 to 35, and y from 15 at zero height up to 1 at the
  // peak.
  const places = points.map(
    ({ x, y }) => [((x - from) / width) * (WIDTH - 2) + 1, HEIGHT - 1 - (y / peak) * (HEIGHT - 2)] as const,
  );
  const line = places.map((place) => place.map((at) => at.toFixed(1)).join()).join('L');
  const bars = places.map(([x, y]) => `M${x.toFixed(1)},${HEIGHT - 1}V${y.toFixed(1)}`).join('');
  return (
    <svg
      width={WIDTH}
      height={HEIGHT}
      aria-hidden="true"
      fill="none"
      stroke={color}
      style={{ flexShrink: 0 }}
    >
      {series.kind === 'discrete' ? (
        <path d={bars} strokeWidth={1.5} />
      ) : (
        <>
          <path
            d={`M1,${HEIGHT - 1}L${line}L${WIDTH - 1},${HEIGHT - 1}Z`}
            fill={color}
            fillOpacity={0.16}
            stroke="none"
          />
          <path d={`M${line}`} strokeWidth={1.4} strokeLinejoin="round" />
        </>
      )}
    </svg>
  );
}
