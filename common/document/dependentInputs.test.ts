/*
 * Checks that `findDependentInputs` names the two source nodes that a network reads as independent
 * although they share a cause. Each case is a string of links that `modelOf` turns into a model of
 * four networks, of which the first finding is compared. One table runs with DD as the default
 * engine, the other with particles as the default and one network pinned to DD.
 */
import { expect, test } from 'vitest';
import { findDependentInputs } from './dependentInputs';
import type { Model, NetworkLinkType } from './documentTypes';

/** Networks of nodes "x", "y" and "z", with links inside of them and between them, as in "A.x B.y". */
function modelOf(links: string, type?: NetworkLinkType) {
  const ends = links.split(', ').map((link) => link.split(' ').map((end) => end.split('.')));
  const networks = [...'ABCD'].map((id) => ({
    id,
    nodes: [...'xyz'].map((node) => ({ id: node })),
    links: ends.flatMap(([[a, parent], [b, child]]) => (a === id && b === id ? [{ parent, child }] : [])),
  }));
  // The type goes only on links between networks; left undefined, it counts as "Marginals", so a
  // distribution is passed.
  const between = ends.flatMap(([[sourceNetwork, sourceNode], [targetNetwork, targetNode]]) =>
    sourceNetwork === targetNetwork ? [] : [{ sourceNetwork, sourceNode, targetNetwork, targetNode, type }],
  );
  return { networks, links: between, dataSets: [] } as unknown as Model;
}

test.each<[string, string, NetworkLinkType | undefined, string | undefined]>([
  ['two nodes of one cause', 'A.x A.y, A.x A.z, A.y B.x, A.z B.y', undefined, 'A.y A.z'],
  ['a cause two networks away', 'A.x B.x, A.x C.x, B.x B.y, B.y D.x, C.x D.y', undefined, 'B.y C.x'],
  ['a node and its own child', 'A.x A.y, A.x B.x, A.y B.y', 'MarginalForward', 'A.x A.y'],
  ['one node read twice', 'A.x B.x, A.x B.y', undefined, undefined],
  ['nodes without a common cause', 'A.x B.x, A.y B.y, C.x B.z', undefined, undefined],
  ['plain numbers', 'A.x A.y, A.x B.x, A.y B.y', 'Mean', undefined],
])('finds what DD takes as independent: %s', (_, links, type, sources) => {
  const found = findDependentInputs(modelOf(links, type), false);
  expect(found[0]?.sources.map(({ network, node }) => `${network}.${node}`).join(' ')).toBe(sources);
  // With particles as the default no network here stays on DD, so the search ends before it looks
  // at a link.
  expect(findDependentInputs(modelOf(links, type), true)).toEqual([]);
});

test.each<[string, string, string, NetworkLinkType, string | undefined]>([
  ['what comes from a network on DD', 'A.y B.x, A.z B.y', 'A', 'Marginals', 'A.y A.z'],
  ['what has passed one on the way', 'A.y B.x, A.z C.x, B.x D.x, C.x D.y', 'B', 'MarginalForward', 'B.x C.x'],
  [
    'but not what others read of it together',
    'A.y B.x, A.y C.x, B.x D.x, C.x D.y',
    'A',
    'Marginals',
    undefined,
  ],
])('finds what particles take as independent: %s', (_, links, onDd, type, sources) => {
  // The two links put in front make A.x the common cause of A.y and A.z. The case with B on DD
  // needs "MarginalForward": "Marginals" would join A, C and D into one group that reads only B.x,
  // and a single read gives no finding.
  const model = modelOf(`A.x A.y, A.x A.z, ${links}`, type);
  model.networks.find(({ id }) => id === onDd)!.settings = { engine: 'dd' };
  const found = findDependentInputs(model, true);
  expect(found[0]?.sources.map(({ network, node }) => `${network}.${node}`).join(' ')).toBe(sources);
});
