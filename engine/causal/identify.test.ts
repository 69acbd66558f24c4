/*
 * Tests which nodes have to be adjusted for to identify an effect, and the order in which
 * descendants are listed. Graphs are written as short texts of letter pairs, which modelOf turns
 * into a model with one network.
 */
import { expect, test } from 'vitest';
import type { Confounder, Model, Node } from '../../common/document/documentTypes';
import { descendantsOf, identifyEffect } from './identify';

/** Nodes are single letters, links pairs of them. Capital letters are latent. */
function modelOf(links: string, confounders: Confounder[] = []): Model {
  const pairs = links.split(' ');
  // Capitals sort before “a”, which is what marks them as latent; the set keeps one node per
  // letter, in order of first appearance.
  const nodes = [...new Set(pairs.join(''))].map((id) => ({ id, name: id, latent: id < 'a' }) as Node);
  const inside = pairs.map(([parent, child]) => ({ parent, child }));
  return { id: 'm', networks: [{ id: 'n', name: 'n', nodes, links: inside, confounders }], dataSets: [] };
}
const named = (ids: string) => Array.from(ids, (node) => ({ node, network: 'n' }));

test.each([
  { links: 'xy', adjust: '' },
  { links: 'zx zy xy', adjust: 'z' },
  // The mediator is part of the effect, and the collider would open a path.
  { links: 'xm my xc yc', adjust: '' },
  { links: 'ax az bz by xy', adjust: '' },
  // Both trails are closed only together.
  { links: 'ax ay bx by xy', adjust: 'ab' },
  // A latent cause is reached through what it acts by.
  { links: 'Ux Uz zy xy', adjust: 'z' },
  { links: 'xy wy zw zx', adjust: 'z' },
  { links: 'xy zy xz', treatments: 'xz', adjust: '' },
  { links: 'Ux Uy xy', reason: 'an unmeasured common cause of “x” and “y”' },
  { links: 'yx', reason: 'there is no causal path from “x” to “y”: its effect is 0' },
  { links: 'xz zw zy wy', treatments: 'xw', reason: 'that the treatments change themselves' },
])('what to adjust for in $links', ({ links, treatments = 'x', adjust, reason }) => {
  const found = identifyEffect(modelOf(links), named(treatments), named('y')[0]);
  const hasNoPath = !!reason?.startsWith('there is no causal path');
  expect(found.identifiable).toBe(reason === undefined || hasNoPath);
  // The order of the set is compared too. For “xy wy zw zx” either z or w would close the trail,
  // and z is expected because it is next to x.
  expect(found.adjustmentSet.map(({ node }) => node).join('')).toBe(adjust ?? '');
  expect(found.reason ?? '').toContain(reason ?? '');
  // A missing path counts as identifiable, with an effect of 0, and yet carries a reason.
  expect(!!found.noPath).toBe(hasNoPath);
});

test('a mark between two nodes is a common cause that nobody measured', () => {
  const [x, m, y] = named('xmy');
  const marked = modelOf('xm my', [{ a: 'x', b: 'y' }]);
  expect(identifyEffect(marked, [x], y).identifiable).toBe(false);
  // The path from x through the hidden cause to m meets at y, a collider that nobody adjusts for,
  // so it stays closed.
  expect(identifyEffect(marked, [x], m).identifiable).toBe(true);
});

test('descendants across networks come after their parents', () => {
  const model = modelOf('ab ac cb xa');
  model.networks.push({ ...modelOf('pq').networks[0], id: 'o' });
  model.links = [
    { sourceNetwork: 'n', sourceNode: 'b', targetNetwork: 'o', targetNode: 'p', type: 'Marginals' },
  ];
  // c comes before b because it is also a parent of b, although a links to b first. The parent x
  // is absent, and p and q follow through the link between networks.
  expect(descendantsOf(model, { node: 'a', network: 'n' })).toEqual([
    ...named('cb'),
    { node: 'p', network: 'o' },
    { node: 'q', network: 'o' },
  ]);
  expect(() => descendantsOf(model, { node: 'gone', network: 'n' })).toThrow('no node “gone”');
});
