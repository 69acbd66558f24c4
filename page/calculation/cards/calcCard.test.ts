/*
 * Checks the rows and wordings of the calculation card without rendering it. A helper builds a
 * small model with one case and derives its facts. The tests pass these on to the row and text
 * functions and compare the resulting texts, so a change of wording, rounding or order shows up
 * here.
 */
import { expect, test } from 'vitest';
import type { Case, Model, Node } from '../../../common/document/documentTypes';
import type { NetworkDiagnostics, NodeResult } from '../../../common/document/resultTypes';
import {
  type CardStatistic,
  calcCardFacts,
  convergenceRows,
  isDeepTail,
  isUnconverged,
  nodeTable,
} from './calcCardRows';
import { evidenceRow, networkPrecisionText, particlesRow } from './calcCardTexts';

const numeric = (id: string, changes = {}): Node => ({
  id,
  name: id,
  configuration: { type: 'ContinuousInterval', simulated: true, ...changes },
});
const yesNo = (id: string, changes = {}): Node => ({
  id,
  name: id,
  configuration: { type: 'Boolean', states: ['No', 'Yes'], ...changes },
});

/**
 * Some node ids carry meaning in this model: seen is observed, and fed takes its value from hail
 * in the other network. A particle count in the diagnostics makes it a particle run, otherwise it
 * is DD. Results belong to network n unless they name another.
 */
function cardOf(nodes: Node[], results: Partial<NodeResult>[], diagnostics: NetworkDiagnostics) {
  const dataSet: Case = {
    id: 'Base',
    engine: diagnostics.particles ? 'particle' : 'dd',
    observations: [{ network: 'n', node: 'seen', entries: [{ value: 1 }] }],
    results: results.map((each) => ({ network: 'n', node: '', resultValues: [], ...each })),
    diagnostics: { n: diagnostics },
  };
  const source = { id: 's', name: 'Source', nodes: [yesNo('hail')], links: [] };
  const model: Model = {
    id: 'm',
    networks: [{ id: 'n', name: 'N', nodes, links: [] }, source],
    links: [{ sourceNetwork: 's', sourceNode: 'hail', targetNetwork: 'n', targetNode: 'fed' }],
    dataSets: [dataSet],
  };
  return calcCardFacts(model, model.networks[0], dataSet);
}

const states = (yes: number) => [
  { label: 'No', value: 1 - yes },
  { label: 'Yes', value: yes },
];

test('the node table tells what is not precise yet, what is exact, and what was never reached', () => {
  const facts = cardOf(
    [
      numeric('wide'),
      numeric('fine'),
      numeric('heavy'),
      numeric('seen'),
      yesNo('settled'),
      yesNo('rare'),
      yesNo('never'),
      yesNo('fed', { input: true }),
    ],
    [
      { node: 'wide', summaryStatistics: { mean: 1, standardDeviation: 1, particleSamplingError: 0.6 } },
      { node: 'fine', summaryStatistics: { mean: 10, standardDeviation: 1, particleSamplingError: 0.1 } },
      { node: 'heavy', summaryStatistics: { exact: true, median: 3, momentsReason: 'its tail is heavy' } },
      { node: 'seen', summaryStatistics: { mean: 1, particleSamplingError: 1 } },
      {
        node: 'settled',
        resultValues: states(0.5),
        summaryStatistics: { stateSamplingErrors: [0.01, 0.01] },
      },
      {
        node: 'rare',
        resultValues: states(0.00004),
        summaryStatistics: { stateSamplingErrors: [0.00002, 0.001] },
      },
      {
        node: 'never',
        resultValues: states(0),
        summaryStatistics: { unresolvedState: { state: 'Yes', particles: 1000, bound: 0.004 } },
      },
      { node: 'fed', resultValues: states(0.1) },
      { network: 's', node: 'hail', summaryStatistics: { stateSamplingErrors: [0.1, 0.1] } },
    ],
    { particles: 1000, replicates: 4 },
  );
  // Joined, the lists run sampled (wide, fine), exact (heavy), remaining (rare, never, fed). The
  // observed node seen, and settled with 0.5 ± 0.01, are in none of them. The node fed has no
  // error of its own: its ±0.1 comes from hail.
  const { sampled, exact, remaining } = nodeTable({ ...facts, statistic: 'mean', display: 'se' });
  const shown = [...sampled, ...exact, ...remaining].map(({ id, value, error }) => [id, value, error]);
  expect(shown).toEqual([
    ['wide', '1', '±0.6'],
    ['fine', '10', '±0.1'],
    ['heavy', 'median 3 · no mean', 'exact'],
    ['rare', 'P(Yes) 4.0×10⁻⁵', '±0.001'],
    ['never', 'P(Yes) ≤ 0.4%', 'bound'],
    ['fed', 'most probable: No 0.9', '±0.1'],
  ]);
  expect(remaining[1].warning).toBe('Yes never reached in 1,000 particles');
  // Shown as an interval, wide with a mean of 1 and an error of 0.6 is marked unreadable, while
  // fine with 10 and 0.1 is not.
  const interval = nodeTable({ ...facts, statistic: 'mean', display: 'interval' }).sampled;
  expect(interval.map(({ mark }) => mark)).toEqual(['unreadable', undefined]);
});

test.each<[CardStatistic, boolean]>([
  ['mean', false],
  ['95', false],
  ['99', true],
])('at 1,000 particles the tail of "%s" is deep: %s', (statistic, isDeep) => {
  // At this count the limit lies between 95 and 99, and the mean does not count as deep.
  expect(isDeepTail(statistic, 1000)).toBe(isDeep);
});

test('a discretised node is flagged beyond twice its target', () => {
  // The model sets no target, so the default applies: 0.02 still passes and 0.025 does not. The
  // larger error is listed first, hence b before a.
  const errors = { a: 0.02, b: 0.025 };
  const facts = cardOf(
    Object.keys(errors).map((id) => numeric(id)),
    Object.entries(errors).map(([node, entropyError]) => ({ node, summaryStatistics: { entropyError } })),
    {},
  );
  expect(facts.engine).toBe('dd');
  expect(convergenceRows(facts).map((row) => [row.id, isUnconverged(row)])).toEqual([
    ['b', true],
    ['a', false],
  ]);
});

test('the facts of a run are told in words', () => {
  // The model has no particle settings, so the maximum of 16,000 expected below is the default
  // one.
  const { particles, raised, ceiling } = cardOf([], [], { particles: 4000 });
  expect(particlesRow({ particles, raised, ceiling, differs: true }).value).toBe(
    '4,000  ·  of a 16,000 maximum',
  );
  // The settings' maximum was not that of this run.
  expect(cardOf([], [], { particles: 200_000 }).ceiling).toBe(200_000);
  // exp(−800) is about 10 to the power −347, smaller than a double can hold, so the row shows ≈0
  // and the log carries the information.
  expect(evidenceRow(-800, 12, false)).toMatchObject({
    value: '≈0  (log −800)',
    tip: expect.stringContaining('(−800.0)'),
  });
  expect(
    networkPrecisionText({ accuracy: 'ceiling', relCi: 0.12, targetSe: 0.05 }, 'interval', 4, 4000),
  ).toBe('at the maximum you set; you asked for ±5% · centre within about ±12% for 9 in 10 nodes');
  // Without an outcome in accuracy the text stays empty, even though relCi is present.
  expect(networkPrecisionText({ relCi: 0.12 }, 'interval', 4, 4000)).toBe('');
});
