/*
 * Checks the path of a dynamic network's answer: bringing it into one form, reading steps and
 * inputs from it, labelling how it was calculated, exporting it and trimming it for saving. The
 * tests build small answers by hand, some cast or cut down to the fields that matter, and compare
 * exact values. One network and its time table are shared by the export and the two saving tests;
 * the input test declares its own network under the same name.
 */
import { expect, it } from 'vitest';
import type { Model, Network } from '../../../common/document/documentTypes';
import type { DbnResult } from '../../../common/document/resultTypes';
import { drawsOfRun } from '../../../common/document/valuesReadTogether';
import { lineHeight, shareBetween } from '../../../common/results/lawPicture';
import { inputValueAtStep, nodeResultAtStep, resultPercentiles } from './dbnNodeResults';
import { dropLargeDbnPathLaws, howCalculatedLabel, normaliseDbnResult } from './dbnResult';
import { dbnResultCsv } from './dbnResultCsv';
import { numberResult, percentilesToBins } from './numberResults';

it('brings an answer into one form, which then stays', () => {
  // The count of 3 steps must come from "level" alone: the helper node is dropped, the forecast is
  // moved out and the fixed node is left out of the count. The second parameter has no name and so
  // disappears.
  const answer = {
    nodes: {
      __ds_1: { mean: [1] },
      level: {
        mean: [1, 2, 3],
        exact: true,
        observed: [true, false, false],
        filtered: { mean: [1, 1, 1], sd: [0, 1, 1] },
      },
      kind: { states: ['a', 'b'], probabilities: [0.2, 0.8], fixed: true, exact: true },
      next: { forecastOf: 'level', forecastStep: 1, mean: [4], sd: [1], bands: [[1, 2, 3, 4, 5]] },
    },
    parameters: [{ name: 'rate', mean: 0.5, sd: 0.1 }, { mean: 3 }],
  } as unknown as DbnResult;
  const result = normaliseDbnResult(answer);
  // The single list of "kind" is repeated for the 3 steps, and "b" is the most probable with 0.8.
  // The mark true at the first step becomes the mean there, 1.
  expect(result).toEqual({
    nodes: {
      level: {
        mean: [1, 2, 3],
        exact: [true, true, true],
        observed: [1, null, null],
        filteredMean: [1, 1, 1],
        filteredSd: [0, 1, 1],
      },
      kind: {
        states: ['a', 'b'],
        probabilities: [
          [0.2, 0.8],
          [0.2, 0.8],
          [0.2, 0.8],
        ],
        mostProbable: ['b', 'b', 'b'],
        fixed: true,
        exact: [true, true, true],
      },
    },
    parameters: { rate: { mean: 0.5, sd: 0.1, bands: [] } },
    forecasts: { next: { forecastOf: 'level', forecastStep: 1, mean: 4, sd: 1, bands: [1, 2, 3, 4, 5] } },
  });
  // A second pass must change nothing, because an answer already in this form may be normalised
  // again.
  expect(normaliseDbnResult(result)).toEqual(result);
});

it('reads a step as an ordinary result', () => {
  const result: DbnResult = {
    nodes: {
      x: {
        mean: [3, 1000, 5],
        sd: [1, 0.0005, 1],
        bands: [[1, 2, 3, 4, 5], [], []],
        meanSe: [0.1, 0.1, 0.1],
        observed: [null, null, 5],
      },
    },
  };
  expect(nodeResultAtStep(result, 'x', 0)).toMatchObject({
    resultValues: percentilesToBins([1, 2, 3, 4, 5])!,
    summaryStatistics: { mean: 3, standardDeviation: 1, median: 3, particleSamplingError: 0.1 },
  });
  // A spread of 0.0005 around 1000, without percentiles, is expected as one value worth 1 and not
  // as a range.
  expect(nodeResultAtStep(result, 'x', 1)?.resultValues).toEqual([{ label: '1000', value: 1 }]);
  // The third step is observed as 5, so it has no calculated figures even though a mean and a
  // spread are stored.
  expect(nodeResultAtStep(result, 'x', 2)).toBeNull();
  // No filtered mean is stored, so the smoothed figures appear with a note, and their sampling
  // error of 0.1 is left out.
  const filtered = nodeResultAtStep(result, 'x', 0, 'filtered')?.summaryStatistics;
  expect(filtered?.viewNote).toBe('smoothed: no filtered answer');
  expect(filtered).not.toHaveProperty('particleSamplingError');
});

it('tells a step by its own law, with the single values and the ends that it has', () => {
  // A place given twice is a jump, a single value with its own probability: 0 is worth 0.06 and 90
  // is worth 1 − 0.7 = 0.3. Between them lie 0.5 − 0.06 = 0.44 and 0.7 − 0.5 = 0.2.
  const stored = { places: [0, 0, 40, 90, 90], shares: [0, 0.06, 0.5, 0.7, 1], mode: 90 };
  const result: DbnResult = {
    nodes: {
      x: { mean: [50], sd: [30], bands: [[0, 20, 40, 90, 90]], cumulative: [stored], exact: [false] },
    },
  };
  const { resultValues, summaryStatistics } = nodeResultAtStep(result, 'x', 0)!;
  expect(resultValues).toEqual([
    { label: '0', value: 0.06 },
    { label: '0 - 40', value: 0.44 },
    { label: '40 - 90', value: 0.2 },
    { label: '90', value: 0.3 },
  ]);
  // Percentile 60 lies halfway from share 0.5 at 40 to share 0.7 at 90, which gives 65.
  // Percentiles 1 and 99 fall inside the jumps at the ends.
  expect(summaryStatistics).toMatchObject({ mode: 90, percentiles: { 1: 0, 50: 40, 60: 65, 99: 90 } });

  const level: DbnResult = { route: 'kalman', nodes: { x: { mean: [10], sd: [2], exact: [true] } } };
  const normal = nodeResultAtStep(level, 'x', 0)!;
  // Adds up the ranges that end at or below x. A label without an upper end turns into NaN, which
  // fails the comparison and adds nothing.
  const below = (x: number) =>
    normal.resultValues.reduce(
      (sum, { label, value }) => sum + (Number(label.split(' - ')[1]) <= x ? value : 0),
      0,
    );
  expect(below(10.001)).toBeCloseTo(0.5, 9);
  // 6.1 lies 3.9 / 2 = 1.95 standard deviations below the mean, and a normal law has about 0.0256
  // below that. The tiny excess in the argument lets a range that ends there count.
  expect(below(6.1001)).toBeCloseTo(0.0256, 4);
  // The second parameter of the normal law is the variance, so the spread of 2 appears as 4.
  expect(normal.summaryStatistics).toMatchObject({
    mode: 10,
    exactForm: { components: [{ family: 'Normal', params: [10, 4] }] },
  });
});

it('turns percentiles into ranges and ranges into percentiles', () => {
  const ranges = percentilesToBins([1, 2, 3, 4, 5])!;
  expect(ranges[0]).toEqual({ label: '0.5 - 1', value: 0.05 });
  expect(ranges[5]).toEqual({ label: '5 - 5.5', value: 0.05 });
  // Only the mean is given beside the ranges, so the percentiles have to be worked out from the
  // ranges; rounding to 9 places removes the noise of that arithmetic.
  const read = resultPercentiles({ node: 'x', resultValues: ranges, summaryStatistics: { mean: 3 } })!;
  expect(read.map((value) => Number(value.toFixed(9)))).toEqual([1, 2, 3, 4, 5]);
  // Five equal percentiles leave no width to divide into ranges.
  expect(percentilesToBins([2, 2, 2, 2, 2])).toBeNull();
});

// The precision text is split off, the rest is labelled as usual, and the precision is added again
// without its "(90%)". A reason beside class A turns "Exact" into "Partly exact" and the flag to
// false. The converged grid is named only where the text is just "exact", which is why the row
// with "x" gets the other label of class C.
it.each([
  [{ class: 'A', exact: 'exact' }, 'Exact · Kalman', true],
  [{ class: 'A', exact: 'Approximate: an input' }, 'Approximate · an input by its mean and variance', false],
  [{ class: "A'", exact: 'exact' }, 'Exact · Kalman, parameters by a converged grid', true],
  [
    { class: 'C', exact: 'x; parameters to ±2% (90%)' },
    'Exact given the sampled regimes · parameters to ±2%',
    true,
  ],
  [
    { class: 'A', exact: 'exact; sampled figures to ±2% (90%)', reason: '“Pot” is not a sum' },
    'Partly exact · Kalman · sampled figures to ±2%',
    false,
  ],
  [{ class: 'E', exact: 'linearised, error bounded by 0.02 SD' }, 'Linearised · error ≤ 0.02 SD', false],
  [{ class: 'E', exact: 'sampled', route: 'sequential' }, 'Sampled · step by step', false],
])('says how %j was calculated', (result, label, exact) => {
  expect(howCalculatedLabel(result)).toEqual({ label, exact });
});

const network: Network = {
  id: 'run',
  name: 'Run',
  kind: 'dynamic',
  nodes: [
    { id: 'x', name: 'X', configuration: { type: 'ContinuousInterval' } },
    { id: 'a', name: 'Rate, yearly', timeRole: 'static', configuration: { type: 'ContinuousInterval' } },
  ],
  links: [],
  dbn: { horizon: 1, tableId: 't', timeColumn: 'year' },
};
/**
 * The second time is blank, so the export has to label that step by its row number, 2.
 */
const dataTables = [{ id: 't', name: 'Times', columns: ['year'], rows: [['2001'], ['']] }];

it('exports steps and parameters as a data file', () => {
  const model: Model = { networks: [network], dataSets: [], dataTables };
  const result: DbnResult = {
    nodes: { x: { mean: [1, 2, Number.NaN], sd: [0, 1, 1], observed: [1, null, 9] } },
    parameters: { a: { mean: 0.5, sd: 0 } },
  };
  // Three steps with a horizon of 1 leave two with data, and the third is labelled "+1". Its row
  // leaves both the observed 9 and the NaN mean blank. The comma in the name forces quotes, and
  // the last empty entry comes from the closing line break.
  expect(dbnResultCsv(model, network, result).split('\r\n')).toEqual([
    'step,year,part,x observed,x mean,x sd',
    '1,2001,data,1,1,0',
    '2,2,data,,2,1',
    '3,+1,forecast,,,1',
    '',
    'parameter,name,mean,sd,5%,25%,50%,75%,95%,prior',
    'a,"Rate, yearly",0.5,0,,,,,,',
    '',
  ]);
});

it('saves no sampled paths that would blow up the file', () => {
  // The size counts as the square of the covariance rows plus 16 for each block entry. 190 gives
  // 36,100 + 11,200 = 47,300, within the limit of 50,000; 200 gives 51,200, which exceeds it only
  // because the blocks count.
  const withLaw = (size: number): Model => {
    const component = { mean: [], cov: Array<number[]>(size).fill([]), block: Array<number>(700).fill(0) };
    const paths = { draws: 5, law: { components: [component] } };
    return {
      networks: [{ ...network, dbnResult: { result: { steps: 3, paths }, key: 'k', at: 1 } }],
      dataSets: [],
    };
  };
  const small = withLaw(190);
  // The very same object must come back when nothing is dropped, not merely an equal one.
  expect(dropLargeDbnPathLaws(small)).toBe(small);
  const { result } = dropLargeDbnPathLaws(withLaw(200)).networks[0].dbnResult!;
  expect(result).toEqual({ steps: 3, paths: { draws: 5, lawDropped: true } });
});

it('saves of long paths what other networks read', () => {
  // 1000 draws of 60 steps make 60,000 numbers, more than may be kept. Each value is draw plus
  // step index, so a wrong draw or step would show.
  const values = { x: Array.from({ length: 1000 }, (_, i) => Array.from({ length: 60 }, (__, t) => i + t)) };
  const result: DbnResult = { steps: 60, nodes: { x: { mean: [] } }, paths: { draws: 1000, values } };
  const link = { sourceNetwork: network.id, sourceNode: 'x', targetNetwork: 'other', targetNode: 'a' };
  const { networks } = dropLargeDbnPathLaws({
    networks: [{ ...network, dbnResult: { result, key: 'k', at: 1 } }],
    links: [link, { ...link, targetNode: 'b', step: 3 }],
    dataSets: [],
  });
  const saved = networks[0].dbnResult!.result;
  expect(saved.paths!.values).toBeUndefined();
  // Draw 7 is 7 + 59 = 66 at the end and 7 + 2 = 9 at step 3. Step 4 has no link that reads it, so
  // its draws are gone.
  expect([undefined, 3, 4].map((step) => drawsOfRun(saved, 'x', step)?.()[7])).toEqual([66, 9, undefined]);
});

it('tells what inputs are set to, numbers and states, in the table and after it', () => {
  const input = (id: string, configuration: Network['nodes'][0]['configuration']) =>
    ({ id, name: id, configuration, timeRole: 'input' }) as const;
  const network: Network = {
    ...{ id: 'road', name: 'Road', kind: 'dynamic', links: [] },
    nodes: [
      input('toll', { type: 'ContinuousInterval' }),
      input('law', { type: 'Boolean', states: ['False', 'True'] }),
    ],
    dbn: { tableId: 'years', futureInputs: { toll: [0, null], law: ['False', 'True'] } },
  };
  const rows = [
    ['2.5', 'true'],
    ['', ''],
  ];
  const model: Model = {
    ...{ networks: [network], dataSets: [] },
    dataTables: [{ id: 'years', name: 'Years', columns: ['toll', 'law'], rows }],
  };
  const values = (id: string) => [0, 1, 2, 3].map((step) => inputValueAtStep(model, network, id, step));
  // Step 1 has a blank cell and stays null although future inputs exist; these start at step 2,
  // after both rows. The 0 there is a real setting and must not be read as missing.
  expect(values('toll')).toEqual([2.5, null, 0, null]);
  // The cell "true" is matched to the state "True" and returned in the spelling of the node.
  expect(values('law')).toEqual(['True', null, 'False', 'True']);
});

it('draws a number at a step with its single values beside the rest', () => {
  const cumulative = { places: [0, 0, 1, 5], shares: [0, 0.4, 0.6, 1] };
  const density: [number[], number[]] = [
    [0, 2, 5],
    [0.1, 0.2, 0],
  ];
  const { picture } = numberResult('x', { mean: 1, sd: 1, cumulative, density }).summaryStatistics!;
  // The jump from 0 to 0.4 at place 0 becomes a point of its own, and the curve carries the
  // remaining 0.6.
  expect(picture!.points).toEqual([[0, 0.4]]);
  expect(shareBetween(picture!, 0.1, 5)).toBeCloseTo(0.6, 1);
  // For whole numbers the picture has steps of 1 and no separate points, although the jump at 0 is
  // still in the table.
  const counts = numberResult('x', { mean: 1, sd: 1, cumulative: { ...cumulative, whole: true }, density });
  expect(counts.summaryStatistics!.picture).toMatchObject({ points: [], step: 1 });
  const normal = numberResult('x', { mean: 3, sd: 2, normal: true }).summaryStatistics!.picture!;
  // The peak of a normal law with a spread of 2 is 1 / (2 × √(2π)), about 0.1995.
  expect(lineHeight(normal.curve, 3)).toBeCloseTo(0.2, 2);
});
