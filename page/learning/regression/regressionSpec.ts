import type { DataTable } from '../../../common/document/documentTypes';
import type { DataSourceInfo, GlmRow, GlmSpec } from '../../../common/document/learningTypes';
import { withDefaultPriors } from '../../../common/learning/defaultPriors';
import { experimentDesignEntry } from '../../../common/learning/experimentDesigns';
import { outcomeStatesOf } from '../../../common/learning/outcomeLabels';
import { canSummariseRows, collapsesToOneNode } from '../../../common/learning/regressionNetworkForm';
import { grouped } from '../../../common/text/countTexts';
import {
  columnFacts,
  columnLevels,
  columnNumbers,
  columnTypeOf,
  numberOrNull,
} from '../../model/dataTables/columnTypes';
import { columnFactsCached, columnOutline, columnProfile } from '../data/columnProfile';
import { factorForSpec, withReference } from './groupingFactors';
import { yesChoice } from './outcomeChoice';
import type { RegressionColumns } from './regressionColumns';
import type { RegressionForm } from './regressionForm';
import { positiveOrNone, priorScale } from './regressionNotes';
import { predictionProblem, regressionPrediction } from './regressionPrediction';

/** The rows that the regression learns from. */
interface CompleteRows {
  rows: GlmRow[];
  /** Theirs in the data table. */
  sources: string[][];
}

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
  const { family, covariates, factors, trialsEach } = columns;
  const { rows, sources } = completeRows(form, columns, table, numberOf);
  const { link, intercept, standardise, kind, layout, predict } = form;
  const each = numberOrNull(trialsEach);
  const [typical, weight = 1] = [form.typical, form.weight].map(positiveOrNone);
  const scale = priorScale(form);
  const inclusion = numberOrNull(form.inclusionPrior);
  const isFixed = form.coefficients === 'fixed';
  const spec: GlmSpec = {
    ...{ family, link },
    intercept: intercept && family !== 'ordinal',
    covariates,
    outcome: outcomeName(form, columns),
    ...{ rows, standardise },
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
    ...(factors.length && {
      factors: factors.map((factor) => withReference(factorForSpec(factor, covariates, factors), table)),
    }),
    ...(form.selection &&
      covariates.length && {
        selection: true,
        inclusionPrior: inclusion !== null && inclusion > 0 && inclusion < 1 ? inclusion : 0.5,
      }),
    ...leftOutColumns(columns, table, sources),
    ...(family === 'ordinal' && orderedCategories(columns, rows, table)),
    ...(family === 'categorical' && form.levels && { categories: [...form.levels] }),
    ...outcomeStatesIn(form, columns, table),
  };
  if (canSummariseRows(spec)) spec.compact = layout === 'summary';
  if (family === 'bernoulli') checkTwoOutcomes(rows);
  const lacks = predict.on && predictionProblem(predict, spec);
  // One node that holds every row has no new one, so nothing is asked for it.
  if (lacks && !collapsesToOneNode(spec) && !spec.selection) throw new Error(lacks);
  if (predict.on && !lacks) spec.predict = regressionPrediction(predict, columns, spec);
  return withDefaultPriors('glm', spec);
}

/** As typed, else as its column is called. */
export function outcomeName({ outcomeName: typed }: RegressionForm, { outcome }: RegressionColumns): string {
  return (typed ?? outcome)?.trim() || 'y';
}

/** Rows without a value in one of the columns that are read say nothing; neither does no event over no exposure. */
export function completeRows(
  { intercept }: RegressionForm,
  columns: RegressionColumns,
  table: DataTable,
  numberOf: (row: string[]) => number = (row) => table.rows.indexOf(row) + 1,
): CompleteRows {
  const { family, outcome, covariates, factors, trials, trialsEach, exposure } = columns;
  if (!table.rows.length) throw new Error('Paste or upload the data first (one row per observation).');
  if (outcome === undefined) throw new Error('Choose the outcome column.');
  if (!covariates.length && !intercept) throw new Error('Add at least one covariate, or keep the intercept.');
  const place = (name: string) => table.columns.indexOf(name);
  const y = place(outcome);
  const numbersOf = (name: string) => columnNumbers(table.rows, place(name));
  const outcomes = numbersOf(outcome);
  const numbers = covariates.map(numbersOf);
  const groups = factors.filter(({ interaction }) => !interaction).map(({ name }) => place(name));
  const sizes = [trials, exposure].flatMap((name) => (name === undefined ? [] : [numbersOf(name)]));
  const each = numberOrNull(trialsEach);
  if (family === 'binomial' && trials === undefined && !isTrials(each))
    throw new Error(NO_TRIALS(trialsEach));

  const hasLabels = family === 'categorical' || family === 'ordinal' || family === 'bernoulli';
  const read: CompleteRows = { rows: [], sources: [] };
  let text: string[] | undefined;
  for (const [i, row] of table.rows.entries()) {
    const cell = row[y]?.trim() ?? '';
    if (!cell || groups.some((group) => !row[group]?.trim())) continue;
    const value = Number.isNaN(outcomes[i]) ? null : outcomes[i];
    if (value === null && !hasLabels) {
      text ??= row;
      continue;
    }
    const x = numbers.map((column) => column[i]);
    const [size = each] = sizes.map((column) => column[i]);
    if (x.some(Number.isNaN) || Number.isNaN(size)) continue;
    if (exposure !== undefined && size === 0 && value === 0) continue;
    const problem =
      family === 'binomial'
        ? countProblem(cell, value!, size!)
        : exposure !== undefined && exposureProblem(cell, size!);
    if (problem) throw new Error(`Row ${numberOf(row)}: ${problem}`);
    read.rows.push({
      x,
      y: family === 'categorical' || family === 'ordinal' ? cell : (value ?? cell),
      ...(groups.length && { levels: groups.map((group) => row[group].trim()) }),
      ...(family === 'binomial' && { trials: size! }),
      ...(exposure !== undefined && { exposure: size! }),
    });
    read.sources.push(row);
  }
  if (read.rows.length) return read;
  throw new Error(
    text
      ? `The outcome must be numeric for this family (row ${numberOf(text)}: “${text[y].trim()}”).`
      : 'Every row has a blank in one of the columns that the regression reads. Untick the columns with many blanks.',
  );
}

const isTrials = (count: number | null) => Number.isInteger(count) && count! >= 1;

const NO_TRIALS = (each: string | undefined) =>
  each === undefined
    ? 'Binomial rows need a trials column with counts ≥ 1, or tick “m is the same for every row”.'
    : 'Give m, the trials in every row: a whole number ≥ 1.';

function countProblem(cell: string, successes: number, trials: number) {
  if (!isTrials(trials)) return `the trials m = ${trials} must be a whole number ≥ 1.`;
  if (!Number.isInteger(successes) || successes < 0)
    return `k must be a whole number of successes, not “${cell}”.`;
  return successes > trials
    ? `k = ${successes} is more than m = ${trials}; k counts successes out of m trials.`
    : undefined;
}

function exposureProblem(events: string, exposure: number) {
  if (exposure < 0)
    return `the exposure “${exposure}” must be a number, above 0 (or 0 for a row with no events).`;
  return exposure === 0 ? `${events} events over no exposure is impossible: give its exposure.` : undefined;
}

/** The other columns' values travel along, one for each row that is read, for later comparisons. */
function leftOutColumns(
  { candidates, unused, allFactors }: RegressionColumns,
  table: DataTable,
  sources: string[][],
): Pick<GlmSpec, 'leftOut' | 'leftOutFactors'> {
  const out = candidates
    .filter((name) => unused.includes(name))
    .map((name) => ({ name, column: table.columns.indexOf(name) }));
  const numbers = out.filter(({ name }) => !columnOutline(table, name).label);
  const texts = out.filter((each) => !numbers.includes(each));
  return {
    ...(texts.length && {
      leftOutFactors: texts.map(({ name, column }) => {
        const { effect = 'fixed', reference } = allFactors.find((factor) => factor.name === name) ?? {};
        return {
          factor: withReference({ name, effect, reference }, table),
          levels: sources.map((row) => row[column]?.trim() || null),
        };
      }),
    }),
    ...(numbers.length && {
      leftOut: numbers.map(({ name, column }) => ({
        name,
        values: sources.map((row) => numberOrNull(row[column])),
      })),
    }),
  };
}

/** What is still to be said of a yes/no outcome whose labels are all new. */
export const NO_YES = 'Choose which outcome counts as yes.';

function outcomeStatesIn(form: RegressionForm, columns: RegressionColumns, table: DataTable) {
  const answers = yesChoice(form, columns, table);
  if (!answers) return {};
  if (answers.yes === undefined) throw new Error(NO_YES);
  return { outcomeStates: outcomeStatesOf(answers.labels, answers.yes) };
}

function orderedCategories(
  { levels, outcome = '' }: RegressionColumns,
  rows: GlmRow[],
  table: DataTable,
): Pick<GlmSpec, 'categories' | 'orderChosen'> {
  const present = new Set(rows.map(({ y }) => y));
  const categories = levels.filter((level) => present.has(level));
  if (categories.length < 2)
    throw new Error('An ordinal outcome needs at least two levels; put them in order, lowest first.');
  const stated = columnTypeOf(table, outcome) === 'ranked' ? columnLevels(table, outcome) : categories;
  const isOther = String(stated.filter((level) => present.has(level))) !== String(categories);
  return { categories, ...(isOther && { orderChosen: true }) };
}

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
  return grouped((values as number[]).reduce((a, b) => of(a, b)));
}

interface LeftOutRows {
  /** With a blank. */
  incomplete: number;
  /** With a text where a number belongs. */
  unreadable: { cells: string[]; reason: string }[];
  /** With neither events nor exposure. */
  unexposed: number;
  /** What is learned from: so many rows, with these outcomes. */
  kept: { rows: number; outcomes: string[] };
}

/** The rows that are left out. */
export function leftOutRows(
  { family, outcome, covariates, factors, trials, exposure }: RegressionColumns,
  table: DataTable,
): LeftOutRows {
  const { columns, rows } = table;
  const hasLabels = family === 'categorical' || family === 'ordinal' || family === 'bernoulli';
  const read = [
    ...[outcome, trials, exposure, ...covariates].map((name) => ({ name, isNumber: true })),
    ...factors.filter(({ interaction }) => !interaction).map(({ name }) => ({ name, isNumber: false })),
  ].flatMap(({ name, isNumber }) =>
    name === undefined
      ? []
      : [{ name, column: columns.indexOf(name), isNumber: isNumber && !(hasLabels && name === outcome) }],
  );
  const gaps = read
    .filter(({ name, isNumber }) => !isWhole(table, name, isNumber))
    .map(({ name, column, isNumber }) => ({
      ...{ name, column },
      numbers: isNumber && columnNumbers(rows, column),
    }));
  const lacks = (row: string[], i: number) =>
    gaps.some(({ column, numbers }) => (numbers ? Number.isNaN(numbers[i]) : !row[column]?.trim()));
  const lacking = gaps.length ? rows.filter(lacks) : [];
  const unreadable = lacking.flatMap((cells) => {
    const wrong = gaps.find(({ column, numbers }) => {
      return numbers && cells[column]?.trim() && numberOrNull(cells[column]) === null;
    });
    return wrong ? [{ cells, reason: `${wrong.name}: “${cells[wrong.column].trim()}” is not a number` }] : [];
  });
  const left = new Set(lacking);
  const complete = left.size ? rows.filter((row) => !left.has(row)) : rows;
  const place = columns.indexOf(outcome ?? '');
  const places = [columns.indexOf(exposure ?? ''), place];
  const isExposed = (row: string[]) => places.some((column) => numberOrNull(row[column]) !== 0);
  const kept = exposure === undefined ? complete : complete.filter(isExposed);
  return {
    ...{ incomplete: lacking.length - unreadable.length, unreadable },
    unexposed: complete.length - kept.length,
    kept: { rows: kept.length, outcomes: [...columnFacts(kept, place).present] },
  };
}

/** Whether the column is known to have a value in every row. */
function isWhole(table: DataTable, name: string, isNumber: boolean) {
  if (!columnFactsCached(table, name)) return false;
  const { missing, label } = columnProfile(table, name);
  return missing === 0 && !(isNumber && label);
}
