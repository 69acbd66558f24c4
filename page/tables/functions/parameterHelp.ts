/**
 * The arguments that name a node, by position, for editors that offer nodes there. A compound sum's second
 * one is a real parent, which the rules of expressions don't count among the nodes read as a whole.
 */
export const NODE_PICKER_POSITIONS: Readonly<Record<string, readonly number[]>> = {
  CompoundSum: [0, 1],
  nFold: [0],
  pointAvailability: [0, 1, 2],
};

/**
 * The opening that Normal and TNormal share for their second parameter. Each adds a sentence of
 * its own after a space, so this has to stay a complete sentence with its full stop. It must also
 * stand above the table: the template strings there are built while the module loads, and a const
 * that is declared further down can't be read yet. Squared means that an SD of 3 is entered as 3 ×
 * 3 = 9; entering 3 would give an SD of about 1.73. It doesn't fit the spreads of LogNormal,
 * Logistic or Laplace, which are not variances.
 */
const VARIANCE = 'Spread, in SQUARED units — a variance, not a standard deviation.';

/** What each parameter does to the shape, and how to convert what is known; in the order of the expression. */
export const PARAMETER_HELP: Readonly<Record<string, readonly string[]>> = {
  CompoundSum: [
    'The node for the size of ONE event. It is drawn afresh for every event, so it must not itself be a total.',
    'The node for how many events there are: a whole number, 0 included. Observing the total also tells about it.',
  ],
  nFold: [
    'The node for the size of ONE event. It is drawn afresh for every event.',
    'A constant, and an arithmetic one is fine (52*5). A count that varies is CompoundSum.',
  ],
  pointAvailability: [
    'The node for how long the item runs before it fails, in any time unit.',
    'The node for how long a repair takes, in the same unit.',
    'The node for the time at which the item should be up, counted from new, in the same unit.',
  ],
  Normal: [
    'The centre of the bell: mean, median and most likely value in one.',
    `${VARIANCE} For an SD of 3, enter 9.`,
  ],
  TNormal: [
    'The centre of the bell before it is cut. It may lie outside the limits; the values then pile up at the nearer one.',
    `${VARIANCE} A very large one makes the curve flat between the limits.`,
    'Hard minimum — nothing below it.',
    'Hard maximum — nothing above it.',
  ],
  Uniform: ['The smallest possible value.', 'The largest possible value. Must be above the lower bound.'],
  LogUniform: [
    'The smallest possible value. Must be above 0.',
    'The largest possible value. Each factor of ten between the two bounds gets the same chance.',
  ],
  Triangle: [
    'The smallest possible value.',
    'The largest possible value.',
    'The most likely value (the peak) — note this comes AFTER both limits. Must lie between them.',
  ],
  Exponential: ['Events per unit of time: the reciprocal of the mean, so enter 0.25 for a mean of 4.'],
  Gamma: [
    'Shape: 1 falls from its highest value at 0, larger ones give a hump that grows more symmetric.',
    'Scale, NOT a rate — larger Beta means larger values. The mean is Alpha × Beta; for a known rate enter 1 / rate.',
  ],
  Beta: [
    'Pulls the mass towards the upper end. As a count: successes seen, plus 1.',
    'Pulls the mass towards the lower end. As a count: failures seen, plus 1.',
    'The smallest possible value, 0 for a proportion.',
    'The largest possible value, 1 for a proportion.',
  ],
  BetaPert: [
    'The most likely value — note this comes BEFORE the limits. Must lie between them.',
    'How sharply the values gather around the most likely one. 4 is the classic PERT value; less is flatter.',
    'The smallest possible value.',
    'The largest possible value.',
  ],
  LogNormal: [
    'The mean of ln(x), NOT of x. For a known median enter its natural logarithm: ln(20) is about 3.',
    'The standard deviation of ln(x). 0.1 is about a 10% spread around the median; 1 already has a long tail.',
  ],
  Weibull: [
    'Below 1 the risk of failure falls with age, at 1 it is constant, above 1 it grows (wear). About 3.4 looks like a bell.',
    'The characteristic life: 63.2% of the mass always lies below it, whatever the shape.',
  ],
  Logistic: [
    'The centre: mean, median and most likely value in one.',
    'Spread. For a known standard deviation enter 0.55 times it.',
  ],
  Cauchy: [
    'The centre: the median and the most likely value. There is no mean.',
    'Half of the mass lies within this distance of the centre. It is no standard deviation.',
  ],
  Pareto: [
    'The smallest possible value, where the curve is highest.',
    'How fast the tail falls: larger is lighter. About 1.16 gives the 80/20 rule; 2 or less has no variance.',
  ],
  Laplace: [
    'The centre and peak: mean, median and most likely value in one.',
    'The mean absolute deviation. For a known standard deviation enter 0.71 times it.',
  ],
  GEV: [
    'Where the bulk of the largest values lies. It is not the mean, which lies higher.',
    'Spread of the largest values. Must be above 0.',
    'The tail: below 0 there is a hard upper limit, 0 is the Gumbel, above 0 the tail is heavy. Floods and losses often lie between 0 and 0.3.',
  ],
  GeneralisedPareto: [
    'The threshold: the smallest possible value. The law describes only what exceeds it.',
    'Spread above the threshold. With a shape of 0 it is the mean excess.',
    'The tail: below 0 there is a hard upper limit, 0 is exponential, above 0 the tail is heavy; from 1 on there is no mean.',
  ],
  ChiSquared: ['How many squares are added. It is also the mean; the variance is twice as large.'],
  Student: [
    'Fewer give heavier tails; from about 30 on it is nearly normal. This is the STANDARD t — centred on 0 with scale 1, no location or scale parameter. To recentre or rescale it, wrap the node in an Arithmetic expression.',
  ],
  ExtremeValue: [
    'Which extreme: 0 for the maximum (long upper tail), 1 for the minimum (long lower tail). Note it comes first.',
    'The most likely value for order 0. For order 1 the mode lands at minus the location: to centre a minimum on 5, enter −5.',
    'Spread. For a known standard deviation enter 0.78 times it.',
  ],
  Binomial: [
    'How many trials there are: a whole number, and the largest possible value.',
    'The chance of success in each trial, from 0 to 1.',
  ],
  Poisson: [
    'The expected number of events in the period. For a rate per day over a week, enter 7 times the rate.',
  ],
  Geometric: ['The chance of success in each attempt. The mean number of attempts is 1 divided by it.'],
  NegativeBinomial: [
    'How many failures to wait for — the stopping condition, not the value. Smaller numbers spread the count more.',
    'The chance of a FAILURE in each attempt. The mean count is Failures × (1 − p) / p.',
  ],
  Hypergeometric: [
    'How many items there are in all.',
    'How many of them are of the kind that is counted.',
    'How many items are taken, without putting any back.',
  ],
  Arithmetic: [
    'The formula. Parent node ids, constants, operators and math functions — uncertainty comes from the parents, not from here.',
  ],
};
