/*
 * Words a warning for each network that findDependentInputs reports, naming two of the inputs that
 * depend on each other. The search itself is done there; here ids only become names, and the
 * particle flag is handed on unchanged.
 */
import { findDependentInputs } from '../../../common/document/dependentInputs';
import type { Model } from '../../../common/document/documentTypes';
import { networkById } from '../../model/document/modelLookUps';
import type { ModelProblem } from './problemTypes';

/** Networks whose figures rest on values that dynamic discretisation takes as independent, though they are not. */
export function checkDdDependence(model: Model, particle: boolean): ModelProblem[] {
  return findDependentInputs(model, particle).map(({ network: networkId, sources }) => {
    const networkName = networkById(model, networkId)?.name || networkId;
    // The message has room for a pair, so just the first two sources are worded. A missing node or
    // network is shown by its id.
    const [one, other] = sources.map(({ network, node }) => {
      const home = networkById(model, network);
      return `“${home?.nodes.find(({ id }) => id === node)?.name || node}” (${home?.name || network})`;
    });
    return {
      code: 'link.dd-dependent',
      severity: 'warning',
      message: `“${networkName}” reads ${one} and ${other}, which depend on each other. Dynamic Discretisation passes each of them by itself and takes them as independent, so what is calculated from both can be off. Calculate the model with TRAVEX if that matters.`,
      networkId,
      networkName,
      target: { kind: 'link' },
    };
  });
}
