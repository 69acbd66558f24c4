import { expect, test } from 'vitest';
import type { Node, NodeConfiguration } from '../../../common/document/documentTypes';
import { useModelStore } from '../../model/store/modelStore';
import { applyProblemFixes } from './problemFixes';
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
  const flag = (id: string, table: NodeConfiguration['table'] = grid) =>
    formula(id, '', { type: 'Boolean', simulated: undefined, states: ['False', 'True'], table });
  const gate = (fn: 'or' | 'noisyor') => {
    const expression = fn === 'or' ? 'if(or(dry), "True", "False")' : 'noisyor(dry,0.9,0)';
    const boolean = { fn, parentIds: ['dry'], probs: { dry: '0.9' }, leak: '0' };
    return {
      type: 'Expression' as const,
      mode: 'boolean' as const,
      expressions: [`Comparative(${expression})`],
      boolean,
    };
  };
  const given = {
    id: 'M',
    networks: [
      {
        id: 'N',
        name: 'N',
        nodes: [
          flag('dry'),
          flag('hot'),
          flag('fire', gate('or')),
          flag('smoke', gate('noisyor')),
          // "hot" has taken the place of "dry".
          flag('steam', gate('or')),
          formula('a', 'Normal(1, 1)'),
          formula('b', 'Normal(2, 1)'),
          formula('loss', 'Normal(5, 1)'),
          formula('sum', ''),
          formula('double', 'Arithmetic(2 * a)'),
        ],
        links: [
          ...['dry>fire', 'hot>fire', 'dry>smoke', 'hot>smoke', 'hot>steam'],
          ...['dry>loss', 'dry>sum', 'b>double'],
        ].map((ends) => {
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
  applyProblemFixes();

  const { model, past } = useModelStore.getState();
  const [{ nodes, links }] = model.networks;
  const tableOf = (id: string) => nodes.find((node) => node.id === id)!.configuration.table;
  expect(tableOf('fire')!.expressions).toEqual(['Comparative(if(or(dry,hot), "True", "False"))']);
  expect(tableOf('steam')!.expressions).toEqual(['Comparative(if(or(hot), "True", "False"))']);
  expect(tableOf('sum')!.partitions).toEqual(['dry']);
  for (const id of ['dry', 'smoke', 'loss'])
    expect(tableOf(id), id).toEqual(
      given.networks[0].nodes.find((node) => node.id === id)!.configuration.table,
    );
  expect(links).toEqual([...given.networks[0].links, { parent: 'a', child: 'double' }]);
  const left = modelProblemsNow().diagnostics.filter(({ fix }) => fix);
  expect(left.map(({ nodeId, fix, otherFix }) => [nodeId, fix!.label, otherFix?.label])).toEqual([
    ['dry', 'Normalise', undefined],
    ['hot', 'Normalise', undefined],
    ['smoke', 'Add input hot with strength 0.5', 'Remove link hot → smoke'],
    ['loss', 'Remove link dry → loss', undefined],
    ['double', 'Remove link b → double', undefined],
  ]);
  expect(past).toHaveLength(1);
  undo();
  expect(useModelStore.getState().model.networks).toEqual(networks);
});
