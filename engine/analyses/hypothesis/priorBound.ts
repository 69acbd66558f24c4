import type { LearningConstruct } from '../../../common/document/learningTypes';
import { piledShares } from '../../../common/results/piledShares';
import type { PriorBound } from '../../../common/routes/hypothesisRouteTypes';
import { withMinusSign } from '../../../common/text/minusSign';
import type { Parameter } from './parameter';

/** Of kinds whose parameters may lie below 0: those that may not. */
const ABOVE_ZERO: Partial<Record<LearningConstruct['kind'], RegExp>> = {
  glm: /^$/,
  multiResponse: /^sigma/,
  normal: /^sigma/,
  distributionFit: /^(?!mu|xi)/,
};
const CHANCES = /^(?:betaBinomial|multinomial) |^distributionFit (?:p|weight)(?:_|$)/;

/** Where a parameter ends whatever its prior: no prior can be wider there. */
function naturalEnds({ kind }: LearningConstruct, node: string): number[] {
  if (CHANCES.test(`${kind} ${node}`)) return [0, 1];
  return ABOVE_ZERO[kind]?.test(node) === false ? [] : [0];
}

/** The end of its prior that a parameter is pressed against: the data would have it beyond. */
export function priorBound(
  { node, law, prior, exact, effective }: Parameter,
  construct: LearningConstruct,
): PriorBound | undefined {
  const { lower, upper } = prior?.form ? prior.law : { lower: Number.NaN, upper: Number.NaN };
  if (!(Number.isFinite(lower) && Number.isFinite(upper) && lower < upper)) return undefined;
  const { width, lo, hi } = piledShares(law.cdf, [lower, upper], {
    // Draws cannot tell short stretches apart, and those of a flat law are never even.
    part: exact ? 0.01 : 0.05,
    isMore: (edge, beside) => edge - beside > 1e-9 + 3 * Math.sqrt((edge + beside) / effective),
  });
  const natural = naturalEnds(construct, node);
  const [found] = [
    { bound: lower, share: lo },
    { bound: upper, share: hi },
  ]
    .filter(({ bound, share }) => share !== undefined && !natural.includes(bound))
    .sort((a, b) => b.share! - a.share!);
  if (!found) return undefined;
  const { bound, share } = found;
  const text = (value: number, digits: number) => withMinusSign(String(Number(value.toPrecision(digits))));
  return {
    bound,
    text: `${text(100 * share!, 2)}% of the probability is within ${text(width, 3)} of ${text(bound, 3)}, where the prior ends.`,
  };
}
