import type { Network, Node } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { type TableHeaderLayout, tableHeaders } from '../../model/tables/tableShapes';
import { isNumberText, pastedBlock, pastedNumbers } from './pastedNumbers';

/** The node's whole table with its labels, for a spreadsheet. */
export function tableAsText(network: Network, node: Node): string {
  const layout = tableHeaders(network, node);
  const { rowHeaders, rows } = layout;
  const interval = isContinuousNode(node);
  const parentRows = parentLines(layout).map(({ label, states }) => [
    label,
    ...(interval ? [''] : []),
    ...states,
  ]);
  const stateRows = rowHeaders.map((label, i) => [
    ...(interval ? intervalEndTexts(label) : [label]),
    ...(rows[i] ?? []),
  ]);
  const bounds = interval ? [['Lower', 'Upper']] : [];
  return tsvFromRows([node.name], [...parentRows, ...bounds, ...stateRows]) ?? node.name;
}

/** Each parent with its state in every column. */
function parentLines({ columnHeaders, columns }: TableHeaderLayout) {
  return columnHeaders.slice(1).map(([{ label }, ...states]) => ({
    label,
    states: states.flatMap((state) => Array<string>(state.colSpan ?? 1).fill(state.label)).slice(0, columns),
  }));
}

/** The two ends of an interval state in words that a spreadsheet keeps; another label stands for both. */
function intervalEndTexts(label: string): [string, string] {
  const ends = label.split(' - ').map((end) => INFINITE_ENDS[end] ?? end);
  return ends.length === 2 ? [ends[0], ends[1]] : [label, label];
}

const INFINITE_ENDS: Record<string, string> = {
  '-Infinity': 'minus infinity',
  Infinity: 'plus infinity',
};

/** Pasted numbers for the node's grid. A whole copied table is known, also where its headers are numbers. */
export function parseForTable(text: string, node: Node, layout: TableHeaderLayout): number[][] | string {
  const lines = pastedBlock(text);
  const isInterval = isContinuousNode(node);
  const headers = layout.columnHeaders.length + (isInterval ? 1 : 0);
  const labels = isInterval ? 2 : 1;
  const [name, ...others] = lines[0];
  const isTitle = !others.some(Boolean) && (name === node.name.trim() || !isNumberText(name));
  const isTable =
    isTitle &&
    lines.length === headers + layout.rowHeaders.length &&
    lines[headers].length === labels + layout.columns;
  if (isTable) return pastedNumbers(inOrderOf(layout, lines, labels).map((cells) => cells.slice(labels)));
  const isLabelled = !isInterval && !layout.rowHeaders.some(isNumberText);
  const start = lines.length - layout.rowHeaders.length;
  if (!isLabelled || start < 0) return pastedNumbers(lines);
  return pastedNumbers([...lines.slice(0, start), ...inOrderOf(layout, lines, labels)]);
}

/**
 * The pasted lines of the states, with states and columns in the table's order: a spreadsheet may have sorted them.
 * Labels that are not the table's own move nothing.
 */
function inOrderOf(layout: TableHeaderLayout, lines: string[][], labels: number): string[][] {
  const { rowHeaders } = layout;
  const start = lines.length - rowHeaders.length;
  const states = lines.slice(start);
  const rows = placesOf(
    rowHeaders,
    states.map(([label]) => label),
  );
  const parents = parentLines(layout);
  const pasted = parents.map(({ label }) => lines.slice(0, start).find(([first]) => first === label.trim()));
  const columns = placesOf(
    columnNames(parents.map((parent) => parent.states)),
    columnNames(pasted.map((cells = []) => withoutGaps(cells.slice(labels)))),
  );
  const ordered = rows?.map((row) => states[row]) ?? states;
  if (!columns?.length) return ordered;
  return ordered.map((cells) => [
    ...cells.slice(0, labels),
    ...columns.map((column) => cells[labels + column]),
  ]);
}

/** Where each name stands among others that are the same ones. */
function placesOf(names: string[], others: string[]): number[] | undefined {
  const places = new Map(others.map((name, i) => [name, i]));
  const found = names.map((name) => places.get(name.trim()));
  const isSame = places.size === names.length && others.length === names.length;
  return isSame && found.every((place) => place !== undefined) ? found : undefined;
}

function columnNames(parents: string[][]): string[] {
  return (parents[0] ?? []).map((_, column) => parents.map((states) => states[column]?.trim()).join('\t'));
}

/** A header over several columns stands in the first of them. */
function withoutGaps(cells: string[]): string[] {
  let last = '';
  return cells.map((cell) => (last = cell || last));
}
