import { expect, test } from 'vitest';
import type { Node, NodeConfiguration } from '../../../common/document/documentTypes';
import { useModelStore } from '../../model/store/modelStore';
import { useApplyProblemFixes } from './problemFixes';
import { modelProblemsNow } from './useModelProblems';

const formula = (id: string, expression: string, more: Partial<NodeConfiguration> = {}): Node => ({
  id,
  name: id,
  configuration: {
    type: 'ContinuousInterval',
    simulated: true,
    table: { type: 'Expression', expressions: [expression] },
    ...more,
  },
});

test('"Fix all" takes nothing away that was typed or drawn, and is one undo step', () => {
  const grid = { type: 'Manual' as const, probabilities: [[0.5], [0.4]] };
  const flags = ['dry', 'hot'].map((id) =>
    formula(id, '', { type: 'Boolean', simulated: undefined, states: ['False', 'True'], table: grid }),
  );
  const given = {
    id: 'M',
    networks: [
      {
        id: 'N',
        name: 'N',
        nodes: [
          ...flags,
          formula('a', 'Normal(1, 1)'),
          formula('b', 'Normal(2, 1)'),
          formula('loss', 'Normal(5, 1)'),
          formula('sum', ''),
          formula('double', 'Arithmetic(2 * a)'),
        ],
        links: ['dry>loss', 'hot>loss', 'a>sum', 'b>sum', 'b>double'].map((ends) => {
          const [parent, child] = ends.split('>');
          return { parent, child };
        }),
      },
    ],
    dataSets: [{ id: 'Case 1', observations: [], results: [] }],
  };
  const { setModel, undo } = useModelStore.getState();
  setModel(given, {});
  const { networks } = useModelStore.getState().model;
  useApplyProblemFixes()();

  const { model, past } = useModelStore.getState();
  const [{ nodes, links }] = model.networks;
  const tableOf = (id: string) => nodes.find((node) => node.id === id)!.configuration.table;
  expect(tableOf('loss')).toMatchObject({
    partitions: ['dry', 'hot'],
    expressions: Array(4).fill('Normal(5, 1)'),
  });
  expect(tableOf('sum')!.expressions).toEqual(['Arithmetic(a + b)']);
  expect(tableOf('dry')).toEqual(grid);
  expect(links).toEqual([...given.networks[0].links, { parent: 'a', child: 'double' }]);
  expect(modelProblemsNow().diagnostics.map(({ nodeId, fix }) => [nodeId, fix!.label])).toEqual([
    ['dry', 'Normalise'],
    ['hot', 'Normalise'],
    ['double', 'Remove link b → double'],
  ]);
  expect(past).toHaveLength(1);
  undo();
  expect(useModelStore.getState().model.networks).toEqual(networks);
});
