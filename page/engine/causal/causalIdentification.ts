import type { Model } from '../../../common/document/documentTypes';
import type { CausalReference } from '../../../common/routes/analysisRouteTypes';
import type { Identification } from '../../../common/routes/causalRouteTypes';
import { networkById } from '../../model/document/modelLookUps';
import { isGeneratedNetwork } from '../../model/networks/generatedNetworks';
import { causalIdentify } from '../routes/causalRoutes';

/** Above answers that are shown by themselves. */
export const IDENTIFIABILITY_TITLE = 'Causal effect — back-door identifiability';

/** Whether the effect of the treatments on the outcome could be told from what is observed. */
export async function identifyEffects(
  model: Model,
  treatments: readonly CausalReference[],
  outcome: CausalReference,
): Promise<Identification | undefined> {
  const asked = withNetworksOf(model, [...treatments, outcome]);
  return (await causalIdentify(asked, { treatments: [...treatments], outcome })).identify;
}

/** The nodes that a node can change. */
export async function causalDescendants(model: Model, node: CausalReference): Promise<CausalReference[]> {
  return (await causalIdentify(withNetworksOf(model, [node]), { descendantsOf: node })).descendants ?? [];
}

/** The engine is told what the user drew. A generated network that is asked about counts as drawn. */
function withNetworksOf(model: Model, references: readonly CausalReference[]): Model {
  const asked = new Set(references.map(({ network }) => network));
  const networks = model.networks.map((network) =>
    asked.has(network.id) && isGeneratedNetwork(network) ? { ...network, derivedFrom: undefined } : network,
  );
  return { ...model, networks };
}

/** The node's name, with its network's unless that is the one given. */
export function causalNodeLabel(
  model: Model,
  { node, network: id }: CausalReference,
  homeId?: string,
): string {
  const network = networkById(model, id);
  const name = network?.nodes.find((each) => each.id === node)?.name || node;
  return homeId !== undefined && id !== undefined && id !== homeId
    ? `${name} (${network?.name || id})`
    : name;
}

/** "Dose → Recovery: identifiable — adjust for { Age }" */
function identificationText(
  model: Model,
  treatment: CausalReference,
  outcome: CausalReference,
  { identifiable, adjustmentSet = [], reason = '', noPath }: Identification,
): string {
  const labelOf = (each: CausalReference) => causalNodeLabel(model, each, treatment.network);
  const head = `${labelOf(treatment)} → ${labelOf(outcome)}`;
  if (noPath) return `${head}: ${reason}`;
  if (!identifiable) return `${head}: not identifiable by back-door (${reason})`;
  const set = adjustmentSet.map(labelOf).join(', ');
  return `${head}: identifiable — adjust for ${set ? `{ ${set} }` : 'nothing'}`;
}

export async function causalIdentificationLine(
  model: Model,
  treatment: CausalReference,
  outcome: CausalReference,
): Promise<string> {
  const found = await identifyEffects(model, [treatment], outcome);
  return found ? identificationText(model, treatment, outcome, found) : '';
}

/** A line for the effect of the first node on the second, and one for the other way round; or why there is no answer. */
export async function identificationLines(
  model: Model,
  networkId: string,
  [first, second]: readonly string[],
): Promise<string[]> {
  const [a, b] = [first, second].map((node) => ({ network: networkId, node }));
  return Promise.all([causalIdentificationLine(model, a, b), causalIdentificationLine(model, b, a)]).catch(
    (error: Error) => [error.message],
  );
}
