import { expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import type { CaseCalcResult } from '../../../common/routes/calculationTypes';
import { applyResults } from './applyResults';
import { setEngineBuild } from './modelToken';

const result = (network: string, values: [string, number][] = [['0 - 1', 1]]): NodeResult => ({
  network,
  node: 'x',
  resultValues: values.map(([label, value]) => ({ label, value })),
});

const model: Model = {
  networks: ['a', 'b'].map((id) => ({
    id,
    name: id,
    links: [],
    nodes: [{ id: 'x', name: 'X', configuration: { type: 'ContinuousInterval' } }],
  })),
  dataSets: [
    {
      id: 'c',
      observations: [],
      results: [result('a'), result('b')],
      engine: 'dd',
      runStopReason: { kind: 'met', network: 'a' },
      sharpen: { network: 'b', node: 'x', value: 1, halfWidth: 0.1, particles: 1, status: 'met' },
      precisionReport: { summary: {} },
      diagnostics: { a: { particles: 1 }, b: { particles: 1 }, b__dbnEnd: { particles: 1 } },
      engineBuilds: { a: 'old', b: 'old' },
    },
  ],
};

const answer: CaseCalcResult = {
  id: 'c',
  engine: 'particle',
  results: [result('b', [['5', 1]]), result('b__dbnEnd')],
  diagnostics: { b: { particles: 2 }, a: { particles: 2 }, b__dbnEnd: { particles: 2 } },
};

test('a part of the networks calculated anew leaves the others as they are', () => {
  setEngineBuild('new');
  const [merged] = applyResults(model, [answer, { ...answer, id: 'gone' }], { merge: true }).dataSets;
  expect(merged.results).toEqual([result('a'), result('b', [['5', 1]])]);
  expect(merged).toMatchObject({
    engine: 'particle',
    runStopReason: { kind: 'met' },
    diagnostics: { a: { particles: 1 }, b: { particles: 2 }, b__dbnEnd: { particles: 2 } },
    engineBuilds: { a: 'old', b: 'new' },
  });
  // Both tell of results that are gone.
  expect(merged).not.toHaveProperty('precisionReport');
  expect(merged).not.toHaveProperty('sharpen');
  const [replaced] = applyResults(model, [answer]).dataSets;
  expect(replaced.results).toHaveLength(1);
  expect(replaced).not.toHaveProperty('runStopReason');
  setEngineBuild(null);
});

test('many single values of a continuous node become bins of equal width', () => {
  const values: [string, number][] = [
    ['0', 0.4],
    ['1', 0.3],
    ['2', 0.2],
    ['10', 0.1],
  ];
  const drawn = () => ({ ...result('a', values), summaryStatistics: { percentiles: { 50: 1 } } });
  const [applied] = applyResults(model, [{ ...answer, results: [drawn()] }]).dataSets;
  const bins = applied.results[0].resultValues;
  expect(bins.map(({ value }) => value)).toEqual([0.4, 0.3, 0.2, 0, 0, 0, 0, 0, 0, 0.1]);
  expect([bins[0].label, bins[9].label]).toEqual(['0 - 1', '9 - 10']);
  // A value that holds most of all stays a value.
  values[1] = ['1', 0.6];
  values[0] = ['0', 0.1];
  const [rare] = applyResults(model, [{ ...answer, results: [drawn()] }]).dataSets;
  expect(rare.results[0].resultValues.slice(0, 4)).toEqual([
    { label: '0 - 1', value: 0.1 },
    { label: '1', value: 0.6 },
    { label: '1 - 2', value: 0 },
    { label: '2 - 3', value: 0.2 },
  ]);
  // A node's own states stay, also when each holds a single value.
  const states = [0, 1, 2, 3].map((i) => ({
    label: `${i} - ${i + 1}`,
    value: 0.25,
    within: [i, i] as [number, number],
  }));
  const stated = { ...drawn(), resultValues: states };
  expect(applyResults(model, [{ ...answer, results: [stated] }]).dataSets[0].results[0].resultValues).toEqual(
    states,
  );
  // What is exact stays, and what was discretised: its percentiles are read from its values.
  for (const each of [{ ...result('a', values), summaryStatistics: { exact: true } }, result('a', values)]) {
    const [kept] = applyResults(model, [{ ...answer, results: [each] }]).dataSets;
    expect(kept.results[0]).toBe(each);
  }
});
