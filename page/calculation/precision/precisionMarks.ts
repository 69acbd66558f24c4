import type { NodeRef, ParticleSettings } from '../../../common/document/documentTypes';

/** "must": the node has to meet the precision on its own; "ignore": it does not count. */
export type PrecisionMark = 'none' | 'must' | 'ignore';

type Settings = ParticleSettings | undefined;

const same = (a: NodeRef) => (b: NodeRef) => a.network === b.network && a.node === b.node;

export function precisionMark(settings: Settings, node: NodeRef): PrecisionMark {
  if (settings?.requiredNodes?.some(same(node))) return 'must';
  return settings?.ignoredNodes?.some(same(node)) ? 'ignore' : 'none';
}

/** The settings with this mark for the node, and no other. */
export function withPrecisionMark(
  settings: Settings,
  { network, node }: NodeRef,
  mark: PrecisionMark,
): ParticleSettings {
  const { requiredNodes = [], ignoredNodes = [], ...others } = settings ?? {};
  const isOther = (each: NodeRef) => !same({ network, node })(each);
  const listed = (nodes: NodeRef[], on: boolean) => [
    ...nodes.filter(isOther),
    ...(on ? [{ network, node }] : []),
  ];
  const required = listed(requiredNodes, mark === 'must');
  const ignored = listed(ignoredNodes, mark === 'ignore');
  return {
    ...others,
    ...(required.length && { requiredNodes: required }),
    ...(ignored.length && { ignoredNodes: ignored }),
  };
}
