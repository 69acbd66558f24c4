import type { Case, Model, Network } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { networkById } from '../document/modelLookUps';
import { workingLikelihoodNodes } from '../learning/workingNodes';
import { generatingAnalysisId, isGeneratedNetwork, sourceNetworkOf } from './generatedNetworks';

/** Analyses of these kinds don't keep a learning network in the network lists. */
const NON_READING_ANALYSIS_KINDS: readonly string[] = [
  'hypothesis',
  'dataFit',
  'timeSeries',
  'modelComparison',
  'acrossNetworks',
];

export interface ReleasedNetworks {
  model: Model;
  /** The names of the networks that became ordinary ones. */
  kept: string[];
  /** For each of them, how many cases of its own were removed. */
  casesRemoved: number[];
}

/** Generated networks whose analysis is gone become ordinary networks, without their own cases. */
export function releaseOrphanGeneratedNetworks(model: Model): ReleasedNetworks {
  const analyses = new Set(model.analyses?.map(({ id }) => id));
  const orphans = model.networks.filter(
    (network) => isGeneratedNetwork(network) && !analyses.has(generatingAnalysisId(network) ?? ''),
  );
  if (!orphans.length) return { model, kept: [], casesRemoved: [] };
  const belongs = (each: Case) => orphans.some(({ id }) => id === each.derivedFor?.network);
  return {
    model: {
      ...model,
      networks: model.networks.map((network) => {
        if (!orphans.includes(network)) return network;
        const { derivedFrom, ...own } = network;
        return own;
      }),
      dataSets: model.dataSets.filter((each) => !belongs(each)),
    },
    kept: orphans.map(({ name }) => name),
    casesRemoved: orphans.map(
      ({ id }) => model.dataSets.filter((each) => each.derivedFor?.network === id).length,
    ),
  };
}

interface OwnedLearningNetworks {
  model: Model;
  /** The names of the networks now shown under their analyses. */
  owned: string[];
  kept: { name: string; why: string }[];
}

/**
 * Puts learning networks under their analyses, but for those that the user built on. Only older files don't say whose a
 * learning network is.
 */
export function ownLearningNetworks(model: Model): OwnedLearningNetworks {
  const owned: string[] = [];
  const kept: OwnedLearningNetworks['kept'] = [];
  const networks = model.networks.map((network) => {
    const construct = model.constructs?.find((each) => each.network === network.id);
    if (!construct || network.ownedBy || isGeneratedNetwork(network)) return network;
    const why = whyUsersOwn(model, network, construct);
    if (why) kept.push({ name: network.name, why });
    else owned.push(network.name);
    return why ? network : { ...network, ownedBy: 'learning' as const };
  });
  return { model: owned.length ? { ...model, networks } : model, owned, kept };
}

function whyUsersOwn(model: Model, { id, nodes }: Network, construct: LearningConstruct): string | null {
  if (model.links?.some(({ sourceNetwork, targetNetwork }) => sourceNetwork === id || targetNetwork === id))
    return 'linked to another network';

  const learned = workingLikelihoodNodes(construct);
  for (const { node } of construct.data ?? []) learned.add(node);
  const isHere = ({ network, node }: { network?: string; node: string }) =>
    network ? network === id : nodes.some((each) => each.id === node);
  const isObserved = ({ derivedFor, observations, interventions = [] }: Case) =>
    !derivedFor &&
    (interventions.some(isHere) ||
      observations.some((each) => isHere(each) && !each.constantName && !learned.has(each.node)));
  if (model.dataSets.some(isObserved)) return 'a case holds an observation on it';

  const isRead = model.analyses?.some(
    ({ kind, scope }) =>
      !NON_READING_ANALYSIS_KINDS.includes(kind) &&
      (scope.networkId === id || scope.scopeNetworkIds?.includes(id)),
  );
  return isRead ? 'another analysis reads it' : null;
}

/** What the user is told of the networks that moved; null when none did. */
export function learningMoveNotice({
  owned,
  kept,
}: Pick<OwnedLearningNetworks, 'owned' | 'kept'>): string | null {
  if (!owned.length) return null;
  const one = owned.length === 1;
  const moved = `${owned.length} learning network${one ? ' is' : 's are'} now under ${
    one ? 'its analysis' : 'their analyses'
  } in Analyses, out of the network lists: ${owned.map((name) => `“${name}”`).join(', ')}.`;
  if (!kept.length) return moved;
  const several = kept.length > 1;
  const list = kept.map(({ name, why }) => `“${name}” (${why})`).join(', ');
  return `${moved} Kept as your own network${several ? 's' : ''}, because you built on ${several ? 'them' : 'it'}: ${list}.`;
}

/** Names of generated networks that older files give no title, by how the network's id ends. */
const OLDER_TITLES: [end: RegExp, title: string][] = [
  [/_pns$/, 'twin network (treated / control)'],
  [/_effects(_[A-Za-z0-9]+)?$/, 'pair network (world A / world B)'],
  [/_policy$/, 'policy network'],
  [/$/, 'twin network (factual / counterfactual)'],
];

/** Brings the generated networks of older files to today's form. */
export function migrateGeneratedNetworks(model: Model): Model {
  const networks = model.networks.map((network) => {
    const { derivedFrom } = network;
    if (!derivedFrom) return network;
    const { analysis, kind } = derivedFrom;
    const knowsAnalysis =
      !!analysis && !derivedFrom.analysisId && !!model.analyses?.some(({ id }) => id === analysis);
    const name = currentName(model, network);
    const causal = kind === 'causal' && network.kind !== 'causal';
    if (!knowsAnalysis && !causal && name === network.name) return network;
    return {
      ...network,
      name,
      ...(causal && { kind: 'causal' as const }),
      ...(knowsAnalysis && { derivedFrom: { ...derivedFrom, analysisId: analysis } }),
    };
  });
  return networks.every((each, i) => each === model.networks[i]) ? model : { ...model, networks };
}

function currentName(model: Model, { id, name, derivedFrom }: Network) {
  const source = networkById(model, derivedFrom?.source)?.name;
  if (!source || !name?.startsWith(`${source} - causal (`) || !name.endsWith(')')) return name;
  const title = derivedFrom?.title ?? OLDER_TITLES.find(([end]) => end.test(id))![1];
  return `${source} - ${title}`;
}

/** Analyses of a generated network are analyses of the network it came from. */
export function rescopeAnalysesToSources(model: Model): Model {
  const analyses = model.analyses?.map((analysis) => {
    const { showGenerated, ...rest } = analysis as typeof analysis & { showGenerated?: unknown };
    const networkId = sourceNetworkOf(model, rest.scope.networkId);
    if (networkId !== rest.scope.networkId) return { ...rest, scope: { ...rest.scope, networkId } };
    return 'showGenerated' in analysis ? rest : analysis;
  });
  const same = !analyses || analyses.every((each, i) => each === model.analyses![i]);
  return same ? model : { ...model, analyses };
}
