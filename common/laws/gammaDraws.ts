import type { RandomSource } from './lawTypes';

/** The logarithm of a draw from the Gamma law of scale 1: draws of tiny shapes are too small to hold. */
export function drawLogGamma(source: RandomSource, shape: number): number {
  if (shape < 1) return drawLogGamma(source, shape + 1) + Math.log(source.uniform()) / shape;
  // Marsaglia and Tsang: a cubed normal draw, accepted nearly always.
  const d = shape - 1 / 3;
  const c = 1 / Math.sqrt(9 * d);
  for (;;) {
    const z = source.normal();
    const root = 1 + c * z;
    if (root <= 0) continue;
    const v = root * root * root;
    if (Math.log(source.uniform()) < 0.5 * z * z + d * (1 - v + Math.log(v))) return Math.log(d * v);
  }
}
