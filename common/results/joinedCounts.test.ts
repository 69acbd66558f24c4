/*
 * Draws seeded samples of whole numbers and checks when joinedCounts puts neighbours into bars. An
 * even law must be joined without losing draws, a value that stands out must keep its own bar, and
 * laws with a finer pattern or enough draws per number must come back unchanged.
 */
import { expect, test } from 'vitest';
import { seededRandom } from '../learning/seededRandom';
import { joinedCounts } from './joinedCounts';

const DRAWS = 2000;

/** Whole numbers as a run of particles finds them. */
function drawn(law: (random: () => number) => number) {
  const { rnd } = seededRandom();
  const counts = new Map<number, number>();
  for (let i = 0; i < DRAWS; i++) {
    const value = law(rnd);
    counts.set(value, (counts.get(value) ?? 0) + 1);
  }
  return [...counts].map(([value, count]) => ({ label: String(value), value: count / DRAWS }));
}

/**
 * Both 0 and `most` can come up, hence the + 1.
 */
const upTo = (most: number, random: () => number) => Math.floor(random() * (most + 1));

test('numbers that differ by chance are joined, and none of their draws is lost', () => {
  // 2000 draws over 121 numbers are about 16.5 for each, so neighbours differ mostly by chance.
  const values = drawn((random) => upTo(120, random));
  const joined = joinedCounts(values, DRAWS);
  expect(joined.length).toBeLessThan(20);
  expect(Math.min(...joined.map(({ value }) => DRAWS * value))).toBeGreaterThan(50);
  expect(joined.reduce((sum, { value }) => sum + value, 0)).toBeCloseTo(1);
  // The outer labels show that the bars still reach from the first number to the last.
  expect([joined[0].label.split(' - ')[0], joined.at(-1)!.label.split(' - ')[1]]).toEqual(['0', '120']);
});

test.each([
  ['many zeros', '0', (random: () => number) => (random() < 0.2 ? 0 : upTo(120, random))],
  ['a peak', '60', (random: () => number) => (random() < 0.05 ? 60 : upTo(120, random))],
])('%s stay by themselves', (_, label, law) => {
  const joined = joinedCounts(drawn(law), DRAWS);
  expect(joined.length).toBeLessThan(20);
  expect(joined.map((each) => each.label)).toContain(label);
});

test.each([
  ['only even numbers', (random: () => number) => 2 * upTo(60, random)],
  [
    'numbers around every tenth',
    (random: () => number) => 10 * upTo(9, random) + upTo(2, random) + upTo(2, random),
  ],
  ['few numbers', (random: () => number) => upTo(10, random)],
  ['numbers drawn often', (random: () => number) => upTo(9, random) + upTo(9, random)],
])('%s are left as they are', (_, law) => {
  const values = drawn(law);
  // toBe asks for the very same array, not an equal copy: callers get their input back where
  // nothing is joined.
  expect(joinedCounts(values, DRAWS)).toBe(values);
});
