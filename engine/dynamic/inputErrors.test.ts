/*
 * Checks that independent input errors reach a figure as the root of their summed squares. A
 * simple sum replaces the real calculation, so inputs moved by `withInputErrors` shift it by known
 * amounts. One call counter spans the first answer and the later runs, and its parity sets the
 * sign of the noise.
 */
import { expect, test } from 'vitest';
import type { DbnResult } from '../../common/document/resultTypes';
import type { DbnStepPlan } from '../../common/routes/dynamicTypes';
import { withInputErrors } from './inputErrors';

/** A run whose figure is the sum of its inputs, every second one subtracted, and off as its particles let it be. */
function answerOf({ nodes }: DbnStepPlan, particles: number, noise: number, call: number): DbnResult {
  // A moved input reads like `Arithmetic(1 + (0.02))`, so its numbers add up to the moved value.
  const values = nodes.map(({ expression = '' }) =>
    (expression.match(/-?[\d.]+(e-\d+)?/g) ?? []).reduce((sum, text) => sum + Number(text), 0),
  );
  const sum = values.reduce((all, value, i) => all + (i % 2 ? -value : value), 0);
  // With 100,000 particles the reruns take 6250, each off by about 0.0126, up or down by turns.
  const off = ((call % 2 ? 1 : -1) * noise) / Math.sqrt(particles);
  return { nodes: { level: { mean: [sum + off], sd: [1], exact: !noise } } };
}

test.each([
  ['one input', 1, 1000, 0, 1],
  ['two inputs', 2, 1000, 0, 1],
  ['as many as there are runs', 8, 1000, 0, 1],
  ['more than there are runs', 9, 1000, 0, 2],
  ['many', 40, 1000, 0, 2],
  ['a large sampled run', 8, 100_000, 1, 2],
])('errors of independent inputs add up by their squares: %s', async (_, count, particles, noise, within) => {
  const ids = Array.from({ length: count }, (__, i) => `u${i}`);
  const error = 0.5 / Math.sqrt(particles);
  const plan = {
    nodes: ids.map((id) => ({ id, role: 'static', expression: 'Arithmetic(1)' })),
    inputErrors: Object.fromEntries(ids.map((id) => [id, [[error]]])),
  } as unknown as DbnStepPlan;
  let calls = 0;
  const answer = answerOf(plan, particles, noise, calls++);
  const result = await withInputErrors(plan, answer, { particles }, async (moved, options) =>
    answerOf(moved, options.particles!, noise, calls++),
  );
  const told = result.nodes!.level.mcSe![0]!;
  const right = error * Math.sqrt(count);
  // Up to 8 inputs move in uncorrelated directions, so `within` 1 demands equality but for
  // rounding; a ninth goes by chance.
  expect(told / right).toBeGreaterThan(1 / within - 1e-6);
  expect(told / right).toBeLessThan(within + 1e-6);
});
