/*
 * Asks the engine to fold the chosen networks into one dynamic network, shows what that would give
 * and puts it into the model on confirmation. The store names the networks; the outer component
 * keeps the wanted case, while the inner one, mounted only while there are networks to fold, holds
 * the answer and the tick for replacing. Another case makes the engine answer anew, and until then
 * the main button is disabled. Confirming applies the answer already on show, without asking the
 * engine a second time.
 */
import {
  Button,
  Checkbox,
  Dropdown,
  Field,
  makeStyles,
  mergeClasses,
  Option,
  Spinner,
} from '@fluentui/react-components';
import { InfoRegular, WarningRegular } from '@fluentui/react-icons';
import { useEffect, useState } from 'react';
import { timeRoleOf } from '../../../common/document/nodePredicates';
import type { FoldedRun } from '../../../common/routes/dynamicTypes';
import { counted } from '../../../common/text/countTexts';
import { rollUpDbn } from '../../engine/routes/dbnRoutes';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { type RemovedReferences, referenceRemovalMessages } from '../../model/links/removedReferences';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { withoutDerivedCases } from '../../model/networks/ownedNetworks';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { foldedNetworksText, foldedRunLines, isFoldedRun, replacementTexts } from './rollUpTexts';

const useStyles = makeStyles({
  head: { fontWeight: 600, color: 'var(--colorNeutralForeground1)' },
  line: { display: 'flex', gap: '6px' },
  icon: { flexShrink: 0, fontSize: '16px' },
  warning: { color: 'var(--colorStatusWarningForeground1)' },
  list: { margin: 0, paddingLeft: '24px' },
});

/** Folds networks that were written out step by step into one dynamic network. */
export function RollUpDialog() {
  const networkIds = useModelStore(({ dialog }) => (dialog?.kind === 'rollUp' ? dialog.networkIds : null));
  /** Kept from one opening to the next. */
  const [caseId, setCaseId] = useState<string | null>(null);
  // Returning null here unmounts the inner dialog, so its answer and tick are gone at the next
  // opening; the case survives because its state lives in this component.
  if (!networkIds?.length) return null;
  return <OpenDialog networkIds={networkIds} wantedCase={caseId} onCase={setCaseId} />;
}

interface OpenDialogProps {
  networkIds: string[];
  wantedCase: string | null;
  onCase(caseId: string): void;
}

function OpenDialog({ networkIds, wantedCase, onCase }: OpenDialogProps) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const cases = withoutDerivedCases(model).dataSets;
  // The wanted case counts only if it is still among the cases that are not derived; otherwise the
  // first of them is taken, and an empty id when there is none. The wanted id itself is left as it
  // was.
  const caseId = (caseById({ ...model, dataSets: cases }, wantedCase) ?? cases[0])?.id ?? '';
  const { run, error } = useFoldedRun(networkIds, caseId);
  // Also true while there is no answer yet, which does not show, since the checkbox is drawn only
  // with a run.
  const isReady = !run?.notReady?.length;
  // The tick is stored with the run it was made for. When another case brings a new run object,
  // the stored one no longer matches and the default returns: replace if the new network can
  // calculate, keep the old ones if it cannot.
  const [wantsReplacing, setReplacing] = useState<{ run: FoldedRun; value: boolean }>();
  // Every answer decides anew.
  const replaces = wantsReplacing && wantsReplacing.run === run ? wantsReplacing.value : isReady;
  const close = () => useModelStore.getState().openRollUp(null);
  const several = networkIds.length > 1;
  return (
    <ModalFrame
      title="Roll up into a dynamic network"
      width={640}
      onClose={close}
      actions={
        <>
          <Button onClick={close}>Cancel</Button>
          <Button appearance="primary" disabled={!run} onClick={() => run && rollUp(run, replaces)}>
            Roll up
          </Button>
        </>
      }
    >
      <div>
        {foldedNetworksText(model, networkIds)}, written out over its steps, as one repeated step run over a
        time table.
      </div>
      {cases.length > 1 && (
        <Field
          label="Observations for the time table"
          hint="A dynamic network has one time table: the case whose observations fill it."
        >
          <Dropdown
            size="small"
            value={caseId}
            selectedOptions={[caseId]}
            onOptionSelect={(_, { optionValue }) => optionValue && onCase(optionValue)}
          >
            {cases.map(({ id }) => (
              <Option key={id} value={id}>
                {id}
              </Option>
            ))}
          </Dropdown>
        </Field>
      )}
      {!run && !error && <Spinner size="tiny" label="Folding the steps…" labelPosition="after" />}
      {error && (
        <div role="alert" className={styles.line}>
          <WarningRegular className={mergeClasses(styles.icon, styles.warning)} />
          {error}
        </div>
      )}
      {run && <FoldedRunView run={run} replaces={replaces} />}
      {run && (
        <Checkbox
          label={`Replace the written-out network${several ? 's' : ''}${isReady ? '' : ' (they still calculate; the dynamic network does not yet)'}`}
          checked={replaces}
          onChange={(_, { checked }) => setReplacing({ run, value: checked === true })}
        />
      )}
    </ModalFrame>
  );
}

/** The engine's answer for the networks and the case; nothing while it is at work. */
function useFoldedRun(networkIds: string[], caseId: string): { run: FoldedRun | null; error: string | null } {
  // Compared by content, so an array with the same ids in a new object does not start another
  // request. The key is also what ties an answer to its question.
  const key = JSON.stringify([networkIds, caseId]);
  const [answer, setAnswer] = useState<{ key: string; run: FoldedRun | null; error: string | null }>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the networks and the case
  useEffect(() => {
    // Each run of the effect has its own controller, which the cleanup aborts when the key changes
    // or the dialog goes away.
    const controller = new AbortController();
    const ask = async () => {
      const { model } = useModelStore.getState();
      // Success, an incomplete answer and a failure are all brought into the same shape, so a
      // failed request ends as a text in the dialog rather than as an unhandled rejection.
      const next = await rollUpDbn(model, networkIds, caseId, controller.signal).then(
        (run) =>
          isFoldedRun(run) ? { run, error: null } : { run: null, error: 'The engine gave no network.' },
        (error: Error) => ({ run: null, error: error.message }),
      );
      // An aborted request also ends here, as an error; without this test its message could
      // overwrite the answer to the newer question.
      if (!controller.signal.aborted) setAnswer({ key, ...next });
    };
    void ask();
    return () => controller.abort();
  }, [key]);
  // Right after a change of case the state still holds the answer for the old one. Its key
  // differs, so the caller gets neither run nor error and shows the spinner until the new answer
  // is in.
  return answer?.key === key ? answer : { run: null, error: null };
}

function FoldedRunView({ run, replaces }: { run: FoldedRun; replaces: boolean }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const { network, steps, notes = [], notReady = [] } = run;
  // Worked out from the current model on each render, and only while the tick is set, so the lines
  // about links and removed references come and go with the checkbox.
  const replacement = replaces ? replacementTexts(model, run) : null;
  return (
    <>
      <div className={styles.head}>
        {network.name}: {steps} steps
      </div>
      {foldedRunLines(model, run).map((line) => (
        <div key={line}>{line}</div>
      ))}
      {!!replacement?.links.length && <div>Linked out: {replacement.links.join('; ')}.</div>}
      {!!replacement?.notes.length && <div className={styles.warning}>{replacement.notes.join(' ')}</div>}
      {!!replacement?.removed.length && (
        <div className={mergeClasses(styles.line, styles.warning)}>
          <WarningRegular className={styles.icon} />
          <span>Goes with the written-out networks: {replacement.removed.join(' ')}</span>
        </div>
      )}
      {notes.map((note) => (
        <div key={note} className={styles.line}>
          <InfoRegular className={styles.icon} />
          <span>{note}</span>
        </div>
      ))}
      {notReady.length > 0 && (
        <div className={styles.warning}>
          <div className={styles.line}>
            <WarningRegular className={styles.icon} />
            The dynamic network cannot be calculated yet - its calculation does not take:
          </div>
          <ul className={styles.list}>
            {notReady.map((text) => (
              <li key={text}>{text}</li>
            ))}
          </ul>
        </div>
      )}
    </>
  );
}

function rollUp(run: FoldedRun, replaces: boolean) {
  if (refusedWhileCalculating()) return;
  // Without an id nothing was added that could be reported, so the notification is left out.
  const id = useModelStore.getState().applyRollUp(run, replaces);
  if (!id) return;
  // The state is read again after the change: the new network has to be found in the model as it
  // is now, and the removed references are those of this very step.
  const { model, rollUpRemoved } = useModelStore.getState();
  const inStep = run.network.nodes.filter((node) => timeRoleOf(node) === 'dynamic').length;
  const were = run.replaces.length > 1 ? 'networks were' : 'network was';
  const removed =
    replaces && rollUpRemoved ? referenceRemovalMessages(rollUpRemoved as unknown as RemovedReferences) : [];
  // Parts that do not apply are false and are filtered out before joining. With 12 steps,
  // replacing and nothing removed, the body consists of three sentences.
  notify({
    intent: 'success',
    timeout: 8000,
    title: `Rolled up into “${networkById(model, id)!.name}”`,
    body: [
      `${run.steps} steps, ${counted(inStep, 'node')} in the step.`,
      replaces && `The written-out ${were} replaced.`,
      "Unroll it again from the network's bar.",
      ...removed,
    ]
      .filter(Boolean)
      .join(' '),
  });
}
