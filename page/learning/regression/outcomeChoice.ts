import type { DataTable } from '../../../common/document/documentTypes';
import type { RegressionFamily } from '../../../common/learning/regressionKinds';
import { columnOutline } from '../data/columnProfile';
import type { RegressionColumns } from './regressionColumns';
import { type RegressionForm, regressionKindEntry } from './regressionForm';

type OutcomePart = Pick<RegressionColumns, 'family' | 'outcome' | 'trials' | 'trialsEach' | 'exposure'>;

const OUTCOME_NAMES = /^\s*(y|outcome|response|target)\s*$/i;
const TRIALS_NAMES = /^\s*(m|trials|n)\s*$/i;
const EXPOSURE_NAMES = /^\s*(exposure|offset|time)\s*$/i;

/** The columns that are no inputs: as the user chose them, as the data set states them, else by their names and cells. */
export function chosenOutcome(form: RegressionForm, table: DataTable): OutcomePart {
  const { columns, stated } = table;
  const inTable = (name: string | null | undefined) =>
    name !== null && name !== undefined && columns.includes(name) ? name : undefined;
  const { family: kindFamily } = regressionKindEntry(form.kind);
  const chosen = inTable(form.outcome);
  const known = chosen ? undefined : statedOutcome(form, table);
  const named = columns.find((name) => OUTCOME_NAMES.test(name));
  const outcome = chosen ?? known?.outcome ?? named ?? guessedOutcome(kindFamily, table);
  const others = columns.filter((name) => name !== outcome);
  const isCounted = kindFamily === 'bernoulli' && (form.isCounted ?? known?.isCounted ?? false);
  const family = isCounted ? 'binomial' : kindFamily;

  const each = form.trialsEach === undefined ? known?.trialsEach : (form.trialsEach ?? undefined);
  const findColumn = (
    own: string | null | undefined,
    statedName: string | undefined,
    names: RegExp,
  ): string | undefined => {
    if (own === null) return undefined;
    const column = inTable(own) ?? inTable(statedName);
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

interface StatedOutcome {
  outcome: string;
  isCounted: boolean;
  trialsEach?: string;
}

/** The first outcome that the data set states and that suits the regression. */
function statedOutcome(
  { kind }: RegressionForm,
  { columns, rows, stated }: DataTable,
): StatedOutcome | undefined {
  for (const outcome of stated?.outcomes ?? []) {
    const column = columns.indexOf(outcome);
    if (column < 0) continue;
    const { kind: holds, label, levels } = columnOutline(rows, column);
    const each = stated!.trialsEach?.[outcome];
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

type Outline = ReturnType<typeof columnOutline>;

const isText = ({ label }: Outline) => label;
const isNumeric = ({ label }: Outline) => !label;

/** What an outcome looks like that bears no telling name; what comes first is looked for first. */
const LOOKS: Record<RegressionFamily, ((column: Outline) => boolean)[]> = {
  bernoulli: [({ label, levels }) => label && levels === 2, ({ levels }) => levels === 2, isText],
  binomial: [({ kind }) => kind === 'count'],
  categorical: [isText],
  ordinal: [isText],
  poisson: [({ kind }) => kind === 'count'],
  gaussian: [isNumeric],
};

/** The last column that looks like an outcome. */
function guessedOutcome(family: RegressionFamily, { columns, rows }: DataTable): string | undefined {
  const outlines = columns.map((_, column) => columnOutline(rows, column));
  for (const looks of LOOKS[family]) {
    const found = outlines.findLastIndex((column) => column.levels > 0 && looks(column));
    if (found >= 0) return columns[found];
  }
  return columns.at(-1);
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
