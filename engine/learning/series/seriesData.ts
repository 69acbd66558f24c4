import { safeIdentifiers } from '../../../common/document/identifiers';
import type { SeriesSpec } from '../../../common/document/learningTypes';
import { deviationOf, meanOf } from '../../numeric/moments';
import { Refusal } from '../../work/refusal';
import { stepsAhead } from './stepsAhead';

/** A series as its models read it; missing values are NaN. */
export interface SeriesData {
  /** By series. */
  values: Float64Array[];
  names: string[];
  /** Their parts of node ids. */
  ids: string[];
  /** Trials or exposure of each row. */
  trials: Float64Array;
  times: Float64Array;
  covariates: string[];
  covariateIds: string[];
  /** Row after row, then the forecast rows; less their averages over the rows of the data. */
  regressors: number[][];
  averages: number[];
  horizon: number;
  /** Of the first series. */
  mean: number;
  deviation: number;
  /** How far it moves from row to row, and how much that differs: next to nothing for a steady rise. */
  roughness: number;
  unevenness: number;
}

const LEAST_VALUES = 3;

/** `future`: the regressors of the forecast rows, where a network changes them. */
export function seriesData(
  spec: SeriesSpec,
  future?: (row: number, covariate: number) => number | undefined,
): SeriesData {
  const rows = spec.series ?? [];
  const names = spec.variables?.length ? spec.variables : [spec.valueName || 'y'];
  const several = Array.isArray(rows[0]?.y);
  const values = names.map((_, k) =>
    Float64Array.from(rows, ({ y }) => {
      const value = several ? (y as (number | null)[])?.[k] : (y as number | null | undefined);
      if (typeof value !== 'number' || !Number.isFinite(value)) return Number.NaN;
      if (!spec.log) return value;
      if (!(value > 0)) throw new Refusal('A log scale needs every value above 0.');
      return Math.log(value);
    }),
  );
  for (const [k, column] of values.entries()) {
    if (column.filter((value) => !Number.isNaN(value)).length < LEAST_VALUES)
      throw new Refusal(`${several ? `“${names[k]}”` : 'The series'} has fewer than ${LEAST_VALUES} values.`);
  }
  const known = values[0].filter((value) => !Number.isNaN(value));
  const steps = known.slice(1).map((value, i) => value - known[i]);
  const covariates = spec.covariates ?? [];
  const horizon = stepsAhead(spec.horizon ?? 5);
  const regressors = covariates.length
    ? rows.map(({ x }) => covariates.map((_, k) => Number(x?.[k])))
    : rows.map(() => []);
  if (covariates.length) {
    for (let row = 0; row < horizon; row++) {
      regressors.push(
        covariates.map((name, k) => {
          const value = future?.(row, k) ?? spec.future?.[row]?.[k];
          if (typeof value === 'number' && Number.isFinite(value)) return value;
          throw new Refusal(`The forecast needs a value of “${name}” at step ${row + 1}.`);
        }),
      );
    }
    if (regressors.flat().some((value) => !Number.isFinite(value)))
      throw new Refusal('Every row needs a number for each regressor.');
  } else for (let row = 0; row < horizon; row++) regressors.push([]);
  const averages = covariates.map((_, k) => meanOf(rows.map((_row, i) => regressors[i][k])));
  const deviation = deviationOf(known) || Math.abs(known[0]) || 1;
  const roughness = Math.sqrt(meanOf(steps.map((step) => step ** 2))) || deviation;
  return {
    values,
    names,
    ids: safeIdentifiers(names, spec.labelIds?.variable),
    trials: Float64Array.from(rows, ({ n }) => n ?? 1),
    times: Float64Array.from(rows, ({ t }, i) => t ?? i + 1),
    covariates,
    covariateIds: safeIdentifiers(covariates, spec.labelIds?.covariate),
    regressors: regressors.map((row) => row.map((value, k) => value - averages[k])),
    averages,
    horizon,
    mean: meanOf(known),
    deviation,
    roughness,
    unevenness: Math.max(deviationOf(steps), roughness / 1000),
  };
}

/** What a part of a series is called that tells of rows with average regressors. */
export function ofAverageRow(name: string, { covariates }: SeriesData): string {
  return covariates.length ? `${name}, with average regressors` : name;
}

/** How far a coefficient may lie from 0. */
export function regressorSpreads({ covariates, regressors, deviation, values }: SeriesData): number[] {
  // What comes later may still be changed, and must not change what the past tells.
  const rows = regressors.slice(0, values[0].length);
  return covariates.map((_, k) => (10 * deviation) / (deviationOf(rows.map((row) => row[k])) || 1));
}
