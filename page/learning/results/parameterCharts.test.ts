/*
 * Checks how a chart's axis is chosen: first around one interval, then cut to the possible values,
 * then shared between groups. The last test covers the sentence on probability piled up at a
 * bound. All inputs are plain figures, so no model is needed.
 */
import { expect, test } from 'vitest';
import { describeBoundaryMass } from './boundaryMass';
import { chartRangeFor, commonFrames, supportedChartRange } from './parameterChartRange';

// In the third case hi / centre is exactly 50, which is not beyond the limit, so the axis stays
// plain. In the fourth the room is 1000 ** 0.1, about 1.995, on both sides. In the last, the
// 99.5th percentile of 40 is held to hi + span = 30; the 0.5% above is too little to mention
// beside the 2% below.
test.each([
  ['an interval with room at its ends', { lo: 2, hi: 4 }, [1.8, 4.2, '']],
  ['no values below 0 beside an interval above it', { lo: 0, hi: 1, pct: [[0.5, -0.3]] }, [0, 1.1, '']],
  ['50 times the centre on a plain axis', { lo: 0.001, hi: 0.5, median: 0.01 }, [0, 0.5499, '']],
  ['more than that on a logarithmic one', { lo: 0.001, hi: 1, median: 0.01 }, [0.000501, 1.995, 'log scale']],
  [
    'a cut tail, with what it holds',
    {
      lo: 10,
      hi: 20,
      pct: [
        [2, 4],
        [99.5, 40],
      ],
    },
    [9, 30, 'truncated: more than 2% lies below 9'],
  ],
] as const)('a chart shows %s', (_, figure, [lo, hi, note]) => {
  const frame = chartRangeFor(figure as Parameters<typeof chartRangeFor>[0]);
  expect(frame).toMatchObject({ log: note === 'log scale', note });
  // Ratios make the tolerance relative: compared directly to three decimals, 0.000501 would pass
  // as 0. An expected 0 is divided by 1 instead.
  expect([frame.lo / (lo || 1), frame.hi / hi]).toEqual([
    expect.closeTo(lo ? 1 : 0, 3),
    expect.closeTo(1, 3),
  ]);
});

test('a chart ends where values do, but a logarithmic axis does not begin at 0', () => {
  const support = { min: 0, max: 1 };
  expect(supportedChartRange({ lo: 0.9, hi: 1, support }).hi).toBe(1);
  // The lower end keeps its room, 0.001 / 1.995, although the support begins at 0.
  expect(supportedChartRange({ lo: 0.001, hi: 1, median: 0.01, support }).lo).toBeCloseTo(0.0005, 5);
});

test('groups share an axis, unless one of them would be a mere line on it', () => {
  const on = (lo: number, hi: number, log = false) => ({ frame: { lo, hi, log, note: '' } });
  const ends = (...charts: ReturnType<typeof on>[]) => commonFrames(charts).map(({ lo, hi }) => [lo, hi]);
  expect(ends(on(1, 3), on(2, 9))).toEqual([
    [1, 9],
    [1, 9],
  ]);
  // The common axis would be 899 wide, and a fiftieth of that is about 18. The first group takes
  // only 2, so both keep their own axes.
  expect(ends(on(1, 3), on(100, 900))).toEqual([
    [1, 3],
    [100, 900],
  ]);
  // One logarithmic frame makes the common axis logarithmic, and widths are then compared as
  // logarithms: ln 3 is well over a fiftieth of ln 1000.
  expect(commonFrames([on(1, 3), on(0.1, 100, true)])).toMatchObject([{ log: true }, { lo: 0.1, hi: 100 }]);
});

test('probability is told when it is piled up at an end, not when it only reaches there', () => {
  const bounds = { min: 0, max: 100 };
  const normal = { family: 'Normal', params: [50, 25], weight: 0.97 };
  const atom = { family: 'Atom', params: [0], weight: 0.03 };
  const piled = { exactForm: { kind: 'mixture' as const, components: [atom, normal] } };
  expect(describeBoundaryMass(piled, bounds)?.text).toBe('3% of the probability is within 1 of 0.');
  expect(describeBoundaryMass({ percentiles: { 10: 10, 50: 50, 90: 90 } }, bounds)).toBeNull();
});
