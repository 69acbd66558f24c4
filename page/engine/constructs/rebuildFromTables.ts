import type { DataTable } from '../../../common/document/documentTypes';
import type { ConstructDataBinding, LearningConstruct } from '../../../common/document/learningTypes';
import { engineConstructKind } from '../../../common/learning/learningKinds';
import {
  constructsReadingTable,
  dataTableOfConstruct,
  injectDataTable,
} from '../../model/dataTables/constructTables';
import { listMappingProblems, unknownStatusProblem } from '../../model/dataTables/dataChecks';
import { calculationEnded, refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { networkById } from '../../model/store/storeModelHelpers';
import { buildConstructSubgraph } from '../routes/constructRoutes';
import { specWithPredictionInputs } from './predictionInputs';

/*
 * A learned network is built from the rows of a data table. When those change, the engine builds it again.
 */

/** The names of the networks that were built again, and what kept the others from it. */
export interface RebuiltReaders {
  changed: string[];
  failed: string[];
}

const store = useModelStore.getState;

const MODEL_CHANGED = 'The model changed meanwhile, so nothing was applied.';

/**
 * Builds the construct's network again from its data table; false when it has none. With `binding` it is built
 * from that table and bound to it only when this succeeds.
 */
export async function rebuildConstructFromTable(
  constructId: string,
  binding?: ConstructDataBinding,
): Promise<boolean> {
  const modelId = store().model.id;
  for (;;) {
    const sent = whatToBuild(constructId, binding);
    if (!sent) return false;
    const { construct, spec } = sent;
    const subgraph = await buildConstructSubgraph({ construct: engineConstructKind(construct.kind), spec });
    await calculationEnded();
    if (store().model.id !== modelId) throw new Error(MODEL_CHANGED);
    // What was edited while the engine worked is built too, not written over.
    if (!isStillSo(sent)) continue;
    return !!store().updateConstruct(constructId, subgraph, spec, binding);
  }
}

function whatToBuild(constructId: string, newBinding?: ConstructDataBinding) {
  const { model } = store();
  const stored = constructOf(constructId);
  const construct = stored && newBinding ? { ...stored, dataTable: newBinding } : stored;
  const table = dataTableOfConstruct(model, construct);
  if (!stored || !construct?.dataTable || !table) return undefined;
  const { map = {}, rows } = construct.dataTable;
  const problems = listMappingProblems(construct, table, map);
  const unknownStatus = problems.length ? undefined : unknownStatusProblem(construct, table, map, rows);
  if (unknownStatus) problems.push(unknownStatus);
  if (problems.length)
    throw new Error(
      `${networkNameOf(construct.network)} was not rebuilt from “${table.name}”: ${problems.join(' ')}`,
    );
  const nodes = networkById(model, construct.network)?.nodes;
  const spec = injectDataTable(construct, specWithPredictionInputs(model, construct), table, map, rows);
  return { stored, construct, table, nodes, spec };
}

function isStillSo({ stored, table, nodes }: NonNullable<ReturnType<typeof whatToBuild>>) {
  const { model } = store();
  return (
    constructOf(stored.id) === stored &&
    !!model.dataTables?.includes(table) &&
    networkById(model, stored.network)?.nodes === nodes
  );
}

function constructOf(constructId: string): LearningConstruct | undefined {
  return store().model.constructs?.find(({ id }) => id === constructId);
}

/** The network's name in the open model, else its id. */
export function networkNameOf(networkId: string | undefined): string {
  return networkById(store().model, networkId)?.name || networkId || '';
}

/** Builds the networks that read the table again, one after the other. A failure does not stop the rest. */
export async function rebuildTableReaders(tableId: string, exceptId?: string): Promise<RebuiltReaders> {
  const { model } = store();
  const readers = constructsReadingTable(model, tableId).filter(({ id }) => id !== exceptId);
  const rebuilt: RebuiltReaders = { changed: [], failed: [] };
  for (const { id, network } of readers) {
    const name = networkNameOf(network);
    try {
      if (await rebuildConstructFromTable(id)) rebuilt.changed.push(name);
    } catch (error) {
      const { message } = error as Error;
      rebuilt.failed.push(message.startsWith(name) ? message : `${name}: ${message}`);
    }
    // The constructs of another model may have the same ids.
    if (store().model.id !== model.id) break;
  }
  return rebuilt;
}

export function notifyRebuildFailures(title: string, changed: string[], failed: string[]): void {
  if (!failed.length) return;
  const updated = changed.length ? ` Updated: ${changed.join(', ')}.` : '';
  store().notify(title, `${rebuildFailureText(failed)}${updated}`);
}

export function rebuildFailureText(failed: string[]): string {
  return `Could not update ${failed.join('; ').replace(/\.$/, '')}.`;
}

/** Stores the table and builds what reads it again; answers the names of those networks. */
export function saveDataTableAndRebuild(table: DataTable): Promise<string[]> {
  return saveDataTableExcept(table);
}

/** The same without one construct, whose network has the data already. */
export async function saveDataTableExcept(table: DataTable, constructId?: string): Promise<string[]> {
  if (refusedWhileCalculating()) return [];
  store().putDataTable(table);
  const { changed, failed } = await rebuildTableReaders(table.id, constructId);
  notifyRebuildFailures(`Data set “${table.name}”`, changed, failed);
  return changed;
}

/** Lets the construct read another table. When it cannot be built from that one, it keeps the old. */
export async function setConstructTableAndRebuild(
  constructId: string,
  binding: ConstructDataBinding,
): Promise<void> {
  if (refusedWhileCalculating()) return;
  await rebuildConstructFromTable(constructId, binding);
}
