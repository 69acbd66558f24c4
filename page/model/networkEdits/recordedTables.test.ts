/*
 * Checks that a table made from a recorded form, such as a boolean function, fragments or decision
 * rules, follows edits to its node and parents, and that typed grids, free expressions and
 * partitions follow them in their own way. `floodStore` builds the network, an entry of `RECORDS`
 * fills in the table through the store, and `tableNow` reads the outcome after an edit. One test
 * makes random edits and compares the table with a fresh one from `tableFromRecord`; the others
 * pin down single cases with expected numbers, expressions or problem codes.
 */
import { expect, test } from 'vitest';
import type { Network, NodeType } from '../../../common/document/documentTypes';
import type { ConditionTree, NodeTable } from '../../../common/document/tableTypes';
import { seededRandom } from '../../../common/learning/seededRandom';
import { findModelProblems } from '../../rules/problems/modelProblems';
import type { ModelStore } from '../store/storeActions';
import { storeWith } from '../store/testing/storeFixture';
import { type RecordedForm, tableFromRecord } from '../tables/recordedTables';
import { childNetwork, nodeIn, nodeOf } from '../tables/testing/tableTestNetwork';

/** "flood" has the parents "rain", "wind" and "soil". */
function floodStore(table?: NodeTable, type: NodeType = 'Boolean', states = ['No', 'Yes']) {
  // The parents have 2, 2 and 3 states, so a full grid has 12 columns, in which the last parent,
  // "soil", changes fastest.
  const network = childNetwork([
    nodeOf('rain', 'Boolean', ['No', 'Yes']),
    nodeOf('wind', 'Boolean', ['No', 'Yes']),
    nodeOf('soil', 'Labelled', ['Clay', 'Sand', 'Rock']),
    nodeOf('flood', type, states, table),
  ]);
  const store = storeWith({ networks: [network], dataSets: [{ id: 'c', observations: [], results: [] }] });
  // Reads the store anew on each call; a network held from before an edit would show the old
  // table.
  const networkNow = () => store.getState().model.networks[0];
  return { store, networkNow, tableNow: () => nodeIn(networkNow(), 'flood').configuration.table! };
}

const is = (parentId: string, state: string): ConditionTree => ({ kind: 'discrete', parentId, state });

/** What the user fills in, by form. */
const RECORDS: Record<string, (store: ModelStore) => void> = {
  'a function': (store) => store.setBooleanNpt('flood', { fn: 'or', parentIds: ['rain', 'wind'] }),
  'a function with strengths': (store) => {
    const probs = { rain: '0.9', wind: '0.2' };
    store.setBooleanNpt('flood', { fn: 'noisyor', parentIds: ['rain', 'wind'], probs, leak: '0.05' });
  },
  fragments: (store) =>
    store.setAsymmetricNpt('flood', {
      fragments: [
        { id: 'f1', name: 'Wet', probs: [0.3, 0.7] },
        { id: 'f2', name: 'Dry', probs: [0.9, 0.1] },
      ],
      rules: [{ id: 'r', conditions: [{ parentId: 'soil', state: 'Clay' }], fragmentId: 'f1' }],
      defaultFragmentId: 'f2',
    }),
  'rules that give states': (store) =>
    store.setDecisionRules('flood', {
      rules: [{ id: 'r', condition: is('soil', 'Rock'), outcome: { kind: 'state', state: 'Yes' } }],
      otherwise: { kind: 'state', state: 'No' },
    }),
  'rules that give distributions': (store) =>
    store.setDecisionRules('flood', {
      rules: [{ id: 'r', condition: is('rain', 'Yes'), outcome: { kind: 'dist', probs: [0.45, 0.55] } }],
      otherwise: { kind: 'dist', probs: [0.8, 0.2] },
    }),
};

const PARENTS = ['rain', 'wind', 'soil'];
const EDITS: ((store: ModelStore, pick: <T>(list: readonly T[]) => T, network: Network) => void)[] = [
  (store, pick) => store.deleteLink(pick(PARENTS), 'flood'),
  (store, pick) => {
    const parent = pick(PARENTS);
    if (store.canLink(parent, 'flood')) store.addLink(parent, 'flood');
  },
  (store, pick) => store.reorderParent('flood', pick([0, 1]), pick([-1, 1])),
  (store, pick) =>
    store.changeNodeType(pick(PARENTS), pick<NodeType>(['Boolean', 'Labelled', 'Ranked', 'DiscreteReal'])),
  (store, pick, network) => {
    // Undo may have led to the time when a parent was cut out.
    const id = pick([...PARENTS, 'flood']);
    const states = nodeIn(network, id)?.configuration.states ?? [];
    const renamed = states.map((state) => `${state}'`);
    const edited = pick([[...states].reverse(), [...states, `${states.length}`], states.slice(1), renamed]);
    // A node that is not there counts as having no states. An empty list, as from dropping the
    // only state, is never set.
    if (edited.length) store.setNodeStates(id, edited);
  },
  (store, pick) => {
    store.cutNodes([pick(PARENTS)]);
    store.pasteNodes();
  },
  (store) => {
    // Given enough history, this ends one step back with a step left to redo, so the next edit
    // starts from a restored model.
    store.undo();
    store.undo();
    store.redo();
  },
];

test.each(Object.keys(RECORDS))('any edits of parents and states leave the table of %s true', (record) => {
  for (let seed = 1; seed <= 15; seed++) {
    // Both the edits and their arguments draw on this one generator, so a seed named in a failure
    // repeats the same run.
    const { rnd } = seededRandom(seed);
    const pick = <T>(list: readonly T[]) => list[Math.floor(rnd() * list.length)];
    const { store, networkNow, tableNow } = floodStore();
    RECORDS[record](store.getState());
    // Clears the history, so that undo can't go back to before the record was filled in, when
    // there was nothing to rebuild the table from.
    store.setState({ past: [] });
    for (let step = 0; step < 15; step++) {
      pick(EDITS)(store.getState(), pick, networkNow());
      // Whatever path the edits took, the stored table must agree with one written from its record
      // for the network as it is now. `toMatchObject` lets the stored table hold more than the
      // fresh one.
      const fresh = tableFromRecord(
        networkNow(),
        nodeIn(networkNow(), 'flood'),
        tableNow().mode as RecordedForm,
      );
      expect(tableNow(), `seed ${seed}, step ${step}`).toMatchObject(fresh);
    }
  }
});

// Each expected row is a state of "flood" and each column a combination of parent states. In the
// first case only "rain" is left: its "No" falls to the otherwise part, 0.8 and 0.2, and its "Yes"
// to the rule, 0.45 and 0.55.
test.each<[string, string, (store: ModelStore) => void, number[][]]>([
  [
    'a parent that no rule names is deleted',
    'rules that give distributions',
    (store) => store.deleteNodes(['wind', 'soil']),
    [
      [0.8, 0.45],
      [0.2, 0.55],
    ],
  ],
  [
    'a parent gets another state',
    'fragments',
    (store) => {
      // With "soil" as the only parent, the new "Peat" matches no rule and gets the default
      // fragment, 0.9 and 0.1, while "Clay" takes 0.3 and 0.7 along to the second column.
      store.deleteNodes(['rain', 'wind']);
      store.setNodeStates('soil', ['Peat', 'Clay', 'Sand', 'Rock']);
    },
    [
      [0.9, 0.3, 0.9, 0.9],
      [0.1, 0.7, 0.1, 0.1],
    ],
  ],
  [
    'the node itself gets another state, in front',
    'rules that give distributions',
    (store) => {
      // The recorded distributions know only "No" and "Yes", so the new first row is 0 and the old
      // numbers move down with their states.
      store.deleteNodes(['wind', 'soil']);
      store.setNodeStates('flood', ['Unknown', 'No', 'Yes']);
    },
    [
      [0, 0],
      [0.8, 0.45],
      [0.2, 0.55],
    ],
  ],
  [
    'the parent that its rule names is deleted',
    'fragments',
    (store) => store.deleteNodes(PARENTS),
    [[0.9], [0.1]],
  ],
])('%s', (_what, record, edit, probabilities) => {
  const { store, tableNow } = floodStore();
  RECORDS[record](store.getState());
  edit(store.getState());
  expect(tableNow().probabilities).toEqual(probabilities);
});

test('a function goes on without a parent, and takes it up again when it is back', () => {
  const { store, tableNow } = floodStore();
  RECORDS['a function with strengths'](store.getState());
  // The expression drops "rain" together with its strength, but the record has to keep both, or
  // 0.9 could not return with the link below.
  store.getState().deleteLink('rain', 'flood');
  expect(tableNow().expressions).toEqual(['Comparative(noisyor(wind,0.2,0.05))']);
  store.getState().addLink('rain', 'flood');
  expect(tableNow().expressions).toEqual(['Comparative(noisyor(rain,0.9,wind,0.2,0.05))']);
});

test.each<[string, (store: ModelStore) => void, (store: ModelStore) => void]>([
  ['not linked', (store) => store.deleteLink('rain', 'flood'), (store) => store.addLink('rain', 'flood')],
  ['deleted', (store) => store.deleteNodes(['rain']), (store) => store.undo()],
  [
    'a number',
    (store) => store.changeNodeType('rain', 'DiscreteReal'),
    (store) => store.changeNodeType('rain', 'Boolean'),
  ],
])(
  'a function whose last input is %s any more is an error that names it, and no certain answer',
  (_what, lose, back) => {
    // "rain" is the only input, so losing it leaves each function with none. An empty "and" or
    // "nor" could otherwise pass for a certain answer.
    for (const fn of ['not', 'nor', 'xnor', 'and', 'or', 'noisyor', 'noisyand', 'mfromn'] as const) {
      const { store, tableNow } = floodStore();
      const errors = () =>
        findModelProblems(store.getState().model).filter(({ code }) => code === 'npt.lost-input');
      store
        .getState()
        .setBooleanNpt('flood', { fn, parentIds: ['rain'], probs: { rain: '0.7' }, leak: '0.1' });
      // Taken before the loss: the text has to stay exactly the same while the input is away, and
      // still be the same once it is back.
      const { expressions } = tableNow();
      lose(store.getState());
      expect(tableNow(), fn).toMatchObject({ type: 'Expression', expressions, mode: 'boolean' });
      // An array in `toMatchObject` must also match in length, so this asks for exactly one such
      // error.
      expect(errors(), fn).toMatchObject([{ severity: 'error', message: expect.stringContaining('"rain"') }]);
      back(store.getState());
      expect(tableNow(), fn).toMatchObject({ type: 'Expression', expressions });
      expect(errors(), fn).toEqual([]);
    }
  },
);

test('a gate that is left with fewer inputs than it asks for is an error', () => {
  const { store } = floodStore();
  const { setBooleanNpt, deleteLink } = store.getState();
  const codes = () => findModelProblems(store.getState().model).map(({ code }) => code);
  // Asks for 2 of 2 inputs, which can be met. Without "wind" one input is left for the same 2;
  // "soil" is still a parent but was never an input.
  setBooleanNpt('flood', { fn: 'mfromn', m: 2, parentIds: ['rain', 'wind'] });
  expect(codes()).not.toContain('npt.few-inputs');
  deleteLink('wind', 'flood');
  expect(codes()).toContain('npt.few-inputs');
});

test('rules that come back with the type of their node read its parents as they are now', () => {
  const { store, tableNow } = floodStore();
  const { changeNodeType, setDecisionRules } = store.getState();
  const outcome = (state: string) => ({ kind: 'state' as const, state });
  const rules = [{ id: 'r', condition: is('rain', 'Yes'), outcome: outcome('Yes') }];
  setDecisionRules('flood', { rules, otherwise: outcome('No') });
  // "rain" changes type while "flood" is Ranked and its rules are not in use. Changing "flood"
  // back must therefore write the expression for the present "rain", not bring back the earlier
  // text.
  changeNodeType('flood', 'Ranked');
  changeNodeType('rain', 'DiscreteReal');
  changeNodeType('flood', 'Boolean');
  expect(tableNow().expressions).toEqual(['Comparative(if(rain=="Yes", "Yes", "No"))']);
});

test('the lost input of a step before is offered at that step', () => {
  const { store } = floodStore({
    ...{ type: 'Expression', mode: 'boolean', boolean: { fn: 'or', parentIds: ['rain'] } },
    expressions: ['Comparative(if(or(Previous(rain)), "Yes", "No"))'],
  });
  const { model } = store.getState();
  const [network] = model.networks;
  // Handed straight to `findModelProblems` rather than put in the store. With no links "rain" is
  // no longer a parent, and only `Previous(rain)` in the expression shows that it was read one
  // step back, hence the lag of 1 below.
  const run = { ...network, kind: 'dynamic' as const, dbn: {}, links: [] };
  const told = findModelProblems({ ...model, networks: [run] });
  expect(told.find(({ code }) => code === 'npt.lost-input')?.fix).toMatchObject({
    parent: 'rain',
    lags: [1],
  });
});

test('a rule goes on without a test of a parent that has gone or lost the state, which is told', () => {
  const { store, tableNow } = floodStore();
  const told = () => findModelProblems(store.getState().model).map(({ code }) => code);
  const given = (share: number) => ({ kind: 'dist' as const, probs: [1 - share, share] });
  const condition = {
    kind: 'group' as const,
    join: 'any' as const,
    children: [is('rain', 'Yes'), is('wind', 'Yes')],
  };
  const rules = { rules: [{ id: 'r', condition, outcome: given(0.9) }], otherwise: given(0.1) };
  store.getState().setDecisionRules('flood', rules);
  store.getState().deleteNodes(['wind', 'soil']);
  // The test of "wind" falls away and that of "rain" decides alone: 0.1 for its "No", 0.9 for its
  // "Yes". This row holds the shares as given; the other holds 1 - share, which may be off by
  // rounding.
  expect(tableNow().probabilities![1]).toEqual([0.1, 0.9]);
  expect(told()).toContain('npt.stale-tested-parent');

  store.getState().changeNodeType('rain', 'Labelled');
  store.getState().setNodeStates('rain', ['Low', 'High']);
  store.getState().setDecisionRules('flood', {
    rules: [{ id: 'r', condition: is('rain', 'High'), outcome: { kind: 'state', state: 'Yes' } }],
    otherwise: { kind: 'state', state: 'No' },
  });
  // The rule names "High", and its text must go on naming it after the change of type, with the
  // comparison reported as a problem.
  store.getState().changeNodeType('rain', 'Boolean');
  // Not the opposite: "not(rain)".
  expect(tableNow().expressions).toEqual(['Comparative(if(rain=="High", "Yes", "No"))']);
  expect(told()).toContain('expr.compare-state');
});

test('a table that has left its record is not written from it', () => {
  const { store, tableNow } = floodStore();
  RECORDS.fragments(store.getState());
  // Changes the first number from 0.3 to 0.4, so the grid no longer agrees with its fragments.
  store.getState().setNptProbability('flood', 0, 0, 0.4);
  store.getState().deleteLink('rain', 'flood');
  // Without "rain", pairs of columns merge. The first pair now has 0.4 and 0.3, which disagree, so
  // the two states get an even 0.5; the other pairs agree and keep their number. Writing from the
  // fragments would have given 0.3 in front.
  expect(tableNow().probabilities![0]).toEqual([0.5, 0.9, 0.9, 0.3, 0.9, 0.9]);

  RECORDS['a function'](store.getState());
  // The expression typed by hand replaces the function, so new states of "wind" must not bring the
  // function's text back.
  store.getState().setNodeExpression('flood', ['Comparative("Yes")']);
  store.getState().setNodeStates('wind', ['Calm', 'Storm']);
  expect(tableNow()).toMatchObject({ mode: 'expression', expressions: ['Comparative("Yes")'] });
});

test('expressions of partitions stay with their states', () => {
  const { store, tableNow } = floodStore();
  const { setPartitions, setPartitionExpressions, setNodeStates } = store.getState();
  // Strips the `Arithmetic(...)` around a stored expression, so that the tests below compare just
  // what was typed.
  const written = () => tableNow().expressions!.map((text) => text.replace(/^Arithmetic\((.*)\)$/, '$1'));
  setPartitions('flood', ['soil', 'wind']);
  // The first digit stands for the state of "soil" and the second for that of "wind", so each text
  // shows which pair it was typed for. Dropping "Clay" must take away 11 and 12 and nothing else,
  // and a new state in the middle of "wind" leaves gaps between the others.
  setPartitionExpressions('flood', ['11', '12', '21', '22', '31', '32']);
  setNodeStates('soil', ['Sand', 'Rock']);
  expect(written()).toEqual(['21', '22', '31', '32']);
  setNodeStates('wind', ['No', 'Some', 'Yes']);
  expect(written()).toEqual(['21', '', '22', '31', '', '32']);
  // Kept ones too.
  setPartitions('flood', []);
  // The partitions are off by now, so this edit has to reach the expressions in the stash: only
  // those of "Rock" remain, still with the gap for "Some".
  setNodeStates('soil', ['Rock']);
  expect(tableNow().partitionStash!.expressions.map((text) => text.match(/\d+/)?.[0] ?? '')).toEqual([
    '31',
    '',
    '32',
  ]);
});

// The first state of a `MultinomialLogit` has no term and counts as 0. When "Mid" comes first, its
// term a is subtracted from the others: "Low" goes from 0 to -(a) and "High" from b + 1 to (b + 1)
// - (a). An added state gets the term 0.
test.each([
  ['MultinomialLogit(a, b + 1)', ['Low', 'High'], 'MultinomialLogit(b + 1)'],
  ['MultinomialLogit(a, b + 1)', ['Low', 'Mid', 'High', 'Top'], 'MultinomialLogit(a, b + 1, 0)'],
  ['MultinomialLogit(a, b + 1)', ['Mid', 'Low', 'High'], 'MultinomialLogit(-(a), (b + 1) - (a))'],
  ['Probit(a, 1, -1, 2)', ['Low', 'High'], 'Probit(a, 1, -1)'],
  ['Probit(a, 1, -1, 2)', ['Mid', 'High'], 'Probit(a, 1, 2)'],
  ['Probit(a, 1, -1, 2)', ['High', 'Mid', 'Low'], 'Probit(-(a), 1, -2, 1)'],
  ['Probit(a, 1, -1, 2)', ['Low', 'Mid', 'High', 'Top'], 'Probit(a, 1, -0.67449, 0, 0.67449)'],
])('%s over %s', (expression, states, followed) => {
  // In `Probit(a, 1, -1, 2)` the last two numbers separate the three states. Reversing the states
  // mirrors the scale: a changes sign, and -1, 2 become -2, 1. A fourth state needs three limits,
  // and the old two are then replaced altogether.
  const table: NodeTable = { type: 'Expression', expressions: [expression] };
  const { store, tableNow } = floodStore(table, 'Labelled', ['Low', 'Mid', 'High']);
  store.getState().setNodeStates('flood', states);
  expect(tableNow().expressions).toEqual([followed]);
});

// In `wmean` a weight goes with its parent, so "1, soil" is dropped as a pair, while `mixminmax`
// keeps its two leading numbers and loses only the name. The mean is left as it stands when "soil"
// is its only input or is part of plain arithmetic.
test.each([
  ['wmean(3, rain, 1, soil)', 'wmean(3, rain)'],
  ['mixminmax(1, 2, soil, wind, rain)', 'mixminmax(1, 2, wind, rain)'],
  ['wmean(3, soil)', 'wmean(3, soil)'],
  ['0.5 * soil', '0.5 * soil'],
])('a ranked node with the mean %s loses the parent soil', (mean, left) => {
  const table: NodeTable = { type: 'Expression', expressions: [`TNormal(${mean}, 0.01, 0, 1)`] };
  const { store, tableNow } = floodStore(table, 'Ranked', ['Low', 'High']);
  store.getState().deleteNodes(['soil']);
  expect(tableNow().expressions).toEqual([`TNormal(${left}, 0.01, 0, 1)`]);
});

test('a grid that was computed from an expression gives way to it', () => {
  const { store, tableNow } = floodStore({ type: 'Expression', expressions: ['Comparative("Yes")'] });
  // Twelve columns, one for each combination of parent states, that say the same as the
  // expression: "Yes" for certain.
  store.getState().applyGeneratedManualNpt('flood', [Array(12).fill(0), Array(12).fill(1)]);
  store.getState().deleteLink('soil', 'flood');
  expect(tableNow()).toMatchObject({ type: 'Expression', expressions: ['Comparative("Yes")'] });
  // `toMatchObject` would pass over a leftover grid, so its absence is checked separately.
  expect(tableNow()).not.toHaveProperty('probabilities');
});

test('what an expert said of a case stays with its states', () => {
  // The rows are "No" and "Yes", the columns "Clay", "Sand" and "Rock".
  const manual = [
    [0.1, 0.2, 0.3],
    [0.9, 0.8, 0.7],
  ];
  // `compiled` repeats the grid as text and so ties the elicitation to exactly these numbers.
  const elicitation = {
    compiled: `manual:${JSON.stringify(manual)}`,
    parents: [{ id: 'soil', kind: 'discrete', reference: 'Sand', coding: 'perState' }],
  } as NodeTable['elicitation'];
  const { store, tableNow } = floodStore();
  store.getState().deleteNodes(['rain', 'wind']);
  const [network] = store.getState().model.networks;
  // Written straight into the node, not through an action, so the undo below takes back only the
  // change of states and finds this table in place.
  nodeIn(network, 'flood').configuration.table = {
    type: 'Manual',
    mode: 'manual',
    probabilities: manual,
    elicitation,
  };
  store.getState().setNodeStates('soil', ['Rock', 'Peat', 'Clay', 'Sand']);
  // The numbers move with their states: 0.7 for "Rock", 0.9 for "Clay" and 0.8 for "Sand". "Peat"
  // was never asked about and gets an even 0.5.
  expect(tableNow().probabilities![1]).toEqual([0.7, 0.5, 0.9, 0.8]);
  store.getState().undo();
  store.getState().deleteLink('soil', 'flood');
  // With "soil" unlinked, the column of its reference state "Sand" is what remains, not an even
  // split between columns that disagree.
  expect(tableNow().probabilities).toEqual([[0.2], [0.8]]);
});
