import type { TimeSeriesReport } from '../../../common/routes/seriesReportTypes';
import type { FanMarker } from '../../dynamic/charts/FanChart';
import { isFullBand } from '../../dynamic/charts/seriesChartFrame';

/** When the series changed, as stretches on its chart. */
export function changeMarkers({ changeTimes = [] }: Pick<TimeSeriesReport, 'changeTimes'>): FanMarker[] {
  return changeTimes.filter(isFullBand).map(([lo, , mid, , hi], i, all) => ({
    lo,
    mid,
    hi,
    label: all.length > 1 ? `change ${i + 1}` : 'change',
  }));
}

/** The label of the step nearest to a place between steps. */
export function timeAt(place: number, times: readonly string[]): string {
  const step = Math.round(place);
  return times[step] ?? String(step + 1);
}
