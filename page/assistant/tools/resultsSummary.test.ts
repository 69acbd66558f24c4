/*
 * Checks how node results are shortened for the assistant and when the results tool refuses. The
 * first test feeds single results to resultSummary; the second goes through the collector and the
 * tool with one model, which it changes step by step, so its checks depend on their order.
 */
import { expect, it } from 'vitest';
import type { Node } from '../../../common/document/documentTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import { linkedModel, result } from '../../model/store/testing/storeFixture';
import type { ToolContext } from '../turn/toolTypes';
import { collectResultSummaries, resultSummary } from './resultsSummary';
import { readResultsTool } from './resultsTool';

const node = (type: Node['configuration']['type']): Node => ({ id: 'x', name: 'X', configuration: { type } });
/**
 * Labels follow the position, s0, s1 and so on, so a sorted answer can be traced back to its
 * input.
 */
const values = (...shares: number[]) => shares.map((value, i) => ({ label: `s${i}`, value }));

// In the first row the values add up to 2, so s4 gets 0.9 / 2 = 0.45, and 9 states less the 6
// shown leave 3. Ranked gives states despite its mean. In the third row NaN is dropped, and p5
// being there keeps the lower and upper percentiles out; the fourth has no p5 to p95, so they are
// used, and a mean of 0 stays.
it.each<[Node['configuration']['type'], Partial<NodeResult>, object]>([
  [
    'Labelled',
    { resultValues: values(0.1, 0.2, 0.1, 0.1, 0.9, 0.2, 0.1, 0.2, 0.1) },
    { states: expect.arrayContaining([{ state: 's4', probability: 0.45 }]), more_states: 3 },
  ],
  [
    'Ranked',
    { resultValues: values(0.25, 0.75), summaryStatistics: { mean: 0.6 } },
    {
      states: [
        { state: 's1', probability: 0.75 },
        { state: 's0', probability: 0.25 },
      ],
    },
  ],
  [
    'ContinuousInterval',
    {
      summaryStatistics: {
        mean: 1234567,
        standardDeviation: Number.NaN,
        lowerPercentile: 1,
        upperPercentile: 2,
        percentiles: { '5': 0.123456, '10': 1 },
      },
    },
    { mean: 1235000, p5: 0.1235 },
  ],
  [
    'DiscreteReal',
    { summaryStatistics: { mean: 0, median: 3, lowerPercentile: 1, upperPercentile: 2 } },
    { mean: 0, median: 3, lower_percentile: 1, upper_percentile: 2 },
  ],
])('sums up the result of a %s node', (type, given, expected) => {
  const summary = resultSummary(node(type), { node: 'x', resultValues: [], ...given });
  expect(summary).toEqual({ node: 'X', ...expected });
});

it('reads the active case, tells what is not calculated, and refuses what is too long', () => {
  const model = linkedModel();
  model.dataSets[1].results = [result('weather', 'rain')];
  const context = {
    model: () => model,
    activeNetworkId: () => 'weather',
    activeCaseId: () => 'Case 2',
  } as Partial<ToolContext> as ToolContext;
  const args = { nodes: ['Rain', 'slip'] };

  // Slip has no result yet, so only one of the two named nodes is counted in the question to the
  // user.
  expect(readResultsTool.mustAsk!(args, context)).toMatch(
    /^This sends a summary of 1 node’s results, about \d+ tok/,
  );
  expect(readResultsTool.run(args, context, undefined as never)).toEqual({
    case: 'Case 2',
    results: [expect.objectContaining({ node: 'Rain' })],
    not_calculated: ['Slip'],
  });
  expect(collectResultSummaries(context, ['slip'])).toMatchObject({ not_calculated: ['Slip'] });
  // One unknown name fails the whole request, even though Rain has results.
  expect(collectResultSummaries(context, ['rain', 'nowhere'])).toEqual({
    error: 'There is no node called "nowhere".',
  });
  const tide = { ...node('Boolean'), id: 'tide', name: 'Tide' };
  model.networks.push({ id: 'sea', name: 'Sea', kind: 'dynamic', nodes: [tide], links: [] });
  expect(collectResultSummaries(context, ['tide'])).toEqual({
    error: expect.stringContaining('a network over time'),
  });
  // Asked for alone, Tide gave an error; next to a node with results it is only listed apart.
  expect(readResultsTool.run({ nodes: ['rain', 'tide'] }, context, undefined as never)).toMatchObject({
    shown_over_time_only: ['Tide'],
  });
  // The label alone fills the limit of 6000 characters, and the JSON around it takes the summary
  // over.
  model.dataSets[1].results[0].resultValues[0].label = 'x'.repeat(6000);
  expect(collectResultSummaries(context, ['rain'])).toEqual({
    error: expect.stringContaining('too large to send'),
  });
});
