/*
 * Edits a Probit expression by its parts: the predictor, the scale and the cut-points. The value
 * is parsed, or a new Probit is taken if it is another kind of text, and the cut-points are fitted
 * to the number of states. The controls go through edit, which swaps one part and writes the whole
 * call again, so the expression is the one place where the parts are kept. Just the choice between
 * shares and cut-points is local state.
 */
import { Button, Checkbox } from '@fluentui/react-components';
import { useState } from 'react';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import {
  fitCutpoints,
  newProbit,
  type ProbitSpec,
  parseProbit,
  probitChecks,
  probitExpression,
} from '../../model/tables/choiceModels';
import { scanExpressionNames } from '../../rules/expressions/expressionScan';
import { useFunctionsMeta } from '../../widgets/useFunctionsMeta';
import { unusedParents } from '../expression/expressionEditorRules';
import { UnusedParentsNotice } from '../expression/UnusedParentsNotice';
import { useOwnExpression } from '../expression/useStartingExpression';
import { useFormStyles } from '../forms/useFormStyles';
import type { ExpressionParent } from '../functions/parentInsertion';
import { CODE, PredictorInput } from './PredictorInput';
import { BaselineShares, CutpointFields } from './ProbitCutpoints';
import { type ExpressionFormProps, useFormParents } from './useFormParents';

/** Ordered states as bands of a hidden normal quantity, whose mean the parents move. */
export function ProbitForm(props: ExpressionFormProps) {
  const { node, value, onChange, excludeParentIds } = props;
  const styles = useFormStyles();
  const meta = useFunctionsMeta();
  const { network, parents } = useFormParents(props);
  // Decides the first view alone: later renders ignore the initial value, so a network that
  // arrives or changes afterwards does not switch the view under the user.
  const [view, setView] = useState<'baseline' | 'cutpoints'>(network?.fittedFrom ? 'cutpoints' : 'baseline');
  const { states = [] } = node.configuration;
  const count = states.length;
  const written = parseProbit(value);
  // An empty predictor or scale has already been read as 0 and 1 by parseProbit, so the cut-points
  // are what remains to be fitted.
  const spec = fitCutpoints(written ?? newProbit(count), count);
  // With three states and a call such as Probit(0, 1, 0.5), one cut-point is read; if the fitted
  // list has two, the expression does not fit and is offered anew in its fitted form.
  const fits = count < 2 || written?.cutpoints.length === spec.cutpoints.length;
  // Hooks may not follow a conditional return, so this runs even while the functions are loading.
  useOwnExpression(fits ? undefined : probitExpression(spec), onChange);

  if (!meta || !network) return <MutedText>Loading functions…</MutedText>;
  if (count < 2) return <MutedText>Probit needs at least two states.</MutedText>;
  const { predictor, scale, cutpoints } = spec;
  // Starts from the fitted spec, not from the text in value, so the first edit also writes the
  // other parts in their fitted form.
  const edit = (changes: Partial<ProbitSpec>) => onChange(probitExpression({ ...spec, ...changes }));
  const place = { node, network, meta, parents, partitionParentIds: excludeParentIds };
  // Compared as text, so 1.0 counts as a varying scale. Clearing the checkbox writes exp(0), which
  // still equals 1 but is another text, and so brings up the scale field without changing the
  // model. Ticking it writes 1 over the formula, which is not kept.
  const isConstant = scale.trim() === '1';
  const splits = { states, cutpoints, onChange: (next: string[]) => edit({ cutpoints: next }) };
  return (
    <div className={styles.form}>
      <div>
        Ordered probit over the node’s states, in the order they are declared: <b>{states[0]}</b> lowest,{' '}
        <b>{states.at(-1)}</b> highest. A latent normal with mean = the linear predictor is cut by {count - 1}{' '}
        cutpoint{count === 2 ? '' : 's'}.
      </div>
      <UnusedParentsNotice
        parents={unusedParents(parents, [predictor, scale])}
        where="in the predictor (directly or via Indicator)"
      />
      <PredictorInput
        place={place}
        label="Linear predictor"
        placeholder={'e.g. 0.8*parentId - 0.6*otherId + 0.4*Indicator(parentId, "State")'}
        value={predictor}
        onCommit={(text) => edit({ predictor: text })}
      />
      <Checkbox
        label="Constant variance (standard probit)"
        checked={isConstant}
        onChange={(_, { checked }) => edit({ scale: checked ? '1' : 'exp(0)' })}
      />
      {!isConstant && (
        <>
          <PredictorInput
            place={place}
            label="Scale (heteroskedastic probit)"
            placeholder={'e.g. exp(0.3*Indicator(parentId, "State"))'}
            value={scale}
            onCommit={(text) => edit({ scale: text })}
          />
          <div className={styles.note}>
            Use <code style={CODE}>exp(…)</code> with no constant term, so the scale cannot go non-positive
            and stays identified against the cutpoints. With a varying scale,{' '}
            <b>a coefficient’s sign is no longer the direction of its effect</b> — it mixes the shift with the
            change in spread.
          </div>
        </>
      )}
      <div className={styles.line}>
        <SegmentedChoice<'baseline' | 'cutpoints'>
          ariaLabel="How to give the bands"
          value={view}
          options={[
            ['baseline', 'Split with the predictors at 0'],
            ['cutpoints', 'Cutpoints'],
          ]}
          onChange={setView}
        />
        <span className={styles.end}>
          <AppTooltip
            content={`Give every state the same share of the baseline (1/${count} each)`}
            relationship="description"
          >
            <Button size="small" onClick={() => edit({ cutpoints: newProbit(count).cutpoints })}>
              Even split
            </Button>
          </AppTooltip>
        </span>
      </div>
      {view === 'baseline' ? (
        <BaselineShares {...splits} leadIn={leadIn(parents, predictor)} />
      ) : (
        <CutpointFields {...splits} />
      )}
      {probitChecks(spec).map(({ severity, message }) => (
        <div key={message}>
          {severity === 'error' ? <WarningText>{message}</WarningText> : <MutedText>{message}</MutedText>}
        </div>
      ))}
    </div>
  );
}

/** "With age, weight and dose at 0," */
function leadIn(parents: readonly ExpressionParent[], predictor: string) {
  // Names in the predictor are matched with parent ids, while the sentence shows the parents'
  // names, in the order of the parents and not of the formula.
  const named = new Set(scanExpressionNames(predictor).map(({ name }) => name));
  const names = parents.filter(({ id }) => named.has(id)).map(({ name }) => name);
  // pop() also shortens names, so what is left is the part before "and". One parent gives "With
  // dose at 0," and a predictor without parents, such as 0, takes the general wording.
  const last = names.pop();
  if (!last) return 'With the predictor at 0,';
  return `With ${names.length ? `${names.join(', ')} and ` : ''}${last} at 0,`;
}
