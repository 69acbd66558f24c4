import type { Case, Intervention, Model, Network } from '../../../common/document/documentTypes';
import type {
  ConstructDataBinding,
  ConstructSubgraph,
  LearningConstruct,
  LearningKind,
  LearningSpec,
} from '../../../common/document/learningTypes';
import { insertConstructNodes } from '../clipboard/constructInsertion';
import { constructDataMap } from '../dataTables/dataRoles';
import { conformTables } from '../document/childTables';
import {
  FIRST_HIDDEN_NODES,
  hiddenNodeIds,
  MANY_HIDDEN_NODES,
  workingNodeIds,
} from '../learning/workingNodes';
import { constructOfNetwork, memberNodeId } from '../networks/constructLookups';
import type { StoreTools } from '../store/storeActions';
import { activeOrFirstCaseId, networkById, withNetwork } from '../store/storeModelHelpers';
import type { StoreState } from '../store/storeState';

export interface LearningConstructActions {
  /**
   * Makes a network of the engine's nodes and answers the construct's id, "" when it was refused. With `owned`
   * false the network stands among the user's own.
   */
  applyConstruct(
    subgraph: ConstructSubgraph,
    kind: LearningKind,
    spec: LearningSpec,
    name: string,
    options?: { owned?: boolean },
  ): string;
  /**
   * Builds the construct anew; without `dataTable` it goes on reading what it read. Answers its id, "" when it
   * was refused.
   */
  updateConstruct(
    constructId: string,
    subgraph: ConstructSubgraph,
    spec: LearningSpec,
    dataTable?: ConstructDataBinding,
  ): string;
  /** As `updateConstruct`, but the construct no longer reads a data table. */
  updateConstructInner(constructId: string, subgraph: ConstructSubgraph, spec: LearningSpec): string;
  /** The nodes stay as ordinary ones, to be edited by hand. */
  convertConstructToStandard(constructId: string): void;
  /** Shows the nodes that only serve the calculation (the first ones, with a limit), or hides them all. */
  setShowWorkingNodes(networkId: string, show: boolean, limit?: number): void;
}

export function learningConstructActions({ get, guardedUpdate }: StoreTools): LearningConstructActions {
  const rebuild = (
    constructId: string,
    subgraph: ConstructSubgraph,
    spec: LearningSpec,
    dataTable?: LearningConstruct['dataTable'],
  ) => {
    const model = rebuiltModel(get(), constructId, subgraph, spec, dataTable);
    return model && guardedUpdate({ model, selectedNodeId: null, selectedNodeIds: [] }) ? constructId : '';
  };

  return {
    applyConstruct(subgraph, kind, spec, name, { owned = true } = {}) {
      const { constructDialog, dataSeed } = get();
      const networkId = get().addNetwork(name);
      if (!networkId) return '';
      const { model, activeCaseId } = get();
      const caseId = activeOrFirstCaseId(model, activeCaseId);
      const inserted = insertConstructNodes(model, networkId, caseId, subgraph, kind, spec, { own: true });
      const changed = withNetwork(inserted.model, networkId, (network) =>
        owned ? { ...network, ownedBy: 'learning' } : network,
      );
      if (!guardedUpdate({ model: changed, selectedNodeId: null, selectedNodeIds: [] })) return '';

      const seed = model.dataTables?.find(({ id }) => id === dataSeed);
      const map = seed ? constructDataMap({ kind, spec }) : {};
      const columns = Object.values(map);
      if (seed && columns.length && columns.every((column) => seed.columns.includes(column)))
        get().setConstructDataTable(inserted.id, { id: seed.id, map });
      // The next analysis begins with its own data: what is typed there must not reach these.
      guardedUpdate({ dataSeed: null });

      const replaced = networkById(get().model, constructDialog?.init?.replaceEmpty);
      if (replaced && !replaced.nodes.length && get().model.networks.length > 1) {
        get().deleteNetworks([replaced.id]);
        get().setActiveNetwork(networkId);
      }
      if (get().model.view?.home === 'analyse')
        guardedUpdate({
          workspace: 'analyses',
          openAnalysisId: null,
          analysePage: { networkId, tab: 'results' },
        });
      return inserted.id;
    },
    updateConstruct(constructId, subgraph, spec, dataTable) {
      const construct = get().model.constructs?.find(({ id }) => id === constructId);
      return rebuild(constructId, subgraph, spec, dataTable ?? construct?.dataTable);
    },
    updateConstructInner: (constructId, subgraph, spec) => rebuild(constructId, subgraph, spec),
    convertConstructToStandard(constructId) {
      const { model } = get();
      const construct = model.constructs?.find(({ id }) => id === constructId);
      if (!construct) return;
      const without = { ...model, constructs: model.constructs!.filter((each) => each !== construct) };
      const changed = withNetwork(without, construct.network ?? '', ({ ownedBy, ...network }) => {
        const hidden = hiddenNodeIds(network, workingNodeIds(construct));
        return withVisibility(
          network,
          hidden.length > MANY_HIDDEN_NODES ? hidden.slice(0, FIRST_HIDDEN_NODES) : hidden,
          true,
        );
      });
      guardedUpdate({ model: changed });
    },
    setShowWorkingNodes(networkId, show, limit = Number.POSITIVE_INFINITY) {
      const { model } = get();
      const construct = constructOfNetwork(model, networkId);
      if (!construct) return;
      const changed = withNetwork(model, networkId, (network) => {
        const working = workingNodeIds(construct);
        const hidden = hiddenNodeIds(network, working);
        if (show) return withVisibility(network, limit >= 0 ? hidden.slice(0, limit) : hidden, true);
        return withVisibility(
          network,
          working.filter((id) => !hidden.includes(id)),
          false,
        );
      });
      if (changed !== model) guardedUpdate({ model: changed });
    },
  };
}

function withVisibility(network: Network, nodeIds: string[], visible: boolean): Network {
  if (!nodeIds.length) return network;
  const listed = new Set(nodeIds);
  return {
    ...network,
    nodes: network.nodes.map((node) => {
      if (!listed.has(node.id)) return node;
      const { visible: before, ...graphics } = node.graphics ?? {};
      return { ...node, graphics: visible ? graphics : { ...graphics, visible } };
    }),
  };
}

/** The model with the construct built anew under its id; nothing when its network is gone. */
export function rebuiltModel(
  { model, activeNetworkId, activeCaseId }: Pick<StoreState, 'model' | 'activeNetworkId' | 'activeCaseId'>,
  constructId: string,
  subgraph: ConstructSubgraph,
  spec: LearningSpec,
  dataTable?: ConstructDataBinding,
): Model | undefined {
  const construct = model.constructs?.find(({ id }) => id === constructId);
  const group = model.nodeGroups?.find(({ id }) => id === construct?.group);
  const network = networkById(model, construct?.network ?? group?.network ?? activeNetworkId);
  if (!network) return undefined;
  const own = !!construct?.network;
  const old = new Set(own ? network.nodes.map(({ id }) => id) : group?.members.map(memberNodeId));
  const emptied: Model = {
    ...model,
    networks: model.networks.map((each) => (each === network ? withoutNodes(network, old) : each)),
    nodeGroups: model.nodeGroups?.filter((each) => each !== group && !(own && each.network === network.id)),
    constructs: model.constructs?.filter((each) => each !== construct),
    dataSets: model.dataSets.map((each) => withoutFindings(each, network.id, old, own)),
  };
  const caseId = activeOrFirstCaseId(model, activeCaseId);
  const kind = construct?.kind ?? 'betaBinomial';
  const inserted = insertConstructNodes(emptied, network.id, caseId, subgraph, kind, spec, {
    own,
    id: constructId,
  }).model;
  const linked = own ? withoutLooseLinks(inserted, network.id) : withOuterLinks(inserted, network, old);
  const rebuilt = withoutLooseInterventions(linked, network.id);
  if (!dataTable) return rebuilt;
  const constructs = rebuilt.constructs!.map((each) =>
    each.id === constructId ? { ...each, dataTable } : each,
  );
  return { ...rebuilt, constructs };
}

function withoutNodes(network: Network, gone: Set<string>): Network {
  return {
    ...network,
    nodes: network.nodes.filter(({ id }) => !gone.has(id)),
    links: network.links.filter(({ parent, child }) => !gone.has(parent) && !gone.has(child)),
  };
}

function withoutFindings(each: Case, networkId: string, nodes: Set<string>, all: boolean): Case {
  const observations = each.observations.filter(({ network, node }) =>
    network === undefined ? !nodes.has(node) : network !== networkId || !(all || nodes.has(node)),
  );
  return observations.length === each.observations.length ? each : { ...each, observations };
}

/** Links between networks stay as long as the rebuild makes their nodes again. */
function withoutLooseLinks(model: Model, networkId: string): Model {
  const nodes = new Set(networkById(model, networkId)!.nodes.map(({ id }) => id));
  const links = model.links?.filter(
    ({ sourceNetwork, sourceNode, targetNetwork, targetNode }) =>
      (sourceNetwork !== networkId || nodes.has(sourceNode)) &&
      (targetNetwork !== networkId || nodes.has(targetNode)),
  );
  return links?.length === model.links?.length ? model : { ...model, links };
}

/** A do() setting holds on for a node that the rebuild makes again. */
function withoutLooseInterventions(model: Model, networkId: string): Model {
  const nodes = new Set(networkById(model, networkId)!.nodes.map(({ id }) => id));
  const isLoose = ({ network, node }: Intervention) => network === networkId && !nodes.has(node);
  const dataSets = model.dataSets.map((each) =>
    each.interventions?.some(isLoose)
      ? { ...each, interventions: each.interventions.filter((setting) => !isLoose(setting)) }
      : each,
  );
  return { ...model, dataSets };
}

/** What other nodes read of the construct they go on reading, where the rebuild made it again. */
function withOuterLinks(model: Model, before: Network, old: Set<string>): Model {
  return withNetwork(model, before.id, (network) => {
    const present = new Set(network.nodes.map(({ id }) => id));
    const outgoing = before.links.filter(({ parent, child }) => old.has(parent) && !old.has(child));
    if (!outgoing.length) return network;
    const readers = new Set(outgoing.map(({ child }) => child));
    const others = network.links.filter(({ child }) => !readers.has(child));
    const kept = before.links.filter(({ parent, child }) => readers.has(child) && present.has(parent));
    return conformTables({ ...network, links: [...others, ...kept] }, readers, before);
  });
}
