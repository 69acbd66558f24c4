import { rateWhere } from './rootSearch';

// Time value of money. The factors keep their digits down to rate 0, where they take their limits.

type Flows = ArrayLike<number>;

/** (1 + rate)^n. */
export function growth(rate: number, n: number): number {
  return (1 + rate) ** n;
}

/** What 1 unit at the end of each of n periods is worth now. */
export function annuity(rate: number, n: number): number {
  return rate === 0 ? n : -Math.expm1(-n * Math.log1p(rate)) / rate;
}

/** What 1 unit at the end of each of n periods has grown to at the last payment. */
export function savings(rate: number, n: number): number {
  return rate === 0 ? n : Math.expm1(n * Math.log1p(rate)) / rate;
}

/** An annuity whose payments grow by g a period, for a first payment of 1 unit. */
export function growingAnnuity(rate: number, g: number, n: number): number {
  return annuity((rate - g) / (1 + g), n) / (1 + g);
}

/** Net present value; the list holds the rate, then the cash flows from time 0 on. */
export function npv(list: Flows): number {
  return presentValue(list, 1, list[0]);
}

export function irr(flows: Flows): number {
  return rateWhere((rate) => presentValue(flows, 0, rate));
}

/** The yearly rate at which cash flows are worth 0; the list holds pairs of an amount and its year. */
export function xirr(pairs: Flows): number {
  return rateWhere((rate) => {
    let value = 0;
    for (let i = 0; i + 1 < pairs.length; i += 2) value += pairs[i] / growth(rate, pairs[i + 1]);
    return value;
  });
}

/** Modified rate of return; the list holds the rate of finance, the rate of reinvestment, then the flows. */
export function mirr(list: Flows): number {
  const [finance, reinvestment] = [list[0], list[1]];
  const periods = list.length - 3;
  let outlay = 0;
  let proceeds = 0;
  for (let t = 0; t <= periods; t++) {
    const flow = list[t + 2];
    if (flow < 0) outlay -= flow / growth(finance, t);
    else proceeds += flow * growth(reinvestment, periods - t);
  }
  return outlay > 0 && periods > 0 ? (proceeds / outlay) ** (1 / periods) - 1 : Number.NaN;
}

function presentValue(flows: Flows, first: number, rate: number) {
  let value = 0;
  for (let i = flows.length - 1; i >= first; i--) value = value / (1 + rate) + flows[i];
  return value;
}
