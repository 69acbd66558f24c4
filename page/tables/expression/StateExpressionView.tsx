/*
 * Chooses how an expression that yields a state is edited: as raw text, or in the one form that
 * recognises it. The current form is not stored anywhere but read from the expression on each
 * render. Picking another function therefore works by writing that form's starting expression,
 * after which the new value brings up the new form.
 */
import {
  fitPredictors,
  isMultinomialLogit,
  isProbit,
  multinomialLogitExpression,
  newProbit,
  probitExpression,
} from '../../model/tables/choiceModels';
import { stateLiteralExpression } from '../../model/tables/clauseRules';
import { ComparativeRulesForm } from '../expressionForms/ComparativeRulesForm';
import { MultinomialLogitForm } from '../expressionForms/MultinomialLogitForm';
import { ProbitForm } from '../expressionForms/ProbitForm';
import type { FunctionPickerEntry } from '../functions/pickerEntries';
import type { ExpressionMode } from './expressionEditorRules';
import type { ExpressionViewProps } from './ParentNotices';
import { PlaceFunctionPicker } from './PlaceFunctionPicker';
import { WholeExpressionInput } from './RawExpressionView';

/** The forms in which an expression yields one of the node's states. */
const FORMS = {
  MultinomialLogit: {
    form: MultinomialLogitForm,
    holds: isMultinomialLogit,
    // Starts with no predictors, sized by the number of states.
    start: (states: readonly string[]) => multinomialLogitExpression(fitPredictors([], states.length)),
  },
  Probit: {
    form: ProbitForm,
    holds: isProbit,
    start: (states: readonly string[]) => probitExpression(newProbit(states.length)),
  },
  Comparative: {
    form: ComparativeRulesForm,
    // Accepts whatever the other two refuse, even an empty text. This keeps the lookup of the
    // present form from failing, so a form added to the table must be excluded here too.
    holds: (expression: string) => !isMultinomialLogit(expression) && !isProbit(expression),
    // The first state becomes the starting result, or 'False' for a node without states.
    start: ([first = 'False']: readonly string[]) => stateLiteralExpression(first),
  },
};

type FormName = keyof typeof FORMS;

/** The expression of a node whose values are states. */
export function StateExpressionView({
  place,
  value,
  onChange,
  firstStep,
  mode,
}: ExpressionViewProps & { mode: ExpressionMode }) {
  if (mode === 'raw')
    return (
      <WholeExpressionInput
        {...{ place, value, onChange, firstStep }}
        placeholder={'"State", or if(<condition>, "State", …); or a full MultinomialLogit(…) / Probit(…)'}
      />
    );
  const { node, scope, offered, catalogue } = place;
  // The assertion holds because the comparative form takes all that is left over.
  const present = (Object.keys(FORMS) as FormName[]).find((name) => FORMS[name].holds(value))!;
  const pick = ({ display: key }: FunctionPickerEntry) => {
    if (!key) return;
    const token = catalogue[key]?.token ?? key;
    // A token without a form of its own leads to the comparative rules.
    const wanted = FORMS[Object.hasOwn(FORMS, token) ? (token as FormName) : 'Comparative'];
    // Picking the form already in use keeps the expression; picking another one replaces it
    // entirely.
    if (!wanted.holds(value)) onChange(wanted.start(node.configuration.states ?? []));
  };
  const { form: Form } = FORMS[present];
  return (
    <>
      {offered.length > 1 && <PlaceFunctionPicker place={place} value={present} onPick={pick} />}
      <Form {...{ node, value, onChange }} excludeParentIds={scope.partitionParentIds} />
    </>
  );
}
