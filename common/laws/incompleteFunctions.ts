import { betaBend, GAMMA_BEND, peakShare, STUDENT_BEND } from './peakExpansion';
import { binomialDeviance, deviance, logBinomialTerm, logPoissonTerm } from './specialFunctions';

const TINY = 1e-300;
const CLOSE_ENOUGH = 3e-16;

// Above this shape the series and fractions need thousands of steps near the peak of the law.
const LARGE_SHAPE = 20;
const LARGE_SHAPES = 200; // for two shapes, whose expansion has to be worked out first
const NEAR = 0.4;

/** P(a, x): the share of the Gamma law of shape a and scale 1 below x. */
export function regularizedGammaP(a: number, x: number): number {
  if (!(x > 0) || !(a > 0)) return x > 0 ? 1 : 0;
  if (x === Infinity) return 1;
  if (nearPeak(a, x)) return peakShare(deviance(a, x), x - a, a, GAMMA_BEND, false);
  return x < a + 1 ? gammaSeries(a, x) : Math.max(0, 1 - gammaFraction(a, x));
}

/** Q(a, x) = 1 − P(a, x), with all its digits far out in the tail. */
export function regularizedGammaQ(a: number, x: number): number {
  if (!(x > 0) || !(a > 0)) return x > 0 ? 0 : 1;
  if (x === Infinity) return 0;
  if (nearPeak(a, x)) return peakShare(deviance(a, x), x - a, a, GAMMA_BEND, true);
  return x < a + 1 ? Math.max(0, 1 - gammaSeries(a, x)) : gammaFraction(a, x);
}

function nearPeak(a: number, x: number) {
  return a > LARGE_SHAPE && Math.abs(x - a) < NEAR * a;
}

function gammaSeries(a: number, x: number) {
  let term = 1;
  let sum = 1;
  for (let n = 1; n < 2000; n++) {
    term *= x / (a + n);
    sum += term;
    if (term < sum * 1e-16) break;
  }
  return Math.min(1, sum * Math.exp(logPoissonTerm(a, x)));
}

function gammaFraction(a: number, x: number) {
  let b = x + 1 - a;
  let c = 1 / TINY;
  let d = 1 / b;
  let h = d;
  for (let i = 1; i < 2000; i++) {
    const numerator = -i * (i - a);
    b += 2;
    d = 1 / awayFromZero(numerator * d + b);
    c = awayFromZero(b + numerator / c);
    h *= d * c;
    if (Math.abs(d * c - 1) < CLOSE_ENOUGH) break;
  }
  return h * a * Math.exp(logPoissonTerm(a, x));
}

/**
 * The continued fraction h of the incomplete beta function: Iₓ(a, b) = xᵃ(1 − x)ᵇ / (a B(a, b)) · h.
 * This is its even part, whose terms don't cancel when one shape is very large (DiDonato and Morris, 1992), evaluated as
 * Lentz does.
 */
function betaContinuedFraction(a: number, b: number, x: number, y = 1 - x): number {
  const excess = a * y - b * x + 1;
  let f = awayFromZero((a / (a + 1)) * excess);
  let c = f;
  let d = 0;
  for (let n = 1; n < 3000; n++) {
    const s = a + 2 * n - 1;
    const w = n * (b - n) * x;
    const numerator = ((a + n - 1) / s) * ((a + b + n - 1) / s) * w * x;
    const term = n + w / s + ((a + n) / (s + 2)) * (excess + n * (1 + y));
    d = 1 / awayFromZero(term + numerator * d);
    c = awayFromZero(term + numerator / c);
    f *= c * d;
    if (Math.abs(c * d - 1) < CLOSE_ENOUGH) break;
  }
  return a / f;
}

/**
 * Iₓ(a, b): the share of the Beta law below x. Whoever knows y = 1 − x better than x tells it gives it
 * too; the share above x is `regularizedBetaI(b, a, y, x)`.
 */
export function regularizedBetaI(a: number, b: number, x: number, y = 1 - x): number {
  if (!(x > 0)) return 0;
  if (!(y > 0)) return 1;
  const n = a + b;
  const gap = a * y - b * x;
  if (Math.min(a, b) > LARGE_SHAPES && Math.abs(gap) < NEAR * Math.min(a, b)) {
    const drop = binomialDeviance(a, b, x, y);
    return a <= b
      ? peakShare(drop, -gap, a, betaBend(a / n), false)
      : peakShare(drop, gap, b, betaBend(b / n), true);
  }
  return x < (a + 1) / (n + 2) ? betaTail(a, b, x, y) : Math.max(0, 1 - betaTail(b, a, y, x));
}

function betaTail(a: number, b: number, x: number, y: number) {
  const share = Math.exp(logBinomialTerm(a, b, x, y)) * (b / (a + b)) * betaContinuedFraction(a, b, x, y);
  return Math.min(1, share);
}

function awayFromZero(value: number) {
  return Math.abs(value) < TINY ? TINY : value;
}

/** The share of Student's law above |t|. */
export function studentTail(t: number, freedom: number) {
  const square = t * t;
  const bent = Math.log1p(square / freedom);
  if (freedom > LARGE_SHAPE && bent < 0.3) {
    const shape = freedom - 0.5;
    return peakShare((shape * bent) / 2, 1, shape, STUDENT_BEND, true);
  }
  if (square === Infinity) return 0;
  const whole = freedom + square;
  return 0.5 * regularizedBetaI(freedom / 2, 0.5, freedom / whole, square / whole);
}
