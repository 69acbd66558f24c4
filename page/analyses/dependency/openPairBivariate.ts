/*
 * Finds or creates the bivariate analysis of a node pair and opens it, so that asking again for
 * the same pair, scope and case leads back to the same analysis.
 */
import type { AnalysisScope } from '../../../common/document/analysisTypes';
import { useModelStore } from '../../model/store/modelStore';
import { bivariateKind } from '../bivariate/bivariateKind';
import { type NodeRef, nodeRefList } from '../blocks/nodeRefs';
import { KEY_SEP } from '../particles/particleScope';

/** Opens the bivariate analysis of two nodes; a new one when there is none in this scope and case. */
export function openPairBivariate(
  pair: readonly [NodeRef, NodeRef],
  { networkId, dataSetId = '' }: Pick<AnalysisScope, 'networkId' | 'dataSetId'>,
): void {
  const { model, addAnalysis, openAnalysis } = useModelStore.getState();
  const keys = new Set(pair.map(keyOf));
  const known = model.analyses?.find(({ kind, scope, settings }) => {
    const nodes = nodeRefList(settings.nodes);
    // The order of the nodes does not matter. The size check is needed because a stored pair a, a
    // has length 2 and each of its nodes is among the keys of a, b.
    return (
      kind === 'bivariate' &&
      scope.networkId === networkId &&
      (scope.dataSetId ?? '') === dataSetId &&
      nodes.length === 2 &&
      new Set(nodes.map(keyOf)).size === 2 &&
      nodes.every((node) => keys.has(keyOf(node)))
    );
  });
  const nodes = pair.map(({ node, network }) => ({ node, network }));
  const id =
    known?.id ??
    addAnalysis({
      kind: 'bivariate',
      title: bivariateKind.title,
      scope: { networkId, dataSetId },
      settings: { nodes, dataSetId },
    });
  if (id) openAnalysis(id);
}

function keyOf({ node, network = '' }: NodeRef) {
  // A missing network counts as an empty one. The separator keeps "ab" with "c" apart from "a"
  // with "bc".
  return network + KEY_SEP + node;
}
