import { useShallow } from 'zustand/react/shallow';
import { networkById } from '../../model/document/modelLookUps';
import { isGeneratedOrLearningNetwork } from '../../model/document/ownedNetworkView';
import { isGeneratedNetwork } from '../../model/networks/generatedNetworks';
import { isLearningOwned } from '../../model/networks/ownedNetworks';
import { isBuildMode } from '../../model/storage/appSettings';
import { type ModelStore, useModelStore } from '../../model/store/modelStore';
import { isModelLocked } from '../../widgets/useModelLocked';

/** What the user may do on the canvas of the active network. */
interface EditGates {
  /** Links and nodes may be changed. */
  canEditStructure: boolean;
  /** No analysis and no learning made the network, so that nodes may come and go by menus and keys. */
  isHandBuilt: boolean;
  /** Nothing can be moved or connected. */
  isLocked: boolean;
  /** The user's own calculation holds the model. */
  calculating: boolean;
}

export function editGates(state: ModelStore): EditGates {
  const { model, activeNetworkId, usageMode, graphInteractive } = state;
  const network = networkById(model, activeNetworkId);
  return {
    canEditStructure: isBuildMode(usageMode) && !isGeneratedNetwork(network) && !isLearningOwned(network),
    isHandBuilt: !isGeneratedOrLearningNetwork(model, activeNetworkId),
    isLocked: !graphInteractive || usageMode === 'use',
    calculating: isModelLocked(state),
  };
}

export function useEditGates(): EditGates {
  return useModelStore(useShallow(editGates));
}
