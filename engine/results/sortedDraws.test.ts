/*
 * Holds sorted draws against plainer reckonings: native filtering and sorting, columns that repeat
 * each draw by its weight, and the exact figures of a die. Random columns come from one fixed
 * seed, go through `sortDraws`, and are then read either as a law or as the labelled ranges that
 * get stored. The last cases start from a column with hardly a value, or from ranges without
 * draws. Tolerances allow for interpolation or chance where an exact match can't be expected.
 */
import { describe, expect, test } from 'vitest';
import { binsPeakCount } from '../../common/results/binShapes';
import { rangesDistribution } from '../../common/results/distribution';
import { marginalBins } from '../../common/results/marginalBins';
import { randomStream } from '../numeric/random';
import { drawnValues } from './drawnRanges';
import { fillByWeight } from './equalWeights';
import { drawnErrors, sortedRuns } from './errors';
import { drawsDistribution, sortDraws } from './sortedDraws';

/**
 * Each call starts the stream anew from the same seed, so columns of equal length share their
 * uniform and normal numbers row by row. Both numbers are drawn for each row, whichever of them
 * `of` uses.
 */
const numbers = (count: number, of: (uniform: number, normal: number) => number) => {
  const random = randomStream({ seed: 3 });
  return Float64Array.from({ length: count }, () => of(random.uniform(), random.normal()));
};

describe('draws in order', () => {
  test.each([
    [50, 0],
    [5000, 0],
    [5000, 1e9],
  ])('%i of them, around %d, sort as numbers do, those without a value apart', (count, middle) => {
    const column = numbers(count, (uniform, normal) =>
      uniform < 0.1 ? Number.NaN : uniform < 0.2 ? -Infinity : middle + normal,
    );
    const weights = numbers(count, (uniform) => (uniform < 0.3 ? 0 : uniform));
    // NaN has to go first, as it has no place in an order. Two equal infinities subtract to NaN,
    // which `sort` takes for 0, so they stay side by side.
    const kept = [...column].filter((value) => !Number.isNaN(value)).sort((a, b) => a - b);
    expect([...sortDraws(column).values]).toEqual(kept);
    const weighed = sortDraws(column, weights);
    expect([...weighed.values]).toEqual(
      [...column].filter((value, i) => !Number.isNaN(value) && weights[i] > 0).sort((a, b) => a - b),
    );
    const lost = weights.reduce((sum, weight, i) => sum + (Number.isNaN(column[i]) ? weight : 0), 0);
    expect(weighed.missing).toBeCloseTo(lost / weights.reduce((a, b) => a + b), 12);
  });

  test('weights count as that many equal draws would', () => {
    const values = numbers(400, (_, normal) => Math.round(10 * normal) / 10);
    // From 0 to 3 copies; a draw with 0 must vanish from the weighed law just as it is absent from
    // `repeated`.
    const copies = numbers(400, (uniform) => Math.floor(uniform * 4));
    const repeated = Float64Array.from([...values].flatMap((value, i) => new Array(copies[i]).fill(value)));
    for (const whole of [true, false]) {
      const weighed = drawsDistribution(sortDraws(values, copies), whole);
      const counted = drawsDistribution(sortDraws(repeated), whole);
      expect(weighed.mean).toBeCloseTo(counted.mean, 12);
      expect(weighed.variance).toBeCloseTo(counted.variance, 12);
      expect(weighed.cdf(0.5)).toBeCloseTo(counted.cdf(0.5), 12);
      expect(weighed.tailMean(0.9)).toBeCloseTo(counted.tailMean(0.9), 9);
      for (const share of [0.01, 0.3, 0.9]) {
        // Whole numbers are read as they stand, so both laws agree. With straight lines between,
        // three copies have three middles and one draw of weight 3 has one, so readings may differ
        // by about one step of the 0.1 grid.
        expect(Math.abs(weighed.quantile(share) - counted.quantile(share))).toBeLessThan(
          whole ? 1e-12 : 0.11,
        );
      }
    }
    const index = new Int32Array(400);
    fillByWeight(index, copies, 0.5);
    const even = index.reduce((sum, i) => sum + values[i], 0) / 400;
    expect(even).toBeCloseTo(drawsDistribution(sortDraws(repeated)).mean, 1);
  });
});

describe('sampled results', () => {
  const told = (column: Float64Array, whole = false) =>
    drawnValues(sortDraws(column), { whole, effective: column.length }).resultValues;

  test.each([
    ['continuous', numbers(3000, (_, normal) => normal)],
    ['a lump at 0', numbers(3000, (_, normal) => Math.max(0, normal))],
    ['one far away', numbers(3000, (uniform) => (uniform > 0.9995 ? 1e9 : uniform))],
    ['sometimes never', numbers(3000, (uniform) => (uniform > 0.7 ? Infinity : uniform))],
    ['too large for a number', numbers(3000, (uniform) => Math.exp(800 * uniform))],
    ['nearly constant', numbers(3000, (uniform, normal) => (uniform > 0.998 ? normal : 5))],
  ])('ranges of %s follow one another and hold every draw', (_, column) => {
    const values = told(column);
    let last = -Infinity;
    for (const { label } of values) {
      // A single value has no second part, so its upper end is its lower one. The minus sign of a
      // negative number has no spaces around it and isn't split off.
      const [lower, upper = lower] = label.split(' - ').map(Number);
      expect(lower).toBeGreaterThanOrEqual(last);
      last = upper;
    }
    expect(values.reduce((sum, { value }) => sum + value, 0)).toBeCloseTo(1, 9);
    expect(values.length).toBeLessThan(70);
    expect(new Set(values.map(({ label }) => label)).size).toBe(values.length);
  });

  // Nearly all of these numbers differ, so the most frequent one has far fewer than
  // `LEAST_AT_MODE` draws. The mode then comes from the narrowest tenth, and 6000 is 0.6 of the
  // standard deviation.
  test.each([1000, 5000])('whole numbers of which chance decides %i draws keep their shape', (count) => {
    const column = numbers(count, (_, normal) => Math.round(10_000 * normal));
    const sorted = sortDraws(column);
    expect(Math.abs(drawsDistribution(sorted, true).mode)).toBeLessThan(6000);
    const values = told(column, true);
    expect(values.reduce((sum, { value }) => sum + value, 0)).toBeCloseTo(1, 9);
    const isOne = binsPeakCount(marginalBins(values, true)!) === 1;
    expect(isOne).toBe(true);
    // Here the value 2 does stand out: about 300 of 1000 draws have it, while the narrowest tenth
    // has width 0, so 100 are expected and 100 + 4 * 10 = 140 must be passed.
    const few = numbers(count, (uniform) =>
      uniform < 0.3 ? 2 : uniform < 0.5 ? 3 : Math.round(uniform * 50),
    );
    expect(drawsDistribution(sortDraws(few), true).mode).toBe(2);
  });

  test('counts of few values can be rebuilt, also from weights', () => {
    const column = numbers(1000, (uniform) => Math.floor(3 * uniform));
    const weights = numbers(1000, (uniform) => uniform);
    // The weights grow with the values, so the shares lie near 1/9, 3/9 and 5/9. Times 1000 they
    // must still come out as whole counts.
    const { resultValues } = drawnValues(sortDraws(column, weights), { whole: true, effective: 700 });
    expect(resultValues.map(({ label }) => label)).toEqual(['0', '1', '2']);
    for (const { value } of resultValues) expect((value * 1000) % 1).toBeCloseTo(0, 9);
  });
});

test.each([
  ['no draw has a value', [], { percentileSamplingErrors: {} }],
  ['a single draw has one', [5], { particleRelativeError: 1, percentileSamplingErrors: {} }],
])('errors where %s', (_, values, errors) => {
  // Places beyond the end of `values` become NaN: for `[5]`, one draw has a value and 999 have
  // none.
  const column = Float64Array.from({ length: 1000 }, (__, i) => values[i] ?? Number.NaN);
  const draws = { count: column.length, replicates: 4, columns: [column] };
  const ordered = sortedRuns(draws, column);
  const law = drawsDistribution(ordered.all);
  expect(drawnErrors(draws, ordered, law, { whole: false })).toEqual(errors);
  // Without draws this is still 0 and not 0 / 0, because `shareOfPlaces` returns early for an
  // empty stretch.
  expect(law.cdf(0)).toBe(0);
});

test('whole numbers in ranges have the moments of whole numbers', () => {
  const dice = rangesDistribution({ lower: [1, 4], upper: [3, 6], shares: [0.5, 0.5], whole: true });
  expect([dice.mean, dice.variance]).toEqual([3.5, expect.closeTo(35 / 12, 12)]);
  // `map` hands over the functions detached and with an index as second argument, so they may rely
  // on neither `this` nor a further parameter. At 0.5 the least number that reaches the share is
  // 3; just above, it is 4.
  expect([0.1, 0.5, 0.51, 1].map(dice.quantile)).toEqual([1, 3, 4, 6]);
  expect([0, 1, 4.5, 6].map(dice.cdf)).toEqual([0, expect.closeTo(1 / 6), expect.closeTo(2 / 3), 1]);
});
