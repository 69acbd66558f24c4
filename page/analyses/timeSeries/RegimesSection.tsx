/*
 * Draws the chance of each regime over time, one line per regime, and puts the spells of the
 * likeliest one into words below. The input has a row for each time and a column for each regime;
 * the copied table keeps that shape, while the chart needs it turned round.
 */
import type { TimeSeriesReport } from '../../../common/routes/seriesReportTypes';
import { AllSeriesChart } from '../../dynamic/charts/AllSeriesChart';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { likeliestRegime, type RegimeRun, regimeRunsFromProbabilities } from './regimeRuns';
import { SeriesChartSection } from './SeriesChartSection';

/**
 * Limits the sentence under the chart only; the chart and the copied table still cover all the
 * times.
 */
const MOST_RUNS = 12;

interface RegimesSectionProps {
  report: TimeSeriesReport;
  /** Row by row the chance of each regime. */
  regimes: readonly number[][];
  fileBase: string;
}

/** Which regime the series was in, and when. */
export function RegimesSection({ report: { times, regimesExact }, regimes, fileBase }: RegimesSectionProps) {
  // The first row sets the number of regimes for the whole section, and no rows at all means none.
  const count = regimes[0]?.length ?? 0;
  // A row without a time label is named by its step, counted from 1.
  const table = () =>
    tsvFromRows(
      ['time', ...Array.from({ length: count }, (_, i) => `regime ${i + 1}`), 'most likely regime'],
      regimes.map((row, step) => [times[step] ?? step + 1, ...row, likeliestRegime(row)]),
    );
  // Column i of the rows becomes series i of the chart, with null where a row has no such entry.
  // The forecasts are empty because the probabilities stop with the data.
  return (
    <SeriesChartSection
      title="Regimes"
      note={`The chance the series was in each regime at each time, given the whole series - the regimes ordered by their level, regime 1 the lowest.${regimesExact ? ' Exact given the particles: the regimes are summed out at each particle (forward-backward), not drawn.' : ''}`}
      fileBase={`${fileBase}-regimes`}
      copy={{ what: 'the regime probabilities', tsv: table }}
      below={
        <div>
          <AppTooltip
            content="At each time, the regime with the highest probability given the whole series - grouped into spells. It is not the single most probable sequence of regimes, which can differ where two regimes are close."
            relationship="description"
          >
            <span>Most likely regime at each time:</span>
          </AppTooltip>{' '}
          {runsText(regimeRunsFromProbabilities(regimes, times))}
        </div>
      }
    >
      <AllSeriesChart
        times={times}
        what="the probability of each regime"
        series={Array.from({ length: count }, (_, i) => ({
          name: `Regime ${i + 1}${i === 0 ? ' (lowest)' : i === count - 1 ? ' (highest)' : ''}`,
          observed: regimes.map((row) => row[i] ?? null),
          forecast: [],
        }))}
      />
    </SeriesChartSection>
  );
}

/** "2020 to 2021: regime 1; 2022: regime 2; and 3 more spells." */
function runsText(runs: readonly RegimeRun[]): string {
  // A spell of one step shows a single time, a longer one both its ends.
  const shown = runs.slice(0, MOST_RUNS).map(({ regime, from, to, length }) => {
    const when = length > 1 ? `${from} to ${to}` : from;
    return `${when}: regime ${regime}`;
  });
  // With 14 spells, 12 are written out and the text ends in "and 2 more spells".
  const more = runs.length - shown.length;
  if (!more) return `${shown.join('; ')}.`;
  return `${shown.join('; ')}; and ${more} more ${more > 1 ? 'spells' : 'spell'}.`;
}
