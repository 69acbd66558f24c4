import type { ElicitationFitRequest, FitAnswer, FitChild } from '../../common/routes/elicitationRouteTypes';

/** What kind of values a family is for. */
type FamilyKind = 'continuous' | 'positive' | 'bounded' | 'integer' | 'trials';

interface ExtraQuestion {
  key: 'lower' | 'upper' | 'n' | 'nParent' | 'threshold';
  label: string;
  /** "parent" for a question that names a factor. */
  kind: 'number' | 'parent';
}

export interface FamilyRow {
  family: string;
  label: string;
  kind: FamilyKind;
  /** Also for counts, where a number k stands for all from k − ½ to k + ½. */
  forCounts?: true;
  /** Without a mean, a variance or a spread of its own, or with sharp ends, it is never taken unless somebody asks. */
  onlyByHand?: true;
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
  {
    family: 'LogNormal',
    label: 'Lognormal',
    kind: 'positive',
    link: 'log',
    forms: [['m', 's']],
  },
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
    forCounts: true,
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
  {
    family: 'Uniform',
    label: 'Uniform',
    kind: 'bounded',
    onlyByHand: true,
    link: 'identity',
    forms: [['m - s', 'm + s']],
  },
  { family: 'Weibull', label: 'Weibull', kind: 'positive', link: 'log', forms: [['s', 'exp(m)']] },
  {
    family: 'Exponential',
    label: 'Exponential',
    kind: 'positive',
    onlyByHand: true,
    link: 'log',
    forms: [['exp(-(m))']],
  },
  {
    family: 'Pareto',
    label: 'Pareto',
    kind: 'positive',
    onlyByHand: true,
    link: 'log',
    forms: [['exp(m)', 's']],
  },
  {
    family: 'GeneralisedPareto',
    label: 'Generalised Pareto',
    kind: 'positive',
    onlyByHand: true,
    link: 'log',
    forms: [['u', 'exp(m)', 's']],
    questions: [THRESHOLD],
  },
  {
    family: 'LogUniform',
    label: 'Log-uniform',
    kind: 'positive',
    onlyByHand: true,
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
  {
    family: 'Cauchy',
    label: 'Cauchy',
    kind: 'continuous',
    onlyByHand: true,
    link: 'identity',
    forms: [['m', 's']],
  },
  { family: 'Geometric', label: 'Geometric', kind: 'integer', link: 'log', forms: [['1 / (1 + exp(m))']] },
];

const CHILD_FAMILIES: Record<'ContinuousInterval' | 'IntegerInterval', FamilyKind[]> = {
  ContinuousInterval: ['continuous', 'positive', 'bounded'],
  IntegerInterval: ['integer', 'trials'],
};

export function familiesFor(type: string): FamilyRow[] {
  const counts = type === 'IntegerInterval';
  const kinds = CHILD_FAMILIES[counts ? type : 'ContinuousInterval'];
  return FAMILIES.filter(({ kind, forCounts }) => kinds.includes(kind) || (counts && forCounts));
}

/** Whether the family may be taken for these answers when nobody names one. */
export function isAutomatic(
  { kind, onlyByHand, forCounts, questions }: FamilyRow,
  { lo, knowsEnds }: FamilyFacts,
  { type }: FitChild,
  answers: FitAnswer[],
): boolean {
  if (onlyByHand) return false;
  const least = leastOf(answers);
  // Where the laws of counts can follow, they say more of none and of few.
  if (type === 'IntegerInterval') return !forCounts || least < 0 || isNarrowerThanPoisson(answers);
  if (questions === BOUNDS && !knowsEnds) return false;
  if (least < 0) return kind !== 'positive';
  return kind === 'positive' || (questions === BOUNDS && lo >= 0);
}

function leastOf(answers: FitAnswer[]) {
  return Math.min(...answers.map(({ typical = 0, low10 = typical }) => Math.min(low10, typical)));
}

/** Between the 10 % and the 90 % value of a normal law lie so many standard deviations. */
export const STATED_WIDTH = 2.563;

function isNarrowerThanPoisson(answers: FitAnswer[]) {
  const variances = answers.flatMap(({ typical = 0, low10, high10 }) =>
    low10 === undefined || high10 === undefined
      ? []
      : [{ typical, variance: ((high10 - low10) / STATED_WIDTH) ** 2 }],
  );
  return variances.length > 0 && variances.every(({ typical, variance }) => variance < NARROW * typical);
}

/** A spread that differs less from the Poisson law's is not worth another law. */
const NARROW = 0.7;

/** The families as clients choose from them. */
export function offeredFamilies() {
  return [
    {
      family: 'function',
      label: 'It is a fixed function of them',
      childKinds: ['continuous', 'integer'],
      extraQuestions: [],
    },
    ...FAMILIES.map(({ family, label, kind, forCounts, questions = [] }) => ({
      family,
      label,
      childKinds: forCounts ? [kind, 'integer'] : [kind],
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
  /** No value lies beyond `lo` and `hi`. */
  knowsEnds: boolean;
  /** What an amount of 0 stands for; 0 where amounts may be negative. */
  least: number;
}

/** An amount of 0 stands for such a share of the least one that is more. */
const NONE = 0.001;

function leastAmount(answers: FitAnswer[]) {
  if (leastOf(answers) < 0) return 0;
  const amounts = answers.flatMap(({ typical = 0, low10 = 0, high10 = 0 }) => [low10, typical, high10]);
  const least = Math.min(...amounts.filter((amount) => amount > 0));
  return NONE * (Number.isFinite(least) ? least : 1);
}

/** From the least to the greatest possible value; whole numbers without limits reach from none to far beyond all answers. */
function boundsOf({ type, bounds }: FitChild, answers: FitAnswer[]): readonly number[] {
  if (bounds || type !== 'IntegerInterval') return bounds ?? [];
  const least = leastOf(answers);
  const most = Math.max(
    1,
    -least,
    ...answers.map(({ typical = 0, high10 = typical, high100 = high10 }) =>
      Math.max(typical, high10, high100),
    ),
  );
  const beyond = 10 ** Math.ceil(Math.log10(most) + 3);
  return [least < 0 ? -beyond : 0, beyond];
}

/** The facts that the family needs, or the sentence that asks for them. */
export function familyFacts(
  { label, family, questions }: FamilyRow,
  { child, model, answers }: Pick<ElicitationFitRequest, 'child' | 'model' | 'answers'>,
): FamilyFacts | string {
  const { lower, upper, n, nParent, threshold } = model;
  const knowsEnds = [lower, upper].every((end, i) => end !== undefined || child.closed?.[i]);
  const u = family === 'Geometric' ? 1 : 0;
  const facts: FamilyFacts = { u, lo: 0, hi: 1, n: 1, knowsEnds, least: leastAmount(answers) };
  if (questions === BOUNDS) {
    const bounds = boundsOf(child, answers);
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
