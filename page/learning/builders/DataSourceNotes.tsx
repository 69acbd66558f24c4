/*
 * Renders two notes about where a builder's data belong: a warning that other networks read the
 * same data set, and a line telling which file the data were imported from. The warning works out
 * the other readers from the model store and shows nothing when there are none. The source line
 * works from its props alone. Both leave the action itself, copying or clearing, to the caller's
 * callback.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { DismissRegular, DocumentTableRegular } from '@fluentui/react-icons';
import type { DataSourceInfo } from '../../../common/document/learningTypes';
import { dateTimeText } from '../../../common/text/dateTexts';
import { networkNameOf } from '../../engine/constructs/rebuildFromTables';
import { Banner } from '../../kit/blocks/Banner';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { constructsReadingTable, dataTableOfConstruct } from '../../model/dataTables/constructTables';
import { useModelStore } from '../../model/store/modelStore';

/**
 * Further names are counted in the sentence and listed in its tooltip.
 */
const SHARED_READERS_SHOWN = 3;

const useStyles = makeStyles({
  source: { display: 'flex', alignItems: 'flex-start', gap: '8px', fontSize: '12px', lineHeight: '16px' },
  text: { flex: 1, minWidth: 0, overflowWrap: 'anywhere' },
});

interface SharedDataSetWarningProps {
  constructId: string;
  /** Gives the network a copy of the data set, and has the form read it from now on. */
  onCopy(): void;
}

/** Says that an edit of the data reaches other networks, and offers a copy. */
export function SharedDataSetWarning({ constructId, onCopy }: SharedDataSetWarningProps) {
  const model = useModelStore((state) => state.model);
  const construct = model.constructs?.find(({ id }) => id === constructId);
  const table = dataTableOfConstruct(model, construct);
  // The construct being edited reads the table too, so it is taken out; otherwise the warning
  // would appear for a data set with a single reader.
  const others = table ? constructsReadingTable(model, table.id).filter(({ id }) => id !== constructId) : [];
  // Also covers a construct id that leads to no table.
  if (!table || !others.length) return null;
  const names = others.map(({ network }) => networkNameOf(network));
  // With five other networks this is 2: three names are shown, then "and 2 more", and the tooltip
  // lists all five. At zero or below, the names shown are complete and the tooltip has no content.
  const hidden = names.length - SHARED_READERS_SHOWN;
  return (
    <Banner
      intent="warning"
      actions={
        <AppTooltip
          content="Give this analysis its own copy of the data set: the same data, but edits no longer reach the others."
          relationship="description"
        >
          <Button size="small" onClick={onCopy}>
            Make a separate copy
          </Button>
        </AppTooltip>
      }
    >
      These data come from the data set “<strong>{table.name}</strong>”, also read by{' '}
      <AppTooltip content={hidden > 0 ? names.join(', ') : undefined} relationship="description">
        <span>
          <strong>{names.slice(0, SHARED_READERS_SHOWN).join(', ')}</strong>
          {hidden > 0 && ` and ${hidden} more`}
        </span>
      </AppTooltip>
      . Changing them here changes {names.length === 1 ? 'it' : 'them'} too.
    </Banner>
  );
}

/** Where imported data came from. */
export function DataSourceLine({ source, onClear }: { source: DataSourceInfo; onClear(): void }) {
  const styles = useStyles();
  const imported = dateTimeText(source.importedAt);
  const saved = dateTimeText(source.fileModified);
  // Missing parts drop out before joining, so no stray separator is left; when both are missing,
  // the whole "File" line goes.
  const file = [saved && `last saved ${saved}`, formatFileSize(source.size)].filter(Boolean);
  return (
    <div className={styles.source}>
      <DocumentTableRegular fontSize={16} />
      <div className={styles.text}>
        <div>
          Imported from <strong>{source.name}</strong>
          {imported && <MutedText> on {imported}</MutedText>}
        </div>
        {source.path && source.path !== source.name && (
          <div>
            <MutedText>{source.path}</MutedText>
          </div>
        )}
        {file.length > 0 && <div>File {file.join(' · ')}</div>}
      </div>
      <IconButton icon={<DismissRegular />} tip="Clear data source" onClick={onClear} />
    </div>
  );
}

/**
 * Null for an unknown size lets the caller filter it out, while a size of 0 still gives the text
 * "0 bytes".
 */
function formatFileSize(size: number | undefined): string | null {
  if (size === undefined) return null;
  if (size < 1024) return `${size} bytes`;
  // Units step by 1024 with one decimal: 1536 becomes "1.5 KB" and 5242880 becomes "5.0 MB".
  return size < 1024 ** 2 ? `${(size / 1024).toFixed(1)} KB` : `${(size / 1024 ** 2).toFixed(1)} MB`;
}
