import type { FailureReason } from '../../common/routes/failureReasons';

/** Further members of the answer: `code`, `observation` … */
interface RefusalMembers extends Record<string, unknown> {
  reason?: FailureReason;
}

/**
 * A request that cannot be answered, in whole sentences for the user. Thrown anywhere below a route, it becomes
 * the answer {status "failure", messages, reason?, code?, …}.
 */
export class Refusal extends Error {
  override name = 'Refusal';
  readonly members: RefusalMembers;

  constructor(message: string, members: RefusalMembers = {}) {
    super(message);
    this.members = members;
  }
}

/** For want of memory, whatever takes it. */
export function isTooLarge(error: unknown): boolean {
  return (
    error instanceof Refusal && ['out_of_memory', 'too_many_particles'].includes(error.members.reason ?? '')
  );
}

/** An answer that can be done without. */
export async function unlessRefused<Answer>(
  answer: () => Answer | Promise<Answer>,
): Promise<Answer | undefined> {
  try {
    return await answer();
  } catch (error) {
    if (error instanceof Refusal) return undefined;
    throw error;
  }
}
