import type { Analysis } from '../../../common/document/analysisTypes';
import type { DerivedFrom, Model, Network } from '../../../common/document/documentTypes';
import type { GeneratedNetwork } from '../../../common/routes/causalRouteTypes';
import { parseModelText } from '../../model/document/readModelText';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import { generatedNetworksOf } from '../../model/networks/generatedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { caseById, networkById } from '../../model/store/storeModelHelpers';
import { inRunStep } from '../run/runStep';
import { analysisCases, caseSuffix } from './causalCases';
import { layoutCausalNetwork } from './causalNetworkLayout';

export const GENERATED_FIGURES_NOTE =
  'These figures are read from the network generated for this analysis. The original network’s node cards come from the case’s own, separate calculation, so the two agree within their stated errors, not to the last digit.';

type CausalPart = 'counterfactual' | 'effects';

interface GenerationContext {
  analysis: Pick<Analysis, 'id' | 'title'>;
  part: CausalPart;
  /** The network that holds the outcome, and the outcome's id there. */
  source: Network;
  outcome: string;
  /** The case that gets the evidence. */
  caseId: string;
  /** The question is the same network in every case. */
  forAllCases?: boolean;
  /** Of the run. */
  signal: AbortSignal;
}

/** Puts a question that the engine wrote as a network into the model, with its evidence in the case. Answers its id. */
export async function putGeneratedCausalNetwork(
  generated: GeneratedNetwork,
  context: GenerationContext,
): Promise<string> {
  await calculationEnded();
  const { model, putDerivedNetwork, setDerivedEvidence } = useModelStore.getState();
  const network = buildCausalNetwork(model, generated, context);
  const { id } = network;
  const laidOut = layoutCausalNetwork(network, context.source, networkById(model, id));
  const links = generated.fixedInputLinks.map((link) => ({ ...link, targetNetwork: id }));
  const isHere = ({ node }: { node: string }) => network.nodes.some((each) => each.id === node);
  inRunStep(context.analysis.id, context.signal, () => {
    putDerivedNetwork(laidOut.network, laidOut.groups, links);
    setDerivedEvidence(context.caseId, id, generated.observations.filter(isHere), [
      ...generated.interventions.filter(isHere),
      ...(network.derivedFrom?.do ?? []),
    ]);
  });
  return id;
}

/** Puts the earlier form of a generated network back: the one from which the analysis's figures still are. */
export async function restoreCausalNetwork(
  networkId: string,
  { model: before, caseId, signal }: { model: Model; caseId: string; signal: AbortSignal },
): Promise<void> {
  const network = networkById(before, networkId);
  const analysisId = network?.derivedFrom?.analysisId;
  if (!network || !analysisId) return;
  await calculationEnded();
  const { model, putDerivedNetwork, setDerivedEvidence } = useModelStore.getState();
  if (model.id !== before.id || !networkById(model, networkId)) return;
  const { observations = [], interventions = [] } = caseById(before, caseId) ?? {};
  const isOwn = (each: { network?: string }) => each.network === networkId;
  inRunStep(analysisId, signal, () => {
    putDerivedNetwork(
      network,
      before.nodeGroups?.filter(isOwn),
      before.links?.filter(({ targetNetwork }) => targetNetwork === networkId),
    );
    const findings = observations
      .filter(isOwn)
      .map(({ node, entries }) => ({ node, value: entries[0].value }));
    setDerivedEvidence(caseId, networkId, findings, interventions.filter(isOwn));
  });
}

/** Removes what the analysis generated, but for the networks from which its results are. */
export function dropUnusedCausalNetworks(analysisId: string, usedIds: readonly (string | undefined)[]): void {
  const { model, dropDerivedNetworks } = useModelStore.getState();
  const old = generatedNetworksOf(model, analysisId).filter(({ id }) => !usedIds.includes(id));
  if (old.length) inRunStep(analysisId, undefined, () => dropDerivedNetworks(old.map(({ id }) => id)));
}

/** Shows a generated network in the case in which it was calculated. */
export function showCausalNetwork(networkId: string, caseId: string): void {
  const { setActiveCase, showOwnedNetwork } = useModelStore.getState();
  setActiveCase(caseId);
  showOwnedNetwork(networkId);
}

function buildCausalNetwork(
  model: Model,
  { network }: GeneratedNetwork,
  { analysis, part, source, outcome, caseId, forAllCases }: GenerationContext,
): Network {
  const cases = analysisCases(model);
  const isOwn = !forAllCases && cases.length > 1;
  // The same reader as for files brings the engine's document to today's form.
  const [read] = parseModelText(JSON.stringify({ networks: [network], dataSets: [] })).networks;
  const derivedFrom: DerivedFrom = {
    outcome,
    ...network.derivedFrom,
    kind: 'causal',
    analysisId: analysis.id,
    source: source.id,
    cases: (forAllCases ? cases : [caseId]).map((id) => caseById(model, id)?.uid ?? id),
  };
  return {
    ...read,
    id: causalNetworkId(analysis.id, part, isOwn ? caseSuffix(model, caseId) : undefined),
    name: `${analysis.title}: ${source.name}${isOwn ? ` (${caseId})` : ''}`,
    kind: 'causal',
    // Only these calculations tell how the worlds differ draw by draw.
    settings: { ...read.settings, engine: 'particle' },
    derivedFrom,
  };
}

/** The endings tell older versions which part it is. An id that is no identifier would be changed when the file opens. */
function causalNetworkId(analysisId: string, part: CausalPart, suffix?: string): string {
  const analysis = analysisId.replace(/[^A-Za-z0-9]+/g, '_');
  return ['cn', analysis, ...(part === 'effects' ? [part] : []), ...(suffix ? [suffix] : [])].join('_');
}
