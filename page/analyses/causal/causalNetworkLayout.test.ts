/*
 * Checks where nodes end up when a generated network is laid out, using two tiny source networks
 * whose coordinates are easy to add up by hand. The generated nodes start without positions, so
 * each expected place must come from a source network, a link or a fallback. Both tests share the
 * source networks.
 */
import { expect, test } from 'vitest';
import type { DerivedFrom, Network, Node } from '../../../common/document/documentTypes';
import { layoutCausalNetwork, placeSplitNodes } from './causalNetworkLayout';

/**
 * Without an x the node gets no graphics at all, which is how a freshly generated node looks to
 * the layout.
 */
const at = (id: string, x?: number, y = 0): Node => ({
  ...{ id, name: id, configuration: { type: 'ContinuousInterval' } },
  ...(x !== undefined && { graphics: { graph: { position: { x, y } } } }),
});
const network = (id: string, nodes: Node[], derivedFrom?: DerivedFrom): Network => ({
  ...{ id, name: id, nodes, links: [] },
  ...(derivedFrom && { derivedFrom }),
});
const river = network('river', [at('rain', 0), at('level', 100, 50)]);
/**
 * Starting at 50 rather than 0 shows that the left edge is subtracted: the offset is 100 + 360 -
 * 50 = 410, which takes damage from 250 to 660.
 */
const town = network('town', [at('height', 50), at('damage', 250, 80)]);
const placesOf = ({ nodes }: Network) =>
  Object.fromEntries(nodes.map(({ id, graphics }) => [id, Object.values(graphics!.graph!.position!)]));

test('one network that joins several stands as these do side by side, its other world beyond them', () => {
  const home = (node: string) => ({ network: node === 'damage' ? 'town' : 'river', node });
  const joined = network(
    'cn',
    ['level', 'damage', 'damage_counterfactual', 'effect'].map((id) => at(id)),
    {
      homeOf: { level: home('level'), damage: home('damage'), damage_counterfactual: home('damage') },
      worlds: { level: 'shared', damage: 'factual', damage_counterfactual: 'counterfactual' },
      read: { factualOutcome: 'damage', counterfactualOutcome: 'damage_counterfactual', effect: 'effect' },
    },
  );
  // The town is listed first on purpose: the source passed as second argument leads, whatever the
  // order of the list.
  const { network: laidOut, groups } = layoutCausalNetwork(joined, river, { networks: [town, river] });
  // The town begins 360 right of the river, and the other world 360 right of the real one.
  expect(placesOf(laidOut)).toEqual({
    level: [100, 50],
    damage: [660, 80],
    damage_counterfactual: [660 + 560 + 360, 80],
    effect: [100, 80 + 180],
  });
  // Shared and factual nodes form no group, and the effect has no world, so a single group
  // remains.
  expect(groups).toMatchObject([{ label: 'counterfactual', members: ['damage_counterfactual'] }]);
});

test('of several networks, each stands as its source, with its inputs where these are or at the left', () => {
  const part = network(
    'cn',
    ['level', 'rain', 'damage'].map((id) => at(id)),
    {
      homeOf: {
        level: { network: 'river', node: 'level' },
        rain: { network: 'river', node: 'rain' },
        damage: { network: 'town', node: 'damage' },
      },
    },
  );
  // Only level has a link into the town, so it takes the place of height, while rain falls back to
  // 240 left of the town's leftmost node.
  const links = [
    { sourceNetwork: 'river', sourceNode: 'level', targetNetwork: 'town', targetNode: 'height' },
  ];
  const placed = placeSplitNodes(part, town, { networks: [river, town], links }, new Set(['level', 'rain']));
  expect(placesOf(placed)).toEqual({ level: [50, 0], rain: [50 - 240, 0], damage: [250, 80] });
});
