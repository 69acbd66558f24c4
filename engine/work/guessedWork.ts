import type { Run } from './taskContext';

/** A part of a run whose work is only guessed: no more than that counts as done, and all of it at its end. */
export function guessedWork(run: Pick<Run, 'expect' | 'done'> | undefined, operations: number) {
  let left = operations;
  run?.expect(operations);
  const done = (some: number) => {
    const own = Math.min(some, left);
    left -= own;
    if (own) run?.done(own);
  };
  return { done, end: () => done(left) };
}
