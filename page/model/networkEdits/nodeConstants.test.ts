/*
 * Follows what happens to a node's table and to the observations when its constants are renamed,
 * revalued or removed. `storeWithWet` gives the node `wet` two constants, lets a test shape the
 * table and returns the store with a reader for the current table. The tests then call
 * `setNodeVariables` and compare cells, expressions, rule fragments and reported problems.
 */
import { expect, test } from 'vitest';
import type { Node } from '../../../common/document/documentTypes';
import { findModelProblems } from '../../rules/problems/modelProblems';
import { linkedModel, storeWith } from '../store/testing/storeFixture';

function storeWithWet(change: (wet: Node) => void) {
  const model = linkedModel();
  const wet = model.networks[0].nodes[1];
  wet.configuration.variables = [
    { name: 'p', value: 0.75 },
    { name: 'q', value: 0.25 },
  ];
  change(wet);
  const set = (constantName: string) => ({ node: 'wet', constantName, entries: [{ value: 0.1 }] });
  // The second entry names no network, and the third belongs to a node of the same id in `road`,
  // which must stay untouched.
  model.dataSets[0].observations = [
    { ...set('p'), network: 'weather' },
    set('q'),
    { ...set('p'), network: 'road' },
  ];
  const store = storeWith(model);
  const tableNow = () => store.getState().model.networks[0].nodes[1].configuration.table!;
  return { store, tableNow };
}

test('what shows or reads a constant follows its new name and value', () => {
  const { store, tableNow } = storeWithWet(({ configuration: { table } }) => {
    table!.cellRefs = { '0,0': 'p', '1,0': 'q' };
    table!.expressions = ['p + q + rain + "p"'];
  });
  // With as many constants as before, position decides: `p` becomes `q` and `q` becomes `p`. Both
  // have to be renamed at once, or the two would merge into one.
  store.getState().setNodeVariables('wet', [
    { name: 'q', value: 0.9 },
    { name: 'p', value: 0.1 },
  ]);
  // The quoted "p" is text and stays. Column 1 has no references and keeps its numbers.
  expect(tableNow()).toMatchObject({
    cellRefs: { '0,0': 'q', '1,0': 'p' },
    expressions: ['q + p + rain + "p"'],
    probabilities: [
      [0.9, 0.75],
      [0.1, 0.25],
    ],
  });
  const { constantObservationFor, model, modLog } = store.getState();
  expect(model.dataSets[0].observations.map(({ constantName }) => constantName)).toEqual(['q', 'p', 'p']);
  expect(constantObservationFor('wet', 'q')).toBe(0.1);
  expect(constantObservationFor('wet', 'q', 'Case 2')).toBeNull();
  expect(modLog.weather[0].text).toBe('Constants edited: Wet');

  // Now `q` is missing: its cell reference and its observation go. The freed cell takes what `p`
  // leaves, 1 − 0.3 = 0.7.
  store.getState().setNodeVariables('wet', [{ name: 'p', value: 0.3 }]);
  expect(tableNow()).toMatchObject({
    cellRefs: { '1,0': 'p' },
    probabilities: [
      [0.7, 0.75],
      [0.3, 0.25],
    ],
  });
  expect(store.getState().model.dataSets[0].observations).toHaveLength(2);
});

test('what was typed beside a constant is there again when its value is, in grids and in rules', () => {
  const typed = [0.5, 0.2, 0.3];
  const { store, tableNow } = storeWithWet((wet) => {
    wet.configuration.states = ['Low', 'Medium', 'High'];
    wet.configuration.variables = [{ name: 'p', value: 0.3 }];
    Object.assign(wet.configuration.table!, {
      mode: 'manual',
      probabilities: typed.map((share) => [share, share]),
      cellRefs: { '2,0': 'p' },
      asymmetric: {
        fragments: [{ id: 'f', name: 'F', probs: typed, probRefs: [null, null, 'p'] }],
        rules: [],
      },
    });
  });
  const setTo = (value: number) => store.getState().setNodeVariables('wet', [{ name: 'p', value }]);
  // The first column of the grid and the fragment's shares hold the same numbers, so both must
  // come out alike.
  const shares = () => [
    tableNow().probabilities!.map(([share]) => share),
    tableNow().asymmetric!.fragments[0].probs,
  ];
  setTo(1);
  expect(shares()).toEqual(Array(2).fill([0, 0, 1]));
  setTo(0.65);
  // The remaining 0.35 is shared in the typed ratio of 5 to 2, giving 0.25 and 0.1, although both
  // cells stood at 0 just before.
  expect(shares()).toEqual(Array(2).fill([expect.closeTo(0.25), expect.closeTo(0.1), 0.65]));
  setTo(0.3);
  expect(shares()).toEqual([typed, typed]);
  expect(tableNow()).not.toHaveProperty('typed');

  // A number that is typed meanwhile is typed beside the constant as it is then.
  setTo(1);
  // This replaces what was remembered: the column now counts as 0.1 and 0 beside the constant. At
  // 0.9 the first cell gets all of the remaining 0.1, and the old ratio no longer matters.
  store.getState().setNptProbability('wet', 0, 0, 0.1);
  setTo(0.9);
  expect(shares()[0]).toEqual([expect.closeTo(0.1), 0, 0.9]);
});

test('constants that leave no room for each other are told, whatever was typed before', () => {
  const { store } = storeWithWet(({ configuration: { table } }) => {
    Object.assign(table!, {
      mode: 'manual',
      probabilities: [
        [0.75, 1],
        [0.25, 0],
      ],
    });
    table!.cellRefs = { '0,0': 'p', '1,0': 'q' };
  });
  const told = () => findModelProblems(store.getState().model).map(({ code }) => code);
  expect(told()).not.toContain('npt.uneven-column');
  // Both cells of the column are constants, so no cell can give way: 0.75 + 0.9 makes 1.65, which
  // must be reported instead of being evened out.
  store.getState().setNodeVariables('wet', [
    { name: 'p', value: 0.75 },
    { name: 'q', value: 0.9 },
  ]);
  expect(told()).toContain('npt.uneven-column');
});

test.each([
  { mode: 'boolean', manualEdited: false, rebuilt: true },
  { mode: 'boolean', manualEdited: true, rebuilt: false },
  { mode: 'manual', manualEdited: false, rebuilt: false },
] as const)(
  'a grid is built anew only while it is the form’s own: $mode, $manualEdited',
  ({ rebuilt, ...form }) => {
    const { store, tableNow } = storeWithWet(({ configuration: { table } }) => {
      Object.assign(table!, form, { boolean: { fn: 'noisyor', parentIds: ['rain'], probs: { rain: 'p' } } });
    });
    const before = tableNow().probabilities;
    // By position `p` becomes `heavy`. The form's reference follows in all three cases, whether or
    // not the grid is rebuilt.
    store.getState().setNodeVariables('wet', [
      { name: 'heavy', value: 0.5 },
      { name: 'q', value: 0.25 },
    ]);
    expect(tableNow().boolean!.probs).toEqual({ rain: 'heavy' });
    // Rebuilt with 0.5, the column without rain is 1 and 0 and the one with rain 0.5 and 0.5. A
    // grid edited by hand or in manual mode keeps its numbers.
    expect(tableNow().probabilities).toEqual(
      rebuilt
        ? [
            [1, 0.5],
            [0, 0.5],
          ]
        : before,
    );
  },
);
