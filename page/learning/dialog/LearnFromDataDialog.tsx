/*
 * Shows the window in which a network is learned from data or an existing one is analysed again.
 * It is mounted while the store has a `constructDialog` record; OpenedDialog then works out the
 * kind and hands over to a builder from LEARNING_BUILDERS or, where there is none, to LearnWindow.
 * LearnWindow waits for `openLearnDialog` to fill the shared dialog state, and LearnForm lays the
 * steps out in the builder shell. Closing and cancelling go through `close`, which asks before
 * typed data are dropped.
 */
import { Dropdown, makeStyles, Option } from '@fluentui/react-components';
import { type ReactNode, useEffect, useState } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import type { LearningKind } from '../../../common/document/learningTypes';
import {
  LEARNING_KIND_OPTIONS,
  learningKindInfo,
  learningKindLabel,
} from '../../../common/learning/learningKinds';
import { MutedText } from '../../kit/text/MutedText';
import { listMissingRoleColumns } from '../../model/dataTables/dataChecks';
import { DATA_OPENED_NOTE, dismissNote } from '../../model/notices/notifications';
import { ANALYSIS_DATA, draftAt } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import type { ConstructDialog } from '../../model/store/storeRecords';
import { BuilderShell } from '../builders/BuilderShell';
import { LearningWindow } from '../builders/LearningWindow';
import { NetworkNameField } from '../builders/NetworkNameField';
import { ConstructChecks } from '../data/ConstructDiagnostics';
import { analyseFromDialog } from './analyseFromDialog';
import { DialogDataStep, DialogRolesStep, hasColumnRoles } from './DialogDataStep';
import { DialogModelStep, useMeanProblem } from './DialogModelStep';
import { DialogPredictionStep } from './DialogPredictionStep';
import { dialogDataProblem } from './dialogChecks';
import { type DialogState, dialogConstruct, dialogName } from './dialogData';
import { allValues, formPreset, hasRawValues, isDialogKind } from './dialogForm';
import { dialogSpec } from './dialogSpec';
import { INTRODUCTIONS } from './dialogTexts';
import { changeDialog, openLearnDialog, useLearnDialog } from './learnDialog';
import { hasLearningForm, LEARNING_BUILDERS } from './learningForms';
import { TestHypothesesButton } from './TestHypothesesButton';

const useStyles = makeStyles({
  type: { minWidth: '320px', alignSelf: 'flex-start' },
});

/** Learns a network from data, or changes what one was learned from. */
export function LearnFromDataDialog() {
  const opened = useModelStore((state) => state.constructDialog);
  // The network that is edited may be deleted beside the open form, or its making undone.
  const isGone = useModelStore(
    ({ model, constructDialog }) =>
      !!constructDialog?.editId && !model.constructs?.some(({ id }) => id === constructDialog.editId),
  );
  // Hiding the dialog alone would leave `constructDialog` set in the store for a network that is
  // gone.
  useEffect(() => {
    if (isGone) useModelStore.getState().setConstructDialogOpen(false);
  }, [isGone]);
  // The key mounts the dialog afresh when another network is opened, so no local state passes
  // between them. `!isGone` already hides it in the render before the effect has run.
  return opened && !isGone && <OpenedDialog key={opened.editId} {...opened} />;
}

/**
 * `offersTypes` keeps the value it had at mounting. The type choice opens the dialog again with a
 * construct given, so a value worked out anew would turn false and the choice would vanish after
 * one use.
 */
function OpenedDialog({ editId, init }: ConstructDialog) {
  // Who opened the dialog without saying for what may go on choosing.
  const [offersTypes] = useState(!editId && !init);
  // The notice would lie over the dialog's buttons.
  useEffect(() => dismissNote(DATA_OPENED_NOTE), []);
  const edited = useModelStore(({ model }) => model.constructs?.find(({ id }) => id === editId)?.kind);
  // An edited network's own kind outranks the one asked for, and betaBinomial is the start when
  // there is neither.
  const kind = edited ?? init?.construct ?? 'betaBinomial';
  const typeChoice = offersTypes && <TypeChoice kind={kind} />;
  // A change of kind or preset mounts a fresh form instead of carrying local state over. Without a
  // preset the key reads like “normal undefined”, which is still distinct for each kind.
  const key = `${kind} ${init?.preset}`;
  const Builder = LEARNING_BUILDERS[kind as LearningKind];
  // A kind with neither a builder nor a place in the shared form renders nothing.
  if (!Builder) return isDialogKind(kind) && <LearnWindow key={key} typeChoice={typeChoice} />;
  return (
    <Builder
      key={key}
      kind={kind as LearningKind}
      preset={init?.preset}
      {...{ editId, typeChoice }}
      onClose={close}
    />
  );
}

/** What was typed must not go with a stray Escape. */
async function close() {
  const { drafts, askConfirm, setDraft, setConstructDialogOpen } = useModelStore.getState();
  // Without a draft under ANALYSIS_DATA the `||` skips the question, and the dialog closes at
  // once.
  const isSure =
    !draftAt(drafts, ANALYSIS_DATA) ||
    (await askConfirm('Close the form?', {
      message: 'The data typed into it are not saved yet, and go with it.',
      confirmLabel: 'Discard the data',
      danger: true,
    }));
  // A refusal leaves both the draft and the dialog as they are.
  if (!isSure) return;
  setDraft(ANALYSIS_DATA);
  setConstructDialogOpen(false);
}

/**
 * `before` keeps the counter as it was at mounting, and the effect runs only after that first
 * render. If `opening` was 3, nothing is shown until it is 4, so values left from an earlier
 * opening do not flash up.
 */
function LearnWindow({ typeChoice }: { typeChoice: ReactNode }) {
  const opening = useLearnDialog((state) => state.opening);
  // What was typed before is filled in for this analysis first.
  const [before] = useState(opening);
  useEffect(openLearnDialog, []);
  return opening > before && <LearnForm typeChoice={typeChoice} />;
}

function LearnForm({ typeChoice }: { typeChoice: ReactNode }) {
  const state = useLearnDialog();
  const model = useModelStore((store) => store.model);
  const { form, editId, busy, error } = state;
  // Found once here and handed down, so that the model step, the analyse button and the hypotheses
  // button all work with the same answer.
  const meanProblem = useMeanProblem(form);
  // Needed before the checks, which give way to a hint about the columns while a role is missing.
  const missing = missingColumn(state, model);
  const noChecks = withoutChecks(state, model, missing);
  const { label, textbook } = learningKindInfo(form.kind, formPreset(form));
  return (
    <LearningWindow title={label} textbook={textbook} onClose={close}>
      <BuilderShell
        head={
          <>
            {typeChoice}
            <div>{INTRODUCTIONS[form.preset ?? form.kind]}</div>
            <NetworkNameField
              name={dialogName(state, model)}
              onChange={(name) => changeDialog({ form: { ...form, name } })}
            />
          </>
        }
        steps={{
          data: { content: <DialogDataStep state={state} /> },
          outcome: hasColumnRoles(state)
            ? { content: <DialogRolesStep state={state} /> }
            : { none: 'No column roles to choose for this network.' },
          inputs: {
            none: `${learningKindLabel(form.kind)} has no inputs: the columns it reads are its roles, step 2.`,
          },
          model: { content: <DialogModelStep form={form} meanProblem={meanProblem} /> },
          checks: noChecks
            ? { none: noChecks }
            : { content: <ConstructChecks kind={form.kind} spec={dialogSpec(form)} /> },
          prediction: { content: <DialogPredictionStep form={form} /> },
        }}
        notes={
          editId && (
            <MutedText>
              “Analyse again” regenerates the learning network’s nodes from the settings above.{' '}
              {form.kind === 'betaBinomial'
                ? 'Data and prior are read back from the network, but other edits made directly to its nodes are overwritten.'
                : 'Data and prior come from the stored settings.'}
            </MutedText>
          )
        }
        missing={missing}
        error={error}
        busy={busy}
        editing={!!editId}
        onCancel={close}
        onAnalyse={() => analyseFromDialog(meanProblem)}
        extraActions={<TestHypothesesButton meanProblem={meanProblem} />}
      />
    </LearningWindow>
  );
}

/** Why there is nothing to check yet. */
function withoutChecks(state: DialogState, model: Model, missing: string | undefined) {
  // Reasons are tried in order: the kind, missing columns, faults in the data, and no data at all.
  // Undefined means that the checks can be shown.
  const { form } = state;
  if (form.kind === 'multinomial')
    return 'This network’s checks are on its analysis page once it is calculated.';
  if (missing) return 'The checks need the columns of step 2.';
  const { length } = hasRawValues(form) ? allValues(form) : form.rows;
  // The count is needed because an empty form can pass the data check: betaBinomial with shared
  // pooling, no data set and no rows has no fault, and its 0 rows give the last sentence.
  return dialogDataProblem(state, model) ?? (length ? undefined : 'Checked once there is data.');
}

/** What the data set does not say yet. */
function missingColumn(state: DialogState, model: Model) {
  const { data, draft, userData } = state;
  // Roles are asked for only where the data set is the user's own.
  if (!data || !userData) return undefined;
  const construct = dialogConstruct(state, model);
  // An unsaved draft stands in for the saved table, so the hint follows what is being typed. Only
  // the first problem is reported.
  const [problem] = listMissingRoleColumns(construct, draft ?? data.table, data.map);
  return problem && `${problem} Give the data set’s columns their roles in step 2.`;
}

/**
 * Choosing a type changes no form itself: it opens the dialog again for no existing network, with
 * that construct asked for. Kinds without a form stay in the list but are disabled.
 */
function TypeChoice({ kind }: { kind: string }) {
  const styles = useStyles();
  return (
    <Dropdown
      size="small"
      className={styles.type}
      aria-label="Type"
      value={learningKindLabel(kind)}
      selectedOptions={[kind]}
      onOptionSelect={(_, { optionValue: construct }) =>
        construct && useModelStore.getState().openConstructDialog(null, { construct })
      }
    >
      {LEARNING_KIND_OPTIONS.map(({ value, label }) => (
        <Option key={value} value={value} disabled={!hasLearningForm(value)}>
          {label}
        </Option>
      ))}
    </Dropdown>
  );
}
