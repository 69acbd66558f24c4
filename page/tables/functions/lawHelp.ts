import { tex } from '../../../common/functions/functionRow';
import type { LawName } from '../../../common/laws/lawTable';

/** What people read about a function of the engine. Texts may hold TeX between dollar signs. */
export interface FunctionHelp {
  /** What it models, when to choose it and what is easily mistaken. */
  description: string;
  /** Of a law the density or mass, with what its letters mean. */
  formula?: string;
  /** What each parameter does, and how to convert what is known; in the order of the expression. */
  parameters?: readonly string[];
}

/** What people read about a law. */
export interface LawHelp extends Required<FunctionHelp> {
  /** Words by which the function picker also finds it. */
  synonyms: readonly string[];
  /** What it can look like. */
  shapes: readonly LawShape[];
}

/** Parameters at which a law is drawn as an example. */
export interface LawShape {
  args: readonly number[];
  note?: string;
}

const VARIANCE = 'Spread, in SQUARED units — a variance, not a standard deviation.';

const shape = (args: number[], note?: string): LawShape => ({ args, ...(note && { note }) });

export const LAW_HELP: Readonly<Record<LawName, LawHelp>> = {
  Normal: {
    description:
      'The symmetric bell curve: measurement errors, and sums of many small effects. It reaches below 0, so choose another law for what cannot be negative. Takes a variance, not a standard deviation.',
    formula: tex`$\frac{1}{\sqrt{2\pi\sigma^2}}\,e^{-(x-\mu)^2/(2\sigma^2)}$ [$\sigma^2$ is the variance]`,
    parameters: [
      'The centre of the bell: mean, median and most likely value in one.',
      `${VARIANCE} For an SD of 3, enter 9.`,
    ],
    synonyms: ['gaussian', 'bell curve', 'symmetric', 'measurement error', 'noise', 'central limit'],
    shapes: [shape([0, 1]), shape([0, 4]), shape([3, 1])],
  },
  TNormal: {
    description:
      'A bell curve kept between two hard limits: expert judgement on a bounded scale, and the usual law of ranked nodes. The mean is that of the curve before the cut, so a limit nearby moves the actual mean inwards. Takes a variance, not a standard deviation.',
    formula: tex`$\propto e^{-(x-\mu)^2/(2\sigma^2)}$ for $a \le x \le b$, renormalised to $[a, b]$`,
    parameters: [
      'The centre of the bell before it is cut. It may lie outside the limits; the values then pile up at the nearer one.',
      `${VARIANCE} A very large one makes the curve flat between the limits.`,
      'Hard minimum — nothing below it.',
      'Hard maximum — nothing above it.',
    ],
    synonyms: ['truncated normal', 'bounded normal', 'ranked', 'expert judgement', 'limits'],
    shapes: [shape([0, 4, -4, 4]), shape([0, 4, 0, 4]), shape([3, 4, -4, 4], 'piles toward the upper bound')],
  },
  Uniform: {
    description:
      'Every value between the limits is equally likely. Choose it where only the range is known. On a scale over several factors of ten it puts nearly all its weight on the largest values: use LogUniform there.',
    formula: tex`$\frac{1}{b-a}$ for $a \le x \le b$`,
    parameters: [
      'The smallest possible value.',
      'The largest possible value. Must be above the lower bound.',
    ],
    synonyms: ['flat', 'rectangular', 'range', 'equally likely', 'ignorance'],
    shapes: [shape([0, 1]), shape([0.5, 3])],
  },
  LogUniform: {
    description:
      'Every factor of ten between the limits is equally likely: as much chance of 1 to 10 as of 100 to 1,000. Choose it for a positive quantity of which not even the order of magnitude is known. Both limits must be above 0.',
    formula: tex`$\frac{1}{x\,\ln(b/a)}$ for $a \le x \le b$ [$\ln x$ is uniform on $[\ln a, \ln b]$]`,
    parameters: [
      'The smallest possible value. Must be above 0.',
      'The largest possible value. Each factor of ten between the two bounds gets the same chance.',
    ],
    synonyms: [
      'log uniform',
      'log-uniform',
      'reciprocal',
      'jeffreys',
      'scale',
      'order of magnitude',
      'decade',
      'scale-free',
      'prior',
      'hyperprior',
      'ignorance',
    ],
    shapes: [
      shape([1, 10], 'one decade'),
      shape([1, 100], 'two decades'),
      shape([0.5, 50], 'two decades, from 0.5'),
    ],
  },
  Triangle: {
    description:
      'A least, a greatest and a most likely value joined by straight lines: a quick estimate from an expert. It gives the extremes more weight than BetaPert. Note the order: the most likely value comes third, after both limits.',
    formula: tex`$\frac{2(x-a)}{(b-a)(c-a)}$ up to $c$, then $\frac{2(b-x)}{(b-a)(b-c)}$ up to $b$ [$c$ is the mode]`,
    parameters: [
      'The smallest possible value.',
      'The largest possible value.',
      'The most likely value (the peak) — note this comes AFTER both limits. Must lie between them.',
    ],
    synonyms: ['triangular', 'three point', 'min most likely max', 'expert estimate', 'project estimate'],
    shapes: [shape([0, 10, 5]), shape([0, 10, 2]), shape([0, 10, 9])],
  },
  Exponential: {
    description:
      'The waiting time to the next event when events come at a constant rate, whatever has happened before. Choose it for lifetimes without wear; with wear or early failures use Weibull. Takes a rate, not a mean.',
    formula: tex`$\lambda e^{-\lambda x}$ for $x \ge 0$ [$\lambda$ is the rate]`,
    parameters: ['Events per unit of time: the reciprocal of the mean, so enter 0.25 for a mean of 4.'],
    synonyms: [
      'waiting time',
      'time between events',
      'memoryless',
      'constant failure rate',
      'poisson process',
      'inter-arrival',
    ],
    shapes: [shape([0.5]), shape([1]), shape([2])],
  },
  Gamma: {
    description:
      'Positive values with a tail to the right: the waiting time for several events, claim sizes, and prior knowledge of a rate. Its Beta is a scale, not a rate.',
    formula: tex`$\frac{x^{k-1}e^{-x/\theta}}{\theta^k\,\Gamma(k)}$ for $x > 0$ [$k$ shape, $\theta$ scale]`,
    parameters: [
      'Shape: 1 falls from its highest value at 0, larger ones give a hump that grows more symmetric.',
      'Scale, NOT a rate — larger Beta means larger values. The mean is Alpha × Beta; for a known rate enter 1 / rate.',
    ],
    synonyms: ['erlang', 'waiting time', 'claim size', 'positive skewed', 'rate prior', 'conjugate'],
    shapes: [shape([1, 2], 'exponential'), shape([2, 2]), shape([6, 1])],
  },
  Beta: {
    description:
      'A proportion, or any value between two limits, in nearly every shape. Alpha and Beta read as counts: about Alpha − 1 successes and Beta − 1 failures seen before. Without limits it runs from 0 to 1.',
    formula: tex`$\frac{x^{\alpha-1}(1-x)^{\beta-1}}{B(\alpha, \beta)}$ on $[0, 1]$ [scaled to $[a, b]$]`,
    parameters: [
      'Pulls the mass towards the upper end. As a count: successes seen, plus 1.',
      'Pulls the mass towards the lower end. As a count: failures seen, plus 1.',
      'The smallest possible value, 0 for a proportion.',
      'The largest possible value, 1 for a proportion.',
    ],
    synonyms: ['proportion', 'probability', 'percentage', 'rate', 'bounded', 'conjugate', 'prior'],
    shapes: [
      shape([2, 5, 0, 1]),
      shape([5, 2, 0, 1]),
      shape([2, 2, 0, 1]),
      shape([0.5, 0.5, 0, 1], 'U-shape'),
    ],
  },
  Sensitivity: {
    description:
      'The sensitivity of a diagnostic test as its validation study leaves it: the Beta posterior of the detected among the tested with the condition. It keeps the uncertainty of a small study, so that 30 of 30 is not 100%.',
    formula: tex`$\mathrm{Beta}(\mathit{detected} + a,\ \mathit{tested} - \mathit{detected} + b)$ on $[0, 1]$ [$a = b = 1$ by default, a uniform prior]`,
    parameters: [],
    synonyms: [
      'sensitivity',
      'true positive rate',
      'diagnostic test',
      'screening',
      'PCR',
      'lateral flow',
      'antibody',
      'serology',
      'validation',
      'false negative',
    ],
    shapes: [shape([153, 160]), shape([30, 30], '30 of 30 is not 100%'), shape([27, 30])],
  },
  Specificity: {
    description:
      'The specificity of a diagnostic test as its validation study leaves it: the Beta posterior of the cleared among the tested without the condition. It keeps the uncertainty of a small study, so that 80 of 80 is not 100%.',
    formula: tex`$\mathrm{Beta}(\mathit{cleared} + a,\ \mathit{tested} - \mathit{cleared} + b)$ on $[0, 1]$ [$a = b = 1$ by default, a uniform prior]`,
    parameters: [],
    synonyms: [
      'specificity',
      'true negative rate',
      'diagnostic test',
      'screening',
      'PCR',
      'lateral flow',
      'antibody',
      'serology',
      'validation',
      'false positive',
    ],
    shapes: [shape([369, 371]), shape([80, 80], '80 of 80 is not 100%'), shape([950, 1000])],
  },
  BetaPert: {
    description:
      'A smooth curve from a least, a most likely and a greatest value: durations and costs estimated by an expert. It trusts the most likely value more than Triangle does. Note the most likely value comes first, before the limits.',
    formula: tex`Beta on $[a, b]$ with $\alpha = 1 + \lambda\frac{m-a}{b-a}$ and $\beta = 1 + \lambda\frac{b-m}{b-a}$ [$m$ mode, $\lambda$ confidence]`,
    parameters: [
      'The most likely value — note this comes BEFORE the limits. Must lie between them.',
      'How sharply the values gather around the most likely one. 4 is the classic PERT value; less is flatter.',
      'The smallest possible value.',
      'The largest possible value.',
    ],
    synonyms: [
      'pert',
      'three point',
      'min most likely max',
      'expert estimate',
      'project estimate',
      'schedule',
    ],
    shapes: [shape([3, 4, 0, 10]), shape([3, 1, 0, 10], 'flatter'), shape([3, 12, 0, 10], 'sharper')],
  },
  LogNormal: {
    description:
      'Positive values whose logarithm is normal: products of many factors, such as prices, incomes, repair times and claim sizes. Both parameters are on the LOG scale.',
    formula: tex`$\frac{1}{x\sigma\sqrt{2\pi}}\,e^{-(\ln x-\mu)^2/(2\sigma^2)}$ for $x > 0$ [$\mu$ and $\sigma$ on the log scale]`,
    parameters: [
      'The mean of ln(x), NOT of x. For a known median enter its natural logarithm: ln(20) is about 3.',
      'The standard deviation of ln(x). 0.1 is about a 10% spread around the median; 1 already has a long tail.',
    ],
    synonyms: [
      'log normal',
      'multiplicative',
      'positive skewed',
      'claim size',
      'income',
      'repair time',
      'price',
    ],
    shapes: [shape([0, 0.25]), shape([0, 0.5]), shape([0, 1])],
  },
  Weibull: {
    description:
      'Time to failure with a risk that falls, stays or grows with age: the shape is below 1 for early failures, 1 for a constant rate and above 1 for wear. The usual law of reliability.',
    formula: tex`$\frac{k}{\lambda}\left(\frac{x}{\lambda}\right)^{k-1}e^{-(x/\lambda)^k}$ for $x \ge 0$ [$k$ shape, $\lambda$ scale]`,
    parameters: [
      'Below 1 the risk of failure falls with age, at 1 it is constant, above 1 it grows (wear). About 3.4 looks like a bell.',
      'The characteristic life: 63.2% of the mass always lies below it, whatever the shape.',
    ],
    synonyms: [
      'time to failure',
      'lifetime',
      'reliability',
      'wear out',
      'infant mortality',
      'hazard',
      'survival',
      'bathtub',
    ],
    shapes: [shape([0.8, 1], 'falling hazard'), shape([1, 1], 'exponential'), shape([3.4, 1], 'wear-out')],
  },
  Logistic: {
    description:
      'A bell curve like the normal with somewhat heavier tails: growth, and the noise behind a logistic regression. Its scale is not a standard deviation, which is about 1.8 times as large.',
    formula: tex`$\frac{e^{-(x-\mu)/s}}{s\left(1+e^{-(x-\mu)/s}\right)^2}$ [$s$ is the scale]`,
    parameters: [
      'The centre: mean, median and most likely value in one.',
      'Spread. For a known standard deviation enter 0.55 times it.',
    ],
    synonyms: ['sigmoid', 'logit', 'heavy tails', 'growth'],
    shapes: [shape([0, 1]), shape([0, 2]), shape([3, 1])],
  },
  Cauchy: {
    description:
      'A bell with tails so heavy that it has no mean and no variance. Choose it for wild outliers, or as a cautious prior. Parameterised by a centre and a scale, not an SD.',
    formula: tex`$\frac{1}{\pi\gamma\left(1+\left((x-x_0)/\gamma\right)^2\right)}$ [$x_0$ location, $\gamma$ scale]`,
    parameters: [
      'The centre: the median and the most likely value. There is no mean.',
      'Half of the mass lies within this distance of the centre. It is no standard deviation.',
    ],
    synonyms: ['lorentz', 'heavy tails', 'outliers', 'robust prior', 'no mean'],
    shapes: [shape([0, 1]), shape([0, 2]), shape([3, 1])],
  },
  Pareto: {
    description:
      'A power law above a least value: a few cases carry most of the total, as with large losses, incomes and city sizes. With a shape of 2 or less it has no variance, with 1 or less no mean.',
    formula: tex`$\frac{\alpha\,x_m^{\alpha}}{x^{\alpha+1}}$ for $x \ge x_m$ [$x_m$ scale (minimum), $\alpha$ shape]`,
    parameters: [
      'The smallest possible value, where the curve is highest.',
      'How fast the tail falls: larger is lighter. About 1.16 gives the 80/20 rule; 2 or less has no variance.',
    ],
    synonyms: ['power law', '80/20', 'heavy tails', 'income', 'city size', 'insurance loss', 'catastrophe'],
    shapes: [shape([1, 1.5], 'no variance'), shape([1, 3]), shape([1, 6], 'lighter tail')],
  },
  Laplace: {
    description:
      'A sharp peak with tails heavier than the normal: errors that are mostly small and now and then large, such as forecast errors and daily returns. Its scale is the mean absolute deviation, not an SD.',
    formula: tex`$\frac{1}{2b}\,e^{-\vert x-\mu\vert/b}$ [$\mu$ location, $b$ scale]`,
    parameters: [
      'The centre and peak: mean, median and most likely value in one.',
      'The mean absolute deviation. For a known standard deviation enter 0.71 times it.',
    ],
    synonyms: [
      'double exponential',
      'heavy tails',
      'sharp peak',
      'returns',
      'forecast error',
      'measurement error',
      'robust',
      'lasso',
    ],
    shapes: [shape([0, 1]), shape([0, 2]), shape([3, 1])],
  },
  GEV: {
    description:
      'The largest value of a block, such as the yearly highest flood, in one law for all kinds of tails. The shape decides: below 0 there is a hard upper limit, 0 is the Gumbel, above 0 the upper tail is heavy.',
    formula: tex`$F(x) = \exp\left(-(1+\xi z)^{-1/\xi}\right)$ with $z = (x-\mu)/\sigma$ [$\xi$ shape; $\xi = 0$ gives $\exp(-e^{-z})$, the Gumbel]`,
    parameters: [
      'Where the bulk of the largest values lies. It is not the mean, which lies higher.',
      'Spread of the largest values. Must be above 0.',
      'The tail: below 0 there is a hard upper limit, 0 is the Gumbel, above 0 the tail is heavy. Floods and losses often lie between 0 and 0.3.',
    ],
    synonyms: [
      'generalised extreme value',
      'generalized extreme value',
      'extreme value',
      'block maxima',
      'annual maximum',
      'flood',
      'return period',
      'return level',
      'gumbel',
      'frechet',
      'fréchet',
      'reversed weibull',
      'tail risk',
      'catastrophe',
      'worst case',
    ],
    shapes: [
      shape([0, 1, -0.3], 'hard upper limit'),
      shape([0, 1, 0], 'Gumbel'),
      shape([0, 1, 0.3], 'heavy upper tail'),
    ],
  },
  GeneralisedPareto: {
    description:
      'What lies above a high threshold: the excess of a large loss or a flood over it. The shape decides on the tail: below 0 there is a hard upper limit, 0 is exponential, above 0 the tail is heavy.',
    formula: tex`$F(x) = 1 - \left(1+\xi(x-u)/\sigma\right)^{-1/\xi}$ for $x \ge u$ [$u$ threshold, $\xi$ shape; $\xi = 0$ exponential]`,
    parameters: [
      'The threshold: the smallest possible value. The law describes only what exceeds it.',
      'Spread above the threshold. With a shape of 0 it is the mean excess.',
      'The tail: below 0 there is a hard upper limit, 0 is exponential, above 0 the tail is heavy; from 1 on there is no mean.',
    ],
    synonyms: [
      'gpd',
      'generalized pareto',
      'peaks over threshold',
      'pot',
      'exceedance',
      'excess',
      'tail',
      'tail risk',
      'value at risk',
      'expected shortfall',
      'reinsurance',
      'excess of loss',
      'retention',
      'extreme value',
      'catastrophe',
    ],
    shapes: [
      shape([0, 1, -0.3], 'hard upper limit'),
      shape([0, 1, 0], 'exponential'),
      shape([0, 1, 0.5], 'heavy tail'),
    ],
  },
  ChiSquared: {
    description:
      'The sum of squares of independent standard normal values, as many as the degrees of freedom: the law behind the estimate of a variance. Its mean equals the degrees of freedom.',
    formula: tex`$\frac{x^{k/2-1}e^{-x/2}}{2^{k/2}\,\Gamma(k/2)}$ for $x > 0$ [$k$ degrees of freedom]`,
    parameters: ['How many squares are added. It is also the mean; the variance is twice as large.'],
    synonyms: ['chi square', 'chi-squared', 'sum of squares', 'variance', 'test'],
    shapes: [shape([2]), shape([4]), shape([8])],
  },
  Student: {
    description:
      'A bell with heavier tails than the normal, the heavier the fewer degrees of freedom: noise with outliers, and means of small samples. Centred on 0 with a scale of 1.',
    formula: tex`$\frac{\Gamma((\nu+1)/2)}{\sqrt{\nu\pi}\,\Gamma(\nu/2)}\left(1+\frac{x^2}{\nu}\right)^{-(\nu+1)/2}$ [$\nu$ degrees of freedom]`,
    parameters: [
      'Fewer give heavier tails; from about 30 on it is nearly normal. This is the STANDARD t — centred on 0 with scale 1, no location or scale parameter. To recentre or rescale it, wrap the node in an Arithmetic expression.',
    ],
    synonyms: ['t distribution', 't-distribution', "student's t", 'heavy tails', 'outliers', 'small sample'],
    shapes: [shape([1], 'the Cauchy'), shape([3]), shape([30], 'nearly normal')],
  },
  ExtremeValue: {
    description:
      'The largest or the smallest of many values with light tails: peak loads, floods, the weakest link. Order 0 is the maximum, with the mode at Location; Order 1 is the minimum, and the engine mirrors it, so the mode lands at MINUS Location.',
    formula: tex`$\frac{1}{\beta}\,e^{-z-e^{-z}}$ with $z = (x-\mu)/\beta$ [the Gumbel]`,
    parameters: [
      'Which extreme: 0 for the maximum (long upper tail), 1 for the minimum (long lower tail). Note it comes first.',
      'The most likely value for order 0. For order 1 the mode lands at minus the location: to centre a minimum on 5, enter −5.',
      'Spread. For a known standard deviation enter 0.78 times it.',
    ],
    synonyms: [
      'gumbel',
      'extreme value',
      'maximum',
      'minimum',
      'block maxima',
      'flood',
      'peak load',
      'weakest link',
    ],
    shapes: [shape([0, 0, 1], 'maximum'), shape([1, 0, 1], 'minimum')],
  },
  Binomial: {
    description:
      'The number of successes in a fixed number of independent trials with the same chance: defectives in a lot, passes in a test. Where the chance itself varies from trial to trial, the spread is larger than this law says.',
    formula: tex`$\binom{n}{k}p^k(1-p)^{n-k}$ for $k = 0 \ldots n$`,
    parameters: [
      'How many trials there are: a whole number, and the largest possible value.',
      'The chance of success in each trial, from 0 to 1.',
    ],
    synonyms: ['count', 'successes', 'trials', 'yes no', 'defectives', 'pass fail'],
    shapes: [shape([10, 0.5]), shape([10, 0.2]), shape([20, 0.5])],
  },
  Poisson: {
    description:
      'The number of events in a period when they come independently at a constant rate: arrivals, defects, incidents. Its variance equals its mean; for counts that vary more use NegativeBinomial.',
    formula: tex`$\frac{\lambda^k e^{-\lambda}}{k!}$ for $k = 0, 1, 2, \ldots$`,
    parameters: [
      'The expected number of events in the period. For a rate per day over a week, enter 7 times the rate.',
    ],
    synonyms: ['count', 'events', 'arrivals', 'rate', 'defects', 'incidents', 'frequency'],
    shapes: [shape([1]), shape([4]), shape([10])],
  },
  Geometric: {
    description:
      'The number of attempts up to and including the first success, each with the same chance. The value counts attempts, so it starts at 1, never 0.',
    formula: tex`$(1-p)^{k-1}p$ for $k = 1, 2, 3, \ldots$ [counts attempts, starts at 1]`,
    parameters: ['The chance of success in each attempt. The mean number of attempts is 1 divided by it.'],
    synonyms: ['attempts', 'first success', 'trials until', 'count'],
    shapes: [shape([0.5]), shape([0.2])],
  },
  NegativeBinomial: {
    description:
      'A count that varies more than a Poisson: claims, accidents and visits that differ between people. Mind the wording: the node counts the successes, while both parameters below are stated in failures.',
    formula: tex`$\binom{k+r-1}{k}(1-p)^k p^r$ for $k = 0, 1, 2, \ldots$ [$k$ successes before $r$ failures, $p$ = P(failure)]`,
    parameters: [
      'How many failures to wait for — the stopping condition, not the value. Smaller numbers spread the count more.',
      'The chance of a FAILURE in each attempt. The mean count is Failures × (1 − p) / p.',
    ],
    synonyms: ['overdispersed', 'over-dispersed', 'count', 'pascal', 'gamma poisson', 'frequency', 'claims'],
    shapes: [shape([3, 0.5]), shape([3, 0.3]), shape([8, 0.5])],
  },
  Hypergeometric: {
    description:
      'The number of marked items in a sample taken without putting any back: audits and acceptance sampling of a small lot. For a lot much larger than the sample Binomial gives the same.',
    formula: tex`$\frac{\binom{r}{k}\binom{m-r}{n-k}}{\binom{m}{n}}$ [$m$ population, $r$ type-1, $n$ sample]`,
    parameters: [
      'How many items there are in all.',
      'How many of them are of the kind that is counted.',
      'How many items are taken, without putting any back.',
    ],
    synonyms: ['without replacement', 'sampling', 'finite population', 'lot', 'audit', 'acceptance sampling'],
    shapes: [shape([100, 50, 10]), shape([100, 20, 10]), shape([100, 50, 30])],
  },
};
