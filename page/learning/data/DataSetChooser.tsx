/*
 * Lets the user pick, start, link and edit the data set that a network learns from, together with
 * its column roles and rows filter. The choice itself belongs to the caller and is replaced
 * through onChange, while the edits of cells are kept either by a form, through onDraft, or as a
 * draft of the model's table. Each render works out which copy of the table is the edited one; the
 * counts, the rows filter and the checks use that copy, while the role table reads the table of
 * the choice.
 */
import { Button, Dropdown, makeStyles, Option } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronRightRegular, LibraryRegular, LinkRegular } from '@fluentui/react-icons';
import { type ReactNode, useState } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { countOf } from '../../../common/text/countTexts';
import { DataLinkBar } from '../../data/links/DataLinkBar';
import { linkDataFile } from '../../data/links/linkedTables';
import { DataTableEditor } from '../../data/tables/DataTableEditor';
import { unclearNote } from '../../data/tables/dataTableDraft';
import { networkNameOf } from '../../engine/constructs/rebuildFromTables';
import { Banner } from '../../kit/blocks/Banner';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { constructsReadingTable } from '../../model/dataTables/constructTables';
import { columnTypesFromRoles, dataRolesOf } from '../../model/dataTables/dataRoles';
import { newDataTableId, uniqueTableName } from '../../model/dataTables/dataTables';
import { tablesToAnalyse } from '../../model/dataTables/dataToAnalyse';
import { useModelStore } from '../../model/store/modelStore';
import { openLibrary } from '../../model/views/libraryBrowserStore';
import { useDraft } from '../../widgets/useDraft';
import { ColumnRolesTable, type DataSetChoice } from './ColumnRolesTable';
import { DataSetChecks } from './DataSetChecks';
import { mapColumnsToRoles } from './mapColumnsToRoles';
import { RowsFilterEditor } from './RowsFilterEditor';

/** The entry for a data set that does not exist yet. */
const NEW = '';

const useStyles = makeStyles({
  chooser: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    minWidth: 0,
    fontSize: '12px',
    lineHeight: '16px',
  },
  head: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
  tables: { minWidth: '260px' },
  fold: { marginLeft: 'auto', fontWeight: 400 },
});

interface DataSetChooserProps {
  /** What the data are for; without it there are no roles and no checks. */
  construct?: LearningConstruct;
  /** Of the network that the data are for, when there is no construct to give. */
  constructId?: string;
  value: DataSetChoice;
  /**
   * Gets a whole new choice, not a change to the old one: a part that is missing from it, such as
   * the rows filter, is meant to be gone.
   */
  onChange(value: DataSetChoice): void;
  /** The edited copy of a form, and who takes the next one. Without that the edits belong to the model's table. */
  draft?: DataTable;
  /**
   * Passing this turns the chooser into a part of a form: the draft prop is used, and a draft kept
   * for the model's table is only mentioned in a banner.
   */
  onDraft?(table: DataTable | undefined): void;
  /** The network that the data are for; it names new data sets. */
  networkName: string | (() => string);
  /** Where the data came from. */
  source?: string | null;
  /**
   * Roles also need a construct; without one this has no effect.
   */
  showRoles?: boolean;
  /** Names the other networks that read the data. */
  showReaders?: boolean;
  /** With it the rows open on request; this stands in their place until then. */
  folded?: ReactNode;
}

/** The data that a network learns from: which data set, which of its columns and rows, and the cells themselves. */
export function DataSetChooser(props: DataSetChooserProps) {
  const { construct, value, onChange, onDraft, networkName, source, folded } = props;
  const { showRoles = true, showReaders = true } = props;
  const styles = useStyles();
  // Undefined until the user first opens the rows. Afterwards false means closed again, and the
  // editor stays mounted but hidden so that its unsaved edits survive.
  const [opened, setOpened] = useState<boolean>();
  const [kept] = useDraft<DataTable>({ table: value.table.id });
  // A form's own draft wins even when it is undefined; the kept one is not used in its place.
  const draft = onDraft ? props.draft : kept;
  // Only undefined means that there is nothing to fold. With null the rows still start closed, and
  // the button says "Show the rows" rather than "Edit the rows".
  const isOpen = folded === undefined || !!opened;
  const model = useModelStore((state) => state.model);
  const { table, map, rows } = value;
  const drafts = useModelStore((state) => state.drafts);
  const dataTables = tablesToAnalyse({ model, drafts });
  // False for a table that was just started and is not among the listed ones; the dropdown then
  // gets an extra entry for it, marked as new.
  const isStored = dataTables.some(({ id }) => id === table.id);
  // A draft counts only for the table it was made from. After another data set is chosen, a draft
  // that still has the old id is passed over.
  const edited = draft?.id === table.id ? draft : table;
  // A form makes a data set of its own of what was pasted or imported over another one.
  const isOther = isStored && !!onDraft && !!edited.isOther;
  const unclear = unclearNote(edited);

  // Makes only an id and a name, and stores nothing. The name is asked for at this moment, so a
  // function given as networkName can answer with what the user has typed by then, and the model
  // is read from the store to compare with its present names.
  const newTable = () => {
    const name = typeof networkName === 'string' ? networkName : networkName();
    return { id: newDataTableId(), name: uniqueTableName(useModelStore.getState().model, `${name} data`) };
  };
  const startTable = () => {
    // Optional roles get no column to begin with.
    const roles = construct ? dataRolesOf(construct).filter(({ optional }) => !optional) : [];
    const columns = roles.length ? roles.map(({ label }) => label) : ['column 1'];
    // The columns are called by the labels of the roles, so the map is known at once: a role with
    // key y and label Outcome gives a column Outcome and the entry y: Outcome. Without a construct
    // there is one column and an empty map.
    const own = Object.fromEntries(roles.map(({ key, label }) => [key, label]));
    const types = construct ? columnTypesFromRoles(construct, own) : {};
    // One blank row, with a cell for each column, gives the user a place to type.
    const blank = { ...newTable(), columns, rows: [columns.map(() => '')] };
    setOpened(true);
    onChange({ table: { ...blank, ...(Object.keys(types).length && { types }) }, map: own });
  };
  const choose = (id: string) => {
    // Choosing the same data set again would map its columns anew and drop the rows filter.
    if (id === table.id) return;
    // This comes before the lookup, and the lookup reads the store again: the model of this render
    // is from before the call and would lack whatever it saved.
    useModelStore.getState().saveUnreadEdits(id);
    const chosen = useModelStore.getState().model.dataTables?.find((each) => each.id === id);
    if (!chosen) return;
    // The present map goes along as the starting point for the new columns. The rows filter is
    // left behind, since it was made for the columns of the other table.
    onChange({ table: chosen, map: construct ? mapColumnsToRoles(construct, chosen, map) : {} });
  };
  // A link that yields no id changes nothing, and a failure is shown as a notice. The button for
  // this appears only where window.desktop offers readDataFile.
  const link = () =>
    linkDataFile().then(
      (id) => id && choose(id),
      (error: Error) => useModelStore.getState().showNotice('Link to a file', error.message),
    );
  // The editor has the table's id as its key, so another data set gets a fresh editor instead of
  // the state of the former one. A rows filter is shown even while the rows are folded, as it
  // decides what the network reads.
  return (
    <div className={styles.chooser}>
      <div className={styles.head}>
        <AppTooltip
          content="The data set this network learns from: a row per observation, a column per variable. Paste into it, upload a CSV, or choose another of the model's data sets."
          relationship="description"
        >
          <span>Data set</span>
        </AppTooltip>
        <Dropdown
          size="small"
          className={styles.tables}
          aria-label="Data set"
          value={table.name}
          selectedOptions={[table.id]}
          onOptionSelect={(_, { optionValue = NEW }) =>
            optionValue === NEW ? startTable() : choose(optionValue)
          }
        >
          {!isStored && (
            <Option value={table.id}>{`${table.name} (new, ${countOf(table.rows.length, 'row')})`}</Option>
          )}
          {dataTables.map((each) => (
            <Option key={each.id} value={each.id}>
              {`${each.name} (${countOf(each.rows.length, 'row')})`}
            </Option>
          ))}
          <Option value={NEW}>New empty data set</Option>
        </Dropdown>
        {window.desktop?.readDataFile && (
          <IconButton
            icon={<LinkRegular />}
            name="Link to a file"
            tip="Read the data from a CSV, tab-separated or Parquet file, kept linked: read each time the model opens, not copied into it."
            onClick={link}
          />
        )}
        <IconButton
          icon={<LibraryRegular />}
          name="Model and Data Library"
          tip="The Model and Data Library: Add to this model copies a data set in, to choose here."
          onClick={() => openLibrary('dataSet')}
        />
        <MutedText>
          {isOther ? 'Becomes a data set of its own · ' : source && `From ${source} · `}
          {countOf(edited.rows.length, 'row')} × {countOf(edited.columns.length, 'column')}
        </MutedText>
        {folded !== undefined && (
          <Button
            size="small"
            appearance="subtle"
            className={styles.fold}
            icon={isOpen ? <ChevronDownRegular /> : <ChevronRightRegular />}
            aria-expanded={isOpen}
            onClick={() => setOpened(!isOpen)}
          >
            {isOpen ? 'Hide the rows' : folded ? 'Edit the rows' : 'Show the rows'}
          </Button>
        )}
      </div>
      {onDraft && kept && (
        <Banner intent="info">
          This data set has edits that are not saved yet, and they are not read here. Save them first.
        </Banner>
      )}
      {isStored && showReaders && !isOther && (
        <OtherReaders tableId={table.id} constructId={construct?.id ?? props.constructId} />
      )}
      {showRoles && construct && <ColumnRolesTable construct={construct} value={value} onChange={onChange} />}
      {!isOpen && folded}
      {!isOpen && unclear && <Banner intent="warning">{unclear}</Banner>}
      {(isOpen || rows) && (
        <RowsFilterEditor
          table={edited}
          rows={rows}
          onRows={(filter) => onChange({ table, map, ...(filter && { rows: filter }) })}
        />
      )}
      {construct && (
        <DataSetChecks
          {...{ construct, onChange, newTable }}
          value={{ ...value, table: edited }}
          isForm={!!onDraft}
        />
      )}
      {isStored && <DataLinkBar table={table} />}
      {/* Once open it stays, with the edits that are not saved yet. */}
      {(isOpen || opened !== undefined) && (
        <div style={{ display: isOpen ? 'contents' : 'none' }}>
          <DataTableEditor
            key={table.id}
            table={table}
            edited={draft}
            onEdit={onDraft}
            onSave={(saved) => onChange({ ...value, table: saved })}
            hasQuickLook
          />
        </div>
      )}
    </div>
  );
}

/**
 * Warns that an edit reaches further than this network, because a data set can be read by several.
 */
function OtherReaders({ tableId, constructId }: { tableId: string; constructId?: string }) {
  const model = useModelStore((state) => state.model);
  // The network being edited is taken out by its construct id. With no id given, every reader is
  // named.
  const readers = constructsReadingTable(model, tableId).filter(({ id }) => id !== constructId);
  if (!readers.length) return null;
  return (
    <div>
      Also read by <strong>{readers.map(({ network }) => networkNameOf(network)).join(', ')}</strong>: an edit
      to the data set changes {readers.length === 1 ? 'it' : 'them'} too.
    </div>
  );
}
