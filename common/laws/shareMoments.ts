/**
 * Mean and variance of a law from its quantiles: the integrals of the quantile over the share p, with
 * nodes that crowd doubly exponentially towards the ends, where quantiles run off (tanh-sinh quadrature).
 * `turn` is a share at which the quantile function turns sharply; the integral is then taken on either side
 * of it.
 */
export function shareMoments(quantile: (p: number, q: number) => number, turn = 0) {
  const centre = quantile(0.5, 0.5);
  const parts = turn > 0 && turn < 1 ? [0, turn, 1] : [0, 1];
  let first = 0;
  let second = 0;
  for (let part = 1; part < parts.length; part++) {
    const start = parts[part - 1]!;
    const rest = 1 - parts[part]!;
    const width = 1 - start - rest;
    for (let i = -REACH; i <= REACH; i++) {
      const s = Math.PI * Math.sinh(i * STEP);
      const p = 1 / (1 + Math.exp(-s));
      const q = 1 / (1 + Math.exp(s));
      const weight = width * STEP * Math.PI * Math.cosh(i * STEP) * p * q;
      const gap = quantile(start + width * p, rest + width * q) - centre;
      if (weight === 0 || !Number.isFinite(gap)) continue;
      first += weight * gap;
      second += weight * gap * gap;
    }
  }
  return { mean: centre + first, variance: second - first * first };
}

const STEP = 1 / 16;
const REACH = 96;
