import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { linkedParents, nodeParents, parentStates } from '../../../common/document/parentCombinations';
import type { DecisionRulesSpec, NodeTable, RuleOutcome } from '../../../common/document/tableTypes';
import { joinCall } from '../../../common/expressions/expressionCall';
import { quoteState } from '../../../common/expressions/quotedStates';
import { booleanParentTrueStates, discreteParentInfo, rulesHaveDistribution } from './conditionTreeEdits';
import {
  conditionTreeExpression,
  evaluateCondition,
  type ParentInfo,
  ruleConditionGroup,
  type TrueStates,
} from './conditionTrees';
import { gridByColumns, tableSubject } from './gridByColumns';
import { refreshTables } from './refreshTables';

/** What the rules write into the node's table. */
export type CompiledRules =
  { type: 'Manual'; probabilities: number[][] } | { type: 'Expression'; expressions: string[] };

/** The rules as one expression or, where an outcome is a distribution, as a grid. May throw an NptTooLargeError. */
export function compileDecisionRules(network: Network, node: Node, spec: DecisionRulesSpec): CompiledRules {
  if (rulesHaveDistribution(spec))
    return { type: 'Manual', probabilities: decisionRulesTable(network, node, spec) };
  return { type: 'Expression', expressions: [wholeExpression(network, node, spec)] };
}

function wholeExpression(network: Network, node: Node, spec: DecisionRulesSpec) {
  const trueStates = booleanParentTrueStates(network, node);
  const chain = decisionRulesExpression(spec, trueStates, discreteParentInfo(network, node));
  return joinCall('Comparative', [chain]);
}

/** The rules as nested calls of `if`. A rule without a condition ends them. */
function decisionRulesExpression(
  { rules, otherwise }: DecisionRulesSpec,
  trueStates: TrueStates,
  parents: ParentInfo,
): string {
  const branches = rules.flatMap((rule) => {
    if (rule.outcome.kind !== 'state') return [];
    const tree = ruleConditionGroup(rule);
    const condition = conditionTreeExpression(tree, undefined, trueStates, true, parents);
    return { condition, state: quoteState(rule.outcome.state) };
  });
  const end = branches.findIndex(({ condition }) => !condition);
  const last = end < 0 ? quoteState(otherwise.kind === 'state' ? otherwise.state : '') : branches[end].state;
  return branches
    .slice(0, end < 0 ? undefined : end)
    .reduceRight((rest, { condition, state }) => joinCall('if', [condition, state, rest]), last);
}

/** The rules as a grid. Rules that compare numbers never apply in it. */
export function decisionRulesTable(network: Network, node: Node, spec: DecisionRulesSpec): number[][] {
  const states = node.configuration.states ?? [];
  const conditions = spec.rules.map(ruleConditionGroup);
  const columnOf = (outcome: RuleOutcome) => {
    if (outcome.kind === 'dist') return outcome.probs;
    // A state that is gone leaves an empty column, which the engine reports.
    return states.map((state) => Number(state === outcome.state));
  };
  const columns = spec.rules.map(({ outcome }) => columnOf(outcome));
  const otherwise = columnOf(spec.otherwise);
  return gridByColumns(
    states.length,
    parentStates(network, node),
    (parents) => columns[conditions.findIndex((each) => evaluateCondition(each, parents))] ?? otherwise,
    tableSubject(node),
  );
}

/** Whether the rules still say what the node's expression says. A grid can't be told from its rules any more. */
export function rulesMatchExpression(
  network: Network,
  node: Node,
  spec: DecisionRulesSpec,
  expression: string,
): boolean {
  const stored = expression.trim();
  try {
    return !stored || rulesHaveDistribution(spec) || wholeExpression(network, node, spec) === stored;
  } catch {
    // A damaged record describes nothing.
    return false;
  }
}

/** Writes the rule tables of a model that was read from a file anew, in place; answers the networks that this changes. */
export function refreshRuleTables(model: Model): string[] {
  return refreshTables(model, (network, node, table) => {
    if (!table.rules || table.mode !== 'rules' || table.manualEdited) return undefined;
    const compiled = compileDecisionRules(network, node, table.rules);
    return isOfOtherSteps(network, node, compiled) ? undefined : writtenTable(table, compiled);
  });
}

/** Older versions tested a parent of several steps at another one, and the file's figures rest on that grid. */
function isOfOtherSteps(network: Network, node: Node, compiled: CompiledRules): boolean {
  const { type, probabilities = [] } = node.configuration.table ?? {};
  return (
    compiled.type === 'Manual' &&
    type === 'Manual' &&
    nodeParents(network, node).length < linkedParents(network, node).length &&
    probabilities.length === compiled.probabilities.length &&
    probabilities.every((row, i) => row.length === compiled.probabilities[i].length)
  );
}

function writtenTable(table: NodeTable, compiled: CompiledRules): NodeTable {
  if (compiled.type === 'Manual') return { ...table, ...compiled };
  const { partitions: _partitions, probabilities: _probabilities, ...rest } = table;
  return { ...rest, ...compiled };
}
