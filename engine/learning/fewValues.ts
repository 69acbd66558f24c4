export interface WeightedValues {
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
 * Three weighted values with the same likelihood as all of them, whatever the law's parameters are.
 * All of them for a law without such a form, or values too close together to tell its terms apart.
 */
export function fewValues(law: string, values: Float64Array): WeightedValues {
  const all = { values, weights: new Float64Array(values.length).fill(1) };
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
