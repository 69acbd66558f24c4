import type { Network, Node } from '../../../common/document/documentTypes';
import type {
  ConditionGroup,
  ConditionTree,
  DecisionRule,
  DecisionRulesSpec,
  RuleOutcome,
} from '../../../common/document/tableTypes';
import { ruleConditionGroup } from '../../model/tables/conditionTrees';
import { readDecisionRules } from '../../model/tables/readDecisionRules';
import { classifyTableForm } from '../../model/tables/tableForm';
import { newRuleId } from '../tableVocabularies';

/** The rules that the node's table is; without any, all is left to its first state. */
export function decisionRulesOf(network: Network, node: Node): DecisionRulesSpec {
  const { table, states = [] } = node.configuration;
  return (
    classifyTableForm(network, node).liveRulesStash ??
    readDecisionRules(network, node, table?.expressions?.[0] ?? '') ?? {
      rules: [],
      otherwise: firstState(states),
    }
  );
}

function firstState(states: readonly string[]): RuleOutcome {
  return { kind: 'state', state: states[0] ?? '' };
}

export function newRule(states: readonly string[]): DecisionRule {
  const condition: ConditionGroup = { kind: 'group', join: 'all', children: [] };
  return { id: newRuleId(), join: 'all', conds: [], condition, outcome: firstState(states) };
}

export function copyOfRule(rule: DecisionRule): DecisionRule {
  const condition = structuredClone(ruleConditionGroup(rule));
  return { ...structuredClone(rule), id: newRuleId(), join: 'all', conds: [], condition };
}

/** A group in a group joins the other way. */
export function newGroupIn({ join }: ConditionGroup): ConditionGroup {
  return { kind: 'group', join: join === 'all' ? 'any' : 'all', children: [] };
}

export function comparesNumbers(tree: ConditionTree): boolean {
  return tree.kind === 'group' ? tree.children.some(comparesNumbers) : tree.kind === 'numeric';
}

/** The outcome as the other kind; the same one when it is of that kind already. */
export function outcomeOfKind(
  outcome: RuleOutcome,
  kind: RuleOutcome['kind'],
  states: readonly string[],
): RuleOutcome {
  if (outcome.kind === kind) return outcome;
  return kind === 'state' ? firstState(states) : { kind, probs: states.map((_, i) => Number(i === 0)) };
}

/** One number for each state. */
export function filledShares(probs: readonly number[], stateCount: number): number[] {
  return Array.from({ length: stateCount }, (_, i) => probs[i] ?? 0);
}
