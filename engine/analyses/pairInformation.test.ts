import { expect, test } from 'vitest';
import { randomStream } from '../numeric/random';
import { informedColumn, pairInformation } from './pairInformation';

const count = 20_000;
const block = { key: '', count, effective: count, replicates: 4 };
const { normal, uniform } = randomStream({ seed: 11 });
const values = Float64Array.from({ length: count }, () => normal());

test.each([
  ['independent of it', () => uniform() < 0.5, 0, 0.002],
  ['that changes with its size', (value: number) => value > 0, 1, 0.01],
  [
    'that changes within every range that is counted',
    (value: number) => Math.floor(value * 12) % 2 === 0,
    1,
    0.25,
  ],
])('a number and a state %s', (_, stateOf, bits, tolerance) => {
  const column = values.map((value) => Number(stateOf(value)));
  const number = informedColumn({
    block,
    type: 'ContinuousInterval',
    drawn: { column: values },
  });
  const state = informedColumn({
    block,
    type: 'Boolean',
    drawn: { column, states: ['False', 'True'] },
  });
  expect(Math.abs(pairInformation(number, state, block).bits - bits)).toBeLessThan(tolerance);
  expect(pairInformation(state, number, block).bits).toBeCloseTo(
    pairInformation(number, state, block).bits,
    10,
  );
});
