import type { Network, Node } from '../../../common/document/documentTypes';
import { partitionableParents, statePositions } from '../../../common/document/parentCombinations';
import type { NodeTable } from '../../../common/document/tableTypes';
import { renameIdentifiers } from './identifierRenames';

/** Expressions that stand for the combinations of some parents' states, the first parent changing slowest. */
interface PartitionedExpressions {
  partitions: string[];
  expressions: string[];
}

/**
 * The expressions after the node was partitioned over other parents: each stays with its parents' states.
 * A parent that comes in takes it over for all its states, or only for the first when the expression names it;
 * of one that goes, the first state's expressions stay. `spare` fills places that have none. `lost` are those that went
 * by themselves: where their states had different expressions, nobody knows which one holds now.
 */
export function expressionsOverPartitions(
  network: Network,
  { partitions: before, expressions }: PartitionedExpressions,
  partitions: string[],
  { spare = '', lost = [] }: { spare?: string; lost?: readonly string[] } = {},
): string[] {
  const counts = partitions.map((id) => stateCountIn(network, id));
  const oldCounts = countsBehind(network, before, expressions.length);
  const added = partitions.flatMap((id, i) => (before.includes(id) ? [] : { id, i }));
  const total = counts.reduce((product, count) => product * count, 1);
  const isOpen = (at: number) =>
    oldCounts
      ? before.some((id, i) => {
          const step = oldCounts.slice(i + 1).reduce((product, count) => product * count, 1);
          const own = Array.from({ length: oldCounts[i] }, (_, state) => expressions[at + state * step]);
          return lost.includes(id) && new Set(own).size > 1;
        })
      : lost.length > 0 && new Set(expressions).size > 1;
  return Array.from({ length: total }, (_, place) => {
    const positions = statePositions(place, counts.map(statesOfCount));
    const old = oldCounts
      ? before.reduce((at, id, i) => at * oldCounts[i] + (positions[partitions.indexOf(id)] ?? 0), 0)
      : place;
    if (isOpen(old)) return '';
    const expression = expressions[old] ?? spare;
    return added.some(({ id, i }) => positions[i] > 0 && namesNode(expression, id)) ? '' : expression;
  });
}

/**
 * The table's expressions over those of its partitions that are parents still, and over the states that these have now:
 * what the editor shows and writes while the stored ones wait for the table to be rebuilt.
 */
export function expressionsInPlace(
  network: Network,
  node: Node,
): Required<Pick<NodeTable, 'partitions' | 'expressions'>> & Pick<NodeTable, 'initialExpressions'> {
  const { partitions = [], expressions = [], initialExpressions } = node.configuration.table ?? {};
  const parents = new Set(partitionableParents(network, node).map(({ id }) => id));
  const left = partitions.filter((id) => parents.has(id));
  // A parent of another type may have other states altogether.
  const isKnown = new Set(expressions).size < 2 || countsBehind(network, partitions, expressions.length);
  const lost = partitions.filter((id) => !isKnown || !parents.has(id));
  if (!lost.length) return { partitions, expressions, initialExpressions };
  const carried = (texts: string[]) =>
    expressionsOverPartitions(network, { partitions, expressions: texts }, left, { lost });
  return {
    partitions: left,
    expressions: carried(expressions),
    initialExpressions: initialExpressions && carried(initialExpressions),
  };
}

/**
 * How many states each old parent had. One that is gone has what the number of expressions leaves for it; where
 * states came or went, nobody can tell any more.
 */
function countsBehind(network: Network, ids: string[], length: number): number[] | undefined {
  const isThere = (id: string) => network.nodes.some((node) => node.id === id);
  const known = ids.filter(isThere).reduce((product, id) => product * stateCountIn(network, id), 1);
  const gone = ids.filter((id) => !isThere(id));
  const left = length / known;
  if (gone.length > 1 || !Number.isInteger(left) || (!gone.length && left !== 1)) return undefined;
  return ids.map((id) => (isThere(id) ? stateCountIn(network, id) : left));
}

function stateCountIn(network: Network, nodeId: string) {
  return Math.max(1, network.nodes.find(({ id }) => id === nodeId)?.configuration.states?.length ?? 0);
}

function statesOfCount(count: number) {
  return { states: new Array<string>(count).fill('') };
}

export function namesNode(expression: string, nodeId: string) {
  return renameIdentifiers(expression, new Map([[nodeId, '']])) !== expression;
}
