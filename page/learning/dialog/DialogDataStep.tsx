/*
 * Renders the data part of a learning dialog: one step to choose or type a data set and see a
 * summary of what was read, another to give its columns their roles. Both steps work from the
 * dialog state handed to them and write back through changeDialog and changeForm, so they hold no
 * copy of the data themselves. An unsaved table travels as the draft beside the chosen data set,
 * and chooseData decides whether it outlives a new choice. In the group summary the means come
 * from the engine, while the deviations are worked out here.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { useEffect, useState } from 'react';
import { fitFamilyEntry } from '../../../common/learning/fitFamilies';
import type { ReducedGroup } from '../../../common/routes/learningRouteTypes';
import { countOf } from '../../../common/text/countTexts';
import { importConstructData } from '../../engine/routes/constructRoutes';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { MutedText } from '../../kit/text/MutedText';
import { hasDataRoles } from '../../model/dataTables/dataRoles';
import { useModelStore } from '../../model/store/modelStore';
import { withSeparateCopy } from '../builders/builderData';
import { DataSourceLine, SharedDataSetWarning } from '../builders/DataSourceNotes';
import { ColumnRolesTable, type DataSetChoice } from '../data/ColumnRolesTable';
import { DataSetChooser } from '../data/DataSetChooser';
import { useTypedData } from '../data/useTypedData';
import { type DialogState, dialogConstruct, dialogName } from './dialogData';
import {
  type DialogForm,
  type DialogKind,
  hasRawValues,
  type PriorMember,
  type RawGroup,
  withoutTexts,
} from './dialogForm';
import { dataNote } from './dialogTexts';
import { changeDialog, changeForm, useLearnDialog } from './learnDialog';

const useStyles = makeStyles({
  step: { display: 'flex', flexDirection: 'column', gap: '10px', minWidth: 0 },
  counts: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px 16px' },
  category: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
  count: { width: '64px', minWidth: 0 },
});

/** The priors of lifetimes that tell how long they are. */
const LIFE_PRIORS: PriorMember[] = ['typicalLife', 'mean', 'meanPrior', 'logLifePrior'];

/** Other rows or columns of the same table leave the edits that are not saved yet. */
function chooseData(data: DataSetChoice) {
  // Read from the store at the moment of the call, not from a render, so the comparison is with
  // the data set in place just before this change.
  const before = useLearnDialog.getState();
  // Tables are compared by identity, not by id. A new role map over the same table object keeps
  // the draft; another table object drops it, even one with equal rows.
  const draft = data.table === before.data?.table ? before.draft : undefined;
  changeDialog({ data, draft, userData: true });
}

/** The data that are learned from. */
export function DialogDataStep({ state }: { state: DialogState }) {
  const styles = useStyles();
  const model = useModelStore((store) => store.model);
  const { form, editId, data } = state;
  // Matched by id, so a table counts as stored even when the dialog holds another object for it. A
  // model without tables gives false.
  const isStored = !!model.dataTables?.some(({ id }) => id === data?.table.id);
  // Until a column is chosen there is nothing to sum up.
  const isUnread = state.userData && hasRawValues(form) && !form.groups.length;
  const readBack = useLearnDialog((dialog) => dialog.readBack);
  // What is still unsaved: the draft first, else the user's own table when the model does not hold
  // it yet. A stored table without a draft gives undefined.
  const edited = state.draft ?? (state.userData && !isStored ? data?.table : undefined);
  // The table that was read back is withheld by identity, so it is not filed a second time as the
  // model's draft. As soon as an edit makes another table object, that one is filed.
  useTypedData(edited === readBack ? undefined : edited);
  return (
    <div className={styles.step}>
      {editId && !state.draft?.isOther && (
        <SharedDataSetWarning
          constructId={editId}
          onCopy={() => changeDialog({ draft: undefined, ...withSeparateCopy(editId, state) })}
        />
      )}
      {form.source && (
        <DataSourceLine source={form.source} onClear={() => changeForm({ source: undefined })} />
      )}
      {data && (
        <DataSetChooser
          construct={dialogConstruct(state, model)}
          value={data}
          onChange={chooseData}
          draft={state.draft}
          onDraft={(draft) => {
            // A draft also marks the data as the user's. Its removal is passed on just when there
            // was one, and leaves userData as it is.
            if (draft) changeDialog({ draft, userData: true });
            else if (state.draft) changeDialog({ draft: undefined });
          }}
          networkName={() => dialogName(state, useModelStore.getState().model).inEffect}
          showRoles={false}
          // A data set that was chosen is settled; what is typed here stands open.
          folded={isStored ? null : undefined}
        />
      )}
      {!isUnread && hasRawValues(form) && <GroupSummary groups={form.groups} />}
      {form.kind === 'multinomial' && form.rows.length > 0 && <PriorCounts form={form} />}
      {!isUnread && <MutedText>{dataNote(form, fitFamilyEntry(form.family).label)}</MutedText>}
      {form.kind === 'lifetime' && (
        <div>
          <Button size="small" onClick={() => changeForm((now) => withoutTexts(now, LIFE_PRIORS))}>
            Centre the priors on the data
          </Button>
        </div>
      )}
    </div>
  );
}

/** A column of numbers makes thousands of groups. */
const GROUPS_SHOWN = 100;

/**
 * Shows size, mean and standard deviation for the first groups; the rest are summed up in one last
 * row. The counts are there at once, the means follow when the engine has answered.
 */
function GroupSummary({ groups }: { groups: RawGroup[] }) {
  const table = useTableStyles();
  // The answer is kept together with the groups it was made from, so that it can be told apart
  // from an answer for the groups now on show.
  const [reduced, setReduced] = useState<{ of: RawGroup[]; groups: ReducedGroup[] }>();
  useEffect(() => {
    if (!groups.length) return;
    const stop = new AbortController();
    // A failed request is swallowed: the table stays and the mean column goes on showing “…”. An
    // answer without normal is kept as an empty list, which looks the same.
    importConstructData({ groups, reduce: 'normal' }, { signal: stop.signal }).then(
      ({ normal }) => !stop.signal.aborted && setReduced({ of: groups, groups: normal ?? [] }),
      () => undefined,
    );
    // Runs when the groups change or the summary goes away. The request is dropped, and the
    // aborted flag keeps an answer that still gets through from being set.
    return () => stop.abort();
  }, [groups]);
  if (!groups.length) return <MutedText>No groups yet — paste or upload raw observations above.</MutedText>;
  // Means of earlier groups never stand beside new rows. Rows pick their mean by index, so the
  // engine's list has to be in the order of the groups.
  const means = reduced?.of === groups ? reduced.groups : [];
  return (
    <div className={table.frame} style={{ alignSelf: 'flex-start', maxHeight: 240 }}>
      <table className={table.table}>
        <thead>
          <tr>
            <th>group</th>
            <th align="right">n obs</th>
            <th align="right">mean</th>
            <th align="right">sd</th>
          </tr>
        </thead>
        <tbody>
          {groups.slice(0, GROUPS_SHOWN).map(({ group, values }, i) => (
            <tr key={group}>
              <td>{group}</td>
              <td align="right">{values.length}</td>
              <td align="right">{means[i]?.estimate?.toFixed(2) ?? '…'}</td>
              <td align="right">{values.length > 1 ? deviationOf(values).toFixed(2) : '—'}</td>
            </tr>
          ))}
          {groups.length > GROUPS_SHOWN && (
            <tr>
              <td colSpan={4}>… {countOf(groups.length - GROUPS_SHOWN, 'more group')}</td>
            </tr>
          )}
        </tbody>
      </table>
    </div>
  );
}

function deviationOf(values: number[]) {
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length;
  // The sample deviation, divided by n − 1: for 2, 4 and 6 the mean is 4, the squares sum to 8,
  // and √(8 / 2) = 2. A single value would give 0 / 0, so the caller shows a dash for it.
  return Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / (values.length - 1));
}

function PriorCounts({ form }: { form: DialogForm }) {
  const styles = useStyles();
  // Works on the form as it is when the change is applied and copies the rows, leaving the old
  // array untouched. The count is kept as typed text and is not checked here.
  const setCount = (row: number, a: string) =>
    changeForm((now) => ({ ...now, rows: now.rows.with(row, { ...now.rows[row], a }) }));
  return (
    <div className={styles.counts}>
      <span title="The Dirichlet prior's count for each category (1 each is uniform).">Prior count</span>
      {form.rows.map(({ group, a }, i) => {
        const name = group.trim() || '(unnamed)';
        return (
          <span key={i} className={styles.category}>
            {name}
            <NumberTextInput
              className={styles.count}
              aria-label={`Prior count for ${name}`}
              value={a}
              onText={(text) => setCount(i, text)}
            />
          </span>
        );
      })}
    </div>
  );
}

/** Whether the data have columns to choose, beside the values by group. */
export function hasColumnRoles({ form, data }: DialogState): boolean {
  return !!data && hasDataRoles(form.kind);
}

/** What is taken for granted where no column tells what became of the units. */
const NO_STATUS: Partial<Record<DialogKind, string>> = {
  lifetime: 'No column says which units still work, so all count as failed.',
  reliabilityGrowth:
    'No column tells the end of the test: every row counts as a failure, the last one as the end.',
};

/** Which column is what to the analysis. */
export function DialogRolesStep({ state }: { state: DialogState }) {
  const styles = useStyles();
  const model = useModelStore((store) => store.model);
  // This step cannot be drawn without data; hasColumnRoles tests for them and can decide whether
  // the step is offered.
  const data = state.data!;
  // The draft is what the user sees, but onChange passes on data with its own table. chooseData
  // therefore finds the table unchanged, and a new role map does not throw away the unsaved edits.
  const table = state.draft ?? data.table;
  const construct = dialogConstruct(state, model);
  const isCodedFromOne = state.form.kind === 'lifetime' && construct.dataTable?.codes?.status === '1/2';
  return (
    <div className={styles.step}>
      <ColumnRolesTable
        construct={construct}
        value={{ ...data, table }}
        onChange={({ map, open }) => chooseData({ ...data, map, open })}
      />
      {!data.map.status && NO_STATUS[state.form.kind] && <MutedText>{NO_STATUS[state.form.kind]}</MutedText>}
      {isCodedFromOne && (
        <MutedText>
          The status column holds 1 and 2: read as 2 = failed (died), 1 = still working (censored).
        </MutedText>
      )}
    </div>
  );
}
