import { parseExpressionCall } from '../../../common/expressions/expressionCall';
import { checkExpression } from '../../rules/expressions/expressionChecks';
import type {
  ExpressionCheckContext,
  ExpressionDiagnostic,
} from '../../rules/expressions/expressionDiagnostic';
import { allowedTokensOf, type ExpressionScope } from './expressionScope';

/** What is wrong with a typed text, each finding at its place in that text. */
export function lintExpression(text: string, scope: ExpressionScope, dd: boolean): ExpressionDiagnostic[] {
  const wrapper = wrapperOf(text, scope);
  const found = checkExpression(wrapper ? `${wrapper}${text})` : text, checkContext(scope, dd));
  return found.flatMap((finding) => {
    const [from, to] = [finding.from, finding.to].map((at) =>
      Math.min(Math.max(at - wrapper.length, 0), text.length),
    );
    if (from < to || to < text.length) return { ...finding, from, to };
    // It lies on the bracket that was added; what is missing before it is missing in the typed text.
    const isMissing = finding.code === 'expr.unbalanced' || finding.code === 'expr.unreadable';
    return isMissing ? { ...finding, from: Math.max(0, to - 1), to } : [];
  });
}

/** "Arithmetic(" before a text that is no call of its own. */
function wrapperOf(text: string, { wrapToken, allTokens }: ExpressionScope) {
  if (!wrapToken || !text.trim()) return '';
  return allTokens.has(parseExpressionCall(text)?.token ?? '') ? '' : `${wrapToken}(`;
}

/** What the checks need to know of the place where the expression stands. */
export function checkContext(scope: ExpressionScope, dd: boolean): ExpressionCheckContext {
  const { parents, lagged, lags, firstStepReads } = scope;
  const { comparative = false, mathFunctions = false, states = [] } = scope;
  return {
    allowedTokens: allowedTokensOf(scope),
    allTokens: scope.allTokens,
    parentIds: new Set(firstStepReads ?? parents.map(({ id }) => id)),
    partitionParentIds: new Set(scope.partitionParentIds),
    numericPartitionParentIds: new Set(scope.numericPartitionParentIds),
    nodeIds: new Set(scope.nodeIds),
    idsByName: scope.idsByName ?? new Map(parents.map(({ id, name }) => [name, id])),
    constantNames: new Set(scope.variables),
    mathAllowed: mathFunctions,
    dd,
    ...(comparative && { stateLabels: states, stateType: scope.stateType }),
    checkQuotedStates: comparative,
    nodeStates: new Map(
      parents.flatMap(({ id, type, states: own = [] }) => (type ? [[id, { type, states: own }]] : [])),
    ),
    ...(lagged && { dynamic: { lagged, lags: lags ?? new Map(), isFirstStep: !!firstStepReads } }),
  };
}
