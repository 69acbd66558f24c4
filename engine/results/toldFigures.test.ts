/*
 * Sends small networks to a bundled engine and holds the figures it tells against known values:
 * means and modes under ranges without an end, a far quantile, and the errors of sharpened
 * figures. The helpers build nodes and networks as plain documents, and `calculated` wraps them in
 * a model with one case that has no findings. The tests share one engine, started before them and
 * stopped after.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Model, Network, Node, SharpenRequest } from '../../common/document/documentTypes';
import type { CalcAnswer } from '../../common/routes/calculationTypes';
import { startEngine, type TestEngine } from '../testing/bundledEngine';

let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

const numeric = (id: string, expression: string, states?: string[]): Node => ({
  id,
  name: id,
  configuration: {
    type: 'ContinuousInterval',
    ...(states ? { states } : { simulated: true }),
    table: { type: 'Expression', expressions: [expression] },
  },
});
const coin: Node = {
  id: 'coin',
  name: 'coin',
  configuration: {
    type: 'Boolean',
    states: ['No', 'Yes'],
    table: { type: 'Manual', probabilities: [[0.5], [0.5]] },
  },
};
const network = (id: string, nodes: Node[], ...links: [parent: string, child: string][]): Network => ({
  id,
  name: id,
  nodes,
  links: links.map(([parent, child]) => ({ parent, child })),
});

function calculated(networks: Network[], particle: object = {}) {
  const model: Model = {
    id: 'm',
    networks,
    dataSets: [],
    settings: { engine: 'particle', particle: { count: 1000, ...particle } },
  };
  const dataSets = [{ id: 'Case 1', observations: [], results: [] }];
  return engine.ask<CalcAnswer>('calculate/stream', { model, dataSets, particle: true });
}

/**
 * `last` is to be a multiple of `size`: upTo(90, 10) gives nine ranges, from “0 - 10” to “80 -
 * 90”.
 */
const upTo = (last: number, size: number) =>
  Array.from({ length: last / size }, (_, i) => `${i * size} - ${(i + 1) * size}`);

// The coin is fair, so each mean lies halfway between two others: the Gamma laws have 10 and 30,
// which makes 20. The two normal humps are equally high, so either centre will do as the mode.
test.each([
  ['Gamma(2, if(coin == "Yes", 5, 15))', 20, 5.74],
  ['Normal(if(coin == "Yes", 30, 75), 64)', 52.5, [30, 75]],
  ['if(coin == "Yes", 0, 50)', 25, 0],
])('ranges without an end tell the mean and the mode of %s', async (expression, mean, mode) => {
  const x = numeric('x', expression, [...upTo(90, 10), '90 - Infinity']);
  const { dataSets } = await calculated([network('net', [coin, x], ['coin', 'x'])]);
  const { summaryStatistics } = dataSets[0].results.find(({ node }) => node === 'x')!;
  // Two digits of the ratio let the mean be off by less than 0.5 %, so 20 by less than 0.1.
  expect(summaryStatistics!.mean! / mean).toBeCloseTo(1, 2);
  const off = [mode].flat().map((each) => Math.abs(summaryStatistics!.mode! - each));
  expect(Math.min(...off)).toBeLessThan(1);
});

test('far out, a law in a range without an end is known as well where tables go by the ranges', async () => {
  const x = numeric('x', 'Gamma(2, if(coin == "Yes", 5, 15))', [...upTo(90, 10), '90 - Infinity']);
  // With even chances in each range the reader tells nothing of x. Its table still goes by the
  // ranges, which must not coarsen the law of x.
  const even = x.configuration.states!.map(() => 0.5);
  const table = { type: 'Manual' as const, probabilities: [even, even] };
  const reader: Node = { ...coin, id: 'reader', configuration: { ...coin.configuration, table } };
  const tailWith = async (...readers: Node[]) => {
    const links = readers.map(({ id }): [string, string] => ['x', id]);
    const { modelToken } = await calculated([network('net', [coin, x, ...readers], ['coin', 'x'], ...links)]);
    const config = { dataSet: 'Case 1', nodes: [{ node: 'x', network: 'net' }] };
    return (await engine.ask('tools/risk', { modelToken, config })).results.nodes[0];
  };
  // Beyond 126.93 the wider Gamma has 0.2 % left: 126.93 / 15 ≈ 8.46, and (1 + 8.46) · exp(−8.46)
  // ≈ 0.002. The narrower one has next to nothing there, so half of it is the 0.1 % asked for.
  for (const readers of [[], [reader]])
    expect(await tailWith(...readers)).toMatchObject({
      exact: true,
      var: { '99.9': expect.closeTo(126.93, 1) },
    });
});

test('a figure is within its tolerance only where its error is known', async () => {
  const flow = numeric('flow', 'Normal(if(coin == "Yes", 120, 80), 25)');
  const tank = numeric('tank', 'Normal(flow * 0.5, 100)', upTo(100, 20));
  const usual = numeric('usual', 'mean(tank)');
  const links: [string, string][] = [
    ['coin', 'flow'],
    ['flow', 'tank'],
    ['tank', 'usual'],
  ];
  const plant = network('plant', [coin, flow, tank, usual], ...links);
  const costs: Network = {
    ...network('costs', [numeric('cost', 'Normal(10, 4)')]),
    settings: { engine: 'dd' },
  };
  const sharpened = async (figure: Partial<SharpenRequest>) => {
    const sharpen = { network: 'plant', node: 'tank', statistic: 'mean', relative: true, ...figure };
    return (await calculated([plant, costs], { count: 4000, sharpen })).dataSets[0].sharpen;
  };
  // The tolerance is relative: 1e-4 of a mean near 50 is about 0.005. Draws that scatter by 10 or
  // more leave an error of at least 10 / √4000 ≈ 0.16, so the run must end at its ceiling.
  const far = (await sharpened({ tolerance: 1e-4 }))!;
  expect(far).toMatchObject({ status: 'ceiling', particles: 4000 });
  expect(Math.abs(far.value - 49.8)).toBeLessThan(3 * far.halfWidth!);
  // One of the percentiles that results don't hold.
  const percentile = (await sharpened({ statistic: 'percentile', percentile: 47, tolerance: 0.2 }))!;
  expect(percentile.status).toBe('met');
  expect(percentile.halfWidth).toBeGreaterThan(0);
  expect(Math.abs(percentile.value - 48.3)).toBeLessThan(3);
  // Its draws are all alike, but those that it was read from were not: it is as far off as they are.
  const read = (await sharpened({ node: 'usual', tolerance: 1e-4 }))!;
  expect(read.halfWidth! / far.halfWidth!).toBeCloseTo(1, 5);
  expect(await sharpened({ node: 'usual', tolerance: 0.1 })).toMatchObject({ status: 'met' });
  expect(await sharpened({ network: 'costs', node: 'cost' })).toBeUndefined();
});
