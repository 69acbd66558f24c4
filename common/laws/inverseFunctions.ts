import { regularizedBetaI, regularizedGammaP, regularizedGammaQ } from './incompleteFunctions';
import { logBinomialTerm, logGamma, logPoissonTerm, logShare } from './specialFunctions';
import { standardNormalQuantile } from './standardNormal';

/** The x with P(a, x) = p; q = 1 − p. */
export function gammaQuantile(a: number, p: number, q = 1 - p): number {
  if (!(p > 0)) return p === 0 ? 0 : Number.NaN;
  if (!(q > 0)) return Infinity;
  const place =
    p <= q
      ? shareRoot(gammaBelow, gammaSlope, gammaBend, p, gammaStart(a, p, q), 1, a, 0)
      : shareRoot(gammaAbove, gammaSlope, gammaBend, q, gammaStart(a, p, q), -1, a, 0);
  return a * Math.exp(place);
}

// Gamma places are u = ln(x / a): around 0 for large shapes, so that x keeps its digits.
const gammaBelow = (u: number, a: number) => regularizedGammaP(a, a * Math.exp(u));
const gammaAbove = (u: number, a: number) => regularizedGammaQ(a, a * Math.exp(u));
const gammaSlope = (u: number, a: number) => a * Math.exp(logPoissonTerm(a, a * Math.exp(u)));
const gammaBend = (u: number, a: number) => -a * Math.expm1(u);

/** Wilson and Hilferty's cube root (1931); near 0 the first term of the share's series. */
function gammaStart(a: number, p: number, q: number) {
  const fromZero = (Math.log(p) + logGamma(a + 1)) / a - Math.log(a);
  if (fromZero < Math.log(0.1 + 0.1 / a)) return fromZero;
  const cubeRoot = 1 - 1 / (9 * a) + standardNormalQuantile(p, q) / (3 * Math.sqrt(a));
  return cubeRoot > 0.1 ? 3 * Math.log(cubeRoot) : Math.min(fromZero, -Math.log(a));
}

/** The x with Iₓ(a, b) = p; q = 1 − p. */
export function betaQuantile(a: number, b: number, p: number, q = 1 - p): number {
  return 1 / (1 + Math.exp(-betaLogit(a, b, p, q)));
}

/** ln(x / (1 − x)) of the Beta quantile: it keeps the digits of x near 0 and near 1. */
function betaLogit(a: number, b: number, p: number, q: number): number {
  if (!(p > 0 && q > 0)) return p === 0 ? -Infinity : q === 0 ? Infinity : Number.NaN;
  // With a shape below 1 the place may lie closer to its end than a number can tell; there the share is a power.
  const nearZero = a < 1 ? logFromZero(a, b, p) : 0;
  if (nearZero + Math.log(a + b) < -40) return nearZero;
  const nearOne = b < 1 ? logFromZero(b, a, q) : 0;
  if (nearOne + Math.log(a + b) < -40) return -nearOne;
  return p <= q ? betaRoot(a, b, p, q) : -betaRoot(b, a, q, p);
}

/** ln x from the first term of the share's series: xᵃ / (a B(a, b)) = p. */
function logFromZero(a: number, b: number, p: number) {
  const mean = a / (a + b);
  const rest = b / (a + b);
  // The kernel at the mean stands in for ln B, which would lose its digits for a large b.
  const kernel = logBinomialTerm(a, b, mean, rest) - b * logShare(rest, mean);
  return (Math.log(p / rest) - kernel) / a + Math.log(mean);
}

function betaRoot(a: number, b: number, p: number, q: number) {
  return shareRoot(betaBelow, betaSlope, betaBend, p, betaStart(a, b, p, q), 1, a, b);
}

const betaBelow = (u: number, a: number, b: number) =>
  regularizedBetaI(a, b, 1 / (1 + Math.exp(-u)), 1 / (1 + Math.exp(u)));
const betaSlope = (u: number, a: number, b: number) =>
  Math.exp(logBinomialTerm(a, b, 1 / (1 + Math.exp(-u)), 1 / (1 + Math.exp(u)))) * (a / (a + b)) * b;
const betaBend = (u: number, a: number, b: number) => a / (1 + Math.exp(u)) - b / (1 + Math.exp(-u));

function betaStart(a: number, b: number, p: number, q: number) {
  if (a > 1 && b > 1) return Math.log(a / b) + standardNormalQuantile(p, q) * Math.sqrt(1 / a + 1 / b);
  const logX = logFromZero(a, b, p);
  return logX < -0.1 ? logX - Math.log(-Math.expm1(logX)) : 2;
}

/** The t below which the share p of Student's law lies. */
export function studentQuantile(freedom: number, p: number, q = 1 - p): number {
  const tail = Math.min(p, q);
  const size = Math.sqrt(freedom) * Math.exp(-betaLogit(freedom / 2, 0.5, 2 * tail, 1 - 2 * tail) / 2);
  return p < q ? -size : size;
}

type OfPlace = (u: number, a: number, b: number) => number;

/**
 * The place where a share that rises (direction 1) or falls (−1) with u reaches the target. `slope` is the
 * density of u and `bend` the derivative of its logarithm. Halley's method on ln share, which is concave in
 * u for the laws here, kept inside a bracket by bisection.
 */
function shareRoot(
  share: OfPlace,
  slope: OfPlace,
  bend: OfPlace,
  target: number,
  start: number,
  direction: 1 | -1,
  a: number,
  b: number,
) {
  let low = -Infinity;
  let high = Infinity;
  let u = start;
  for (let i = 0; i < 200; i++) {
    const here = share(u, a, b);
    if (here === target) return u;
    if (here > target === direction > 0) high = u;
    else low = u;
    const steepness = (direction * slope(u, a, b)) / here;
    const missing = Math.log1p((target - here) / here);
    const newton = missing / steepness;
    const correction = 1 + (newton * (bend(u, a, b) - steepness)) / 2;
    const step = Math.min(3, newton / Math.min(2, Math.max(0.5, correction)));
    let next = u + step;
    if (next > low && next < high) {
      if (Math.abs(missing) < 1e-5) return next;
    } else {
      next = low === -Infinity ? high - 1 - Math.abs(high) : high === Infinity ? low + 3 : (low + high) / 2;
      if (next === low || next === high) return next;
    }
    u = next;
  }
  return u;
}
