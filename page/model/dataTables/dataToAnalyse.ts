import type { DataTable, Model } from '../../../common/document/documentTypes';
import { draftAt } from '../store/drafts';
import type { StoreState } from '../store/storeState';
import { tableReaders } from './tableReaders';

/** Of a table with made-up rows that an analysis learned from; whoever edits them makes them his own. */
export const EXAMPLE_ORIGIN: NonNullable<DataTable['origin']> = { kind: 'dialog', from: 'example' };

export function isExampleTable({ origin }: DataTable): boolean {
  return origin?.kind === EXAMPLE_ORIGIN.kind && origin.from === EXAMPLE_ORIGIN.from;
}

/** The data set that a new analysis begins with: the one that it is started from, else the user's own. */
export function dataToAnalyse({
  dataSeed,
  seedForAnalysis,
  ...state
}: Pick<StoreState, 'model' | 'drafts' | 'dataSeed' | 'seedForAnalysis'>): DataTable | undefined {
  const dataTables = tablesToAnalyse(state);
  const seed = seedForAnalysis && dataTables.find(({ id }) => id === dataSeed);
  return seed || ownData({ ...state.model, dataTables });
}

/** The data sets; those that nothing reads yet with their unsaved edits, as whoever analyses them means what he sees. */
export function tablesToAnalyse({ model, drafts }: Pick<StoreState, 'model' | 'drafts'>): DataTable[] {
  return (model.dataTables ?? []).map((table) => {
    const edited = draftAt(drafts, { table: table.id }) as DataTable | undefined;
    return edited && !tableReaders(model, table.id).length ? edited : table;
  });
}

/** What the user brought last and nothing reads yet; else what he analysed last. */
function ownData(model: Model): DataTable | undefined {
  const own = (model.dataTables ?? []).filter(
    (table) => !isExampleTable(table) && table.rows.some((row) => row.some((cell) => cell?.trim())),
  );
  const analysed = (model.constructs ?? []).flatMap(({ dataTable }) => dataTable?.id ?? []);
  const latest = analysed.findLast((id) => own.some((table) => table.id === id));
  return own.findLast(({ id }) => !tableReaders(model, id).length) ?? own.find(({ id }) => id === latest);
}
