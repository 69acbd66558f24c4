/*
 * Describes three laws of extremes by their densities, shares, quantiles, moments and plotting
 * ranges, each handed to `continuousLaw` as one record of functions. A place x is standardised to
 * w, bent by the shape where the law has one, and w then goes through a single fixed law.
 * Quantiles run the same path backwards, from a share to w and from there to x.
 */
import { continuousLaw } from './defineLaw';
import { collapsedAtLocation, movedPlaceAndSize } from './lawRowParts';
import {
  EULER,
  extremeValueMode,
  gevQuantile,
  gpdQuantile,
  logGammaOnePlus,
  logGammaSpread,
  logShare,
  reduced,
  unreduced,
} from './specialFunctions';

// All three are the Gumbel law e^(−e^(−w)) or the exponential law 1 − e^(−w) of a standardised place w.

const gumbelShare = (w: number) => Math.exp(-Math.exp(-w));
/**
 * With `expm1` a tiny upper tail survives: at w = 40 it gives about 4.2e-18, where 1 −
 * `gumbelShare(w)` would round to 0.
 */
const gumbelRest = (w: number) => -Math.expm1(-Math.exp(-w));
/**
 * Solves `gumbelShare(w)` = p; q is 1 − p, so swapping the two arguments solves `gumbelRest(w)` =
 * p instead.
 */
const gumbelPlace = (p: number, q: number) => -Math.log(-logShare(p, q));

const SCALE_POSITIVE = 'the scale must be above 0';
/**
 * The GEV moments divide by the shape, which would be 0 / 0 at shape 0, so shapes this small take
 * the Gumbel formulas.
 */
const isFlat = (shape: number) => Math.abs(shape) < 1e-9;

export const EXTREME_LAWS = [
  // Order 0 is the law of maxima, order 1 that of minima, mirrored at 0.
  continuousLaw({
    name: 'ExtremeValue',
    parameters: ['Order', 'Location', 'Scale'],
    defaults: [0, 0, 1],
    rules: [
      [(order) => order === 0 || order === 1, 'the order must be 0 (maximum) or 1 (minimum)'],
      [(_order, _location, scale) => scale > 0, SCALE_POSITIVE],
    ],
    logDensity: (x, order, location, scale) => {
      if (!(scale > 0)) return -Infinity;
      const w = ((x - extremeValueMode(order, location)) / scale) * (order >= 1 ? -1 : 1);
      // An infinitely low w would give ∞ − ∞, which is NaN; by −700 the density has long been 0
      // anyway.
      return w < -700 ? -Infinity : -w - Math.exp(-w) - Math.log(scale);
    },
    cdf: (x, order, location, scale) =>
      order === 0 ? gumbelShare((x - location) / scale) : gumbelRest((-x - location) / scale),
    survival: (x, order, location, scale) =>
      order === 0 ? gumbelRest((x - location) / scale) : gumbelShare((-x - location) / scale),
    // For minima the shares swap roles and the place is mirrored: order 1, location 3, scale 1 and
    // p = 0.5 give w ≈ 0.367 and x ≈ −3.367.
    quantile: (p, order, location, scale, _d, q = 1 - p) =>
      order === 0 ? location + scale * gumbelPlace(p, q) : -location - scale * gumbelPlace(q, p),
    mean: (order, location, scale) => (order === 0 ? 1 : -1) * (location + scale * EULER),
    variance: (_order, _location, scale) => (Math.PI * scale) ** 2 / 6,
    lower: () => -Infinity,
    upper: () => Infinity,
    plotRange: (order, location, scale) => {
      const mode = extremeValueMode(order, location);
      // The long tail gets the 7 scales: about 0.09 % lies beyond it and 0.06 % beyond the short
      // side.
      return order >= 1 ? [mode - 7 * scale, mode + 2 * scale] : [mode - 2 * scale, mode + 7 * scale];
    },
    collapsed: (order, location, scale) => (scale > 0 ? null : extremeValueMode(order, location)),
  }),
  continuousLaw({
    name: 'GEV',
    parameters: ['Location', 'Scale', 'Shape'],
    defaults: [0, 1, 0.1],
    rules: [[(_location, scale) => scale > 0, SCALE_POSITIVE]],
    logDensity: (x, location, scale, shape) => {
      if (!(scale > 0)) return -Infinity;
      const w = reduced((x - location) / scale, shape);
      // The factor 1 + shape adds the slope of the bent place, e^(−shape · w), to the Gumbel
      // density. The bounds on w keep places beyond either end from yielding NaN or a positive
      // infinity.
      return w > -700 && w < Infinity ? -(1 + shape) * w - Math.exp(-w) - Math.log(scale) : -Infinity;
    },
    cdf: (x, location, scale, shape) => gumbelShare(reduced((x - location) / scale, shape)),
    survival: (x, location, scale, shape) => gumbelRest(reduced((x - location) / scale, shape)),
    quantile: (p, location, scale, shape, _d, q = 1 - p) =>
      location + scale * unreduced(gumbelPlace(p, q), shape),
    mean: (location, scale, shape) =>
      shape >= 1
        ? Number.NaN
        : location + scale * (isFlat(shape) ? EULER : Math.expm1(logGammaOnePlus(-shape)) / shape),
    // The variance is finite only below shape 0.5, the mean only below 1. `expm1` avoids
    // subtracting two nearly equal Gamma terms when the shape is small.
    variance: (_location, scale, shape) => {
      if (shape >= 0.5) return Number.NaN;
      if (isFlat(shape)) return (Math.PI * scale) ** 2 / 6;
      return (
        (scale / shape) ** 2 * Math.exp(2 * logGammaOnePlus(-shape)) * Math.expm1(logGammaSpread(-shape))
      );
    },
    // A positive shape ends the law below, a negative one above: location 0 and scale 1 end at −10
    // for shape 0.1 and at 10 for −0.1.
    lower: (location, scale, shape) => (shape > 0 ? location - scale / shape : -Infinity),
    upper: (location, scale, shape) => (shape < 0 ? location - scale / shape : Infinity),
    // The floor under the scale keeps some width in the range when the scale is 0.
    plotRange: (location, scale, shape) => [
      gevQuantile(0.0005, location, Math.max(scale, 1e-9), shape),
      gevQuantile(0.995, location, Math.max(scale, 1e-9), shape),
    ],
    collapsed: collapsedAtLocation,
    moved: movedPlaceAndSize,
  }),
  continuousLaw({
    name: 'GeneralisedPareto',
    parameters: ['Threshold', 'Scale', 'Shape'],
    defaults: [0, 1, 0.2],
    rules: [[(_threshold, scale) => scale > 0, SCALE_POSITIVE]],
    logDensity: (x, threshold, scale, shape) => {
      if (!(scale > 0 && x >= threshold)) return -Infinity;
      const w = reduced((x - threshold) / scale, shape);
      // An infinite w lies past the upper end of a negative shape; without the check, shape −1
      // would multiply 0 by ∞.
      return w < Infinity ? -(1 + shape) * w - Math.log(scale) : -Infinity;
    },
    cdf: (x, threshold, scale, shape) =>
      x <= threshold ? 0 : -Math.expm1(-reduced((x - threshold) / scale, shape)),
    survival: (x, threshold, scale, shape) =>
      x <= threshold ? 1 : Math.exp(-reduced((x - threshold) / scale, shape)),
    // Here the share above x is e^(−w), so w = −ln q and the arguments of `logShare` are swapped.
    quantile: (p, threshold, scale, shape, _d, q = 1 - p) =>
      threshold + scale * unreduced(-logShare(q, p), shape),
    mean: (threshold, scale, shape) => (shape >= 1 ? Number.NaN : threshold + scale / (1 - shape)),
    variance: (_threshold, scale, shape) =>
      shape >= 0.5 ? Number.NaN : (scale / (1 - shape)) ** 2 / (1 - 2 * shape),
    lower: (threshold) => threshold,
    upper: (threshold, scale, shape) => (shape < 0 ? threshold - scale / shape : Infinity),
    plotRange: (threshold, scale, shape) => [
      threshold,
      gpdQuantile(0.995, threshold, Math.max(scale, 1e-9), shape),
    ],
    collapsed: collapsedAtLocation,
    moved: movedPlaceAndSize,
  }),
];
