import { useMemo } from 'react';
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Network } from '../../../common/document/documentTypes';
import { changePlaces, isRecord, mapEntries } from '../../model/document/changePlaces';
import { useModelStore } from '../../model/store/modelStore';

/** Their results name nodes beside telling their ids. */
const NAMING_KINDS: ReadonlySet<string> = new Set([
  'sensitivity',
  'dependency',
  'bivariate',
  'risk',
  'responseSurface',
]);

/** The analysis with its result's nodes under the names that they have now; those that are gone keep theirs. */
export function withCurrentNames<A extends Analysis>(networks: readonly Network[], analysis: A): A {
  if (!NAMING_KINDS.has(analysis.kind)) return analysis;
  const { networkId } = analysis.scope;
  const { targetNode, targetNetwork = networkId } = analysis.settings;
  const byNetwork = new Map(
    networks.map(({ id, nodes }) => [id, new Map(nodes.map((node) => [node.id, node.name || node.id]))]),
  );
  const nameOf = (node: unknown, network: unknown = networkId) =>
    byNetwork.get(network as string)?.get(node as string);
  const inValue = (value: unknown): unknown => {
    const inner = mapEntries(value, (entry) => inValue(entry));
    if (!isRecord(inner)) return inner;
    const names = {
      name: nameOf(inner.node, inner.network),
      sensitivityName: nameOf(inner.sensitivityNode, inner.sensitivityNetwork),
      targetName: nameOf(targetNode, targetNetwork),
    };
    return Object.entries(names).reduce(
      (changed, [place, name]) => changePlaces(changed, [place], (before) => name ?? before),
      inner,
    );
  };
  return changePlaces(analysis, ['data'], inValue);
}

export function useCurrentNames<A extends Analysis>(analysis: A): A {
  const networks = useModelStore((state) => state.model.networks);
  return useMemo(() => withCurrentNames(networks, analysis), [networks, analysis]);
}
