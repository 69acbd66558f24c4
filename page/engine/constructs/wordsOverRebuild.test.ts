/*
 * Rebuilds learned networks after a change of their data and checks what becomes of the things
 * people had set: levels chosen for a prediction, regressors typed for steps ahead, prior counts
 * and reference levels. `learn` puts a fresh model into the store and builds it, `set` edits a
 * node there, and `change` saves another table and rebuilds. The small readers then look the
 * outcome up in the store. Steps within a test build on what the store holds from the step before,
 * so their order matters.
 */
import { expect, test } from 'vitest';
import type { DataTable } from '../../../common/document/documentTypes';
import type { LearningKind, LearningSpec } from '../../../common/document/learningTypes';
import type { NodeTable } from '../../../common/document/tableTypes';
import { splitSpecFromTable } from '../../model/document/constructSpecs';
import { goneWithRebuild } from '../../model/modelEdits/goneWithRebuild';
import { useModelStore } from '../../model/store/modelStore';
import { engineForTests } from '../client/testing/realEngine';
import { rebuildConstructFromTable, saveDataTableAndRebuild } from './rebuildFromTables';

engineForTests();

/**
 * This keeps the getter and not a state, so `store()` reads what the latest rebuild left.
 */
const store = useModelStore.getState;

/** "a b|1 2": a header and rows; "_" is a blank cell. */
function table(text: string): DataTable {
  // Cells are split at single spaces, so a value cannot contain one: "Apr _ 0" gives "Apr", an
  // empty cell and "0".
  const [columns, ...rows] = text
    .split('|')
    .map((line) => line.split(' ').map((cell) => (cell === '_' ? '' : cell)));
  // The id is the one that the binding in `learn` names, so another table made here stands for the
  // same data.
  return { id: 't', name: 'Data', columns, rows };
}

const construct = () => store().model.constructs![0];
const configurationOf = (id: string) =>
  store().model.networks[0].nodes.find((node) => node.id === id)!.configuration;
const tableOf = (id: string) => configurationOf(id).table!;
/** State → share, without those that have none. */
const sharesOf = (id: string) => {
  // The first column of the probabilities has one row per state, in the order of `states`. A state
  // with share 0 is dropped, so it looks the same as one that is not there.
  const { states, table: own } = configurationOf(id);
  const shares = states!.map((state, i) => [state, own!.probabilities![i][0]]);
  return Object.fromEntries(shares.filter(([, share]) => share));
};

async function learn(kind: LearningKind, spec: object, map: Record<string, string>, text: string) {
  const dataTable = { id: 't', map };
  // The dialog and the undo steps are reset too, because the tests share one store. The network
  // starts without nodes; the rebuild below has to supply them.
  useModelStore.setState({
    ...{ calculating: false, appDialog: null, past: [] },
    model: {
      networks: [{ id: 'net', name: 'Learned', nodes: [], links: [] }],
      dataSets: [{ id: 'Case 1', observations: [], results: [] }],
      dataTables: [table(text)],
      constructs: [{ id: 'c', kind, network: 'net', group: '', spec: spec as LearningSpec, dataTable }],
    },
  });
  await rebuildConstructFromTable('c');
}

const change = (text: string) => saveDataTableAndRebuild(table(text));

/** As somebody types it into the node. */
function set(id: string, changes: Partial<NodeTable>) {
  const { model } = store();
  const [network] = model.networks;
  const nodes = network.nodes.map((node) => {
    const { configuration } = node;
    if (node.id !== id) return node;
    return { ...node, configuration: { ...configuration, table: { ...configuration.table!, ...changes } } };
  });
  // The `spec` of the construct stays as it was, so a later rebuild can learn of the edit only
  // from the node.
  useModelStore.setState({ model: { ...model, networks: [{ ...network, nodes }] } });
}

test('a prediction is for the regions that were chosen, whatever rows come first', async () => {
  const factors = [{ name: 'region', effect: 'fixed' }];
  const spec = { family: 'gaussian', outcome: 'loss', covariates: [], factors, sigmaPrior: 'Uniform(0, 10)' };
  const [north, south, west] = ['N 1|N 2', 'S 30|S 31', 'W 7|W 8'];
  const data = (...rows: string[]) => ['region loss', ...rows].join('|');
  const map = { 'f:region': 'region', y: 'loss' };
  await learn('glm', { ...spec, predict: { x: [], levels: ['S'] } }, map, data(north, south, west));
  expect(sharesOf('region_pred')).toEqual({ S: 1 });
  // The rows follow the states N, S and W, so N gets 0.8 and S gets 0.2.
  set('region_pred', { probabilities: [[0.8], [0.2], [0]] });
  const chosen = { N: 0.8, S: 0.2 };
  // W comes first now. Shares kept by position would give it the 0.8 of N.
  await change(data(west, south, north));
  expect(sharesOf('region_pred')).toEqual(chosen);
  // No other region takes the place of one that is gone; when it is back, the choice holds again.
  await change(data(west, north));
  // S keeps its share of 0.2 although no row has it, and the expression of the prediction then
  // holds 0/0 instead of a figure borrowed from another region.
  expect(sharesOf('region_pred')).toEqual(chosen);
  expect(tableOf('y_pred').expressions![0]).toContain('0/0');
  expect(construct().buildNotes).toEqual([expect.stringContaining('“S” is no longer in the data')]);
  await change(data(south, north, west));
  expect(sharesOf('region_pred')).toEqual(chosen);
  expect(tableOf('y_pred').expressions![0]).not.toContain('0/0');
});

test('a shop within a region stays chosen when the region is written otherwise, or the shop is gone for a while', async () => {
  const factors = [
    { name: 'region', effect: 'random' },
    { name: 'shop', effect: 'random', nestedIn: 'region' },
  ];
  const spec = { family: 'gaussian', outcome: 'loss', covariates: [], factors, sigmaPrior: 'Uniform(0, 10)' };
  const map = { 'f:region': 'region', 'f:shop': 'shop', y: 'loss' };
  // Shop a occurs in all three regions, so only the pair of S and a tells which shop is chosen.
  const data = 'region shop loss|N a 1|N b 2|S a 30|S b 31|S a 33|W a 7|W b 8';
  await learn('glm', { ...spec, predict: { x: [], levels: ['S', 'a'] } }, map, data);
  // Only the region has a capital S; the header and the shops are in lower case and stay as they
  // are.
  const south = data.replaceAll('S', 'South');
  await change(south);
  expect(sharesOf('shop_pred')).toEqual({ 'South / a': 1 });
  // Two rebuilds without the shop show that the choice outlasts more than one of them. The loss
  // differs between them, so the second is a change of the data too.
  for (const loss of [3, 4]) await change(`region shop loss|N a ${loss}|N b 2|South b 31|South b 33|W a 7`);
  expect(construct().buildNotes).toEqual([expect.stringContaining('“South / a” is no longer in the data')]);
  await change(south);
  // Once the shop is back, the note is gone altogether: `undefined`, not an empty list.
  expect([sharesOf('shop_pred'), construct().buildNotes]).toEqual([{ 'South / a': 1 }, undefined]);
});

test('what was set for a month ahead is not used for the next one', async () => {
  const spec = { model: 'localLevel', covariates: ['promo'], horizon: 2, series: [] };
  const past = 'month sold promo|Jan 10 0|Feb 11 0|Mar 12 0';
  await learn('timeSeries', spec, { time: 'month', y: 'sold', 'x:0': 'promo' }, `${past}|Apr _ 0|May _ 0`);
  // These ids count steps, not months: `x1_at_1` is April here, and May once April has come.
  const [april, may] = ['x1_at_1', 'x1_at_2'];
  set(april, { expressions: ['Arithmetic(1)'] });
  set(may, { expressions: ['Arithmetic(2)'] });
  // April has come, and nobody says yet what June will be like.
  await change(`${past}|Apr 30 1|May _ 0`);
  // Only one blank row is left for a horizon of 2, so a dialog asks for rows and the network stays
  // as it was.
  expect(JSON.stringify(store().appDialog)).toContain('add 2 rows at the end');
  expect(tableOf(april).expressions).toEqual(['Arithmetic(1)']);
  await change(`${past}|Apr 30 1|May _ 0|Jun _ 0`);
  // May has moved to the first step and takes its 2 along. June is the second step and gets the 0
  // of the data, not the 2 that stood there for May.
  expect([april, may].map((id) => tableOf(id).expressions)).toEqual([['Arithmetic(2)'], ['Arithmetic(0)']]);
});

// After the title come the number typed for April, the rows after March and the number expected in
// `x1_at_1`. A typed 2 outlasts a corrected past, but once April has come the step is May and
// takes the 0 of the file.
test.each([
  ['a past number is corrected', undefined, 'Apr _ 1', 1],
  ['a past number is corrected', 2, 'Apr _ 1', 2],
  ['the file plans otherwise', undefined, 'Apr _ 5', 5],
  ['April has come', undefined, 'Apr 30 1|May _ 0', 0],
  ['April has come', 2, 'Apr 30 1|May _ 0', 0],
])('a linked file changed while the model was closed: %s, typed %s', async (_, typed, ahead, expected) => {
  const spec = { model: 'localLevel', covariates: ['promo'], horizon: 1, series: [] };
  const past = 'month sold promo|Jan 10 0|Feb 11 0';
  await learn('timeSeries', spec, { time: 'month', y: 'sold', 'x:0': 'promo' }, `${past}|Mar 12 0|Apr _ 1`);
  if (typed) set('x1_at_1', { expressions: [`Arithmetic(${typed})`] });
  const { model } = store();
  const link = { absPath: '/s.csv', format: 'csv', fingerprint: { size: 1, modified: 1, hash: 'h' } };
  const linked = { ...model, dataTables: [{ ...model.dataTables![0], link }] };
  // The specs are split while the table still has its rows. The store then gets the table without
  // them, so the rebuild cannot read there what the data said before.
  const constructs = linked.constructs!.map((each) => splitSpecFromTable(linked, each));
  useModelStore.setState({
    model: { ...linked, constructs, dataTables: [{ ...table(past), rows: [], link }] },
  });
  await saveDataTableAndRebuild({ ...table(`${past}|Mar 13 0|${ahead}`), link });
  expect(tableOf('x1_at_1').expressions).toEqual([`Arithmetic(${expected})`]);
});

test('without times, steps ahead keep what was set for them when the first row is corrected', async () => {
  const spec = { model: 'localLevel', covariates: ['promo'], horizon: 1, series: [] };
  await learn('timeSeries', spec, { y: 'sold', 'x:0': 'promo' }, 'sold promo|10 0|11 0|12 0|_ 0');
  set('x1_at_1', { expressions: ['Arithmetic(1)'] });
  // Without times, steps are counted from the first row. It changes from 10 to 9 while the rows
  // after it stay equal, so it passes for the same row, corrected.
  await change('sold promo|9 0|11 0|12 0|_ 0');
  expect(tableOf('x1_at_1').expressions).toEqual(['Arithmetic(1)']);
  // The oldest row has gone, and a step is another one now.
  await change('sold promo|11 0|12 0|13 0|_ 0');
  // The second row differs as well now, 12 instead of 11, so the two series do not begin alike and
  // the step takes the 0 of the data.
  expect(tableOf('x1_at_1').expressions).toEqual(['Arithmetic(0)']);
});

test('a prior count whose category has gone is told', async () => {
  const spec = { categories: ['Seal', 'Crab'], alpha: [40, 1] };
  await learn('multinomial', spec, { category: 'kind', count: 'seen' }, 'kind seen|Seal 3|Crab 4');
  const before = store().model;
  // Only the name changes and both counts stay, which passes for a renaming: the prior count goes
  // over to “Seals” and nothing is reported.
  await change('kind seen|Seals 3|Crab 4');
  expect(goneWithRebuild(before, store().model)).toEqual([]);
  // The comparison needs the model from just before the next rebuild, in which the category is
  // already called “Seals”.
  const corrected = store().model;
  await change('kind seen|Walrus 3|Crab 5');
  expect(goneWithRebuild(corrected, store().model)).toContain('the prior count 40 of “Seals”');
});

test('when the level goes that others are compared with, it is told which one they are compared with now', async () => {
  const factors = [{ name: 'region', effect: 'fixed', reference: 'N' }];
  const spec = { family: 'gaussian', outcome: 'loss', covariates: [], factors, sigmaPrior: 'Uniform(0, 10)' };
  const others = 'S 30|S 31|W 7|W 8';
  await learn('glm', spec, { 'f:region': 'region', y: 'loss' }, `region loss|N 1|N 2|${others}`);
  const first = store().model;
  // The losses of the region stay 1 and 2 under its new name, so North takes over as the reference
  // without a word.
  await change(`region loss|North 1|North 2|${others}`);
  expect(goneWithRebuild(first, store().model)).toEqual([]);
  const corrected = store().model;
  await change(`region loss|${others}`);
  // S comes first in the rows that are left and becomes the reference. The list is compared whole,
  // so nothing else may be reported.
  expect(goneWithRebuild(corrected, store().model)).toEqual([
    '“North”, so effects of region tell the difference from “S” now',
  ]);
});
