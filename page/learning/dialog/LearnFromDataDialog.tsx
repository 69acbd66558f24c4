import { Dropdown, Input, makeStyles, Option } from '@fluentui/react-components';
import { useEffect, useId, useState } from 'react';
import {
  LEARNING_KIND_OPTIONS,
  learningKindInfo,
  learningKindLabel,
} from '../../../common/learning/learningKinds';
import { MutedText } from '../../kit/text/MutedText';
import { networkNameProblem } from '../../model/document/modelTemplate';
import { useModelStore } from '../../model/store/modelStore';
import { FloatingWindow } from '../../widgets/FloatingWindow';
import { BuilderShell } from '../builders/BuilderShell';
import { ConstructChecks } from '../data/ConstructDiagnostics';
import { analyseFromDialog } from './analyseFromDialog';
import { DialogDataStep, DialogRolesStep, hasColumnRoles } from './DialogDataStep';
import { DialogModelStep, useMeanProblem } from './DialogModelStep';
import { DialogPredictionStep } from './DialogPredictionStep';
import { defaultNetworkName, editedNetwork, typedNetworkName } from './dialogData';
import { type DialogForm, formForKind, formPreset, isDialogKind } from './dialogForm';
import { dialogSpec } from './dialogSpec';
import { INTRODUCTIONS } from './dialogTexts';
import { changeDialog, openLearnDialog, useLearnDialog } from './learnDialog';

const useStyles = makeStyles({
  head: { display: 'flex', flexDirection: 'column', gap: '10px', maxWidth: '860px' },
  textbook: { marginLeft: '8px', fontSize: '12px', fontWeight: 400, color: 'var(--colorNeutralForeground3)' },
  field: { display: 'flex', flexDirection: 'column', gap: '4px' },
  line: { display: 'flex', alignItems: 'center', gap: '8px' },
  name: { width: '320px' },
  type: { minWidth: '320px', alignSelf: 'flex-start' },
  error: { color: 'var(--colorStatusDangerForeground1)' },
});

/** Learns a network from data, or changes what one was learned from. */
export function LearnFromDataDialog() {
  const isOpen = useModelStore((state) => state.constructDialogOpen);
  const editId = useModelStore((state) => state.constructEditId);
  const init = useModelStore((state) => state.constructDialogInit);
  const kind = useModelStore(
    ({ model }) =>
      model.constructs?.find(({ id }) => id === editId)?.kind ?? init?.construct ?? 'betaBinomial',
  );
  const isShown = isOpen && isDialogKind(kind);
  return isShown && <LearnWindow key={`${editId} ${kind} ${init?.preset}`} offersTypes={!editId && !init} />;
}

function LearnWindow({ offersTypes }: { offersTypes: boolean }) {
  const opening = useLearnDialog((state) => state.opening);
  // What was typed before is filled in for this analysis first.
  const [before] = useState(opening);
  useEffect(openLearnDialog, []);
  return opening > before && <LearnForm offersTypes={offersTypes} />;
}

function LearnForm({ offersTypes }: { offersTypes: boolean }) {
  const styles = useStyles();
  const state = useLearnDialog();
  const { form, editId, busy, error } = state;
  const meanProblem = useMeanProblem(form);
  const close = () => useModelStore.getState().setConstructDialogOpen(false);
  const { label, textbook } = learningKindInfo(form.kind, formPreset(form));
  return (
    <FloatingWindow
      title={
        <>
          {label}
          {textbook && <span className={styles.textbook}>{textbook}</span>}
        </>
      }
      titleSize={20}
      initial={windowPlace()}
      onClose={close}
    >
      <BuilderShell
        head={
          <div className={styles.head}>
            {offersTypes && !editId && <TypeChoice form={form} />}
            <div>{INTRODUCTIONS[form.preset ?? form.kind]}</div>
            <NetworkName />
          </div>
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
          checks:
            form.kind === 'multinomial'
              ? { none: 'This network’s checks are on its analysis page once it is calculated.' }
              : { content: <ConstructChecks kind={form.kind} spec={dialogSpec(form)} /> },
          prediction: { content: <DialogPredictionStep form={form} /> },
        }}
        notes={
          editId && (
            <MutedText>
              Update regenerates the learning network’s nodes from the settings above.{' '}
              {form.kind === 'betaBinomial'
                ? 'Data and prior are read back from the network, but other edits made directly to its nodes are overwritten.'
                : 'Data and prior come from the stored settings.'}
            </MutedText>
          )
        }
        error={error}
        busy={busy}
        editing={!!editId}
        onCancel={close}
        onAnalyse={() => analyseFromDialog(meanProblem)}
      />
    </FloatingWindow>
  );
}

/** Near the top, as wide as it is useful. */
function windowPlace() {
  const w = Math.min(window.innerWidth - 40, 1080);
  return { x: Math.max(20, (window.innerWidth - w) / 2), y: 40, w, h: window.innerHeight * 0.9 };
}

function TypeChoice({ form }: { form: DialogForm }) {
  const styles = useStyles();
  return (
    <Dropdown
      size="small"
      className={styles.type}
      aria-label="Type"
      value={learningKindLabel(form.kind)}
      selectedOptions={[form.kind]}
      onOptionSelect={(_, { optionValue }) =>
        isDialogKind(optionValue) && changeDialog({ form: formForKind(form, optionValue) })
      }
    >
      {LEARNING_KIND_OPTIONS.filter(({ value }) => isDialogKind(value)).map(({ value, label }) => (
        <Option key={value} value={value}>
          {label}
        </Option>
      ))}
    </Dropdown>
  );
}

function NetworkName() {
  const styles = useStyles();
  const id = useId();
  const state = useLearnDialog();
  const model = useModelStore((store) => store.model);
  const name = typedNetworkName(state, model);
  const problem = networkNameProblem(model, name, editedNetwork(state, model)?.id);
  return (
    <div className={styles.field}>
      <label htmlFor={id}>Network name</label>
      <div className={styles.line}>
        <Input
          id={id}
          size="small"
          className={styles.name}
          placeholder={defaultNetworkName(state, model)}
          value={name}
          onChange={(_, { value }) => changeDialog({ form: { ...state.form, name: value } })}
        />
        {problem && <span className={styles.error}>{problem}</span>}
      </div>
    </div>
  );
}
