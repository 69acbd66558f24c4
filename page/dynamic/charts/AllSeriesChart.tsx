/*
 * Draws several series over one time axis, with observed values as solid lines and forecasts as a
 * dashed line in a shaded band. The series share one panel or get one each; every panel has its
 * own value scale, and a child component turns each series into paths on it. Steps count from 0
 * through the longest observed series, and the forecasts follow from there. The place of a series
 * in the list sets its colour in lines, legend and reading alike. A separate check names the
 * series that a shared axis would flatten.
 */
import { makeStyles } from '@fluentui/react-components';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { fourSignificant } from '../../widgets/charts/figureFormats';
import { SeriesSwatch, useSeriesColor } from './SeriesMarks';
import { ForecastArea, Line, SeriesPlot, ValueAxis } from './SeriesPlot';
import {
  bandArea,
  type FanBand,
  isFullBand,
  labelOfStep,
  PLOT_LEFT,
  PLOT_RIGHT,
  type Point,
  pathOf,
  runsOf,
  type StepScale,
  stepInWords,
  stepScale,
  type ValueScale,
  valueScale,
} from './seriesChartFrame';
import { isStepLikeSeries, meanAndSd, rangeOf } from './seriesCharts';

export interface ChartSeries {
  name: string;
  observed: readonly (number | null)[];
  /**
   * Of the five figures in a full band, the first and last are the ends of the 90% range, and the
   * middle one is the line that is drawn.
   */
  forecast: readonly FanBand[];
}

interface AllSeriesChartProps {
  times: readonly string[];
  series: readonly ChartSeries[];
  /** Each series in its own standard deviations. */
  standardised?: boolean;
  /** Each series in a panel of its own, as measured. */
  stacked?: boolean;
  /** What is read at a step. */
  what?: string;
}

const TOP = 14;
const STACK_GAP = 14;
/** Series of more values than these get no dots. */
const MOST_DOTS = 40;

const useStyles = makeStyles({
  legend: { display: 'flex', flexWrap: 'wrap', gap: '2px 14px', fontSize: '12px', lineHeight: '16px' },
  entry: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
  readings: { display: 'flex', flexWrap: 'wrap', gap: '2px 12px' },
});

/** Several series over the same time. */
export function AllSeriesChart({
  times,
  series,
  standardised = false,
  stacked = false,
  what = 'the values as measured',
}: AllSeriesChartProps) {
  const styles = useStyles();
  const colorOf = useSeriesColor();
  // Forecasts start after the longest data, even for a shorter series. With 10 and 8 observed
  // values and 3 steps ahead, the axis has 13 steps and both forecasts begin at step 10. The 0
  // keeps an empty list from giving minus infinity.
  const dataSteps = Math.max(0, ...series.map(({ observed }) => observed.length));
  const ahead = Math.max(0, ...series.map(({ forecast }) => forecast.length));
  const steps = stepScale(dataSteps + ahead);
  // Stacking wins over standardising: with an axis of its own, each series can stay as measured.
  const isStandardised = standardised && !stacked;
  // The index travels with the series because a stacked panel holds just one, whose place there
  // would always be 0 and give every panel the same colour.
  const drawn = series.map((each, index) => ({
    ...(isStandardised ? standardisedSeries(each) : each),
    index,
  }));
  const height = stacked ? 90 : 166;
  // One list of series per panel. Stacked panels are 90 high with a gap of 14 between them, so
  // their tops are at 14, 118 and 222.
  const panels = (stacked ? drawn.map((each) => [each]) : [drawn]).map((own, i) => {
    const top = TOP + i * (height + STACK_GAP);
    // The scale must cover the ends of the bands too, or the shading would leave the panel. Bands
    // that are not full are skipped here as they are in the drawing.
    const values = own.flatMap(({ observed, forecast }) => [
      ...observed,
      ...forecast.filter(isFullBand).flatMap((band) => [band[0], band[4]]),
    ]);
    return {
      own,
      top,
      bottom: top + height,
      scale: valueScale(values, { top, bottom: top + height, room: 0.08 }),
    };
  });
  // Stacking an empty list gives no panels; the height of one then keeps the frame.
  const bottom = panels.at(-1)?.bottom ?? TOP + height;
  const manner = stacked ? ', stacked' : isStandardised ? ', standardised' : '';
  const title = [
    ahead ? 'time — the shaded region is the forecast' : 'time',
    stacked ? 'each series on its own axis' : isStandardised && 'each series in its own SD units',
  ];
  // The reading and the legend take the series as given, not the drawn ones, so values are read as
  // measured even where the lines are standardised.
  return (
    <SeriesPlot
      label={`All ${series.length} series together${manner}`}
      height={bottom + 40}
      steps={steps}
      top={TOP}
      bottom={bottom}
      labelOf={(step) => labelOfStep(times, dataSteps, step)}
      title={title.filter(Boolean).join(' · ')}
      idle={`Hover over the chart to read every series at a time point (${what}).`}
      reading={(step) => (
        <span className={styles.readings}>
          <strong>{stepInWords(times, dataSteps, step)}</strong>
          {series.map((each, index) => (
            <span key={each.name} className={styles.entry}>
              <SeriesSwatch index={index} />
              <strong>{each.name}</strong> {readAt(each, step, dataSteps)}
            </span>
          ))}
        </span>
      )}
      legend={
        <div className={styles.legend}>
          {series.map(({ name }, index) => (
            <span key={name} className={styles.entry}>
              <SeriesSwatch index={index} />
              {name}
            </span>
          ))}
        </div>
      }
    >
      {panels.map(({ own, top, bottom: foot, scale }) => (
        <g key={top}>
          <ForecastArea steps={steps} dataSteps={dataSteps} top={top} bottom={foot} />
          <ValueAxis
            scale={scale}
            top={top}
            bottom={foot}
            ticks={stacked && scale.ticks.length > 4 ? scale.ticks.filter((_, i) => i % 2 === 0) : undefined}
          />
          {foot < bottom && <Line from={[PLOT_LEFT, foot]} to={[PLOT_RIGHT, foot]} />}
          {own.map((each) => (
            <SeriesLines key={each.index} series={each} dataSteps={dataSteps} steps={steps} scale={scale} />
          ))}
          {stacked && (
            <>
              <rect
                x={PLOT_LEFT + 8}
                y={top + 2}
                width={10}
                height={10}
                rx={2}
                fill={colorOf(own[0].index)}
              />
              <text x={PLOT_LEFT + 29} y={top + 11} fontWeight={600}>
                {own[0].name}
              </text>
            </>
          )}
        </g>
      ))}
    </SeriesPlot>
  );
}

/**
 * The forecast is scaled by the figures of the observed values, so both parts stay on one scale.
 * With a mean of 10 and a deviation of 2, an observed 14 becomes 2 and a band end of 7 becomes
 * -1.5. Without such figures the series comes back as measured.
 */
function standardisedSeries(series: ChartSeries): ChartSeries {
  const figures = meanAndSd(series.observed);
  if (!figures) return series;
  const { m, s } = figures;
  return {
    ...series,
    observed: series.observed.map((value) => (isFiniteNumber(value) ? (value - m) / s : null)),
    forecast: series.forecast.map((band) => band.map((value) => (value - m) / s)),
  };
}

function readAt({ observed, forecast }: ChartSeries, step: number, dataSteps: number) {
  // The length is that of the longest series, so a shorter one reads "missing" at its absent last
  // steps. From there on the forecast counts from 0: with 10 data steps, step 12 reads
  // `forecast[2]`.
  if (step < dataSteps) return isFiniteNumber(observed[step]) ? fourSignificant(observed[step]) : 'missing';
  const band = forecast[step - dataSteps];
  if (!isFullBand(band)) return '—';
  return `${fourSignificant(band[2])} (90% ${fourSignificant(band[0])} to ${fourSignificant(band[4])})`;
}

interface SeriesLinesProps {
  series: ChartSeries & { index: number };
  dataSteps: number;
  steps: StepScale;
  scale: ValueScale;
}

function SeriesLines({ series: { observed, forecast, index }, dataSteps, steps, scale }: SeriesLinesProps) {
  const color = useSeriesColor()(index);
  const isStepped = isStepLikeSeries(observed);
  const runs = runsOf(observed, (value, step): Point => [steps.x(step), scale.y(value)]);
  const points = runs.flat();
  // The position is taken from the whole forecast, so the bands after a skipped one keep their own
  // steps.
  const bands = forecast.flatMap((band, i) =>
    isFullBand(band) ? [[steps.x(dataSteps + i), band] as const] : [],
  );
  // The fan opens from the last observed value, taken as a band without width: a last value of 7
  // gives five times 7. That joins the dashed line and the shading to the data. Without any
  // observed value the fan starts at its first band.
  const lastStep = observed.findLastIndex(isFiniteNumber);
  const start =
    lastStep < 0 ? [] : [[steps.x(lastStep), Array<number>(5).fill(observed[lastStep]!)] as const];
  // Without bands the starting point is dropped as well, as there is nothing to lead to.
  const fan = bands.length ? [...start, ...bands] : [];
  return (
    <>
      <path d={bandArea(fan, [0, 4], scale.y)} fill={color} fillOpacity={0.12} />
      <path
        d={pathOf(fan.map(([x, band]): Point => [x, scale.y(band[2])]))}
        fill="none"
        stroke={color}
        strokeWidth={2}
        strokeDasharray="5 3"
      />
      <path
        d={runs.map((run) => pathOf(isStepped ? stepped(run) : run)).join('')}
        fill="none"
        stroke={color}
        strokeWidth={2}
        strokeLinejoin="round"
      />
      {!isStepped &&
        points.length <= MOST_DOTS &&
        points.map(([x, y]) => (
          <circle key={x} cx={x} cy={y} r={3} fill={color} stroke="var(--colorNeutralBackground1)" />
        ))}
    </>
  );
}

/** Level to the next step, then up or down. */
function stepped(run: Point[]): Point[] {
  // A corner is put in before each point but the first, at its x and the height of the point
  // before. (0, 5) and (10, 8) become (0, 5), (10, 5) and (10, 8).
  return run.flatMap((point, i) => (i ? [[point[0], run[i - 1][1]] as const, point] : [point]));
}

/** The series that would look flat on an axis shared with the others. */
export function findFlatSeries(series: readonly ChartSeries[]): string[] {
  const ranges = series.flatMap(({ name, observed, forecast }) => {
    // Only the middle figure of each band counts, so a wide band does not keep a level series from
    // being named.
    const range = rangeOf([...observed, ...forecast.filter(isFullBand).map((band) => band[2])]);
    return range ? [{ name, range }] : [];
  });
  // Flatness is a comparison, so it takes two series that have a range.
  if (ranges.length < 2) return [];
  // The ends of all ranges together span the shared axis. With ranges of 0 to 100 and 40 to 43 the
  // limit is 5, so the second series, 3 wide, is named.
  const [low, high] = rangeOf(ranges.flatMap(({ range }) => range))!;
  return ranges.filter(({ range: [from, to] }) => to - from < 0.05 * (high - low)).map(({ name }) => name);
}
