/*
 * Checks how an answer of the engine is put into a model's cases, first merged with the results
 * already there and then in place of them. One stored case with networks a and b meets an answer
 * whose results are for b and for an internal network, so each field shows whether it went with b
 * or stayed with a. The engine build is held outside the model, so it is set before the first call
 * and cleared after the last.
 */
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

/**
 * Diagnostics name a although no result of a is given. On a merge a was not calculated and has
 * earlier diagnostics, so its particle count stays 1.
 */
const answer: CaseCalcResult = {
  id: 'c',
  engine: 'particle',
  results: [result('b', [['5', 1]]), result('b__dbnEnd')],
  diagnostics: { b: { particles: 2 }, a: { particles: 2 }, b__dbnEnd: { particles: 2 } },
};

test('a part of the networks calculated anew leaves the others as they are', () => {
  setEngineBuild('new');
  // No case has the id "gone", so that answer is ignored and one case comes back.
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
  // Without merge a's results go too; the internal network's result is filtered out, which leaves
  // one.
  const [replaced] = applyResults(model, [answer]).dataSets;
  expect(replaced.results).toHaveLength(1);
  expect(replaced).not.toHaveProperty('runStopReason');
  setEngineBuild(null);
});
