/*
 * Tests how networks written out step by step are recognised, ordered and replaced by one dynamic
 * network. Small models are built from network ids and link texts, then passed to the rules, and
 * the order, links, steps and notes that come back are compared. The cases place a link's step in
 * three ways: by the network's position in the chain, by the number in the node's id, and by what
 * the engine reports.
 */
import { expect, it } from 'vitest';
import type { Model, Network, NetworkLink, Node } from '../../../common/document/documentTypes';
import { looksWrittenOut, matchDbnOutputsToTarget, networkChainOrder, nodeStem } from './rollUpRules';

const network = (id: string, ...nodeIds: string[]): Network => ({
  id,
  name: id.toUpperCase(),
  nodes: nodeIds.map(
    (each): Node => ({ id: each, name: each, configuration: { type: 'ContinuousInterval' } }),
  ),
  links: [],
});

/** Links written "a.sales_1 > b.sales_1"; a node may be left out. */
function modelOf(networks: Network[], ...links: string[]): Model {
  const link = (text: string): NetworkLink => {
    // An end without a dot gets the node "s", which no network here holds; that is enough where
    // only the order of the networks counts.
    const [[sourceNetwork, sourceNode = 's'], [targetNetwork, targetNode = 's']] = text
      .split(' > ')
      .map((end) => end.split('.'));
    return { sourceNetwork, sourceNode, targetNetwork, targetNode };
  };
  return { networks, links: links.map(link), dataSets: [] };
}

// Only the last number is cut off, and only when a letter comes before it, so "_12" keeps its
// whole id.
it.each([
  ['sales_12', 'sales'],
  ['sales12', 'sales'],
  ['x_1_2', 'x_1'],
  ['_12', '_12'],
  ['sales', 'sales'],
])('the stem of %s is %s', (id, stem) => {
  expect(nodeStem(id)).toBe(stem);
});

it('knows a repeated step by its node names or by a chain of networks', () => {
  const [a, b, c] = ['a', 'b', 'c'].map((id) => network(id, 'x'));
  // Given out of order, so that a sorted answer can't come from the input.
  const all = ['c', 'a', 'b'];
  const chain = modelOf([a, b, c], 'a > b', 'b > c', 'a > c');
  expect(looksWrittenOut(chain, all)).toBe(true);
  expect(networkChainOrder(chain, all)).toEqual(['a', 'b', 'c']);
  // What is fixed for the run feeds every step.
  const written = modelOf([a, b, c, network('d', 'x')], 'a > b', 'a > c', 'a > d', 'b > c', 'c > d');
  expect(looksWrittenOut(written, ['d', 'c', 'b', 'a'])).toBe(true);
  // Here a and b both start unfed, so there is no single order at first. Leaving out a, which
  // feeds two networks, leaves the chain b, c, d.
  const later = modelOf(written.networks, 'a > c', 'a > d', 'b > c', 'c > d');
  expect(looksWrittenOut(later, ['d', 'c', 'b', 'a'])).toBe(true);
  // After a, both b and c are ready, and without a they are not linked at all, so neither attempt
  // finds a chain and the given order stays.
  const fork = modelOf([a, b, c], 'a > b', 'a > c');
  expect(looksWrittenOut(fork, all)).toBe(false);
  expect(networkChainOrder(fork, all)).toEqual(all);
  const single = modelOf([network('n', 'sales_1', 'sales_2'), network('m', 'a1', 'b1')]);
  expect([looksWrittenOut(single, ['n']), looksWrittenOut(single, ['m'])]).toEqual([true, false]);
});

it('carries the links out of a chain over to the dynamic network', () => {
  const chain = ['a', 'b', 'c'].map((id, i) => network(id, `sales_${i}`, `cost_${i}`));
  const model = modelOf(
    [...chain, network('plan', 'p', 'q', 'r')],
    'a > b',
    'b > c',
    'a.sales_0 > plan.p',
    'c.sales_2 > plan.q',
    'c.cost_2 > plan.r',
    'c.gone > plan.r',
  );
  const { links, outputs, notes } = matchDbnOutputsToTarget(model, network('run', 'sales', 'cost'), [
    'a',
    'b',
    'c',
  ]);
  // Sales is read at a, before the chain's end, so all its links get a step, counted from 1. Cost
  // is read only at the last network and needs none.
  expect(links.map(({ sourceNode, targetNode, step }) => [sourceNode, targetNode, step])).toEqual([
    ['sales', 'p', 1],
    ['sales', 'q', 3],
    ['cost', 'r', undefined],
  ]);
  expect(outputs).toEqual(['sales', 'cost']);
  // The names are in capitals because the helper builds them so; "gone" has no node and shows its
  // id.
  expect(notes).toEqual(['gone in C is not a node of RUN: its link to PLAN is not carried over.']);
});

it('carries the links out of one network over from the steps of its nodes', () => {
  const written = network('all', 'sales_1', 'sales_2', 'sales_3', 'cost_3', 'cost_2');
  const model = modelOf(
    [written, network('plan', 'p', 'q', 'r')],
    'all.sales_2 > plan.p',
    'all.sales_3 > plan.q',
    'all.cost_3 > plan.r',
  );
  // The lowest number, 1, is the first step, so sales_2 lies at place 1 and becomes step 2, while
  // cost_3 lies at the end.
  const { links } = matchDbnOutputsToTarget(model, network('run', 'sales', 'cost'), ['all']);
  expect(links.map(({ sourceNode, targetNode, step }) => [sourceNode, targetNode, step])).toEqual([
    ['sales', 'p', 2],
    ['sales', 'q', 3],
    ['cost', 'r', undefined],
  ]);
});

it('links by the steps that the engine found, where the networks hold several or none', () => {
  const chain = [network('fixed', 'a'), network('n1', 'x_0', 'x_1'), network('n2', 'x_2', 'x_3')];
  const model = modelOf(
    [...chain, network('plan', 'p', 'q')],
    'fixed > n1',
    'n1 > n2',
    'n1.x_1 > plan.p',
    'n2.x_3 > plan.q',
  );
  // By its position in the chain n2 would be step 3; the engine's step 4 takes precedence.
  const read = [
    { sourceNetwork: 'n1', sourceNode: 'x_1', node: 'x', step: 2 },
    { sourceNetwork: 'n2', sourceNode: 'x_3', node: 'x', step: 4 },
  ];
  const ids = chain.map(({ id }) => id);
  const { links } = matchDbnOutputsToTarget(model, network('run', 'a', 'x'), ids, { read, steps: 4 });
  expect(links.map(({ targetNode, step }) => [targetNode, step])).toEqual([
    ['p', 2],
    ['q', 4],
  ]);
});
