import type { Network, Node } from '../../../common/document/documentTypes';
import { nodeParents } from '../../../common/document/parentCombinations';
import { joinCall, parseExpressionCall } from '../../../common/expressions/expressionCall';
import { RANKED_AGGREGATIONS } from '../../../common/functions/rankedMeans';

// Tables of ranked nodes with parents: typed by hand, or compiled from an elicitation.

type Maybe<T> = T | null | undefined;

export function isRankedWithParents(network: Maybe<Network>, node: Maybe<Node>): boolean {
  if (!network || node?.configuration.type !== 'Ranked') return false;
  return network.links.some(({ child }) => child === node.id);
}

export function isCompiledRankedTable(network: Maybe<Network>, node: Maybe<Node>): boolean {
  return isManualRankedTable(network, node) && hasCompiledMark(node!);
}

export function isHandRankedTable(network: Maybe<Network>, node: Maybe<Node>): boolean {
  return isManualRankedTable(network, node) && !hasCompiledMark(node!);
}

/** Asks the elicitation fit for the ranked expression behind a grid that was typed by hand. */
export function rankedTableFitRequest(network: Network, node: Node) {
  return {
    child: { id: node.id, type: 'Ranked' as const, states: statesOf(node) },
    parents: nodeParents(network, node).map((parent) => ({
      id: parent.id,
      type: parent.configuration.type,
      states: statesOf(parent),
    })),
    storedTable: (node.configuration.table?.probabilities ?? []).map((row) => [...row]),
    model: { link: 'auto' as const },
  };
}

/**
 * A ranked node's expression after parents went: the mean goes on over those that are left. Without any, or for another
 * expression, it stays as it is.
 */
export function rankedMeanWithout(expression: string, gone: ReadonlySet<string>): string {
  const law = parseExpressionCall(expression);
  const mean = parseExpressionCall(law?.args[0]);
  const isMean = RANKED_AGGREGATIONS.some(({ key }) => key === mean?.token);
  if (law?.token !== 'TNormal' || !mean || !isMean) return expression;
  // Two weights before all parents, or one before each.
  const isMixture = mean.token === 'mixminmax';
  const kept = mean.args.filter((arg, i, args) => !gone.has(isMixture || i % 2 ? arg : args[i + 1]));
  if (kept.length === mean.args.length || kept.length < (isMixture ? 3 : 2)) return expression;
  return joinCall(law.token, [joinCall(mean.token, kept), ...law.args.slice(1)]);
}

function isManualRankedTable(network: Maybe<Network>, node: Maybe<Node>) {
  return isRankedWithParents(network, node) && node!.configuration.table?.type === 'Manual';
}

function hasCompiledMark({ configuration }: Node) {
  return String(configuration.table?.elicitation?.compiled ?? '').startsWith('manual:');
}

function statesOf({ configuration }: Node) {
  return [...(configuration.states ?? [])];
}
