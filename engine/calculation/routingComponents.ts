import type { RoutingRecord } from '../../common/document/resultTypes';
import type { GroupAnswer, GroupTask } from '../document/groupAnswer';
import { nodeKey } from '../document/networkModel';

type Component = NonNullable<RoutingRecord['components']>[number];

const SAMPLED = 'sampled';
const READERS = 'readers';
const TREE = 'junction tree';

/** How the exact parts of a group that was sampled are solved, by what is said of their variables. */
const EXACT_ROUTES: Record<string, string | undefined> = {
  table: TREE,
  eliminated: TREE,
  'junction-tree': TREE,
  'gaussian-island': 'linear Gaussian',
  closed: 'closed laws',
  mixture: 'closed laws',
  'fed-exact': 'laws of other networks',
};

/**
 * The parts in which one of the group's networks was solved: exact islands, what findings made to be sampled together,
 * and what only follows from the others.
 */
export function routingComponents(
  { group: { variables }, setting }: GroupTask,
  answer: GroupAnswer,
  network: number,
): Component[] {
  const isFound = variables.map(({ as }) => as.some((node) => setting.findings.has(nodeKey(node))));
  const isInformed = isFound.slice();
  for (const { index, parents } of [...variables].reverse())
    if (isInformed[index]) for (const parent of parents) isInformed[parent] = true;
  const partOf = (index: number) => {
    const kind = answer.variables[index]?.routing?.kind ?? SAMPLED;
    if (kind === 'observed') return undefined;
    return EXACT_ROUTES[kind] ?? (isInformed[index] ? SAMPLED : READERS);
  };
  const own = variables.map(({ index }) => partOf(index));
  // What is observed belongs to what it speaks of.
  const parts = variables.map(
    ({ index, parents, children }) =>
      own[index] ?? [...parents, ...children].map((each) => own[each]).find((part) => part) ?? SAMPLED,
  );

  const seen = new Set<number>();
  return variables.flatMap(({ index: first }): Component[] => {
    if (seen.has(first)) return [];
    const part = parts[first];
    const members = new Set([first]);
    // A set also goes through what is added to it on the way.
    for (const index of members)
      for (const next of [...variables[index].parents, ...variables[index].children])
        if (parts[next] === part) members.add(next);
    for (const index of members) seen.add(index);
    const nodes = [...members].flatMap((index) =>
      variables[index].as.flatMap((node) => (node.network === network ? [node.id] : [])),
    );
    if (!nodes.length) return [];
    return part === SAMPLED || part === READERS
      ? [{ kind: part, nodes }]
      : [{ kind: 'island', route: part, nodes }];
  });
}
