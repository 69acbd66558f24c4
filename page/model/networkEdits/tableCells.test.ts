/*
 * Runs hand edits of one node's grid through a store and reads back the stored table, the log
 * texts and the undo past. The helper changes the wet node in place before the first action, so
 * that setup adds no undo step. Fake timers let a test set how much time passes between two edits.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { linkedStore } from '../store/testing/storeFixture';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

function editedStore() {
  const store = linkedStore();
  const [, wet] = store.getState().model.networks[0].nodes;
  wet.configuration.variables = [{ name: 'p', value: 0.5 }];
  // Read anew at each call, because an edit puts a new node and table into the model.
  const tableNow = () => store.getState().model.networks[0].nodes[1].configuration.table!;
  return { store, wet, tableNow };
}

test('cells take numbers and constants; what lies outside the grid is left out', () => {
  const { store, tableNow } = editedStore();
  const { setNptCellConstant, pasteNpt, normalizeNptColumn, setNptProbability } = store.getState();
  setNptCellConstant('wet', 0, 0, 'p');
  // No variable has this name, so the action returns before it edits, and the log below has no
  // text for it.
  setNptCellConstant('wet', 1, 0, 'nothing');
  // Pasting starts at the last cell of a 2 by 2 grid: 0.1 fits, and the 7s fall on columns 2 and 3
  // or on row 2.
  pasteNpt('wet', 1, 1, [
    [0.1, 7, 7],
    [7, 7, 7],
  ]);
  expect(tableNow()).toMatchObject({
    probabilities: [
      [0.5, 0.75],
      [0.25, 0.1],
    ],
    cellRefs: { '0,0': 'p' },
    manualEdited: true,
    authored: ['manual'],
  });
  // The constant keeps its 0.5, so the other cell goes from 0.25 to the 0.5 that is left.
  normalizeNptColumn('wet', 0);
  expect(tableNow().probabilities!.map(([first]) => first)).toEqual([0.5, 0.5]);
  setNptProbability('wet', 0, 0, 0.4);
  expect(tableNow()).not.toHaveProperty('cellRefs');
  expect(store.getState().modLog.weather.map(({ text }) => text)).toEqual([
    'NPT cell = p: Wet',
    'NPT pasted: Wet',
    'NPT normalized: Wet',
    'NPT edited: Wet',
  ]);
});

test('a typed number goes into its cell alone, and its column no longer waits for numbers', () => {
  const { store, tableNow } = editedStore();
  const { setNodeStates, setNptProbability } = store.getState();
  setNptProbability('wet', 0, 0, 0.5);
  setNodeStates('rain', ['No', 'Yes', 'Snow', 'Hail']);
  expect(tableNow().unfilled).toEqual([2, 3]);
  // While a column is in unfilled, even a number equal to the one standing there is written, as
  // that is how the user confirms it.
  setNptProbability('wet', 1, 3, 0.5);
  expect(tableNow().unfilled).toEqual([2]);
  setNptProbability('wet', 1, 2, 0.9);
  // The other cell isn't adjusted: 0.5 and 0.9 stay, though they add up to 1.4.
  expect(tableNow().probabilities!.map((row) => row[2])).toEqual([0.5, 0.9]);
  expect(tableNow()).not.toHaveProperty('unfilled');
});

test('quick edits of one node are one undo step, and a ranked node with parents takes none', () => {
  const { store, wet } = editedStore();
  const { setNptProbability } = store.getState();
  for (const value of [0.1, 0.2, 0.3]) {
    setNptProbability('wet', 0, 0, value);
    vi.advanceTimersByTime(500);
  }
  expect(store.getState().past).toHaveLength(1);
  // The merge key holds the node's id, so an edit of another node starts a second step.
  setNptProbability('rain', 0, 0, 0.5);
  expect(store.getState().past).toHaveLength(2);

  store.getState().undo();
  store.getState().undo();
  // Both undos bring back the first node object, so this change in place reaches the store.
  wet.configuration.type = 'Ranked';
  setNptProbability('wet', 0, 0, 0.1);
  expect(store.getState().past).toEqual([]);
});
