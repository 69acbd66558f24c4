/*
 * Adds a dynamic network, folded from networks that were written out step by step, and on request
 * takes those networks out in the same update. The new model is worked out first without touching
 * the store: free names, carried links, then the removal, then the joining of both. Only then does
 * the action hand model and view state to the store together, so that one undo takes back all of
 * it.
 */
import type { DataTable, Model, Network } from '../../../common/document/documentTypes';
import { uniqueIdentifier } from '../../../common/document/identifiers';
import type { FoldedRun } from '../../../common/routes/dynamicTypes';
import { uniqueTableName } from '../dataTables/dataTables';
import { networkById } from '../document/modelLookUps';
import { uniqueName } from '../document/uniqueNames';
import { matchDbnOutputsToTarget } from '../dynamic/rollUpRules';
import { type RemovedReferences, removeNetworkReferences } from '../links/removedReferences';
import type { StoreTools } from '../store/storeActions';
import { activeOrFirstCaseId } from '../store/storeModelHelpers';
import { numberedId, textRows } from './builtNetworks';
import { shownAlone } from './generatedNetworkEdits';
import { withoutGeneratedBy, withoutNetworksAndTheirs } from './removedNetworks';

/** Networks written out step by step, as the engine folds them into one dynamic network. */
export type RollUp = Pick<FoldedRun, 'network' | 'dataTable' | 'links' | 'replaces'> &
  Partial<Pick<FoldedRun, 'read' | 'steps'>>;

export interface RollUpActions {
  /**
   * Adds the dynamic network and answers its id, "" when it was refused. With `replace` the networks that it
   * stands for go, and `rollUpRemoved` tells what went with them.
   */
  applyRollUp(rollUp: RollUp, replace: boolean): string;
}

export function rollUpActions({ get, generatedUpdate }: StoreTools): RollUpActions {
  return {
    applyRollUp(rollUp, replace) {
      const { model, activeCaseId } = get();
      // An empty set means that nothing is replaced, and the steps below then leave the old
      // networks and their links alone.
      const replaced = new Set(replace ? rollUp.replaces : []);
      const { model: rolledUp, id, removed } = withRollUp(model, rollUp, replaced);
      const update = {
        model: rolledUp,
        ...shownAlone(id),
        activeCaseId: activeOrFirstCaseId(rolledUp, activeCaseId),
        dialog: null,
        rollUpRemoved: { ...removed },
      };
      // The id is known before the store has taken the update, so it is answered only when that
      // succeeded.
      return generatedUpdate(update) ? id : '';
    },
  };
}

function withRollUp(
  model: Model,
  rollUp: RollUp,
  replaced: ReadonlySet<string>,
): { model: Model; id: string; removed: RemovedReferences } {
  const { network: built, dataTable, links, replaces } = rollUp;
  // Ids and names of replaced networks count as free. A network built as year1 keeps that id when
  // year1 goes, and becomes year1_2 when it stays.
  const others = model.networks.filter(({ id }) => !replaced.has(id));
  const table: DataTable = {
    id: numberedId(dataTable.id, new Set(model.dataTables?.map(({ id }) => id))),
    name: uniqueTableName(model, dataTable.name),
    columns: dataTable.columns,
    rows: textRows(dataTable.rows),
  };
  // Read from the model before the removal, as the first replaced network may be gone later. The
  // place is taken over even when the old networks stay.
  const mapPosition = networkById(model, replaces[0])?.mapPosition;
  const network: Network = {
    ...built,
    id: uniqueIdentifier(built.id, new Set(others.map(({ id }) => id))),
    name: uniqueName(
      built.name,
      others.map(({ name }) => name),
    ),
    dbn: { ...built.dbn, tableId: table.id },
    ...(mapPosition && { mapPosition }),
  };
  // Matched against the old model, where the links out of the replaced networks still exist. If
  // the networks stay, they keep their links and nothing is carried.
  const carried = replaced.size
    ? matchDbnOutputsToTarget(model, network, replaces, rollUp)
    : { links: [], outputs: [] };
  const { model: kept, removed } = withoutReplaced(model, replaced);
  // Taken after the removal, since more networks than the replaced ones may have gone, such as
  // those that a removed analysis generated.
  const staying = new Set(kept.networks.map(({ id }) => id));
  // Incoming links get the final id, which may differ from the built one. Links whose other end
  // has gone are dropped on both sides.
  const outer = [
    ...links
      .map((link) => ({ ...link, targetNetwork: network.id }))
      .filter((link) => staying.has(link.sourceNetwork)),
    ...carried.links.filter(({ targetNetwork }) => staying.has(targetNetwork)),
  ];
  return {
    id: network.id,
    removed,
    model: {
      ...kept,
      networks: [...kept.networks, withOutputs(network, carried.outputs)],
      links: [...(kept.links ?? []), ...outer],
      dataTables: [...(kept.dataTables ?? []), table],
    },
  };
}

/** Analyses of the networks go with them, and so does what these analyses generated. */
function withoutReplaced(model: Model, replaced: ReadonlySet<string>) {
  const { model: without, removed } = removeNetworkReferences(model, replaced);
  const kept = new Set(without.analyses?.map(({ id }) => id));
  // The analyses that went are found by comparing ids before and after. With "on year1" and "on
  // road" before and "on road" after, "on year1" is gone.
  const gone = (model.analyses ?? []).map(({ id }) => id).filter((id) => !kept.has(id));
  return { model: withoutNetworksAndTheirs(withoutGeneratedBy(without, gone), replaced), removed };
}

/**
 * Marks the nodes that carried links leave from as outputs. Input nodes are passed over, and
 * untouched nodes stay the same objects.
 */
function withOutputs(network: Network, outputs: string[]): Network {
  return {
    ...network,
    nodes: network.nodes.map((node) =>
      outputs.includes(node.id) && !node.configuration.input
        ? { ...node, configuration: { ...node.configuration, output: true } }
        : node,
    ),
  };
}
