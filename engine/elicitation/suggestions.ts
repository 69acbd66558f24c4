/*
 * Turns answers that a fit misses into proposals for changing the model. The judged answers say
 * which ones lie outside, and the factors moved away from their reference in those cases decide
 * between a coding and an interaction. Proposals that share a factor are then merged into a
 * partition of the table. Proposals for another link are made separately, from the scores of the
 * alternatives.
 */
import type {
  ElicitationFitRequest,
  FitAlternative,
  FitFactor,
  FitSuggestion,
  FittedAnswer,
} from '../../common/routes/elicitationRouteTypes';
import { isDiscrete, type Parts } from './design';
import { movedFactors, nameOf } from './expertAnswers';

/** What could bring the fit to the answers that it misses. */
export function suggestionsFor(
  { parents, answers, interactions = [] }: ElicitationFitRequest,
  judged: FittedAnswer[],
  parts?: Parts,
): FitSuggestion[] {
  const missed = new Set(judged.filter(({ outside }) => outside).map(({ id }) => id));
  // Keyed by what is proposed, so several missed answers about the same factors lead to one
  // suggestion.
  const suggestions = new Map<string, FitSuggestion>();
  for (const { id, config } of answers) {
    if (!missed.has(id)) continue;
    // Factors that already divide the table are left out: their states have parts of their own.
    const moved = movedFactors(config, parents).filter((factor) => !parts?.by.includes(factor.id));
    // With two states there is a single step, which cannot be unequal to another.
    const stepped = moved.find(
      (factor) => factor.coding === 'equalSteps' && (factor.states?.length ?? 0) > 2,
    );
    if (stepped) {
      suggestions.set(`coding ${stepped.id}`, {
        kind: 'coding',
        parent: stepped.id,
        to: 'perState',
        message: `The steps of ${nameOf(stepped)} don’t seem to be equal: each of its states can have its own effect.`,
      });
    }
    const [first, second] = moved;
    // `moved` can be empty or hold one factor here, hence the optional access; the length check
    // below keeps such cases out.
    const joined = interactions.some(
      ({ parents: pair }) => pair.includes(first?.id) && pair.includes(second?.id),
    );
    if (moved.length === 2 && !joined) {
      suggestions.set(`interaction ${first.id} ${second.id}`, {
        kind: 'interaction',
        parents: [first.id, second.id],
        message: `The effect of ${nameOf(first)} seems to depend on ${nameOf(second)}: ask about the two together.`,
      });
    }
  }
  return withPartition([...suggestions.values()], parents);
}

/** A factor that changes the effects of several others is better a division of the table. */
function withPartition(suggestions: FitSuggestion[], factors: FitFactor[]): FitSuggestion[] {
  // Only interactions carry `parents`. Pairs a, b and a, c give a twice, so a discrete a replaces
  // both with one partition, while coding suggestions stay.
  const pairs = suggestions.flatMap(({ parents = [] }) => parents);
  const factor = factors.find((each) => isDiscrete(each) && pairs.filter((id) => id === each.id).length > 1);
  if (!factor) return suggestions;
  const common = factor.id;
  return [
    {
      kind: 'partition',
      parent: common,
      message: `The effects of several factors seem to depend on ${nameOf(factor)}: each of its states can have its own part of the table.`,
    },
    ...suggestions.filter(({ parents = [] }) => !parents.includes(common)),
  ];
}

/** Proposes another way of combining the factors whose score is better by so much. */
export function linkSuggestion(alternatives: FitAlternative[], better: number): FitSuggestion[] {
  const chosen = alternatives.find((each) => each.chosen);
  // Lower scores are better and the margin is strict: with 10 chosen and a margin of 2, 7.9
  // qualifies and 8 does not. Without a chosen alternative nothing is proposed.
  const best = alternatives.find(({ score }) => chosen && score < chosen.score - better);
  if (!best) return [];
  return [{ kind: 'link', to: best.value, message: `The answers fit better with “${best.label}”.` }];
}
