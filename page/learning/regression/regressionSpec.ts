/*
 * Turns the regression form, the columns derived from it and the data table into the GlmSpec of
 * the network, or throws an Error whose message is written for the user. regressionSpec first
 * refuses a form that lacks its basics, then builds the settings, lets injectDataTable read the
 * rows and checks those. Categories, outcome states, the summary layout and the prediction follow,
 * because they need the rows already read; the default priors come last. Row messages pair spec
 * rows with those of learnedTable by index, so both must keep the same order.
 */
import type { DataTable } from '../../../common/document/documentTypes';
import type { DataSourceInfo, GlmRow, GlmSpec } from '../../../common/document/learningTypes';
import { withDefaultPriors } from '../../../common/learning/defaultPriors';
import { experimentDesignEntry } from '../../../common/learning/experimentDesigns';
import { CODED_OUTCOME, outcomeStatesOf } from '../../../common/learning/outcomeLabels';
import { canSummariseRows, collapsesToOneNode } from '../../../common/learning/regressionNetworkForm';
import { regressionRows } from '../../../common/learning/regressionRows';
import { grouped } from '../../../common/text/countTexts';
import { columnLevels, columnTypeOf, numberOrNull } from '../../model/dataTables/columnTypes';
import { injectDataTable } from '../../model/dataTables/constructTables';
import { columnOutline } from '../data/columnProfile';
import { factorForSpec, withReference } from './groupingFactors';
import { yesChoice } from './outcomeChoice';
import type { RegressionColumns } from './regressionColumns';
import type { RegressionForm } from './regressionForm';
import { positiveOrNone, priorScale } from './regressionNotes';
import { predictionProblem, regressionPrediction } from './regressionPrediction';
import { columnsByRole, hasLabels, learnedTable } from './rowsLearned';

/** What cannot be read off the form. */
interface SpecContext {
  source?: DataSourceInfo;
  /** The row's place in the table as the user sees it, from 1. */
  numberOf?(row: string[]): number;
}

/** The regression as the form describes it. Throws a sentence for the user when something is missing or wrong. */
export function regressionSpec(
  form: RegressionForm,
  columns: RegressionColumns,
  table: DataTable,
  { source, numberOf }: SpecContext = {},
): GlmSpec {
  const { family, covariates, trialsEach } = columns;
  checkColumns(form, columns, table);
  const { link, intercept, standardise, kind, layout, predict } = form;
  const each = numberOrNull(trialsEach);
  // An undefined weight becomes 1, whereas an undefined typical is left out of sigmaSpread.
  const [typical, weight = 1] = [form.typical, form.weight].map(positiveOrNone);
  const scale = priorScale(form);
  // Only a number strictly between 0 and 1 is kept: 0.2 stays, while null, 0, 1 and 1.5 all become
  // 0.5 below.
  const inclusion = numberOrNull(form.inclusionPrior);
  // Elicited priors go along only with fixed coefficients; under the learned treatment they are
  // dropped even if the form still holds them.
  const isFixed = form.coefficients === 'fixed';
  // An option that does not apply is mostly spread in as nothing, so its key is absent rather than
  // undefined or false. That includes a covariate count of 0, which spreads to nothing as well.
  const settings: Omit<GlmSpec, 'rows'> = {
    ...{ family, link },
    intercept: intercept && family !== 'ordinal',
    outcome: outcomeName(form, columns),
    standardise,
    coefPrior: isFixed
      ? { treatment: 'fixed', ...(scale !== undefined && { scale }) }
      : { treatment: 'learned', ...(form.scalePrior?.trim() && { scalePrior: form.scalePrior }) },
    ...(isFixed &&
      form.elicited && { coefPriors: form.elicited.coefPriors, elicitedFrom: form.elicited.from }),
    ...(family === 'gaussian' &&
      (form.spreadForm === 'precision'
        ? { spreadForm: 'precision', sigmaSpread: { ...(typical !== undefined && { typical }), weight } }
        : { spreadForm: 'sd', ...(form.sigmaPrior?.trim() && { sigmaPrior: form.sigmaPrior }) })),
    output: true,
    ...(source && { dataSource: source }),
    ...(experimentDesignEntry(kind) && { preset: kind }),
    ...(family === 'binomial' && each !== null && { trialsEach: each }),
    ...(form.selection &&
      covariates.length && {
        selection: true,
        inclusionPrior: inclusion !== null && inclusion > 0 && inclusion < 1 ? inclusion : 0.5,
      }),
    ...inputsOf(columns, table),
  };
  const read = injectDataTable({ kind: 'glm' }, settings, table, columnsByRole(columns)) as GlmSpec;
  // Has to run before the categories are worked out, or a table without usable rows would be
  // reported as having too few levels.
  checkRows(read, columns, table, numberOf);
  const spec: GlmSpec = {
    ...read,
    ...(family === 'ordinal' && orderedCategories(columns, read, table)),
    ...(family === 'categorical' && form.levels && { categories: [...form.levels] }),
    ...outcomeStatesIn(form, columns, table),
  };
  // Set before the prediction is looked at, since predictionProblem and collapsesToOneNode are
  // both handed this spec. Where rows cannot be summarised, the chosen layout is ignored.
  if (canSummariseRows(spec)) spec.compact = layout === 'summary';
  const lacks = predict.on && predictionProblem(predict, spec);
  // One node that holds every row has no new one, so nothing is asked for it.
  if (lacks && !collapsesToOneNode(spec) && !spec.selection) throw new Error(lacks);
  // With a problem that was not thrown, because of selection or a single node for all rows, the
  // spec simply goes without a prediction.
  if (predict.on && !lacks) spec.predict = regressionPrediction(predict, columns, spec);
  return withDefaultPriors('glm', spec);
}

/** As typed, else as its column is called. */
export function outcomeName({ outcomeName: typed }: RegressionForm, { outcome }: RegressionColumns): string {
  // Only an undefined or null name falls back to the column: a field cleared to blanks gives “y”,
  // not the column's name.
  return (typed ?? outcome)?.trim() || 'y';
}

/** Whether something can be learned: an ordered outcome has its cut points in place of an intercept. */
export function hasTerms({ intercept }: RegressionForm, { family, covariates }: RegressionColumns): boolean {
  return covariates.length > 0 || intercept || family === 'ordinal';
}

/**
 * The checks that need no cell values, in the order in which a user fills in the form. Later code
 * relies on them, for instance on an outcome being chosen.
 */
function checkColumns(form: RegressionForm, columns: RegressionColumns, table: DataTable) {
  const { family, outcome, trials, trialsEach } = columns;
  if (!table.rows.length) throw new Error('Paste or upload the data first (one row per observation).');
  if (outcome === undefined) throw new Error('Choose the outcome column.');
  if (!hasTerms(form, columns)) throw new Error('Add at least one covariate, or keep the intercept.');
  if (family === 'binomial' && trials === undefined && !isTrials(numberOrNull(trialsEach)))
    throw new Error(NO_TRIALS(trialsEach));
}

/**
 * The default numberOf finds a row by identity, so it must be given the very arrays held in
 * table.rows; a copy would be numbered 0.
 */
function checkRows(
  { rows }: GlmSpec,
  columns: RegressionColumns,
  table: DataTable,
  numberOf: (row: string[]) => number = (row) => table.rows.indexOf(row) + 1,
) {
  const { family, outcome, exposure } = columns;
  const cellIn = (row: string[]) => row[table.columns.indexOf(outcome!)]?.trim() ?? '';
  const isText = (row: string[]) => cellIn(row) && numberOrNull(cellIn(row)) === null;
  // A text is looked for only when no row was read and the family needs numbers. It then explains
  // the empty result better than the message about blanks, so it is thrown first.
  const text = rows.length || hasLabels(columns) ? undefined : table.rows.find(isText);
  if (text)
    throw new Error(
      `The outcome must be numeric for this family (row ${numberOf(text)}: “${cellIn(text)}”).`,
    );
  if (!rows.length || (exposure !== undefined && rows[0].exposure === undefined))
    throw new Error(
      'Every row has a blank in one of the columns that the regression reads. Untick the columns with many blanks.',
    );
  if (family === 'bernoulli') checkTwoOutcomes(rows);
  // Entry i of the spec's rows is taken to come from learned.rows[i], which leads back to the
  // table row that the message names.
  const learned = learnedTable(columns, table);
  for (const [i, { y, trials, exposure: over }] of rows.entries()) {
    const problem =
      family === 'binomial'
        ? countProblem(Number(y), trials!)
        : over !== undefined && exposureProblem(Number(y), over);
    if (problem) throw new Error(`Row ${numberOf(learned.rows[i])}: ${problem}`);
  }
}

/**
 * Null is no integer, so the comparison runs on numbers only; 0 and 2.5 are refused.
 */
const isTrials = (count: number | null) => Number.isInteger(count) && count! >= 1;

const NO_TRIALS = (each: string | undefined) =>
  each === undefined
    ? 'Binomial rows need a trials column with counts ≥ 1, or tick “m is the same for every row”.'
    : 'Give m, the trials in every row: a whole number ≥ 1.';

/**
 * The trials are judged first, so that k is compared with a valid m: k = 7 of m = 5 is refused, k
 * = 5 of m = 5 passes.
 */
function countProblem(successes: number, trials: number) {
  if (!isTrials(trials)) return `the trials m = ${trials} must be a whole number ≥ 1.`;
  if (!Number.isInteger(successes) || successes < 0)
    return `k must be a whole number of successes, not “${successes}”.`;
  return successes > trials
    ? `k = ${successes} is more than m = ${trials}; k counts successes out of m trials.`
    : undefined;
}

function exposureProblem(events: number, exposure: number) {
  if (exposure < 0)
    return `the exposure “${exposure}” must be a number, above 0 (or 0 for a row with no events).`;
  return exposure === 0 ? `${events} events over no exposure is impossible: give its exposure.` : undefined;
}

/** The inputs, and the other columns, whose values travel along for later comparisons. */
function inputsOf(
  columns: RegressionColumns,
  table: DataTable,
): Pick<GlmSpec, 'covariates' | 'factors' | 'leftOut' | 'leftOutFactors'> {
  const { candidates, unused, covariates, factors, allFactors } = columns;
  const learned = learnedTable(columns, table);
  const out = candidates.filter((name) => unused.includes(name));
  const numbers = out.filter((name) => !columnOutline(table, name).label);
  // Whatever has a label counts as text and travels as a factor; the rest travel as numbers.
  const texts = out.filter((name) => !numbers.includes(name));
  return {
    covariates,
    ...(factors.length && {
      factors: factors.map((factor) => withReference(factorForSpec(factor, covariates, factors), learned)),
    }),
    ...(texts.length && {
      leftOutFactors: texts.map((name) => {
        // A column without a stored factor is taken as a fixed effect with no reference chosen.
        const { effect = 'fixed', reference } = allFactors.find((factor) => factor.name === name) ?? {};
        return { factor: withReference({ name, effect, reference }, learned), levels: [] };
      }),
    }),
    ...(numbers.length && { leftOut: numbers.map((name) => ({ name, values: [] })) }),
  };
}

/** What is still to be said of a yes/no outcome whose labels are all new. */
export const NO_YES = 'Choose which outcome counts as yes.';

/**
 * Without an answer from yesChoice the states stored in the form are kept, unless they equal
 * CODED_OUTCOME. With labels but no chosen yes it throws instead of picking one.
 */
function outcomeStatesIn(form: RegressionForm, columns: RegressionColumns, table: DataTable) {
  const answers = yesChoice(form, columns, table);
  const { outcomeStates } = form;
  // Data with a single label tell nothing new.
  if (!answers) return outcomeStates && outcomeStates !== CODED_OUTCOME ? { outcomeStates } : {};
  if (answers.yes === undefined) throw new Error(NO_YES);
  return { outcomeStates: outcomeStatesOf(answers.labels, answers.yes) };
}

function orderedCategories(
  { levels, outcome = '' }: RegressionColumns,
  spec: GlmSpec,
  table: DataTable,
): Pick<GlmSpec, 'categories' | 'orderChosen'> {
  const { categories } = regressionRows({ ...spec, categories: levels });
  if (categories.length < 2)
    throw new Error('An ordinal outcome needs at least two levels; put them in order, lowest first.');
  const stated = columnTypeOf(table, outcome) === 'ranked' ? columnLevels(table, outcome) : categories;
  // Stated levels that do not occur are dropped before comparing. Stated low, mid, high against
  // categories low, high is the same order; against high, low it differs and sets orderChosen. For
  // a column that is not ranked, the categories are compared with themselves, so the flag stays
  // off.
  const isOther = String(stated.filter((level) => categories.includes(level))) !== String(categories);
  return { categories, ...(isOther && { orderChosen: true }) };
}

/**
 * One or two distinct values pass. With more, the message depends on the values: 0, 1 and 4 are
 * all counts and point to k of m trials, while 0, 1 and 2.5 point to Multinomial regression.
 */
function checkTwoOutcomes(rows: GlmRow[]) {
  const values = [...new Set(rows.map(({ y }) => y))];
  if (values.length <= 2) return;
  const counts = values.filter((value) => typeof value === 'number' && Number.isInteger(value) && value >= 0);
  throw new Error(
    counts.length === values.length
      ? `This outcome holds counts (${extreme(counts, Math.min)} to ${extreme(counts, Math.max)}), not one 0/1 per row: choose “k successes of m trials per row”.`
      : 'A logistic outcome has two values (0/1 or two labels); this column has more — use Multinomial regression.',
  );
}

function extreme(values: (number | string)[], of: (a: number, b: number) => number) {
  // The wrapper passes on just two arguments: given Math.min directly, reduce would also hand it
  // the index and the array. There is no starting value, so the list must not be empty.
  return grouped((values as number[]).reduce((a, b) => of(a, b)));
}
