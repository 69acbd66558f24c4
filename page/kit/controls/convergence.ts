/** How closely the engine discretises, from coarse to fine. */
export const CONVERGENCE_LADDER = [
  1, 0.5, 0.2, 0.1, 0.05, 0.02, 0.01, 0.005, 0.002, 0.001, 0.0005, 0.0002, 0.0001, 0.00005, 0.00002, 0.00001,
];

export const CONVERGENCE_PRESETS: readonly (readonly [value: number, label: string])[] = [
  [0.1, 'Coarse'],
  [0.01, 'Standard'],
  [0.001, 'Fine'],
  [0.0001, 'Very fine'],
];

/** The position on the ladder; that of 0.01 for a value that is none. */
export function nearestConvergenceStep(value: number): number {
  if (!(value > 0)) return CONVERGENCE_LADDER.indexOf(0.01);
  const distances = CONVERGENCE_LADDER.map((step) => Math.abs(Math.log10(step) - Math.log10(value)));
  return distances.indexOf(Math.min(...distances));
}

/** Never with an exponent that a reader of small numbers would need. */
export function formatConvergence(value: number): string {
  if (!(value > 0)) return '';
  return value >= 0.000001 ? value.toFixed(7).replace(/\.?0+$/, '') : value.toExponential();
}
