/*
 * Calculates several cases of one learned model against a shared memory and watches which fits are
 * stored there. Cases with the same findings must reuse the fits and get equal results, while a
 * case with another finding must get what it would get from an empty memory. The clock is
 * replaced, so that each fit appears slow enough to be held.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Case, Model } from '../../common/document/documentTypes';
import type { LearningKind, LearningSpec } from '../../common/document/learningTypes';
import { completeModel } from '../document/completeModel';
import { calculateOn } from '../routes/calculateCase';
import { neverStop } from '../work/stop';
import type { TaskContext } from '../work/taskContext';
import { kindRules } from './kinds/kindTable';
import { networkWriter } from './networkWriter';

const RATES = [4, 1, 7, 3, 12, 2].map((events, i) => ({ group: `g${i}`, events, exposure: 5 }));
const RETURNING = Array.from({ length: 40 }, (_, i) => ({ y: 10 + Math.sin(i) + Math.cos(7 * i) }));

// Only fits that took long are held, so here all do.
beforeEach(() => {
  // Each reading is a second after the last, so any span between two readings seems to take at
  // least 1000 ms.
  let now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000));
});
afterEach(() => vi.restoreAllMocks());

test.each<[LearningKind, object, other: string]>([
  [
    'eventRate',
    { pooling: 'perGroup', priorTreatment: 'learned', priorParam: 'meanSpread', rows: RATES },
    'x_g0',
  ],
  ['timeSeries', { model: 'ar', order: 1, series: RETURNING, horizon: 1 }, 'forecast_1'],
])(
  '%s: cases that know the same learn once, at every size of a run to precision',
  async (kind, spec, other) => {
    const writer = networkWriter();
    (await kindRules(kind)).build(spec as LearningSpec, writer);
    const { nodes, links, observations, nodeRoles } = writer.finish('');
    // The run starts at 1000 draws and may grow to 4000 in pursuit of a small error, so that one
    // calculation fits at several sizes.
    const model = completeModel({
      id: 'model',
      networks: [{ id: 'net', name: 'Net', nodes, links }],
      constructs: [{ id: 'c', kind, network: 'net', group: '', spec, roles: nodeRoles }],
      dataSets: [],
      settings: { particle: { count: 4000, startCount: 1000, targetSe: 1e-3 } },
    } as unknown as Model);
    const found = observations.map(({ node, entries }) => ({ network: 'net', node, entries }));
    // The old finding is taken out first, or the node would be listed twice.
    const changed = [
      ...found.filter(({ node }) => node !== other),
      { network: 'net', node: other, entries: [{ value: '11', weight: 1 }] },
    ];
    const calculate = async (id: string, known: typeof found, context: TaskContext) => {
      const data = { id, observations: known, results: [] } as unknown as Case;
      const { results, diagnostics } = await calculateOn(
        model,
        { token: 'model', particle: true, data },
        context,
      );
      return { results, diagnostics };
    };

    const { context, fits } = holding();
    const first = await calculate('first', found, context);
    // More than one fit shows that the run really grew; with a single size the rest would prove
    // less.
    expect(fits.length).toBeGreaterThan(1);
    // A copy, because later calculations go on adding to the same list.
    const learned = [...fits];
    expect(await calculate('second', found, context)).toEqual(first);
    expect(fits).toEqual(learned);
    const third = await calculate('third', changed, context);
    expect(third.results).not.toEqual(first.results);
    // The same case id with a fresh memory: only the held fits differ, so equal results show that
    // none of the others' were mixed in.
    expect(third).toEqual(await calculate('third', changed, holding().context));
    await calculate('fourth', found, context);
    // A fit learned again would be put again and stand in the list twice. Equality also shows that
    // the third case did not push out the first one's fits.
    expect(fits.filter((key) => learned.includes(key))).toEqual(learned);
  },
);

/** A service's memory, and the fits that were put there. */
function holding() {
  const values = new Map<string, unknown>();
  const fits: string[] = [];
  const nothing = () => {};
  const context = {
    run: { stop: neverStop, expect: nothing, done: nothing, say: nothing, report: nothing },
    stop: neverStop,
    memoryLimit: 1e9,
    held: {
      get: async (_: string, key: string) => values.get(key),
      async put(_: string, key: string, value: unknown) {
        values.set(key, value);
        // Other values are stored as well, but only fits are recorded, in order and with repeats.
        if (key.startsWith('fit ')) fits.push(key);
      },
      remove: async (_: string, key: string) => void values.delete(key),
      keys: async () => [...values.keys()],
    },
  } as unknown as TaskContext;
  return { context, fits };
}
