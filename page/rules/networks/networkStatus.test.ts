/*
 * Checks how observations are counted per network and how a case is summed up over the networks of
 * a shared linked model. The cases are copies with some fields replaced, so the fixture itself
 * stays unchanged.
 */
import { expect, test } from 'vitest';
import type { Observation } from '../../../common/document/documentTypes';
import { linkedModel } from '../../model/store/testing/storeFixture';
import { modelCaseSummary, networkDataCount } from './networkStatus';

const model = linkedModel();
const [weather, road] = model.networks;

/**
 * The counts come back in the order weather, road.
 */
function countsWith(...observations: Observation[]) {
  const each = { ...model.dataSets[1], observations };
  return [weather, road].map((network) => networkDataCount(network, each));
}

test('an observation counts in its own network; one that names none, in each with the node', () => {
  const entries = [{ value: 'Yes' }];
  expect(countsWith({ network: 'road', node: 'wet', entries })).toEqual([0, 1]);
  // “wet” is a node of both networks. The untagged observation counts in each, and the tagged one
  // for the same node does not raise road to 2, because nodes are counted and not observations.
  expect(countsWith({ node: 'wet', entries }, { network: 'road', node: 'wet', entries })).toEqual([1, 1]);
  expect(countsWith({ node: 'wet', entries: [] }, { node: 'rain', entries, constantName: 'rate' })).toEqual([
    0, 0,
  ]);
});

test('networks without nodes, and those for other cases, are not among those to calculate', () => {
  const empty = { id: 'new', name: 'New', nodes: [], links: [] };
  const ofOther = { ...road, id: 'answer', derivedFrom: { cases: ['Case 2'] } };
  const [first] = model.dataSets;
  // Only the results of “road” are kept, so “weather” is the one that needs a calculation.
  const each = { ...first, results: first.results.filter(({ network }) => network === 'road') };
  expect(modelCaseSummary({ ...model, networks: [...model.networks, empty, ofOther] }, each)).toEqual({
    total: 2,
    calculated: 1,
    needsCalc: 1,
    withData: 1,
  });
});
