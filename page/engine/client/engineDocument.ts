import type { Case, DataTable, Model, Node } from '../../../common/document/documentTypes';
import { particleOnlyReason } from '../../../common/document/engineChoice';
import { tablesNamedBy } from '../../model/dataTables/tableReaders';
import { specForEngine } from '../../model/learning/specForEngine';
import { clearStaleCompiledTables } from '../../model/tables/compiledTables';
import { type DbnStandIns, dbnStandInsFor, withoutDynamicNetworks } from '../dynamic/dbnStandIns';
import { withBases } from './heldBases';

/** What the engine does not calculate with. */
const LEFT_OUT = [
  'groups',
  'nodeGroups',
  'analyses',
  'elicitationArchive',
  'runHistory',
  'about',
  'images',
  'structures',
] as const satisfies (keyof Model)[];

interface EngineModelOptions {
  /** The networks to be calculated. */
  networkIds?: string[];
  server?: string;
  /** The engine calculates the dynamic networks together with the others. */
  coreDbn?: boolean;
}

/** The document that the engine calculates, and what stands in it for the dynamic networks. */
export async function engineModel(
  model: Model,
  { networkIds, server, coreDbn }: EngineModelOptions = {},
): Promise<{ json: Model; standIns: DbnStandIns }> {
  const standIns: DbnStandIns = coreDbn
    ? { model: withEngineChoices(model), notes: [], particlePriors: [], awaiting: { dbns: [], blocked: [] } }
    : await dbnStandInsFor(model, { networkIds, server, prepare: withEngineChoices });
  return { json: documentOf(model, standIns.model, coreDbn), standIns };
}

/** The same without asking the engine: the dynamic networks are left out unless `standIn` replaces them. */
export function modelForEngine(model: Model, standIn?: Model): Model {
  return documentOf(model, standIn ?? withoutDynamicNetworks(withEngineChoices(model)));
}

/** The document with the cases, their findings and results, for routes that calculate in a case themselves. */
export async function modelForAnalysis(model: Model): Promise<Model> {
  const { model: standIn } = await dbnStandInsFor(model, { prepare: withEngineChoices });
  return { ...documentOf(model, standIn), dataSets: standIn.dataSets };
}

/** The document with the cases and their findings. */
export async function modelWithCasesForEngine(model: Model): Promise<Model> {
  const { json } = await engineModel(model);
  const dataSets = model.dataSets.map(({ precisionReport: _, ...each }) =>
    withBases({ ...each, results: [] } as Case, model, 'particle'),
  );
  return { ...json, dataSets };
}

/** Says of each network what the engine could not tell from it. */
function withEngineChoices(model: Model): Model {
  const networks = model.networks.map((network) => {
    const { ownedBy: _, ...rest } = network;
    const sent = { ...rest, nodes: network.nodes.map(withoutLastRange) };
    if (network.settings?.engine === 'particle' || !particleOnlyReason(model, network)) return sent;
    return { ...sent, settings: { ...network.settings, engine: 'particle' as const } };
  });
  return { ...model, networks };
}

/** Every calculation notes new ranges on the nodes, and the engine must still know the document after it. */
function withoutLastRange(node: Node): Node {
  if (!node.currentBounds) return node;
  const { currentBounds: _, ...sent } = node;
  return sent;
}

/** Stand-ins replace networks alone: tables and learned parts are always those of the model. */
function documentOf(model: Model, sent: Model, withTimeTables = false): Model {
  const document: Model = { ...clearStaleCompiledTables(sent), dataSets: [], graphics: {}, riskTable: {} };
  for (const key of LEFT_OUT) delete document[key];
  delete document.dataTables;
  delete document.constructs;
  const dataTables = dataTablesForEngine(model, withTimeTables);
  const constructs = model.constructs?.map((each) => ({ ...each, spec: specForEngine(each.spec) }));
  return {
    ...document,
    ...(dataTables && { dataTables }),
    ...(constructs?.length && { constructs }),
  };
}

/** The tables that expressions read, and where they are asked for those over which dynamic networks run. */
function dataTablesForEngine(model: Model, withTimeTables: boolean): DataTable[] | undefined {
  if (!model.dataTables?.length) return undefined;
  const names = new Set(model.networks.flatMap(({ nodes }) => nodes.flatMap(tablesNamedBy)));
  const timeTables = new Set(withTimeTables ? model.networks.map(({ dbn }) => dbn?.tableId) : []);
  const needed = model.dataTables.filter(({ id, name }) => names.has(name) || timeTables.has(id));
  return needed.length ? needed.map(withoutNeedlessLink) : undefined;
}

/** The engine reads the linked file only when the page has not. */
function withoutNeedlessLink(table: DataTable): DataTable {
  if (!table.link || !table.rows.length) return table;
  const { link: _, ...sent } = table;
  return sent;
}
