import type { Model, Network, NetworkLink, Node } from '../../../common/document/documentTypes';
import { isDiscreteNode } from '../../../common/document/nodeTypeClasses';
import { toldShareErrors } from '../../../common/results/toldShareErrors';
import { isStepLink } from '../links/stepLinks';
import { type NodeResultSource, sourceResult } from './dbnNodeResults';

/**
 * Node id → how far off the values may be that it takes of other networks, whose figures rest on draws: by step where each
 * has a link, one number or one for each state. `drawn`: the nodes that come with draws.
 */
export function errorsOfInputs(
  model: Model,
  { id: networkId, nodes }: Network,
  steps: number,
  resultOf: NodeResultSource | undefined,
  drawn: ReadonlyMap<string, unknown>,
): Record<string, number[][]> {
  const found = nodes.flatMap((node) => {
    const links = (model.links ?? []).filter(
      ({ targetNetwork, targetNode }) => targetNetwork === networkId && targetNode === node.id,
    );
    const byStep = new Map(links.filter(isStepLink).map((link) => [link.step, link]));
    const read = byStep.size ? Array.from({ length: steps }, (_, i) => byStep.get(i + 1)) : links.slice(-1);
    const errors = read.map((link) => errorsOfLink(model, node, link, resultOf, drawn.has(node.id)));
    return errors.flat().some((error) => error > 0) ? [[node.id, errors] as const] : [];
  });
  return Object.fromEntries(found);
}

/** So many draws of a source show as much of its noise. */
const SHOWN_BY_DRAWS = 200;

function errorsOfLink(
  model: Model,
  node: Node,
  link: NetworkLink | undefined,
  resultOf: NodeResultSource | undefined,
  isDrawn: boolean,
): number[] {
  const result = link && sourceResult(model, link, resultOf);
  const { exact, particleSamplingError = 0, standardDeviation } = result?.summaryStatistics ?? {};
  if (isDiscreteNode(node)) {
    const { states = [] } = node.configuration;
    if (!result || exact || isDrawn) return states.map(() => 0);
    const errors = toldShareErrors(result);
    return states.map((state) => errors[result.resultValues.findIndex(({ label }) => label === state)] ?? 0);
  }
  const isShown = isDrawn && particleSamplingError < (standardDeviation ?? 0) / Math.sqrt(SHOWN_BY_DRAWS);
  return [exact || isShown ? 0 : particleSamplingError];
}
