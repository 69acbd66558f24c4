/** The terms by which the calculation views tell how good a figure is. */
export const CALCULATION_GLOSSARY: readonly (readonly [term: string, text: string])[] = [
  [
    'Exact',
    'Computed, not sampled. It gives the same result on every run, and its numerical error is at most the bound shown in its tooltip.',
  ],
  [
    'Sampled',
    'Estimated from particles; its ± is a 90% interval that changes with the seed and narrows as particles increase.',
  ],
  [
    'Exact given estimated inputs',
    'Computed exactly from inputs that were themselves sampled: shown as sampled, its error is its inputs’.',
  ],
  [
    'Offer',
    'Exact where possible: the exact routes the run priced but did not take. Make exact where possible takes every one it can build, at the one cost shown beside it; a route that cannot be built stays sampled, and the Precision report names it.',
  ],
];
