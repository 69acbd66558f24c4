import type { Case, Intervention, Network, Node, Observation } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { type Digest, digestOf, NOTHING, sumOf } from './digests';

type Setting = Observation | Intervention;

const EMPTY: never[] = [];

/**
 * What a case sets on a network: findings with weights and ranges, values of constants, do(). A dynamic network takes
 * its observations from its time table alone.
 */
export function caseDigest({ observations = EMPTY, interventions = EMPTY }: Case, network: Network): Digest {
  if (isDynamicNetwork(network)) return NOTHING;
  return sumOf([listDigest(observations, network), listDigest(interventions, network)]);
}

function listDigest(settings: Setting[], network: Network): Digest {
  if (!settings.length) return NOTHING;
  const { tagged, untagged, digests: known } = settingsByNetwork(settings);
  let digest = known.get(network);
  if (!digest) {
    const ids = nodeIdsOf(network);
    // Records of older files hold in every network that has the node.
    const own = [...(tagged.get(network.id) ?? EMPTY), ...untagged].filter(({ node }) => ids.has(node));
    known.set(network, (digest = sumOf(own.map(settingDigest))));
  }
  return digest;
}

interface ByNetwork {
  tagged: Map<string, Setting[]>;
  untagged: Setting[];
  /** What the list sets on each network. */
  digests: WeakMap<Network, Digest>;
}

const byNetwork = new WeakMap<Setting[], ByNetwork>();

function settingsByNetwork(settings: Setting[]): ByNetwork {
  let known = byNetwork.get(settings);
  if (known) return known;
  known = { tagged: new Map(), untagged: [], digests: new WeakMap() };
  for (const each of settings) {
    const list = each.network ? (known.tagged.get(each.network) ?? []) : known.untagged;
    list.push(each);
    if (each.network) known.tagged.set(each.network, list);
  }
  byNetwork.set(settings, known);
  return known;
}

const nodeIds = new WeakMap<Node[], ReadonlySet<string>>();

function nodeIdsOf({ nodes }: Network) {
  let ids = nodeIds.get(nodes);
  if (!ids) nodeIds.set(nodes, (ids = new Set(nodes.map(({ id }) => id))));
  return ids;
}

const digests = new WeakMap<Setting, Digest>();

function settingDigest(setting: Setting): Digest {
  let digest = digests.get(setting);
  if (!digest) digests.set(setting, (digest = digestOf(settingText(setting))));
  return digest;
}

function settingText(setting: Setting) {
  if (!('entries' in setting)) return JSON.stringify(['do', setting.node, setting.state, setting.value]);
  const { node, constantName, entries } = setting;
  const values = entries.map(({ value, weight = 1, censoring }) => [
    String(value),
    entries.length > 1 && weight,
    censoring?.min,
    censoring?.max,
  ]);
  return JSON.stringify([constantName ?? 'finding', node, values]);
}
