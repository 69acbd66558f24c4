/*
 * Chooses one sentence from the state of the fit, testing the cases in turn so that the first
 * match wins; whether the table is already written matters only once the fit is exact or fitted.
 */
import { counted } from '../../../common/text/countTexts';
import type { AnswersFit } from '../fit/elicitationClient';
import { SHARED_EFFECTS_NEED_UPDATE } from '../fit/partitionedFit';

/** One sentence for the expert on how far the answers have come; nothing before the first fit. */
export function fitStatusText(
  name: string,
  fit: AnswersFit | undefined,
  written: boolean,
  reviewing = false,
): string | undefined {
  if (!fit) return undefined;
  const { status, messages, missing, answers } = fit;
  // Tested before the status, so this message replaces whatever the status would have said.
  if (messages.includes(SHARED_EFFECTS_NEED_UPDATE)) return SHARED_EFFECTS_NEED_UPDATE;
  if (status === 'exact' || status === 'fitted') {
    if (written) return `This is ${name}’s table.`;
    const unmatched = answers.filter(({ outside }) => outside).length;
    return unmatched
      ? `Every effect is pinned down, but ${counted(unmatched, 'answer')} can’t be matched together with the others${
          reviewing ? '' : '; the review shows which'
        }.`
      : `Every effect is pinned down: use it as ${name}’s table when the expert is happy.`;
  }
  if (status === 'infeasible') return 'Some answers cannot all hold; the facilitator view shows which.';
  // Reached for the statuses not handled above; the count is the number of entries in missing.
  const count = missing?.length ?? 0;
  return `${counted(count, 'more answer')} needed before the table can be written.`;
}
