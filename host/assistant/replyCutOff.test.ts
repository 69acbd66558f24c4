/*
 * Holds two lists of sample replies, finished and cut off, against the judgement of whether a
 * reply broke off. The second test repeats the cut-off list with the provider's word that the
 * answer ended normally.
 */
import { expect, test } from 'vitest';
import { replyLooksCutOff } from './replyCutOff';

/**
 * Several end without a full stop: a list of two items, a table, a closed code fence, a closed
 * tag.
 */
const FINISHED = [
  'Done.',
  'Two steps\n- first\n- second',
  '| a | b |\n| 1 | 2 |',
  'So:\n```\nx = 1\n```',
  'The node: {"a": {"b": "}"}}',
  '<brief>goal</brief> Shall I go on?',
  '<brief>goal</brief>',
  '{"message": "All nodes are there.", "reviewModel": true}',
  '{"brief": {"goal": "x"}} and then',
];
const CUT_OFF = [
  '',
  '<review> <REVIEW/>',
  'Here are the steps:',
  'Done 🙂',
  'Steps\n- only',
  '<think>planning the answer.',
  '<think>x</think> The answer is 4',
  '<think>x</think> Yes. <thinking>But.',
  'The node {"a": 1.',
  '<brief>goal.',
  '<modelBrief>goal</modelBrief> Next I will',
  'Look. {"message": "Next I will", "reviewModel": false} Done.',
];

test('a text is judged by its end and by what it leaves open', () => {
  // Comparing the misjudged texts with an empty list makes a failure show them.
  expect(FINISHED.filter((text) => replyLooksCutOff(text))).toEqual([]);
  expect(CUT_OFF.filter((text) => !replyLooksCutOff(text))).toEqual([]);
});

test('when the provider says that the answer ended normally, only what is left open counts', () => {
  // A missing full stop is now forgiven, but an unclosed tag or brace is not.
  const judged = CUT_OFF.filter((text) => replyLooksCutOff(text, { endedNormally: true }));
  expect(judged).toEqual([
    '<think>planning the answer.',
    '<think>x</think> Yes. <thinking>But.',
    'The node {"a": 1.',
    '<brief>goal.',
  ]);
});
