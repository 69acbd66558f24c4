/*
 * Covers the way from routing records to what the user reads: kinds, merging over cases, the map,
 * and the offers to make nodes exact. The helpers build a network 'n' with nodes x0, x1 and so on,
 * wrap records in cases, and fill in a default offer, so a test states only what matters to it.
 * The first test changes the module's set of exact kinds and nothing resets it, so later tests run
 * with 'brand-new' as exact.
 */
import { expect, test } from 'vitest';
import type { Case, Model, Network } from '../../../common/document/documentTypes';
import type { ExactRouteOffer, RoutingRecord } from '../../../common/document/resultTypes';
import {
  modelExactOffer,
  modelExactOfferText,
  modelOfferTotal,
  nodeOfferText,
  runToPrecisionRequest,
} from '../offers/exactRouteOffers';
import { exactRouteSpeeds, speedText } from '../offers/exactRouteSpeeds';
import { cheapestNodeOffer } from '../offers/offerReading';
import { computationClass, kindTexts, setEngineExactKinds } from './computationKinds';
import { routingMapLayout } from './routingMapLayout';
import { demoteUnconfirmedExact, isJoinedRecord, mergedRouting, sampledNetworkText } from './routingRecords';

/**
 * Ids and names differ on purpose, x0 against "Node 0", so a test can tell which of them a text or
 * a lookup used.
 */
const networkOf = (count: number, links: [string, string][] = []): Network => ({
  id: 'n',
  name: 'N',
  nodes: Array.from({ length: count }, (_, i) => ({
    id: `x${i}`,
    name: `Node ${i}`,
    configuration: { type: 'ContinuousInterval' as const },
  })),
  links: links.map(([parent, child]) => ({ parent, child })),
});
/**
 * The diagnostics come last and are filed under 'n', so `changes` can't replace them. Left without
 * a record, a case has a routing entry that is undefined.
 */
const caseOf = (id: string, routing?: RoutingRecord, changes: Partial<Case> = {}): Case => ({
  ...{ id, observations: [], results: [], ...changes },
  diagnostics: { n: { routing } },
});
const modelOf = (dataSets: Case[], network = networkOf(3)): Model => ({
  id: 'm',
  networks: [network],
  dataSets,
});
/**
 * The default is an open offer of 2 s for x0 and x1. `changes` replaces whole fields, so a new
 * node list isn't merged with the old one.
 */
const offer = (changes: Partial<ExactRouteOffer> = {}): ExactRouteOffer => ({
  ...{ route: 'grid', nodes: ['x0', 'x1'], seconds: 2 },
  ...changes,
});

test('a kind that the engine calls exact counts as exact from then on', () => {
  // Must run before the set call below: the same kind is first unknown, hence sampled and without
  // a short text.
  expect([computationClass('brand-new'), kindTexts('brand-new').short]).toEqual(['sampled', '']);
  setEngineExactKinds({ exact: ['brand-new'] });
  expect(computationClass('brand-new')).toBe('exact');
  expect(kindTexts('brand-new')).toMatchObject({ short: 'brand new', long: 'exact: brand new' });
});

test('over all cases a node counts as sampled when one sampled it, and an offer costs what its open cases cost', () => {
  // The third case has no record and must neither fail nor affect the figures.
  const model = modelOf([
    caseOf('1', {
      nodes: { x0: { kind: 'closed' }, x1: { kind: 'sampled' }, x2: { kind: 'closed', by: 'first' } },
      couldBuy: [offer({ taken: true, seconds: 9 })],
      couldBuyTotal: { exactSeconds: 1, text: 'a' },
    }),
    caseOf('2', {
      nodes: { x0: { kind: 'sampled' }, x1: { kind: 'closed' }, x2: { kind: 'table' } },
      couldBuy: [offer({ nodes: ['x1', 'x0'], takenAtMaximum: 64_000 })],
      couldBuyTotal: { exactSeconds: 2, text: 'b' },
    }),
    caseOf('none'),
  ]);
  const { nodes, couldBuy, couldBuyTotal } = mergedRouting(model, 'n');
  // One sampling case is enough for x0 and x1, whichever case it is. x2 is exact in both, and the
  // kind of the first case, 'closed', is kept over 'table'.
  expect(Object.values(nodes).map(({ kind }) => kind)).toEqual(['sampled', 'sampled', 'closed']);
  // The two offers name the same nodes in opposite order and still merge into one, so order must
  // not count in the comparison.
  expect(couldBuy).toHaveLength(1);
  // The first case has already taken its offer, so its 9 s are left out and the 2 s of the open
  // case remain. One open case also keeps the merged offer open.
  expect(couldBuy[0]).toMatchObject({ seconds: 2, taken: false, takenAtMaximum: 64_000 });
  // Totals do add up, 1 and 2 to 3, and each text is led by the id of its case.
  expect(couldBuyTotal).toEqual({ exactSeconds: 3, text: '1: a · 2: b' });
});

test('an exact claim that the result does not confirm is taken back', () => {
  const record: RoutingRecord = {
    nodes: { x0: { kind: 'closed' }, x1: { kind: 'observed' }, x2: { kind: 'closed' } },
  };
  // The result says by its `exact` flag whether it confirms the claim of the record.
  const result = (node: string, exact: boolean) => ({ node, resultValues: [], summaryStatistics: { exact } });
  const results = [result('x0', false), result('x1', false), result('x2', true)];
  const { nodes } = demoteUnconfirmedExact(record, results, 'n');
  // x0 loses its claim, and the old kind is kept in `recordSaid`; x2 is confirmed and stays.
  expect(nodes).toMatchObject({ x0: { kind: 'sampled', recordSaid: 'closed' }, x2: { kind: 'closed' } });
  // An observed node keeps its kind although its result isn't marked exact.
  expect(nodes!.x1.kind).toBe('observed');
  // When nothing is taken back the very same object is returned, not a copy. Nodes without a
  // result, here x0 and x1, are no reason to change the record.
  expect(demoteUnconfirmedExact(record, [result('x2', true)], 'n')).toBe(record);
});

test('the map: islands, what was sampled, and the readers on a row of their own', () => {
  const links: [string, string][] = [
    ['x0', 'x2'],
    ['x2', 'x3'],
  ];
  // The record names nodes that aren't in this network: 'elsewhere' is dropped from the sampled
  // part, and the island made up of it alone gets no box. x3 is in no component and so becomes a
  // reader.
  const layout = routingMapLayout(networkOf(4, links), {
    mode: 'islands',
    components: [
      { kind: 'sampled', nodes: ['x2', 'elsewhere'] },
      { kind: 'island', route: 'grid', nodes: ['x0', 'x1'] },
      { kind: 'island', nodes: ['elsewhere'] },
    ],
    nodes: { x0: { kind: 'closed' } },
  });
  // The island comes before the sampled box although the record lists them the other way round.
  expect(layout.boxes.map(({ kind, nodeIds }) => [kind, ...nodeIds])).toEqual([
    ['island', 'x0', 'x1'],
    ['sampled', 'x2'],
    ['readers', 'x3'],
  ]);
  expect(layout.boxes[0]).toMatchObject({ label: 'Exact island · grid', x: 18, y: 18, w: 268, h: 76 });
  expect(layout.boxes[2].x).toBe(18);
  // The readers start a new row: a top margin of 18, a box of 76 and a gap of 18 put them at 112.
  expect(layout.boxes[2].y).toBe(18 + 76 + 18);
  // x0 to x2 runs from the island to the sampled part and is diagnostic, while x2 to x3 leads to a
  // reader and is a prediction. Both cross from one box to another.
  expect(layout.edges.map(({ branch, crossing }) => [branch, crossing])).toEqual([
    ['diagnostic', true],
    ['prediction', true],
  ]);
  expect(layout.notes).toHaveLength(1);

  // Without a record all nodes go into one sampled box. Ten nodes take four rows, so three to a
  // row: 50 for the frame, 104 for the rows and 24 for the gaps between them make 178.
  const [all] = routingMapLayout(networkOf(10), null).boxes;
  expect(all).toMatchObject({ kind: 'sampled', label: 'Sampled', h: 26 + 24 + 4 * 26 + 3 * 8 });
});

test('what the sampler made exact is counted by its kinds', () => {
  // 'closed' and 'island' share the short text "closed form", so they are counted together as 2
  // and not listed apart.
  const nodes = { x0: { kind: 'closed' }, x1: { kind: 'island' }, x2: { kind: 'sampled' } };
  expect(sampledNetworkText(nodes)).toContain(
    "2 of 3 nodes exact after the sampler's passes (2 closed form).",
  );
  // A count supplied by the engine takes the place of the one from the nodes: 3 of 5 here,
  // although only three nodes are passed. The closed forms are named first even though the input
  // lists the table first.
  expect(sampledNetworkText(nodes, { of: 5, exact: 3, byKind: { table: 1, closed: 2 } })).toContain(
    "3 of 5 nodes exact after the sampler's passes (2 closed form, 1 exact table)",
  );
  expect(sampledNetworkText({})).toBe('Sampled as one network: no route took it or any part of it.');
  // The record counts 4 nodes where the network has 3, which marks a run over a joined network.
  expect(isJoinedRecord(networkOf(3), { exactAfterSampler: { of: 4, exact: 0 } })).toBe(true);
});

test('prices of exact routes come from the offers, else from the log of decisions', () => {
  const nodes = { x0: { kind: 'sampled' }, x1: { kind: 'sampled', as: 'n__x1' }, x2: { kind: 'sampled' } };
  const offered = exactRouteSpeeds(networkOf(3), {
    nodes,
    couldBuy: [offer({ route: 'RB gate', takenAtMaximum: 123_456 })],
  });
  // The offer covers x0 and x1 only, so x2 has no price although it was sampled too.
  expect(offered.map(({ node }) => node)).toEqual(['x0', 'x1']);
  // The limit is rounded for reading: 123,456 becomes 120,000.
  expect(speedText(offered[0])).toBe(
    'sampled for speed - exact available in about 2 s (a RB gate); the engine takes it when the maximum is at least 120,000 particles',
  );
  // Without offers the prices are read from the decision sentences, so their wording matters here.
  // Nodes are recognised by name ("Node 0"), by id (x1) and by the alias in `as` (n__x1); a
  // sentence of no known form is passed over, whatever price it mentions.
  const logged = exactRouteSpeeds(networkOf(3), {
    nodes,
    decisions: [
      'Rao-Blackwell gate declined on cost: n__x1: 4 states (anticipated 1,500 ms against 20 ms)',
      'function axes priced at run start: anticipated 900 ms for all, making 2 reader(s) exact [Node 0, x1]: declined',
      'something else (anticipated 1 ms)',
    ],
    verifier: { deviations: [{ kind: 'cost', nodes: ['x2'], route: 'the grid' }] },
  });
  // x1 is priced twice, at 1,500 and 900 ms, and ends with 900. x2 is known only from the
  // verifier's cost deviation, which has no price, so its time stays undefined.
  expect(logged.map(({ node, ms }) => [node, ms])).toEqual([
    ['x0', 900],
    ['x1', 900],
    ['x2', undefined],
  ]);
});

test('the offer for the whole model adds up its cases and says what stays sampled', () => {
  const nodes = { x0: { kind: 'sampled' }, x1: { kind: 'sampled' }, x2: { kind: 'sampled' } };
  const record = { nodes, couldBuy: [offer({ why: 'small grids' })] };
  const plain = modelExactOffer(modelOf([caseOf('1', record)]))!;
  expect(modelExactOfferText(plain)).toBe(
    "Make exact: 2 nodes in about 2 s; Node 2 stays sampled (its precision won't change) - small grids",
  );
  // Two cases with this total give 3.0 s more, twice 1.5. The particles are not added up: the text
  // still says 1.0M.
  const total = { seconds: 1.5, exactSeconds: 2, priced: true, samplingParticles: 1e6, samplingSeconds: 40 };
  const priced = modelOf([
    caseOf('1', record, { modelCouldBuyTotal: total }),
    caseOf('2', record, { modelCouldBuyTotal: total }),
  ]);
  // The nodes that stay sampled and the reason are blanked so that the comparison covers the price
  // sentence alone.
  expect(modelExactOfferText({ ...modelExactOffer(priced)!, staySampled: [], why: undefined })).toBe(
    'exact for 2 nodes, 3.0 s more; sampling alone would need ~1.0M particles / ~1 min for the same precision',
  );
  // An empty total still means that something is on offer, so the text says so but names no
  // figure.
  expect(modelOfferTotal(modelOf([caseOf('1', record, { modelCouldBuyTotal: {} })]))).toEqual({
    priced: false,
    text: 'exact available; its price known only by running it',
  });
});

test('one node: the cheapest open route, and its sentence', () => {
  const couldBuy = [
    offer(),
    offer({ route: 'tree', nodes: ['x0'], seconds: 0.5, takenAtMaximum: 64_000 }),
    offer({ seconds: 0.1, taken: true }),
  ];
  // The route at 0.1 s is cheapest but already taken, so the tree at 0.5 s wins over the default
  // at 2 s. Its half second reads "under a second".
  const best = cheapestNodeOffer({ couldBuy }, 'x0')!;
  expect(best.route).toBe('tree');
  expect(nodeOfferText(best, 'x0', (id) => `<${id}>`)).toBe(
    '<x0> could be computed exactly, with no sampling error, in under a second. The engine takes that route when the maximum is at least 64,000 particles.',
  );
});

test('making exact repeats the last run with the offers taken, without its old target', () => {
  const last = { refine: { startCount: 2000, target: 0.05 }, maxParticles: 9000 };
  // The last argument, 8000, takes the place of the start count, and the old target is dropped.
  // The maximum of the last run, 9000, outranks the 64,000 passed in.
  expect(runToPrecisionRequest(last, true, 64_000, 1000, 8000)).toEqual({
    refine: { startCount: 8000 },
    maxParticles: 9000,
    takeOffered: true,
  });
  // A last run without `refine` or a maximum gets neither added; its other settings, here `force`,
  // are carried over.
  expect(runToPrecisionRequest({ force: true }, true, 1, 1)).toEqual({ force: true, takeOffered: true });
  // Without taking the offers the passed values apply: the start count is 1000, the maximum
  // 64,000, and `takeOffered` is left out altogether.
  expect(runToPrecisionRequest(last, false, 64_000, 1000)).toEqual({
    refine: { startCount: 1000 },
    maxParticles: 64_000,
  });
});
