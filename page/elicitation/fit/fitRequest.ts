/*
 * Turns a node and its elicitation record into the plain request that the fitter works on. The
 * node becomes the child with its states or bounds, the record's factors become the parents, and
 * answers that have a problem are dropped on the way. Where the record splits its table by
 * factors, the request also carries the settings and fixed outcomes of the parts.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { isContinuousNode, isSimulationNode } from '../../../common/document/nodePredicates';
import { intervalBoundaries } from '../../../common/document/stateIntervals';
import { isTableTooLarge } from '../../../common/document/tableSize';
import type { ElicitationFactor, ElicitationRecord } from '../../../common/document/tableTypes';
import type {
  ElicitationCase,
  ElicitationFitRequest,
  FitChild,
  FitFactor,
  FitPart,
} from '../../../common/routes/elicitationRouteTypes';
import { isRankedLogit } from '../../model/elicitation/elicitationRecord';
import { asksEveryCase, partEffectsMode, partitionFactors } from '../../model/elicitation/partitionFactors';
import { answerProblem } from '../record/answers';
import { elicitationParts } from '../record/elicitationParts';
import { factorNode, factorValues, rangeOf } from '../record/questionCases';

interface FitRequestOptions {
  /** Cases at which the fit is to predict the node. */
  predictAt?: ElicitationCase[];
  /** Asks for the whole table too, where it can be built. */
  table?: boolean;
}

/** What the engine is told of the answers; those that no longer fit the node are left out. */
export function fitRequest(
  network: Network,
  node: Node,
  record: ElicitationRecord,
  { predictAt, table }: FitRequestOptions = {},
): ElicitationFitRequest {
  return {
    child: fitChild(node, record),
    // A ranked node that is filled as a grid says nothing of how its factors go together.
    model: isRankedLogit(node, record) ? { ...record.model, link: 'auto' } : record.model,
    parents: record.parents.map((factor) => fitFactor(network, factor)),
    interactions: record.interactions.map((parents) => ({ parents })),
    constraints: record.constraints,
    answers: record.answers.filter((answer) => !answerProblem(network, node, record, answer)),
    ...(predictAt?.length && { predictAt }),
    ...(table && !isTableTooLarge(network, node) && { table }),
    ...partMembers(network, record),
  };
}

function fitChild(node: Node, record: ElicitationRecord): FitChild {
  const { type, states = [] } = node.configuration;
  if (!isContinuousNode(node)) {
    // A ranked logit goes out as 'Labelled', while other nodes that aren't continuous keep their
    // own type.
    const fittedType = isRankedLogit(node, record) ? 'Labelled' : type;
    return { id: node.id, type: fittedType, ...(states.length && { states }) };
  }
  const boundaries = intervalBoundaries(states, type === 'IntegerInterval');
  // Boundaries 0, 5, 10 give the bounds [0, 10]. So do -Infinity, 0, 10, Infinity, but then both
  // ends are open. With fewer than two finite boundaries there is no range to state, and the child
  // goes without bounds.
  const finite = boundaries.filter(Number.isFinite);
  if (finite.length < 2) return { id: node.id, type };
  // Asked of the outermost boundaries, not of the finite ones that serve as bounds, so an infinite
  // tail leaves its end open. A simulation node has no closed end.
  const isClosed = (end: number | undefined) => !isSimulationNode(node) && Number.isFinite(end);
  return {
    id: node.id,
    type,
    bounds: [finite[0], finite.at(-1)!],
    closed: [isClosed(boundaries[0]), isClosed(boundaries.at(-1))],
  };
}

function fitFactor(network: Network, factor: ElicitationFactor): FitFactor {
  const { id, reference } = factor;
  // A factor whose node isn't found still goes out, with its id but without name or type.
  const { name, configuration: { type, states } = {} } = factorNode(network, id) ?? {};
  const common = {
    id,
    ...(name && name !== id && { name }),
    ...(type === 'Boolean' && { labels: states }),
    ...(type && { type }),
  };
  if (factor.kind === 'discrete')
    return { ...common, states: factorValues(network, id), reference, coding: factor.coding ?? 'perState' };
  const { shape = 'auto', values } = factor;
  return { ...common, reference, range: rangeOf(factor), shape, ...(values?.length && { knots: values }) };
}

function partMembers(network: Network, record: ElicitationRecord): Partial<ElicitationFitRequest> {
  const everyCase = asksEveryCase(record);
  const factors = partitionFactors(record);
  // Without a splitting factor nothing is added, and the request stands for one undivided table.
  if (!factors.length) return {};
  const effects = partEffectsMode(record);
  const partitions: Record<string, FitPart> = {};
  for (const { key } of elicitationParts(network, record)) {
    const { family, fixed } = entryOf(record.parts, key) ?? {};
    // With everyCase a part is listed only for its fixed outcome: of three parts with one fixed,
    // partitions gets one entry. Otherwise all three are listed and partitionBy names the factors.
    if (everyCase && !fixed) continue;
    const ownFamily = !everyCase && family && family !== 'auto' && { family };
    partitions[key] = { effects, ...ownFamily, ...(fixed && { fixed }) };
  }
  if (!everyCase) return { partitionBy: factors.map(({ id }) => id), partitions };
  return { everyCase, ...(Object.keys(partitions).length && { partitions }) };
}
