import type { DataTable, Network } from '../../../common/document/documentTypes';
import type {
  ConstructDataBinding,
  LearningConstruct,
  SeriesSpec,
} from '../../../common/document/learningTypes';
import { withDefaultPriors, withTypedPriors } from '../../../common/learning/defaultPriors';
import { engineConstructKind } from '../../../common/learning/learningKinds';
import { specDigestOf } from '../../model/basis/networkDigest';
import {
  constructsReadingTable,
  dataTableOfConstruct,
  injectDataTable,
} from '../../model/dataTables/constructTables';
import { listMappingProblems, unreadableCellProblem } from '../../model/dataTables/dataChecks';
import { withRenamedColumns } from '../../model/dataTables/renamedColumns';
import { pageTurn } from '../../model/document/pageTurns';
import { changedLaws, type RenewedLaws, startedSeries } from '../../model/learning/givenLaws';
import type { BuiltAgain } from '../../model/modelEdits/dataTableEdits';
import { calculationEnded, refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { networkById } from '../../model/store/storeModelHelpers';
import { buildConstructSubgraph } from '../routes/constructRoutes';
import { seriesStep } from '../routes/dbnRoutes';
import { specWithPredictionInputs } from './predictionInputs';
import { typedFutureOf, withTypedFuture } from './typedFuture';

/*
 * A learned network is built from the rows of a data table. When those change, the engine builds it again, and table
 * and networks go into the model together.
 */

/** The names of the networks that were built again, and what kept the others from it. */
export interface RebuiltReaders {
  changed: string[];
  failed: string[];
}

const store = useModelStore.getState;

const MODEL_CHANGED = 'The model changed meanwhile, so nothing was applied.';

/** A construct to be built again, with all that it is built from. */
interface Order {
  construct: LearningConstruct;
  nodes: Network['nodes'] | undefined;
  table: DataTable;
  binding: ConstructDataBinding;
}

type Outcome = { order: Order } & ({ built: BuiltAgain } | { error: Error });

/**
 * Has the engine build what is ordered, one after the other. The orders are asked for anew after each: what was edited
 * while the engine worked is built too, not written over.
 */
async function buildAll(orders: () => Order[]): Promise<Outcome[]> {
  const modelId = store().model.id;
  const outcomes = new Map<string, Outcome>();
  for (;;) {
    const wanted = orders();
    const open = wanted.find((order) => !isSameOrder(outcomes.get(order.construct.id)?.order, order));
    if (!open) return wanted.map(({ construct }) => outcomes.get(construct.id)!);
    outcomes.set(open.construct.id, await build(open));
    await calculationEnded();
    if (store().model.id !== modelId) throw new Error(MODEL_CHANGED);
  }
}

function isSameOrder(a: Order | undefined, b: Order) {
  return a?.construct === b.construct && a.nodes === b.nodes && a.table === b.table;
}

async function build(order: Order): Promise<Outcome> {
  try {
    const { kind, id } = order.construct;
    const spec = specOf(order);
    const subgraph = await buildConstructSubgraph({ construct: engineConstructKind(kind), spec });
    specDigestOf({ kind, spec });
    await pageTurn();
    return { order, built: { constructId: id, subgraph, spec } };
  } catch (error) {
    return { order, error: error as Error };
  }
}

function specOf({ construct: stored, table, binding }: Order) {
  const construct = { ...stored, dataTable: binding };
  const { map = {}, rows } = binding;
  const problems = listMappingProblems(construct, table, map);
  const unreadable = problems.length ? undefined : unreadableCellProblem(construct, table, map, rows);
  if (unreadable) problems.push(unreadable);
  if (problems.length) throw new Error(`${notRebuilt(construct, table)}${problems.join(' ')}`);
  const { model } = store();
  const spec = specWithPredictionInputs(model, construct);
  // Priors that nobody typed are made for the new data.
  const { kind } = construct;
  const read = withDefaultPriors(
    kind,
    injectDataTable(construct, withTypedPriors(kind, spec), table, map, rows),
  );
  const before = dataTableOfConstruct(model, stored);
  const typed = before && typedFutureOf(stored, spec as SeriesSpec, before, stored.dataTable!);
  return typed ? withTypedFuture(read as SeriesSpec, typed) : read;
}

const notRebuilt = ({ network }: LearningConstruct, { name }: DataTable) =>
  `${networkNameOf(network)} was not rebuilt from “${name}”: `;

function orderOf(construct: LearningConstruct, table: DataTable, binding = construct.dataTable!): Order {
  return { construct, nodes: networkById(store().model, construct.network)?.nodes, table, binding };
}

/**
 * Builds the construct's network again from its data table; false when it has none. With `binding` it is built
 * from that table and bound to it only when this succeeds.
 */
export async function rebuildConstructFromTable(
  constructId: string,
  binding?: ConstructDataBinding,
): Promise<boolean> {
  const [outcome] = await buildAll(() => {
    const { model } = store();
    const construct = model.constructs?.find(({ id }) => id === constructId);
    const dataTable = binding ?? construct?.dataTable;
    const table = dataTableOfConstruct(model, { dataTable });
    return construct && dataTable && table ? [orderOf(construct, table, dataTable)] : [];
  });
  if (!outcome) return false;
  if ('error' in outcome) throw outcome.error;
  const { subgraph, spec } = outcome.built;
  return !!store().updateConstruct(constructId, subgraph, spec, binding);
}

/** The network's name in the open model, else its id. */
export function networkNameOf(networkId: string | undefined): string {
  return networkById(store().model, networkId)?.name || networkId || '';
}

/** Has the networks that read the table built from it, but leaves it to the caller to put them into the model. */
export async function buildTableReaders(
  table: DataTable,
  exceptId?: string,
): Promise<RebuiltReaders & { networks: (BuiltAgain | RenewedLaws)[] }> {
  const outcomes = await buildAll(() => {
    const before = store().model.dataTables?.find(({ id }) => id === table.id) ?? table;
    return constructsReadingTable(store().model, table.id)
      .filter(({ id }) => id !== exceptId)
      .map((construct) => orderOf(construct, table, withRenamedColumns(construct.dataTable!, before, table)));
  });
  const nameOf = ({ order }: Outcome) => networkNameOf(order.construct.network);
  const modelId = store().model.id;
  const renewed = await renewedLaws(table);
  if (store().model.id !== modelId) throw new Error(MODEL_CHANGED);
  return {
    networks: [...outcomes.flatMap((outcome) => ('built' in outcome ? outcome.built : [])), ...renewed],
    changed: outcomes.filter((outcome) => 'built' in outcome).map(nameOf),
    failed: outcomes.flatMap((outcome) => {
      if (!('error' in outcome)) return [];
      const { order, error } = outcome;
      return `${nameOf(outcome)}: ${error.message.replace(notRebuilt(order.construct, order.table), '')}`;
    }),
  };
}

/** What the networks started as ready series say for the table's rows; those that its rows tell nothing of stay as they are. */
async function renewedLaws(table: DataTable): Promise<RenewedLaws[]> {
  const renewed = store()
    .model.networks.filter(({ dbn }) => dbn?.tableId === table.id)
    .map(async (network) => {
      const spec = startedSeries(network, table);
      const step = spec && (await seriesStep<{ network: Network }>(spec).catch(() => undefined));
      const laws = step ? changedLaws(network, step.network) : [];
      return laws.length ? [{ network: network.id, laws }] : [];
    });
  return (await Promise.all(renewed)).flat();
}

function notifyRebuildFailures(title: string, changed: string[], failed: string[]): void {
  if (!failed.length) return;
  const updated = changed.length ? ` Updated: ${changed.join(', ')}.` : '';
  store().showNotice(title, `${rebuildFailureText(failed)}${updated}`);
}

export function rebuildFailureText(failed: string[]): string {
  return `Could not update ${failed.map((text) => text.replace(/\.$/, '')).join('; ')}.`;
}

/**
 * Stores the table and builds what reads it again; answers the names of those networks. `draft` is the edited copy that
 * is stored with it.
 */
export function saveDataTableAndRebuild(table: DataTable, draft?: DataTable): Promise<string[]> {
  return saveDataTableExcept(table, undefined, draft);
}

/** The same without one construct, whose network has the data already. */
export async function saveDataTableExcept(
  table: DataTable,
  constructId?: string,
  draft?: DataTable,
): Promise<string[]> {
  if (refusedWhileCalculating()) return [];
  const { networks, changed, failed } = await buildTableReaders(table, constructId);
  // Its name is changed by itself, perhaps meanwhile.
  const { name } = store().model.dataTables?.find(({ id }) => id === table.id) ?? table;
  store().putDataTable(name === table.name ? table : { ...table, name }, networks, draft);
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
