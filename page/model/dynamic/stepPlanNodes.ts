/*
 * Turns a node that has its own table into an entry of a step plan, or into a problem text that
 * names the node. tableStepNode looks at the time role, the kind of values and the table type, and
 * hands the node to one builder for each shape. Problems travel as return values, so a caller
 * tests for `problem` before it reads `value`. A node that changes over time and reads an earlier
 * step must also say what holds at the first step, where there is nothing earlier to read. The
 * rewriting helpers return a node with changed expression texts.
 */
import type { Network, Node, ParentLink } from '../../../common/document/documentTypes';
import { isDiscreteNode } from '../../../common/document/nodeTypeClasses';
import { formatSignificant } from '../../../common/document/stateIntervals';
import type { StepNode } from '../../../common/routes/dynamicTypes';
import { changeInSteps } from '../document/changePlaces';
import { renameIdentifiers } from '../tables/identifierRenames';
import { laggedParentText, lagOf, lagsByParent } from './lagRules';

/** A part of the plan, or why there is none. */
export type Planned<T> = { value: T } | { problem: string };

export function nameOfNode({ name, id }: Pick<Node, 'id' | 'name'>): string {
  // `||` lets an empty name give way to the id as well.
  return name || id;
}

/** Whether the expression reads a value of an earlier step. */
function readsEarlierStep(expression: string) {
  // The word boundary keeps longer names that end in "Previous" from matching, and blanks before
  // the bracket are allowed.
  return /\bPrevious\s*\(/.test(expression);
}

/** A number as the plan writes it into expressions and bins. */
export function stepNumberText(value: number): string {
  return Number.isInteger(value) ? String(value) : formatSignificant(value, 12);
}

/** The node with its constants written into its expressions as "(<value>)". */
export function substituteNodeVariables(node: Node): Node {
  const { variables = [], table } = node.configuration;
  // Number('') is 0, so without the trim test a blank constant would be written as "(0)". The
  // brackets keep signs and precedence right: with c = -2, "x - c" becomes "x - (-2)". Of two
  // constants with one name the later wins.
  const values = new Map(
    variables
      .filter(({ name, value }) => name && String(value).trim() && Number.isFinite(Number(value)))
      .map(({ name, value }) => [name, `(${Number(value)})`]),
  );
  if (!values.size || !table) return node;
  const written = (expressions: string[] | undefined) =>
    expressions?.map((expression) => renameIdentifiers(expression, values));
  const { expressions, initialExpressions } = table;
  // Copies are made at each level, so the given node stays as it was. A list that the table lacks
  // is left out rather than set to undefined.
  return {
    ...node,
    configuration: {
      ...node.configuration,
      table: {
        ...table,
        ...(expressions && { expressions: written(expressions) }),
        ...(initialExpressions && { initialExpressions: written(initialExpressions) }),
      },
    },
  };
}

/**
 * The quoted texts come first among the alternatives, so a call inside quotes is swallowed as part
 * of its text. The name group is then undefined, which tells the replacer to put the match back
 * unchanged.
 */
const PARENT_AGGREGATE =
  /"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|\b(sum|avg|min|max|product|compound)Parents\s*\(\s*\)/gs;

/** The node with "sum(a, Previous(b))" in place of "sumParents()": a plan names no parents beside its formulas. */
export function listAggregatedParents(node: Node, links: readonly ParentLink[]): Node {
  const listed = (parents: readonly ParentLink[]) => {
    const names = parents.map((link) => laggedParentText(link.parent, lagOf(link))).join(', ');
    // Without parents `names` is empty and the call stays as written, since "sum()" would have
    // nothing to add up.
    return (text: unknown) =>
      names && typeof text === 'string'
        ? text.replace(PARENT_AGGREGATE, (call, name) => (name ? `${name}(${names})` : call))
        : text;
  };
  const read = links.filter(({ child }) => child === node.id);
  // The first step has no step before it, so only parents read at lag 0 can be listed in its
  // expressions.
  const atFirst = read.filter((link) => lagOf(link) === 0);
  return changeInSteps(node, [
    [['configuration.table.expressions.*'], listed(read)],
    [['configuration.table.initialExpressions.*'], listed(atFirst)],
  ]);
}

/** What the plan says of a discrete node's values. */
export function statesOf({
  configuration: { states = [], type },
}: Node): Pick<StepNode, 'states' | 'nodeType'> {
  return { states, nodeType: type };
}

/** What the plan says of any node's values: numbers that are whole have a type too. */
export function valuesOf(node: Node): Pick<StepNode, 'states' | 'nodeType'> {
  if (isDiscreteNode(node)) return statesOf(node);
  // Other nodes that aren't discrete get an empty object, which adds no keys where the result is
  // spread into a plan entry.
  return node.configuration.type === 'IntegerInterval' ? { nodeType: 'IntegerInterval' } : {};
}

/** A node that is calculated from its own table; `isFixed` tells which nodes keep one value for the run. */
export function tableStepNode(
  network: Network,
  node: Node,
  isFixed: (id: string) => boolean,
): Planned<StepNode> {
  const discrete = isDiscreteNode(node);
  const fixed = node.timeRole === 'static';
  const type = node.configuration.table?.type;
  if (fixed) {
    // A fixed node is worked out once, so one changing parent is enough to refuse it. This goes
    // before the choice by table type and so holds for probabilities, expressions and partitions
    // alike.
    const changing = network.links.find(({ parent, child }) => child === node.id && !isFixed(parent));
    if (changing) return fixedUponChanging(network, node, changing.parent);
  }
  // A missing type counts as Manual for a discrete node only. Any other node with no type goes on
  // to expressionNode, which asks for an expression.
  if (discrete && (type ?? 'Manual') === 'Manual') return probabilityNode(network, node, fixed);
  if (type !== 'Partitioned') return expressionNode(node, fixed);
  if (!fixed) return partitionedNode(network, node);
  if (discrete)
    return {
      problem: `${nameOfNode(node)}: a partitioned discrete node fixed for the whole run is not taken - give it a table or one expression.`,
    };
  return fixedPartitionedNode(node);
}

function fixedUponChanging(network: Network, node: Node, changing: string) {
  const name = nameOfNode(node);
  const parent = network.nodes.find(({ id }) => id === changing);
  const { type, partitions } = node.configuration.table ?? {};
  // Only the wording of the problem depends on this.
  const how = type === 'Partitioned' && partitions?.includes(changing) ? 'partitioned on' : 'reads';
  return {
    problem: `${name} is fixed for the whole run but ${how} ${parent ? nameOfNode(parent) : changing}, which changes over time: make ${name} change over time too.`,
  };
}

function probabilityNode(network: Network, node: Node, fixed: boolean): Planned<StepNode> {
  const { probabilities } = node.configuration.table ?? {};
  if (!probabilities?.length) return { problem: `${nameOfNode(node)}: fill in its table.` };
  const links = network.links.filter(({ child }) => child === node.id);
  const { id } = node;
  if (fixed) {
    const parents = links.map(({ parent }) => parent);
    // A fixed node's parents are bare ids, as no lag applies to them, and the key is left out when
    // there are none. The dynamic entry below has its list even when it is empty.
    return {
      value: { id, role: 'static', ...statesOf(node), probabilities, ...(parents.length && { parents }) },
    };
  }
  const first = firstStepTable(node);
  // A lagged link is what makes the first-step table compulsory; with links at lag 0 alone it may
  // be missing.
  if (!first && links.some((link) => lagOf(link) > 0)) return withoutFirstStep(node);
  const parents = links.map((link) => laggedParentText(link.parent, lagOf(link)));
  return { value: { id, role: 'dynamic', ...statesOf(node), parents, probabilities, ...first } };
}

/** A discrete node's probabilities at the first step, whatever its table is later. */
function firstStepTable(node: Node): Pick<StepNode, 'initial' | 'initialParents'> | undefined {
  const { initialProbabilities, initialParents = [] } = node.configuration.table ?? {};
  return isDiscreteNode(node) && initialProbabilities?.length
    ? { initial: initialProbabilities, initialParents }
    : undefined;
}

/** Discrete nodes are given probabilities at the first step, the others an expression. */
function withoutFirstStep(node: Node) {
  const missing = isDiscreteNode(node) ? 'probabilities' : 'expression';
  return { problem: `${nameOfNode(node)} reads an earlier step: give its ${missing} at the first step.` };
}

function expressionNode(node: Node, fixed: boolean): Planned<StepNode> {
  const { expressions, initialExpressions } = node.configuration.table ?? {};
  const expression = expressions?.[0]?.trim();
  if (!expression) return { problem: `${nameOfNode(node)}: give it an expression.` };
  const discrete = isDiscreteNode(node);
  const { id } = node;
  const values = valuesOf(node);
  if (fixed) return { value: { id, role: 'static', ...values, expression } };
  const initial = initialExpressions?.[0]?.trim();
  // A written expression goes before a first-step table, which firstStepTable gives for discrete
  // nodes only.
  const first = initial ? { initial } : firstStepTable(node);
  if (!first && readsEarlierStep(expression))
    return discrete
      ? withoutFirstStep(node)
      : {
          problem: `${nameOfNode(node)} reads an earlier step (Previous): give its expression at the first step.`,
        };
  return { value: { id, role: 'dynamic', ...values, expression, ...first } };
}

function partitionedNode(network: Network, node: Node): Planned<StepNode> {
  const parts = partitionsOf(node);
  if ('problem' in parts) return parts;
  const lags = lagsByParent(network, node.id);
  // Takes the first lag listed for the parent; a parent with no lag listed counts as read at lag
  // 0.
  const nearestLag = (parent: string) => lags.get(parent)?.[0] ?? 0;
  const { partitions, expressions } = parts.value;
  const first = firstStepExpressions(node, expressions.length);
  if ('problem' in first) return first;
  // A partition on a lagged parent reads an earlier step even when no expression contains
  // Previous, so both are tested.
  const readsEarlier =
    partitions.some((parent) => nearestLag(parent) > 0) || expressions.some(readsEarlierStep);
  if (!Object.keys(first.value).length && readsEarlier) return withoutFirstStep(node);
  return {
    value: {
      id: node.id,
      role: 'dynamic',
      partitions: partitions.map((parent) => laggedParentText(parent, nearestLag(parent))),
      expressions,
      ...first.value,
      ...valuesOf(node),
    },
  };
}

/** One expression for the first step, or one for each partition, or none. */
function firstStepExpressions(
  node: Node,
  count: number,
): Planned<Pick<StepNode, 'initial' | 'initialExpressions' | 'initialParents'>> {
  // With three partitions, one text serves the whole first step, three serve one partition each,
  // and two are refused. A blank text among several is refused too, while a single blank one
  // counts as none and leaves the choice to the first-step table.
  const given = (node.configuration.table?.initialExpressions ?? []).map((expression) => expression.trim());
  if (given.length <= 1) return { value: given[0] ? { initial: given[0] } : (firstStepTable(node) ?? {}) };
  return given.length === count && given.every(Boolean)
    ? { value: { initialExpressions: given } }
    : { problem: `${nameOfNode(node)}: give every partition an expression at the first step.` };
}

function fixedPartitionedNode(node: Node): Planned<StepNode> {
  const parts = partitionsOf(node);
  return 'problem' in parts
    ? parts
    : { value: { id: node.id, role: 'static', ...parts.value, ...valuesOf(node) } };
}

function partitionsOf(node: Node): Planned<{ partitions: string[]; expressions: string[] }> {
  const { partitions = [], expressions = [] } = node.configuration.table ?? {};
  const written = expressions.map((expression) => expression.trim());
  // `every` is true for an empty list, so the lengths are tested as well. One blank expression
  // refuses the whole node.
  return partitions.length && written.length && written.every(Boolean)
    ? { value: { partitions, expressions: written } }
    : { problem: `${nameOfNode(node)}: give every partition an expression.` };
}
