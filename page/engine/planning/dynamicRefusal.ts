import type { Model } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';

/** Why the model cannot be calculated at all; to be asked before anything is sent. */
export function dynamicRefusal({ networks }: Model): string | null {
  const hasSteps = networks.some((network) => isDynamicNetwork(network) && network.nodes.length);
  return hasSteps ? 'Dynamic networks cannot be calculated yet.' : null;
}
