import type { Node } from '../../../common/document/documentTypes';
import type { ElicitationRecord, NodeTable } from '../../../common/document/tableTypes';
import { wrapArithmetic } from '../../../common/expressions/expressionCall';
import { changePlaces } from '../document/changePlaces';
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
  const written = isWritten(before) ? { ...record, compiled: markLike(old.compiled!, after) } : record;
  const accepted = changePlaces(written, ['signOff.fingerprint.compiled'], (compiled) =>
    compiled === firstExpression(before) ? firstExpression(after) : compiled,
  );
  return { ...after, elicitation: withAnswersKnown(old, accepted) };
}

/** The record with answers that still count as those that were fitted and accepted, if the ones before did. */
export function withAnswersKnown(before: ElicitationRecord, after: ElicitationRecord): ElicitationRecord {
  if (before.answers === after.answers) return after;
  const [said, answers] = [before, after].map(answersFingerprint);
  return changePlaces(after, ['lastFit.answers', 'signOff.fingerprint.answers'], (known) =>
    known === said ? answers : known,
  );
}

/** As what an expert accepted remembers the table. */
export function firstExpression({ expressions }: NodeTable = {}): string {
  return wrapArithmetic(expressions?.[0] ?? '');
}

function markLike(mark: string, { probabilities, partitions = [], expressions = [] }: NodeTable): string {
  if (mark.startsWith(MANUAL_PREFIX)) return MANUAL_PREFIX + JSON.stringify(probabilities);
  if (partitions.length) return PARTITIONED_PREFIX + JSON.stringify({ partitions, expressions });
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
