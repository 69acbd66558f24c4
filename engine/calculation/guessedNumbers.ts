import { nodeKey } from '../document/networkModel';
import { asKnown } from '../document/numberSetting';
import { guessedShare, sharesOf } from '../results/nodeResult';
import { hasErrors } from './doubts';
import type { Solved } from './solveInStages';

/** Variables that read numbers inside a range without an end, whose width is a guess. */
function guessedReaders({ task, answer }: Solved): number[] {
  if (!answer.variables.length) return [];
  const { group } = task;
  return group.variables.flatMap((variable) => {
    const { index, children, copies } = variable;
    const { states } = asKnown(variable, task).node;
    // The state of a number is no guess.
    if (!states?.lower || copies) return [];
    if (!guessedShare(states, sharesOf(answer, index, states.labels.length))) return [];
    return children.filter((child) => group.variables[child].node.table.kind === 'expressions');
  });
}

/** Variables whose probabilities did not add up to 1: how they were meant is a guess too. */
function scaledTables({ task: { group } }: Solved): number[] {
  return group.variables.flatMap(({ index, node: { table, fedBy }, copies }) =>
    table.kind === 'grid' && table.scaled && fedBy === undefined && !copies ? [index] : [],
  );
}

/** What depends on a guess is not exact, also where it is computed. `start`: variables that take one from elsewhere. */
export function withGuesses(solved: Solved, start: readonly number[]): Solved {
  const { task, answer } = solved;
  const { variables } = task.group;
  const guessed = new Set([...start, ...guessedReaders(solved), ...scaledTables(solved)]);
  if (!guessed.size || !answer.variables.length) return solved;
  // Findings let it tell something about all others too.
  if (variables.some(({ as }) => as.some((node) => task.setting.findings.has(nodeKey(node)))))
    for (const { index } of variables) guessed.add(index);
  // A set also goes through what is added to it on the way.
  else for (const index of guessed) for (const child of variables[index].children) guessed.add(child);
  const marked = answer.variables.map((variable, index) => {
    if (!guessed.has(index)) return variable;
    const { marginal, statistics } = variable;
    const isDrawn = marginal.kind === 'draws' || hasErrors(statistics);
    const computed = (answer.mode !== 'dd' && !isDrawn) || undefined;
    return { ...variable, statistics: { ...statistics, exact: undefined, computed } };
  });
  return { ...solved, answer: { ...answer, variables: marked }, guessed };
}
