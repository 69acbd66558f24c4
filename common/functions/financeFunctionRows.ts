/*
 * Tabulates the financial functions that formulas may call, from discounting and bonds to
 * insurance layers and option prices, pairing a signature and its help with a calculation on plain
 * numbers. The mathematics sits largely in the imported modules; the short lambdas here put
 * arguments into the order those helpers take, fix a choice such as call or put, or combine a few
 * results. Numbers arrive by position, so the parameters of a lambda must follow the order in its
 * sig. Values outside the domain of a function are answered with NaN rather than an exception
 * where a row tests for them itself.
 */
import { standardNormalDensity as density, standardNormalCdf as N } from '../laws/standardNormal';
import {
  basisPointValue,
  bondPrice,
  convexity,
  macaulayDuration,
  modifiedDuration,
  yieldToMaturity,
} from './bondPrices';
import { functionsOf, tex } from './functionRow';
import {
  black,
  CALL,
  d1,
  d2,
  forwardPrice,
  impliedVolatility,
  latticePrice,
  PUT,
  timeDecay,
} from './optionPrices';
import { annuity, growingAnnuity, growth, irr, mirr, npv, savings, xirr } from './timeValue';

/**
 * functionsOf takes the name from the word characters that open sig, and the snippet fields from
 * its parameters unless fields is given. Renaming a parameter in sig therefore changes what a menu
 * inserts, and renaming the function changes what formulas must write. Summaries with TeX commands
 * need the tex tag, or doubled backslashes in an ordinary string; otherwise JavaScript consumes
 * the backslashes as escapes.
 */
export const FINANCE_FUNCTIONS = functionsOf('Finance', [
  {
    sig: 'PV(fv, rate, n)',
    group: 'Time value & rates',
    summary: tex`Present value of one amount fv received n periods from now: $\frac{\mathit{fv}}{(1+\mathit{rate})^n}$.`,
    // Divides by the same factor that FV multiplies by, so the two undo each other up to rounding:
    // 121 due after 2 periods at 0.1 is worth 121 / 1.21 = 100.
    evaluate: (fv, rate, n) => fv / growth(rate, n),
  },
  {
    sig: 'FV(pv, rate, n)',
    group: 'Time value & rates',
    summary: tex`Future value of one amount pv after n periods: $\mathit{pv}\cdot(1+\mathit{rate})^n$.`,
    // The rate is a fraction per period, not a percentage, and n counts those same periods: 100 at
    // 0.1 for 2 periods becomes 121.
    evaluate: (pv, rate, n) => pv * growth(rate, n),
  },
  {
    sig: 'discountFactor(rate, n)',
    group: 'Time value & rates',
    summary: tex`Present value of 1 unit received n periods from now, $\frac{1}{(1+\mathit{rate})^n}$: the building block of discounting.`,
    // PV with an amount of 1, so multiplying an amount by this factor gives its present value.
    evaluate: (rate, n) => 1 / growth(rate, n),
  },
  {
    sig: 'annuity(rate, n)',
    group: 'Annuities & cashflows',
    summary: tex`Present-value factor of a level annuity: 1 unit paid at the END of each of n periods, $\frac{1-(1+\mathit{rate})^{-n}}{\mathit{rate}}$. Multiply it by the payment for the present value.`,
    evaluate: annuity,
  },
  {
    sig: 'annuityDue(rate, n)',
    group: 'Annuities & cashflows',
    summary: tex`Present-value factor of an annuity-DUE, with payments at the START of each period: the annuity factor $\times\,(1+\mathit{rate})$.`,
    // Payments at the start come one period sooner, so they are discounted one period less, which
    // one factor of 1 + rate supplies. At 0.1 over 2 periods the annuity factor 1.7355 becomes
    // 1.9091, which is 1 + 1/1.1.
    evaluate: (rate, n) => annuity(rate, n) * (1 + rate),
  },
  {
    sig: 'pmt(pv, rate, n)',
    group: 'Annuities & cashflows',
    summary: tex`Level payment that pays off pv over n periods, the instalment of a loan: $\frac{\mathit{pv}\cdot\mathit{rate}}{1-(1+\mathit{rate})^{-n}}$.`,
    // Solves pv = payment × annuity for the payment. Since it goes through annuity, a rate of 0,
    // where the written formula is 0/0, is left to that function. A loan of 1735.54 at 0.1 over 2
    // periods costs about 1000 a period.
    evaluate: (pv, rate, n) => pv / annuity(rate, n),
  },
  {
    sig: 'perpetuity(cashflow, rate)',
    group: 'Annuities & cashflows',
    summary: tex`Present value of a level cash flow paid forever: $\frac{\mathit{cashflow}}{\mathit{rate}}$. The rate must be above 0.`,
    // At a rate of 0 or below the endless sum has no finite value, yet the plain quotient would
    // give an infinity or a number of the wrong sign. The test is also false for a NaN rate, so
    // that ends in NaN too. 50 a period at 0.05 is worth 1000.
    evaluate: (cashflow, rate) => (rate > 0 ? cashflow / rate : Number.NaN),
  },
  {
    sig: 'npv(rate, cf0, cf1, …)',
    group: 'Project appraisal',
    fields: ['rate', 'cf0', 'cf1', 'cf2'],
    summary: tex`Net present value of a stream of cash flows, $\sum_t \frac{\mathit{cf}_t}{(1+\mathit{rate})^t}$: cf0 at time 0 is not discounted, cf1 comes at time 1, and so on for as many as you list. An initial outlay is a negative cf0. With many uncertain cash flows calculate with the TRAVEX engine: Dynamic Discretisation slows as uncertain inputs grow.`,
    evaluateList: npv,
  },
  {
    sig: 'IRR(cf0, cf1, …)',
    group: 'Project appraisal',
    fields: ['cf0', 'cf1', 'cf2', 'cf3'],
    summary:
      'Internal rate of return: the per-period rate at which the NPV of the cash flows is zero. List as many as you need; a negative cf0 followed by positive cash flows always has one. ⚠ A root-find for every sample: use the TRAVEX engine; impractical under Dynamic Discretisation with more than one or two uncertain inputs.',
    evaluateList: irr,
  },
  {
    sig: 'XIRR(amount0, year0, amount1, year1, …)',
    group: 'Project appraisal',
    summary: tex`IRR of cash flows at irregular times, given as pairs of an amount and its time in years from the start (year0 is usually 0): the annualised $r$ that solves $\sum \frac{\mathit{amount}}{(1+r)^{\mathit{year}}} = 0$. ⚠ A root-find for every sample: use the TRAVEX engine; impractical under Dynamic Discretisation with more than one or two uncertain inputs.`,
    evaluateList: xirr,
  },
  {
    sig: 'gPerpetuity(cashflow, rate, g)',
    group: 'Annuities & cashflows',
    summary: tex`Growing perpetuity (Gordon growth, dividend discount): the first payment comes one period from now, then grows by g forever: $\frac{\mathit{cashflow}}{\mathit{rate}-g}$. The rate must exceed g.`,
    // Payments must shrink in present value for the sum to converge, hence the strict test: equal
    // rates would divide by zero, and a larger g would turn a positive cash flow into a negative
    // value. A first payment of 5 at rate 0.08 and growth 0.03 gives about 100. With g = 0 this is
    // perpetuity.
    evaluate: (cashflow, rate, g) => (rate > g ? cashflow / (rate - g) : Number.NaN),
  },
  {
    sig: 'gAnnuity(rate, g, n)',
    group: 'Annuities & cashflows',
    summary: tex`Present-value factor of a GROWING annuity: 1 unit at the end of period 1, growing by g, n payments in all, discounted at rate: $\frac{1-\left(\frac{1+g}{1+\mathit{rate}}\right)^n}{\mathit{rate}-g}$. Multiply it by the first payment for the present value.`,
    evaluate: growingAnnuity,
  },
  {
    sig: 'fvAnnuity(pmt, rate, n)',
    group: 'Annuities & cashflows',
    summary: tex`Future value of an ordinary annuity, with pmt paid at the END of each of n periods: $\mathit{pmt}\cdot\frac{(1+\mathit{rate})^n-1}{\mathit{rate}}$. The balance of regular savings.`,
    // savings gives the balance built by payments of 1, which pmt then scales. At 0.1 over 2
    // periods that factor is 1.1 + 1 = 2.1, so payments of 100 grow to 210.
    evaluate: (pmt, rate, n) => pmt * savings(rate, n),
  },
  {
    sig: 'fvAnnuityDue(pmt, rate, n)',
    group: 'Annuities & cashflows',
    summary: tex`Future value of an annuity-DUE, with pmt paid at the START of each of n periods: the ordinary future value $\times\,(1+\mathit{rate})$.`,
    // Paid at the start, an amount earns interest for one period more, hence the extra factor: the
    // 210 of fvAnnuity(100, 0.1, 2) becomes 231.
    evaluate: (pmt, rate, n) => pmt * savings(rate, n) * (1 + rate),
  },
  {
    sig: 'MIRR(financeRate, reinvestRate, cf0, cf1, …)',
    group: 'Project appraisal',
    summary:
      'Modified internal rate of return: negative cash flows are financed at financeRate, positive ones reinvested at reinvestRate. A closed form without a root-find, so it is cheap under Dynamic Discretisation too. It has neither the reinvestment assumption of IRR nor its multiple roots.',
    evaluateList: mirr,
  },
  {
    sig: 'bondPrice(face, couponRate, rate, n)',
    group: 'Bonds & fixed income',
    summary: tex`Price of a level-coupon bond that pays face × couponRate each period and face at maturity: $\mathit{face}\cdot\big(\mathit{couponRate}\cdot\operatorname{annuity}(\mathit{rate},n)+(1+\mathit{rate})^{-n}\big)$.`,
    evaluate: bondPrice,
  },
  {
    sig: 'macaulayDuration(couponRate, rate, n)',
    group: 'Bonds & fixed income',
    summary:
      'Macaulay duration of a level-coupon bond in periods: the mean time to its payments, weighted by their present values. It does not depend on the face value.',
    evaluate: macaulayDuration,
  },
  {
    sig: 'modifiedDuration(couponRate, rate, n)',
    group: 'Bonds & fixed income',
    summary: tex`Modified duration, $\frac{\operatorname{macaulayDuration}}{1+\mathit{rate}}$: the proportional fall in a bond’s price for a one-unit rise in its yield.`,
    evaluate: modifiedDuration,
  },
  {
    sig: 'convexity(couponRate, rate, n)',
    group: 'Bonds & fixed income',
    summary:
      'Convexity of a level-coupon bond in periods²: the curvature that corrects an estimate from duration alone for a large move in yield.',
    evaluate: convexity,
  },
  {
    sig: 'dv01(face, couponRate, rate, n)',
    group: 'Bonds & fixed income',
    summary: tex`Change in a bond’s price for a rise in yield of one basis point (0.0001): $\operatorname{modifiedDuration}\times\operatorname{price}\times 0.0001$, in the price’s own currency. The same as pv01 and bpv.`,
    evaluate: basisPointValue,
  },
  {
    sig: 'pv01(face, couponRate, rate, n)',
    group: 'Bonds & fixed income',
    summary:
      'Change in a bond’s price for a rise in yield of one basis point: the currency-neutral name of dv01, with the same result.',
    evaluate: basisPointValue,
  },
  {
    sig: 'bpv(face, couponRate, rate, n)',
    group: 'Bonds & fixed income',
    summary:
      'Basis point value: the change in a bond’s price for a rise in yield of one basis point. Another name of dv01, with the same result.',
    evaluate: basisPointValue,
  },
  {
    sig: 'YTM(price, face, couponRate, n)',
    group: 'Bonds & fixed income',
    summary:
      'Yield to maturity — the per-period yield that makes the level-coupon bond’s cashflows equal its market price. ⚠ A root-find (the IRR of the bond’s cashflows): use the TRAVEX engine; impractical under Dynamic Discretisation with several uncertain inputs.',
    evaluate: yieldToMaturity,
  },
  {
    sig: 'layer(x, attachment, limit)',
    group: '(Re)insurance',
    summary: tex`Payout of an excess-of-loss layer on a loss x: $\min\big(\max(x-\mathit{attachment},0),\mathit{limit}\big)$. Applied to the distribution of a loss it gives that of the ceded amount.`,
    evaluate: layer,
  },
  {
    sig: 'retention(x, attachment, limit)',
    group: '(Re)insurance',
    summary: tex`What the cedant keeps of a loss x under a layer “limit xs attachment”: $\min(x,\mathit{attachment})+\max(x-\mathit{attachment}-\mathit{limit},0)$, so retention + layer = x. It covers a single layer: net of a programme of several layers is the gross loss minus the sum of the cessions.`,
    // Taking the ceded part from x makes layer and retention add up to the loss whatever the
    // terms, up to rounding, and any change to layer carries over here. A loss of 15 with
    // attachment 10 and limit 3 cedes 3 and keeps 12: the first 10 and the 2 above the layer.
    evaluate: (x, attachment, limit) => x - layer(x, attachment, limit),
  },
  {
    sig: 'stopLoss(loss, deductible)',
    group: '(Re)insurance',
    summary: tex`Recovery of an aggregate stop-loss cover without a cap: $\max(\mathit{loss}-\mathit{deductible},0)$. For a capped cover wrap it in min(…, cap) or use layer.`,
    // The same as layer with an infinite limit. A loss at or below the deductible recovers 0, not
    // a negative amount.
    evaluate: (loss, deductible) => Math.max(loss - deductible, 0),
  },
  {
    sig: 'effectiveRate(nominal, m)',
    group: 'Time value & rates',
    summary: tex`Effective annual rate of a nominal rate compounded m times a year: $\left(1+\frac{\mathit{nominal}}{m}\right)^m-1$.`,
    // Here one period is a compounding interval: it earns nominal / m, and m of them make the
    // year. A nominal 0.12 compounded monthly gives 1.01^12 − 1, about 0.1268.
    evaluate: (nominal, m) => growth(nominal / m, m) - 1,
  },
  {
    sig: 'nominalRate(effective, m)',
    group: 'Time value & rates',
    summary: tex`Nominal annual rate, compounded m times a year, that is equivalent to an effective annual rate: $m\cdot\big((1+\mathit{effective})^{1/m}-1\big)$. The inverse of effectiveRate.`,
    // Takes the m-th root of the yearly growth through a fractional number of periods, so growth
    // has to accept an n that is not whole. An effective 0.126825 with m = 12 gives about 0.01 a
    // month and so 0.12.
    evaluate: (effective, m) => m * (growth(effective, 1 / m) - 1),
  },
  {
    sig: 'discountContinuous(rate, t)',
    group: 'Time value & rates',
    summary: tex`Continuously compounded discount factor $e^{-\mathit{rate}\cdot t}$: the present value of 1 unit at time t.`,
    // rate and t must share a unit of time. At t = 0 the factor is 1, and a negative rate makes it
    // exceed 1 for later times.
    evaluate: (rate, t) => Math.exp(-rate * t),
  },
  {
    sig: 'bsCall(S, K, r, sigma, T)',
    group: 'Options — Black-Scholes',
    summary: tex`Black-Scholes price of a European call, $S\cdot N(d_1)-K e^{-rT}N(d_2)$. With an uncertain volatility or spot the result is the distribution of the option’s value.`,
    // black prices from a forward, so the spot is first carried to time T at r. Its discounting by
    // e^(−rT) then cancels that growth, which leaves the plain S in front of N(d1).
    evaluate: (S, K, r, sigma, T) => black(CALL, forwardPrice(S, r, T), K, r, sigma, T),
  },
  {
    sig: 'bsPut(S, K, r, sigma, T)',
    group: 'Options — Black-Scholes',
    summary: tex`Black-Scholes price of a European put, $K e^{-rT}N(-d_2)-S\cdot N(-d_1)$.`,
    // Takes the same forward and the same formula as bsCall with the other side. Keep the two
    // alike: call minus put should equal S − K·e^(−rT).
    evaluate: (S, K, r, sigma, T) => black(PUT, forwardPrice(S, r, T), K, r, sigma, T),
  },
  {
    sig: 'bsCallDelta(S, K, r, sigma, T)',
    group: 'Option Greeks',
    summary: 'Delta of a European call, $N(d_1)$: the change in its price for a rise in the spot of 1.',
    // N is the cumulative standard normal and density its derivative, both renamed at the import.
    // Unlike black, d1 and d2 take the spot and r, not a forward.
    evaluate: (S, K, r, sigma, T) => N(d1(S, K, r, sigma, T)),
  },
  {
    sig: 'bsPutDelta(S, K, r, sigma, T)',
    group: 'Option Greeks',
    summary:
      'Delta of a European put, $N(d_1)-1$: the change in its price for a rise in the spot of 1. Negative.',
    // By symmetry −N(−d1) equals N(d1) − 1, but it avoids subtracting two nearly equal numbers.
    // For a put far out of the money, say d1 = 10, N(d1) rounds to 1 and the difference would be
    // 0, while the lower tail can still hold a tiny value.
    evaluate: (S, K, r, sigma, T) => -N(-d1(S, K, r, sigma, T)),
  },
  {
    sig: 'bsGamma(S, K, r, sigma, T)',
    group: 'Option Greeks',
    summary: tex`Gamma, $\frac{N'(d_1)}{S\cdot\sigma\cdot\sqrt{T}}$: the change in delta for a rise in the spot of 1. The same for a call and a put.`,
    // The divisor comes from the derivative of d1 with respect to S, by the chain rule on N(d1).
    // S, sigma and T must be above 0 for it to be usable.
    evaluate: (S, K, r, sigma, T) => density(d1(S, K, r, sigma, T)) / (S * sigma * Math.sqrt(T)),
  },
  {
    sig: 'bsVega(S, K, r, sigma, T)',
    group: 'Option Greeks',
    summary: tex`Vega, $S\cdot N'(d_1)\cdot\sqrt{T}$, per 1.00 of sigma: divide it by 100 for a change in volatility of 1%. The same for a call and a put.`,
    // With S = 100, T = 1 and d1 = 0 this is about 39.9, so a rise in sigma from 0.20 to 0.21 adds
    // about 0.40 to the price.
    evaluate: (S, K, r, sigma, T) => S * density(d1(S, K, r, sigma, T)) * Math.sqrt(T),
  },
  {
    sig: 'bsCallTheta(S, K, r, sigma, T)',
    group: 'Option Greeks',
    summary: tex`Theta of a European call per YEAR: $-\frac{S\cdot N'(d_1)\cdot\sigma}{2\sqrt{T}}-rK e^{-rT}N(d_2)$. Divide it by 365 for a day.`,
    // timeDecay is the first term of the formula with its minus sign included, so it is added. The
    // second term is the interest on the strike, which the holder of a call has yet to pay; hence
    // it is subtracted.
    evaluate: (S, K, r, sigma, T) =>
      timeDecay(S, K, r, sigma, T) - r * K * Math.exp(-r * T) * N(d2(S, K, r, sigma, T)),
  },
  {
    sig: 'bsPutTheta(S, K, r, sigma, T)',
    group: 'Option Greeks',
    summary: tex`Theta of a European put per YEAR: $-\frac{S\cdot N'(d_1)\cdot\sigma}{2\sqrt{T}}+rK e^{-rT}N(-d_2)$. Divide it by 365 for a day.`,
    // Shares timeDecay with the call, but the holder of a put is to receive the strike, so the
    // interest term changes sign and N takes −d2. With a positive r, theta can therefore be
    // positive for a put deep in the money.
    evaluate: (S, K, r, sigma, T) =>
      timeDecay(S, K, r, sigma, T) + r * K * Math.exp(-r * T) * N(-d2(S, K, r, sigma, T)),
  },
  {
    sig: 'bsCallRho(S, K, r, sigma, T)',
    group: 'Option Greeks',
    summary:
      'Rho of a European call, $KT e^{-rT}N(d_2)$, per 1.00 of r: divide it by 100 for a change of 1%.',
    // The effects of r through d1 and d2 cancel in the derivative, which leaves that of the
    // discounted strike alone. This is why no density appears.
    evaluate: (S, K, r, sigma, T) => K * T * Math.exp(-r * T) * N(d2(S, K, r, sigma, T)),
  },
  {
    sig: 'bsPutRho(S, K, r, sigma, T)',
    group: 'Option Greeks',
    summary:
      'Rho of a European put, $-KT e^{-rT}N(-d_2)$, per 1.00 of r: divide it by 100 for a change of 1%. Negative.',
    // A higher rate lowers the present value of the strike to be received, hence the sign. Since
    // N(d2) + N(−d2) = 1, the rho of the call minus this one is K·T·e^(−rT).
    evaluate: (S, K, r, sigma, T) => -K * T * Math.exp(-r * T) * N(-d2(S, K, r, sigma, T)),
  },
  {
    sig: 'binomialCall(S, K, r, sigma, T, steps)',
    group: 'Options — futures & lattice',
    summary:
      'European call on a CRR binomial lattice of $\\mathit{steps}$ time steps. It tends to bsCall as their number grows.',
    // The options object fixes the side and the right to exercise early; the market figures follow
    // in the order of sig. steps is passed on without rounding or a check here.
    evaluate: (S, K, r, sigma, T, steps) =>
      latticePrice({ side: CALL, american: false }, S, K, r, sigma, T, steps),
  },
  {
    sig: 'binomialPut(S, K, r, sigma, T, steps)',
    group: 'Options — futures & lattice',
    summary:
      'European put on a CRR binomial lattice of $\\mathit{steps}$ time steps. It tends to bsPut as their number grows.',
    // Differs from binomialCall in the side alone, so both prices come from the same lattice
    // routine.
    evaluate: (S, K, r, sigma, T, steps) =>
      latticePrice({ side: PUT, american: false }, S, K, r, sigma, T, steps),
  },
  {
    sig: 'binomialCallAmerican(S, K, r, sigma, T, steps)',
    group: 'Options — futures & lattice',
    summary: tex`American call on a CRR binomial lattice by backward induction, each node worth $\max(\mathit{continuation},\mathit{intrinsic})$. On an underlying without dividends it equals the European call.`,
    // With american set, a node may also take the value of immediate exercise. When r is not
    // negative, paying the strike later is no worse than paying it now, which is why the result
    // matches binomialCall.
    evaluate: (S, K, r, sigma, T, steps) =>
      latticePrice({ side: CALL, american: true }, S, K, r, sigma, T, steps),
  },
  {
    sig: 'binomialPutAmerican(S, K, r, sigma, T, steps)',
    group: 'Options — futures & lattice',
    summary: tex`American put on a CRR binomial lattice by backward induction, each node worth $\max(\mathit{continuation},\mathit{intrinsic})$. It carries the early-exercise premium over the European put, which Black-Scholes cannot price.`,
    // Early exercise matters here because the strike received now earns interest. With S near 0
    // and K = 100, exercising yields about 100 at once, while waiting is worth about 100·e^(−rT).
    evaluate: (S, K, r, sigma, T, steps) =>
      latticePrice({ side: PUT, american: true }, S, K, r, sigma, T, steps),
  },
  {
    sig: 'black76Call(F, K, r, sigma, T)',
    group: 'Options — futures & lattice',
    summary: tex`Black-76 price of a European call on a future or forward, $e^{-rT}\big(F\cdot N(d_1)-K\cdot N(d_2)\big)$: for options on futures, commodities and interest rates.`,
    // F is already a forward price, so it goes to black as it is, and r serves to discount alone.
    // Passing it through forwardPrice would count the interest twice.
    evaluate: (F, K, r, sigma, T) => black(CALL, F, K, r, sigma, T),
  },
  {
    sig: 'black76Put(F, K, r, sigma, T)',
    group: 'Options — futures & lattice',
    summary: tex`Black-76 price of a European put on a future or forward, $e^{-rT}\big(K\cdot N(-d_2)-F\cdot N(-d_1)\big)$.`,
    // By the formulas, call minus put is e^(−rT)·(F − K), so the two prices agree when F = K.
    evaluate: (F, K, r, sigma, T) => black(PUT, F, K, r, sigma, T),
  },
  {
    sig: 'forwardPrice(S, r, T)',
    group: 'Options — futures & lattice',
    summary:
      'Forward or futures price under cost of carry, $S e^{rT}$. For an underlying with a dividend or carry yield q pass r − q as the rate.',
    evaluate: forwardPrice,
  },
  {
    sig: 'impliedVolCall(price, S, K, r, T)',
    group: 'Implied volatility',
    summary:
      'Black-Scholes implied volatility of a call: the sigma that reprices $\\mathit{price}$. No value (NaN) when the price is below the intrinsic value or above the price at sigma = 5. ⚠ A root-find for every sample: use the TRAVEX engine; impractical under Dynamic Discretisation with more than one or two uncertain inputs.',
    // The side goes first, then the observed price; sigma is missing from the arguments because it
    // is the unknown. The price of an option rises with sigma, so at most one volatility fits.
    evaluate: (price, S, K, r, T) => impliedVolatility(CALL, price, S, K, r, T),
  },
  {
    sig: 'impliedVolPut(price, S, K, r, T)',
    group: 'Implied volatility',
    summary:
      'Black-Scholes implied volatility of a put: the sigma that reprices $\\mathit{price}$. No value (NaN) when the price is below the intrinsic value or above the price at sigma = 5. ⚠ A root-find for every sample: use the TRAVEX engine; impractical under Dynamic Discretisation with more than one or two uncertain inputs.',
    // The same search with the put's price. The side must match the quoted option, since a call
    // and a put with equal prices generally imply different volatilities.
    evaluate: (price, S, K, r, T) => impliedVolatility(PUT, price, S, K, r, T),
  },
  {
    sig: 'bsCallDiv(S, K, r, q, sigma, T)',
    group: 'Options — Black-Scholes',
    summary: tex`Black-Scholes-Merton price of a European call on an underlying that pays a continuous yield q, $S e^{-qT}N(d_1)-K e^{-rT}N(d_2)$. q is a dividend or convenience yield, or the foreign rate of a currency option (Garman-Kohlhagen). With q = 0 it is bsCall.`,
    // The yield lowers the growth of the forward, not the discounting, so r − q goes to
    // forwardPrice and the full r to black. With S = 100, r = 0.05, q = 0.02 and T = 1 the forward
    // is about 103.05, and discounted at r it is 98.02, which is S·e^(−qT). Note that q stands
    // before sigma in the signature.
    evaluate: (S, K, r, q, sigma, T) => black(CALL, forwardPrice(S, r - q, T), K, r, sigma, T),
  },
  {
    sig: 'bsPutDiv(S, K, r, q, sigma, T)',
    group: 'Options — Black-Scholes',
    summary: tex`Black-Scholes-Merton price of a European put on an underlying that pays a continuous yield q, $K e^{-rT}N(-d_2)-S e^{-qT}N(-d_1)$. With q = 0 it is bsPut.`,
    // A higher q lowers the forward and so raises the price of the put. The rate given to black
    // stays r here as well, because the strike is discounted at the full rate.
    evaluate: (S, K, r, q, sigma, T) => black(PUT, forwardPrice(S, r - q, T), K, r, sigma, T),
  },
  {
    sig: 'fisherRealRate(nominal, inflation)',
    group: 'Inflation & real terms',
    summary: tex`Exact Fisher real rate, $\frac{1+\mathit{nominal}}{1+\mathit{inflation}}-1$, both rates over the same period; not the approximation nominal − inflation.`,
    // Equal to the quotient minus 1 in the help, but without subtracting 1 from a number close to
    // it, so small rates keep their digits and equal rates give exactly 0. Nominal 0.05 with
    // inflation 0.02 gives 0.03 / 1.02, about 0.0294.
    evaluate: (nominal, inflation) => (nominal - inflation) / (1 + inflation),
  },
  {
    sig: 'realValue(nominal, inflation, t)',
    group: 'Inflation & real terms',
    summary: tex`A nominal amount t periods from now in real (constant) units: $\frac{\mathit{nominal}}{(1+\mathit{inflation})^t}$.`,
    // Deflates as PV discounts, with inflation as the rate per period: 121 after 2 periods of 0.1
    // is worth 100 in the money of today.
    evaluate: (nominal, inflation, t) => nominal / growth(inflation, t),
  },
]);

/**
 * Serves both as the row of that name and inside retention. As a function declaration it is
 * hoisted, so the table above can refer to it while it is being built; a const arrow function in
 * this place would fail when the module loads.
 */
function layer(x: number, attachment: number, limit: number) {
  // The floor of 0 comes first, then the cap. With attachment 10 and limit 5, losses of 8, 12 and
  // 20 pay 0, 2 and 5. limit is expected to be at least 0, as the minimum would otherwise return
  // the negative limit itself; an infinite limit leaves the layer uncapped.
  return Math.min(Math.max(x - attachment, 0), limit);
}
