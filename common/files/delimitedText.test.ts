import { expect, test } from 'vitest';
import { parseDelimitedText } from './delimitedText';

test.each([
  [
    'quotes, a byte-order mark and ragged rows',
    '\uFEFFname,"size, m"\r\n\r\n"say ""hi""", 2 ,extra\r\nx\r\n',
    ['name', 'size, m', 'column 3'],
    [
      ['say "hi"', '2', 'extra'],
      ['x', '', ''],
    ],
  ],
  [
    'a first row of numbers',
    '1,-2e3\n3,4',
    ['column 1', 'column 2'],
    [
      ['1', '-2e3'],
      ['3', '4'],
    ],
  ],
  ['tabs in the first line', 'a\t"b\nc,d\t5', ['a', '"b'], [['c,d', '5']]],
  ['only a header', 'a,b\n', ['a', 'b'], []],
])('reads %s', (_, text, columns, rows) => {
  expect(parseDelimitedText(text)).toEqual({ columns, rows });
});

test('a blank text holds no table', () => {
  expect(parseDelimitedText(' \r\n\t\n')).toBeUndefined();
});
