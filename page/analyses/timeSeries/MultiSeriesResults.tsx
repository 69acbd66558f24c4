/*
 * Lays out the results of series learned together: a joint chart when there are several, one chart
 * for each, the effects between them and a table of their forecasts. The classical fit is optional
 * and is matched in two ways, by position for the overlays on the charts and by the from and to
 * names for the Granger column. A single switch on the first chart turns the overlays on for all
 * the charts, so its state is held by the outer component.
 */
import { useState } from 'react';
import type {
  SeriesClassicalFit,
  SingleSeries,
  TimeSeriesReport,
} from '../../../common/routes/seriesReportTypes';
import { AllSeriesChart } from '../../dynamic/charts/AllSeriesChart';
import { FanChart } from '../../dynamic/charts/FanChart';
import { isFullBand } from '../../dynamic/charts/seriesChartFrame';
import { seriesScalesDiffer } from '../../dynamic/charts/seriesCharts';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { alignFigures } from '../../kit/blocks/alignFigures';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { fourSignificant, pValueText } from '../../widgets/charts/figureFormats';
import { ClassicalSwitch } from './ClassicalSwitch';
import { SeriesChartSection } from './SeriesChartSection';

interface MultiSeriesResultsProps {
  report: TimeSeriesReport;
  /**
   * The names serve as React keys and as parts of file names, so they must differ from each other.
   */
  series: readonly SingleSeries[];
  /**
   * Its own list of series must be in the same order as the one above, since the two are paired by
   * index.
   */
  classical?: SeriesClassicalFit;
  /**
   * The start of each picture's file name, to which the charts add the series' name or
   * "all-series".
   */
  fileBase: string;
}

/** Several series that were learned together. */
export function MultiSeriesResults({ report, series, classical, fileBase }: MultiSeriesResultsProps) {
  // Kept above the charts because the switch is drawn with the first one but acts on each of them.
  const [showClassical, setShowClassical] = useState(false);
  return (
    <>
      {series.length > 1 && <SeriesTogether times={report.times} series={series} fileBase={fileBase} />}
      {series.map(({ name, observed, oneStep, forecast, oneStepCoverage }, i) => {
        // Undefined when the switch is off or when the classical fit has nothing at this position.
        // The overlay is then undefined too, and the chart shows the Bayesian bands alone.
        const own = showClassical ? classical?.series?.[i] : undefined;
        return (
          <SeriesChartSection
            key={name}
            title={name}
            note={seriesNote(report, oneStepCoverage)}
            fileBase={`${fileBase}-${name}`}
            controls={
              i === 0 &&
              classical?.series && (
                <ClassicalSwitch
                  checked={showClassical}
                  onChange={setShowClassical}
                  tip="Draw the classical fit (least squares) over the Bayesian bands: its one-step forecasts and forecasts, the parameters fixed at their estimates."
                />
              )
            }
          >
            <FanChart
              times={report.times}
              observed={observed}
              band={oneStep}
              forecast={forecast}
              bandLabel="one-step forecast"
              overlay={own && { band: own.oneStep, forecast: own.forecast, label: 'classical' }}
            />
          </SeriesChartSection>
        );
      })}
      {report.cross && report.cross.length > 0 && (
        <CrossEffects cross={report.cross} granger={classical?.granger} />
      )}
      <ForecastsTogether series={series} />
    </>
  );
}

/**
 * Combines facts about the whole report with one series' own coverage, which is why the coverage
 * is passed separately.
 */
function seriesNote({ particles, oneStepExact, forecastExact }: TimeSeriesReport, coverage?: number) {
  // The coverage is a fraction: 0.934 reads as 93%. Only undefined leaves the clause out, so a
  // coverage of 0 is still reported.
  const inside =
    coverage === undefined
      ? ''
      : ` — ${Math.round(100 * coverage)}% of the values inside the outer (90%) band`;
  // The forecasts are named as exact only together with the one-step bands. The clause opens with
  // a semicolon because it continues the sentence about the particles.
  const exact = oneStepExact
    ? `; the one-step bands${forecastExact ? ' and the forecasts' : ''} are exact given them (each particle’s forecast distribution, not a random draw from it)`
    : '';
  return `What was known one step before each value, from every series’ values before it (the one-step-ahead forecast), and the forecasts beyond the data${inside}. From ${particles.toLocaleString('en-GB')} particles${exact}.`;
}

interface SeriesTogetherProps {
  times: readonly string[];
  series: readonly SingleSeries[];
  fileBase: string;
}

function SeriesTogether({ times, series, fileBase }: SeriesTogetherProps) {
  // Stays undefined until the user picks a scale, so that the default can follow the data. Once
  // made, the pick stands even if other series come in while the chart is mounted.
  const [chosen, setChosen] = useState<boolean>();
  // The nullish operator matters here: a pick of "As measured" is false, and a plain "or" would
  // throw it away whenever the scales differ.
  const standardised = chosen ?? seriesScalesDiffer(series);
  return (
    <SeriesChartSection
      title="All series together"
      note={`Every series on one chart: its values (line and dots) and, in the shaded region, its forecasts (dashed median in a light 90% band).${standardised ? ' Each series is drawn in its own standard-deviation units - (value − its mean) / its SD - so series on different scales can be compared; hovering reads the values as measured.' : ''}`}
      fileBase={`${fileBase}-all-series`}
      controls={
        <SegmentedChoice<boolean>
          ariaLabel="Scale"
          value={standardised}
          onChange={setChosen}
          options={[
            [false, 'As measured', { tip: 'Each series in its own units, on one shared axis.' }],
            [
              true,
              'Standardised',
              {
                tip: 'Each series as (value − its mean) / its SD, so series on very different scales can be compared.',
              },
            ],
          ]}
        />
      }
    >
      <AllSeriesChart times={times} series={series} standardised={standardised} />
    </SeriesChartSection>
  );
}

interface CrossEffectsProps {
  cross: NonNullable<TimeSeriesReport['cross']>;
  /**
   * Without it the Granger column is not drawn.
   */
  granger: SeriesClassicalFit['granger'];
}

/**
 * Lists each directed pair with the size and sign of its effect. The quantiles come in rising
 * order, 5%, 25%, 50%, 75% and 95%, and the middle and outer ones are shown.
 */
function CrossEffects({ cross, granger }: CrossEffectsProps) {
  const styles = useTableStyles();
  // Positions 2, 0 and 4 are the median, the 5% and the 95% quantile, put in the order of the
  // headings.
  const table = () =>
    tsvFromRows(
      ['from', 'to', 'effect (median)', '5%', '95%', 'P(effect > 0)'],
      cross.map(({ from, to, quantiles, pPositive }) => [
        from,
        to,
        ...[quantiles[2], quantiles[0], quantiles[4]].map(fourSignificant),
        pValueText(pPositive),
      ]),
    );
  // An effect is set in bold when its 90% interval is clear of 0: 0.1 to 0.4 is bold, while -0.1
  // to 0.4 or 0 to 0.4 is not. The row key puts a null character between the names, so that "a"
  // with "bc" and "ab" with "c" stay apart. The Granger p is looked up by both names in their
  // direction, since A to B and B to A are different tests.
  return (
    <AnalysisSection
      title="Which series help predict which"
      copy={{ what: 'the cross effects', tsv: table }}
      note="The effect of one series on another one step later (a rise of 1 in the first, the change in the second), with its 90% interval: an interval clear of 0 means the first series helps predict the second. The classical Granger test asks the same of all the lags together."
    >
      <div className={styles.frame} style={{ alignSelf: 'flex-start' }}>
        <table ref={alignFigures} className={styles.table}>
          <thead>
            <tr>
              <th>from</th>
              <th>to</th>
              <th align="right">effect</th>
              <th align="right">90% interval</th>
              <th align="right">P(effect &gt; 0)</th>
              {granger && <th align="right">Granger p</th>}
            </tr>
          </thead>
          <tbody>
            {cross.map(({ from, to, quantiles: [p5, , p50, , p95], pPositive }) => (
              <tr key={`${from}\0${to}`}>
                <td>{from}</td>
                <td>{to}</td>
                <td align="right" style={{ fontWeight: p5 > 0 || p95 < 0 ? 600 : undefined }}>
                  {fourSignificant(p50)}
                </td>
                <td align="right">
                  {fourSignificant(p5)} to {fourSignificant(p95)}
                </td>
                <td align="right">{pValueText(pPositive)}</td>
                {granger && (
                  <td align="right">
                    {pValueText(granger.find((each) => each.from === from && each.to === to)?.p)}
                  </td>
                )}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </AnalysisSection>
  );
}

/**
 * Sets the forecasts side by side, one row for each step and one column for each series.
 */
function ForecastsTogether({ series }: { series: readonly SingleSeries[] }) {
  const styles = useTableStyles();
  // The longest forecast sets the number of rows, so lengths of 3 and 5 give 5 rows. The leading 0
  // covers an empty list, for which the maximum would otherwise be minus infinity.
  const steps = Math.max(0, ...series.map(({ forecast }) => forecast.length));
  // With nothing to show, the heading goes as well. The return comes after the hook, because hooks
  // must run in the same order at each render.
  if (!steps) return null;
  // Counts from 0 to index the forecasts; 1 is added where a step is shown.
  const ahead = Array.from({ length: steps }, (_, i) => i);
  // Each series takes three neighbouring columns, and head and rows walk the series in the same
  // order to stay aligned. The optional access lets a shorter forecast run out without an error.
  const table = () =>
    tsvFromRows(
      ['steps ahead', ...series.flatMap(({ name }) => [`${name} median`, `${name} 5%`, `${name} 95%`])],
      ahead.map((i) => [
        i + 1,
        ...series.flatMap(({ forecast }) => [2, 0, 4].map((k) => fourSignificant(forecast[i]?.[k]))),
      ]),
    );
  return (
    <AnalysisSection
      title="Forecasts"
      copy={{ what: 'the forecasts', tsv: table }}
      note="Each series’ forecast at each step: its median and 90% interval, carrying the other series along, the parameters’ uncertainty and the shocks’ correlation."
    >
      <div className={styles.frame} style={{ alignSelf: 'flex-start' }}>
        <table ref={alignFigures} className={styles.table}>
          <thead>
            <tr>
              <th>steps ahead</th>
              {series.map(({ name }) => (
                <th key={name} align="right">
                  {name}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {ahead.map((i) => (
              <tr key={i}>
                <td>{i + 1}</td>
                {series.map(({ name, forecast }) => (
                  <td key={name} align="right">
                    <ForecastText band={forecast[i]} />
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </AnalysisSection>
  );
}

/**
 * Writes a band as its median followed by the 90% interval, such as 12 (9 to 15). A step past the
 * end of a shorter series, or a band that is not full, becomes a dash.
 */
function ForecastText({ band }: { band: readonly number[] | undefined }) {
  if (!isFullBand(band)) return '—';
  const [p5, , p50, , p95] = band.map(fourSignificant);
  return (
    <>
      <b>{p50}</b> ({p5} to {p95})
    </>
  );
}
