/*
 * Runs pasteCells and importCases against the real model store; the clipboard and the file picker
 * are replaced. The paste test compares the message together with the observations then in the
 * store, so a refused paste must also leave nothing behind. The import test reads the notice from
 * the store instead.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { useModelStore } from '../../model/store/modelStore';
import { linkedModel } from '../../model/store/testing/storeFixture';
import { importCases, pasteCells } from './caseGridActions';
import { networkRows } from './caseGridRows';

/**
 * vi.mock is moved above the imports, so the function its factory returns has to be hoisted too.
 */
const pickTextFile = vi.hoisted(() => vi.fn());
vi.mock('../../model/files/pickTextFile', () => ({ pickTextFile }));

afterEach(() => vi.unstubAllGlobals());

test('a block of plain values lands as the grid shows it, or not at all', async () => {
  const model = linkedModel({ dataSets: ['a', 'b'].map((id) => ({ id, observations: [], results: [] })) });
  const [weather] = model.networks;
  const rows = networkRows(model, weather).nodeRows.map((row) => ({ network: weather, row }));
  // Without spans the corner is the first row and first case, which leaves room for 2 × 2.
  const content = { networks: [weather], rows, caseIds: ['a', 'b'], selection: { rows: null, cases: null } };
  const pasted = async (layout: 'casesAsRows' | 'nodesAsRows', text: string) => {
    // Puts the model without observations back, so no paste sees what an earlier one set.
    useModelStore.setState({ model, calculating: false, caseTableLayout: layout });
    vi.stubGlobal('navigator', { clipboard: { readText: async () => text } });
    const said = await pasteCells(() => content);
    const found = useModelStore
      .getState()
      .model.dataSets.flatMap(({ id, observations }) =>
        observations.map(({ node, entries }) => `${id} ${node} ${entries[0].value}`),
      );
    return [said, ...found];
  };
  expect(await pasted('nodesAsRows', 'Yes\tNo')).toEqual([
    'Pasted: 2 set · 0 cleared',
    'a rain Yes',
    'b rain No',
  ]);
  // The same line is turned here: one line of two cells becomes two rows of one, both in case a.
  expect(await pasted('casesAsRows', 'Yes\tNo')).toEqual([
    'Pasted: 2 set · 0 cleared',
    'a rain Yes',
    'a wet No',
  ]);
  expect(await pasted('casesAsRows', 'Yes\tNo\tNo')).toEqual([
    'Nothing pasted: the block has 3 nodes × 1 case, and there is room for 2 × 2',
  ]);
  // One skipped cell refuses the whole block, so the valid "Yes" is not set either.
  expect(await pasted('casesAsRows', 'Yes\nperhaps')).toEqual(['Nothing pasted: no state "perhaps"']);
  // A line that ends early leaves the rest of its case alone, whichever line is the longest.
  expect(await pasted('casesAsRows', 'Yes\nNo\tNo')).toEqual([
    'Pasted: 3 set · 0 cleared',
    'a rain Yes',
    'b rain No',
    'b wet No',
  ]);
  // With the names of nodes and cases it finds its places by itself.
  expect(await pasted('casesAsRows', 'Patient\tWet\tRain\nb\tNo\tYes')).toEqual([
    'Pasted: 2 set · 0 cleared',
    'b wet No',
    'b rain Yes',
  ]);
  expect(await pasted('casesAsRows', 'Patient\tWet\nAnna\tNo')).toEqual([
    'Nothing pasted: unknown case "Anna"',
  ]);
});

test('a file of cases that the model does not have is not imported in silence', async () => {
  useModelStore.setState({ model: linkedModel(), calculating: false });
  const lines = ['Anna', 'Ben', 'Cem', 'Dora', 'Eva', 'Finn', 'Gil'].map((name) => `${name},Yes`);
  pickTextFile.mockResolvedValue({ name: 'people.csv', text: ['Case,weather.rain', ...lines].join('\n') });
  // The reasons go to a notice, which leaves nothing to return. Of seven unknown names five are
  // listed, hence "2 more".
  expect(await importCases()).toBeUndefined();
  expect(useModelStore.getState().appDialog?.message).toBe(
    '0 set · 0 cleared · 7 skipped\nThe model does not have these cases of the file: “Anna”, “Ben”, “Cem”, “Dora”, “Eva” and 2 more. Add cases with the same names and import the file again.',
  );
});
