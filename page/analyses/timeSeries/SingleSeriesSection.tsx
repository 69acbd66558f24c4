/*
 * Draws one series with either its smoothed level or its one-step forecasts as the band, and the
 * classical fit over it on demand. The two choices are local state, and the level derived from the
 * view settles the band, its label, the note and the overlay together, so they cannot disagree.
 * The change markers are worked out once per render and handed to both the chart and the text
 * below it.
 */
import { useState } from 'react';
import type { SeriesClassicalFit, TimeSeriesReport } from '../../../common/routes/seriesReportTypes';
import { FanChart, type FanMarker } from '../../dynamic/charts/FanChart';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { capitalised } from '../../learning/results/fittedModelText';
import { ClassicalSwitch } from './ClassicalSwitch';
import { changeMarkers, timeAt } from './changeMarkers';
import { SeriesChartSection } from './SeriesChartSection';

type SeriesView = 'smoothed' | 'oneStep';

interface SingleSeriesSectionProps {
  report: TimeSeriesReport;
  classical?: SeriesClassicalFit;
  fileBase: string;
}

/** The series with the level under it, or with what was foretold of each value. */
export function SingleSeriesSection({ report, classical, fileBase }: SingleSeriesSectionProps) {
  // This is the view asked for, not always the one drawn: it starts as smoothed even for a report
  // that has no smoothed bands.
  const [view, setView] = useState<SeriesView>('smoothed');
  const [showClassical, setShowClassical] = useState(false);
  const { times, observed, smoothed, oneStep, forecast } = report;
  // Undefined stands for the one-step view, whether it was picked or there are no smoothed bands
  // to draw. In the second case the choice between views is not offered either.
  const level = view === 'smoothed' ? smoothed : undefined;
  const markers = changeMarkers(report);
  // The sentence on exactness speaks of a marker, so it is left out when there is none.
  const isExactChange = markers.length > 0 && report.changeTimeExact;
  // The last one-step band is passed in both views, whichever band is drawn. In the smoothed view
  // the classical overlay has an empty band, as its one-step forecasts answer another question
  // than the smoothed level, but its forecasts are still drawn.
  return (
    <SeriesChartSection
      title="The series"
      note={`${level ? smoothedNote(report) : oneStepNote(report)}${isExactChange ? ' The change time is weighed exactly over every placement at each particle, so its marker and band are exact given the particles.' : ''}`}
      fileBase={fileBase}
      controls={
        <>
          {smoothed && (
            <SegmentedChoice<SeriesView>
              ariaLabel="What is drawn"
              value={view}
              onChange={setView}
              options={[
                [
                  'smoothed',
                  'Smoothed level',
                  { tip: 'The level at each time given the whole series, before and after it.' },
                ],
                [
                  'oneStep',
                  'One step ahead',
                  {
                    tip: 'The forecast of each value from the values before it: how well the model would have predicted the series as it arrived.',
                  },
                ],
              ]}
            />
          )}
          {classical && (
            <ClassicalSwitch
              checked={showClassical}
              onChange={setShowClassical}
              tip="Draw the classical fit over the Bayesian bands: its forecasts, and in the one-step view its one-step forecasts - the parameters fixed at their estimates."
            />
          )}
        </>
      }
      below={<ChangeTimes markers={markers} times={times} />}
    >
      <FanChart
        times={times}
        observed={observed}
        band={level ?? oneStep}
        forecast={forecast}
        lastValue={oneStep.at(-1)}
        bandLabel={level ? 'smoothed level' : 'one-step forecast'}
        overlay={
          classical && showClassical
            ? { band: level ? [] : classical.oneStep, forecast: classical.forecast, label: 'classical' }
            : undefined
        }
        markers={markers}
      />
    </SeriesChartSection>
  );
}

/**
 * Describes the smoothed view; the exactness clause continues the sentence about the particles,
 * hence its semicolon.
 */
function smoothedNote({ particles, smoothedExact }: TimeSeriesReport) {
  const exact = smoothedExact
    ? '; the smoothed bands are exact given the particles (each particle’s own distribution, not a random draw from it)'
    : '';
  return `The level the whole series implies at each time (smoothed), its 50% and 90% bands, and the forecasts beyond the data. From ${particles.toLocaleString('en-GB')} particles${exact}.`;
}

function oneStepNote({ oneStepCoverage, oneStepExact, forecastExact }: TimeSeriesReport) {
  // Sets the share actually found beside the 90% expected: 0.874 adds "here 87%". Nothing is added
  // when the coverage is undefined.
  const coverage = oneStepCoverage === undefined ? '' : ` — here ${Math.round(100 * oneStepCoverage)}%`;
  // A sentence of its own here, so it brings the space that parts it from the full stop before it.
  const exact = oneStepExact
    ? ` The one-step bands${forecastExact ? ' and the forecasts' : ''} are exact given the particles (each particle’s forecast distribution, not a random draw from it).`
    : '';
  return `What was known one step before each value (the one-step-ahead forecast, the filter’s view): about 90% of the values should fall inside the outer band${coverage}.${exact}`;
}

/**
 * Puts each marker into words, turning its low, middle and high positions into times. The ends are
 * compared as times, not as positions, so two positions that fall on the same time read "at least
 * 90% there" and not as a span from a time to itself. Only the first label is capitalised, since
 * the rest follow in the same sentence. Labels are keys and must differ.
 */
function ChangeTimes({ markers, times }: { markers: readonly FanMarker[]; times: readonly string[] }) {
  // Without markers the closing words about the shaded span would refer to nothing.
  if (!markers.length) return null;
  return (
    <div>
      {markers.map(({ label, lo, mid, hi }, i) => (
        <span key={label}>
          {i > 0 && ' · '}
          {i ? label : capitalised(label)}: most likely at <b>{timeAt(mid, times)}</b>,{' '}
          {timeAt(lo, times) === timeAt(hi, times)
            ? 'at least 90% there'
            : `90% between ${timeAt(lo, times)} and ${timeAt(hi, times)}`}
        </span>
      ))}{' '}
      (the shaded {markers.length > 1 ? 'spans' : 'span'}).
    </div>
  );
}
