/*
 * Pins down what typed notes become as Markdown, and which heading counts as a title.
 */
import { expect, test } from 'vitest';
import { normaliseNoteMarkdown, splitNoteTitle } from './noteMarkdown';

// "NOTE:" has five characters with its colon, one short of a bold lead-in, while "WARNING:" has
// eight. Text between fences keeps its capitals as typed.
test.each([
  ['RISK FACTORS:\nfirst', '### RISK FACTORS\n\nfirst'],
  ['Risk factors:\nfirst', 'Risk factors:\n\nfirst'],
  ['ABC', 'ABC'],
  ['• WARNING: wet floor\n• NOTE: dry', '- **WARNING:** wet floor\n- NOTE: dry'],
  ['[3] Smith 2004\n[4] Jones 2006', '3. Smith 2004\n4. Jones 2006'],
  ['```\nALL CAPS\n```', '```\nALL CAPS\n```'],
  ['- item\n  goes on\n  and on', '- item\n  goes on\n\nand on'],
  ['| a | b |\r\n|---|---|', '| a | b |\n|---|---|'],
])('%j is shown as Markdown', (typed, markdown) => {
  expect(normaliseNoteMarkdown(typed)).toBe(markdown);
});

test('a first heading is the title', () => {
  expect(splitNoteTitle('# Plan \nfirst')).toEqual({ title: 'Plan', body: 'first' });
  expect(splitNoteTitle('Plan\n# Later')).toEqual({ body: 'Plan\n# Later' });
});
