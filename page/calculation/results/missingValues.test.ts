/*
 * Feeds missingValueLines five nodes whose share without a value runs from none to all, and checks
 * which are told and how.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { missingValueLines } from './missingValues';

test('nodes without a value in some runs are told once, with the share', () => {
  const nodes = ['irr', 'log', 'rare', 'gate', 'fine'].map((id) => ({
    ...{ id, name: id.toUpperCase() },
    configuration: { type: 'ContinuousInterval' as const },
  }));
  const model: Model = { networks: [{ id: 'net', name: 'Plan', nodes, links: [] }], dataSets: [] };
  const result = (node: string, share?: number) => ({
    ...{ node, network: 'net', resultValues: [] },
    summaryStatistics: { undefined: share },
  });
  // Half of the runs have no value, and the same half is infinite, so nothing is missing and no
  // line is due.
  const gate = { ...result('gate', 0.5), resultValues: [{ label: 'Infinity', value: 0.5 }] };
  const results = [result('irr', 1), result('log', 0.126), result('rare', 0.005), gate, result('fine')];
  // The same results come in for two cases, yet each node may be told only once. "rare" with 0.005
  // lies below the limit of 0.01.
  const lines = missingValueLines(model, [{ results }, { results }]);
  expect(lines).toHaveLength(2);
  expect(lines[0]).toMatch(/^IRR \(Plan\) has no value in any run: /);
  expect(lines[1]).toMatch(/^LOG \(Plan\) has no value in part of its runs .* Share with no value: 13%\.$/);
});
