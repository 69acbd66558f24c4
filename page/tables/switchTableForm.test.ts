/*
 * Runs switchTableForm against the real model store and checks what survives when a node's table
 * changes form. Each scenario loads a small network with open, edits through store actions,
 * switches with switchTo and reads the result back with now. The generate callback is replaced by
 * a counter that writes no table, so a test can tell a restored grid from one that had to be
 * calculated.
 */
import { beforeEach, expect, test } from 'vitest';
import type { NodeTable, TableForm } from '../../common/document/tableTypes';
import { useModelStore } from '../model/store/modelStore';
import { classifyTableForm } from '../model/tables/tableForm';
import { childNetwork, nodeOf } from '../model/tables/testing/tableTestNetwork';
import { booleanFunctionOf } from './forms/booleanFunctionEdits';
import { switchTableForm } from './switchTableForm';

/**
 * One row for each state of the child and one column for each combination of the parents' states;
 * each column adds up to 1. The uneven numbers make it recognisable as typed.
 */
const TYPED = [
  [0.1, 0.2, 0.3, 0.4],
  [0.9, 0.8, 0.7, 0.6],
];
/**
 * Being const, its parent list is read-only, so the tests spread it into a fresh array for the
 * store.
 */
const GATE = { fn: 'and', parentIds: ['a', 'b'] } as const;

let generated = 0;

beforeEach(() => {
  generated = 0;
});

/** A yes/no node with two yes/no parents. */
function open(table: NodeTable) {
  const states = ['False', 'True'];
  // The child has to stay third, because now picks it by that position.
  const network = childNetwork([
    nodeOf('a', 'Boolean', states),
    nodeOf('b', 'Boolean', states),
    nodeOf('child', 'Boolean', states, table),
  ]);
  const model = { networks: [network], dataSets: [] };
  // Clears the dialog too, so that a question left from an earlier scenario cannot be mistaken for
  // a new one.
  useModelStore.setState({ model, activeNetworkId: network.id, appDialog: null });
}

/**
 * Reads the store afresh at each call; a node kept from before an edit would show the old table.
 */
const now = () => {
  const [network] = useModelStore.getState().model.networks;
  const node = network.nodes[2];
  return { node, info: classifyTableForm(network, node), table: node.configuration.table! };
};

/** Switches as a click does, and answers the question that may come. */
async function switchTo(form: TableForm, answer?: boolean) {
  const { node, info } = now();
  // Not awaited yet: when a question comes up, the switch waits for its answer, and awaiting here
  // would hang.
  const done = switchTableForm(form, { node, info, networkId: 'net', generate: () => generated++ });
  // Works both ways: a call with an answer requires a question, and a call without one requires
  // that none is asked. The dialog must already be in the store when the call returns.
  expect(!!useModelStore.getState().appDialog).toBe(answer !== undefined);
  if (answer !== undefined) useModelStore.getState().closeAppDialog(answer);
  await done;
  return now().table;
}

test('a grid from a file comes back after any other form took its place', async () => {
  const { setNodeExpression, setPartitions, setBooleanNpt, setDecisionRules, setAsymmetricNpt } =
    useModelStore.getState();
  const fragments = [{ id: 'f1', name: 'Calm', probs: [1, 0] }];
  // The flag marks edits that write probabilities of their own into the grid. The same form can do
  // either: rules ending in a state do not, rules ending in a distribution do.
  const edits: [TableForm, () => void, writesGrid?: boolean][] = [
    ['expression', () => setNodeExpression('child', ['Comparative("True")'])],
    ['partitioned', () => setPartitions('child', ['a'], 'Comparative("True")')],
    ['boolean', () => setBooleanNpt('child', { ...GATE, parentIds: [...GATE.parentIds] })],
    ['rules', () => setDecisionRules('child', { rules: [], otherwise: { kind: 'state', state: 'True' } })],
    [
      'rules',
      () => setDecisionRules('child', { rules: [], otherwise: { kind: 'dist', probs: [0.5, 0.5] } }),
      true,
    ],
    ['asymmetric', () => setAsymmetricNpt('child', { fragments, rules: [], defaultFragmentId: 'f1' }), true],
  ];
  // Each form starts from the typed grid again, so one round cannot lean on what another has
  // stashed.
  for (const [form, edit, writesGrid] of edits) {
    open({ type: 'Manual', probabilities: TYPED });
    await switchTo(form);
    expect(now().info.form).toBe(form);
    edit();
    const { probabilities } = now().table;
    // Makes sure that the edit really displaced the typed grid; otherwise its return would prove
    // nothing.
    expect(probabilities).not.toEqual(TYPED);
    // What rules have written is there to be finished by hand.
    const expected = writesGrid ? probabilities : TYPED;
    expect(await switchTo('manual')).toMatchObject({ type: 'Manual', probabilities: expected });
    // Where the written grid stays in place, the typed one is still in the stash and comes back on
    // request.
    if (writesGrid) useModelStore.getState().restoreManualStash('child');
    expect(now().table.probabilities).toEqual(TYPED);
  }
  // Every grid came from the stash, so nothing had to be calculated.
  expect(generated).toBe(0);
});

test('a grid that nobody typed, or that fits no more, never takes the place of an expression', async () => {
  // Equal shares in every cell are what counts here as a grid that nobody typed.
  const alike = [Array(4).fill(0.5), Array(4).fill(0.5)];
  open({ type: 'Manual', probabilities: alike });
  useModelStore.getState().setBooleanNpt('child', { fn: 'or', parentIds: ['a', 'b'] });
  await switchTo('manual');
  // As older files keep it.
  const expression: NodeTable = { type: 'Expression', expressions: ['Comparative("True")'] };
  open({ ...expression, manualStash: { probabilities: alike } });
  await switchTo('manual');
  open({ ...expression, manualStash: { probabilities: TYPED } });
  // Without parent b the child has two columns instead of four, so the stashed grid no longer
  // fits.
  useModelStore.getState().deleteLink('b', 'child');
  expect((await switchTo('manual')).type).toBe('Expression');
  // One call for each of the three switches to manual: no stash was used.
  expect(generated).toBe(3);
});

test('a function changes nothing that is calculated until a parent is chosen, and when the last one is taken out', async () => {
  // Runs with a typed grid and with an even one, as the two are treated differently elsewhere.
  for (const probabilities of [TYPED, [Array(4).fill(0.5), Array(4).fill(0.5)]]) {
    open({ type: 'Manual', probabilities });
    await switchTo('boolean');
    const { setBooleanNpt } = useModelStore.getState();
    for (const fn of ['or', 'nor', 'noisyor', 'and'] as const) {
      setBooleanNpt('child', { fn, parentIds: [] });
      // The chosen function is only noted beside the grid, which stays Manual with the same
      // numbers.
      expect(now().table).toMatchObject({ type: 'Manual', probabilities, boolean: { fn, parentIds: [] } });
      expect(now().info.form).toBe('boolean');
    }
    // With a first parent the function takes effect and the table becomes an expression.
    setBooleanNpt('child', { fn: 'and', parentIds: ['a'] });
    const { expressions } = now().table;
    setBooleanNpt('child', { fn: 'or', parentIds: [] });
    // Taking the last parent out leaves that expression as it was, while the newly chosen function
    // is still remembered.
    expect(now().table).toMatchObject({ type: 'Expression', expressions });
    expect(booleanFunctionOf(useModelStore.getState().model.networks[0], now().node)).toMatchObject({
      fn: 'or',
      parentIds: [],
    });
  }
});

test('partitions and a function come back as they were left', async () => {
  open({ type: 'Expression', expressions: ['Comparative("True")'] });
  const { setPartitions, setBooleanNpt } = useModelStore.getState();
  setPartitions('child', ['a']);
  // Gives the second partition an expression of its own, so a return to default partitions would
  // be noticed.
  useModelStore.getState().setPartitionExpression('child', 1, 'Comparative("False")');
  const { partitions, expressions } = now().table;
  expect((await switchTo('expression')).expressions).toEqual(['Comparative("True")']);
  expect(await switchTo('partitioned')).toMatchObject({ partitions, expressions });

  // Replaces the partitions by a function, so that both forms now have something to come back to.
  setBooleanNpt('child', { ...GATE, parentIds: [...GATE.parentIds] });
  const gate = now().table.expressions;
  await switchTo('partitioned');
  expect(await switchTo('boolean')).toMatchObject({ type: 'Expression', expressions: gate });
  await switchTo('expression');
  expect(await switchTo('boolean')).toMatchObject({ type: 'Expression', expressions: gate });
  // Another expression is no longer what the function's record says.
  await switchTo('expression');
  useModelStore.getState().setNodeExpression('child', ['Comparative("False")']);
  expect(await switchTo('boolean')).not.toHaveProperty('boolean');
});

test('edits by hand are only overwritten when the user says so', async () => {
  open({ type: 'Expression', expressions: ['Comparative("True")'] });
  await switchTo('manual');
  expect(generated).toBe(1);
  // Plays the part of the calculation by storing a grid marked as generated; leaving it asks no
  // question.
  useModelStore.getState().applyGeneratedManualNpt('child', TYPED);
  expect(await switchTo('expression')).toMatchObject({ type: 'Expression' });

  useModelStore.getState().applyGeneratedManualNpt('child', TYPED);
  // One cell changed by hand is enough for the question to be asked. Answering no keeps the grid,
  // answering yes lets the expression return.
  useModelStore.getState().setNptProbability('child', 0, 0, 0.5);
  expect(await switchTo('expression', false)).toMatchObject({ type: 'Manual' });
  expect(await switchTo('expression', true)).toMatchObject({ type: 'Expression' });

  const fragments = [{ id: 'f1', name: 'Calm', probs: [1, 0] }];
  useModelStore.getState().setAsymmetricNpt('child', { fragments, rules: [], defaultFragmentId: 'f1' });
  await switchTo('manual');
  useModelStore.getState().setNptProbability('child', 0, 0, 0.5);
  // The fragment gives the first state 1. Declining keeps the typed 0.5; agreeing writes the
  // fragment's 1 over it.
  expect((await switchTo('asymmetric', false)).probabilities![0][0]).toBe(0.5);
  expect((await switchTo('asymmetric', true)).probabilities![0][0]).toBe(1);
});
