import type { EngineName, Model, Network } from './documentTypes';

/** Shown when all networks are calculated as one by the particle engine. */
export const TPX_COMBINED_BADGE = 'TRAVEX+';

const ENGINE_TITLES: Record<string, string> = {
  dd: 'DD',
  particle: 'TRAVEX',
  tpx: 'TRAVEX',
  'tpx+': TPX_COMBINED_BADGE,
};

/** What people read for an engine, by its name here or in stored analyses; "inFull" where there is room for words. */
export function engineTitle(engine: string, length?: 'inFull'): string {
  if (length && engine === 'dd') return 'Dynamic discretisation';
  return ENGINE_TITLES[engine] ?? engine.toUpperCase();
}

type Maybe<T> = T | null | undefined;

export interface EngineMix {
  combineAll: boolean;
  /** Both engines are at work. */
  mixed: boolean;
  dd: number;
  particle: number;
  perNetwork: { id: string; name: string; engine: EngineName; pinned: boolean }[];
}

export function isDynamicNetwork(network: Maybe<Pick<Network, 'kind'>>): boolean {
  return network?.kind === 'dynamic';
}

/** The model folds every network into one particle calculation. */
export function isCombineAll(model: Maybe<Model>): boolean {
  const particle = model?.settings?.particle;
  return particle?.crossNetwork === 'combineAll' || !!particle?.forceFullJoin;
}

/** Why dynamic discretisation cannot calculate the network. */
export function particleOnlyReason(model: Maybe<Model>, network: Maybe<Network>): string | undefined {
  if (!network) return undefined;
  if (isDynamicNetwork(network))
    return `“${network.name}” is a dynamic network: it is calculated over its time steps on the particle engine, which DD cannot do.`;
  const construct = model?.constructs?.find((each) => each.network === network.id);
  if (!construct) return undefined;
  return construct.kind === 'timeSeries'
    ? `“${network.name}” is a time series: it is calculated on the particle engine, which DD cannot do.`
    : `“${network.name}” learns from data: it is calculated on the particle engine, which DD cannot do.`;
}

/** The engine that calculates the network; `particle` says whether it is the default of the model. */
export function resolvedNetworkEngine(
  model: Maybe<Model>,
  network: Maybe<Network>,
  particle: boolean,
): EngineName {
  return isCombineAll(model) ? 'particle' : effectiveEngine(network, particle, model);
}

/** The network's engine as long as the model does not combine all networks. */
export function effectiveEngine(
  network: Maybe<Network>,
  particle: boolean,
  model?: Maybe<Model>,
): EngineName {
  if (model && particleOnlyReason(model, network)) return 'particle';
  return network?.settings?.engine ?? (particle ? 'particle' : 'dd');
}

export function modelDefaultEngine(model: Maybe<Model>): EngineName {
  // An analysis chooses the engine of what it generates for itself alone.
  const pinned = model?.networks.some(
    ({ settings, derivedFrom }) => settings?.engine === 'particle' && !derivedFrom,
  );
  return model?.settings?.engine ?? (pinned || isCombineAll(model) ? 'particle' : 'dd');
}

/** The model combines all networks, which its default engine cannot do. */
export function ddTpxMismatch(model: Maybe<Model>, particle: boolean): boolean {
  return !particle && isCombineAll(model);
}

/** Why the model cannot be calculated: a network on DD is linked with a dynamic network or a time series. */
export function ddLinkedToParticleOnly(model: Maybe<Model>, particle: boolean): string | undefined {
  return ddNetworksBesideSteps(model, particle).values().next().value;
}

/** The ids of all such networks on DD, with a sentence for each. */
export function ddNetworksBesideSteps(model: Maybe<Model>, particle: boolean): ReadonlyMap<string, string> {
  const found = new Map<string, string>();
  if (!model || isCombineAll(model)) return found;
  const networks = new Map(model.networks.map((network) => [network.id, network]));
  for (const { sourceNetwork, targetNetwork } of model.links ?? []) {
    const source = networks.get(sourceNetwork);
    const target = networks.get(targetNetwork);
    if (!source || !target) continue;
    for (const [only, other, word] of [
      [source, target, 'from'],
      [target, source, 'to'],
    ] as const) {
      const kind = steppedKind(model, only);
      if (kind && !found.has(other.id) && effectiveEngine(other, particle, model) === 'dd')
        found.set(
          other.id,
          `“${other.name}” is calculated with DD and is linked ${word} the ${kind} “${only.name}”, which only the particle engine calculates. DD cannot take part in a link with a ${kind}.`,
        );
    }
  }
  return found;
}

function steppedKind(model: Model, network: Network) {
  if (isDynamicNetwork(network)) return 'dynamic network';
  const isSeries = model.constructs?.some(
    (each) => each.network === network.id && each.kind === 'timeSeries',
  );
  return isSeries ? 'time series' : undefined;
}

/** Which networks each engine calculates. */
export function engineMix(model: Maybe<Model>, particle: boolean): EngineMix {
  const combineAll = isCombineAll(model);
  const own = (model?.networks ?? []).filter(({ derivedFrom }) => !derivedFrom);
  const perNetwork = own.map((network) => ({
    id: network.id,
    name: network.name ?? network.id,
    engine: resolvedNetworkEngine(model, network, particle),
    pinned: !!network.settings?.engine,
  }));
  const onParticles = perNetwork.filter(({ engine }) => engine === 'particle').length;
  const onDd = perNetwork.length - onParticles;
  return {
    combineAll,
    mixed: !combineAll && onDd > 0 && onParticles > 0,
    dd: onDd,
    particle: onParticles,
    perNetwork,
  };
}

export function simulationNodeCount(network: Maybe<Network>): number {
  return network?.nodes.filter(({ configuration }) => configuration.simulated).length ?? 0;
}
