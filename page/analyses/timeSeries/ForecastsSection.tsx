/*
 * Shows the forecast as a table with one row per step, and a line of controls that asks for the
 * chance of going below or above a value. The question is held by the parent: its text and side
 * come in through ThresholdFields, and edits go back through the callbacks. The answer arrives
 * separately, in the report's threshold with its own value and side, so the chance columns keep
 * naming what was computed while a new value is being typed.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import type { SeriesThreshold, TimeSeriesReport } from '../../../common/routes/seriesReportTypes';
import { isFullBand } from '../../dynamic/charts/seriesChartFrame';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { alignFigures } from '../../kit/blocks/alignFigures';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { MutedText } from '../../kit/text/MutedText';
import { typedNumber } from '../../kit/text/typedNumber';
import { fourSignificant, pValueText } from '../../widgets/charts/figureFormats';

/** Asks how likely the series crosses a value. */
export interface ThresholdFields {
  /**
   * The text as typed, which may be empty or not yet a number; keeping it as text lets a
   * half-typed entry stand.
   */
  text: string;
  onText(text: string): void;
  /**
   * True asks for the chance of going below the value, false for going above it.
   */
  below: boolean;
  onBelow(below: boolean): void;
  /**
   * Blocks computing alone; the value and the side can still be edited.
   */
  disabled: boolean;
  /**
   * Gets no arguments, so the owner works from the text and side it already holds.
   */
  onCompute(): void;
}

interface ForecastsSectionProps {
  report: TimeSeriesReport;
  threshold: ThresholdFields;
}

/** What comes after the data, step by step. */
export function ForecastsSection({ report, threshold }: ForecastsSectionProps) {
  const { forecast } = report;
  // Each band lists its quantiles in rising order, 5% first, and the copy moves the median to the
  // front to match its headings. The numbers are handed over without the rounding to four figures
  // that the drawn table applies.
  const table = () =>
    tsvFromRows(
      ['steps ahead', 'median', '5%', '25%', '75%', '95%'],
      forecast.map(([p5, p25, p50, p75, p95], i) => [i + 1, p50, p5, p25, p75, p95]),
    );
  return (
    <AnalysisSection
      title="Forecasts"
      copy={{ what: 'the forecasts', tsv: table }}
      note={`Each step’s forecast: its median and the 50% and 90% intervals, carrying the parameters’ uncertainty as well as the noise.${exactnessText(report)}`}
      actions={<ChanceOfGoing {...threshold} />}
    >
      <StepsAheadTable report={report} />
    </AnalysisSection>
  );
}

/**
 * Says how many of the steps are exact, or gives an empty text when the forecast is not exact at
 * all.
 */
function exactnessText({ forecastExact, forecastExactSteps, forecast }: TimeSeriesReport) {
  if (!forecastExact) return '';
  // A missing count, or one that reaches the last step, means all of them. With 10 steps, a count
  // of 10 gives "Every step is", 3 gives "The first 3 steps are" and 1 gives "The first step is".
  const isSome = forecastExactSteps !== undefined && forecastExactSteps < forecast.length;
  const which = !isSome
    ? 'Every step is'
    : `The first ${forecastExactSteps === 1 ? 'step is' : `${forecastExactSteps} steps are`}`;
  // The leading space is needed because the text is joined straight onto the sentence before it.
  return ` ${which} exact given the particles (each particle’s own distribution, not a random draw from it).`;
}

function ChanceOfGoing({ text, onText, below, onBelow, disabled, onCompute }: ThresholdFields) {
  // Zero is a valid threshold, hence the comparison with undefined. Blank text is no number
  // either, but the field is marked invalid only once something other than spaces has been typed.
  const isNumber = typedNumber(text) !== undefined;
  // Both ways to compute go through this one condition: the Enter key checks it, and the button is
  // disabled by it while staying reachable from the keyboard.
  const canCompute = isNumber && !disabled;
  return (
    <>
      <span>Chance of going</span>
      <SegmentedChoice
        ariaLabel="Below or above"
        value={below}
        onChange={onBelow}
        options={[
          [true, 'below'],
          [false, 'above'],
        ]}
      />
      <NumberTextInput
        aria-label="The value"
        aria-invalid={(!!text.trim() && !isNumber) || undefined}
        style={{ width: 72, minWidth: 0 }}
        input={{ style: { textAlign: 'right', fontVariantNumeric: 'tabular-nums' } }}
        value={text}
        onText={onText}
        onKeyDown={({ key }) => key === 'Enter' && canCompute && onCompute()}
      />
      <Button size="small" disabledFocusable={!canCompute} onClick={onCompute}>
        Compute
      </Button>
    </>
  );
}

/**
 * The track has a fixed width and the bar fills a percentage of it, so bars can be compared
 * between rows. The figure's minimum width keeps short and long numbers from shifting the bars.
 */
const useStyles = makeStyles({
  wide: { width: '100%' },
  chance: { display: 'inline-flex', alignItems: 'center', justifyContent: 'flex-end', gap: '12px' },
  track: {
    width: '56px',
    height: '5px',
    overflow: 'hidden',
    borderRadius: '3px',
    background: 'var(--colorNeutralBackground4)',
  },
  bar: { display: 'block', height: '100%', background: 'var(--colorBrandBackground)' },
  figure: { minWidth: '48px' },
});

/**
 * Adds two columns of chances when the report holds a threshold. Head and body test the same
 * field, so they gain the columns together.
 */
function StepsAheadTable({ report: { forecast, threshold } }: { report: TimeSeriesReport }) {
  const table = useTableStyles();
  const styles = useStyles();
  // Undefined without a threshold, and used only in the parts that are drawn when there is one.
  const crossing = threshold && crossingText(threshold);
  return (
    <>
      <div className={table.frame}>
        <table ref={alignFigures} className={`${table.table} ${styles.wide}`}>
          <thead>
            <tr>
              <th>steps ahead</th>
              <th align="right">median</th>
              <th align="right">50% interval</th>
              <th align="right">90% interval</th>
              {threshold && (
                <>
                  <th align="right">P({crossing}) at this step</th>
                  <th align="right">P({crossing}) by this step</th>
                </>
              )}
            </tr>
          </thead>
          <tbody>
            {forecast.map((band, i) => {
              // A band that is not full becomes an empty list, which leaves all five names
              // undefined. The row then keeps its step number and shows dashes, and testing the
              // median is enough to speak for the other four.
              const [p5, p25, p50, p75, p95] = (isFullBand(band) ? band : []).map(fourSignificant);
              return (
                <tr key={i}>
                  <td>{i + 1}</td>
                  <td align="right">
                    <b>{p50 ?? '—'}</b>
                  </td>
                  <td align="right">{p50 ? `${p25} to ${p75}` : '—'}</td>
                  <td align="right">{p50 ? `${p5} to ${p95}` : '—'}</td>
                  {threshold && (
                    <>
                      <ChanceCell chance={threshold.atStep[i]} />
                      <ChanceCell chance={threshold.byStep[i]} />
                    </>
                  )}
                </tr>
              );
            })}
          </tbody>
        </table>
      </div>
      {threshold && (
        <MutedText>
          {`“By this step” is the chance of going ${crossing} at any step up to it: ${reckonedText(threshold)}`}
        </MutedText>
      )}
    </>
  );
}

function reckonedText({ particles, integrationError, countingError }: SeriesThreshold) {
  const count = particles.toLocaleString('en-GB');
  // Rounds up to four decimals, so the stated bound is not smaller than the error itself: 0.00123
  // becomes 12.3, then 13, then 0.0013. A size of zero or none is shown as 0.0001, the smallest
  // figure this text gives.
  const error = (size = 0) => `error under ${Math.max(1, Math.ceil(1e4 * size)) / 1e4}`;
  // The presence of an integration error tells which way the chances were reckoned, so an error of
  // 0 still counts as integrated.
  return integrationError === undefined
    ? `counted over ${count} simulated courses (${error(countingError)}).`
    : `each particle's forecasts are jointly Normal, and the region is integrated numerically (${error(integrationError)}), then averaged over ${count} particles.`;
}

/** "above 20" */
function crossingText({ below, value }: SeriesThreshold) {
  return `${below ? 'below' : 'above'} ${fourSignificant(value)}`;
}

/**
 * Draws a chance between 0 and 1 as a bar and a figure: 0.25 fills a quarter of the track, 14 of
 * its 56 pixels. A missing chance leaves the bar empty. The bar is hidden from screen readers
 * because the figure says the same.
 */
function ChanceCell({ chance }: { chance: number | undefined }) {
  const styles = useStyles();
  return (
    <td align="right">
      <span className={styles.chance}>
        <span className={styles.track} aria-hidden>
          <span className={styles.bar} style={{ width: `${100 * (chance ?? 0)}%` }} />
        </span>
        <span className={styles.figure}>{pValueText(chance)}</span>
      </span>
    </td>
  );
}
