import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import { nodeStateValues, nodeValueClass } from '../../../common/document/nodeTypeClasses';
import { nodeParents } from '../../../common/document/parentCombinations';
import { intervalBoundaries } from '../../../common/document/stateIntervals';
import type {
  ElicitationAnswer,
  ElicitationFactor,
  ElicitationRecord,
  FactorValue,
} from '../../../common/document/tableTypes';
import { parseExpressionCall } from '../../../common/expressions/expressionCall';
import { LEARNING_FUNCTIONS_WITH_REGRESSION } from '../../../common/learning/learningFunctionNames';
import { changeInSteps, changePlaces, isRecord } from '../document/changePlaces';
import { constructOfNetwork, constructOfNode } from '../networks/constructLookups';
import { elicitationKind } from './elicitationTypes';
import { withAnswersKnown } from './elicitedTableMark';
import { isDiscreteFactor, MAX_PARTITION_FACTORS, partitionFactors } from './partitionFactors';

/** What a node's elicitation starts with. */
export function defaultElicitation(network: Network, node: Node): ElicitationRecord {
  const kind = elicitationKind(node);
  const numeric = kind === 'continuous' || kind === 'integer';
  const parents = nodeParents(network, node).map(defaultFactor);
  const partitionBy = tablePartitions(node, parents);
  return {
    version: 1,
    model: { link: 'auto', ...(numeric && { family: 'auto', spread: 'shared' }) },
    parents,
    interactions: [],
    constraints: [],
    answers: [],
    phrasing: 'frequency',
    ...(partitionBy.length && { partitionBy }),
  };
}

function defaultFactor(parent: Node): ElicitationFactor {
  const { id } = parent;
  if (nodeValueClass(parent) !== 'continuous')
    return { id, kind: 'discrete', reference: nodeStateValues(parent)[0] ?? '', coding: 'perState' };
  const range = continuousFactorRange(parent);
  return { id, kind: 'continuous', reference: usualValue(range), range, shape: 'auto' };
}

/** What the record says of the parent, as far as the parent still is so. */
function factorOf(parent: Node, record: ElicitationRecord): ElicitationFactor {
  const known = record.parents.find(({ id }) => id === parent.id);
  const usual = defaultFactor(parent);
  if (known?.kind !== usual.kind) return usual;
  const values = nodeStateValues(parent);
  // Nobody can be asked about a usual case that is gone.
  const isGone = known.kind === 'discrete' && values.length > 0 && !values.includes(known.reference);
  return isGone ? { ...known, reference: usual.reference } : known;
}

/** From the first to the last finite boundary of the parent's states. */
export function continuousFactorRange(parent: Node): [number, number] {
  return rangeOfStates(parent) ?? [...UNKNOWN_RANGE];
}

/** Where the states say nothing of it. */
const UNKNOWN_RANGE = [0, 100] as const;

/** A simulated node may keep states that say nothing of its values. */
function rangeOfStates(node: Node): [number, number] | undefined {
  const { configuration } = node;
  if (isSimulationNode(node)) return undefined;
  const integer = configuration.type === 'IntegerInterval';
  const finite = intervalBoundaries(configuration.states ?? [], integer).filter(Number.isFinite);
  const [low, high] = [finite[0], finite.at(-1)!];
  return finite.length > 1 && high > low ? [low, high] : undefined;
}

/** Whether a factor is asked about in a range that nobody has said anything of. */
export function isRangeUnknown(parent: Node, range: readonly [number, number] | undefined): boolean {
  return !rangeOfStates(parent) && UNKNOWN_RANGE.every((end, i) => range?.[i] === end);
}

/** The round number in the middle, on a logarithmic scale for a wide range. */
function usualValue([low, high]: [number, number]): number {
  const middle = low > 0 && high / low >= 100 ? Math.sqrt(low * high) : (low + high) / 2;
  const round = roundToOneSignificant(middle);
  return round >= low && round <= high ? round : middle;
}

/** Halves round up. */
function roundToOneSignificant(value: number): number {
  if (!Number.isFinite(value) || value === 0) return 0;
  const size = 10 ** Math.floor(Math.log10(Math.abs(value)));
  // Three tenths are 0.3, not 0.30000000000000004.
  return Number((Math.round(value / size) * size).toPrecision(1));
}

/** The partitions that the node's table already has, unless they leave no other factor. */
function tablePartitions({ configuration }: Node, parents: ElicitationFactor[]): string[] {
  const { type, partitions = [] } = configuration.table ?? {};
  if (type !== 'Partitioned') return [];
  const discrete = new Set(parents.filter(isDiscreteFactor).map(({ id }) => id));
  const kept = partitions.filter((id) => discrete.has(id)).slice(0, MAX_PARTITION_FACTORS);
  return parents.some(({ id }) => !kept.includes(id)) ? kept : [];
}

/**
 * The record with the node's parents as they are now; the same record when they are its factors. Answers given at the
 * usual value of one that went still hold; the others wait for it.
 */
export function alignElicitationParents(
  network: Network,
  node: Node,
  record: ElicitationRecord,
): ElicitationRecord {
  const parents = nodeParents(network, node).map((parent) => factorOf(parent, record));
  if (parents.length === record.parents.length && parents.every((each, i) => each === record.parents[i]))
    return record;
  const ids = new Set(parents.map(({ id }) => id));
  const { outdated: _, ...rest } = record;
  return withAnswersKnown(record, {
    ...rest,
    parents,
    interactions: record.interactions.filter((pair) => pair.every((id) => ids.has(id))),
    constraints: record.constraints.filter(({ parent }) => ids.has(parent)),
    ...answersAmong(record, ids),
  });
}

function answersAmong(
  { parents, answers, outdated = [] }: ElicitationRecord,
  ids: ReadonlySet<string>,
): Pick<ElicitationRecord, 'answers' | 'outdated'> {
  const gone = parents.filter(({ id }) => !ids.has(id));
  const holds = ({ config }: ElicitationAnswer) =>
    gone.every(({ id, reference }) => entryOf(config, id) === undefined || entryOf(config, id) === reference);
  const isBack = ({ config }: ElicitationAnswer) => Object.keys(config).every((id) => ids.has(id));
  const waiting = [...outdated.filter((each) => !isBack(each)), ...answers.filter((each) => !holds(each))];
  const holding = [...answers.filter(holds), ...outdated.filter(isBack)];
  return {
    answers: holding.length === answers.length && !outdated.some(isBack) ? answers : holding,
    ...(waiting.length && { outdated: waiting }),
  };
}

/** Why the network holds no tables for an expert to fill. */
export function networkKindNote(model: Model, network: Network): string | undefined {
  if (isDynamicNetwork(network))
    return 'A dynamic network: every step is one definition, learned from its time table.';
  if (network.unrolledFrom)
    return 'An unrolled view of a dynamic network: it is rebuilt from the dynamic network.';
  if (constructOfNetwork(model, network.id)) return 'A learning network: its tables are learned from data.';
  if (network.fittedFrom)
    return 'A fitted model exported from a learning network: its numbers are estimates from data.';
  return undefined;
}

/** Why the node cannot be elicited; without a model only the network itself is looked at. */
export function elicitationBlocker(network: Network, node: Node, model?: Model): string | undefined {
  const { input, table } = node.configuration;
  const kind = elicitationKind(node);
  if (!kind) return 'This node type has no elicited form.';
  if (isDynamicNetwork(network)) return 'Elicitation is not available in a dynamic network.';
  const note = model && (networkKindNote(model, network) ?? learnedNodeNote(model, network, node));
  if (note) return note;
  if (input) return 'An input node: its value comes from a link.';
  const { token = '' } = parseExpressionCall(table?.expressions?.[0]) ?? {};
  if (LEARNING_FUNCTIONS_WITH_REGRESSION.has(token))
    return 'A generated regression or time-series node: learned from data.';

  const parents = nodeParents(network, node);
  const unreadable = parents.find((parent) => !nodeValueClass(parent));
  if (unreadable)
    return `${unreadable.name} is a ${unreadable.configuration.type} node, which an elicited table cannot read.`;
  const continuous = parents.find((parent) => nodeValueClass(parent) === 'continuous');
  if (kind === 'ranked' && continuous)
    return `${continuous.name} is continuous: a ranked node’s weighted function reads only ranked, labelled or yes/no parents.`;
  return undefined;
}

function learnedNodeNote(model: Model, { id }: Network, node: Node) {
  // Another network may have a node with the same id.
  const nodeGroups = model.nodeGroups?.filter(({ network }) => network === id);
  return constructOfNode({ ...model, nodeGroups }, node.id)
    ? 'Part of a learning construct: learned from data.'
    : undefined;
}

/** The factors that were no parents yet when the answers were given. */
export function factorsNoAnswerMentions({ answers, parents }: ElicitationRecord): string[] {
  if (!answers.length) return [];
  return parents.map(({ id }) => id).filter((id) => !answers.some(({ config }) => Object.hasOwn(config, id)));
}

/** The record with the answers that lack the factor taken as given at its usual value. */
export function fillFactorInAnswers(record: ElicitationRecord, factorId: string): ElicitationRecord {
  const factor = record.parents.find(({ id }) => id === factorId);
  if (!factor) return record;
  const answers = record.answers.map((answer) =>
    Object.hasOwn(answer.config, factorId)
      ? answer
      : { ...answer, config: { ...answer.config, [factorId]: factor.reference } },
  );
  return { ...record, answers };
}

/** The ranked node's table is filled as a grid of odds. */
export function isRankedLogit(node: Node, { model }: ElicitationRecord): boolean {
  return elicitationKind(node) === 'ranked' && model.link === 'logit';
}

export function toRankedLogit(network: Network, record: ElicitationRecord): ElicitationRecord {
  const ranked = new Set(
    network.nodes.filter(({ configuration }) => configuration.type === 'Ranked').map(({ id }) => id),
  );
  return {
    ...record,
    model: { ...record.model, link: 'logit' },
    parents: record.parents.map((factor) =>
      isDiscreteFactor(factor) && ranked.has(factor.id) ? { ...factor, coding: 'equalSteps' } : factor,
    ),
  };
}

/** The record with the 1-in-10 values of every answer on their side of the typical one; the same record when they are. */
export function withOrderedAnswers(record: ElicitationRecord): ElicitationRecord {
  return changePlaces(record, ['answers.*'], (answer) => orderedAnswer(answer as ElicitationAnswer));
}

function orderedAnswer(answer: ElicitationAnswer): ElicitationAnswer {
  const { typical, low10, high10 } = answer;
  if (typical === undefined) return answer;
  const low = low10 !== undefined && low10 > typical;
  const high = high10 !== undefined && high10 < typical;
  if (!low && !high) return answer;
  return { ...answer, ...(low && { low10: typical }), ...(high && { high10: typical }) };
}

/** The record after values of a factor were renamed, all at once; the same record when it names none of them. */
export function renameStateInElicitation(
  record: ElicitationRecord,
  parentId: string,
  renames: ReadonlyMap<FactorValue, FactorValue>,
): ElicitationRecord {
  const renamed = (value: unknown) => renames.get(value as FactorValue) ?? value;
  const inFactor = (factor: unknown) =>
    isRecord(factor) && factor.id === parentId && renames.has(factor.reference as FactorValue)
      ? { ...factor, reference: renamed(factor.reference) }
      : factor;
  const inConfig = (config: unknown) =>
    isRecord(config) && renames.has(entryOf(config, parentId) as FactorValue)
      ? { ...config, [parentId]: renamed(entryOf(config, parentId)) }
      : config;
  return changeInSteps(partsRenamed(record, parentId, renames), [
    [['parents.*'], inFactor],
    [['answers.*.config', 'outdated.*.config'], inConfig],
  ]);
}

/** What is said of single parts stands under the values of the factors that split the table. */
function partsRenamed(
  record: ElicitationRecord,
  parentId: string,
  renames: ReadonlyMap<FactorValue, FactorValue>,
) {
  const place = partitionFactors(record).findIndex(({ id }) => id === parentId);
  if (place < 0) return record;
  const texts = new Map([...renames].map((values) => values.map(String) as [string, string]));
  const inKey = (key: string) => {
    const values = key.split('|');
    return values.with(place, texts.get(values[place]) ?? values[place]).join('|');
  };
  return changeInSteps(record, [
    [['homePart'], (key) => inKey(key as string)],
    [
      ['parts'],
      (parts) =>
        Object.fromEntries(Object.entries(parts as object).map(([key, part]) => [inKey(key), part] as const)),
    ],
  ]);
}
