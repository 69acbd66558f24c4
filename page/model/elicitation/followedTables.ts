import type { Network, Node } from '../../../common/document/documentTypes';
import { isDiscreteNode, nodeStateValues } from '../../../common/document/nodeTypeClasses';
import { linkedParents } from '../../../common/document/parentCombinations';
import type {
  ElicitationAnswer,
  ElicitationRecord,
  FactorValue,
  GridFrame,
  NodeTable,
} from '../../../common/document/tableTypes';
import { changePlaces } from '../document/changePlaces';
import {
  gridFrame,
  gridInFrame,
  isSameFrame,
  originsOf,
  sharesInStates,
  withoutNotes,
} from '../tables/gridFrames';
import { renameStateInElicitation } from './elicitationRecord';
import { stateText, withTests, withValue } from './elicitedFormulas';
import { tableMatchesElicitation, withMarksKept } from './elicitedTableMark';

// What experts said, and the tables written from it, follow the model: all that stays keeps its numbers.

/**
 * The answers over other states of the node, as the columns of its table: a new state has 0, and what a state had that
 * went is shared out in proportion. An answer that knew nothing else goes, and is asked for again.
 */
export function answersInStates(
  record: ElicitationRecord,
  before: readonly string[],
  after: readonly string[],
): ElicitationRecord {
  const origins = originsOf({ states: [...before] }, { states: [...after] });
  const inStates = (answers: ElicitationAnswer[]) =>
    answers.flatMap((answer) => {
      if (answer.probabilities?.length !== before.length) return [answer];
      const probabilities = sharesInStates(answer.probabilities, origins)?.shares;
      return probabilities ? [{ ...answer, probabilities }] : [];
    });
  const answers = inStates(record.answers);
  const isSaid = answers.some(({ probabilities }) => probabilities);
  const newStates = after.filter((state) =>
    before.includes(state) ? record.newStates?.includes(state) : isSaid,
  );
  const { newStates: _, ...changed } = {
    ...record,
    answers,
    ...(record.outdated && { outdated: inStates(record.outdated) }),
  };
  return changePlaces({ ...changed, ...(newStates.length && { newStates }) }, ['parts.*'], (part) => {
    const { fixed, ...settings } = part as NonNullable<ElicitationRecord['parts']>[string];
    return fixed && 'state' in fixed && !after.includes(fixed.state) ? settings : part;
  });
}

/**
 * The table of an expert whose node lost parents: as it was while these had their usual values; a grid follows by
 * itself. With the same parents and states again it is the old one.
 */
export function elicitedOverParents(before: Network, after: Network, node: Node): Node {
  const { table } = node.configuration;
  if (!table || !tableMatchesElicitation(node)) return node;
  const { former, ...record } = table.elicitation!;
  const frame = gridFrame(after, node);
  const isGrid = former?.table.type === 'Manual';
  if (former && (isGrid ? isSameFrame(former, frame) : contentOf(former) === contentOf(frame))) {
    const { partitions, ...rest } = withoutNotes(table);
    const { grid } = gridInFrame(former.table, former, frame);
    const written = { ...rest, ...former.table, ...(isGrid && grid) };
    return withTable(node, withMarksKept(table, { ...written, elicitation: record }));
  }
  const left = new Set(linkedParents(after, node).map(({ id }) => id));
  const old = before.nodes.find(({ id }) => id === node.id) ?? node;
  const gone = linkedParents(before, old).filter(({ id }) => !left.has(id));
  if (!gone.length) return node;
  const changed =
    table.type === 'Manual'
      ? table
      : gone.reduce((each, parent) => atUsualValue(before, each, parent), table);
  return withTable(node, withFormer(before, old, withMarksKept(table, changed)));
}

/** The table with the one that it was before, unless it keeps an older one. */
function withFormer(before: Network, old: Node, table: NodeTable): NodeTable {
  const { exprGenerated, type, mode, partitions, expressions, probabilities } = old.configuration.table ?? {};
  if (!table.elicitation || table.elicitation.former) return table;
  const { states, parents } = gridFrame(before, old);
  // A grid that only shows what the formulas give is none of its own.
  const isGrid = type === 'Manual' && !exprGenerated;
  const form = !exprGenerated
    ? { type, mode }
    : partitions?.length
      ? { type: 'Partitioned' as const, mode: 'partitioned' as const }
      : { type: 'Expression' as const, mode: 'expression' as const };
  const former = {
    states,
    parents: parents.map(({ id, states }) => ({ id, states })),
    table: isGrid ? { ...form, probabilities } : { ...form, ...(partitions && { partitions }), expressions },
  };
  return { ...table, elicitation: { ...table.elicitation, former } };
}

/** What a formula was written for: the order of parents makes no difference to it. */
function contentOf({ states, parents }: Pick<GridFrame, 'states' | 'parents'>) {
  return JSON.stringify([states, parents.map(({ id, states }) => JSON.stringify([id, states])).sort()]);
}

function atUsualValue(network: Network, table: NodeTable, parent: Node): NodeTable {
  const usual = usualValue(table, parent);
  const place = placeOf(parent, usual);
  return changePlaces(unpartitioned(network, table, parent, usual), ['expressions.*'], (text) =>
    withValue(
      withTests(text as string, parent.id, (state) => state === String(usual)),
      parent.id,
      place < 0 ? `(${place})` : numberText(place),
    ),
  );
}

function usualValue({ elicitation }: NodeTable, parent: Node): FactorValue {
  const factor = elicitation?.parents.find(({ id }) => id === parent.id);
  return factor?.reference ?? nodeStateValues(parent)[0] ?? 0;
}

/** Where formulas see the parent when it has the value: grades lie in equal steps between 0 and 1. */
function placeOf(parent: Node, value: FactorValue): number {
  const values = nodeStateValues(parent);
  return typeof value === 'number' ? value : (Math.max(0, values.indexOf(value)) + 0.5) / values.length;
}

/** The expressions of the parent's usual state, where it split the table. */
function unpartitioned(network: Network, table: NodeTable, parent: Node, usual: FactorValue): NodeTable {
  const { partitions = [], expressions = [] } = table;
  const at = partitions.indexOf(parent.id);
  if (at < 0) return table;
  const countOf = (id: string) => {
    const { states = [] } = network.nodes.find((each) => each.id === id)?.configuration ?? {};
    return Math.max(1, states.length);
  };
  const span = partitions.slice(at + 1).reduce((product, id) => product * countOf(id), 1);
  const position = Math.max(0, nodeStateValues(parent).indexOf(usual));
  const left = partitions.filter((id) => id !== parent.id);
  const kept = expressions.filter((_, i) => Math.floor(i / span) % countOf(parent.id) === position);
  if (left.length) return { ...table, partitions: left, expressions: kept };
  const { partitions: _, ...whole } = table;
  return { ...whole, type: 'Expression', mode: 'expression', expressions: kept };
}

/**
 * The table of an expert whose parent got other states. A grade that is read as a number keeps the place that it had,
 * and what has gone is no longer tested.
 */
export function elicitedOverStates(before: Network, after: Network, node: Node, parentId: string): NodeTable {
  const { table = {} } = node.configuration;
  const [old, now] = [before, after].map(({ nodes }) => nodes.find(({ id }) => id === parentId));
  if (!old || !now || !tableMatchesElicitation(node)) return table;
  const values = nodeStateValues(now).map(String);
  const usual = usualValue(table, old);
  const from = placeOf(old, usual);
  const steps = nodeStateValues(old)
    .filter((value) => value !== usual)
    .map(
      (value) => `${numberText(placeOf(old, value) - from)} * Indicator(${parentId}, ${stateText(value)})`,
    );
  const places = `(${[numberText(from), ...steps].join(' + ')})`;
  const changed = changePlaces(table, ['expressions.*'], (text) => {
    const tested = isDiscreteNode(old) ? withValue(text as string, parentId, places) : (text as string);
    return withTests(tested, parentId, (state) => (values.includes(state) ? undefined : false));
  });
  return withFormer(before, node, withMarksKept(table, changed));
}

/** The network after a node became another type with as many states: what experts said of them holds in their places. */
export function withAnswersInPlaces(before: Network, after: Network, nodeId: string): Network {
  const [old, now] = [before, after].map(({ nodes }) => nodes.find(({ id }) => id === nodeId)!);
  const [was, values] = [old, now].map(nodeStateValues);
  const renames = new Map(was.map((value, i) => [value, values[i]]));
  const inFormula = new Map(was.map((value, i) => [String(value), values[i]]));
  const children = new Set(after.links.filter(({ parent }) => parent === nodeId).map(({ child }) => child));
  return changePlaces(after, ['nodes.*'], (value) => {
    const node = value as Node;
    const { table } = node.configuration;
    if (!children.has(node.id) || !table?.elicitation) return node;
    const formulas = tableMatchesElicitation(node)
      ? changePlaces(table, ['expressions.*'], (text) =>
          withTests(text as string, nodeId, (state) => inFormula.get(state)),
        )
      : table;
    const elicitation = renameStateInElicitation(table.elicitation, nodeId, renames);
    return withTable(node, withMarksKept(table, { ...formulas, elicitation }));
  });
}

function numberText(value: number) {
  return String(Number(value.toPrecision(9)));
}

function withTable(node: Node, table: NodeTable): Node {
  return { ...node, configuration: { ...node.configuration, table } };
}
