/*
 * Shows the kept versions of the open model and lets the user save, compare, restore and delete
 * them. The outer component mounts the inner one only while the store has this dialog open, so the
 * note, the list and the comparison start afresh at each opening. Saving and deleting end by
 * reading the list again, while a successful restore closes the dialog. Comparing parses the
 * stored text, diffs it with the open model and shows the result under its row.
 */
import { Button, Input, makeStyles, mergeClasses, Spinner } from '@fluentui/react-components';
import {
  ArrowResetRegular,
  BranchCompareRegular,
  DeleteRegular,
  HistoryRegular,
} from '@fluentui/react-icons';
import { useCallback, useEffect, useState } from 'react';
import { counted } from '../../../common/text/countTexts';
import { dateTimeText } from '../../../common/text/dateTexts';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { IconButton } from '../../kit/controls/IconButton';
import { MutedText } from '../../kit/text/MutedText';
import { parseModelText } from '../../model/document/readModelText';
import { readyToReplaceModel } from '../../model/modelEdits/replaceModel';
import type { VersionRecord } from '../../model/storage/versions';
import { useModelStore } from '../../model/store/modelStore';
import { diffModels, type ModelDiff } from './diffModels';
import { ModelDiffView } from './ModelDiffView';
import {
  currentAsVersion,
  deleteVersion,
  listVersions,
  readVersion,
  restoreVersion,
  saveVersion,
} from './versionHistory';

/**
 * The zero minWidth in wide lets the text column shrink below the width of its content. Without it
 * the ellipsis of cut would not take effect, and a long note would push the buttons out of the
 * row.
 */
const useStyles = makeStyles({
  line: { display: 'flex', alignItems: 'center', gap: '8px' },
  wide: { flex: 1, minWidth: 0 },
  list: {
    display: 'flex',
    flexDirection: 'column',
    maxHeight: '46vh',
    margin: 0,
    padding: 0,
    overflow: 'auto',
    listStyle: 'none',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
    '& > li + li': { borderTop: '1px solid var(--colorNeutralStroke3)' },
  },
  version: { padding: '6px 8px 6px 10px' },
  cut: { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  note: { color: 'var(--colorNeutralForeground1)' },
  auto: { color: 'var(--colorNeutralForeground3)', fontStyle: 'italic' },
  facts: { fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
  danger: { color: 'var(--colorStatusDangerForeground1)' },
  diff: {
    margin: '6px 0 4px',
    padding: '8px 10px',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground2)',
  },
});

/**
 * Handlers read the state at the moment they run through this, without subscribing a component to
 * the store.
 */
const store = useModelStore.getState;
const close = () => store().setVersionsOpen(false);

/** The earlier states of the open model that are kept on this machine. */
export function VersionHistoryDialog() {
  // The selector yields a plain boolean, so its result stays the same while other parts of the
  // store change.
  const isOpen = useModelStore((state) => state.dialog?.kind === 'versions');
  return isOpen && <OpenVersionHistory />;
}

function OpenVersionHistory() {
  const styles = useStyles();
  const { versions, reload } = useVersions();
  const [note, setNote] = useState('');
  // Shared by saving and restoring: while one of them runs, neither can start.
  const [busy, setBusy] = useState(false);
  // One version at most is compared at a time. The diff is held with its version id, which decides
  // the row it opens under and the button that looks pressed.
  const [compared, setCompared] = useState<{ id: string; diff: ModelDiff } | null>(null);

  // Runs the work unless other work is under way, and turns a rejection into a notice titled with
  // the failure text. The returned promise therefore resolves in both cases, and callers need no
  // catch of their own.
  const whileBusy = async (work: () => Promise<void>, failure: string) => {
    // The disabled button does not cover the Enter key in the note field, which calls save
    // directly, so the check is needed here too.
    if (busy) return;
    setBusy(true);
    // The rejection is caught before busy is reset; otherwise a failed save would leave the
    // buttons disabled for good.
    await work().catch((error: Error) => store().showNotice(failure, error.message));
    setBusy(false);
  };
  const save = () =>
    whileBusy(async () => {
      await saveVersion(note);
      // Reached only after a successful save, so a failed one leaves the typed note in the field
      // for another try.
      setNote('');
      await reload();
    }, 'Could not save the version');
  const restore = (version: VersionRecord) =>
    whileBusy(async () => {
      // The check for replacing the open model comes first, and the confirmation is asked only if
      // that passes. A no from either ends the work quietly, with the dialog still open.
      if (!(await readyToReplaceModel()) || !(await confirmRestore(version))) return;
      // False means that nothing was restored, which is not treated as an error: the dialog stays
      // and the success notice is skipped.
      if (!(await restoreVersion(version.id))) return;
      close();
      store().showNotice(
        'Version restored',
        'The model was loaded from the selected version. Save to keep it.',
      );
    }, 'Could not restore the version');
  const remove = async (version: VersionRecord) => {
    if (!(await confirmDelete(version))) return;
    // Caught here and not by whileBusy, as deleting does not take part in busy. The steps below
    // run after a failure too, so the list is read again either way.
    await deleteVersion(version.id).catch((error: Error) =>
      store().showNotice('Could not delete the version', error.message),
    );
    // Only the comparison of this version is closed; one that is open under another row stays.
    if (compared?.id === version.id) setCompared(null);
    await reload();
  };
  const compare = async ({ id }: VersionRecord) => {
    // A second press on the same row closes its comparison without computing anything.
    if (compared?.id === id) return setCompared(null);
    const diff = await diffWithCurrent(id);
    // Without a diff the state is left alone, so a comparison that was already open stays visible.
    if (diff) setCompared({ id, diff });
  };
  return (
    <ModalFrame
      title="Version history"
      icon={<HistoryRegular />}
      withCross
      dense
      width={660}
      onClose={close}
      actions={<Button onClick={close}>Close</Button>}
    >
      <div className={styles.line}>
        <Input
          size="small"
          className={styles.wide}
          aria-label="Note of the version"
          placeholder="Describe this version (optional)…"
          value={note}
          onChange={(_, { value }) => setNote(value)}
          onKeyDown={({ key }) => key === 'Enter' && save()}
        />
        <Button size="small" appearance="primary" disabled={busy} onClick={save}>
          Save version
        </Button>
      </div>
      <MutedText>
        Snapshots are stored locally on this machine and follow the model. Calculation results aren’t kept
        (they recompute).
      </MutedText>
      {!versions && <Spinner size="extra-tiny" labelPosition="after" label="Loading…" />}
      {versions?.length === 0 && (
        <MutedText>
          No versions yet. Save one above, or they’ll be added automatically when you save the model.
        </MutedText>
      )}
      {!!versions?.length && (
        <ul className={styles.list}>
          {versions.map((version) => (
            <li key={version.id} className={styles.version}>
              <div className={styles.line}>
                <VersionText version={version} />
                <IconButton
                  icon={<BranchCompareRegular />}
                  tip="Compare with current"
                  pressed={compared?.id === version.id}
                  onClick={() => compare(version)}
                />
                <IconButton
                  icon={<ArrowResetRegular />}
                  tip="Restore this version"
                  name="Restore"
                  disabled={busy}
                  onClick={() => restore(version)}
                />
                <IconButton
                  icon={<DeleteRegular />}
                  tip="Delete this version"
                  name="Delete"
                  className={styles.danger}
                  onClick={() => remove(version)}
                />
              </div>
              {compared?.id === version.id && (
                <div className={styles.diff}>
                  <ModelDiffView diff={compared.diff} />
                </div>
              )}
            </li>
          ))}
        </ul>
      )}
    </ModalFrame>
  );
}

function VersionText({ version: { note, at, author, counts } }: { version: VersionRecord }) {
  const styles = useStyles();
  // Counts may be absent. Size is then falsy, and the filter below drops it, as it does an empty
  // author, so that no separator is left standing alone.
  const size =
    counts &&
    `${counted(counts.networks, 'network')} / ${counted(counts.nodes, 'node')} / ${counted(counts.cases, 'case')}`;
  return (
    <div className={styles.wide}>
      <div className={mergeClasses(styles.cut, note ? styles.note : styles.auto)} title={note}>
        {note ?? 'Auto checkpoint'}
      </div>
      <div className={styles.facts}>{[dateTimeText(at), author, size].filter(Boolean).join(' · ')}</div>
    </div>
  );
}

/** Undefined until the list has come. */
function useVersions() {
  const [versions, setVersions] = useState<VersionRecord[]>();
  // Never rejects: a failed listing counts as an empty list, which also ends the spinner. The
  // empty dependency list keeps reload the same function across renders; a new one each time would
  // make the effect below run again after every render.
  const reload = useCallback(async () => setVersions(await listVersions().catch(() => [])), []);
  // React takes what an effect returns for its cleanup, so void discards the promise.
  useEffect(() => void reload(), [reload]);
  return { versions, reload };
}

/**
 * The stored version is the older side and the open model the newer one, so “Added” means added
 * since that version. Swapping the arguments would turn the lists around.
 */
async function diffWithCurrent(versionId: string): Promise<ModelDiff | undefined> {
  try {
    const text = await readVersion(versionId);
    // A null text gives undefined without a notice; text that cannot be parsed throws and ends in
    // the catch.
    return text === null ? undefined : diffModels(parseModelText(text), await currentAsVersion());
  } catch {
    store().showNotice('Could not compare', 'That version could not be read.');
  }
}

/**
 * Yields the user's answer. The note is quoted only if there is one, so a version without a note
 * is named by its date alone.
 */
function confirmRestore({ at, note }: VersionRecord) {
  const named = note ? ` (“${note}”)` : '';
  return store().askConfirm('Restore this version?', {
    message: `Load the model as it was on ${dateTimeText(at)}${named}?\nYour current state is saved as a version first, so nothing is lost.`,
    confirmLabel: 'Restore',
  });
}

/**
 * Names the version by its date only and asks for the dangerous look, as the removal is permanent.
 */
function confirmDelete({ at }: VersionRecord) {
  return store().askConfirm('Delete this version?', {
    message: `Permanently remove the version from ${dateTimeText(at)}?`,
    confirmLabel: 'Delete',
    danger: true,
  });
}
