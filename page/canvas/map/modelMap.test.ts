/*
 * Checks the calculations behind the model map on small hand-made models: order numbers, ports,
 * link routes, collapsed groups, places of cards, thumbnails and the choice of networks to copy.
 * The helpers below build networks, links and boxes from short arguments, and the expected values
 * follow from their sizes. Places given to cards are remembered between calls under the id of the
 * model, so the tests of places depend on which id a model has.
 */
import { expect, test } from 'vitest';
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model, Network, NetworkLink, Node } from '../../../common/document/documentTypes';
import { networkLinkKey } from '../../../common/document/ids';
import { calcOrderNumbers, networkCalcOrder } from '../../rules/networks/networkCalcOrder';
import type { Box } from '../edges/edgeGeometry';
import { collapseNetworkGroups, linkKindSummary } from './groupCollapse';
import { modelLinkRoute } from './links/modelLinkRoute';
import { networkCardSize } from './mapCardSizes';
import { networksOfCards } from './mapClipboard';
import { fitSidePorts, linkedPortKeys, networkPorts, placePorts, portKey, portPoint } from './mapPorts';
import { projectModelMap, withCardPositions } from './modelMapProjection';
import { networkThumbnailData } from './networkThumbnailData';
import { portAbbreviation } from './portNames';

/**
 * The name is the id in capitals, so that an expected value shows which of the two was used.
 */
const node = (id: string, role?: 'input' | 'output'): Node => ({
  id,
  name: id.toUpperCase(),
  configuration: { type: 'Boolean', ...(role && { [role]: true }) },
});

const network = (id: string, nodes: Node[] = []): Network => ({ id, name: id, nodes, links: [] });

/** "a.x > b.y" */
const link = (text: string): NetworkLink => {
  const [[sourceNetwork, sourceNode], [targetNetwork, targetNode]] = text
    .split(' > ')
    .map((end) => end.split('.'));
  return { sourceNetwork, sourceNode, targetNetwork, targetNode, type: 'Marginals' };
};

/**
 * The id is made of the network ids, so two models of the same networks count as one model for the
 * remembered layout, even across tests.
 */
const model = (networks: Network[], links: string[] = [], more: Partial<Model> = {}): Model => ({
  id: networks.map(({ id }) => id).join(),
  networks,
  links: links.map(link),
  dataSets: [],
  ...more,
});

/**
 * The usual height of 148 leaves 100 below the card header of 48, so shares of a side read as
 * percentages.
 */
const box = (x: number, y: number, width = 200, height = 148): Box => ({
  minX: x,
  minY: y,
  maxX: x + width,
  maxY: y + height,
});

test.each([
  ['sources first', ['a.o > b.i', 'b.o > c.i'], { d: 1, a: 2, b: 3, c: 4 }],
  ['a circle last', ['a.o > b.i', 'b.o > a.i'], { d: 1, c: 2, a: 3, b: 4 }],
  ['reading itself', ['d.o > d.i', 'gone.o > a.i'], { a: 1, b: 2, c: 3, d: 4 }],
])('networks are numbered in the order of calculation: %s', (_, links, expected) => {
  // The list starts with d, so d comes first wherever no link decides. In the third case d reads
  // itself and goes last like any circle, while the link from the unknown network does not hold a
  // back.
  const networks = ['d', 'a', 'b', 'c'].map((id) => network(id));
  expect(Object.fromEntries(calcOrderNumbers(model(networks, links)))).toEqual(expected);
});

test('networks that analyses made do not count in the place that is told of one on the map', () => {
  const made = { ...network('made'), derivedFrom: { analysisId: 'x' } };
  const whole = { ...model([made, network('a')], []), analyses: [{ id: 'x' } as Analysis] };
  // Asked about a, the derived network is left out of the total; asked about the derived network
  // itself, both are counted.
  expect(networkCalcOrder(whole, 'a')).toEqual({ index: 1, total: 1 });
  expect(networkCalcOrder(whole, 'made')).toEqual({ index: 1, total: 2 });
});

test('a card shows the linked ports, and others while there is room', () => {
  const inputs = Array.from({ length: 10 }, (_, i) => node(`i${i}`, 'input'));
  const crowded = network('n', inputs);
  const linked = linkedPortKeys({ links: [link('m.o > n.i9')] });
  const { inputs: shown, hidden } = networkPorts(crowded, linked);
  // The linked i9 moves to the front and i0 to i6 fill up the eight places, which leaves 10 - 8 =
  // 2 hidden.
  expect([shown[0].id, shown.length, hidden]).toEqual(['i9', 8, 2]);
  expect(networkPorts(crowded, linked, true)).toEqual({
    inputs: [{ id: 'i9', name: 'I9' }],
    outputs: [],
    hidden: 0,
  });
  const heightOf = (nodes: Node[]) => networkCardSize(network('n', nodes), new Map(), false, new Set()).h;
  // Without links both cards show i0 to i7; the one with two more inputs hidden is 20 higher.
  expect(heightOf(inputs) - heightOf(inputs.slice(0, 8))).toBe(20);
});

test('ports look at the networks that they are linked with, in the order of their directions', () => {
  const boxes = new Map([
    ['a', box(0, 400)],
    ['north', box(600, 0)],
    ['south', box(600, 800)],
    ['above', box(0, 0)],
  ]);
  const links = ['a.s > south.i', 'a.n > north.i', 'above.o > a.i'].map(link);
  const placed = placePorts(boxes, links, [{ network: 'a', node: 'free', role: 'out', side: 'right' }]);
  const onRight = ['n', 's', 'free'].map((id) => placed.get(portKey('a', id, 'out')));
  // Seen from the middle of a at (100, 474), north lies 400 higher and south 400 lower, so n sorts
  // before s. The free port has an infinite angle and comes last. Three ports get the shares
  // 0.5/3, 1.5/3 and 2.5/3.
  expect(onRight).toEqual([1, 3, 5].map((sixth) => ({ side: 'right', frac: sixth / 6 })));
  expect(placed.get(portKey('a', 'i', 'in'))).toEqual({ side: 'top', frac: 0.5 });
  // The names of the ports at the top take the first 44 of the 100 below the header.
  const first = fitSidePorts(placed, boxes).get(portKey('a', 'n', 'out'))!;
  // The band is 44 / (148 - 48) = 0.44. Nothing lies at the bottom, so the side ports share the
  // remaining 0.56, and the first stands at a sixth of it.
  expect(first.frac).toBeCloseTo(0.44 + 0.56 / 6);
  // Half of the 100 below the header, plus the header: 48 + 50 = 98.
  expect(portPoint(200, 148, { side: 'right', frac: 0.5 })).toEqual([200, 98]);
});

test('a link runs from port to port around other cards, and waits for both of its own', () => {
  const geometry = {
    rects: new Map([
      ['a', box(0, 0)],
      ['b', box(600, 0)],
    ]),
    ports: new Map(),
  };
  // Spans x from 380 to 440 and y from -200 to 400, so it stands across the straight way at y =
  // 98.
  const wall = box(380, -200, 60, 600);
  const [direct, around] = [geometry, { ...geometry, rects: new Map([...geometry.rects, ['w', wall]]) }].map(
    (each) => modelLinkRoute(link('a.o > b.i'), each, 'orthogonal', 0)!.path,
  );
  // No ports are placed, so the link leaves the right side of a halfway below the header and ends
  // 5 short of b, whose left side is at 600.
  expect(direct).toBe('M 200 98 L 222 98 L 573 98 L 595 98');
  expect(around.split('L').length).toBeGreaterThan(5);
  expect(modelLinkRoute(link('a.o > gone.i'), geometry, 'straight', 0)).toBeNull();
});

test('a collapsed group is one card with one link to each other network', () => {
  const networks = [
    network('a', [node('o', 'output'), node('p', 'output')]),
    network('b', [node('i', 'input'), node('o', 'output')]),
    network('x', [node('i', 'input'), node('j', 'input'), node('k', 'input')]),
    network('y', [node('o', 'output')]),
  ];
  const whole = model(networks, ['a.o > b.i', 'a.p > x.i', 'b.o > x.j', 'y.o > x.k'], {
    groups: [{ id: 'g', label: 'Site', members: ['a', 'b'], collapsed: true }],
  });
  const { model: drawn, groupNodes } = collapseNetworkGroups(whole, ({ sourceNetwork }) =>
    sourceNetwork === 'a' ? 'join' : 'feed',
  );
  expect(drawn.networks.map(({ id }) => id)).toEqual(['x', 'y', 'group:g']);
  // The link from a to b lies inside the group and vanishes. Those from a.p and b.o, which end at
  // i and j, become one port named after the group, after the untouched K.
  expect(drawn.networks[0].nodes.map(({ name }) => name)).toEqual(['K', 'Site ×2 (mixed)']);
  expect(drawn.links).toHaveLength(2);
  expect(linkKindSummary(drawn.links![1].aggKinds!)).toEqual({
    kind: 'feed',
    mixed: true,
    counts: '2 links - 1 One-way, 1 Combined',
  });
  expect(groupNodes.get('group:g')).toMatchObject({ label: 'Site', memberCount: 2 });
  // What is left keeps its colour and number.
  const [before] = projectModelMap(whole, false).nodes.slice(2);
  // Passing the whole model is what keeps the number: x is calculated after a, b and y and is
  // fourth there, but would be third among the three cards drawn. `slice(2)` above skips a and b
  // to reach the same x.
  const [after] = projectModelMap(drawn, false, whole).nodes;
  expect([after.data.color, after.data.order]).toEqual([before.data.color, before.data.order]);
});

test('cards without a place are laid out once and then stay', () => {
  const networks = [network('a', [node('o', 'output')]), network('b', [node('i', 'input')]), network('c')];
  const placesOf = (links: string[]) =>
    new Map(
      withCardPositions(model(networks, links)).networks.map(({ id, mapPosition }) => [id, mapPosition]),
    );
  const first = placesOf(['a.o > b.i']);
  expect(first.get('b')!.x).toBeGreaterThan(first.get('a')!.x + 200);
  // The link is gone, so the layout is made anew, but both models have the same id and the places
  // known from before win over the new ones.
  expect(placesOf([])).toEqual(first);
});

test('a card without a place lies on no other', () => {
  const networks = ['a', 'b', 'c'].map((id) => network(id, [node('o', 'output'), node('i', 'input')]));
  const free = withCardPositions(model(networks, ['c.o > a.i', 'a.o > b.i'])).networks[0].mapPosition!;
  const stored = [
    networks[0],
    { ...networks[1], mapPosition: free },
    { ...networks[2], mapPosition: { x: 900, y: 0 } },
  ];
  // The new id keeps the remembered layout out; under the old one a would get back its former
  // place, where b is stored now.
  const opened = { ...model(stored, ['c.o > a.i', 'a.o > b.i']), id: 'opened again' };
  const [{ x, y }] = withCardPositions(opened).networks.map(({ mapPosition }) => mapPosition!);
  expect(Math.abs(x - free.x) > 140 || Math.abs(y - free.y) > 60).toBe(true);
});

test('a card moves off one that has grown since, but not off those that a group hides', () => {
  // The cards lie 90 and 20 apart, less than a card's width and height, so they overlap.
  const placed = ['a', 'b'].map((id, i) => ({ ...network(id), mapPosition: { x: 90 * i, y: 20 * i } }));
  const groups = [{ id: 'g', label: 'G', collapsed: true, members: ['a'] }];
  const whole = model(placed);
  const [a, b] = withCardPositions(whole).networks;
  // `toBe` also checks that an unmoved network stays the same object. The earlier card in the list
  // keeps its place and the later one moves.
  expect(a).toBe(placed[0]);
  expect(b.mapPosition).not.toEqual(placed[1].mapPosition);
  // A collapsed group hides a, so nothing covers b; with `false` the moving apart is skipped
  // altogether.
  for (const same of [withCardPositions({ ...whole, groups }), withCardPositions(whole, false)])
    expect(same.networks[1]).toBe(placed[1]);
});

test('cards and links of the map are known by their networks and keys', () => {
  const whole = model(
    [network('a', [node('o', 'output')]), network('b', [node('i', 'input')])],
    ['a.o > b.i'],
  );
  const { nodes, edges } = projectModelMap(withCardPositions(whole), false);
  expect(nodes.map(({ id }) => id)).toEqual(['a', 'b']);
  expect(edges[0]).toMatchObject({
    id: networkLinkKey(whole.links![0]),
    sourceHandle: 'o',
    targetHandle: 'i',
  });
});

test('a thumbnail shows the nodes that have a place', () => {
  const at = (id: string, x: number, y: number, color?: string): Node => ({
    ...node(id),
    graphics: { graph: { position: { x, y } }, ...(color && { appearance: { backgroundColor: color } }) },
  });
  const drawn = {
    ...network('n', [at('a', 10, 20), at('b', 110, 20, '#abcdef'), node('nowhere')]),
    links: [
      { parent: 'a', child: 'b' },
      { parent: 'a', child: 'nowhere' },
    ],
  };
  // Places are scaled to the box around the nodes: x = (110 - 10) / 100 = 1 for b. Both lie at the
  // same height, and `bh` is 1 rather than 0. The node without a place is dropped together with
  // its link, and `colors` runs parallel to `pts`.
  expect(networkThumbnailData(drawn)).toEqual({
    pts: [
      { x: 0, y: 0 },
      { x: 1, y: 0 },
    ],
    edges: [[0, 1]],
    bw: 100,
    bh: 1,
    colors: [undefined, '#abcdef'],
  });
  // One placed node is not enough for a thumbnail.
  expect(networkThumbnailData(network('n', [at('a', 0, 0)]))).toBeNull();
});

// Choosing the group's card or both of its members gives the same result, with the members ahead
// of the loose c. With b missing, a stays a loose network.
test.each([
  [['group:g', 'c'], ['g'], ['c'], ['a', 'b', 'c']],
  [['a', 'b', 'c'], ['g'], ['c'], ['a', 'b', 'c']],
  [['a', 'c'], [], ['a', 'c'], ['a', 'c']],
])('the cards %j stand for whole groups and single networks', (cards, groups, loose, all) => {
  const known = { groups: [{ id: 'g', label: 'G', members: ['a', 'b'] }] };
  expect(networksOfCards(known, cards)).toEqual({ groups, loose, all });
});

// Words begin at blanks, punctuation or a capital inside a name, and give one character each; a
// single word is cut to four letters, and a blank name becomes a question mark.
test.each([
  ['Weather days lost', 'WDL'],
  ['totalDelay', 'TD'],
  ['cost_overrun-in.2025', 'COI2'],
  ['Loss', 'Loss'],
  ['Insolvency', 'Inso'],
  [' ', '?'],
])('the port %j is short for %s', (name, short) => {
  expect(portAbbreviation(name)).toBe(short);
});
