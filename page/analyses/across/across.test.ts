/*
 * Checks how shared quantities are found and ranked, when networks count as dependent or as
 * learning from the same data, which data reach the classical tests, and which networks enter a
 * comparison. Small builders make models with only the fields these functions need, and each test
 * varies one circumstance. No page is rendered and no calculation is run.
 */
import { expect, test } from 'vitest';
import type { Model, Network } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { acrossNetworksSpec } from './acrossRead';
import { learnedQuantityData } from './learnedQuantityData';
import { dependenceNote, sameDataNote, sharedNodeIds } from './sharedQuantities';

/**
 * The name is the id in capitals, so an expected text such as "A feeds B" also proves that names
 * are shown and not ids. The nodes come last and cannot be replaced through the extra fields.
 */
const network = (id: string, nodes: string[], more: Partial<Network> = {}): Network => ({
  ...{ id, name: id.toUpperCase(), links: [], ...more },
  nodes: nodes.map((node) => ({ id: node, name: '', configuration: { type: 'ContinuousInterval' } })),
});
/**
 * The id serves as the network too, so a construct belongs to the network of the same id.
 */
const learned = (id: string, kind: LearningConstruct['kind'], spec: object, parameters: string[]) => ({
  ...{ id, kind, network: id, group: '', spec },
  roles: Object.fromEntries(parameters.map((node) => [node, { role: 'parameter' }])),
});
const link = (sourceNetwork: string, targetNetwork: string) => ({
  ...{ sourceNetwork, targetNetwork, sourceNode: 'p', targetNode: 'p' },
  type: 'Marginals' as const,
});
const modelOf = (networks: Network[], more: Partial<Model> = {}): Model => ({
  ...{ networks, dataSets: [], links: [], ...more },
});

test('what most networks share is offered first, and what was learned before the rest', () => {
  // The copy is derived from an analysis and does not count as a network of its own, which leaves
  // "rare" in one network and off the list.
  const copy = network('twin', ['rare'], { derivedFrom: { analysis: 'x' } as never });
  const networks = [
    network('a', ['size', 'p', 'q', 'rare']),
    network('b', ['size', 'p', 'q']),
    network('c', ['q']),
    copy,
  ];
  const constructs = [learned('a', 'betaBinomial', {}, ['p'])];
  const found = sharedNodeIds(modelOf(networks, { constructs }));
  // Here q is in three networks, p and size in two each; p goes ahead of size because network a
  // learned it.
  expect(found.map(({ node }) => node)).toEqual(['q', 'p', 'size']);
  expect(found[0].networks).toEqual(['a', 'b', 'c']);
});

test('nodes that are only numbered alike are one quantity when they have one name', () => {
  const named = (id: string, name: string) => {
    const made = network(id, ['node_1']);
    return { ...made, nodes: made.nodes.map((node) => ({ ...node, name })) };
  };
  // Success and success match despite the capital, and the first spelling is kept. Delay has the
  // same node id but another name, so network a is left out.
  const found = sharedNodeIds(modelOf([named('a', 'Delay'), named('b', 'Success'), named('c', 'success')]));
  expect(found).toEqual([{ node: 'node_1', name: 'Success', networks: ['b', 'c'] }]);
});

test('networks that rest on one another are not compared as if apart', () => {
  const networks = ['a', 'b', 'c'].map((id) => network(id, ['p']));
  const fed = modelOf(networks, { links: [link('a', 'b'), link('a', 'c')] });
  // The networks are given as b, a, yet the text follows the direction of the link.
  expect(dependenceNote(fed, ['b', 'a'])).toMatch(/^A feeds B/);
  // The common source a is not among the networks asked about and must be found all the same.
  expect(dependenceNote(fed, ['b', 'c'])).toMatch(/^B and C are both fed by A/);
  expect(dependenceNote(modelOf(networks), ['a', 'b', 'c'])).toBeUndefined();

  const learnedFrom = (id: string, x: number) => learned(id, 'betaBinomial', { rows: [{ n: 9, x }] }, ['p']);
  // Only a and c have equal rows, 2 out of 9, so the pair a and b raises no note.
  const constructs = [learnedFrom('a', 2), learnedFrom('b', 3), learnedFrom('c', 2)];
  const model = modelOf(networks, { constructs });
  expect(sameDataNote(model, ['a', 'b', 'c'])).toMatch(/^A and C learn from the same data/);
  expect(sameDataNote(model, ['a', 'b'])).toBeUndefined();
});

test('the classical tests get the rows of the node alone, and none with a blank', () => {
  // The last two rows each lack a figure, one as an empty text and one as null, to cover both
  // kinds of blank.
  const rows = [
    { group: 'East', events: 3, exposure: 10 },
    { group: 'North East', events: 5, exposure: 20 },
    { group: 'North East', events: 7, exposure: '' },
    { group: 'North East', events: null, exposure: 4 },
  ];
  // The node name has the group without its space. The third is a parameter that belongs to no
  // single group, so it has no data of its own.
  const nodes = ['rate_East', 'rate_NorthEast', 'mu'];
  const constructs = [learned('a', 'eventRate', { rows, pooling: 'perGroup' }, nodes)] as never;
  const model = modelOf([network('a', nodes)], { constructs });
  const dataOf = (node: string) => learnedQuantityData(model, 'a', node);
  // East is also the end of North East, so this fails if groups are matched by their ending.
  expect(dataOf('rate_East')).toEqual({ type: 'rate', events: 3, exposure: 10 });
  expect(dataOf('rate_NorthEast')).toEqual({ type: 'rate', events: 5, exposure: 20 });
  expect(dataOf('mu')).toBeUndefined();
});

test('a network that lost the quantity is left out, and one alone is not compared', () => {
  const model = modelOf([network('a', ['p']), network('b', ['p']), network('c', ['q'])]);
  const nodes = ['a', 'b', 'c'].map((each) => ({ network: each, node: 'p' }));
  // Network c has only q and is dropped, which still leaves two to compare.
  expect(acrossNetworksSpec(model, { nodes }, 'case')).toMatchObject({ networks: ['a', 'b'], node: 'p' });
  // Without a, only b has the quantity, and there is nothing to compare it with.
  expect(acrossNetworksSpec(model, { nodes: nodes.slice(1) }, 'case')).toBeUndefined();
});
