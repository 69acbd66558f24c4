/*
 * Rebuilds expressions and formulas around a callback, copying what holds the formulas instead of
 * writing to it. Neither function descends by itself: the callback gets the direct formulas or
 * parts and goes deeper by calling withParts again, as inAxes and replaced do in writtenOut.ts.
 */
import type { Formula } from '../../common/expressions/formula';
import type { NodeExpression } from './nodeExpression';

/** The expression with each of its formulas changed. */
export function withFormulas(
  expression: NodeExpression,
  change: (formula: Formula) => Formula,
): NodeExpression {
  switch (expression.kind) {
    case 'law': {
      const { parameters, window } = expression;
      // Without a window, spreading undefined adds nothing, so the copy gets no window key either.
      return {
        ...expression,
        parameters: parameters.map(change),
        ...(window && { window: [change(window[0]), change(window[1])] }),
      };
    }
    case 'value':
    case 'state':
      return { ...expression, formula: change(expression.formula) };
    case 'logit':
      return { ...expression, predictors: expression.predictors.map(change) };
    case 'probit': {
      const { predictor, scale, cuts } = expression;
      return { ...expression, predictor: change(predictor), scale: change(scale), cuts: cuts.map(change) };
    }
    case 'histogram':
      return { ...expression, edges: expression.edges.map(change), shares: expression.shares.map(change) };
    case 'builder':
      return { ...expression, call: { ...expression.call, args: expression.call.args.map(change) } };
    case 'generated':
      return expression;
  }
}

/** The formula with each of its parts changed. */
export function withParts(formula: Formula, change: (formula: Formula) => Formula): Formula {
  switch (formula.kind) {
    case 'call':
      return { ...formula, args: formula.args.map(change) };
    case 'if': {
      const { condition, whenTrue, whenFalse } = formula;
      return {
        ...formula,
        condition: change(condition),
        whenTrue: change(whenTrue),
        whenFalse: change(whenFalse),
      };
    }
    case 'unary':
      return { ...formula, operand: change(formula.operand) };
    case 'binary':
      return { ...formula, left: change(formula.left), right: change(formula.right) };
    // Names, numbers and texts have no parts and come back as the same object, which ends a
    // recursion through withParts. The other kinds are copied even if no part changed, so replaced
    // keeps a flag to tell.
    default:
      return formula;
  }
}
