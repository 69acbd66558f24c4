/*
 * Draws one variable's data and forecast as quantile bands over a shared step axis, and words the
 * values at the pointed step. Steps 0 to dataSteps - 1 hold data and later steps hold the
 * forecast; this one boundary places the bands, the shading, the labels and the readings alike.
 * Bands become lists of places with their quantiles, which are then turned into path text for the
 * drawing. The pointed step lives in SeriesPlot, which hands it back through the reading callback,
 * so the chart holds no state of its own.
 */
import { makeStyles } from '@fluentui/react-components';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { fourSignificant } from '../../widgets/charts/figureFormats';
import { useInk } from '../../widgets/charts/useInk';
import { ForecastArea, SeriesPlot, ValueAxis } from './SeriesPlot';
import {
  bandArea,
  dotsPath,
  type FanBand,
  fanStart,
  isFullBand,
  labelOfStep,
  PLOT_LEFT,
  PLOT_RIGHT,
  type Point,
  pathOf,
  stepInWords,
  stepScale,
  valueScale,
} from './seriesChartFrame';
import { FAN_COLORS, type MarkedStretch, placeMarkerLabels } from './seriesCharts';

/**
 * Plot edges in drawing units. The 40 units left under 180 in a height of 220 hold the step labels
 * at 194 and the axis title at 211.
 */
const TOP = 14;
const BOTTOM = 180;
/**
 * Pairs of indices into a FanBand: 0 and 4 are its 5% and 95% values, so this area covers 90%, and
 * the inner pair covers 50%.
 */
const OUTER = [0, 4] as const;
const INNER = [1, 3] as const;
const MEDIAN = 2;

/** A stretch of time, such as when a change came, in steps from 0; fractions are allowed. */
export type FanMarker = MarkedStretch;

/** A second fit, drawn over the first. */
interface FanOverlay {
  /**
   * Indexed from step 0 like the main band. The step axis is sized without the overlay, so it
   * should reach no further than the main fit.
   */
  band: readonly FanBand[];
  forecast: readonly FanBand[];
  label: string;
}

export interface Interval {
  lo: number;
  hi: number;
}

interface FanChartProps {
  /** The labels of the data's steps. */
  times: readonly string[];
  /**
   * The index is the step, and null keeps the place of a missing value so that later ones don't
   * shift.
   */
  observed: readonly (number | null)[];
  band: readonly FanBand[];
  forecast: readonly FanBand[];
  /** What the band is. */
  bandLabel: string;
  overlay?: FanOverlay;
  markers?: readonly FanMarker[];
  /** What is known of the last value where it is missing and `band` tells something else, such as a level. */
  lastValue?: FanBand;
  /** The interval of the mean at each step of the data. */
  sampling?: readonly (Interval | null)[];
}

const useStyles = makeStyles({
  legend: { display: 'flex', flexWrap: 'wrap', gap: '4px 14px', fontSize: '12px', lineHeight: '16px' },
  entry: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
});

/** One variable over time: its data, what is known of it there, and the fan of its forecast. */
export function FanChart(props: FanChartProps) {
  const {
    times,
    observed,
    band,
    forecast,
    bandLabel,
    overlay,
    markers = [],
    sampling = [],
    lastValue,
  } = props;
  const ink = useInk();
  // The longer list decides where the data end: 40 observed values under a band of 42 steps put
  // the first forecast step at 42.
  const dataSteps = Math.max(observed.length, band.length);
  const steps = stepScale(dataSteps + forecast.length);
  // The fan opens at the last data step. A last value of 13 gives five times 13, a fan without
  // width there; if that value is missing, `lastValue` or else the band itself is used. It is
  // undefined when the band has no full entry at that step.
  const start = fanStart(observed[dataSteps - 1], band[dataSteps - 1], lastValue);
  // Both fits go into one list so that they share an axis. Values that aren't finite don't count,
  // and values from 0 to 100 give an axis from -5 to 105.
  const scale = valueScale(
    [
      ...observed,
      ...(start ?? []),
      ...band.flat(),
      ...forecast.flat(),
      ...(overlay?.band.flat() ?? []),
      ...(overlay?.forecast.flat() ?? []),
    ],
    { top: TOP, bottom: BOTTOM, room: 0.05 },
  );
  const known = placed(band, 0);
  // The forecast's own index starts again at 0, so it is shifted by the number of data steps.
  const ahead = placed(forecast, dataSteps);
  // Without this extra place at the last data step, the fan would begin one step to the right,
  // detached from the data.
  const fan = start ? [[steps.x(dataSteps - 1), start] as const, ...ahead] : ahead;
  // Steps without a finite interval drop out, and the area then runs straight from one neighbour
  // to the next.
  const means = sampling.flatMap((interval, step) =>
    interval && isFiniteNumber(interval.lo) && isFiniteNumber(interval.hi)
      ? [{ x: steps.x(step), ...interval }]
      : [],
  );
  const blue = ink(FAN_COLORS.model);
  const brown = ink(FAN_COLORS.second);
  const purple = ink(FAN_COLORS.marker);
  // One list across data and forecast, so the overlay's lines run through the boundary unbroken.
  const second = overlay && [...placed(overlay.band, 0), ...placed(overlay.forecast, dataSteps)];
  // Dots shrink as steps crowd. With 201 data steps and no forecast, they lie 788 / 200 = 3.94
  // units apart, wider than a dot of 3.2.
  const radius = dataSteps > 600 ? 1 : dataSteps > 200 ? 1.6 : 2.4;

  // The place is taken from the original index before incomplete bands are dropped, so a gap never
  // moves the steps after it. Being a function declaration, it can be called above.
  function placed(bands: readonly FanBand[], from: number) {
    return bands.flatMap((each, i) => (isFullBand(each) ? [[steps.x(from + i), each] as const] : []));
  }
  // Takes one quantile of each placed band; neighbours of a dropped step are joined directly.
  const line = (bands: typeof known, quantile: number) =>
    pathOf(bands.map(([x, each]): Point => [x, scale.y(each[quantile])]));

  return (
    <SeriesPlot
      label={`Fan chart: ${bandLabel}`}
      height={220}
      steps={steps}
      top={TOP}
      bottom={BOTTOM}
      labelOf={(step) => labelOfStep(times, dataSteps, step)}
      title={forecast.length ? 'time — the shaded region is the forecast' : 'time'}
      idle="Hover over the chart to read the values at a time point."
      reading={(step) => <FanReading {...props} dataSteps={dataSteps} step={step} />}
      legend={overlay && <OverlayLegend label={overlay.label} blue={blue} brown={brown} />}
    >
      <ForecastArea steps={steps} dataSteps={dataSteps} top={TOP} bottom={BOTTOM} />
      <ValueAxis scale={scale} top={TOP} bottom={BOTTOM} />
      {placeMarkerLabels(markers, steps.x, PLOT_LEFT, PLOT_RIGHT).map(({ marker, x, anchor, row }) => (
        <g key={`${marker.mid} ${marker.label}`}>
          <rect
            x={steps.x(marker.lo)}
            y={TOP}
            width={Math.max(1, steps.x(marker.hi) - steps.x(marker.lo))}
            height={BOTTOM - TOP}
            fill={purple}
            fillOpacity={0.12}
          />
          <line x1={steps.x(marker.mid)} x2={steps.x(marker.mid)} y1={TOP} y2={BOTTOM} stroke={purple} />
          <text x={x} y={TOP + 12 + 12 * row} textAnchor={anchor} fontSize={10} style={{ fill: purple }}>
            {marker.label}
          </text>
        </g>
      ))}
      <path d={bandArea(known, OUTER, scale.y)} fill={blue} fillOpacity={0.14} />
      <path d={bandArea(known, INNER, scale.y)} fill={blue} fillOpacity={0.28} />
      {means.length > 0 && (
        <path
          d={pathOf(
            [
              ...means.map(({ x, hi }): Point => [x, scale.y(hi)]),
              ...means.map(({ x, lo }): Point => [x, scale.y(lo)]).reverse(),
            ],
            true,
          )}
          fill={blue}
          fillOpacity={0.6}
        >
          <title>The mean's 90% sampling band</title>
        </path>
      )}
      <path d={line(known, MEDIAN)} fill="none" stroke={blue} strokeWidth={1.6} />
      <path d={bandArea(fan, OUTER, scale.y)} fill={blue} fillOpacity={0.14} />
      <path d={bandArea(fan, INNER, scale.y)} fill={blue} fillOpacity={0.28} />
      <path d={line(fan, MEDIAN)} fill="none" stroke={blue} strokeWidth={1.6} strokeDasharray="5 3" />
      {second &&
        OUTER.map((edge) => (
          <path
            key={edge}
            d={line(second, edge)}
            fill="none"
            stroke={brown}
            strokeWidth={1.2}
            strokeDasharray="4 3"
          />
        ))}
      {second && <path d={line(second, MEDIAN)} fill="none" stroke={brown} strokeWidth={1.6} />}
      <path
        d={dotsPath(
          observed.flatMap((value, step): Point[] =>
            isFiniteNumber(value) ? [[steps.x(step), scale.y(value)]] : [],
          ),
        )}
        stroke="var(--colorNeutralForeground2)"
        strokeWidth={2 * radius}
        strokeLinecap="round"
      />
    </SeriesPlot>
  );
}

interface FanReadingProps extends FanChartProps {
  /**
   * Must be the same count that the chart uses, as it tells data steps from forecast steps.
   */
  dataSteps: number;
  step: number;
}

/**
 * Words one step for the line under the chart. Parts without figures are left out, except that a
 * missing data value is named as missing.
 */
function FanReading({
  times,
  observed,
  band,
  forecast,
  bandLabel,
  overlay,
  sampling = [],
  dataSteps,
  step,
}: FanReadingProps) {
  const text = fourSignificant;
  const isData = step < dataSteps;
  // One lookup serves both fits. With 40 data steps, step 42 reads entry 2 of the forecast; an
  // index past the end or an incomplete band gives null.
  const bandAt = ({ band: known, forecast: ahead }: Pick<FanOverlay, 'band' | 'forecast'>) => {
    const each = isData ? known[step] : ahead[step - dataSteps];
    return isFullBand(each) ? each : null;
  };
  const own = bandAt({ band, forecast });
  const second = overlay && bandAt(overlay);
  // Sampling intervals belong to data steps only, so a forecast step has none.
  const mean = isData ? sampling[step] : null;
  // A step beyond the end of `observed` reads as missing too. The text is shown at data steps
  // only.
  const value = isFiniteNumber(observed[step]) ? ` · value ${text(observed[step])}` : ' · no value (missing)';
  return (
    <>
      <strong>{stepInWords(times, dataSteps, step)}</strong>
      {isData && value}
      {own &&
        ` · ${isData ? bandLabel : 'forecast'} ${text(own[2])} (50% ${text(own[1])} to ${text(own[3])}, 90% ${text(own[0])} to ${text(own[4])})`}
      {mean && ` · the mean's sampling band ${text(mean.lo)} to ${text(mean.hi)}`}
      {second && ` · ${overlay.label} ${text(second[2])} (90% ${text(second[0])} to ${text(second[4])})`}
    </>
  );
}

/**
 * Tells the two fits apart, so it appears only with an overlay. The brown swatch repeats the
 * widths and dashes of the overlay's paths and has to change with them.
 */
function OverlayLegend({ label, blue, brown }: { label: string; blue: string; brown: string }) {
  const styles = useStyles();
  return (
    <div className={styles.legend}>
      <span className={styles.entry}>
        <svg width={24} height={12} aria-hidden>
          <rect width={24} height={12} fill={blue} fillOpacity={0.2} />
          <line x2={24} y1={6} y2={6} stroke={blue} strokeWidth={1.6} />
        </svg>
        Bayesian
      </span>
      <span className={styles.entry}>
        <svg width={24} height={12} aria-hidden>
          <line x2={24} y1={1} y2={1} stroke={brown} strokeWidth={1.2} strokeDasharray="4 3" />
          <line x2={24} y1={6} y2={6} stroke={brown} strokeWidth={1.6} />
          <line x2={24} y1={11} y2={11} stroke={brown} strokeWidth={1.2} strokeDasharray="4 3" />
        </svg>
        {label} (median, 90% limits dashed)
      </span>
    </div>
  );
}
