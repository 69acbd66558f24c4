import { LAWS, type LawName, OFFERED_LAWS } from '../../common/laws/lawTable';
import type { Law } from '../../common/laws/lawTypes';
import { LEARNING_FUNCTIONS_WITH_REGRESSION } from '../../common/learning/learningFunctionNames';

interface FunctionEntry {
  token: string;
  /** "continuous" and "discrete" mark laws. */
  category: 'continuous' | 'discrete' | 'formula' | 'generated';
  parameters: string[];
  truncatable?: boolean;
}

interface NodeTypeEntry {
  /** Keys in the order offered; the first law is the expression of a new node. */
  functions: string[];
  constraints?: Record<string, { lockedParameters: Record<string, number> }>;
  tableTypes: string[];
}

/** The order in which editors offer continuous laws. Others follow as they stand in the table of laws. */
const USUAL_ORDER: LawName[] = [
  'Normal',
  'TNormal',
  'Uniform',
  'LogUniform',
  'Triangle',
  'Exponential',
  'Gamma',
  'Beta',
  'BetaPert',
  'LogNormal',
  'Weibull',
  'Logistic',
  'Cauchy',
  'Laplace',
  'ChiSquared',
  'Student',
  'ExtremeValue',
  'Pareto',
  'GEV',
  'GeneralisedPareto',
];
const CONTINUOUS = [...new Set([...USUAL_ORDER, ...offeredLaws('continuous')])];
const DISCRETE = offeredLaws('discrete');

function offeredLaws(kind: Law['kind']) {
  return OFFERED_LAWS.filter((name) => LAWS[name].kind === kind);
}

/** What a node's expression can be beside a law, with the names of its arguments. */
const FORMULAS: Record<string, string[]> = {
  Arithmetic: ['Expression'],
  Comparative: ['Expression'],
  MultinomialLogit: ['Predictors'],
  Probit: ['Predictor', 'Scale', 'Cut-points'],
  CompoundSum: ['Severity', 'Frequency'],
  nFold: ['Severity', 'n'],
  pointAvailability: ['Time to failure', 'Time to repair', 'Time'],
  CountTrue: ['n', 'Unit', 'State'],
  AggregateCount: ['Table', 'Column', 'Unit', 'State'],
  AggregateLoss: ['Table', 'Column', 'Unit', 'State', 'Payout'],
};

/** Written by generated networks only; editors do not offer them. */
const GENERATED = [...LEARNING_FUNCTIONS_WITH_REGRESSION];

const TABLE_TYPES = ['Manual', 'Expression', 'Partitioned'];
const LABELS: NodeTypeEntry = {
  functions: ['Comparative', 'MultinomialLogit', 'Probit'],
  tableTypes: TABLE_TYPES,
};

const NODE_TYPES: Record<string, NodeTypeEntry> = {
  ContinuousInterval: {
    functions: [
      ...CONTINUOUS,
      'Arithmetic',
      'CompoundSum',
      'nFold',
      'pointAvailability',
      'AggregateLoss',
      ...GENERATED,
    ],
    tableTypes: TABLE_TYPES,
  },
  IntegerInterval: {
    functions: [
      ...DISCRETE,
      'Uniform',
      'Triangle',
      'TNormal',
      'Arithmetic',
      'CompoundSum',
      'nFold',
      'CountTrue',
      'AggregateCount',
      ...GENERATED,
    ],
    tableTypes: TABLE_TYPES,
  },
  Ranked: {
    functions: ['TNormal', 'Arithmetic', 'MultinomialLogit'],
    constraints: { TNormal: { lockedParameters: { 'Lower bound': 0, 'Upper bound': 1 } } },
    tableTypes: TABLE_TYPES,
  },
  Boolean: LABELS,
  Labelled: LABELS,
  DiscreteReal: LABELS,
};

/** The functions that expressions may call, and those that each type of node is offered. Always the same. */
export function functions() {
  const entries: FunctionEntry[] = [
    ...[...CONTINUOUS, ...DISCRETE].map(lawEntry),
    ...Object.entries(FORMULAS).map(([token, parameters]) => ({
      token,
      category: 'formula' as const,
      parameters,
    })),
    ...GENERATED.map((token) => ({ token, category: 'generated' as const, parameters: [] })),
  ];
  const byToken = Object.fromEntries(entries.map((entry) => [entry.token, entry]));
  return { results: { functions: byToken, nodeTypes: NODE_TYPES } };
}

function lawEntry(token: string): FunctionEntry {
  const { kind, parameters, truncatable } = LAWS[token];
  return { token, category: kind, parameters, ...(truncatable && { truncatable }) };
}
