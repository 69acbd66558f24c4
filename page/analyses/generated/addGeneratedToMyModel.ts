import { isLearningNetwork } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { networkById } from '../../model/store/storeModelHelpers';

export const ADD_TO_MY_MODEL_TIP =
  'Add to my model: your own copy, either the fitted model or a learning copy that keeps learning from the data.';

/** Makes an editable copy of a network that an analysis owns. */
export function addGeneratedToMyModel(networkId: string): void {
  const { model, addLearningCopy, addToMyModel } = useModelStore.getState();
  const network = networkById(model, networkId);
  // A learned network goes on learning from its data in the copy.
  if (network?.seriesViewOf || isLearningNetwork(model, network)) addLearningCopy(networkId);
  else addToMyModel(networkId);
}
