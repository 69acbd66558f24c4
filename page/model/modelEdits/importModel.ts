import type {
  Case,
  DataTable,
  Model,
  Network,
  NetworkGroup,
  Observation,
} from '../../../common/document/documentTypes';
import { uniqueIdentifier } from '../../../common/document/identifiers';
import { NOTHING_REMEMBERED, withOwnFigures } from '../basis/ownFigures';
import { withNeededPictures } from '../clipboard/copiedPictures';
import { newDataTableId, uniqueTableName } from '../dataTables/dataTables';
import { timeTableOf } from '../document/timeTable';
import { layoutUnplacedNetworks } from '../layout/nodePositions';
import { renameNetworkId } from '../networks/idRenames';
import type { StoreTools } from '../store/storeActions';
import { withoutNetworkSeeds } from '../store/storeModelHelpers';
import { booleanStateOrder } from '../tables/stateReorders';

export interface ImportActions {
  /** Adds the networks of another model, with their links, groups, findings and results; false when none was added. */
  importModel(other: Model): boolean;
}

export function importActions({ guardedUpdate, get }: StoreTools): ImportActions {
  return {
    importModel(other) {
      if (!other.networks.length) return false;
      const { model, activeCaseId, focusNetworksRequest } = get();
      // Results come along with what they were calculated from, and stay where that is the same here.
      const incoming = withFreeNames(model, withOwnFigures(other, { remembered: NOTHING_REMEMBERED }).model);
      const ids = incoming.networks.map(({ id }) => id);
      return guardedUpdate({
        model: joined(model, incoming, activeCaseId),
        activeNetworkId: ids[0],
        workspace: 'model',
        selectedNodeId: null,
        selectedNodeIds: [],
        selectedGroupId: null,
        selectedCards: ids,
        modelSelected: false,
        focusNetworksRequest: { ids, nonce: (focusNetworksRequest?.nonce ?? 0) + 1, select: true },
      });
    },
  };
}

function joined(model: Model, incoming: Model, activeCaseId: string): Model {
  const { networks: timed, dataTables } = withTimeTables(model, incoming);
  const { items: networks, images } = withNeededPictures(model, timed, incoming.images);
  const groups = newGroups(model, incoming);
  return {
    ...model,
    networks: [...model.networks, ...networks],
    links: [...(model.links ?? []), ...linksAmong(incoming)],
    ...(groups.length && { groups: [...(model.groups ?? []), ...groups] }),
    ...(dataTables.length && { dataTables: [...(model.dataTables ?? []), ...dataTables] }),
    ...(images && { images }),
    dataSets: model.dataSets.map((each) => {
      const match =
        incoming.dataSets.find(({ id }) => id === each.id) ??
        (each.id === activeCaseId ? incoming.dataSets[0] : undefined);
      if (!match) return each;
      return withCaseData(each, match, incoming.networks);
    }),
  };
}

/** The other model as its networks come in: prepared like an opened one, with ids and names that are free here. */
function withFreeNames(model: Model, other: Model): Model {
  const prepared = [booleanStateOrder, withoutNetworkSeeds, layoutUnplacedNetworks].reduce(
    (changed, change) => change(changed),
    other,
  );
  const takenIds = new Set(model.networks.map(({ id }) => id));
  const lowerCased = new Set([...takenIds].map((id) => id.toLowerCase()));
  const clashing = prepared.networks.map(({ id }) => id).filter((id) => lowerCased.has(id.toLowerCase()));
  for (const { id } of prepared.networks) if (!clashing.includes(id)) takenIds.add(id);
  const renamed = clashing.reduce(
    (changed, id) => renameNetworkId(changed, id, uniqueIdentifier(id, takenIds)),
    prepared,
  );
  const takenNames = new Set(model.networks.map(({ name }) => name));
  return { ...renamed, networks: renamed.networks.map((network) => ownNetwork(network, takenNames)) };
}

/** The analyses do not come along, so what they owned is the user's own here. */
function ownNetwork({ derivedFrom, ownedBy, ...network }: Network, takenNames: Set<string>): Network {
  let name = network.name;
  for (let n = 2; takenNames.has(name); n++) name = `${network.name} (${n})`;
  takenNames.add(name);
  return { ...network, name };
}

/** Dynamic networks bring the time tables that they read. */
function withTimeTables(model: Model, incoming: Model) {
  const dataTables: DataTable[] = [];
  const newIds = new Map<string, string>();
  const networks = incoming.networks.map((network) => {
    const table = timeTableOf(incoming, network);
    if (!table) return network;
    if (!newIds.has(table.id)) {
      const id = model.dataTables?.some((each) => each.id === table.id) ? newDataTableId() : table.id;
      const known = { dataTables: [...(model.dataTables ?? []), ...dataTables] };
      dataTables.push({ ...table, id, name: uniqueTableName(known, table.name) });
      newIds.set(table.id, id);
    }
    return { ...network, dbn: { ...network.dbn, tableId: newIds.get(table.id) } };
  });
  return { networks, dataTables };
}

function linksAmong({ networks, links = [] }: Model) {
  const ids = new Set(networks.map(({ id }) => id));
  return links.filter(({ sourceNetwork, targetNetwork }) => ids.has(sourceNetwork) && ids.has(targetNetwork));
}

function newGroups(model: Model, { networks, groups = [] }: Model): NetworkGroup[] {
  const taken = new Set(model.groups?.map(({ id }) => id));
  let n = taken.size + 1;
  return groups.flatMap((group) => {
    const members = group.members.filter((member) => networks.some(({ id }) => id === member));
    if (!members.length) return [];
    while (taken.has(`grp-${n}`)) n++;
    taken.add(`grp-${n}`);
    return [{ ...group, id: `grp-${n}`, members }];
  });
}

/** The case with what the other model's case holds on the imported networks. */
function withCaseData(each: Case, match: Case, networks: Network[]): Case {
  const ids = new Set(networks.map(({ id }) => id));
  const observations = match.observations.flatMap((observation): Observation[] => {
    const network =
      observation.network ??
      networks.find(({ nodes }) => nodes.some(({ id }) => id === observation.node))?.id;
    return network && ids.has(network) ? [{ ...observation, network }] : [];
  });
  const results = (match.results ?? []).filter(({ network }) => network && ids.has(network));
  const bases = Object.entries(match.bases ?? {}).filter(([id]) => ids.has(id));
  return {
    ...each,
    observations: [...each.observations, ...observations],
    results: [...(each.results ?? []), ...results],
    ...(bases.length && { bases: { ...each.bases, ...Object.fromEntries(bases) } }),
  };
}
