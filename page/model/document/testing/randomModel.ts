/*
 * Builds a complete model from a seed, with awkward texts and ids and with figures of widely
 * varying size. One generator is handed to the builders, and each draw moves its state on, so the
 * order of calls decides the values: a draw that is added or moved changes the ones after it.
 * Networks are made first, because links, cases, the analysis and the groups take their ids from
 * them. Some parts are fixed instead, and refer to each other by literal ids that have to stay in
 * step.
 */
import type {
  Case,
  DataTable,
  Model,
  Network,
  Node,
  NodeType,
  Observation,
} from '../../../../common/document/documentTypes';
import type { NodeResult, SummaryStatistics } from '../../../../common/document/resultTypes';
import { STANDARD_PERCENTILE_KEYS } from '../pointPercentiles';

/**
 * Networks and nodes must be at least 1, since the first node of the first and of the last network
 * is read without a check.
 */
interface RandomModelSize {
  networks?: number;
  /** In each network. */
  nodes?: number;
  cases?: number;
  /**
   * Without them a case has an empty list of results and neither engine nor diagnostics.
   */
  results?: boolean;
}

type Random = ReturnType<typeof randomChoices>;

/** Texts that a careless writer or reader would break. */
const TEXTS = ['Zoë', '“5 %” \\ "x"', 'a\u2028b\n\tc', '漏洞 🚀', '</script>', 'image:none', 'Null', '-0'];
/** Valid identifiers that every JavaScript object seems to have already. */
const AWKWARD_IDS = ['__proto__', 'constructor', 'toString', 'hasOwnProperty'];

/** A model that the store could hold, the same one for the same seed. */
export function randomModel(
  seed: number,
  { networks = 3, nodes = 8, cases = 3, results = true }: RandomModelSize = {},
): Model {
  const random = randomChoices(seed);
  const made = Array.from({ length: networks }, (_, i) => randomNetwork(random, i, nodes));
  // Comes on top of the number asked for: 3 networks make 4.
  made.push(dynamicNetwork(random));
  // The last of the counted networks, not the dynamic one behind them. With one network both are
  // the same, and no link is made, as it would join a node to itself.
  const [first, last] = [made[0], made[networks - 1]];
  // Its id dt_1 and its column n are what the dynamic network names as its time table and time
  // column.
  const dataTable = randomDataTable(random);
  return {
    id: `model-${seed}`,
    name: random.text(),
    networks: made,
    links:
      first === last
        ? []
        : [
            {
              sourceNetwork: first.id,
              sourceNode: first.nodes[0].id,
              targetNetwork: last.id,
              targetNode: last.nodes[0].id,
              type: 'Marginals',
            },
          ],
    dataSets: Array.from({ length: cases }, (_, i) => randomCase(random, `Case ${i + 1}`, made, results)),
    settings: { engine: 'particle', particle: { count: 1000, seed: random.whole(1e9) } },
    view: { showExpressions: random.chance(), opensOn: 'network' },
    dataTables: [dataTable],
    constructs: [
      {
        id: 'construct1',
        kind: 'betaBinomial',
        group: '',
        spec: { priorParam: 'ab', rows: [{ group: random.text(), n: 10, x: 3 }] },
        roles: { x: { role: 'parameter' } },
        data: [{ node: 'x', entries: [{ value: 3 }] }],
      },
    ],
    analyses: [
      {
        id: 'analysis-1',
        kind: 'sensitivity',
        title: random.text(),
        scope: { networkId: first.id, dataSetId: 'Case 1' },
        settings: { targetNode: first.nodes[0].id },
        data: { rows: [[random.number(), null]] },
      },
    ],
    groups: [{ id: 'grp-1', label: random.text(), members: [first.id], color: '#2e54c8' }],
    nodeGroups: [{ id: 'ngrp-1', network: first.id, label: 'Causes', members: [first.nodes[0].id] }],
    annotations: [{ id: 'note-1', position: { x: 1, y: 2 }, text: 'See ![map](image:map_1)' }],
    images: { map_1: 'data:image/png;base64,AAAA' },
    about: random.text(),
    runHistory: [{ at: '2024-01-01T00:00:00Z', source: 'Calculate', ms: random.whole(1e4) }],
    mapSavedLayout: Object.fromEntries(made.map(({ id }, i) => [id, { x: i, y: random.share() }])),
  };
}

function randomNetwork(random: Random, index: number, size: number): Network {
  const nodes: Node[] = [];
  const links: Network['links'] = [];
  for (let i = 0; i < size; i++) {
    // A negative index finds nothing, so the first three are node_0 to node_2. The next four take
    // the awkward ids, and the eighth is node_7 again.
    const id = AWKWARD_IDS[i - 3] ?? `node_${i}`;
    // At most two earlier nodes with states, leaving out the latest such node: after A, B, C and D
    // these are B and C, after A alone none. As parents come from earlier nodes, the links form no
    // cycle.
    const parents = nodes.filter(({ configuration }) => configuration.states).slice(-3, -1);
    const node = randomNode(random, id, parents);
    // A node without states gets no links, for its expression mentions no parent.
    if (node.configuration.states) links.push(...parents.map((parent) => ({ parent: parent.id, child: id })));
    nodes.push(node);
  }
  // Index 2 is the first to get an awkward id, __proto__. Object.fromEntries defines own
  // properties, so a node of that id keeps its place in the layout, where a plain assignment would
  // set the prototype instead.
  return {
    id: AWKWARD_IDS[index - 2] ?? `net_${index}`,
    name: `Network ${index}`,
    nodes,
    links,
    ...(index === 1 && { kind: 'decision' as const }),
    savedLayout: Object.fromEntries(nodes.map(({ id }, i) => [id, { x: i, y: i }])),
  };
}

/** With an answer per step, and a node whose table keeps the records of all editors. */
function dynamicNetwork(random: Random): Network {
  const result = {
    steps: 2,
    nodes: { demand: { mean: [random.number(), null] } },
    warnings: [random.text()],
  };
  // One object serves both as the network's answer and as that of Case 1, so the two hold equal
  // figures.
  const answer = { result, key: 'as calculated', at: 1 };
  return {
    id: 'sales',
    name: 'Sales',
    kind: 'dynamic',
    nodes: [randomNode(random, 'season', []), nodeWithRecords()],
    links: [{ parent: 'demand', child: 'demand', lag: 1, label: random.text() }],
    dbn: { tableId: 'dt_1', timeColumn: 'n', horizon: 2, futureInputs: { season: ['High', null] } },
    dbnResult: answer,
    dbnCaseResults: { 'Case 1': answer },
    annotations: [{ id: 'note-2', position: { x: 0, y: 0 }, text: random.text(), linkedNodeId: 'demand' }],
    confounders: [{ a: 'season', b: 'demand' }],
    elicitationPlan: { include: ['demand'], experts: { demand: random.text() } },
  };
}

function nodeWithRecords(): Node {
  // A row per state of the node, a column per state of its parent, which is the node itself one
  // step earlier. Each column adds up to 1, as 0.25 + 0.75 does. The same array also stands in
  // typed and in manualStash, so a change in place would show in all three.
  const probabilities = [
    [0.5, 0.25],
    [0.5, 0.75],
  ];
  const outcome = { kind: 'state' as const, state: 'True' };
  const condition = { parentId: 'demand', state: 'True' };
  return {
    id: 'demand',
    name: 'Demand',
    configuration: {
      type: 'Boolean',
      states: ['False', 'True'],
      table: {
        type: 'Manual',
        probabilities,
        mode: 'manual',
        manualEdited: true,
        authored: ['manual'],
        initialProbabilities: [[0.5], [0.5]],
        cellRefs: { '0,1': 'share' },
        typed: probabilities,
        unfilled: [1],
        expressionStash: 'Boolean(0.5)',
        formerTypes: {
          Labelled: {
            frame: { states: ['Low', 'High'], parents: [] },
            parentTypes: [],
            table: { expressions: ['Comparative("Low")'] },
          },
        },
        manualStash: {
          probabilities,
          cellRefs: {},
          states: ['False', 'True'],
          parents: [{ id: 'demand', lag: 1, states: ['False', 'True'] }],
        },
        partitionStash: { partitions: ['demand'], expressions: ['Boolean(0.5)', 'Boolean(0.1)'] },
        boolean: { fn: 'noisyor', parentIds: ['demand'], probs: { demand: '0.5' }, leak: 0.1 },
        asymmetric: {
          fragments: [{ id: 'f', name: 'Rare', probs: [0.9, 0.1] }],
          rules: [{ id: 'r', conditions: [condition], fragmentId: 'f' }],
        },
        rules: {
          rules: [{ id: 'r', condition: { kind: 'discrete', ...condition }, outcome }],
          otherwise: outcome,
        },
        elicitation: {
          version: 1,
          model: { link: 'logit' },
          parents: [{ id: 'demand', kind: 'discrete', reference: 'False', coding: 'auto' }],
          interactions: [],
          constraints: [],
          answers: [{ id: 'a', role: 'baseline', config: { demand: 'False' }, probabilities: [0.9, 0.1] }],
          phrasing: 'frequency',
        },
      },
      variables: [{ name: 'share', value: 0.25 }],
    },
  };
}

function randomNode(random: Random, id: string, parents: Node[]): Node {
  const type = random.one<NodeType>(['Boolean', 'Labelled', 'Ranked', 'ContinuousInterval']);
  const common = { id, name: `${random.text()} ${id}`, description: `What ${id} stands for` };
  // x lies from 0 to below 2000, y from -1 to below 0, so negative fractions occur too.
  const graphics = { graph: { position: { x: 2000 * random.share(), y: random.share() - 1 } } };
  if (type === 'ContinuousInterval') {
    const expressions = [`Normal(${random.number()}, scale)`];
    const variables = [{ name: 'scale', value: random.number() }];
    const table = { type: 'Expression' as const, expressions };
    return { ...common, graphics, configuration: { type, simulated: true, variables, table } };
  }
  const states = type === 'Boolean' ? ['False', 'True'] : ['Low', 'a "b" \\', 'High'];
  // One column per combination of parent states: parents with 2 and 3 states give 6, no parents
  // give 1. The callers pass only parents that have states.
  const columns = parents.reduce((count, parent) => count * parent.configuration.states!.length, 1);
  // Every column is uniform, with 1/3 in each row for three states.
  const probabilities = states.map(() => Array.from({ length: columns }, () => 1 / states.length));
  const table = { type: 'Manual' as const, probabilities };
  return { ...common, graphics, configuration: { type, states, table }, chart: { percentiles: [5, 95] } };
}

function randomCase(random: Random, id: string, networks: Network[], withResults: boolean): Case {
  // One finding in each network, on its first node: its first state, or a number where it has no
  // states.
  const observations = networks.map(
    ({ id: network, nodes }): Observation => ({
      network,
      node: nodes[0].id,
      entries: [{ value: nodes[0].configuration.states?.[0] ?? random.number() }],
    }),
  );
  // Drawn even if they are left out afterwards, so that the later draws, and with them the rest of
  // the model, are the same with and without results.
  const results = networks.flatMap(({ id: network, nodes }) =>
    nodes.map((node) => randomResult(random, network, node)),
  );
  return {
    id,
    uid: `uid of ${id}`,
    observations,
    results: withResults ? results : [],
    ...(withResults && {
      engine: 'particle' as const,
      diagnostics: Object.fromEntries(networks.map((network) => [network.id, { particles: 1000 }])),
    }),
  };
}

function randomResult(random: Random, network: string, { id: node, configuration }: Node): NodeResult {
  if (configuration.states) {
    // Each value is drawn by itself, so they need not add up to 1.
    const resultValues = configuration.states.map((label) => ({ label, value: random.share() }));
    return { network, node, resultValues, summaryStatistics: { particleSamplingError: random.share() } };
  }
  const median = random.number();
  // A point has all percentiles at the median, sampling errors of 0 and a single bin labelled with
  // the median. Otherwise there are 30 bins, "0 - 1" to "29 - 30", and the percentiles are drawn
  // in no rising order.
  const isPoint = random.chance();
  const summaryStatistics: SummaryStatistics = {
    mean: median,
    variance: random.share(),
    median,
    percentiles: percentiles(() => (isPoint ? median : random.number())),
    percentileSamplingErrors: percentiles(() => (isPoint ? 0 : random.share())),
  };
  const bins = isPoint ? 1 : 30;
  const resultValues = Array.from({ length: bins }, (_, i) => ({
    label: isPoint ? String(median) : `${i} - ${i + 1}`,
    value: random.share(),
  }));
  return { network, node, resultValues, summaryStatistics };
}

/**
 * Takes a function, not a number, so that each key can get a draw of its own.
 */
function percentiles(value: () => number) {
  return Object.fromEntries(STANDARD_PERCENTILE_KEYS.map((key) => [key, value()]));
}

function randomDataTable(random: Random): DataTable {
  const columns = ['group', 'n', '__proto__'];
  // The cells are texts, as in n, which holds "0" to "8". The column called __proto__ stays blank.
  const rows = Array.from({ length: 4 }, () => [random.text(), String(random.whole(9)), '']);
  return { id: 'dt_1', name: 'Trials', columns, rows, types: { n: 'integer' } };
}

/** The same choices for the same seed. */
export function randomChoices(seed: number) {
  let state = seed;
  const share = () => {
    // Cut to 32 bits at each step. Math.imul below keeps the low bits of the products, which
    // ordinary multiplication would round away.
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    // The unsigned shift makes the number non-negative, so the share runs from 0 to below 1.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
  // From 0 to below - 1, so it fits as an index: a share of 0.95 of 9 gives 8.
  const whole = (below: number) => Math.floor(share() * below);
  const one = <T>(list: readonly T[]) => list[whole(list.length)];
  // The number takes two draws, first the factor, then the exponent from -20 to 19: a share of
  // 0.75 and a whole of 23 give 0.25 × 10³ = 250.
  return {
    share,
    whole,
    one,
    chance: () => share() < 0.5,
    text: () => one(TEXTS),
    /** Of any size, with all its digits. */
    number: () => (share() - 0.5) * 10 ** (whole(40) - 20),
  };
}
