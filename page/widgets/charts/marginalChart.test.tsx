/*
 * Tests the marginal chart from its data to its markup: which range the axis takes, what becomes a
 * bar, an outline or a pin, and where labels and legend go. Most tests build chart props from told
 * result values or from a law's picture, and look at the scales computed from them without
 * rendering. Where only the final elements can tell, the chart is rendered to static markup and
 * searched as text.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import type { CurvePoint, LawPicture, ResultValue } from '../../../common/document/resultTypes';
import { pictureOfForm } from '../../../common/results/formPicture';
import { marginalBins } from '../../../common/results/marginalBins';
import { resultPicture } from '../../../common/results/resultPicture';
import { overlaidCases } from '../../canvas/cards/CaseOverlayChart';
import { paletteColor } from '../../kit/charts/seriesPalette';
import { FramedMarginalChart, MarginalChart } from './MarginalChart';
import { legendPlace } from './marginalChartLegend';
import { type ChartFrame, type MarginalChartProps, marginalChartScales } from './marginalChartScales';
import { densityTicks, valueTicks } from './marginalChartTicks';

/**
 * Result values in the form the engine tells them: a label such as "0 - 1" is a range, "3" a
 * single value.
 */
const states = (...pairs: [string, number][]): ResultValue[] =>
  pairs.map(([label, value]) => ({ label, value }));
const LOOK = { mode: 'line', orientation: 'vertical', color: '#3A60C4', width: 400, height: 300 } as const;

/**
 * Picture and bins both come from the same values here, and both need to know whether these are
 * whole numbers. The changes are spread last, so a test can replace the picture and keep the bins.
 */
function chartOf(values: ResultValue[], changes: Partial<MarginalChartProps> = {}): MarginalChartProps {
  const picture = resultPicture({ resultValues: values }, !!changes.integer)!;
  return { picture, bins: marginalBins(values, changes.integer)!.bins, ...LOOK, ...changes };
}

/**
 * A chart with a picture but no bins, so that what is drawn can come from the law alone.
 */
const chartOfLaw = (picture: LawPicture, changes: Partial<MarginalChartProps> = {}): MarginalChartProps => ({
  ...{ picture, bins: [] },
  ...LOOK,
  ...changes,
});

/** Components of a mixture as their picture. */
const lawOf = (...parts: [family: string, params: number[], weight: number][]) =>
  pictureOfForm(
    { kind: 'mixture', components: parts.map(([family, params, weight]) => ({ family, params, weight })) },
    false,
  )!;

/**
 * Five bins of width 1 that sum to 1, so each share is also a density.
 */
const hump = states(['0 - 1', 0.1], ['1 - 2', 0.3], ['2 - 3', 0.3], ['3 - 4', 0.2], ['4 - 5', 0.1]);
const ticks = (chart: MarginalChartProps, frame?: ChartFrame) =>
  valueTicks(chart, marginalChartScales({ ...chart, frame })).map(({ label }) => label);
const countWords = (count: number) =>
  states(...Array.from({ length: count }, (_, i): [string, number] => [String(i), 1 / count]));

test('labels of the value axis stand whole at their values', () => {
  const small = chartOfLaw(lawOf(['Normal', [0.0005, 1e-8], 1]), {
    compact: true,
    orientation: 'horizontal',
  });
  const scales = marginalChartScales(small);
  const widest = Math.max(...valueTicks(small, scales).map(({ label }) => label.length));
  // In a sideways chart the labels of the values stand to the left of the plot, so the margin has
  // to hold the widest one, at more than 6 pixels per character.
  expect(scales.left).toBeGreaterThan(6 * widest);
  const anchors = (mean: number) => {
    const chart = chartOfLaw(lawOf(['LogNormal', [mean, 0.25], 1]), { logX: true });
    return valueTicks(chart, marginalChartScales(chart)).map(({ label, anchor }) => `${label} ${anchor}`);
  };
  // The natural logarithm of 10 is about 2.3. With a log mean of 2 that lies well inside the axis,
  // and the label is centred; with 1.5 it is close to the upper end, where a centred label would
  // stick out.
  expect(anchors(2)).toEqual(['1e1 middle']);
  // At its end none stands out.
  expect(anchors(1.5)).toEqual(['1e1 end']);
});

test('up to ten whole numbers are drawn as single values, more as an outline', () => {
  // One circle for each number and no path. The crosshair stays away although hover is on, since
  // the pins have tooltips of their own.
  const few = renderToStaticMarkup(
    <MarginalChart {...chartOf(countWords(10), { integer: true, hover: true })} />,
  );
  expect(few.match(/<circle/g)).toHaveLength(10);
  expect(few).not.toContain('<path');
  expect(few).not.toContain('crosshair');
  // One number more turns the pins into an outline, and hover now brings the crosshair.
  const many = renderToStaticMarkup(
    <MarginalChart {...chartOf(countWords(11), { integer: true, hover: true })} />,
  );
  expect(many).toContain('<path');
  expect(many).not.toContain('<circle');
  expect(many).toContain('crosshair');
  // What is as good as impossible does not count.
  const rare = states(
    ['0', 0.67],
    ['1', 0.3295],
    ...countWords(12)
      .slice(2)
      .map(({ label }): [string, number] => [label, 5e-5]),
  );
  // Ten of the twelve numbers hold 0.00005 each, 0.0005 together, so they do not push the chart
  // over the limit. The 67% is written because that pin holds more than half.
  const rareCounts = renderToStaticMarkup(<MarginalChart {...chartOf(rare, { integer: true })} />);
  expect(rareCounts).not.toContain('<path');
  expect(rareCounts).toContain('67%');
});

/**
 * A hump near 5 with most of the mass, and a wide one around 5000 with 0.08. An axis that shows
 * the second leaves the first no visible width.
 */
const LOSS: [string, number[], number][] = [
  ['Normal', [5, 1], 0.92],
  ['Normal', [5000, 1e6], 0.08],
];

test('the axis shows all that matters, and says what it leaves out', () => {
  const seen = (picture: LawPicture, changes: Partial<MarginalChartProps> = {}) =>
    marginalChartScales(chartOfLaw(picture, changes));
  const rare = lawOf(['Normal', [5, 1], 0.985], ['Normal', [5000, 1e6], 0.015]);
  // With 0.015 in the far hump the axis stays with the near one, and the second entry of leftOut
  // tells how much lies beyond the upper end.
  expect(seen(rare).range[1]).toBeLessThan(20);
  expect(seen(rare).leftOut[1]).toBeCloseTo(0.015, 3);
  // The share left out is about 1.5%, which can round either way, so the pattern takes both 1% and
  // 2%.
  expect(renderToStaticMarkup(<MarginalChart {...chartOfLaw(rare)} />)).toMatch(/[12]% ▸/);
  // Not so rare, or looked for: a mark, a typed range, a scale on which it shows.
  expect(seen(lawOf(...LOSS)).range[1]).toBeGreaterThan(7000);
  // A mark beyond the values stretches the axis just as far as the mark, while a typed range is
  // taken as it is.
  expect(seen(rare, { overlay: { mean: 80 } }).range[1]).toBe(80);
  expect(seen(rare, { range: [0, 9000] }).range).toEqual([0, 9000]);
  expect(seen(rare, { logY: true }).range[1]).toBeGreaterThan(7000);
  // The ends of what is possible, where they are near.
  expect(seen(lawOf(['Uniform', [0.1, 9.9], 1]), { axisMin: 0, axisMax: 20 }).range).toEqual([0, 9.9]);
  // A single certain value spans no range, and the scales report that.
  expect(seen({ points: [[3, 1]], curve: [] }).degenerate).toBe(true);
});

test('a hump without a shape is a pin with its share, on any axis', () => {
  // The masses of the pins, one list for each distribution, rounded to two digits so that they can
  // be compared exactly.
  const pinsOf = (chart: MarginalChartProps & { frame?: ChartFrame }) =>
    marginalChartScales(chart).distributions.map(({ pins }) =>
      pins.map(({ mass }) => Number(mass.toFixed(2))),
    );
  const loss = chartOfLaw(lawOf(...LOSS));
  // Only the narrow hump becomes a pin, with all of its 0.92; the wide one has a shape to show and
  // stays a curve. A given frame of 0 to 9000 leads to the same, but on a range of 0 to 20 the
  // near hump has room for its shape and the pin goes.
  expect(pinsOf(loss)).toEqual([[0.92]]);
  expect(pinsOf({ ...loss, frame: { lo: 0, hi: 9000 } })).toEqual([[0.92]]);
  expect(pinsOf({ ...loss, range: [0, 20] })).toEqual([[]]);
  const [near, far] = [lawOf(['Normal', [0, 1], 1]), lawOf(['Normal', [1000, 1], 1])];
  const series = [{ key: 'b', label: 'b', color: '#2', picture: far, bins: [] }];
  // On the axis that both cases share, from about 0 to 1000, each bell is too narrow for a shape,
  // so each is one pin with mass 1.
  expect(pinsOf(chartOfLaw(near, { series }))).toEqual([[1], [1]]);
  // A slope that goes on is none.
  for (const law of [
    lawOf(['Cauchy', [0, 1], 1]),
    lawOf(['Pareto', [1, 1.5], 1]),
    lawOf(['Weibull', [0.5, 100], 1]),
  ])
    expect(pinsOf(chartOfLaw(law))).toEqual([[]]);
});

test('equal chances of a count are equally high in all cases', () => {
  const counts = (mean: number): LawPicture =>
    pictureOfForm({ kind: 'mixture', components: [{ family: 'Poisson', params: [mean], weight: 1 }] }, true)!;
  // An observed count of 4 as a picture: one point with all the mass, and a step of 1 between
  // possible values.
  const observed: LawPicture = { points: [], curve: [[4, 1]], step: 1 };
  const series = [counts(8), observed].map((picture, i) => ({
    key: `${i}`,
    label: `${i}`,
    color: '#2',
    picture,
    bins: [],
  }));
  const { distributions, densityLength, massLength } = marginalChartScales(
    chartOfLaw(counts(1), { series, integer: true }),
  );
  // Whole numbers are 1 apart, so a probability and a density are the same figure and must get the
  // same length. Otherwise a pin and an outline of equal chance would differ in height.
  expect(massLength(0.2)).toBe(densityLength(0.2));
  // A Poisson law with mean 1 gives 0 a chance of exp(-1), about 0.368. The line needs a vertex
  // exactly at 0 for this to be found.
  expect(distributions[0].line.find(([x]) => x === 0)![1]).toBeCloseTo(0.368, 2);
});

test('the labels of the axes', () => {
  expect(ticks(chartOf(states(['3', 1])))).toEqual(['3']);
  // A card has room for three labels: both ends and the middle, which need not be a whole number
  // here.
  expect(ticks(chartOf(hump, { compact: true, width: 166, height: 84 }))).toEqual(['0', '2.5', '5']);
  const card = { integer: true, compact: true, width: 166, height: 84 };
  expect(ticks(chartOf(countWords(41), card))).toEqual(['0', '20', '40']);
  // The middle of 0 to 45 is 22.5, which is no count, so the label goes to 22.
  expect(ticks(chartOf(countWords(46), card))).toEqual(['0', '22', '45']);
  const wideLaw = chartOfLaw(lawOf(['LogNormal', [4, 1], 1]), { logX: true });
  expect(ticks(wideLaw)).toEqual(['1e1', '1e2', '1e3']);
  // A range that reaches 0 has no logarithm.
  expect(ticks(chartOfLaw(lawOf(['Normal', [0, 1], 1]), { logX: true }))[0]).toMatch(/^-/);
  // The frame overrules the chart: its ends and its logarithmic scale count, although the values
  // only go from 0 to 5.
  expect(ticks(chartOf(hump), { lo: 1, hi: 1000, log: true })).toEqual(['1e0', '1e1', '1e2', '1e3']);
  // Seven would leave holes in a chart of the inspector's width.
  const wide = states(['0 - 20', 0.5], ['20 - 40', 0.5]);
  expect(ticks(chartOf(wide, { width: 290 }))).toEqual(['0', '8', '16', '24', '32', '40']);
  // Counts too have their labels at even distances, however little room there is.
  const counted = ticks(chartOf(countWords(1084), { integer: true, width: 300 })).map(Number);
  const distances = counted.slice(1).map((value, i) => value - counted[i]);
  // Even steps rounded to whole numbers can differ by 1, and more than that would look uneven.
  expect([counted.length > 2, Math.max(...distances) - Math.min(...distances) <= 1]).toEqual([true, true]);
  // Far from 0, a label is as exact as its place.
  const far = ticks(chartOfLaw(lawOf(['Normal', [1e6, 1], 1]))).map(Number);
  // With fewer than seven digits these labels would all read as one million. The outer ones have
  // to differ from it by more than 2.
  expect([far.length > 2, far[0] < 999_998, far.at(-1)! > 1_000_002]).toEqual([true, true, true]);

  const tail = chartOfLaw(
    {
      points: [],
      curve: [
        [0, 2],
        [0.4, 2],
        [0.4, 2e-5],
        [1, 2e-5],
      ],
    },
    { logY: true },
  );
  // The density falls from 2 to 0.00002, so the decades run from 1e-5, just below the lowest, to
  // 1e0, the last one under the top: six labels.
  const decades = densityTicks(marginalChartScales(tail)).map(({ label }) => label);
  expect([decades.length, decades[0], decades.at(-1)]).toEqual([6, '1e-5', '1e0']);
});

test('a histogram ends at the border of a bar, and shows pins beside its bars', () => {
  const values = states(['0', 0.3], ['2 - 4', 0.3], ['4 - 6', 0.3], ['6 - 30', 0.1]);
  const scales = marginalChartScales(chartOf(values, { mode: 'histogram' }));
  // The last bar ends at 30 and the axis with it, though that bar holds only a tenth. The single
  // value 0 stays a pin beside the three bars.
  expect(scales.range).toEqual([0, 30]);
  expect(scales.distributions[0].bars).toHaveLength(3);
  expect(scales.distributions[0].pins).toEqual([{ x: 0, mass: 0.3 }]);
  // Bars too narrow to be seen.
  const loss = states(['3 - 5', 0.46], ['5 - 7', 0.46], ['4000 - 5000', 0.04], ['5000 - 6000', 0.04]);
  const picture = lawOf(['Uniform', [3, 7], 0.92], ['Uniform', [4000, 6000], 0.08]);
  // On an axis up to 6000 the bars from 3 to 5 and from 5 to 7 have no visible width. They become
  // one pin with 0.46 + 0.46 = 0.92, and the two far bars stay.
  const [drawn] = marginalChartScales(chartOf(loss, { mode: 'histogram', picture })).distributions;
  expect([drawn.bars.length, drawn.pins.length]).toEqual([2, 1]);
  expect(drawn.pins[0].mass).toBeCloseTo(0.92, 2);
  // A wide bar with next to nothing in it would be the highest one where all else is pins.
  const apart = states(['-3 - 3', 0.7], ['3 - 500', 0.0001], ['500 - 997', 0.0001], ['997 - 1003', 0.2998]);
  const humps = lawOf(['Normal', [0, 1], 0.7], ['Normal', [1000, 1], 0.3]);
  const [far] = marginalChartScales(chartOf(apart, { mode: 'histogram', picture: humps })).distributions;
  // Both humps are pins, and the two wide ranges between them, with 0.0001 each, are not drawn at
  // all.
  expect([far.bars.length, far.pins.length]).toEqual([0, 2]);
  // Prices, of which the frequent are told one by one and the rare in ranges.
  const prices = states(['9.8 - 9.9', 0.2], ['9.9', 0.3], ['10', 0.3], ['10 - 10.2', 0.2]);
  const tenths: LawPicture = { points: [9.8, 9.9, 10, 10.1].map((x) => [x, 0.25]), curve: [] };
  const [priced] = marginalChartScales(chartOf(prices, { mode: 'histogram', picture: tenths })).distributions;
  // The told ranges and single values overlap in kind, so the four points of the picture are drawn
  // instead, and no bars.
  expect([priced.bars.length, priced.pins.length]).toEqual([0, 4]);
});

test('the outer bars of an exact law leave out the tails that are told with them', () => {
  // The outer bars are told with all that lies beyond them: 0.1587 is the chance of a standard
  // normal value below -1, while only 0.1359 falls between -2 and -1.
  const told = states(['-2 - -1', 0.1587], ['-1 - 0', 0.3413], ['0 - 1', 0.3413], ['1 - 2', 0.1587]);
  const exactForm = {
    kind: 'mixture' as const,
    components: [{ family: 'Normal', params: [0, 1], weight: 1 }],
  };
  const picture = pictureOfForm(exactForm, false)!;
  const chart = chartOf(told, { mode: 'histogram', picture, summaryStatistics: { exactForm } });
  // The bars are 1 wide, so their densities can be compared with probabilities directly.
  const heights = marginalChartScales(chart).distributions[0].bars.map(({ density }) => density);
  expect(heights).toEqual([0.1359, 0.3413, 0.3413, 0.1359].map((height) => expect.closeTo(height, 3)));
});

test('counts told in ranges without a picture keep each number that has a chance of its own', () => {
  const told = states(['907', 0.4999], ['908 - 1912', 0.0001], ['1913', 0.4999], ['1914 - 3000', 0.0001]);
  // Each of the two numbers stands beside a range of about a thousand numbers with next to no
  // mass. The curve must keep a point at the number itself, with its height near 0.5, and not
  // spread it over the range.
  const { curve } = resultPicture({ resultValues: told }, true)!;
  for (const x of [907, 1913]) expect(curve.find(([place]) => place === x)?.[1]).toBeCloseTo(0.5, 2);
});

test('names of many cases keep to the free side', () => {
  const { picture, bins } = chartOf(hump);
  const series = [{ key: 'b', label: 'A case with a very long name to it', color: '#B06A00', picture, bins }];
  const legendOf = (chart: MarginalChartProps) => legendPlace(marginalChartScales(chart));
  const legend = legendOf(chartOf(hump, { series, focusLabel: 'a' }))!;
  // The focused case comes first in the legend. The long name is cut to 28 characters, the
  // ellipsis among them.
  expect(legend.entries.map(({ label }) => label)).toEqual(['a', 'A case with a very long nam…']);
  // A single distribution needs no legend.
  expect(legendOf(chartOf(hump))).toBeNull();
  // This law rises towards 1 and has its mass on the right, so the names go to the left edge, 12
  // pixels in.
  const rising = lawOf(['Beta', [20, 1], 1]);
  const heavy = chartOfLaw(rising, {
    series: [{ ...series[0], label: 'b', picture: rising }],
    focusLabel: 'a',
    range: [0, 1],
  });
  expect(legendOf(heavy)!.x).toBe(marginalChartScales(heavy).left + 12);

  // Colours come again after eight, and so many names would lie on the curves.
  const many = Array.from({ length: 9 }, (_, i) => ({
    ...series[0],
    label: `b${i}`,
    key: `b${i}`,
    color: paletteColor(i),
  }));
  const crowded = chartOf(hump, { series: many, focusLabel: 'a', width: 290 });
  const above = legendOf(crowded)!;
  // The names stand above the plot in several columns, and none is left out, as more would
  // otherwise tell.
  expect([above.above, above.columns > 1, above.more]).toEqual([true, true, undefined]);
  // With nine series the palette repeats, so colour alone does not tell the cases apart. Colour
  // and dash together have to be different for each entry.
  const looks = above.entries.map(({ color, dash }) => `${color} ${dash}`);
  expect(new Set(looks).size).toBe(looks.length);
});

test('a peak that is narrow among the values shows whole on a logarithmic axis', () => {
  // Points at even distances in the logarithm, from 1 to a million, with a peak of height 1 at
  // about 1.26.
  const curve = Array.from({ length: 61 }, (_, i): CurvePoint => {
    const x = 10 ** (i / 10);
    return [x, Math.exp(-((Math.log10(x) - 0.1) ** 2))];
  });
  const top = (logX: boolean) =>
    marginalChartScales(chartOfLaw({ points: [], curve }, { logX, range: [1, 1e6] })).densityTop;
  // On the logarithmic axis the peak takes a good part of the width and sets the top. On the
  // linear one it is a sliver at the left edge, and a top of 1 would flatten all the rest.
  expect(top(true)).toBeCloseTo(1, 1);
  expect(top(false)).toBeLessThan(0.1);
});

test('on a logarithmic frame areas stay probabilities', () => {
  const chart = chartOfLaw({
    points: [],
    curve: [
      [0, 0.05],
      [10, 0.05],
      [20, 0.05],
    ],
  });
  const { line } = marginalChartScales({ ...chart, frame: { lo: 1, hi: 20, log: true } }).distributions[0];
  // Per unit of the natural logarithm a density is x times as high, so 0.05 at 10 becomes 0.5.
  // Without that factor, equal areas would no longer mean equal probabilities.
  expect(line.find(([x]) => x === 10)![1]).toBeCloseTo(0.5);
});

test('nothing is drawn of what is not there', () => {
  // Both ranges are told with no mass and only the single value 3 has any, so neither a line nor a
  // bar may come of them.
  const empty = states(['0 - 1', 0], ['1 - 2', 0], ['3', 1]);
  expect(marginalChartScales(chartOf(empty)).distributions[0]).toMatchObject({ line: [], bars: [] });
  // A band with its ends reversed, a mean that is no number and a cursor at infinity. None of this
  // may reach the markup, nor the label of a cursor that has no place.
  const overlay = {
    band: [4, 1] as const,
    mean: Number.NaN,
    cursor: Number.POSITIVE_INFINITY,
    cursorLabel: 'x',
  };
  const drawn = renderToStaticMarkup(<FramedMarginalChart {...chartOf(hump, { overlay })} />);
  expect(drawn).not.toMatch(/NaN|Infinity|>x</);
});

test('cases drawn together share one scale, observed ones are marks on it', () => {
  const results = { rawMarginals: hump, failed: false };
  // One case for each way to take part: a is drawn and focused, b has an observed number, c an
  // observation that is no number, and d has failed.
  const cases = [
    { id: 'a', color: '#1', observed: null, ...results },
    { id: 'b', color: '#2', observed: 8, ...results },
    { id: 'c', color: '#3', observed: '≥5', ...results },
    { id: 'd', color: '#4', observed: null, rawMarginals: null, failed: true },
  ];
  const all = { cases, continuous: true, integer: false, width: 166 };
  const { chart, missing } = overlaidCases(all);
  expect(chart).toMatchObject({ observed: [{ color: '#2', value: 8 }], focusLabel: 'a' });
  // The values end at 5, and the observed 8 stretches the shared axis to 8.
  expect(marginalChartScales({ ...chart!, width: 166, height: 84 }).range).toEqual([0, 8]);
  // An observation such as "≥5" has no single place on the axis, so c is drawn as a distribution;
  // b is only a mark.
  expect(chart!.series!.map(({ key }) => key)).toEqual(['c']);
  expect(missing.map(({ id }) => id)).toEqual(['d']);
  // With only the failed case left there is nothing to draw, so there is no chart at all.
  expect(overlaidCases({ ...all, cases: cases.slice(3) }).chart).toBeUndefined();
});
