import type { Model } from '../../../common/document/documentTypes';
import { networkById } from '../../model/document/modelLookUps';
import { networkNameProblem, uniqueNetworkName } from '../../model/document/modelTemplate';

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

/**
 * `editId` is the edited construct; `base` is proposed, with a number when it is taken. A network that is still called as
 * the form proposed when it opened (`opened`) takes the new proposal.
 */
export function builderName(
  model: Model,
  editId: string | null,
  typed: string | undefined,
  base: string,
  opened = base,
): BuilderName {
  const edited = model.constructs?.find(({ id }) => id === editId);
  const network = networkById(model, edited?.network);
  const proposed = uniqueNetworkName(model, base, network?.id);
  const name = network?.name;
  const isProposed = name === uniqueNetworkName(model, opened, network?.id);
  const current = isProposed && base !== opened ? proposed : name;
  const shown = typed ?? current ?? '';
  return {
    ...{ shown, proposed },
    inEffect: shown.trim() || current || proposed,
    problem: networkNameProblem(model, shown, network?.id),
  };
}
