/*
 * Checks helpers for colours, figures, typed tables and copied text against fixed results. Each
 * test calls its functions directly, without drawing anything.
 */
import { expect, test } from 'vitest';
import type { Network, Node } from '../../../common/document/documentTypes';
import { handEditedTablesAffected } from '../../inspector/states/handEditedTables';
import { ink, normaliseHexColor, textColorOn } from '../charts/displayColours';
import { tsvCell, tsvFromRows } from '../text/clipboardText';
import { formatParameterNumber } from '../text/displayNumbers';
import { missingDecimals } from '../text/missingDecimals';

test('colours', () => {
  // Blanks around the text go, letters become small and three digits are doubled: "#AbC" gives
  // "#aabbcc". Five digits or a colour word give undefined.
  expect(['#AbC', ' #3A60C4 ', 'red', '#12345'].map(normaliseHexColor)).toEqual([
    '#aabbcc',
    '#3a60c4',
    undefined,
    undefined,
  ]);
  // A colour that is no hex value gets the dark text, as white does. As map also passes the index,
  // a second parameter of the function would receive it here.
  expect(['#FFF', '#3A60C4', 'red'].map(textColorOn)).toEqual(['#111111', '#ffffff', '#111111']);
});

test('a data colour has a lighter partner in the dark theme', () => {
  // The light theme returns the colour as written, capitals included.
  expect(ink('#3A60C4', 'light')).toBe('#3A60C4');
  expect(['#3A60C4', '#B06A00', '#1D9E75'].map((color) => ink(color, 'dark'))).toEqual([
    '#6f95ed',
    '#d59756',
    '#66c29d',
  ]);
  expect(ink('currentColor', 'dark')).toBe('currentColor');
});

// The notation follows the value before rounding: 999999.5 stays in plain digits though it rounds
// to 1000000, while 1000000 itself gets an exponent.
test.each([
  [1_000_000, '1.000e+6'],
  [999_999.5, '1000000'],
  [0.00005, '5.000e-5'],
  [12.3456, '12.35'],
  [0, '0'],
  [Number.NaN, '—'],
])('%d in a parameter table', (value, text) => {
  expect(formatParameterNumber(value)).toBe(text);
});

// With 13.809 the longest has three decimals, so 4.5 lacks "00" and 420 lacks ".000", point
// included. The dash is no figure and lacks nothing.
test.each([
  [
    ['4.5', '13.809', '420', '—'],
    ['00', '', '.000', ''],
  ],
  [
    ['1', '2'],
    ['', ''],
  ],
  // It would need too much room.
  [
    ['123456', '0.0001'],
    ['', ''],
  ],
])('what the figures %j lack behind their points', (figures, missing) => {
  expect(missingDecimals(figures)).toEqual(missing);
});

test('a change of states tells which typed tables it resets', () => {
  const node = (id: string, table: Node['configuration']['table']) =>
    ({ id, name: id.toUpperCase(), configuration: { type: 'Labelled', table } }) as Node;
  const typed = { probabilities: [[0.1, 0.2]] };
  // The node itself counts, then its children. Here b drops out for its Expression table and d for
  // a lone 1 that nobody marked as edited; c is linked twice but named once.
  const network = {
    nodes: [
      node('a', typed as never),
      node('b', { ...typed, type: 'Expression' } as never),
      node('c', { probabilities: [[1]], manualEdited: true } as never),
      node('d', { probabilities: [[1]] } as never),
    ],
    links: ['b', 'c', 'd', 'c'].map((child) => ({ parent: 'a', child })),
  } as unknown as Network;
  expect(handEditedTablesAffected(network, 'a')).toEqual(['A', 'C']);
});

test('a copied name never becomes a formula, a figure stays one', () => {
  // A tab or line break would split the cell, so each run of them becomes one blank.
  expect(['=1+1', '-Infinity - 3', 'a\tb\r\nc'].map(tsvCell)).toEqual([
    "'=1+1",
    'minus infinity - 3',
    'a b c',
  ]);
  // The minus of -2 and "-0.5" stays bare, since both are plain numbers.
  expect(
    tsvFromRows(
      ['Name', 'x'],
      [
        ['=A1', -2],
        ['a\t\nb', '-0.5'],
      ],
    ),
  ).toBe("Name\tx\n'=A1\t-2\na b\t-0.5");
  expect(tsvFromRows(['Name'], [])).toBeNull();
});
