/*
 * Draws the contours of a joint as filled polygons, with a trend line, percentages and the
 * measures of association over them. All parts go through the same scales, which are fitted to the
 * contour points. Polygons are painted in the order of the report, the first with the strongest
 * fill and later ones fainter.
 */
import { useId } from 'react';
import type { BivariateReportOf, PairPoint } from '../../../common/routes/pairReportTypes';
import { PlotFrame, pointScales } from '../../kit/charts/PlotFrame';
import { MutedText } from '../../kit/text/MutedText';
import { BIVARIATE_ACCENT } from '../../widgets/charts/chartColors';
import { useInk } from '../../widgets/charts/useInk';
import { POINTS_BOX } from './BivariateScatter';
import { AssociationText, TrendLine } from './TrendLine';

/** The exact joint of two normal nodes: lines around given shares of its probability. */
export function BivariateContours({ report }: { report: BivariateReportOf<'contour'> }) {
  const ink = useInk();
  // The clip path is referred to by id, and ids count for the whole page, so two plots must not
  // share one. Both hooks stand before the early return, since React needs them called on every
  // render.
  const clipId = useId();
  // Fewer than three points enclose no area.
  const contours = (report.contours ?? []).filter(({ points }) => points.length >= 3);
  if (!contours.length) return <MutedText>No contours to plot.</MutedText>;
  const scales = pointScales(
    POINTS_BOX,
    contours.flatMap(({ points }) => points),
  );
  const color = ink(BIVARIATE_ACCENT);
  const place = ([x, y]: PairPoint) => [scales.x(x), scales.y(y)];
  const { left, top, right, bottom } = scales;
  return (
    <PlotFrame scales={scales} label="Bivariate contours" xTitle={report.x.name} yTitle={report.y.name}>
      <clipPath id={clipId}>
        <rect x={left} y={top} width={right - left} height={bottom - top} />
      </clipPath>
      {contours.map(({ level, points }, i) => (
        <polygon
          key={level}
          points={points.map((point) => place(point).join()).join(' ')}
          fill={color}
          fillOpacity={0.06 + 0.05 * (contours.length - 1 - i)}
          stroke={color}
          strokeWidth={1.4}
        />
      ))}
      <g clipPath={`url(#${clipId})`}>
        <TrendLine scales={scales} regression={report.regression} />
      </g>
      <g fontSize={11} fill="var(--colorNeutralForeground2)" textAnchor="middle">
        {contours.map(({ level, points }) => {
          // The label goes 4 pixels above the point with the largest y value. The search compares
          // data values, not pixels, where up would be smaller; on a tie the first point stays.
          const [x, y] = place(points.reduce((highest, point) => (point[1] > highest[1] ? point : highest)));
          return (
            <text key={level} x={x} y={y - 4}>
              {Math.round(100 * level)}%
            </text>
          );
        })}
      </g>
      <AssociationText
        scales={scales}
        association={{ ...report, exact: true }}
        word="exact"
        tip="Exact - the contours, r, ρ and the trend line are closed form (linear-Gaussian island); no particles were drawn"
      />
    </PlotFrame>
  );
}
