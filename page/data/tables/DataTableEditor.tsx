import { Button, makeStyles } from '@fluentui/react-components';
import { type ClipboardEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import { storeDraft } from '../../calculation/run/storeDrafts';
import { Banner } from '../../kit/blocks/Banner';
import { useFocusOnwards } from '../../kit/blocks/useFocusReturn';
import { tableReaders } from '../../model/dataTables/tableReaders';
import type { DraftPlace } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import { useModelLocked } from '../../widgets/useModelLocked';
import { DataQuickLook } from '../charts/DataQuickLook';
import { changedReaders } from './changedReaders';
import { DataTableGrid } from './DataTableGrid';
import { DataTableToolbar } from './DataTableToolbar';
import { copiedCells, copiedText, fillsEmptyTable, unclearNote, withCells, withText } from './dataTableDraft';
import { type TableDraft, useTableDraft } from './useTableDraft';
import { useFormEdits, useModelEdits } from './useTableEdits';

const NOTHING_TO_READ =
  'Nothing to read: paste rows of values separated by tabs or commas, with a header row.';

const SAVED = 'Saved.';

const TOO_WIDE =
  'The copied cells need more columns than there are from here on. Add columns, or replace the table by “Paste table”.';

const useStyles = makeStyles({
  editor: { display: 'flex', flexDirection: 'column', gap: '8px', minWidth: 0 },
  grid: { display: 'flex', flexDirection: 'column', gap: '8px', minWidth: 0, outline: 'none' },
  foot: {
    position: 'sticky',
    bottom: 0,
    zIndex: 2,
    background: 'var(--colorNeutralBackground1)',
    '& > * + *': { marginTop: '4px' },
    ':empty': { display: 'none' },
    // Notices come at the right, and would lie over the buttons.
    '& [data-banner-actions]': { order: -1, marginLeft: 0 },
  },
});

interface DataTableEditorProps {
  table: DataTable;
  /** Where the edits stand until they are saved; else they belong to the model's table of this id. */
  place?: DraftPlace;
  /** A form has edits of its own: the edited copy, and who takes the next one, or nothing when none is left. */
  edited?: DataTable;
  onEdit?(edited: DataTable | undefined): void;
  /** Takes the working copy on Save; without it Save stores it in the model. */
  onSave?(table: DataTable): void | Promise<void>;
  /** Draws the columns below the grid. */
  hasQuickLook?: boolean;
}

/** A grid in which a data table is edited. Nothing is stored before Save, here or of the model. */
export function DataTableEditor(props: DataTableEditorProps) {
  const { table, place = { table: table.id }, edited, onEdit, onSave, hasQuickLook } = props;
  const styles = useStyles();
  const ofModel = useModelEdits(place);
  const ofForm = useFormEdits(table, edited, onEdit);
  const edits = onEdit ? ofForm : ofModel;
  const draft = useTableDraft(table, edits);
  const { isChanged } = draft;
  const unclear = unclearNote(draft.table);
  const [status, setStatus] = useState('');
  const saved = useRef<DataTable>(undefined);
  const grid = useRef<HTMLDivElement>(null);
  // With the row that has the focus, the keys for undo and redo would leave the table.
  const editor = useFocusOnwards(grid);
  useEffect(() => {
    // The table that a save stored comes back; what the save had to say still holds.
    if (table.rows !== saved.current?.rows) setStatus('');
  }, [table]);

  const replace = (text: string) => {
    const next = withText(draft.table, text);
    if (next) draft.change(next);
    setStatus(next ? '' : NOTHING_TO_READ);
  };
  /** A copied block goes into the cells from that one on; false leaves the text to the cell. */
  const paste = (row: number, column: number, text: string) => {
    const cells = copiedCells(text);
    if (!cells) return false;
    if (fillsEmptyTable(draft.table, cells)) replace(copiedText(text));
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
      replace(copiedText(clipboardData.getData('text/plain')));
  };
  /** A cell by itself would take back only what was typed into it. */
  const onKeyDown = (event: KeyboardEvent) => {
    const key = (event.ctrlKey || event.metaKey) && !event.altKey && event.key.toLowerCase();
    if (key !== 'z' && key !== 'y') return;
    event.preventDefault();
    event.stopPropagation();
    if (key === 'y' || event.shiftKey) edits.redo();
    else edits.undo();
  };
  const save = async () => {
    saved.current = draft.table;
    if (!onSave) return storeDraft(place, setStatus);
    await onSave(draft.table);
    setStatus(SAVED);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its cells have the keyboard
    <div ref={editor} className={styles.editor} onKeyDown={onKeyDown} onPaste={pasteWhole}>
      <DataTableToolbar draft={draft} onText={replace} onStatus={setStatus} />
      <div ref={grid} className={styles.grid} tabIndex={-1}>
        <DataTableGrid draft={draft} onPaste={paste} />
      </div>
      {/* Below the rows: they must not move under the pointer with the first edit. */}
      <div className={styles.foot}>
        {unclear && <Banner intent="warning">{unclear}</Banner>}
        {isChanged ? (
          <UnsavedBar
            {...{ table }}
            edited={draft.table}
            isOwned={!!onSave}
            onSave={save}
            onDiscard={() => {
              draft.change(table);
              setStatus('');
            }}
            onFailure={setStatus}
          />
        ) : (
          status && <div role="status">{status}</div>
        )}
        {/* Edits are still there when whoever keeps the table could not take them. */}
        {isChanged && status && status !== SAVED && <div role="status">{status}</div>}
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

interface UnsavedBarProps {
  table: DataTable;
  edited: DataTable;
  /** Another view keeps the table. */
  isOwned: boolean;
  onSave(): Promise<void>;
  onDiscard(): void;
  onFailure(message: string): void;
}

function UnsavedBar({ table, edited, isOwned, onSave, onDiscard, onFailure }: UnsavedBarProps) {
  const calculating = useModelLocked();
  const [saving, setSaving] = useState(false);
  const { model } = useModelStore.getState();
  const readers = isOwned ? [] : changedReaders(model, table, edited);
  const isReadOtherwise = !readers.length && !!tableReaders(model, table.id).length;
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
      {isOwned || isReadOtherwise ? (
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
