import type { NodeTable } from '../../../common/document/tableTypes';

/** What the engine reads of a table, as text. Beside an expression it reads no grid. */
export function tableSignature(table: NodeTable | null | undefined): string {
  if (!table) return '';
  const { type, expressions, partitions, probabilities, cellRefs, typed } = table;
  // A case with other constants gets its grid from what was typed.
  if (!isDefinedByExpressions(table)) return JSON.stringify({ type, probabilities, cellRefs, typed });
  return JSON.stringify({ expressions, partitions: type === 'Expression' ? [] : (partitions ?? []) });
}

export function isDefinedByExpressions({ type, exprGenerated }: NodeTable): boolean {
  return type === 'Expression' || type === 'Partitioned' || (type === 'Manual' && !!exprGenerated);
}
