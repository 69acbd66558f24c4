/*
 * Checks the rules for links between networks on one shared model: a dynamic network "shop" and
 * two ordinary ones, "from" and "to". Tables and small helpers ask for a link and compare the
 * sentence that refuses it, with an empty text for a link that is allowed. The later tests cover
 * the labels of steps, the matching of links to numbered nodes, and the marking of inputs and
 * outputs in models without such marks.
 */
import { expect, test } from 'vitest';
import type { Model, Network, Node, NodeConfiguration } from '../../../common/document/documentTypes';
import { markLinkRoles } from './linkRoles';
import { validateNetworkLink } from './networkLinkRules';
import { matchStepLinksByName, stepLinksFromMatch } from './stepLinkMatching';
import { dynamicStepList } from './stepLinks';

/**
 * Settings of the configuration and of the node itself in one flat object; node() sorts them
 * apart.
 */
type Changes = Partial<NodeConfiguration> & Pick<Partial<Node>, 'name' | 'timeRole'>;

const YES_NO: NodeConfiguration = { type: 'Boolean', states: ['False', 'True'] };
/**
 * A yes/no source may feed such a node because it is simulated; without that the second row of the
 * table below would be refused.
 */
const REAL: NodeConfiguration = { type: 'ContinuousInterval', simulated: true };

/**
 * The name falls back to the id, and the type to yes/no. The time role goes on the node, not into
 * its configuration, and is left out altogether when not given.
 */
function node(id: string, { name = id, timeRole, ...configuration }: Changes = {}): Node {
  return { id, name, configuration: { ...YES_NO, ...configuration }, ...(timeRole && { timeRole }) };
}

/** A dynamic network of 12 months with 2 to forecast, and two ordinary networks. */
function model(changes: Partial<Model> = {}): Model {
  // Rows of one cell each, from "2024-01" to "2024-12".
  const months = Array.from({ length: 12 }, (_, i) => [`2024-${String(i + 1).padStart(2, '0')}`]);
  // The nodes differ in what a first step asks for: "stock" reads its own value of one step
  // before, "sales" does not, and "season" is static. With 12 rows and a horizon of 2 the network
  // has 14 steps.
  const shop: Network = {
    id: 'shop',
    name: 'Shop',
    kind: 'dynamic',
    dbn: { tableId: 't', timeColumn: 'Month', horizon: 2 },
    nodes: [
      node('sales', { ...REAL, output: true }),
      node('stock', REAL),
      node('season', { ...REAL, timeRole: 'static' }),
      node('ad', { input: true }),
    ],
    links: [{ parent: 'stock', child: 'stock', lag: 1 }],
  };
  const from: Network = {
    id: 'from',
    name: 'From',
    nodes: [node('yes', { output: true }), node('real', { ...REAL, output: true }), node('plain')],
    links: [],
  };
  // "child" is marked as input although "yes" is its parent, which the rules must refuse. The
  // names "Sales 1" to "Sales 3" serve the matching by number.
  const to: Network = {
    id: 'to',
    name: 'To',
    nodes: [
      node('yes', { input: true }),
      node('label', { type: 'Labelled', input: true }),
      node('real', { ...REAL, input: true }),
      node('child', { input: true }),
      ...[1, 2, 3].map((n) => node(`s${n}`, { ...REAL, name: `Sales ${n}`, input: true })),
    ],
    links: [{ parent: 'yes', child: 'child' }],
  };
  return {
    networks: [shop, from, to],
    dataTables: [{ id: 't', name: 'Months', columns: ['Month'], rows: months }],
    dataSets: [],
    ...changes,
  };
}

// Source, target, step and the expected refusal. Steps 14 and 15 stand on both sides of the limit
// of 12 months of data and 2 of forecast. The same wrong step 2.5 is called a step on the way into
// "shop" and a month on the way out.
test.each<[string, string, number | undefined, string]>([
  ['from.yes', 'to.yes', undefined, ''],
  ['from.yes', 'to.real', undefined, ''],
  ['from.yes', 'from.nobody', undefined, 'A link must connect two different networks.'],
  ['from.plain', 'to.yes', undefined, 'The source must be an output node.'],
  ['from.yes', 'to.label', undefined, 'Both nodes must be the same type (Boolean).'],
  ['from.real', 'to.yes', undefined, 'Type mismatch — Continuous → Boolean.'],
  ['from.yes', 'to.child', undefined, 'The input node must have no parents inside its own network.'],
  ['from.real', 'shop.stock', 0, ''],
  [
    'from.real',
    'shop.season',
    0,
    '“season” carries no state from step to step: link it for the whole run or at each step.',
  ],
  [
    'from.real',
    'shop.sales',
    0,
    '“sales” never reads its previous value, so it has no initial state to set.',
  ],
  ['from.yes', 'shop.ad', 2.5, 'A step is a whole number from 1.'],
  ['shop.sales', 'to.real', 2.5, 'A month is a whole number from 1.'],
  ['shop.sales', 'to.real', 14, ''],
  ['shop.sales', 'to.real', 15, 'Shop has 14 months (data and forecast).'],
  ['from.yes', 'to.yes', 1, 'Only a link into or out of a dynamic network names a step.'],
])('%s to %s at step %s: "%s"', (source, target, step, reason) => {
  const [[a, x], [b, y]] = [source.split('.'), target.split('.')];
  const expected = reason ? { ok: false, reason } : { ok: true };
  expect(validateNetworkLink(model(), a, x, b, y, step)).toEqual(expected);
});

test('links close no cycle and pass no value straight on', () => {
  const link = (source: string, target: string, step?: number) => {
    const [[sourceNetwork, sourceNode], [targetNetwork, targetNode]] = [source.split('.'), target.split('.')];
    return { sourceNetwork, sourceNode, targetNetwork, targetNode, step };
  };
  // Turns the result into a text, so that an allowed link reads as ''.
  const check = (links: Model['links'], ...[a, x, b, y, step]: [string, string, string, string, number?]) => {
    const result = validateNetworkLink(model({ links }), a, x, b, y, step);
    return result.ok ? '' : result.reason;
  };
  // The existing link runs from "to" back to "from" between other nodes, so the rules about the
  // two ends pass and the cycle is what refuses.
  expect(check([link('to.s1', 'from.plain')], 'from', 'yes', 'to', 'yes')).toMatch(/cycle/);
  // Here the source itself is fed by a link, and this is found before cycles are looked for.
  expect(check([link('shop.sales', 'from.yes')], 'from', 'yes', 'to', 'yes')).toMatch(
    /^“yes” in “From” is fed/,
  );
  expect(check([link('to.yes', 'shop.ad')], 'from', 'yes', 'to', 'yes')).toMatch(
    /already feeds a link onward/,
  );
  // Step 3 is taken, so step 4 is free, step 3 is refused, and a link for the whole run cannot
  // join them.
  const byStep = [link('from.yes', 'shop.ad', 3)];
  expect(check(byStep, 'from', 'yes', 'shop', 'ad', 4)).toBe('');
  expect(check(byStep, 'from', 'yes', 'shop', 'ad', 3)).toBe(
    'That input node already has a link for month 3.',
  );
  expect(check(byStep, 'from', 'yes', 'shop', 'ad')).toBe('That input node is already linked step by step.');
});

test('steps are called by their times, then by their distance from the data', () => {
  const labels = dynamicStepList(model(), model().networks[0]).map(({ label }) => label);
  // Index 0 to 11 are the months of the data, so index 13 is the second step of the forecast.
  expect([labels.length, labels[0], labels[13]]).toEqual([14, '2024-01', '+2 (forecast)']);
});

test('one link into a numbered node is continued at the other steps', () => {
  const first = {
    sourceNetwork: 'shop',
    sourceNode: 'sales',
    targetNetwork: 'to',
    targetNode: 's1',
    type: 'LowerPercentile',
    percentile: 10,
    step: 1,
  } as const;
  // Step 1 goes into "s1", so steps 2 and 3 are added for "s2" and "s3". The first link is among
  // those replaced and comes back unchanged, and its percentile of 10 passes on to the new ones.
  const match = matchStepLinksByName(model({ links: [first] }), 'shop', 'sales', 'to');
  expect(match).toMatchObject({ added: 2, replaces: [first], type: 'LowerPercentile' });
  expect(stepLinksFromMatch('shop', 'sales', 'to', match)).toEqual([
    first,
    { ...first, targetNode: 's2', step: 2 },
    { ...first, targetNode: 's3', step: 3 },
  ]);
  // The name "real" has no number to count on from, so nothing is added.
  const other = { ...first, targetNode: 'real', step: 2 };
  expect(matchStepLinksByName(model({ links: [other] }), 'shop', 'sales', 'to').added).toBe(0);
});

test('older files get their inputs and outputs marked, but for nodes that cannot have the role', () => {
  const into = (targetNode: string) => ({
    sourceNetwork: 'from',
    sourceNode: 'plain',
    targetNetwork: 'to',
    targetNode,
  });
  const { networks } = model();
  // Takes both marks off all nodes, as in a file that has none.
  const unmarked = networks.map((network) => ({
    ...network,
    nodes: network.nodes.map(({ configuration: { input, output, ...rest }, ...each }) => {
      return { ...each, configuration: rest };
    }),
  }));
  // "plain" feeds two links but is to be marked once. "child" is refused because "yes" is its
  // parent.
  const given = { ...model({ links: [into('yes'), into('child')] }), networks: unmarked };
  const { model: marked, ...told } = markLinkRoles(given);
  expect(told).toEqual({
    marked: [
      { network: 'From', node: 'plain', role: 'output' },
      { network: 'To', node: 'yes', role: 'input' },
    ],
    notMarked: [
      { network: 'To', node: 'child', why: 'it has parents in its own network, and an input has none' },
    ],
  });
  // A second run finds no new role: the two marks are there and "child" is refused again, so the
  // model itself is returned.
  expect(markLinkRoles(marked).model).toBe(marked);
});
