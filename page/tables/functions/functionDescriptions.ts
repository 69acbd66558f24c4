import { tex } from '../../../common/functions/functionRow';

type Texts = Readonly<Record<string, string>>;

const SHARED_DRAWS =
  'Each event draws the severity and every ancestor read only by the severity afresh, while an ancestor that other nodes read is shared by all events. Put per-event randomness under the severity, shared randomness in an ancestor that other nodes read.';

/** What each engine function models, when to choose it and what is easily mistaken; by its name in expressions. */
export const FUNCTION_DESCRIPTIONS: Texts = {
  CountTrue:
    'How many of n independent copies of a unit end in the given state: the copies share whatever the unit reads from the rest of the network. Choose it for a fleet, a portfolio or a batch of like items, in place of one node for each.',
  AggregateCount:
    'How many items of a data table end in the given state. Each row of the table is a kind of item with the number of items in the named column, and the unit node is drawn for each item. Shared causes make the items fail together.',
  AggregateLoss:
    'The total loss over the items of a data table: the unit node is drawn for each item, and every item in the given state adds a payout, drawn from the payout node. Shared causes make the losses come together, which is what drives the tail.',
  CompoundSum: `The total of a random number of events, each with a random size: yearly claims, losses or downtime. Choose the severity (one event) and the frequency (how many events); the frequency becomes a real parent, so observing the total tells you about how many events there were. ${SHARED_DRAWS} Marginal function, one-way (no back-propagation).`,
  nFold: `The total of a fixed number of independent events, each with a random size: the count is a constant (for a random count use CompoundSum, where the frequency becomes a real parent). ${SHARED_DRAWS} Marginal function, one-way (no back-propagation).`,
  pointAvailability:
    'The probability that a repairable item is up at a given time, simulated from a time-to-failure and a time-to-repair node, so that any life distribution can be used. It starts as new and alternates between running and repair; for the exponential case the closed form is availabilityExpT, and steady-state availability (means only) is availability.',
  Arithmetic:
    'A formula over the parents: the value follows from theirs, with constants, operators and mathematical functions. It adds no uncertainty of its own; for a noisy relation use a distribution whose mean is the formula.',
  Comparative:
    'Chooses a state by conditions on the parents: the first rule that holds gives the state, and otherwise the last one applies. Choose it where the state follows from the parents for certain.',
  MultinomialLogit:
    'Chances of the states from linear predictors, one for each state but the first, which is the reference. Each predictor is the log-odds of its state against the reference, so the states need no order.',
  Probit:
    'Chances of ordered states from one score: the score plus normal noise is cut into the states. One linear predictor, one scale (1 unless the spread itself varies) and K−1 cutpoints on a latent normal.',
  Normal:
    'The symmetric bell curve: measurement errors, and sums of many small effects. It reaches below 0, so choose another law for what cannot be negative. Takes a variance, not a standard deviation.',
  TNormal:
    'A bell curve kept between two hard limits: expert judgement on a bounded scale, and the usual law of ranked nodes. The mean is that of the curve before the cut, so a limit nearby moves the actual mean inwards. Takes a variance, not a standard deviation.',
  Uniform:
    'Every value between the limits is equally likely. Choose it where only the range is known. On a scale over several factors of ten it puts nearly all its weight on the largest values: use LogUniform there.',
  LogUniform:
    'Every factor of ten between the limits is equally likely: as much chance of 1 to 10 as of 100 to 1,000. Choose it for a positive quantity of which not even the order of magnitude is known. Both limits must be above 0.',
  Triangle:
    'A least, a greatest and a most likely value joined by straight lines: a quick estimate from an expert. It gives the extremes more weight than BetaPert. Note the order: the most likely value comes third, after both limits.',
  Exponential:
    'The waiting time to the next event when events come at a constant rate, whatever has happened before. Choose it for lifetimes without wear; with wear or early failures use Weibull. Takes a rate, not a mean.',
  Gamma:
    'Positive values with a tail to the right: the waiting time for several events, claim sizes, and prior knowledge of a rate. Its Beta is a scale, not a rate.',
  Beta: 'A proportion, or any value between two limits, in nearly every shape. Alpha and Beta read as counts: about Alpha − 1 successes and Beta − 1 failures seen before. Without limits it runs from 0 to 1.',
  Sensitivity:
    'The sensitivity of a diagnostic test as its validation study leaves it: the Beta posterior of the detected among the tested with the condition. It keeps the uncertainty of a small study, so that 30 of 30 is not 100%.',
  Specificity:
    'The specificity of a diagnostic test as its validation study leaves it: the Beta posterior of the cleared among the tested without the condition. It keeps the uncertainty of a small study, so that 80 of 80 is not 100%.',
  BetaPert:
    'A smooth curve from a least, a most likely and a greatest value: durations and costs estimated by an expert. It trusts the most likely value more than Triangle does. Note the most likely value comes first, before the limits.',
  LogNormal:
    'Positive values whose logarithm is normal: products of many factors, such as prices, incomes, repair times and claim sizes. Both parameters are on the LOG scale.',
  Weibull:
    'Time to failure with a risk that falls, stays or grows with age: the shape is below 1 for early failures, 1 for a constant rate and above 1 for wear. The usual law of reliability.',
  Logistic:
    'A bell curve like the normal with somewhat heavier tails: growth, and the noise behind a logistic regression. Its scale is not a standard deviation, which is about 1.8 times as large.',
  Cauchy:
    'A bell with tails so heavy that it has no mean and no variance. Choose it for wild outliers, or as a cautious prior. Parameterised by a centre and a scale, not an SD.',
  Pareto:
    'A power law above a least value: a few cases carry most of the total, as with large losses, incomes and city sizes. With a shape of 2 or less it has no variance, with 1 or less no mean.',
  Laplace:
    'A sharp peak with tails heavier than the normal: errors that are mostly small and now and then large, such as forecast errors and daily returns. Its scale is the mean absolute deviation, not an SD.',
  GEV: 'The largest value of a block, such as the yearly highest flood, in one law for all kinds of tails. The shape decides: below 0 there is a hard upper limit, 0 is the Gumbel, above 0 the upper tail is heavy.',
  GeneralisedPareto:
    'What lies above a high threshold: the excess of a large loss or a flood over it. The shape decides on the tail: below 0 there is a hard upper limit, 0 is exponential, above 0 the tail is heavy.',
  ChiSquared:
    'The sum of squares of independent standard normal values, as many as the degrees of freedom: the law behind the estimate of a variance. Its mean equals the degrees of freedom.',
  Student:
    'A bell with heavier tails than the normal, the heavier the fewer degrees of freedom: noise with outliers, and means of small samples. Centred on 0 with a scale of 1.',
  ExtremeValue:
    'The largest or the smallest of many values with light tails: peak loads, floods, the weakest link. Order 0 is the maximum, with the mode at Location; Order 1 is the minimum, and the engine mirrors it, so the mode lands at MINUS Location.',
  Binomial:
    'The number of successes in a fixed number of independent trials with the same chance: defectives in a lot, passes in a test. Where the chance itself varies from trial to trial, the spread is larger than this law says.',
  Poisson:
    'The number of events in a period when they come independently at a constant rate: arrivals, defects, incidents. Its variance equals its mean; for counts that vary more use NegativeBinomial.',
  Geometric:
    'The number of attempts up to and including the first success, each with the same chance. The value counts attempts, so it starts at 1, never 0.',
  NegativeBinomial:
    'A count that varies more than a Poisson: claims, accidents and visits that differ between people. Mind the wording: the node counts the successes, while both parameters below are stated in failures.',
  Hypergeometric:
    'The number of marked items in a sample taken without putting any back: audits and acceptance sampling of a small lot. For a lot much larger than the sample Binomial gives the same.',
};

/** The density or mass of each law, with what its letters mean. */
export const FUNCTION_FORMULAS: Texts = {
  Normal: tex`$\frac{1}{\sqrt{2\pi\sigma^2}}\,e^{-(x-\mu)^2/(2\sigma^2)}$ [$\sigma^2$ is the variance]`,
  TNormal: tex`$\propto e^{-(x-\mu)^2/(2\sigma^2)}$ for $a \le x \le b$, renormalised to $[a, b]$`,
  Uniform: tex`$\frac{1}{b-a}$ for $a \le x \le b$`,
  LogUniform: tex`$\frac{1}{x\,\ln(b/a)}$ for $a \le x \le b$ [$\ln x$ is uniform on $[\ln a, \ln b]$]`,
  Triangle: tex`$\frac{2(x-a)}{(b-a)(c-a)}$ up to $c$, then $\frac{2(b-x)}{(b-a)(b-c)}$ up to $b$ [$c$ is the mode]`,
  Exponential: tex`$\lambda e^{-\lambda x}$ for $x \ge 0$ [$\lambda$ is the rate]`,
  Gamma: tex`$\frac{x^{k-1}e^{-x/\theta}}{\theta^k\,\Gamma(k)}$ for $x > 0$ [$k$ shape, $\theta$ scale]`,
  Beta: tex`$\frac{x^{\alpha-1}(1-x)^{\beta-1}}{B(\alpha, \beta)}$ on $[0, 1]$ [scaled to $[a, b]$]`,
  BetaPert: tex`Beta on $[a, b]$ with $\alpha = 1 + \lambda\frac{m-a}{b-a}$ and $\beta = 1 + \lambda\frac{b-m}{b-a}$ [$m$ mode, $\lambda$ confidence]`,
  Sensitivity: tex`$\mathrm{Beta}(\mathit{detected} + a,\ \mathit{tested} - \mathit{detected} + b)$ on $[0, 1]$ [$a = b = 1$ by default, a uniform prior]`,
  Specificity: tex`$\mathrm{Beta}(\mathit{cleared} + a,\ \mathit{tested} - \mathit{cleared} + b)$ on $[0, 1]$ [$a = b = 1$ by default, a uniform prior]`,
  LogNormal: tex`$\frac{1}{x\sigma\sqrt{2\pi}}\,e^{-(\ln x-\mu)^2/(2\sigma^2)}$ for $x > 0$ [$\mu$ and $\sigma$ on the log scale]`,
  Weibull: tex`$\frac{k}{\lambda}\left(\frac{x}{\lambda}\right)^{k-1}e^{-(x/\lambda)^k}$ for $x \ge 0$ [$k$ shape, $\lambda$ scale]`,
  Logistic: tex`$\frac{e^{-(x-\mu)/s}}{s\left(1+e^{-(x-\mu)/s}\right)^2}$ [$s$ is the scale]`,
  Cauchy: tex`$\frac{1}{\pi\gamma\left(1+\left((x-x_0)/\gamma\right)^2\right)}$ [$x_0$ location, $\gamma$ scale]`,
  Pareto: tex`$\frac{\alpha\,x_m^{\alpha}}{x^{\alpha+1}}$ for $x \ge x_m$ [$x_m$ scale (minimum), $\alpha$ shape]`,
  Laplace: tex`$\frac{1}{2b}\,e^{-\vert x-\mu\vert/b}$ [$\mu$ location, $b$ scale]`,
  GEV: tex`$F(x) = \exp\left(-(1+\xi z)^{-1/\xi}\right)$ with $z = (x-\mu)/\sigma$ [$\xi$ shape; $\xi = 0$ gives $\exp(-e^{-z})$, the Gumbel]`,
  GeneralisedPareto: tex`$F(x) = 1 - \left(1+\xi(x-u)/\sigma\right)^{-1/\xi}$ for $x \ge u$ [$u$ threshold, $\xi$ shape; $\xi = 0$ exponential]`,
  ChiSquared: tex`$\frac{x^{k/2-1}e^{-x/2}}{2^{k/2}\,\Gamma(k/2)}$ for $x > 0$ [$k$ degrees of freedom]`,
  Student: tex`$\frac{\Gamma((\nu+1)/2)}{\sqrt{\nu\pi}\,\Gamma(\nu/2)}\left(1+\frac{x^2}{\nu}\right)^{-(\nu+1)/2}$ [$\nu$ degrees of freedom]`,
  ExtremeValue: tex`$\frac{1}{\beta}\,e^{-z-e^{-z}}$ with $z = (x-\mu)/\beta$ [the Gumbel]`,
  Binomial: tex`$\binom{n}{k}p^k(1-p)^{n-k}$ for $k = 0 \ldots n$`,
  Poisson: tex`$\frac{\lambda^k e^{-\lambda}}{k!}$ for $k = 0, 1, 2, \ldots$`,
  Geometric: tex`$(1-p)^{k-1}p$ for $k = 1, 2, 3, \ldots$ [counts attempts, starts at 1]`,
  NegativeBinomial: tex`$\binom{k+r-1}{k}(1-p)^k p^r$ for $k = 0, 1, 2, \ldots$ [$k$ successes before $r$ failures, $p$ = P(failure)]`,
  CompoundSum: tex`$S = X_1 + \ldots + X_N$ [each $X_i$ an independent draw from Severity, $N$ from Frequency]`,
  nFold: tex`$S = X_1 + \ldots + X_n$ for a fixed $n$ [each $X_i$ an independent draw from Severity]`,
  Hypergeometric: tex`$\frac{\binom{r}{k}\binom{m-r}{n-k}}{\binom{m}{n}}$ [$m$ population, $r$ type-1, $n$ sample]`,
};
