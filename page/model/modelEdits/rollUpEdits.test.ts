/*
 * Applies the same roll-up of two yearly networks twice over, once replacing them and once beside
 * them, and looks at the whole model afterwards. The replacing case shows what is carried over to
 * the new network and what goes with the old ones; the other shows that nothing existing moves and
 * that taken names are avoided.
 */
import { expect, test } from 'vitest';
import type { Network } from '../../../common/document/documentTypes';
import { linkedModel, storeWith, yesNoNode } from '../store/testing/storeFixture';

/** Two years of sales, written out, that feed Road. */
function salesStore() {
  const year = (n: number): Network => ({
    id: `year${n}`,
    name: `Year ${n}`,
    nodes: [yesNoNode(`sold_${n}`, 'Sold')],
    links: [],
    mapPosition: { x: 10 * n, y: 0 },
  });
  // One analysis lies on a network that goes and one on Road, which stays. The group holds nothing
  // but the two years, so it ends up without members.
  const model = linkedModel({
    analyses: ['year1', 'road'].map((networkId) => ({
      id: `on ${networkId}`,
      kind: 'risk',
      title: networkId,
      scope: { networkId },
      settings: {},
    })),
    groups: [{ id: 'grp-1', label: 'Years', members: ['year1', 'year2'] }],
  });
  model.networks.push(year(1), year(2));
  // The first link runs between the two years and has no place once they are one network; only the
  // second leads out to Road.
  model.links = [
    { sourceNetwork: 'year1', sourceNode: 'sold_1', targetNetwork: 'year2', targetNode: 'sold_2' },
    { sourceNetwork: 'year2', sourceNode: 'sold_2', targetNetwork: 'road', targetNode: 'wet' },
  ];
  model.dataSets[0].interventions = [{ network: 'year1', node: 'sold_1', state: 'Yes' }];
  return storeWith(model);
}

const ROLL_UP = {
  network: {
    id: 'year1',
    name: 'Year 1',
    kind: 'dynamic' as const,
    nodes: [yesNoNode('sold', 'Sold')],
    links: [],
    dbn: { horizon: 0 },
  },
  dataTable: { id: 'steps', name: 'Steps', columns: ['sold'], rows: [['Yes'], [null]] },
  links: [],
  replaces: ['year1', 'year2'],
};

test('a dynamic network takes the place of the networks that it stands for, in one step', () => {
  const store = salesStore();
  const before = store.getState().model;
  expect(store.getState().applyRollUp(ROLL_UP, true)).toBe('year1');
  const { model, rollUpRemoved } = store.getState();
  // The table's null comes back as an empty text. The network keeps the id year1, as the one that
  // had it is gone, and stands where Year 1 stood.
  expect(model).toMatchObject({
    networks: [
      { id: 'weather' },
      { id: 'road' },
      { id: 'year1', dbn: { tableId: 'steps' }, mapPosition: { x: 10, y: 0 } },
    ],
    links: [{ sourceNetwork: 'year1', sourceNode: 'sold', targetNetwork: 'road', targetNode: 'wet' }],
    groups: [],
    analyses: [{ id: 'on road' }],
    dataTables: [{ id: 'steps', rows: [['Yes'], ['']] }],
  });
  // The link into Road leaves from this node, so it has to be an output.
  expect(model.networks[2].nodes[0].configuration.output).toBe(true);
  // The new network is called year1 too, yet the intervention meant sold_1 of the old one.
  expect(model.dataSets[0].interventions).toEqual([]);
  // Road was calculated from the networks that are gone.
  expect(new Set(model.dataSets[0].results.map(({ network }) => network))).toEqual(new Set(['weather']));
  // The removed analysis is told as year1, not by its id, "on year1".
  expect(rollUpRemoved).toMatchObject({ analyses: ['year1'] });
  // One undo brings back the very same model object, so the whole roll-up was one step.
  store.getState().undo();
  expect(store.getState().model).toBe(before);
});

test('without replacing, everything stays and the new network gets free names', () => {
  const store = salesStore();
  const before = store.getState().model;
  expect(store.getState().applyRollUp(ROLL_UP, false)).toBe('year1_2');
  const { model } = store.getState();
  expect(model.networks.slice(0, 4)).toEqual(before.networks);
  expect(model.networks[4]).toMatchObject({ name: 'Year 1 (2)', mapPosition: { x: 10, y: 0 } });
  // With nothing replaced no outgoing links are carried over, and ROLL_UP brings none of its own.
  expect(model.links).toEqual(before.links);
  expect(model.dataSets).toEqual(before.dataSets);
  // Expressions find a table by its name.
  store.getState().applyRollUp(ROLL_UP, false);
  expect(store.getState().model.dataTables!.map(({ name }) => name)).toEqual(['Steps', 'Steps 2']);
});
