import type { Model } from '../../../common/document/documentTypes';
import { networkById } from '../../model/document/modelLookUps';
import { linkableNetworksModel } from '../../model/networks/ownedNetworks';

/**
 * Network id → its place in the order of calculation, from 1. A network comes after all that it reads; those
 * that read one another follow at once, in model order.
 */
export function calcOrderNumbers({
  networks,
  links = [],
}: Pick<Model, 'networks' | 'links'>): Map<string, number> {
  const sources = new Map(networks.map(({ id }) => [id, new Set<string>()]));
  for (const { sourceNetwork, targetNetwork } of links)
    if (sources.has(sourceNetwork)) sources.get(targetNetwork)?.add(sourceNetwork);
  const order = new Map<string, number>();
  for (let waiting = [...sources.keys()]; waiting.length; ) {
    const ready = waiting.filter((id) => [...sources.get(id)!].every((source) => order.has(source)));
    for (const id of ready.length ? ready : waiting) order.set(id, order.size + 1);
    waiting = waiting.filter((id) => !order.has(id));
  }
  return order;
}

/**
 * The place of one network in that order; 0 for one that the model does not have. The model map numbers only the networks
 * that it shows, so those that analyses made count for themselves alone.
 */
export function networkCalcOrder(model: Model, networkId: string): { index: number; total: number } {
  const onMap = linkableNetworksModel(model);
  const counted = networkById(onMap, networkId) ? onMap : model;
  return { index: calcOrderNumbers(counted).get(networkId) ?? 0, total: counted.networks.length };
}
