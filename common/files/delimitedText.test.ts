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
  [
    'names of rows without a heading',
    '"mpg","wt"\n"Mazda RX4",21,2.62\n"5\\" pipe",22.8,NA',
    ['column 1', 'mpg', 'wt'],
    [
      ['Mazda RX4', '21', '2.62'],
      ['5" pipe', '22.8', ''],
    ],
  ],
  [
    'blank last cells beyond the headings',
    'a,b\n1,2,\n3,4,',
    ['a', 'b', 'column 3'],
    [
      ['1', '2', ''],
      ['3', '4', ''],
    ],
  ],
  [
    'texts in quotes between spaces',
    '"len" "supp"\n"1" 4.2 "VC 1"\n"2" 11.5 "OJ"',
    ['column 1', 'len', 'supp'],
    [
      ['1', '4.2', 'VC 1'],
      ['2', '11.5', 'OJ'],
    ],
  ],
  [
    'quotes and decimal commas between tabs',
    '"Name"\t"Fluss\n(m³/s)"\tPreis\n"5"" Rohr"\t2,62\t1.250\nB\t3,4\t12',
    ['Name', 'Fluss (m³/s)', 'Preis'],
    [
      ['5" Rohr', '2.62', '1250'],
      ['B', '3.4', '12'],
    ],
  ],
  ['a line that names the separator', 'sep=;\nOrt;Wert\nA;1,5', ['Ort', 'Wert'], [['A', '1.5']]],
  [
    'thousands, money, percentages and what is not available',
    'Item,Loss,Share,Seen,Land\n"A, B","1,234.50",45%,TRUE,NA\nB,$950,n/a,#N/A,DE\nC,-,5.5 %,FALSE,FR',
    ['Item', 'Loss', 'Share', 'Seen', 'Land'],
    [
      ['A, B', '1234.50', '0.45', 'TRUE', 'NA'],
      ['B', '950', '', '', 'DE'],
      ['C', '', '0.055', 'FALSE', 'FR'],
    ],
  ],
  [
    'lists of numbers among decimal points',
    'codes\tx\n1,5\t0.25\n2,7\t1.250\n3\t4.75',
    ['codes', 'x'],
    [
      ['1,5', '0.25'],
      ['2,7', '1.250'],
      ['3', '4.75'],
    ],
  ],
  ['one column of decimal commas', 'Wert\n1,5\n2,5\nk.A.\n3', ['Wert'], [['1.5'], ['2.5'], [''], ['3']]],
  ['one column of thousands', 'Income\n12,345\n8,900', ['Income'], [['12345'], ['8900']]],
  [
    'points between thousands without any comma',
    'Datum;Wert\n1.3.2024;1.234\n2.3.2024;2.500\n3.3.2024;999',
    ['Datum', 'Wert'],
    [
      ['1.3.2024', '1234'],
      ['2.3.2024', '2500'],
      ['3.3.2024', '999'],
    ],
  ],
  [
    'eighths between tabs',
    'inch\tn\n1.125\t4\n3\t5',
    ['inch', 'n'],
    [
      ['1.125', '4'],
      ['3', '5'],
    ],
  ],
  ['columns of one name', 'a,a (2),a,a\n1,2,3,4', ['a', 'a (2)', 'a (3)', 'a (4)'], [['1', '2', '3', '4']]],
])('reads %s', (_, text, columns, rows) => {
  expect(parseDelimitedText(text)).toEqual({ columns, rows });
});

test('a blank text holds no table', () => {
  expect(parseDelimitedText(' \r\n\t\n')).toBeUndefined();
});
