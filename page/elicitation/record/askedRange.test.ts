/*
 * Checks which range of a parent's values askedRange gives, with one row for each source:
 * calculated percentiles, the parent's states, an expert's answers, or the default range. Each row
 * runs in a model with two data sets, of which only the one without findings in this network may
 * count. A row's percentiles go into that data set, so a row without them has to fall back on
 * something else.
 */
import { expect, test } from 'vitest';
import type { Model, NodeConfiguration } from '../../../common/document/documentTypes';
import { defaultElicitation } from '../../model/elicitation/elicitationRecord';
import { nodeOfType } from '../testing/elicitedFamily';
import { askedRange } from './askedRange';

/**
 * The 0.5 and 99.5 percentiles are the ends that count, not 0 and 20. From 1.27 to 13.6 the width
 * is 12.33, so the rounding step is 1 and the range becomes 1 to 14.
 */
const found = { '0': 0, '0.5': 1.27, '50': 6, '99.5': 13.6, '100': 20 };

const SAID = {
  ...defaultElicitation(
    { id: 'net', name: 'Net', nodes: [], links: [] },
    nodeOfType('km', { type: 'IntegerInterval' }),
  ),
  answers: [
    { id: 'a', role: 'baseline' as const, config: { wet: 'No' }, low10: 0, typical: 1, high10: 3 },
    { id: 'b', role: 'effect' as const, config: { wet: 'Yes' }, low10: 5, typical: 10, high10: 20 },
  ],
};

test.each<[string, NodeConfiguration, Record<string, number> | undefined, number[]]>([
  ['values of a formula', { type: 'ContinuousInterval', simulated: true }, found, [1, 14]],
  ['open states', { type: 'ContinuousInterval', states: ['-Infinity - 0', '0 - Infinity'] }, found, [1, 14]],
  ['states with ends', { type: 'ContinuousInterval', states: ['0 - 5', '5 - 30'] }, found, [0, 30]],
  [
    'whole numbers',
    { type: 'IntegerInterval', simulated: true },
    { '0': 0, '0.5': 0, '99.5': 4, '100': 5 },
    [0, 4],
  ],
  [
    'what an expert said',
    { type: 'IntegerInterval', states: ['0', '1 - Infinity'], table: { elicitation: SAID } },
    undefined,
    [0, 20],
  ],
  ['nothing calculated', { type: 'ContinuousInterval', simulated: true }, undefined, [0, 100]],
])('an expert is asked where the values lie: %s', (_, configuration, percentiles, range) => {
  const parent = nodeOfType('km', configuration);
  const network = { id: 'net', name: 'Net', nodes: [parent], links: [] };
  const result = { network: 'net', node: 'km', resultValues: [{ label: '0 - 20', value: 1 }] };
  const results = percentiles ? [{ ...result, summaryStatistics: { percentiles } }] : [];
  // Only this one is about all cases.
  const seen = { network: 'net', node: 'gauge', entries: [{ value: '6' }] };
  // Were its data set not dropped for the finding above, this result could shrink the range to
  // about 5.9 to 6.1.
  const narrow = {
    ...result,
    summaryStatistics: { percentiles: { '0': 5.8, '0.5': 5.9, '99.5': 6.1, '100': 6.2 } },
  };
  // What is seen in a network that this one does not read tells nothing here.
  const elsewhere = [{ network: 'other', node: 'row', entries: [{ value: '1' }] }];
  const flood = { id: 'Flood', observations: [seen], results: [narrow] };
  const model: Model = {
    networks: [network],
    dataSets: [flood, { id: 'Any', observations: elsewhere, results }],
  };
  expect(askedRange(model, network, parent)).toEqual(range);
});
