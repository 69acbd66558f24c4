import type { Analysis } from '../../../common/document/analysisTypes';
import type { DataTable, GivenLaw, Model } from '../../../common/document/documentTypes';
import type {
  ConstructDataBinding,
  ConstructSubgraph,
  LearningConstruct,
  LearningSpec,
} from '../../../common/document/learningTypes';
import { isSameData } from '../basis/digests';
import { dataTableOfConstruct } from '../dataTables/constructTables';
import { uniqueTableName } from '../dataTables/dataTables';
import { tablesToAnalyse } from '../dataTables/dataToAnalyse';
import { readRows } from '../dataTables/readRows';
import { tableReaders, withTableNamed } from '../dataTables/tableReaders';
import { withTable } from '../dataTables/withTable';
import { deriveConstructSpecs } from '../document/constructSpecs';
import { withNetwork } from '../document/modelLookUps';
import { withNewTimeColumn } from '../document/timeTable';
import { withOutdatedLaws, withRenewedLaws } from '../learning/givenLaws';
import { constructOfNetwork } from '../networks/constructLookups';
import type { Change } from '../store/modificationLog';
import type { StoreTools } from '../store/storeActions';
import { keepSelectionOnNewModel } from '../store/storeModelHelpers';
import { tellOfGone } from './goneWithRebuild';
import { rebuiltModel } from './rebuiltModel';

/**
 * What a construct has to be built from, now that its data have changed; its `spec` says what it stands on. Without `next`
 * it learns the same as before.
 */
export type ChangedReader = Pick<LearningConstruct, 'id' | 'spec' | 'next'>;

export interface DataTableActions {
  /** What the construct reads, with its row filter; without a binding it keeps the data it was built from. */
  setConstructDataTable(constructId: string, binding?: ConstructDataBinding | null): void;
  /**
   * Takes the place of the table with the same id, else is added. With its rows it brings what its readers have to be
   * built from, which the engine does afterwards. `draft` is the edited copy that is stored with it; what was typed
   * after it stays one. False when it was refused.
   */
  putDataTable(table: DataTable, changed?: { readers: ChangedReader[]; draft?: DataTable }): boolean;
  /** For an analysis of the data set: its edits are saved when nothing else reads it. */
  saveUnreadEdits(tableId: string): void;
  /**
   * Takes over what a linked file holds. To read it is no edit, and Undo does not bring back the file's old content;
   * with `isNew` the model was made of another one.
   */
  putLinkedData(table: DataTable, options: { isNew: boolean; readers?: ChangedReader[] }): boolean;
  /**
   * Puts in what the engine made of a construct's changed data; without an answer the network stays as it was. Nobody
   * did it, so it is no step. False when it was refused, or the data are others by now.
   */
  networkBuilt(next: LearningSpec, built?: { subgraph: ConstructSubgraph; spec: LearningSpec }): boolean;
  /** The same for the laws of a network that was started as a ready series. */
  lawsRenewed(networkId: string, laws: GivenLaw[]): boolean;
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
    putDataTable(table, changed) {
      const { model } = get();
      const { readers = [], draft } = changed ?? {};
      const timed = draft ? withNewTimeColumn(model, table) : model;
      const stored = withTable(timed, table);
      const update = {
        model: changed ? withReaders(stored, model, table, readers) : stored,
        why: whyOf(table),
        storedDraft: draft && { place: { table: table.id }, value: draft },
      };
      // Generated networks read it too, and are built from it like the others.
      return readers.length || draft ? generatedUpdate(update) : mergingUpdate(TABLES_STEP, update);
    },
    saveUnreadEdits(tableId) {
      const table = tablesToAnalyse(get()).find(({ id }) => id === tableId);
      if (table && !get().model.dataTables!.includes(table))
        get().putDataTable(table, { readers: [], draft: table });
    },
    putLinkedData(table, { isNew, readers }) {
      const { model, dirty } = get();
      const read = deriveConstructSpecs(withTable(model, table), new Set([table.id]));
      return silentUpdate(
        {
          model: readers ? withReaders(read, model, table, readers) : read,
          ...(isNew ? { why: whyOf(table) } : { sameFigures: true }),
        },
        { dirty: dirty || isNew },
      );
    },
    networkBuilt(next, built) {
      const state = get();
      const waiting = state.model.constructs?.find((construct) => construct.next === next);
      if (!waiting) return false;
      const { id, dataTable } = waiting;
      const rebuilt = built && rebuiltModel(state, id, built.subgraph, built.spec, dataTable);
      const { constructs, ...model } = rebuilt ?? state.model;
      const update = keepSelectionOnNewModel(state, {
        ...model,
        constructs: constructs!.map((construct) => {
          const { next: _, ...own } = construct;
          return construct.id === id ? own : construct;
        }),
      });
      if (!silentUpdate(update, { dirty: 'asBefore' })) return false;
      tellOfGone(state.model, update.model);
      return true;
    },
    lawsRenewed(networkId, laws) {
      const model = withNetwork(get().model, networkId, (network) => withRenewedLaws(network, laws));
      return silentUpdate({ model }, { dirty: 'asBefore' });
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

function withReaders(
  model: Model,
  before: Model,
  table: DataTable,
  readers: readonly ChangedReader[],
): Model {
  const marked = withOutdatedLaws(model, table);
  if (!readers.length) return marked;
  const constructs = marked.constructs?.map((construct) => {
    const reader = readers.find(({ id }) => id === construct.id);
    if (!reader) return construct;
    const { next: _, ...own } = construct;
    return { ...own, ...reader };
  });
  const after = { ...marked, constructs };
  const analyses = marked.analyses?.map((analysis) => {
    const { networkId } = analysis.scope;
    const { id } = constructOfNetwork(after, networkId) ?? {};
    if (analysis.kind !== 'dataFit' || !readers.some((reader) => reader.id === id)) return analysis;
    const [was, is] = [before, after].map((each) => shownBeside(each, networkId));
    return isSameData(was, is) ? analysis : outdated(analysis);
  });
  return { ...after, ...(analyses && { analyses }) };
}

/** What the plots of a network's data show beside what it learns from: columns that it leaves out, and the rows' places. */
function shownBeside(model: Model, networkId: string) {
  const construct = constructOfNetwork(model, networkId);
  const table = dataTableOfConstruct(model, construct);
  if (!construct || !table) return undefined;
  const { spec, next = spec, dataTable } = construct;
  const { positions } = readRows(construct, next, table, dataTable!.map ?? {}, dataTable!.rows);
  return [next.leftOut, positions];
}

/** Its network's own figures may be the same. */
function outdated(analysis: Analysis): Analysis {
  const { provenance } = analysis;
  const { bases = {}, ...read } = provenance?.read ?? {};
  if (!provenance) return analysis;
  const none = Object.keys(bases).map((key) => [key, { [analysis.scope.networkId]: '' }]);
  const { before: _, ...now } = read;
  return { ...analysis, provenance: { ...provenance, read: { ...now, bases: Object.fromEntries(none) } } };
}
