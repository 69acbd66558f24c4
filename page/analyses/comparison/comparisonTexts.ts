import { entryOf } from '../../../common/document/entryOf';
import {
  formatExpOfLog,
  formatProbabilityAsPercent,
  formatTwoSignificant,
} from '../../engine/figures/figureTexts';
import { isFiniteNumber, NO_FIGURE, threeSignificant } from '../../kit/text/displayNumbers';
import type { ComparisonFact } from './comparisonFacts';

/** Rows of a list of observations that are shown until the user asks for all. */
export const COMPARISON_LIST_LIMIT = 8;

/**
 * The probability that a network gives observations, from its natural logarithm. A number has a density, which is no
 * share; and a ratio of two sampled probabilities can come out above 1.
 */
export function plausibilityText(log: number | null | undefined, isDensity = false): string {
  if (!isFiniteNumber(log)) return NO_FIGURE;
  if (isDensity) return formatExpOfLog(log);
  const probability = Math.exp(log);
  return probability > 1
    ? `${threeSignificant(100 * probability)}%`
    : formatProbabilityAsPercent(probability);
}

/** " ± 1.3%": the error of such a probability in its own unit, from the error of its logarithm. */
export function plausibilityErrorText(
  log: number | null | undefined,
  se: number | null | undefined,
  isDensity = false,
): string {
  if (!isFiniteNumber(log) || !se) return '';
  const error = Math.exp(log) * se;
  if (isDensity) return isOnlyPower(log) ? '' : ` ± ${formatTwoSignificant(error)}`;
  // As the probability itself is shown.
  return ` ± ${Math.exp(log) < 0.001 ? formatTwoSignificant(error) : `${formatTwoSignificant(100 * error)}%`}`;
}

function isOnlyPower(log: number) {
  return Math.abs(log) >= Math.log(1e6);
}

/** The relative error of one network's probability, from the errors of what each explains. */
export function posteriorError<Row extends { posterior: number }>(
  all: readonly Row[],
  own: Row,
  seOf: (row: Row) => number | null | undefined,
): number {
  return Math.hypot(
    ...all.map((each) => (each === own ? 1 - own.posterior : each.posterior) * (seOf(each) ?? 0)),
  );
}

/** How many times better one network explains something, from the natural logarithm. */
export function bayesFactorText(log: number | null | undefined): string {
  return isFiniteNumber(log) && Math.abs(log) <= 1e-9 ? '1' : formatExpOfLog(log);
}

/** What an observation counts in a network that ignores it, while the user sets nothing. */
export function usualIgnoredProbability({ states = 2 }: ComparisonFact): number {
  return 1 / Math.max(2, states);
}

export function ignoredProbability(fact: ComparisonFact, networkId: string): number {
  const own = entryOf(fact.ignored, networkId);
  return typeof own === 'number' ? own : usualIgnoredProbability(fact);
}

/** The network ignores the observation, which counts at a probability that the user has set. */
export function ignoresAtUserProbability(fact: ComparisonFact, networkId: string): boolean {
  return (
    fact.kind !== 'value' &&
    !entryOf(fact.in, networkId) &&
    Math.abs(ignoredProbability(fact, networkId) - usualIgnoredProbability(fact)) > 1e-12
  );
}

/** "“Wet road” in Meter reads too high, 0.1": what the user has set, in words. */
export function userProbabilities(
  facts: readonly ComparisonFact[],
  networks: readonly { id: string; label: string }[],
): string[] {
  return facts.flatMap((fact) =>
    networks.flatMap(({ id, label }) =>
      ignoresAtUserProbability(fact, id)
        ? [`“${fact.label}” in ${label}, **${ignoredProbability(fact, id)}**`]
        : [],
    ),
  );
}
