/*
 * Checks which nodes and arrows stay connected to a focus node under given observations, first
 * inside one network and then across linked ones. Node ids are single letters, so a string such as
 * "ab bc" describes a whole graph and `new Set('b')` a set of nodes.
 */
import { expect, test } from 'vitest';
import { activeTrails, crossNetworkActiveTrails } from './activeTrails';
import type { Model, ParentLink } from './documentTypes';
import { nodeKey } from './ids';

function links(text: string): ParentLink[] {
  return text.split(' ').map((arrow) => ({ parent: arrow[0], child: arrow[1] }));
}

// Blocked and observed nodes are passed apart because they act differently. Observing b without
// certainty leaves the chain open, as in the third row. Observing d opens the collider c above it,
// so b is reached while c itself stays active.
test.each([
  // Chain a → b → c.
  ['ab bc', [], [], 'b c'],
  ['ab bc', ['b'], ['b'], ''],
  ['ab bc', [], ['b'], 'b c'],
  // Collider a → c ← b, with d below it.
  ['ac bc cd', [], [], 'c d'],
  ['ac bc cd', ['c'], ['c'], 'b'],
  ['ac bc cd', ['d'], ['d'], 'b c'],
  // Common cause b of a and c.
  ['ba bc', ['b'], ['b'], ''],
])('from a over %s with %j certain and %j observed: "%s"', (arrows, blocked, evidence, expected) => {
  const { nodes } = activeTrails({ links: links(arrows) }, 'a', new Set(blocked), new Set(evidence));
  expect(nodes.sort().join(' ')).toBe(expected);
});

test('trails lead through an unmeasured common cause, and into nothing that is forced', () => {
  const network = { links: links('gs st tc gc'), confounders: [{ a: 's', b: 'c' }] };
  const [none, t, s] = ['', 't', 's'].map((ids) => new Set(ids));
  // With t blocked, c is reached through the cause shared with s, which is itself left out of the
  // nodes.
  expect(activeTrails({ ...network, links: links('st tc') }, 's', t, t).nodes).toEqual(['c']);
  // Forcing s drops the arrows into it, g->s and the one from the hidden cause, so g->c alone
  // remains.
  expect(activeTrails(network, 'g', s, s, s)).toEqual({ nodes: ['c'], edges: ['g->c'] });
  expect(activeTrails(network, 'g', none, none).nodes.sort().join('')).toBe('cst');
});

test('a trail shows its last link into a node that blocks it', () => {
  const { edges } = activeTrails({ links: links('ab bc') }, 'a', new Set('b'), new Set('b'));
  expect(edges).toEqual(['a->b']);
});

test('trails lead through links between networks and back', () => {
  const network = (id: string, arrows: string) => ({ id, name: id, nodes: [], links: links(arrows) });
  const model: Model = {
    networks: [network('N', 'ax by'), network('M', 'pq')],
    links: [
      { sourceNetwork: 'N', sourceNode: 'x', targetNetwork: 'M', targetNode: 'p' },
      { sourceNetwork: 'N', sourceNode: 'y', targetNetwork: 'M', targetNode: 'p' },
    ],
    dataSets: [],
  };
  // The collider p is reached but closed, so the trail doesn't turn up to y.
  const open = crossNetworkActiveTrails(model, 'N', 'a', new Set(), new Set());
  expect(open).toEqual({
    activeNodes: ['x'],
    activeEdges: ['a->x'],
    networks: ['N', 'M'],
    crossLinks: ['mpl|N|x|M|p'],
  });
  // What is seen of q opens the collider p, so b is reached by way of the other network.
  const seen = new Set([nodeKey('M', 'q')]);
  expect(crossNetworkActiveTrails(model, 'N', 'a', seen, seen).activeNodes).toEqual(['x', 'y', 'b']);
});
