/*
 * Checks where layOutLearningNetwork puts the cards of small graphs, and which constructs
 * attachConstructNetworks gives a network. placesOf turns a line of names and a line of arrows
 * into a network with roles, lays it out and returns each place as text, so that a case fits on
 * one line.
 */
import { expect, test } from 'vitest';
import type { Model, Network } from '../../../common/document/documentTypes';
import { attachConstructNetworks } from './attachConstructNetworks';
import { layOutLearningNetwork } from './learningLayout';

/** Names in capitals are working nodes, those that begin with "p" predictions. */
function placesOf(ids: string, arrows: string) {
  const names = ids.split(' ');
  const network: Network = {
    id: 'net',
    name: 'Net',
    nodes: names.map((id) => ({ id, name: id, configuration: { type: 'Boolean' } })),
    links: arrows.split(' ').map((arrow) => {
      const [parent, child] = arrow.split('>');
      return { parent, child };
    }),
  };
  const roles = names.map((id) => [
    id,
    { working: id === id.toUpperCase(), role: id.startsWith('p') ? 'prediction' : 'parameter' },
  ]);
  // All names are passed as new nodes, and their order counts: it sets who stands further left in
  // a layer.
  const { nodes } = layOutLearningNetwork(network, { roles: Object.fromEntries(roles) }, names);
  return Object.fromEntries(
    nodes.map(({ id, graphics }) => {
      const { x, y } = graphics!.graph!.position!;
      return [id, `${x},${y}`];
    }),
  );
}

// Columns are 300 apart, layers 290, and working nodes under one card 80. With "a>c b>c" the
// widest layer has two cards, so c is indented by half a column, 150. Y under X stands at 290 + 80
// = 370. Where X and Y both serve a and b, they wait for the grid: Z takes 290 under a first, and
// the grid starts a layer below that, at 580. Six shown nodes in one layer exceed the longest row
// of 5 and are packed instead.
test.each([
  ['a b c', 'a>b b>c', { a: '0,0', b: '0,290', c: '0,580' }],
  ['a b c', 'a>c b>c', { a: '0,0', b: '300,0', c: '150,290' }],
  // A prediction stands last in its layer, then under the one prediction that it reads.
  ['a p1 b p2', 'a>p1 a>b p1>p2', { a: '150,0', b: '0,290', p1: '300,290', p2: '300,580' }],
  // Another card stands there already.
  ['a p1 b c d p2', 'a>b a>c a>d p1>p2', { p1: '600,0', d: '600,290', p2: '900,290' }],
  ['a X Y', 'a>X a>Y', { a: '0,0', X: '0,290', Y: '0,370' }],
  ['a b X Y Z', 'a>X b>X a>Y b>Y X>Z', { X: '0,580', Y: '300,580', Z: '0,290' }],
  ['c X', 'X>c', { c: '0,0', X: '0,290' }],
  // More than fit into a row: what no link joins is packed, and what serves several stands below everything.
  ['a b c d e f X', 'a>X b>X', { a: '0,0', c: '600,0', d: '0,290', f: '600,290', X: '0,580' }],
  [
    'a1 b1 a2 b2 a3 b3 a c',
    'a1>a a2>a a3>a b1>c b2>c b3>c',
    { a1: '0,0', a3: '600,0', a: '300,290', b1: '900,0', b3: '1500,0', c: '1200,290' },
  ],
  // What reads the others through working nodes stands below them.
  ['a b c d e f p X', 'a>p b>X c>X d>X e>X f>X X>p', { b: '0,0', e: '0,290', p: '300,580' }],
  ['m a b c d e f', 'm>a m>b m>c m>d m>e m>f', { m: '300,0', a: '0,290', c: '600,290', d: '0,580' }],
])('%s with %s', (ids, arrows, expected) => {
  // Only the nodes that a case names are compared; the others may stand anywhere.
  expect(placesOf(ids, arrows)).toMatchObject(expected);
});

test('a construct owns the network that holds nothing but its nodes', () => {
  const node = (id: string) => ({ id, name: id, configuration: { type: 'Boolean' } }) as const;
  const construct = (id: string, group: string) => ({ id, group, kind: 'glm', spec: {} }) as const;
  const model: Model = {
    networks: [
      { id: 'all', name: 'All', nodes: [node('a'), node('b')], links: [] },
      { id: 'part', name: 'Part', nodes: [node('a'), node('c')], links: [] },
    ],
    dataSets: [],
    nodeGroups: [
      { id: 'g1', network: 'all', label: '1', members: ['a', 'b rate'] },
      { id: 'g2', network: 'part', label: '2', members: ['a'] },
    ],
    constructs: [construct('construct1', 'g1'), construct('construct2', 'g1'), construct('construct3', 'g2')],
  };
  const attached = attachConstructNetworks(model);
  // The first construct takes "all", whose nodes a and b are both in g1. The second has the same
  // group but finds the network owned. The third gets none, as g2 lacks node c.
  expect(attached.constructs!.map(({ network }) => network)).toEqual(['all', undefined, undefined]);
  // Two constructs still have no network, so the second run searches again, finds nothing to add
  // and returns the same object.
  expect(attachConstructNetworks(attached)).toBe(attached);
});
