/*
 * Holds ready-made state space models whose matrix cells are formula texts, not numbers. The
 * parameter names in the cells, such as q and r, get trial values from the `example` beside them.
 * Larger matrices are put together by small helpers when the module loads. In each model the rows
 * and columns of T and Q follow `states`, while the rows of Z and H follow `series`.
 */
import type { StateSpaceModel } from '../../../common/learning/matricesText';

/** A model written as its matrices, to start from. */
interface MatrixTemplate {
  id: string;
  label: string;
  description: string;
  model: StateSpaceModel;
}

/**
 * The callback makes a separate array for each row, so no two rows share cells; zeroMatrix(1, 2)
 * gives [['0', '0']].
 */
function zeroMatrix(rows: number, columns: number): string[][] {
  return Array.from({ length: rows }, () => new Array<string>(columns).fill('0'));
}

/** Position, speed and acceleration over a gap of `dt`. */
const ACCELERATION_TRANSITION: string[][] = [
  ['1', 'dt', 'dt^2 / 2'],
  ['0', '1', 'dt'],
  ['0', '0', '1'],
];

/** What a wandering acceleration adds to them; `parameter` is its variance in a unit of time. */
function accelerationNoise(parameter: string): string[][] {
  // The matrix is symmetric and grows with the gap: with a parameter of 0.1 and dt = 2, the first
  // variance is 0.1 * 32 / 20 = 0.16 and the last 0.2. Each cell must stay a single product,
  // because the parameter is put in front without brackets: of a sum, only the first term would be
  // multiplied.
  return [
    ['dt^5 / 20', 'dt^4 / 8', 'dt^3 / 6'],
    ['dt^4 / 8', 'dt^3 / 3', 'dt^2 / 2'],
    ['dt^3 / 6', 'dt^2 / 2', 'dt'],
  ].map((row) => row.map((cell) => `${parameter} * ${cell}`));
}

/** Two square matrices along one diagonal. */
function blockDiagonal(a: string[][], b: string[][]): string[][] {
  // Counting the rows of one block to pad the other works only because both are square. Two 3 by 3
  // blocks give 6 by 6 cells, the second block starting at row and column 3, counted from 0.
  return [...a.map((row) => [...row, ...b.map(() => '0')]), ...b.map((row) => [...a.map(() => '0'), ...row])];
}

/**
 * Q has to be a covariance at any gap, not just at 1: in `tracking`, qa = 0.1 and dt = 2 give
 * about [[0.267, 0.2], [0.2, 0.2]]. `tracking3` holds the shared transition matrix itself, so
 * cells must be changed in copies, not in place.
 */
export const MATRIX_TEMPLATES: readonly MatrixTemplate[] = [
  {
    id: 'level',
    label: 'A level',
    description:
      'One state, a level that wanders (variance q a step); each value the level plus noise (variance r).',
    model: {
      states: ['Level'],
      series: ['Value'],
      T: [['1']],
      Q: [['q']],
      Z: [['1']],
      H: [['r']],
      example: { q: 0.5, r: 1 },
    },
  },
  {
    id: 'trend',
    label: 'A level and a trend',
    description:
      'The level moves by the trend each step; both wander (variances ql, qs); each value the level plus noise (r).',
    model: {
      states: ['Level', 'Trend'],
      series: ['Value'],
      T: [
        ['1', '1'],
        ['0', '1'],
      ],
      Q: [
        ['ql', '0'],
        ['0', 'qs'],
      ],
      Z: [['1', '0']],
      H: [['r']],
      example: { ql: 0.3, qs: 0.01, r: 1 },
    },
  },
  {
    id: 'tracking',
    label: 'Tracking: position and speed',
    description:
      'Something moving, measured at uneven times: the speed wanders (variance qa per unit time), so the noise of position and speed grows with the gap dt and is correlated.',
    model: {
      states: ['Position', 'Speed'],
      series: ['Reading'],
      T: [
        ['1', 'dt'],
        ['0', '1'],
      ],
      Q: [
        ['qa * dt^3 / 3', 'qa * dt^2 / 2'],
        ['qa * dt^2 / 2', 'qa * dt'],
      ],
      Z: [['1', '0']],
      H: [['rv']],
      example: { qa: 0.1, rv: 4 },
    },
  },
  {
    id: 'tracking3',
    label: 'Tracking: position, speed and acceleration',
    description:
      'As tracking, with the acceleration carried too: it wanders (variance qa per unit time), the position moving by speed × dt + acceleration × dt² / 2.',
    model: {
      states: ['Position', 'Speed', 'Acceleration'],
      series: ['Reading'],
      T: ACCELERATION_TRANSITION,
      Q: accelerationNoise('qa'),
      Z: [['1', '0', '0']],
      H: [['rv']],
      example: { qa: 0.1, rv: 4 },
    },
  },
  {
    id: 'twoAxes',
    label: 'Tracking in two directions (6 states)',
    description:
      'Position, speed and acceleration north and east, both positions measured: as in the library’s example of a storm’s track written as a state-space model.',
    model: {
      states: [
        'North position',
        'North speed',
        'North acceleration',
        'East position',
        'East speed',
        'East acceleration',
      ],
      series: ['North', 'East'],
      T: blockDiagonal(ACCELERATION_TRANSITION, ACCELERATION_TRANSITION),
      Q: blockDiagonal(accelerationNoise('qa'), accelerationNoise('qa')),
      Z: [
        ['1', '0', '0', '0', '0', '0'],
        ['0', '0', '0', '1', '0', '0'],
      ],
      H: [
        ['rv', '0'],
        ['0', 'rv'],
      ],
      example: { qa: 0.1, rv: 16 },
    },
  },
  {
    id: 'blank',
    label: 'Blank',
    description: 'Two states and one series, every cell 0: write your own.',
    model: {
      states: ['State 1', 'State 2'],
      series: ['Value'],
      T: zeroMatrix(2, 2),
      Q: zeroMatrix(2, 2),
      Z: zeroMatrix(1, 2),
      H: [['0']],
      example: {},
    },
  },
];
