/*
 * Applies one edit per row to a copy of a model and expects a match where only figures or the
 * order of lists changed.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { linkedModel } from '../store/testing/storeFixture';
import { hasSameContent } from './sameContent';

const found = (node: string) => ({ network: 'weather', node, entries: [{ value: 'Yes' }] });
const withFindings =
  (...nodes: string[]) =>
  (model: Model) => {
    model.dataSets[0].observations = nodes.map(found);
  };

test.each<[string, (model: Model) => void, same: boolean]>([
  [
    'figures',
    (model) => Object.assign(model.networks[0].nodes[0], { currentBounds: { min: 0, max: 1 } }),
    true,
  ],
  [
    'results',
    (model) => (model.dataSets[0].results = [{ network: 'weather', node: 'rain', resultValues: [] }]),
    true,
  ],
  ['the order of networks', (model) => model.networks.reverse(), true],
  ['the order of findings', withFindings('wet', 'rain'), true],
  ['a finding', withFindings('wet'), false],
  ['a name', (model) => (model.networks[0].nodes[0].name = 'Hail'), false],
  ['a setting', (model) => (model.settings = { iterations: 7 }), false],
])('a model that differs in %s', (_, change, same) => {
  const model = linkedModel();
  // The base holds rain, then wet: the row that sets wet, then rain only reorders them, while wet
  // alone drops a finding.
  withFindings('rain', 'wet')(model);
  // A deep copy, since the edits write in place and would otherwise change both sides of the
  // comparison.
  const other = structuredClone(model);
  change(other);
  expect(hasSameContent(model, other)).toBe(same);
});
