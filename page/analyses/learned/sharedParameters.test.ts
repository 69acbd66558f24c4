/*
 * Checks which learned figures sharedParameters puts side by side, using four small fits merged
 * into one model.
 */
import { expect, test } from 'vitest';
import { learningNetworks } from '../../engine/constructs/learningNetworks';
import { figure, learnedModel } from '../../engine/constructs/testing/learnedModel';
import { sharedParameters } from './sharedParameters';

test('only the same figure of the same kind of model stands side by side', () => {
  const networkWith = (id: string, family: string, tableId = 'data') => {
    // Both figures have results in each fit, yet only mu is expected below: spread is a
    // hyperparameter.
    const roles = { mu: { role: 'parameter' }, spread: { role: 'hyperparameter' } };
    const results = { mu: figure(3), spread: figure(1) };
    const { model, construct } = learnedModel({ kind: 'distributionFit', spec: { family }, roles, results });
    // Ids are rewritten in the network, its results and its construct alike, so that the merged
    // fits stay apart.
    return {
      network: { ...model.networks[0], id, name: `Fit ${id}` },
      results: model.dataSets[0].results.map((result) => ({ ...result, network: id })),
      construct: { ...construct, id, network: id, dataTable: { id: tableId } },
    };
  };
  // Fits a and b agree in family and data; c differs in family and d in data set, so each of those
  // is alone in its group and drops out.
  const parts = [
    networkWith('a', 'normal'),
    networkWith('b', 'normal'),
    networkWith('c', 'lognormal'),
    networkWith('d', 'normal', 'other data'),
  ];
  const model = {
    networks: parts.map(({ network }) => network),
    constructs: parts.map(({ construct }) => construct),
    dataSets: [{ id: 'Case 1', observations: [], results: parts.flatMap(({ results }) => results) }],
  };
  const shared = sharedParameters(model, learningNetworks(model));
  expect(shared.map(({ name, rows }) => [name, rows.map((row) => row.name)])).toEqual([
    ['mu', ['Fit a', 'Fit b']],
  ]);
});
