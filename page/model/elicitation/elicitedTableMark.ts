import type { Node } from '../../../common/document/documentTypes';
import type { ElicitationRecord, NodeTable } from '../../../common/document/tableTypes';
import { wrapArithmetic } from '../../../common/expressions/expressionCall';
import { changePlaces, isRecord } from '../document/changePlaces';
import { answersFingerprint } from './answersFingerprint';

/** Begin the mark that a record keeps of the table written from it; any other mark is an expression. */
const PARTITIONED_PREFIX = 'partitioned:';
const MANUAL_PREFIX = 'manual:';

/** Whether the table is still the one that was last written from its expert answers. */
export function tableMatchesElicitation({ configuration }: Node): boolean {
  return !!configuration.table && isWritten(configuration.table);
}

function isWritten(table: NodeTable): boolean {
  const { type, probabilities, expressions = [], partitions = [], exprGenerated } = table;
  const mark = table.elicitation?.compiled;
  if (!mark) return false;
  if (mark.startsWith(PARTITIONED_PREFIX)) {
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
  if (mark.startsWith(MANUAL_PREFIX))
    return type === 'Manual' && JSON.stringify(probabilities ?? null) === mark.slice(MANUAL_PREFIX.length);
  // A grid typed by hand leaves the expression where it was, unread.
  if (type === 'Manual' && !exprGenerated) return false;
  return !!expressions[0] && wrapArithmetic(expressions[0]) === wrapArithmetic(mark);
}

/**
 * The table after names or an order changed, and nothing that an expert said: one that was written from its answers
 * still counts as that, and answers that were fitted or accepted still count as the same.
 */
export function withMarksKept(before: NodeTable, after: NodeTable): NodeTable {
  const [old, record] = [before.elicitation, after.elicitation];
  if (before === after || !old || !record) return after;
  const said = answersFingerprint(old);
  const answers = answersFingerprint(record);
  const { lastFit, signOff } = record;
  const changed: ElicitationRecord = {
    ...record,
    ...(isWritten(before) && { compiled: markLike(old.compiled!, after) }),
    ...(lastFit?.answers === said && { lastFit: { ...lastFit, answers } }),
    ...(signOff && {
      signOff: changePlaces(signOff, ['fingerprint'], (accepted) =>
        isRecord(accepted)
          ? {
              ...accepted,
              ...(accepted.answers === said && { answers }),
              ...(accepted.compiled === firstExpression(before) && { compiled: firstExpression(after) }),
            }
          : accepted,
      ),
    }),
  };
  return { ...after, elicitation: changed };
}

/** As what an expert accepted remembers the table. */
export function firstExpression({ expressions }: NodeTable = {}): string {
  return wrapArithmetic(expressions?.[0] ?? '');
}

function markLike(mark: string, { probabilities, partitions = [], expressions = [] }: NodeTable): string {
  if (mark.startsWith(MANUAL_PREFIX)) return MANUAL_PREFIX + JSON.stringify(probabilities);
  if (mark.startsWith(PARTITIONED_PREFIX))
    return PARTITIONED_PREFIX + JSON.stringify({ partitions, expressions });
  return wrapArithmetic(expressions[0]);
}

/** The partitions and expressions that a mark holds; nothing when it is damaged. */
function readPartitionedMark(mark: string): { partitions: string[]; expressions: string[] } | undefined {
  try {
    const { partitions, expressions } = JSON.parse(mark.slice(PARTITIONED_PREFIX.length));
    return Array.isArray(partitions) && Array.isArray(expressions) ? { partitions, expressions } : undefined;
  } catch {
    return undefined;
  }
}
