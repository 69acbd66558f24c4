/*
 * Feeds the block parser small texts and compares the complete list of blocks. The samples centre
 * on the borders between blocks: where a paragraph ends, which lines continue an item, and what
 * falls back to plain text.
 */
import { expect, test } from 'vitest';
import { isAllCaps, parseMarkdownBlocks } from './markdownBlocks';

test.each([
  ['#### Four', [{ kind: 'h', level: 4, text: 'Four' }]],
  ['##### Five\n#one', [{ kind: 'p', text: '##### Five #one' }]],
  ['3) three\n   goes on\n4) four', [{ kind: 'ol', items: ['three goes on', 'four'], start: 3 }]],
  [
    'Text\r\non\n- a\n* b\nafter',
    [
      { kind: 'p', text: 'Text on' },
      { kind: 'ul', items: ['a', 'b'] },
      { kind: 'p', text: 'after' },
    ],
  ],
  ['| a \\| b | c |\n|:--|--:|\n| 1 |', [{ kind: 'table', head: ['a | b', 'c'], rows: [['1']] }]],
  [
    '| no table\ntext',
    [
      { kind: 'p', text: '| no table' },
      { kind: 'p', text: 'text' },
    ],
  ],
  ['$$ a +\n b $$', [{ kind: 'math', text: 'a + b' }]],
  [
    '```js\n# x\n\n  y\n```\n> q\n>r',
    [
      { kind: 'code', text: '# x\n\n  y' },
      { kind: 'quote', text: 'q r' },
    ],
  ],
  ['![Plan](image:plan)', [{ kind: 'img', alt: 'Plan', src: 'image:plan' }]],
])('the blocks of %j', (text, blocks) => {
  expect(parseMarkdownBlocks(text)).toEqual(blocks);
});

test('a heading in capitals is a label', () => {
  // "USA" has no small letters either, but its three capitals are one short of the four required;
  // "ÄÖÜ Ä" has exactly four.
  expect(['RISK FACTORS', 'ÄÖÜ Ä', 'USA', 'Risk'].map(isAllCaps)).toEqual([true, true, false, false]);
});
