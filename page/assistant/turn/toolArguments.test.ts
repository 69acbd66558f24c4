/*
 * Gives parseToolArguments one text after another against a single schema and compares the
 * sentence that comes back. No error, written as undefined, means that the arguments were
 * accepted.
 */
import { expect, test } from 'vitest';
import { parseToolArguments } from './toolArguments';
import type { ToolSchema } from './toolTypes';

const schema: ToolSchema = {
  type: 'object',
  properties: {
    query: { type: 'string' },
    view: { type: 'string', enum: ['network', 'model'] },
    count: { type: 'integer', minimum: 1, maximum: 9 },
    operations: {
      type: 'array',
      maxItems: 2,
      items: { type: 'object', properties: { op: { type: 'string' } }, required: ['op'] },
    },
  },
  required: ['query'],
};

// Null counts as left out, which is fine for "view" but not for the required "query". The case of
// "extra" lacks "query" too, and shows that unknown members are reported first. "constructor" is
// there because every plain object inherits it, so a lookup that is not limited to own members
// would let it pass.
test.each([
  ['{"query":"a","view":null}', undefined],
  [' ', 'arguments.query is required.'],
  ['{"query":', 'The arguments are not valid JSON.'],
  ['[]', 'arguments must be an object.'],
  ['{"query":5}', 'arguments.query must be text.'],
  ['{"query":null}', 'arguments.query is required.'],
  ['{"extra":1}', 'arguments has "extra", which this tool does not take.'],
  ['{"query":"a","constructor":1}', 'arguments has "constructor", which this tool does not take.'],
  [JSON.stringify({ query: 'a'.repeat(2001) }), 'arguments.query is too long.'],
  ['{"query":"a","view":"x"}', 'arguments.view must be one of "network", "model".'],
  ['{"query":"a","count":1.5}', 'arguments.count must be a whole number.'],
  ['{"query":"a","count":10}', 'arguments.count must be at most 9.'],
  ['{"query":"a","operations":[{"op":"x"},{}]}', 'arguments.operations[1].op is required.'],
  ['{"query":"a","operations":[1,2,3]}', 'arguments.operations has more than 2 items.'],
])('the arguments %s: %s', (text, error) => {
  expect(parseToolArguments(text, schema).error).toBe(error);
});
