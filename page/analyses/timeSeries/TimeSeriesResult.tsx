/*
 * Lays out a time series report as a column of sections, with the optional parts drawn only when
 * the report carries them. Several series and a single one go to different main sections, and the
 * forecasts with their threshold question follow only for a single one. The classical fit is
 * narrowed once, for the main section and for its own at the end. Two helpers word the hidden rate
 * or prevalence and the values that the forecasts were conditioned on. Nothing is calculated or
 * stored here.
 */
import type { SeriesFuture, TimeSeriesReport } from '../../../common/routes/seriesReportTypes';
import { InShortBox } from '../../calculation/results/InShortBox';
import { FanChart } from '../../dynamic/charts/FanChart';
import { MutedText } from '../../kit/text/MutedText';
import { absoluteDeviations, fourSignificant } from '../../widgets/charts/figureFormats';
import { ClassicalFitSection } from './ClassicalFitSection';
import { changeMarkers } from './changeMarkers';
import { ForecastsSection, type ThresholdFields } from './ForecastsSection';
import { MultiSeriesResults } from './MultiSeriesResults';
import { RegimesSection } from './RegimesSection';
import { SeriesChartSection } from './SeriesChartSection';
import { SingleSeriesSection } from './SingleSeriesSection';

interface TimeSeriesResultProps {
  report: TimeSeriesReport;
  /** Begins the names of picture files. */
  fileBase: string;
  /**
   * Goes on untouched to the forecasts section, so it has no effect for a report with several
   * series or without forecasts.
   */
  threshold: ThresholdFields;
}

/** All that is known of a series, from its course to the classical fit. */
export function TimeSeriesResult({ report, fileBase, threshold }: TimeSeriesResultProps) {
  const { times, observed, trend, regimes, volatility, series, classical } = report;
  // The picture names of the sections build on this: "Sales" gives "Sales-time-series", and its
  // volatility chart "Sales-time-series-volatility".
  const base = `${fileBase}-time-series`;
  // A classical entry without `params` is no fit: the main section then gets none, and the closing
  // section is left out.
  const fit = classical && 'params' in classical ? classical : undefined;
  return (
    <>
      <InShortBox items={report.summary ?? []} />
      {report.conditionedOn && <ConditionedOn report={report} on={report.conditionedOn} />}
      {series?.length ? (
        <MultiSeriesResults report={report} series={series} classical={fit} fileBase={base} />
      ) : (
        <SingleSeriesSection report={report} classical={fit} fileBase={base} />
      )}
      <LatentSection report={report} fileBase={base} />
      {trend && (
        <SeriesChartSection
          title="Common trend"
          note="The hidden trend the series share, at each time given all of them (its 50% and 90% bands), on the first series’ scale; each series follows it with its own offset and loading, plus its own noise."
          fileBase={`${base}-trend`}
        >
          <FanChart times={times} observed={[]} band={trend} forecast={[]} bandLabel="common trend" />
        </SeriesChartSection>
      )}
      {regimes && <RegimesSection report={report} regimes={regimes} fileBase={base} />}
      {!series?.length && report.forecast.length > 0 && (
        <ForecastsSection report={report} threshold={threshold} />
      )}
      {volatility && (
        <SeriesChartSection
          title="Volatility"
          note={`The SD of each value given the values before it (the model’s volatility), its 50% and 90% bands; the dots are the size of each value’s departure from the mean return. Bursts of large values raise the volatility, which then calms.${report.volatilityExact ? ' The volatility path is fixed by the data at each particle’s parameters, so its bands are exact given the particles.' : ''}`}
          fileBase={`${base}-volatility`}
        >
          <FanChart
            times={times}
            observed={absoluteDeviations(observed)}
            band={volatility}
            forecast={[]}
            bandLabel="volatility"
          />
        </SeriesChartSection>
      )}
      {fit && <ClassicalFitSection fit={fit} />}
    </>
  );
}

/**
 * The hidden quantity behind the observations, as a band with dots and the times of change. It
 * draws nothing for a report without that band.
 */
function LatentSection({ report, fileBase }: { report: TimeSeriesReport; fileBase: string }) {
  // A band without a label is worded as a rate. The dots further down are `latentObserved` where
  // the report has it, else the plain observations.
  const { latent, latentLabel = 'rate', latentObserved, times, observed } = report;
  if (!latent) return null;
  // Only this exact label changes the title and the note. The file name and the band's label use
  // the label as it stands.
  const isPrevalence = latentLabel === 'prevalence';
  return (
    <SeriesChartSection
      title={isPrevalence ? 'Prevalence' : 'Rate'}
      note={
        isPrevalence
          ? 'The share infected at each time given the whole series (its 50% and 90% bands); the dots are each row’s share of positives. With an imperfect test the prevalence is corrected for its sensitivity and specificity, so it can sit apart from the dots.'
          : 'The underlying rate at each time given the whole series (per unit of exposure; its 50% and 90% bands); the dots are each row’s count per unit of exposure.'
      }
      fileBase={`${fileBase}-${latentLabel}`}
    >
      <FanChart
        times={times}
        observed={latentObserved ?? observed}
        band={latent}
        forecast={[]}
        bandLabel={latentLabel}
        markers={changeMarkers(report)}
      />
    </SeriesChartSection>
  );
}

/** What was entered in the case for later steps, and what it changed. */
function ConditionedOn({ report, on }: { report: TimeSeriesReport; on: SeriesFuture }) {
  // Ranges are looked at first: a single one among the entries gives the wording about draws, even
  // where the report calls its forecasts exact. With points alone exactness is claimed only when
  // the report says so, and otherwise nothing is added.
  const given = Object.keys(on.ranges ?? {}).length
    ? ' (from conditioned draws, as a range has no closed form)'
    : report.forecastExact
      ? ', exactly given the particles'
      : '';
  // Both texts begin with their own punctuation because they end the sentence below. They are used
  // only when the report has a smoothed level; else a plain full stop ends it.
  const level = report.smoothedConditioned
    ? ', and the smoothed level is smoothed with them.'
    : '; the smoothed level is not yet conditioned on a range or on a value for the level now.';
  return (
    <MutedText>
      Conditioned on the values entered: {conditionTexts(on).join(', ')}. The forecasts are drawn given them
      {given}
      {report.smoothed ? level : '.'}
    </MutedText>
  );
}

/** "the level now = 5", "step 3 between 2 and 4" */
function conditionTexts({ points = {}, ranges = {} }: SeriesFuture): string[] {
  // Object keys are text, so the present level is the key '0' and not the number 0.
  const stepText = (step: string) => (step === '0' ? 'the level now' : `step ${step}`);
  // Points come before ranges. Within each, whole-number keys come in ascending order, whatever
  // order they were entered in.
  return [
    ...Object.entries(points).map(([step, value]) => `${stepText(step)} = ${fourSignificant(value)}`),
    ...Object.entries(ranges).map(([step, [lo, hi]]) => {
      // Bounds are compared with null because 0 is a proper bound: `[0, 4]` at step 2 reads "step
      // 2 between 0 and 4".
      if (lo !== null && hi !== null)
        return `${stepText(step)} between ${fourSignificant(lo)} and ${fourSignificant(hi)}`;
      // One side is open here: `[3, null]` reads "≥ 3" and `[null, 7]` reads "≤ 7". The wording
      // counts on at least one bound being given.
      return `${stepText(step)} ${lo !== null ? `≥ ${fourSignificant(lo)}` : `≤ ${fourSignificant(hi)}`}`;
    }),
  ];
}
