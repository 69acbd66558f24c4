import type { EvaluationRequests, EvaluationResults } from '../routes/analysisRouteTypes';
import type { Distribution } from './distribution';

/** Figures of a quantity in the order asked. What is not known is null. */
export function askedFigures(
  law: Distribution,
  { exceed, cdf, quantiles, tailMeans, intervals }: Omit<EvaluationRequests, 'curve'>,
): EvaluationResults {
  return {
    ...(exceed && { exceed: exceed.map((x) => chanceAbove(law, x)) }),
    ...(cdf && { cdf: cdf.map((x) => ({ x, value: known(law.cdf(x)) })) }),
    ...(quantiles && { quantiles: quantiles.map((p) => ({ p, value: known(law.quantile(p / 100)) })) }),
    ...(tailMeans && {
      tailMeans: tailMeans.map((p) => {
        const value = law.tailMean(p / 100);
        // Percentiles that end early don't tell what lies beyond them.
        const isKnown = Number.isFinite(value) || !Number.isNaN(law.mean);
        return { value: isKnown ? known(value) : 'no finite mean' };
      }),
    }),
    ...(intervals && {
      intervals: intervals.map((coverage) => {
        const tail = (1 - coverage / 100) / 2;
        return { lower: known(law.quantile(tail)), upper: known(law.quantile(1 - tail)) };
      }),
    }),
  };
}

function known(value: number) {
  return Number.isFinite(value) ? value : null;
}

/** Of 20 cases in which so many events were expected, none at all is seen in one. */
const UNSEEN = 3;

function chanceAbove(law: Distribution, x: number) {
  const { source, effective } = law;
  const value = law.above(x);
  if (!Number.isFinite(value)) return { value: null, source };
  const spread = value * (1 - value);
  const error = effective && (spread > 0 ? Math.sqrt(spread / effective) : Math.min(1, UNSEEN / effective));
  return { value, source, ...(error && { error }) };
}
