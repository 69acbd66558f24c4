import type { GlmSpec, LearningConstruct } from '../../../common/document/learningTypes';
import { gaussianModel } from '../../learning/regression/gaussianModel';
import { designOf } from '../../learning/regression/regressionDesign';
import type { Stop } from '../../work/stop';
import type { Parameter } from './parameter';

/** Less of a coefficient's law than this is not written out in full. */
const LEFT_OUT = 1e-8;

/**
 * For coefficients that lie far from 0: the logarithm of how much more probable the data are with one than without it.
 * Nothing for others, of which the law itself tells as much, and where there is no closed form.
 */
export function coefficientFactor({ kind, spec }: LearningConstruct, stop: Stop) {
  const evidenceOf = (without?: string) => {
    const design = designOf(spec as GlmSpec);
    const terms = design.terms.filter(({ id }) => id !== without);
    return gaussianModel(spec as GlmSpec, { ...design, terms }, stop).exact?.();
  };
  let all: ReturnType<typeof evidenceOf>;
  return ({ node, law, form, exact }: Parameter): number | undefined => {
    const isGaussian = kind === 'glm' && (spec as GlmSpec).family === 'gaussian';
    if (!isGaussian || !exact || Math.min(law.cdf(0), law.above(0)) > LEFT_OUT) return undefined;
    all ??= evidenceOf();
    // Further findings on the network make another law.
    if (!all || JSON.stringify(all.forms.get(node)) !== JSON.stringify(form)) return undefined;
    const rest = evidenceOf(node);
    return rest && all.logEvidence - rest.logEvidence;
  };
}
