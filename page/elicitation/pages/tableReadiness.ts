/*
 * Decides in what form a node's table would be written and whether what is at hand suffices. The
 * flags are worked out first from the node, the record and the fit; canWrite then tests them in a
 * fixed order and is returned with them.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import { stateCount } from '../../../common/document/nodePredicates';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { isRankedLogit } from '../../model/elicitation/elicitationRecord';
import { asksEveryCase, isPartitionedRecord } from '../../model/elicitation/partitionFactors';
import type { AnswersFit } from '../fit/elicitationClient';
import { fittedGrid } from '../fit/fittedTable';
import { hasOnlyDiscreteParents, isRootDiscrete } from '../record/answeredColumns';
import { type ElicitationWriteFlags, everyCaseUnsupported } from '../record/writeElicitedTable';

/** What the node's table would be written from, and whether that is complete. */
export function tableReadiness(
  network: Network,
  node: Node,
  record: ElicitationRecord,
  fit: AnswersFit | undefined,
  pending: boolean,
): ElicitationWriteFlags & { canWrite: boolean } {
  const everyCase = asksEveryCase(record);
  const partitioned = isPartitionedRecord(record);
  const rootNode = isRootDiscrete(network, node);
  const rootAnswer = rootNode
    ? record.answers.find(({ probabilities }) => probabilities?.length === stateCount(node))?.probabilities
    : undefined;
  const gridWrite = isRankedLogit(node, record) || (everyCase && hasOnlyDiscreteParents(network, node));
  // While pending is set, the fit at hand does not count, even if it is exact.
  const settled = !pending && (fit?.status === 'exact' || fit?.status === 'fitted');
  // every() is true for an empty list, so at least one partition is required as well.
  const partsReady =
    partitioned &&
    settled &&
    !!fit?.partitions?.length &&
    fit.partitions.every(({ expression }) => expression);
  // The order matters: past the first test, a root node needs its answer alone and can be written
  // without any fit, so it comes before the branches that need a settled one.
  const canWrite = () => {
    if (everyCaseUnsupported(record, fit)) return false;
    if (rootNode) return !!rootAnswer;
    if (gridWrite) return settled && !!fittedGrid(fit);
    return partitioned ? partsReady : settled && !!fit?.expression;
  };
  return { rootNode, rootAnswer, gridWrite, everyCase, partitioned, partsReady, canWrite: canWrite() };
}
