/*
 * Builds small models, by name, for sessions to begin with. Short helpers make nodes, then
 * networks, then a whole model with links between the networks, two empty cases and particle
 * settings. Each entry of `SESSION_MODELS` is a function, so a session gets newly built networks
 * and may change them without touching the next one. Ids tie the parts together: links, `tableId`
 * and expressions name nodes and tables that the same model has to contain.
 */
import type { Model, Network, NetworkLink, Node } from '../../../../common/document/documentTypes';

type Ends = [from: string, to: string, more?: Partial<NetworkLink>];

/** "a.x" to "b.y" */
function link([from, to, more]: Ends): NetworkLink {
  // Ids must not contain a dot, as only the first two parts are used. `more` comes last and can
  // override the ends.
  const [[sourceNetwork, sourceNode], [targetNetwork, targetNode]] = [from.split('.'), to.split('.')];
  return { sourceNetwork, sourceNode, targetNetwork, targetNode, ...more };
}

/** Almost certain, so that a figure of another state of the model is far off. */
function yesNo(id: string, columns: number[], more: Partial<Node> = {}): Node {
  // `columns` holds the chance of Yes, one entry for each state of the parent. The row for No is
  // what is left: [0.1, 0.9] gives about [0.9, 0.1] for No.
  return {
    id,
    name: `${id} name`,
    configuration: {
      type: 'Boolean',
      states: ['No', 'Yes'],
      table: { type: 'Manual', probabilities: [columns.map((share) => 1 - share), columns] },
    },
    ...more,
  };
}

function number(id: string, expression: string, more: Partial<Node> = {}): Node {
  const table = { type: 'Expression' as const, expressions: [expression] };
  return {
    id,
    name: `${id} name`,
    configuration: { type: 'ContinuousInterval', simulated: true, table },
    ...more,
  };
}

function withConstant(node: Node): Node {
  // Adds the constant k = 1 that the expression of `h` in `drawn` needs. The node passed in is
  // left as it was.
  return { ...node, configuration: { ...node.configuration, variables: [{ name: 'k', value: 1 }] } };
}

/** r → s, of which others read s. */
function chain(id: string, chance = 0.3): Network {
  // With the default chance, s is Yes with 0.7 × 0.1 + 0.3 × 0.9 = 0.34.
  return {
    id,
    name: `Network ${id}`,
    nodes: [yesNo('r', [chance]), yesNo('s', [0.1, 0.9])],
    links: [{ parent: 'r', child: 's' }],
  };
}

/** g → h, where h is no function that can be inverted: it must be drawn. */
function drawn(id: string): Network {
  return {
    id,
    name: `Network ${id}`,
    nodes: [number('g', 'Normal(3, 1)'), withConstant(number('h', 'Normal(g * g + k, 1)'))],
    links: [{ parent: 'g', child: 'h' }],
  };
}

/** Every step rises by 1, or by 4 when its input says yes. */
function rising(id: string, steps: number): Network {
  // The `dbn` below reads a table with id `rows`, which the model around this network must supply.
  // With wet at 0.5 the level rises by 2.5 a step on average.
  const level = number('level', 'Normal(Previous(level) + if(wet == "Yes", 4, 1), 1)');
  // The first step has no previous level, so it needs an expression of its own. The `!` holds
  // because `number` sets a table.
  level.configuration.table!.initialExpressions = ['Normal(0, 1)'];
  return {
    id,
    name: `Network ${id}`,
    kind: 'dynamic',
    nodes: [yesNo('wet', [0.5], { timeRole: 'input', perStepLink: true }), level],
    links: [
      { parent: 'level', child: 'level', lag: 1 },
      { parent: 'wet', child: 'level' },
    ],
    dbn: { tableId: 'rows', horizon: steps },
  };
}

function modelOf(networks: Network[], links: Ends[], more: Partial<Model> = {}): Model {
  // `more` replaces whole properties: settings given there drop the particle count too.
  return {
    networks,
    links: links.map(link),
    dataSets: ['Case 1', 'Case 2'].map((id) => ({ id, observations: [], results: [] })),
    settings: { engine: 'particle', particle: { count: 1000 } },
    ...more,
  };
}

const ONE_WAY = { type: 'MarginalForward' as const };

/** What the sessions begin with, by name. */
export const SESSION_MODELS: Record<string, () => Model> = {
  // A fork: b and c both depend on the same node of a.
  combined: () =>
    modelOf(
      [chain('a'), chain('b'), chain('c')],
      [
        ['a.s', 'b.r'],
        ['a.s', 'c.r'],
      ],
    ),
  // A row rather than a fork, in which each link hands on only the marginal.
  oneWay: () =>
    modelOf(
      [chain('a'), chain('b'), chain('c')],
      [
        ['a.s', 'b.r', ONE_WAY],
        ['b.s', 'c.r', ONE_WAY],
      ],
    ),
  // The same row with ordinary links, and another engine in place of the particle settings.
  discretised: () =>
    modelOf(
      [chain('a'), chain('b'), chain('c')],
      [
        ['a.s', 'b.r'],
        ['b.s', 'c.r'],
      ],
      { settings: { engine: 'dd' } },
    ),
  // Only one number, the 75th percentile of h, goes from a to b; c has no link at all.
  drawn: () =>
    modelOf(
      [drawn('a'), drawn('b'), chain('c')],
      [['a.h', 'b.g', { type: 'UpperPercentile', percentile: 75 }]],
    ),
  /** Of so many units, for which a table says r by its name. */
  counted: () => {
    const units = chain('a');
    // `number` makes a continuous node, so the type is exchanged while the expression and the rest
    // of the configuration are kept.
    const { configuration, ...node } = number('n', 'AggregateCount("Units", "count", s, "Yes")');
    units.nodes.push({ ...node, configuration: { ...configuration, type: 'IntegerInterval' } });
    units.links.push({ parent: 's', child: 'n' });
    // The table has 50 units: 40 with r at Yes and 10 at No. Its second column is headed by the
    // node's name, "r name", and not by its id.
    const rows = [
      ['40', 'Yes'],
      ['10', 'No'],
    ];
    return modelOf([units, chain('b')], [['a.r', 'b.r', ONE_WAY]], {
      dataTables: [{ id: 'units', name: 'Units', columns: ['count', 'r name'], rows }],
    });
  },
  /** W tells two networks over time whether it rains, and hears of their levels; Q reads it One-way. */
  commonSource: () => {
    // s and t are separate children of r with equal tables, so they can differ in a draw and still
    // tell of the same rain.
    const rain = {
      ...chain('w'),
      nodes: [yesNo('r', [0.3]), yesNo('s', [0.1, 0.9]), yesNo('t', [0.1, 0.9])],
    };
    rain.links = [
      { parent: 'r', child: 's' },
      { parent: 'r', child: 't' },
    ];
    // Makes four links: in both d and e, step 1 hears from s and step 2 from t.
    const steps = ['d', 'e'].flatMap((id): Ends[] => [
      ['w.s', `${id}.wet`, { step: 1 }],
      ['w.t', `${id}.wet`, { step: 2 }],
    ]);
    // With a horizon of 0 the two rows, 4 and 8, are all the steps there are, which matches the
    // two linked steps.
    return modelOf([rain, rising('d', 0), rising('e', 0), chain('q')], [...steps, ['w.r', 'q.r', ONE_WAY]], {
      dataTables: [{ id: 'rows', name: 'Rows', columns: ['level'], rows: [['4'], ['8']] }],
    });
  },
  /** S sets how fast a level rises; another network over time reads it step by step, and a third where it ends. */
  overTimeInARow: () => {
    // `rise` is put into the expression as text, so it must be the id of one of `inputs`, which
    // also become parents of the level.
    const level = (id: string, rows: string, inputs: Node[], rise: string): Network => {
      const own = number('level', `Normal(Previous(level) + ${rise}, 1)`);
      own.configuration.table!.initialExpressions = ['Normal(0, 1)'];
      return {
        id,
        name: `Network ${id}`,
        kind: 'dynamic',
        nodes: [...inputs, own],
        links: [
          { parent: 'level', child: 'level', lag: 1 },
          ...inputs.map((input) => ({ parent: input.id, child: 'level' })),
        ],
        dbn: { tableId: rows, horizon: 2 },
      };
    };
    // One value of `fixed` holds for all steps, while `stepped` takes one for each step. d and f
    // share the same `fixed` object.
    const fixed = number('rise', 'Normal(0, 1)', { timeRole: 'static' });
    const stepped = number('rise', 'Normal(0, 1)', { timeRole: 'input', perStepLink: true });
    // d and e read an empty table, so their steps are the two of the horizon, and the links to e
    // fill both. f has two rows of readings before its horizon.
    return modelOf(
      [
        drawn('s'),
        level('d', 'none', [fixed], 'rise'),
        level('e', 'none', [stepped], 'rise'),
        level('f', 'rows', [fixed], 'rise'),
      ],
      [
        ['s.h', 'd.rise'],
        ['d.level', 'e.rise', { step: 1 }],
        ['d.level', 'e.rise', { step: 2 }],
        ['d.level', 'f.rise'],
      ],
      {
        dataTables: [
          { id: 'none', name: 'None', columns: [], rows: [] },
          { id: 'rows', name: 'Rows', columns: ['level'], rows: [['4'], ['8']] },
        ],
      },
    );
  },
  /** Two hidden nodes over time with the readings that tell of them; P reads the level's last step, Q the weather. */
  readings: () => {
    // The start is wider than the later steps, 3 against 1, which leaves the readings more to
    // tell.
    const level = number('level', 'Normal(Previous(level) + 1, 1)');
    level.configuration.table!.initialExpressions = ['Normal(0, 3)'];
    const weather = yesNo('rain', [0.1, 0.9]);
    // For the first step, which has no rain before it: one row for each state, both at 0.5.
    weather.configuration.table!.initialProbabilities = [[0.5], [0.5]];
    const overTime = (id: string, hidden: Node, measured: Node[]): Network => ({
      id,
      name: `Network ${id}`,
      kind: 'dynamic',
      nodes: [hidden, ...measured],
      links: [
        { parent: hidden.id, child: hidden.id, lag: 1 },
        ...measured.map((node) => ({ parent: hidden.id, child: node.id })),
      ],
      dbn: { tableId: 'readings', horizon: 1 },
    });
    // Both networks read the same table, each finding its own columns: "gauge" is a node's id,
    // "float name" a node's name. Blank cells are steps without that reading, and the last row has
    // none for d.
    return modelOf(
      [
        overTime('d', level, [number('gauge', 'Normal(level, 1)'), number('float', 'Normal(2 * level, 1)')]),
        overTime('e', weather, [yesNo('grass', [0.05, 0.95])]),
        { id: 'p', name: 'Network p', nodes: [number('g', 'Normal(0, 1)')], links: [] },
        chain('q'),
      ],
      [
        ['d.level', 'p.g'],
        ['e.rain', 'q.r'],
      ],
      {
        dataTables: [
          {
            id: 'readings',
            name: 'Readings',
            columns: ['gauge', 'float name', 'grass'],
            rows: [
              ['8', '', 'Yes'],
              ['9', '30', ''],
              ['', '', 'No'],
            ],
          },
        ],
      },
    );
  },
  /** S sets how fast a level rises, and P reads where it ends. */
  overTime: () => {
    // Keeps the id, the kind and the three steps of `rising`, but swaps its nodes and links. The
    // table `rows` is empty here, so the steps come from the horizon alone.
    const tank = rising('d', 3);
    tank.nodes = [
      number('rise', 'Normal(0, 1)', { timeRole: 'static' }),
      number('level', 'Normal(Previous(level) + rise, 1)'),
    ];
    // Relies on the order above: the level is the second node.
    tank.nodes[1].configuration.table!.initialExpressions = ['Normal(0, 1)'];
    tank.links = [
      { parent: 'level', child: 'level', lag: 1 },
      { parent: 'rise', child: 'level' },
    ];
    // h carries on from what g takes over from the tank, so the effect of the link can be followed
    // one node further.
    const plan: Network = {
      id: 'p',
      name: 'Network p',
      nodes: [number('g', 'Normal(0, 1)'), number('h', 'Normal(2 * g, 1)')],
      links: [{ parent: 'g', child: 'h' }],
    };
    return modelOf(
      [drawn('s'), tank, plan],
      [
        ['s.h', 'd.rise'],
        ['d.level', 'p.g'],
      ],
      {
        dataTables: [{ id: 'rows', name: 'Rows', columns: [], rows: [] }],
      },
    );
  },
};
