/*
 * Shows where a linked table's file is and how its last reading went, as a small badge and as a
 * banner with actions. Both take the reading's state from the store through one hook, which hides
 * a change once it has been dealt with, so the two agree. The banner's buttons call the functions
 * of linkedTables, and what those do to the store comes back through the same hook. Neither shows
 * anything for a table without a link.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { LinkRegular } from '@fluentui/react-icons';
import type { DataTable } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { Banner } from '../../kit/blocks/Banner';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { networkNeedsCalc } from '../../model/cases/caseCalcStatus';
import { constructsReadingTable } from '../../model/dataTables/constructTables';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import type { DataLinkState } from '../../model/store/storeRecords';
import type { StoreState } from '../../model/store/storeState';
import { fileBaseName } from './dataLinks';
import { embedLinkedTable, reloadLinkedTable, relocateLinkedFile } from './linkedTables';

const useStyles = makeStyles({
  badge: { display: 'inline-flex', alignItems: 'center', gap: '4px', minWidth: 0 },
  cut: { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  path: { fontFamily: 'var(--fontFamilyMonospace)' },
});

/**
 * The reading state as the user should see it. The store may still say “changed” while this gives
 * undefined, and both components then look as they do for an unremarkable link.
 */
const useLinkState = (table: DataTable): DataLinkState | undefined =>
  useModelStore((state) => {
    // The selector returns the stored record or undefined, not a new object, so its result keeps
    // its identity while the record stays the same.
    const linkState = entryOf(state.dataLinkStates, table.id);
    return linkState?.status === 'changed' && isAnswered(table, state) ? undefined : linkState;
  });

/** Whether all that a changed file asked for was done: its readers are built from it and calculated. */
function isAnswered({ id, link }: DataTable, { model, activeCaseId }: StoreState) {
  // Calculation is judged for the active case, so switching cases can bring the warning back. A
  // fingerprint with `built` set leaves the change unanswered, whatever the networks say; a table
  // that no construct reads needs just that to be unset.
  const active = caseById(model, activeCaseId);
  return (
    !link?.fingerprint.built &&
    constructsReadingTable(model, id).every(({ network }) => {
      // A construct may name a network that the model no longer has; it must not hold the warning
      // up for good.
      const reader = networkById(model, network);
      return !reader || !networkNeedsCalc(reader, active);
    })
  );
}

/**
 * No state yet, or a reading under way, does not count as lost.
 */
const isLost = (state: DataLinkState | undefined) => state?.status === 'missing' || state?.status === 'error';

/**
 * A status without an entry here lets the badge show the file's name instead.
 */
const LOST_TEXTS: Partial<Record<DataLinkState['status'], string>> = {
  missing: 'File not found',
  error: 'File unreadable',
};

/** The file of a linked table, as the list of tables shows it. */
export function DataLinkBadge({ table }: { table: DataTable }) {
  const styles = useStyles();
  // Stands before the return for an unlinked table, because React needs the same hooks in each
  // rendering.
  const state = useLinkState(table);
  if (!table.link) return null;
  const { absPath } = table.link;
  // Left undefined, the colour is inherited from the surrounding list.
  const color = isLost(state)
    ? 'var(--colorStatusDangerForeground1)'
    : state?.status === 'changed'
      ? 'var(--colorStatusWarningForeground1)'
      : undefined;
  return (
    <AppTooltip
      content={`Linked to ${absPath}${state?.message ? ` - ${state.message}` : ''}`}
      relationship="description"
    >
      <span className={styles.badge} style={{ color }}>
        <LinkRegular fontSize={14} />
        <span className={styles.cut}>{(state && LOST_TEXTS[state.status]) ?? fileBaseName(absPath)}</span>
      </span>
    </AppTooltip>
  );
}

/**
 * “csv” has no entry: the banner falls back to “CSV” for it, as for a format not named here.
 */
const FORMAT_WORDS: Record<string, string> = {
  parquet: 'Parquet',
  tsv: 'tab-separated',
  'tsv.gz': 'compressed tab-separated',
  'csv.gz': 'compressed CSV',
};

/** Says where the rows of a linked table are, with what can be done about it. */
export function DataLinkBar({ table }: { table: DataTable }) {
  const styles = useStyles();
  const state = useLinkState(table);
  if (!table.link) return null;
  const { absPath, format } = table.link;
  const reading = state?.status === 'reading';
  // Makes a click handler that turns a rejected promise into a notice under the name of the
  // action; without it the failure would go unseen by the user. Embed below returns no promise to
  // this and is called directly.
  const attempt = (what: string, run: () => Promise<void>) => () =>
    run().catch((error: Error) => useModelStore.getState().showNotice(what, error.message));
  // Reload is held back while a reading runs, and Embed while there are no rows, since it would
  // then copy an empty table and drop the link. Locate stays usable throughout, as it is the way
  // out when the file is lost.
  const actions = (
    <>
      <AppTooltip
        content="Read the file again now - after editing it elsewhere. If it changed, the analyses reading it are rebuilt from it and need calculating."
        relationship="description"
      >
        <Button
          size="small"
          disabledFocusable={reading}
          onClick={attempt('Reload', () => reloadLinkedTable(table.id))}
        >
          {reading ? 'Reading…' : 'Reload'}
        </Button>
      </AppTooltip>
      <AppTooltip
        content="Point the link at the file's new place (moved or renamed), and read it."
        relationship="description"
      >
        <Button size="small" onClick={attempt('Locate data file', () => relocateLinkedFile(table.id))}>
          Locate data file…
        </Button>
      </AppTooltip>
      <AppTooltip
        content="Copy the data into the model and drop the link: the data set is then edited here, and the file is no longer read."
        relationship="description"
      >
        <Button
          size="small"
          disabledFocusable={!table.rows.length}
          onClick={() => embedLinkedTable(table.id)}
        >
          Embed
        </Button>
      </AppTooltip>
    </>
  );
  // The path shown is that of the reading's state where it has one, as the file may have been
  // found elsewhere than at absPath.
  return (
    <Banner
      intent={isLost(state) ? 'error' : state?.status === 'changed' ? 'warning' : 'info'}
      actions={actions}
    >
      <div>
        <strong>Linked</strong> to <span className={styles.path}>{state?.path ?? absPath}</span> (
        {FORMAT_WORDS[format] ?? 'CSV'}): the data are read from the file each time the model opens, not kept
        in the model, and are read-only here.
      </div>
      {state?.message && <div>{state.message}</div>}
      {isLost(state) && (
        <div>
          The analyses reading it keep their results; their data (the Data tab, data plots, settings) are
          unavailable until the file is found.
        </div>
      )}
    </Banner>
  );
}
