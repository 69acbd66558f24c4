/*
 * Defines continuous laws in two tables, those around a centre or between bounds and those of
 * positive numbers. A row hands `continuousLaw` its rules and its functions of a value and up to
 * four parameters, passed by position, with unused places marked by underscores. Both tails have
 * their own function, and a quantile takes q = 1 − p beside p, so that digits survive far out in
 * the upper tail. The constants must stand above the tables that use them; the helper functions
 * below are hoisted.
 */
import { continuousLaw } from './defineLaw';
import { drawLogGamma } from './gammaDraws';
import { regularizedGammaP, regularizedGammaQ, studentTail } from './incompleteFunctions';
import { gammaQuantile, studentQuantile } from './inverseFunctions';
import {
  around,
  collapsedAtLocation,
  collapsedAtZero,
  grownScale,
  movedEnds,
  movedPlaceAndSize,
  neverCollapsed,
  sameNoiseAround,
  widened,
} from './lawRowParts';
import {
  logBinomialTerm,
  logGammaOnePlus,
  logGammaSpread,
  logPoissonTerm,
  logShare,
} from './specialFunctions';
import { standardNormalCdf, standardNormalMass, standardNormalQuantile } from './standardNormal';
import {
  cutNormalCdf,
  cutNormalLogDensity,
  cutNormalMoments,
  cutNormalQuantile,
  cutNormalSurvival,
} from './truncatedNormal';

const HALF_LOG_TWO_PI = 0.9189385332046727;
const BOUNDS_RISE = 'the lower bound must be below the upper bound';
const SCALE_POSITIVE = 'the scale must be above 0';
const open = () => Infinity;
const openBelow = () => -Infinity;
const zero = () => 0;
const none = () => Number.NaN;

/** Laws around a centre, and laws between two bounds. */
export const CENTRED_LAWS = [
  // The second parameter is a variance, not a standard deviation.
  continuousLaw({
    name: 'Normal',
    parameters: ['Mean', 'Variance'],
    defaults: [0, 4],
    rules: [[(_mean, variance) => variance > 0, 'the variance must be above 0']],
    logDensity: (x, mean, variance) => {
      if (!(variance > 0)) return -Infinity;
      const gap = x - mean;
      return -HALF_LOG_TWO_PI - 0.5 * Math.log(variance) - (0.5 * gap * gap) / variance;
    },
    cdf: (x, mean, variance) => standardNormalCdf((x - mean) / Math.sqrt(variance)),
    // The swapped difference gives the upper tail by symmetry. Ten standard deviations above the
    // mean, 1 − cdf would round to 0, while the tail itself is near 7.6e-24.
    survival: (x, mean, variance) => standardNormalCdf((mean - x) / Math.sqrt(variance)),
    quantile: (p, mean, variance, _c, _d, q) => mean + Math.sqrt(variance) * standardNormalQuantile(p, q),
    mean: (mean) => mean,
    variance: (_mean, variance) => variance,
    lower: openBelow,
    upper: open,
    draw: (source, mean, variance) => mean + Math.sqrt(variance) * source.normal(),
    plotRange: (mean, variance) => around(mean, 4 * Math.sqrt(Math.max(variance, 1e-9))),
    collapsed: collapsedAtLocation,
    moved: (factor, shift, mean, variance) => [factor * mean + shift, factor * factor * variance],
    // Writes a formula that keeps the standardised value. With mean 0 and variance 4, y = 2 lies
    // one deviation up; under mean 10 and variance 9 it becomes 10 + 1.5 · 2 = 13.
    sameNoise: (y, [m, v], [n, w]) => `${n} + sqrt(${w} / ${v}) * (${y} - ${m})`,
    line: 'real',
  }),
  continuousLaw({
    name: 'TNormal',
    parameters: ['Mean', 'Variance', 'Lower bound', 'Upper bound'],
    defaults: [0, 4, -4, 4],
    truncatable: false,
    rules: [
      [(_mean, variance) => variance > 0, 'the variance must be above 0'],
      [(_mean, _variance, low, high) => low < high, BOUNDS_RISE],
    ],
    logDensity: (x, mean, variance, low, high) => {
      if (!(x >= low && x <= high && variance > 0)) return -Infinity;
      const spread = Math.sqrt(variance);
      // The helper works in standard units, so ln of the spread is taken off to bring the density
      // back to the units of x.
      return (
        cutNormalLogDensity((x - mean) / spread, (low - mean) / spread, (high - mean) / spread) -
        Math.log(spread)
      );
    },
    cdf: (x, mean, variance, low, high) => {
      const spread = Math.sqrt(variance);
      return cutNormalCdf((x - mean) / spread, (low - mean) / spread, (high - mean) / spread);
    },
    survival: (x, mean, variance, low, high) => {
      const spread = Math.sqrt(variance);
      return cutNormalSurvival((x - mean) / spread, (low - mean) / spread, (high - mean) / spread);
    },
    quantile: (p, mean, variance, low, high, q = 1 - p) => {
      const spread = Math.sqrt(variance);
      const z = cutNormalQuantile(p, q, (low - mean) / spread, (high - mean) / spread);
      // Scaling back can round to just outside the bounds, hence the clamp.
      return Math.min(high, Math.max(low, mean + spread * z));
    },
    mean: (mean, variance, low, high) => {
      const spread = Math.sqrt(variance);
      return mean + spread * cutNormalMoments((low - mean) / spread, (high - mean) / spread).mean;
    },
    variance: (mean, variance, low, high) => {
      const spread = Math.sqrt(variance);
      return variance * cutNormalMoments((low - mean) / spread, (high - mean) / spread).variance;
    },
    lower: (_mean, _variance, low) => low,
    upper: (_mean, _variance, _low, high) => high,
    plotRange: (_mean, _variance, low, high) => [low, high],
    // Bounds so far out that the mass between them underflows to 0 collapse the law to their
    // midpoint: mean 0, variance 1 and bounds 50 and 60 give 55. That test comes first; the floor
    // of 1e-300 lets it run for a variance of 0 without dividing by 0.
    collapsed: (mean, variance, low, high) => {
      const spread = Math.sqrt(Math.max(variance, 1e-300));
      if (!(standardNormalMass((low - mean) / spread, (high - mean) / spread) > 0)) return (low + high) / 2;
      return variance > 0 ? null : mean;
    },
  }),
  continuousLaw({
    name: 'Uniform',
    parameters: ['Lower bound', 'Upper bound'],
    defaults: [0, 10],
    rules: [[(low, high) => low < high, BOUNDS_RISE]],
    density: (x, low, high) => (x >= low && x <= high && high > low ? 1 / (high - low) : 0),
    cdf: (x, low, high) => clampShare((x - low) / (high - low)),
    survival: (x, low, high) => clampShare((high - x) / (high - low)),
    // Measures from the nearer end, so that a small q is not lost in p: on 0 to 10, q = 0.1 gives
    // 10 − 1 = 9.
    quantile: (p, low, high, _c, _d, q = 1 - p) => (p < q ? low + p * (high - low) : high - q * (high - low)),
    mean: (low, high) => (low + high) / 2,
    variance: (low, high) => (high - low) ** 2 / 12,
    lower: (low) => low,
    upper: (_low, high) => high,
    plotRange: (low, high) => widened(low, high, 0.12),
    collapsed: (low, high) => (high > low ? null : low),
    moved: movedEnds,
    sameNoise: (y, [a, b], [c, d]) => `${c} + (${d} - ${c}) * (${y} - ${a}) / (${b} - ${a})`,
  }),
  continuousLaw({
    name: 'LogUniform',
    parameters: ['Lower bound', 'Upper bound'],
    defaults: [1, 100],
    rules: [
      [(low) => low > 0, 'the lower bound must be above 0'],
      [(low, high) => low < high, BOUNDS_RISE],
    ],
    density: (x, low, high) =>
      low > 0 && high > low && x >= low && x <= high ? 1 / (x * Math.log(high / low)) : 0,
    // An x at or below the lower bound is settled first, because the logarithm of a negative
    // number would make the share NaN. On 1 to 100, x = 10 gives 0.5.
    cdf: (x, low, high) => (x <= low ? 0 : clampShare(Math.log(x / low) / Math.log(high / low))),
    survival: (x, low, high) => (x <= low ? 1 : clampShare(Math.log(high / x) / Math.log(high / low))),
    quantile: (p, low, high, _c, _d, q = 1 - p) =>
      p < q ? low * Math.exp(p * Math.log(high / low)) : high * Math.exp(-q * Math.log(high / low)),
    mean: (low, high) => (high - low) / Math.log(high / low),
    variance: logUniformVariance,
    lower: (low) => low || 0,
    upper: (_low, high) => high,
    plotRange: (low, high) => [Math.max(0, low - 0.04 * (high - low)), high + 0.04 * (high - low)],
  }),
  // The most likely value comes last.
  continuousLaw({
    name: 'Triangle',
    parameters: ['Left', 'Right', 'Middle'],
    defaults: [0, 10, 3],
    rules: [
      [(left, right) => left < right, 'the left end must be below the right end'],
      [
        (left, right, mode) => left <= mode && mode <= right,
        'the middle must lie between the left and the right end',
      ],
    ],
    density: (x, left, right, mode) => {
      if (!(x >= left && x <= right && right > left)) return 0;
      const peak = 2 / (right - left);
      // The peak has its own branch: with the mode at an end, mode − left or right − mode is 0 and
      // a quotient would be 0 / 0. For 0, 10 and 3 the peak is 0.2.
      return x < mode
        ? (peak * (x - left)) / (mode - left)
        : x > mode
          ? (peak * (right - x)) / (right - mode)
          : peak;
    },
    cdf: (x, left, right, mode) => {
      // After this test x lies strictly inside, so the helper chosen below does not divide by 0: x
      // ≤ mode implies mode > left, and x > mode implies mode < right.
      if (x <= left || x >= right) return x <= left ? 0 : 1;
      return x <= mode
        ? triangleShare(x - left, right - left, mode - left)
        : triangleRest(x - left, right - left, mode - left);
    },
    survival: (x, left, right, mode) => {
      if (x <= left || x >= right) return x <= left ? 1 : 0;
      // The mirror image of the cdf, measured from the right end, so that `triangleShare` now
      // serves the places beyond the peak.
      return x <= mode
        ? triangleRest(right - x, right - left, right - mode)
        : triangleShare(right - x, right - left, right - mode);
    },
    quantile: (p, left, right, mode, _d, q = 1 - p) =>
      p < q
        ? left + trianglePlace(p, q, right - left, mode - left)
        : right - trianglePlace(q, p, right - left, right - mode),
    turn: (_left, _right, mode) => mode,
    mean: (left, right, mode) => (left + right + mode) / 3,
    variance: (left, right, mode) => {
      const width = right - left;
      const rise = mode - left;
      return (width * width + rise * rise - width * rise) / 18;
    },
    lower: (left) => left,
    upper: (_left, right) => right,
    plotRange: (left, right) => widened(left, right, 0.08),
    collapsed: neverCollapsed,
    moved: movedEnds,
  }),
  continuousLaw({
    name: 'Logistic',
    parameters: ['Location', 'Scale'],
    defaults: [0, 1],
    rules: [[(_location, scale) => scale > 0, SCALE_POSITIVE]],
    logDensity: (x, location, scale) => {
      if (!(scale > 0)) return -Infinity;
      // The law is symmetric, so the distance will do, and exp(−size) stays at or below 1. With
      // the signed value it could overflow far below the centre.
      const size = Math.abs(x - location) / scale;
      return -size - 2 * Math.log1p(Math.exp(-size)) - Math.log(scale);
    },
    cdf: (x, location, scale) => 1 / (1 + Math.exp((location - x) / scale)),
    survival: (x, location, scale) => 1 / (1 + Math.exp((x - location) / scale)),
    quantile: (p, location, scale, _c, _d, q = 1 - p) => location + scale * Math.log(p / q),
    mean: (location) => location,
    variance: (_location, scale) => (Math.PI * scale) ** 2 / 3,
    lower: openBelow,
    upper: open,
    plotRange: (location, scale) => around(location, 6 * scale),
    collapsed: collapsedAtLocation,
    moved: movedPlaceAndSize,
    sameNoise: sameNoiseAround,
    line: 'real',
  }),
  continuousLaw({
    name: 'Laplace',
    parameters: ['Location', 'Scale'],
    defaults: [0, 1],
    rules: [[(_location, scale) => scale > 0, SCALE_POSITIVE]],
    logDensity: (x, location, scale) =>
      scale > 0 ? -Math.abs(x - location) / scale - Math.log(2 * scale) : -Infinity,
    cdf: (x, location, scale) => laplaceShare((x - location) / scale),
    survival: (x, location, scale) => laplaceShare((location - x) / scale),
    quantile: (p, location, scale, _c, _d, q = 1 - p) =>
      p < q ? location + scale * Math.log(2 * p) : location - scale * Math.log(2 * q),
    turn: (location) => location,
    mean: (location) => location,
    variance: (_location, scale) => 2 * scale * scale,
    lower: openBelow,
    upper: open,
    plotRange: (location, scale) => around(location, 10 * scale),
    collapsed: collapsedAtLocation,
    moved: movedPlaceAndSize,
    sameNoise: sameNoiseAround,
  }),
  continuousLaw({
    name: 'Cauchy',
    parameters: ['Location', 'Scale'],
    defaults: [0, 1],
    rules: [[(_location, scale) => scale > 0, SCALE_POSITIVE]],
    density: (x, location, scale) =>
      scale > 0 ? 1 / (Math.PI * scale * (1 + ((x - location) / scale) ** 2)) : 0,
    // atan2 keeps the digits of the tail that ½ + atan would lose.
    cdf: (x, location, scale) => Math.atan2(1, (location - x) / scale) / Math.PI,
    // Mirrored rather than 1 − cdf: at 1e20 scales above the location it still gives 3.2e-21.
    survival: (x, location, scale) => Math.atan2(1, (x - location) / scale) / Math.PI,
    quantile: (p, location, scale, _c, _d, q = 1 - p) =>
      p < q ? location - scale / Math.tan(Math.PI * p) : location + scale / Math.tan(Math.PI * q),
    mean: none,
    variance: none,
    lower: openBelow,
    upper: open,
    plotRange: (location, scale) => around(location, 12 * scale),
    collapsed: collapsedAtLocation,
    moved: movedPlaceAndSize,
  }),
  continuousLaw({
    name: 'Student',
    parameters: ['Degrees of freedom'],
    defaults: [5],
    rules: [[(freedom) => freedom > 0, 'the degrees of freedom must be above 0']],
    logDensity: (x, freedom) => {
      if (!(freedom > 0)) return -Infinity;
      return studentLogPeak(freedom) - ((freedom + 1) / 2) * Math.log1p((x * x) / freedom);
    },
    cdf: (x, freedom) => (x > 0 ? 1 - studentTail(x, freedom) : studentTail(-x, freedom)),
    survival: (x, freedom) => (x > 0 ? studentTail(x, freedom) : 1 - studentTail(-x, freedom)),
    quantile: (p, freedom, _b, _c, _d, q) => studentQuantile(freedom, p, q),
    mean: (freedom) => (freedom > 1 ? 0 : Number.NaN),
    variance: (freedom) => (freedom > 2 ? freedom / (freedom - 2) : Number.NaN),
    lower: openBelow,
    upper: open,
    // A normal draw over the root of χ²/ν, where χ² is twice a gamma draw G of shape ν/2. That is
    // normal · √((ν/2) / G), formed in logarithms so that a G too small to represent does not
    // become 0.
    draw: (source, freedom) =>
      source.normal() * Math.exp(0.5 * (Math.log(freedom / 2) - drawLogGamma(source, freedom / 2))),
    plotRange: (freedom) => around(0, 4 * (freedom > 2 ? Math.sqrt(freedom / (freedom - 2)) : 3)),
    collapsed: neverCollapsed,
  }),
];

/** Laws of positive numbers. */
export const POSITIVE_LAWS = [
  continuousLaw({
    name: 'Exponential',
    parameters: ['Rate'],
    defaults: [1],
    rules: [[(rate) => rate > 0, 'the rate must be above 0']],
    logDensity: (x, rate) => (x >= 0 && rate > 0 ? Math.log(rate) - rate * x : -Infinity),
    cdf: (x, rate) => (x <= 0 ? 0 : -Math.expm1(-rate * x)),
    survival: (x, rate) => (x <= 0 ? 1 : Math.exp(-rate * x)),
    // Solves exp(−rate · x) = q, giving the helper both shares. Rate 2 and p = 0.5 give 0.693 / 2
    // = 0.347.
    quantile: (p, rate, _b, _c, _d, q = 1 - p) => -logShare(q, p) / rate,
    mean: (rate) => 1 / rate,
    variance: (rate) => 1 / (rate * rate),
    lower: zero,
    upper: open,
    plotRange: (rate) => [0, rate > 0 ? 5 / rate : 5],
    collapsed: neverCollapsed,
    // Stretching by a factor divides the rate. With a shift the law would no longer start at 0, so
    // there is no Exponential to return.
    moved: (factor, shift, rate) => (shift === 0 ? [rate / factor] : undefined),
    sameNoise: (y, [r], [s]) => `${y} * ${r} / ${s}`,
    line: 'positive',
  }),
  // The second parameter is a scale, not a rate.
  continuousLaw({
    name: 'Gamma',
    parameters: ['Alpha', 'Beta'],
    defaults: [2, 1.5],
    rules: [[(shape, scale) => shape > 0 && scale > 0, 'both parameters must be above 0']],
    logDensity: gammaLogDensity,
    cdf: (x, shape, scale) => regularizedGammaP(shape, x / scale),
    survival: (x, shape, scale) => regularizedGammaQ(shape, x / scale),
    quantile: (p, shape, scale, _c, _d, q) => scale * gammaQuantile(shape, p, q),
    mean: (shape, scale) => shape * scale,
    variance: (shape, scale) => shape * scale * scale,
    lower: zero,
    upper: open,
    draw: (source, shape, scale) => scale * Math.exp(drawLogGamma(source, shape)),
    plotRange: (shape, scale) => [0, Math.max(shape * scale + 4 * Math.sqrt(shape) * scale, 1)],
    collapsed: collapsedAtZero,
    moved: grownScale,
    line: 'positive',
  }),
  continuousLaw({
    name: 'ChiSquared',
    parameters: ['Degrees of freedom'],
    defaults: [3],
    rules: [[(freedom) => freedom > 0, 'the degrees of freedom must be above 0']],
    // A chi-squared law is a Gamma law of shape ν/2 and scale 2, and the functions below rest on
    // that.
    logDensity: (x, freedom) => gammaLogDensity(x, freedom / 2, 2),
    cdf: (x, freedom) => regularizedGammaP(freedom / 2, x / 2),
    survival: (x, freedom) => regularizedGammaQ(freedom / 2, x / 2),
    quantile: (p, freedom, _b, _c, _d, q) => 2 * gammaQuantile(freedom / 2, p, q),
    mean: (freedom) => freedom,
    variance: (freedom) => 2 * freedom,
    lower: zero,
    upper: open,
    draw: (source, freedom) => 2 * Math.exp(drawLogGamma(source, freedom / 2)),
    plotRange: (freedom) => [0, freedom + 4 * Math.sqrt(2 * freedom) + 2],
    collapsed: neverCollapsed,
  }),
  // The parameters are those of ln x.
  continuousLaw({
    name: 'LogNormal',
    parameters: ['Log mean', 'Log standard deviation'],
    defaults: [0, 0.5],
    rules: [[(_mean, spread) => spread > 0, 'the log standard deviation must be above 0']],
    logDensity: (x, mean, spread) => {
      if (!(x > 0 && spread > 0)) return -Infinity;
      const z = (Math.log(x) - mean) / spread;
      return -0.5 * z * z - HALF_LOG_TWO_PI - Math.log(spread) - Math.log(x);
    },
    cdf: (x, mean, spread) => (x <= 0 ? 0 : standardNormalCdf((Math.log(x) - mean) / spread)),
    survival: (x, mean, spread) => (x <= 0 ? 1 : standardNormalCdf((mean - Math.log(x)) / spread)),
    quantile: (p, mean, spread, _c, _d, q) => Math.exp(mean + spread * standardNormalQuantile(p, q)),
    mean: (mean, spread) => Math.exp(mean + (spread * spread) / 2),
    variance: (mean, spread) => Math.expm1(spread * spread) * Math.exp(2 * mean + spread * spread),
    lower: zero,
    upper: open,
    draw: (source, mean, spread) => Math.exp(mean + spread * source.normal()),
    plotRange: (mean, spread) => [0, Math.exp(mean + 3 * Math.max(spread, 1e-6))],
    collapsed: (mean, spread) => (spread > 0 ? null : Math.exp(mean)),
    // Multiplying x adds ln factor to the log mean, which needs a factor above 0. A shifted law is
    // no longer a LogNormal.
    moved: (factor, shift, mean, spread) => (shift === 0 ? [mean + Math.log(factor), spread] : undefined),
    sameNoise: (y, [m, s], [n, t]) => `exp(${n} + ${t} / ${s} * (ln(${y}) - ${m}))`,
    line: 'positive',
  }),
  continuousLaw({
    name: 'Weibull',
    parameters: ['Shape', 'Scale'],
    defaults: [2, 1],
    rules: [[(shape, scale) => shape > 0 && scale > 0, 'both parameters must be above 0']],
    logDensity: (x, shape, scale) => {
      if (!(x >= 0 && shape > 0 && scale > 0)) return -Infinity;
      // Shape 1 is set apart because at x = 0 the product would be 0 · −Infinity, which is NaN;
      // this way the density there is 1 / scale.
      const power = shape === 1 ? 0 : (shape - 1) * Math.log(x / scale);
      return Math.log(shape / scale) + power - (x / scale) ** shape;
    },
    cdf: (x, shape, scale) => (x <= 0 ? 0 : -Math.expm1(-((x / scale) ** shape))),
    survival: (x, shape, scale) => (x <= 0 ? 1 : Math.exp(-((x / scale) ** shape))),
    quantile: (p, shape, scale, _c, _d, q = 1 - p) => scale * (-logShare(q, p)) ** (1 / shape),
    mean: (shape, scale) => scale * Math.exp(logGammaOnePlus(1 / shape)),
    // The usual Γ(1 + 2/k) − Γ(1 + 1/k)² is a difference of near equals for a large shape k. With
    // the square taken out it becomes `expm1` of the difference of the logarithms, which keeps its
    // digits.
    variance: (shape, scale) =>
      scale * scale * Math.exp(2 * logGammaOnePlus(1 / shape)) * Math.expm1(logGammaSpread(1 / shape)),
    lower: zero,
    upper: open,
    plotRange: (shape, scale) => [0, scale * (1 + 3 / Math.max(shape, 0.5))],
    collapsed: collapsedAtZero,
    moved: grownScale,
    // Keeps (y / scale)^shape: y = 2 with shape 2 and scale 1 has 4, and shape 1 with scale 3
    // turns it into 3 · 2² = 12, where 12 / 3 is 4 again.
    sameNoise: (y, [k, l], [j, m]) => `${m} * (${y} / ${l}) ^ (${k} / ${j})`,
    line: 'positive',
  }),
  continuousLaw({
    name: 'Pareto',
    parameters: ['Scale', 'Shape'],
    defaults: [1, 3],
    rules: [[(scale, shape) => scale > 0 && shape > 0, 'both parameters must be above 0']],
    // The scale comes first and the shape second, the reverse of the Weibull row.
    logDensity: (x, scale, shape) =>
      scale > 0 && shape > 0 && x >= scale ? Math.log(shape / x) + shape * Math.log(scale / x) : -Infinity,
    cdf: (x, scale, shape) => (x <= scale ? 0 : -Math.expm1(shape * Math.log(scale / x))),
    survival: (x, scale, shape) => (x <= scale ? 1 : (scale / x) ** shape),
    quantile: (p, scale, shape, _c, _d, q = 1 - p) => scale * Math.exp(-logShare(q, p) / shape),
    // The mean is finite only for a shape above 1 and the variance for one above 2. Scale 1 and
    // shape 3 give 1.5 and 0.75.
    mean: (scale, shape) => (shape > 1 ? (shape * scale) / (shape - 1) : Number.NaN),
    variance: (scale, shape) => (shape > 2 ? ((scale / (shape - 1)) ** 2 * shape) / (shape - 2) : Number.NaN),
    lower: (scale) => scale || 0,
    upper: open,
    plotRange: (scale, shape) => [scale, scale * (1 + 10 / Math.max(shape, 0.5))],
    collapsed: neverCollapsed,
    moved: (factor, shift, least, shape) => (shift === 0 ? [factor * least, shape] : undefined),
    sameNoise: (y, [s, a], [t, b]) => `${t} * (${y} / ${s}) ^ (${a} / ${b})`,
  }),
];

function clampShare(share: number) {
  return Math.min(1, Math.max(0, share));
}

/**
 * With g² = low · high and h half of ln(high / low), the variance is g² · (cosh h − sinh h / h) ·
 * sinh h / h. For 1 and 100, h is 2.303 and the result about 623.5. Equal bounds give 0 / 0, so
 * NaN.
 */
function logUniformVariance(low: number, high: number) {
  const half = Math.log1p((high - low) / low) / 2;
  const h = half * half;
  // For close bounds cosh h and sinh h / h are both near 1 and their difference would cancel, so a
  // power series takes over below 0.1.
  const excess =
    half < 0.1
      ? (h / 3) * (1 + (h / 10) * (1 + (h / 28) * (1 + h / 54)))
      : Math.cosh(half) - Math.sinh(half) / half;
  return (low * high * excess * Math.sinh(half)) / half;
}

/** The share of a triangle between one end and a place `run` away, on the side of `side` length before the peak. */
function triangleShare(run: number, width: number, side: number) {
  // Dividing before multiplying keeps the square of a long run from overflowing. Run 1.5, width 10
  // and side 3 give 0.15 · 0.5 = 0.075.
  return (run / width) * (run / side);
}

/** The same for a place beyond the peak; not 1 minus the rest, for a peak that stands at the end. */
function triangleRest(run: number, width: number, side: number) {
  // This is 1 − (width − run)² / (width · (width − side)), multiplied out. Run 6, width 10 and
  // side 3 give (84 − 30) / 70 = 0.771. The side must be shorter than the width.
  return (run * (2 * width - run) - width * side) / (width * (width - side));
}

/** How far from one end of a triangle the share p is reached. */
function trianglePlace(p: number, q: number, width: number, side: number) {
  // The peak is reached at the share side / width. With width 10 and side 3, p = 0.075 gives √2.25
  // = 1.5.
  if (p * width <= side) return Math.sqrt(p * width * side);
  const rest = width - side;
  // Equals width − √(q · width · rest), rewritten without the subtraction, which would lose digits
  // for a short distance. With p = q = 0.5, width 10 and side 3 it is 65 / 15.92 = 4.08.
  return (width * (side + p * rest)) / (width + Math.sqrt(q * width * rest));
}

function laplaceShare(z: number) {
  return z < 0 ? 0.5 * Math.exp(z) : 1 - 0.5 * Math.exp(-z);
}

function gammaLogDensity(x: number, shape: number, scale: number) {
  if (!(x > 0 && shape > 0 && scale > 0)) return -Infinity;
  // The Poisson term is (x/s)^k e^(−x/s) / Γ(k + 1); times k / x it is the gamma density. Shape 2,
  // scale 1.5 and x = 3 give 0.2707 · 2 / 3 = 0.180.
  return logPoissonTerm(shape, x / scale) + Math.log(shape) - Math.log(x);
}

/** ln of Student's density at 0, 1 / (√ν B(ν/2, ½)), without the difference of two large ln Γ. */
function studentLogPeak(freedom: number) {
  const half = freedom / 2;
  const rest = 1 / (freedom + 1);
  // The binomial term is taken at the shares ν / (ν + 1) and 1 / (ν + 1). The two added terms
  // cancel the powers of these shares, leaving the bare coefficient.
  const term =
    logBinomialTerm(half, 0.5, 1 - rest, rest) + half * Math.log1p(1 / freedom) - 0.5 * Math.log(rest);
  // The factor ab / (a + b) with a = ν/2 and b = ½ turns the coefficient into 1 / B(a, b), and −½
  // ln ν supplies the √ν. For ν = 1 the peak is 1 / π.
  return term + Math.log((0.5 * freedom) / (freedom + 1)) - 0.5 * Math.log(freedom);
}
