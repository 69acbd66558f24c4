/*
 * Shows which data set a learning network reads, with which columns and filter, and lets the user
 * change them. A choice is checked first: one that the network can read is stored and the network
 * rebuilt, while one that it can't read waits as local state, with its problems in a banner, and
 * the stored binding stays in force. Storing and copying share one busy flag, which together with
 * the model lock holds off further changes. Networks without data roles or without a table get a
 * button in place of the chooser.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { useState } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { describeConstructData } from '../../engine/constructs/constructLabels';
import {
  networkNameOf,
  saveDataTableAndRebuild,
  saveDataTableExcept,
  setConstructTableAndRebuild,
} from '../../engine/constructs/rebuildFromTables';
import { copyConstructDataTable, ensureStoreDataTables } from '../../engine/constructs/sharedDataTables';
import { Banner } from '../../kit/blocks/Banner';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import type { DataSetChoice } from '../../learning/data/ColumnRolesTable';
import { DataSetChooser } from '../../learning/data/DataSetChooser';
import { mapColumnsToRoles } from '../../learning/data/mapColumnsToRoles';
import { openColumnsProblems } from '../../learning/data/tickedRoles';
import { useTypedData } from '../../learning/data/useTypedData';
import { keptCodes } from '../../model/dataTables/columnCodes';
import { constructsReadingTable, dataTableOfConstruct } from '../../model/dataTables/constructTables';
import { listMappingProblems } from '../../model/dataTables/dataChecks';
import { hasDataRoles } from '../../model/dataTables/dataRoles';
import { filterRows } from '../../model/dataTables/dataTables';
import { outcomeProblem } from '../../model/dataTables/outcomeProblem';
import { draftAt } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import { useDraft } from '../../widgets/useDraft';
import { useModelLocked } from '../../widgets/useModelLocked';

const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
  heading: { margin: 0, fontSize: '13px', lineHeight: '18px', fontWeight: 600 },
  column: { display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: '8px' },
});

/** The data that a network learns from, and how it reads them. */
export function LearningDataTab({ construct }: { construct: LearningConstruct }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const table = dataTableOfConstruct(model, construct);
  // This test comes before the one for a missing table, because a kind without data roles is
  // edited in its settings and has no use for the offer to make a data set.
  if (!hasDataRoles(construct.kind))
    return (
      <div className={styles.column}>
        {describeConstructData(construct) || 'This analysis keeps its data in its settings.'}
        <Button size="small" onClick={() => useModelStore.getState().openConstructDialog(construct.id)}>
          Edit the data in the settings
        </Button>
      </div>
    );
  if (!table)
    return (
      <div className={styles.column}>
        {describeConstructData(construct)}
        <Button size="small" appearance="primary" onClick={ensureStoreDataTables}>
          Show the data as a data set
        </Button>
      </div>
    );
  return <BoundData construct={construct} table={table} />;
}

/**
 * Two data sets can be in play: `table`, which the construct is bound to, and the one in
 * `pending`, which is only shown. Nothing is written to the model until a choice passes the check
 * in `change`.
 */
function BoundData({ construct, table }: { construct: LearningConstruct; table: DataTable }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const calculating = useModelLocked();
  const [busy, setBusy] = useState(false);
  /** What the network can't read yet: another data set, other columns, a filter without values. */
  const [pending, setPending] = useState<DataSetChoice>();
  const networkName = networkNameOf(construct.network);
  const others = constructsReadingTable(model, table.id).filter(({ id }) => id !== construct.id);
  // A construct without a binding counts as one with no columns chosen and no filter.
  const { map = {}, rows } = construct.dataTable ?? {};
  // Also true when nothing is pending, as undefined differs from the table's id; its uses
  // therefore depend on `pending` as well.
  const isOther = pending?.table.id !== table.id;
  // Its edits that are not stored yet are a draft of the model's table; a new one is kept when the page is left.
  const pendingTable = model.dataTables?.find(({ id }) => id === pending?.table.id);
  // The problems below are judged on the newest form of the pending table: its draft first, then
  // the model's table, then the copy that came with the choice. A banner can thus vanish once the
  // draft is corrected or discarded.
  const [draft] = useDraft<DataTable>({ table: pending?.table.id });
  useTypedData(pendingTable ? undefined : (draft ?? pending?.table));
  // Edits that were in the way may be discarded by now.
  const unread = pending
    ? readingProblems(construct, { ...pending, table: draft ?? pendingTable ?? pending.table })
    : [];

  // Takes plain functions as well as promises, since a throw from either lands in the catch and
  // becomes a notice. The flag is released in `finally`, so that a failed save does not leave the
  // controls disabled. Callers need not await it.
  const whileBusy = async (work: () => unknown) => {
    setBusy(true);
    try {
      await work();
    } catch (error) {
      useModelStore.getState().showNotice('Data', (error as Error).message);
    } finally {
      setBusy(false);
    }
  };
  const change = (value: DataSetChoice) => {
    if (busy || calculating) return;
    // For a data set already bound or pending, the columns are taken as they come, even when none
    // is left. Without this, clearing the last column would fill them in again. Only a data set
    // new to this tab that arrives with an empty map gets its columns proposed from the present
    // ones.
    const isKnown = value.table.id === table.id || value.table.id === pending?.table.id;
    const hasMap = Object.keys(value.map).length > 0;
    const choice =
      isKnown || hasMap ? value : { ...value, map: mapColumnsToRoles(construct, value.table, map) };
    // An unreadable choice goes no further than local state, so the network keeps its data and
    // results while the user completes it.
    if (readingProblems(construct, choice).length) {
      setPending(choice);
      return;
    }
    // Cleared before the save begins, so that the banner goes and the chooser falls back to the
    // construct's own binding.
    setPending(undefined);
    whileBusy(() => readDataSet(construct, choice));
  };
  return (
    <>
      {others.length > 0 && (
        <div className={styles.row}>
          <span>
            Shared with: <strong>{others.map(({ network }) => networkNameOf(network)).join(', ')}</strong>. An
            edit to the data set changes them too.
          </span>
          <AppTooltip
            content="Give this analysis its own copy of the data set: the same data, but edits to either no longer reach the other."
            relationship="description"
          >
            <Button
              size="small"
              disabled={busy || calculating}
              onClick={() => whileBusy(() => readOwnCopy(construct.id, table.id))}
            >
              Make a separate copy
            </Button>
          </AppTooltip>
        </div>
      )}
      <div className={styles.row}>
        <h2 className={styles.heading}>As this analysis reads it</h2>
        <MutedText>{describeConstructData(construct)}</MutedText>
      </div>
      {pending && unread.length > 0 && (
        <Banner
          intent="warning"
          actions={
            <Button size="small" onClick={() => setPending(undefined)}>
              {isOther ? 'Keep the current data set' : 'Read it as before'}
            </Button>
          }
        >
          {networkName || 'This network'} can’t read “{pending.table.name}” {isOther ? 'yet' : 'like this'}:{' '}
          {unread.join(' ')}{' '}
          {isOther
            ? `Choose its columns below; until then it keeps reading “${table.name}”.`
            : 'Until it can, it keeps reading it as before.'}
        </Banner>
      )}
      <DataSetChooser
        construct={construct}
        value={pending ? { ...pending, table: pendingTable ?? pending.table } : { table, map, rows }}
        onChange={change}
        networkName={networkName || 'Analysis'}
        // Those of the data set that it reads stand above.
        showReaders={!!pending && isOther}
      />
    </>
  );
}

/**
 * The form in which a choice is stored in a construct. `readDataSet` compares it with the former
 * binding as JSON text, so the order of the keys counts: id, map, rows if there is a filter, then
 * what `keptCodes` adds.
 */
function bindingTo({ table, map, rows }: DataSetChoice, before: LearningConstruct['dataTable']) {
  const reads = { id: table.id, map };
  return { ...reads, ...(rows && { rows }), ...keptCodes(reads, before) };
}

/**
 * Tries the choice on a copy of the construct that carries the new binding, so the construct
 * itself stays untouched. An empty list means that the data can be read.
 */
function readingProblems(construct: LearningConstruct, choice: DataSetChoice): string[] {
  const { table, map, rows } = choice;
  const reading = { ...construct, dataTable: bindingTo(choice, construct.dataTable) };
  // Settings ask about new labels, and there the data must be stored already.
  const asked = table.id === construct.dataTable?.id ? outcomeProblem(reading, table, map) : undefined;
  // The outcome's question is dropped by comparing its text. For another data set `asked` is
  // undefined, so nothing is dropped and the question counts as a problem.
  const problems = [
    ...listMappingProblems(reading, table, map).filter((problem) => problem !== asked),
    ...openColumnsProblems(choice),
  ];
  // The filter is tried only once the columns are in order. If it matches 0 of 40 rows, say, the
  // choice is refused; without a filter this step is skipped, even for an empty table.
  if (!problems.length && rows && !filterRows(table, rows).rows.length)
    return ['Its filter leaves no row: choose the values that it reads.'];
  return problems;
}

/** What was typed here and is not saved yet was meant for this network: it goes with the copy. */
function readOwnCopy(constructId: string, tableId: string): void {
  // Model and undo history are noted before the copy is made, as the starting point for joining
  // the copy and the moved draft into one undo step.
  const { model: before, past } = useModelStore.getState();
  const copyId = copyConstructDataTable(constructId);
  // The state is read a second time because the copy exists only in the model after the previous
  // call.
  const { drafts, model, setDraft, squashUndoSince } = useModelStore.getState();
  const edited = draftAt(drafts, { table: tableId }) as DataTable | undefined;
  const copy = model.dataTables?.find(({ id }) => id === copyId);
  // Without unsaved edits the copy is all there is to do, and its own undo step stands.
  if (!edited || !copy) return;
  // The edits move over, but id and name must be those of the copy, or the draft would still
  // present itself as the shared data set.
  setDraft({ table: copy.id }, { ...edited, id: copy.id, name: copy.name });
  setDraft({ table: tableId });
  squashUndoSince(before, past);
}

/** Lets the network read the data, which are stored first when the model does not have them like this. */
async function readDataSet(construct: LearningConstruct, choice: DataSetChoice): Promise<void> {
  const { table } = choice;
  const { dataTables = [] } = useModelStore.getState().model;
  // Compares objects, not ids: a table with an edited cell is a new object under the same id and
  // so counts as not stored. This relies on tables being replaced, not changed in place.
  const isStored = dataTables.includes(table);
  const binding = bindingTo(choice, construct.dataTable);
  // Other cells alone are one step with all that is built from them.
  if (!isStored && JSON.stringify(binding) === JSON.stringify(construct.dataTable)) {
    // Reached when, for example, one cell was corrected while id, columns and filter stayed the
    // same. If a column was changed too, the two steps below run instead.
    await saveDataTableAndRebuild(table, { draft: table });
    return;
  }
  // The table has to be in the model before the construct is bound to it. This construct is named
  // as the exception, because the next call rebuilds it with its new binding.
  if (!isStored) await saveDataTableExcept(table, construct.id);
  await setConstructTableAndRebuild(construct.id, binding);
}
