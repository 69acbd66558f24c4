/*
 * Renders the settings for predicting a new case: a checkbox and, once it is ticked, the case's
 * size, its group where one can be chosen, and an age for lifetime analyses. The form comes in as
 * a prop and is only read here; the controls write through `change`, which patches the form's
 * `predict` part by way of `changeForm`. Problems are worked out anew on each render and shown
 * under the row.
 */
import { Button, Checkbox, Dropdown, makeStyles, Option } from '@fluentui/react-components';
import { NEW_GROUP } from '../../../common/learning/groupIds';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { MutedText } from '../../kit/text/MutedText';
import { goneGroupProblem, predictionSizeProblem } from './dialogChecks';
import { type DialogForm, groupNames, type PredictionForm } from './dialogForm';
import { canChooseGroup, caseSizeOf } from './dialogSpec';
import { PREDICTION_LABELS, SIZE_WORDS } from './dialogTexts';
import { changeForm } from './learnDialog';

const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
  size: { width: '90px', minWidth: 0 },
  age: { width: '80px', minWidth: 0 },
  group: { minWidth: '120px' },
  error: { color: 'var(--colorStatusDangerForeground1)' },
});

/**
 * Takes the form that `changeForm` passes in, not the one a component was rendered with. Fields
 * left out of `part` keep their values, while one given as undefined overwrites, which is how
 * `input` is cleared.
 */
const change = (part: Partial<PredictionForm>) =>
  changeForm((form) => ({ ...form, predict: { ...form.predict, ...part } }));

/** What a new case will be like. */
export function DialogPredictionStep({ form }: { form: DialogForm }) {
  const styles = useStyles();
  const { kind, predict, pooling } = form;
  const hasGroups = canChooseGroup(form);
  const labels = PREDICTION_LABELS[kind];
  // Pooling matters only where no group can be chosen.
  const label = hasGroups ? labels.group : pooling === 'perGroup' ? labels.newGroup : labels.shared;
  // One message at a time: a bad size hides a missing group. Both checks answer undefined while
  // the prediction is off, so unticking the box clears the message.
  const problem = predictionSizeProblem(form) ?? goneGroupProblem(form);
  return (
    <div>
      <div className={styles.row}>
        <Checkbox
          label={label}
          checked={predict.on}
          onChange={(_, { checked }) => change({ on: checked === true })}
        />
        {predict.on && <CaseSize form={form} />}
        {predict.on && hasGroups && <GroupOfCase form={form} />}
        {predict.on && kind === 'lifetime' && (
          <>
            age reached
            <NumberTextInput
              className={styles.age}
              aria-label="The age the unit has reached"
              placeholder="0"
              value={predict.age}
              onText={(age) => change({ age })}
            />
            for its remaining life
          </>
        )}
      </div>
      {problem && <div className={styles.error}>{problem}</div>}
      {predict.on && !!form.splitBy?.length && (
        <MutedText>
          Several populations are learned side by side, so there will be no prediction for a new case.
        </MutedText>
      )}
    </div>
  );
}

function CaseSize({ form }: { form: DialogForm }) {
  const styles = useStyles();
  const size = caseSizeOf(form);
  const { input, size: typed } = form.predict;
  if (!size) return null;
  const word = SIZE_WORDS[form.kind];
  // A size bound to `input` comes before a typed one. The text in `size` is kept meanwhile and
  // shows again once the button clears `input`.
  if (input)
    return (
      <>
        {word} <code>{input}</code> — set on the network
        <Button size="small" onClick={() => change({ input: undefined })}>
          Use a number
        </Button>
      </>
    );
  return (
    <>
      {word}
      <NumberTextInput
        className={styles.size}
        aria-label={word}
        placeholder={String(size.usual)}
        value={typed}
        onText={(text) => change({ size: text })}
      />
      {form.kind === 'normal' && <MutedText>0 = the true value, with no measurement error</MutedText>}
    </>
  );
}

function GroupOfCase({ form }: { form: DialogForm }) {
  const styles = useStyles();
  const names = groupNames(form);
  // The empty string stands for a new group: it is the value of the last option and is shown as
  // NEW_GROUP. A group that has left the data stays chosen although the list lacks it, and the
  // step's message tells of it.
  const { group: chosen } = form.predict;
  return (
    <>
      for
      <Dropdown
        size="small"
        className={styles.group}
        aria-label="The group the prediction is for"
        value={chosen || NEW_GROUP}
        selectedOptions={[chosen]}
        onOptionSelect={(_, { optionValue = '' }) => change({ group: optionValue })}
      >
        {names.map((name) => (
          <Option key={name} value={name}>
            {name}
          </Option>
        ))}
        <Option value="">{NEW_GROUP}</Option>
      </Dropdown>
    </>
  );
}
