import type { ExactForm } from '../../common/document/resultTypes';
import { lawOf, lawParameters } from '../../common/laws/lawTable';
import { windowOf } from '../../common/laws/truncation';
import { type Distribution, rangesDistribution } from '../../common/results/distribution';
import { exactDistribution } from '../../common/results/exactForm';
import type { Feed } from '../document/groupAnswer';
import { drawsDistribution, sortDraws } from '../results/sortedDraws';
import type { Axis } from './bins';
import { tailOf } from './endless';
import { type Outline, STRETCH, WHOLE_ATOM } from './firstBins';

/** What an earlier group found of a numeric variable that this one reads. */
export interface Given {
  kind: 'given';
  child: number;
  distribution: Distribution;
  /** Single values that have a probability of their own, ascending. */
  atoms: number[];
  /** As that of an axis. */
  tail: number;
  /** The value that is found here. */
  value?: number;
}

export function givenStep(child: number, { marginal, draws }: Feed, whole: boolean, value?: number): Given {
  const given = { kind: 'given', child, value, tail: Infinity } as const;
  switch (marginal.kind) {
    case 'form': {
      const { form } = marginal;
      const single =
        form.kind === 'pmf'
          ? form.values.length <= MOST_ATOMS
            ? [...form.values]
            : []
          : form.components.filter(({ family }) => family === 'Atom').map(({ params }) => params[0]);
      const atoms = [...new Set(single)].sort(ascending);
      return { ...given, distribution: exactDistribution(form), atoms, tail: tailOfForm(form) };
    }
    case 'draws': {
      const sorted = sortDraws(draws!);
      return { ...given, distribution: drawsDistribution(sorted, whole), atoms: repeated(sorted.values) };
    }
    case 'bins': {
      const { lower, upper } = marginal;
      const atoms = Array.from(lower).filter((from, i) => from === upper[i]);
      const distribution = rangesDistribution({ ...marginal, whole });
      return { ...given, distribution, atoms, tail: marginal.tail ?? Infinity };
    }
    case 'value': {
      const ends = [marginal.value];
      return {
        ...given,
        distribution: rangesDistribution({ lower: ends, upper: ends, shares: [1] }),
        atoms: ends,
      };
    }
    case 'states':
      throw new Error('States are a table, no distribution.');
  }
}

function tailOfForm(form: ExactForm): number {
  if (form.kind === 'pmf') return Infinity;
  return form.components.reduce((least, { family, params, truncation }) => {
    const law = lawOf(family);
    if (!law) return least;
    const parameters = lawParameters(law, params);
    const [lower, upper] = truncation ?? [];
    const cut = truncation && windowOf(law, lower ?? -Infinity, upper ?? Infinity, ...parameters);
    return Math.min(least, tailOf(law, cut, Float64Array.from(parameters)));
  }, Infinity);
}

const MOST_ATOMS = 100;
/** A value that so many of the draws have is no chance. */
const REPEATED = 0.01;

function ascending(a: number, b: number) {
  return a - b;
}

function repeated(values: Float64Array): number[] {
  const least = Math.max(3, REPEATED * values.length);
  const found: number[] = [];
  for (let from = 0, to = 0; from < values.length; from = to) {
    while (to < values.length && values[to] === values[from]) to++;
    if (to - from >= least) found.push(values[from]);
  }
  return found;
}

/** The share of what lies below x, without x itself. */
function below({ distribution: { cdf } }: Given, x: number) {
  if (!Number.isFinite(x)) return x > 0 ? cdf(Number.MAX_VALUE) : 0;
  return cdf(x - 1e-12 * Math.abs(x) - Number.MIN_VALUE);
}

export function givenOutline(given: Given, whole: boolean): Outline {
  const { distribution } = given;
  const shareOf = (atom: number) => distribution.cdf(atom) - below(given, atom);
  const atoms = whole
    ? given.atoms.filter((atom) => !Number.isFinite(atom) || shareOf(atom) >= WHOLE_ATOM)
    : given.atoms;
  const steps = atoms.map((atom) => [below(given, atom), distribution.cdf(atom)]);
  const rest = 1 - steps.reduce((sum, [from, to]) => sum + to - from, 0);
  if (!(rest > OUTSIDE)) return { stretches: [], atoms };
  // Places of what is left without the single values.
  const stretch = STRETCH.map((share) => {
    const wanted = Math.min(1 - OUTSIDE / rest, Math.max(OUTSIDE / rest, share)) * rest;
    return distribution.quantile(
      steps.reduce((sum, [from, to]) => (sum > from ? sum + to - from : sum), wanted),
    );
  });
  return { stretches: [stretch], atoms };
}

/** What lies further out is left out. */
const OUTSIDE = 1e-12;

/** The share in each bin. */
export function givenShares(given: Given, { lower, upper }: Axis): Float64Array {
  const { cdf, above } = given.distribution;
  const size = upper!.length;
  const table = new Float64Array(size);
  let known = 0;
  for (let bin = 0; bin < size; bin++) {
    const end = upper![bin];
    // A single value that follows at the end is not part of this bin.
    const before = lower![bin + 1] === end && upper![bin + 1] === end;
    // The last one takes all beyond it, though not what rounding leaves there.
    const takesRest = bin === size - 1 && above(lower![bin]) > 0;
    const upTo = takesRest ? 1 : before ? below(given, end) : cdf(end);
    table[bin] = Math.max(0, upTo - known);
    known = Math.max(known, upTo);
  }
  return table;
}

/** The logarithm of how likely the value is that was found. */
export function givenLikelihood({ distribution: { cdf }, value = 0 }: Given): number {
  const width = 1e-4 * (Math.abs(value) || 1);
  return Math.log((cdf(value + width) - cdf(value - width)) / (2 * width));
}
