import { expect, test } from 'vitest';
import type { Model, NodeConfiguration } from '../../../common/document/documentTypes';
import { nodeOfType } from '../testing/elicitedFamily';
import { askedRange } from './askedRange';

const found = { '0': 0, '0.5': 1.27, '50': 6, '99.5': 13.6, '100': 20 };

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
  ['nothing calculated', { type: 'ContinuousInterval', simulated: true }, undefined, [0, 100]],
])('an expert is asked where the values lie: %s', (_, configuration, percentiles, range) => {
  const parent = nodeOfType('km', configuration);
  const network = { id: 'net', name: 'Net', nodes: [parent], links: [] };
  const result = { network: 'net', node: 'km', resultValues: [{ label: '0 - 20', value: 1 }] };
  const results = percentiles ? [{ ...result, summaryStatistics: { percentiles } }] : [];
  const model: Model = { networks: [network], dataSets: [{ id: 'Any', observations: [], results }] };
  expect(askedRange(model, network, parent)).toEqual(range);
});
