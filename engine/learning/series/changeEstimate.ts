import type { SeriesSpec } from '../../../common/document/learningTypes';
import { logFactorial } from '../../../common/laws/specialFunctions';
import type { SeriesData } from './seriesData';
import type { EstimatedParameter, SeriesEstimate } from './seriesEstimate';
import type { SeriesModel } from './seriesModel';
import type { Course } from './smoother';

/** The changes where they make a series most likely, and each stretch by itself. */
export function placedChanges(spec: SeriesSpec, data: SeriesData, model: SeriesModel): SeriesEstimate {
  const { values, trials, mean } = data;
  const [series] = values;
  const rows = series.length;
  const sums = (of: (value: number, row: number) => number) => {
    const all = new Float64Array(rows + 1);
    for (let i = 0; i < rows; i++) all[i + 1] = all[i] + (Number.isNaN(series[i]) ? 0 : of(series[i], i));
    return (from: number, to: number) => all[to] - all[from];
  };
  const [n, sum, square, exposure] = [
    sums(() => 1),
    sums((value) => value - mean),
    sums((value) => (value - mean) ** 2),
    sums((_, row) => trials[row]),
  ];
  const counts = spec.model === 'changeRate';
  const { changeIn = 'level' } = spec;
  const scatter = (from: number, to: number) =>
    changeIn === 'variance' ? square(from, to) : square(from, to) - sum(from, to) ** 2 / n(from, to);
  const shared = !counts && changeIn === 'level';
  /** Of a stretch: lower is better. With a shared spread the squares themselves tell, else minus the likelihood. */
  const cost = (from: number, to: number) => {
    const own = n(from, to);
    if (!own) return shared ? 0 : Infinity;
    if (shared) return scatter(from, to);
    if (counts) {
      const events = sum(from, to) + own * mean;
      return events > 0 ? events - events * Math.log(events / exposure(from, to)) : 0;
    }
    // A stretch of a value or two can have a spread of 0, which would make it infinitely likely.
    if (own < 3) return Infinity;
    return 0.5 * own * (Math.log((2 * Math.PI * scatter(from, to)) / own) + 1);
  };
  const ends = bestEnds(rows, model.changes!, cost);
  const stretches = ends.map((to, k) => [k ? ends[k - 1] : 0, to] as const);
  const total = stretches.reduce((all, [from, to]) => all + cost(from, to), 0);
  const all = n(0, rows);
  const noise = Math.sqrt(total / all);
  const factorials = counts
    ? series.reduce((log, value) => log + (value > 0 ? logFactorial(value) : 0), 0)
    : 0;
  const weights = counts
    ? series.reduce((log, value, row) => log + (value > 0 ? value * Math.log(trials[row]) : 0), 0)
    : 0;
  const figures = stretches.flatMap(([from, to]): Omit<EstimatedParameter, 'id' | 'name'>[] => {
    const own = n(from, to);
    if (counts) {
      const events = sum(from, to) + own * mean;
      return [{ estimate: events / exposure(from, to), se: Math.sqrt(events) / exposure(from, to) }];
    }
    const spread = shared ? noise : Math.sqrt(scatter(from, to) / own);
    const level = { estimate: mean + sum(from, to) / own, se: spread / Math.sqrt(own) };
    const width = { estimate: spread, se: spread / Math.sqrt(2 * own) };
    return changeIn === 'level' ? [level] : changeIn === 'variance' ? [width] : [level, width];
  });
  if (shared) figures.push({ estimate: noise, se: noise / Math.sqrt(2 * all) });
  const [from, to] = stretches[stretches.length - 1];
  const lastLevel = changeIn === 'variance' ? mean : mean + sum(from, to) / n(from, to);
  const lastSpread = shared ? noise : Math.sqrt(scatter(from, to) / n(from, to));
  const changes = ends.slice(0, -1).map((row, k) => ({
    id: `change_${k + 1}`,
    name: `Change ${k + 1}: rows before it`,
    estimate: row,
  }));
  return {
    method: 'maximum likelihood over all placements of the changes',
    failures: [],
    parameters: [...changes, ...model.closed.map(({ id, name }, i) => ({ id, name, ...figures[i] }))],
    logLik: shared ? -0.5 * all * (Math.log(2 * Math.PI * noise ** 2) + 1) : weights - total - factorials,
    n: all,
    free: figures.length + changes.length,
    ...(!counts && { later: [constant(data.horizon, lastLevel, lastSpread)] }),
  };
}

function constant(rows: number, mean: number, sd: number): Course {
  return { mean: new Float64Array(rows).fill(mean), variance: new Float64Array(rows).fill(sd ** 2) };
}

/** Where each stretch ends, so that their costs add up to the least. */
function bestEnds(rows: number, changes: number, cost: (from: number, to: number) => number): number[] {
  const least = [Float64Array.from({ length: rows + 1 }, (_, to) => (to ? cost(0, to) : Infinity))];
  const starts: Int32Array[] = [];
  for (let k = 1; k <= changes; k++) {
    const own = new Float64Array(rows + 1).fill(Infinity);
    const start = new Int32Array(rows + 1);
    for (let to = k + 1; to <= rows; to++)
      for (let from = k; from < to; from++) {
        const value = least[k - 1][from] + cost(from, to);
        if (value < own[to]) [own[to], start[to]] = [value, from];
      }
    least.push(own);
    starts.push(start);
  }
  const ends = [rows];
  for (let k = changes; k > 0; k--) ends.unshift(starts[k - 1][ends[0]]);
  return ends;
}
