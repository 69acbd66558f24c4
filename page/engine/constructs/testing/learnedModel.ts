/*
 * Builds the smallest document with one learned network, for tests that need a whole model around
 * a construct. The keys of `roles` become its nodes, and `results` fill its single case by node
 * id; `figure` makes the statistics for such a result.
 */
import type { Model, Node } from '../../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../../common/document/learningTypes';
import type { LearnedNode, NodeResult } from '../../../../common/document/resultTypes';

interface Learned extends Pick<LearningConstruct, 'kind' | 'roles'> {
  spec: object;
  /** By node id. */
  results?: Record<string, Partial<NodeResult>>;
  learning?: LearnedNode[];
}

/** A model with one learned network, whose nodes are those with a role. */
export function learnedModel({ kind, spec, roles = {}, results = {}, learning }: Learned) {
  const construct: LearningConstruct = { id: 'construct1', kind, network: 'net', group: '', spec, roles };
  const nodes = Object.keys(roles).map(
    (id): Node => ({ id, name: `The ${id}`, configuration: { type: 'ContinuousInterval' } }),
  );
  // A result's own fields are spread last, so they win over the defaults, and `diagnostics` exists
  // only when `learning` is given.
  const model: Model = {
    networks: [{ id: 'net', name: 'Learned', nodes, links: [] }],
    dataSets: [
      {
        id: 'Case 1',
        observations: [],
        results: Object.entries(results).map(([node, result]) => ({
          network: 'net',
          node,
          resultValues: [],
          ...result,
        })),
        ...(learning && { diagnostics: { net: { routing: { learning } } } }),
      },
    ],
    constructs: [construct],
  };
  // This is the very object that the model lists, not a copy.
  return { model, construct };
}

/** Statistics of a figure with its 95 % interval. */
export function figure(mean: number, sd = 1): Partial<NodeResult> {
  // A mean of 10 with a deviation of 2 gives 6 and 14.
  const percentiles = { 2.5: mean - 2 * sd, 97.5: mean + 2 * sd };
  return { summaryStatistics: { mean, standardDeviation: sd, median: mean, percentiles } };
}
