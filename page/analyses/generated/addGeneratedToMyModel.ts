import { networkById } from '../../model/document/modelLookUps';
import { isLearningNetwork } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';

export const ADD_TO_MY_MODEL_TIP =
  'Add to my model: your own copy, either the fitted model or a learning copy that keeps learning from the data.';

/** Copies a network that an analysis owns among the user's own; of a learned one the user chooses what to take. */
export function addGeneratedToMyModel(networkId: string): void {
  const { model, addLearningCopy, addToMyModel, openExportFitted } = useModelStore.getState();
  const network = networkById(model, networkId);
  if (network?.seriesViewOf) addLearningCopy(networkId);
  else if (isLearningNetwork(model, network)) openExportFitted(networkId);
  else addToMyModel(networkId);
}
