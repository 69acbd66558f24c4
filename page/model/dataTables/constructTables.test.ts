/*
 * Checks how the columns of a data table become the data of a learning network, and how edited
 * data find their way back into a table. Most tests write a small table as text, bind its columns
 * to roles through a map, inject it into a spec and compare the result. Others compare the
 * messages for a mapping or cell that does not fit, or pass a whole model through the functions
 * that add, swap or repair tables. The helpers share the ids "t", "construct1" and "net", so a
 * construct finds its table without further set-up.
 */
import { expect, test } from 'vitest';
import type { DataTable, Model, RowsFilter } from '../../../common/document/documentTypes';
import type {
  GlmRow,
  LearningConstruct,
  LearningKind,
  LearningSpec,
} from '../../../common/document/learningTypes';
import type { Draft } from '../store/drafts';
import {
  constructTableWithOwnData,
  deriveGroupSummaries,
  ensureConstructDataTables,
  injectDataTable,
  repairRegressionOutcomes,
} from './constructTables';
import {
  countIncompleteRows,
  listMappingProblems,
  listRowValueErrors,
  unknownStatusProblem,
} from './dataChecks';
import { constructDataWithMap } from './dataRoles';
import { dataToAnalyse, EXAMPLE_ORIGIN } from './dataToAnalyse';
import { withTable } from './withTable';

/** "a b|1 2|3 4": a header and rows; "_" is a blank cell. */
function table(text: string, changes: Partial<DataTable> = {}): DataTable {
  // Cells are split at spaces, so no cell written this way can hold one; a test that needs such a
  // cell passes `rows` in `changes`, which is spread last and wins.
  const [columns, ...rows] = text
    .split('|')
    .map((line) => line.split(' ').map((cell) => (cell === '_' ? '' : cell)));
  return { id: 't', name: 'Data', columns, rows, ...changes };
}

/**
 * The binding names table "t" but has no map. Tests that go through the model, not through
 * `inject`, must set `dataTable.map` themselves.
 */
function construct(kind: LearningKind, spec: LearningSpec = {}, rows?: RowsFilter): LearningConstruct {
  return { id: 'construct1', kind, network: 'net', group: '', spec, dataTable: { id: 't', rows } };
}

/**
 * The spec goes in as its own argument while the construct keeps an empty one, with no row filter
 * and no status codes, so the result depends on the spec, table and map alone.
 */
function inject(kind: LearningKind, spec: LearningSpec, data: DataTable, map: Record<string, string>) {
  return injectDataTable(construct(kind), spec, data, map);
}

/**
 * The network's name shows up in the names of tables made for it, such as "Net data" and "Data
 * (Net, edited)".
 */
function modelWith(learned: LearningConstruct, ...dataTables: DataTable[]): Model {
  return {
    networks: [{ id: 'net', name: 'Net', nodes: [], links: [] }],
    dataSets: [],
    constructs: [learned],
    dataTables,
  };
}

const REGRESSION = { family: 'gaussian', outcome: 'y', covariates: ['x'] };
/**
 * A covariate's role key is "x:" and the covariate's name, so "x:x" is the role of covariate x; a
 * time series numbers its regressors instead, as in "x:0".
 */
const X_AND_Y = { y: 'y', 'x:x': 'x' };

test('specs read their data from a table', () => {
  // A range of trials such as 15..30 becomes `nBound`, with n left at 0. The third row has counts
  // but a blank group, and is left out rather than added to b, whose trials stay 10 and not 20.
  const counts = table('g n x|a 15..30 3|b 10 4|_ 10 4');
  expect(inject('betaBinomial', {}, counts, { group: 'g', trials: 'n', successes: 'x' }).rows).toEqual([
    { group: 'a', n: 0, nBound: { min: 15, max: 30 }, x: 3 },
    { group: 'b', n: 10, x: 4 },
  ]);
  // Both 1 and "failed" mark failures, which come out sorted as 3, 5 although the table has 5
  // first. The row with status 0 gives the test time 9.
  const tests = table('t s|5 1|9 0|3 failed');
  expect(inject('reliabilityGrowth', {}, tests, { time: 't', status: 's' }).systems).toEqual([
    { group: 'system', testTime: 9, failures: [3, 5] },
  ]);
  // Alpha follows its category by name, not by position: b keeps its 7 although a now stands
  // before it, and the new a starts with 1.
  const before = { categories: ['b'], alpha: [7] };
  expect(inject('multinomial', before, table('c|a|b|a'), { category: 'c' })).toEqual({
    categories: ['a', 'b'],
    alpha: [1, 7],
    counts: [2, 1],
  });
});

// The coding is judged from the statuses together: beside a 2, a 1 means still working, as in "1 2
// 2", whereas in "no yes 1.0" the 1.0 means failed.
test.each([
  ['1 2 2', [true, false, false]],
  ['0 1 2', [true, false, false]],
  ['Censored failed dead', [true, false, false]],
  ['no yes 1.0', [true, false, false]],
])('the statuses %s', (statuses, survived) => {
  // Time is 1 in each row, so the statuses are the only thing that differs.
  const data = table(
    `t s|${statuses
      .split(' ')
      .map((status) => `1 ${status}`)
      .join('|')}`,
  );
  const { rows } = inject('lifetime', {}, data, { time: 't', status: 's' });
  expect((rows as { survived: boolean }[]).map((row) => row.survived)).toEqual(survived);
});

test('a status means the same in the rows that a filter leaves', () => {
  const data = table('site t s|a 5 1|a 6 1|b 7 2');
  // The filter leaves two rows with status 1. Read by themselves they could pass for failures; the
  // 2 in the row of site b, which is filtered out, shows that 1 means still working.
  const learned = construct('lifetime', {}, { column: 'site', only: ['a'] });
  const { rows } = injectDataTable(learned, {}, data, { time: 't', status: 's' });
  expect(rows).toEqual([5, 6].map((time) => ({ group: 'all', time, survived: true })));
});

test('a status that says neither is told, not taken for a survivor', () => {
  // The rows are given directly because the status holds a space, at which the text form would
  // split it.
  const data = table('t s|1 0', { rows: [['1', 'not working']] });
  expect(unknownStatusProblem(construct('lifetime'), data, { time: 't', status: 's' })).toBe(
    'Group all: the status “not working” should be 1 (failed) or 0 (still working).',
  );
});

test('a regression leaves out rows without their numbers, and says how many', () => {
  const data = table('x y z site|1 2 5 A|_ 3 6 B|4 n/a 7 C|5 6 8 _');
  // The spec begins with the old levels D and E and with no values for z, so the result shows that
  // both are read anew from the table, for just the rows that stay in the regression.
  const leftOutFactors = [{ factor: { name: 'site', effect: 'fixed' }, levels: ['D', 'E'] }];
  const spec = { ...REGRESSION, leftOut: [{ name: 'z', values: [] }], leftOutFactors } as LearningSpec;
  // Only x and y decide whether a row stays. The last row has no site and is kept, with null as
  // its level; the second lacks x and the third has no readable y, so these two drop out.
  const map = { ...X_AND_Y, 'x:z': 'z', 'f:site': 'site' };
  expect(inject('glm', spec, data, map)).toMatchObject({
    rows: [
      { x: [1], y: 2 },
      { x: [5], y: 6 },
    ],
    leftOut: [{ name: 'z', values: [5, 8] }],
    leftOutFactors: [{ levels: ['A', null] }],
  });
  // Each row is told once: a blank, or a cell that is no number.
  expect(countIncompleteRows(construct('glm', spec), data, map)).toEqual({ rows: 1, roles: ['x'] });
  // `row` counts from 0 here, so 2 is the third row, the one with "n/a". Messages meant for
  // reading count from 1.
  const unreadable = [{ row: 2, reason: 'y: “n/a” is not a number' }];
  expect(listRowValueErrors(construct('glm', spec), data, map)).toEqual(unreadable);
  // The unreadable cell stands in the row of site C. Once the filter leaves that row out, it is no
  // longer reported.
  expect(listRowValueErrors(construct('glm', spec), data, map, { column: 'site', leaveOut: ['C'] })).toEqual(
    [],
  );
});

test('a cell that is no number never counts as 0', () => {
  const counts = table('g n x|a 10 3|b 10 two|c 10 1');
  // The whole row of b goes, since 0 successes in 10 trials would be a false observation.
  expect(inject('betaBinomial', {}, counts, { group: 'g', trials: 'n', successes: 'x' }).rows).toEqual([
    { group: 'a', n: 10, x: 3 },
    { group: 'c', n: 10, x: 1 },
  ]);
  const series = construct('timeSeries', { model: 'localLevel', covariates: ['p'] });
  const problemsOf = (text: string) => listMappingProblems(series, table(text), { y: 'y', 'x:0': 'p' });
  // A decimal comma does not make a number: "4,5" is refused, not read as 4 or 45.
  expect(problemsOf('y p|1 2|3 4,5')).toEqual(['Row 2: the regressors must be numbers.']);
  expect(problemsOf('y p|1 2|3 4')).toEqual([]);
});

// The entries are a title, the categories the spec had, the cells of y, the expected order and, if
// there is one, the level that has no place yet. Such a level stands last in the categories and is
// also listed in `unplaced`.
test.each<[string, string[], string, string[], string?]>([
  ['a ranked column orders them', ['bad', 'fine'], 'high low', ['low', 'high']],
  ['the order stays that was chosen', ['bad', 'fine'], 'fine bad', ['bad', 'fine']],
  [
    'a new one waits for its place',
    ['none', 'some', 'much'],
    'awful much none some',
    ['none', 'some', 'much'],
    'awful',
  ],
  ['numbers have theirs', ['2', '3'], '5 3 2 1', ['1', '2', '3', '5']],
  ['but not among turned ones', ['3', '2'], '1 2 3', ['3', '2'], '1'],
])('levels of an ordinal outcome: %s', (_, categories, cells, ordered, waiting) => {
  // Puts each cell into a row of its own with x = 1: "high low" becomes "x y|1 high|1 low".
  const data = table(`x y|1 ${cells.replaceAll(' ', '|1 ')}`);
  const read = inject('glm', { ...REGRESSION, family: 'ordinal', categories }, data, X_AND_Y);
  expect(read.categories).toEqual(waiting ? [...ordered, waiting] : ordered);
  expect(read.unplaced).toEqual(waiting && [waiting]);
  // It goes on waiting.
  expect(inject('glm', read, data, X_AND_Y).unplaced).toEqual(waiting && [waiting]);
});

test('an order that was chosen holds against a ranked column', () => {
  // From its texts the column would be guessed as ranked, low before high. `orderChosen` makes the
  // reversed order stay.
  const spec = {
    ...REGRESSION,
    family: 'ordinal' as const,
    categories: ['high', 'low'],
    orderChosen: true as const,
  };
  expect(inject('glm', spec, table('x y|1 low|2 high'), X_AND_Y).categories).toEqual(['high', 'low']);
});

test('statuses mean what they meant when the analysis was made', () => {
  const map = { time: 't', status: 's' };
  // With 1 and 2 in the column, 1 means still working and 2 failed.
  const before = table('t s|5 1|6 2');
  const model = { ...modelWith(construct('lifetime'), before), networks: [] };
  model.constructs![0].dataTable = { id: 't', map };
  // All units still work now.
  const now = table('t s|5 1|6 1');
  // Only the changed construct is used from here on, and the earlier table is not passed along, so
  // the meaning of 1 has to travel with the construct. Without it, a column of nothing but 1 would
  // not tell what they mean.
  const [changed] = withTable(model, now).constructs!;
  expect(injectDataTable(changed, {}, now, map).rows).toMatchObject([{ survived: true }, { survived: true }]);
  // Under the kept coding of 1 and 2 a 0 is unknown, although a column of 1 and 0 would be a valid
  // coding by itself.
  expect(unknownStatusProblem(changed, table('t s|5 1|6 0'), map)).toBe(
    'Group all: the status “0” should be 2 (failed) or 1 (still working).',
  );
});

test('a regressor that was left out goes with its column, unless the rows are the same', () => {
  // No column z exists in either table. The value 7 belongs to the row x = 1, y = 2, so it may
  // stay while the table gives that very row, and must go when the row reads 3, 4.
  const spec = {
    ...REGRESSION,
    rows: [{ x: [1], y: 2 }],
    leftOut: [{ name: 'z', values: [7] }],
  } as LearningSpec;
  expect(inject('glm', spec, table('x y|1 2'), X_AND_Y).leftOut).toEqual(spec.leftOut);
  expect(inject('glm', spec, table('x y|3 4'), X_AND_Y).leftOut).toEqual([]);
});

const VALUES: LearningSpec = { rows: [{ group: '', estimate: 0, se: 0, values: [1] }] };
const PRICED: LearningSpec = { model: 'localLevel', covariates: ['p'], horizon: 2 };
/**
 * The outcome texts are "no" and "yes", which `outcomeStates` ties to the two states. A table with
 * other words gives no such tie by itself.
 */
const ANSWERS = {
  ...{ ...REGRESSION, family: 'bernoulli', outcomeStates: { no: 'False', yes: 'True' } },
  rows: [
    { x: [1], y: 'no' },
    { x: [2], y: 'yes' },
  ],
} as LearningSpec;

const ratesOf = (...groups: string[]): LearningSpec => ({
  pooling: 'perGroup',
  rows: groups.map((group) => ({ group, events: 1, exposure: 2 })),
});

// The entries are a title, the kind, the spec as it was, the new table, the row filter and the
// expected problem. Cases without a problem expect an empty list.
test.each<[string, LearningKind, LearningSpec, string, RowsFilter | undefined, string?]>([
  [
    'a filter whose column has gone',
    'normal',
    VALUES,
    'value|1',
    { column: 'season', only: ['2024'] },
    'The column “season”, by which its rows are chosen, is not in the data set.',
  ],
  [
    'a filter that no row fits any more',
    'normal',
    VALUES,
    'value season|1 2024/25',
    { column: 'season', leaveOut: ['2024'] },
    'No row has “2024” in the column “season”, by which its rows are chosen.',
  ],
  [
    'a month ahead that has come',
    'timeSeries',
    PRICED,
    'y x|1 2|3 4|_ 5',
    undefined,
    'The forecast needs the regressors’ values over the 2 steps: add 2 rows at the end with the regressors and no value.',
  ],
  [
    'answers in other words',
    'glm',
    ANSWERS,
    'x y|1 nein|3 ja',
    undefined,
    'Its outcome says “nein”, “ja” now: choose which counts as yes in Settings.',
  ],
  ['nothing where the rows are the same', 'glm', ANSWERS, 'x y|1 nein|2 ja', undefined],
  [
    'nothing where a rate for each group had one group before',
    'eventRate',
    ratesOf('all'),
    'x y|1 2',
    undefined,
  ],
  [
    'several groups that would become one',
    'eventRate',
    ratesOf('A', 'B'),
    'x y|1 2',
    undefined,
    'No column says which group each row belongs to: choose it, or Shared pooling.',
  ],
])('what the form would refuse: %s', (_, kind, spec, text, rows, problem) => {
  // One map serves all the cases: it also names roles that the kind at hand does not have, and
  // these must raise no problem.
  const map = { ...X_AND_Y, value: 'value', 'x:0': 'x', events: 'x', exposure: 'y' };
  const problems = listMappingProblems(construct(kind, spec, rows), table(text), map);
  // The whole list is compared, so a second message about the same table would fail the case too.
  expect(problems).toEqual(problem ? [problem] : []);
});

test('rows after the last value of a series hold the regressors of the forecast', () => {
  const spec: LearningSpec = { model: 'localLevel', covariates: ['p'], horizon: 2 };
  // The last value is in March. February lacks one but lies before it, so it stays in the series;
  // April and May fill the horizon of 2, and June lies beyond it.
  const data = table('when value p|Jan 5 1|Feb _ 2|Mar 7 3|Apr _ 4|May _ 5|Jun _ 6');
  const read = inject('timeSeries', spec, data, { time: 'when', y: 'value', 'x:0': 'p' });
  expect(read).toMatchObject({
    series: [{ y: 5, x: [1] }, { x: [2] }, { y: 7, x: [3] }],
    future: [[4], [5]],
  });
  // Written back as a table, the forecast rows follow the three rows of the series, so index 3 is
  // April, with its label kept and its value blank.
  expect(constructDataWithMap({ kind: 'timeSeries', spec: read })!.rows[3]).toEqual(['Apr', '', '4']);
});

test('a row without a value is a step of the series too', () => {
  // Rows with no text at all are skipped, and so is d, which comes after the last value. Row b has
  // a note but no value, and remains as the empty step between 5 and 7.
  const data = table('note value|_ _|a 5|b _|_ _|c 7|d _');
  const read = inject('timeSeries', { model: 'localLevel' }, data, { y: 'value' });
  expect(read.series).toEqual([{ y: 5 }, {}, { y: 7 }]);
});

test('every learning network gets a table that gives its data back', () => {
  // The specs include the awkward shapes: a step without a value, a count `n` on some steps only,
  // and a null cell. They have to come back exactly, not as 0 or "".
  const specs: [LearningKind, LearningSpec][] = [
    [
      'glm',
      {
        ...REGRESSION,
        family: 'poisson',
        rows: [
          { x: [1], y: 2 },
          { x: [2], y: 5 },
        ],
      },
    ],
    ['normal', { rows: [{ group: 'a', estimate: 0, se: 0, values: [1, 2] }] }],
    ['lifetime', { rows: [{ group: 'a', time: 3, survived: true }] }],
    ['timeSeries', { model: 'counts', series: [{ y: 3, n: 2 }, { n: 1 }, { y: 4 }] }],
    [
      'multiResponse',
      { outcomes: ['a'], covariates: ['b'], group: 'g', variables: ['a', 'b', 'g'], table: [[1, null, 'k']] },
    ],
  ];
  for (const [kind, spec] of specs) {
    // The binding is taken off because a construct that already has a table is passed over.
    const { dataTable, ...unbound } = construct(kind, spec);
    // The model already has a table called "Net data", which forces the new one to take the next
    // free name.
    const { constructs, dataTables } = ensureConstructDataTables(
      modelWith(unbound, table('a|1', { name: 'Net data' })),
    );
    const [made] = dataTables!.slice(1);
    expect(made.name).toBe('Net data 2');
    // The table made and its map must give back an equal spec, so a network can be bound to its
    // table without its data changing.
    expect(injectDataTable(unbound, spec, made, constructs![0].dataTable!.map!)).toEqual(spec);
  }
});

test('edited data go back into the rows that they came from', () => {
  // The filter drops b, and c has no x, so the two rows of the regression come from the table's
  // rows 0 and 3. An edit written by plain index would land in b.
  const data = table('note keep x y|a yes 1 2|b no 3 4|c yes _ 5|d yes 6 7');
  const filter = { column: 'keep', only: ['yes'] };
  const edited = (rows: GlmRow[]) => {
    const learned = construct('glm', { ...REGRESSION, rows }, filter);
    learned.dataTable!.map = X_AND_Y;
    return constructTableWithOwnData(modelWith(learned, data), learned);
  };
  const rows = [
    { x: [1], y: 2 },
    { x: [6], y: 7 },
  ];
  expect(edited(rows)).toBeUndefined();
  // Only the last row differs: 70 replaces 7 in row d, while its note and the rows that were not
  // read stay as they were.
  expect(edited([rows[0], { x: [6], y: 70 }])!.rows).toEqual(data.rows.with(3, ['d', 'yes', '6', '70']));
  // A row was taken out: the shared table keeps it, and the network gets its own.
  const own = edited([rows[1]])!;
  expect(own).toMatchObject({ name: 'Data (Net, edited)', columns: ['y', 'x'], rows: [['7', '6']] });
  expect(own.id).not.toBe('t');
});

test('a regression finds its outcome again by the values', () => {
  const learned = construct('glm', {
    ...REGRESSION,
    rows: [
      { x: [1], y: 2 },
      { x: [3], y: 4 },
    ],
  });
  learned.dataTable!.map = X_AND_Y;
  const mapOf = (text: string) =>
    repairRegressionOutcomes(modelWith(learned, table(text))).constructs![0].dataTable!.map;
  // "result" holds 2 and 4, the outcomes of the two rows, and "other" does not.
  expect(mapOf('x result other|1 2.0 5|3 4 6')!.y).toBe('result');
  // Both columns hold the outcomes, so neither is picked and the map keeps its old name.
  expect(mapOf('x one two|1 2 2|3 4 4')!.y).toBe('y');
});

test('raw values give group means with their errors', () => {
  // Group a has mean 2, variance 2 and so the error √(2/2) = 1. Summaries fill the new columns
  // from the top and do not line up with the groups beside them: b's summary stands in the second
  // row, next to a value of a.
  const { table: summed, map, note } = deriveGroupSummaries(table('g v|a 1|a 3|b 5'), 'g', 'v');
  expect(summed.rows).toEqual([
    ['a', '1', 'a', '2', '1'],
    ['a', '3', 'b', '5', ''],
    ['b', '5', '', '', ''],
  ]);
  expect(map.estimate).toBe('estimate (ȳ)');
  expect(note).toMatch(/A group with one value has no standard error\.$/);
});

test('says what is wrong with columns and cells', () => {
  const learned = construct('betaBinomial');
  // The blank trials of the first row count as 0, so its 5 successes are too many; the second row
  // is reported for its text and not for its blank successes.
  const data = table('n x|_ 5|ten _');
  expect(listRowValueErrors(learned, data, { trials: 'n', successes: 'x' })).toEqual([
    { row: 0, reason: 'successes (5) are more than the trials (0)' },
    { row: 1, reason: 'trials (n): “ten” is not a whole number of 0 or more' },
  ]);
  expect(listMappingProblems(learned, table('n x|1 _'), { trials: 'n', successes: 'x', group: 'g' })).toEqual(
    [
      'The column “g” (for group) is not in the data set.',
      'The column “x” (for successes (x)) has no values.',
    ],
  );
  // The column that splits the data is itself named "group", which clashes with the role of that
  // name even though site fills that role.
  const split = { trials: 'n', successes: 'x', group: 'site', split1: 'group' };
  expect(listMappingProblems(learned, table('group site n x|a b 2 1'), split)).toEqual([
    'The data cannot be split by a column named “group”: give the column another name.',
  ]);
});

test('an analysis begins with the data that the user brought last, else with those analysed last', () => {
  const [old, brought, example] = ['old', 'brought', 'example'].map((id) => ({
    ...table('y|1'),
    id,
    name: id,
  }));
  // This construct reads "old", which makes it the table analysed last; nothing reads "brought".
  const reads = { ...construct('normal'), dataTable: { id: 'old', map: {} } };
  const drafts: Draft[] = [];
  const first = (tables: DataTable[], seed?: string) =>
    dataToAnalyse({
      model: modelWith(reads, ...tables),
      drafts,
      dataSeed: seed ?? null,
      seedForAnalysis: !!seed,
    })?.id;
  // The origin marks the table as an example. It is passed over even when it is the last one or
  // the only one with data.
  const madeUp = { ...example, origin: EXAMPLE_ORIGIN };
  expect(first([old, brought, madeUp])).toBe('brought');
  expect(first([old, madeUp])).toBe('old');
  expect(first([madeUp, { ...brought, rows: [['']] }])).toBeUndefined();
  // A seed that was asked for goes before the table that would be picked otherwise.
  expect(first([old, brought], 'old')).toBe('old');
  // What was imported and is not saved yet counts as brought.
  drafts.push({ place: { table: 'brought' }, value: brought });
  expect(first([old, { ...brought, rows: [['']] }])).toBe('brought');
});
