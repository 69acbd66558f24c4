/*
 * Turns the result of a link's source into what the link hands on. Links that pass no statistic
 * let the result through untouched. For the others one number is read from the source's states or
 * its distribution, and wrapped as a point result that is marked exact or carries a sampling
 * error. The number and its error are chosen by the same link type in two separate switches, so a
 * new type needs a case in both.
 */
import { isStatisticLink } from '../../../common/document/crossNetworkPlan';
import type { NetworkLink, Node } from '../../../common/document/documentTypes';
import { isNumericNodeType } from '../../../common/document/nodeTypeClasses';
import type { NodeResult } from '../../../common/document/resultTypes';
import { storedDistribution } from '../../../common/results/distribution';
import { exactDistribution } from '../../../common/results/exactForm';
import { toldShareErrors } from '../../../common/results/toldShareErrors';
import { matchStateName } from '../document/stateNames';
import { isKnown, pointResult } from './numberResults';
import { resultOfNumber } from './numbersRead';

/**
 * What the link passes of its source's result: all of it, or one number in the place of a distribution, and no values
 * where the source has no such number.
 */
export function passedResult(
  link: NetworkLink,
  source: Node | undefined,
  result: NodeResult | null | undefined,
): NodeResult | null | undefined {
  if (!result || !source || !isStatisticLink(link)) return result;
  const value = passedNumber(link, source, result);
  // Without a known number the source still gets a result, but an empty one, so a missing state or
  // distribution never passes as 0.
  if (!isKnown(value)) return { node: source.id, resultValues: [] };
  const told = result.summaryStatistics?.exact
    ? { exact: true }
    : { particleSamplingError: passedError(link, source, result) };
  return pointResult(source.id, value, { mean: value, ...told });
}

/** How far off that number may be. */
function passedError(
  { type, percentile, passState = '' }: NetworkLink,
  source: Node,
  result: NodeResult,
): number {
  const { particleSamplingError = 0, percentileSamplingErrors = {} } = result.summaryStatistics ?? {};
  const errorAt = (percent: number) => {
    const away = (key: string) => Math.abs(Number(key) - percent);
    // The nearest percentile with a known error stands in: with 5, 25 and 50 known, 30 reads the
    // error of 25. With none known, the general sampling error is used.
    const [nearest] = Object.keys(percentileSamplingErrors).sort((a, b) => away(a) - away(b));
    return percentileSamplingErrors[nearest] ?? particleSamplingError;
  };
  switch (type) {
    case 'State':
      return toldShareErrors(result)[placeOfState(source, passState, result)] ?? 0;
    case 'Median':
    case 'Mode':
      return errorAt(50);
    case 'Variance':
      return varianceError(result);
    case 'StandardDeviation':
      // A small change in the variance moves its root by that change over twice the root: an error
      // of 0.4 at a deviation of 2 gives 0.1. A missing or zero deviation counts as 1, which
      // avoids dividing by zero.
      return varianceError(result) / (2 * (result.summaryStatistics?.standardDeviation || 1));
    case 'LowerPercentile':
      return errorAt(percentile ?? 25);
    case 'UpperPercentile':
      return errorAt(percentile ?? 75);
    default:
      return particleSamplingError;
  }
}

/** A variance moves with the percentiles, those of each side together, and more with the outer ones. */
function varianceError({ summaryStatistics = {} }: NodeResult): number {
  const { mean, percentiles = {}, percentileSamplingErrors = {} } = summaryStatistics;
  const known = Object.entries(percentileSamplingErrors)
    .map(([percent, error]) => ({ at: Number(percent), error, away: Math.abs(percentiles[percent] - mean!) }))
    .filter(({ away }) => Number.isFinite(away))
    .sort((a, b) => a.at - b.at);
  const sides = [0, 0];
  for (const [i, { at, error, away }] of known.entries()) {
    // Each percentile stands for half the span between its neighbours, which is why the list must
    // be sorted: with 5, 50 and 95 the shares are 0.25, 0.45 and 0.25.
    const share = ((known[i + 1]?.at ?? 100) - (known[i - 1]?.at ?? 0)) / 200;
    sides[Number(at > 50)] += 2 * share * away * error;
  }
  // Errors add up within a side, but the two sides combine as independent ones: 3 and 4 give 5.
  return Math.hypot(...sides);
}

function passedNumber(
  { type, percentile, passState = '' }: NetworkLink,
  source: Node,
  result: NodeResult,
): number | undefined {
  if (type === 'State') return result.resultValues[placeOfState(source, passState, result)]?.value;
  const { type: kind } = source.configuration;
  const number = isNumericNodeType(kind) ? resultOfNumber(source, result) : result;
  const form = number.summaryStatistics?.exactForm;
  const law = form ? exactDistribution(form) : storedDistribution(number, { type: kind });
  switch (type) {
    case 'Median':
      return law?.quantile(0.5);
    case 'Mode':
      return law?.mode;
    case 'Variance':
      return law?.variance;
    case 'StandardDeviation':
      return law && Math.sqrt(law.variance);
    case 'LowerPercentile':
      // The default of 25, like the 75 below, must equal the one in passedError, or the error
      // would belong to another percentile.
      return law?.quantile((percentile ?? 25) / 100);
    case 'UpperPercentile':
      return law?.quantile((percentile ?? 75) / 100);
    default:
      return law?.mean;
  }
}

function placeOfState(source: Node, name: string, { resultValues }: NodeResult) {
  const state = matchStateName(source, name) ?? name;
  // An unknown state gives -1, which reads as undefined in the callers' lookups.
  return resultValues.findIndex(({ label }) => label === state);
}
