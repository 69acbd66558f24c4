/*
 * Turns an expression scope into the completion list of the expression editor. One function finds
 * the name that ends at the caret and decides whether to answer at all; the other builds the
 * options from what the scope allows. The list holds the whole vocabulary whatever was typed, and
 * CodeMirror narrows it by the text between the returned start and the caret.
 */
import {
  type Completion,
  type CompletionContext,
  type CompletionResult,
  snippetCompletion,
} from '@codemirror/autocomplete';
import { MATH_FUNCTIONS } from '../../../common/functions/mathFunctions';
import { LEARNING_FUNCTIONS_WITH_REGRESSION } from '../../../common/learning/learningFunctionNames';
import { laggedParentText } from '../../model/dynamic/lagRules';
import { renderMathHelp } from '../functions/mathHelpElement';
import { type ExpressionScope, readLagsOf } from './expressionScope';

/** What fits the name before the caret; everything when the user asks. */
export function completeExpression(
  { state, pos, explicit }: Pick<CompletionContext, 'state' | 'pos' | 'explicit'>,
  scope: ExpressionScope,
): CompletionResult | null {
  // The name must reach the caret and begin with a letter or underscore: "2 * ra" matches from 4,
  // while "12" gives no match, so typing a number opens no list.
  const word = /[A-Za-z_]\w*$/.exec(state.sliceDoc(0, pos));
  if (!word && !explicit) return null;
  return { from: word?.index ?? pos, options: expressionCompletions(scope), validFor: /^\w*$/ };
}

export function expressionCompletions(scope: ExpressionScope): Completion[] {
  const { functions, mathFunctions, parents, lagged, variables } = scope;
  const engineFunctions = Object.values(functions)
    .filter(({ token }) => !LEARNING_FUNCTIONS_WITH_REGRESSION.has(token))
    .map(({ token, parameters }) => {
      // Template fields count from 1, so Normal becomes Normal(${1:Mean}, ${2:Variance}) and Tab
      // visits its arguments in order.
      const fields = parameters.map((name, i) => `\${${i + 1}:${name}}`);
      return snippetCompletion(`${token}(${fields.join(', ')})`, {
        label: token,
        detail: `(${parameters.join(', ')})`,
        type: 'function',
      });
    });
  const catalogue = (mathFunctions ? MATH_FUNCTIONS : []).map(({ name, sig, snippet, summary }) =>
    snippetCompletion(snippet, {
      label: name,
      detail: sig.slice(name.length),
      type: 'function',
      // A function here puts off drawing the help until the option's details are shown.
      info: () => renderMathHelp(summary),
    }),
  );
  // Lag 0 is this step, for which the parent's plain name stands already. Lags 0, 1 and 3 of rain
  // therefore give Previous(rain) and Previous(rain, 3).
  const earlier = [...readLagsOf(scope)].flatMap(([id, lags]) =>
    lags
      .filter((lag) => lag > 0)
      .map((lag) => ({
        label: laggedParentText(id, lag),
        detail: lag === 1 ? 'the previous step' : `${lag} steps back`,
        type: 'variable',
      })),
  );
  const time = [
    { label: 't', detail: "the step's time", type: 'variable' },
    { label: 'dt', detail: 'the time since the step before', type: 'variable' },
  ];
  return [
    ...engineFunctions,
    ...catalogue,
    ...parents.map(({ id, name }) => ({ label: id, detail: name, type: 'variable' })),
    ...earlier,
    ...(lagged ? time : []),
    ...variables.map((label) => ({ label, detail: 'constant', type: 'constant' })),
  ];
}
