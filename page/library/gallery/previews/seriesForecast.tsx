/*
 * Draws stored example series with their stored forecasts; nothing is fitted here. The fields
 * present in a series decide the picture, tested in a fixed order: a second series gives two
 * strips, a volatility gives the returns plot, and the rest get one strip whose caption and legend
 * depend on a change or a latent line. Observed values, forecast and latent line share one scale
 * within a strip. Places count from the first observed value, and the forecast goes on where the
 * observed values stop.
 */
import { bandArea, type Point, runsOf } from '../../../dynamic/charts/seriesChartFrame';
import { isFiniteNumber } from '../../../kit/text/displayNumbers';
import { Curve, Label } from './PreviewMarks';
import { BLUE, extentOf, GREEN, type Preview, RED, scaleTo } from './preview';
import forecasts from './seriesForecasts.json';

/** The end of a kind's example data, and what the engine makes of it. */
export interface PreviewSeries {
  name?: string;
  observed: (number | null)[];
  /** Step by step the median with the ends of its 90% band. */
  forecast: [low: number, median: number, high: number][];
  /** The hidden quantity at each value. */
  latent?: (number | null)[];
  /** The standard deviation at each value. */
  volatility?: number[];
  /** The place in `observed` at which the series changed. */
  change?: number;
  /** Learned together with this one. */
  second?: PreviewSeries;
}

/** Written by `scripts/seriesForecasts`. */
const SERIES = forecasts as unknown as Record<string, PreviewSeries>;

/**
 * Kinds missing here are called 'level' in the caption and legend.
 */
const HIDDEN_NAMES: Record<string, string> = {
  counts: 'rate',
  proportions: 'prevalence',
  commonTrend: 'common trend',
};

const FORECAST_CAPTION =
  'The example data and the forecast the engine calculates from it (median, 90% band).';

/** A series of the kind with its forecast; nothing for a kind that has no example of its own. */
export function seriesForecast(kind: string): Preview | undefined {
  // Own keys only, so a kind named like an inherited Object method is not taken for a series.
  if (!Object.hasOwn(SERIES, kind)) return undefined;
  const series = SERIES[kind];
  const { second, volatility, latent, change } = series;
  // Comes first, so a pair is drawn as two strips even if its first series also has a volatility
  // or a change. The strips, 8 to 62 and 68 to 128, leave a gap of 6, and each has its own
  // vertical scale.
  if (second)
    return {
      caption: FORECAST_CAPTION,
      legend: [
        { label: series.name ?? 'series 1', color: BLUE },
        { label: second.name ?? 'series 2', color: RED },
        { label: '90% band', color: BLUE, band: true },
      ],
      marks: (
        <>
          <SeriesWithForecast series={series} strip={[62, 8]} color={BLUE} />
          <SeriesWithForecast series={second} strip={[128, 68]} color={RED} />
        </>
      ),
    };
  if (volatility)
    return {
      caption: 'The example returns and the volatility the model finds in them: calm and turbulent spells.',
      legend: [
        { label: 'returns', color: BLUE },
        { label: '±2 × volatility', color: RED },
      ],
      marks: <Returns returns={series.observed} volatility={volatility} />,
    };
  // Chosen by kind, but shown only if the series has a latent line.
  const hidden = `smoothed ${HIDDEN_NAMES[kind] ?? 'level'}`;
  return {
    caption:
      change !== undefined
        ? 'The example data, the change the engine finds in it (marked), and the forecast from after the change (median, 90% band).'
        : latent
          ? `The example data, the ${hidden} the engine finds in it, and the forecast (median, 90% band).`
          : FORECAST_CAPTION,
    legend: [
      { label: 'example data', color: BLUE },
      { label: 'forecast', color: RED, dashed: true },
      latent ? { label: hidden, color: GREEN } : { label: '90% band', color: RED, band: true },
    ],
    marks: <SeriesWithForecast series={series} strip={[128, 8]} color={BLUE} forecastColor={RED} />,
  };
}

interface SeriesWithForecastProps {
  series: PreviewSeries;
  strip: readonly [bottom: number, top: number];
  color: string;
  forecastColor?: string;
}

/**
 * Without a forecast colour the forecast takes the colour of its series, which keeps the two
 * strips of a pair apart.
 */
function SeriesWithForecast({ series, strip, color, forecastColor = color }: SeriesWithForecastProps) {
  const { observed, forecast, latent = [], change } = series;
  const [bottom, top] = strip;
  const count = observed.length;
  // With 40 values and 10 forecast steps the places run from 0 to 49, and these are spread from 8
  // to 312.
  const x = scaleTo([0, count + forecast.length - 1], [8, 312]);
  // Nulls must be filtered out first, as Math.min and Math.max would count them as 0 and stretch
  // the scale. The band's ends are included so that the fan fits into the strip.
  const y = scaleTo(extentOf([...observed, ...forecast.flat(), ...latent].filter(isFiniteNumber)), strip);
  const lineOf = (values: readonly (number | null)[]) =>
    runsOf(values, (value, i): Point => [x(i), y(value)]).flat();
  const data = lineOf(observed);
  // The last value may be followed by nulls, so this can lie before the last place. For 5, 7, null
  // the fan starts at place 1 with low, median and high all 7, and the first forecast step is at
  // place 3. Without any finite value the start falls back to 0.
  const last = observed.findLastIndex(isFiniteNumber);
  // The forecast opens from the last value.
  const fan = [
    [last, Array<number>(3).fill(observed[last] ?? 0)] as const,
    ...forecast.map((band, i) => [count + i, band] as const),
  ].map(([place, band]) => [x(place), band] as const);
  // Halfway between the last observed place and the first forecast step: at 39.5 for 40 values.
  const border = x(count - 0.5);
  // A change is tested against undefined rather than for truth, since place 0 is valid. Marks
  // drawn later lie on top, so the lines stay visible over the shaded band.
  return (
    <>
      <path d={`M${border},${top}V${bottom}`} stroke="var(--colorNeutralStroke2)" strokeDasharray="2 2" />
      <path d={bandArea(fan, [0, 2], y)} fill={forecastColor} fillOpacity={0.18} />
      <Curve points={data} color={color} width={1.2} />
      {latent.length > 0 && <Curve points={lineOf(latent)} color={GREEN} width={1.8} />}
      <Curve
        points={fan.map(([place, band]): Point => [place, y(band[1])])}
        color={forecastColor}
        width={1.8}
        dash="4 2"
      />
      {change !== undefined && (
        <>
          <path
            d={`M${x(change)},${top + 10}V${bottom}`}
            stroke="var(--colorNeutralForeground1)"
            strokeWidth={1.5}
            strokeDasharray="3 3"
          />
          <Label at={[x(change), top + 7]} anchor="middle" strong>
            change
          </Label>
        </>
      )}
    </>
  );
}

interface ReturnsProps {
  returns: readonly (number | null)[];
  volatility: readonly number[];
}

/** Each value as a stick, between lines that are twice the volatility away from 0. */
function Returns({ returns, volatility }: ReturnsProps) {
  // A missing return becomes a stick of no length, which keeps the later ones at their own places.
  const values = returns.map((value) => value ?? 0);
  // Covers both the sticks and the lines: a largest return of 3 in size and a largest volatility
  // of 2 give 4.
  const extent = Math.max(...values.map(Math.abs), ...volatility.map((each) => 2 * each));
  const x = scaleTo([0, returns.length - 1], [8, 312]);
  // The range is the same on both sides, so 0 falls in the middle, at 68.
  const y = scaleTo([-extent, extent], [128, 8]);
  return (
    <>
      <path d={`M8,${y(0)}H312`} stroke="var(--colorNeutralStroke2)" />
      <path
        d={values.map((value, i) => `M${x(i).toFixed(1)},${y(0)}V${y(value).toFixed(1)}`).join('')}
        stroke={BLUE}
        strokeWidth={1.2}
        opacity={0.75}
      />
      {[2, -2].map((times) => (
        <Curve
          key={times}
          points={volatility.map((each, i): Point => [x(i), y(times * each)])}
          color={RED}
          width={1.5}
        />
      ))}
    </>
  );
}
