import type { Network, Node } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { type TableHeaderLayout, tableHeaders } from '../../model/tables/tableShapes';
import { isNumberText, pastedBlock, pastedNumbers } from './pastedNumbers';

/** The node's whole table with its labels, for a spreadsheet. */
export function tableAsText(network: Network, node: Node): string {
  const { columnHeaders, rowHeaders, rows, columns } = tableHeaders(network, node);
  const interval = isContinuousNode(node);
  const parentRows = columnHeaders.slice(1).map(([{ label }, ...states]) => {
    const repeated = states.flatMap((state) => Array<string>(state.colSpan ?? 1).fill(state.label));
    return [label, ...(interval ? [''] : []), ...repeated.slice(0, columns)];
  });
  const stateRows = rowHeaders.map((label, i) => [
    ...(interval ? intervalEndTexts(label) : [label]),
    ...(rows[i] ?? []),
  ]);
  const bounds = interval ? [['Lower', 'Upper']] : [];
  return tsvFromRows([node.name], [...parentRows, ...bounds, ...stateRows]) ?? node.name;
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
  return pastedNumbers(isTable ? lines.slice(headers).map((cells) => cells.slice(labels)) : lines);
}
