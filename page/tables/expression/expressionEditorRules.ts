import type { Network, Node } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import { isCategoricalType, isNumericNodeType } from '../../../common/document/nodeTypeClasses';
import { linkedParents } from '../../../common/document/parentCombinations';
import { intervalBoundaries } from '../../../common/document/stateIntervals';
import {
  type ExpressionCall,
  joinCall,
  parseExpressionCall,
  wrapArithmetic,
} from '../../../common/expressions/expressionCall';
import { DISTRIBUTIONS } from '../../../common/laws/distributions';
import { BETA_COUNT_LAWS } from '../../../common/laws/lawTable';
import type { FunctionsMeta, NodeTypeFunctions } from '../../../common/routes/functionTypes';
import { lagsByParent, latestEarlierSteps, maxLagByParent } from '../../model/dynamic/lagRules';
import {
  fitPredictors,
  isMultinomialLogit,
  multinomialLogitExpression,
} from '../../model/tables/choiceModels';
import { stateLiteralExpression } from '../../model/tables/clauseRules';
import {
  DRAWN_FUNCTIONS,
  scanExpressionNames,
  usesParentAggregate,
} from '../../rules/expressions/expressionScan';
import { functionHelp } from '../functions/functionHelp';
import { hideLearnedNodeFunctions } from '../functions/functionSearch';
import type { ExpressionParent } from '../functions/parentInsertion';
import type { FunctionPickerEntry } from '../functions/pickerEntries';
import type { ExpressionScope } from './expressionScope';

export type ExpressionMode = 'guided' | 'raw' | 'elicit';

/** Where an expression stands: its node, what it may name, and the functions that it may call. */
export interface ExpressionPlace {
  node: Node;
  scope: ExpressionScope;
  /** Every function of the engine, by key. */
  catalogue: FunctionsMeta['functions'];
  /** Keys of the functions to choose from. */
  offered: string[];
  constraints: NonNullable<NodeTypeFunctions['constraints']>;
  /** Parents that have one expression for each of their states, and a number that a formula may use. */
  numericPartitionParents: ExpressionParent[];
}

/** These take a node for an argument, which one expression of many can't. */
const NOT_IN_PARTITIONS = ['CompoundSum', 'nFold', 'pointAvailability'];

export function expressionPlace(
  { functions: catalogue, nodeTypes }: FunctionsMeta,
  network: Network,
  node: Node,
  partitionParentIds: readonly string[] = [],
  partitioned = false,
  firstStep = false,
): ExpressionPlace {
  const { type, states = [], variables = [] } = node.configuration;
  const { functions: keys = [], constraints = {} } = nodeTypes[type] ?? {};
  const allowed = keys.filter(
    (key) => !partitioned || !NOT_IN_PARTITIONS.includes(catalogue[key]?.token ?? key),
  );
  const steps = firstStep ? undefined : latestEarlierSteps(network, node.id);
  const linked = [
    ...new Set(network.links.filter(({ child }) => child === node.id).map(({ parent }) => parent)),
  ].map((id): ExpressionParent => {
    const parent = network.nodes.find((each) => each.id === id);
    return { id, name: parent?.name || id, ...parentStates(parent), lag: steps?.get(id) };
  });
  const isPartition = ({ id }: ExpressionParent) => partitionParentIds.includes(id);
  const numericPartitionParents = linked.filter((each) => isPartition(each) && isNumericNodeType(each.type));
  const categorical = isCategoricalType(node);
  // Fixed states below fixed states are calculated without draws.
  const isDrawn = [node, ...linkedParents(network, node)].some(isSimulationNode);
  const offered = allowed.filter((key) => isDrawn || !DRAWN_FUNCTIONS.includes(catalogue[key]?.token ?? key));
  return {
    node,
    scope: {
      functions: Object.fromEntries(
        allowed.flatMap((key) => (catalogue[key] ? [[key, catalogue[key]]] : [])),
      ),
      // These formulas are laws, which stand alone as the engine's own do.
      allTokens: new Set([...Object.values(catalogue).map(({ token }) => token), ...BETA_COUNT_LAWS]),
      parents: linked.filter((each) => !isPartition(each) || isNumericNodeType(each.type)),
      partitionParentIds,
      numericPartitionParentIds: numericPartitionParents.map(({ id }) => id),
      nodeIds: network.nodes.map(({ id }) => id),
      idsByName: idsByName(network.nodes, linked),
      variables: variables.map(({ name }) => name),
      mathFunctions: !categorical,
      wrapToken: categorical ? 'Comparative' : 'Arithmetic',
      ...(categorical && { states, stateType: type, comparative: true }),
      ...(isDynamicNetwork(network) && {
        lagged: maxLagByParent(network, node.id),
        lags: lagsByParent(network, node.id),
      }),
      ...(firstStep && {
        firstStepReads: network.nodes.flatMap(({ id }) => (id === node.id ? [] : id)),
      }),
    },
    catalogue,
    offered: hideLearnedNodeFunctions(offered, catalogue),
    constraints,
    numericPartitionParents,
  };
}

/** A name that several nodes have means the parent among them. */
function idsByName(nodes: readonly Node[], parents: readonly ExpressionParent[]): Map<string, string> {
  const ids = new Map<string, string>();
  const shared = new Set<string>();
  for (const { id, name } of nodes) {
    if (ids.has(name)) shared.add(name);
    ids.set(name, id);
  }
  for (const name of shared) ids.delete(name);
  for (const { id, name } of parents) ids.set(name, id);
  return ids;
}

function parentStates(parent: Node | undefined) {
  return parent && { type: parent.configuration.type, states: parent.configuration.states };
}

/** What the expression calls, with the function's key where the engine knows it. */
interface PresentCall extends ExpressionCall {
  key?: string;
}

export function presentCall({ catalogue }: ExpressionPlace, expression: string): PresentCall | undefined {
  const call = parseExpressionCall(wrapArithmetic(expression));
  return (
    call && { ...call, key: Object.keys(catalogue).findLast((key) => catalogue[key].token === call.token) }
  );
}

/** The function that a node without an expression starts with. */
export function startingKey({ offered, catalogue }: ExpressionPlace): string | undefined {
  const isLaw = (key: string) => ['continuous', 'discrete'].includes(catalogue[key]?.category);
  return offered.find(isLaw) ?? offered[0];
}

/** Parameters that the node's type fixes, by name. */
export function lockedParameters(
  { constraints }: ExpressionPlace,
  key: string,
): Readonly<Record<string, string | number>> {
  return constraints[key]?.lockedParameters ?? {};
}

const RANKED_NORMAL = [0.5, 0.01, 0, 1];

/** The arguments with which a function that was picked begins. */
export function defaultArguments(place: ExpressionPlace, key: string): string[] {
  const { token = key, parameters = [] } = place.catalogue[key] ?? {};
  const isRankedNormal = place.node.configuration.type === 'Ranked' && token === 'TNormal';
  const law = Object.hasOwn(DISTRIBUTIONS, token) ? DISTRIBUTIONS[token].defaults : [];
  const defaults = isRankedNormal ? RANKED_NORMAL : law;
  const locked = lockedParameters(place, key);
  return parameters.map((name, i) => {
    if (name in locked) return String(locked[name]);
    if (functionHelp(token).nodeArguments?.includes(i)) return suitedParent(place.scope.parents, token, i);
    return String(defaults[i] ?? '');
  });
}

/** How many events there are is a whole number; the other arguments that name a node are amounts or times. */
function suitedParent(parents: readonly ExpressionParent[], token: string, position: number) {
  const isCount = token === 'CompoundSum' && position === 1;
  const types = isCount ? ['IntegerInterval', 'DiscreteReal'] : ['ContinuousInterval'];
  return (parents.find(({ type }) => type && types.includes(type)) ?? parents[0])?.id ?? '';
}

/** What a node without an expression is given; nothing when there is nothing to choose from. */
export function startingExpression(place: ExpressionPlace): string | undefined {
  const { states = [] } = place.node.configuration;
  if (isCategoricalType(place.node)) return states.length ? stateLiteralExpression(states[0]) : undefined;
  const key = startingKey(place);
  return key && defaultExpression(place, key);
}

function defaultExpression(place: ExpressionPlace, key: string): string {
  return joinCall(place.catalogue[key]?.token ?? key, defaultArguments(place, key));
}

/** What a choice of the function picker writes; nothing when the expression stays. */
export function pickedExpression(
  place: ExpressionPlace,
  { kind, display: key = '', seed = '', whole }: FunctionPickerEntry,
  expression: string,
): string | undefined {
  const { node, catalogue, offered } = place;
  if (kind === 'recipe') {
    if (whole) return seed;
    const takesFormulas = offered.some((each) => catalogue[each]?.token === 'Arithmetic');
    return takesFormulas ? joinCall('Arithmetic', [seed]) : undefined;
  }
  if (node.configuration.type === 'Ranked' && catalogue[key]?.token === 'MultinomialLogit') {
    const { states = [] } = node.configuration;
    return isMultinomialLogit(expression)
      ? undefined
      : multinomialLogitExpression(fitPredictors([], states.length));
  }
  return defaultExpression(place, key);
}

/** The parents that none of the expressions reads; the engine refuses a table that has any. */
export function unusedParents(
  parents: readonly ExpressionParent[],
  expressions: readonly string[],
): ExpressionParent[] {
  if (expressions.some(usesParentAggregate)) return [];
  const named = new Set(expressions.flatMap(scanExpressionNames).map(({ name }) => name));
  return parents.filter(({ id }) => !named.has(id));
}

/** The ends of the node's fixed states on its number line; none when they follow from the calculation. */
export function fixedStateEdges(node: Node): number[] {
  const { type, states = [] } = node.configuration;
  if (isSimulationNode(node)) return [];
  if (type === 'Ranked') return Array.from({ length: states.length + 1 }, (_, i) => i / (states.length || 1));
  return intervalBoundaries(states, type === 'IntegerInterval');
}
