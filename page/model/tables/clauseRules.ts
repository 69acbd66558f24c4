import type { ComparisonOperator } from '../../../common/document/tableTypes';
import { joinCall, parseExpressionCall } from '../../../common/expressions/expressionCall';
import { quoteState, unquoteState } from '../../../common/expressions/quotedStates';
import { comparisonText, findComparisonOperator, splitTopLevel, stripOuterParens } from './conditionText';
import { conditionExpression, type ParentInfo, parseStateTest, testedParent } from './conditionTrees';

/** The flat rules of one `Comparative(…)` expression: the first that matches gives the state. */
export interface ClauseRules {
  rules: ClauseRule[];
  otherwise: string;
}

export interface ClauseRule {
  join: 'all' | 'any';
  clauses: Clause[];
  /** A state of the node. */
  result: string;
}

export interface Clause {
  /** The text left of the operator, normally the id of a parent. */
  parentId: string;
  op: ComparisonOperator;
  /** As written: a state with its quotes, or a number or formula. */
  value: string;
}

const NO_PARENTS: ParentInfo = new Map();

/**
 * The rules as an expression. With the parents given, a state of a Ranked or DiscreteReal parent is tested as the
 * engine needs it, since a quoted label never equals their values.
 */
export function decisionClausesExpression({ rules, otherwise }: ClauseRules, parents = NO_PARENTS): string {
  const chain = rules.reduceRight((rest, { join, clauses, result }) => {
    const condition = clauses
      .filter(({ parentId, value }) => parentId.trim() && value.trim())
      .map((clause) => clauseExpression(clause, parents))
      .join(join === 'any' ? ' || ' : ' && ');
    return condition && result ? joinCall('if', [condition, quoteState(result), rest]) : rest;
  }, quoteState(otherwise));
  return joinCall('Comparative', [chain]);
}

function clauseExpression(clause: Clause, parents: ParentInfo) {
  const { op } = clause;
  const [parentId, value] = [clause.parentId.trim(), clause.value.trim()];
  const state = parents.has(parentId) && (op === '==' || op === '!=') ? unquoteState(value) : undefined;
  if (state === undefined) return comparisonText(parentId, op, value);
  return conditionExpression({ kind: 'discrete', parentId, state }, op === '!=', new Map(), false, parents);
}

export function readDecisionClauses(expression: string, parents = NO_PARENTS): ClauseRules | undefined {
  const call = parseExpressionCall(expression);
  return call?.token === 'Comparative' && call.args.length === 1
    ? parseClauseRules(call.args[0], parents)
    : undefined;
}

/** Reads the argument of `Comparative`. */
function parseClauseRules(text: string, parents = NO_PARENTS): ClauseRules | undefined {
  const rules: ClauseRule[] = [];
  for (let rest = text; ; ) {
    const otherwise = unquoteState(rest);
    if (otherwise !== undefined) return { rules, otherwise };
    const call = parseExpressionCall(rest);
    if (call?.token !== 'if' || call.args.length !== 3) return undefined;
    const result = unquoteState(call.args[1]);
    const condition = parseClauseJoin(call.args[0], parents);
    if (result === undefined || !condition) return undefined;
    rules.push({ ...condition, result });
    rest = call.args[2];
  }
}

function parseClauseJoin(
  text: string,
  parents = NO_PARENTS,
): Pick<ClauseRule, 'join' | 'clauses'> | undefined {
  const alternatives = splitTopLevel(text, '||');
  const join = alternatives.length > 1 ? 'any' : 'all';
  const pieces = join === 'any' ? alternatives : splitTopLevel(text, '&&');
  const clauses = pieces.map((piece) => parseClause(piece, parents)).filter((clause) => !!clause);
  return clauses.length === pieces.length ? { join, clauses } : undefined;
}

function parseClause(text: string, parents = NO_PARENTS): Clause | undefined {
  const clause = stripOuterParens(text);
  const test = parseStateTest(clause, parents);
  if (test) return { parentId: test.parentId, op: test.negate ? '!=' : '==', value: quoteState(test.state) };
  const joins = ['&&', '||'].some((sign) => splitTopLevel(clause, sign).length > 1);
  const found = joins ? undefined : findComparisonOperator(clause);
  if (!found) return undefined;
  const left = clause.slice(0, found.index).trim();
  const value = clause.slice(found.index + found.op.length).trim();
  // Of other parents, and in other comparisons, the step is part of the text.
  const isTest = (found.op === '==' || found.op === '!=') && unquoteState(value) !== undefined;
  const parentId = (isTest && testedParent(left, parents)?.id) || left;
  return parentId && value ? { parentId, op: found.op, value } : undefined;
}

/** The expression of a node that is always in one state. */
export function stateLiteralExpression(state: string): string {
  return joinCall('Comparative', [quoteState(state)]);
}

export function stateOfLiteralExpression(expression: string): string | undefined {
  const call = parseExpressionCall(expression);
  return call?.token === 'Comparative' && call.args.length === 1 ? unquoteState(call.args[0]) : undefined;
}
