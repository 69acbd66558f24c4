/*
 * Checks how copied spreadsheet text becomes rows of numbers, first from the text alone and then
 * against the headers of a node's table. The first group expects either numbers or the cell that
 * stopped the parsing. The later tests build small networks in memory, derive a header layout from
 * them and pass it with the text, so that labels can decide where a number lands.
 */
import { expect, test } from 'vitest';
import type { Network, Node } from '../../../common/document/documentTypes';
import { tableHeaders } from '../../model/tables/tableShapes';
import { parseForTable, tableAsText } from './copyTable';
import { parsePastedNumbers } from './pastedNumbers';

// A string as the expected result means that the text was refused because of that cell. For empty
// cells at the edges, the first line has no text but still becomes a row of three zeros, since
// only line ends at the very end are cut off.
test.each([
  ['a header line', 'low\thigh\n1\t2\n', [[1, 2]]],
  [
    'a label column',
    'a\t1\t2\r\nb\t3\t4',
    [
      [1, 2],
      [3, 4],
    ],
  ],
  ['an empty cell', '1\t\t2', [[1, 0, 2]]],
  [
    'empty cells at its edges',
    '\t\t\n\t1\t',
    [
      [0, 0, 0],
      [0, 1, 0],
    ],
  ],
  ['percents', '20%\t80%', [[0.2, 0.8]]],
  // A block is taken as a whole or not at all.
  ['a word among the numbers', '1\t2\n1\tx', 'x'],
  ['words alone', 'a\tb', 'a'],
  ['a decimal comma in what could be a header', '0,1\t0,2\n0\t1', '0,1'],
  ['a decimal comma in what could be a label', '0,1\t0.2\n0,9\t1', '0,1'],
])('pasted text with %s', (_, text, rows) => {
  expect(parsePastedNumbers(text)).toEqual(rows);
});

/**
 * Builds a node with two states under a parent with two states. The table has one row for each
 * state of the child and one column for each state of the parent.
 */
function family(type: Node['configuration']['type'], states: string[]): Network {
  const node = (id: string, own: Node['configuration']): Node => ({ id, name: id, configuration: own });
  return {
    id: 'net',
    name: 'Net',
    nodes: [
      node('level', { type: 'DiscreteReal', states: ['0', '1'] }),
      node('loss', {
        type,
        states,
        table: {
          type: 'Manual',
          probabilities: [
            [0.1, 0.2],
            [0.9, 0.8],
          ],
        },
      }),
    ],
    links: [{ parent: 'level', child: 'loss' }],
  };
}

// The parent's states are the numbers 0 and 1, so the text alone can't tell headers from values.
// parsePastedNumbers would take the line with "level" as the first row of numbers and refuse that
// word; the layout is what settles it.
test.each([
  ['DiscreteReal', ['0', '1'], 'loss\nlevel\t0\t1\n0\t0.1\t0.2\n1\t0.9\t0.8'],
  [
    'ContinuousInterval',
    ['-Infinity - 0', '0 - Infinity'],
    'loss\nlevel\t\t0\t1\nLower\tUpper\nminus infinity\t0\t0.1\t0.2\n0\tplus infinity\t0.9\t0.8',
  ],
] as const)(
  'a copied table of type %s comes back in its place, though its headers are numbers',
  (type, states, text) => {
    const network = family(type, [...states]);
    const node = network.nodes[1];
    const layout = tableHeaders(network, node);
    expect(tableAsText(network, node)).toBe(text);
    // A spreadsheet fills the first line up with empty cells, and a sister's table fits as well.
    for (const copied of [text, text.replace('loss', 'loss\t\t'), text.replace('loss', 'gain')])
      expect(parseForTable(copied, node, layout)).toEqual(node.configuration.table!.probabilities);
  },
);

test('numbers go to the states and columns that their labels name, in whatever order a spreadsheet has them', () => {
  const node = (id: string, type: Node['configuration']['type'], states: string[]): Node => ({
    id,
    name: id,
    configuration: { type, states },
  });
  const damage = node('damage', 'Labelled', ['None', 'Some']);
  const network: Network = {
    id: 'net',
    name: 'Net',
    nodes: [
      node('alarm', 'Boolean', ['False', 'True']),
      node('site', 'Labelled', ['North', 'South']),
      damage,
    ],
    links: [
      { parent: 'alarm', child: 'damage' },
      { parent: 'site', child: 'damage' },
    ],
  };
  const parse = (...lines: string[]) =>
    parseForTable(lines.join('\n'), damage, tableHeaders(network, damage));
  // Given in the reverse of the node's own order, None before Some, so a parser that ignored the
  // labels would fail here.
  const rows = ['Some\t0.1\t0.2\t0.3\t0.4', 'None\t0.9\t0.8\t0.7\t0.6'];
  const inPlace = [
    [0.9, 0.8, 0.7, 0.6],
    [0.1, 0.2, 0.3, 0.4],
  ];
  expect(parse(...rows)).toEqual(inPlace);
  // Merged cells hold their text once.
  const headers = ['site\tNorth\t\tSouth\t', 'alarm\tFalse\tTrue\tFalse\tTrue'];
  // The table has alarm as its outer parent, while the text has site outside. The columns
  // therefore go from 0, 1, 2, 3 to 0, 2, 1, 3, and None turns from 0.9, 0.8, 0.7, 0.6 into 0.9,
  // 0.7, 0.8, 0.6.
  const bySite = [
    [0.9, 0.7, 0.8, 0.6],
    [0.1, 0.3, 0.2, 0.4],
  ];
  expect(parse(...headers, ...rows)).toEqual(bySite);
  expect(parse('damage', ...headers, ...rows)).toEqual(bySite);
  const [alarm] = network.nodes;
  // A node without parents has a single column, so the labels move rows only.
  expect(parseForTable('True\t0.3\nFalse\t0.7', alarm, tableHeaders(network, alarm))).toEqual([[0.7], [0.3]]);
  // Other words say nothing about the order.
  expect(parse('x\ta\tb\tc\td', 'Much\t0.1\t0.2\t0.3\t0.4', 'Some\t0.9\t0.8\t0.7\t0.6')).toEqual(
    inPlace.toReversed(),
  );
});
