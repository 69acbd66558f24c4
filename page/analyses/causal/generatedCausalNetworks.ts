import type { Analysis } from '../../../common/document/analysisTypes';
import type {
  DerivedFrom,
  Intervention,
  Model,
  Network,
  NetworkLink,
} from '../../../common/document/documentTypes';
import type { GeneratedNetwork, NodeSetting, SplitNetworks } from '../../../common/routes/causalRouteTypes';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { parseModelText } from '../../model/document/readModelText';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import {
  generatedNetworksOf,
  generationSiblings,
  stripGeneratedNetworks,
} from '../../model/networks/generatedNetworks';
import { isForOtherCases } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { inRunStep } from '../run/runStep';
import { analysisCases, caseSuffix } from './causalCases';
import { layoutCausalNetwork, placeSplitNodes } from './causalNetworkLayout';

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
  /** The cases in which it is asked, where the question is the same network in all of them. */
  sharedBy?: readonly string[];
  /** Of the run. */
  signal: AbortSignal;
}

/** Puts a question that the engine wrote as a network into the model, with its evidence in the case. Answers its id. */
export async function putGeneratedCausalNetwork(
  generated: GeneratedNetwork,
  context: GenerationContext,
): Promise<string> {
  await calculationEnded();
  const { split } = generated;
  const { model } = useModelStore.getState();
  const id = causalNetworkId(model, context);
  inRunStep(context.analysis.id, context.signal, () => {
    if (split && split.networks.length > 1) return putGeneratedSplitNetworks(generated, split, id, context);
    dropOlderGenerations(id, [id]);
    const network = { ...buildCausalNetwork(model, generated.network, context.source, context), id };
    const before = networkById(model, id);
    const laidOut = layoutCausalNetwork(network, context.source, { before, networks: model.networks });
    putWithEvidence(laidOut, context.caseId, {
      links: generated.fixedInputLinks,
      observations: observationsOnNetwork(network, generated.observations),
      interventions: [...generated.interventions, ...(network.derivedFrom?.do ?? [])],
    });
  });
  return id;
}

/** One generated network for each that the question spans. The one with the outcome has `generation` as its id. */
function putGeneratedSplitNetworks(
  generated: GeneratedNetwork,
  { networks, links, outcomeNetwork, observations, fixedInputLinks }: SplitNetworks,
  generation: string,
  context: GenerationContext,
) {
  const { model } = useModelStore.getState();
  const idOf = (network: string) => (network === outcomeNetwork ? generation : `${generation}__${network}`);
  const isOutcome = ({ id }: Network) => id === outcomeNetwork;
  const ordered = [...networks.filter(isOutcome), ...networks.filter((each) => !isOutcome(each))];
  dropOlderGenerations(
    generation,
    ordered.map(({ id }) => idOf(id)),
  );
  const user = stripGeneratedNetworks(model);
  const forced = [...generated.interventions, ...(generated.network.derivedFrom?.do ?? [])];
  for (const part of ordered) {
    const id = idOf(part.id);
    const source = networkById(user, part.id) ?? context.source;
    const built = buildCausalNetwork(model, part, source, context);
    const network = { ...built, id, derivedFrom: { ...built.derivedFrom, generation } };
    const into = links.filter(({ targetNetwork }) => targetNetwork === part.id);
    const inputs = new Set(into.map(({ targetNode }) => targetNode));
    const placed = placeSplitNodes(network, source, user, inputs);
    putWithEvidence(
      layoutCausalNetwork(network, placed, { before: networkById(model, id) }),
      context.caseId,
      {
        links: [
          ...into.map((link) => ({ ...link, sourceNetwork: idOf(link.sourceNetwork) })),
          ...fixedInputLinks.filter(({ targetNetwork }) => targetNetwork === part.id),
        ],
        observations: observationsOnNetwork(
          network,
          observations.filter((each) => !each.network || each.network === part.id),
        ),
        interventions: forced,
      },
    );
  }
}

interface Evidence {
  links: NetworkLink[];
  observations: (Omit<NodeSetting, 'value'> & { value?: number | string })[];
  interventions: Intervention[];
}

function putWithEvidence(
  { network, groups }: ReturnType<typeof layoutCausalNetwork>,
  caseId: string,
  { links, observations, interventions }: Evidence,
) {
  const { putDerivedNetwork, setDerivedEvidence } = useModelStore.getState();
  putDerivedNetwork(network, groups, links);
  setDerivedEvidence(caseId, network.id, observations, observationsOnNetwork(network, interventions));
}

/** Those whose node the network holds. */
function observationsOnNetwork<Setting extends { node: string }>({ nodes }: Network, settings: Setting[]) {
  return settings.filter(({ node }) => nodes.some(({ id }) => id === node));
}

/** Removes what earlier answers to a question have left beside the networks that it has now. */
function dropOlderGenerations(generation: string, keptIds: readonly string[]) {
  const { model, dropDerivedNetworks } = useModelStore.getState();
  const old = model.networks.filter(
    ({ id, derivedFrom }) => derivedFrom?.generation === generation && !keptIds.includes(id),
  );
  dropDerivedNetworks(old.map(({ id }) => id));
}

/** Puts the earlier form of a generated network back: the one from which the analysis's figures still are. */
export async function restoreCausalNetwork(
  networkId: string,
  { model: before, caseId, signal }: { model: Model; caseId: string; signal: AbortSignal },
): Promise<void> {
  const analysisId = networkById(before, networkId)?.derivedFrom?.analysisId;
  if (!analysisId) return;
  await calculationEnded();
  const { model } = useModelStore.getState();
  if (model.id !== before.id || !networkById(model, networkId)) return;
  const { observations = [], interventions = [] } = caseById(before, caseId) ?? {};
  const siblings = generationSiblings(before, networkId);
  inRunStep(analysisId, signal, () => {
    dropOlderGenerations(networkId, siblings);
    for (const id of siblings) {
      const isOwn = (each: { network?: string }) => each.network === id;
      const groups = before.nodeGroups?.filter(isOwn) ?? [];
      putWithEvidence({ network: networkById(before, id)!, groups }, caseId, {
        links: before.links?.filter(({ targetNetwork }) => targetNetwork === id) ?? [],
        observations: observations
          .filter(isOwn)
          .map(({ node, entries }) => ({ node, value: entries[0].value })),
        interventions: interventions.filter(isOwn),
      });
    }
  });
}

/** Removes what the analysis generated, but for the networks from which its results are. */
export function dropUnusedCausalNetworks(analysisId: string, usedIds: readonly (string | undefined)[]): void {
  const { model, dropDerivedNetworks } = useModelStore.getState();
  const used = new Set(usedIds.flatMap((id) => (id === undefined ? [] : generationSiblings(model, id))));
  const old = generatedNetworksOf(model, analysisId).filter(({ id }) => !used.has(id));
  if (old.length) inRunStep(analysisId, undefined, () => dropDerivedNetworks(old.map(({ id }) => id)));
}

/** Shows a generated network in the case in which it was calculated. */
export function showCausalNetwork(networkId: string, caseId: string): void {
  const { model, setActiveCase, showOwnedNetwork } = useModelStore.getState();
  const network = networkById(model, networkId)!;
  const calculated = model.dataSets.filter((each) => !isForOtherCases(network, each));
  // A case that knows the same as another one has its network there.
  setActiveCase((calculated.find(({ id }) => id === caseId) ?? calculated[0])?.id ?? caseId);
  showOwnedNetwork(networkId);
}

/** The engine's document as a network of the model; its caller gives the id. */
function buildCausalNetwork(
  model: Model,
  network: Network,
  source: Network,
  { analysis, outcome, caseId, sharedBy }: GenerationContext,
): Network {
  // The same reader as for files brings the engine's document to today's form.
  const [read] = parseModelText(JSON.stringify({ networks: [network], dataSets: [] })).networks;
  const derivedFrom: DerivedFrom = {
    outcome,
    ...network.derivedFrom,
    kind: 'causal',
    analysisId: analysis.id,
    source: source.id,
    cases: (sharedBy ?? [caseId]).map((id) => caseById(model, id)?.uid ?? id),
  };
  return {
    ...read,
    name: `${analysis.title}: ${source.name}${isForOneCase(model, sharedBy) ? ` (${caseId})` : ''}`,
    kind: 'causal',
    // Only these calculations tell how the worlds differ draw by draw.
    settings: { ...read.settings, engine: 'particle' },
    derivedFrom,
  };
}

function isForOneCase(model: Model, sharedBy: GenerationContext['sharedBy']) {
  return !sharedBy && analysisCases(model).length > 1;
}

/** The endings tell older versions which part it is. An id that is no identifier would be changed when the file opens. */
function causalNetworkId(model: Model, { analysis, part, caseId, sharedBy }: GenerationContext): string {
  return [
    'cn',
    analysis.id.replace(/[^A-Za-z0-9]+/g, '_'),
    ...(part === 'effects' ? [part] : []),
    ...(isForOneCase(model, sharedBy) ? [caseSuffix(model, caseId)] : []),
  ].join('_');
}
