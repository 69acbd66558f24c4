/*
 * Asks the table route for single nodes of a small model, with a hand-made context in place of a
 * running engine. One node has a table that follows from its expression, one has no states, and
 * one does not exist.
 */
import { expect, it } from 'vitest';
import type { Model } from '../../common/document/documentTypes';
import type { RouteContext } from '../work/routeContext';
import { neverStop } from '../work/stop';
import { nodeTable } from './reads';

it('tables one node, whatever is wrong with the rest of the model', async () => {
  const configuration = { type: 'Boolean', states: ['No', 'Yes'] };
  const nodes = [
    { id: 'a', name: 'A', configuration },
    {
      id: 'x',
      name: 'X',
      configuration: { ...configuration, table: { type: 'Expression', expressions: ['Comparative(!a)'] } },
    },
    {
      id: 'free',
      name: 'Free',
      configuration: {
        type: 'ContinuousInterval',
        simulated: true,
        table: { type: 'Expression', expressions: ['Normal(0, 1)'] },
      },
    },
  ];
  const model = {
    networks: [{ id: 'n', name: 'N', nodes, links: [{ parent: 'a', child: 'x' }] }],
  } as unknown as Model;
  // The route uses just the document lookup and the stop signal here, so the cast stands in for
  // the rest of the context.
  const context = {
    documents: { of: async () => ({ token: 't', model }) },
    stop: neverStop,
  } as unknown as RouteContext;
  // Rows are the states of “X” and columns those of “A”, both No then Yes. For A = No the negation
  // holds, so the first column puts 0 on No and 1 on Yes.
  expect(await nodeTable({ node: 'x', network: 'n' }, context)).toEqual({
    modelToken: 't',
    results: {
      x: {
        probabilities: [
          [0, 1],
          [1, 0],
        ],
      },
    },
  });
  await expect(nodeTable({ node: 'free' }, context)).rejects.toThrow('“Free” has no states of its own');
  await expect(nodeTable({ node: 'y' }, context)).rejects.toThrow('The model has no node “y”.');
});
