import type { Case, Intervention, Network, Node, Observation } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { keptFor } from '../../../common/lists/keptFor';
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
    const ids = idsOf(network.nodes);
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

const settingsByNetwork = keptFor((settings: Setting[]): ByNetwork => {
  const known: ByNetwork = { tagged: new Map(), untagged: [], digests: new WeakMap() };
  for (const each of settings) {
    const list = each.network ? (known.tagged.get(each.network) ?? []) : known.untagged;
    list.push(each);
    if (each.network) known.tagged.set(each.network, list);
  }
  return known;
});

const idsOf = keptFor((nodes: Node[]): ReadonlySet<string> => new Set(nodes.map(({ id }) => id)));

const settingDigest = keptFor((setting: Setting): Digest => digestOf(settingText(setting)));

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
