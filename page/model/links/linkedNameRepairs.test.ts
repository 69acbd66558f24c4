/*
 * Checks that expressions keep reading the values that links pass to them, under names that start
 * with "dynamic_". One table repairs such names in a model as it stands, and the last test renames
 * a source or gives it another id. Both build a small model of two networks and compare the
 * reader's single expression afterwards.
 */
import { expect, test } from 'vitest';
import type { Model, NetworkLink } from '../../../common/document/documentTypes';
import { renameDynamicNamesAfterSourceChange, repairDynamicNames } from './linkedNameRepairs';

/** "a" feeds the node "reader" of "b" from "cost" and "price". */
function model(expression: string, types: NetworkLink['type'][], cost = { id: 'cost', name: 'Cost' }): Model {
  const node = (id: string, name: string) =>
    ({ id, name, configuration: { type: 'ContinuousInterval' } }) as const;
  const table = { type: 'Expression', expressions: [expression] } as const;
  const reader = {
    id: 'reader',
    name: 'Reader',
    configuration: { type: 'ContinuousInterval', table },
  } as const;
  // Links take these by position: one type links "cost" alone, two types link "price" as well.
  const sources = [node(cost.id, cost.name), node('price', 'Price (EUR)')];
  return {
    networks: [
      { id: 'a', name: 'A', nodes: sources, links: [] },
      {
        id: 'b',
        name: 'B',
        nodes: [
          {
            ...reader,
            configuration: { ...reader.configuration, table: { ...table, expressions: [expression] } },
          },
        ],
        links: [],
      },
    ],
    links: types.map((type, i) => ({
      sourceNetwork: 'a',
      sourceNode: sources[i].id,
      targetNetwork: 'b',
      targetNode: 'reader',
      type,
    })),
    dataSets: [],
  };
}

const read = ({ networks }: Model) => networks[1].nodes[0].configuration.table!.expressions![0];

// In the first row the quoted text stays, as it is no name. In the second, "dynamic_cost" already
// reads the first link by its id, which leaves one unknown name and one unread link to pair. Two
// unknown names, as in the fourth row, are left alone.
test.each([
  ['dynamic_Costs + "dynamic_Costs"', ['Mean'], 'dynamic_Cost + "dynamic_Costs"'],
  ['dynamic_cost + dynamic_old', ['Mean', 'Mean'], 'dynamic_cost + dynamic_Price__EUR_'],
  // Which of two is meant nobody knows; a combined link gives no value.
  ['dynamic_old', ['Mean', 'Mean'], 'dynamic_old'],
  ['dynamic_one + dynamic_two', ['Mean'], 'dynamic_one + dynamic_two'],
  ['dynamic_old', [undefined], 'dynamic_old'],
] as const)('%s with links %j is read as %s', (expression, types, expected) => {
  const given = model(expression, [...types]);
  const { model: repaired, repairs } = repairDynamicNames(given);
  expect(read(repaired)).toBe(expected);
  expect(repairs).toHaveLength(expected === expression ? 0 : 1);
  // Without a repair the very same object has to come back, not an equal copy.
  if (expected === expression) expect(repaired).toBe(given);
});

test('expressions follow the new name or id of the node whose value they read', () => {
  const before = model('dynamic_Cost + dynamic_cost', ['Mean']);
  const named = model('dynamic_Cost + dynamic_cost', ['Mean'], { id: 'cost', name: 'Total cost' });
  expect(read(renameDynamicNamesAfterSourceChange(before, named, 'a', 'cost'))).toBe(
    'dynamic_Total_cost + dynamic_cost',
  );
  // The call names the new id, "total", while the old name "dynamic_cost" has to be found through
  // the link of the earlier model.
  const moved = model('dynamic_Cost + dynamic_cost', ['Mean'], { id: 'total', name: 'Cost' });
  expect(read(renameDynamicNamesAfterSourceChange(before, moved, 'a', 'total'))).toBe(
    'dynamic_Cost + dynamic_total',
  );
});
