import type { GlmSpec, LearningSpec } from '../document/learningTypes';
import { regressionRows } from './regressionRows';

/**
 * Effects tell how a level differs from one of them, and a class from one class. Where nobody chose which, or the chosen one
 * has gone, it is the first in the data: it stays that one when other rows come first, so that no effect means something
 * else.
 */
export function withReferencesOf<Spec extends LearningSpec>(before: LearningSpec, spec: Spec): Spec {
  const [was, is] = [before, spec] as Partial<GlmSpec>[];
  const { factors = [], family, categories } = is;
  const isFixed = ({ effect, interaction }: (typeof factors)[number]) => effect === 'fixed' && !interaction;
  const hasClasses = /^categorical$/i.test(family ?? '') && !categories;
  if (!hasClasses && !factors.some(isFixed)) return spec;
  const [old, now] = [regressionRows(was), regressionRows(is)];
  const isOpen = (factor: (typeof factors)[number]) =>
    isFixed(factor) && !now.levels.get(factor.name)?.includes(factor.reference ?? '');
  /** Of the labels now, the one that was the first. */
  const firstOf = (labels: readonly string[] = [], [first]: readonly string[] = []) =>
    first !== undefined && first !== labels[0] && labels.includes(first) ? first : undefined;
  const firstClass = hasClasses ? firstOf(now.categories, old.categories) : undefined;
  const references = factors.map((factor) =>
    isOpen(factor) ? firstOf(now.levels.get(factor.name), old.levels.get(factor.name)) : undefined,
  );
  if (firstClass === undefined && references.every((reference) => reference === undefined)) return spec;
  return {
    ...spec,
    ...(is.factors && {
      factors: factors.map((factor, i) =>
        references[i] === undefined ? factor : { ...factor, reference: references[i] },
      ),
    }),
    ...(firstClass !== undefined && { categories: [...new Set([firstClass, ...now.categories])] }),
  };
}
