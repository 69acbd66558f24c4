import type { DataTable } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { isYesKnown, yesOf } from '../../../common/learning/outcomeLabels';
import type { RegressionFamily } from '../../../common/learning/regressionKinds';
import { numberOrNull } from '../../model/dataTables/columnTypes';
import { columnOutline, isNumericColumn } from '../data/columnProfile';
import { levelsOf } from './groupingFactors';
import type { RegressionColumns } from './regressionColumns';
import { type RegressionForm, regressionKindEntry } from './regressionForm';
import { learnedTable } from './rowsLearned';

type OutcomePart = Pick<RegressionColumns, 'family' | 'outcome' | 'trials' | 'trialsEach' | 'exposure'>;

const OUTCOME_NAMES = /^\s*(y|outcome|response|target)\s*$/i;
const TRIALS_NAMES = /^\s*(m|trials|n)\s*$/i;
const EXPOSURE_NAMES = /^\s*(exposure|offset|time)\s*$/i;

/**
 * The columns that are no inputs: as the user chose them, as the data set states them, else by their names and cells. For
 * a chosen one that is gone no other is taken.
 */
export function chosenOutcome(form: RegressionForm, table: DataTable): OutcomePart {
  const { columns, stated } = table;
  const inTable = (name: string | null | undefined) =>
    name !== null && name !== undefined && columns.includes(name) ? name : undefined;
  const { family: kindFamily } = regressionKindEntry(form.kind);
  const isChosen = form.outcome !== undefined;
  const known = isChosen ? undefined : statedOutcome(form, table);
  const isCounted = kindFamily === 'bernoulli' && (form.isCounted ?? known?.isCounted ?? false);
  const family = isCounted ? 'binomial' : kindFamily;
  const outcome = isChosen ? inTable(form.outcome) : (known?.outcome ?? firstOutcome(kindFamily, table));
  const others = columns.filter((name) => name !== outcome);

  const each = form.trialsEach === undefined ? known?.trialsEach : (form.trialsEach ?? undefined);
  const findColumn = (
    own: string | null | undefined,
    statedName: string | undefined,
    names: RegExp,
  ): string | undefined => {
    if (own !== undefined) return others.find((name) => name === own);
    const column = inTable(statedName);
    return others.includes(column!) ? column : others.find((name) => names.test(name));
  };
  return {
    ...{ family, outcome },
    ...(family === 'binomial' &&
      (each !== undefined
        ? { trialsEach: each }
        : { trials: findColumn(form.trials, stated?.trialsColumn, TRIALS_NAMES) })),
    ...(family === 'poisson' && {
      exposure: findColumn(form.exposure, stated?.exposureColumn, EXPOSURE_NAMES),
    }),
  };
}

/** The form with the columns that were found to be no inputs, so that edits of the data put no others in their place. */
export function withFoundOutcome(form: RegressionForm, found: OutcomePart): RegressionForm {
  const { family, outcome, trials = null, trialsEach = null, exposure = null } = found;
  return {
    ...{ ...form, outcome: form.outcome ?? outcome },
    ...(family === 'binomial' && {
      ...{ isCounted: true, trials: form.trials ?? trials, trialsEach: form.trialsEach ?? trialsEach },
    }),
    ...(family === 'poisson' && { exposure: form.exposure ?? exposure }),
  };
}

interface StatedOutcome {
  outcome: string;
  isCounted: boolean;
  trialsEach?: string;
}

/** The first outcome that the data set states and that suits the regression. */
function statedOutcome({ kind }: RegressionForm, table: DataTable): StatedOutcome | undefined {
  const { columns, stated } = table;
  for (const outcome of stated?.outcomes ?? []) {
    if (!columns.includes(outcome)) continue;
    const { kind: holds, label, levels } = columnOutline(table, outcome);
    const each = entryOf(stated!.trialsEach, outcome);
    const isCounted =
      kind === 'logistic' && (each !== undefined || (!!stated!.trialsColumn && holds === 'count'));
    const suits = {
      logistic: isCounted || holds === 'yes/no' || (holds === 'count' && levels <= 2),
      multinomial: label && levels > 2,
      ordinal: label && levels > 2,
      poisson: holds === 'count',
    }[kind as string];
    if (suits ?? !label)
      return { outcome, isCounted, ...(each !== undefined && { trialsEach: String(each) }) };
  }
  return undefined;
}

/** The outcome that the form begins with: the column that is called so, else the last one that may hold it. */
function firstOutcome(family: RegressionFamily, table: DataTable): string | undefined {
  const { columns } = table;
  const mayHoldIt = (name: string) => {
    if (family === 'gaussian') return isNumericColumn(table, name);
    return family !== 'poisson' && columnOutline(table, name).label;
  };
  return columns.find((name) => OUTCOME_NAMES.test(name)) ?? columns.findLast(mayHoldIt) ?? columns.at(-1);
}

/** The two labels of a yes/no outcome in the rows that are learned from, and the one that counts as yes; none while new labels wait for a choice. */
export function yesChoice(
  { outcomeStates }: Pick<RegressionForm, 'outcomeStates'>,
  columns: RegressionColumns,
  table: DataTable,
): { labels: string[]; yes?: string } | undefined {
  const { family, outcome } = columns;
  if (family !== 'bernoulli' || outcome === undefined) return undefined;
  const texts = levelsOf(learnedTable(columns, table), outcome);
  const labels = [...new Set(texts.map((text) => String(numberOrNull(text) ?? text)))];
  if (labels.length !== 2 || labels.every((text) => text === '0' || text === '1')) return undefined;
  const isOpen = outcomeStates && !isYesKnown(labels, outcomeStates);
  return { labels, ...(!isOpen && { yes: yesOf(labels, outcomeStates) }) };
}

/** What the outcome's values suggest. */
export function outcomeKindHint({ kind }: RegressionForm, values: readonly string[]): string | undefined {
  if (!values.length) return undefined;
  const numbers = values.map(Number);
  if (!numbers.every(Number.isFinite))
    return 'labels → multinomial, or ordinal when the labels are ordered grades (logistic if two labels)';
  if (numbers.every((value) => value === 0 || value === 1)) return '0/1 → logistic';
  if (!numbers.every((value) => Number.isInteger(value) && value >= 0)) return 'real values → linear';
  return kind === 'logistic' ? 'counts of successes → “k successes of m trials per row”' : COUNTS_HINT;
}

export const COUNTS_HINT = 'non-negative counts → Poisson (or linear)';
