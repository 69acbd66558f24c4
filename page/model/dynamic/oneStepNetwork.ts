import type { Network, Node } from '../../../common/document/documentTypes';
import { parentLinksOf } from '../../../common/document/parentCombinations';
import { lagOf, lagsByParent } from './lagRules';

/** A read of an earlier step, or a quoted text, which stays. */
const READS = /"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|\bPrevious\s*\(\s*(\w+)\s*(?:,\s*(\d+)\s*)?\)/gs;

/**
 * A node of a dynamic network with its parents, as an ordinary network: what it reads of an earlier step is a parent of
 * its own. So the engine can work out the node's table, which is the same at every step.
 */
export function oneStepNetwork(network: Network, node: Node): Network {
  const links = parentLinksOf(network, node.id);
  const taken = new Set(network.nodes.map(({ id }) => id));
  const ids = new Map<string, string>();
  for (const link of links) {
    const lag = lagOf(link);
    let id = lag > 0 ? `${link.parent}_${lag}` : link.parent;
    while (lag > 0 && taken.has(id)) id += '_';
    ids.set(`${link.parent} ${lag}`, id);
  }
  const { type, expressions = [], partitions = [] } = node.configuration.table ?? {};
  const lags = lagsByParent(network, node.id);
  const table = {
    type,
    expressions: expressions.map((text) =>
      text.replace(READS, (read, id: string, lag = '1') => ids.get(`${id} ${Number(lag)}`) ?? read),
    ),
    partitions: partitions.map((id) => ids.get(`${id} ${lags.get(id)?.[0] ?? 0}`) ?? id),
  };
  const parents = links.map((link): Node => {
    const parent = network.nodes.find(({ id }) => id === link.parent)!;
    const { states = [] } = parent.configuration;
    const even = { type: 'Manual' as const, probabilities: states.map(() => [1 / states.length]) };
    return {
      id: ids.get(`${parent.id} ${lagOf(link)}`)!,
      name: parent.name,
      configuration: { ...parent.configuration, input: undefined, table: even },
    };
  });
  return {
    id: network.id,
    name: network.name,
    nodes: [...parents, { id: node.id, name: node.name, configuration: { ...node.configuration, table } }],
    links: parents.map(({ id }) => ({ parent: id, child: node.id })),
  };
}
