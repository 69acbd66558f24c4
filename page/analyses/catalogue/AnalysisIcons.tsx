/*
 * Draws icons as inline SVG components that can stand wherever a FluentIcon is expected. One
 * function puts a drawing into a shared frame of 24 by 24 units, and a helper places the circles
 * of the scatter pictures. The drawings are built once, when the module loads, and each rendering
 * reuses them.
 */
import type { FluentIcon } from '@fluentui/react-icons';
import type { ReactNode, SVGProps } from 'react';

/** Line pictures for what the icon set lacks: drawn in the colour and size of the text around them. */
function icon(drawing: ReactNode) {
  // The caller's props are spread last, so they can override the size, the stroke or aria-hidden.
  // The cast only satisfies the type: the value is a plain function component.
  return ((props: SVGProps<SVGSVGElement>) => (
    <svg
      width="1em"
      height="1em"
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.4}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      {...props}
    >
      {drawing}
    </svg>
  )) as FluentIcon;
}

/**
 * The key is made of the coordinates, so a drawing must not place two dots on the same spot.
 */
const dots = (places: [number, number][], r = 1.3) =>
  places.map(([x, y]) => <circle key={`${x} ${y}`} cx={x} cy={y} r={r} />);

/**
 * The inner lines at 9.2 and 14.8 cut the square from 3.5 to 20.5 into near thirds, and are
 * thinner than the frame's 1.4.
 */
export const DependencyIcon = icon(
  <>
    <rect x="3.5" y="3.5" width="17" height="17" rx="2.5" />
    <path d="M9.2 3.5v17M14.8 3.5v17M3.5 9.2h17M3.5 14.8h17" strokeWidth={1} />
  </>,
);

export const BivariateIcon = icon(
  <>
    <path d="M4 3.5V20h16.5" />
    {dots([
      [8, 16],
      [10.8, 12.6],
      [13.4, 13.6],
      [15.8, 9],
      [19, 6],
    ])}
  </>,
);

/**
 * The dashed line stands at 15.6, on the falling side of the curve, and marks off its right tail.
 */
export const RiskIcon = icon(
  <>
    <path d="M3 20h18" opacity={0.45} />
    <path d="M3 19.5c3.6 0 4.2-14.5 7.6-14.5 3.6 0 4 12.6 10.4 14.2" />
    <path d="M15.6 13.8V20" strokeDasharray="1.6 2" />
  </>,
);

/** A flask. */
export const DataAnalysisIcon = icon(
  <path d="M9 3.5h6M10 3.5v6L4.9 18a1.7 1.7 0 0 0 1.5 2.5h11.2a1.7 1.7 0 0 0 1.5-2.5L14 9.5v-6M7.6 14.5h8.8" />,
);

export const BalanceIcon = icon(
  <path d="M12 3.5v17M8 20.5h8M5 6.5h14M5 6.5l-2.5 7a2.7 2.7 0 0 0 5 0zM19 6.5l-2.5 7a2.7 2.7 0 0 0 5 0z" />,
);

/** Bars, and a tick over the one that wins. */
export const ModelComparisonIcon = icon(
  <>
    <path d="M6 20.5v-5M12 20.5v-10M18 20.5v-7" strokeWidth={3} strokeLinecap="butt" />
    <path d="M3 20.5h18M9.2 5.2l2 2 3.8-4" />
  </>,
);

/** Points with a fitted line. */
export const DataFitIcon = icon(
  <>
    <path d="M3.5 19.5l17-14" strokeDasharray="2.6 2.4" />
    {dots([
      [6, 13.5],
      [9.5, 17.5],
      [12.5, 9],
      [16.5, 12.5],
      [18, 4.5],
    ])}
  </>,
);

/** A line that goes on as a widening forecast. */
export const TimeSeriesChartIcon = icon(
  <>
    <path d="M3 16l3.5-5 3 3.5L13.5 9" />
    <path d="M13.5 9l7-4.5M13.5 9l7 1.5M13.5 9l7 7" strokeDasharray="2 2" />
  </>,
);

/**
 * Four bars, 18, 14, 8.5 and 4 units wide from top to bottom.
 */
export const TornadoIcon = icon(<path d="M3 5h18M5 9.7h14M8 14.3h8.5M10.5 19h4" strokeWidth={2.2} />);

export const SurfaceIcon = icon(
  <path d="M3 8.5c3-4 6-4 9 0s6 4 9 0M3 13.5c3-4 6-4 9 0s6 4 9 0M3 18.5c3-4 6-4 9 0s6 4 9 0" />,
);
