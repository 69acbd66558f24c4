/*
 * Shows that a data set has copies and lets the user merge them into one. The warning bar and the
 * short mark for lists both get their copies from useCopies, which hands the store's model and
 * drafts to the comparison, and both draw nothing when there are none. Merging is offered in the
 * bar alone; the caller then learns which id is left, as that need not be the table on show.
 */
import { Button } from '@fluentui/react-components';
import type { DataTable } from '../../../common/document/documentTypes';
import { mergeDuplicateTables, tablesWithSameData } from '../../engine/constructs/sharedDataTables';
import { Banner } from '../../kit/blocks/Banner';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useModelStore } from '../../model/store/modelStore';

interface SameDataBarProps {
  table: DataTable;
  /** Told of the one that is left. */
  onMerged(tableId: string): void;
}

/** Offers to make one data set of several that hold the same. */
export function SameDataBar({ table, onMerged }: SameDataBarProps) {
  const { model, copies } = useCopies(table);
  if (!copies.length) return null;
  // Filtering the model's own list keeps its order, so the first of the group stays, not the one
  // on show: with tables A, B, C, where C is shown and A is its copy, this gives A, C and keeps A.
  // The table is matched by identity.
  const all = model.dataTables!.filter((each) => each === table || copies.includes(each));
  const [kept, ...others] = all;
  const merge = () => {
    mergeDuplicateTables(
      kept.id,
      others.map(({ id }) => id),
    );
    onMerged(kept.id);
  };
  return (
    <Banner
      intent="warning"
      actions={
        <AppTooltip
          content={`Every analysis reading one of these ${all.length} copies reads “${kept.name}” instead, and the copies go: one shared data set, edited once for all of them. Nothing is recalculated - the data are the same.`}
          relationship="description"
        >
          <Button size="small" onClick={merge}>
            Share one data set
          </Button>
        </AppTooltip>
      }
    >
      This data set holds exactly the same data as {namesOf(copies)}, as a separate copy: an edit here does
      not reach {copies.length > 1 ? 'them' : 'it'}.
    </Banner>
  );
}

/** "Same data as “Pumps”", for a line in a list. */
export function SameDataMark({ table }: { table: DataTable }) {
  const { copies } = useCopies(table);
  if (!copies.length) return null;
  return (
    <AppTooltip
      content={`Holds exactly the same data as ${namesOf(copies)} - a separate copy: an edit to one does not reach the other.`}
      relationship="description"
    >
      <span>Same data as {copies.length > 1 ? `${copies.length} others` : namesOf(copies)}</span>
    </AppTooltip>
  );
}

function useCopies(table: DataTable) {
  // Two selectors that each return a stored value; a single one building { model, drafts } would
  // give a new object at each call.
  const model = useModelStore((state) => state.model);
  const drafts = useModelStore((state) => state.drafts);
  return { model, copies: tablesWithSameData({ model, drafts }, table) };
}

function namesOf(tables: DataTable[]) {
  return tables.map(({ name }) => `“${name}”`).join(', ');
}
