/*
 * Tells which statements about labels no longer hold once a construct's data have changed.
 * Multinomial constructs can lose prior counts and glm constructs the level that others were
 * compared with; other kinds give nothing. Each finding carries its label and column, so that
 * goneWords can drop those that correctedTexts lists.
 */
import type {
  GlmSpec,
  LearningConstruct,
  LearningSpec,
  MultinomialSpec,
} from '../../../common/document/learningTypes';
import { correctedTexts, levelsAt } from '../../../common/learning/correctedTexts';
import { mainFactors, regressionRows } from '../../../common/learning/regressionRows';

/** What somebody said of labels that are no longer in a construct's data, or what others were compared with. */
export function goneWords({ kind, spec }: LearningConstruct, now: LearningSpec): string[] {
  const words =
    kind === 'multinomial'
      ? priorCounts(spec as MultinomialSpec, now as MultinomialSpec)
      : kind === 'glm'
        ? references(spec as GlmSpec, now as GlmSpec)
        : [];
  if (!words.length) return [];
  const corrected = correctedTexts(spec, now);
  const isCorrected = ({ label, column }: GoneWord) =>
    corrected?.some(([text, , of]) => text === label && of === column);
  return words.flatMap((word) => (isCorrected(word) ? [] : word.text));
}

interface GoneWord {
  label: string;
  /** As corrected texts name it. */
  column: string;
  text: string;
}

function priorCounts({ categories, alpha }: MultinomialSpec, now: MultinomialSpec): GoneWord[] {
  return categories.flatMap((label, i) => {
    const count = alpha?.[i] ?? 1;
    // A missing alpha counts as 1, so a count of 1 says nothing worth reporting. With categories a
    // and b, alpha 1 and 3, and only a left, the one finding is the count 3 of b.
    return count === 1 || now.categories?.includes(label)
      ? []
      : { label, column: 'categories', text: `the prior count ${count} of “${label}”` };
  });
}

function references(spec: GlmSpec, now: GlmSpec): GoneWord[] {
  const factors = mainFactors(now);
  if (!factors.some(({ effect }) => effect === 'fixed')) return [];
  const [before, after] = [regressionRows(spec).levels, regressionRows(now).levels];
  // The effect is tested inside the loop because i has to count all main factors; filtering first
  // would shift the number given to levelsAt.
  return factors.flatMap(({ name, effect }, i) => {
    const [label] = before.get(name) ?? [];
    const [first] = after.get(name) ?? [];
    // A first level that merely moved to a later place is still there, and so is one of a factor
    // without levels before or now.
    const isThere = label === undefined || first === undefined || after.get(name)!.includes(label);
    return effect !== 'fixed' || isThere
      ? []
      : {
          label,
          column: levelsAt(i),
          text: `“${label}”, so effects of ${name} tell the difference from “${first}” now`,
        };
  });
}
