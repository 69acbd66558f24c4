import { LAWS } from '../../common/laws/lawTable';

interface WeightedValues {
  values: Float64Array;
  weights: Float64Array;
}

interface Form {
  /** Two functions, 0 at the least value, in which the logarithm of the density is linear. */
  terms(x: number, least: number): [number, number];
  middle(least: number, greatest: number): number;
  positive: boolean;
}

const POSITIVE: Form = {
  terms: (x, least) => [x - least, Math.log(x / least)],
  middle: (least, greatest) => Math.sqrt(least * greatest),
  positive: true,
};
const FORMS: Record<string, Form> = {
  Normal: {
    terms: (x, least) => [x - least, (x - least) ** 2],
    middle: (least, greatest) => (least + greatest) / 2,
    positive: false,
  },
  LogNormal: {
    terms: (x, least) => [Math.log(x / least), Math.log(x / least) ** 2],
    middle: POSITIVE.middle,
    positive: true,
  },
  Gamma: POSITIVE,
  Exponential: POSITIVE,
};

/**
 * Three weighted values with the same likelihood as all of them, whatever the law's parameters are. For a law without
 * such a form, or values too close together to tell its terms apart, `alikeTogether`.
 */
export function fewValues(law: string, values: Float64Array): WeightedValues {
  const all = alikeTogether(law, values);
  const form = Object.hasOwn(FORMS, law) ? FORMS[law] : undefined;
  const least = values.reduce((a, b) => Math.min(a, b));
  const greatest = values.reduce((a, b) => Math.max(a, b));
  if (!form || values.length < 4 || (form.positive && least <= 0)) return all;
  const middle = form.middle(least, greatest);
  const [a, b] = form.terms(middle, least);
  const [c, d] = form.terms(greatest, least);
  const determinant = a * d - b * c;
  if (!(Math.abs(determinant) > 1e-5 * Math.abs(c * d))) return all;
  let [first, second] = [0, 0];
  for (const value of values) {
    const terms = form.terms(value, least);
    first += terms[0];
    second += terms[1];
  }
  const inner = (first * d - second * c) / determinant;
  const outer = (a * second - b * first) / determinant;
  return {
    values: Float64Array.of(least, middle, greatest),
    weights: Float64Array.of(values.length - inner - outer, inner, outer),
  };
}

/** From so many values on those close together share a few. */
const MANY = 2000;
/** A part's share of all values that lie further out. */
const PART = 0.04;
/** Their densities have a corner, which may lie anywhere. */
const CORNERED = ['Laplace', 'Uniform', 'Triangular'];

/**
 * All values; where they are many, pairs of weighted ones in place of neighbours, with the same sum, squares and cubes.
 * A smooth density is next to straight between neighbours, so that its likelihood stays the same to many digits.
 */
export function alikeTogether(law: string, values: Float64Array): WeightedValues {
  const { length } = values;
  if (length < MANY || CORNERED.includes(law)) return { values, weights: new Float64Array(length).fill(1) };
  const sorted = values.slice().sort();
  const whole = LAWS[law]?.kind === 'discrete';
  const places: number[] = [];
  const weights: number[] = [];
  for (let from = 0; from < length; ) {
    let size = Math.max(1, Math.floor(PART * Math.min(from, length - from)));
    if (whole) for (size = 1; sorted[from + size] === sorted[from]; size++);
    const own = sorted.subarray(from, from + size);
    from += size;
    const mean = own.reduce((sum, value) => sum + value, 0) / size;
    const variance = own.reduce((sum, value) => sum + (value - mean) ** 2, 0) / size;
    if (!(variance > 1e-20 * mean ** 2)) {
      places.push(mean);
      weights.push(size);
      continue;
    }
    const skew = own.reduce((sum, value) => sum + (value - mean) ** 3, 0) / size / variance ** 1.5 / 2;
    const root = Math.sqrt(1 + skew ** 2);
    const sd = Math.sqrt(variance);
    places.push(mean + sd * (skew - root), mean + sd * (skew + root));
    weights.push((size * (1 + skew / root)) / 2, (size * (1 - skew / root)) / 2);
  }
  return { values: Float64Array.from(places), weights: Float64Array.from(weights) };
}
