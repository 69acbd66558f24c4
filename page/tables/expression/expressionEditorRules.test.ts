/*
 * Tests how the place of an expression is worked out from a node and its network, and what follows
 * from it: starting expressions, picked functions, unused parents, guided calls, state edges and
 * lint findings. The tests share one small set of functions and one network in which total is the
 * child of the other nodes. Most go through the place helper, which joins both with the node in
 * question. The last test swaps in a dynamic network with a single lagged link.
 */
import { expect, test } from 'vitest';
import type { Network, Node, NodeType } from '../../../common/document/documentTypes';
import { wrapInToken } from '../../../common/expressions/expressionCall';
import { functionPickerSections } from '../picker/functionPickerSections';
import {
  expressionPlace,
  fixedStateEdges,
  pickedExpression,
  presentCall,
  startingExpression,
  unusedParents,
} from './expressionEditorRules';
import { lintExpression } from './expressionLint';
import { guidedCall } from './guidedCall';

const law = (token: string, ...parameters: string[]) => ({
  token,
  parameters,
  category: 'continuous',
  truncatable: token !== 'TNormal',
});
const formula = (token: string, ...parameters: string[]) => ({ token, parameters, category: 'formula' });
const functions = {
  Arithmetic: formula('Arithmetic', 'Expression'),
  Comparative: formula('Comparative', 'Expression'),
  MultinomialLogit: formula('MultinomialLogit', 'Predictors'),
  CompoundSum: formula('CompoundSum', 'Severity', 'Frequency'),
  TimeSeries: formula('TimeSeries'),
  Normal: law('Normal', 'Mean', 'Variance'),
  TNormal: law('TNormal', 'Mean', 'Variance', 'Lower bound', 'Upper bound'),
};
const meta = {
  functions,
  nodeTypes: {
    ContinuousInterval: { functions: ['TimeSeries', 'Arithmetic', 'Normal', 'CompoundSum'] },
    Ranked: {
      functions: ['TNormal', 'MultinomialLogit'],
      constraints: { TNormal: { lockedParameters: { 'Lower bound': 0, 'Upper bound': 1 } } },
    },
    Labelled: { functions: ['Comparative', 'MultinomialLogit'] },
  },
};

const node = (id: string, type: NodeType, states: string[] = []): Node => ({
  id,
  name: id,
  configuration: { type, states },
});
/**
 * The simulated parent makes total a drawn node, so functions that need draws, such as
 * CompoundSum, are offered to it.
 */
const claim: Node = {
  id: 'claim',
  name: 'claim',
  configuration: { type: 'ContinuousInterval', simulated: true },
};
const count = node('count', 'IntegerInterval');
const risk = node('risk', 'Ranked', ['Low', 'High']);
const site = node('site', 'Labelled', ['A "1"', 'B']);
const total = node('total', 'ContinuousInterval', ['0 - 2', '2 - Infinity']);
const nodes = [count, claim, risk, site, total];
/**
 * Each node before the last becomes a parent of total, so total must stay at the end of the list.
 * The order of the links is also the order of the parents.
 */
const network: Network = {
  id: 'net',
  name: 'net',
  nodes,
  links: nodes.slice(0, -1).map(({ id }) => ({ parent: id, child: 'total' })),
};
const place = (child: Node, ...partition: [ids?: string[], partitioned?: boolean]) =>
  expressionPlace(meta, network, child, ...partition);

test('a node starts with what its type allows first', () => {
  // The order in nodeTypes doesn't decide alone: TimeSeries and Arithmetic come first but are
  // formulas, and the first law, Normal, goes before them.
  expect(startingExpression(place(total))).toBe('Normal(0, 4)');
  // A ranked node has its own mean and variance, 0.5 and 0.01; the bounds 0 and 1 are its locked
  // parameters.
  expect(startingExpression(place(risk))).toBe('TNormal(0.5, 0.01, 0, 1)');
  // A labelled node starts with its first state as a literal, whose inner quotes have to be
  // escaped.
  expect(startingExpression(place(site))).toBe(String.raw`Comparative("A \"1\"")`);
  // The metadata has no entry for IntegerInterval, so there is no function to start with.
  expect(startingExpression(place(count))).toBeUndefined();
});

test('choosing a function or a formula writes it with its arguments', () => {
  const pick = (child: Node, wanted: string, present = '') => {
    const at = place(child);
    const entries = functionPickerSections(at.offered, at.catalogue).flatMap((section) => section.entries);
    return pickedExpression(at, entries.find(({ id }) => id.startsWith(wanted))!, present);
  };
  // The frequency, at position 1, looks for a parent of whole numbers and finds count; the
  // severity takes claim, though count is linked first.
  expect(pick(total, 'fn:CompoundSum')).toBe('CompoundSum(claim, count)');
  // Nothing is drawn below fixed states.
  expect(place(node('alone', 'ContinuousInterval', ['0 - 2'])).offered).toEqual(['Arithmetic', 'Normal']);
  // The argument is the recipe's own seed, so only the Arithmetic call around it is checked.
  expect(pick(total, 'recipe:sqrt')).toMatch(/^Arithmetic\(sqrt\(.+\)\)$/);
  expect(pick(risk, 'fn:MultinomialLogit')).toBe('MultinomialLogit(0)');
  // A logit that is there already stays as it is, so that its predictors aren't overwritten.
  expect(pick(risk, 'fn:MultinomialLogit', 'MultinomialLogit(claim)')).toBeUndefined();
});

test('a partition has neither its labelled parents nor functions of whole nodes', () => {
  // Both parents are split by, yet risk stays in scope because a ranked state has a number that a
  // formula can use. CompoundSum is gone, since it takes a node for an argument.
  const { offered, scope, numericPartitionParents } = place(total, ['risk', 'site'], true);
  expect(offered).toEqual(['Arithmetic', 'Normal']);
  expect(scope.parents.map(({ id }) => id)).toEqual(['count', 'claim', 'risk']);
  expect(numericPartitionParents.map(({ id }) => id)).toEqual(['risk']);
});

test('a parent counts as read outside quotes, in any of the expressions, or by a call that reads all', () => {
  const { parents } = place(total).scope;
  const unused = (...expressions: string[]) => unusedParents(parents, expressions).map(({ id }) => id);
  // Here claim stands only inside quotes and counts is a longer word than count, so neither parent
  // is read. The second expression alone saves risk.
  expect(unused('Indicator(site, "claim") + counts', 'risk * 2')).toEqual(['count', 'claim']);
  expect(unused('sumParents()')).toEqual([]);
});

test('an expression is read into the parameters of its function', () => {
  // Normal has two parameters, so the third and fourth arguments are read as the window that cuts
  // it off.
  const cut = guidedCall(place(total), 'Normal', 'Normal(claim + 1, 4, 0, 1e30)');
  expect(cut).toMatchObject({ args: ['claim + 1', '4'], window: ['0', '1e30'] });
  // The typed bounds -5 and 5 give way to the locked 0 and 1.
  const ranked = guidedCall(place(risk), 'TNormal', 'TNormal(0.3, 0.1, -5, 5)');
  expect(ranked.args).toEqual(['0.3', '0.1', '0', '1']);
  // A bare formula is read as if it stood inside Arithmetic.
  expect(presentCall(place(total), 'claim + count')).toMatchObject({ key: 'Arithmetic' });
});

test('fixed states lie on the number line', () => {
  // The two states share the edge 2, which is listed once: two intervals give three edges.
  expect(fixedStateEdges(total)).toEqual([0, 2, Number.POSITIVE_INFINITY]);
  // Ranked states divide the range from 0 to 1 evenly, so edge i of two states lies at i / 2.
  expect(fixedStateEdges(risk)).toEqual([0, 0.5, 1]);
  expect(fixedStateEdges({ ...total, configuration: { ...total.configuration, simulated: true } })).toEqual(
    [],
  );
});

test('a law made of counts stands alone, as a formula would not', () => {
  const { wrapToken, allTokens } = place(total).scope;
  // Sensitivity is not in the catalogue above; allTokens knows it through BETA_COUNT_LAWS. The
  // name max is no such token, so its call is wrapped.
  expect(wrapInToken('Sensitivity(30, 32)', wrapToken!, allTokens)).toBe('Sensitivity(30, 32)');
  expect(wrapInToken('max(30, 32)', wrapToken!, allTokens)).toBe('Arithmetic(max(30, 32))');
});

test('the first step reads this step of any other node, whatever the links give later', () => {
  // Later steps may read claim only from the step before, and count not at all, as it has no link.
  const links = [{ parent: 'claim', child: 'total', lag: 1 }];
  const dynamic: Network = { ...network, kind: 'dynamic', links };
  const wrong = (text: string, firstStep: boolean) => {
    const { scope } = expressionPlace(meta, dynamic, total, [], false, firstStep);
    return lintExpression(text, scope, false).map(({ code }) => code);
  };
  // In the first step the readable names are the network's nodes except total itself, so the
  // missing link to count doesn't matter.
  expect(wrong('claim + count', true)).toEqual([]);
  expect(wrong('claim + count', false)).toEqual(['expr.lagged-plain', 'expr.unlinked-parent']);
  expect(wrong('Previous(claim)', true)).toEqual(['expr.previous-first-step']);
  expect(wrong('Previous(claim)', false)).toEqual([]);
});
