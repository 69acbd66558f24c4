import { rateWhere } from './rootSearch';
import { annuity, growth } from './timeValue';

// A bond pays its coupon, a share of the face value, at the end of each period, and the face value with the last.

/** Beyond this many periods the sums would hold up a calculation, and no bond runs that long. */
const MOST_PERIODS = 10_000;

export function bondPrice(face: number, coupon: number, rate: number, n: number): number {
  return face * (coupon * annuity(rate, n) + growth(rate, -n));
}

export function macaulayDuration(coupon: number, rate: number, n: number): number {
  return weightedTime(coupon, rate, n, (t) => t);
}

export function modifiedDuration(coupon: number, rate: number, n: number): number {
  return macaulayDuration(coupon, rate, n) / (1 + rate);
}

export function convexity(coupon: number, rate: number, n: number): number {
  return weightedTime(coupon, rate, n, (t) => t * (t + 1)) / (1 + rate) ** 2;
}

/** What a rise in yield of one basis point takes off the price. */
export function basisPointValue(face: number, coupon: number, rate: number, n: number): number {
  return modifiedDuration(coupon, rate, n) * bondPrice(face, coupon, rate, n) * 0.0001;
}

export function yieldToMaturity(price: number, face: number, coupon: number, n: number): number {
  return rateWhere((rate) => bondPrice(face, coupon, rate, n) - price);
}

/** The mean of a figure of the payment times, each weighted by the present value of its payment. */
function weightedTime(coupon: number, rate: number, n: number, figure: (t: number) => number) {
  const periods = Math.round(n);
  if (!(periods >= 1 && periods <= MOST_PERIODS)) return Number.NaN;
  let sum = 0;
  for (let t = 1; t <= periods; t++) sum += figure(t) * coupon * growth(rate, -t);
  return (sum + figure(periods) * growth(rate, -periods)) / bondPrice(1, coupon, rate, periods);
}
