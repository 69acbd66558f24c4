/*
 * Builds small documents in memory, reads them with `readModel` and checks either the engine model
 * that comes out or the sentence that refuses it. `variablesOf` carries a model on through
 * `calculationGroup`, because much of what can be wrong in a document shows only when a group is
 * calculated. The last tests add `readCase`, which turns observations into findings on the nodes
 * of a model. One test damages a complete document in place after place and accepts nothing but
 * success or a `Refusal`.
 */
import { describe, expect, it } from 'vitest';
import type {
  Model,
  Network,
  NetworkLink,
  Node,
  NodeConfiguration,
  Observation,
} from '../../common/document/documentTypes';
import { Refusal } from '../work/refusal';
import { calculationGroup } from './calculationGroup';
import { readCase } from './findings';
import type { EngineModel } from './networkModel';
import { readModel } from './readModel';

/**
 * The order counts: “No” is state 0 and “Yes” state 1, so with `w` as the parent the second column
 * of a table is the one where `w` = Yes.
 */
const yesNo = ['No', 'Yes'];

/**
 * A string is short for a table with that one expression. Given fields are spread last and so
 * replace the defaults; an interval node must be given `simulated: false` for its states to be
 * read.
 */
function node(id: string, configuration: Partial<NodeConfiguration> | string = {}): Node {
  const given =
    typeof configuration === 'string'
      ? { table: { type: 'Expression' as const, expressions: [configuration] } }
      : configuration;
  return { id, name: `Node ${id}`, configuration: { type: 'ContinuousInterval', simulated: true, ...given } };
}

function network(id: string, nodes: Node[], links: [string, string][] = []): Network {
  return { id, name: `Network ${id}`, nodes, links: links.map(([parent, child]) => ({ parent, child })) };
}

function modelOf(networks: Network[], links: NetworkLink[] = [], more: Partial<Model> = {}): Model {
  return { id: 'm', networks, links, dataSets: [], ...more };
}

/**
 * Ends are written as “network.node”, so an id in these tests must not contain a dot.
 */
const link = (source: string, target: string, type?: NetworkLink['type']): NetworkLink => {
  const [[sourceNetwork, sourceNode], [targetNetwork, targetNode]] = [source, target].map((end) =>
    end.split('.'),
  );
  return { sourceNetwork, sourceNode, targetNetwork, targetNode, type };
};

/** Each variable as its nodes, with those of its parents. */
function variablesOf(model: EngineModel, place = 0) {
  const { variables } = calculationGroup(model, model.groups[place]);
  const names = variables.map(({ as }) =>
    as.map(({ network, id }) => `${model.networks[network].id}.${id}`).join(' = '),
  );
  // Parents are positions in the same `variables` list, so all names have to be made before this
  // step.
  return variables.map(({ parents }, i) => [names[i], ...parents.map((parent) => names[parent])]);
}

describe('groups of networks', () => {
  const a = network('a', [node('x', 'Normal(0, 1)')]);
  const b = network('b', [node('y', 'Arithmetic(i + 1)'), node('i', 'Normal(5, 1)')], [['i', 'y']]);
  const c = network('c', [node('z', 'Normal(dynamic_Node_y, 1)')]);
  const links = [link('a.x', 'b.i'), link('b.y', 'c.z', 'MarginalForward')];

  it('makes linked nodes one variable where they are joined, and passes values on elsewhere', () => {
    // In the order c, b, a the network positions are 0, 1 and 2. The first link joins a and b into
    // group 0, while c only receives a marginal and stays a group of its own. Its `after: [0]` is
    // a position in `groups`, not network 0, which is c itself.
    const model = readModel(modelOf([c, b, a], links), true);
    expect(model.groups).toEqual([
      { networks: [1, 2], engine: 'particle', after: [] },
      { networks: [0], engine: 'particle', after: [0] },
    ]);
    expect(variablesOf(model)).toEqual([['a.x = b.i'], ['b.y', 'a.x = b.i']]);
    expect(model.networks[0].nodes[0].passed.get('dynamic_Node_y')).toBe(1);
  });

  it('reads a joined value by its name as a further parent', () => {
    const settings = { particle: { crossNetwork: 'combineAll' as const } };
    // With `combineAll` the marginal link joins as well, so one group holds all three networks,
    // and z gets `b.y` as a parent although it has none in its own network.
    const model = readModel(modelOf([c, b, a], links, { settings }), true);
    expect(variablesOf(model)).toEqual([['a.x = b.i'], ['b.y', 'a.x = b.i'], ['c.z', 'b.y']]);
  });

  it('keeps networks on dynamic discretisation apart, sources first', () => {
    // The network's own engine wins over the `true` given to `readModel`. That parts b from a,
    // although their link would otherwise join them.
    const pinned = { ...b, settings: { engine: 'dd' as const } };
    const model = readModel(modelOf([c, pinned, a], links), true);
    expect(model.groups.map(({ networks, engine }) => [networks, engine])).toEqual([
      [[2], 'particle'],
      [[1], 'dd'],
      [[0], 'particle'],
    ]);
    expect(model.networks[1].nodes[1].fedBy).toBe(0);
  });

  it('survives nodes that are joined in a circle, and refuses links that make one', () => {
    // The two links join x and y in both directions, so three nodes make two variables: x with y,
    // and i.
    const twice = readModel(modelOf([a, b], [link('a.x', 'b.y'), link('b.y', 'a.x')]), true);
    expect(variablesOf(twice)).toHaveLength(2);
    const circle = network(
      'n',
      [node('p', 'Arithmetic(q)'), node('q', 'Arithmetic(p)')],
      [
        ['p', 'q'],
        ['q', 'p'],
      ],
    );
    expect(() => variablesOf(readModel(modelOf([circle])))).toThrow(
      'a circle, so nothing can be calculated: “Node p”, “Node q”',
    );
  });
});

describe('tables', () => {
  const labelled = (table: object, id = 'x') =>
    node(id, { type: 'Labelled', simulated: false, states: yesNo, table });
  const wind = labelled({ type: 'Manual', probabilities: [[1], [1]] }, 'w');

  it.each([
    [
      {
        type: 'Manual',
        probabilities: [
          [1, 0],
          [0, 0],
        ],
      },
      'its probabilities where Node w = Yes are all 0',
    ],
    [{ type: 'Manual', probabilities: [[1], [0]] }, '1 column where its parents make 2'],
    [
      {
        type: 'Manual',
        probabilities: [
          [1, -1],
          [0, 2],
        ],
      },
      'the probability of “No” where Node w = Yes is not a number',
    ],
    [{ type: 'Manual', probabilities: 'none' }, 'its probability table is empty'],
    [
      { type: 'Expression', expressions: ['Comparative(if(w, 1)'] },
      'its expression Comparative(if(w, 1) is wrong',
    ],
    [{ type: 'Partitioned', partitions: ['w'], expressions: ['"No"'] }, '1 expressions for 2 combinations'],
    [
      { type: 'Partitioned', partitions: ['gone'], expressions: ['"No"'] },
      '“gone”, which is not one of its parents',
    ],
  ])('says what is wrong with %j', (table, words) => {
    // `readModel` stands outside the expectation because it must not throw here: the problem waits
    // in the table until `calculationGroup` meets it.
    const model = readModel(modelOf([network('n', [wind, labelled(table)], [['w', 'x']])]));
    expect(() => variablesOf(model)).toThrow(words);
  });

  it('puts the probabilities of a column side by side, summing to 1', () => {
    const table = {
      type: 'Manual',
      probabilities: [
        [1, 2],
        [3, 2],
      ],
    };
    // Rows are states and columns are states of `w`, while `cells` runs column by column: 1 and 3
    // sum to 4 and give 0.25 and 0.75, then 2 and 2 give 0.5 each.
    const model = readModel(modelOf([network('n', [wind, labelled(table)], [['w', 'x']])]));
    expect(model.networks[0].nodes[1].table).toEqual({
      kind: 'grid',
      cells: Float64Array.of(0.25, 0.75, 0.5, 0.5),
      scaled: true,
    });
  });

  it('reads documents that lack nearly everything, or says what they lack', () => {
    const bare = { networks: [{ id: 'n', nodes: [{ id: 'x' }] }] } as unknown as Model;
    expect(() => variablesOf(readModel(bare))).toThrow('its type “” is not known');
    expect(readModel({} as Model).groups).toEqual([]);
    expect(() => readModel({ networks: [null] } as unknown as Model)).toThrow('a network has no id');
  });
});

it('answers every damaged document with a sentence', () => {
  const table = { type: 'Partitioned' as const, partitions: ['w'], expressions: ['"No"', 'a == 1'] };
  const flag: Partial<NodeConfiguration> = { type: 'Boolean', simulated: false, states: yesNo };
  const manual = { type: 'Manual' as const, probabilities: [[0.5], [0.5]] };
  const variables = [{ name: 'a', value: 1 }];
  const nodes = [
    node('w', { ...flag, table: manual }),
    node('x', { ...flag, variables, table }),
    node('y', 'Normal(0, 1)'),
  ];
  const settings = { engine: 'particle' as const, particle: { count: 10 } };
  const dataTables = [{ id: 't', name: 'T', columns: ['a'], rows: [['1']] }];
  const confounders = [{ a: 'w', b: 'x' }];
  const first: Network = { ...network('n', nodes, [['w', 'x']]), settings: { engine: 'dd' }, confounders };
  const whole = {
    model: modelOf(
      [first, network('o', [node('z', 'Arithmetic(dynamic_y)')])],
      [link('n.y', 'o.z', 'Mean')],
      { settings, dataTables },
    ),
    data: {
      id: 'case',
      observations: [
        { network: 'n', node: 'w', entries: [{ value: 'Yes', weight: 1 }] },
        { node: 'y', entries: [{ value: '', censoring: { min: 1 } }] },
      ],
      interventions: [{ node: 'x', state: 'No' }],
    },
  };
  // Kept as text so that each trial parses a fresh copy and no damage carries over to the next.
  const text = JSON.stringify(whole);
  const places: (string | number)[][] = [];
  const visit = (value: unknown, path: (string | number)[]) => {
    // The root is left out, as it has no container in which it could be replaced. Objects and
    // arrays are listed as well as the values inside them.
    if (path.length) places.push(path);
    if (value && typeof value === 'object')
      for (const key of Object.keys(value)) visit((value as Record<string, unknown>)[key], [...path, key]);
  };
  visit(whole, []);
  const crashes: string[] = [];
  for (const path of places) {
    for (const junk of [null, 5, 'junk', [], {}, [null], true]) {
      const damaged = JSON.parse(text);
      const last = path[path.length - 1];
      // Walks to the container of the last key and overwrites that entry: for
      // `model.networks.0.id` it stops at the first network and sets its `id`.
      path.slice(0, -1).reduce((value, key) => value[key], damaged)[last] = junk;
      try {
        const model = readModel(damaged.model ?? {});
        readCase(model, damaged.data ?? {});
        for (const group of model.groups) calculationGroup(model, group);
      } catch (error) {
        // Other errors, such as a `TypeError`, are collected with their path instead of ending the
        // loop, so that one run lists them all.
        if (!(error instanceof Refusal))
          crashes.push(`${path.join('.')} = ${JSON.stringify(junk)}: ${error}`);
      }
    }
  }
  expect(crashes).toEqual([]);
});

describe('findings', () => {
  const states = (type: NodeConfiguration['type'], ...labels: string[]) => ({
    type,
    simulated: false,
    states: labels,
  });
  const nodes = [
    node('flag', states('Boolean', 'off', 'on')),
    node('level', states('Ranked', 'Low', 'Medium', 'High')),
    node('size', states('DiscreteReal', '1', '2.5')),
    node('bins', states('ContinuousInterval', '-Infinity - 0', '0 - 10', '10 - 20')),
    node('count', states('IntegerInterval', '0', '1 - 4')),
    node('free', {}),
  ];
  const model = readModel(modelOf([network('n', nodes)]));
  const found = (id: string, ...entries: Observation['entries']) => {
    // The observation names no network, yet its finding is expected under network position 0 and
    // the position of the node in `nodes`.
    const { findings } = readCase(model, { id: 'case', observations: [{ node: id, entries }] });
    const finding = findings.get(`0/${nodes.findIndex((each) => each.id === id)}`);
    return finding?.kind === 'likelihood' ? [...finding.weights] : finding;
  };

  // Weights follow the order of the states, not of the entries: “on” 0.2 and “off” 0.6 give [0.6,
  // 0.2]. The value 10 ends one bin and begins the next, and the upper one gets it. At least 5
  // leaves half of 0 to 10 and all of 10 to 20, hence [0, 0.5, 1]. The range 0 to 2 covers the
  // state 0 and two of the four whole numbers in 1 to 4, hence [1, 0.5]. An entry that fits no
  // state gives no finding.
  it.each<[string, Observation['entries'], unknown]>([
    ['flag', [{ value: 'True' }], { kind: 'state', state: 1 }],
    ['flag', [{ value: 'maybe' }], undefined],
    [
      'flag',
      [
        { value: 'on', weight: 0.2 },
        { value: 'off', weight: 0.6 },
      ],
      [0.6, 0.2],
    ],
    ['level', [{ value: ' High ' }], { kind: 'state', state: 2 }],
    ['size', [{ value: '2.50' }], { kind: 'state', state: 1 }],
    ['bins', [{ value: 10 }], { kind: 'state', state: 2, value: 10 }],
    ['bins', [{ value: '', censoring: { min: 5 } }], [0, 0.5, 1]],
    ['bins', [{ value: '20 - 30' }], undefined],
    ['count', [{ value: '0 - 2' }], [1, 0.5]],
    ['free', [{ value: '3.5' }], { kind: 'value', value: 3.5 }],
    ['free', [{ value: '-2 - -1' }], { kind: 'ranges', ranges: [{ lower: -2, upper: -1, weight: 1 }] }],
    [
      'free',
      [{ value: '', censoring: { max: 4 } }],
      { kind: 'ranges', ranges: [{ lower: -Infinity, upper: 4, weight: 1 }] },
    ],
  ])('reads a finding on %s', (id, entries, expected) => {
    expect(found(id, ...entries)).toEqual(expected);
  });

  it('refuses a text where only a number can be, and says where', () => {
    // Stays undefined when nothing is thrown, so that the comparison below fails in that case too.
    let refused: unknown;
    try {
      found('free', { value: 'lots' });
    } catch (error) {
      refused = error;
    }
    expect(refused).toMatchObject({
      members: {
        reason: 'observation_unreadable',
        observation: { dataSet: 'case', network: 'n', node: 'free' },
      },
    });
  });
});
