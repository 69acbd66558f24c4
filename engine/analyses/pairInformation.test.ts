/*
 * Checks the bits that pairInformation finds between a numeric column and a two-state one against
 * amounts known beforehand. All cases draw on one seeded stream in turn, so a run repeats, but
 * adding or reordering draws changes what later cases see.
 */
import { expect, test } from 'vitest';
import { randomStream } from '../numeric/random';
import { equalWeightIndex } from '../results/equalWeights';
import { informedColumn, pairInformation } from './pairInformation';

const count = 20_000;
const block = { key: '', count, effective: count, replicates: 4 };
const { normal, uniform } = randomStream({ seed: 11 });
const values = Float64Array.from({ length: count }, () => normal());

// A state set by the sign splits evenly, so the number settles one whole bit. Stripes 1/12 wide
// largely vanish within at most 20 ranges, so that bit must come from neighbours, hence the loose
// tolerance.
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

test('draws that count several times tell no more than others', () => {
  const drawn = { count: 1000, weights: Float64Array.from({ length: 1000 }, () => uniform() ** 2) };
  // Squared uniform weights leave about (1/3)² / (1/5) = 0.56 of 1000 draws effective; 500 is a
  // round figure near it.
  const weighed = { ...block, ...drawn, effective: 500, index: equalWeightIndex(drawn, 1, 0) };
  const number = informedColumn({
    block: weighed,
    type: 'ContinuousInterval',
    drawn: { column: values.slice(0, 1000) },
  });
  const state = informedColumn({
    block: weighed,
    type: 'Boolean',
    drawn: { column: Float64Array.from(drawn.weights, () => Number(uniform() < 0.5)), states: ['No', 'Yes'] },
  });
  expect(pairInformation(number, state, weighed).bits).toBeLessThan(0.05);
});
