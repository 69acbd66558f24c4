import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import type { ResultValue } from '../../../common/document/resultTypes';
import { marginalBins } from '../../../common/results/marginalBins';
import { overlaidCases } from '../../canvas/cards/CaseOverlayChart';
import { paletteColor } from '../../kit/charts/seriesPalette';
import {
  binsInDomain,
  distributionOutline,
  mergeFlatPeaks,
  normalCurve,
  shapeOverlay,
} from './distributionOutline';
import { FramedMarginalChart, MarginalChart } from './MarginalChart';
import { legendPlace } from './marginalChartLegend';
import { type ChartFrame, type MarginalChartProps, marginalChartScales } from './marginalChartScales';
import { densityTicks, valueTicks } from './marginalChartTicks';

const states = (...pairs: [string, number][]): ResultValue[] =>
  pairs.map(([label, value]) => ({ label, value }));

function chartOf(values: ResultValue[], changes: Partial<MarginalChartProps> = {}): MarginalChartProps {
  const { bins, vmin, vmax, maxMass, maxDensity } = marginalBins(values, changes.integer)!;
  const look = { mode: 'line', orientation: 'vertical', color: '#3A60C4', width: 400, height: 300 } as const;
  return { bins, vmin, vmax, maxMass, maxDensity, ...look, ...changes };
}

const hump = states(['0 - 1', 0.1], ['1 - 2', 0.3], ['2 - 3', 0.3], ['3 - 4', 0.2], ['4 - 5', 0.1]);
const ticks = (chart: MarginalChartProps, frame?: ChartFrame) =>
  valueTicks(chart, marginalChartScales(chart, frame && { frame }), frame).map(({ label }) => label);
const countWords = (count: number) =>
  states(...Array.from({ length: count }, (_, i): [string, number] => [String(i), 1 / count]));

test('up to ten whole numbers are drawn as single values, more as an outline', () => {
  const few = renderToStaticMarkup(
    <MarginalChart {...chartOf(countWords(10), { integer: true, hover: true })} />,
  );
  expect(few.match(/<circle/g)).toHaveLength(10);
  expect(few).not.toContain('<path');
  expect(few).not.toContain('crosshair');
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
  const rareCounts = renderToStaticMarkup(<MarginalChart {...chartOf(rare, { integer: true })} />);
  expect(rareCounts).not.toContain('<path');
  expect(rareCounts).toContain('67%');
});

test('the value axis leaves room, but never beyond a hard bound', () => {
  const withPoint = states(['0', 0.4], ['0 - 5', 0.4], ['5 - 10', 0.2]);
  const domain = (chart: MarginalChartProps, framed?: { frame?: ChartFrame }) => {
    const { domainLo, domainHi } = marginalChartScales(chart, framed);
    return [domainLo, domainHi];
  };
  expect(domain(chartOf(states(['3', 1])))).toEqual([1.5, 4.5]);
  expect(domain(chartOf(states(['0', 1])))).toEqual([-1, 1]);
  expect(domain(chartOf(withPoint, { axisMin: 0 }))[0]).toBeCloseTo(-0.4);
  expect(domain(chartOf(withPoint, { axisMin: 0 }), {})[0]).toBe(0);
  expect(domain(chartOf(hump, { axisMin: 0, axisMax: 5 }))).toEqual([0, 5]);
  expect(domain(chartOf(hump), { frame: { lo: -2, hi: 9 } })).toEqual([-2, 9]);
});

test('the labels of the axes', () => {
  expect(ticks(chartOf(states(['3', 1])))).toEqual(['3']);
  expect(ticks(chartOf(hump, { compact: true, width: 166, height: 84 }))).toEqual(['0', '2.5', '5']);
  const card = { integer: true, compact: true, width: 166, height: 84 };
  expect(ticks(chartOf(countWords(41), card))).toEqual(['0', '20', '40']);
  expect(ticks(chartOf(countWords(46), card))).toEqual(['0', '22', '45']);
  const skewed = states(['1 - 100', 0.7], ['100 - 10000', 0.3]);
  expect(ticks(chartOf(skewed, { logX: true }))).toEqual(['1e0', '1e1', '1e2', '1e3', '1e4']);
  // A range that reaches 0 has no logarithm.
  expect(ticks(chartOf(hump, { logX: true }))[0]).toBe('0');
  expect(ticks(chartOf(hump), { lo: 1, hi: 1000, log: true })).toEqual(['1e0', '1e1', '1e2', '1e3']);
  // Seven would leave holes in a chart of the inspector's width.
  const wide = states(['0 - 20', 0.5], ['20 - 40', 0.5]);
  expect(ticks(chartOf(wide, { width: 290 }))).toEqual(['0', '8', '16', '24', '32', '40']);
  const noisy = states(['1e-12 - 5', 0.5], ['5 - 10', 0.5]);
  expect(ticks(chartOf(noisy))[0]).toBe('0');

  const tail = chartOf(states(['0 - 0.4', 0.8], ['0.4 - 1', 6e-13]), { logY: true });
  const decades = densityTicks(marginalChartScales(tail)).map(({ label }) => label);
  expect([decades.length, decades[0], decades.at(-1)]).toEqual([9, '1e-8', '1e0']);
});

test('names of many cases keep to the free side', () => {
  const { bins } = chartOf(hump);
  const series = [{ key: 'b', label: 'A case with a very long name to it', color: '#B06A00', bins }];
  const chart = chartOf(hump, { series, focusLabel: 'a' });
  const scales = marginalChartScales(chart);
  const legend = legendPlace(scales, chart)!;
  expect(legend.entries.map(({ label }) => label)).toEqual(['a', 'A case with a very long nam…']);
  expect(legendPlace(marginalChartScales(chartOf(hump)), chart)).toBeNull();
  const rightHeavy = states(['0 - 1', 1e-9], ['1 - 2', 1e-9], ['2 - 3', 1e-9], ['3 - 4', 1e-9], ['4 - 5', 1]);
  const heavy = chartOf(rightHeavy, {
    series: [{ ...series[0], label: 'b', bins: chartOf(rightHeavy).bins }],
    focusLabel: 'a',
  });
  const left = legendPlace(marginalChartScales(heavy), heavy)!;
  expect(left.x).toBe(marginalChartScales(heavy).left + 12);

  // Colours come again after eight, and so many names would lie on the curves.
  const many = Array.from({ length: 9 }, (_, i) => ({
    ...series[0],
    label: `b${i}`,
    key: `b${i}`,
    color: paletteColor(i),
  }));
  const crowded = chartOf(hump, { series: many, focusLabel: 'a', width: 290 });
  const above = legendPlace(marginalChartScales(crowded), crowded)!;
  expect([above.above, above.columns > 1, above.more]).toEqual([true, true, undefined]);
  const looks = above.entries.map(({ color, dash }) => `${color} ${dash}`);
  expect(new Set(looks).size).toBe(looks.length);
});

const outlineOf = (values: ResultValue[], changes: Partial<MarginalChartProps> = {}, framed = false) => {
  const scales = marginalChartScales(chartOf(values, changes), framed ? {} : undefined);
  return distributionOutline(scales.distributions[0], scales)!;
};
const topOf = (curve: readonly (readonly [number, number])[]) => Math.max(...curve.map(([, y]) => y));

test('recognised laws are drawn as what they are', () => {
  const { bins } = chartOf(states(['0 - 2', 0.4], ['2 - 4', 0.4], ['9', 0.2]));
  expect(shapeOverlay({ kind: 'triangle', a: 0, m: 1, b: 4 }, bins).tent!.apex).toBeCloseTo(0.4);
  expect(shapeOverlay({ kind: 'uniform', lo: 0, hi: 4 }, bins).rect!.level).toBeCloseTo(0.2);
  const bell = shapeOverlay({ kind: 'normal', mean: 2, sd: 0.3 }, bins).gaussian!;
  expect(topOf(bell)).toBeCloseTo(0.8 / (0.3 * Math.sqrt(2 * Math.PI)), 1);
  expect(normalCurve({ mean: 0, sd: 1 }, -1, 1)).toHaveLength(73);
  expect(normalCurve({ mean: 0, sd: 0 }, -1, 1)).toBeUndefined();
});

test('an exact plateau is flat; with sampling errors it is smoothed', () => {
  const even = states(['0 - 1', 0.25], ['1 - 2', 0.25], ['2 - 3', 0.25], ['3 - 4', 0.25]);
  expect(outlineOf(even)).toEqual([
    [0, 0],
    [0, 0.25],
    [4, 0.25],
    [4, 0],
  ]);
  expect(outlineOf(even, { summaryStatistics: { particleSamplingError: 0.1 } }).length).toBeGreaterThan(4);
});

test('a peak that is narrow among the values shows whole on a logarithmic axis', () => {
  const smoothCurve = Array.from({ length: 61 }, (_, i): [number, number] => {
    const x = 10 ** (i / 10);
    return [x, Math.exp(-((Math.log10(x) - 2) ** 2))];
  });
  const values = states(['1 - 500000', 0.99], ['500000 - 1000000', 0.01]);
  const top = (logX: boolean) => marginalChartScales(chartOf(values, { smoothCurve, logX })).densityTop;
  expect(top(true)).toBe(1);
  expect(top(false)).toBeLessThan(0.1);
});

test('a plateau with a soft end is no hill', () => {
  const area = outlineOf(
    states(
      ['0 - 1', 0.22],
      ['1 - 2', 0.22],
      ['2 - 3', 0.22],
      ['3 - 4', 0.22],
      ['4 - 5', 0.09],
      ['5 - 6', 0.03],
    ),
  );
  const near = (at: number) => area.reduce((a, b) => (Math.abs(b[0] - at) < Math.abs(a[0] - at) ? b : a))[1];
  expect([near(0.5), near(2), near(3.5)]).toEqual([0.22, 0.22, 0.22]);
});

test('a heavy single bin stays, a light one is cut down', () => {
  const around = (mass: number, width: number) =>
    states(
      ['0 - 1', 0.3],
      ['1 - 2', 0.3],
      [`2 - ${2 + width}`, mass],
      [`${2 + width} - 4`, 0.3],
      ['4 - 5', 0.1],
    );
  expect(topOf(outlineOf(around(0.3, 0.1)))).toBeCloseTo(3);
  expect(topOf(outlineOf(around(0.03, 0.01)))).toBeLessThan(0.4);
  expect(
    mergeFlatPeaks([
      [0, 1],
      [1, 0.95],
      [2, 0.5],
    ]),
  ).toEqual([
    [0.5, 1],
    [2, 0.5],
  ]);
});

test('the line lies at 0 where a result has no bins', () => {
  const apart = states(['0 - 1', 0.2], ['1 - 2', 0.3], ['50 - 51', 0.3], ['51 - 52', 0.2]);
  const area = outlineOf(apart);
  expect(area).toContainEqual([2, 0]);
  expect(area).toContainEqual([50, 0]);
});

test('a count that is mostly 0 shows its zeros', () => {
  const counts = states(['0 - 0', 0.52], ['1 - 1', 0.3], ['2 - 4', 0.16], ['5 - Infinity', 0.02]);
  const area = outlineOf(counts, { integer: true, axisMin: 0 }, true);
  expect(topOf(area)).toBeCloseTo(0.52);
  expect(area.find(([, y]) => y > 0.519)![0]).toBe(0);
});

test('a density that is positive at a hard bound ends there as an open line', () => {
  const smoothCurve: [number, number][] = [
    [0, 0.5],
    [1, 0.3],
    [3, 0.1],
    [5, 0],
  ];
  expect(outlineOf(hump, { smoothCurve, axisMin: 0 }, true)[0]).toEqual([0, 0.5]);
  expect(outlineOf(hump, { smoothCurve, axisMin: 0 })[0]).toEqual([0, 0]);
  const log = chartOf(hump, {
    smoothCurve: [
      [0, 1],
      [10, 0.02],
      [20, 0],
    ],
  });
  const frame = { lo: 1, hi: 20, log: true };
  expect(marginalChartScales(log, { frame }).distributions[0].curve).toEqual([
    [0, 0],
    [10, 0.2],
    [20, 0],
  ]);
});

test('nothing is drawn of what is not there', () => {
  const empty = states(['0 - 1', 0], ['1 - 2', 0], ['3', 1]);
  const scales = marginalChartScales(chartOf(empty));
  expect(binsInDomain(scales.distributions[0].bins, scales)).toEqual([]);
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
  const cases = [
    { id: 'a', color: '#1', observed: null, ...results },
    { id: 'b', color: '#2', observed: 8, ...results },
    { id: 'c', color: '#3', observed: '≥5', ...results },
    { id: 'd', color: '#4', observed: null, rawMarginals: null, failed: true },
  ];
  const all = { cases, continuous: true, integer: false, width: 166 };
  const { chart, missing } = overlaidCases(all);
  expect(chart).toMatchObject({ vmin: 0, vmax: 8, observed: [{ color: '#2', value: 8 }], focusLabel: 'a' });
  expect(chart!.series!.map(({ key }) => key)).toEqual(['c']);
  expect(missing.map(({ id }) => id)).toEqual(['d']);
  expect(overlaidCases({ ...all, cases: cases.slice(3) }).chart).toBeUndefined();
});
