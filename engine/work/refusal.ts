/**
 * A request that cannot be answered, in whole sentences for the user. Thrown anywhere below a route, it becomes
 * the answer {status "failure", messages, reason?, code?, …}.
 */
export class Refusal extends Error {
  override name = 'Refusal';
  /** Further members of the answer: `reason`, `code`, `observation` … */
  readonly members: Record<string, unknown>;

  constructor(message: string, members: Record<string, unknown> = {}) {
    super(message);
    this.members = members;
  }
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
