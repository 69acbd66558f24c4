import { ECONOMICS_FUNCTIONS } from './economicsFunctionRows';
import { EPIDEMIOLOGY_FUNCTIONS } from './epidemiologyFunctionRows';
import { FINANCE_FUNCTIONS } from './financeFunctionRows';
import type { MathFunction } from './functionRow';
import {
  AGGREGATION_FUNCTIONS,
  BASIC_FUNCTIONS,
  CONDITIONAL_FUNCTIONS,
  CONSTANT_ROWS,
  LOGIC_FUNCTIONS,
  POWER_FUNCTIONS,
  ROUNDING_FUNCTIONS,
  STATISTIC_FUNCTION_ROWS,
  TRIGONOMETRY_FUNCTIONS,
} from './generalFunctionRows';
import { GROWTH_FUNCTIONS, MARKETING_FUNCTIONS } from './growthFunctionRows';
import { PROCESS_CONTROL_FUNCTIONS, RELIABILITY_FUNCTIONS } from './qualityFunctionRows';

export type { MathFunction };

/**
 * Every function, beside the laws, that a node's expression may call, in the order of the lists that show them.
 * `round` has two rows; a search by name finds the first.
 */
export const MATH_FUNCTIONS: readonly MathFunction[] = [
  ...BASIC_FUNCTIONS,
  ...POWER_FUNCTIONS,
  ...AGGREGATION_FUNCTIONS,
  ...FINANCE_FUNCTIONS,
  ...PROCESS_CONTROL_FUNCTIONS,
  ...ROUNDING_FUNCTIONS,
  ...TRIGONOMETRY_FUNCTIONS,
  ...CONDITIONAL_FUNCTIONS,
  ...LOGIC_FUNCTIONS,
  ...RELIABILITY_FUNCTIONS,
  ...GROWTH_FUNCTIONS,
  ...MARKETING_FUNCTIONS,
  ...EPIDEMIOLOGY_FUNCTIONS,
  ...STATISTIC_FUNCTION_ROWS,
  ...ECONOMICS_FUNCTIONS,
  ...CONSTANT_ROWS,
];

/** The categories in the order of the "Insert function" menu. */
export const MATH_CATEGORY_ORDER: readonly string[] = [
  'Basic',
  'Powers & logs',
  'Aggregation',
  'Statistics',
  'Finance',
  'Economics',
  'SPC',
  'Growth curves',
  'Marketing',
  'Epidemiology',
  'Rounding',
  'Trigonometry',
  'Conditional',
  'Logic',
  'Reliability',
  'Constants',
];

/** Headings of the function picker, which doesn't show "Conditional". */
export const MATH_CATEGORY_LABELS: Readonly<Record<string, string>> = {
  Basic: 'Basic maths',
  'Powers & logs': 'Powers & logs',
  Aggregation: 'Compound & aggregation',
  Statistics: 'Statistics',
  Finance: 'Finance & time value',
  Economics: 'Economics',
  SPC: 'Process control (SPC)',
  'Growth curves': 'Growth curves',
  Marketing: 'Marketing & market research',
  Epidemiology: 'Epidemiology & diagnostic tests',
  Rounding: 'Rounding',
  Trigonometry: 'Trigonometry',
  Logic: 'Boolean logic',
  Reliability: 'Reliability & fault trees',
  Constants: 'Constants',
};

/** The place of a group inside its category. Groups that are missing here keep the order of the rows. */
export const MATH_GROUP_ORDER: Readonly<Record<string, number>> = Object.fromEntries(
  [
    [
      'Time value & rates',
      'Annuities & cashflows',
      'Project appraisal',
      'Bonds & fixed income',
      'Options — Black-Scholes',
      'Option Greeks',
      'Options — futures & lattice',
      'Implied volatility',
      '(Re)insurance',
      'Inflation & real terms',
    ],
    ['Gates — time-based', 'Gates — demand (PFD)', 'Life & reliability', 'Availability'],
    ['S-curves', 'Bounded & unbounded'],
    ['Diffusion & adoption', 'Marketing-mix response', 'Customer value & choice', 'Survey analytics'],
    ['Location & spread', 'Quantiles & tail risk', 'Probabilities'],
    ['Production', 'Utility', 'Inequality', 'Behavioural', 'Pricing'],
  ].flatMap((groups) => groups.map((group, i) => [group, i + 1])),
);
