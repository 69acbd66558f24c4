import {
  standardNormalCdf,
  standardNormalDensity,
  standardNormalMass,
  standardNormalQuantile,
} from '../../common/laws/standardNormal';

/** Beyond so many standard deviations nothing counts. */
const FAR = 8.5;

/** Places and weights of Gauss and Legendre on -1 … 1: the positive half. */
const PLACES = [
  0.1488743389816312, 0.4333953941292472, 0.6794095682990244, 0.8650633666889845, 0.9739065285171717,
];
const WEIGHTS = [
  0.2955242247147529, 0.2692667193099963, 0.219086362515982, 0.1494513491505806, 0.0666713443086881,
];

/** Places of a standard normal number between two others, each with its share of all. */
interface NormalPlaces {
  places: Float64Array;
  shares: Float64Array;
}

export function normalPlaces(from: number, to: number): NormalPlaces {
  const [lower, upper] = [Math.max(-FAR, from), Math.min(FAR, to)];
  const panels = Math.max(1, Math.ceil((upper - lower) * 1.5));
  const half = (upper - lower) / panels / 2;
  const size = 2 * PLACES.length;
  const places = new Float64Array(panels * size);
  const shares = new Float64Array(panels * size);
  for (let panel = 0; panel < panels; panel++) {
    const middle = lower + (2 * panel + 1) * half;
    PLACES.forEach((place, i) => {
      [place, -place].forEach((signed, side) => {
        const at = panel * size + 2 * i + side;
        places[at] = middle + half * signed;
        shares[at] = half * WEIGHTS[i] * standardNormalDensity(places[at]);
      });
    });
  }
  return { places, shares };
}

/** The ends of equally probable ranges of a standard normal number. */
export function normalCuts(bins: number, [from, to]: [number, number] = [0, 1]): number[] {
  return Array.from({ length: bins + 1 }, (_, i) => standardNormalQuantile(from + (i * (to - from)) / bins));
}

/** Two jointly normal variables. */
interface NormalPair {
  means: readonly number[];
  covariance: readonly (readonly number[])[];
}

/** The mean of a standard normal number that lies between two others. */
export function standardNormalMean(from: number, to: number): number {
  return (standardNormalDensity(from) - standardNormalDensity(to)) / standardNormalMass(from, to);
}

/** The second variable of a pair, given that the first lies between two numbers in units of its own spread. */
export function normalGiven({ means, covariance }: NormalPair, from: number, to: number) {
  const [[own, both], [, other]] = covariance;
  const factor = both / Math.sqrt(own);
  const rest = Math.sqrt(Math.max(0, other - factor * factor));
  const [below, above] = [from, to].map(standardNormalDensity);
  const probability = standardNormalMass(from, to);
  // Mean and variance of the first one there.
  const mean = standardNormalMean(from, to);
  const ends = (Number.isFinite(from) ? from * below : 0) - (Number.isFinite(to) ? to * above : 0);
  const variance = 1 + ends / probability - mean * mean;
  const { places, shares } = normalPlaces(from, to);
  return {
    probability,
    mean: means[1] + factor * mean,
    variance: rest * rest + factor * factor * variance,
    quantile: (share: number) => means[1] + mixtureQuantile(share),
  };

  /** The rest is normal around each place of the first one. */
  function mixtureQuantile(share: number) {
    const ofPlace = (z: number) => factor * z;
    const [least, greatest] = [Math.max(-FAR, from), Math.min(FAR, to)].map(ofPlace).sort((a, b) => a - b);
    if (!(rest > 1e-3 * Math.abs(factor))) {
      // One follows from the other.
      const upTo = factor < 0 ? 1 - share : share;
      return ofPlace(standardNormalQuantile(standardNormalCdf(from) + upTo * probability));
    }
    const shift = rest * standardNormalQuantile(Math.min(1 - 1e-16, Math.max(1e-300, share)));
    let [low, high] = [least + shift, greatest + shift];
    let x = factor * mean + shift;
    for (let i = 0; i < 100 && high - low > 1e-12 * (Math.abs(low) + Math.abs(high)); i++) {
      let reached = 0;
      let density = 0;
      for (let k = 0; k < places.length; k++) {
        const z = (x - factor * places[k]) / rest;
        reached += shares[k] * standardNormalCdf(z);
        density += shares[k] * standardNormalDensity(z);
      }
      const missing = share - reached / probability;
      if (missing > 0) low = x;
      else high = x;
      const step = (missing * probability * rest) / density;
      if (Math.abs(step) < 1e-12 * rest) break;
      x = x + step > low && x + step < high ? x + step : (low + high) / 2;
    }
    return x;
  }
}
