import type {
  DataTable,
  Model,
  Network,
  NodeConfiguration,
  Observation,
} from '../../../common/document/documentTypes';
import { keptFor } from '../../../common/lists/keptFor';
import { caseById, networkById } from '../document/modelLookUps';
import { shortHash } from '../storage/textHash';

/**
 * What the network calculates, as text: names, places and notes do not count. Stored with results and
 * analyses, so its form must not change. Made of kept pieces, since an edit changes few nodes.
 */
export const networkFingerprint = keptFor((network: Network): string => {
  const nodes = network.nodes.map(
    ({ id, configuration }) => `[${JSON.stringify(id)},${configurationText(configuration)}]`,
  );
  const links = JSON.stringify(network.links ?? []);
  return `{"n":[${nodes.join(',')}],"l":${links},"s":${JSON.stringify(network.settings ?? null)}}`;
});

const configurationText = keptFor((configuration: NodeConfiguration) => JSON.stringify(configuration));

const ofObservations = new WeakMap<Observation[], WeakMap<Network, string>>();

/**
 * What is observed on a network in a case, as text; do() settings do not count. Stored like the network's
 * fingerprint, so its form must not change.
 */
export function observationFingerprint(model: Model, caseId: string, networkId: string): string {
  const observations = caseById(model, caseId)?.observations;
  const network = networkById(model, networkId);
  if (!observations?.length || !network) return '[]';
  let ofList = ofObservations.get(observations);
  if (!ofList) ofObservations.set(observations, (ofList = new WeakMap()));
  let text = ofList.get(network);
  if (text === undefined) ofList.set(network, (text = observationsText(observations, network)));
  return text;
}

function observationsText(observations: Observation[], network: Network) {
  const nodes = new Set(network.nodes.map(({ id }) => id));
  const own = observations.filter((each) =>
    each.network ? each.network === network.id : nodes.has(each.node),
  );
  const rows = own.map(({ node, constantName = '', entries }) => ({
    n: node,
    c: constantName,
    e: entries.map(({ value, weight = 1 }) => [value, weight]),
  }));
  const key = ({ n, c }: (typeof rows)[number]) => `${n}\0${c}`;
  return JSON.stringify(rows.sort((a, b) => key(a).localeCompare(key(b))));
}

/** Tells data tables apart without a copy of their rows. */
export const tableFingerprint = keptFor(({ columns, rows }: DataTable): string => {
  const content = JSON.stringify([columns, rows]);
  return `${content.length} ${shortHash(content)}`;
});

export type FingerprintsByNetwork = Record<string, string>;

/** The fingerprints of the networks, and of what a case observes on them. */
export function calculationInputs(
  model: Model,
  caseId: string,
  networks: Network[] = model.networks,
): { fp: FingerprintsByNetwork; obs: FingerprintsByNetwork } {
  return {
    fp: Object.fromEntries(networks.map((network) => [network.id, networkFingerprint(network)])),
    obs: Object.fromEntries(networks.map(({ id }) => [id, observationFingerprint(model, caseId, id)])),
  };
}

/** Every network is there as it was. */
export function sameNetworks(model: Model, fp: FingerprintsByNetwork): boolean {
  return Object.entries(fp).every(([id, text]) => {
    const network = networkById(model, id);
    return !!network && networkFingerprint(network) === text;
  });
}

/** The case observes on every network what it did. */
export function sameObservations(model: Model, caseId: string, obs: FingerprintsByNetwork): boolean {
  return Object.entries(obs).every(([id, text]) => observationFingerprint(model, caseId, id) === text);
}
