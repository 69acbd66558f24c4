import type { Node } from '../../../common/document/documentTypes';
import type { ElicitationLastFit, ElicitationRecord } from '../../../common/document/tableTypes';
import { wrapArithmetic } from '../../../common/expressions/expressionCall';
import type { ElicitationFit } from '../../../common/routes/elicitationRouteTypes';
import { today } from '../../model/elicitation/elicitationArchive';
import { withOrderedAnswers } from '../../model/elicitation/elicitationRecord';
import type { ElicitationWrite } from '../../model/elicitation/elicitationTypes';
import { asksEveryCase, partitionFactors } from '../../model/elicitation/partitionFactors';
import { useModelStore } from '../../model/store/modelStore';
import { fittedGrid } from '../fit/fittedTable';
import { answersFingerprint } from './answersFingerprint';

/** Begin the mark that a record keeps of the table written from it; any other mark is an expression. */
const PARTITIONED_PREFIX = 'partitioned:';
const MANUAL_PREFIX = 'manual:';

export const EVERY_CASE_UNSUPPORTED =
  'The engine running here does not take every case on its own yet (it fills cases in from the others), so the table is not written. The answers are kept; it is written once the engine is updated.';

/** What the page knows of the node and its fit. */
export interface ElicitationWriteFlags {
  /** The node has states and no parents: its answer is its table. */
  rootNode: boolean;
  /** The first answer with a probability for each state. */
  rootAnswer?: number[];
  /** The table becomes a grid. */
  gridWrite: boolean;
  everyCase: boolean;
  partitioned: boolean;
  partsReady: boolean;
}

type TableFit = Pick<
  ElicitationFit,
  'status' | 'expression' | 'answers' | 'missing' | 'conflicts' | 'partitions' | 'table' | 'everyCase'
>;

/** Makes the fit the node's table; does nothing while the fit lacks what the table needs. */
export function writeElicitedTable(
  networkId: string,
  node: Node,
  record: ElicitationRecord,
  fit: TableFit | undefined,
  flags: ElicitationWriteFlags,
): void {
  const write = flags.rootNode ? rootWrite(flags) : fit && fitWrite(record, fit, flags);
  if (!write) return;
  // The store keeps the answers in this order, so the fingerprint must be theirs.
  const ordered = withOrderedAnswers(record);
  const lastFit = lastFitOf(ordered, flags.rootNode ? undefined : fit);
  const provenance = { ...record.provenance, elicitedOn: record.provenance?.elicitedOn || today() };
  useModelStore.getState().setElicitation(node.id, { ...ordered, lastFit, provenance }, write, networkId);
}

function rootWrite({ rootAnswer }: ElicitationWriteFlags): ElicitationWrite | undefined {
  return rootAnswer && { manual: rootAnswer.map((probability) => [probability]) };
}

function fitWrite(
  record: ElicitationRecord,
  fit: TableFit,
  { gridWrite, everyCase, partitioned, partsReady }: ElicitationWriteFlags,
): ElicitationWrite | undefined {
  if (everyCaseUnsupported(record, fit)) return undefined;
  const grid = fittedGrid(fit);
  const expression = fit.expression?.trim();
  const isOddsModel = !everyCase && expression?.startsWith('MultinomialLogit(');
  if (gridWrite && !isOddsModel) return grid && { manual: grid };
  if (partitioned && !gridWrite) {
    const expressions = fit.partitions?.map((part) => part.expression);
    if (!partsReady || !expressions?.length || !expressions.every((text) => text !== null)) return undefined;
    return { partitioned: { partitions: partitionFactors(record).map(({ id }) => id), expressions }, grid };
  }
  return expression ? { compiled: expression, grid } : undefined;
}

/** Without a fit the table is the answer itself. */
function lastFitOf(record: ElicitationRecord, fit?: TableFit): ElicitationLastFit {
  return {
    status: fit?.status ?? 'exact',
    conflicts: fit?.conflicts?.length ?? 0,
    missing: fit?.missing?.length ?? 0,
    outside: fit?.answers?.filter(({ outside }) => outside).length ?? 0,
    answers: answersFingerprint(record),
  };
}

/** An engine that fills in cases from the others gives another table than the one asked for. */
export function everyCaseUnsupported(
  record: ElicitationRecord,
  fit: Pick<ElicitationFit, 'everyCase'> | undefined,
): boolean {
  return asksEveryCase(record) && !!fit && !fit.everyCase;
}

/** Whether the node's table is still the one that was last written from its expert answers. */
export function tableMatchesElicitation({ configuration: { table = {} } }: Node): boolean {
  const { type, probabilities, expressions = [], partitions = [], exprGenerated } = table;
  const mark = table.elicitation?.compiled;
  if (!mark) return false;
  if (mark.startsWith(PARTITIONED_PREFIX)) {
    const written = readPartitionedCompiled(mark);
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

/** The partitions and expressions that a mark holds; nothing when it is of another table or damaged. */
function readPartitionedCompiled(mark: string): { partitions: string[]; expressions: string[] } | undefined {
  if (!mark.startsWith(PARTITIONED_PREFIX)) return undefined;
  try {
    const { partitions, expressions } = JSON.parse(mark.slice(PARTITIONED_PREFIX.length));
    return Array.isArray(partitions) && Array.isArray(expressions) ? { partitions, expressions } : undefined;
  } catch {
    return undefined;
  }
}
