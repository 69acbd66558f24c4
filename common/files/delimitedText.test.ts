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
  [
    'semicolons with decimal commas',
    'Jahr;Schaden;"Ort; Land"\n2020;1,5;"A, B"\n2021;1.250;v1.2\n2022;-1.234,75;',
    ['Jahr', 'Schaden', 'Ort; Land'],
    [
      ['2020', '1.5', 'A, B'],
      ['2021', '1250', 'v1.2'],
      ['2022', '-1234.75', ''],
    ],
  ],
  ['semicolons with decimal points', 'a;b\n1.250;2', ['a', 'b'], [['1.250', '2']]],
  [
    'a first row of numbers with decimal commas',
    '1,5;2\n3;4',
    ['column 1', 'column 2'],
    [
      ['1.5', '2'],
      ['3', '4'],
    ],
  ],
  ['commas beside semicolons', 'name,codes\nx,a;b', ['name', 'codes'], [['x', 'a;b']]],
  [
    'line breaks in quoted cells',
    'site,"Flow\n(m³/s)"\n"a ""b""\n\nc",5\n"d, e",6',
    ['site', 'Flow (m³/s)'],
    [
      ['a "b"  c', '5'],
      ['d, e', '6'],
    ],
  ],
  [
    'stray quotes within their lines',
    'pipe,n\n"5 inch,1\n"6 inch",2\n7" wide,3\n8,4',
    ['pipe', 'n'],
    [
      ['5 inch,1', ''],
      ['6 inch', '2'],
      ['7 wide,3', ''],
      ['8', '4'],
    ],
  ],
  ['columns of one name', 'a,a (2),a,a\n1,2,3,4', ['a', 'a (2)', 'a (3)', 'a (4)'], [['1', '2', '3', '4']]],
])('reads %s', (_, text, columns, rows) => {
  expect(parseDelimitedText(text)).toEqual({ columns, rows });
});

test('a blank text holds no table', () => {
  expect(parseDelimitedText(' \r\n\t\n')).toBeUndefined();
});
