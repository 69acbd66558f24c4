import type { Node } from '../../../common/document/documentTypes';
import type { ElicitationLastFit, ElicitationRecord } from '../../../common/document/tableTypes';
import type { ElicitationFit } from '../../../common/routes/elicitationRouteTypes';
import { networkById } from '../../model/document/modelLookUps';
import { answersFingerprint } from '../../model/elicitation/answersFingerprint';
import { today } from '../../model/elicitation/elicitationArchive';
import { expertOf } from '../../model/elicitation/elicitationPlan';
import { withOrderedAnswers } from '../../model/elicitation/elicitationRecord';
import type { ElicitationWrite } from '../../model/elicitation/elicitationTypes';
import { asksEveryCase, partitionFactors } from '../../model/elicitation/partitionFactors';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { fittedGrid } from '../fit/fittedTable';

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
  /** The fit is from before the latest change of the answers; the next one takes long. */
  isBehind?: boolean;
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
  if (!write || refusedWhileCalculating()) return;
  // The store keeps the answers in this order, so the fingerprint must be theirs.
  const { former, ...ordered } = withOrderedAnswers(record);
  const current = lastFitOf(ordered, flags.rootNode ? undefined : fit);
  const lastFit = flags.isBehind ? { ...current, answers: '' } : current;
  const network = networkById(useModelStore.getState().model, networkId);
  const { expert = network && expertOf(network, node), elicitedOn, ...notes } = record.provenance ?? {};
  const provenance = { ...notes, ...(expert && { expert }), elicitedOn: elicitedOn || today() };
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
