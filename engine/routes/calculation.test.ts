/*
 * Checks calculations from request to answer: model documents go to a running engine, and the
 * figures that come back are compared with enumeration, closed formulas or a second run. One
 * engine is started before the tests and shared by them, so a test has to leave it able to answer
 * the next. Small builders make nodes, findings and cases; calculated sends a single case, insists
 * on success and hands out lookups by network and node. Tests that expect a refusal, or send
 * several cases, ask the engine directly instead. The groups go from exact discrete networks over
 * links between networks to sampled ones, and end with requests that cannot be calculated.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { Case, Model, Node, Observation } from '../../common/document/documentTypes';
import type { CalcAnswer } from '../../common/routes/calculationTypes';
import type { Factor } from '../exact/factors';
import { enumerate, randomCase, randomNetwork } from '../exact/testing/smallNetworks';
import { startEngine, type TestEngine } from '../testing/bundledEngine';
import { builtNetwork } from '../testing/learnedNetwork';

let engine: TestEngine;
// The start has a limit of sixty seconds of its own, and a failure here fails the tests below, as
// they share the one engine.
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

/**
 * The members are spread last, so a test can replace the empty observations and results or add
 * interventions.
 */
const noCase = (id: string, members: Partial<Case> = {}): Case => ({
  id,
  observations: [],
  results: [],
  ...members,
});

/** A random network as a document, its findings as a case, and what going through every combination gives. */
function randomDocument(seed: number) {
  const network = randomNetwork(seed, 7);
  // The case is drawn from a seed moved by 5000, so with the seeds 1 to 400 used below no case
  // shares its seed with a network.
  const given = randomCase(network, seed + 5000);
  const states = (variable: number) => Array.from({ length: network.sizes[variable] }, (_, i) => `s${i}`);
  const nodes = Array.from(network.sizes, (_, variable): Node => {
    // A network has to hold a factor for each variable as child; without one, gridOf would fail on
    // undefined.
    const factor = network.factors.find(({ child }) => child === variable)!;
    return {
      id: `n${variable}`,
      name: `Node ${variable}`,
      configuration: {
        type: 'Labelled',
        states: states(variable),
        table: { type: 'Manual', probabilities: gridOf(factor, network.sizes) },
      },
    };
  });
  // Parents keep the order in which the factor lists them. The columns that gridOf writes follow
  // the same order, so sorting the links here would attach probabilities to the wrong parent
  // states.
  const links = network.factors.flatMap(({ variables, child }) =>
    variables
      .filter((each) => each !== child)
      .map((parent) => ({ parent: `n${parent}`, child: `n${child}` })),
  );
  const model: Model = {
    id: `random ${seed}`,
    networks: [{ id: 'net', name: 'Net', nodes, links }],
    dataSets: [],
  };
  const finding = (node: number, entries: Observation['entries']): Observation => ({
    network: 'net',
    node: `n${node}`,
    entries,
  });
  // A certain finding becomes one entry of weight 1, a likelihood one entry for each state. The
  // likelihoods get a further entry for s0 with weight 0, which the enumeration knows nothing of:
  // the engine must not let this repeated state wipe out the weight that s0 was given before.
  const observations = [
    ...[...given.observed!].map(([node, state]) => finding(node, [{ value: `s${state}`, weight: 1 }])),
    ...[...given.likelihoods!].map(([node, weights]) =>
      finding(node, [
        ...Array.from(weights, (weight, state) => ({ value: `s${state}`, weight })),
        { value: 's0', weight: 0 },
      ]),
    ),
  ];
  const interventions = [...given.fixed!].map(([node, state]) => ({
    network: 'net',
    node: `n${node}`,
    state: `s${state}`,
  }));
  // The truth is enumerated from the generated network and not from the document, so a slip in
  // writing the tables, links or findings shows as a difference too.
  return { model, data: noCase('Case 1', { observations, interventions }), truth: enumerate(network, given) };
}

/** Rows by state, columns by parent states in the order of the links. */
function gridOf({ variables, table, child }: Factor, sizes: ArrayLike<number>): number[][] {
  const parents = variables.filter((each) => each !== child);
  // Without parents the product stays at its start of 1, which gives a root node a single column.
  const columns = parents.reduce((product, parent) => product * sizes[parent], 1);
  return Array.from({ length: sizes[child!] }, (_, state) =>
    Array.from({ length: columns }, (_, column) => {
      const states = new Map([[child!, state]]);
      // Takes the column number apart from the last parent to the first, so the last parent
      // changes fastest. With parents of 2 and 3 states, column 4 gives the last one 4 % 3 = 1 and
      // leaves 1, which is the state of the first.
      for (let i = parents.length - 1, rest = column; i >= 0; i--) {
        states.set(parents[i], rest % sizes[parents[i]]);
        rest = Math.floor(rest / sizes[parents[i]]);
      }
      // The flat table is indexed in the order of the factor's own variables, the last changing
      // fastest, wherever the child stands among them. Sizes 2 and 3 with states 1 and 2 give cell
      // (0 * 2 + 1) * 3 + 2 = 5.
      return table[variables.reduce((cell, variable) => cell * sizes[variable] + states.get(variable)!, 0)];
    }),
  );
}

describe('exact calculation of discrete networks', () => {
  test('posteriors and evidence are those of going through every combination', async () => {
    let impossible = 0;
    for (let seed = 1; seed <= 400; seed++) {
      const { model, data, truth } = randomDocument(seed);
      // The flag goes along only where the enumeration found the findings impossible. Without it
      // such a case fails the whole request, as a test further down shows, and the expected
      // success would not come.
      const answer = await engine.ask<CalcAnswer>('calculate/stream', {
        model,
        dataSets: [data],
        particle: true,
        flags: truth.evidence > 0 ? [] : ['CALCULATE_LOGPE'],
      });
      expect(answer, `seed ${seed}`).toMatchObject({ type: 'result', status: 'success' });
      const [{ results, diagnostics }] = answer.dataSets;
      // Written as a negation so that a NaN would be counted as impossible as well and not be
      // compared as a number.
      if (!(truth.evidence > 0)) {
        impossible++;
        expect(diagnostics!.net.evidence).toMatchObject({ impossible: true });
        // Impossible findings leave no posterior to compare, so the marginals are skipped.
        continue;
      }
      expect(diagnostics!.net.evidence!.log).toBeCloseTo(Math.log(truth.evidence), 9);
      // Results are matched by position: the engine has to answer in the order of the nodes, and
      // its values in the order of the states.
      results.forEach(({ resultValues }, node) => {
        resultValues.forEach(({ value }, state) => {
          expect(Math.abs(value - truth.marginals[node][state]), `seed ${seed}, node ${node}`).toBeLessThan(
            1e-9,
          );
        });
      });
      // The loop above passes over nodes that are absent from the results, so their number is
      // checked separately.
      expect(results).toHaveLength(model.networks[0].nodes.length);
    }
    // Guards the test itself: if the generator hardly made impossible cases, the branch for them
    // would go unchecked without notice.
    expect(impossible).toBeGreaterThan(3);
  }, 60_000);
});

/**
 * Rows are False and True, columns the states of the parents. [[0.7], [0.3]] is a root that is
 * True with 0.3; [[0.9, 0.2], [0.1, 0.8]] is True with 0.1 below a False parent and with 0.8 below
 * a True one.
 */
const truth = (id: string, probabilities: number[][]): Node => ({
  id,
  name: id,
  configuration: { type: 'Boolean', states: ['False', 'True'], table: { type: 'Manual', probabilities } },
});
/**
 * The last argument overrides the Boolean defaults. Passing states as undefined takes the two
 * states away again, which simulated nodes need.
 */
const formula = (
  id: string,
  expression: string,
  configuration: Partial<Node['configuration']> = {},
): Node => ({
  id,
  name: id,
  configuration: {
    type: 'Boolean',
    states: ['False', 'True'],
    table: { type: 'Expression', expressions: [expression] },
    ...configuration,
  },
});
const observed = (network: string, node: string, value: string | number): Observation => ({
  network,
  node,
  entries: [{ value, weight: 1 }],
});

/**
 * Fails the test unless the engine reports success, so it is no use for expected refusals. The
 * request is spread last and may replace the choice of engine or add networkIds and draws; the
 * lookups read the first case alone.
 */
async function calculated(model: Model, data: Partial<Case> = {}, request: object = {}) {
  const answer = await engine.ask<CalcAnswer>('calculate/stream', {
    model,
    dataSets: [noCase('Case 1', data)],
    particle: true,
    ...request,
  });
  expect(answer).toMatchObject({ status: 'success' });
  const [{ results }] = answer.dataSets;
  const of = (network: string, node: string) =>
    results.find((each) => each.network === network && each.node === node)!;
  return {
    answer,
    results,
    of,
    // Takes the second value, which is True for the Boolean nodes built above. For a node with
    // other states it is merely the second state.
    chance: (network: string, node: string) => of(network, node).resultValues[1].value,
  };
}

describe('expressions and gates', () => {
  test('gates of many inputs give what their tables would', async () => {
    // The inputs are True with 0.1, 0.2 and so on up to 0.6. Unequal chances make it show if a
    // gate mixes up its parents.
    const inputs = Array.from({ length: 6 }, (_, i) => truth(`a${i}`, [[0.9 - 0.1 * i], [0.1 + 0.1 * i]]));
    const names = inputs.map(({ id }) => id);
    const chances = names.map((_, i) => 0.1 + 0.1 * i);
    const gates = {
      or: 'or(a0, a1, a2, a3, a4, a5)',
      two: 'mfromn(2, a0, a1, a2, a3, a4, a5)',
      odd: 'xor(a0, a1, a2, a3, a4, a5 == "False")',
      noisy: 'Comparative(noisyor(a0, 0.5, a1, 0.5, a2, 0.5, a3, 0.5, a4, 0.5, a5, 0.5, 0.1))',
      nested: 'or(and(a0, a1, a2, a3), a4, a5, not(a0))',
    };
    const nodes = [...inputs, ...Object.entries(gates).map(([id, text]) => formula(id, text))];
    const links = Object.keys(gates).flatMap((child) => names.map((parent) => ({ parent, child })));
    const { chance } = await calculated({
      id: 'gates',
      networks: [{ id: 'n', name: 'N', nodes, links }],
      dataSets: [],
    });
    const expected = { or: 0, two: 0, odd: 0, noisy: 0, nested: 0 };
    // The numbers 0 to 63 stand for the combinations of six inputs, bit i telling whether input i
    // is True. Mask 5 is binary 101, so a0 and a2 are on.
    for (let mask = 0; mask < 64; mask++) {
      const on = chances.map((_, i) => (mask >> i) % 2 === 1);
      const weight = chances.reduce((product, chance, i) => product * (on[i] ? chance : 1 - chance), 1);
      const count = on.filter(Boolean).length;
      expected.or += weight * Number(count > 0);
      expected.two += weight * Number(count >= 2);
      // The gate reads a5 turned round. That changes the number of true inputs by one, up or down,
      // and so flips its parity, which count + 1 does as well.
      expected.odd += weight * Number((count + 1) % 2 === 1);
      // Each true input leaves the gate off with 0.5, and 0.1 remains when none is true. Two true
      // inputs give 1 - 0.9 * 0.25 = 0.775.
      expected.noisy += weight * (1 - 0.9 * 0.5 ** count);
      expected.nested += weight * Number((on[0] && on[1] && on[2] && on[3]) || on[4] || on[5] || !on[0]);
    }
    for (const [id, value] of Object.entries(expected)) expect(chance('n', id), id).toBeCloseTo(value, 12);
  });

  // A written-out table would need 2 to the power of 40 columns, about a million million, so this
  // passes only if the gate is handled without one.
  test('forty parents of a gate are no burden', async () => {
    const inputs = Array.from({ length: 40 }, (_, i) => truth(`a${i}`, [[0.99], [0.01]]));
    const nodes = [...inputs, formula('top', `or(${inputs.map(({ id }) => id)})`)];
    const links = inputs.map(({ id }) => ({ parent: id, child: 'top' }));
    const model: Model = { id: 'wide', networks: [{ id: 'n', name: 'N', nodes, links }], dataSets: [] };
    const { chance } = await calculated(model, { observations: [observed('n', 'top', 'True')] });
    // A true a7 makes the gate true for certain, so the joint probability is just its prior of
    // 0.01. Divided by the chance that at least one of forty is true, about 0.331, this gives
    // about 0.030.
    expect(chance('n', 'a7')).toBeCloseTo(0.01 / (1 - 0.99 ** 40), 12);
  });

  test('a node of ranges tells its moments, and an engine is known by its figures', async () => {
    const sizes: Partial<Node['configuration']> = {
      type: 'ContinuousInterval',
      states: ['0 - 2', '2 - 4', '4 - 10'],
    };
    const nodes = [formula('size', 'Uniform(0, 10)', sizes), formula('large', 'Comparative(size > 4)')];
    const links = [{ parent: 'size', child: 'large' }];
    const model: Model = { id: 'ranges', networks: [{ id: 'n', name: 'N', nodes, links }], dataSets: [] };
    const particle = await calculated(model);
    // The ranges hold 0.2, 0.2 and 0.6 of the uniform distribution. The limit of 4 falls on a
    // border between them, so the comparison is exact and no range has to be split.
    expect(particle.chance('n', 'large')).toBeCloseTo(0.6, 12);
    expect(particle.of('n', 'size').summaryStatistics).toMatchObject({
      mean: 5,
      exact: true,
      percentiles: { 50: 5 },
    });
    const { answer, of } = await calculated(model, {}, { particle: false });
    expect(answer.engine).toBe('dd');
    const { summaryStatistics } = of('n', 'size');
    // The variance of a uniform distribution is its squared width over 12, here about 8.33. It
    // comes out only if the spread inside the ranges is counted, not just their middles.
    expect(summaryStatistics!.variance).toBeCloseTo(100 / 12, 10);
    // The statistics of both nodes are merged merely to look at their keys: neither may carry the
    // mark that the other engine sets.
    expect(Object.keys({ ...summaryStatistics, ...of('n', 'large').summaryStatistics })).not.toContain(
      'exact',
    );
    expect(summaryStatistics!.percentiles).toBeUndefined();
  });
});

// Expected values can be counted off on the numbers 1 to 10. The bounds are left out, so between 3
// and 6 lie just 4 and 5, giving 0.2. The value at risk of 0.2 is 2, and the mean of what lies
// above it, 3 to 10, is 6.5. The score takes 9 and 10 as 0.2 and subtracts 1 to 6 as 0.6.
describe('figures of another node', () => {
  // Ten whole numbers, equally likely.
  test.each([
    ['mean(x)', 5.5],
    ['pbetween(x, 3, 6)', 0.2],
    ['pgt(x, 3)', 0.7],
    ['plt(x, 3)', 0.2],
    ['valueAtRisk(x, 0.2)', 2],
    ['condValueAtRisk(x, 0.2)', 6.5],
    ['nps(x)', 0.2 - 0.6],
  ])('%s', async (call, expected) => {
    const simulated: Partial<Node['configuration']> = { simulated: true, states: undefined };
    const nodes = [
      formula('x', 'Uniform(1, 10)', { ...simulated, type: 'IntegerInterval' }),
      formula('figure', `Arithmetic(${call})`, { ...simulated, type: 'ContinuousInterval' }),
    ];
    // Whoever draws the link means the same.
    for (const links of [[], [{ parent: 'x', child: 'figure' }]]) {
      const model: Model = { id: call, networks: [{ id: 'n', name: 'N', nodes, links }], dataSets: [] };
      // Both engines have to give the same figure, with the link drawn and without it.
      for (const particle of [true, false]) {
        const { of } = await calculated(model, {}, { particle });
        expect(of('n', 'figure').summaryStatistics!.mean).toBeCloseTo(expected, 9);
      }
    }
  });
});

test('what is read of a discretised node is what is shown of it', async () => {
  const simulated: Partial<Node['configuration']> = {
    type: 'ContinuousInterval',
    simulated: true,
    states: undefined,
  };
  const nodes = [
    formula('x', 'Exponential(0.5)', simulated),
    formula('mean', 'Arithmetic(mean(x))', simulated),
    formula('variance', 'Arithmetic(variance(x))', simulated),
  ];
  const model: Model = { id: 'read', networks: [{ id: 'n', name: 'N', nodes, links: [] }], dataSets: [] };
  const { of } = await calculated(model, {}, { particle: false });
  const shown = of('n', 'x').summaryStatistics!;
  // Compared with the shown figure and not with the theoretical one: discretising may shift the
  // mean or variance a little, but the reader has to see the same shift.
  for (const figure of ['mean', 'variance'] as const)
    expect(of('n', figure).summaryStatistics!.mean).toBeCloseTo(shown[figure]!, 9);
});

describe('links between networks', () => {
  const cause = { id: 'A', name: 'A', nodes: [truth('x', [[0.7], [0.3]])], links: [] };
  const effect = {
    id: 'B',
    name: 'B',
    nodes: [
      truth('in', [[0.5], [0.5]]),
      truth('y', [
        [0.9, 0.2],
        [0.1, 0.8],
      ]),
    ],
    links: [{ parent: 'in', child: 'y' }],
  };
  // The reader B stands before its source A in the list, so the engine has to find the order of
  // calculation from the links.
  const linked = (type: string, settings: Model['settings'] = {}): Model => ({
    id: `linked ${type}`,
    networks: [effect, cause],
    links: [
      {
        sourceNetwork: 'A',
        sourceNode: 'x',
        targetNetwork: 'B',
        targetNode: 'in',
        type: type as 'Marginals',
      },
    ],
    settings,
    dataSets: [],
  });
  const seen = { observations: [observed('B', 'y', 'True')] };
  // With x True at 0.3, the finding on y has probability 0.24 + 0.07 = 0.31, and the posterior is
  // 0.24 / 0.31, about 0.774.
  const posterior = (0.3 * 0.8) / (0.3 * 0.8 + 0.7 * 0.1);

  test('joined nodes are one variable, a one-way link tells its source nothing', async () => {
    const joined = await calculated(linked('Marginals'), seen);
    const [{ diagnostics }] = joined.answer.dataSets;
    expect(diagnostics!.B.observationSurprise!.y).toBeCloseTo(Math.log(0.3 * 0.8 + 0.7 * 0.1), 12);
    expect(joined.chance('A', 'x')).toBeCloseTo(posterior, 12);
    expect(joined.chance('B', 'in')).toBeCloseTo(posterior, 12);
    // Across a one-way link the finding on y still moves the node that was fed, while x keeps its
    // prior of 0.3. Joined nodes move together, as checked above.
    for (const request of [{ particle: true }, { particle: false }]) {
      const oneWay = await calculated(linked('MarginalForward'), seen, request);
      expect(oneWay.chance('A', 'x')).toBeCloseTo(0.3, 12);
      expect(oneWay.chance('B', 'in')).toBeCloseTo(posterior, 12);
    }
  });

  test('sources that go together stay together in their reader', async () => {
    // Here z is an exact copy of x, so the two inputs that B receives must be equal in any
    // combination.
    const source = {
      id: 'A',
      name: 'A',
      nodes: [
        truth('x', [[0.7], [0.3]]),
        truth('z', [
          [1, 0],
          [0, 1],
        ]),
      ],
      links: [{ parent: 'x', child: 'z' }],
    };
    const nodes = [
      truth('p', [[0.5], [0.5]]),
      truth('q', [[0.5], [0.5]]),
      formula('same', 'Comparative(xnor(p, q))'),
    ];
    const links = ['p', 'q'].map((parent) => ({ parent, child: 'same' }));
    const oneWay = (sourceNode: string, targetNode: string) =>
      ({ sourceNetwork: 'A', sourceNode, targetNetwork: 'B', targetNode, type: 'MarginalForward' }) as const;
    const model: Model = {
      id: 'together',
      networks: [source, { id: 'B', name: 'B', nodes, links }],
      links: [oneWay('x', 'p'), oneWay('z', 'q')],
      dataSets: [],
    };
    const { chance, answer } = await calculated(model, { observations: [observed('B', 'q', 'True')] });
    // If p and q were fed by their separate marginals, p would stay at 0.3 after the finding on q,
    // and so would their agreement. Both are 1 only when the joint distribution is passed on.
    expect(chance('B', 'same')).toBeCloseTo(1, 12);
    expect(chance('B', 'p')).toBeCloseTo(1, 12);
    expect(chance('A', 'x')).toBeCloseTo(0.3, 12);
    // The evidence of B is the chance that q is True, which is the 0.3 of x and not the 0.5 in the
    // table that the link replaces.
    expect(answer.dataSets[0].diagnostics!.B.logEvidence).toBeCloseTo(Math.log(0.3), 12);
  });

  test('a partial run reads what is stored, and calculates what nobody has', async () => {
    const model = linked('MarginalForward');
    // Nothing is stored for A, so it has to be calculated for B to read, yet its results are left
    // out of the answer.
    const alone = await calculated(model, {}, { networkIds: ['B'] });
    expect(alone.results.map(({ network }) => network)).toEqual(['B', 'B']);
    expect(alone.chance('B', 'in')).toBeCloseTo(0.3, 12);
    // The stored 0.6 deliberately differs from the 0.3 that the model gives, which tells reading
    // the result apart from calculating A again.
    const stored = {
      network: 'A',
      node: 'x',
      resultValues: [
        { label: 'False', value: 0.4 },
        { label: 'True', value: 0.6 },
      ],
    };
    const reading = await calculated(model, { results: [stored] }, { networkIds: ['B'] });
    expect(reading.chance('B', 'in')).toBeCloseTo(0.6, 12);
  });

  test('expressions read a figure of another network, or of a node beside them', async () => {
    const model = linked('State');
    model.links![0].passState = 'True';
    const nodes = [truth('in_', [[0.5], [0.5]]), formula('y', 'Comparative(dynamic_x + pTrue(in_) / 2)')];
    // The network is replaced by a copy, since effect is shared with the other tests and a change
    // to it would reach them.
    model.networks[0] = { ...effect, nodes, links: [{ parent: 'in_', child: 'y' }] };
    model.links![0].targetNode = 'y';
    const { chance } = await calculated(model);
    // The passed state brings 0.3, and half the chance of in_ adds 0.25. The link now ends at y,
    // whose expression reads the figure under the name dynamic_x.
    expect(chance('B', 'y')).toBeCloseTo(0.3 + 0.25, 12);
  });
});

describe('sampled networks', () => {
  const number = (id: string, expression: string): Node => ({
    id,
    name: id,
    configuration: {
      type: 'ContinuousInterval',
      simulated: true,
      table: { type: 'Expression', expressions: [expression] },
    },
  });
  // The gamma distribution has mean 4 and variance 4, so the mean of the square is 4 + 16 = 20.
  // Several tests below rely on that 20.
  const source = {
    id: 'A',
    name: 'A',
    nodes: [number('x', 'Gamma(4, 1)'), number('square', 'Arithmetic(x * x)')],
    links: [{ parent: 'x', child: 'square' }],
  };
  const oneWay = (sourceNode: string, targetNode: string, type = 'MarginalForward') =>
    ({ sourceNetwork: 'A', sourceNode, targetNetwork: 'B', targetNode, type }) as NonNullable<
      Model['links']
    >[number];
  // The difference in zero is 0 in a draw only if p and q come from the same draw of A. The normal
  // distributions of p and q are what the nodes have when no link feeds them.
  const reader = {
    id: 'B',
    name: 'B',
    nodes: [
      number('p', 'Normal(0, 1)'),
      number('q', 'Normal(0, 1)'),
      number('zero', 'Arithmetic(p * p - q)'),
    ],
    links: ['p', 'q'].map((parent) => ({ parent, child: 'zero' })),
  };
  // Settings given by a test come after the count and may replace it.
  const model = (settings: object = {}): Model => ({
    id: 'forward',
    networks: [source, reader],
    links: [oneWay('x', 'p'), oneWay('square', 'q')],
    settings: { particle: { count: 4000, ...settings } },
    dataSets: [],
  });

  test('two inputs from one network keep their relation, in a partial run too', async () => {
    const whole = await calculated(model());
    expect(whole.of('B', 'p').summaryStatistics!.mean).toBeCloseTo(4, 0);
    // With the 1st and the 99th percentile both at 0, the relation holds in the bulk of the draws
    // and not merely on average.
    expect(whole.of('B', 'zero').summaryStatistics!.percentiles).toMatchObject({ 1: 0, 99: 0 });
    const results = whole.results.filter(({ network }) => network === 'A');
    const part = await calculated(model(), { results }, { networkIds: ['B'] });
    // Equality is demanded, not closeness: from the stored results of A the partial run has to
    // arrive at the very figures of the whole one.
    expect(part.results).toEqual(whole.results.filter(({ network }) => network === 'B'));
  });

  test('a network that is calculated alone is as unsure as in the whole model of what rests on few draws', async () => {
    const nodes = [
      ...reader.nodes.slice(0, 2),
      number('sum', 'Arithmetic(p + q)'),
      number('r', 'Normal(p, 1)'),
    ];
    const links = [...['p', 'q'].map((parent) => ({ parent, child: 'sum' })), { parent: 'p', child: 'r' }];
    const last = { id: 'C', name: 'C', nodes: [number('r', 'Normal(0, 1)')], links: [] };
    const chain = {
      ...model({ count: 1000 }),
      networks: [source, { ...reader, nodes, links }, last],
      links: [...model().links!, { ...oneWay('r', 'r'), sourceNetwork: 'B', targetNetwork: 'C' }],
    };
    // The sum is x + x * x, which is 20 at x = 4. So narrow an interval is hit by very few draws,
    // which makes the figures of B, and of C after it, unsure.
    const censoring = { min: 20, max: 20.001 };
    const observations = [{ network: 'B', node: 'sum', entries: [{ value: '', weight: 1, censoring }] }];
    const whole = await calculated(chain, { observations });
    const results = whole.results.filter(({ network }) => network !== 'C');
    const alone = await calculated(chain, { observations, results }, { networkIds: ['C'] });
    expect(whole.of('C', 'r').summaryStatistics!.particleSamplingError).toBeGreaterThan(0.2);
    // C has no finding of its own. Calculated alone, it can be equally unsure only if what weighed
    // on the draws of B reaches it from the earlier results.
    expect(alone.of('C', 'r')).toEqual(whole.of('C', 'r'));
    const warning = [expect.stringContaining('agrees with only about')];
    expect([whole, alone].map(({ answer }) => answer.warnings)).toEqual([warning, warning]);
  });

  test('a finding on one input says something of the others that came with it', async () => {
    const nodes = [number('x', 'Normal(0, 1)'), number('square', 'Normal(x, 0.01)')];
    const normal = { ...model(), networks: [{ ...source, nodes }, reader] };
    const { of } = await calculated(normal, { observations: [observed('B', 'q', '1 - 9')] });
    // Despite its name, square is here x with a little noise, so the finding amounts to x above 1.
    // A standard normal distribution cut off there has mean 0.242 / 0.159, about 1.52; the check
    // allows half a unit.
    expect(of('B', 'p').summaryStatistics!.mean).toBeCloseTo(1.52, 0);
    // The link is one-way, so x in A stays at exactly 0.
    expect(of('A', 'x').summaryStatistics!.mean).toBe(0);
  });

  /** A network that learned a share, with its data. */
  const learnedShare = async () => {
    // Three of ten with a flat prior give a beta distribution with parameters 4 and 8, whose mean
    // is a third. The finding of 0.6 used further down lies about two standard deviations above
    // it.
    const spec = { priorParam: 'ab', alpha: 1, beta: 1, rows: [{ group: 'A', n: 10, x: 3 }] };
    const { nodes, links, observations, nodeRoles } = await builtNetwork(engine, 'betaBinomial', spec);
    return {
      network: { id: 'A', name: 'A', nodes, links },
      construct: { id: 'c', kind: 'betaBinomial', network: 'A', group: '', spec, roles: nodeRoles },
      data: observations.map((each) => ({ ...each, network: 'A' })),
    };
  };

  test('what was learned meets itself again after a way through another network', async () => {
    const { network, construct, data } = await learnedShare();
    const between = { id: 'C', name: 'C', nodes: [number('copy', 'Normal(0, 1)')], links: [] };
    // The share reaches B twice, directly as p and by way of C as q. Their difference is 0 only if
    // both ways carry the same draw, even though the share was learned from data.
    const links = [
      oneWay('p', 'p'),
      { ...oneWay('p', 'copy'), targetNetwork: 'C' },
      { ...oneWay('copy', 'q'), sourceNetwork: 'C' },
    ];
    const nodes = [...reader.nodes.slice(0, 2), number('zero', 'Arithmetic(p - q)')];
    const networks = [network, between, { ...reader, nodes }];
    const joined = { ...model(), networks, links, constructs: [construct] } as unknown as Model;
    const { of } = await calculated(joined, { observations: data });
    expect(of('B', 'zero').summaryStatistics!.percentiles).toMatchObject({ 1: 0, 99: 0 });
  });

  test.each([
    ['learned exactly', true],
    ['sampled', false],
  ])('a finding far out on an input that was %s leaves an error as large as told', async (_, isLearned) => {
    const { network, construct, data } = await learnedShare();
    const below = [number('p', 'Normal(0, 1)'), number('near', 'Normal(p, 0.0001)')];
    const linked = {
      ...model(),
      networks: [network, { id: 'B', name: 'B', nodes: below, links: [{ parent: 'p', child: 'near' }] }],
      links: [oneWay('p', 'p')],
      constructs: isLearned ? [construct] : [],
    } as Model;
    const found = [...data, observed('B', 'near', '0.6')];
    const means: number[] = [];
    let told = 0;
    // Each run gets a seed of its own; with one seed the means would not differ and there would be
    // no spread to compare with.
    for (let seed = 1; seed <= 60; seed++) {
      const settings = { particle: { count: 1000, seed } };
      const { of } = await calculated({ ...linked, settings }, { observations: found });
      const { mean, particleSamplingError } = of('B', 'p').summaryStatistics!;
      means.push(mean!);
      // Variances are averaged, not errors, since the spread below is a variance too; the root is
      // taken once, of their ratio.
      told += particleSamplingError! ** 2 / 60;
    }
    const middle = means.reduce((sum, mean) => sum + mean, 0) / 60;
    // Divides by 59, one less than the number of runs, because the middle is estimated from the
    // same means.
    const spread = means.reduce((sum, mean) => sum + (mean - middle) ** 2, 0) / 59;
    // The told error may be up to a quarter too small or about a third too large. Told errors of
    // 0.010 against a real spread of 0.008 give 1.25 and pass.
    expect(Math.sqrt(told / spread)).toBeGreaterThan(0.75);
    expect(Math.sqrt(told / spread)).toBeLessThan(1.35);
  });

  test('draws that the request brings stand in for nodes, joint as they are', async () => {
    // Each row holds a number and its square, so zero is 0 in every row as long as rows stay
    // whole. Shuffling one column against the other would break this while leaving both marginals
    // right.
    const values = Array.from({ length: 500 }, (_, i) => [i, i * i]);
    const particlePrior = [{ network: 'B', nodes: ['p', 'q'], values }];
    // The links are taken away so that p and q get their values from these rows and not from A.
    const { of, answer } = await calculated({ ...model(), links: [] }, {}, { particlePrior });
    expect(of('B', 'zero').resultValues).toEqual([{ label: '0', value: 1 }]);
    const { mean, percentileSamplingErrors } = of('B', 'p').summaryStatistics!;
    expect(mean).toBeCloseTo(249.5, 9);
    // The share of draws below the median is uncertain by the root of 0.25 / 500, about 0.022.
    // Spread evenly over a width of 500 this is about 11.2.
    expect(percentileSamplingErrors!['50']).toBeCloseTo(500 * Math.sqrt(0.25 / 500), 0);
    expect(answer.dataSets[0].diagnostics!.B.routing!.nodes!.p.kind).toBe('particle-prior');

    const climbing = { ...model(), links: [], settings: { particle: { targetSe: 0.01, count: 1e6 } } };
    const { answer: precise } = await calculated(climbing, {}, { particlePrior });
    const [{ runStopReason: end }] = precise.dataSets;
    // So few draws have an error of their own, which no number of particles takes away.
    expect(end).toMatchObject({ kind: 'declined' });
    expect(end!.particles).toBeLessThan(10_000);
    // The relative error of 500 draws cannot fall much below 0.045, far from the target of 0.01,
    // so the run has to stop early instead of using up a million particles.
    expect(end!.figure).toBeGreaterThan(1 / Math.sqrt(500));
  });

  test('draws in which a node is in none of its states are told', async () => {
    const rounded = { type: 'DiscreteReal' as const, states: ['1', '2'] };
    // The value 7 is not among the states 1 and 2, and it comes up whenever x is not positive, so
    // about half of the draws fit no state.
    const given = formula('given', 'Comparative(if(x > 0, 1, 7))', rounded);
    const nodes = [number('x', 'Normal(0, 1)'), given];
    const links = [{ parent: 'x', child: 'given' }];
    const { of } = await calculated({ networks: [{ id: 'n', name: 'N', nodes, links }], dataSets: [] });
    expect(of('n', 'given').summaryStatistics!.undefined).toBeCloseTo(0.5, 1);
  });

  test('a link passes one figure of a sampled node', async () => {
    const single = { ...model(), links: [oneWay('square', 'p', 'Median')] };
    const { of } = await calculated(single);
    const median = of('A', 'square').summaryStatistics!.median!;
    // The label is the median written out as a string, so the reader must receive the figure
    // unrounded and as a single certain value.
    expect(of('B', 'p').resultValues).toEqual([{ label: String(median), value: 1 }]);
  });

  test('a later run passes the figure that the stored result tells', async () => {
    const networks = [{ ...source, settings: { engine: 'dd' as const } }, reader];
    const single = { ...model(), networks, links: [oneWay('square', 'p', 'Mean')] };
    const { of, results } = await calculated(single);
    const stored = results.filter(({ network }) => network === 'A');
    const later = await calculated(single, { results: stored }, { networkIds: ['B'] });
    expect(later.of('B', 'p').resultValues).toEqual(of('B', 'p').resultValues);
  });

  test('dynamic discretisation reads draws as findings weigh them', async () => {
    // The finding of 5 on near pulls square below its prior mean of 20, which is what makes the
    // weights of the draws matter.
    const nodes = [...source.nodes, number('near', 'Normal(square, 400)')];
    const links = [...source.links, { parent: 'square', child: 'near' }];
    const mixed: Model = {
      ...model(),
      networks: [
        { ...source, nodes, links },
        { ...reader, settings: { engine: 'dd' } },
      ],
      links: [oneWay('square', 'p')],
    };
    const { of } = await calculated(mixed, { observations: [observed('A', 'near', 5)] });
    const [found, read] = [of('A', 'square'), of('B', 'p')].map((each) => each.summaryStatistics!.mean!);
    expect(found).toBeLessThan(16);
    // Draws passed on without their weights would leave the reader near 20 while the source lies
    // below 16, a ratio of at least 1.25; the check allows 0.05.
    expect(read / found).toBeCloseTo(1, 1);
  });

  test.each(['dd', 'particle'] as const)('the other engine reads what %s found', async (engineName) => {
    const other = engineName === 'dd' ? 'particle' : 'dd';
    const mixed: Model = {
      ...model(),
      networks: [
        { ...source, settings: { engine: engineName } },
        { ...reader, settings: { engine: other } },
      ],
      links: [oneWay('square', 'p')],
    };
    const { of } = await calculated(mixed);
    const found = of('A', 'square').summaryStatistics!;
    const read = of('B', 'p').summaryStatistics!;
    expect(read.mean! / found.mean!).toBeCloseTo(1, 1);
    expect(found.mean! / 20).toBeCloseTo(1, 1);
    // Percentiles come from the particle engine alone, which shows that each network was
    // calculated by the engine it asks for.
    expect([found.percentiles !== undefined, read.percentiles !== undefined]).toEqual([
      engineName === 'particle',
      other === 'particle',
    ]);
  });

  test('a cancel stops a long run, and the next one is answered', async () => {
    const long = {
      model: model({ count: 5_000_000 }),
      dataSets: [noCase('Case 1')],
      particle: true,
      calcId: 'long',
    };
    // Not awaited, since the cancel has to be sent while the run is still going on. The short wait
    // after it gives the run time to begin.
    const answer = engine.ask('calculate/stream', long);
    await new Promise((resolve) => setTimeout(resolve, 150));
    const asked = performance.now();
    expect(await engine.ask('calculate/cancel', { calcId: 'long' })).toMatchObject({ requested: true });
    expect(await answer).toMatchObject({ type: 'error', reason: 'cancelled' });
    expect(performance.now() - asked).toBeLessThan(1000);
    // Two nodes in A and three in B make five results, so the cancelled run has left nothing
    // behind that disturbs the next.
    expect((await calculated(model())).results).toHaveLength(5);
  });

  test('a run to a precision goes on until it is reached or the maximum is', async () => {
    const near = await calculated(model({ count: 100_000, targetSe: 0.03 }));
    const [{ runStopReason, diagnostics }] = near.answer.dataSets;
    expect(runStopReason).toMatchObject({ kind: 'met', target: 0.03 });
    expect(runStopReason!.particles).toBeLessThan(100_000);
    expect(diagnostics!.A.attempts!.length).toBe(runStopReason!.attempts);
    expect(diagnostics!.A.relCi).toBeLessThanOrEqual(0.03);
    const far = await calculated(model({ count: 3000, targetSe: 0.0001 }));
    // The target is out of reach for 3000 particles, so the run must use up its maximum and say
    // that this was what ended it.
    expect(far.answer.dataSets[0].runStopReason).toMatchObject({ kind: 'ceiling', particles: 3000 });
    const sharpen = { network: 'A', node: 'square', statistic: 'mean', relative: true, tolerance: 0.02 };
    const sharp = await calculated(model({ count: 200_000, sharpen }));
    const figure = sharp.answer.dataSets[0].sharpen!;
    expect(figure).toMatchObject({ ...sharpen, status: 'met' });
    // The tolerance is relative, so at a value near 20 the half width may be about 0.4.
    expect(figure.halfWidth).toBeLessThanOrEqual(0.02 * figure.value);
    // A negative precision widens the check: half of 10 to the power of 0.5 is about 1.6 either
    // way.
    expect(figure.value).toBeCloseTo(20, -0.5);
  });
});

test('a run for a state that no particle reached goes on until some do, or says that none did', async () => {
  // Starting with 100 particles makes it likely that the first attempt misses a rare state, while
  // the maximum of 200,000 leaves room to find it.
  const model = (sharpen: object): Model => ({
    id: 'bridge',
    networks: [
      {
        id: 'n',
        name: 'Bridge',
        nodes: [
          formula('load', 'Uniform(0, 1)', { type: 'ContinuousInterval', simulated: true, states: [] }),
          formula('wind', 'Uniform(0, 1)', { type: 'ContinuousInterval', simulated: true, states: [] }),
          formula('state', 'if(load * wind > 1, "Gone", if(load * wind > 0.95, "Bent", "Whole"))', {
            type: 'Labelled',
            states: ['Gone', 'Bent', 'Whole'],
          }),
        ],
        links: [
          { parent: 'load', child: 'state' },
          { parent: 'wind', child: 'state' },
        ],
      },
    ],
    dataSets: [],
    settings: {
      particle: {
        count: 200_000,
        startCount: 100,
        sharpen: {
          network: 'n',
          node: 'state',
          statistic: 'state',
          relative: true,
          tolerance: 0.2,
          ...sharpen,
        },
      },
    },
  });
  // Both are unreached at first, and only one of them is named as such.
  const bent = (await calculated(model({ state: 'Bent' }))).answer.dataSets[0];
  // The chance that the product of two uniform numbers exceeds c is 1 - c + c * ln(c). For 0.95
  // that is about 0.00127, so a hundred particles reach the state about 0.13 times on average.
  const truth = 0.05 + 0.95 * Math.log(0.95);
  // With no hit there is no basis for an error, so the first attempt must leave the half width out
  // and not claim 0.
  expect(bent.sharpen!.attempts![0].halfWidth).toBeUndefined();
  expect(bent.sharpen).toMatchObject({ status: 'met' });
  expect(Math.abs(bent.sharpen!.value / truth - 1)).toBeLessThan(0.3);
  const gone = (await calculated(model({ state: 'Gone' }))).answer.dataSets[0];
  // A product of two numbers up to 1 cannot exceed 1, so this state is never reached and the run
  // goes on to its maximum.
  expect(gone.sharpen).toMatchObject({ value: 0, particles: 200_000, status: 'ceiling' });
  expect(gone.runStopReason).toMatchObject({ kind: 'ceiling', unreached: 'Gone', node: 'state' });
  expect(gone.runStopReason!.figure).toBeUndefined();
});

test('dynamic discretisation puts the numbers of a triangle in order and says so', async () => {
  // The order of the arguments is lowest, highest, middle, so here the middle of 10 lies above the
  // highest of 5. Put in order they are 0, 10 and 5, with mean 15 / 3 = 5.
  const x = formula('x', 'Triangle(0, 5, 10)', {
    type: 'ContinuousInterval',
    simulated: true,
    states: undefined,
  });
  const model: Model = {
    id: 'triangle',
    networks: [{ id: 'n', name: 'N', nodes: [x], links: [] }],
    dataSets: [],
  };
  const { answer, of } = await calculated(model, {}, { particle: false });
  expect(of('n', 'x').summaryStatistics!.mean).toBeCloseTo(5, 1);
  expect(answer.warnings).toEqual([expect.stringContaining('Triangle(0, 10, 5)')]);
  // The particle engine does not reorder the same numbers but refuses them, so the two engines
  // differ here on purpose.
  const refused = await engine.ask('calculate/stream', { model, dataSets: [noCase('A')], particle: true });
  expect(refused.message).toContain('the middle must lie between');
});

describe('cases that cannot be calculated', () => {
  test('members of a wrong kind count for nothing', async () => {
    // The empty entry among the data sets drops out, while the case with unusable members stays
    // and is answered with no results.
    const request = {
      dataSets: [null, { id: 'A', observations: 'x', results: 5 }],
      flags: 7,
      particlePrior: {},
    };
    const answer = await engine.ask('calculate/stream', { model: { id: 'bare' }, ...request });
    expect(answer).toMatchObject({ status: 'success', dataSets: [{ id: 'A', results: [] }] });
  });

  test('a finding that would change a figure already read is refused', async () => {
    // The node reader takes its value from the probability of x, so it depends on the findings. A
    // finding on both would change x by way of z, and the figure that reader had already used
    // would no longer hold.
    const nodes = [
      truth('x', [[0.6], [0.4]]),
      formula('reader', 'Comparative(pTrue(x))'),
      truth('z', [
        [0.9, 0.2],
        [0.1, 0.8],
      ]),
      formula('both', 'Comparative(and(reader, z))'),
    ];
    const pairs = [
      ['x', 'reader'],
      ['x', 'z'],
      ['reader', 'both'],
      ['z', 'both'],
    ];
    const links = pairs.map(([parent, child]) => ({ parent, child }));
    const networks = [{ id: 'n', name: 'N', nodes, links }];
    const found = (node: string) => [noCase('Case 1', { observations: [observed('n', node, 'True')] })];
    const ask = (node: string) =>
      engine.ask('calculate/stream', {
        model: { id: 'back', networks, dataSets: [] },
        dataSets: found(node),
        particle: true,
      });
    expect((await ask('both')).message).toMatch(/“reader” reads a figure of “x”.*“both”/);
    // A finding on z is allowed: it is not below reader, so x can be settled before its figure is
    // read. That gives 0.32 / 0.38, about 0.842, and not the prior of 0.4.
    const [{ results }] = (await ask('z')).dataSets;
    // The figure is that of x given the finding.
    const posterior = (0.4 * 0.8) / (0.4 * 0.8 + 0.6 * 0.1);
    expect(results[1].resultValues[1].value).toBeCloseTo(posterior, 12);
  });

  // The node is False for certain, so finding it True has probability 0.
  const model: Model = {
    id: 'certain',
    networks: [{ id: 'n', name: 'N', nodes: [truth('a', [[1], [0]])], links: [] }],
    dataSets: [],
  };

  test('impossible findings are named with their case, or told as evidence', async () => {
    const dataSets = [noCase('Good'), noCase('Bad', { observations: [observed('n', 'a', 'True')] })];
    // One impossible case fails the whole request, even though the other case could be calculated.
    const refused = await engine.ask('calculate/stream', { model, dataSets, particle: true });
    expect(refused).toMatchObject({
      type: 'error',
      status: 'failure',
      message: 'The observations of case “Bad” are inconsistent: together they have probability 0.',
    });
    const told = await engine.ask('calculate/stream', {
      model,
      dataSets,
      particle: true,
      flags: ['CALCULATE_LOGPE'],
    });
    // The comparison covers the whole object, so no logarithm may be told for a probability of 0.
    expect(told.dataSets[1].diagnostics.n.evidence).toEqual({ se: 0, exact: true, impossible: true });
  });

  test('a network too large for its tables says how large it is', async () => {
    const roots = Array.from({ length: 40 }, (_, i) => truth(`a${i}`, [[0.5], [0.5]]));
    // Each of the 40 * 39 / 2 = 780 pairs of roots gets a child of its own. Parents of one child
    // have to share a clique, so the forty roots end up in one together, with 2 to the power of 40
    // combinations.
    const pairs = roots.flatMap((a, i) => roots.slice(i + 1).map((b) => [a.id, b.id]));
    const children = pairs.map((_, i) =>
      truth(`b${i}`, [
        [0.9, 0.5, 0.4, 0.1],
        [0.1, 0.5, 0.6, 0.9],
      ]),
    );
    const links = pairs.flatMap((parents, i) => parents.map((parent) => ({ parent, child: `b${i}` })));
    const networks = [{ id: 'n', name: 'Dense', nodes: [...roots, ...children], links }];
    const dataSets = [
      noCase('Case 1', { observations: children.map(({ id }) => observed('n', id, 'True')) }),
    ];
    const refused = await engine.ask('calculate/stream', {
      model: { id: 'dense', networks, dataSets: [] },
      dataSets,
    });
    expect(refused.message).toMatch(
      /^The junction-tree size of “Dense” exceeds available heap \([\d,]+ MB needed, [\d,]+ MB allowed\)\.$/,
    );
    // Asked without the case: parents of a common child belong together whether or not it is
    // observed, so the largest clique still has the forty roots.
    const sizes = await engine.ask('junctiontree/inspect', {
      modelToken: refused.modelToken,
      model: { id: 'dense', networks, dataSets: [] },
    });
    expect(sizes.results.networks[0]).toMatchObject({ maxCliqueMembers: 40, infeasible: true });
  });
});
