const LANCZOS = [
  0.9999999999998099, 676.5203681218851, -1259.1392167224028, 771.3234287776531, -176.6150291621406,
  12.507343278686905, -0.13857109526572012, 9.984369578019572e-6, 1.5056327351493116e-7,
];
const HALF_LOG_TWO_PI = 0.9189385332046727;

/** ln Γ(x). */
export function logGamma(x: number): number {
  if (x < 0.5) return Math.log(Math.PI / Math.sin(Math.PI * x)) - logGamma(1 - x);
  const y = x - 1;
  let sum = LANCZOS[0]!;
  for (let i = 1; i < 9; i++) sum += LANCZOS[i]! / (y + i);
  const t = y + 7.5;
  return HALF_LOG_TWO_PI + (y + 0.5) * Math.log(t) - t + Math.log(sum);
}

/** ln Γ(a + n) − ln Γ(a), with all its digits also where a is so large that both are nearly the same. */
export function logGammaRise(a: number, n: number) {
  if (a < 1000) return logGamma(a + n) - logGamma(a);
  return (a + n - 0.5) * Math.log1p(n / a) + n * Math.log(a) - n + (1 / (a + n) - 1 / a) / 12;
}

export function logBeta(a: number, b: number) {
  return logGamma(a) + logGamma(b) - logGamma(a + b);
}

export function logFactorial(n: number) {
  return logGamma(n + 1);
}

/** ln of the binomial coefficient; n need not be whole. */
export function logChoose(n: number, k: number) {
  return logFactorial(n) - logFactorial(k) - logFactorial(n - k);
}

/** The error function to about 1.5e-7 (Hastings, 1955): quick, for drawing. */
function erfApprox(x: number) {
  const t = 1 / (1 + 0.3275911 * Math.abs(x));
  const series =
    ((((1.061405429 * t - 1.453152027) * t + 1.421413741) * t - 0.284496736) * t + 0.254829592) * t;
  return (x < 0 ? -1 : 1) * (1 - series * Math.exp(-x * x));
}

/** The normal distribution function to about 1e-7; `standardNormalCdf` has all digits. */
export function normalCdf(x: number, mean: number, variance: number) {
  return 0.5 * (1 + erfApprox((x - mean) / Math.sqrt(2 * variance)));
}

export function gevQuantile(p: number, location: number, scale: number, shape: number) {
  return location + scale * unreduced(-Math.log(-Math.log(p)), shape);
}

export function gpdQuantile(p: number, threshold: number, scale: number, shape: number) {
  return threshold + scale * unreduced(-Math.log1p(-p), shape);
}

/** Below this the shape of an extreme-value law counts as 0. */
const FLAT_SHAPE = 1e-9;

/**
 * Extreme-value laws of any shape are the Gumbel and the exponential law of a bent axis: this bends a
 * standardised value z to it. Past an end of the support the answer is infinite.
 */
export function reduced(z: number, shape: number) {
  if (Math.abs(shape) < FLAT_SHAPE) return z;
  const s = shape * z;
  return s > -1 ? Math.log1p(s) / shape : shape > 0 ? -Infinity : Infinity;
}

/** The inverse of `reduced`. */
export function unreduced(w: number, shape: number) {
  return Math.abs(shape) < FLAT_SHAPE ? w : Math.expm1(shape * w) / shape;
}

/** Where the extreme-value law has its peak: the law of minima (order 1) is mirrored at 0. */
export function extremeValueMode(order: number, location: number) {
  return order >= 1 ? -location : location;
}

// Masses by Loader's saddle-point form (2000): Stirling's formula, its error, and a deviance that loses no digits.

/** What Stirling's formula leaves out: ln Γ(n + 1) − ((n + ½) ln n − n + ½ ln 2π). */
function stirlingError(n: number) {
  if (n < 10) return logGamma(n + 1) - (n + 0.5) * Math.log(n) + n - HALF_LOG_TWO_PI;
  const s = 1 / (n * n);
  return (
    (1 / 12 -
      s * (1 / 360 - s * (1 / 1260 - s * (1 / 1680 - s * (1 / 1188 - s * (691 / 360360 - s / 156)))))) /
    n
  );
}

/** n ln(n/mean) + mean − n, with all its digits when the two are close and their gap is known well. */
export function deviance(n: number, mean: number, gap = n - mean) {
  if (Math.abs(gap) >= 0.1 * (n + mean)) return n * Math.log(n / mean) - gap;
  const v = gap / (n + mean);
  let sum = gap * v;
  let term = 2 * n * v;
  for (let i = 3; i < 100; i += 2) {
    term *= v * v;
    const next = sum + term / i;
    if (next === sum) break;
    sum = next;
  }
  return sum;
}

/** ln of xᵃ e⁻ˣ / Γ(a + 1): the Poisson mass, for any a ≥ 0. */
export function logPoissonTerm(a: number, x: number) {
  if (a === 0) return -x;
  if (a < 10) return a * Math.log(x) - x - logGamma(a + 1);
  return -stirlingError(a) - deviance(a, x) - HALF_LOG_TWO_PI - 0.5 * Math.log(a);
}

/** ln of xᵃ yᵇ Γ(a + b + 1) / (Γ(a + 1) Γ(b + 1)) with y = 1 − x: the binomial mass, for any a, b ≥ 0. */
export function logBinomialTerm(a: number, b: number, x: number, y: number) {
  if (a === 0) return b === 0 ? 0 : b * logShare(y, x);
  if (b === 0) return a * logShare(x, y);
  const n = a + b;
  return (
    stirlingError(n) -
    stirlingError(a) -
    stirlingError(b) -
    binomialDeviance(a, b, x, y) -
    HALF_LOG_TWO_PI -
    0.5 * Math.log((a / n) * b)
  );
}

/** a ln(a/(nx)) + b ln(b/(ny)) with n = a + b: how far ln xᵃyᵇ lies under its peak. */
export function binomialDeviance(a: number, b: number, x: number, y: number) {
  const n = a + b;
  const gap = x < y ? a - n * x : n * y - b; // the smaller share has the more digits
  return deviance(a, n * x, gap) + deviance(b, n * y, -gap);
}

/** ln x for a share x whose complement y is known too. */
export function logShare(x: number, y: number) {
  return x < 0.5 ? Math.log(x) : Math.log1p(-y);
}

// ζ(2), ζ(3), …: the Taylor coefficients of ln Γ around 1.
const ZETA = [
  1.6449340668482264, 1.2020569031595942, 1.0823232337111381, 1.03692775514337, 1.0173430619844492,
  1.008349277381923, 1.0040773561979444, 1.0020083928260821, 1.000994575127818, 1.0004941886041194,
  1.000246086553308, 1.0001227133475785, 1.0000612481350588, 1.000030588236307, 1.0000152822594086,
  1.0000076371976379, 1.000003817293265, 1.0000019082127165, 1.0000009539620338, 1.0000004769329869,
];
const EULER = 0.5772156649015329;

/** ln Γ(1 + x), with all its digits near x = 0. */
export function logGammaOnePlus(x: number) {
  if (Math.abs(x) > 0.1) return logGamma(1 + x);
  let sum = 0;
  for (let k = ZETA.length + 1; k >= 2; k--) sum = (ZETA[k - 2]! / k - sum) * x;
  return (sum - EULER) * x;
}

/** ln Γ(1 + 2x) − 2 ln Γ(1 + x): how far the second moment of a power law exceeds the squared mean. */
export function logGammaSpread(x: number) {
  if (Math.abs(x) > 0.07) return logGamma(1 + 2 * x) - 2 * logGamma(1 + x);
  let sum = 0;
  for (let k = ZETA.length + 1; k >= 2; k--) sum = (ZETA[k - 2]! * ((2 ** k - 2) / k) - sum) * x;
  return sum * x;
}

export { EULER };
