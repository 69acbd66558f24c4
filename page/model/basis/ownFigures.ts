import type { Model } from '../../../common/document/documentTypes';
import { withAnalysesAsBefore } from '../store/analysisStaleness';
import { type AnswerMemory, withOwnAnswers } from './currentAnswers';
import { type ComparisonOptions, type ResultMemory, withOwnResults } from './currentResults';

/** Figures that the model does not show, and shows again as soon as they are its own. */
export interface RememberedFigures {
  results: ResultMemory;
  answers: AnswerMemory;
}

export const NOTHING_REMEMBERED: RememberedFigures = { results: {}, answers: {} };

/**
 * The model with the figures that it would calculate, as far as they are known; no others stay. `before` is what it
 * takes the place of.
 */
export function withOwnFigures(
  edited: Model,
  before: { model?: Model; remembered: RememberedFigures },
  options: ComparisonOptions = {},
): { model: Model; remembered: RememberedFigures; changed: ReadonlySet<string> } {
  const { results, answers } = before.remembered;
  const answered = withOwnAnswers(edited, { model: before.model, answers }, options.sameFigures);
  const compared = withOwnResults(answered.model, { model: before.model, memory: results }, options);
  const isRenamed = options.sameFigures && before.model;
  const isSame = compared.memory === results && answered.answers === answers;
  return {
    model: isRenamed ? withAnalysesAsBefore(compared.model, before.model!) : compared.model,
    remembered: isSame ? before.remembered : { results: compared.memory, answers: answered.answers },
    changed: compared.changed,
  };
}
