import type { FitModel } from '../../common/routes/elicitationRouteTypes';

/** What kind of values a family is for. */
export type FamilyKind = 'continuous' | 'positive' | 'bounded' | 'integer' | 'trials';

export interface ExtraQuestion {
  key: 'lower' | 'upper' | 'n' | 'nParent' | 'threshold';
  label: string;
  /** "parent" for a question that names a factor. */
  kind: 'number' | 'parent';
}

export interface FamilyRow {
  family: string;
  label: string;
  kind: FamilyKind;
  /** The scale on which the factors' effects add up. */
  link: 'identity' | 'log' | 'logit';
  /**
   * The law's parameters as formulas of m, what the factors add up to, and s, the spread; u is the least value, lo and
   * w the lower bound and the width of the range, hi its end, n the number of trials. A family with several forms
   * takes the one that fits best.
   */
  forms: string[][];
  questions?: ExtraQuestion[];
}

const LOWER: ExtraQuestion = { key: 'lower', label: 'Lowest possible value', kind: 'number' };
const UPPER: ExtraQuestion = { key: 'upper', label: 'Highest possible value', kind: 'number' };
const TRIALS: ExtraQuestion = { key: 'n', label: 'Out of how many', kind: 'number' };
const TRIALS_OF: ExtraQuestion = {
  key: 'nParent',
  label: 'Or the factor that says out of how many',
  kind: 'parent',
};
const THRESHOLD: ExtraQuestion = { key: 'threshold', label: 'Counted from which value', kind: 'number' };
const BOUNDS = [LOWER, UPPER];

/** The laws that a numeric node can be fitted to, in the order in which they are offered; ties go to the first. */
export const FAMILIES: readonly FamilyRow[] = [
  { family: 'Normal', label: 'Normal', kind: 'continuous', link: 'identity', forms: [['m', 's^2']] },
  { family: 'LogNormal', label: 'Lognormal', kind: 'positive', link: 'log', forms: [['m', 's']] },
  { family: 'Gamma', label: 'Gamma', kind: 'positive', link: 'log', forms: [['s', 'exp(m)']] },
  {
    family: 'Beta',
    label: 'Beta',
    kind: 'bounded',
    link: 'logit',
    forms: [['s * expit(m)', 's * (1 - expit(m))', 'lo', 'hi']],
    questions: BOUNDS,
  },
  { family: 'Poisson', label: 'Poisson', kind: 'integer', link: 'log', forms: [['exp(m)']] },
  {
    family: 'NegativeBinomial',
    label: 'Negative binomial',
    kind: 'integer',
    link: 'log',
    forms: [['s', 's / (s + exp(m))']],
  },
  {
    family: 'Binomial',
    label: 'Binomial',
    kind: 'trials',
    link: 'logit',
    forms: [['n', 'expit(m)']],
    questions: [TRIALS, TRIALS_OF],
  },
  {
    family: 'TNormal',
    label: 'Truncated normal',
    kind: 'bounded',
    link: 'identity',
    forms: [['m', 's^2', 'lo', 'hi']],
    questions: BOUNDS,
  },
  {
    family: 'BetaPert',
    label: 'PERT',
    kind: 'bounded',
    link: 'logit',
    forms: [['lo + w * expit(m)', 's', 'lo', 'hi']],
    questions: BOUNDS,
  },
  {
    family: 'Triangle',
    label: 'Triangle',
    kind: 'bounded',
    link: 'logit',
    forms: [['lo', 'hi', 'lo + w * expit(m)']],
    questions: BOUNDS,
  },
  { family: 'Uniform', label: 'Uniform', kind: 'bounded', link: 'identity', forms: [['m - s', 'm + s']] },
  { family: 'Weibull', label: 'Weibull', kind: 'positive', link: 'log', forms: [['s', 'exp(m)']] },
  { family: 'Exponential', label: 'Exponential', kind: 'positive', link: 'log', forms: [['exp(-(m))']] },
  { family: 'Pareto', label: 'Pareto', kind: 'positive', link: 'log', forms: [['exp(m)', 's']] },
  {
    family: 'GeneralisedPareto',
    label: 'Generalised Pareto',
    kind: 'positive',
    link: 'log',
    forms: [['u', 'exp(m)', 's']],
    questions: [THRESHOLD],
  },
  {
    family: 'LogUniform',
    label: 'Log-uniform',
    kind: 'positive',
    link: 'log',
    forms: [['exp(m - s)', 'exp(m + s)']],
  },
  { family: 'Logistic', label: 'Logistic', kind: 'continuous', link: 'identity', forms: [['m', 's']] },
  {
    family: 'ExtremeValue',
    label: 'Gumbel',
    kind: 'continuous',
    link: 'identity',
    // The law of the greatest value, and that of the least, whose location counts from the other side.
    forms: [
      ['0', 'm', 's'],
      ['1', '-(m)', 's'],
    ],
  },
  { family: 'Laplace', label: 'Laplace', kind: 'continuous', link: 'identity', forms: [['m', 's']] },
  {
    family: 'GEV',
    label: 'GEV',
    kind: 'continuous',
    link: 'identity',
    forms: [-0.4, -0.2, -0.1, 0.1, 0.2, 0.3, 0.45].map((shape) => ['m', 's', String(shape)]),
  },
  { family: 'Cauchy', label: 'Cauchy', kind: 'continuous', link: 'identity', forms: [['m', 's']] },
  { family: 'Geometric', label: 'Geometric', kind: 'integer', link: 'log', forms: [['1 / (1 + exp(m))']] },
];

const CHILD_FAMILIES: Record<'ContinuousInterval' | 'IntegerInterval', FamilyKind[]> = {
  ContinuousInterval: ['continuous', 'positive', 'bounded'],
  IntegerInterval: ['integer', 'trials'],
};

export function familiesFor(type: string): FamilyRow[] {
  const kinds = CHILD_FAMILIES[type === 'IntegerInterval' ? type : 'ContinuousInterval'];
  return FAMILIES.filter(({ kind }) => kinds.includes(kind));
}

/** The families as clients choose from them. */
export function offeredFamilies() {
  return [
    {
      family: 'function',
      label: 'It is a fixed function of them',
      childKinds: ['continuous', 'integer'],
      extraQuestions: [],
    },
    ...FAMILIES.map(({ family, label, kind, questions = [] }) => ({
      family,
      label,
      childKinds: [kind],
      extraQuestions: questions,
    })),
  ];
}

/** What a family knows beside the answers. */
export interface FamilyFacts {
  u: number;
  lo: number;
  hi: number;
  /** A number, or the factor that gives it. */
  n: number | string;
}

/** The facts that the family needs, or the sentence that asks for them. */
export function familyFacts(
  { label, family, questions }: FamilyRow,
  { lower, upper, n, nParent, threshold }: FitModel,
  bounds: readonly number[] = [],
): FamilyFacts | string {
  const facts = { u: family === 'Geometric' ? 1 : 0, lo: 0, hi: 1, n: 1 as number | string };
  if (questions === BOUNDS) {
    facts.lo = lower ?? bounds[0];
    facts.hi = upper ?? bounds[1];
    if (!(facts.lo < facts.hi)) return `${label} needs the lowest and the highest possible value.`;
  }
  if (family === 'Binomial') {
    if (!nParent && !(Number(n) >= 1)) return `${label} needs to know out of how many.`;
    facts.n = nParent || Math.round(Number(n));
  }
  if (family === 'GeneralisedPareto') {
    if (threshold === undefined) return `${label} needs the value from which it counts.`;
    facts.u = threshold;
  }
  return facts;
}
