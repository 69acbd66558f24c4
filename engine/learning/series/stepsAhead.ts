import { Refusal } from '../../work/refusal';

const MOST = 10_000;

/** The steps that a series or a dynamic network goes on after its data; people type them. */
export function stepsAhead(asked: unknown): number {
  const steps = Math.max(0, Math.floor(Number(asked) || 0));
  if (steps > MOST)
    throw new Refusal(
      `At most ${MOST.toLocaleString('en')} steps can be forecast, not ${steps.toLocaleString('en')}.`,
    );
  return steps;
}
