import type { Network, Node, NodeConstant } from '../../common/document/documentTypes';
import { entryOf } from '../../common/document/entryOf';
import { RESERVED_NAMES } from '../../common/expressions/reservedNames';
import { typedNumber } from '../kit/text/typedNumber';
import { tableConstantRefs } from '../model/tables/tableConstants';
import { classifyTableForm } from '../model/tables/tableForm';
import { isNoisy } from './forms/booleanFunctionEdits';

/** A constant as it is typed. */
export interface ConstantRow {
  name: string;
  value: string;
  /** What the node holds for the row; nothing for a new one. */
  stored?: NodeConstant;
}

export function constantRows(constants: readonly NodeConstant[] = []): ConstantRow[] {
  return constants.map((stored) => ({ name: stored.name, value: String(stored.value), stored }));
}

/** The rows after the node's constants changed: the same where these rows changed them, else those of the node. */
export function followedRows(rows: ConstantRow[], constants: readonly NodeConstant[] = []): ConstantRow[] {
  const stored = rows.flatMap((row) => row.stored ?? []);
  const isOwn =
    stored.length === constants.length &&
    stored.every(({ name, value }, i) => name === constants[i].name && value === constants[i].value);
  return isOwn ? rows : [...constantRows(constants), ...rows.filter((row) => !row.stored)];
}

/** Why the row's name can't be a constant's, or "". */
export function constantNameProblem(
  rows: readonly ConstantRow[],
  position: number,
  parentIds: readonly string[],
): string {
  const name = rows[position].name.trim();
  if (!name) return 'Name required.';
  if (!/^[A-Za-z_][A-Za-z0-9_]*$/.test(name))
    return 'Letters, digits, underscore; start with a letter or underscore.';
  if (RESERVED_NAMES.has(name)) return `"${name}" is a reserved keyword.`;
  if (parentIds.includes(name)) return `"${name}" is a parent node id.`;
  return rows.some((row, i) => i !== position && row.name.trim() === name) ? 'Duplicate name.' : '';
}

export function constantValue({ value }: ConstantRow): number | undefined {
  return typedNumber(value);
}

/**
 * What the node then holds for each row. One that is unfinished stays as it was, and nobody takes its name
 * meanwhile; only a new row that is unfinished holds nothing yet.
 */
export function writtenConstants(
  rows: readonly ConstantRow[],
  parentIds: readonly string[],
): (NodeConstant | undefined)[] {
  const typed = rows.map((row, i) => {
    const value = constantValue(row);
    const isFinished = value !== undefined && !constantNameProblem(rows, i, parentIds);
    return isFinished ? { name: row.name.trim(), value } : undefined;
  });
  const kept = rows.flatMap(({ stored }, i) => (stored && !typed[i] ? stored.name : []));
  return rows.map(({ stored }, i) => (typed[i] && !kept.includes(typed[i].name) ? typed[i] : stored));
}

/** The constants that the node's table reads as probabilities. */
export function probabilityConstants(network: Network | undefined, node: Node): string[] {
  const { storedForm, liveBooleanStash: gate } = classifyTableForm(network, node);
  if (storedForm !== 'boolean' || !gate || !isNoisy(gate.fn)) return tableConstantRefs(node);
  return [...gate.parentIds.map((id) => entryOf(gate.probs, id)), gate.leak].map((each) =>
    String(each ?? ''),
  );
}
