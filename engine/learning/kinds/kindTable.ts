import type { LearningSpec } from '../../../common/document/learningTypes';
import { learningKindLabel } from '../../../common/learning/learningKinds';
import { Refusal } from '../../work/refusal';
import type { KindRules } from './kindRules';

/** One row for each kind that can be learned, loaded when first needed. */
const KINDS: Record<string, () => Promise<KindRules<never>>> = {
  betaBinomial: async () => (await import('./betaBinomial')).betaBinomial,
  normal: async () => (await import('./normal')).normal,
  eventRate: async () => (await import('./eventRate')).eventRate,
  lifetime: async () => (await import('./lifetime')).lifetime,
  distributionFit: async () => (await import('./distributionFit')).distributionFit,
  reliabilityGrowth: async () => (await import('./reliabilityGrowth')).reliabilityGrowth,
  multinomial: async () => (await import('./multinomial')).multinomial,
  dirichletMultinomial: async () => (await import('./multinomial')).multinomial,
  multivariateNormal: async () => (await import('./multivariateNormal')).multivariateNormal,
  timeSeries: async () => (await import('./timeSeries')).timeSeries,
  factorModel: async () => (await import('./factorModel')).factorModel,
  multiResponse: async () => (await import('./multiResponse')).multiResponse,
  glm: async () => (await import('./glm')).glm,
};

export async function kindRules(kind: unknown): Promise<KindRules> {
  const name = String(kind ?? '');
  if (Object.hasOwn(KINDS, name)) return (await KINDS[name]()) as unknown as KindRules;
  const label = learningKindLabel(name);
  if (label === name) throw new Refusal(`This engine does not know the kind “${name}”.`);
  throw new Refusal(`This engine cannot learn “${label}” yet.`);
}

export function isLearnable(kind: string): boolean {
  return Object.hasOwn(KINDS, kind);
}

/** A specification as it came, which may be anything. */
export function specOf(spec: unknown): LearningSpec {
  return typeof spec === 'object' && spec && !Array.isArray(spec) ? (spec as LearningSpec) : {};
}
