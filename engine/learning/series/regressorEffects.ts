import { meanOf } from '../../numeric/moments';
import { regressorConstants } from './linearModels';
import type { SeriesData } from './seriesData';
import { keptFor, type SeriesParameter } from './seriesModel';

interface RegressorEffects {
  parameters: SeriesParameter[];
  /** What the regressors add in each row, the forecast rows too. */
  effects(own: Float64Array): Float64Array;
}

/**
 * The effects of regressors for models that cannot sum them out; the rest of such a model tells of an average row.
 * `deviation`: how far values lie apart on the scale on which the effects add up. `before`: the model's other parameters.
 */
export function regressorEffects(data: SeriesData, deviation: number, before: number): RegressorEffects {
  const rows = data.values[0].length;
  // What comes later may still be changed, and must not change what the past tells.
  const regressors = data.regressors.slice(0, rows);
  const columns = data.covariates.map((_, k) => {
    const mean = meanOf(regressors.map((row) => row[k]));
    return Float64Array.from(data.regressors, (row) => row[k] - mean);
  });
  return {
    parameters: regressorConstants({ ...data, deviation, regressors }).map(({ id, name, support, law }) => {
      return { id, name, support, law };
    }),
    // Asked for with every likelihood, mostly without any regressors.
    effects: keptFor((own) => {
      const sum = new Float64Array(data.regressors.length);
      columns.forEach((column, k) => {
        for (let row = 0; row < sum.length; row++) sum[row] += own[before + k] * column[row];
      });
      return sum;
    }),
  };
}
