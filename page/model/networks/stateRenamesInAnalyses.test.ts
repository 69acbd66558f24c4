/*
 * Checks that renaming a node's states changes an analysis wherever it speaks of that node, and
 * leaves equal words that belong to other nodes.
 */
import { expect, test } from 'vitest';
import type { Analysis } from '../../../common/document/analysisTypes';
import { renameStatesInAnalysis } from './stateRenamesInAnalyses';

test('questions and answers follow the renamed states of their own nodes alone', () => {
  // `state` marks the places that must follow the rename. A literal 'High' must stay: it belongs
  // to `pay`, or to the `skill` of another network. Entries that name no network are read in the
  // scope of the analysis, `jobs`.
  const asked = (state: string) => ({
    settings: {
      ...{ outcomeNode: 'pay', event: 'High' },
      policies: [[{ node: 'skill', value: state }], [{ node: 'pay', value: 'High' }]],
      interventions: [
        { node: 'skill', network: 'jobs', state },
        { node: 'skill', network: 'others', state: 'High' },
      ],
    },
    data: {
      necessity: { treatment: { node: 'skill', treated: state, control: 'Low' } },
      outcomeLaws: { outcome: 'skill', byCase: { A: [[{ label: state, value: 1 }], null] } },
      contrasts: { outcome: 'pay', byCase: { A: [[{ label: 'High', value: 1 }]] } },
    },
  });
  const analysis = (state: string): Analysis => ({
    ...{ id: 'a', kind: 'counterfactual', title: 'A', scope: { networkId: 'jobs' } },
    ...asked(state),
  });
  const renames = new Map([['High', 'Top']]);
  // Comparing whole analyses catches a missed place as well as a wrongly changed one.
  expect(renameStatesInAnalysis(analysis('High'), 'jobs', 'skill', renames)).toEqual(analysis('Top'));
});
