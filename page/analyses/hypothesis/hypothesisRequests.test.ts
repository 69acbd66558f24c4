/*
 * Checks the requests built from one small model. Its network 'shares' has a learned construct,
 * 'steps' is dynamic with a static node, and 'plain' has a single node and no construct, so each
 * takes a different way through the code.
 */
import { expect, test } from 'vitest';
import type { Model, Node } from '../../../common/document/documentTypes';
import { hypothesisTestRequest, parameterScale, timeSeriesTestRequest } from './hypothesisRequests';

/**
 * The name is empty, so labels in a request fall back to the id.
 */
const node = (id: string, expression = '', members: Partial<Node> = {}): Node => ({
  id,
  name: '',
  configuration: { type: 'ContinuousInterval', table: { type: 'Expression', expressions: [expression] } },
  ...members,
});

const model: Model = {
  networks: [
    {
      id: 'shares',
      name: 'Shares',
      links: [],
      nodes: [node('a', ' Beta ( 2, 3 )'), node('b', 'Beta(1, 1, 0, 1)'), node('c', 'Beta(1, 1, 0, 2)')],
    },
    {
      id: 'steps',
      name: 'Steps',
      kind: 'dynamic',
      links: [],
      nodes: [node('a', 'Normal(0, 1)', { timeRole: 'static' })],
    },
    { id: 'plain', name: 'Plain', links: [], nodes: [node('a')] },
  ],
  constructs: [{ id: 'k', kind: 'multinomial', network: 'shares', group: '', spec: { parameter: 'p' } }],
  dataSets: [],
};

test('a set of nodes goes before what the network learned', () => {
  // A null `equivalence` must not appear in the request; the full comparison below would fail if
  // it did.
  const analysis = { scope: { networkId: 'shares', dataSetId: 'c' }, settings: { equivalence: null } };
  expect(hypothesisTestRequest(model, analysis, { interceptTest: true })).toEqual({
    networkId: 'shares',
    dataSet: 'c',
    construct: 'dirichletMultinomial',
    spec: { parameter: 'p' },
    credibleLevel: 0.95,
    thresholds: [],
    classical: { on: true },
    interceptTest: true,
  });
  // Two nodes are enough to take the way of a set although this network has a construct, and the
  // classical tests are then off.
  expect(hypothesisTestRequest(model, analysis, { set: { nodes: ['a', 'b'] } })).toMatchObject({
    set: { nodes: ['a', 'b'], labels: ['a', 'b'], scale: 'probability' },
    classical: { on: false },
  });
  // Naming one node twice satisfies the length of the set, but 'plain' has only one continuous
  // node and no construct to fall back on.
  const plain = { scope: { networkId: 'plain' }, settings: { set: { nodes: ['a', 'a'] } } };
  expect(hypothesisTestRequest(model, plain)).toBeUndefined();
  // Node c has the bounds 0 and 2, and one such node makes the scale of the whole set 'real'.
  expect(parameterScale(model, 'shares', ['a', 'c'])).toBe('real');
});

test('the fixed nodes of a dynamic network are tested by its plan, or its problems are told', () => {
  const request = (networkId: string, given = model) =>
    timeSeriesTestRequest(given, { scope: { networkId }, settings: {} });
  expect(request('plain')).toBeUndefined();
  expect(request('steps')).toMatchObject({ problems: [expect.stringContaining('time table')] });
  // With a horizon the step can be planned, and the problems give way to a step and its options.
  const networks = model.networks.map((each) => ({ ...each, dbn: { horizon: 3 } }));
  expect(request('steps', { ...model, networks })).toMatchObject({
    step: { horizon: 3 },
    config: { credibleLevel: 0.95, thresholds: [] },
  });
});
