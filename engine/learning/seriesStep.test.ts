/*
 * Has a running engine turn series specs into steps of a dynamic network, and checks what
 * calculating those steps gives: the route taken, forecasts, parameters and values filled in
 * beside a gap. A spec goes to 'constructs/seriesstep', planOf reshapes the returned network and
 * table into a plan, and the plan goes to 'dbn/calculate'; the test over the catalogue stops after
 * the first request. All tests share one engine, started before them and stopped after the last.
 * Results are indexed by row, so with 24 rows the index 24 is the first step ahead.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { SeriesSpec } from '../../common/document/learningTypes';
import { TimeSeriesCatalogue } from '../../common/learning/timeSeriesCatalogue';
import type { DbnStepPlan, StepNode } from '../../common/routes/dynamicTypes';
import { startEngine, type TestEngine } from '../testing/bundledEngine';
import { learnedNetwork } from '../testing/learnedNetwork';
import type { seriesStep } from './seriesStep';

/**
 * Taken from the function's own signature as a type only; the function itself runs inside the
 * engine.
 */
type SeriesStep = ReturnType<typeof seriesStep>;

let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngine();
});
afterAll(() => engine.stop());

/** The step as the page sends it to be calculated. */
function planOf({ network, dataTable }: SeriesStep): DbnStepPlan {
  const { nodes, dbn } = network;
  // A column may be headed by a node's name or, where that name would clash, by its id, so both
  // are tried. The time column matches no node and becomes undefined.
  const columns = dataTable.columns.map(
    (column) => nodes.find((node) => [node.id, node.name].includes(column))?.id,
  );
  // The place is noted before unmatched columns drop out, so that cells can still be picked from
  // the full rows.
  const read = columns.flatMap((id, place) => (id ? [{ id, place }] : []));
  return {
    nodes: nodes.map(({ id, timeRole, configuration: { type, table } }): StepNode => {
      // An input has no expression of its own: its values come from the table and, past the last
      // row, from futureInputs.
      if (timeRole === 'input') return { id, role: 'input' };
      const [expression] = table!.expressions!;
      // Only a node that starts differently from how it goes on has an initial expression; for the
      // others the key is left out of the plan below.
      const [initial] = table!.initialExpressions ?? [];
      const isWhole = type === 'IntegerInterval';
      return {
        ...{ id, role: timeRole as 'static', expression },
        ...(initial && { initial }),
        ...(isWhole && { nodeType: type }),
      };
    }),
    table: {
      columns: read.map(({ id }) => id),
      rows: dataTable.rows.map((row) => read.map(({ place }) => row[place])),
      times: dataTable.rows.map(([time]) => Number(time)),
    },
    horizon: dbn!.horizon!,
    futureInputs: dbn!.futureInputs as DbnStepPlan['futureInputs'],
  };
}

const values = [3, 4.2, 5.9, 8.1, 9.8, 12.3, 13.9, 16.2];
/**
 * There is no '5', so one gap between rows is 2 and the others are 1. That makes dt matter in the
 * cases whose matrices use it.
 */
const times = ['1', '2', '3', '4', '6', '7', '8', '9'];
const rows = (y: (value: number, i: number) => SeriesSpec['series'][number]) => values.map(y);
/**
 * The matrices shared by the case of a moving position, which adds its own Q. T carries the
 * position on by dt times the speed, and Z sees the position only.
 */
const tracking = 'T = [[1, dt], [0, 1]]; Z = [1, 0]; H = s1; ';

// Each case gives a title, what it adds to the common spec, and the node whose results are
// compared with the values above. Where there are two series that node is y1, since the first one
// holds those values unchanged. In the last case the level starts near 100 and d takes 100 off
// again, so what is seen still starts near 0.
test.each<[string, Partial<SeriesSpec>, string]>([
  ['a trend', { model: 'localTrend', series: rows((y) => ({ y })) }, 'y'],
  ['a trend that fades', { model: 'dampedTrend', series: rows((y) => ({ y })) }, 'y'],
  ['a season', { model: 'seasonal', trend: true, period: 3, series: rows((y) => ({ y })) }, 'y'],
  ['a series that leans on two values', { model: 'ar', order: 2, series: rows((y) => ({ y })) }, 'y'],
  [
    'a level with an input',
    {
      model: 'localLevel',
      series: rows((y, i) => ({ y, x: [i > 3 ? 1 : 0] })),
      covariates: ['level'],
      future: [[1], [1]],
    },
    'y',
  ],
  ['steps that go on', { model: 'arima', p: 1, d: 1, q: 0, mean: true, series: rows((y) => ({ y })) }, 'y'],
  [
    'two series that follow from each other',
    {
      ...{ model: 'var', order: 1, variables: ['North', 'East'] },
      series: rows((y, i) => ({ y: [y, 3 * y + (i % 3)] })),
    },
    'y1',
  ],
  ['surprises that stay in part', { model: 'arma', p: 2, q: 1, series: rows((y) => ({ y })) }, 'y'],
  [
    'something that moves faster and faster',
    { model: 'tracking', order: 2, series: rows((y) => ({ y })) },
    'y',
  ],
  [
    'an effect that drifts',
    {
      model: 'timeVaryingRegression',
      series: rows((y, i) => ({ y, x: [i] })),
      covariates: ['пол'],
      future: [[8], [9]],
    },
    'y',
  ],
  [
    'a trend that two series share',
    {
      model: 'commonTrend',
      variables: ['North', 'East'],
      series: rows((y, i) => ({ y: [y, 3 * y + (i % 3)] })),
    },
    'y1',
  ],
  [
    'a position whose noise grows with the time between the rows, and a parameter named as a state is',
    {
      model: 'stateSpace',
      matrices: `${tracking}Q = [[q * dt^3 / 3, 0], [q * dt^2 / 2, q * dt]]`,
      series: rows((y) => ({ y })),
    },
    'y',
  ],
  [
    'two series with correlated noise and a known start',
    {
      model: 'stateSpace',
      variables: ['North', 'East'],
      matrices: 'T = 1; Z = [[1], [1]]; Q = q; H = [[r, r / 2], [r / 2, r]]; a0 = [3]; P0 = 4',
      series: rows((y, i) => ({ y: [y, i === 2 ? null : y + 0.5 * (i % 3)] })),
    },
    'y1',
  ],
  [
    'a level with known parts added to it and to what is seen',
    {
      model: 'stateSpace',
      matrices: 'T = 1; Z = 1; Q = diag(q); H = 0.1; c = [1.5 * dt]; d = -100; a0 = 100; P0 = 400',
      series: rows((y) => ({ y })),
    },
    'y',
  ],
])('%s becomes a step that is calculated exactly', async (_, spec, followed) => {
  // The case is spread last, so it can replace any of the defaults.
  const step: SeriesStep = (
    await engine.ask('constructs/seriesstep', {
      spec: { times, timeName: 'hour', valueName: 'Reading', horizon: 2, ...spec },
      name: 'Own model',
    })
  ).results;
  const { results } = await engine.ask('dbn/calculate', { step: planOf(step) });
  // Eight rows and a horizon of 2 make 10 steps; the gap in the times adds none.
  expect(results).toMatchObject({ route: 'kalman', exact: 'exact given the parameters', steps: 10 });
  const { mean, observed } = results.nodes[followed];
  expect(observed.slice(0, 8)).toEqual(values);
  // Index 8 is the first forecast. The values rise by nearly 2 a row and end at 16.2, so anything
  // between 13 and 21 passes: wide enough for models that expect the rise to fade or stop.
  expect(Math.abs(mean[8] - 17)).toBeLessThan(4);
});

test('the parameters of a step are those that the series is known by', async () => {
  // A fixed formula in place of random draws, so that every run sees the same data.
  const surprises = Array.from({ length: 80 }, (_, i) => Math.sin(i * i));
  // Each value keeps 0.8 of the surprise before it, around a mean of 50. The first row has no
  // earlier surprise and takes 0.
  const series = surprises.map((each, i) => ({ y: 50 + each + 0.8 * (surprises[i - 1] ?? 0) }));
  const spec = { model: 'arma', p: 1, q: 1, mean: true, series, horizon: 1 };
  const { figures } = await learnedNetwork(engine, 'timeSeries', spec);
  const { results: step } = await engine.ask('constructs/seriesstep', { spec });
  const { results } = await engine.ask('dbn/calculate', { step: planOf(step) });
  // The two ways of estimating are compared with each other, not with the 0.8 and 50 that the data
  // were made from.
  for (const id of ['phi1', 'theta1', 'mu', 'sigma'])
    expect(Math.abs(results.parameters[id].mean - figures(id).mean!), id).toBeLessThan(0.1);
});

test('series far from 0 keep around their means, and still follow from each other', async () => {
  const series = Array.from({ length: 16 }, (_, i) => {
    // The two series swing in opposite directions, 5 above and below their means of 1000 and 500,
    // and change sides at every row.
    const turn = i % 2 ? -5 : 5;
    return { y: [1000 + turn + Math.sin(i), 500 - turn + Math.cos(2 * i)] };
  });
  const spec = { model: 'var', order: 1, variables: ['North', 'East'], series, horizon: 1 };
  const { results: step } = await engine.ask('constructs/seriesstep', { spec });
  const { results } = await engine.ask('dbn/calculate', { step: planOf(step) });
  // Row 16 would be even, so the first series is due at 1000 + 5. A forecast that only fell back
  // to the mean would miss by 5, and one pulled towards 0 by far more.
  expect(Math.abs(results.nodes.y1.mean[16] - 1005)).toBeLessThan(1.5);
  expect(results.nodes.y1.sd[16]).toBeLessThan(1.5);
});

/**
 * Twelve values that cycle through 2, 3, 4 and then twelve through 12, 13, 14: means of 3 and 13
 * with a jump between them.
 */
const jump = Array.from({ length: 24 }, (_, i) => (i < 12 ? 2 : 12) + (i % 3));
/**
 * The second regime's mean is given as a step up from the first: 3 + 10 = 13.
 */
const regimes = { mu_1: 3, step_mu_2: 10, sigma_1: 1, sigma_2: 1, stay_1: 0.9, stay_2: 0.9 };

// The expected means follow from the known parameters. For the counts, 3 per unit of exposure at a
// last exposure of 2 gives 6; for the shares, 5, 6, 5 out of 20 average about 0.27; for the
// variance after a last surprise of 3, 1 + 0.5 * 9 = 5.5.
test.each<
  [string, Partial<SeriesSpec>, known: Record<string, number>, node: string, at: number, mean: number]
>([
  [
    'a change',
    { model: 'changePoint', changes: 1, series: jump.map((y) => ({ y })) },
    ...([{ mu_1: 3, mu_2: 13, sigma: 1 }, 'y', 24, 13] as const),
  ],
  [
    'a change in rate',
    { model: 'changeRate', changes: 1, series: jump.map((y) => ({ y })) },
    ...([{ change_1: 12, rate_2: 13 }, 'y', 24, 13] as const),
  ],
  [
    'regimes',
    { model: 'hiddenMarkov', states: 2, series: jump.map((y) => ({ y })) },
    ...([regimes, 'regime', 5, 1] as const),
  ],
  [
    'regimes of values that lean on the last one',
    { model: 'regimeSwitching', series: jump.map((y) => ({ y })) },
    ...([{ ...regimes, phi_2: 0 }, 'regime', 20, 2] as const),
  ],
  [
    'counts over an exposure that stays as it was last',
    { model: 'counts', series: jump.map((y, i) => ({ y: i < 12 ? y : 2 * y - 20, n: i < 12 ? 1 : 2 })) },
    ...([{ sw: 0.05 }, 'y', 24, 6] as const),
  ],
  [
    'shares',
    { model: 'proportions', series: jump.map((y) => ({ y: 5 + (y % 2), n: 20 })) },
    ...([{ sw: 0.05 }, 'share', 24, 0.27] as const),
  ],
  [
    'a variance that follows from the last surprise',
    { model: 'garch', series: jump.map((_, i) => ({ y: i === 23 ? 3 : 0 })) },
    ...([{ mu: 0, omega: 1, alpha: 0.5, beta: 0 }, 'variance', 24, 5.5] as const),
  ],
  [
    'a variance that wanders',
    { model: 'stochasticVolatility', series: jump.map((_, i) => ({ y: i % 2 ? 1 : -1 })) },
    ...([{ mu: 1, phi_2: 0, sigma: 0.01 }, 'log_variance', 24, 1] as const),
  ],
])('%s can be sampled as a step', async (_, spec, known, node, at, mean) => {
  const { results: step } = await engine.ask('constructs/seriesstep', {
    spec: { horizon: 1, ...spec },
    name: 'Own model',
  });
  const plan = planOf(step);
  // Fixing the parameters at constants leaves only the hidden states to sample, so the expected
  // means can be worked out by hand. An id that the plan does not have throws here.
  for (const [id, value] of Object.entries(known))
    plan.nodes.find((each) => each.id === id)!.expression = `Arithmetic(${value})`;
  const { results } = await engine.ask('dbn/calculate', { step: plan });
  expect(results).toMatchObject({ route: 'sequential', steps: 25 });
  // The tolerance is a share of the expected mean, which therefore has to be positive: 0.9 around
  // 6, but 0.15 around 1.
  expect(Math.abs(results.nodes[node].mean[at] - mean)).toBeLessThan(0.15 * mean);
});

test('every kind of series can be shown as a step', async () => {
  for (const { value: model, exampleSpec } of TimeSeriesCatalogue) {
    const several = model === 'var' || model === 'commonTrend';
    // One row shape serves every model, with a count, a time and an input beside the value. The
    // series comes last so that it replaces one an example may bring.
    const spec = {
      ...{ model, horizon: 1, ...exampleSpec },
      ...(model === 'timeVaryingRegression' && { covariates: ['x'], future: [[1]] }),
      ...(several && { variables: ['a', 'b'] }),
      series: jump.map((y, i) => ({ y: several ? [y, i % 5] : y, n: 30, t: i, x: [i % 4] })),
    };
    const { messages, results } = await engine.ask('constructs/seriesstep', { spec });
    // The model and the engine's messages label the assertion, as the loop alone would not tell
    // which kind failed.
    expect(results?.network?.nodes.length, `${model}: ${messages}`).toBeGreaterThan(1);
  }
});

// In the first case the level is held near 0, so the neighbour's 5 is nearly all error and 0.99 of
// it carries over: 4.95. In the second the errors are independent, but the start is wide open and
// never moves, so the rows settle the level at 5.
test.each([
  ['errors that go together', 'Q = 0.0001; H = [[1, 0.99], [0.99, 1]]; P0 = 0.0001', 5, 4.95],
  ['a first state that is not known well, and then stays', 'Q = 0; H = [[1, 0], [0, 1]]; P0 = 10000', 5, 5],
])('%s make a missing value follow the one beside it', async (_, matrices, value, expected) => {
  const spec = {
    model: 'stateSpace',
    variables: ['North', 'East'],
    matrices: `T = 1; Z = [[1], [1]]; a0 = [0]; ${matrices}`,
    series: [{ y: [value, null] }, { y: [value, value] }, { y: [value, value] }, { y: [value, value] }],
    horizon: 0,
  };
  const { results: step } = await engine.ask('constructs/seriesstep', { spec, name: 'Own model' });
  const { results } = await engine.ask('dbn/calculate', { step: planOf(step) });
  // The matrices hold numbers only. With no parameter to estimate, the result is exact outright
  // and not just given the parameters.
  expect(results).toMatchObject({ route: 'kalman', exact: 'exact' });
  expect(results.nodes.y2.mean[0]).toBeCloseTo(expected, 1);
});
