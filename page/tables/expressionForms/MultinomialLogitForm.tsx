/*
 * Edits a MultinomialLogit expression as one text field per state after the first. The value is
 * parsed into its arguments and fitted to the number of states; a committed field replaces its own
 * predictor, and the whole call is written again through onChange. No copy of the predictors is
 * kept here, so what the fields show follows from value on each render.
 */
import { MutedText } from '../../kit/text/MutedText';
import {
  fitPredictors,
  multinomialLogitExpression,
  parseMultinomialLogit,
} from '../../model/tables/choiceModels';
import { useFunctionsMeta } from '../../widgets/useFunctionsMeta';
import { unusedParents } from '../expression/expressionEditorRules';
import { UnusedParentsNotice } from '../expression/UnusedParentsNotice';
import { useOwnExpression } from '../expression/useStartingExpression';
import { useFormStyles } from '../forms/useFormStyles';
import { CODE, PredictorInput } from './PredictorInput';
import { type ExpressionFormProps, useFormParents } from './useFormParents';

/** A linear predictor for each state but the first; together they give the states' probabilities. */
export function MultinomialLogitForm(props: ExpressionFormProps) {
  const { node, value, onChange, excludeParentIds } = props;
  const styles = useFormStyles();
  const meta = useFunctionsMeta();
  const { network, parents } = useFormParents(props);
  const { states = [] } = node.configuration;
  const written = parseMultinomialLogit(value);
  // A value of another kind parses to undefined and is fitted from an empty list. Predictor i
  // belongs to states[i + 1], because the reference state has no argument in the call.
  const predictors = fitPredictors(written ?? [], states.length);
  // Just the number of arguments is compared: a call with one argument where the fitted list has
  // two does not fit.
  const fits = states.length < 2 || written?.length === predictors.length;
  // Stands before the early returns, since hooks must run in the same order on every render.
  useOwnExpression(fits ? undefined : multinomialLogitExpression(predictors), onChange);

  if (!meta || !network) return <MutedText>Loading functions…</MutedText>;
  if (states.length < 2) return <MutedText>MultinomialLogit needs at least two states.</MutedText>;
  const place = { node, network, meta, parents, partitionParentIds: excludeParentIds };
  return (
    <div className={styles.form}>
      <div>
        Softmax over the node’s states. <b>{states[0]}</b> is the reference state (linear predictor fixed at
        0). Give a linear predictor for each other state — arithmetic over the parents, with{' '}
        <code style={CODE}>Indicator(parent,"state")</code> for discrete parents.
      </div>
      <UnusedParentsNotice
        parents={unusedParents(parents, [value])}
        where="in a predictor (directly or via Indicator)"
      />
      <div className={styles.line}>
        <b>{states[0]}</b>
        <MutedText>0 (reference)</MutedText>
      </div>
      {predictors.map((predictor, i) => (
        <PredictorInput
          key={i}
          place={place}
          label={
            <>
              Linear predictor for <b>{states[i + 1]}</b>
            </>
          }
          placeholder={'e.g. 1.2 - 0.5*parentId + 0.9*Indicator(parentId, "State")'}
          value={predictor}
          onCommit={(text) => onChange(multinomialLogitExpression(predictors.with(i, text)))}
        />
      ))}
    </div>
  );
}
