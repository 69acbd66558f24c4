import type { Case, Model, Network } from '../../../common/document/documentTypes';

export function caseById(model: Model, caseId: string | null | undefined): Case | undefined {
  return caseId ? model.dataSets.find(({ id }) => id === caseId) : undefined;
}

export function networkById(model: Model, networkId: string | null | undefined): Network | undefined {
  return networkId ? model.networks.find(({ id }) => id === networkId) : undefined;
}

/** The model with one network changed; the same model when the change gives the same network. */
export function withNetwork(model: Model, networkId: string, change: (network: Network) => Network): Model {
  const network = networkById(model, networkId);
  const changed = network && change(network);
  if (!changed || changed === network) return model;
  return { ...model, networks: model.networks.map((each) => (each === network ? changed : each)) };
}

/** The case without the findings, do() settings and results that name one of the networks. */
export function withoutNetworks(each: Case, networkIds: ReadonlySet<string>): Case {
  const stays = ({ network }: { network?: string }) => !network || !networkIds.has(network);
  return {
    ...each,
    observations: each.observations.filter(stays),
    ...(each.interventions && { interventions: each.interventions.filter(stays) }),
    results: each.results.filter(stays),
  };
}
