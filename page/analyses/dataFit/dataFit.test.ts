/*
 * Tests how a data-and-fit result is read, labelled, placed in its table and put into words. The
 * two route modules are mocked, so `readDataFit` runs its own choices on fixed answers:
 * `runFitCheck` is a mock that each test can make fail, while the pairwise answer stays the same.
 * The other tests call the pure helpers directly with small hand-made reports.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import type { LearningConstruct, LearningKind } from '../../../common/document/learningTypes';
import type { FitCheckReport, PairwiseDataReport } from '../../../common/routes/learningRouteTypes';
import { runFitCheck } from '../../engine/routes/analysisRoutes';
import { memberRows } from './ClassMembershipSection';
import { type DataFitData, readDataFit } from './dataFitRead';
import { labelFitChecks } from './labelFitChecks';
import { withDataRows } from './placedRows';
import { survivalVerdict } from './survivalVerdict';

/**
 * Vitest hoists `vi.mock` above the imports, yet the factory may use this constant because it is
 * read only when `fetchPairwise` is called.
 */
const pairwise = { variables: [], cells: [], collinear: [], notes: [] };
vi.mock('../../engine/routes/analysisRoutes', () => ({ runFitCheck: vi.fn() }));
vi.mock('../../engine/routes/constructRoutes', () => ({ fetchPairwise: async () => pairwise }));

const fit = { verdict: { fits: true, text: 'Yes' }, replicates: 100, checks: [], notes: [] };
/**
 * There are no data tables here, so `withDataRows` finds no places and hands the answer back as it
 * is; tests can then compare with `fit` and `pairwise` directly.
 */
const modelOf = (kind: LearningKind): Model => ({
  networks: [{ id: 'net', name: 'Net', nodes: [], links: [] }],
  constructs: [{ id: 'c', kind, network: 'net', group: '', spec: {} }],
  dataSets: [],
});
/**
 * The signal is never aborted, so a failure is judged by the kind of network, the earlier result
 * and the error alone.
 */
const read = (kind: LearningKind, before?: DataFitData) =>
  readDataFit(
    { model: modelOf(kind), signal: new AbortController().signal, calcId: 'run' },
    { networkId: 'net', caseId: '', before },
  );
/**
 * `marks` become fields of the error, such as the `reason` by which a failure can be told from
 * others with a plain message.
 */
const failWith = (message: string, marks = {}) =>
  vi.mocked(runFitCheck).mockRejectedValue(Object.assign(new Error(message), marks));

// The reset removes a rejection left by an earlier test. `void` matters: Vitest takes a function
// returned from `beforeEach` as a cleanup, and the mock that this chain returns is itself a
// function.
beforeEach(() => void vi.mocked(runFitCheck).mockReset().mockResolvedValue(fit));

test('a regression shows its data too, also when its fit cannot be checked', async () => {
  expect(await read('distributionFit')).toEqual({ fit });
  expect(await read('glm')).toEqual({ fit, pairwise });
  failWith('Error: No room.');
  expect(await read('glm')).toEqual({ fitError: 'No room.', pairwise });
});

// Three ways to reject: a network that is no regression, a regression that already has a good fit,
// and an error that asks for particles first. None of them may end as a stored `fitError`.
test('a failure takes the place of no good result, and missing particles are calculated first', async () => {
  failWith('No room.');
  await expect(read('distributionFit')).rejects.toThrow('No room.');
  await expect(read('glm', { fit, pairwise })).rejects.toThrow('No room.');
  failWith('“Net” has not been calculated with the particle engine in this case.', {
    reason: 'not_calculated',
  });
  await expect(read('glm')).rejects.toThrow('not been calculated');
});

// The limit for touching an edge is 0.01. A share of 0.595 under 0.6 is 0.005 away and is
// reported; 0.5 is 0.1 away and is not. The pair 0.8504 and 0.85 both read 0.850 with three
// decimals, so four are shown. An edge at 1 counts only when it is passed, hence 0.995 gives no
// text.
test.each([
  ['well inside', 0.5, 0.4, 0.6, undefined],
  [
    'above',
    0.8504,
    0.2,
    0.85,
    /more units .*: outside its 95% band \(0\.8504 against a band up to 0\.8500\)/,
  ],
  ['below', 0.3, 0.4, 0.6, /fewer units .*: outside its 95% band \(0\.300 against a band down to 0\.400\)/],
  ['just inside', 0.595, 0.4, 0.6, /more units .*: at the edge of its 95% band/],
  ['on the edge', 0.6, 0.4, 0.6, /the data are at the edge .*\(0\.600 against a band up to 0\.600\)/],
  ['below an edge at certainty', 0.995, 0.4, 1, undefined],
])('survival %s of the band', (_, observed, fittedLo, fittedHi, text) => {
  const point = { time: 3, observed, observedLo: 0, observedHi: 1, fitted: 0.5, fittedLo, fittedHi };
  const verdict = survivalVerdict({ points: [point] });
  if (text) expect(verdict).toMatch(text);
  else expect(verdict).toBeUndefined();
});

// The empty first row is dropped, but the others keep their own indexes 1 and 2, by which the
// value of row 2 finds its member row.
test('rows without a class are left out; of equal classes the first is the likeliest', () => {
  const membership = { labels: ['a', 'b'], rows: [[], [0.5, 0.5], [0.1, 0.9]], exact: true, particles: 9 };
  const values = [{ row: 2, value: 7, group: '', node: '', tail: 1, outlier: false }];
  expect(memberRows(membership, values)).toMatchObject([
    { row: 1, likeliest: 0 },
    { row: 2, likeliest: 1, value: 7 },
  ]);
});

test('the check of a dynamic network names nodes and times', () => {
  const level = { id: 'x', name: 'Level', configuration: { type: 'ContinuousInterval' as const } };
  const model: Model = {
    networks: [
      {
        ...{ id: 'net', name: 'Net', kind: 'dynamic', nodes: [level], links: [] },
        dbn: { tableId: 't', timeColumn: 'month' },
      },
    ],
    dataTables: [{ id: 't', name: '', columns: ['month'], rows: [['May'], ['June']] }],
    dataSets: [],
  };
  const check = (statistic: string) => ({ statistic, observed: 0, lo: 0, median: 0, hi: 0, p: 1 });
  const report: FitCheckReport = {
    ...fit,
    qq: { scale: 'scores', panels: [{ label: 'x', points: [], outside: 0 }] },
    checks: [check('mean of x'), check('mean of it')],
    values: [{ row: 1, group: '', node: 'x', value: 1, tail: 1, outlier: false }],
  };
  const labelled = labelFitChecks(model, 'net', report);
  expect(labelled.qq!.panels[0].label).toBe('Level');
  // “it” is no node id, so that statistic stays as it was.
  expect(labelled.checks.map(({ statistic }) => statistic)).toEqual(['mean of Level', 'mean of it']);
  // Row numbers start at 0, so row 1 takes the second month.
  expect(labelled.values![0].group).toBe('Level · June');
});

test('rows are named by their place in the data, of which blanks are not learned from', () => {
  const model = modelOf('glm');
  // Only the first and third rows have both values, so the places are 0 and 2. The spec below must
  // hold just as many rows, or no places are used at all.
  const rows = [
    ['1', '2'],
    ['', '9'],
    ['3', '4'],
    ['5', ''],
  ];
  model.dataTables = [{ id: 't', name: 'T', columns: ['x', 'y'], rows }];
  const spec = {
    family: 'gaussian',
    covariates: ['x'],
    outcome: 'y',
    rows: [
      { x: [1], y: 2 },
      { x: [3], y: 4 },
    ],
  };
  model.constructs = [
    {
      ...model.constructs![0],
      spec,
      dataTable: { id: 't', map: { y: 'y', 'x:x': 'x' } },
    } as LearningConstruct,
  ];
  const values = [{ row: 1, value: 4 }] as FitCheckReport['values'];
  const variables = [{ name: 'x', values: [1, 3] }] as unknown as PairwiseDataReport['variables'];
  const placed = withDataRows(
    { fit: { ...fit, values }, pairwise: { ...pairwise, variables } },
    model,
    'net',
  );
  // The second learned row stands at place 2 of the table.
  expect(placed.fit!.values![0].row).toBe(2);
  // The gap at place 1 becomes null, and the list ends at the last place that was read.
  expect(placed.pairwise!.variables[0].values).toEqual([1, null, 3]);
});
