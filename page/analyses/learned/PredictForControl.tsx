/*
 * Shows a field for the size of the new case a learned network predicts, and rebuilds that network
 * when another value is applied. The outer component reads the present value from the generated
 * model and chooses between nothing, a plain sentence and a field. The field keeps the typed text
 * and checks it, then an async function builds a new subgraph from the changed spec and stores
 * both. The model is read from the store again after each wait, because it may have been edited
 * meanwhile.
 */
import { Button, Input, makeStyles } from '@fluentui/react-components';
import { useId, useState } from 'react';
import type { LearningConstruct, LearningSpec } from '../../../common/document/learningTypes';
import { engineConstructKind } from '../../../common/learning/learningKinds';
import { networksBuilt } from '../../engine/constructs/networksBuilt';
import { specWithPredictionInputs } from '../../engine/constructs/predictionInputs';
import {
  ARITHMETIC_NUMBER_PATTERN,
  PREDICTION_INPUT_NODES,
  predictionInputKey,
} from '../../engine/figures/hypothesisNetworks';
import { buildConstructSubgraph } from '../../engine/routes/constructRoutes';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { typedNumber } from '../../kit/text/typedNumber';
import { caseSizeProblem } from '../../learning/dialog/dialogChecks';
import { constructInputNodes } from '../../learning/results/parameterRows';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { useModelLocked } from '../../widgets/useModelLocked';

/** What a prediction is made for, by the member of the spec that holds it. */
const PREDICT_FOR_LABELS: Record<string, string> = {
  n: 'trials for the new group',
  exposure: 'exposure to predict over',
  more: 'further test time',
  se: 'standard error of the new measurement',
};

const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
  error: { color: 'var(--colorStatusDangerForeground1)' },
});

/** The size of the new case that the network predicts. */
export function PredictForControl({ construct }: { construct: LearningConstruct }) {
  const model = useModelStore((state) => state.model);
  const key = predictionInputKey(construct.kind);
  const sizeNode = PREDICTION_INPUT_NODES[construct.kind];
  // The value is taken from the node in the network, not from the spec, so it is the one the
  // predictions on screen belong to. Without such a node, or for a kind with no prediction member,
  // there is nothing to set.
  const input = constructInputNodes(model, construct).find(({ nodeId }) => nodeId === sizeNode);
  if (!input || !key) return null;
  const { name, expression } = input;
  // The first capture group is the number. Without a match the empty array leaves value undefined,
  // and the expression is shown as text instead of being opened for editing.
  const [, value] = ARITHMETIC_NUMBER_PATTERN.exec(expression) ?? [];
  if (value === undefined)
    return (
      <MutedText>
        Predictions are made for {name} = {expression} (set on the network).
      </MutedText>
    );
  // Number evens out notation, so "20.0" and "20" both give "20". The string is also the key of
  // the field: a rebuild that changes it mounts a new field, one that leaves it equal keeps the
  // text being typed.
  const current = String(Number(value));
  // A rebuilt network brings a value of its own.
  return (
    <PredictForField
      key={current}
      construct={construct}
      member={key}
      label={PREDICT_FOR_LABELS[key] ?? name}
      current={current}
    />
  );
}

interface PredictForFieldProps {
  construct: LearningConstruct;
  member: string;
  label: string;
  current: string;
}

function PredictForField({ construct, member, label, current }: PredictForFieldProps) {
  const styles = useStyles();
  const fieldId = useId();
  const calculating = useModelLocked();
  // useState reads current at mount only; later values arrive through the key set by the parent.
  const [text, setText] = useState(current);
  const [busy, setBusy] = useState(false);
  const value = typedNumber(text);
  // Zero passes here, and whether a kind accepts it is left to caseSizeProblem, which is asked
  // only about numbers that are 0 or more.
  const isNumber = value !== undefined && value >= 0;
  // As in its settings.
  const problem = isNumber ? caseSizeProblem(construct.kind, value) : 'A number of 0 or more.';
  const isValid = isNumber && !problem;
  // Text is compared, not numbers: with a current value of "20", " 20 " is unchanged but "20.0"
  // brings up the Apply button.
  const isChanged = text.trim() !== current;
  const canApply = isChanged && isValid && !busy && !calculating;
  // Enter calls this without going through the button, so its disabled state protects nothing here
  // and canApply is checked again. The check also narrows value to a number for the call below.
  const apply = async () => {
    if (!canApply) return;
    setBusy(true);
    try {
      await predictFor(construct, member, value);
    } catch (error) {
      useModelStore.getState().showNotice('Predict for', (error as Error).message);
    } finally {
      // Done after a failure too, so the field can be used again with its text intact.
      setBusy(false);
    }
  };
  return (
    <div className={styles.row}>
      <AppTooltip
        content="The value the predictions below are made for. Changing it regenerates the analysis; calculate it again to see the new predictions."
        relationship="description"
      >
        <label htmlFor={fieldId}>Predict for: {label}</label>
      </AppTooltip>
      <Input
        id={fieldId}
        size="small"
        inputMode="decimal"
        aria-label="Predict for"
        style={{ width: 72, minWidth: 0 }}
        input={{ style: { textAlign: 'right' } }}
        value={text}
        onChange={(_, data) => setText(data.value)}
        onKeyDown={(event) => event.key === 'Enter' && apply()}
      />
      {isChanged && (
        <Button size="small" appearance="primary" disabled={!canApply} onClick={apply}>
          Apply
        </Button>
      )}
      {text.trim() && problem && <span className={styles.error}>{problem}</span>}
    </div>
  );
}

/** Has the network built again with another size of the new case. */
async function predictFor({ id }: LearningConstruct, member: string, value: number): Promise<void> {
  // The wait comes before the model is read, so that the construct used below is not an older one
  // from the last render.
  await networksBuilt();
  const { model: before } = useModelStore.getState();
  // Looked up by id, since the construct passed in may have been replaced. The check before
  // storing relies on this very object.
  const construct = before.constructs?.find((each) => each.id === id);
  if (!construct) return;
  const spec = specWithPredictionInputs(before, construct);
  // An input expression is taken out so that it does not stand beside the number being set. For
  // member n and value 50, { input: "x", n: 20 } becomes { n: 50 }.
  const { input: _expression, ...predict } = (spec.predict ?? {}) as { input?: string };
  const next = { ...spec, predict: { ...predict, [member]: value } } as LearningSpec;
  const subgraph = await buildConstructSubgraph({
    construct: engineConstructKind(construct.kind),
    spec: next,
  });
  const { model, updateConstruct } = useModelStore.getState();
  // Asked after the build, as a calculation may have started while it ran.
  if (refusedWhileCalculating()) return;
  // The comparison is by reference, so a construct that was replaced during the build counts as
  // changed. Storing anyway would overwrite that edit; the error reaches the user as a notice.
  if (!model.constructs?.includes(construct))
    throw new Error('The analysis changed meanwhile, so nothing was applied.');
  // The subgraph and the spec it was built from are stored in one call, so the two stay in step.
  updateConstruct(construct.id, subgraph, next);
}
