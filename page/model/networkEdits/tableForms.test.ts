/*
 * Takes the table of one child node through its forms and checks what survives each change:
 * expressions, the typed grid, the stashes, the log texts and the undo steps. Every test starts
 * from a store whose last node is "loss", calls store actions on it and reads the table back. Some
 * tests also delete or change a parent first, because expressions are matched to the parents'
 * states only when the table is next edited. An empty expression stands for a combination that is
 * left open.
 */
import { expect, test } from 'vitest';
import type { NodeTable } from '../../../common/document/tableTypes';
import { linkedModel, storeWith, yesNoNode } from '../store/testing/storeFixture';

/**
 * Two rows for the states of "loss" and six columns for 3 × 2 combinations of its parents' states;
 * every column adds up to 1.
 */
const GRID = [
  [0.1, 0.2, 0.3, 0.4, 0.5, 0.6],
  [0.9, 0.8, 0.7, 0.6, 0.5, 0.4],
];

/** "size" with three states and "dry" with two are the parents of "loss". */
function lossStore(table: NodeTable = { type: 'Manual', probabilities: GRID }) {
  const model = linkedModel();
  const [size, dry, loss] = ['size', 'dry', 'loss'].map((id) => yesNoNode(id, id));
  size.configuration = { ...size.configuration, type: 'Labelled', states: ['S', 'M', 'L'] };
  loss.configuration.table = table;
  const links = [size, dry].map(({ id }) => ({ parent: id, child: 'loss' }));
  // The order of the links sets the order of the columns: "dry" comes last and changes fastest, so
  // a column is the index of size × 2 + the index of dry. "loss" has to stay the last node, since
  // tableNow finds it by that place.
  model.networks[0] = { id: 'weather', name: 'Weather', nodes: [size, dry, loss], links };
  const store = storeWith(model);
  const tableNow = () => store.getState().model.networks[0].nodes.at(-1)!.configuration.table!;
  // The log has no entry for the network until an edit counts for the results, hence the empty
  // list.
  const texts = () => store.getState().modLog.weather?.map(({ text }) => text) ?? [];
  return { store, tableNow, texts };
}

test('expressions of partitions stay with their parents’ states', () => {
  const { store, tableNow } = lossStore({ type: 'Expression', expressions: ['Normal(0, 1)'] });
  const { setPartitions, setPartitionExpressions, setPartitionExpression } = store.getState();
  // A single expression held for all combinations, so both states of "dry" start with a copy of
  // it.
  setPartitions('loss', ['dry']);
  expect(tableNow().expressions).toEqual(['Normal(0, 1)', 'Normal(0, 1)']);
  setPartitionExpressions('loss', ['1', 'Normal(size, 1)']);
  setPartitionExpression('loss', 0, ' 2 ');
  // The second expression names the parent that comes in, so only its first state takes it over.
  setPartitions('loss', ['size', 'dry']);
  expect(tableNow().expressions).toEqual([
    'Arithmetic(2)',
    'Normal(size, 1)',
    'Arithmetic(2)',
    '',
    'Arithmetic(2)',
    '',
  ]);
  // Places 0, 2 and 4, the first state of "dry" for each size, hold Arithmetic(2), and that is
  // what the three sizes get. The expression that names "size" is gone from the table.
  setPartitions('loss', ['size']);
  expect(tableNow().expressions).toEqual(Array(3).fill('Arithmetic(2)'));

  // With no parent left the table becomes a single expression, and the partitions go to
  // partitionStash, from which the restore below takes them.
  setPartitions('loss', []);
  expect(tableNow()).toMatchObject({
    type: 'Expression',
    expressions: ['Arithmetic(2)'],
    mode: 'expression',
  });
  expect(tableNow()).not.toHaveProperty('partitions');
  store.getState().restorePartitionStash('loss');
  expect(tableNow()).toMatchObject({ type: 'Partitioned', partitions: ['size'], mode: 'partitioned' });
  expect(tableNow()).not.toHaveProperty('partitionStash');
});

test('what was different for the states of a parent that went is left open', () => {
  // In pairs by size these are 1 and 2, 3 and 4, 5 and 5. Without "dry" only the last pair agrees,
  // so L keeps 5 while S and M are left open; the 7 then fills M at index 1.
  const expressions = ['1', '2', '3', '4', '5', '5'];
  const { store, tableNow } = lossStore({ type: 'Partitioned', partitions: ['size', 'dry'], expressions });
  store.getState().deleteNodes(['dry']);
  // An expression that is written then stands at the states that the editor shows.
  store.getState().setPartitionExpression('loss', 1, '7');
  expect(tableNow()).toMatchObject({
    partitions: ['size'],
    expressions: ['', 'Arithmetic(7)', 'Arithmetic(5)'],
  });
  // Now the three expressions that remain differ among themselves, so the single one is empty and
  // the old ones are kept in the stash.
  store.getState().deleteNodes(['size']);
  store.getState().setPartitions('loss', []);
  expect(tableNow()).toMatchObject({ type: 'Expression', expressions: [''] });
  expect(tableNow().partitionStash?.expressions).toContain('Arithmetic(7)');
});

test('what was different for the states of a parent that has others now is left open, and waits for them', () => {
  const expressions = ['1', '2', '3'];
  const { store, tableNow } = lossStore({ type: 'Partitioned', partitions: ['size'], expressions });
  store.getState().changeNodeType('size', 'Boolean');
  // Changing the parent's type leaves the table alone: three expressions stand beside two states
  // until setPartitions matches them again.
  expect(tableNow().expressions).toEqual(expressions);
  store.getState().setPartitions('loss', ['size']);
  expect(tableNow()).toMatchObject({ expressions: ['', ''], partitionStash: { expressions } });
});

test('where all is left open, the expressions before tell that the table was written', () => {
  const expressions = ['1', '2', '3', '4', '5', '6'];
  const { store, tableNow } = lossStore({ type: 'Partitioned', partitions: ['size', 'dry'], expressions });
  store.getState().deleteNodes(['dry']);
  store.getState().setPartitions('loss', ['size']);
  expect(tableNow()).toMatchObject({ expressions: ['', '', ''], partitionStash: { expressions } });
  // A second call finds only empty expressions. It must pass on the stash that is already there,
  // or the blanks would replace the six expressions.
  store.getState().setPartitions('loss', ['size']);
  expect(tableNow().partitionStash?.expressions).toEqual(expressions);
});

test.each<[string, (store: ReturnType<typeof lossStore>['store']) => void]>([
  ['setNodeExpression', (store) => store.getState().setNodeExpression('loss', ['1'])],
  ['setTableType', (store) => store.getState().setTableType('loss', 'Expression')],
  ['setBooleanNpt', (store) => store.getState().setBooleanNpt('loss', { fn: 'and', parentIds: ['dry'] })],
  [
    'setAsymmetricNpt',
    (store) => {
      const fragments = [{ id: 'f', name: 'F', probs: [0.5, 0.5] }];
      store.getState().setAsymmetricNpt('loss', { fragments, rules: [], defaultFragmentId: 'f' });
    },
  ],
  [
    'setDecisionRules',
    (store) =>
      store
        .getState()
        .setDecisionRules('loss', { rules: [], otherwise: { kind: 'dist', probs: [0.5, 0.5] } }),
  ],
])('a grid typed by hand comes back after %s', (_, change) => {
  const { store, tableNow } = lossStore({ type: 'Manual', probabilities: GRID, cellRefs: { '0,0': 'p' } });
  change(store);
  expect(tableNow().probabilities).not.toEqual(GRID);
  // The second change starts from a table that the form itself wrote. The stash has to hold the
  // typed grid still, not the one that came from the form.
  change(store);
  store.getState().restoreManualStash('loss');
  // The constant's cellRefs come back too, since the restore spreads the kept grid after
  // WITHOUT_NOTES.
  expect(tableNow()).toMatchObject({
    type: 'Manual',
    probabilities: GRID,
    cellRefs: { '0,0': 'p' },
    mode: 'manual',
  });
  expect(tableNow()).not.toHaveProperty('manualStash');
});

test('only another table clears results; a form that shows the same one does not', () => {
  const { store, tableNow, texts } = lossStore({ type: 'Expression', expressions: ['Arithmetic(1)'] });
  const { setTableMode, setBooleanNpt, setTableType, applyGeneratedManualNpt } = store.getState();
  applyGeneratedManualNpt('loss', GRID);
  expect(tableNow()).toMatchObject({ type: 'Manual', probabilities: GRID, exprGenerated: true });
  setTableType('loss', 'Expression');
  expect(tableNow()).not.toHaveProperty('probabilities');
  setTableMode('loss', 'rules');
  const { past } = store.getState();
  setTableMode('loss', 'rules');
  // The mode is the same already, so the change gives nothing and edit returns before any update:
  // past is the very same array.
  expect(store.getState().past).toBe(past);
  // Every edit hands over a text, but so far the table has kept its meaning, and none of them is
  // logged.
  expect(texts()).toEqual([]);

  setBooleanNpt('loss', { fn: 'and', parentIds: ['dry'] });
  expect(tableNow()).toMatchObject({
    type: 'Expression',
    expressions: ['Comparative(if(and(dry), "Yes", "No"))'],
    authored: ['boolean'],
  });
  // Dropping the record also takes the form out of authored, which was its only entry. The
  // expression that the function wrote stays.
  setTableMode('loss', 'boolean', { dropSpec: true });
  expect(tableNow()).not.toHaveProperty('boolean');
  expect(tableNow()).not.toHaveProperty('authored');
  // Writing the expression that is already there changes no meaning, so the function's text
  // remains the only one in the log.
  store.getState().setNodeExpression('loss', [tableNow().expressions![0]]);
  expect(texts()).toEqual(['NPT edited: loss']);
});

test('a child of a simulated node has no grid', () => {
  const { store, tableNow } = lossStore({ type: 'Expression', expressions: ['Arithmetic(1)'] });
  // Index 1 is "dry", a parent of "loss". It is changed in place, so no action has yet fitted the
  // child's table to it.
  store.getState().model.networks[0].nodes[1].configuration = { type: 'ContinuousInterval', simulated: true };
  store.getState().setTableType('loss', 'Manual');
  // The change itself gives a Manual grid; conformChildTables, which settles it, makes it an
  // expression again. The table given above has no mode, so the mode here shows that it was
  // written.
  expect(tableNow()).toMatchObject({
    type: 'Expression',
    expressions: ['Arithmetic(1)'],
    mode: 'expression',
  });
});

test('a grid that rules write in place of a computed one counts for the results', () => {
  const { store, tableNow, texts } = lossStore({ type: 'Expression', expressions: ['Arithmetic(1)'] });
  // This only shows the expression's grid and logs nothing; both texts below come from the loop.
  store.getState().applyGeneratedManualNpt('loss', GRID);
  for (const probs of [
    [0.5, 0.5],
    [0.1, 0.9],
  ]) {
    const fragments = [{ id: 'f', name: 'F', probs }];
    store.getState().setAsymmetricNpt('loss', { fragments, rules: [], defaultFragmentId: 'f' });
  }
  expect(texts()).toEqual(['NPT edited: loss', 'NPT edited: loss']);

  store.getState().setBooleanNpt('loss', { fn: 'or', parentIds: ['dry'] });
  // Leaving the function turns its expression into the grid that it gives. An "or" of one parent
  // repeats that parent's state, so the columns alternate with "dry".
  store.getState().setBooleanNpt('loss', null);
  expect(tableNow()).toMatchObject({
    type: 'Manual',
    probabilities: [
      [1, 0, 1, 0, 1, 0],
      [0, 1, 0, 1, 0, 1],
    ],
  });
});

test('what is typed into one text is one step, and every other edit is its own', () => {
  const { store, tableNow } = lossStore();
  const steps = () => store.getState().past.length;
  const write = (name: string, count = 1) => {
    const fragments = Array.from({ length: count }, (_, i) => ({ id: `f${i}`, name, probs: [1, 0] }));
    store.getState().setAsymmetricNpt('loss', { fragments, rules: [], defaultFragmentId: 'f0' });
  };
  for (const name of ['', 'D', 'Dr', 'Dry']) write(name);
  // The first write brings in the record and is a step of its own; the three after it change just
  // the fragment's name and merge into one.
  expect(steps()).toBe(2);
  write('Dry', 2);
  write('Dry', 3);
  // Another fragment is more than a change of one text, so these two writes don't merge.
  expect(steps()).toBe(4);

  store.getState().setPartitions('loss', ['dry'], 'Normal(0, 1)');
  for (const [i, text] of ['1', '12', '123'].entries())
    store.getState().setPartitionExpression('loss', i < 2 ? 0 : 1, text);
  // From 4: one step for the partitions, one for "1" and "12" at index 0, and one for "123" at
  // index 1, because the merge key holds the place of the text.
  expect(steps()).toBe(7);
  store.getState().undo();
  // The undo takes back index 1 alone, and both letters at index 0 stay.
  expect(tableNow().expressions).toEqual(['Arithmetic(12)', 'Normal(0, 1)']);
});
