/*
 * Calculates small models with the engine and checks the words shown for figures that needed no
 * sampling. The told helper builds a model, runs it, puts the results back into its case and only
 * then gathers the tooltips, the hint, the run summary and the network status. Each call makes its
 * own model, so the runs share nothing but the engine set up when the module loads. The tests
 * differ in the weights of one node and in an optional extra node.
 */
import { expect, test } from 'vitest';
import type { Model, Node } from '../../../common/document/documentTypes';
import { calculateStream } from '../../engine/client/calculateStream';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { exactTooltip, figureExactness } from '../../model/cases/figureExactness';
import { runToPrecisionOffer } from '../run/calcButtonState';
import { particleDiagnosticsTsv } from './particleDiagnosticsTsv';
import { runSummaryLine } from './runSummary';

engineForTests();

const yesNo = (id: string, probabilities: number[][], input?: true): Node => ({
  ...{ id, name: id },
  configuration: { type: 'Boolean', states: ['No', 'Yes'], input, table: { type: 'Manual', probabilities } },
});
const number = (id: string, expression: string): Node => ({
  ...{ id, name: id },
  configuration: {
    ...{ type: 'ContinuousInterval', simulated: true },
    table: { type: 'Expression', expressions: [expression] },
  },
});

/** Rain is read by others beside it and by a node of another network; `no` and 0.3 are its probabilities. */
async function told(no: number, heavy?: Node) {
  // The two weights of rain need not add up to 1. With 0.7 and 0.3 they do; 0.9 and 0.3 make 1.2
  // and have to be scaled, to 0.75 and 0.25.
  const nodes = [yesNo('rain', [[no], [0.3]]), number('x', 'Normal(if(rain == "Yes", 1, 0), 1)')];
  const links = [{ parent: 'rain', child: 'x' }];
  if (heavy) {
    nodes.push(heavy);
    links.push({ parent: 'x', child: heavy.id });
  }
  const model: Model = {
    id: `m ${no} ${heavy?.id}`,
    networks: [
      { id: 'a', name: 'A', nodes, links },
      { id: 'b', name: 'B', nodes: [yesNo('wet', [[0.5], [0.5]], true)], links: [] },
    ],
    links: [
      { sourceNetwork: 'a', sourceNode: 'rain', targetNetwork: 'b', targetNode: 'wet', type: 'Marginals' },
    ],
    dataSets: [{ id: 'Case', observations: [], results: [] }],
  };
  const [{ results, diagnostics }] = await calculateStream(model, { particle: true });
  const dataSet = { ...model.dataSets[0], engine: 'particle' as const, results, diagnostics };
  // The hint and the run summary read the cases from the model, so the calculated case must
  // replace the empty one before they are called.
  model.dataSets = [dataSet];
  return {
    tips: results.map(({ network = '', node, summaryStatistics }) =>
      exactTooltip(figureExactness(model, dataSet, network, node, summaryStatistics)).slice(0, 15),
    ),
    hint: runToPrecisionOffer(model, 'Case', false).hint.slice(0, 41),
    run: runSummaryLine(model, { plain: true } as never),
    status: /Particle count\t(.*)/.exec(particleDiagnosticsTsv(model, dataSet, 'a'))?.[1],
  };
}

test('what was computed from scaled probabilities is called so, and neither exact nor sampled', async () => {
  // The run passed to the summary has no elapsed time, which counts as 0 and gives the "0 s" at
  // the end.
  const exact = {
    tips: ['Exact: computed', 'Exact: computed', 'Exact: computed'],
    hint: 'Every figure in this case is exact: there',
    run: 'Calculate · 1 case · every figure exact, no sampling error · 0 s',
    status: 'solved exactly — no sampling',
  };
  expect(await told(0.7)).toEqual(exact);
  // Only rain has scaled weights, yet the wording changes for x and wet too, as both depend on it.
  expect(await told(0.9)).toEqual({
    tips: exact.tips.map(() => 'Computed, not s'),
    hint: 'Every figure in this case is computed: th',
    run: 'Calculate · 1 case · every figure computed, no sampling error · 0 s',
    status: 'computed — no sampling',
  });
  // Its mean has no error, as it has no mean.
  const { tips } = await told(0.9, number('heavy', 'Cauchy(0, abs(x) + 1)'));
  // The empty tip belongs to the heavy node: it loses the wording, while the other three figures
  // keep theirs.
  expect(tips).toEqual(['Computed, not s', 'Computed, not s', '', 'Computed, not s']);
});
