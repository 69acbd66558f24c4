import type { ExactForm, MixtureComponent } from '../../common/document/resultTypes';
import { CDF_FAMILIES } from '../../common/laws/lawCdf';
import type { Law } from '../../common/laws/lawTypes';
import { massBetween, OPEN_BOUND, truncatedQuantile } from '../../common/laws/truncation';
import { lawNumbers, lawWindow } from './lawWithin';

/** A law with known numbers, and how much of a mixture it makes. */
export interface WeighedLaw {
  /** Absent for a single number. */
  law?: Law;
  /** Its four parameters, then the bounds of its window when it has one; else the number. */
  values: number[];
  weight: number;
}

/** A mixture of whole numbers may have so many different ones. */
const MOST_VALUES = 2000;
/** The share of a law that is left out beyond the numbers told. */
const NEGLIGIBLE = 1e-13;

/** The exact form of a mixture of laws; nothing where there is none that readers could evaluate. */
export function closedForm(laws: WeighedLaw[], whole: boolean): ExactForm | undefined {
  const weighty = laws.filter(({ weight }) => weight > 0);
  const isUsable = ({ law, values }: WeighedLaw) =>
    law ? law.check(values[0], values[1], values[2], values[3]) === null : values.every(Number.isFinite);
  if (!weighty.every(isUsable)) return undefined;
  if (whole) return wholeNumbers(weighty);
  const components = weighty.map(component);
  return components.includes(undefined)
    ? undefined
    : { kind: 'mixture', components: merged(components as MixtureComponent[]) };
}

function component({ law, values, weight }: WeighedLaw): MixtureComponent | undefined {
  const [a, b, c, d, lower, upper] = values;
  if (!law) return { family: 'Atom', params: [a], weight };
  const open = (bound: number) => (Math.abs(bound) >= OPEN_BOUND ? null : bound);
  const truncation =
    lower === undefined ? undefined : ([open(lower), open(upper)] as [number | null, number | null]);
  if (truncation && !(lawWindow(law, values, false).mass > 0)) return undefined;
  const params = [a, b, c, d].slice(0, law.parameters.length);
  // A law that readers don't know may be a Beta law under another name.
  const known = CDF_FAMILIES.has(law.name) ? { family: law.name, params } : BETA_NAMES[law.name]?.(params);
  return known && { ...known, weight, ...(truncation && { truncation }) };
}

const BETA_NAMES: Record<
  string,
  ((params: number[]) => Pick<MixtureComponent, 'family' | 'params'>) | undefined
> = {
  BetaPert: ([mode, confidence, low, high]) => ({
    family: 'Beta',
    params: [
      1 + (confidence * (mode - low)) / (high - low),
      1 + (confidence * (high - mode)) / (high - low),
      low,
      high,
    ],
  }),
  Sensitivity: betaOfCounts,
  Specificity: betaOfCounts,
};

function betaOfCounts([found, all, a, b]: number[]) {
  return { family: 'Beta', params: [found + a, all - found + b, 0, 1] };
}

function merged(components: MixtureComponent[]): MixtureComponent[] {
  const byLaw = new Map<string, MixtureComponent>();
  for (const each of components) {
    const key = JSON.stringify([each.family, each.params, each.truncation]);
    const same = byLaw.get(key);
    byLaw.set(key, same ? { ...same, weight: same.weight + each.weight } : each);
  }
  return [...byLaw.values()];
}

/** Every whole number with its probability; a law with a density gives each k what lies in k ± ½. */
function wholeNumbers(laws: WeighedLaw[]): ExactForm | undefined {
  const shares = new Map<number, number>();
  const add = (value: number, share: number) => shares.set(value, (shares.get(value) ?? 0) + share);
  for (const { law, values, weight } of laws) {
    if (!law) {
      add(Math.round(values[0]), weight);
      continue;
    }
    const window = lawWindow(law, values, true);
    const [a, b, c, d] = lawNumbers(law, values, true);
    if (!(window.mass > 0)) return undefined;
    const least = truncatedQuantile(law, window, NEGLIGIBLE, a, b, c, d);
    const greatest = truncatedQuantile(law, window, 1 - NEGLIGIBLE, a, b, c, d, NEGLIGIBLE);
    const [from, to] = [Math.ceil(least - 0.5), Math.floor(greatest + 0.5)];
    // Beyond 2^53 there is not every whole number.
    if (!(to - from < MOST_VALUES && Math.max(-from, to) < Number.MAX_SAFE_INTEGER)) return undefined;
    for (let k = from; k <= to; k++) {
      const share = weight * massBetween(law, window, k - 0.5, k + 0.5, a, b, c, d);
      if (share > 0) add(k, share);
    }
  }
  if (!shares.size || shares.size > MOST_VALUES) return undefined;
  const values = [...shares.keys()].sort((one, other) => one - other);
  return { kind: 'pmf', values, probs: values.map((value) => shares.get(value)!) };
}
