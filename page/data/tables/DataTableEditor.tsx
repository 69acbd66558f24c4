import { Button, makeStyles } from '@fluentui/react-components';
import { type ClipboardEvent, type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react';
import type { DataTable, Model } from '../../../common/document/documentTypes';
import { Banner } from '../../kit/blocks/Banner';
import { useFocusOnwards } from '../../kit/blocks/useFocusReturn';
import { tableReaders } from '../../model/dataTables/tableReaders';
import { useModelStore } from '../../model/store/modelStore';
import { DataQuickLook } from '../charts/DataQuickLook';
import { networksReading } from '../links/linkedTables';
import { DataTableGrid } from './DataTableGrid';
import { DataTableToolbar } from './DataTableToolbar';
import { copiedCells, fillsEmptyTable, sameTable, withCells, withText } from './dataTableDraft';
import { storeEdits } from './openEdits';
import { type TableDraft, useTableDraft } from './useTableDraft';

const NOTHING_TO_READ =
  'Nothing to read: paste rows of values separated by tabs or commas, with a header row.';

const TOO_WIDE =
  'The copied cells need more columns than there are from here on. Add columns, or replace the table by “Paste table”.';

const useStyles = makeStyles({
  editor: { display: 'flex', flexDirection: 'column', gap: '8px', minWidth: 0 },
  grid: { display: 'flex', flexDirection: 'column', gap: '8px', minWidth: 0, outline: 'none' },
});

interface DataTableEditorProps {
  table: DataTable;
  /** Takes the working copy on Save; without it Save stores it in the model. */
  onSave?(table: DataTable): void | Promise<void>;
  /** Told of the working copy while it differs from the table, and of nothing when it no longer does. */
  onDraft?(table: DataTable | undefined): void;
  /** Whether unsaved edits are open ones of the model. Else they are the owner's, who is told of them. */
  keepsEdits?: boolean;
  /** Draws the columns below the grid. */
  hasQuickLook?: boolean;
}

/** A grid in which a data table is edited. Nothing is stored before Save. */
export function DataTableEditor(props: DataTableEditorProps) {
  const { table, onSave, onDraft, keepsEdits = !onDraft, hasQuickLook } = props;
  const styles = useStyles();
  const draft = useTableDraft(table, keepsEdits);
  const [status, setStatus] = useState('');
  const isChanged = useMemo(() => !sameTable(draft.table, table), [draft.table, table]);
  const saved = useRef<DataTable>(undefined);
  const grid = useRef<HTMLDivElement>(null);
  // With the row that has the focus, the keys for undo and redo would leave the table.
  const editor = useFocusOnwards(grid);
  useEffect(() => {
    // The table that a save stored comes back; what the save had to say still holds.
    if (table !== saved.current) setStatus('');
  }, [table]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the owner is told of changes, not of new functions
  useEffect(() => onDraft?.(isChanged ? draft.table : undefined), [isChanged, draft.table]);

  useUnsavedMark(isChanged && keepsEdits);

  const replace = (text: string) => {
    const next = withText(draft.table, text);
    if (next) draft.change(next);
    setStatus(next ? '' : NOTHING_TO_READ);
  };
  /** A copied block goes into the cells from that one on; false leaves the text to the cell. */
  const paste = (row: number, column: number, text: string) => {
    const cells = copiedCells(text);
    if (!cells) return false;
    if (fillsEmptyTable(draft.table, cells)) replace(text);
    else {
      const next = withCells(draft.table, row, column, cells);
      if (next) draft.change(next);
      setStatus(next ? '' : TOO_WIDE);
    }
    return true;
  };
  /** A table without rows has no cell to paste into. */
  const pasteWhole = ({ clipboardData, target }: ClipboardEvent) => {
    const isField = target instanceof HTMLInputElement;
    if (!isField && !draft.table.link && !draft.table.rows.length)
      replace(clipboardData.getData('text/plain'));
  };
  /** What is not saved yet is taken back here, and the model's own steps after it. */
  const onKeyDown = (event: KeyboardEvent) => {
    const key = (event.ctrlKey || event.metaKey) && !event.altKey && event.key.toLowerCase();
    const isRedo = key === 'y' || (key === 'z' && event.shiftKey);
    if (!(isRedo ? draft.redo() : key === 'z' && draft.undo())) return;
    event.preventDefault();
    event.stopPropagation();
  };
  const save = async () => {
    saved.current = draft.table;
    if (onSave) await onSave(draft.table);
    setStatus(onSave ? 'Saved.' : await storeEdits(table, draft.table));
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its cells have the keyboard
    <div ref={editor} className={styles.editor} onKeyDown={onKeyDown} onPaste={pasteWhole}>
      <DataTableToolbar draft={draft} onText={replace} onStatus={setStatus} />
      {isChanged ? (
        <UnsavedBar
          tableId={table.id}
          isOwned={!!onSave}
          onSave={save}
          onDiscard={() => draft.change(table)}
          onFailure={setStatus}
        />
      ) : (
        status && <div role="status">{status}</div>
      )}
      {isChanged && status && <div role="status">{status}</div>}
      <div ref={grid} className={styles.grid} tabIndex={-1}>
        <DataTableGrid draft={draft} onPaste={paste} />
      </div>
      {hasQuickLook && <DraftQuickLook draft={draft} />}
    </div>
  );
}

/** The charts wait until a cell is left, and until there was time to go through a long column. */
function DraftQuickLook({ draft: { table, facts, typing } }: { draft: TableDraft }) {
  const [drawn, setDrawn] = useState({ table, replaced: 0 });
  if (drawn.table !== table && typing !== 'now' && facts.every(({ summary }) => summary)) {
    // Other data, pasted or imported, are looked at afresh.
    const isOther = !table.columns.some((name) => drawn.table.columns.includes(name));
    setDrawn({ table, replaced: drawn.replaced + Number(isOther) });
  }
  return <DataQuickLook key={drawn.replaced} table={drawn.table} />;
}

/** The model counts as unsaved while its data are edited, and no longer when the edits are discarded. */
function useUnsavedMark(isEdited: boolean) {
  const clean = useRef<Model>(undefined);
  useEffect(() => {
    const { dirty, model } = useModelStore.getState();
    if (isEdited && !dirty) {
      clean.current = model;
      useModelStore.setState({ dirty: true });
    } else if (!isEdited && clean.current === model) useModelStore.setState({ dirty: false });
  }, [isEdited]);
}

interface UnsavedBarProps {
  tableId: string;
  /** Another view keeps the table. */
  isOwned: boolean;
  onSave(): Promise<void>;
  onDiscard(): void;
  onFailure(message: string): void;
}

function UnsavedBar({ tableId, isOwned, onSave, onDiscard, onFailure }: UnsavedBarProps) {
  const calculating = useModelStore((state) => state.calculating);
  const [saving, setSaving] = useState(false);
  const readers = isOwned ? [] : networksReading(tableId);
  const isReadByNetworks = !readers.length && !!tableReaders(useModelStore.getState().model, tableId).length;
  const save = async () => {
    setSaving(true);
    await onSave()
      .catch((error: Error) => onFailure(error.message))
      .finally(() => setSaving(false));
  };
  const names = <strong>{readers.join(', ')}</strong>;
  return (
    <Banner
      intent={readers.length > 1 ? 'warning' : 'info'}
      actions={
        <>
          <Button size="small" appearance="primary" disabled={saving || calculating} onClick={save}>
            {saving ? 'Saving…' : 'Save'}
          </Button>
          <Button size="small" disabled={saving} onClick={onDiscard}>
            Discard
          </Button>
        </>
      }
    >
      {isOwned || isReadByNetworks ? (
        'Unsaved changes.'
      ) : readers.length > 1 ? (
        <>
          This data set is read by {readers.length} analyses: {names}. Saving changes all of them; they will
          need calculating.
        </>
      ) : readers.length ? (
        <>Saving changes the analysis {names}; it will need calculating.</>
      ) : (
        'Unsaved changes. Not read by any analysis yet.'
      )}
    </Banner>
  );
}
