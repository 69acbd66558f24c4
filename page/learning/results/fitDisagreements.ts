/*
 * Puts each posterior mean beside the classical estimate of the same term and writes a sentence
 * for those that lie far apart. The terms and factor levels of all equations become one list of
 * labelled candidates, `differ` picks the ones that stand out, and `reason` gives the first cause
 * that applies. If the classical fit is itself a posterior mode, a single note on the whole fit
 * replaces the comparison.
 */
import type { ClassicalFitRecord } from '../../../common/routes/learningRouteTypes';
import { countOf } from '../../../common/text/countTexts';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import type { ClassicalFigures, FitDisagreement, FittedEquation, FittedTerm } from './fittedModel';
import { formatCoefficient } from './learningTexts';

interface Candidate {
  term: FittedTerm;
  label: string;
  /** A level that is drawn from a population. */
  pooled?: boolean;
}

/** Where the posterior and maximum likelihood differ by more than their spreads, and what it comes from. */
export function findFitDisagreements(
  equations: readonly Pick<FittedEquation, 'terms' | 'factors'>[],
  fit: ClassicalFitRecord,
  rows: number,
): FitDisagreement[] {
  if (fit.method.startsWith('posterior mode')) {
    // The first failure explains it best; without one, "posterior mode - the data separate the
    // outcome" leaves "the data separate the outcome".
    const why = fit.failures[0] ?? fit.method.replace(/^posterior mode\s*-?\s*/, '');
    const text = `No maximum-likelihood estimate: ${withoutFullStop(why)}. The classical column shows the posterior mode under the same prior.`;
    return [{ id: 'fit', text }];
  }
  const candidates = equations.flatMap(({ terms, factors }): Candidate[] => [
    ...terms.map((term) => ({ term, label: term.label })),
    ...factors.flatMap(({ name, random, levels }) =>
      levels
        .filter(({ reference }) => !reference)
        .map((term) => ({ term, label: `${name}: ${term.level}`, pooled: random })),
    ),
  ]);
  const terms = countOf(candidates.length, 'term');
  const size = rows ? `${countOf(rows, 'row')} for ${terms}` : terms;
  return candidates.flatMap(({ term, label, pooled }) => {
    const { id, mean, classical } = term;
    if (!isFiniteNumber(mean) || !classical || !differ(term, mean, classical)) return [];
    const [learned, estimated] = [mean, classical.estimate].map(formatCoefficient);
    const why = reason(term, mean, classical, pooled, size);
    return [
      {
        id,
        text: `${label}: the posterior (${learned}) and maximum likelihood (${estimated}) differ markedly - ${why}.`,
      },
    ];
  });
}

/** A text that is to be followed by something else. */
export function withoutFullStop(text: string): string {
  return text.replace(/[.\s]+$/, '');
}

function differ({ sd = 0, lo, hi }: FittedTerm, mean: number, classical: ClassicalFigures) {
  // The wider spread is the yardstick, a missing one counting as 0: with 0.1 on both sides, 0.5
  // against 1 differs and 0.9 against 1 does not.
  const spread = Math.max(sd, classical.se ?? 0);
  if (spread > 0 && Math.abs(mean - classical.estimate) > 2 * spread) return true;
  const hasBoth = [lo, hi, classical.lo, classical.hi].every(isFiniteNumber);
  return hasBoth && (hi! < classical.lo! || classical.hi! < lo!);
}

function reason(
  { sd = 0, median, samplingError = 0 }: FittedTerm,
  mean: number,
  { estimate }: ClassicalFigures,
  pooled: boolean | undefined,
  size: string,
) {
  // Pooling is tested first, as a pooled level often lies nearer to 0 too and would be put down to
  // the prior.
  if (pooled)
    return 'each level is pooled towards the population mean (its spread τ); the classical per-level figures are not';
  if (Math.abs(mean) < Math.abs(estimate)) return `the prior pulls it towards 0: ${size}`;
  if (isFiniteNumber(median) && sd > 0 && Math.abs(mean - median) > 0.25 * sd)
    return 'its posterior is skewed - the mean sits away from the mode, which maximum likelihood estimates';
  // The error must cover at least half the gap: 0.2 is enough for a gap of 0.4.
  if (samplingError > 0 && samplingError >= Math.abs(mean - estimate) / 2)
    return `the posterior mean carries sampling error of ± ${formatCoefficient(samplingError)}: more particles would settle it`;
  return 'by more than twice their spread';
}
