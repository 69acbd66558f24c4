/*
 * Turns the data of regressions, multivariate tables, time series and multi-response models into
 * table columns and back. The roles of a spec name the columns, and extraction writes its cells in
 * the same order, because a column that does not bear its role's label is matched by position.
 * Injection goes the other way: it reads cells by role key, builds fresh rows and spreads them
 * over the old spec, so whatever it does not rebuild is carried along. Regressions key their
 * regressors and factors by name, the other kinds number their variables. Only regressions also
 * report which rows have cells that keep them out.
 */
import type { DataTable } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type {
  GlmSpec,
  MultiResponseSpec,
  MultivariateSpec,
  SeriesRow,
  SeriesSpec,
} from '../../../common/document/learningTypes';
import { isMultiSeriesKind, readsTimeColumn } from '../../../common/learning/seriesKinds';
import { cellText, columnFacts, columnLevels, columnTypeOf, numberOrNull, numberOrZero } from './columnTypes';
import type { DataRole, DataRoleEntry, RoleReader, RoleSource } from './dataRoleTable';
import { roleColumn } from './roleCells';
import { timeAxisValues } from './timeAxis';

const glm: DataRoleEntry<GlmSpec> = {
  roles: (spec) => [
    spec.family === 'ordinal'
      ? {
          key: 'y',
          label: spec.outcome || 'y',
          type: 'ordinal',
          tip: 'The ordered outcome on each row (a grade, a rating). A Ranked column gives the order of its levels, lowest first.',
        }
      : {
          key: 'y',
          label: spec.outcome || 'y',
          type: hasNumericOutcome(spec) ? 'number' : 'text',
          tip: 'The outcome on each row.',
        },
    ...(spec.covariates ?? []).map((name): DataRole => {
      // The key holds the name, and a left-out regressor has the same key, so a column mapped to
      // it stays mapped when the regressor is taken out of the model or put back.
      return { key: `x:${name}`, label: name, type: 'number', tip: `The regressor ${name}.` };
    }),
    ...(spec.leftOut ?? []).map(
      ({ name }): DataRole => ({
        key: `x:${name}`,
        label: name,
        type: 'number',
        optional: true,
        leftOut: true,
        tip: `The regressor ${name}, left out of the model with its data kept.`,
      }),
    ),
    ...(spec.family === 'binomial'
      ? [
          {
            key: 'trials',
            label: 'trials',
            type: 'count',
            tip: 'The number of trials on each row.',
            // Every row may have the same trials; then no column need hold them.
            ...(spec.trialsEach && ({ optional: true } as const)),
          } as const,
        ]
      : []),
    ...(spec.family === 'poisson'
      ? [
          {
            key: 'exposure',
            label: 'exposure',
            type: 'number',
            optional: true,
            tip: 'The exposure on each row.',
          } as const,
        ]
      : []),
    ...factorNames(spec).map((name): DataRole => {
      return {
        key: `f:${name}`,
        label: name,
        type: 'group',
        tip: `The level of the grouping factor ${name}.`,
      };
    }),
    ...leftOutFactors(spec).map(
      ({ factor: { name } }): DataRole => ({
        key: `f:${name}`,
        label: name,
        type: 'group',
        optional: true,
        leftOut: true,
        tip: `The levels of ${name}, left out of the model with its data kept.`,
      }),
    ),
  ],
  extract(spec) {
    const { covariates = [], leftOut = [], rows = [], family } = spec;
    // The cells of a row must follow the order of the roles: outcome, regressors, left-out
    // regressors, trials or exposure, factors, left-out factors. A new role needs its cell at the
    // same place here.
    return {
      columns: glm.roles(spec).map(({ label }) => label),
      rows: rows.map((row, i) =>
        [
          row.y,
          ...covariates.map((_, k) => row.x[k]),
          ...leftOut.map(({ values }) => values[i]),
          ...(family === 'binomial' ? [row.trials] : []),
          ...(family === 'poisson' ? [row.exposure] : []),
          ...factorNames(spec).map((_, k) => row.levels?.[k]),
          ...leftOutFactors(spec).map(({ levels }) => levels[i]),
        ].map(cellText),
      ),
    };
  },
  inject(spec, cells, rowCount, source) {
    const { covariates = [], family } = spec;
    const factors = factorNames(spec);
    const outcome = cells('y');
    // Families with a numeric outcome read the cells as numbers. The others leave this undefined,
    // and each row then takes its outcome from the text.
    const outcomes = hasNumericOutcome(spec) ? cells.numbers('y') : undefined;
    const regressors = covariates.map((name) => cells.numbers(`x:${name}`));
    const levels = factors.map((name) => cells(`f:${name}`));
    const trials = family === 'binomial' ? cells.numbers('trials') : undefined;
    // An exposure column without any value counts as no exposure at all. Otherwise each row would
    // get an exposure of 0.
    const exposure =
      family === 'poisson' && filled(cells('exposure')) ? cells.numbers('exposure') : undefined;
    // NaN is falsy, so a blank or unreadable number becomes 0 here. Rows keep their count and
    // order, and it is the gaps that tell such a row from one with a real 0. Without a trials
    // column, each row gets the number of trials that all share.
    const rows = rowsOf(rowCount, (i) => ({
      x: regressors.map((column) => column?.[i] || 0),
      y: outcomes ? outcomes[i] || 0 : outcomeValue(spec, outcome?.[i]),
      ...(family === 'binomial' && { trials: trials ? trials[i] || 0 : (spec.trialsEach ?? 0) }),
      ...(exposure && { exposure: exposure[i] || 0 }),
      ...(factors.length && { levels: levels.map((column) => column?.[i].trim() ?? '') }),
    }));
    // What a lost column held belongs to the rows that it was read from.
    const areSameRows = () =>
      rows.length === spec.rows?.length &&
      rows.every(({ x, y }, i) => y === spec.rows![i].y && String(x) === String(spec.rows![i].x));
    return {
      ...spec,
      rows,
      ...(spec.leftOut && {
        leftOut: spec.leftOut.flatMap(({ name, values }) => {
          // With a column, the values are read anew, with null for blanks. Without one, the old
          // values stay only if outcomes and regressors are unchanged row by row, since they are
          // matched to rows by position alone; otherwise the regressor is dropped from the list.
          const column = cells.numbers(`x:${name}`);
          if (!column) return areSameRows() ? { name, values } : [];
          return { name, values: rowsOf(rowCount, (i) => numberAt(column, i)) };
        }),
      }),
      ...(spec.leftOutFactors && {
        leftOutFactors: spec.leftOutFactors.flatMap(({ factor, levels: before }) => {
          // An interaction has no column to read, so its stored levels depend on the rows being
          // the same.
          const column = factor.interaction ? undefined : cells(`f:${factor.name}`);
          if (!column) return areSameRows() ? { factor, levels: before } : [];
          return { factor, levels: rowsOf(rowCount, (i) => column[i].trim() || null) };
        }),
      }),
      ...(family === 'ordinal' && outcomeLevels(spec, outcome, source)),
    };
  },
  gaps(spec, cells, rowCount) {
    // Most rows have none, and share one list.
    const gaps: (readonly string[])[] = new Array(rowCount).fill(NO_GAPS);
    // Left-out roles are skipped below: a blank in a column that the model does without must not
    // cost a row.
    const leftOut = new Set([
      ...(spec.leftOut ?? []).map(({ name }) => `x:${name}`),
      ...leftOutFactors(spec).map(({ factor }) => `f:${factor.name}`),
    ]);
    const factors = new Set(factorNames(spec).map((name) => `f:${name}`));
    const outcome = cells('y');
    for (const { key, label } of glm.roles(spec)) {
      if (leftOut.has(key)) continue;
      // Factor levels and outcomes of the non-numeric families are missing only when blank. In the
      // other columns, text that is no number is missing too.
      const takesText = factors.has(key) || (key === 'y' && !hasNumericOutcome(spec));
      const numbers = takesText ? undefined : cells.numbers(key);
      const texts = takesText ? cells(key) : undefined;
      const isExposure = key === 'exposure';
      // A role without a column causes no gaps, nor does an exposure column that is blank
      // throughout, which injection ignores as well.
      if (!(texts ?? numbers) || (isExposure && !filled(cells(key)))) continue;
      for (let i = 0; i < rowCount; i++) {
        // A row with exposure 0 and outcome 0 is listed as a gap, while one with exposure 0 and
        // outcome 3 is not.
        const isMissing = numbers ? Number.isNaN(numbers[i]) : !texts![i].trim();
        // No events over no exposure say nothing.
        const isEmpty = isExposure && !numbers![i] && !numberOrZero(outcome?.[i]);
        // A new list is made instead of pushing to the old one, because the rows start out with
        // the same shared list and a push would mark them all.
        if (isMissing || isEmpty) gaps[i] = [...gaps[i], label];
      }
    }
    return gaps;
  },
};

const NO_GAPS: readonly string[] = [];

/** Interactions have no column of their own. */
function factorNames({ factors = [] }: Partial<GlmSpec>) {
  // The levels of a row are indexed by this filtered list, not by the spec's factors: with a, a×b
  // and b, the level of b stands at index 1.
  return factors.filter(({ interaction }) => !interaction).map(({ name }) => name);
}

function leftOutFactors({ leftOutFactors = [] }: Partial<GlmSpec>) {
  return leftOutFactors.filter(({ factor }) => !factor.interaction);
}

/**
 * A spec without a family yet counts as numeric.
 */
function hasNumericOutcome({ family }: Partial<GlmSpec>) {
  return family !== 'bernoulli' && family !== 'categorical' && family !== 'ordinal';
}

function outcomeValue(spec: Partial<GlmSpec>, cell = ''): number | string {
  if (hasNumericOutcome(spec)) return numberOrZero(cell);
  // A bernoulli outcome may be coded in numbers or words: “1” becomes the number 1, “yes” stays
  // text. Categorical and ordinal outcomes stay text even when they look like numbers.
  return (spec.family === 'bernoulli' ? numberOrNull(cell) : null) ?? cell.trim();
}

/** A ranked column orders the levels, unless another order was chosen. New ones that nobody has placed stand last. */
function outcomeLevels(
  { categories = [], orderChosen, unplaced = [] }: Partial<GlmSpec>,
  outcome: string[] | undefined,
  { table, map }: RoleSource,
): Pick<Partial<GlmSpec>, 'categories' | 'unplaced'> {
  // Only the rows that are read count here, while the levels further down come from the whole
  // table.
  const present = new Set(outcome?.map((cell) => cell.trim()).filter(Boolean));
  // Without any outcome the known order stays, so an empty or unmapped column does not wipe out
  // what was chosen.
  if (!present.size) return { categories };
  const isRanked = !orderChosen && columnTypeOf(table, map.y) === 'ranked';
  const levels = columnLevels(table, map.y);
  // Known levels keep their order and new ones follow: low, high with a new mid gives low, high,
  // mid.
  const ordered = isRanked ? levels : [...new Set([...categories, ...levels])];
  const found = ordered.filter((level) => present.has(level));
  // Levels still waiting for a place do not count as placed, or they would lose that mark the next
  // time the data are read.
  const placed = categories.filter((level) => !unplaced.includes(level));
  // With 1 and 3 placed and a new 2, the placed ones ascend, so the result is 1, 2, 3 and nothing
  // waits. With 3 placed before 1, that order stays and 2 is left waiting at the end.
  if (isRanked) placed.push(...rankedLevels(table, map.y));
  else if (areNumbersInOrder(found, placed))
    return { categories: found.toSorted((a, b) => Number(a) - Number(b)), unplaced: undefined };
  // On the first reading there is no earlier order to compare with, so no level is marked as
  // waiting.
  const waiting = categories.length ? found.filter((level) => !placed.includes(level)) : [];
  // The undefined is written out on purpose: spread over the old spec, it clears an earlier list
  // of waiting levels.
  return { categories: found, unplaced: waiting.length ? waiting : undefined };
}

/** Grades that are numbers tell their places, unless those that somebody placed stand otherwise. */
function areNumbersInOrder(levels: readonly string[], placed: readonly string[]): boolean {
  // Text among the placed levels becomes NaN, with which every comparison fails, so two or more
  // placed levels that include a word are not taken as ascending.
  const known = placed.map(Number);
  return (
    levels.every((level) => Number.isFinite(Number(level))) &&
    known.every((value, i) => i === 0 || value > known[i - 1])
  );
}

const multivariateNormal: DataRoleEntry<MultivariateSpec> = {
  roles: ({ variables = [] }) =>
    variables.map((name, k) => ({
      key: `v:${k}`,
      label: name,
      type: 'number',
      tip: `The variable ${name} on each row. A blank cell leaves that row out of the exact answer.`,
    })),
  extract: ({ variables = [], table = [] }) => ({
    columns: [...variables],
    rows: table.map((row) => row.map(cellText)),
  }),
  inject(spec, cells, rowCount) {
    const columns = (spec.variables ?? []).map((_, k) => cells.numbers(`v:${k}`));
    // A blank cell becomes null and its row stays in the table.
    return { ...spec, table: rowsOf(rowCount, (i) => columns.map((column) => numberAt(column, i))) };
  },
};

/** The series are columns of their own, not one column of values. */
export function isMultiSeriesSpec({ model, variables }: Partial<SeriesSpec>): boolean {
  // A state-space model has several series only when it names its variables; without them it has a
  // single value column.
  return !!model && (isMultiSeriesKind(model) || (model === 'stateSpace' && !!variables?.length));
}

/** Names of the regressors, or of the inputs that a state-space model's matrices read. */
export function seriesCovariatesOf({ model, covariates, inputs }: Partial<SeriesSpec>): string[] {
  // A list of covariates takes precedence even when it is empty; the inputs are consulted only
  // when there is no list.
  return covariates ?? (model === 'stateSpace' ? Object.keys(inputs ?? {}) : []);
}

const timeSeries: DataRoleEntry<SeriesSpec> = {
  roles: (spec) => [
    timeRole(spec),
    ...seriesRoles(spec),
    ...trialsRoles(spec),
    ...seriesCovariatesOf(spec).map((name, k): DataRole => {
      const tip =
        spec.model === 'stateSpace' ? `The input ${name} the matrices read.` : `The regressor ${name}.`;
      return { key: `x:${k}`, label: name, type: 'number', tip };
    }),
  ],
  extract(spec) {
    const { series = [], times, future = [] } = spec;
    const covariates = seriesCovariatesOf(spec);
    const width = seriesRoles(spec).length;
    const readsTimes = !!spec.model && readsTimeColumn(spec.model);
    // Forecast rows follow the observed ones and carry regressors alone. Injection recognises them
    // by their lack of values after the last observed row.
    const rows: SeriesRow[] = [...series, ...future.map((x) => ({ x }))];
    return {
      columns: timeSeries.roles(spec).map(({ label }) => label),
      rows: rows.map(({ y, n, x, t }, i) =>
        [
          times?.[i] ?? (readsTimes ? t : undefined) ?? i + 1,
          ...rowsOf(width, (k) => (Array.isArray(y) ? y[k] : y)),
          ...trialsRoles(spec).map(() => n),
          ...covariates.map((_, k) => x?.[k]),
        ].map(cellText),
      ),
    };
  },
  // The old times are taken out of the spec, so that they do not survive when the new rows have no
  // labels of their own.
  inject({ times: before, ...spec }, cells, rowCount) {
    const times = cells('time');
    const labels = rowsOf(rowCount, (i) => roleColumn(times, i, String(i + 1)));
    // Labels that merely count the rows, 1, 2, 3, are not stored, since extraction writes the same
    // numbers without them.
    const named = labels.some((label, i) => label !== String(i + 1));
    const rows = seriesRows(spec, cells, rowCount);
    const covariates = seriesCovariatesOf(spec);
    // With regressors, the series ends at the last row that has a value: of 10 rows with values up
    // to the 8th, 8 are observed and 2 belong to the forecast. Blanks before that remain as
    // missing values. Without regressors all rows are observed.
    const observed = covariates.length ? rows.findLastIndex(({ y }) => hasValue(y)) + 1 : rowCount;
    const moments =
      named && spec.model && readsTimeColumn(spec.model) ? timeAxisValues(labels.slice(0, observed)) : [];
    // One label that gives no finite time leaves the whole series without times, so rows with and
    // without them are not mixed.
    const timed = moments.length > 0 && moments.every(Number.isFinite);
    // The labels are stored for all rows, including those of the forecast, while the series holds
    // the observed ones only.
    return {
      ...spec,
      series: rows.slice(0, observed).map((row, i) => (timed ? { ...row, t: moments[i] } : row)),
      ...(named && { times: labels }),
      ...(covariates.length && regressorValues(spec, covariates, rows, observed)),
    };
  },
};

function timeRole({ model, timeName }: Partial<SeriesSpec>): DataRole {
  const tip =
    model && readsTimeColumn(model)
      ? 'The time of each value (a number or a date; the gaps may be uneven).'
      : 'The time of each row (a label: a date, a month, a year).';
  return { key: 'time', label: timeName || 'time', type: 'text', optional: true, tip };
}

function seriesRoles(spec: Partial<SeriesSpec>): DataRole[] {
  if (!isMultiSeriesSpec(spec))
    return [
      {
        key: 'y',
        label: spec.valueName || 'value',
        type: 'number',
        tip: 'The value at each time. A blank cell is a missing value.',
      },
    ];
  return (spec.variables ?? []).map((name, k) => ({
    key: `y:${k}`,
    label: name,
    type: 'number',
    tip: `The series ${name}. A blank cell is a missing value.`,
  }));
}

function trialsRoles({ model, trialsName }: Partial<SeriesSpec>): DataRole[] {
  if (model === 'counts')
    return [
      {
        key: 'n',
        label: trialsName || 'exposure',
        type: 'number',
        optional: true,
        tip: 'The exposure at each time.',
      },
    ];
  if (model !== 'proportions') return [];
  return [{ key: 'n', label: trialsName || 'tested', type: 'count', tip: 'The number tested at each time.' }];
}

function seriesRows(spec: Partial<SeriesSpec>, cells: RoleReader, rowCount: number): SeriesRow[] {
  const values = seriesRoles(spec).map(({ key }) => cells(key));
  // The column is read only if the model has the role, so a mapping left from another model adds
  // nothing.
  const trials = trialsRoles(spec).length ? cells('n') : undefined;
  const regressors = seriesCovariatesOf(spec).map((_, k) => cells(`x:${k}`));
  const isMulti = isMultiSeriesSpec(spec);
  return rowsOf(rowCount, (i) => {
    const y = values.map((column) => numberOrNull(column?.[i]));
    const n = numberOrNull(trials?.[i]);
    // Several series keep a null for each missing value, so that positions still match the
    // variables. A single series leaves the value out altogether. Blank regressors become 0.
    return {
      ...(isMulti ? { y } : y[0] !== null && { y: y[0] }),
      ...(n !== null && { n }),
      ...(regressors.length && { x: regressors.map((column) => numberOrZero(column?.[i])) }),
    };
  });
}

function hasValue(y: SeriesRow['y']) {
  return Array.isArray(y) ? y.some((value) => value !== null) : y !== undefined;
}

/** The rows after the last value hold the regressors of the forecast; without any, those known before stay. */
function regressorValues(
  spec: Partial<SeriesSpec>,
  names: string[],
  rows: SeriesRow[],
  observed: number,
): Partial<SeriesSpec> {
  // Rows beyond the horizon are ignored: with a horizon of 3 and 5 rows after the last value, the
  // first 3 are used. Without a horizon none are.
  const future = rows.slice(observed, observed + (spec.horizon ?? 0)).map(({ x }) => x!);
  // Turns rows into one list for each name: a and b with rows [1, 2] and [3, 4] give a: [1, 3] and
  // b: [2, 4].
  const byName = (values: number[][]) =>
    Object.fromEntries(names.map((name, k) => [name, values.map((x) => x[k])]));
  const isStateSpace = spec.model === 'stateSpace';
  return {
    ...(isStateSpace && { inputs: byName(rows.slice(0, observed).map(({ x }) => x!)) }),
    ...(future.length && { future, ...(isStateSpace && { futureInputs: byName(future) }) }),
  };
}

const multiResponse: DataRoleEntry<MultiResponseSpec> = {
  // The order of outcomes, covariates and group is also that of the cells which injection writes
  // into each row.
  roles: ({ outcomes = [], covariates = [], group }) => [
    ...numberRoles('y', outcomes, 'outcome'),
    ...numberRoles('x', covariates, 'covariate'),
    ...(group
      ? [
          {
            key: 'group',
            label: group,
            type: 'group',
            tip: 'Which group each row belongs to: each group has its own intercepts.',
          } as const,
        ]
      : []),
  ],
  // The header comes from the variables, which injection leaves as they are, so they have to stand
  // in the order of outcomes, covariates and group.
  extract: ({ variables = [], table = [] }) => ({
    columns: [...variables],
    rows: table.map((row) => row.map(cellText)),
  }),
  inject(spec, cells, rowCount) {
    const { outcomes = [], covariates = [], group } = spec;
    const numbers = [
      ...outcomes.map((_, k) => cells.numbers(`y:${k}`)),
      ...covariates.map((_, k) => cells.numbers(`x:${k}`)),
    ];
    const groups = cells('group');
    // A number that cannot be read and a blank group both become null, and the row keeps its
    // place.
    const table = rowsOf(rowCount, (i) => [
      ...numbers.map((column) => numberAt(column, i)),
      ...(group ? [groups?.[i].trim() || null] : []),
    ]);
    return { ...spec, table };
  },
};

function numberRoles(key: string, names: string[], word: string): DataRole[] {
  return names.map((name, k) => ({
    key: `${key}:${k}`,
    label: name,
    type: 'number',
    tip: `The ${word} ${name} on each row. A blank cell leaves that row out.`,
  }));
}

/** The order that a ranked column states, lowest first; new levels are not in it. */
function rankedLevels({ levels, columns, rows }: DataTable, name: string): readonly string[] {
  // An order stated for the column goes first; otherwise the one guessed from all its cells is
  // taken, or none.
  return entryOf(levels, name) ?? columnFacts(rows, columns.indexOf(name)).guess.levels ?? [];
}

/** Nothing for a column without any value. */
function filled(column: string[] | undefined) {
  // Returns the column itself, so that callers can use the result as a condition.
  return column?.some((cell) => cell.trim()) ? column : undefined;
}

function numberAt(column: Float64Array | undefined, row: number): number | null {
  // A column that is not mapped gives null in every row, just as a blank cell does; a real 0 is
  // kept.
  const value = column?.[row] ?? Number.NaN;
  return Number.isNaN(value) ? null : value;
}

function rowsOf<T>(count: number, make: (row: number) => T): T[] {
  return Array.from({ length: count }, (_, i) => make(i));
}

/** The kinds that learn how variables depend on one another. */
export const modelDataRoles = {
  glm,
  multivariateNormal,
  factorModel: multivariateNormal,
  timeSeries,
  multiResponse,
};
