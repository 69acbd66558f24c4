import { standardNormalCdf, standardNormalDensity } from '../laws/standardNormal';
import { rootBetween } from './rootSearch';

// Option values. S is the price of the underlying, F its forward price, K the strike, r the riskless rate,
// sigma the volatility and T the years to expiry.

/** The sign of the payoff S − K. */
type Side = 1 | -1;
export const CALL = 1;
export const PUT = -1;

const HIGHEST_VOLATILITY = 5;
const MOST_STEPS = 10_000;

export function forwardPrice(S: number, r: number, T: number): number {
  return S * Math.exp(r * T);
}

/** The value of a European option on a forward price. */
export function black(side: Side, F: number, K: number, r: number, sigma: number, T: number): number {
  const likely = standardNormalCdf(side * d1(F, K, 0, sigma, T));
  const exercised = standardNormalCdf(side * d2(F, K, 0, sigma, T));
  return side * Math.exp(-r * T) * (F * likely - K * exercised);
}

export function d1(S: number, K: number, r: number, sigma: number, T: number): number {
  const drift = Math.log(S / K) + (r + sigma ** 2 / 2) * T;
  // Without any spread the option is surely exercised or surely not, and at the strike it makes no difference.
  return drift === 0 ? 0 : drift / (sigma * Math.sqrt(T));
}

export function d2(S: number, K: number, r: number, sigma: number, T: number): number {
  return d1(S, K, r, sigma, T) - sigma * Math.sqrt(T);
}

/** What the option loses a year by growing older; the same part for a call and a put. */
export function timeDecay(S: number, K: number, r: number, sigma: number, T: number): number {
  return (-S * standardNormalDensity(d1(S, K, r, sigma, T)) * sigma) / (2 * Math.sqrt(T));
}

/** The volatility at which the option is worth `price`; NaN when none up to 5 is. */
export function impliedVolatility(
  side: Side,
  price: number,
  S: number,
  K: number,
  r: number,
  T: number,
): number {
  const F = forwardPrice(S, r, T);
  return rootBetween((sigma) => black(side, F, K, r, sigma, T) - price, 0, HIGHEST_VOLATILITY);
}

let values = new Float64Array(0);

/** The value on a binomial lattice, by backward induction. An American option may be exercised at any step. */
export function latticePrice(
  { side, american }: { side: Side; american: boolean },
  S: number,
  K: number,
  r: number,
  sigma: number,
  T: number,
  steps: number,
): number {
  const count = Math.round(steps);
  if (!(count >= 1 && count <= MOST_STEPS)) return Number.NaN;
  const up = Math.exp(sigma * Math.sqrt(T / count));
  const discount = Math.exp((-r * T) / count);
  const rises = (1 / discount - 1 / up) / (up - 1 / up);
  if (up === 1) {
    const european = black(side, forwardPrice(S, r, T), K, r, 0, T);
    return american ? Math.max(european, side * (S - K)) : european;
  }
  if (values.length <= count) values = new Float64Array(count + 1);
  for (let step = count; step >= 0; step--) {
    let underlying = S * up ** -step;
    for (let i = 0; i <= step; i++, underlying *= up * up) {
      const exercise = side * (underlying - K);
      const hold = step === count ? 0 : discount * (rises * values[i + 1] + (1 - rises) * values[i]);
      values[i] = american || step === count ? Math.max(hold, exercise) : hold;
    }
  }
  return values[0];
}
