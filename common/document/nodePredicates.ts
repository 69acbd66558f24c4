import { parseExpressionCall } from '../expressions/expressionCall';
import { expressionNodeReferences, SUMMARY_TOKENS } from '../expressions/nodeReferences';
import type { DdSettings, Network, Node, TimeRole } from './documentTypes';

/** The settings of dynamic discretisation that a network may set for itself. */
export const NETWORK_DD_SETTING_KEYS: readonly (keyof DdSettings)[] = [
  'iterations',
  'convergence',
  'tolerance',
  'splitMetric',
];

export function isContinuousNode({ configuration }: Node): boolean {
  return configuration.type === 'ContinuousInterval' || configuration.type === 'IntegerInterval';
}

export function isSimulationNode({ configuration }: Node): boolean {
  return configuration.simulated === true;
}

/** Whether a mean and percentiles say something about the node. */
export function hasSummaryValue(node: Node): boolean {
  return isContinuousNode(node) || node.configuration.type === 'DiscreteReal';
}

export function stateCount({ configuration }: Node): number {
  return configuration.states?.length ?? 0;
}

export function nodeTypeDisplayName({ configuration: { type } }: Node): string {
  if (type === 'ContinuousInterval') return 'Continuous';
  return type === 'IntegerInterval' ? 'Integer' : type;
}

export function timeRoleOf({ timeRole = 'dynamic' }: Node): TimeRole {
  return timeRole;
}

/** Whether the node only sums up the results of others: it reads them one-way and takes no findings. */
export function isSummaryNode(network: Network, node: Node): boolean {
  const { table } = node.configuration;
  const expressions = table?.expressions ?? [];
  // A grid may keep the expression that it took the place of.
  const isGrid = table?.type === 'Manual' && !isSimulationNode(node);
  if (!expressions.length || isGrid) return false;
  const references = expressions.map(expressionNodeReferences);
  const read = new Set(references.flat());
  return (
    network.links.every(({ parent, child }) => child !== node.id || read.has(parent)) &&
    expressions.every((expression, i) => {
      const token = parseExpressionCall(expression)?.token ?? '';
      return SUMMARY_TOKENS.includes(token) || (token === 'Arithmetic' && references[i].length > 0);
    })
  );
}
