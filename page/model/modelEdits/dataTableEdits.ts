import type { DataTable, Model } from '../../../common/document/documentTypes';
import type {
  ConstructDataBinding,
  ConstructSubgraph,
  LearningSpec,
} from '../../../common/document/learningTypes';
import { uniqueTableName } from '../dataTables/dataTables';
import { tableReaders, withTableNamed } from '../dataTables/tableReaders';
import { withTable } from '../dataTables/withTable';
import { deriveConstructSpecs } from '../document/constructSpecs';
import { withNewTimeColumn } from '../document/timeTable';
import { type RenewedLaws, withRenewedLaws } from '../learning/givenLaws';
import type { Change } from '../store/modificationLog';
import type { StoreTools } from '../store/storeActions';
import type { StoreState } from '../store/storeState';
import { rebuiltModel } from './learningConstructEdits';

/** What the engine made of a construct's new data. */
export interface BuiltAgain {
  constructId: string;
  subgraph: ConstructSubgraph;
  spec: LearningSpec;
}

export interface DataTableActions {
  /** What the construct reads, with its row filter; without a binding it keeps the data it was built from. */
  setConstructDataTable(constructId: string, binding?: ConstructDataBinding | null): void;
  /**
   * Takes the place of the table with the same id, else is added. The networks that were built again from it come with
   * it, so that Undo never parts them. `draft` is the edited copy that is stored with it; what was typed after it stays
   * one. False when it was refused.
   */
  putDataTable(table: DataTable, networks?: (BuiltAgain | RenewedLaws)[], draft?: DataTable): boolean;
  /**
   * Takes over what a linked file holds. To read it is no edit, and Undo does not bring back the file's old content;
   * with `isNew` the model was made of another one.
   */
  putLinkedData(
    table: DataTable,
    options: { isNew: boolean; networks?: (BuiltAgain | RenewedLaws)[] },
  ): boolean;
  /** The expressions that name the table follow. */
  renameDataTable(tableId: string, name: string): void;
  /** Answers why the table stays, or null. */
  removeDataTable(tableId: string): string | null;
  /** Answers the names of the removed tables. */
  removeUnusedDataTables(): string[];
}

/** One press of a button may add a table, let constructs read it and remove others: that is one undo step. */
const TABLES_STEP = 'data tables';

export function dataTableActions(tools: StoreTools): DataTableActions {
  const { get, guardedUpdate, mergingUpdate, generatedUpdate, silentUpdate } = tools;
  return {
    setConstructDataTable(constructId, binding) {
      const { model } = get();
      if (!model.constructs?.some(({ id }) => id === constructId)) return;
      const constructs = model.constructs.map((construct) => {
        if (construct.id !== constructId) return construct;
        const { dataTable, ...rest } = construct;
        return binding ? { ...rest, dataTable: binding } : rest;
      });
      mergingUpdate(TABLES_STEP, { model: { ...model, constructs } });
    },
    putDataTable(table, networks = [], draft) {
      const state = get();
      const timed = draft ? withNewTimeColumn(state.model, table) : state.model;
      const update = {
        ...withNetworks(state, withTable(timed, table), networks),
        why: whyOf(table),
        storedDraft: draft,
      };
      // Generated networks read it too, and are built from it like the others.
      return networks.length || draft ? generatedUpdate(update) : mergingUpdate(TABLES_STEP, update);
    },
    putLinkedData(table, { isNew, networks = [] }) {
      const state = get();
      const read = deriveConstructSpecs(withTable(state.model, table), new Set([table.id]));
      return silentUpdate(
        {
          ...withNetworks(state, read, networks),
          ...(isNew ? { why: whyOf(table) } : { sameFigures: true }),
        },
        { dirty: state.dirty || isNew },
      );
    },
    renameDataTable(tableId, name) {
      const { model } = get();
      const table = model.dataTables?.find(({ id }) => id === tableId);
      if (!table || !name.trim() || name.trim() === table.name) return;
      // Expressions know a table by its name alone.
      const others = model.dataTables!.filter((each) => each !== table);
      const renamed = { ...table, name: uniqueTableName({ dataTables: others }, name.trim()) };
      const networks = withTableNamed(model.networks, table.name, renamed.name);
      generatedUpdate({ model: { ...withTable(model, renamed), networks }, sameFigures: true });
    },
    removeDataTable(tableId) {
      const { model } = get();
      const table = model.dataTables?.find(({ id }) => id === tableId);
      if (!table) return null;
      const readers = tableReaders(model, tableId);
      if (readers.length)
        return `“${table.name}” is read by ${readers.join(', ')}. Point ${readers.length > 1 ? 'them' : 'it'} at another data set first.`;
      const dataTables = model.dataTables!.filter((each) => each !== table);
      return mergingUpdate(TABLES_STEP, { model: { ...model, dataTables } })
        ? null
        : 'A calculation is running. Wait for it to end, or cancel it, then try again.';
    },
    removeUnusedDataTables() {
      const { model } = get();
      const unused = (model.dataTables ?? []).filter(({ id }) => !tableReaders(model, id).length);
      if (!unused.length) return [];
      const dataTables = model.dataTables!.filter((table) => !unused.includes(table));
      return guardedUpdate({ model: { ...model, dataTables } }) ? unused.map(({ name }) => name) : [];
    },
  };
}

function whyOf({ name }: DataTable): Change[] {
  return [[null, `Data changed: ${name}`]];
}

function withNetworks(
  state: StoreState,
  before: Model,
  networks: (BuiltAgain | RenewedLaws)[],
): Partial<StoreState> {
  const again = networks.flatMap((each) => ('subgraph' in each ? each : []));
  const model = withRenewedLaws(
    before,
    networks.flatMap((each) => ('laws' in each ? each : [])),
  );
  if (!again.length) return { model };
  const rebuilt = again.reduce((built, { constructId, subgraph, spec }) => {
    const binding = built.constructs?.find(({ id }) => id === constructId)?.dataTable;
    return rebuiltModel({ ...state, model: built }, constructId, subgraph, spec, binding) ?? built;
  }, model);
  return { model: rebuilt, selectedNodeId: null, selectedNodeIds: [] };
}
