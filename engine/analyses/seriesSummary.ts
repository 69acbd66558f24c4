/*
 * Puts a finished series report into sentences: the expected next value, the times of changes, and
 * how often past values fell inside their one-step band. Each part returns a list that is empty
 * when its figures are absent, so the lines are simply joined in order. Bands are read by
 * position: 0 and 4 are the ends of the 90% range, 2 is the middle.
 */
import { formatSignificant } from '../../common/document/stateIntervals';
import type { SummaryLine } from '../../common/routes/learningRouteTypes';
import type { TimeSeriesReport } from '../../common/routes/seriesReportTypes';
import { withMinusSign } from '../../common/text/minusSign';

type SeriesCourse = Omit<TimeSeriesReport, 'summary' | 'classical'>;

const figure = (value: number) => withMinusSign(formatSignificant(value, 4));

/** What comes next, when the series changed, and how far its forecasts can be trusted. */
export function seriesSummary(report: SeriesCourse): SummaryLine[] {
  return [...nextLine(report), ...changeLines(report), ...coverageLine(report)];
}

function nextLine({ forecast, series = [] }: SeriesCourse): SummaryLine[] {
  const [next] = forecast;
  const last = forecast.at(-1);
  if (!next?.length || !last?.length) return [];
  // Several series share one line with their middle figures only; ranges and later steps are left
  // out.
  if (series.length) {
    const each = series.map((own) => `${own.name} ${figure(own.forecast[0][2])}`);
    return [{ level: 'finding', text: `Expected next: **${each.join(', ')}**.` }];
  }
  const later = forecast.length > 1 ? `; ${forecast.length} steps ahead it is ${figure(last[2])}` : '';
  const text = `**The next value is expected near ${figure(next[2])}**, with 90% between ${figure(next[0])} and ${figure(next[4])}${later}.`;
  return [{ level: 'finding', text }];
}

function changeLines({ changeTimes = [], times }: SeriesCourse): SummaryLine[] {
  // Places count rows from 0 and may be fractions: 4.6 reads times[5], or gives "6" if there is no
  // such time.
  const at = (place: number) => times[Math.round(place)] ?? String(Math.round(place) + 1);
  return changeTimes.map(([from, , middle, , to], i) => {
    const range = at(from) === at(to) ? 'at least 90% there' : `90% between ${at(from)} and ${at(to)}`;
    return {
      level: 'finding',
      text: `${changeTimes.length > 1 ? `Change ${i + 1}` : 'The change'} came most likely at **${at(middle)}**, with ${range}.`,
    };
  });
}

function coverageLine({ oneStepCoverage: coverage }: SeriesCourse): SummaryLine[] {
  if (coverage === undefined) return [];
  const percent = `${Math.round(100 * coverage)}% of the values lie inside the one-step band that should hold 90%`;
  // The unrounded share is compared, so 0.796 is shown as 80% and still warns, while exactly 0.8
  // does not.
  return coverage < 0.8
    ? [{ level: 'warning', text: `${percent}: the series is less certain than the model says.` }]
    : [{ level: 'finding', text: `${percent}.` }];
}
