import type { Model, NetworkLink } from './documentTypes';

/** The names under which expressions read values that links pass to their node. */
export const DYNAMIC_NAME_PATTERN = /(?<!\w)dynamic_\w+/g;

/** The link passes a value to its target, whose expressions may read it; without a type it joins its ends. */
export function isValueLink({ type = 'Marginals' }: Pick<NetworkLink, 'type'>): boolean {
  return type !== 'Marginals';
}

/** The names that give the link's value: the one to write first, then the one by the source's id. */
export function dynamicLinkNames(model: Model, { sourceNetwork, sourceNode }: NetworkLink): string[] {
  const network = model.networks.find(({ id }) => id === sourceNetwork);
  const name = network?.nodes.find(({ id }) => id === sourceNode)?.name?.trim() || sourceNode;
  return [...new Set([`dynamic_${name.replace(/[^A-Za-z0-9_]/g, '_')}`, `dynamic_${sourceNode}`])];
}
