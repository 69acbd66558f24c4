/*
 * Offers the actions on a whole table: adding a row or column, replacing the table from a file or
 * the clipboard, and taking it out as a file or as copied text. Added rows and columns go straight
 * to the draft, while text that replaces the table is handed to onText, whose owner parses it.
 * Outcomes are told through onStatus, as the bar shows no messages itself. A linked table keeps
 * only its size, Export and Copy.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import {
  AddRegular,
  ArrowDownloadRegular,
  ArrowUploadRegular,
  ClipboardPasteRegular,
  CopyRegular,
} from '@fluentui/react-icons';
import type { ReactElement } from 'react';
import { textOfBytes } from '../../../common/files/textOfBytes';
import { counted } from '../../../common/text/countTexts';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { copyToClipboard } from '../../kit/text/clipboardText';
import { chooseFile } from '../../model/files/browserFiles';
import { saveTextFile } from '../../model/files/saveFiles';
import { csvFileName, tableAsCsv, tableAsTsv } from '../files/writeDataFiles';
import { copiedText, withNewColumn, withNewRow } from './dataTableDraft';
import type { TableDraft } from './useTableDraft';

const useStyles = makeStyles({
  bar: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'flex-end', gap: '6px' },
  clipboard: { display: 'flex', gap: '6px' },
  size: { marginRight: 'auto', fontVariantNumeric: 'tabular-nums' },
});

interface EditorToolbarProps {
  draft: TableDraft;
  /** Takes the place of the whole table. */
  onText(text: string): void;
  /**
   * Replaces the message shown before; an empty text clears it.
   */
  onStatus(text: string): void;
}

/** Gives the page time to draw what it is told. */
const pause = () => new Promise((resolve) => setTimeout(resolve));

/** What can be done with the whole table. */
export function DataTableToolbar({ draft, onText, onStatus }: EditorToolbarProps) {
  const styles = useStyles();
  const { table, change } = draft;
  const fileName = csvFileName(table.name);
  const paste = async () => {
    // A refused or failed read becomes null, which keeps it apart from an empty clipboard: that
    // one goes on to onText as text without rows.
    const text = await navigator.clipboard.readText().catch(() => null);
    if (text === null) onStatus('The clipboard could not be read.');
    else onText(copiedText(text));
  };
  // Reads a chosen file and passes its text on as it is, without the copiedText step of a paste.
  // Each stage is announced first, since a large file takes a while.
  const importFile = async () => {
    const file = await chooseFile('.csv,.tsv,.txt,text/csv,text/plain');
    // Without a file both the table and the last message stay as they are.
    if (!file) return;
    try {
      // Megabytes of a million bytes with one decimal: 2,345,678 bytes read as 2.3 MB, 40,000 as
      // 0.0 MB.
      onStatus(`Reading ${file.name} (${(file.size / 1e6).toFixed(1)} MB)…`);
      await pause();
      const text = textOfBytes(new Uint8Array(await file.arrayBuffer()));
      onStatus(`Reading the rows of ${file.name}…`);
      // Parsing holds up the page until it is done; without this turn of the event loop the
      // message would not be painted before it.
      await pause();
      onText(text);
    } catch (error) {
      // Also reached when onText throws, and replaces the “Reading…” message, which would
      // otherwise stay.
      onStatus(`${file.name} could not be read: ${(error as Error).message}`);
    }
  };
  // The tip is tied to the button as a description, so the visible label remains its accessible
  // name.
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
      <span className={styles.clipboard}>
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
      </span>
    </div>
  );
}
