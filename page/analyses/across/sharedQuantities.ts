import type { Model } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import { networkById } from '../../model/document/modelLookUps';
import { workingNodeIds } from '../../model/learning/workingNodes';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { isGeneratedNetwork } from '../../model/networks/generatedNetworks';
import { upstreamNetworks } from '../../model/networks/networkOrder';

/** What a new node is called until somebody gives it an id: in another network it says nothing. */
const NUMBERED_ID = /^node_\d+$/;

/** A quantity that several networks have: a node with the same id, and with the same name where ids are only numbers. */
export interface SharedQuantity {
  node: string;
  name: string;
  /** In the order of the model. */
  networks: string[];
}

/**
 * The quantities of two or more networks, those of most networks first and what was learned before the rest. Copies
 * that an analysis made for itself would only be compared with themselves.
 */
export function sharedNodeIds(model: Model): SharedQuantity[] {
  const found = new Map<string, SharedQuantity & { isLearned: boolean }>();
  for (const network of model.networks) {
    if (isGeneratedNetwork(network) || isDynamicNetwork(network) || network.unrolledFrom) continue;
    const construct = constructOfNetwork(model, network.id);
    const working = new Set(workingNodeIds(construct));
    for (const { id, name } of network.nodes) {
      if (working.has(id)) continue;
      const isLearned = entryOf(construct?.roles, id)?.role === 'parameter';
      const key = NUMBERED_ID.test(id) ? `${id} ${name.trim().toLowerCase()}` : id;
      const quantity = found.get(key) ?? { node: id, name: name || id, networks: [], isLearned };
      quantity.networks.push(network.id);
      found.set(key, quantity);
    }
  }
  return [...found.values()]
    .filter(({ networks }) => networks.length >= 2)
    .sort(
      (a, b) =>
        b.networks.length - a.networks.length ||
        Number(b.isLearned) - Number(a.isLearned) ||
        a.name.localeCompare(b.name),
    )
    .filter(({ node }, i, all) => all.findIndex((each) => each.node === node) === i)
    .map(({ isLearned: _, ...quantity }) => quantity);
}

/** Why the results of the networks say something of one another, so that they can't be compared as if apart. */
export function dependenceNote(model: Model, networkIds: readonly string[]): string | undefined {
  const nameOf = (id: string) => networkById(model, id)?.name || id;
  const sources = networkIds.map((id) => upstreamNetworks(model, id));
  for (const a of networkIds)
    for (const [i, b] of networkIds.entries())
      if (a !== b && sources[i].includes(a))
        return `${nameOf(a)} feeds ${nameOf(b)}, so their results are not independent.`;
  for (const [i, a] of networkIds.entries())
    for (const [k, b] of networkIds.entries()) {
      const common = k > i && sources[i].find((id) => sources[k].includes(id));
      if (common)
        return `${nameOf(a)} and ${nameOf(b)} are both fed by ${nameOf(common)}, so their results are not independent.`;
    }
  return undefined;
}

/** Says when networks learn from the same rows: to compare them as if apart would count the data twice. */
export function sameDataNote(model: Model, networkIds: readonly string[]): string | undefined {
  const firstWith = new Map<string, string>();
  for (const id of networkIds) {
    const { rows } = constructOfNetwork(model, id)?.spec ?? {};
    if (!rows?.length) continue;
    const data = JSON.stringify(rows);
    const other = firstWith.get(data);
    if (other) {
      const [a, b] = [other, id].map((each) => networkById(model, each)?.name || each);
      return `${a} and ${b} learn from the same data, which this comparison counts twice, as if each had data of its own. A model comparison tells which of them the data favour.`;
    }
    firstWith.set(data, id);
  }
  return undefined;
}
