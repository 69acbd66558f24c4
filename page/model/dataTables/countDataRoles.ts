/*
 * Translates between the specs of seven kinds of learned model and tables of text cells. For each
 * kind, `roles` says which columns are wanted, `extract` writes a spec out as columns and rows of
 * text, and `inject` rebuilds the spec from the columns mapped to those roles. `inject` asks
 * `cells` for a role's column and gets nothing when the role is unmapped, so optional roles fall
 * back to a default there. Spec fields that the table does not hold are carried over by spreading
 * the old spec.
 */
import type {
  BetaBinomialSpec,
  DistributionFitSpec,
  EventRateSpec,
  LifetimeSpec,
  MultinomialSpec,
  NormalSpec,
  ReliabilityGrowthSpec,
} from '../../../common/document/learningTypes';
import { statusCodingOf } from './columnCodes';
import { cellText, numberOrNull, numberOrZero } from './columnTypes';
import type { DataRole, DataRoleEntry, RoleReader } from './dataRoleTable';
import { isFailureWord, isSurvivalWord, parseTrialBound, roleColumn, trialBoundText } from './roleCells';

const GROUP_ROLE: DataRole = {
  key: 'group',
  label: 'group',
  type: 'group',
  optional: true,
  tip: 'Which group each row belongs to. Leave unmapped for one group.',
};

/** What trials and successes are called where failures are counted. */
const countNames = ({ preset }: Partial<BetaBinomialSpec>) =>
  preset === 'failureOnDemand' ? ['demands (n)', 'failures (x)'] : ['trials (n)', 'successes (x)'];

const betaBinomial: DataRoleEntry<BetaBinomialSpec> = {
  roles: (spec) => [
    GROUP_ROLE,
    {
      key: 'trials',
      label: countNames(spec)[0],
      type: 'count',
      tip: 'The number of trials (demands, units tested) in each row. A range "15..30" or ">=10" when only bounds are known.',
    },
    {
      key: 'successes',
      label: countNames(spec)[1],
      type: 'count',
      tip: 'The number of successes (failures, positives) among the trials.',
    },
    {
      key: 'split1',
      label: 'split by',
      type: 'group',
      optional: true,
      tip: 'A population of its own for each value of this column (severity, say), the groups partially pooled within each. Needs a death rate per group and a learned prior.',
    },
    {
      key: 'split2',
      label: 'then split by',
      type: 'group',
      optional: true,
      tip: 'Split each population again by this column (treatment, say): one population per pair of values.',
    },
  ],
  // Takes its headings from `countNames`, as `roles` does, so headings and role labels agree. Each
  // split column follows under its own name, and its cells are read from the row by that name:
  // `splitBy: ['severity']` gives a fourth column from `row.severity`.
  extract: ({ rows = [], splitBy = [], ...spec }) => ({
    columns: ['group', ...countNames(spec), ...splitBy],
    rows: rows.map((row) => [
      cellText(row.group),
      trialBoundText(row.n, row.nBound),
      trialBoundText(row.x, row.xBound),
      ...splitBy.map((column) => cellText(row[column])),
    ]),
  }),
  // Takes the old `splitBy` out of the spec, so that a split which is no longer mapped does not
  // linger in the result.
  inject({ splitBy: before, ...spec }, cells, rowCount, { map }) {
    const [groups, trials, successes] = ['group', 'trials', 'successes'].map(cells);
    // The name of the mapped column becomes both the entry in `splitBy` and the key in each row.
    // With only `split2` mapped, it becomes the first split.
    const splits = ['split1', 'split2'].flatMap((key) => {
      const column = cells(key);
      return column ? [{ name: map[key], column }] : [];
    });
    // Without a group column each row is a group of its own (G1, G2, ...), unlike the kinds below
    // that put such rows into one group. Split values are spread last, so a column named `n` would
    // replace the trials; `splitProblems` in dataChecks.ts reports names that collide.
    const rows = rowsOf(rowCount, (i) => {
      const { n, nBound } = parseTrialBound(trials?.[i] ?? '');
      // Successes go through the same parser as trials, so its `nBound` is renamed here to keep
      // the two bounds apart.
      const { n: x, nBound: xBound } = parseTrialBound(successes?.[i] ?? '');
      return {
        group: groups ? groups[i].trim() : `G${i + 1}`,
        n,
        x,
        ...(nBound && { nBound }),
        ...(xBound && { xBound }),
        ...Object.fromEntries(splits.map(({ name, column }) => [name, column[i].trim()])),
      };
    });
    // With no splits, `splits.length` is 0 and spreading it adds no `splitBy` key at all.
    return { ...spec, rows, ...(splits.length && { splitBy: splits.map(({ name }) => name) }) };
  },
};

const eventRate: DataRoleEntry<EventRateSpec> = {
  roles: () => [
    GROUP_ROLE,
    {
      key: 'events',
      label: 'events (x)',
      type: 'count',
      tip: 'The number of events (failures, incidents) in each row.',
    },
    {
      key: 'exposure',
      label: 'exposure (t)',
      type: 'number',
      tip: 'The exposure the events happened over: time in service, unit-years, distance.',
    },
  ],
  extract: ({ rows = [] }) => ({
    columns: ['group', 'events (x)', 'exposure (t)'],
    rows: rows.map(({ group, events, exposure }) => [group, events, exposure].map(cellText)),
  }),
  inject(spec, cells, rowCount) {
    const [groups, events, exposure] = ['group', 'events', 'exposure'].map(cells);
    const rows = rowsOf(rowCount, (i) => ({
      group: roleColumn(groups, i, 'all'),
      events: numberOrZero(events?.[i]),
      exposure: numberOrZero(exposure?.[i]),
    }));
    return { ...spec, rows };
  },
};

const normal: DataRoleEntry<NormalSpec> = {
  roles: (spec) =>
    hasRawValues(spec)
      ? [GROUP_ROLE, { key: 'value', label: 'value', type: 'number', tip: 'One measured value per row.' }]
      : [
          GROUP_ROLE,
          {
            key: 'estimate',
            label: 'estimate (ȳ)',
            type: 'number',
            tip: 'Each group’s estimate (a mean).',
          },
          {
            key: 'se',
            label: 'std error (se)',
            type: 'number',
            tip: 'The standard error of each estimate.',
          },
        ],
  // Raw values become one row per measurement: group A with values 3 and 5 gives the rows A, 3 and
  // A, 5. A group with an empty list therefore gets no row. `rows!` holds because `hasRawValues`
  // is true only when a first row exists.
  extract: (spec) =>
    hasRawValues(spec)
      ? {
          columns: ['group', 'value'],
          rows: spec.rows!.flatMap(({ group, values = [] }) =>
            values.map((value) => [cellText(group), cellText(value)]),
          ),
        }
      : {
          columns: ['group', 'estimate (ȳ)', 'std error (se)'],
          rows: (spec.rows ?? []).map(({ group, estimate, se }) => [group, estimate, se].map(cellText)),
        },
  inject(spec, cells, rowCount) {
    const [groups, values, estimates, errors] = ['group', 'value', 'estimate', 'se'].map(cells);
    // The mapped value column, not the old spec, decides the form. Raw rows carry `values` with
    // estimate and se at 0, and `hasRawValues` later recognises them by that list.
    const rows = values
      ? [...valuesByGroup(groups, values)].map(([group, found]) => ({
          group,
          estimate: 0,
          se: 0,
          values: found,
        }))
      : rowsOf(rowCount, (i) => ({
          group: roleColumn(groups, i, `G${i + 1}`),
          estimate: numberOrZero(estimates?.[i]),
          se: numberOrZero(errors?.[i]),
        }));
    return { ...spec, rows };
  },
};

/**
 * Only the first row is looked at, so all rows must have the same form. An empty `values` list
 * still counts as raw; a spec without rows counts as estimates.
 */
function hasRawValues({ rows }: Partial<NormalSpec>) {
  return !!rows?.[0]?.values;
}

/** The numbers of each group, in the order in which the groups appear. */
function valuesByGroup(groups: string[] | undefined, values: string[]) {
  // A Map iterates in insertion order, which keeps the groups as they first appear. Cells without
  // a number are skipped before the group is looked up, so a group with no readable value gets no
  // entry.
  const found = new Map<string, number[]>();
  values.forEach((cell, i) => {
    const value = numberOrNull(cell);
    if (value === null) return;
    const group = roleColumn(groups, i, 'all');
    const known = found.get(group);
    if (known) known.push(value);
    else found.set(group, [value]);
  });
  return found;
}

const LIFETIME_STATUS = 'failed (1) / still working (0)';

const lifetime: DataRoleEntry<LifetimeSpec> = {
  roles: () => [
    GROUP_ROLE,
    {
      key: 'time',
      label: 'time',
      type: 'number',
      tip: 'Each unit’s time: when it failed, or how long it has worked so far.',
    },
    {
      key: 'status',
      label: LIFETIME_STATUS,
      type: 'status',
      optional: true,
      tip: '1 (or failed) when the unit failed at its time; 0 (or working, survived, censored) when it was still working.',
    },
  ],
  // A status that could not be read goes back as its original text, so a round trip through the
  // table does not turn it into a failure.
  extract: ({ rows = [] }) => ({
    columns: ['group', 'time', LIFETIME_STATUS],
    rows: rows.map(({ group, time, survived, statusText }) => [
      cellText(group),
      cellText(time),
      statusText ?? (survived ? '0' : '1'),
    ]),
  }),
  inject(spec, cells, rowCount, { codes }) {
    const [groups, times, statuses] = ['group', 'time', 'status'].map(cells);
    // A filter may leave only units that still work.
    const coding = statusCodingOf(codes, cells.whole('status') ?? []);
    // The coding matters for the same cell: under 1/2 a 1 means still working and a 2 failed,
    // while under 0/1 a 1 means failed.
    const rows = rowsOf(rowCount, (i) => {
      const status = statuses?.[i]?.trim() ?? '';
      const survived = isSurvivalWord(status, coding);
      // An unknown word leaves `survived` false, so its text is kept beside it for `extract`. A
      // blank status makes this an empty string, which adds nothing when spread.
      const isUnknown = status && !survived && !isFailureWord(status, coding);
      return {
        group: roleColumn(groups, i, 'all'),
        time: numberOrZero(times?.[i]),
        survived,
        ...(isUnknown && { statusText: status }),
      };
    });
    return { ...spec, rows };
  },
};

const distributionFit: DataRoleEntry<DistributionFitSpec> = {
  roles: () => [
    GROUP_ROLE,
    { key: 'value', label: 'value', type: 'number', tip: 'One observed value per row.' },
  ],
  extract: ({ rows = [] }) => ({
    columns: ['group', 'value'],
    rows: rows.map(({ group, value }) => [group, value].map(cellText)),
  }),
  inject(spec, cells, rowCount) {
    const [groups, values] = ['group', 'value'].map(cells);
    const rows = rowsOf(rowCount, (i) => ({
      group: roleColumn(groups, i, 'all'),
      value: numberOrNull(values?.[i]),
    }));
    // Rows without a number are dropped after all are built, so that group and value are still
    // matched by row index. Reading them as 0 would add observations nobody made.
    return {
      ...spec,
      rows: rows.filter((row): row is { group: string; value: number } => row.value !== null),
    };
  },
};

const reliabilityGrowth: DataRoleEntry<ReliabilityGrowthSpec> = {
  roles: () => [
    {
      ...GROUP_ROLE,
      label: 'system',
      tip: 'Which system each row belongs to. Leave unmapped for one system.',
    },
    {
      key: 'time',
      label: 'cumulative test time',
      type: 'number',
      tip: 'The cumulative test time of each failure, or of the end of the test.',
    },
    {
      key: 'status',
      label: 'failure (1) / end of test (0)',
      type: 'status',
      optional: true,
      tip: '1 for a failure at that time; 0 for the end of the test.',
    },
  ],
  // Each system gives its failures, then one closing row with the test time: failures 20 and 60 in
  // a test of 100 become 20 with 1, 60 with 1 and 100 with 0.
  extract: ({ systems = [] }) => ({
    columns: ['system', 'cumulative test time', 'failure (1) / end of test (0)'],
    rows: systems.flatMap(({ group, testTime, failures }) => [
      ...failures.map((time) => [cellText(group), cellText(time), '1']),
      [cellText(group), cellText(testTime), '0'],
    ]),
  }),
  inject(spec, cells, rowCount) {
    const [groups, times, statuses] = ['group', 'time', 'status'].map(cells);
    // Rows of one system need not be adjacent or in time order. Of several end rows the latest
    // time wins, and whatever `isSurvivalWord` does not accept is taken as a failure.
    const systems = new Map<string, { testTime: number; failures: number[] }>();
    for (let i = 0; i < rowCount; i++) {
      const group = roleColumn(groups, i, 'system');
      const system = systems.get(group) ?? { testTime: 0, failures: [] };
      systems.set(group, system);
      const time = numberOrZero(times?.[i]);
      if (isSurvivalWord(statuses?.[i] ?? '')) system.testTime = Math.max(system.testTime, time);
      else system.failures.push(time);
    }
    return {
      ...spec,
      systems: [...systems].map(([group, { testTime, failures }]) => {
        // The comparator is needed because the default sort compares as text and would put 100
        // before 20. The next line relies on this order to find the last failure.
        const sorted = failures.sort((a, b) => a - b);
        // Without an end row the test is taken to end at its last failure: failures 60 and 20 give
        // a test time of 60. With neither, it is 0.
        return { group, testTime: testTime > 0 ? testTime : (sorted.at(-1) ?? 0), failures: sorted };
      }),
    };
  },
};

const multinomial: DataRoleEntry<MultinomialSpec> = {
  roles: () => [
    { key: 'category', label: 'category', type: 'group', tip: 'The category each row counts.' },
    {
      key: 'count',
      label: 'observed count',
      type: 'count',
      optional: true,
      tip: 'How many observations fell in each category.',
    },
  ],
  extract: ({ categories = [], counts }) => ({
    columns: ['category', 'observed count'],
    rows: categories.map((category, i) => [category, cellText(counts?.[i])]),
  }),
  inject({ counts: before, ...spec }, cells, rowCount) {
    // Prior weights follow the category's name, not its position. If A and B had 2 and 5 and the
    // data now list B and C, alpha becomes 5 and 1, since a new category starts at 1.
    const weights = new Map(spec.categories?.map((category, i) => [category, spec.alpha?.[i] ?? 1]));
    const { categories, counts } = countedCategories(cells, rowCount);
    const alpha = categories.map((category) => weights.get(category) ?? 1);
    return { ...spec, categories, alpha, ...(counts && { counts }) };
  },
};

/** One category a row; or, when rows repeat their category, the categories with what they sum to. */
function countedCategories(cells: RoleReader, rowCount: number) {
  const names = cells('category')?.map((cell) => cell.trim());
  const cellsOfCounts = cells('count');
  // A count column that is blank throughout is treated as unmapped, so each row then counts as one
  // observation.
  const given = cellsOfCounts?.some((cell) => cell.trim()) ? cellsOfCounts.map(numberOrZero) : undefined;
  const sums = new Map<string, number>();
  names?.forEach((name, i) => {
    if (name) sums.set(name, (sums.get(name) ?? 0) + (given ? given[i] : 1));
  });
  // With counts, fewer sums than rows means that a name repeats or is blank, and rows without a
  // name are then left out. Without counts, only a real repeat matters: A, A, B gives counts 2 and
  // 1, while A, B, C is a plain list of categories with no counts.
  const repeats = given ? sums.size < rowCount : [...sums.values()].some((count) => count > 1);
  if (names && repeats) return { categories: [...sums.keys()], counts: [...sums.values()] };
  return { categories: rowsOf(rowCount, (i) => names?.[i] || `c${i + 1}`), counts: given };
}

/**
 * The length comes from the row count, not from a column, so rows are made even when a role has no
 * column.
 */
function rowsOf<T>(count: number, make: (row: number) => T): T[] {
  return Array.from({ length: count }, (_, i) => make(i));
}

/** The kinds that learn from counts and single values. */
export const countDataRoles = {
  betaBinomial,
  eventRate,
  normal,
  lifetime,
  distributionFit,
  reliabilityGrowth,
  multinomial,
};
