/*
 * Tests what happens to an expression while it is typed: the findings of the lint, the offered
 * completions, the flattening of line breaks and the blanks around inserted pieces. No editor view
 * is built; the functions are called directly, with a bare EditorState where one is needed. Most
 * tests start from one scope and change single fields of it.
 */
import { EditorState } from '@codemirror/state';
import { expect, test } from 'vitest';
import { completeExpression, expressionCompletions } from './expressionCompletion';
import { singleLine } from './expressionEditor';
import { lintExpression } from './expressionLint';
import type { ExpressionScope } from './expressionScope';
import { setApart } from './setApart';

const functions = {
  Normal: { token: 'Normal', category: 'continuous', parameters: ['Mean', 'Variance'] },
  Arithmetic: { token: 'Arithmetic', category: 'formula', parameters: ['Expression'] },
  TimeSeries: { token: 'TimeSeries', category: 'generated', parameters: [] },
};
/**
 * The node other is known but is no parent. That separates a name without a link from one that no
 * node has, such as nothing, and the two get different codes.
 */
const scope: ExpressionScope = {
  functions,
  allTokens: new Set(Object.keys(functions)),
  parents: [
    { id: 'rain', name: 'Rain', type: 'ContinuousInterval' },
    { id: 'late', name: 'Late', type: 'Boolean', states: ['False', 'True'] },
  ],
  variables: ['c1'],
  nodeIds: ['rain', 'late', 'other'],
  mathFunctions: true,
  wrapToken: 'Arithmetic',
};
/**
 * Each finding is reduced to its code and the text it covers, which checks its position without
 * counting characters.
 */
const found = (text: string, change: Partial<ExpressionScope> = {}) =>
  lintExpression(text, { ...scope, ...change }, false).map(({ code, from, to }) => [
    code,
    text.slice(from, to),
  ]);

// The unclosed bracket is reported at the last typed character, 1, with the Arithmetic wrapper and
// without it. An empty text is not wrapped and has no findings.
test.each<[string, unknown[], Partial<ExpressionScope>?]>([
  ['rain + c1 * Indicator(late, "True")', []],
  ['Normal(0, 4)', []],
  ['rain + other', [['expr.unlinked-parent', 'other']]],
  ['Normal(0, nothing)', [['expr.dangling-parent', 'nothing']]],
  ['(rain + c1', [['expr.unbalanced', '1']]],
  ['(rain + c1', [['expr.unbalanced', '1']], { wrapToken: undefined }],
  ['rain)', [['expr.unbalanced', ')']]],
  ['', []],
])('what is wrong with %j', (text, findings, change) => {
  expect(found(text, change)).toEqual(findings);
});

test('the states are checked where the expression yields one', () => {
  const states = { wrapToken: 'Comparative', comparative: true, states: ['Low', 'High'] };
  // The label "True" is a state of late and not of the node, and it passes because it is compared
  // with late.
  expect(found('if(late == "True", "High", "Hihg")', states).map(([, piece]) => piece)).toEqual(['"Hihg"']);
});

test('completion offers what the expression may name', () => {
  // Mathematical functions are switched off so that the expected labels don't depend on their
  // catalogue.
  const labels = (change: Partial<ExpressionScope> = {}) =>
    expressionCompletions({ ...scope, mathFunctions: false, ...change }).map(({ label }) => label);
  expect(labels()).toEqual(['Normal', 'Arithmetic', 'rain', 'late', 'c1']);
  const lagged = new Map([['rain', 3]]);
  // Without a list of lags only the greatest one, 3, is offered. The slice skips two functions and
  // two parents.
  expect(labels({ lagged }).slice(4)).toEqual(['Previous(rain, 3)', 't', 'dt', 'c1']);
  expect(labels({ lagged, lags: new Map([['rain', [0, 1, 3]]]) }).slice(4, 6)).toEqual([
    'Previous(rain)',
    'Previous(rain, 3)',
  ]);
});

test('completion starts at the name before the caret, or when it is asked for', () => {
  const at = (doc: string, explicit = false) =>
    completeExpression({ state: EditorState.create({ doc }), pos: doc.length, explicit }, scope)?.from;
  // The third case has no name before the caret but was asked for, so the list starts at the caret
  // itself.
  expect([at('2 * ra'), at('2 * '), at('2 * ', true), at('12')]).toEqual([4, undefined, 4, undefined]);
});

test('line breaks become blanks', () => {
  const state = EditorState.create({ doc: 'a + b', extensions: singleLine });
  // The paste replaces the plus sign and the blanks around it. Its last break becomes the blank
  // before b.
  const pasted = state.update({ changes: { from: 1, to: 4, insert: state.toText(' +\r\nc *\n') } });
  expect(pasted.state.doc.toString()).toBe('a + c * b');
});

// A bracket already keeps words apart, so exp() gets no blanks. The point in "1." and ".5" belongs
// to a number, so rain needs one on both sides.
test.each([
  ['0.5', 'Previous(level, 2)', '', '0.5 Previous(level, 2)'],
  ['2 * ', 'rain', 'late', '2 * rain late'],
  ['(', 'exp()', 'x', '(exp()x'],
  ['1.', 'rain', '.5', '1. rain .5'],
])('after %j, %j never joins a word or number', (before, piece, after, text) => {
  expect(before + setApart(before, piece, after) + after).toBe(text);
});
