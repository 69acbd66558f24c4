/*
 * Checks a node whose table is written as expressions. Each expression is checked against a
 * context built from the node, its parents and the values that links pass in, and what is found
 * gets a fix where one can be offered. Parents that no expression reads are reported next, and a
 * partitioned table must also match the state combinations of its partition parents. Many helpers
 * get a cut-down network that holds just the node and its parents.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import { isContinuousNode, stateCount } from '../../../common/document/nodePredicates';
import { isDiscreteNode, isNumericNodeType } from '../../../common/document/nodeTypeClasses';
import { statePositions } from '../../../common/document/parentCombinations';
import { parseExpressionCall, wrapArithmetic } from '../../../common/expressions/expressionCall';
import { lawOf } from '../../../common/laws/lawTable';
import { counted } from '../../../common/text/countTexts';
import { lagsByParent, maxLagByParent, reachesWithinStep } from '../../model/dynamic/lagRules';
import { dynamicNameRepairFor } from '../../model/links/linkedNameRepairs';
import { SIMULATION_NODE_EXPRESSION } from '../../model/store/storeModelHelpers';
import { parentsComparedToBoolean, trueFirstBooleanParents } from '../../model/tables/conditionTreeEdits';
import { isPartitionedTable } from '../../model/tables/tableForm';
import { checkExpression } from '../expressions/expressionChecks';
import type { ExpressionCheckContext, ExpressionDiagnostic } from '../expressions/expressionDiagnostic';
import { isDecisionUniform, PARENT_AGGREGATES, scanExpressionNames } from '../expressions/expressionScan';
import { type EngineFunctionIndex, isLockedFor } from './engineFunctionIndex';
import { checkLostInputs, linkFix, unusedInput } from './functionInputs';
import { networkIndex } from './networkIndex';
import type { CheckedNode, NodeCheckContext } from './nodeCheckContext';
import { PROBLEM_TEXTS } from './problemTexts';
import { type NetworkProblem, onNode, type ProblemFix } from './problemTypes';

/** What is wrong with a table that is written as expressions. */
export function checkNodeExpressions(context: NodeCheckContext, checked: CheckedNode): NetworkProblem[] {
  const { node } = checked;
  const { expressions = [], initialExpressions = [] } = node.configuration.table ?? {};
  // A null entry becomes an empty text instead of being removed, so that a position here is still
  // the position in the table, which the problem targets and the partition checks rely on.
  const texts = expressions.map((text) => wrapArithmetic(text ?? ''));
  const checks = expressionContext(context, checked);
  const trueFirst = trueFirstBooleanParents(localNetwork(context, checked), node);
  const kind = isPartitionedTable(node) ? 'partition' : 'expression';
  const lost = checkLostInputs(context.network, localNetwork(context, checked), node);
  const found = texts.flatMap((text, index) => {
    // Once inputs are known to be lost, the single expressions are not checked, and the lost
    // inputs are reported in their place. The checks for unused parents and partitions run all the
    // same.
    if (!text || lost.length) return [];
    const target = { kind, index } as const;
    const compared = parentsComparedToBoolean(text, trueFirst);
    // The result of fixOf is spread last, so a message it returns replaces the one from the
    // diagnostic.
    const problems: NetworkProblem[] = checkExpression(text, checks).map((diagnostic) => ({
      code: diagnostic.code,
      severity: diagnostic.severity,
      message: diagnostic.message,
      ...onNode(node),
      target,
      ...fixOf(context, node, diagnostic, text),
    }));
    const warn = (code: string, message: string): NetworkProblem => ({
      code,
      severity: 'warning',
      message,
      ...onNode(node),
      target,
    });
    const miscounted = argumentCountMessage(text, node, context.functions);
    return [
      ...(compared.length
        ? [
            warn(
              'expr.bool-true-first-compare',
              PROBLEM_TEXTS.trueFirstComparison(namesOf(checked, compared)),
            ),
          ]
        : []),
      ...problems,
      ...(miscounted ? [warn('expr.arg-count', miscounted)] : []),
    ];
  });
  const noExpression: NetworkProblem = {
    code: 'npt.no-expression',
    severity: 'error',
    message: 'No expression defined for this node.',
    ...onNode(node),
    target: { kind: 'expression', index: 0 },
  };
  // First-step expressions count only in a dynamic network, and only to decide which parents are
  // used; they are not checked themselves.
  const firstSteps = context.network.kind === 'dynamic' ? initialExpressions : [];
  const used = usedParents(checked, texts, firstSteps);
  // A table without any text gets the missing-expression error, and its parents outside the
  // partitions are reported as unused as well, since nothing reads them.
  return [
    ...(texts.some(Boolean) ? [] : [noExpression]),
    ...lost,
    ...found,
    ...checked.parents
      .filter(({ id }) => !used.has(id))
      .map((parent) => unusedParent(context, checked, parent)),
    ...checkPartitions(context, checked, texts),
  ];
}

/** The node and its parents alone, for functions that search a network for them. */
function localNetwork({ network }: NodeCheckContext, { node, parents, links }: CheckedNode): Network {
  return { ...network, nodes: [...parents, node], links: [...links] };
}

/** What the expression checks need to know of the node. */
function expressionContext(context: NodeCheckContext, checked: CheckedNode): ExpressionCheckContext {
  const { network, functions, dd, linkedNames } = context;
  const { node, parents } = checked;
  const { type, states = [], variables = [], table } = node.configuration;
  const { nodeById, readable, idsByName } = networkIndex(network);
  const partitions = isPartitionedTable(node) ? (table?.partitions ?? []) : [];
  const yieldsState = type === 'Boolean' || type === 'Labelled' || type === 'DiscreteReal';
  const local = localNetwork(context, checked);
  const passed = linkedNames?.get(node.id);
  // Names that pass a plain number are left out here, because they have no states to look up. They
  // still count as known names through constantNames below.
  const passedNodes = [...(passed ?? [])].flatMap(([name, from]) => (from ? [[name, from] as const] : []));
  // Until the function catalogue is loaded both token sets are empty, so the checks must cope with
  // knowing no function at all. Passed nodes are added after the network's own in nodeStates, so a
  // passed name wins over a node id that is spelled the same.
  return {
    allowedTokens: functions?.allowedByType.get(type) ?? new Set(),
    allTokens: functions?.allTokens ?? new Set(),
    parentIds: new Set(parents.map(({ id }) => id)),
    partitionParentIds: new Set(partitions),
    numericPartitionParentIds: new Set(
      partitions.filter((id) => isNumericNodeType(nodeById.get(id)?.configuration.type)),
    ),
    nodeIds: nodeById,
    idsByName,
    constantNames: new Set([...variables.map(({ name }) => name), ...(passed?.keys() ?? [])]),
    mathAllowed: isContinuousNode(node) || type === 'Ranked',
    dd,
    ...(yieldsState && { stateLabels: states, stateType: type }),
    checkQuotedStates: yieldsState,
    nodeStates: passedNodes.length ? new Map([...readable, ...passedNodes]) : readable,
    ...(network.kind === 'dynamic' && {
      dynamic: { lagged: maxLagByParent(local, node.id), lags: lagsByParent(local, node.id) },
    }),
  };
}

/**
 * Returns an empty object where there is nothing to offer, so the caller can spread the result
 * without a test.
 */
function fixOf(
  { model, network }: NodeCheckContext,
  node: Node,
  { code, token }: ExpressionDiagnostic,
  expression: string,
): { fix?: ProblemFix; message?: string } {
  const networkId = network.id;
  if (code === 'expr.unlinked-parent' && token) {
    // In a dynamic network such a link reads the step before.
    const closesLoop = network.kind !== 'dynamic' && reachesWithinStep(network.links, token, node.id);
    // A link that would close a loop cannot be offered as a fix, so the message explains the loop
    // instead. The second argument tells the case where the node reads itself.
    if (closesLoop) return { message: PROBLEM_TEXTS.loop(token, token === node.id) };
    return { fix: linkFix(network, node, token, expression) };
  }
  if (code === 'expr.drawn-function')
    return { fix: { kind: 'use-particles', label: 'Calculate with TRAVEX', networkId } };
  const repair = token?.startsWith('dynamic_') && dynamicNameRepairFor(model, networkId, node.id);
  // The repair is worked out for the node, not for this token, so it is offered only when the name
  // it replaces is the one the diagnostic complains about.
  if (!repair || repair.from !== token) return {};
  return { fix: { kind: 'use-dynamic-name', label: `use ${repair.to}`, networkId, nodeId: node.id } };
}

function namesOf({ parents }: CheckedNode, ids: readonly string[]): string[] {
  return ids.map((id) => parents.find((parent) => parent.id === id)?.name || id);
}

/** A law with too many or too few arguments. */
function argumentCountMessage(
  expression: string,
  { configuration: { type } }: Node,
  functions: EngineFunctionIndex | undefined,
): string | undefined {
  // Text that is not a single call, a law the catalogue does not list and a law locked for this
  // node type all end without a message here.
  const call = parseExpressionCall(expression);
  const parameters = call && functions?.distParamNames.get(call.token);
  if (!parameters || isLockedFor(functions!, call.token, type)) return undefined;
  const truncatable = functions!.truncatableTokens.has(call.token);
  const given = call.args.length;
  // With three parameters, one of them optional, least is 2, so two or three arguments pass. A
  // truncatable law also takes exactly two more than its full list: five pass here, four do not.
  const least = parameters.length - (lawOf(call.token)?.optional?.length ?? 0);
  if (given >= least && given <= parameters.length) return undefined;
  if (truncatable && given === parameters.length + 2) return undefined;
  return PROBLEM_TEXTS.argumentCount(call.token, given, { parameters, truncatable });
}

/**
 * The result may hold names that are no parents, such as functions or constants; the caller only
 * asks whether a parent's id is in it.
 */
function usedParents(
  { node, parents }: CheckedNode,
  expressions: readonly string[],
  firstSteps: readonly (string | null)[],
): ReadonlySet<string> {
  const { partitions = [] } = node.configuration.table ?? {};
  const isPartitioned = isPartitionedTable(node);
  const names = expressions.flatMap(scanExpressionNames);
  // An aggregate reads all parents without naming them, but only when it is called; the bare name
  // does not count. The uniform expression of a decision has the same effect, though not in a
  // partitioned table.
  const readsAll =
    names.some(({ name, call }) => call && PARENT_AGGREGATES.includes(name)) ||
    (!isPartitioned && expressions.some(isDecisionUniform));
  if (readsAll) return new Set(parents.map(({ id }) => id));
  const first = firstSteps.flatMap((text) => scanExpressionNames(text ?? ''));
  // Partition parents count as used even if no expression names them, because they choose which
  // expression applies.
  return new Set([...[...names, ...first].map(({ name }) => name), ...(isPartitioned ? partitions : [])]);
}

/** Whether nobody has written the node's formula yet: there is none, or the law that a new node begins with. */
function isUnwritten(node: Node): boolean {
  const { expressions = [], initialExpressions = [] } = node.configuration.table ?? {};
  const isBlank = (text: string) => !text?.trim() || text === SIMULATION_NODE_EXPRESSION;
  // An empty list of expressions also counts as unwritten, but a single first-step expression is
  // enough to make the formula count as written.
  return expressions.every(isBlank) && !initialExpressions.some(Boolean);
}

/**
 * The fix depends on the pair. Two Ranked nodes, or a parent that is not discrete, can only have
 * the link removed. A discrete parent may instead become a further partition, as long as no
 * formula would be copied by that.
 */
function unusedParent(context: NodeCheckContext, checked: CheckedNode, parent: Node): NetworkProblem {
  const { network } = context;
  const { node } = checked;
  const name = parent.name || parent.id;
  const ends = { networkId: network.id, parent: parent.id, child: node.id };
  const removal = {
    kind: 'remove-link',
    label: `Remove link ${name} → ${node.name || node.id}`,
    ...ends,
  } as const;
  const bothRanked = [node, parent].every(({ configuration }) => configuration.type === 'Ranked');
  // Whoever goes to the problem must not find the table in another form.
  const kind = isPartitionedTable(node) ? 'partition' : 'expression';
  const common = { severity: 'error', ...onNode(node), target: { kind } } as const;
  if (bothRanked || !isDiscreteNode(parent))
    return {
      code: bothRanked ? 'expr.unused-ranked-parent' : 'expr.unused-parent',
      message: bothRanked ? PROBLEM_TEXTS.unusedRankedParent(name) : PROBLEM_TEXTS.unusedParent(name),
      ...common,
      fix: removal,
    };
  const code = 'expr.unused-discrete-parent';
  const input = unusedInput(localNetwork(context, checked), node, parent);
  // The fields of input come after the common ones and may replace them, while the fix stays the
  // removal of the link.
  if (input) return { code, ...common, ...input, fix: removal };
  // Partitions would copy a formula that somebody has written.
  const partition = isUnwritten(node) && {
    kind: 'rebuild-partitions' as const,
    label: `Partition on ${name}`,
    networkId: network.id,
    nodeId: node.id,
    partitions: [...(node.configuration.table?.partitions ?? []), parent.id],
  };
  return {
    code,
    message: PROBLEM_TEXTS.unusedDiscreteParent(parent),
    ...common,
    fix: partition || removal,
  };
}

/** A partitioned table has one expression for each combination of its parents' states. */
function checkPartitions(
  { network }: NodeCheckContext,
  { node, parents }: CheckedNode,
  expressions: readonly string[],
): NetworkProblem[] {
  // The three checks build on each other and the first that fails ends the run: stale parents,
  // then the number of expressions, then blank ones.
  if (!isPartitionedTable(node)) return [];
  const { nodeById } = networkIndex(network);
  const partitions = node.configuration.table?.partitions ?? [];
  const isParent = (id: string) => parents.some((parent) => parent.id === id);
  // The rebuild keeps only partitions that are still parents, so one fix clears all stale ones
  // although just the first is named in the message.
  const problem = (code: string, message: string): NetworkProblem => ({
    code,
    severity: 'error',
    message,
    ...onNode(node),
    target: { kind: 'partition' },
    fix: {
      kind: 'rebuild-partitions',
      label: 'Rebuild partitioned table',
      networkId: network.id,
      nodeId: node.id,
      partitions: partitions.filter(isParent),
    },
  });
  const stale = partitions.find((id) => !isParent(id));
  if (stale !== undefined) {
    const gone = nodeById.get(stale);
    const message = gone
      ? `Partitioned on "${gone.name || stale}", which is no longer a parent.`
      : `Partitioned on "${stale}", which has been deleted.`;
    return [problem('part.stale-parent', message)];
  }
  // This must follow the stale check, since the lookup expects each partition to exist. Partitions
  // with 2 and 3 states give 1 × 2 × 3 = 6 combinations, so five expressions are a mismatch.
  const combinations = partitions.reduce((count, id) => count * stateCount(nodeById.get(id)!), 1);
  if (combinations === expressions.length) return blankPartitions(node, partitions, nodeById, expressions);
  const message = `Partitioned table has ${counted(expressions.length, 'expression')} but ${counted(combinations, 'parent-state combination')}.`;
  return [problem('part.size-mismatch', message)];
}

/** A state that came in after the others has no expression yet. */
function blankPartitions(
  node: Node,
  partitions: readonly string[],
  nodeById: ReadonlyMap<string, Node>,
  expressions: readonly string[],
): NetworkProblem[] {
  const index = expressions.indexOf('');
  // A table that is blank throughout is left out, because the missing-expression error already
  // covers it.
  if (index < 0 || !expressions.some(Boolean)) return [];
  const parents = partitions.map((id) => {
    const { name, configuration } = nodeById.get(id)!;
    return { name: name || id, states: configuration.states ?? [] };
  });
  // The position of the blank expression is turned back into one state for each partition parent,
  // in partition order, so the message can name the combination.
  const cells = statePositions(index, parents).map(
    (state, i) => `${parents[i].name} = ${parents[i].states[state]}`,
  );
  // One is taken off for the combination already named: with three blanks among six expressions,
  // others is 2. With a single blank it is 0 and the ending is dropped.
  const others = expressions.filter((text) => !text).length - 1;
  return [
    {
      code: 'part.no-expression',
      severity: 'error',
      message: `No expression for ${cells.join(' · ')}${others ? ` and ${counted(others, 'other combination')}` : ''}.`,
      ...onNode(node),
      target: { kind: 'partition', index },
    },
  ];
}
