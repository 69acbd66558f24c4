import { afterEach, expect, test, vi } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import type { DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { useModelStore } from '../../model/store/modelStore';
import { currentEngineBuild } from '../client/modelToken';
import { answeringEngine } from '../client/testing/realEngine';
import {
  calculateDbn,
  calculateDbnCases,
  classifyDbn,
  dbnPrecisionLine,
  mustMeetNodes,
  rollUpDbn,
} from './dbnRoutes';
import { engineCaps, engineCapsNow, resetEngineCaps } from './engineCaps';

afterEach(() => {
  resetEngineCaps();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

/**
 * Ten rows and a horizon of 3 make 13 the last step, which a link without a step of its own falls
 * back on.
 */
const step: DbnStepPlan = {
  nodes: [
    { id: 'x', role: 'dynamic' },
    { id: 'k', role: 'static' },
  ],
  table: { columns: [], rows: Array.from({ length: 10 }, () => []) },
  horizon: 3,
};

/**
 * Three links leave x for another network: at step 5, at step 2 and with no step at all, since the
 * spread of undefined adds nothing. Both x and k are required nodes, though k is static.
 */
const model: Model = {
  id: 'M',
  networks: [{ id: 'D', name: 'Drift', nodes: [], links: [], kind: 'dynamic' }],
  links: [5, 2, undefined].map((at) => ({
    sourceNetwork: 'D',
    sourceNode: 'x',
    targetNetwork: 'R',
    targetNode: 'y',
    ...(at && { step: at }),
  })),
  dataSets: [{ id: '1', observations: [], results: [] }],
  settings: {
    particle: { calculationMode: 'exact', requiredNodes: ['x', 'k'].map((node) => ({ network: 'D', node })) },
  },
};

test('the engine is asked for its abilities once a minute', async () => {
  vi.useFakeTimers({ now: 1_000_000 });
  const requests = answeringEngine({
    version: () => ({ coreBuild: 'b7', capabilities: { dbnPerCase: true } }),
  });
  // Both calls start before an answer is in, so they must share one pending request.
  const [first, second] = await Promise.all([engineCaps(), engineCaps()]);
  expect([first, second, engineCapsNow()]).toEqual(Array(3).fill({ dbnPerCase: true }));
  expect(currentEngineBuild()).toBe('b7');
  // 59 s after the first request the held answer still serves; at 61 s the limit of 60 s has
  // passed and a second request goes out.
  vi.setSystemTime(1_059_000);
  await engineCaps();
  expect(requests).toHaveLength(1);
  vi.setSystemTime(1_061_000);
  await engineCaps();
  expect(requests).toHaveLength(2);
});

test('the calculation mode goes only to an engine that takes it', async () => {
  // The mode is read from the store and not from an argument, so the model has to be there first.
  useModelStore.getState().setModel(model);
  const caps = { dbnCalculationMode: true };
  const requests = answeringEngine({
    version: () => ({ caps }),
    'dbn/calculate': () => ({ status: 'success', results: {} }),
    'dbn/rollup': () => ({ status: 'success', results: {} }),
  });
  // Sent before the flags are known, so it carries no mode. The second recorded request is the
  // version call, and the fourth, the roll-up, has no mode by design of its body.
  await calculateDbn(step);
  await engineCaps();
  await calculateDbn(step);
  await rollUpDbn(model, ['A'], '1');
  expect(requests.map(({ params }) => params.calculationMode)).toEqual([
    undefined,
    undefined,
    'exact',
    undefined,
  ]);
  expect(requests.at(-1)?.params.case).toBe('1');
});

test('a failure says what the engine said', async () => {
  // An empty `cases` array is still truthy, so that call gets a success without a list of answers
  // and is refused with status 200. The roll-up has no handler here and ends in the text for a
  // missing route.
  answeringEngine({
    'dbn/classify': () => ({ status: 'failure', messages: ['No table.', 'No steps.'] }),
    'dbn/calculate': ({ cases }: { cases?: [] }) =>
      cases ? { status: 'success', results: {} } : { status: 'failure', reason: 'cancelled' },
  });
  await expect(classifyDbn(step)).rejects.toThrow('No table. No steps.');
  await expect(calculateDbn(step)).rejects.toMatchObject({ name: 'AbortError' });
  await expect(calculateDbnCases([])).rejects.toThrow('The engine refused the dynamic network (200).');
  await expect(rollUpDbn(model, [], '1')).rejects.toThrow('Update the engine');
});

test('what a precision run must meet, and what it reached', () => {
  // k drops out as static; the steps 5, 2 and 13 come back sorted.
  expect(mustMeetNodes(model, 'D', step)).toEqual([{ node: 'x', steps: [2, 5, 13] }]);
  const line = (precision: object) => dbnPrecisionLine(model, 'D', { diagnostics: { precision } });
  expect(line({ precision: 'met', relCi: 0.048, target: 0.05 })).toBe(
    'Drift: ±4.8% (the 90th percentile over its nodes and steps) - within the ±5% asked for.',
  );
  const worst = { node: 'x', step: 3, figure: 0.1 };
  // Without `relCi` the figure counts as not reported. The target 0.0234 is 2.34%, shown with two
  // significant digits as 2.3.
  expect(line({ precision: 'not reached', decidedBy: 'mustMeet', mustMeet: [worst], target: 0.0234 })).toBe(
    'Drift: the figure was not reported - not reached: the Must-meet node x at step 3 is at ±10% against ±2.3%.',
  );
  expect(line({})).toBeNull();
});
