import type { FormRow, RawGroup } from './dialogForm';

/** Made-up data that a new analysis starts with, so that it can be tried at once. */
export const EXAMPLE_ROWS = {
  betaBinomial: rows([
    ['A', 20, 12],
    ['B', 18, 9],
    ['C', 25, 20],
  ]),
  failureOnDemand: rows([
    ['Valve fails to open', 1200, 2],
    ['Valve fails to close', 950, 1],
    ['Pump fails to start', 480, 3],
  ]),
  normal: rows([
    ['A', 28, 15],
    ['B', 8, 10],
    ['C', -3, 16],
  ]),
  eventRate: rows([
    ['A', 5, 94.3],
    ['B', 1, 15.7],
    ['C', 5, 62.9],
  ]),
  unitRates: rows([
    ['Pump 1', 5, 94.32],
    ['Pump 2', 1, 15.72],
    ['Pump 3', 5, 62.88],
    ['Pump 4', 14, 125.76],
    ['Pump 5', 3, 5.24],
    ['Pump 6', 19, 31.44],
    ['Pump 7', 1, 1.048],
    ['Pump 8', 1, 1.048],
    ['Pump 9', 4, 2.096],
    ['Pump 10', 22, 10.48],
  ]),
  reliabilityGrowth: rows([
    ...[16, 25, 78, 88, 98, 359, 796, 903, 977, 1458, 1924].map((time) => ['Prototype', time, 1] as const),
    ['Prototype', 2000, 0],
  ]),
  multinomial: rows([
    ['A', 1, 5],
    ['B', 1, 3],
    ['C', 1, 2],
  ]),
};

/** Measurements for "Average and spread", when the spread within the groups is learned. */
export const EXAMPLE_VALUES: RawGroup[] = [
  { group: 'A', values: [62, 60, 63, 59] },
  { group: 'B', values: [63, 67, 71, 64, 65, 66] },
  { group: 'C', values: [68, 66, 71, 67, 68, 68] },
];

function rows(cells: (readonly [group: string, a: number, b: number])[]): FormRow[] {
  return cells.map(([group, a, b]) => ({ group, a: String(a), b: String(b) }));
}
