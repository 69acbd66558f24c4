/*
 * Runs `errorSentence` on errors built by hand: only known codes from file calls get a sentence,
 * the rest keep their own text.
 */
import { expect, test } from 'vitest';
import { errorSentence } from './systemErrors';

/**
 * The raw message differs from each sentence, so a row shows which one came back.
 */
const refused = (code: string, more: object) => Object.assign(new Error(`${code}: raw`), { code, ...more });

test.each([
  [
    refused('ENOSPC', { syscall: 'write', path: '/a/b.csv' }),
    /^The disk of “\/a\/b\.csv” is full\. Make room/,
  ],
  [refused('EISDIR', { syscall: 'read' }), /^The file is a folder, not a file\.$/],
  [refused('ENOENT', { syscall: 'connect' }), /^ENOENT: raw$/],
  [refused('EXDEV', { syscall: 'rename', path: '/a' }), /^EXDEV: raw$/],
  [new Error('Refused: not an item name.'), /^Refused: not an item name\.$/],
  ['text', /^text$/],
])('%s', (error, sentence) => {
  expect(errorSentence(error)).toMatch(sentence);
});
