/*
 * Checks which edits to a model change the basis of which networks, a basis being the short text
 * that stands for everything a network's figures are calculated from. The tests build a small
 * model, change a deep copy with `edited`, and let `changed` name the networks whose basis
 * differs. The first group goes through single edits to one linked model. The second builds
 * networks of equal content, where links, order and shared sources have to tell them apart.
 */
import { describe, expect, test } from 'vitest';
import type { Model, Network, NetworkLinkType, Node } from '../../../common/document/documentTypes';
import { linkedModel, yesNoNode } from '../store/testing/storeFixture';
import { basisOf, exactPartOf, fitsBasis } from './basis';

/** The networks of "Case 2" whose basis differs between the two models. */
function changed(before: Model, after: Model): string {
  // The ids come in the order of the later model, which the expected texts follow. A network that
  // only the later model has counts as changed, since its earlier basis is undefined; one that was
  // removed is not named.
  return after.networks
    .map(({ id }) => id)
    .filter((id) => basisOf(before, 'Case 2', id) !== basisOf(after, 'Case 2', id))
    .join(' ');
}

type Change = (model: Model) => void;

function edited(model: Model, change: Change): Model {
  // The copy has to be a new object: what `basisOf` finds is remembered by model object, so
  // changing a model in place after its basis was read would go unnoticed.
  const copy = structuredClone(model);
  change(copy);
  return copy;
}

/**
 * The expression names the data table "Sites", so an edit to that table should move this network
 * alone.
 */
const draws: Node = {
  id: 'depth',
  name: 'Depth',
  configuration: {
    type: 'ContinuousInterval',
    simulated: true,
    table: { type: 'Expression', expressions: ['Normal(AggregateLoss("Sites", a, b, c, d), 1)'] },
  },
};

/** Weather passes a value to Road; Coast stands alone and is sampled. */
function startModel(): Model {
  const coast: Network = { id: 'coast', name: 'Coast', nodes: [draws], links: [] };
  const model = linkedModel({ settings: { engine: 'particle', particle: { count: 500, seed: 3 } } });
  return {
    ...model,
    networks: [...model.networks, coast],
    links: model.links!.map((link) => ({ ...link, type: 'MarginalForward' as const })),
    dataTables: [{ id: 't', name: 'Sites', columns: ['a'], rows: [['1']] }],
  };
}

const weather = (model: Model) => model.networks[0];
/**
 * `changed` looks at "Case 2" only, so edits to `dataSets[0]` must leave every basis as it was.
 */
const caseTwo = (model: Model) => model.dataSets[1];

describe('the basis of a network', () => {
  // Each row holds a label, the networks expected to change, and the edit. Links here pass values
  // one way, so a finding in Weather moves Road too, while one in Road leaves Weather alone.
  // Deleting the type makes the link count as 'Marginals', which joins both networks.
  const spoils: [string, string, Change][] = [
    [
      'a table',
      'weather road',
      (model) => (weather(model).nodes[0].configuration.table!.probabilities![0][0] = 0.5),
    ],
    ['a state', 'weather road', (model) => (weather(model).nodes[0].configuration.states![0] = 'Never')],
    ['a parent link', 'weather road', (model) => weather(model).links.pop()],
    ['a finding', 'weather road', (model) => observe(model, 'weather', 'wet')],
    ['a finding behind a One-way link', 'road', (model) => observe(model, 'road', 'slip')],
    [
      'a do() setting',
      'road',
      (model) => (caseTwo(model).interventions = [{ network: 'road', node: 'slip', state: 'Yes' }]),
    ],
    ['what a link passes', 'road', (model) => (model.links![0].type = 'State')],
    ['joining', 'weather road', (model) => delete model.links![0].type],
    ['an engine', 'coast', (model) => (model.networks[2].settings = { engine: 'dd' })],
    ['a data table', 'coast', (model) => (model.dataTables![0].rows[0][0] = '2')],
    ['the tolerance', 'coast', (model) => (model.settings!.tolerance = 2)],
    ['another seed', 'weather road coast', (model) => (model.settings!.particle!.seed = 4)],
  ];
  test.each(spoils)('changes with %s', (_, networks, change) => {
    const model = startModel();
    expect(changed(model, edited(model, change))).toBe(networks);
  });

  // Edits that must not outdate any figures. A tolerance of 1 is the default written out and
  // changes nothing, whereas the 2 in the rows above moves Coast.
  const keeps: [string, Change][] = [
    ['names', (model) => (weather(model).nodes[0].name = 'Drizzle')],
    ['places', (model) => (weather(model).nodes[0].graphics = {})],
    ['labels of links', (model) => (weather(model).links[0].label = 'wets')],
    ['marks for input and output', (model) => (weather(model).nodes[0].configuration.output = true)],
    ['the order of nodes', (model) => weather(model).nodes.reverse()],
    ['editor records', (model) => (weather(model).nodes[0].configuration.table!.mode = 'manual')],
    [
      'the grid beside an expression',
      (model) => (model.networks[2].nodes[0].configuration.table!.probabilities = []),
    ],
    ["another case's findings", (model) => (model.dataSets[0].observations = [])],
    ['the convergence, on particles', (model) => (model.settings!.convergence = 0.1)],
    ['iterations, where nothing is discretised', (model) => (weather(model).settings = { iterations: 9 })],
    ['defaults that are written out', (model) => (model.settings!.tolerance = 1)],
  ];
  test.each(keeps)('does not change with %s', (_, change) => {
    const model = startModel();
    expect(changed(model, edited(model, change))).toBe('');
  });

  test('of exact figures outlives another seed', () => {
    const before = basisOf(startModel(), 'Case 2', 'weather')!;
    const after = basisOf(
      edited(startModel(), ({ settings }) => (settings!.particle!.seed = 9)),
      'Case 2',
      'weather',
    );
    // The texts share their first word and differ in the seed at the end, 3 against 9. A full
    // basis fits only an equal one, while the first word alone fits any text that goes on from it
    // after a space.
    expect(fitsBasis(before, after)).toBe(false);
    expect(fitsBasis(exactPartOf(before), after)).toBe(true);
  });
});

function observe(model: Model, network: string, node: string) {
  caseTwo(model).observations.push({ network, node, entries: [{ value: 'Yes' }] });
}

describe('networks that change one another', () => {
  type Ends = [from: string, node: string, to: string, target: string, step?: number];
  // No type is set, so these links count as 'Marginals' and join the networks they connect, unless
  // a test sets another type afterwards.
  const combined = ([sourceNetwork, sourceNode, targetNetwork, targetNode, step]: Ends) => ({
    sourceNetwork,
    sourceNode,
    targetNetwork,
    targetNode,
    ...(step !== undefined && { step }),
  });
  // Apart from id and name these networks are the same, so their contents alone can't tell them
  // apart.
  const network = (id: string): Network => ({
    id,
    name: id,
    nodes: [yesNoNode('a', 'A'), yesNoNode('b', 'B')],
    links: [],
  });
  /** Runs over two steps. */
  const river: Network = {
    id: 'river',
    name: 'River',
    kind: 'dynamic',
    nodes: [yesNoNode('a', 'A'), { ...yesNoNode('b', 'B'), perStepLink: true }],
    links: [],
    dbn: { horizon: 2 },
  };
  const modelOf = (networks: Network[], ...links: Ends[]): Model => ({
    id: 'm',
    networks,
    links: links.map(combined),
    dataSets: [{ id: 'Case 2', observations: [], results: [] }],
    settings: { engine: 'particle' },
  });

  test('a finding reaches every network behind Combined links, and two that read the same step', () => {
    const joined = modelOf(
      [network('x'), network('y'), network('z')],
      ['x', 'a', 'y', 'a'],
      ['x', 'a', 'z', 'a'],
    );
    // The finding in z has no direct link to y; it travels back to x and from there to y.
    expect(
      changed(
        joined,
        edited(joined, (model) => observeIn(model, 'z')),
      ),
    ).toBe('x y z');
    const read = modelOf(
      [river, network('y'), network('z')],
      ['river', 'a', 'y', 'a'],
      ['river', 'a', 'z', 'a'],
    );
    // Both read the river's value at the same step, so the finding in z concerns y as well, but
    // the river itself keeps its basis.
    expect(
      changed(
        read,
        edited(read, (model) => observeIn(model, 'z')),
      ),
    ).toBe('y z');
  });

  test('equal networks may change places', () => {
    // Both middle ones are equal until a finding or a reader tells them apart.
    const ends: Ends[] = [
      ['x', 'a', 'y', 'a'],
      ['x', 'a', 'z', 'a'],
      ['z', 'b', 'q', 'a'],
    ];
    const equal = modelOf(['x', 'y', 'z', 'q'].map(network), ...ends.slice(0, 2));
    const swapped = (model: Model) => {
      const [first, second, third, last] = model.networks;
      // The list becomes q, x, z, y. The ids keep their links and findings, so only the order
      // differs.
      model.networks = [last, first, third, second];
    };
    const told = edited(equal, (model) => observeIn(model, 'z'));
    const read = modelOf(equal.networks, ...ends);
    for (const model of [equal, told, read]) expect(changed(model, edited(model, swapped))).toBe('');
    // Joined networks share one digest of their whole group, and their place in it is what
    // separates them. Without that, y would have the basis of z although only z holds the finding.
    expect(basisOf(told, 'Case 2', 'y')).not.toBe(basisOf(told, 'Case 2', 'z'));
  });

  test('two values of one network are others than those of two equal networks', () => {
    const readBy = (type: NetworkLinkType, ...ends: Ends[]) => {
      const model = modelOf(['x', 'y', 'r', 's', 'q'].map(network), ...ends);
      for (const link of model.links!) link.type = type;
      return model;
    };
    // x and y are equal, so their digests are too. What r reads looks the same in both models
    // unless the basis also records whether its two values come from one network or from two.
    const apart = readBy('MarginalForward', ['x', 'a', 'r', 'a'], ['y', 'a', 'r', 'b']);
    const alike = readBy('MarginalForward', ['x', 'a', 'r', 'a'], ['x', 'a', 'r', 'b']);
    expect(changed(apart, alike)).toBe('r');
    // The same through others that read them.
    const behind: Ends[] = [
      ['r', 'a', 'q', 'a'],
      ['s', 'a', 'q', 'b'],
    ];
    // Here r and s each read a single network, so their own bases agree between the models. Only
    // q, which reads both, can tell whether x stands behind the two of them or x behind one and y
    // behind the other.
    const two = readBy('MarginalForward', ['x', 'a', 'r', 'a'], ['y', 'a', 's', 'a'], ...behind);
    const one = readBy('MarginalForward', ['x', 'a', 'r', 'a'], ['x', 'a', 's', 'a'], ...behind);
    expect(changed(two, one)).toBe('q');
    // One more equal network that nothing reads must not disturb the rest; it is named only
    // because it had no basis before.
    expect(
      changed(
        one,
        edited(one, ({ networks }) => networks.push(network('copy'))),
      ),
    ).toBe('copy');
  });

  test('a common source hears of a time table, unless the network cannot run yet', () => {
    // River runs over two steps, and x feeds its node b at each of them, through a at step 1 and
    // through b at step 2.
    const steps = modelOf([network('x'), river], ['x', 'a', 'river', 'b', 1], ['x', 'b', 'river', 'b', 2]);
    const longer = (model: Model) => (model.networks[1].dbn!.futureInputs = { a: ['Yes'] });
    expect(changed(steps, edited(steps, longer))).toBe('x river');
    // Without the link for step 2 the river is not complete, so its time table moves its own basis
    // but not that of x.
    const unfinished = modelOf([network('x'), river], ['x', 'a', 'river', 'b', 1]);
    expect(changed(unfinished, edited(unfinished, longer))).toBe('river');
  });

  test('a circle and what comes behind it are one', () => {
    const circle = modelOf(
      [network('x'), network('y'), network('z')],
      ['x', 'a', 'y', 'a'],
      ['y', 'b', 'x', 'b'],
      ['y', 'a', 'z', 'a'],
    );
    // Setting the engine on the model itself works only because no basis has been read from it
    // yet.
    circle.settings!.engine = 'dd';
    expect(
      changed(
        circle,
        edited(circle, (model) => observeIn(model, 'z')),
      ),
    ).toBe('x y z');
  });
});

/**
 * The models of this group hold a single case, so "Case 2" comes first here, whereas `observe`
 * finds it in second place.
 */
function observeIn(model: Model, network: string) {
  model.dataSets[0].observations.push({ network, node: 'b', entries: [{ value: 'Yes' }] });
}
