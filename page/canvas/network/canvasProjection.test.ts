/*
 * Checks how a network becomes cards and links on the canvas, and how the canvas then follows
 * changes, moves its view and picks the shown cases. Most tests write a small model with node,
 * links and modelOf, then run it through project, which fills in lookups that find nothing unless
 * a test overrides them. Some compare with toBe instead of toEqual, because there the point is
 * that the very same object comes back.
 */
import { expect, test } from 'vitest';
import type { Model, Network, Node, ParentLink } from '../../../common/document/documentTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import { bridgeHiddenNodes, type FloatingEdgeData } from './canvasEdges';
import { type CanvasLookups, projectNetworkCanvas } from './canvasProjection';
import { followProjection } from './flowElements';
import { shownCases } from './shownCases';
import { focusViewport } from './useCanvasViewport';

const at = (x: number, y = 0) => ({ graph: { position: { x, y } } });
/**
 * What more gives replaces a whole field, so a test that passes configuration has to repeat its
 * type.
 */
const node = (id: string, more: Partial<Node> = {}): Node => ({
  id,
  name: id.toUpperCase(),
  configuration: { type: 'ContinuousInterval', simulated: true },
  graphics: at(0),
  ...more,
});
const hidden = (id: string) => node(id, { graphics: { ...at(0), visible: false } });
/**
 * Reads "a b 1, a b" as two links from a to b, the first with lag 1 and the second without the
 * field.
 */
const links = (text: string): ParentLink[] =>
  text.split(',').map((pair) => {
    const [parent, child, lag] = pair.trim().split(' ');
    return { parent, child, ...(lag && { lag: Number(lag) }) };
  });

/**
 * The case id c is the one that the lookups in nothing show, so the projection finds its primary
 * case.
 */
function modelOf(nodes: Node[], parentLinks = '', more: Partial<Network> = {}): Model {
  const network = { id: 'net', name: 'Net', nodes, links: parentLinks ? links(parentLinks) : [], ...more };
  return { networks: [network], dataSets: [{ id: 'c', observations: [], results: [] }] };
}

const nothing: CanvasLookups = {
  cases: [{ id: 'c', color: '#000', failed: false }],
  result: () => null,
  observation: () => null,
};
const project = (model: Model, lookups: Partial<CanvasLookups> = {}) =>
  projectNetworkCanvas(model, 'net', { ...nothing, ...lookups });

test('a path through hidden nodes is one link, and a direct one wins over it', () => {
  const isHidden = (id: string) => id.startsWith('h');
  // h1 and h2 link to each other, so the walk ends only if it remembers the hidden nodes it has
  // passed.
  const loop = links('a h1, h1 h2, h2 h1, h2 b');
  expect(bridgeHiddenNodes(['a', 'b'], loop, isHidden)).toEqual([
    { source: 'a', target: 'b', label: undefined, passThrough: true },
  ]);
  // The direct link stands last and is taken first, so the path that reaches b afterwards must
  // leave it alone.
  const direct = [...loop, { parent: 'a', child: 'b', label: 'causes' }];
  expect(bridgeHiddenNodes(['a', 'b'], direct, isHidden)).toMatchObject([
    { label: 'causes', passThrough: false },
  ]);
});

test.each([
  ['a b 1, a b 2', [1, 2], '6 3'],
  ['a b, a b 1, a b 2', [0, 1, 2], undefined],
])('the links %s of a dynamic network are one line', (text, lags, dash) => {
  // Both links become one edge, so the first edge holds the lags of the pair.
  const [edge] = project(modelOf([node('a'), node('b')], text, { kind: 'dynamic' })).edges;
  expect((edge.data as FloatingEdgeData).lags).toEqual(lags);
  expect(edge).toMatchObject({ style: { strokeDasharray: dash } });
});

test('hidden nodes, and marks that end at them, are not drawn', () => {
  const confounders = [
    { a: 'a', b: 'h' },
    { a: 'a', b: 'b' },
  ];
  // The only way from a to b leads through h, which gives a bridge; the mark between a and h goes
  // because one end is hidden.
  const { nodes, edges } = project(modelOf([node('a'), hidden('h'), node('b')], 'a h, h b', { confounders }));
  expect(nodes.map(({ id }) => id)).toEqual(['a', 'b']);
  expect(edges.map(({ id }) => id)).toEqual(['a->b', 'confounder:a|b']);
});

const result: NodeResult = {
  node: 'a',
  resultValues: [
    { label: '0 - 1', value: 0.4 },
    { label: '1 - 2', value: 0.6 },
  ],
  summaryStatistics: { mean: 1 },
};
/**
 * Gives the node a result as well as the entries, so the tests can tell which of the two a card
 * shows.
 */
const observing = (...values: (string | number)[]): Partial<CanvasLookups> => ({
  result: () => result,
  observation: (id) => ({ node: id, entries: values.map((value) => ({ value })) }),
});

test('an observed number stands in place of the result', () => {
  const model = modelOf([node('a')]);
  // A single number becomes one bar of value 1, and the statistics of the result are left out with
  // its bars.
  const [{ data }] = project(model, observing(3.5)).nodes;
  expect(data).toMatchObject({ observed: 3.5, rawMarginals: [{ label: '3.5', value: 1 }] });
  expect(data.summaryStatistics).toBeUndefined();
  // Two entries are no single number, so the result stays on the card and keeps its mean.
  const soft = project(model, observing('0 - 1', '1 - 2')).nodes[0].data;
  expect(soft).toMatchObject({ observed: 'soft observation', softEvidence: true, stale: false });
  expect(soft.summaryStatistics).toEqual({ mean: 1 });
});

test('a result of before the last change is shown as such until there is a new one', () => {
  const model = modelOf([node('a')]);
  // There is no current result here, so the earlier one is asked for and marked stale.
  const { data } = project(model, { staleResult: () => result }).nodes[0];
  expect(data).toMatchObject({ stale: true, rawMarginals: result.resultValues });
  expect(project(model, { result: () => result, staleResult: () => null }).nodes[0].data.stale).toBe(false);
});

test('an edit leaves the data of all other nodes as they were, but not that of children whose parent changed', () => {
  // Both models share these node objects, apart from the renamed one, because data is kept per
  // node object.
  const nodes = [node('a'), node('b'), node('c')];
  const before = project(modelOf(nodes, 'a b')).nodes;
  const renamed = project(modelOf([{ ...nodes[0], name: 'New' }, nodes[1], nodes[2]], 'a b')).nodes;
  expect(renamed[0].data.name).toBe('New');
  expect(renamed[2].data).toBe(before[2].data);
  // The nodes are the same objects again, but the observation is new, so the kept data must not be
  // used.
  const observed = project(modelOf(nodes, 'a b'), observing(1)).nodes;
  expect(observed[2].data.observed).toBe(1);
});

test('a card follows the new name of a node that its table names, though no link leads from it', () => {
  // The table names a as a partition while the model has no links, so the name can reach the
  // definition only through the partitions.
  const table = { type: 'Partitioned' as const, partitions: ['a'], expressions: ['1'] };
  const child = node('b', { configuration: { type: 'ContinuousInterval', simulated: true, table } });
  // The child stays the same object in both calls; only the name of a differs.
  const definitionWith = (name: string) =>
    project(modelOf([node('a', { name }), child])).nodes.find(({ id }) => id === 'b')!.data.definition;
  expect(definitionWith('Sex')).toMatchObject({ on: ['Sex'] });
  expect(definitionWith('Gender')).toMatchObject({ on: ['Gender'] });
});

test('the canvas keeps its selection and what is being dragged when the network changes', () => {
  const [a, b] = project(modelOf([node('a'), node('b')])).nodes;
  const [first, second] = followProjection([], [a, b]);
  // The first node is selected and being dragged, the second only selected.
  const present = [
    { ...first, selected: true, dragging: true, position: { x: 77, y: 7 } },
    { ...second, selected: true },
  ];
  const moved = followProjection(present, [
    { ...a, position: { x: 1, y: 1 } },
    { ...b, position: { x: 2, y: 2 } },
  ]);
  // A dragged node keeps its own position and ignores the projected one, or it would jump away
  // from the pointer.
  expect(moved[0]).toBe(present[0]);
  expect(moved[1]).toMatchObject({ selected: true, position: { x: 2, y: 2 } });
});

test('the view follows a new node only as far as needed, and brings what is gone to into the middle', () => {
  const nodes = followProjection([], project(modelOf([node('a', { graphics: at(100, 500) })])).nodes);
  const view = { x: 0, y: 0, zoom: 0.5 };
  const size = { width: 800, height: 600 };
  const shown = (request: object, from = view) =>
    focusViewport(nodes, { id: 'a', ...request }, 'net', from, size);
  // The card at (100, 500) has its middle at (192, 570). At zoom 0.8 that point lands on (400,
  // 300), the middle of the 800 by 600 view.
  expect(shown({ minZoom: 0.8 })).toEqual({ x: 400 - 192 * 0.8, y: 300 - 570 * 0.8, zoom: 0.8 });
  // minZoom is a lower limit: a view that is already closer keeps its zoom.
  expect(shown({ minZoom: 0.8 }, { ...view, zoom: 1.2 })?.zoom).toBe(1.2);
  // At zoom 0.5 the card starts at (50, 250) on the screen and lies fully in view, so nothing
  // moves.
  expect(shown({})).toEqual(view);
  // At zoom 1 the bottom of the card, at 640, is below the view. Moving y to -150 puts it at 490,
  // which leaves 110 free beneath it; x stays.
  expect(shown({}, { x: 0, y: 0, zoom: 1 })).toEqual({ x: 0, y: 600 - 110 - 640, zoom: 1 });
  expect(shown({ networkId: 'other' })).toBeNull();
  expect(shown({ id: 'gone' })).toBeNull();
});

test('the shown cases keep the colours of their place among the user’s own', () => {
  const own = (id: string) => ({ id, observations: [], results: [] });
  // x is derived for a network, so it is not among the user's own cases and is left out even when
  // asked for.
  const dataSets = [own('1'), { ...own('x'), derivedFor: { network: 'net' } }, own('2'), own('3')];
  const model = { ...modelOf([]), dataSets };
  // Asked for as 3, 2, the cases come back in the order of the model.
  const shown = shownCases(model, { shownCaseIds: ['3', '2', 'x'], caseCalcErrors: { 3: 'failed' } });
  expect(shown.map(({ id, failed }) => [id, failed])).toEqual([
    ['2', false],
    ['3', true],
  ]);
  // Case 2 has the same colour beside case 3 as when it is shown as the active case.
  expect(shown[0].color).toBe(shownCases(model, { activeCaseId: '2' })[0].color);
  expect(shownCases(model)[0].id).toBe('1');
});
