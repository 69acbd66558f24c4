/*
 * Turns the fields for a new row into the prediction that goes into the spec. The check for
 * problems belongs before the conversion, which reads the covariates as numbers without testing
 * them again. Values set on the network in place of a field are stored with that field's text, and
 * both steps use them only while the text still matches. The averages of the data are worked out
 * separately, from the table alone.
 */
import type { DataTable } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { GlmPrediction, GlmSpec } from '../../../common/document/learningTypes';
import { mainFactors, regressionRows } from '../../../common/learning/regressionRows';
import { regressionTerms } from '../../../common/learning/regressionTerms';
import { numberOrNull } from '../../model/dataTables/columnTypes';
import type { RegressionColumns } from './regressionColumns';
import type { LevelShares, RegressionPredictionForm, SetOnNetwork } from './regressionForm';

/** What the new row still lacks, in a sentence. */
export function predictionProblem(form: RegressionPredictionForm, spec: GlmSpec): string | undefined {
  // All missing numbers are named in one sentence; levels are looked at only once the numbers are
  // complete.
  const missing = spec.covariates.filter((name) => numberOrNull(entryOf(form.values, name)) === null);
  if (missing.length) return `The prediction row needs a number for ${missing.join(', ')}.`;
  // The index also picks the level out of each row's `levels`, so the factors must come in the
  // order the rows were written in.
  for (const [i, { name }] of mainFactors(spec).entries()) {
    // Shares still in force replace the chosen level, so their labels are checked instead of it.
    const shares = held(entryOf(form.shares, name), entryOf(form.levels, name));
    const gone = shares ? goneShare(shares, name, spec) : goneLevel(entryOf(form.levels, name), i, spec);
    if (gone) return `“${gone}” is not in the data: choose another ${name} for the new row.`;
  }
  return undefined;
}

/** The new row to predict for, when it lacks nothing. */
export function regressionPrediction(
  form: RegressionPredictionForm,
  { family, trialsEach, exposure }: RegressionColumns,
  spec: GlmSpec,
): GlmPrediction {
  const { covariates } = spec;
  const factors = mainFactors(spec).map(({ name }) => name);
  // Entries that no longer hold stay as undefined, which keeps each position in step with its
  // identifier.
  const expressions = covariates.map((name) =>
    held(entryOf(form.expressions, name), entryOf(form.values, name)),
  );
  const shares = factors.map((name) => held(entryOf(form.shares, name), entryOf(form.levels, name)));
  // One field serves two purposes: the number of trials in a binomial model, the exposure
  // otherwise.
  const hasSize = family === 'binomial' || exposure !== undefined;
  const sizeExpression = hasSize ? held(form.sizeExpression, form.size) : undefined;
  const isSet = [...expressions, ...shares, sizeExpression].some((value) => value !== undefined);
  // Identifiers are worked out only if something set on the network still holds.
  const ids = isSet ? regressionTerms(spec).inputs : undefined;
  const inputs = ids && {
    ...byId(ids.covariates, expressions),
    ...byId([family === 'binomial' ? ids.trials : ids.exposure], [sizeExpression]),
  };
  const chosen = ids && Object.entries(byId(ids.factors, shares));
  const labels = chosen?.flatMap(([id, each]) => (each.labels ? [[id, each.labels]] : []));
  const size = numberOrNull(form.size);
  // Optional parts are left out when they have no content. Trials take the first number of at
  // least 1 from the field and then from the trials stated for each row, else 1: a field of "0"
  // with 10 stated gives 10. An exposure that is not above zero is omitted.
  return {
    x: covariates.map((name) => Number(entryOf(form.values, name))),
    ...(inputs && Object.keys(inputs).length && { inputs }),
    ...(factors.length && { levels: factors.map((name) => entryOf(form.levels, name) ?? '') }),
    ...(chosen?.length && {
      levelProbabilities: Object.fromEntries(chosen.map(([id, each]) => [id, each.shares])),
    }),
    ...(labels?.length && { levelLabels: Object.fromEntries(labels) }),
    ...(family === 'binomial' && {
      trials: [size, numberOrNull(trialsEach)].find((trials) => trials !== null && trials >= 1) ?? 1,
    }),
    ...(exposure !== undefined && size !== null && size > 0 && { exposure: size }),
  };
}

/** What was set on the network in place of a field stays as long as the field is unchanged. */
function held<Value>(set: SetOnNetwork<Value> | undefined, field = ''): Value | undefined {
  // Only the current field is trimmed, so spaces typed around it change nothing, but the stored
  // text must already be trimmed to match.
  return set && set.field === field.trim() ? set.value : undefined;
}

function goneLevel(level = '', factor: number, { rows }: GlmSpec): string | undefined {
  // A level that was not chosen is no problem; only a chosen one that no row has is returned.
  return level && !rows.some(({ levels }) => levels?.[factor] === level) ? level : undefined;
}

function goneShare({ shares, labels = [] }: LevelShares, name: string, spec: GlmSpec): string | undefined {
  // The label for a new level is accepted although no row has it. The lookup relies on the name
  // being one of the spec's main factors.
  const known = [...regressionRows(spec).levels.get(name)!, `a new ${name}`];
  // A label missing from the data matters only with a share above 0, and shares without labels are
  // not checked.
  return labels.find((label, i) => shares[i] > 0 && !known.includes(label));
}

function byId<Value>(ids: string[], values: (Value | undefined)[]): Record<string, Value> {
  // Pairs the two lists by position and skips undefined values, so what was not set gets no key.
  return Object.fromEntries(
    ids.flatMap((id, i) => {
      const value = values[i];
      return value === undefined ? [] : [[id, value]];
    }),
  );
}

/** The mean of each covariate's numbers, to 4 digits; "" without any. */
export function dataAverages(covariates: readonly string[], table: DataTable): Record<string, string> {
  const averages = covariates.map((name) => {
    const column = table.columns.indexOf(name);
    // `??` drops only what is no number; a 0 stays and counts towards the mean.
    const values = table.rows.flatMap((row) => numberOrNull(row[column]) ?? []);
    const mean = values.reduce((sum, value) => sum + value, 0) / values.length;
    // Converting back to a number removes the exponent and trailing zeros that toPrecision can
    // write: 12345.6 becomes "1.235e+4" and then "12350", and 2 becomes "2", not "2.000". The
    // length check also hides the NaN of 0 / 0.
    return [name, values.length ? String(Number(mean.toPrecision(4))) : ''];
  });
  return Object.fromEntries(averages);
}
