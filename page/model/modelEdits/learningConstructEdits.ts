/*
 * Store actions that build, rebuild, convert and show or hide the networks of learning constructs.
 * They read the current state, derive a changed model without altering the old one, and hand it to
 * the guarded update, whose refusal the building actions report as an empty id. Making a construct
 * takes several updates in turn, so the state is read afresh between them. The conversion and the
 * showing of nodes share one helper that sets visibility.
 */
import type { Network } from '../../../common/document/documentTypes';
import type {
  ConstructDataBinding,
  ConstructSubgraph,
  LearningKind,
  LearningSpec,
} from '../../../common/document/learningTypes';
import { insertConstructNodes } from '../clipboard/constructInsertion';
import { constructDataMap } from '../dataTables/dataRoles';
import { networkById, withNetwork } from '../document/modelLookUps';
import {
  FIRST_HIDDEN_NODES,
  hiddenNodeIds,
  MANY_HIDDEN_NODES,
  workingNodeIds,
} from '../learning/workingNodes';
import { constructOfNetwork } from '../networks/constructLookups';
import type { StoreTools } from '../store/storeActions';
import { activeOrFirstCaseId, keepSelectionOnNewModel } from '../store/storeModelHelpers';
import { tellOfGone } from './goneWithRebuild';
import { rebuiltModel } from './rebuiltModel';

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
  /** The nodes stay as ordinary ones, to be edited by hand. */
  convertConstructToStandard(constructId: string): void;
  /** Shows the nodes that only serve the calculation (the first ones, with a limit), or hides them all. */
  setShowWorkingNodes(networkId: string, show: boolean, limit?: number): void;
}

export function learningConstructActions({ get, guardedUpdate }: StoreTools): LearningConstructActions {
  return {
    applyConstruct(subgraph, kind, spec, name, { owned = true } = {}) {
      const { constructDialog, dataSeed } = get();
      const networkId = get().addNetwork(name);
      if (!networkId) return '';
      // The model is read only now because it must contain the network just added. One read before
      // that call would lack it, and writing it back would drop the network again.
      const { model, activeCaseId } = get();
      const caseId = activeOrFirstCaseId(model, activeCaseId);
      const inserted = insertConstructNodes(model, networkId, caseId, subgraph, kind, spec, { own: true });
      const changed = withNetwork(inserted.model, networkId, (network) =>
        owned ? { ...network, ownedBy: 'learning' } : network,
      );
      if (!guardedUpdate({ model: changed, selectedNodeId: null, selectedNodeIds: [] })) return '';

      // The table that the dialog was started from is bound only when the map names at least one
      // column and the table has all of them. With 'exposure (t)' in the map but not in the table,
      // the construct stays without data. Binding goes by the construct's id, so it has to follow
      // the update that stored the construct.
      const seed = model.dataTables?.find(({ id }) => id === dataSeed);
      const map = seed ? constructDataMap({ kind, spec }) : {};
      const columns = Object.values(map);
      if (seed && columns.length && columns.every((column) => seed.columns.includes(column)))
        get().setConstructDataTable(inserted.id, { id: seed.id, map });
      // The next analysis begins with its own data: what is typed there must not reach these.
      guardedUpdate({ dataSeed: null });

      // The network to be replaced goes only while it is still empty and is not the last one. The
      // new network is made active afterwards, whatever the deletion left active.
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
      // The state from before the update is kept, since it is needed afterwards to tell what the
      // rebuild has removed. Nothing is told when the update was refused.
      const state = get();
      const construct = state.model.constructs?.find(({ id }) => id === constructId);
      const model = rebuiltModel(state, constructId, subgraph, spec, dataTable ?? construct?.dataTable);
      if (!model || !guardedUpdate(keepSelectionOnNewModel(state, model))) return '';
      tellOfGone(state.model, model);
      return constructId;
    },
    convertConstructToStandard(constructId) {
      const { model } = get();
      const construct = model.constructs?.find(({ id }) => id === constructId);
      if (!construct) return;
      const without = { ...model, constructs: model.constructs!.filter((each) => each !== construct) };
      // Taking `ownedBy` out of the parameter leaves it off the network, which then stands among
      // the user's own.
      const changed = withNetwork(without, construct.network ?? '', ({ ownedBy, ...network }) => {
        // The hidden nodes are found with the construct that is being removed, as its roles tell
        // which ones are working nodes. Above the limit only the first ones are shown and the
        // others stay hidden.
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
        // With 100 hidden nodes and a limit of 10, 90 stay hidden. A negative limit counts as no
        // limit, because `slice` would take it from the end and leave out the last nodes.
        if (show) return withVisibility(network, limit >= 0 ? hidden.slice(0, limit) : hidden, true);
        return withVisibility(
          network,
          working.filter((id) => !hidden.includes(id)),
          false,
        );
      });
      // An unchanged model comes back as the same object, and then no update is made.
      if (changed !== model) guardedUpdate({ model: changed });
    },
  };
}

function withVisibility(network: Network, nodeIds: string[], visible: boolean): Network {
  // Returning the same network lets callers see by identity that nothing changed.
  if (!nodeIds.length) return network;
  const listed = new Set(nodeIds);
  return {
    ...network,
    nodes: network.nodes.map((node) => {
      if (!listed.has(node.id)) return node;
      // A shown node has no flag at all, and only a hidden one carries false. The other graphics
      // of the node, such as its position, are kept.
      const { visible: before, ...graphics } = node.graphics ?? {};
      return { ...node, graphics: visible ? graphics : { ...graphics, visible } };
    }),
  };
}
