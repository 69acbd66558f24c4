/*
 * Learns a small network of each of several kinds from a data table, edits the table and checks
 * what the rebuild keeps. The tests share one model store: learn puts in a fresh model and has to
 * come first, because the helpers read the network and its roles from whatever the store holds at
 * that moment. In the first test the seen nodes are then given names, notes, colours and findings,
 * the edited table is saved, and a snapshot from before is compared with one from after. The
 * second test asks instead when an analysis of the data goes out of date although no network is
 * built again.
 */
import { expect, test } from 'vitest';
import type { Analysis } from '../../../common/document/analysisTypes';
import type { DataTable, Model } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { analysisProvenance, isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { engineForTests } from '../client/testing/realEngine';
import { rebuildConstructFromTable, saveDataTableAndRebuild } from './rebuildFromTables';

engineForTests();

interface Learned extends Pick<LearningConstruct, 'kind'> {
  /**
   * Typed loosely, so that specs of different kinds, some of them partial, fit in one record.
   */
  spec: object;
  /**
   * From what the construct learns to the column that holds it: with group: 'age', the labels are
   * read from the column “age”.
   */
  map: Record<string, string>;
  columns: string[];
  rows: string[][];
}

/**
 * Spread first into the specs below, so a kind's own fields win over these.
 */
const grouped = { pooling: 'perGroup', priorTreatment: 'learned', compact: true, output: true };
/**
 * The labels “< 50” and “> 50” differ only in a sign, so groups would be mixed up if they were
 * told apart by letters and digits alone.
 */
const rates = (changes: object = {}): Learned => ({
  kind: 'eventRate',
  spec: { ...grouped, meanPrior: 'Uniform(0, 10)', spreadPrior: 'Uniform(0.05, 3)', predict: {}, ...changes },
  map: { group: 'age', events: 'events', exposure: 'years' },
  columns: ['age', 'events', 'years'],
  rows: [
    ['< 50', '1', '30'],
    ['> 50', '12', '30'],
    ['unknown', '5', '30'],
  ],
});
/** The first column has the labels, the last one numbers. */
const KINDS: Record<string, Learned> = {
  'event rates': rates(),
  'a meta-analysis': {
    kind: 'normal',
    spec: {
      ...grouped,
      withinVar: 'known',
      spreadForm: 'precision',
      meanPrior: 'Normal(0, 1000)',
      predict: {},
    },
    map: { group: 'study', estimate: 'effect', se: 'error' },
    columns: ['study', 'error', 'effect'],
    rows: [
      ['Πάτρα', '1', '3'],
      ['Αθήνα', '2', '5'],
      ['Βόλος', '1', '4'],
    ],
  },
  shares: {
    kind: 'betaBinomial',
    spec: {
      ...grouped,
      priorParam: 'meanSpread',
      meanPrior: 'Uniform(0, 1)',
      spreadPrior: 'Uniform(0.1, 0.9)',
    },
    map: { group: 'test', trials: 'n', successes: 'x' },
    columns: ['test', 'n', 'x'],
    rows: [
      ['A+', '20', '4'],
      ['A-', '20', '9'],
      ['B', '20', '7'],
    ],
  },
  lifetimes: {
    kind: 'lifetime',
    spec: { ...grouped, family: 'exponential', meanPrior: 'Uniform(0, 1)', spreadPrior: 'Uniform(0.05, 3)' },
    map: { group: 'unit', time: 'hours' },
    columns: ['unit', 'hours'],
    rows: [
      ['no. 1', '12'],
      ['№ 1', '30'],
      ['no. 2', '25'],
    ],
  },
  'a regression with groups': {
    kind: 'glm',
    spec: {
      ...{ family: 'gaussian', outcome: 'loss', covariates: ['size'], predict: { x: [2], levels: [''] } },
      factors: [{ name: 'region', effect: 'random' }],
      sigmaPrior: 'Uniform(0, 10)',
    },
    map: { 'f:region': 'region', 'x:size': 'size', y: 'loss' },
    columns: ['region', 'size', 'loss'],
    rows: ['北', '南', '西'].flatMap((region, i) =>
      [1, 2, 4].map((size) => [region, `${size}`, `${2 * size + i + (size % 2) / 2}`]),
    ),
  },
  proportions: {
    kind: 'multinomial',
    spec: { categories: [], alpha: [], predict: {}, compact: true },
    map: { category: 'kind', count: 'seen' },
    columns: ['kind', 'seen'],
    rows: [
      ['+', '4'],
      ['-', '9'],
      ['other', '3'],
    ],
  },
  'several outcomes': {
    kind: 'multiResponse',
    spec: {
      ...{ variables: ['a', 'b', 'x', 'site'], outcomes: ['a', 'b'], covariates: ['x'], group: 'site' },
      predict: { values: { x: 1 } },
    },
    map: { 'y:0': 'a', 'y:1': 'b', 'x:0': 'x', group: 'site' },
    columns: ['site', 'x', 'a', 'b'],
    rows: ['N', 'S', 'W'].flatMap((site, i) =>
      [1, 2, 5].map((x) => [site, `${x}`, `${x + i + (x % 2)}`, `${3 * x - i + (x % 3)}`]),
    ),
  },
  'several variables': {
    kind: 'multivariateNormal',
    spec: { variables: ['β', 'γ'], table: [], predict: true },
    map: { 'v:0': 'β', 'v:1': 'γ' },
    columns: ['name', 'β', 'γ'],
    rows: [1, 2, 4, 7, 5].map((value, i) => [`r${i}`, `${value}`, `${(value * 3) % 5}`]),
  },
  'two series': {
    kind: 'timeSeries',
    spec: { model: 'var', variables: ['α', 'β'], horizon: 2, series: [] },
    map: { 'y:0': 'α', 'y:1': 'β' },
    columns: ['name', 'α', 'β'],
    rows: Array.from({ length: 14 }, (_, i) => [`r${i}`, `${(i * 7) % 5}`, `${(i * 3) % 4}`]),
  },
};

const CORRECTED = 'Corrected';
/**
 * Each edit returns new rows and leaves those it was given alone, since the cases of a kind share
 * them. For the event rates, “a number” turns the 30 of “< 50” into 31, and “a new group” puts “=
 * 7”, 12, 30 in front, which moves every other group down by one.
 */
const EDITS: Record<string, (rows: string[][]) => string[][]> = {
  'a number': ([[label, ...cells], ...others]) => [
    [label, ...cells.slice(0, -1), `${Number(cells.at(-1)) + 1}`],
    ...others,
  ],
  'a row': (rows) => [...rows, rows[1]],
  'the order': (rows) => rows.toReversed(),
  'a new group': (rows) => [['= 7', ...rows[1].slice(1)], ...rows],
  'a group less': (rows) => rows.filter(([label]) => label !== rows[0][0]),
  'a name': (rows) => rows.map(([label, ...cells]) => [label === rows[0][0] ? CORRECTED : label, ...cells]),
};

const store = useModelStore.getState;
const network = () => store().model.networks[0];
/**
 * Keyed by node id, and there only once the network has been built.
 */
const roles = () => store().model.constructs![0].roles!;
const shown = () => network().nodes.filter(({ id }) => !roles()[id].working);

async function learn({ kind, spec, map, columns, rows }: Learned): Promise<DataTable> {
  const table: DataTable = { id: 't', name: 'Data', columns, rows };
  // The network starts without nodes; the rebuild below fills it from the table.
  const model: Model = {
    networks: [{ id: 'net', name: 'Learned', nodes: [], links: [] }],
    dataSets: ['Case 1', 'Case 2'].map((id) => ({ id, observations: [], results: [] })),
    dataTables: [table],
    constructs: [{ id: 'construct1', kind, network: 'net', group: '', spec, dataTable: { id: 't', map } }],
  };
  // The history is emptied too, so that undo can't reach back into an earlier case.
  useModelStore.setState({ model, calculating: false, appDialog: null, past: [] });
  await rebuildConstructFromTable('construct1');
  return table;
}

/** Every node that is seen gets another name, notes, a colour and, in one case, a finding. */
function workOnAll(state: number) {
  const { model } = store();
  const nodes = network().nodes.map((node) => {
    const { working, name } = roles()[node.id];
    return working
      ? node
      : { ...node, name: `My ${name}`, description: `About ${name}`, chart: { color: '#123456' } };
  });
  const findings = shown().map(({ id, configuration }) => {
    // A node with fewer states, or with none, gets the finding “1”.
    return { network: 'net', node: id, entries: [{ value: configuration.states?.[state] ?? '1' }] };
  });
  const [first, second] = model.dataSets;
  // Only the second data set gets findings, and workNow reads them from there.
  const dataSets = [first, { ...second, observations: [...second.observations, ...findings] }];
  // Older files don't say which ids the labels have.
  const constructs = model.constructs!.map(({ spec: { labelIds, ...spec }, ...each }) => ({ ...each, spec }));
  useModelStore.setState({ model: { ...model, networks: [{ ...network(), nodes }], dataSets, constructs } });
}

/** What stands on each node that is seen, by what the engine calls it. */
function workNow() {
  const [, { observations }] = store().model.dataSets;
  return new Map(
    shown().map(({ id, name, description, chart }) => {
      const [entry] = observations.find(({ node }) => node === id)?.entries ?? [];
      // The key is the name in the roles, not the one on the node, which workOnAll has changed.
      // The id is part of the value, so a node that came back under another id would fail the
      // comparison.
      return [roles()[id].name!, { id, name, description, chart, found: entry?.value }];
    }),
  );
}

test.each(
  Object.entries(KINDS).flatMap(([kind, learned]) =>
    Object.keys(EDITS).map((edit) => [kind, edit, learned] as const),
  ),
)('%s: %s changes, and what was done to the nodes stays with them', async (_, edit, learned) => {
  const table = await learn(learned);
  const isCorrected = edit === 'a name';
  const [[label]] = learned.rows;
  // A corrected label has to be the finding itself, hence the first state. The other edits use the
  // second, because “a group less” takes the first label away.
  workOnAll(isCorrected ? 0 : 1);
  const [before, { networks }] = [workNow(), store().model];
  // A column that it does not learn from changes nothing.
  const isRead = !isCorrected || Object.values(learned.map).includes(table.columns[0]);
  // This waits until the networks are built, so the snapshot below shows the final nodes.
  const changed = await saveDataTableAndRebuild({ ...table, rows: EDITS[edit](table.rows) });
  expect(changed).toEqual(isRead ? ['Learned'] : []);
  const after = workNow();
  for (const [name, now] of after) {
    // A name with “Corrected” in it is looked up with the old label in its place, such as “< 50”.
    const old = before.get(isCorrected ? name.replace(CORRECTED, label) : name);
    const found = isCorrected && old?.found === label ? CORRECTED : old?.found;
    // A node known from before keeps everything, even a typed name that still has the old label. A
    // new one must have the engine's name, no colour and no finding; its id and notes may be
    // anything.
    expect(now).toEqual(old ? { ...old, found } : { ...now, name, chart: undefined, found: undefined });
  }
  // The loop only goes over nodes that are there now, so lost ones show up here. Only a removed
  // group may take nodes with it.
  if (edit !== 'a group less') expect(after.size).toBeGreaterThanOrEqual(before.size);
  // One step back has to restore the networks, names and notes included.
  store().undo();
  expect(store().model.networks).toEqual(networks);
});

test('plots of data are out of date when their rows move, or what a regression leaves out changes', async () => {
  const rows = [1, 2, 4, 5, 7].map((x) => [`${x}`, `${2 * x + (x % 3)}`, `${x % 2}`, 'note']);
  // The row in front has no x, and z is mapped but left out of the regression.
  const table = await learn({
    kind: 'glm',
    spec: { family: 'gaussian', outcome: 'y', covariates: ['x'], leftOut: [{ name: 'z', values: [] }] },
    map: { 'x:x': 'x', y: 'y', 'x:z': 'z' },
    columns: ['x', 'y', 'z', 'note'],
    rows: [['', '3', '1', ''], ...rows],
  });
  const { model } = store();
  const plots: Analysis = {
    ...{ id: 'a', kind: 'dataFit', title: 'Plots', settings: {}, engine: 'tpx', computedAt: '2027-01-02' },
    ...{
      scope: { networkId: 'net' },
      provenance: analysisProvenance(model, { scope: { networkId: 'net' } }),
    },
  };
  // Each call starts from the same model, so the edits don't add up. No network may be built
  // again, so the analysis can't be stale for that reason.
  const isStaleWith = async (edited: string[][]) => {
    useModelStore.setState({ model: { ...model, analyses: [plots] } });
    expect(await saveDataTableAndRebuild({ ...table, rows: edited })).toEqual([]);
    return isAnalysisStale(store().model, store().model.analyses![0]);
  };
  // No mapping names the column “note”.
  expect(await isStaleWith(table.rows.map((row) => row.with(3, 'seen')))).toBe(false);
  expect(await isStaleWith(table.rows.map((row) => row.with(2, '5')))).toBe(true);
  // Without the row that has no x, the regression learns the same, but each remaining row moves up
  // by one.
  expect(await isStaleWith(rows)).toBe(true);
});
