/*
 * Checks regression networks of the kind 'glm' against a running engine, from the spec to the
 * learned figures. One engine is started before the tests and stopped after them. The tests spread
 * LINE into their specs and change what they need, then build, learn or describe the result.
 * Expected values come from the way the rows were made, or from a second route to the same answer.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startEngine, type TestEngine } from '../testing/bundledEngine';
import { builtNetwork, learnedNetwork } from '../testing/learnedNetwork';

let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

const LINE = {
  family: 'gaussian',
  outcome: 'y',
  standardise: false,
  coefPrior: { treatment: 'fixed', scale: 1000 },
};

test('columns and categories whose names make the same identifier have figures of their own', async () => {
  // The two columns repeat after 5 and 7 rows, so their pairs run through all 35 combinations and
  // the slopes 2 and −5 can be told apart. The sine adds at most 0.1.
  const rows = Array.from({ length: 40 }, (_, i) => {
    const x = [i % 5, (3 * i) % 7];
    return { x, y: 2 * x[0] - 5 * x[1] + Math.sin(i) / 10 };
  });
  const line = await learnedNetwork(engine, 'glm', { ...LINE, covariates: ['возраст', 'вес'], rows });
  expect(line.figures('b_c_x').mean).toBeCloseTo(2, 1);
  expect(line.figures('b_c_x_2').mean).toBeCloseTo(-5, 1);

  // Of 700 rows 100, 200 and 400 bear the three labels. Against the first, the intercepts are
  // log(200/100) and log(400/100).
  const labels = ['да', 'нет', 'нет', 'может', 'может', 'может', 'может'];
  const shares = await learnedNetwork(engine, 'glm', {
    ...LINE,
    family: 'categorical',
    covariates: [],
    rows: Array.from({ length: 700 }, (_, i) => ({ x: [], y: labels[i % 7] })),
  });
  expect(shares.figures('b0_c_x').mean).toBeCloseTo(Math.log(2), 1);
  expect(shares.figures('b0_c_x_2').mean).toBeCloseTo(Math.log(4), 1);
});

test('a stored network with a node for each row learns as one that sums them up', async () => {
  const rows = Array.from({ length: 30 }, (_, i) => ({
    x: [i % 7],
    y: (i % 7) + (i % 3) + Math.sin(i),
    levels: [`g${i % 3}`],
  }));
  const spec = { ...LINE, covariates: ['x'], factors: [{ name: 'g', effect: 'fixed' }], rows };
  const summed = await learnedNetwork(engine, 'glm', spec);
  const stored = await builtNetwork(engine, 'glm', { ...spec, compact: false });
  // The observations must name the network 'net' that the model below declares.
  const observations = stored.observations.map((each) => ({ network: 'net', ...each }));
  const { nodes, links, nodeRoles: roles } = stored;
  const model = {
    id: 'stored',
    networks: [{ id: 'net', name: 'Net', nodes, links }],
    constructs: [{ id: 'construct1', kind: 'glm', network: 'net', group: '', spec, roles }],
  };
  const dataSets = [{ id: 'case', observations, results: [] }];
  const answer = await engine.ask('calculate/stream', { model, dataSets, particle: true });
  const [{ results, diagnostics }] = answer.dataSets;
  const { summaryStatistics } = results.find(({ node }: { node: string }) => node === 'u_g_g2');
  // These two bounds make sure that the routes really differ: one network grows with the 30 rows,
  // the other does not.
  expect(nodes.length).toBeGreaterThan(30);
  expect(summed.byNode.size).toBeLessThan(15);
  expect(summaryStatistics.mean).toBeCloseTo(summed.figures('u_g_g2').mean!, 9);
  expect(diagnostics.net.logEvidence).toBeCloseTo(summed.diagnostics.logEvidence!, 8);
});

test('regressions are only compared on the same rows', async () => {
  // Every third x is missing, which leaves 40 of the 60 rows.
  const rows = Array.from({ length: 60 }, (_, i) => ({ x: [i % 3 ? i : null], y: Math.sin(i) }));
  const spec = {
    ...LINE,
    covariates: ['x'],
    rows,
    leftOut: [
      { name: 'whole', values: rows.map((_, i) => (i % 3 ? i ** 2 : null)) },
      { name: 'blank', values: rows.map((_, i) => (i === 4 ? null : i)) },
    ],
  };
  const describe = async (own: object) =>
    (await engine.ask('constructs/describe', { construct: 'glm', spec: own, alternativeSpecs: true }))
      .describe;
  const { alternatives, dataSignature } = await describe(spec);
  const ids = alternatives.map(({ id }: { id: string }) => id);
  // 'whole' is missing just where x is, so adding it keeps the 40 rows. 'blank' also lacks row 4,
  // where x is known, so it would cost a row and is not offered.
  expect(ids).toEqual(['current', 'interceptOnly', 'without:x', 'with:whole']);
  for (const { spec: other, id } of alternatives)
    expect((await describe(other)).dataSignature, id).toBe(dataSignature);
  // Without x nothing is missing and all 60 rows count: other data, so another signature.
  expect((await describe({ ...spec, covariates: [], leftOut: [] })).dataSignature).not.toBe(dataSignature);
});

test('a yes/no regression tells which label is True, and which figures rest on too few draws', async () => {
  const rows = Array.from({ length: 30 }, (_, i) => ({ x: [i % 6], y: i % 6 > 2 ? 'failed' : 'held' }));
  // Row 1 now fails at load 1, where rows 7, 13, 19 and 25 hold, so no threshold of the load parts
  // the labels.
  rows[1].y = rows[4].y = 'failed';
  const spec = { ...LINE, family: 'bernoulli', covariates: ['load'], rows, predict: { x: [2] } };
  expect(await builtNetwork(engine, 'glm', spec)).toMatchObject({
    outcomeStates: { failed: 'True', held: 'False' },
  });
  const summaryOf = async (count: number) =>
    (await learnedNetwork(engine, 'glm', spec, { count })).diagnostics.routing!.learning![0].summary!;
  const few = await summaryOf(60);
  expect(few.lowEffectiveSample).toEqual(['b0', 'b_load']);
  expect(few.nodeEffectiveSampleSize!.b_load).toBeLessThanOrEqual(60);
  expect(few.lowEffectiveSampleWhy).toMatch(/particles/);
  const many = await summaryOf(4000);
  expect(many.effectiveSampleSize).toBeGreaterThan(1000);
  expect(many.lowEffectiveSample).toBeUndefined();
});
