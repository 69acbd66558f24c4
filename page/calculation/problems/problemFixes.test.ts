/*
 * Runs applyProblemFixes once on the real store, with a model that mixes fixes that only add with
 * fixes that would remove or rewrite something. It then compares tables, links, the fixes still on
 * offer and the undo history with what was given.
 */
import { expect, test } from 'vitest';
import type { Node, NodeConfiguration } from '../../../common/document/documentTypes';
import { useModelStore } from '../../model/store/modelStore';
import { applyProblemFixes } from './problemFixes';
import { modelProblemsNow } from './useModelProblems';

/**
 * The extra settings are spread last, so they can replace the defaults above them, the type and
 * the table included.
 */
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
  // The one column of the default grid adds up to 0.5 + 0.4 = 0.9, so such a node is offered
  // "Normalise". That would change typed numbers, so it must not be applied here.
  const flag = (id: string, table: NodeConfiguration['table'] = grid) =>
    formula(id, '', { type: 'Boolean', simulated: undefined, states: ['False', 'True'], table });
  // Both kinds of gate read "dry" alone, so a link from "hot" to such a node is one that its table
  // does not use.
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
          // It counts as long as no link feeds the input.
          formula('fed', 'Arithmetic(3 * a)', { input: true }),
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
  // Kept from the store after loading, so that the undo at the end is measured against what the
  // store held.
  const { networks } = useModelStore.getState().model;
  applyProblemFixes();

  const { model, past } = useModelStore.getState();
  const [{ nodes, links }] = model.networks;
  const tableOf = (id: string) => nodes.find((node) => node.id === id)!.configuration.table;
  // "sum" has an empty expression, so splitting it by "dry" loses nothing. "loss" has the same
  // parent but a typed formula, and is among the tables that must stay equal to the given ones.
  expect(tableOf('sum')!.partitions).toEqual(['dry']);
  for (const id of ['dry', 'fire', 'smoke', 'steam', 'loss'])
    expect(tableOf(id), id).toEqual(
      given.networks[0].nodes.find((node) => node.id === id)!.configuration.table,
    );
  // Both formulas name "a" without a link from it. The new links are expected after the given
  // ones, in this order.
  const added = ['double', 'fed'].map((child) => ({ parent: 'a', child }));
  expect(links).toEqual([...given.networks[0].links, ...added]);
  // What is still offered would delete a drawn link or rewrite a typed grid. "double" keeps its
  // link from "b", although its formula reads only "a".
  const left = modelProblemsNow().diagnostics.filter(({ fix }) => fix);
  expect(left.map(({ nodeId, fix }) => [nodeId, fix!.label])).toEqual([
    ['dry', 'Normalise'],
    ['hot', 'Normalise'],
    ['fire', 'Remove link hot → fire'],
    ['smoke', 'Remove link hot → smoke'],
    ['steam', 'Remove link hot → steam'],
    ['loss', 'Remove link dry → loss'],
    ['double', 'Remove link b → double'],
  ]);
  // The partitions of "sum" and the two links are separate edits, yet they must form a single
  // entry that one undo takes back.
  expect(past).toHaveLength(1);
  undo();
  expect(useModelStore.getState().model.networks).toEqual(networks);
});
