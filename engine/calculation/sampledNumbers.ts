import { nodeKey } from '../document/networkModel';
import type { ReadNumber } from '../document/preparedGroup';
import { guessedShare, sharesOf } from '../results/nodeResult';
import type { Solved } from './solveInStages';

/** Whether the variable's figures vary from seed to seed. */
export function isDrawn({ answer, drawn }: Solved, variable: number): boolean {
  return answer.variables[variable]?.marginal.kind === 'draws' || !!drawn?.has(variable);
}

/** Variables that read numbers inside a range without an end, whose width is a guess. */
export function guessedReaders({ task: { group }, answer }: Solved): number[] {
  if (!answer.variables.length) return [];
  return group.variables.flatMap(({ index, node, children }) => {
    const { states } = node;
    if (!states?.lower || !guessedShare(states, sharesOf(answer, index, states.labels.length))) return [];
    return children.filter((child) => group.variables[child].node.table.kind === 'expressions');
  });
}

/**
 * A number that was taken from draws brings their error along, also where everything else is computed: what depends on
 * it is not exact. `start`: variables that read such a number, or the law of one that does, from another group.
 */
export function withSampledNumbers(
  solved: Solved,
  numbers: readonly ReadNumber[],
  start: readonly number[],
): Solved {
  const { task, answer } = solved;
  const { variables, positions } = task.group;
  const within = numbers.flatMap(({ variable, target }) =>
    variable !== undefined && isDrawn(solved, variable) ? [positions.get(nodeKey(target))!] : [],
  );
  const drawn = new Set([...start, ...within]);
  if (!drawn.size || !answer.variables.length) return solved;
  // Findings let it tell something about all others too.
  if (variables.some(({ as }) => as.some((node) => task.setting.findings.has(nodeKey(node)))))
    for (const { index } of variables) drawn.add(index);
  // A set also goes through what is added to it on the way.
  else for (const index of drawn) for (const child of variables[index].children) drawn.add(child);
  const marked = answer.variables.map((variable, index) =>
    drawn.has(index) ? { ...variable, statistics: { ...variable.statistics, exact: undefined } } : variable,
  );
  return { task, answer: { ...answer, variables: marked }, drawn };
}
