/*
 * Checks removal and its wording together: a small model loses network `a`, and what
 * `removeNetworkReferences` reports is passed on to `referenceRemovalMessages`. The cast stands in
 * for the fields of a model that neither function reads.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { referenceRemovalMessages, removeNetworkReferences } from './removedReferences';

test('what concerns removed networks goes, and the user is told', () => {
  const questions = (...networks: string[]) => networks.map((network) => ({ network, node: 'x' }));
  const model = {
    networks: [],
    dataSets: [],
    riskTable: [
      { name: 'Start', questions: questions('a', 'a') },
      { name: 'Mixed', questions: questions('a', 'b') },
      { name: 'Other', questions: questions('b') },
    ],
    nodeGroups: [{ id: 'g', network: 'a', label: 'Inputs', members: ['x'] }],
  } as unknown as Model;
  const { model: left, removed } = removeNetworkReferences(model, new Set(['a']));
  expect(left).toMatchObject({
    riskTable: [{ name: 'Mixed', questions: questions('b') }, { name: 'Other' }],
    nodeGroups: [],
  });
  // The three questions are two from Start and one from Mixed, while the questionnaire count
  // covers only Start, which has none left.
  expect(referenceRemovalMessages(removed)).toEqual([
    "1 questionnaire (3 questions) asked about networks that are now steps of a dynamic network: removed - a question cannot name a step; per-step answers go in the network's time table. Removed: Start. Also removed 1 question from Mixed.",
    'Node group removed with its network: Inputs.',
  ]);
  // No reference concerns `c`, so the very same object must come back, not an equal copy.
  expect(removeNetworkReferences(model, new Set(['c'])).model).toBe(model);
});
