import { keptFor } from '../../../common/lists/keptFor';
import { regressorConstants } from './linearModels';
import type { SeriesData } from './seriesData';
import type { SeriesParameter } from './seriesModel';

interface RegressorEffects {
  parameters: SeriesParameter[];
  /** What the regressors add in each row, the forecast rows too. */
  effects(own: Float64Array): Float64Array;
}

/**
 * The effects of regressors for models that cannot sum them out.
 * `deviation`: how far values lie apart on the scale on which the effects add up. `before`: the model's other parameters.
 */
export function regressorEffects(data: SeriesData, deviation: number, before: number): RegressorEffects {
  const columns = data.covariates.map((_, k) => Float64Array.from(data.regressors, (row) => row[k]));
  return {
    parameters: regressorConstants({ ...data, deviation }).map(({ id, name, support, law }) => {
      return { id, name, support, law };
    }),
    // Asked for with every likelihood, mostly without any regressors.
    effects: keptFor((own: Float64Array) => {
      const sum = new Float64Array(data.regressors.length);
      columns.forEach((column, k) => {
        for (let row = 0; row < sum.length; row++) sum[row] += own[before + k] * column[row];
      });
      return sum;
    }),
  };
}
