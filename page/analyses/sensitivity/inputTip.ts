/*
 * Words the origin of an input's figures: one line for an estimate or an independent input, else
 * the closed form and its coefficients. A source that `LAWS` doesn't list, or none, reads as a
 * linear-Gaussian island.
 */
import type { ReportedInput } from '../../../common/routes/sensitivityReportTypes';

/** Where the figures of an input come from, one line each. */
export function originLines({
  exact,
  exactSource,
  regressionCoefficient,
  correlation,
}: ReportedInput): string[] {
  if (!exact) return ['Estimated from the particle draws'];
  if (exactSource === 'independent')
    return [
      'Exact — independent of the target (a separate part of the network, or no common ancestor with nothing observed): no dependence',
    ];
  const law = exactSource ? LAWS[exactSource] : undefined;
  return [
    `Exact — closed form (${law ?? 'linear-Gaussian island'})`,
    ...figure('regression coefficient β', regressionCoefficient),
    ...figure('correlation ρ', correlation),
  ];
}

const LAWS: Record<string, string> = {
  discreteJoint: 'exact joint probability table',
  eachState: 'calculated for each state of the input by itself',
};

/**
 * An absent figure gives an empty list, so spreading it adds no line; 0 still shows, as 0.000.
 */
function figure(name: string, value: number | undefined) {
  return typeof value === 'number' ? [`${name} = ${value.toPrecision(4)}`] : [];
}
