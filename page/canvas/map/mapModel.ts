import type { Model } from '../../../common/document/documentTypes';
import { linkableNetworksModel, withoutDerivedCases } from '../../model/networks/ownedNetworks';

/** What the model map shows and counts: the user's own networks, and learning networks that are linked with others. */
export function mapModelOf(model: Model): Model {
  return withoutDerivedCases(linkableNetworksModel(model));
}
