import type { Case, Intervention, Network, Node, Observation } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { type Digest, digestOf, NOTHING, sumOf } from './digests';

type Setting = Observation | Intervention;

const EMPTY: Setting[] = [];

/**
 * What a case sets on a network: findings with weights and ranges, values of constants, do(). A dynamic network takes
 * its observations from its time table alone.
 */
export function caseDigest({ observations, interventions }: Case, network: Network): Digest {
  if (isDynamicNetwork(network)) return NOTHING;
  const own = [observations, interventions].flatMap((list: Setting[] = EMPTY) => {
    if (!list.length) return [];
    const { tagged, untagged } = settingsByNetwork(list);
    const named = tagged.get(network.id) ?? EMPTY;
    // Records of older files hold in every network that has the node.
    return untagged.length ? [...named, ...untagged] : named;
  });
  if (!own.length) return NOTHING;
  const ids = nodeIdsOf(network);
  return sumOf(own.filter(({ node }) => ids.has(node)).map(settingDigest));
}

interface ByNetwork {
  tagged: Map<string, Setting[]>;
  untagged: Setting[];
}

const byNetwork = new WeakMap<Setting[], ByNetwork>();

function settingsByNetwork(settings: Setting[]): ByNetwork {
  let known = byNetwork.get(settings);
  if (known) return known;
  known = { tagged: new Map(), untagged: [] };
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
