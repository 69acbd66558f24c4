/*
 * Checks the plan that dbnStepPlan makes of small models, the keys by which results count as
 * current, and the notes on approximated laws. The models come from `modelOf`: a dynamic network
 * "run" beside a network "source", whose links feed the node "x" unless a test says otherwise.
 * Results of the source are handed in as a function, so no engine runs here; one test stores them
 * in the model instead. Most expectations compare whole plans or whole lists of sentences, so the
 * order of the sentences counts too.
 */
import { expect, it } from 'vitest';
import type { Model, Network, NetworkLink, Node, ParentLink } from '../../../common/document/documentTypes';
import type { ExactForm, NodeResult } from '../../../common/document/resultTypes';
import type { NodeTable } from '../../../common/document/tableTypes';
import { dbnResultKey } from './stepKeys';
import { approximationNotes, dbnStepPlan } from './stepPlan';
import { sourcesNeedingDraws } from './stepPlanSources';

/** A continuous node with an expression, and one for the first step. */
function formula(id: string, expression: string, initial?: string, changes: Partial<Node> = {}): Node {
  // The key is left out, not set to undefined or an empty text, so that a node without a
  // first-step expression looks like one that was never given any.
  const first = initial === undefined ? {} : { initialExpressions: [initial] };
  const table = { type: 'Expression' as const, expressions: [expression], ...first };
  return { id, name: id.toUpperCase(), configuration: { type: 'ContinuousInterval', table }, ...changes };
}

/**
 * What a test says of its model; modelOf fills in the rest.
 */
interface Parts {
  nodes: Node[];
  links?: ParentLink[];
  dbn?: Network['dbn'];
  /**
   * The column names come first, then one array of cells per row, as modelOf takes them apart.
   */
  table?: [columns: string[], ...rows: string[][]];
  feeds?: Partial<NetworkLink>[];
}

/** The dynamic network "run" with its time table, beside the network "source" with the node "s". */
function modelOf({ nodes, links = [], dbn, table: [columns, ...rows] = [[]], feeds = [] }: Parts): Model {
  // The one forecast step keeps a model without table rows from being reported as having no steps.
  // A test's `dbn` is spread last and so wins.
  const settings = { tableId: 't1', horizon: 1, ...dbn };
  return {
    networks: [
      { id: 'run', name: 'Run', kind: 'dynamic', nodes, links, dbn: settings },
      { id: 'source', name: 'Source', nodes: [formula('s', 'Normal(0, 1)')], links: [] },
    ],
    links: feeds.map((feed) => ({
      sourceNetwork: 'source',
      sourceNode: 's',
      targetNetwork: 'run',
      targetNode: 'x',
      ...feed,
    })),
    dataTables: [{ id: 't1', name: 'Times', columns, rows }],
    dataSets: [],
  };
}

/**
 * Without result values there are no ranges to make bins of, so only the exact form and the two
 * moments can give a law.
 */
const exactResult = (exactForm: ExactForm, mean = 1, variance = 2): NodeResult => ({
  node: 's',
  resultValues: [],
  summaryStatistics: { exact: true, exactForm, mean, variance },
});

/**
 * Equal weights, so two components get 0.5 each. The moments are not worked out from them:
 * exactResult takes those separately, and a test has to pass ones that fit.
 */
const normals = (...components: [mean: number, variance: number][]): ExactForm => ({
  kind: 'mixture',
  components: components.map((params) => ({ family: 'Normal', params, weight: 1 / components.length })),
});

it('sends the step, its table and the forecast values', () => {
  const weather: Node = {
    id: 'weather',
    name: 'Weather',
    timeRole: 'input',
    configuration: { type: 'Labelled', states: ['dry', 'wet'] },
  };
  // The variable a is replaced by its value in brackets, but neither inside the longer name ab nor
  // inside the quoted text.
  const level = formula('level', 'Previous(level) + a*ab + "a"', '10');
  level.configuration.variables = [{ name: 'a', value: 2 }];
  // The horizon of 2.9 is cut to 2, which is why two future values are enough. The column LEVEL
  // feeds the node "level" in spite of its capitals, the cell WET becomes the state "wet", and the
  // empty cell becomes null.
  const model = modelOf({
    nodes: [level, weather],
    links: [{ parent: 'level', child: 'level', lag: 1 }],
    dbn: { timeColumn: 'year', horizon: 2.9, futureInputs: { weather: ['wet', 'dry'] } },
    table: [
      ['year', 'LEVEL', 'weather'],
      ['2001', '1.5', 'dry'],
      ['2003', '', 'WET'],
    ],
  });
  expect(dbnStepPlan(model, 'run')).toEqual({
    problems: [],
    columnFor: new Map([
      ['level', 'LEVEL'],
      ['weather', 'weather'],
    ]),
    step: {
      nodes: [
        { id: 'level', role: 'dynamic', expression: 'Previous(level) + (2)*ab + "a"', initial: '10' },
        { id: 'weather', role: 'input' },
      ],
      table: {
        columns: ['level', 'weather'],
        rows: [
          [1.5, 'dry'],
          [null, 'wet'],
        ],
        times: [2001, 2003],
      },
      horizon: 2,
      futureInputs: { weather: ['wet', 'dry'] },
    },
  });
});

it('reads a column of yes and no for the states of a Boolean node', () => {
  const states = ['False', 'True'];
  const seen: Node = {
    id: 'seen',
    name: 'Seen',
    configuration: { type: 'Boolean', states, table: { probabilities: [[0.5], [0.5]] } },
  };
  // Gives the cells of the single column as the plan hands them on, one per row.
  const read = (node: Node) => {
    const table = [['Seen'], ['yes'], ['No'], ['1'], ['perhaps']] as Parts['table'];
    return dbnStepPlan(modelOf({ nodes: [node], table }), 'run').step?.table.rows.flat();
  };
  // Text that names no state, such as "perhaps", passes through unchanged and is not reported as a
  // problem.
  expect(read(seen)).toEqual(['True', 'False', 'True', 'perhaps']);
  const labelled: Node = { ...seen, configuration: { ...seen.configuration, type: 'Labelled' } };
  // The same states under the type Labelled get no such reading, so the cells stay as they were
  // typed.
  expect(read(labelled)).toEqual(['yes', 'No', '1', 'perhaps']);
});

it('writes the parents of tables by their lags', () => {
  const states = ['no', 'yes'];
  const fault: Node = {
    id: 'fault',
    name: 'Fault',
    configuration: {
      type: 'Labelled',
      states,
      table: { probabilities: [[1, 0, 1, 0]], initialProbabilities: [[0.5], [0.5]] },
    },
  };
  const cost = formula('cost', '');
  cost.configuration.table = {
    type: 'Partitioned',
    partitions: ['fault'],
    expressions: ['1', '2'],
    initialExpressions: ['3', '4'],
  };
  // The lag of 2.7 is written as 2, and a lag of 1 is written without a number. The node "cost"
  // has two links from "fault", with the longer lag first, yet its partition reads the lag of 1.
  const links = [
    { parent: 'fault', child: 'fault', lag: 1 },
    { parent: 'fault', child: 'fault', lag: 2.7 },
    { parent: 'fault', child: 'cost', lag: 2 },
    { parent: 'fault', child: 'cost', lag: 1 },
  ];
  const { step } = dbnStepPlan(modelOf({ nodes: [fault, cost], links }), 'run');
  // Both links into "fault" reach back in time, so its table for the first step has no parents at
  // all.
  expect(step?.nodes[0]).toMatchObject({
    parents: ['Previous(fault)', 'Previous(fault, 2)'],
    initial: [[0.5], [0.5]],
    initialParents: [],
  });
  expect(step?.nodes[1]).toMatchObject({ partitions: ['Previous(fault)'], initialExpressions: ['3', '4'] });
});

it('lists the parents that a formula takes all together', () => {
  // At the first step only parents without a lag count, so maxParents() takes a alone. The quoted
  // "sumParents()" is text and has to survive.
  const total = formula('total', 'sumParents() + "sumParents()"', 'maxParents()');
  const links = [
    { parent: 'a', child: 'total' },
    { parent: 'b', child: 'total', lag: 1 },
  ];
  const nodes = [total, formula('a', '1'), formula('b', '2')];
  expect(dbnStepPlan(modelOf({ nodes, links }), 'run').step?.nodes[0]).toMatchObject({
    expression: 'sum(a, Previous(b)) + "sumParents()"',
    initial: 'max(a)',
  });
});

it('begins a node with states by its probabilities, also when it is defined by expressions', () => {
  const planned = (table: NodeTable) => {
    const mood: Node = {
      id: 'mood',
      name: 'Mood',
      configuration: { type: 'Labelled', states: ['calm', 'tense'], table },
    };
    const links = [{ parent: 'mood', child: 'mood', lag: 1 }];
    const { step, problems } = dbnStepPlan(modelOf({ nodes: [mood], links }), 'run');
    // Gives the problems when the plan is held back, so one helper serves both expectations below.
    return step?.nodes[0].initial ?? problems;
  };
  const single: NodeTable = { type: 'Expression', expressions: ['Comparative(Previous(mood))'] };
  const parted: NodeTable = {
    type: 'Partitioned',
    partitions: ['mood'],
    expressions: ['Comparative("tense")', 'Comparative("calm")'],
  };
  const initialProbabilities = [[0.25], [0.75]];
  // Both kinds of table have to behave alike: the probabilities are used where they are given and
  // asked for where they are not.
  for (const table of [single, parted]) {
    expect(planned({ ...table, initialProbabilities })).toEqual(initialProbabilities);
    expect(planned(table)).toEqual(['Mood reads an earlier step: give its probabilities at the first step.']);
  }
});

it('reports every problem once and holds the plan back', () => {
  // Each node breaks one rule or more. The call "Previous (x)" has a space before its bracket and
  // must still be found. Two nodes share the name Y and the same fault, so their sentence may come
  // only once. U is reported twice, for its missing column and for its missing future value.
  const model = modelOf({
    nodes: [
      formula('x', 'Previous (x) + 1'),
      formula('y', ' ', undefined, { name: 'Y' }),
      formula('z', '', undefined, { name: 'Y' }),
      formula('u', '', undefined, { timeRole: 'input' }),
      formula('f', '', undefined, { timeRole: 'forecast', forecastOf: 'x', forecastStep: 3 }),
      formula('g', 'x', undefined, { timeRole: 'static' }),
    ],
    links: [{ parent: 'x', child: 'g' }],
    dbn: { timeColumn: 'year' },
    table: [
      ['year', 'x'],
      ['2001', '1,5'],
      ['2002', ''],
      ['2002', '2'],
    ],
  });
  // The sentences follow the order in which dbnStepPlan collects them: nodes, table cells, times,
  // future values and at last forecasts. The year 2002 comes twice, and equal times do not count
  // as increasing.
  expect(dbnStepPlan(model, 'run')).toMatchObject({
    step: null,
    problems: [
      'X reads an earlier step (Previous): give its expression at the first step.',
      'Y: give it an expression.',
      'U is set each step: give it a column in the time table.',
      'G is fixed for the whole run but reads X, which changes over time: make G change over time too.',
      'Row 1, X: "1,5" is not a number.',
      'The time column "year" must increase from row to row.',
      'U is set each step: give its values for the 1 forecast step.',
      'F is the forecast 3 steps past the data: give the network at least 3 forecast steps.',
    ],
  });
});

it('takes no column of times for labels because one is missing', () => {
  const x = formula('x', 'Normal(dt, 1)');
  // The last cell decides how the column is read: left blank among numbers it is a missing time,
  // while a word such as "late" makes the whole column labels.
  const problemsWith = (last: string) =>
    dbnStepPlan(
      modelOf({ nodes: [x], dbn: { timeColumn: 'year' }, table: [['year'], ['2001'], ['2004'], [last]] }),
      'run',
    ).problems;
  expect(problemsWith('')).toEqual(['Row 3 has no time in the column "year".']);
  expect(problemsWith('late')).toEqual([]);
});

it('hands on what another network says of a value that holds for the whole run', () => {
  // The empty feed has no step, which makes it a link for the whole run.
  const model = modelOf({ nodes: [formula('x', '')], feeds: [{}] });
  const planned = (result: NodeResult | null, draws?: 'preview' | (() => number[])) =>
    dbnStepPlan(model, 'run', () => result, draws);
  const firstNode = (...args: Parameters<typeof planned>) => planned(...args).step?.nodes[0];

  // The default moments fit this mixture: the mean of 0 and 2 is 1, and the variance is 1 within
  // the components plus 1 between them. The expression states these moments, while `law` carries
  // the mixture itself.
  expect(firstNode(exactResult(normals([0, 1], [2, 1])))).toEqual({
    id: 'x',
    role: 'link',
    expression: 'Normal(1, 2)',
    law: { form: 'mixture', weights: [0.5, 0.5], means: [[0], [2]], covs: [[[1]], [[1]]] },
  });
  const atom: ExactForm = { kind: 'mixture', components: [{ family: 'Atom', params: [3], weight: 1 }] };
  expect(firstNode(exactResult(atom))).toEqual({ id: 'x', role: 'static', expression: 'Arithmetic(3)' });
  // Each value becomes a bin without width, in rising order, with an empty bin between them: edges
  // 1, 1, 2, 2 and probabilities 0.25, 0, 0.75.
  const counts: ExactForm = { kind: 'pmf', values: [2, 1], probs: [0.75, 0.25] };
  expect(firstNode(exactResult(counts))?.expression).toBe('Histogram(1, 1, 2, 2, 0.25, 0, 0.75)');

  // The weights 1 and 3 are scaled to 0.25 and 0.75, and the gap from 1 to 2 becomes a bin of its
  // own with probability 0.
  const ranges = [
    ['0 - 1', 1],
    ['2 - 4', 3],
  ].map(([label, value]) => ({ label, value })) as NodeResult['resultValues'];
  const sampled: NodeResult = {
    node: 's',
    resultValues: ranges,
    summaryStatistics: { mean: 2, variance: 1 },
  };
  expect(firstNode(sampled)?.expression).toBe('Histogram(0, 1, 2, 4, 0.25, 0, 0.75)');
  // Given draws take the place of the histogram: the node is marked `fromPrior`, and each draw
  // becomes a row with one value per name.
  expect(planned(sampled, () => [5, 6]).step).toMatchObject({
    nodes: [{ id: 'x', role: 'static', fromPrior: true }],
    particlePrior: { names: ['x'], draws: [[5], [6]] },
  });
  expect(planned(sampled, 'preview').step?.particlePrior?.draws).toEqual([[2]]);

  // With neither an exact form nor ranges, only the moments are left, and the note tells the user
  // so.
  const { step } = planned({ ...sampled, resultValues: [] });
  expect(step?.nodes[0].expression).toBe('Normal(2, 1)');
  expect(approximationNotes(model, 'run', step)[0]).toMatch(/^X \(from Source\): approximated as Normal/);
  expect(planned(null).problems).toEqual(['X takes its value from Source: calculate Source first.']);
  expect(sourcesNeedingDraws(model, 'run')).toEqual([{ network: 'source', node: 's' }]);
});

it.each<[Partial<NetworkLink>, number]>([
  [{ type: 'Mean' }, 2],
  [{ type: 'Median' }, 2],
  [{ type: 'Variance' }, 4],
  [{ type: 'StandardDeviation' }, 2],
  [{ type: 'UpperPercentile', percentile: 97.5 }, 5.92],
  [{ type: 'State', passState: 'wet', sourceNode: 'rain' }, 0.3],
  [{ type: 'Mean', sourceNode: 'grade' }, 0.55],
])('takes one number over a link of type %o', (feed, expected) => {
  // The percentile comes from mean 2 and standard deviation 2: 2 + 1.96 · 2 = 5.92. The ranked
  // states count by the middles of their intervals, 0.25 and 0.75, so the mean is 0.4 · 0.25 + 0.6
  // · 0.75 = 0.55.
  const results: Record<string, NodeResult> = {
    s: exactResult(normals([2, 4]), 2, 4),
    rain: { node: 'rain', resultValues: ['dry', 'wet'].map((label, i) => ({ label, value: [0.7, 0.3][i] })) },
    grade: {
      node: 'grade',
      resultValues: ['low', 'high'].map((label, i) => ({ label, value: [0.4, 0.6][i] })),
    },
  };
  // Passes the same number in three ways: for the whole run without a step, at step 1, and as the
  // start with step 0. One number is enough in each case, so no source may ask for draws.
  const over = (step?: number) => {
    const first = step === 0 ? 'Normal(9, 9)' : undefined;
    const model = modelOf({ nodes: [formula('x', '1', first)], feeds: [{ ...feed, step }] });
    const rain = { id: 'rain', name: 'Rain', configuration: { type: 'Labelled', states: ['dry', 'wet'] } };
    const grade = { id: 'grade', name: 'Grade', configuration: { type: 'Ranked', states: ['low', 'high'] } };
    model.networks[1].nodes.push(rain as Node, grade as Node);
    expect(sourcesNeedingDraws(model, 'run')).toEqual([]);
    return dbnStepPlan(model, 'run', (_, node) => results[node]).step!;
  };
  // The whole run gets the number as an expression and the other two get a Normal. The loop brings
  // them into pairs of value and variance, with 0 for a constant.
  const whole = /^Arithmetic\((.*)\)$/.exec(over().nodes[0].expression!)!;
  const [atStep] = over(1).inputLaws!.x as { params: number[] }[];
  const { params } = over(0).initialLaws!.x;
  for (const [value, variance] of [[Number(whole[1]), 0], atStep.params, params]) {
    expect(value).toBeCloseTo(expected, 2);
    expect(variance).toBe(0);
  }
});

it('finds the state that holds the one number passed', () => {
  const level = (states: string[]): Node => ({
    id: 'x',
    name: 'X',
    configuration: { type: 'DiscreteReal', states },
  });
  const planned = (states: string[]) =>
    dbnStepPlan(modelOf({ nodes: [level(states)], feeds: [{ type: 'Mean' }] }), 'run', () =>
      exactResult(normals([2, 4]), 2, 4),
    );
  // States are compared as numbers: 2 is found in "2.0", while neither "1" nor "3" holds it.
  expect(planned(['1.0', '2.0']).step?.nodes[0].probabilities).toEqual([[0], [1]]);
  expect(planned(['1', '3']).problems).toEqual([
    'X takes the value 2 from Source, but none of its states holds it.',
  ]);
});

it('brings the laws of single steps into one form', () => {
  // Step 2 has two links on purpose: the later one replaces the earlier, so the node "ranges"
  // feeds it.
  const feeds = [{ step: 1 }, { step: 2 }, { step: 2, sourceNode: 'ranges' }];
  const model = modelOf({ nodes: [formula('x', '')], feeds, dbn: { horizon: 2 } });
  const ranges: NodeResult = {
    node: 'ranges',
    resultValues: [
      { label: '0 - 1', value: 0.5 },
      { label: '1 - 2', value: 0.5 },
    ],
    summaryStatistics: { mean: 1, variance: 0.5 },
  };
  const exact = exactResult(normals([0, 1]), 0, 1);
  const lawsWith = (first: NodeResult) =>
    dbnStepPlan(model, 'run', (_, node) => (node === 'ranges' ? ranges : first)).step?.inputLaws?.x;

  // The first step has an exact Normal but no ranges, so the two have no bins in common and both
  // become approximate Normals.
  expect(lawsWith(exact)).toEqual([
    { family: 'Normal', params: [0, 1], approximate: true },
    { family: 'Normal', params: [1, 0.5], approximate: true },
  ]);
  // Now that the first step has a range too, bins win over its exact Normal, and its single bin is
  // padded to the two of step 2.
  expect(lawsWith({ ...exact, resultValues: [{ label: '-3 - 3', value: 1 }] })).toEqual([
    { bins: { edges: [-3, 3, 3], probs: [1, 0] } },
    { bins: { edges: [0, 1, 2], probs: [0.5, 0.5] } },
  ]);

  // Four steps with links for only two: the gap is named as one range.
  const longer = { ...model, networks: [{ ...model.networks[0], dbn: { horizon: 4 } }, model.networks[1]] };
  expect(dbnStepPlan(longer, 'run', () => ranges).problems).toEqual(['X has no link for steps 3-4.']);
});

it('reads the step of a dynamic source, also where its value was observed', () => {
  const model = modelOf({
    nodes: [formula('x', '')],
    feeds: [{ step: 1 }, { step: 2 }],
    dbn: { horizon: 2 },
  });
  // The standard deviations become variances. The observed second step has a deviation of 0, so
  // its law is a Normal without spread at 7.
  const result = { nodes: { s: { mean: [4, 7], sd: [1, 0], observed: [null, 7] } } };
  // The result lies in the model itself here, so no function for results is passed.
  Object.assign(model.networks[1], { kind: 'dynamic', dbnResult: { result, key: '', at: 0 } });
  expect(dbnStepPlan(model, 'run').step?.inputLaws?.x).toEqual([
    { family: 'Normal', params: [4, 1], approximate: true },
    { family: 'Normal', params: [7, 0], approximate: true },
  ]);
  // A link without a step reads the end of the run, whose law is known after an exact one.
  const exact = { route: 'kalman', nodes: { s: { mean: [4, 7], sd: [1, 3], exact: true } } };
  Object.assign(model.networks[1], { dbnResult: { result: exact, key: '', at: 0 } });
  // The end of the run has mean 7 and deviation 3, which gives Normal(7, 9).
  const whole = { ...model, links: [{ ...model.links![0], step: undefined }] };
  expect(dbnStepPlan(whole, 'run').step?.nodes).toEqual([
    { id: 'x', role: 'link', expression: 'Normal(7, 9)' },
  ]);
});

it('keys a result by its plan and the settings of the run', () => {
  const { step } = dbnStepPlan(modelOf({ nodes: [formula('x', '1')] }), 'run');
  const keys = [
    dbnResultKey(step, undefined),
    dbnResultKey(step, { count: 2000 }),
    dbnResultKey(step, { seed: 1 }),
    dbnResultKey(step, { count: 2000 }, { target: 0.1, maxParticles: 16000, start: 1000 }),
  ];
  // A seed, a particle count and a precision each have to change the key, or a stored answer would
  // pass for that of other settings.
  expect(new Set(keys).size).toBe(4);
  expect(keys[0].endsWith('} {"particles":1000}')).toBe(true);
  // A precision replaces the particle count in the key. The search still passes over
  // `maxParticles`, whose P is a capital.
  expect(keys[3]).not.toContain('particles"');
  expect(dbnResultKey(null, undefined)).toBe('');
});
