/*
 * Checks that one finding, entered in a case in different notations, is understood alike by every
 * reader the test asks: the series, the comparison, the causal analysis, the chart, the learning
 * construct and the engine's calculation. modelOf wraps the entries in a one-node model, saidBy
 * collects what each reader makes of them, and the table holds the expected answers.
 */
import { expect, test } from 'vitest';
import type { Model, Node, ObservationEntry } from '../../common/document/documentTypes';
import type { NodeTable } from '../../common/document/tableTypes';
import { timeSeriesConditioning } from '../data/timeTable/seriesConditioning';
import { calculateStream } from '../engine/client/calculateStream';
import { engineForTests } from '../engine/client/testing/realEngine';
import { askRoute } from '../engine/routes/routeClient';
import { knownInCase } from '../model/cases/knownInCase';
import { lostEntriesNote } from '../rules/entries/lostEntries';
import { settledPoint } from '../widgets/charts/nodeChartView';
import { caseFacts as knownFacts } from './causal/causalCases';
import { caseFacts as comparedFacts } from './comparison/comparisonFacts';

engineForTests();

/** The number of trials behind a learned rate, found in a case. */
function modelOf(entries: ObservationEntry[], table: Partial<NodeTable>): Model {
  const trials: Node = {
    ...{ id: 'n_a', name: 'Trials' },
    configuration: {
      ...{ type: 'IntegerInterval', states: ['0 - 1', '2 - 7', '8 - 20'] },
      table: { type: 'Expression', ...table },
    },
  };
  // The id follows the entries, so models with different findings never share one. The two models
  // of a single saidBy call do share it.
  return {
    id: `findings-${JSON.stringify(entries)}`,
    networks: [{ id: 'net', name: 'Net', nodes: [trials], links: [] }],
    dataSets: [{ id: 'Case', observations: [{ network: 'net', node: 'n_a', entries }], results: [] }],
  };
}

async function saidBy(entries: ObservationEntry[]) {
  // Two tables for the same entries: the series reader needs a forecast expression, while the
  // engine's mean is worked out from the fixed chances 0.2, 0.3 and 0.5.
  const forecast = modelOf(entries, { expressions: ['SeriesForecast(y, 2)'] });
  const grid = modelOf(entries, { type: 'Manual', probabilities: [[0.2], [0.3], [0.5]] });
  const [network] = grid.networks;
  const [{ observations }] = grid.dataSets;
  const series = timeSeriesConditioning(forecast, 'net', 'Case');
  const [compared] = comparedFacts(grid, 'Case', ['net']);
  const known = knownFacts(grid, 'Case', 'net');
  const [{ results }] = await calculateStream(grid);
  const spec = { rows: [{ group: 'a', n: 1, x: 0 }] };
  const read = await askRoute('constructs/read', { construct: 'betaBinomial', spec, network, observations });
  const { rows } = read.answer!.read as { rows: Record<string, unknown>[] };
  return {
    series: series && (series.points[2] ?? series.ranges[2]),
    compared: compared && (compared.value ?? [compared.min, compared.max]),
    causal: known.observations[0]?.state ?? known.leftOut,
    certain: knownInCase(grid, grid.dataSets[0]).certain.size > 0,
    drawn: settledPoint(grid.dataSets[0], 'net', network.nodes[0])?.[0].label,
    learned: rows[0].nBound ?? rows[0].n,
    ignored: lostEntriesNote(network.nodes[0], entries) !== null,
    mean: results[0].summaryStatistics?.mean,
  };
}

/**
 * What the readers answer when they take nothing from a finding. Each row overrides the answers
 * that its finding changes.
 */
const none = { series: null, compared: undefined, certain: false, drawn: undefined, ignored: false };

// Each row lists notations of one finding that must give the same answers. The means use the
// middles of the states, 0.5, 4.5 and 14. For "3 or more", five of the six values of 2 - 7 remain,
// so 0.3 × 5/6 = 0.25 at middle 5, plus 0.5 at 14, divided by 0.75, gives 11. A value of 30 fits
// no state and leaves the mean at 0.1 + 1.35 + 7 = 8.45.
test.each<[string, ObservationEntry[][], Record<string, unknown>]>([
  [
    'a value',
    [[{ value: 5 }], [{ value: '5' }]],
    { ...none, series: 5, compared: 5, causal: '5', certain: true, drawn: '5', learned: 5, mean: 5 },
  ],
  [
    'a range',
    [[{ value: '', censoring: { min: 3, max: 6 } }], [{ value: '3 - 6' }]],
    { ...none, series: [3, 6], compared: [3, 6], causal: '3 - 6', learned: { min: 3, max: 6 }, mean: 4.5 },
  ],
  [
    'a range without an end',
    [[{ value: '', censoring: { min: 3 } }], [{ value: '3 - Infinity' }]],
    {
      ...{ ...none, series: [3, null], compared: [3, undefined], causal: '3 - Infinity' },
      ...{ learned: { min: 3 }, mean: (0.25 * 5 + 0.5 * 14) / 0.75 },
    },
  ],
  [
    'chances of several ranges',
    [
      [
        { value: '0 - 1', weight: 1 },
        { value: '8 - 20', weight: 3 },
      ],
    ],
    { ...none, causal: '1 soft observation is left out.', learned: 1, mean: (0.1 + 1.5 * 14) / 1.7 },
  ],
  [
    'a value beyond all states',
    [[{ value: 30 }]],
    {
      ...{ ...none, series: 30, compared: 30, causal: '30', certain: true, drawn: '30', learned: 30 },
      ...{ ignored: true, mean: 0.1 + 0.3 * 4.5 + 7 },
    },
  ],
])('%s means the same to all who read it', async (_, forms, expected) => {
  for (const entries of forms) {
    // The mean is taken out because it is a computed fraction and needs a tolerance; the other
    // answers have to match exactly.
    const { mean, ...said } = await saidBy(entries);
    const { mean: expectedMean, ...others } = expected;
    expect(said).toEqual(others);
    expect(mean).toBeCloseTo(expectedMean as number, 6);
  }
});
