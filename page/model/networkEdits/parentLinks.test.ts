/*
 * Checks how the store's link edits change a network's links, the child's table and the change log
 * together. A network of three yes/no nodes is put in a store, the edits run through its actions,
 * and the state is read again afterwards, because an edit replaces the model instead of altering
 * it. The later tests follow the chances: these are looked up by what the parents are at their
 * steps, so they stay comparable while columns move, multiply or go through a file.
 */
import { expect, test, vi } from 'vitest';
import type { Model, Network, ParentLink } from '../../../common/document/documentTypes';
import { statePositions } from '../../../common/document/parentCombinations';
import { parseModelText } from '../document/readModelText';
import { serializeModel } from '../document/writeModelText';
import { shownNotes } from '../notices/notifications';
import { linkedModel, storeWith, yesNoNode } from '../store/testing/storeFixture';

function storeWithLinks(links: ParentLink[], kind?: Network['kind']) {
  const model = linkedModel();
  // A parent read at two steps counts twice, since each link has its own place among the table's
  // columns.
  const count = (id: string) => links.filter(({ child }) => child === id).length;
  const nodes = ['a', 'b', 'c'].map((id) => yesNoNode(id, id, count(id)));
  model.networks[0] = { id: 'weather', name: 'Weather', nodes, links, ...(kind && { kind }) };
  const store = storeWith(model);
  // Read from the store on each call; a list taken once would still show the links before the
  // edit.
  return { store, links: () => store.getState().model.networks[0].links };
}

test('an ordinary network takes no loop and no second link', () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  const { store, links } = storeWithLinks([{ parent: 'a', child: 'b' }]);
  const { canLink, addLink, deleteLink } = store.getState();
  // In turn: a link to itself, one that closes a loop with a→b, one that is there already, and one
  // to a node that doesn't exist.
  expect([canLink('a', 'a'), canLink('b', 'a'), canLink('a', 'b'), canLink('a', 'x')]).toEqual(
    Array(4).fill(false),
  );
  addLink('b', 'a');
  expect(links()).toHaveLength(1);
  expect(log).toHaveBeenCalledWith('[link] rejected b→a (cycle or duplicate)');
  // What it reads comes from another network.
  store.getState().setNodeIO('weather', 'c', { input: true, output: false });
  // Nothing links a and c and no loop would arise, so it is the input flag alone that refuses. It
  // has to be cleared again before b→c can be added below.
  expect(canLink('a', 'c')).toBe(false);
  store.getState().setNodeIO('weather', 'c', { input: false, output: false });

  addLink('b', 'c');
  expect(links()).toHaveLength(2);
  // Without a parent c had a single column; it is repeated for both states of b.
  expect(store.getState().model.networks[0].nodes[2].configuration.table!.probabilities).toEqual([
    [0.75, 0.75],
    [0.25, 0.25],
  ]);
  // The second round finds no link to remove, so it must not write a second "Link removed" to the
  // log.
  for (const _ of ['there', 'gone']) deleteLink('b', 'c');
  expect(store.getState().modLog.weather.map(({ text }) => text)).toEqual(['Link added', 'Link removed']);
});

test('in a dynamic network a link that closes a loop reads the step before', () => {
  const { store, links } = storeWithLinks([{ parent: 'a', child: 'b' }], 'dynamic');
  const { addLink, setLinkLags, setLinkLabel } = store.getState();
  // With a→b in place, b→a would close a loop within the step, and a→a is a loop by itself, so
  // both get lag 1 instead of a refusal.
  addLink('b', 'a');
  addLink('a', 'a');
  expect(links().slice(1)).toEqual([
    { parent: 'b', child: 'a', lag: 1 },
    { parent: 'a', child: 'a', lag: 1 },
  ]);
  expect(shownNotes().map(({ title }) => title)).toEqual(Array(2).fill('Linked from the previous step'));

  setLinkLabel('b', 'a', ' back ');
  // The lags are cut to whole numbers, 2, 2 and 0; the repeated 2 goes, and 0 goes because a→b
  // already leads back within the step. Lag 2 is left, and the label stays.
  setLinkLags('b', 'a', [2.6, 2, 0]);
  expect(links()[1]).toEqual({ parent: 'b', child: 'a', lag: 2, label: 'back' });
  // The lags are sorted, so the link within the step comes first, without a lag field, and both
  // stand where the old link stood.
  setLinkLags('a', 'b', [1, 0]);
  expect(links().slice(0, 2)).toEqual([
    { parent: 'a', child: 'b' },
    { parent: 'a', child: 'b', lag: 1 },
  ]);
  const { modLog } = store.getState();
  expect(modLog.weather.slice(-2).map(({ text }) => text)).toEqual([
    'Link from 2 steps back',
    'Link read at t, t−1',
  ]);
});

test('a parent takes its lag, label, columns and constants along to its new place', () => {
  const { store, links } = storeWithLinks(
    [
      { parent: 'a', child: 'c' },
      { parent: 'b', child: 'c', lag: 2, label: 'late' },
    ],
    'dynamic',
  );
  const { nodes } = store.getState().model.networks[0];
  nodes[2].configuration.table = {
    type: 'Manual',
    probabilities: [
      [0.1, 0.2, 0.3, 0.4],
      [0.9, 0.8, 0.7, 0.6],
    ],
    cellRefs: { '0,1': 'p' },
  };
  // Taken after the table is written straight into the node. The two edits after it change
  // nothing: place -1 doesn't exist, and a is first already, so the very same model object must
  // remain.
  const before = store.getState().model;
  const { reorderParent, setParentOrder } = store.getState();
  reorderParent('c', 0, -1);
  setParentOrder('c', ['nobody', 'a']);
  expect(store.getState().model).toBe(before);

  // Unknown names only take up a rank: b has rank 1, and a, which isn't listed, comes after the
  // list with rank 2.
  setParentOrder('c', ['nobody', 'b']);
  expect(links()).toEqual([
    { parent: 'b', child: 'c', lag: 2, label: 'late' },
    { parent: 'a', child: 'c' },
  ]);
  // Swapping two parents of two states swaps the middle columns, 1 and 2, and the constant in cell
  // 0,1 goes along to 0,2.
  expect(store.getState().model.networks[0].nodes[2].configuration.table).toMatchObject({
    probabilities: [
      [0.1, 0.3, 0.2, 0.4],
      [0.9, 0.7, 0.8, 0.6],
    ],
    cellRefs: { '0,2': 'p' },
  });
  reorderParent('c', 0, 1);
  expect(store.getState().model.networks).toEqual(before.networks);
});

/** The chance of "No" in each column of c, by what the parents are at their steps. */
function chancesOfC({ networks: [{ links, nodes }] }: Model) {
  const parents = links.filter(({ child }) => child === 'c');
  const [row] = nodes[2].configuration.table!.probabilities!;
  return Object.fromEntries(
    row.map((chance, column) => {
      const positions = statePositions(
        column,
        parents.map(() => ({ states: ['No', 'Yes'] })),
      );
      // A key looks like "a at 0: 1, b at 2: 0", with positions of states. Sorting its parts makes
      // it the same whatever order the parents are in.
      const states = parents.map(({ parent, lag = 0 }, i) => `${parent} at ${lag}: ${positions[i]}`);
      return [states.sort().join(', '), chance];
    }),
  );
}

test.each(['manual', 'rules'])(
  'chances stay with a parent of two steps when its links are reordered, read from a file or joined: %s',
  (form) => {
    const { store } = storeWithLinks(
      [
        { parent: 'a', child: 'c' },
        { parent: 'a', child: 'c', lag: 1 },
        { parent: 'b', child: 'c' },
      ],
      'dynamic',
    );
    const { pasteNpt, setDecisionRules, reorderParent, setLinkLags } = store.getState();
    const reopened = () => parseModelText(serializeModel(store.getState().model));
    // Each of the eight columns gets a chance of its own, so a column that lands in the wrong
    // place shows.
    if (form === 'manual') pasteNpt('c', 0, 0, [[0, 0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7]]);
    else {
      const condition = { kind: 'discrete', parentId: 'a', state: 'Yes' } as const;
      const rule = { id: 'r', condition, outcome: { kind: 'dist' as const, probs: [0.1, 0.9] } };
      setDecisionRules('c', { rules: [rule], otherwise: { kind: 'dist', probs: [0.6, 0.4] } });
      // As an expression would, the rule reads a at the step itself.
      expect(chancesOfC(store.getState().model)).toMatchObject({
        'a at 0: 1, a at 1: 0, b at 0: 0': 0.1,
        'a at 0: 0, a at 1: 1, b at 0: 0': 0.6,
      });
    }
    const chances = chancesOfC(store.getState().model);
    // The swaps take the order a, a at 1, b by way of two others to its reverse: b, a at 1, a.
    for (const position of [0, 1, 0]) {
      reorderParent('c', position, 1);
      const { model } = store.getState();
      expect(chancesOfC(model)).toEqual(chances);
      expect(reopened().networks).toEqual(model.networks);
    }
    // Both links of a now go to the place of the first one, sorted by lag, so the lags stay the
    // same while columns move.
    setLinkLags('a', 'c', [0, 1]);
    expect(chancesOfC(store.getState().model)).toEqual(chances);
    reorderParent('c', 0, 1);
    const narrow = store.getState().model;
    // Four parents of two states make 16 columns, five make 32.
    for (const [lags, columns] of [
      [[0, 1, 2], 16],
      [[0, 1, 2, 3], 32],
    ] as const) {
      store.setState({ model: narrow });
      setLinkLags('a', 'c', [...lags]);
      const wider = Object.entries(chancesOfC(store.getState().model));
      expect(wider).toHaveLength(columns);
      // A step that comes in must not change any chance: with its part cut from the key, the
      // column is found among the old ones.
      for (const [states, chance] of wider)
        expect(chance).toBe(chances[states.replace(/a at [23]: ., /g, '')]);
    }
    // Another step takes the place of one that goes, while a third comes in.
    store.setState({ model: narrow });
    // Lag 1 goes and 2 takes over its chances, while 3 only repeats columns. That is why 2 is read
    // as 1 and 3 is cut from the key.
    setLinkLags('a', 'c', [0, 2, 3]);
    for (const [states, chance] of Object.entries(chancesOfC(store.getState().model)))
      expect(chance).toBe(chances[states.replace('a at 2', 'a at 1').replace(/a at 3: ., /, '')]);
  },
);

test('a file whose rules were read at another step keeps its chances', () => {
  const { store } = storeWithLinks(
    [
      { parent: 'a', child: 'c' },
      { parent: 'a', child: 'c', lag: 1 },
    ],
    'dynamic',
  );
  const condition = { kind: 'discrete', parentId: 'a', state: 'Yes' } as const;
  const rule = { id: 'r', condition, outcome: { kind: 'dist' as const, probs: [0, 1] } };
  store.getState().setDecisionRules('c', { rules: [rule], otherwise: { kind: 'dist', probs: [1, 0] } });
  // A copy, because the table is overwritten below and the store's own model must not change with
  // it.
  const model = structuredClone(store.getState().model);
  // These columns follow a at lag 1, whereas a rule set now reads a at the step itself. Opening
  // the file must keep them and not work the rule out again.
  const older = [
    [1, 0, 1, 0],
    [0, 1, 0, 1],
  ];
  model.networks[0].nodes[2].configuration.table!.probabilities = older;
  const { table } = parseModelText(serializeModel(model)).networks[0].nodes[2].configuration;
  expect(table!.probabilities).toEqual(older);
});

test.each(['gate', 'rules'])('the expression of %s follows the step of its link', (form) => {
  const { store } = storeWithLinks(
    [
      { parent: 'a', child: 'c' },
      { parent: 'b', child: 'c' },
    ],
    'dynamic',
  );
  const { setBooleanNpt, setDecisionRules, setLinkLags } = store.getState();
  const tests = ['a', 'b'].map((parentId) => ({ kind: 'discrete' as const, parentId, state: 'Yes' }));
  const condition = { kind: 'group' as const, join: 'any' as const, children: tests };
  if (form === 'gate') setBooleanNpt('c', { fn: 'or', parentIds: ['a', 'b'] });
  else
    setDecisionRules('c', {
      rules: [{ id: 'r', condition, outcome: { kind: 'state', state: 'Yes' } }],
      otherwise: { kind: 'state', state: 'No' },
    });
  const written = () => store.getState().model.networks[0].nodes[2].configuration.table!.expressions![0];
  const inStep = written();
  // The expression reads the nearest of the steps: 2 out of 2 and 3, and plain a as soon as 0 is
  // among them. The cases run on from each other, so the last also shows that Previous is taken
  // away again.
  for (const [lags, read] of [
    [[1], 'Previous(a)'],
    [[2, 3], 'Previous(a, 2)'],
    [[0, 2], 'a'],
  ] as const) {
    setLinkLags('a', 'c', [...lags]);
    // Only a as a whole word is replaced, so letters inside other names and functions stay as they
    // are.
    expect(written()).toBe(inStep.replace(/\ba\b/, read));
  }
});
