import type { LearningSpec } from '../../../common/document/learningTypes';

/** A spec without the columns that were left out of the model. */
export function specForEngine<T>(spec: T): T {
  if (typeof spec !== 'object' || !spec || !('leftOut' in spec || 'leftOutFactors' in spec)) return spec;
  const { leftOut: _, leftOutFactors: __, ...sent } = spec as T & LearningSpec;
  return sent as T;
}
