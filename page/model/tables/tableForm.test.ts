/*
 * Checks how a table's form is told from its mode, its records and its expression, and how grids
 * and authored forms are remembered. The form cases put a table on node N below a Boolean and a
 * labelled parent and classify it there. The later tests call the stash helpers directly or on a
 * network with a single node.
 */
import { expect, test } from 'vitest';
import type { Node } from '../../../common/document/documentTypes';
import type { BooleanFunctionSpec, DecisionRulesSpec, NodeTable } from '../../../common/document/tableTypes';
import { classifyTableForm } from './tableForm';
import { manualStashOf, withAuthored, withoutAuthored } from './tableStash';
import { childNetwork, nodeIn, nodeOf } from './testing/tableTestNetwork';

const parents = [nodeOf('A', 'Boolean', ['False', 'True']), nodeOf('L', 'Labelled', ['x', 'y'])];
const formOf = (table: NodeTable, more: Node[] = []) => {
  const network = childNetwork([...parents, ...more, nodeOf('N', 'Boolean', ['False', 'True'], table)]);
  return classifyTableForm(network, nodeIn(network, 'N'));
};

const gate = 'Comparative(if(or(A), "True", "False"))';
const flat = 'Comparative(if(L=="x", "True", "False"))';
/**
 * The second condition sits in the else branch, which makes this more than the one flat rule
 * above.
 */
const nested = 'Comparative(if(L=="x", "True", if(not(A), "True", "False")))';
const spec: BooleanFunctionSpec = { fn: 'or', parentIds: ['A'] };
/**
 * Says the same as `flat`: True where L is x, otherwise False. Beside `nested` the record is
 * therefore out of date.
 */
const rules: DecisionRulesSpec = {
  rules: [
    {
      id: 'r',
      condition: { kind: 'discrete', parentId: 'L', state: 'x' },
      outcome: { kind: 'state', state: 'True' },
    },
  ],
  otherwise: { kind: 'state', state: 'False' },
};
const asymmetric = { fragments: [], rules: [] };

// A mode holds only while its record agrees with the expression. Comparative("True") contradicts
// the `or` record, so the mode is dropped and the plain expression is left; `nested` contradicts
// `rules` but is itself read as rules. A function without inputs counts as live with no
// comparison, which is why the old gate beside the grid does no harm.
test.each<[string, string, NodeTable]>([
  ['boolean', 'a live record', { type: 'Expression', mode: 'boolean', boolean: spec, expressions: [gate] }],
  [
    'expression',
    'a record that the expression left behind',
    { type: 'Expression', mode: 'boolean', boolean: spec, expressions: ['Comparative("True")'] },
  ],
  [
    'boolean',
    'a grid of its record, beside an old expression',
    { type: 'Manual', mode: 'boolean', boolean: { fn: 'or', parentIds: [] }, expressions: [gate] },
  ],
  ['boolean', 'an expression that reads as a gate', { type: 'Expression', expressions: [gate] }],
  ['rules', 'a live record', { type: 'Expression', mode: 'rules', rules, expressions: [flat] }],
  [
    'rules',
    'rules of another expression, which reads as rules',
    { type: 'Expression', mode: 'rules', rules, expressions: [nested] },
  ],
  ['expression', 'one flat rule', { type: 'Expression', expressions: [flat] }],
  ['expression', 'a chosen form', { type: 'Expression', mode: 'expression', expressions: [nested] }],
  ['asymmetric', 'a record', { type: 'Manual', asymmetric }],
  ['manual', 'a chosen form', { type: 'Manual', mode: 'manual', asymmetric, boolean: spec }],
  ['partitioned', 'partitions', { partitions: ['L'], expressions: [gate] }],
  ['manual', 'nothing', {}],
])('%s: %s', (form, _what, table) => {
  expect(formOf(table).form).toBe(form);
});

// Only the shown form changes: the stored one stays boolean, and its record stays live.
test('below a simulated parent a grid form is shown as an expression', () => {
  const simulated: Node = {
    id: 'S',
    name: 'S',
    configuration: { type: 'ContinuousInterval', simulated: true },
  };
  const info = formOf({ type: 'Expression', mode: 'boolean', boolean: spec, expressions: [gate] }, [
    simulated,
  ]);
  expect(info).toMatchObject({
    form: 'expression',
    storedForm: 'boolean',
    simParent: true,
    liveBooleanStash: spec,
  });
});

test('only a grid of the user takes the place of the kept one', () => {
  const manualStash = { probabilities: [[1]] };
  const table: NodeTable = { type: 'Manual', probabilities: [[0.5], [0.4]], manualStash };
  // Gives the first cell of the grid that would be kept: 0.5 means that the present grid was
  // taken, 1 that the earlier stash stayed.
  const kept = (more: NodeTable) => {
    const network = childNetwork([nodeOf('N', 'Boolean', ['No', 'Yes'], { ...table, ...more })]);
    return manualStashOf(network, nodeIn(network, 'N'))!.probabilities[0][0];
  };
  // The first three cases take the present grid: no mode, a form's grid edited by hand, and
  // expression mode with nothing kept so far. Grids written by a function or an expression, and
  // the even one, leave the stash alone.
  expect([
    kept({}),
    kept({ mode: 'boolean', manualEdited: true }),
    kept({ mode: 'expression', manualStash: undefined }),
    kept({ mode: 'boolean' }),
    kept({ exprGenerated: true }),
    kept({ type: 'Expression' }),
    // Every node starts with such a grid.
    kept({ probabilities: [[0.5], [0.5]] }),
  ]).toEqual([0.5, 0.5, 0.5, 1, 1, 1, 1]);
});

test('the list of authored forms holds each once, and is left out when empty', () => {
  // Adding the same form a second time must not lengthen the list.
  const authored = withAuthored({ authored: withAuthored({}, 'manual') }, 'manual');
  expect(authored).toEqual(['manual']);
  // Taking out the last entry gives undefined, not an empty list; taking out a form that isn't
  // listed changes nothing.
  expect([withoutAuthored({ authored }, 'manual'), withoutAuthored({ authored }, 'rules')]).toEqual([
    undefined,
    ['manual'],
  ]);
});
