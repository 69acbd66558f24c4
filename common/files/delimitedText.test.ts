/*
 * Runs short texts through parseDelimitedText, from finding the separator to rewriting the
 * numbers, and compares the whole result or its columns. The first table of cases covers layout:
 * quotes, headings, blank rows and uneven lengths. The second writes one small table in several
 * notations that must all give the same cells. The third looks at each column by itself and at the
 * columns reported as unclear.
 */
import { expect, test } from 'vitest';
import { parseDelimitedText } from './delimitedText';

// Each case holds its name, the text, the expected headings and the expected rows. Rows are filled
// up to the widest one, so a single “x” under three columns becomes “x” and two blanks, and a
// column without a heading is called “column 3” after its place. Among the stray quotes, the line
// after “"5 inch,1” opens with a quote of its own, so no cell can run on into it, and the first
// line stays a row with its comma inside the cell.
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
    '"Name"\t"Fluss\n(m³/s)"\tPreis\n"5"" Rohr"\t2,62\t1.250,00\nB\t3,4\t12,00',
    ['Name', 'Fluss (m³/s)', 'Preis'],
    [
      ['5" Rohr', '2.62', '1250.00'],
      ['B', '3.4', '12.00'],
    ],
  ],
  ['a line that names the separator', 'sep=;\nOrt;Wert\nA;1,5', ['Ort', 'Wert'], [['A', '1.5']]],
  [
    'thousands, money, percentages and what is not available',
    'Item,Loss,Share,Seen,Land\n"A, B","$1,234.50",45%,TRUE,NA\nB,$950,n/a,#N/A,DE\nC,-,5.5 %,FALSE,FR',
    ['Item', 'Loss', 'Share', 'Seen', 'Land'],
    [
      ['A, B', '1234.50', '0.45', 'TRUE', 'NA'],
      ['B', '950', '', '', 'DE'],
      ['C', '', '0.055', 'FALSE', 'FR'],
    ],
  ],
  ['one column of decimal commas', 'Wert\n1,5\n2,5\nk.A.\n3', ['Wert'], [['1.5'], ['2.5'], [''], ['3']]],
  [
    'a last column without a heading',
    'No,load\n1,10,ok\n2,12,worn',
    ['No', 'load', 'column 3'],
    [
      ['1', '10', 'ok'],
      ['2', '12', 'worn'],
    ],
  ],
  [
    'line ends of an old Mac, and a blank row between tabs',
    'rain\tflow\r1\t2\r\t\r3\t4\r\t\r',
    ['rain', 'flow'],
    [
      ['1', '2'],
      ['', ''],
      ['3', '4'],
    ],
  ],
  ['columns of one name', 'a,a (2),a,a\n1,2,3,4', ['a', 'a (2)', 'a (3)', 'a (4)'], [['1', '2', '3', '4']]],
])('reads %s', (_, text, columns, rows) => {
  // The parser adds “unclear” only when it has columns to name, so this comparison also fails if a
  // column of these cases is reported as ambiguous.
  expect(parseDelimitedText(text)).toEqual({ columns, rows });
});

/**
 * The cells in plain notation, with a decimal point, no thousands marks and per cent as a
 * fraction: “1.234,5 €” gives 1234.5, “50 %” gives 0.5 and “200 %” gives 2.
 */
const READ = [
  ['A', '1234.5', '0.5'],
  ['B', '950.25', '2'],
];

test.each([
  ['English', 'n,x,y\nA,"1,234.5",0.5\nB,950.25,2'],
  ['English, copied', 'n\tx\ty\nA\t1,234.5\t0.5\nB\t950.25\t2'],
  ['German', 'n;x;y\nA;1.234,5;0,5\nB;950,25;2'],
  ['German, copied', 'n\tx\ty\nA\t1.234,5\t0,5\nB\t950,25\t2'],
  ['German between commas', 'n,x,y\nA,"1.234,5",0.5\nB,"950,25",2'],
  ['French', 'n;x;y\nA;1\u202f234,5;0,5\nB;950,25;2'],
  ['Swiss', "n;x;y\nA;1'234.5;0.5\nB;950.25;2"],
  ['with a currency and per cent', 'n;x;y\nA;1.234,5 €;50 %\nB;950,25 €;200 %'],
  ['of a statistics program', '"n","x","y"\n"A",1234.5,0.5\n"B",950.25,2'],
  ['of the same in German', '"n";"x";"y"\n"A";1234,5;0,5\n"B";950,25;2'],
])('an ordinary file, %s, is read as anybody would', (_, text) => {
  expect(parseDelimitedText(text)).toEqual({ columns: ['n', 'x', 'y'], rows: READ });
});

// Each expected text is one column read downwards, its cells joined by spaces, so two spaces in a
// row mark a blank cell such as a former “n/a”. The last list names the columns that must stay as
// written; a case without it expects none. Compare 1.125 between semicolons: it is a decimal in
// the first case, but unclear where the other column has decimal commas.
test.each([
  ['decimal points between semicolons', 'x;y\n1.125;1\n2.5;2\n0.875;3', ['1.125 2.5 0.875', '1 2 3']],
  ['money beside a bare 0', 'x,y\n0,$45\n5%,0\n10%,$12', ['0 0.05 0.1', '45 0 12']],
  ['thousands of an English file', 'x,y\n"12,345",1.125\n950,2', ['12345 950', '1.125 2']],
  // What can be read in two ways is told.
  ['units that some lack', 'x,y\n45%,€ 12\n50,$ 15', ['45% 50', '€ 12 $ 15'], ['x', 'y']],
  ['a list beside three decimals', 'x,y\n1.125,1\n1.342,"1,3"', ['1.125 1.342', '1 1,3'], ['y']],
  ['a comma that may be mistyped', 'x\ty\n1.125\t1\n1,5\t2\n2.250\t3', ['1.125 1,5 2.250', '1 2 3'], ['x']],
  ['a copied list', 'x\ty\n1.125\t1\n0.342\t1,3', ['1.125 0.342', '1 1,3'], ['y']],
  ['points that may divide thousands', 'x;y\n1.125;0,5\n2;n/a\n3.500;3', ['1.125 2 3.500', '0.5  3'], ['x']],
  ['copied commas', 'x\ty\n12,345\t1\nn/a\t2\n950\t3', ['12,345  950', '1 2 3'], ['x']],
  ['the same beside decimal commas', 'x,y\n"1,234","0,5"\n"5,678","2,5"', ['1,234 5,678', '0.5 2.5'], ['x']],
])('each column is changed only where its own cells agree: %s', (_, text, columns, unclear?: string[]) => {
  const { rows, ...read } = parseDelimitedText(text)!;
  expect(columns.map((_, i) => rows.map((row) => row[i]).join(' '))).toEqual(columns);
  // The property is absent, not an empty list, when every column is clear, which is why a case
  // without a fourth entry can be compared with undefined.
  expect(read.unclear).toEqual(unclear);
});

// With no filled line both searches for one give -1, and slice(-1, 0) is empty, so the parser
// answers undefined before it looks for a header.
test('a blank text holds no table', () => {
  expect(parseDelimitedText(' \r\n\t\n')).toBeUndefined();
});
