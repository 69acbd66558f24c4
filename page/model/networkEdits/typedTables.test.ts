/*
 * Checks what becomes of a node's table when the network around it is edited: numbers follow their
 * states, parents or ranges where they can, and a notice tells the user where they cannot. Each
 * test builds a fresh store with delayStore, applies edits through the store's actions, then
 * compares the resulting table and often the titles of the notices. Later tests take a table
 * through a detour, such as a cut and paste, another type or a temporary link, and expect it back.
 * Notices live outside the store, so they have to be cleared between tests.
 */
import { expect, test } from 'vitest';
import type { Node } from '../../../common/document/documentTypes';
import type { NodeTable } from '../../../common/document/tableTypes';
import { dismissAllNotes, shownNotes } from '../notices/notifications';
import type { ModelStore } from '../store/storeActions';
import { storeWith } from '../store/testing/storeFixture';
import { childNetwork, nodeIn, nodeOf } from '../tables/testing/tableTestNetwork';

/**
 * One row per state of "delay" and one column per combination of parent states, with the last
 * parent fastest: Mon/Dry, Mon/Wet, Fri/Dry, Fri/Wet. Each column sums to 1. Most expected grids
 * below are rearrangements of these four columns.
 */
const DELAY = [
  [0.1, 0.2, 0.1, 0.4],
  [0.9, 0.8, 0.9, 0.6],
];

/** "delay" has the parents "weekday" and "rain"; "wind" and the simulated "load" are free. */
function delayStore(table: NodeTable = { type: 'Manual', probabilities: DELAY }, states = ['No', 'Yes']) {
  // It has neither states nor a table, so as a parent it offers no states to multiply columns by.
  const load: Node = {
    id: 'load',
    name: 'load',
    configuration: { type: 'ContinuousInterval', simulated: true },
  };
  const nodes = [
    nodeOf('weekday', 'Labelled', ['Mon', 'Fri'], { type: 'Manual', probabilities: [[0.2], [0.8]] }),
    nodeOf('rain', 'Labelled', ['Dry', 'Wet'], { type: 'Manual', probabilities: [[0.3], [0.7]] }),
    nodeOf('wind', 'Boolean', ['False', 'True'], { type: 'Manual', probabilities: [[0.5], [0.5]] }),
    load,
    nodeOf('delay', 'Labelled', states, table),
  ];
  const network = childNetwork(nodes, ['weekday', 'rain']);
  const store = storeWith({ networks: [network], dataSets: [{ id: 'c', observations: [], results: [] }] });
  // The table is looked up in the current state at each call, so a call after an edit sees the new
  // table. A table held from before an edit has to be kept in a variable.
  const tableOf = (id: string) => nodeIn(store.getState().model.networks[0], id).configuration.table!;
  dismissAllNotes();
  return { store, tableOf, act: () => store.getState(), told: () => shownNotes().map(({ title }) => title) };
}

// Each row gives an edit, the grids expected after it by node id, and the titles of the notices. A
// new parent state brings even columns that wait for numbers, while a new state of the node itself
// gets 0, since the old numbers already fill each column. A new parent goes last, so every column
// is doubled in place.
test.each<[string, (store: ModelStore) => void, Record<string, number[][]>, string[]]>([
  [
    'another state of a parent',
    (store) => store.setNodeStates('rain', ['Dry', 'Snow', 'Wet']),
    {
      rain: [[0.3], [0], [0.7]],
      delay: [
        [0.1, 0.5, 0.2, 0.1, 0.5, 0.4],
        [0.9, 0.5, 0.8, 0.9, 0.5, 0.6],
      ],
    },
    ['“delay” waits for numbers'],
  ],
  [
    'another state of the node, and a new name for an old one',
    (store) => {
      // The first call adds a state and the second renames "No" in the same position, so the
      // numbers must survive both a longer list and a changed name.
      store.setNodeStates('delay', ['No', 'Yes', 'Unknown']);
      store.setNodeStates('delay', ['None', 'Yes', 'Unknown']);
    },
    { delay: [...DELAY, [0, 0, 0, 0]] },
    [],
  ],
  [
    'a parent without one of its states',
    (store) => store.setNodeStates('weekday', ['Fri']),
    {
      weekday: [[1]],
      delay: [
        [0.1, 0.4],
        [0.9, 0.6],
      ],
    },
    [],
  ],
  [
    'another parent',
    (store) => store.addLink('wind', 'delay'),
    {
      delay: [
        [0.1, 0.1, 0.2, 0.2, 0.1, 0.1, 0.4, 0.4],
        [0.9, 0.9, 0.8, 0.8, 0.9, 0.9, 0.6, 0.6],
      ],
    },
    [],
  ],
])('typed numbers survive %s', (_what, edit, grids, waiting) => {
  const { act, tableOf, told } = delayStore();
  edit(act());
  for (const [id, grid] of Object.entries(grids)) expect(tableOf(id).probabilities, id).toEqual(grid);
  expect(told()).toEqual(waiting);
  // Undo has to withdraw the notice too, not just the edit that caused it.
  act().undo();
  expect(told()).toEqual([]);
});

test('what a removed state had goes to the others in proportion, around the constants', () => {
  const { act, tableOf } = delayStore(
    {
      type: 'Manual',
      probabilities: [
        [0.2, 0.1, 0, 0.25],
        [0.3, 0.1, 0, 0.25],
        [0.5, 0.8, 1, 0.5],
      ],
      cellRefs: { '0,1': 'k' },
    },
    ['Low', 'Mid', 'High'],
  );
  act().setNodeStates('delay', ['Low', 'Mid']);
  const { probabilities, cellRefs, manualStash } = tableOf('delay');
  // Column 0 keeps 0.2 and 0.3, which are scaled by 1 / 0.5 to 0.4 and 0.6. In column 1 the cell
  // tied to the constant stays at 0.1, so "Mid" takes all the remaining 0.9. Column 2 has nothing
  // left to scale and becomes even.
  expect(probabilities).toEqual([
    [0.4, 0.1, 0.5, 0.5],
    [0.6, expect.closeTo(0.9), 0.5, 0.5],
  ]);
  expect(cellRefs).toEqual({ '0,1': 'k' });
  // In the third column everything went with the state.
  expect(manualStash?.states).toEqual(['Low', 'Mid', 'High']);
});

test('ranges of numbers are joined and cut with their shares', () => {
  const { act, tableOf } = delayStore(undefined, ['No', 'Yes']);
  act().changeNodeType('wind', 'ContinuousInterval');
  const shares = () => tableOf('wind').probabilities!.map(([share]) => share);
  act().setNodeStates('wind', ['0 - 10', '10 - 20', '20 - 30']);
  act().pasteNpt('wind', 0, 0, [[0.2], [0.3], [0.5]]);
  act().setNodeStates('wind', ['0 - 20', '20 - 30']);
  expect(shares()).toEqual([0.5, 0.5]);
  // A range is cut as if its share were spread evenly over its width: 0 - 20 holds 0.5, so 0 - 5
  // gets 0.5 * 5 / 20 = 0.125 and 5 - 20 gets the other 0.375.
  act().setNodeStates('wind', ['0 - 5', '5 - 20', '20 - 30']);
  expect(shares()).toEqual([0.125, 0.375, 0.5]);
});

test('another list of ranges has what was typed for the same numbers, and says so', () => {
  const { act, tableOf, told } = delayStore(undefined, ['No', 'Yes']);
  const shares = () => tableOf('wind').probabilities!.map(([share]) => share);
  act().changeNodeType('wind', 'ContinuousInterval');
  act().setNodeStates('wind', ['0 - 10', '10 - 20', '20 - 30']);
  act().pasteNpt('wind', 0, 0, [[0.3], [0.5], [0.2]]);
  // With typedOver the shares stay in their positions although a bound moved. Dividing by width
  // would have given the first range 0.3 + 0.5 * 2 / 10 = 0.4.
  act().setNodeStates('wind', ['0 - 12', '12 - 20', '20 - 30'], undefined, { typedOver: true });
  expect([shares(), told()]).toEqual([[0.3, 0.5, 0.2], []]);
  // Without the option the numbers decide: all of 0 - 30 lies within 0 - 100, so that range takes
  // the whole share and the other two get 0.
  act().setNodeStates('wind', ['0 - 100', '100 - 200', '200 - 300']);
  expect([shares(), told()]).toEqual([[1, 0, 0], ['“wind” has other ranges']]);
});

test('the only state that stays in another list does not become certain', () => {
  const { act, tableOf, told } = delayStore();
  act().setNodeStates('delay', ['Low', 'Medium', 'High']);
  act().pasteNpt('delay', 0, 0, [Array(4).fill(0.5), Array(4).fill(0.2), Array(4).fill(0.3)]);
  // Clears whatever the preparation told, so that the last expectation sees the notice of the
  // final edit alone.
  dismissAllNotes();
  // "Medium" is the one name in both lists. Scaling its 0.2 up to fill the column would make it 1,
  // so the columns become even instead, and all four are listed as unfilled.
  act().setNodeStates('delay', ['Small', 'Medium', 'Large']);
  expect(tableOf('delay').probabilities).toEqual(Array(3).fill(Array(4).fill(1 / 3)));
  expect(tableOf('delay').unfilled).toEqual([0, 1, 2, 3]);
  expect(told()).toEqual(['The typed table of “delay” no longer fits']);
});

test('shares in rules follow another list of ranges by their numbers', () => {
  const { act, tableOf } = delayStore();
  act().changeNodeType('delay', 'ContinuousInterval');
  act().setNodeStates('delay', ['0 - 10', '10 - 30']);
  const fragments = [{ id: 'f', name: 'Usual', probs: [0.4, 0.6] }];
  act().setAsymmetricNpt('delay', { fragments, rules: [], defaultFragmentId: 'f' });
  // The new bounds cut both old ranges. 0 - 5 gets half of 0.4, 5 - 15 gets the other 0.2 plus 0.6
  // * 5 / 20 = 0.15, and 15 - 30 gets 0.6 * 15 / 20 = 0.45. The fragment and the grid must agree
  // on this.
  act().setNodeStates('delay', ['0 - 5', '5 - 15', '15 - 30']);
  const { asymmetric, probabilities } = tableOf('delay');
  const shares = [0.2, 0.35, 0.45].map((share) => expect.closeTo(share));
  expect([asymmetric!.fragments[0].probs, probabilities!.map(([share]) => share)]).toEqual([shares, shares]);
});

test('an accepted law goes on for a new grade at the end, and one that comes between is told', () => {
  const law = 'TNormal(0.7, 0.05, 0, 1)';
  // The compiled text is the same string as the node's expression, which ties the expression to
  // the elicitation.
  const elicitation = { compiled: law, parents: [], answers: [] } as unknown as NodeTable['elicitation'];
  const { store, act, told } = delayStore();
  const grade = nodeOf('grade', 'Ranked', ['Low', 'High'], {
    ...{ type: 'Expression', expressions: [law], elicitation },
  });
  const [network] = store.getState().model.networks;
  // The node is put straight into the state, so it arrives with its elicitation in place and no
  // editing action has touched it.
  store.setState({ model: { ...act().model, networks: [{ ...network, nodes: [...network.nodes, grade] }] } });
  act().setNodeStates('grade', ['Low', 'High', 'Top']);
  expect(told()).toEqual([]);
  act().setNodeStates('grade', ['Low', 'Top', 'High']);
  expect(told()).toEqual(['“grade” has its states in another order']);
});

test('even numbers that somebody typed are typed numbers', () => {
  const { act, tableOf } = delayStore();
  // This writes the value the cell already has. The act of typing is what counts: the later third
  // state gets 0, whereas an untouched even grid would be shared out again as thirds.
  act().setNptProbability('wind', 0, 0, 0.5);
  act().changeNodeType('wind', 'Labelled');
  act().changeNodeType('wind', 'Boolean');
  act().changeNodeType('rain', 'Labelled');
  act().setNodeStates('wind', ['False', 'True', 'Edge']);
  expect(tableOf('wind').probabilities).toEqual([[0.5], [0.5], [0]]);
});

test('an even grid that nobody filled stays even over other states', () => {
  const { act, tableOf } = delayStore(undefined, ['No', 'Yes']);
  const shares = () => tableOf('wind').probabilities!.map(([share]) => share);
  act().setNodeStates('wind', ['No', 'Yes', 'Maybe']);
  expect(shares()).toEqual([1 / 3, 1 / 3, 1 / 3]);
  act().changeNodeType('wind', 'ContinuousInterval');
  // The outer ranges have no finite width to divide a share by. An even grid needs none, because
  // its evenness is carried over and not its numbers: four ranges get 0.25 each, and five get 0.2.
  act().setNodeStates('wind', ['-Infinity - -1', '-1 - 1', '1 - Infinity']);
  act().setNodeStates('wind', ['0 - 20', '20 - 40', '40 - 60', '60 - 80']);
  expect(shares()).toEqual([0.25, 0.25, 0.25, 0.25]);
  act().setNodeStates('wind', ['0 - 20', '20 - 40', '40 - 60', '60 - 80', '80 - Infinity']);
  expect(shares()).toEqual([0.2, 0.2, 0.2, 0.2, 0.2]);
});

test('a parent that goes leaves the columns where it made no difference, and the grid comes back with it', () => {
  const { act, tableOf, told } = delayStore();
  // The columns for Mon and Fri are compared under each state of "rain". Dry has 0.1 in both and
  // keeps it; Wet has 0.2 and 0.4, so it falls back to 0.5.
  act().deleteLink('weekday', 'delay');
  expect(tableOf('delay').probabilities).toEqual([
    [0.1, 0.5],
    [0.9, 0.5],
  ]);
  expect(told()).toEqual(['The typed table of “delay” no longer fits']);
  // Renaming a state and the node while the link is gone must not cut the tie to the kept grid.
  act().setNodeStates('weekday', ['Monday', 'Fri']);
  act().changeNodeId('weekday', 'day');
  // Now behind the other parent.
  act().addLink('day', 'delay');
  // The parents are now "rain", then "day", so the columns read Dry/Monday, Dry/Fri, Wet/Monday,
  // Wet/Fri. Comparing the whole table also shows that no stash or unfilled mark is left on it.
  expect(tableOf('delay')).toEqual({
    type: 'Manual',
    probabilities: [
      [0.1, 0.1, 0.2, 0.4],
      [0.9, 0.9, 0.8, 0.6],
    ],
  });
});

test('a parent of another type leaves nothing of the grid, which waits for its states', () => {
  const { act, tableOf, told } = delayStore();
  act().changeNodeType('rain', 'Ranked');
  // Six columns are two weekdays times the three states that "rain" begins with as Ranked.
  expect(tableOf('delay').probabilities).toEqual([Array(6).fill(0.5), Array(6).fill(0.5)]);
  expect(told()).toEqual(['“rain” begins anew as Ranked']);
  expect(shownNotes()[0].body).toContain('The typed tables of “rain”, “delay” no longer fit.');
  act().setNodeStates('rain', ['Dry', 'Wet']);
  expect(tableOf('delay').probabilities).toEqual(DELAY);
});

test('a kept grid is offered for its own parents and states alone, and never in place of what was typed since', () => {
  const { act, tableOf } = delayStore();
  act().deleteLink('weekday', 'delay');
  // Typing into the reduced grid is what later stops the kept one from returning by itself.
  act().setNptProbability('delay', 0, 1, 0.3);
  act().addLink('wind', 'delay');
  const typed = tableOf('delay').probabilities;
  act().restoreManualStash('delay');
  // Comparing by identity shows that the refused restore left the very same array. The kept grid
  // belongs to "weekday" and "rain", while the parents are now "rain" and "wind".
  expect(tableOf('delay').probabilities).toBe(typed);
  act().deleteLink('wind', 'delay');
  act().addLink('weekday', 'delay');
  // The link brings back the right parents, yet the typed 0.3 stays and is repeated for both
  // weekdays. The kept grid, with its columns in the new parent order, returns only on the
  // explicit restore below.
  expect(tableOf('delay').probabilities![0]).toEqual([0.1, 0.1, 0.3, 0.3]);
  act().restoreManualStash('delay');
  expect(tableOf('delay').probabilities![0]).toEqual([0.1, 0.1, 0.2, 0.4]);
});

// The parent returns to its first place in each case. A state added meanwhile joins the restored
// grid as a row of zeros. A typed number wins over the old grid, so the reduced columns are
// repeated per weekday; its column keeps 0.5 in the other row, since typing one cell does not
// rescale the rest.
test.each<[string, (store: ModelStore) => void, Partial<NodeTable>]>([
  [
    'another state',
    (store) => store.setNodeStates('delay', ['No', 'Yes', 'Unknown']),
    { probabilities: [...DELAY, [0, 0, 0, 0]] },
  ],
  [
    'a typed number',
    (store) => store.setNptProbability('delay', 0, 1, 0.3),
    {
      probabilities: [
        [0.1, 0.3, 0.1, 0.3],
        [0.9, 0.5, 0.9, 0.5],
      ],
    },
  ],
  [
    'an expression',
    (store) => store.setNodeExpression('delay', ['Comparative("No")']),
    { type: 'Expression', expressions: ['Comparative("No")'] },
  ],
])('a parent that was cut comes back to a child that got %s meanwhile', (_what, edit, table) => {
  const { act, tableOf } = delayStore();
  act().cutNodes(['weekday']);
  edit(act());
  act().pasteNodes();
  expect(tableOf('delay')).toMatchObject(table);
});

test.each<[string, (store: ModelStore) => void, number[][], string[]]>([
  [
    'a parent has its states in another order',
    (store) => store.setNodeStates('weekday', ['Fri', 'Mon']),
    [
      [0.1, 0.4, 0.1, 0.2],
      [0.9, 0.6, 0.9, 0.8],
    ],
    [],
  ],
  [
    'a parent has gone',
    (store) => store.deleteNodes(['weekday']),
    [
      [0.1, 0.5],
      [0.9, 0.5],
    ],
    ['The typed table of “delay” no longer fits'],
  ],
])('a node is pasted where %s, and its numbers stay with their states', (_what, edit, grid, notices) => {
  const { act, tableOf, told } = delayStore();
  // The cut comes before the edit, so the copy still describes the old parents and the paste has
  // to match it to the new ones. With Fri first, the column pairs swap; without "weekday", the
  // columns merge as they do when its link is deleted.
  act().cutNodes(['delay']);
  edit(act());
  act().pasteNodes();
  expect([tableOf('delay').probabilities, told()]).toEqual([grid, notices]);
});

test('the expressions of a pasted node stay with their partitions', () => {
  const { act, tableOf } = delayStore();
  act().setPartitions('delay', ['weekday']);
  // One expression per state of "weekday", in the order of its states: "No" belongs to Mon and
  // "Yes" to Fri. After the states are swapped, the list has to swap as well.
  act().setPartitionExpressions('delay', ['Comparative("No")', 'Comparative("Yes")']);
  act().cutNodes(['delay']);
  act().setNodeStates('weekday', ['Fri', 'Mon']);
  act().pasteNodes();
  expect(tableOf('delay').expressions).toEqual(['Comparative("Yes")', 'Comparative("No")']);
});

/** The node's table in every form. */
const FORMS: Record<string, (store: ModelStore) => void> = {
  'a typed grid': () => {},
  'a plain grid': (store) =>
    store.pasteNpt(
      'delay',
      0,
      0,
      DELAY.map((row) => row.map(() => 0.5)),
    ),
  // With no rules, the default fragment applies to every column.
  fragments: (store) =>
    store.setAsymmetricNpt('delay', {
      fragments: [{ id: 'f', name: 'F', probs: [0.3, 0.7] }],
      rules: [],
      defaultFragmentId: 'f',
    }),
  'rules with chances': (store) =>
    store.setDecisionRules('delay', { rules: [], otherwise: { kind: 'dist', probs: [0.3, 0.7] } }),
  partitions: (store) => store.setPartitions('delay', ['rain'], 'Comparative("No")'),
  'an expression': (store) => store.setNodeExpression('delay', ['Comparative("No")']),
};

test.each(Object.keys(FORMS))('%s comes back with its states after the node had another type', (form) => {
  const { act, tableOf, told } = delayStore(undefined, ['Late', 'Lost']);
  const statesOf = (id: string) => nodeIn(act().model.networks[0], id).configuration.states;
  FORMS[form](act());
  // The record of former types is left out of the comparison, so only the table's own content has
  // to match.
  const { formerTypes, ...before } = tableOf('delay');
  act().changeNodeType('delay', 'ContinuousInterval');
  expect(told()).toEqual(['“delay” begins anew as Continuous']);
  act().changeNodeType('delay', 'Boolean');
  // While "delay" has another type, its parents are renamed and reordered, and they are put back
  // only after it is Labelled again. The remembered table therefore has to follow changes made
  // both while it is set aside and after its return.
  act().changeNodeId('rain', 'shower');
  act().setNodeStates('weekday', ['Fri', 'Mon']);
  act().changeNodeType('delay', 'Labelled');
  act().changeNodeId('shower', 'rain');
  act().setNodeStates('weekday', ['Mon', 'Fri']);
  expect(tableOf('delay')).toMatchObject(before);
  expect(statesOf('delay')).toEqual(['Late', 'Lost']);

  // The tables below keep what was said of its states.
  act().changeNodeType('rain', 'Ranked');
  act().changeNodeType('rain', 'Labelled');
  expect(tableOf('delay')).toMatchObject(before);
});

test.each(Object.keys(FORMS))('a link drawn and deleted again leaves %s as it was', (form) => {
  // One parent has states and would double the columns, the other has none. Both must leave the
  // table equal to what it was, with no trace of the link.
  for (const parent of ['wind', 'load']) {
    const { act, tableOf } = delayStore();
    FORMS[form](act());
    const before = tableOf('delay');
    act().addLink(parent, 'delay');
    act().deleteLink(parent, 'delay');
    expect(tableOf('delay'), parent).toEqual(before);
  }
});
