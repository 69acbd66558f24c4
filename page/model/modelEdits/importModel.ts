/*
 * Adds the networks of another model to the open one by way of the clipboard's paste. The other
 * model is first prepared and turned into the payload that copied networks have, with its cases
 * fitted to those open here. That payload is then joined to the current model, and the result is
 * written in a single guarded update together with the selection and the page to show.
 */
import type { Case, Model } from '../../../common/document/documentTypes';
import { NOTHING_REMEMBERED, withOwnFigures } from '../basis/ownFigures';
import type { NetworkClipboard } from '../clipboard/clipboardTypes';
import { networkClipboardPayload } from '../clipboard/networkCopies';
import { withPastedNetworks } from '../clipboard/pastedNetworks';
import { withFramedGrids } from '../document/framedGrids';
import { layoutUnplacedNetworks } from '../layout/nodePositions';
import { ownCases, userNetworks } from '../networks/ownedNetworks';
import type { StoreTools } from '../store/storeActions';
import { withoutNetworkSeeds } from '../store/storeModelHelpers';
import { nextNonce } from '../store/storeRecords';
import { booleanStateOrder } from '../tables/stateReorders';

export interface ImportActions {
  /** Pastes all networks of another model; false when none was added. */
  importModel(other: Model): boolean;
}

export function importActions({ guardedUpdate, get }: StoreTools): ImportActions {
  return {
    importModel(other) {
      const { model, activeCaseId, focusNetworksRequest } = get();
      const copied = copiedModel(other, model, activeCaseId);
      if (!copied) return false;
      const { model: joined, newIds } = withPastedNetworks(model, copied, { isHere: false, numbered: true });
      // Those that an analysis owns stand under it, not on the map.
      const shown = userNetworks(joined).flatMap(({ id }) => (newIds.includes(id) ? [id] : []));
      // When all new networks belong to an analysis, nothing is shown on the map: the first new
      // one becomes active and the list of analyses opens instead.
      return guardedUpdate({
        model: joined,
        activeNetworkId: shown[0] ?? newIds[0],
        selectedNodeId: null,
        selectedNodeIds: [],
        selectedGroupId: null,
        selectedCards: shown,
        modelSelected: false,
        ...(shown.length
          ? {
              workspace: 'model',
              focusNetworksRequest: {
                ids: shown,
                nonce: nextNonce(focusNetworksRequest),
                select: true,
              },
            }
          : { workspace: 'analyses', openAnalysisId: null, analysePage: null }),
      });
    },
  };
}

/** All networks of the other model, prepared like those of an opened one. */
function copiedModel(other: Model, model: Model, activeCaseId: string): NetworkClipboard | null {
  // The changes run from left to right, each on the result of the one before.
  const prepared = [booleanStateOrder, withoutNetworkSeeds, layoutUnplacedNetworks, withFramedGrids].reduce(
    (changed, change) => change(changed),
    other,
  );
  // Results come along with what they were calculated from, and stay where that is the same here.
  const { model: calculated } = withOwnFigures(prepared, { remembered: NOTHING_REMEMBERED });
  const cases = ownCases(calculated);
  // The payload gets cases only under ids that exist here. The active case takes the other model's
  // first case when none has its id. With 'Case 1' and an active 'Case 2' here, and only 'Case 1'
  // there, both receive the findings of that 'Case 1'.
  const dataSets = model.dataSets.flatMap(({ id }): Case[] => {
    const match = cases.find((each) => each.id === id) ?? (id === activeCaseId ? cases[0] : undefined);
    return match ? [{ ...match, id }] : [];
  });
  const copied = networkClipboardPayload(
    { ...calculated, dataSets },
    calculated.networks.map(({ id }) => id),
  );
  // A null payload is passed on, which makes the import answer false.
  return copied && { ...copied, groups: calculated.groups };
}
