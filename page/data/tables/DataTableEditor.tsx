import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import {
  AddRegular,
  ArrowDownloadRegular,
  ArrowUploadRegular,
  ClipboardPasteRegular,
  CopyRegular,
  DismissRegular,
} from '@fluentui/react-icons';
import {
  type KeyboardEvent,
  type ReactElement,
  type RefObject,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import { cellTypeProblem, DATA_COLUMN_TYPE_OPTIONS } from '../../model/dataTables/columnTypes';
import { chooseFile } from '../../model/files/browserFiles';
import { saveTextFile } from '../../model/files/saveFiles';
import { useModelStore } from '../../model/store/modelStore';
import { copyToClipboard } from '../../shell/display/clipboardText';
import { counted } from '../../shell/display/displayNumbers';
import { IconButton } from '../../shell/display/IconButton';
import { Banner } from '../../shell/notices/Banner';
import { AppTooltip } from '../../shell/notices/Tooltips';
import { useGridWindow } from '../cases/gridWindow';
import { csvFileName, tableAsCsv, tableAsTsv } from '../files/writeDataFiles';
import { networksReading } from '../links/linkedTables';
import { ColumnSummarySpark, ColumnTypePicker } from './ColumnHead';
import {
  sameTable,
  withCell,
  withColumnName,
  withColumnType,
  withMovedLevel,
  withNewColumn,
  withNewRow,
  withoutColumn,
  withoutRow,
  withText,
} from './dataTableDraft';
import { saveDataTable } from './saveDataTable';
import { type TableDraft, useTableDraft } from './useTableDraft';

const ROW_HEIGHT = 25;
const HEAD_HEIGHT = 108;
const NUMBER_WIDTH = 76;
const COLUMN_WIDTH = 136;

const NOTHING_TO_READ =
  'Nothing to read: paste rows of values separated by tabs or commas, with a header row.';

const useStyles = makeStyles({
  editor: { display: 'flex', flexDirection: 'column', gap: '8px', minWidth: 0 },
  bar: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px' },
  size: { marginRight: 'auto', fontVariantNumeric: 'tabular-nums' },
  muted: { color: 'var(--colorNeutralForeground3)', fontVariantNumeric: 'tabular-nums' },
  scroller: { overflowX: 'auto', overflowY: 'hidden', height: '10px' },
  frame: {
    position: 'relative',
    maxHeight: '60vh',
    overflow: 'auto',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
  },
  head: { position: 'sticky', top: 0, zIndex: 2, background: 'var(--colorNeutralBackground2)' },
  columnHead: {
    position: 'absolute',
    top: 0,
    width: `${COLUMN_WIDTH}px`,
    height: `${HEAD_HEIGHT}px`,
    boxSizing: 'border-box',
    display: 'flex',
    flexDirection: 'column',
    gap: '3px',
    padding: '3px 4px',
    borderRight: '1px solid var(--colorNeutralStroke3)',
    borderBottom: '1px solid var(--colorNeutralStroke1)',
  },
  name: { display: 'flex', alignItems: 'center' },
  nameField: {
    flex: 1,
    minWidth: 0,
    height: '24px',
    boxSizing: 'border-box',
    padding: '0 4px',
    border: '1px solid transparent',
    borderRadius: '4px',
    background: 'transparent',
    color: 'inherit',
    font: 'inherit',
    fontWeight: 600,
    ':hover:not(:read-only)': { border: '1px solid var(--colorNeutralStroke1)' },
    ':focus': { outline: 'none', border: '1px solid var(--colorBrandStroke1)' },
  },
  side: {
    position: 'sticky',
    left: 0,
    zIndex: 1,
    width: `${NUMBER_WIDTH}px`,
    height: '100%',
    boxSizing: 'border-box',
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: '2px',
    paddingRight: '8px',
    borderRight: '1px solid var(--colorNeutralStroke1)',
    borderBottom: '1px solid var(--colorNeutralStroke3)',
    background: 'var(--colorNeutralBackground2)',
    color: 'var(--colorNeutralForeground3)',
    fontVariantNumeric: 'tabular-nums',
  },
  row: {
    position: 'absolute',
    left: 0,
    width: '100%',
    height: `${ROW_HEIGHT}px`,
    '& [data-delete]': { opacity: 0 },
    '&:hover [data-delete], & [data-delete]:focus-visible': { opacity: 1 },
  },
  delete: {
    marginRight: 'auto',
    width: '20px',
    height: '20px',
    padding: 0,
    border: 'none',
    borderRadius: '4px',
    background: 'transparent',
    color: 'var(--colorNeutralForeground2)',
    fontSize: '14px',
    lineHeight: '20px',
    cursor: 'pointer',
    ':hover': {
      background: 'var(--colorSubtleBackgroundHover)',
      color: 'var(--colorStatusDangerForeground1)',
    },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)' },
  },
  cell: {
    position: 'absolute',
    top: 0,
    width: `${COLUMN_WIDTH}px`,
    height: '100%',
    boxSizing: 'border-box',
    padding: '0 8px',
    border: 'none',
    borderRight: '1px solid var(--colorNeutralStroke3)',
    borderBottom: '1px solid var(--colorNeutralStroke3)',
    borderRadius: 0,
    background: 'var(--colorNeutralBackground1)',
    color: 'inherit',
    font: 'inherit',
    fontVariantNumeric: 'tabular-nums',
    ':focus': { outline: '2px solid var(--colorBrandStroke1)', outlineOffset: '-2px' },
  },
  number: { textAlign: 'right' },
  blank: { background: 'var(--colorNeutralBackground3)' },
  wrong: { background: 'var(--colorStatusDangerBackground1)', color: 'var(--colorStatusDangerForeground1)' },
});

interface DataTableEditorProps {
  table: DataTable;
  /** Takes the working copy on Save; without it Save stores it in the model. */
  onSave?(table: DataTable): void | Promise<void>;
  /** Told of the working copy while it differs from the table, and of nothing when it no longer does. */
  onDraft?(table: DataTable | undefined): void;
}

/** A grid in which a data table is edited. Nothing is stored before Save. */
export function DataTableEditor({ table, onSave, onDraft }: DataTableEditorProps) {
  const styles = useStyles();
  const draft = useTableDraft(table);
  const [status, setStatus] = useState('');
  const isChanged = useMemo(() => !sameTable(draft.table, table), [draft.table, table]);
  const savedAs = useRef<string>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another table begins without a status
  useEffect(() => {
    // The table that a save stored comes back; what the save had to say still holds.
    setStatus(savedAs.current ?? '');
    savedAs.current = undefined;
  }, [table]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the owner is told of changes, not of new functions
  useEffect(() => onDraft?.(isChanged ? draft.table : undefined), [isChanged, draft.table]);

  const replace = (text: string) => {
    const next = withText(draft.table, text);
    if (next) draft.change(next);
    setStatus(next ? '' : NOTHING_TO_READ);
  };
  const save = async () => {
    if (onSave) await onSave(draft.table);
    const said = onSave ? 'Saved.' : saveDataTable(draft.table);
    savedAs.current = said;
    setStatus(said);
  };
  return (
    <div className={styles.editor}>
      <EditorToolbar draft={draft} onText={replace} onStatus={setStatus} />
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
      <TableGrid draft={draft} />
    </div>
  );
}

interface EditorToolbarProps {
  draft: TableDraft;
  /** Takes the place of the whole table. */
  onText(text: string): void;
  onStatus(text: string): void;
}

/** Gives the page time to draw what it is told. */
const pause = () => new Promise((resolve) => setTimeout(resolve));

function EditorToolbar({ draft, onText, onStatus }: EditorToolbarProps) {
  const styles = useStyles();
  const { table, change } = draft;
  const fileName = csvFileName(table.name);
  const paste = async () => {
    const text = await navigator.clipboard.readText().catch(() => null);
    if (text === null) onStatus('The clipboard could not be read.');
    else onText(text);
  };
  const importFile = async () => {
    const file = await chooseFile('.csv,.tsv,.txt,text/csv,text/plain');
    if (!file) return;
    try {
      onStatus(`Reading ${file.name} (${(file.size / 1e6).toFixed(1)} MB)…`);
      await pause();
      const text = await file.text();
      onStatus(`Reading the rows of ${file.name}…`);
      await pause();
      onText(text);
    } catch (error) {
      onStatus(`${file.name} could not be read: ${(error as Error).message}`);
    }
  };
  const button = (label: string, tip: string, icon: ReactElement, onClick: () => unknown) => (
    <AppTooltip content={tip} relationship="description">
      <Button size="small" icon={icon} onClick={onClick}>
        {label}
      </Button>
    </AppTooltip>
  );
  return (
    <div className={styles.bar}>
      <span className={styles.size}>
        {counted(table.rows.length, 'row')} × {counted(table.columns.length, 'column')}
      </span>
      {!table.link && (
        <>
          {button('Row', 'Add an empty row at the end.', <AddRegular />, () => change(withNewRow(table)))}
          {button('Column', 'Add an empty column at the right.', <AddRegular />, () =>
            change(withNewColumn(table)),
          )}
          {button(
            'Import',
            'Replace the table with a CSV or tab-separated file; a header row names the columns.',
            <ArrowUploadRegular />,
            importFile,
          )}
        </>
      )}
      {button(
        'Export',
        `Save the table as a CSV file (${fileName}) with a header row; unsaved edits are included.`,
        <ArrowDownloadRegular />,
        () => saveTextFile(tableAsCsv(table), fileName),
      )}
      <IconButton
        icon={<CopyRegular />}
        name="Copy table"
        tip="Copy the table (tab-separated, with the header row) to paste into a spreadsheet."
        onClick={async () =>
          onStatus(
            (await copyToClipboard(tableAsTsv(table))) ? 'Copied.' : 'The clipboard refused the table.',
          )
        }
      />
      {!table.link && (
        <IconButton
          icon={<ClipboardPasteRegular />}
          name="Paste table"
          tip="Paste: replace the table with rows copied from a spreadsheet (tab-separated) or CSV text on the clipboard; a header row names the columns."
          onClick={paste}
        />
      )}
    </div>
  );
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
      {isOwned ? (
        'Unsaved changes.'
      ) : readers.length > 1 ? (
        <>
          This data set is read by {readers.length} analyses: {names}. After saving, all of them need to be
          rebuilt.
        </>
      ) : readers.length ? (
        <>Saving changes the data of the analysis {names}; it will need to be rebuilt.</>
      ) : (
        'Unsaved changes. Not read by any analysis yet.'
      )}
    </Banner>
  );
}

function TableGrid({ draft }: { draft: TableDraft }) {
  const styles = useStyles();
  const { table, facts, change } = draft;
  const { columns, rows, link } = table;
  const readOnly = !!link;
  const heights = useMemo(() => new Array<number>(rows.length).fill(ROW_HEIGHT), [rows.length]);
  const widths = useMemo(() => new Array<number>(columns.length).fill(COLUMN_WIDTH), [columns.length]);
  const view = useGridWindow({ lines: heights, head: HEAD_HEIGHT, columns: widths, side: NUMBER_WIDTH });
  const width = NUMBER_WIDTH + columns.length * COLUMN_WIDTH;
  const scroller = useRef<HTMLDivElement>(null);
  const wanted = useRef<string>(undefined);

  const focusCell = (row: number, column: number) => {
    view.hold(row, column);
    const cell = view.frame.current?.querySelector<HTMLInputElement>(`[data-cell="${row},${column}"]`);
    wanted.current = cell ? undefined : `${row},${column}`;
    view.reveal(row, column);
    cell?.focus({ preventScroll: true });
    cell?.select();
  };
  useEffect(() => {
    // A cell that had to be drawn first.
    const cell =
      wanted.current &&
      view.frame.current?.querySelector<HTMLInputElement>(`[data-cell="${wanted.current}"]`);
    if (!cell) return;
    wanted.current = undefined;
    cell.focus();
    cell.select();
  });
  const onKeyDown = (event: KeyboardEvent, row: number, column: number) => {
    const step = { ArrowDown: 1, ArrowUp: -1, Enter: event.shiftKey ? -1 : 1 }[event.key];
    if (!step || event.nativeEvent.isComposing) return;
    event.preventDefault();
    const next = row + step;
    if (next < 0) return;
    if (next >= rows.length) {
      if (event.key !== 'Enter' || readOnly) return;
      change(withNewRow(table));
    }
    focusCell(next, column);
  };

  return (
    <>
      <div
        ref={scroller}
        className={styles.scroller}
        aria-hidden
        onScroll={({ currentTarget }) => {
          if (view.frame.current) view.frame.current.scrollLeft = currentTarget.scrollLeft;
        }}
      >
        <div style={{ width, height: 1 }} />
      </div>
      <div
        ref={view.frame}
        className={styles.frame}
        onScroll={({ currentTarget }) => {
          if (scroller.current) scroller.current.scrollLeft = currentTarget.scrollLeft;
          view.update();
        }}
      >
        <div className={styles.head} style={{ width, height: HEAD_HEIGHT }}>
          <div className={styles.side} />
          {view.columns.map((column) => (
            <div
              key={column}
              className={styles.columnHead}
              style={{ left: NUMBER_WIDTH + column * COLUMN_WIDTH }}
            >
              <div className={styles.name}>
                <input
                  className={styles.nameField}
                  aria-label={`Column ${column + 1} name`}
                  readOnly={readOnly}
                  value={columns[column]}
                  onChange={(event) => change(withColumnName(table, column, event.target.value), column)}
                />
                {!readOnly && (
                  <IconButton
                    icon={<DismissRegular />}
                    name={`Delete column ${columns[column]}`}
                    tip="Delete this column."
                    onClick={() => change(withoutColumn(table, column))}
                  />
                )}
              </div>
              <ColumnTypePicker
                table={table}
                column={columns[column]}
                type={facts[column].type}
                readOnly={readOnly}
                onType={(type) => change(withColumnType(table, columns[column], type), column)}
                onMoveLevel={(level, step) =>
                  change(withMovedLevel(table, columns[column], level, step), column)
                }
              />
              {facts[column].summary ? (
                <ColumnSummarySpark summary={facts[column].summary!} />
              ) : (
                <span className={styles.muted}>summarising…</span>
              )}
            </div>
          ))}
        </div>
        <div style={{ position: 'relative', width, height: rows.length * ROW_HEIGHT }}>
          {view.lines.map((row) => (
            <div key={row} className={styles.row} style={{ top: row * ROW_HEIGHT }}>
              <div className={styles.side}>
                {!readOnly && (
                  <button
                    type="button"
                    data-delete=""
                    className={styles.delete}
                    title="Delete this row."
                    aria-label={`Delete row ${row + 1}`}
                    onClick={() => change(withoutRow(table, row))}
                  >
                    ×
                  </button>
                )}
                {row + 1}
              </div>
              {view.columns.map((column) => {
                const text = rows[row][column] ?? '';
                const { type } = facts[column];
                const problem = cellTypeProblem(type, text);
                return (
                  <input
                    key={column}
                    data-cell={`${row},${column}`}
                    className={mergeClasses(
                      styles.cell,
                      (type === 'continuous' || type === 'integer') && styles.number,
                      !text.trim() && styles.blank,
                      !!problem && styles.wrong,
                    )}
                    style={{ left: NUMBER_WIDTH + column * COLUMN_WIDTH }}
                    aria-label={`Row ${row + 1}, ${columns[column]}`}
                    aria-invalid={!!problem}
                    title={problem && `${columns[column]}: ${problem} (the column is ${typeLabel(type)})`}
                    readOnly={readOnly}
                    value={text}
                    onFocus={() => view.hold(row, column)}
                    onChange={(event) => change(withCell(table, row, column, event.target.value), column)}
                    onKeyDown={(event) => onKeyDown(event, row, column)}
                  />
                );
              })}
            </div>
          ))}
        </div>
      </div>
      <ShownRows frame={view.frame} total={rows.length} />
    </>
  );
}

const typeLabel = (type: string) => DATA_COLUMN_TYPE_OPTIONS.find(({ value }) => value === type)!.label;

/** Which rows are in view. It follows the scrolling by itself, so that the grid is not drawn for it. */
function ShownRows({ frame, total }: { frame: RefObject<HTMLElement | null>; total: number }) {
  const styles = useStyles();
  const [range, setRange] = useState({ top: 0, height: 600 });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a table with more rows may be higher
  useEffect(() => {
    const element = frame.current!;
    const update = () => setRange({ top: element.scrollTop, height: element.clientHeight - HEAD_HEIGHT });
    update();
    element.addEventListener('scroll', update, { passive: true });
    return () => element.removeEventListener('scroll', update);
  }, [frame, total]);
  const first = Math.min(total, Math.floor(range.top / ROW_HEIGHT) + 1);
  const last = Math.min(total, Math.ceil((range.top + range.height) / ROW_HEIGHT));
  const [from, to, all] = [first, last, total].map((count) => count.toLocaleString('en-GB'));
  return <div className={styles.muted}>{total ? `Rows ${from}–${to} of ${all} rows` : 'No rows'}</div>;
}
