/** The fitted law of a lifetime analysis. */
interface LifetimeLaw {
  /**
   * Compared exactly, letter case included: "Weibull" would match no row and get the exponential
   * law. The name is also what a spec holds in `family`, so renaming one here would turn stored
   * specs of that law into exponential ones.
   */
  value: 'exponential' | 'weibull' | 'lognormal' | 'gamma';
  /**
   * Also put before " lifetimes" to name an analysis, as in "Weibull lifetimes", so it has to read
   * well there.
   */
  label: string;
  /**
   * Follows the name in brackets in titles, as in "Weibull lifetimes (Weibull(k, η))".
   */
  textbook: string;
  what: string;
  uses: string;
  /** Search words. */
  keywords: readonly string[];
  /** Made-up data to try the law on. */
  example: readonly LifetimeExampleRow[];
}

/**
 * One unit per row, with its cells as text, numbers included.
 */
export interface LifetimeExampleRow {
  /**
   * Repeated on the row of each unit in the group; the examples have two groups of eight units, so
   * sixteen rows each.
   */
  group: string;
  /** The time. */
  a: string;
  /** "1": failed at that time; "0": still working then. */
  b: string;
}

/** The first row is the one used for a value without a row. */
export const LIFETIME_LAWS: readonly LifetimeLaw[] = [
  {
    value: 'exponential',
    label: 'Exponential',
    textbook: 'Exponential(λ)',
    what: 'A constant failure rate: a unit’s chance of failing does not depend on its age; solved exactly.',
    uses: 'Electronic components and other parts that fail at random rather than by wearing out; MTTF from a test with survivors.',
    keywords: ['exponential', 'constant failure rate', 'mttf', 'mtbf', 'random failures', 'electronics'],
    example: [
      ...lifetimeExampleRows('Supplier A', [
        [69, 1],
        [137, 1],
        [198, 1],
        [199, 1],
        [498, 1],
        [590, 1],
        [1061, 1],
        [1288, 1],
      ]),
      ...lifetimeExampleRows('Supplier B', [
        [113, 1],
        [240, 1],
        [447, 1],
        [757, 1],
        [2000, 0],
        [2000, 0],
        [2000, 0],
        [2000, 0],
      ]),
    ],
  },
  {
    value: 'weibull',
    label: 'Weibull',
    textbook: 'Weibull(k, η)',
    what: 'The failure rate rises with age (wear-out) or falls (early failures), by a shape learned from the data; sampled.',
    uses: 'Bearings, seals, fatigue and other wear-out; infant mortality; the characteristic life η by which 63% have failed.',
    keywords: [
      'weibull',
      'wear-out',
      'wearout',
      'infant mortality',
      'bathtub',
      'characteristic life',
      'b10',
      'fatigue',
    ],
    example: [
      ...lifetimeExampleRows('Bearing X', [
        [1299, 1],
        [1364, 1],
        [1804, 1],
        [2761, 1],
        [2963, 1],
        [3043, 1],
        [4310, 1],
        [5000, 0],
      ]),
      ...lifetimeExampleRows('Bearing Y', [
        [1522, 1],
        [2201, 1],
        [2508, 1],
        [3597, 1],
        [3609, 1],
        [4217, 1],
        [4562, 1],
        [5000, 0],
      ]),
    ],
  },
  {
    value: 'lognormal',
    label: 'LogNormal',
    textbook: 'LogNormal(μ, σ) of the log life',
    what: 'Lives spread on a log scale: most fail around a typical life, a few last much longer. Each group’s typical life and the spread are sampled.',
    uses: 'Seals, insulation, semiconductor and fatigue lives; repair times; failures from a degradation that grows multiplicatively.',
    keywords: ['lognormal', 'log-normal', 'degradation', 'fatigue', 'repair time', 'median life'],
    example: [
      ...lifetimeExampleRows('Seal A', [
        [81, 1],
        [270, 1],
        [297, 1],
        [314, 1],
        [415, 1],
        [663, 1],
        [1104, 1],
        [1500, 0],
      ]),
      ...lifetimeExampleRows('Seal B', [
        [152, 1],
        [193, 1],
        [223, 1],
        [440, 1],
        [639, 1],
        [1224, 1],
        [1469, 1],
        [1500, 0],
      ]),
    ],
  },
  {
    value: 'gamma',
    label: 'Gamma',
    textbook: 'Gamma(k, rate)',
    what: 'The failure rate rises (or falls) with age and then levels off, by a shape learned from the data. Each group’s rate and the shape are sampled.',
    uses: 'Units that fail after a number of shocks or stages; standby redundancy; pumps and other repairable equipment.',
    keywords: ['gamma', 'shocks', 'stages', 'standby', 'erlang'],
    example: [
      ...lifetimeExampleRows('Pump 1', [
        [99, 1],
        [294, 1],
        [369, 1],
        [407, 1],
        [439, 1],
        [449, 1],
        [564, 1],
        [850, 1],
      ]),
      ...lifetimeExampleRows('Pump 2', [
        [346, 1],
        [379, 1],
        [385, 1],
        [617, 1],
        [735, 1],
        [900, 0],
        [900, 0],
        [900, 0],
      ]),
    ],
  },
];

/**
 * Gives a law for any value: undefined or an unknown name gets the first row, exponential. Callers
 * that must tell a missing law from a chosen one have to check before they call, as
 * `catalogueInfo` does to show plain "Lifetimes".
 */
export function lifetimeLawEntry(value: string | undefined): LifetimeLaw {
  // The `!` holds as long as the table has a row. Putting another law first would change what
  // unknown values get, while `learningPreset` would still fall back to "exponential".
  return LIFETIME_LAWS.find((law) => law.value === value) ?? LIFETIME_LAWS[0]!;
}

/**
 * Has to stay a function declaration: `LIFETIME_LAWS` calls it while the module loads, above this
 * place, where a `const` would not be set yet.
 */
function lifetimeExampleRows(
  group: string,
  units: readonly (readonly [time: number, status: 0 | 1])[],
): LifetimeExampleRow[] {
  // For "Supplier B", `[2000, 0]` becomes `{ group: 'Supplier B', a: '2000', b: '0' }`: a unit
  // still working when the test ended at 2000, so its life is only known to be longer.
  return units.map(([time, status]) => ({ group, a: String(time), b: String(status) }));
}
