import type { DataTable, Network } from '../../../common/document/documentTypes';
import type {
  ConstructDataBinding,
  LearningConstruct,
  LearningSpec,
  SeriesSpec,
} from '../../../common/document/learningTypes';
import { withDefaultPriors, withTypedPriors } from '../../../common/learning/defaultPriors';
import { withLabelIds } from '../../../common/learning/labelIds';
import { engineConstructKind } from '../../../common/learning/learningKinds';
import { digestText } from '../../model/basis/digests';
import { specDigestOf } from '../../model/basis/networkDigest';
import {
  constructsReadingTable,
  dataTableOfConstruct,
  injectDataTable,
} from '../../model/dataTables/constructTables';
import { listMappingProblems, unreadableCellProblem } from '../../model/dataTables/dataChecks';
import { hasDataRoles } from '../../model/dataTables/dataRoles';
import { withTable } from '../../model/dataTables/withTable';
import { isSpecFromTable, isUnread, withSpecFrom } from '../../model/document/constructSpecs';
import { networkById } from '../../model/document/modelLookUps';
import { pageTurn, pausesEvery } from '../../model/document/pageTurns';
import type { ChangedReader } from '../../model/modelEdits/dataTableEdits';
import { calculationEnded, refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { draftAt } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import { buildConstructSubgraph } from '../routes/constructRoutes';
import { type FollowedData, networksBuilt, toldOf } from './networksBuilt';
import { specWithPredictionInputs } from './predictionInputs';
import { typedFutureOf, withTypedFuture } from './typedFuture';

/*
 * A learned network is built from the rows of a data table. When those change, the model takes them at once, with what the
 * networks have to be built from.
 */

const store = useModelStore.getState;

const MODEL_CHANGED = 'The model changed meanwhile, so nothing was applied.';

/** A construct of the model, and the table that it is to learn from. */
interface Reader {
  construct: LearningConstruct;
  nodes: Network['nodes'] | undefined;
  table: DataTable;
  binding: ConstructDataBinding;
}

function readerOf(construct: LearningConstruct, table: DataTable, binding: ConstructDataBinding): Reader {
  return { construct, nodes: networkById(store().model, construct.network)?.nodes, table, binding };
}

function isSameReader(a: Reader | undefined, b: Reader | undefined) {
  return a?.construct === b?.construct && a?.nodes === b?.nodes && a?.table === b?.table;
}

/** What the construct has to be built from; else why it can't learn from the table, as its form would say. */
type Reading = { next: LearningSpec } | { problem: string };

function readingOf({ construct: stored, table, binding }: Reader): Reading {
  const { map = {}, rows } = binding;
  const construct = withSpecFrom({ ...stored, dataTable: binding }, table);
  const problems = listMappingProblems(construct, table, map);
  const problem = problems.length ? problems.join(' ') : unreadableCellProblem(construct, table, map, rows);
  if (problem !== undefined) return { problem };
  const { model } = store();
  const { kind } = construct;
  const spec = specWithPredictionInputs(model, construct);
  // Priors that nobody typed are made for the new data.
  const read = withDefaultPriors(
    kind,
    injectDataTable(construct, withTypedPriors(kind, spec), table, map, rows),
  );
  const before = dataTableOfConstruct(model, stored);
  const typed =
    before && typedFutureOf(construct, spec, isUnread(before) ? table : before, stored.dataTable!);
  // Of what a linked file said before it was read, only the steps ahead that the network was built from are known.
  if (typed && isUnread(before)) typed.before = { ...construct.spec, future: stored.spec.future };
  const next = typed ? withTypedFuture(read as SeriesSpec, typed) : read;
  return { next: withLabelIds(kind, next, stored.spec) };
}

/**
 * Builds the construct's network again from its data table; false when it has none. With `binding` it is built
 * from that table and bound to it only when this succeeds.
 */
export async function rebuildConstructFromTable(
  constructId: string,
  binding?: ConstructDataBinding,
): Promise<boolean> {
  const { opening } = store();
  const readerNow = () => {
    const { model } = store();
    const construct = model.constructs?.find(({ id }) => id === constructId);
    const dataTable = binding ?? construct?.dataTable;
    const table = dataTableOfConstruct(model, { dataTable });
    return construct && dataTable && table && readerOf(construct, table, dataTable);
  };
  for (let reader = readerNow(); reader; reader = readerNow()) {
    const { kind, network } = reader.construct;
    const reading = readingOf(reader);
    if ('problem' in reading)
      throw new Error(
        `${networkNameOf(network)} was not rebuilt from “${reader.table.name}”: ${reading.problem}`,
      );
    const { next: spec } = reading;
    const subgraph = await buildConstructSubgraph({ construct: engineConstructKind(kind), spec });
    specDigestOf({ kind, spec });
    await pageTurn();
    await calculationEnded();
    if (store().opening !== opening) throw new Error(MODEL_CHANGED);
    // What was edited while the engine worked is built too, not written over.
    if (isSameReader(reader, readerNow()))
      return !!store().updateConstruct(constructId, subgraph, spec, binding);
  }
  return false;
}

/** The network's name in the open model, else its id. */
export function networkNameOf(networkId: string | undefined): string {
  return networkById(store().model, networkId)?.name || networkId || '';
}

/** Data of so many rows take a moment, in which the page goes on; less comes into the model before the next key. */
const MANY_ROWS = 5000;
const READING_MS = 8;

/**
 * Works out what the table's readers have to be built from, and lets `put` bring it into the model at the same moment.
 * Answers those that can't learn from it; false when the model did not take it.
 */
export async function storeWithReaders(
  table: DataTable,
  put: (readers: ChangedReader[], refused: FollowedData[]) => boolean,
  exceptId?: string,
): Promise<FollowedData[] | false> {
  const { opening } = store();
  const pause = pausesEvery(table.rows.length < MANY_ROWS ? Number.POSITIVE_INFINITY : READING_MS);
  const read = new Map<string, { reader: Reader } & Reading>();
  for (;;) {
    const readers = readersOf(table).filter(({ construct }) => construct.id !== exceptId);
    const open = readers.find((reader) => !isSameReader(read.get(reader.construct.id)?.reader, reader));
    if (!open) {
      const all = readers.map(({ construct }) => read.get(construct.id)!);
      const refused = all.flatMap(({ reader: { construct }, ...reading }) =>
        'problem' in reading ? { network: networkNameOf(construct.network), table, ...reading } : [],
      );
      const changed = all.flatMap((each) => ('next' in each ? changedReader(each.reader, each.next) : []));
      return put(changed, refused) && refused;
    }
    const { id, kind } = open.construct;
    const reading = readingOf(open);
    read.set(id, { reader: open, ...reading });
    await pause();
    if ('next' in reading) specDigestOf({ kind, spec: reading.next });
    await pause();
    if (store().opening !== opening) throw new Error(MODEL_CHANGED);
  }
}

/** The constructs as the model has them, with the names that the table's columns have now. */
function readersOf(table: DataTable): Reader[] {
  const { model } = store();
  return constructsReadingTable(withTable(model, table), table.id).map(({ id, dataTable }) =>
    readerOf(model.constructs!.find((construct) => construct.id === id)!, table, dataTable!),
  );
}

function changedReader({ construct, table }: Reader, next: LearningSpec): ChangedReader {
  const { next: _, ...built } = withSpecFrom(construct, table);
  const { id, kind, spec } = built;
  // The figures of what learns from a linked file rest on all that it holds.
  if (!table.link && learnsTheSame(construct, next)) return { id, spec: next };
  // What was set on a forecast's steps before is told from what is set while the engine builds.
  return { id, next, spec: kind === 'timeSeries' ? specWithPredictionInputs(store().model, built) : spec };
}

/** What a network does not learn from changes neither its nodes nor its figures. */
function learnsTheSame(construct: LearningConstruct, next: LearningSpec): boolean {
  const { kind, spec } = construct;
  // The data that it was built from are not known any more, or never were.
  if (isSpecFromTable(construct) || !hasDataRoles(kind)) return false;
  const [before, now] = [spec, next].map((each) => digestText(specDigestOf({ kind, spec: each })));
  return before === now;
}

/**
 * Stores the table, and nobody waits for the engine. `draft` is the edited copy that is stored with it. `built` ends when
 * the networks follow, with the names of those that do. Nothing when the table was refused.
 */
export async function storeDataTable(
  table: DataTable,
  { exceptId, draft }: { exceptId?: string; draft?: DataTable } = {},
): Promise<{ built: Promise<string[]> } | undefined> {
  if (refusedWhileCalculating()) return undefined;
  const put = (readers: ChangedReader[]) => {
    // Taken back while large data were read.
    if (draft && !draftAt(store().drafts, { table: table.id })) return false;
    // Its name is changed by itself, perhaps meanwhile.
    const { name } = store().model.dataTables?.find(({ id }) => id === table.id) ?? table;
    return store().putDataTable(name === table.name ? table : { ...table, name }, { readers, draft });
  };
  const refused = await storeWithReaders(table, put, exceptId);
  if (!refused) return undefined;
  const isOwn = (each: FollowedData) => each.table?.id === table.id;
  return { built: networksBuilt(refused).then((all) => toldOf(all.filter(isOwn)).changed) };
}

/** Stores the table, and answers the names of the networks that were built again from it. */
export async function saveDataTableAndRebuild(
  table: DataTable,
  options?: { exceptId?: string; draft?: DataTable },
): Promise<string[]> {
  const stored = await storeDataTable(table, options);
  return stored ? stored.built : [];
}

/** The same without one construct, whose network has the data already. */
export function saveDataTableExcept(table: DataTable, exceptId: string): Promise<string[]> {
  return saveDataTableAndRebuild(table, { exceptId });
}

/** Lets the construct read another table. When it cannot be built from that one, it keeps the old. */
export async function setConstructTableAndRebuild(
  constructId: string,
  binding: ConstructDataBinding,
): Promise<void> {
  if (refusedWhileCalculating()) return;
  await rebuildConstructFromTable(constructId, binding);
}
