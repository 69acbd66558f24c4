/*
 * Runs a real engine and checks what can be read back from a calculated case: joint draws,
 * marginals, and results kept across runs. One model serves the tests, with a network of labelled
 * nodes and one of numeric nodes. Each test first calculates through `run`, then asks the tools
 * with the token from that answer. The engine is shared, so what one test calculates is still held
 * when the next begins.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { Case, Model, Node } from '../../common/document/documentTypes';
import { startEngine, type TestEngine } from '../testing/bundledEngine';

let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

/**
 * The expression is the node's whole table, and the id doubles as its name, by which other
 * expressions refer to it.
 */
const numeric = (
  id: string,
  expression: string,
  type: Node['configuration']['type'] = 'ContinuousInterval',
): Node => ({
  id,
  name: id,
  configuration: { type, simulated: true, table: { type: 'Expression', expressions: [expression] } },
});
const network = (id: string, nodes: Node[], links: [string, string][] = []) => ({
  id,
  name: id,
  nodes,
  links: links.map(([parent, child]) => ({ parent, child })),
});
const sized: Node = {
  id: 'size',
  name: 'size',
  configuration: {
    type: 'Labelled',
    states: ['small', 'large'],
    table: { type: 'Manual', probabilities: [[0.25], [0.75]] },
  },
};
/**
 * The identity table makes this node repeat its parent's state with certainty, so its draws must
 * match those of `size` one by one.
 */
const echo: Node = {
  id: 'echo',
  name: 'echo',
  configuration: {
    type: 'Labelled',
    states: ['small', 'large'],
    table: {
      type: 'Manual',
      probabilities: [
        [1, 0],
        [0, 1],
      ],
    },
  },
};
/**
 * `double` and `root` are exact functions of their parents, which lets the tests compare draws by
 * equality instead of by tolerance.
 */
const model: Model = {
  id: 'reads',
  networks: [
    network('exact', [sized, echo], [['size', 'echo']]),
    network(
      'sampled',
      [
        numeric('x', 'Normal(10, 4)'),
        numeric('double', 'Arithmetic(x * 2)'),
        numeric('count', 'Poisson(x * x)', 'IntegerInterval'),
        numeric('root', 'Arithmetic(sqrt(count))'),
      ],
      [
        ['x', 'double'],
        ['x', 'count'],
        ['count', 'root'],
      ],
    ),
  ],
  dataSets: [],
  settings: { particle: { count: 2000 } },
};
const data: Case = { id: 'Case 1', observations: [], results: [] };
/**
 * The request is spread last, so a test can replace the model or the cases and keep the other
 * defaults.
 */
const run = (client: TestEngine, request: object = {}) =>
  client.ask('calculate/stream', { model, dataSets: [data], particle: true, ...request });

describe('draws of a calculated case', () => {
  test('positions are joint draws, in exact networks too', async () => {
    const { modelToken } = await run(engine);
    const samples = async (node: string, max?: number) =>
      engine.ask('tools/samples', { modelToken, node, dataSet: data.id, max });
    const [x, double, size, copy] = await Promise.all(
      ['x', 'double', 'size', 'echo'].map((node) => samples(node)),
    );
    expect(x).toMatchObject({ type: 'value', count: 2000 });
    // Equality at each position holds only if both lists come from the same joint draws. Separate
    // samples of the two nodes would agree in distribution but not in order.
    expect(double.samples).toEqual(x.samples.map((value: number) => value * 2));
    expect(size).toMatchObject({ type: 'state', count: 2000, samples: copy.samples });
    const large = size.samples.filter((state: string) => state === 'large').length / 2000;
    // The share of 2000 draws has a standard error of √(0.75 × 0.25 / 2000) ≈ 0.0097, so 0.05
    // leaves about five of them.
    expect(Math.abs(large - 0.75)).toBeLessThan(0.05);
    expect((await samples('x', 10)).samples).toEqual(x.samples.slice(0, 10));
  });

  test('the marginal lists every value that the result groups', async () => {
    // A Poisson law with mean 1,000,000 has a standard deviation of 1000, so 40,000 draws hit
    // thousands of distinct values, enough for the result to group them.
    const many = { ...model, settings: { particle: { count: 40_000 } } };
    const answer = await run(engine, {
      model: {
        ...many,
        networks: [network('sampled', [numeric('n', 'Poisson(1000000)', 'IntegerInterval')])],
      },
    });
    const [{ compacted, resultValues }] = answer.dataSets[0].results;
    const { results } = await engine.ask('tools/marginal', {
      modelToken: answer.modelToken,
      node: 'n',
      dataSet: data.id,
    });
    // The marginal must have an entry per distinct value, while the result itself has one per bin.
    expect(results).toHaveLength(compacted.values);
    expect(resultValues).toHaveLength(compacted.bins);
    expect(results.reduce((sum: number, { value }: { value: number }) => sum + value, 0)).toBeCloseTo(1, 9);

    const { modelToken } = await run(engine);
    const { results: all } = await engine.ask('tools/marginal', {
      modelToken,
      node: 'root',
      dataSet: data.id,
    });
    const { samples } = await engine.ask('tools/samples', { modelToken, node: 'root', dataSet: data.id });
    // Labels must turn back into exactly the numbers drawn, square roots included. The comparator
    // is needed because the default sort orders numbers as text.
    expect(all.map(({ label }: { label: string }) => Number(label))).toEqual(
      [...new Set<number>(samples)].sort((a, b) => a - b),
    );
  });

  test('networks that a partial run left alone stay as long as they are the same', async () => {
    await run(engine);
    // A deep copy, since the other tests use the same model and must not see the change.
    const changed = structuredClone(model);
    changed.networks[1].nodes[0].configuration.table!.expressions = ['Normal(20, 4)'];
    // The first run calculated both networks. This one changes the mean of `x` and calculates just
    // `exact`, so the earlier draws of `sampled` belong to a network that is no longer the same
    // and must not be served.
    const { modelToken } = await run(engine, { model: changed, networkIds: ['exact'] });
    const ask = (node: string) => engine.ask('tools/samples', { modelToken, node, dataSet: data.id, max: 5 });
    expect(await ask('size')).toMatchObject({ status: 'success' });
    expect((await ask('x')).messages[0]).toContain('did not include');
  });

  test('equal seeds give equal figures, whatever the number of threads', async () => {
    // Six cases give several threads something to share. They observe `double` at 18 to 23, which
    // puts `x` between 9 and 11.5, near its mean of 10.
    const dataSets = Array.from(
      { length: 6 },
      (_, i): Case => ({
        ...data,
        id: `Case ${i}`,
        observations: [{ network: 'sampled', node: 'double', entries: [{ value: 18 + i, weight: 1 }] }],
      }),
    );
    const request = { model: { ...model, settings: { particle: { count: 70_000 } } }, dataSets };
    const many = await startEngine({ env: { ZORVIK_ENGINE_THREADS: '5' } });
    const one = await startEngine({ env: { ZORVIK_ENGINE_THREADS: '1' } });
    const [a, b] = await Promise.all([run(many, request), run(one, request)]);
    expect(a.status).toBe('success');
    // Only the figures are compared, because other members of the two answers need not be equal.
    expect(a.dataSets).toEqual(b.dataSets);
    await Promise.all([many.stop(), one.stop()]);
  }, 60_000);
});
