/*
 * Measures whether the sampling error that a particle result states matches the scatter of the
 * results themselves. Each model variant is calculated with 14 seeds, and for every quantity the
 * standard deviation between seeds is set beside the stated errors. The lines gather in `out` and
 * are written once at the end, because the console methods are mocked before the tests start.
 */
import { afterAll, beforeAll, test, vi } from 'vitest';
import { type RealEngine, realEngine } from '../../engine/client/testing/realEngine';
import { engineCaps } from '../../engine/routes/engineCaps';
import { useModelStore } from '../../model/store/modelStore';
import { calculateCommand } from './calculateCommand';
import { SESSION_MODELS } from './testing/sessionModels';

let engine: RealEngine;
/**
 * Written with `process.stdout` in `afterAll`, which the mocked console methods do not silence.
 */
const out: string[] = [];
beforeAll(async () => {
  engine = await realEngine();
  for (const method of ['info', 'warn', 'error', 'log'] as const) vi.spyOn(console, method).mockReturnValue();
  await engineCaps();
});
afterAll(() => {
  process.stdout.write(out.join('\n') + '\n');
  return engine.stop();
});
/**
 * Divides by n - 1, so it needs at least two values. For 1, 2, 3 the mean is 2, the squares sum to
 * 2, and the result is 1.
 */
const sdOf = (v: number[]) => {
  const m = v.reduce((a, b) => a + b, 0) / v.length;
  return Math.sqrt(v.reduce((a, b) => a + (b - m) ** 2, 0) / (v.length - 1));
};
/**
 * Averages errors by their squares, as variances are averaged: 3 and 4 give the root of 12.5,
 * about 3.54.
 */
const rms = (v: number[]) => Math.sqrt(v.reduce((a, b) => a + b * b, 0) / v.length);

test('errors', async () => {
  for (const [name, change] of [
    ['linear', 'Normal(Previous(level) + rise, 1)'],
    ['nonlinear', 'Normal(Previous(level) * 0.9 + rise + sin(Previous(level)), 1 + abs(Previous(level)) * 0.05)'],
  ]) {
    // The first variant has no data table. The second has two rows for `level`: 4 and a blank.
    for (const data of [[], [['4'], ['']]]) {
    const got: Record<string, [number, number][]> = {};
    let route = '';
    for (let seed = 1; seed <= 14; seed++) {
      const model = SESSION_MODELS.overTime();
      const d = model.networks[1];
      d.nodes[1].configuration.table!.expressions = [name === 'linear' ? 'Normal(Previous(level) + rise, 1)' : change];
      model.networks[0].nodes[1].configuration.table!.expressions = ['Normal(g * g * 0.1, 0.1)'];
      if (data.length) model.dataTables = [{ id: 'rows', name: 'Rows', columns: ['level'], rows: data }];
      model.dataSets.length = 1;
      model.settings!.particle = { count: 8000, seed };
      // The id holds the variant, the number of rows and the seed, such as 'linear 2 7', so no two
      // runs share one.
      useModelStore.getState().setModel({ ...model, id: `${name} ${data.length} ${seed}` }, {});
      await calculateCommand();
      const now = useModelStore.getState().model;
      const result = now.networks[1].dbnResult!.result;
      route = `${result.class} ${result.route} ${JSON.stringify(result.diagnostics?.parameterDraws)}`;
      const level = result.nodes!.level;
      const last = level.mean!.length - 1;
      // Each entry pairs an estimate with its stated error. A missing error counts as -1, so a
      // quantity that never has one prints 1.0000 as shown.
      (got['level end'] ??= []).push([level.mean![last]!, level.meanSe?.[last] ?? -1]);
      for (const r of now.dataSets[0].results.filter((each) => each.network === 'p'))
        (got[`p.${r.node}`] ??= []).push([
          r.summaryStatistics!.mean!,
          r.summaryStatistics!.particleSamplingError ?? -1,
        ]);
      for (const r of now.dataSets[0].results.filter((each) => each.network === 's'))
        (got[`s.${r.node}`] ??= []).push([
          r.summaryStatistics!.mean!,
          r.summaryStatistics!.particleSamplingError ?? -1,
        ]);
    }
    // `route` is overwritten by each seed, so this tells the class and route of the last one.
    out.push(`${name} data ${data.length} ${route}`);
    // "real" is the scatter of the estimates between seeds and "shown" the size of the stated
    // errors; the closer they are, the better the stated errors describe the scatter. The mean is
    // that of the first seed alone.
    for (const [k, v] of Object.entries(got))
      out.push(`  ${k}: real ${sdOf(v.map(([m]) => m)).toFixed(4)} shown ${rms(v.map(([, e]) => e)).toFixed(4)} mean ${v[0][0].toFixed(2)}`);
    }
  }
}, 600_000);
