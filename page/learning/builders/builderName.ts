import type { Model } from '../../../common/document/documentTypes';
import { networkNameProblem, uniqueNetworkName } from '../../model/document/modelTemplate';
import { networkById } from '../../model/store/storeModelHelpers';

/** What the network of a form is called: as typed, as it is called already, or as the form proposes. */
export interface BuilderName {
  /** In the field. */
  shown: string;
  proposed: string;
  /** An edited network keeps its name when the field is blank. */
  inEffect: string;
  /** Why it cannot be called so. */
  problem: string | null;
}

/** `editId` is the edited construct; `base` is proposed, with a number when it is taken. */
export function builderName(
  model: Model,
  editId: string | null,
  typed: string | undefined,
  base: string,
): BuilderName {
  const edited = model.constructs?.find(({ id }) => id === editId);
  const network = networkById(model, edited?.network);
  const shown = typed ?? network?.name ?? '';
  const proposed = uniqueNetworkName(model, base, network?.id);
  return {
    ...{ shown, proposed },
    inEffect: shown.trim() || network?.name || proposed,
    problem: networkNameProblem(model, shown, network?.id),
  };
}
