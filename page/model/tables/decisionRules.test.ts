/*
 * Checks that decision rules keep their meaning as they pass between three forms: rule trees, one
 * expression text, and a probability grid. Fixed cases pin the exact text that is written and the
 * trees that are read back, while random rules compare all the forms with each other. The cases
 * share one network, whose four parents each have another node type, since a test of a state is
 * written differently for each. The last test builds small models of its own and refreshes their
 * tables in place.
 */
import { expect, test } from 'vitest';
import type { Network } from '../../../common/document/documentTypes';
import type { ConditionTree, DecisionRulesSpec } from '../../../common/document/tableTypes';
import { seededRandom } from '../../../common/learning/seededRandom';
import {
  compileDecisionRules,
  decisionRulesTable,
  refreshRuleTables,
  rulesMatchExpression,
} from './decisionRules';
import { readDecisionRules } from './readDecisionRules';
import { childNetwork, nodeIn, nodeOf, yieldedValues } from './testing/tableTestNetwork';

/**
 * Quotes, backslashes, "&&" and a lone parenthesis stand inside labels, so that writing must
 * escape them and reading must not split or balance within quoted text.
 */
const STATES = ['Low', 'He said "no"', 'C:\\ && (x'];
/**
 * "Child" has to stay last: the random test takes every node before it as a parent. The state
 * "1.50" is written as the number 1.5 and must still lead back to its own label.
 */
const network = childNetwork([
  nodeOf('Weather', 'Labelled', ['Dry', 'Rain || "hail"', 'Snow\\']),
  nodeOf('Alarm', 'Boolean', ['No', 'Yes']),
  nodeOf('Risk', 'Ranked', ['Low', 'High']),
  nodeOf('Count', 'DiscreteReal', ['0', '1.50', '-2']),
  nodeOf('Child', 'Labelled', STATES),
]);
const child = nodeIn(network, 'Child');
const spec = (condition: ConditionTree, state = 'Low'): DecisionRulesSpec => ({
  rules: [{ id: 'r', condition, outcome: { kind: 'state', state } }],
  otherwise: { kind: 'state', state: 'C:\\ && (x' },
});
const is = (parentId: string, state: string, negate?: boolean): ConditionTree => ({
  kind: 'discrete',
  parentId,
  state,
  negate,
});
const group = (join: 'all' | 'any' | 'odd', children: ConditionTree[], negate?: boolean): ConditionTree => ({
  kind: 'group',
  join,
  negate,
  children,
});
const written = (rules: DecisionRulesSpec) => {
  const compiled = compileDecisionRules(network, child, rules);
  return compiled.type === 'Expression' ? compiled.expressions[0] : '';
};

// A Boolean parent counts as a truth value only inside a gate, so a lone one becomes
// not(not(Alarm)), and a group with one in it is written as and(...) instead of with "&&". Risk2
// is no parent, so its test falls through to a plain comparison with the quoted label.
test.each<[string, ConditionTree]>([
  [
    'Weather=="Dry" && (Temp > 30)',
    group('all', [is('Weather', 'Dry'), { kind: 'numeric', lhs: ' Temp', op: '>', rhs: '30' }]),
  ],
  ['not(not(Alarm))', group('all', [is('Alarm', 'Yes')])],
  ['not(Alarm)', is('Alarm', 'Yes', true)],
  ['not(and(Alarm, Weather!="Dry"))', group('all', [is('Alarm', 'Yes'), is('Weather', 'Dry', true)], true)],
  [
    'Indicator(Risk,"High") < 0.5 || Count == 1.5',
    group('any', [is('Risk', 'High', true), is('Count', '1.50')]),
  ],
  [
    'Weather=="Dry" && (Risk2=="a" || Count != 0)',
    group('all', [is('Weather', 'Dry'), group('any', [is('Risk2', 'a'), is('Count', '0', true)])]),
  ],
  ['!(xor(Weather=="Dry", Count == 0))', group('odd', [is('Weather', 'Dry'), is('Count', '0')], true)],
])('writes the condition %s', (condition, tree) => {
  expect(written(spec(tree))).toBe(`Comparative(if(${condition}, "Low", "C:\\\\ && (x"))`);
});

test('random rules: the expression, the grid and the rules read back all say the same', () => {
  const { rnd } = seededRandom();
  const pick = <T>(list: readonly T[]) => list[Math.floor(rnd() * list.length)];
  const parents = network.nodes.slice(0, -1);
  const tree = (depth: number): ConditionTree => {
    if (depth === 0 || rnd() < 0.4) {
      const { id, configuration } = pick(parents);
      return is(id, pick(configuration.states!), rnd() < 0.4);
    }
    const children = Array.from({ length: 2 + Math.floor(rnd() * 2) }, () => tree(depth - 1));
    return group(pick(['all', 'any', 'odd']), children, rnd() < 0.3);
  };
  for (let round = 0; round < 300; round++) {
    // A group that holds only an empty group always applies. In the expression it ends the chain,
    // so rules after it are dropped there, and in the grid they are never reached.
    const rules: DecisionRulesSpec = {
      rules: Array.from({ length: Math.floor(rnd() * 4) }, (_, i) => ({
        id: String(i),
        condition: rnd() < 0.1 ? group('all', [group('any', [])]) : tree(3),
        outcome: { kind: 'state', state: pick(STATES) },
      })),
      otherwise: { kind: 'state', state: pick(STATES) },
    };
    const expression = written(rules);
    const grid = decisionRulesTable(network, child, rules);
    // Each outcome is a single state, so a column holds one 1, and the row where it stands names
    // the state.
    const states = grid[0].map((_, column) => STATES[grid.findIndex((row) => row[column] === 1)]);
    expect(yieldedValues(network, child, expression), expression).toEqual(states);
    const read = readDecisionRules(network, child, expression)!;
    // Grids are compared, not rules, because the rules read back may be fewer or shaped
    // differently and still mean the same.
    expect(decisionRulesTable(network, child, read), expression).toEqual(grid);
    expect(rulesMatchExpression(network, child, read, expression)).toBe(true);
  }
});

test.each([
  [
    'a number compared before its negation',
    '!Count == 1',
    { kind: 'numeric', lhs: '!Count', op: '==', rhs: '1' },
  ],
  [
    'chains of both operators',
    'Alarm && Weather == "Dry" || Alarm',
    group('any', [group('all', [is('Alarm', 'Yes'), is('Weather', 'Dry')]), is('Alarm', 'Yes')]),
  ],
  ['a ranked parent against a label', 'Risk == "High"', undefined],
  ['a gate with one input', 'xor(Alarm)', undefined],
  ['a ranked parent as a truth value', 'Risk && Alarm', undefined],
])('reads %s', (_what, condition, tree) => {
  // Both outcomes are alike, as only the condition matters. Where it can't be read, the expected
  // tree is undefined.
  const read = readDecisionRules(network, child, `Comparative(if(${condition}, "Low", "Low"))`);
  expect(read?.rules[0].condition).toEqual(tree);
});

test('at most 64 rules are read back', () => {
  const chain = (count: number): string => (count ? `if(Alarm, "Low", ${chain(count - 1)})` : '"Low"');
  const read = (count: number) =>
    readDecisionRules(network, child, `Comparative(${chain(count)})`)?.rules.length;
  // One rule too many makes the whole reading fail; the chain is not cut off at 64.
  expect([read(64), read(65)]).toEqual([64, undefined]);
});

test('tables of a file are written anew from their rules, unless edited by hand or too large', () => {
  // The distribution makes the rules compile to a grid instead of an expression. With two states
  // of Big, column b0 gets [1, 0] from the rule and b1 gets [0.5, 0.5].
  const rules: DecisionRulesSpec = {
    ...spec(is('Big', 'b0')),
    otherwise: { kind: 'dist', probs: [0.5, 0.5] },
  };
  // No rule yields a 9, so finding it afterwards shows that the table was left alone.
  const table = { mode: 'rules', rules, probabilities: [[9], [9]] } as const;
  const refreshed = (states: number, more: object = {}) => {
    const big = nodeOf(
      'Big',
      'Labelled',
      Array.from({ length: states }, (_, i) => `b${i}`),
    );
    const node = nodeOf('Child', 'Labelled', ['Low', 'High'], {
      ...table,
      probabilities: [[9], [9]],
      ...more,
    });
    const model: { networks: Network[]; dataSets: [] } = {
      networks: [childNetwork([big, node])],
      dataSets: [],
    };
    refreshRuleTables(model);
    return model.networks[0].nodes[1].configuration.table!.probabilities;
  };
  expect(refreshed(2)).toEqual([
    [1, 0.5],
    [0, 0.5],
  ]);
  expect(refreshed(2, { manualEdited: true })).toEqual([[9], [9]]);
  // Two rows over 500,001 columns come to 1,000,002 cells.
  expect(refreshed(500_001)).toEqual([[9], [9]]);
});
