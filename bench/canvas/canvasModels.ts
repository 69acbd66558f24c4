/*
 * Builds two ready-made models for the canvas: a small site network written out by hand, and a
 * grid of any size generated from a count. Both place their nodes with fixed positions, list links
 * as pairs of parent and child ids, and return one network with one data set. The results are
 * invented shares and curves, so they need not agree with the tables beside them. Nothing is
 * shared between calls, and the same arguments give the same model again.
 */
import type { Model, Node, ParentLink } from '../../common/document/documentTypes';
import type { NodeResult } from '../../common/document/resultTypes';
import type { NodeTable } from '../../common/document/tableTypes';

/** A small network with every kind of card: curves, bars, an observation, roles between networks. */
export function siteModel(calculated: boolean): Model {
  // The keys of shares become both the node's states and the labels of its result, in the order
  // written. That order matters, since tableOf picks out states by position.
  const states = (id: string, name: string, at: [number, number], shares: Record<string, number>) => ({
    node: place({ id, name, configuration: { type: 'Labelled', states: Object.keys(shares) } }, at),
    result: result(
      id,
      Object.entries(shares).map(([label, value]) => ({ label, value })),
    ),
  });
  // The law is low end, mode and high end, in that order, as skewedResult takes it. What role
  // holds is spread into the configuration, which is how a node becomes an input or output.
  const numbers = (
    id: string,
    name: string,
    at: [number, number],
    law: [number, number, number],
    role = {},
  ) => ({
    node: place({ id, name, configuration: { type: 'ContinuousInterval', simulated: true, ...role } }, at),
    result: skewedResult(id, law),
  });
  const rows = [
    states('ground', 'Ground conditions', [48, 76], { Poor: 0.18, Fair: 0.469, Good: 0.351 }),
    numbers('piles', 'Piles per week', [320, 60], [1.41, 4.3, 6.71]),
    states('milestone', 'Milestone met', [592, 110], { Yes: 0.782, No: 0.218 }),
    numbers('weather', 'Weather days lost', [48, 214], [0, 10, 40], { input: true }),
    numbers('foundation', 'Foundation work', [320, 214], [14.7, 21, 47.2]),
    numbers('delay', 'Total delay', [592, 214], [0, 4, 27.2], { output: true }),
    numbers('turbines', 'Turbine work', [320, 368], [12.8, 18, 24.4]),
    numbers('cost', 'Cost overrun', [592, 368], [0, 12, 61.8], { output: true }),
    states('vessel', 'Vessel charter', [48, 402], { Early: 0.2, Late: 0.8 }),
    states('survey', 'Route survey', [48, 532], { Full: 0.68, Partial: 0.32 }),
    states('cable', 'Cable fault', [320, 522], { None: 0.875, Repairable: 0.086, Replace: 0.039 }),
  ];
  const links = `ground piles, piles foundation, weather foundation, vessel foundation, vessel turbines,
    foundation delay, turbines delay, cable delay, delay milestone, delay cost, survey cable`;
  // The bare nodes are collected first, because tableOf has to look up a node's parents among
  // them. The tables are added to copies further down.
  const nodes = rows.map(({ node }) => node);
  // One pair is "parent child". The trim removes the line break and indent inside the template
  // text, which would otherwise end up in the split.
  const parentLinks = links.split(',').map((pair) => {
    const [parent, child] = pair.trim().split(' ');
    return { parent, child };
  });
  return {
    id: 'site',
    networks: [
      {
        id: 'installation',
        name: 'Installation',
        nodes: nodes.map((node) => ({
          ...node,
          configuration: { ...node.configuration, table: tableOf(node, nodes, parentLinks) },
        })),
        links: parentLinks,
      },
    ],
    dataSets: [
      {
        id: 'Case 1',
        observations: [{ network: 'installation', node: 'vessel', entries: [{ value: 'Late', weight: 1 }] }],
        results: calculated ? rows.map((row) => ({ network: 'installation', ...row.result })) : [],
      },
    ],
  };
}

/** A table without faults, so that the cards show no marks of problems. */
function tableOf({ id, configuration }: Node, nodes: Node[], links: ParentLink[]): NodeTable {
  // Parents come in the order of the nodes, not of the links. For foundation that is piles,
  // weather, vessel.
  const parents = nodes.filter((node) =>
    links.some(({ parent, child }) => child === id && parent === node.id),
  );
  const { states } = configuration;
  if (!states) {
    // A parent with states cannot be added up, so it counts 1 in its first state and 0 otherwise.
    // Foundation gets Normal(piles + weather + if(vessel == "Early", 1, 0), 1).
    const terms = parents.map((node) => {
      const [first] = node.configuration.states ?? [];
      return first ? `if(${node.id} == "${first}", 1, 0)` : node.id;
    });
    return {
      type: 'Expression',
      expressions: [terms.length ? `Normal(${terms.join(' + ')}, 1)` : 'Normal(0, 1)'],
    };
  }
  // One numeric parent is enough to rule out a table of columns, and the first one found decides
  // alone. Milestone gets "No" if delay is above 9, else "Yes". This needs at least two states.
  const numeric = parents.find((node) => !node.configuration.states);
  if (numeric)
    return {
      type: 'Expression',
      expressions: [`Comparative(if(${numeric.id} > 9, "${states[1]}", "${states[0]}"))`],
    };
  // One column for each combination of parent states, and a single one without parents. Cable has
  // 3 states and survey 2, so it gets 3 rows of 2 columns filled with 1/3, and a column sums to 1.
  const columns = parents.reduce((product, node) => product * node.configuration.states!.length, 1);
  return { type: 'Manual', probabilities: states.map(() => Array(columns).fill(1 / states.length)) };
}

/** A calculated network of so many nodes in columns, each linked to three of the column before. */
export function gridModel(count: number): Model {
  // Makes the grid about square: 1000 nodes give 32 rows, with the last 8 nodes in column 31.
  // Nodes are numbered down the columns.
  const rows = Math.ceil(Math.sqrt(count));
  const name = (i: number) => `n${i}`;
  const nodes = Array.from({ length: count }, (_, i) => {
    const continuous = i % 2 === 1;
    const configuration: Node['configuration'] = continuous
      ? {
          type: 'ContinuousInterval',
          simulated: true,
          table: { type: 'Expression', expressions: ['Normal(0, 1)'] },
        }
      : {
          type: 'Labelled',
          states: ['Low', 'Medium', 'High'],
          table: { type: 'Expression', expressions: ['Comparative("Low")'] },
        };
    const at: [number, number] = [Math.floor(i / rows) * 290, (i % rows) * 160];
    return place({ id: name(i), name: `Quantity ${i}`, configuration }, at);
  });
  const links = nodes.flatMap((_, i) =>
    [-1, 0, 1].flatMap((shift) => {
      // The candidates stand in the column before, one row up, level and one row down. The test
      // modulo 3 drops exactly one of them, and a negative index drops more in the first column.
      // With 32 rows, n40 keeps n7 and n8 and loses n9, as 42 is divisible by 3.
      const parent = i - rows + shift;
      return parent >= 0 && (i + shift + 1) % 3 ? [{ parent: name(parent), child: name(i) }] : [];
    }),
  );
  // Odd nodes are the continuous ones, as in the configuration above, so the two tests must change
  // together. The modes run from 10 to 16, which varies the curves from card to card.
  const results = nodes.map(({ id }, i) =>
    i % 2
      ? skewedResult(id, [0, 10 + (i % 7), 50])
      : result(id, [
          { label: 'Low', value: 0.2 },
          { label: 'Medium', value: 0.5 },
          { label: 'High', value: 0.3 },
        ]),
  );
  return {
    id: 'grid',
    networks: [{ id: 'grid', name: 'Grid', nodes, links }],
    dataSets: [
      { id: 'Case 1', observations: [], results: results.map((each) => ({ network: 'grid', ...each })) },
    ],
  };
}

function place(node: Omit<Node, 'graphics'>, [x, y]: [number, number]): Node {
  return { ...node, graphics: { graph: { position: { x, y } } } };
}

function result(node: string, resultValues: NodeResult['resultValues']): NodeResult {
  return { node, resultValues };
}

/** A one-humped distribution between two ends. */
function skewedResult(node: string, [low, mode, high]: [number, number, number]): NodeResult {
  const bins = 40;
  const width = (high - low) / bins;
  const density = (x: number) => {
    // Either side of the mode has its own spread. For [0, 10, 40] it is about 4.65 on the left and
    // 11.54 on the right, so the long tail points right. Both halves give 1 at the mode and meet
    // without a jump. The mode must lie below the high end, or the right spread is 0.
    const spread = x < mode ? (mode - low) / 2.2 + 0.1 : (high - mode) / 2.6;
    return Math.exp(-0.5 * ((x - mode) / spread) ** 2);
  };
  // The density at the middle of a bin stands for its mass; dividing by the total later makes the
  // values sum to 1.
  const masses = Array.from({ length: bins }, (_, i) => density(low + (i + 0.5) * width));
  const total = masses.reduce((sum, mass) => sum + mass, 0);
  const resultValues = masses.map((mass, i) => ({
    label: `${(low + i * width).toPrecision(8)} - ${(low + (i + 1) * width).toPrecision(8)}`,
    value: mass / total,
  }));
  // 81 points make 80 steps, so both ends are included. Dividing by total times width puts the
  // curve on the scale of a bin's value divided by its width, so that curve and bars fit together.
  const smoothCurve = Array.from({ length: 81 }, (_, i): [number, number] => {
    const x = low + (i / 80) * (high - low);
    return [x, density(x) / (total * width)];
  });
  // The mean is simply the mode, and the deviation a sixth of the range: 10 and about 6.67 for [0,
  // 10, 40]. Neither is worked out from the bins.
  return {
    node,
    resultValues,
    smoothCurve,
    summaryStatistics: { mean: mode, standardDeviation: (high - low) / 6 },
  };
}
