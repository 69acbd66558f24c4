import type { Case, Model, Network } from '../../../common/document/documentTypes';
import { keptFor } from '../../../common/lists/keptFor';
import { entryIndex } from '../cases/observationIndex';
import { networkById } from '../document/modelLookUps';
import { generatingAnalysisId, isGeneratedNetwork, sourceNetworkOf } from './generatedNetworks';

type MaybeNetwork = Network | null | undefined;

export function isLearningOwned(network: MaybeNetwork): boolean {
  return network?.ownedBy === 'learning';
}

/** The network is shown under its analysis, not in the network lists. */
export function isAnalysisOwnedNetwork(model: Model, network: MaybeNetwork): boolean {
  if (!network) return false;
  if (isLearningOwned(network)) {
    const owners = [network.id, network.seriesViewOf?.network];
    if (model.constructs?.some((construct) => construct.network && owners.includes(construct.network)))
      return true;
  }
  if (!isGeneratedNetwork(network)) return false;
  const analysisId = generatingAnalysisId(network);
  return !!model.analyses?.some(({ id }) => id === analysisId);
}

export function isLearningNetwork(model: Model, network: MaybeNetwork): boolean {
  if (!network) return false;
  if (isLearningOwned(network)) return true;
  return isGeneratedNetwork(network) && !!model.constructs?.some((each) => each.network === network.id);
}

/** The networks that no analysis owns. */
export function userNetworks(model: Model): Network[] {
  return model.networks.filter((network) => !isAnalysisOwnedNetwork(model, network));
}

/** Each has the colour of its place here: the user's own are told apart, however many networks analyses made. */
export const networksByColor = keptFor((model: Model): Network[] => {
  const own = userNetworks(model);
  const isOwn = new Set(own);
  return [...own, ...model.networks.filter((network) => !isOwn.has(network))];
});

/** The user's own networks and those that learning analyses own. */
export const withoutGeneratedNetworks = keptFor((model: Model) =>
  modelOfNetworks(model, (network) => isLearningOwned(network) || !isAnalysisOwnedNetwork(model, network)),
);

/** The user's own networks and the learning networks that are linked with others. */
export const linkableNetworksModel = keptFor((model: Model) => {
  const linked = new Set(
    (model.links ?? []).flatMap(({ sourceNetwork, targetNetwork }) =>
      sourceNetwork === targetNetwork ? [] : [sourceNetwork, targetNetwork],
    ),
  );
  return modelOfNetworks(
    model,
    (network) =>
      (isLearningOwned(network) && linked.has(network.id)) || !isAnalysisOwnedNetwork(model, network),
  );
});

/** Where the network lists show a network: itself, its source, or else the first of the user's own. */
export function visibleNetworkFor(model: Model, networkId: string): string {
  const network = networkById(model, networkId);
  if (!isAnalysisOwnedNetwork(model, network)) return networkId;
  const source = sourceNetworkOf(model, networkId);
  const own = userNetworks(model);
  return (own.find(({ id }) => id === source) ?? own[0])?.id ?? networkId;
}

/** The workspace that the model opens on. */
export function modelOpensOn(model: Model): NonNullable<NonNullable<Model['view']>['opensOn']> {
  const allOwned = model.networks.length > 0 && !userNetworks(model).length;
  return model.view?.opensOn ?? (allOwned ? 'analyses' : 'model');
}

/** The networks that the status bar counts: an analysis's own only when they hold results. */
export function countedNetworks(model: Model): Network[] {
  const hasResult = (network: Network) =>
    model.dataSets.some(({ results }) => results?.length && entryIndex(results).tagged.has(network.id));
  return model.networks.filter((network) => !isAnalysisOwnedNetwork(model, network) || hasResult(network));
}

/** The user's own cases. */
export function ownCases(model: Model): Case[] {
  return model.dataSets.filter((each) => !each.derivedFor);
}

export const withoutDerivedCases = keptFor((model: Model) => {
  const dataSets = ownCases(model);
  return dataSets.length === model.dataSets.length ? model : { ...model, dataSets };
});

/** Whether the network was generated for other cases alone. */
export function isForOtherCases({ derivedFrom }: Network, { uid, id }: Pick<Case, 'uid' | 'id'>): boolean {
  return !!derivedFrom?.cases && !derivedFrom.cases.includes(uid ?? id);
}

/** A derived case holds for its own network; an ordinary one for the networks without derived cases. */
export function caseAppliesToNetwork(model: Model, network: Network, each: Case): boolean {
  if (isForOtherCases(network, each)) return false;
  return each.derivedFor
    ? each.derivedFor.network === network.id
    : !networksWithDerivedCases(model.dataSets).has(network.id);
}

/** Network id → the network's name without what all the names share. */
export function distinctNetworkLabels(networks: Pick<Network, 'id' | 'name'>[]): Map<string, string> {
  const names = networks.map(({ name }) => name);
  const [start, end] = names.length > 1 ? [sharedStart(names), sharedEnd(names)] : [0, 0];
  return new Map(
    networks.map(({ id, name }) => [
      id,
      name.slice(start, Math.max(start, name.length - end)).trim() || name,
    ]),
  );
}

const SEPARATORS = [': ', ' - ', ', '];

/** Length of the beginning that all names share, up to its last separator. */
function sharedStart(names: string[]) {
  const shared = commonLength(names, (name, i) => name[i]);
  const start = names[0].slice(0, shared);
  return Math.max(
    ...SEPARATORS.map((separator) =>
      start.includes(separator) ? start.lastIndexOf(separator) + separator.length : 0,
    ),
  );
}

/** Length of the end that all names share, from its first separator on. */
function sharedEnd(names: string[]) {
  const shared = commonLength(names, (name, i) => name[name.length - 1 - i]);
  const end = names[0].slice(names[0].length - shared);
  return Math.max(
    ...SEPARATORS.map((separator) => (end.includes(separator) ? end.length - end.indexOf(separator) : 0)),
  );
}

function commonLength(names: string[], at: (name: string, i: number) => string) {
  const most = Math.min(...names.map(({ length }) => length));
  let length = 0;
  while (length < most && names.every((name) => at(name, length) === at(names[0], length))) length++;
  return length;
}

const networksWithDerivedCases = keptFor(
  (dataSets: Case[]) => new Set(dataSets.flatMap((each) => each.derivedFor?.network ?? [])),
);

function modelOfNetworks(model: Model, stays: (network: Network) => boolean): Model {
  const networks = model.networks.filter(stays);
  if (networks.length === model.networks.length) return model;
  const ids = new Set(networks.map(({ id }) => id));
  const links = model.links?.filter(
    ({ sourceNetwork, targetNetwork }) => ids.has(sourceNetwork) && ids.has(targetNetwork),
  );
  return { ...model, networks, links };
}
