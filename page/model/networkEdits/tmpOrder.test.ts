/*
 * Runs the bundled engine on a small three-node dynamic network and logs its numbers for node "c"
 * beside a product worked by hand. It makes no assertions, so the log is the result. The outer
 * loop repeats everything with "a" as a dynamic node and as an input read from the data table.
 * Within it, one store has the parents of "c" reordered step by step, and each order is written to
 * text, parsed, planned and calculated exactly, by sampling and through the unrolled network.
 */
import { test } from 'vitest';
import { startEngine } from '../../../engine/testing/bundledEngine';
import type { Model, Network } from '../../../common/document/documentTypes';
import { dbnStepPlan } from '../dynamic/stepPlan';
import { parseModelText } from '../document/readModelText';
import { serializeModel } from '../document/writeModelText';
import { storeWith } from '../store/testing/storeFixture';

test('engine', async () => {
  const engine = await startEngine();
  const S2 = ['n', 'y'], S3 = ['x', 'y', 'z'];
  // Each column is divided by its own total, so it sums to 1, and the weights run from 1 to 23, so
  // no cell is zero. Column 0 with three rows has weights 1, 12 and 23, which gives 1/36, 12/36
  // and 23/36.
  const grid = (rows: number, cols: number) => { const g = Array.from({ length: rows }, () => Array(cols).fill(0)); for (let c = 0; c < cols; c++) { const w = Array.from({ length: rows }, (_, r) => 1 + ((c * 37 + r * 11 + c * c * 5) % 23)); const t = w.reduce((a, b) => a + b); w.forEach((v, r) => (g[r][c] = v / t)); } return g; };
  for (const role of ['dynamic', 'input'] as const) {
    const A = { type: 'Labelled' as const, states: S2 };
    const net: Network = { id: 'n', name: 'n', kind: 'dynamic', dbn: { tableId: 't', horizon: 0 } as never,
      nodes: [
        role === 'dynamic' ? { id: 'a', name: 'a', timeRole: role, configuration: { ...A, table: { type: 'Manual', probabilities: [[0.9, 0.2], [0.1, 0.8]], initialProbabilities: [[0.35], [0.65]] } } }
          : { id: 'a', name: 'a', timeRole: role, configuration: A },
        { id: 'b', name: 'b', timeRole: 'dynamic', configuration: { type: 'Labelled', states: S3, table: { type: 'Manual', probabilities: [[0.2], [0.3], [0.5]] } } },
        { id: 'c', name: 'c', timeRole: 'dynamic', configuration: { type: 'Labelled', states: S3, table: { type: 'Manual', probabilities: grid(3, 12), initialProbabilities: [[0.2], [0.3], [0.5]] } } }],
      links: [...(role === 'dynamic' ? [{ parent: 'a', child: 'a', lag: 1 }] : []), { parent: 'a', child: 'c' }, { parent: 'b', child: 'c' }, { parent: 'a', child: 'c', lag: 1 }] };
    const model: Model = { id: 'm', networks: [net], links: [], dataSets: [{ id: 'Case 1', observations: [], results: [] }],
      dataTables: [{ id: 't', name: 't', columns: ['step', 'a'], rows: role === 'input' ? [['1', 'y'], ['2', 'n'], ['3', 'y']] : [['1', ''], ['2', ''], ['3', '']] }] };
    const store = storeWith(model);
    const hand = (() => { // product by hand
      const g = grid(3, 12); const pa0 = [0.35, 0.65]; const T = [[0.9, 0.2], [0.1, 0.8]]; const pb = [0.2, 0.3, 0.5]; const out: number[][] = []; let prev = pa0;
      for (let t = 1; t < 3; t++) { const o = [0, 0, 0]; for (let p = 0; p < 2; p++) for (let n = 0; n < 2; n++) for (let b = 0; b < 3; b++) {
        // As an input, "a" is known, so a single pair of previous and current state has weight 1.
        // Slice t reads the row of step t + 1: at t = 1 the previous state is "y" (p = 1) and the
        // current one "n" (n = 0).
        const w = role === 'dynamic' ? prev[p] * T[n][p] : Number(p === (t === 1 ? 1 : 0) && n === (t === 1 ? 0 : 1));
        // The last parent varies fastest, and here that is the lagged "a". For n = 1, b = 2, p = 0
        // the column is (1 * 3 + 2) * 2 + 0 = 10 of 0 to 11.
        for (let k = 0; k < 3; k++) o[k] += w * pb[b] * g[k][(n * 3 + b) * 2 + p]; }
        out.push(o); prev = [T[0][0] * prev[0] + T[0][1] * prev[1], T[1][0] * prev[0] + T[1][1] * prev[1]]; }
      return out; })();
    console.info(role, 'hand', JSON.stringify(hand.map((o) => o.map((v) => v.toFixed(4)))));
    // The moves add up, because each pass starts from the order the last one left. The hand
    // product is worked out once, since the order of parents does not change the distribution as
    // long as the columns move with them.
    for (const [i, s] of [null, [0, 1], [1, 1], [0, 1], [1, 1]].entries()) {
      if (s) store.getState().reorderParent('c', s[0], 1);
      const now = parseModelText(serializeModel(store.getState().model));
      const { step, problems } = dbnStepPlan(now, 'n');
      if (!step) { console.info(problems); break; }
      const { results } = await engine.ask('dbn/calculate', { step });
      const sampled = (await engine.ask('dbn/calculate', { step, calculationMode: 'sampled', options: { particles: 20000 } })).results;
      const w = (await engine.ask('dbn/calculate', { step, options: { unroll: true } })).results;
      const un: string[] = [];
      for (const particle of [true, false]) {
        const r = await engine.ask('calculate/stream', { model: { id: 'w', networks: [{ id: 'w', name: 'w', ...w.subgraph }], links: [], settings: { engine: particle ? 'particle' : 'dd' } }, dataSets: [{ id: 'one', observations: w.observations, results: [] }], particle });
        const res = r.dataSets?.[0].results ?? [];
        un.push([1, 2].map((t) => res.find((e: any) => e.node === `c_${t}`)?.resultValues.map((v: any) => v.value.toFixed(4)).join()).join(' | '));
      }
      // The first slice is dropped because the hand product starts at t = 1.
      const f = (r: any) => r.nodes.c.probabilities.slice(1).map((p: number[]) => p.map((v) => v.toFixed(4)).join()).join(' | ');
      console.info(i, step.nodes.find((n) => n.id === 'c')!.parents!.join(' '), results.exact, f(results), 'S', f(sampled), 'U', un.join(' U2 '));
    }
  }
  await engine.stop();
}, 200000);
