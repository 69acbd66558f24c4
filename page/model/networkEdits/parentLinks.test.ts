import { expect, test, vi } from 'vitest';
import type { Network, ParentLink } from '../../../common/document/documentTypes';
import { shownNotes } from '../notices/notifications';
import { linkedModel, storeWith, yesNoNode } from '../store/testing/storeFixture';

function storeWithLinks(links: ParentLink[], kind?: Network['kind']) {
  const model = linkedModel();
  const count = (id: string) => links.filter(({ child }) => child === id).length;
  const nodes = ['a', 'b', 'c'].map((id) => yesNoNode(id, id, count(id)));
  model.networks[0] = { id: 'weather', name: 'Weather', nodes, links, ...(kind && { kind }) };
  const store = storeWith(model);
  return { store, links: () => store.getState().model.networks[0].links };
}

test('an ordinary network takes no loop and no second link', () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  const { store, links } = storeWithLinks([{ parent: 'a', child: 'b' }]);
  const { canLink, addLink, deleteLink } = store.getState();
  expect([canLink('a', 'a'), canLink('b', 'a'), canLink('a', 'b'), canLink('a', 'x')]).toEqual(
    Array(4).fill(false),
  );
  addLink('b', 'a');
  expect(links()).toHaveLength(1);
  expect(log).toHaveBeenCalledWith('[link] rejected b→a (cycle or duplicate)');

  addLink('b', 'c');
  expect(links()).toHaveLength(2);
  expect(store.getState().model.networks[0].nodes[2].configuration.table!.probabilities).toEqual([
    [0.75, 0.75],
    [0.25, 0.25],
  ]);
  deleteLink('b', 'c');
  expect(store.getState().modLog.weather.map(({ text }) => text)).toEqual(['Link added', 'Link removed']);
});

test('in a dynamic network a link that closes a loop reads the step before', () => {
  const { store, links } = storeWithLinks([{ parent: 'a', child: 'b' }], 'dynamic');
  const { addLink, setLinkLags, setLinkLabel } = store.getState();
  addLink('b', 'a');
  addLink('a', 'a');
  expect(links().slice(1)).toEqual([
    { parent: 'b', child: 'a', lag: 1 },
    { parent: 'a', child: 'a', lag: 1 },
  ]);
  expect(shownNotes().map(({ title }) => title)).toEqual(Array(2).fill('Linked from the previous step'));

  setLinkLabel('b', 'a', ' back ');
  setLinkLags('b', 'a', [2.6, 2, 0]);
  expect(links()[1]).toEqual({ parent: 'b', child: 'a', lag: 2, label: 'back' });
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
  const before = store.getState().model;
  const { reorderParent, setParentOrder } = store.getState();
  reorderParent('c', 0, -1);
  setParentOrder('c', ['nobody', 'a']);
  expect(store.getState().model).toBe(before);

  setParentOrder('c', ['nobody', 'b']);
  expect(links()).toEqual([
    { parent: 'b', child: 'c', lag: 2, label: 'late' },
    { parent: 'a', child: 'c' },
  ]);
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
