/*
 * Checks how many joint draws a run is asked for, using two small networks where one reads x from
 * the other, either at its end or at given steps.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import type { DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { dynamicRunOptions } from './dynamicRunOptions';

const node = { id: 'x', name: 'X', configuration: { type: 'ContinuousInterval' as const } };
const step: DbnStepPlan = {
  nodes: [{ id: 'x', role: 'dynamic', expression: 'Normal(Previous(x), 1)' }],
  table: { columns: [], rows: [] },
  horizon: 40,
};

/** A run of 40 steps, of which another network reads these, or else the end. */
function drawsOf(count: number, ...steps: number[]) {
  // Without a step the link reads the end of the run.
  const link = { sourceNetwork: 'run', sourceNode: 'x', targetNetwork: 'plan', targetNode: 'x' };
  const model: Model = {
    networks: [
      { id: 'run', name: 'Run', kind: 'dynamic', nodes: [node], links: [] },
      { id: 'plan', name: 'Plan', nodes: [node], links: [] },
    ],
    links: steps.length ? steps.map((each) => ({ ...link, step: each })) : [link],
    dataSets: [],
    settings: { particle: { count } },
  };
  return dynamicRunOptions(model, 'run', step, 'id').pathDraws;
}

test('a run hands on as many draws as its readers have particles, as far as a file can hold them', () => {
  // One node read at the end: 300 particles are raised to the minimum of 1000, 8000 pass
  // unchanged, and a million are cut to 50,000.
  const ofEnd = [300, 8000, 1e6].map((count) => drawsOf(count));
  expect(ofEnd).toEqual([1000, 8000, 50_000]);
  expect([drawsOf(8000, 12), drawsOf(8000, 12, 13)]).toEqual([8000, 8000]);
  // Forty steps of one node share the 50,000 numbers kept: 50,000 / 40 = 1250, below the 8000
  // particles.
  expect(drawsOf(8000, ...Array.from({ length: 40 }, (_, i) => i + 1))).toBe(1250);
});
