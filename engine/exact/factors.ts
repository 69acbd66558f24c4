/** A table over some variables, flat: the first variable changes slowest. */
export interface Factor {
  variables: readonly number[];
  table: Float64Array;
  /**
   * The variable whose probabilities given the others the table holds. They must sum to 1 for each
   * combination of the others: what nobody asks about is left out on that promise. Absent = any table.
   */
  child?: number;
}

export interface FactorNetwork {
  /** Number of states of each variable. */
  sizes: ArrayLike<number>;
  factors: readonly Factor[];
}

/** What is known in one case, by variable. */
export interface Findings {
  observed?: ReadonlyMap<number, number>;
  likelihoods?: ReadonlyMap<number, ArrayLike<number>>;
  /** do(): the variable takes this state and its own table no longer counts. */
  fixed?: ReadonlyMap<number, number>;
}

/** The tables between the cliques would take more memory than allowed. */
export class TreeTooLarge extends Error {
  constructor(
    readonly bytes: number,
    readonly limit: number,
  ) {
    const mb = (value: number) => Math.ceil(value / 2 ** 20).toLocaleString('en');
    super(`The junction-tree size exceeds available heap (${mb(bytes)} MB needed, ${mb(limit)} MB allowed).`);
  }
}
