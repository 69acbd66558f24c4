import type { Node } from '../../../common/document/documentTypes';
import { wrapArithmetic } from '../../../common/expressions/expressionCall';

const PARTITIONED = 'partitioned:';
const MANUAL = 'manual:';

/** Whether the node's table is still the one that was last written from its expert answers. */
export function tableMatchesElicitation({ configuration: { table = {} } }: Node): boolean {
  const { type, probabilities, expressions = [], partitions = [] } = table;
  const mark = table.elicitation?.compiled;
  if (!mark) return false;
  if (mark.startsWith(PARTITIONED)) {
    const written = readPartitionedMark(mark);
    return (
      !!written &&
      type === 'Partitioned' &&
      JSON.stringify(partitions) === JSON.stringify(written.partitions) &&
      expressions.length === written.expressions.length &&
      expressions.every((text, i) => wrapArithmetic(text) === wrapArithmetic(written.expressions[i]))
    );
  }
  if (partitions.length) return false;
  if (mark.startsWith(MANUAL))
    return type === 'Manual' && JSON.stringify(probabilities ?? null) === mark.slice(MANUAL.length);
  return !!expressions[0] && wrapArithmetic(expressions[0]) === wrapArithmetic(mark);
}

function readPartitionedMark(mark: string): { partitions: string[]; expressions: string[] } | null {
  try {
    const { partitions, expressions } = JSON.parse(mark.slice(PARTITIONED.length));
    return Array.isArray(partitions) && Array.isArray(expressions) ? { partitions, expressions } : null;
  } catch {
    return null;
  }
}
