import type { Model } from '../../../common/document/documentTypes';
import { effectiveEngine } from '../../../common/document/engineChoice';
import { coversEveryNetwork } from '../../engine/planning/planStages';
import { loadFunctionsMeta } from '../../model/bridge/functionsCatalogue';
import { networkNeedsCalc } from '../../model/cases/caseCalcStatus';
import { downstreamNetworks } from '../../model/networks/networkOrder';
import { isAnalysisOwnedNetwork } from '../../model/networks/ownedNetworks';
import type { RunRequest } from '../../model/store/storeRecords';

/** What one calculation covers. */
export interface CalculationScope {
  caseIds: string[];
  /** Null for every network. */
  networkIds: string[] | null;
}

/** What the request covers; null when there is nothing to calculate. */
export function scopeOfRequest(model: Model, request: RunRequest): CalculationScope | null {
  const { stage, only } = request;
  const full = { networkIds: null, caseIds: model.dataSets.map(({ id }) => id) };
  const scope = stage ?? (isFullScopeRequest(request) ? full : changeDrivenScope(model));
  if (!scope) return null;
  const asked = scope.networkIds ?? networksWithNodes(model).map(({ id }) => id);
  const networkIds = asked.filter((id) => !only || only.includes(id));
  if (!networkIds.length) return null;
  return { caseIds: scope.caseIds, networkIds: coversEveryNetwork(model, networkIds) ? null : networkIds };
}

/** Such a request calculates everything, whether or not it has results. */
export function isFullScopeRequest({ refine, sharpen, force, takeOffered, takeOffers }: RunRequest): boolean {
  return !!(refine || sharpen || force || takeOffered || takeOffers?.length);
}

/** The cases that lack results, and the networks that lack them with all that read those; null when none does. */
function changeDrivenScope(model: Model): CalculationScope | null {
  const setAside = setAsideNetworks(model);
  const candidates = model.networks.filter(({ id }) => !setAside.has(id));
  const changed = new Set<string>();
  const cases = model.dataSets.filter((each) => {
    const missing = candidates.filter((network) => networkNeedsCalc(network, each));
    for (const { id } of missing) changed.add(id);
    return missing.length > 0;
  });
  if (!cases.length) return null;
  const reached = new Set([...changed].flatMap((id) => [id, ...downstreamNetworks(model, id)]));
  const networkIds = [...reached].filter((id) => !setAside.has(id));
  const isAll = !setAside.size && networkIds.length >= networksWithNodes(model).length;
  return { caseIds: cases.map(({ id }) => id), networkIds: isAll ? null : networkIds };
}

/** What analyses own and calculate themselves; not those that feed a network of the user. */
function setAsideNetworks(model: Model): ReadonlySet<string> {
  const owned = new Set(
    model.networks.filter((network) => isAnalysisOwnedNetwork(model, network)).map(({ id }) => id),
  );
  const feeding = (model.links ?? [])
    .filter(
      ({ sourceNetwork, targetNetwork }) => sourceNetwork !== targetNetwork && !owned.has(targetNetwork),
    )
    .map(({ sourceNetwork }) => sourceNetwork);
  for (const id of feeding) owned.delete(id);
  return owned;
}

function networksWithNodes({ networks }: Model) {
  return networks.filter(({ nodes }) => nodes.length);
}

/** The networks among these (all, without a list) that dynamic discretisation calculates. */
export function ddNetworksAmong(
  model: Model,
  networkIds: readonly string[] | null,
  particle = false,
): string[] {
  return networksWithNodes(model)
    .filter((network) => !networkIds || networkIds.includes(network.id))
    .filter((network) => effectiveEngine(network, particle, model) === 'dd')
    .map(({ id }) => id);
}

/** The finest convergence that any of the networks (all, without a list) is to reach. */
export function smallestConvergence(model: Model, networkIds?: readonly string[] | null): number {
  const ofModel = model.settings?.convergence ?? 0.01;
  const own = model.networks
    .filter(({ id }) => !networkIds || networkIds.includes(id))
    .map(({ settings }) => settings?.convergence ?? ofModel);
  return own.length ? Math.min(...own) : ofModel;
}

/** The check of expressions needs the engine's catalogue, but does without when there is none. */
export async function prepareCheck(): Promise<void> {
  await loadFunctionsMeta().catch(() => null);
}
