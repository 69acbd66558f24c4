/*
 * Checks the store's actions for groups of networks and groups of nodes: membership, order and the
 * layout on expanding. A network, or a node within its network, belongs to one group at a time, so
 * joining one leaves another, and a group left empty disappears. The layout test works with card
 * positions on the map and compares distances rather than absolute places.
 */
import { expect, test } from 'vitest';
import type { Network, Position } from '../../../common/document/documentTypes';
import { linkedModel, linkedStore, storeWith } from '../store/testing/storeFixture';

function networkAt(id: string, mapPosition?: Position): Network {
  return { id, name: id, nodes: [], links: [], ...(mapPosition && { mapPosition }) };
}

test('a network stands in one group, and groups that lose their last one go', () => {
  const store = linkedStore();
  const { createGroup, addToGroup, applyAutoGroups } = store.getState();
  const groups = () =>
    store.getState().model.groups!.map(({ id, label, members }) => [id, label, ...members]);
  expect(createGroup(undefined, ['weather'])).toBe('grp-1');
  expect(createGroup('Roads', ['road'])).toBe('grp-2');
  // Weather moves out of "grp-1", which goes with its only member; the new group stands at the
  // end.
  expect(createGroup(undefined, ['weather'])).toBe('grp-3');
  expect(groups()).toEqual([
    ['grp-2', 'Roads', 'road'],
    ['grp-3', 'Group 2', 'weather'],
  ]);
  addToGroup('grp-3', ['road']);
  expect(groups()).toEqual([['grp-3', 'Group 2', 'weather', 'road']]);
  // Weather and road are both in a group already, so automatic grouping adds none.
  applyAutoGroups('add');
  expect(groups()).toHaveLength(1);
});

test('node groups move among those of their network', () => {
  const group = (id: string, network: string) => ({ id, network, label: id, members: ['wet'] });
  const store = linkedStore({ nodeGroups: [group('a', 'road'), group('b', 'weather'), group('c', 'road')] });
  const { moveNodeGroup, addToNodeGroup } = store.getState();
  const ids = () => store.getState().model.nodeGroups!.map(({ id }) => id);
  // Already the first group of road, so there is no move and no undo step.
  moveNodeGroup('a', -1);
  expect(store.getState().past).toEqual([]);
  // The neighbour is "c", the next group of road. The two swap places around "b", which belongs to
  // weather and keeps its position.
  moveNodeGroup('a', 1);
  expect(ids()).toEqual(['c', 'b', 'a']);
  // The node of the same id in the other network keeps its group.
  addToNodeGroup('a', ['wet', 'slip']);
  expect(ids()).toEqual(['b', 'a']);
});

test('an expanded group lays out its networks only where they lie badly, clear of other cards', () => {
  // These cards overlap by 50 by 18, given a card of 140 by 68, and still count as well placed.
  const close = [networkAt('a', { x: 0, y: 0 }), networkAt('b', { x: 90, y: 50 })];
  const group = { id: 'g', label: 'G', members: ['a', 'b'], collapsed: true, mapPosition: { x: 50, y: 0 } };
  const settled = storeWith(linkedModel({ networks: close, links: [], groups: [group] }));
  settled.getState().setGroupCollapsed('g', false);
  expect(settled.getState().model.networks).toEqual(close);
  expect(settled.getState().focusNetworksRequest).toMatchObject({ ids: ['a', 'b'], select: true });

  const members = ['a', 'b', 'c', 'd', 'e'];
  // One network has no position and the others share a single spot, so a new layout is needed. The
  // network outside the group stands at the group's centre, in the way.
  const networks = [
    ...members.map((id) => networkAt(id, id === 'c' ? undefined : { x: 0, y: 0 })),
    networkAt('other', { x: 0, y: 0 }),
  ];
  const store = storeWith(
    linkedModel({ networks, links: [], groups: [{ ...group, members, mapPosition: { x: 0, y: 0 } }] }),
  );
  store.getState().setGroupCollapsed('g', false);
  const placed = store.getState().model.networks;
  expect(placed[5].mapPosition).toEqual({ x: 0, y: 0 });
  // The third is skipped. The fourth lies right below the first, so the cards stand in rows of
  // three.
  const [first, second, , fourth] = placed.map(({ mapPosition }) => mapPosition!);
  // Cells of a card and its gap: 220 wide and 148 high.
  expect([second.x - first.x, second.y - first.y]).toEqual([220, 0]);
  expect([fourth.x - first.x, fourth.y - first.y]).toEqual([0, 148]);
  // The card at the centre keeps 50 free about it.
  const covers = ({ x, y }: Position) => x < 190 && x + 140 > -50 && y < 118 && y + 68 > -50;
  // The limits follow from a card at 0, 0: 140 + 50 = 190 to the right and 68 + 50 = 118 below.
  // The slice leaves out the sixth network, which is that card itself.
  expect(placed.slice(0, 5).filter(({ mapPosition }) => covers(mapPosition!))).toEqual([]);
});
