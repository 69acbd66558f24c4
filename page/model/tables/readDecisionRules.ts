/*
 * Turns a Comparative call around nested ifs into an ordered list of rules. It walks down the else
 * branches, one rule for each if, until a plain state ends the chain as the otherwise outcome.
 * Anything that does not fit refuses the whole expression, so no partial rules come back.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import type { DecisionRule, DecisionRulesSpec } from '../../../common/document/tableTypes';
import { parseExpressionCall } from '../../../common/expressions/expressionCall';
import { unquoteState } from '../../../common/expressions/quotedStates';
import { stripOuterParens } from './conditionText';
import { discreteParentInfo } from './conditionTreeEdits';
import { parseCondition } from './conditionTrees';

const MOST_RULES = 64;

/** Reads an expression back into rules whose outcomes are states; nothing for an expression of another form. */
export function readDecisionRules(
  network: Network,
  node: Node,
  expression: string,
): DecisionRulesSpec | undefined {
  const states = node.configuration.states ?? [];
  const call = parseExpressionCall(expression);
  if (!states.length || call?.token !== 'Comparative' || call.args.length !== 1) return undefined;
  const parents = discreteParentInfo(network, node);
  const stateIn = (text: string) => {
    const state = unquoteState(text);
    // A quoted text that is not one of the node's own states is no outcome.
    return state !== undefined && states.includes(state) ? ({ kind: 'state', state } as const) : undefined;
  };

  const rules: DecisionRule[] = [];
  // A chain of exactly 64 ifs still gets a last pass to read its final state; a 65th rule ends the
  // loop.
  for (let rest = stripOuterParens(call.args[0]); rules.length <= MOST_RULES; ) {
    const otherwise = stateIn(rest);
    if (otherwise) return { rules, otherwise };
    const branch = parseExpressionCall(rest);
    if (branch?.token !== 'if' || branch.args.length !== 3) return undefined;
    const condition = parseCondition(branch.args[0], parents);
    const outcome = stateIn(branch.args[1]);
    if (!condition || !outcome) return undefined;
    // The parsed tree holds the whole condition, so the flat list stays empty.
    rules.push({ id: `imported-${rules.length + 1}`, join: 'all', conds: [], condition, outcome });
    rest = stripOuterParens(branch.args[2]);
  }
  return undefined;
}
