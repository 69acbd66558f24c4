/*
 * Shows the model's data tables as a list beside an editor for the chosen one. The panel holds the
 * chosen id, and the list head, the entries and the detail report a new choice to it through
 * onSelect, where null means that the chosen table may be gone. Tables are read from the model
 * store, and changes go back through its actions or through the functions for linked files, so the
 * list and the detail follow the store without copies of their own. Adding and removing are
 * refused while a calculation runs.
 */
import {
  Button,
  Menu,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  makeStyles,
  mergeClasses,
} from '@fluentui/react-components';
import { AddRegular, DeleteRegular, LinkRegular, SaveRegular } from '@fluentui/react-icons';
import { useEffect, useState } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import { counted, grouped } from '../../../common/text/countTexts';
import { Banner } from '../../kit/blocks/Banner';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { dataTableOriginText, newDataTableId, uniqueTableName } from '../../model/dataTables/dataTables';
import { tableReaders } from '../../model/dataTables/tableReaders';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { draftAt } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import type { WrittenFormat } from '../files/writeDataFiles';
import { DataLinkBadge, DataLinkBar } from '../links/DataLinkBar';
import { canLinkDataFiles } from '../links/dataLinks';
import { linkDataFile, saveDataTableToFile } from '../links/linkedTables';
import { DataTableEditor } from './DataTableEditor';
import { SameDataBar, SameDataMark } from './SameDataBar';
import { TableNameField } from './TableNameField';
import { TableReaders } from './TableReaders';

/**
 * The list and the detail scroll separately. The panel's minHeight of 0 lets it become smaller
 * than its content, without which the two would grow instead of scrolling.
 */
const useStyles = makeStyles({
  panel: { display: 'flex', flex: 1, minHeight: 0 },
  list: {
    display: 'flex',
    flexDirection: 'column',
    gap: '2px',
    flexShrink: 0,
    width: '260px',
    boxSizing: 'border-box',
    padding: '8px',
    overflowY: 'auto',
    borderRight: '1px solid var(--colorNeutralStroke2)',
  },
  head: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px', padding: '0 2px 6px' },
  title: { flex: 1, fontWeight: 600 },
  entry: {
    display: 'flex',
    flexDirection: 'column',
    gap: '1px',
    padding: '6px 8px',
    border: 'none',
    borderRadius: '4px',
    background: 'transparent',
    color: 'inherit',
    font: 'inherit',
    textAlign: 'left',
    cursor: 'pointer',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-2px' },
  },
  selected: {
    background: 'var(--colorBrandBackground2)',
    ':hover': { background: 'var(--colorBrandBackground2Hover)' },
  },
  name: { fontWeight: 600, overflowWrap: 'anywhere' },
  facts: { fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
  detail: {
    display: 'flex',
    flexDirection: 'column',
    gap: '12px',
    flex: 1,
    minWidth: 0,
    padding: '12px 16px 24px',
    overflowY: 'auto',
    // It scrolls; nothing in it is pressed together.
    '& > *': { flexShrink: 0 },
  },
  line: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
});

/** The model's data tables: their list, and the one chosen. */
export function DataSetsPanel() {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  // An id that another part of the program put in the store to have that table shown here; null
  // when nothing is asked for.
  const focused = useModelStore((state) => state.focusDataTableId);
  // Starting with the requested id shows the right table in the first rendering, before the effect
  // below has run.
  const [selectedId, select] = useState(focused);
  // Serves requests that arrive while the panel is open. Clearing the request runs the effect once
  // more, and that run ends at the check for null. It also lets the same table be asked for again
  // later, since the value then changes from null to its id.
  useEffect(() => {
    if (!focused) return;
    select(focused);
    // Asked for once: the user may choose another one from here on.
    useModelStore.setState({ focusDataTableId: null });
  }, [focused]);
  const tables = model.dataTables ?? [];
  // An id that is null or no longer in the model falls back to the first table, so a removal needs
  // no search for a neighbour. The result is undefined only when the model has no tables, and then
  // no detail is drawn.
  const selected = tables.find(({ id }) => id === selectedId) ?? tables[0];
  return (
    <div className={styles.panel}>
      <div className={styles.list}>
        <ListHead onSelect={select} />
        {!tables.length && (
          <MutedText>No data sets yet. Each analysis you add brings its data as a data set.</MutedText>
        )}
        {tables.map((table) => (
          <TableEntry
            key={table.id}
            table={table}
            selected={table === selected}
            onSelect={() => select(table.id)}
          />
        ))}
      </div>
      {selected && <TableDetail key={selected.id} table={selected} onSelect={select} />}
    </div>
  );
}

/**
 * Holds the actions that concern the list as a whole: linking a file, adding an empty table and
 * removing those that nothing reads. Linking is offered only where canLinkDataFiles allows it, and
 * removing only when there is something to remove.
 */
function ListHead({ onSelect }: { onSelect(tableId: string | null): void }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  // Worked out from the model at each rendering, so the number on the button follows when an
  // analysis starts or stops reading a table.
  const unused = (model.dataTables ?? []).filter(({ id }) => !tableReaders(model, id).length);
  // Actions are taken from the store without subscribing to it; the model above is what makes this
  // component render again.
  const { putDataTable, removeUnusedDataTables, askConfirm, showNotice } = useModelStore.getState();
  const add = () => {
    if (refusedWhileCalculating()) return;
    const columns = ['group', 'value'];
    // Five rows of two empty texts. The callback makes a new array for each row; one array
    // repeated five times would let a write to one row show in all of them.
    const rows = Array.from({ length: 5 }, () => columns.map(() => ''));
    // The id is made here and not by the store, so the new table can be chosen right after it was
    // put in.
    const id = newDataTableId();
    putDataTable({ id, name: uniqueTableName(model, 'Data set'), columns, rows, origin: { kind: 'new' } });
    onSelect(id);
  };
  // Answers null when the user picks no file or a calculation prevents the link, and the choice
  // then stays as it was. A file that cannot be read, or a missing desktop app, arrives as an
  // error and is shown as a notice.
  const link = () =>
    linkDataFile()
      .then((id) => id && onSelect(id))
      .catch((error: Error) => showNotice('Link to file', error.message));
  // The question names the tables, so the user sees what would go before agreeing.
  const removeUnused = async () => {
    const names = unused.map(({ name }) => `“${name}”`).join(', ');
    const isSure = await askConfirm(`Remove ${counted(unused.length, 'unused data set')}?`, {
      message: `No analysis reads ${names}. A linked file is not touched.`,
      confirmLabel: 'Remove',
      danger: true,
    });
    // Asked after the dialog and not before it, because a calculation may have started while the
    // question was open.
    if (!isSure || refusedWhileCalculating()) return;
    removeUnusedDataTables();
    // The chosen table may be among those removed; null brings the panel back to the first one
    // left.
    onSelect(null);
  };
  return (
    <div className={styles.head}>
      <span className={styles.title}>Data sets</span>
      {canLinkDataFiles() && (
        <IconButton
          icon={<LinkRegular />}
          name="Link to file"
          tip="Link to a CSV, tab-separated (either also compressed, .gz) or Parquet file: the data stay in the file, read each time the model opens - not copied into the model. Read-only here: edit the file and Reload."
          onClick={link}
        />
      )}
      <AppTooltip content="A new, empty data set to type or paste into." relationship="description">
        <Button size="small" icon={<AddRegular />} onClick={add}>
          New
        </Button>
      </AppTooltip>
      {unused.length > 0 && (
        <AppTooltip content="Remove every data set no analysis reads." relationship="description">
          <Button size="small" appearance="subtle" onClick={removeUnused}>
            Remove unused ({unused.length})
          </Button>
        </AppTooltip>
      )}
    </div>
  );
}

interface TableEntryProps {
  table: DataTable;
  selected: boolean;
  onSelect(): void;
}

/**
 * One row of the list. It is a real button with aria-pressed, so it can be reached by keyboard and
 * tells assistive technology which table is chosen.
 */
function TableEntry({ table, selected, onSelect }: TableEntryProps) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const readers = tableReaders(model, table.id);
  const size = `${grouped(table.rows.length)} × ${grouped(table.columns.length)}`;
  // The number of readers picks the text: 0 gives “not used” and 1 names the analysis. From 2 on
  // there is no such entry, the text is empty, and the line about sharing takes its place with the
  // names in its tip.
  const use = [' · not used', ` · read by ${readers[0]}`][readers.length] ?? '';
  // A linked table shows the state of its file in place of where its data came from. An empty
  // origin text leaves the line out.
  const origin = table.link ? <DataLinkBadge table={table} /> : dataTableOriginText(table);
  return (
    <button
      type="button"
      aria-pressed={selected}
      className={mergeClasses(styles.entry, selected && styles.selected)}
      onClick={onSelect}
    >
      <span className={styles.name}>{table.name}</span>
      {origin && <span className={styles.facts}>{origin}</span>}
      <span className={styles.facts}>
        {size}
        {use}
      </span>
      {readers.length > 1 && (
        <AppTooltip
          content={`One data set read by ${readers.length} analyses: an edit here changes all of them. ${readers.join(', ')}.`}
          relationship="description"
        >
          <span className={styles.facts}>Shared by {readers.length} analyses</span>
        </AppTooltip>
      )}
      <span className={styles.facts}>
        <SameDataMark table={table} />
      </span>
    </button>
  );
}

/**
 * The first item goes to saveDataTableToFile, the second is shown in the menu. A table that does
 * not read back the same from one of the two text formats is not saved, and the message then
 * points to Parquet.
 */
const FILE_FORMATS: [format: WrittenFormat, label: string][] = [
  ['csv', 'CSV (.csv)'],
  ['tsv', 'Tab-separated (.tsv)'],
  ['parquet', 'Parquet (.parquet) - compact, for large data'],
];

interface TableDetailProps {
  table: DataTable;
  /** Shows another one, null when this one is gone. */
  onSelect(tableId: string | null): void;
}

/**
 * The chosen table with its name, file actions, link state, readers and editor. The panel keys it
 * by the table's id, so choosing another table mounts it anew and no local state carries over from
 * the one before.
 */
function TableDetail({ table, onSelect }: TableDetailProps) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const readers = tableReaders(model, table.id);
  const { removeDataTable, askConfirm, showNotice } = useModelStore.getState();
  // Drafts are looked up at the moment of the click, as they are not among the values this
  // component subscribes to. Saving writes the table as the store has it, without the draft.
  const saveAs = (format: WrittenFormat) => {
    const failed = (message: string) => showNotice('Save data to file', message);
    // The file would not have them, and a linked table is not edited here.
    if (draftAt(useModelStore.getState().drafts, { table: table.id }))
      return failed('Save or discard your changes of this data set first.');
    // Only errors are reported. When the user cancels, the answer is false and nothing is shown;
    // after a success the table in the store has a link, which makes the save menu disappear.
    saveDataTableToFile(table.id, format).catch((error: Error) => failed(error.message));
  };
  // A table with readers skips the question and goes straight to the store, so the user gets the
  // reason for a refusal without first confirming a deletion. A table without readers is confirmed
  // first.
  const remove = async () => {
    if (refusedWhileCalculating()) return;
    const isSure =
      readers.length > 0 ||
      (await askConfirm(`Delete the data set “${table.name}”?`, { confirmLabel: 'Delete', danger: true }));
    if (!isSure) return;
    // A text means that the table was kept and says why. Without one it is gone, and the panel has
    // to choose another.
    const refusal = removeDataTable(table.id);
    if (refusal) showNotice('Delete data set', refusal);
    else onSelect(null);
  };
  return (
    <div className={styles.detail}>
      <div className={styles.line}>
        <TableNameField table={table} />
        {!table.link && canLinkDataFiles() && (
          <Menu surfaceMotion={fadeMotion}>
            <MenuTrigger disableButtonEnhancement>
              <AppTooltip
                content="Write this data set to a file of its own and link it: the model then keeps only the link, and the file is read each time the model opens."
                relationship="description"
              >
                <Button size="small" icon={<SaveRegular />}>
                  Save data to file…
                </Button>
              </AppTooltip>
            </MenuTrigger>
            <MenuPopover>
              <MenuList>
                {FILE_FORMATS.map(([format, label]) => (
                  <MenuItem key={format} onClick={() => saveAs(format)}>
                    {label}
                  </MenuItem>
                ))}
              </MenuList>
            </MenuPopover>
          </Menu>
        )}
        <AppTooltip
          content="Delete this data set (only when no analysis reads it). A linked file is not touched."
          relationship="description"
        >
          <Button size="small" icon={<DeleteRegular />} onClick={remove}>
            Delete
          </Button>
        </AppTooltip>
      </div>
      <DataLinkBar table={table} />
      {readers.length > 1 && (
        <Banner intent="info">
          A <strong>shared</strong> data set: {readers.length} analyses read it, and an edit here changes all
          of them. To change one analysis’s data alone, open its Data tab and make it a separate copy.
        </Banner>
      )}
      <SameDataBar table={table} onMerged={onSelect} />
      <TableReaders table={table} />
      <DataTableEditor table={table} hasQuickLook />
    </div>
  );
}
