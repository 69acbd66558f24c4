import type {
  ElicitationFitRequest,
  FitSuggestion,
  FittedAnswer,
} from '../../common/routes/elicitationRouteTypes';
import { movedFactors } from './answers';
import { isDiscrete, type Parts } from './design';

/** What could bring the fit to the answers that it misses. */
export function suggestionsFor(
  { parents, answers, interactions = [] }: ElicitationFitRequest,
  judged: FittedAnswer[],
  parts?: Parts,
): FitSuggestion[] {
  const missed = new Set(judged.filter(({ outside }) => outside).map(({ id }) => id));
  const suggestions = new Map<string, FitSuggestion>();
  for (const { id, config } of answers) {
    if (!missed.has(id)) continue;
    const moved = movedFactors(config, parents).filter((factor) => !parts?.by.includes(factor.id));
    const stepped = moved.find(
      (factor) => factor.coding === 'equalSteps' && (factor.states?.length ?? 0) > 2,
    );
    if (stepped) {
      suggestions.set(`coding ${stepped.id}`, {
        kind: 'coding',
        parent: stepped.id,
        to: 'perState',
        message: `The steps of ${stepped.id} don’t seem to be equal: each of its states can have its own effect.`,
      });
    }
    const [first, second] = moved;
    const joined = interactions.some(
      ({ parents: pair }) => pair.includes(first?.id) && pair.includes(second?.id),
    );
    if (moved.length === 2 && !joined && isDiscrete(first) && isDiscrete(second)) {
      suggestions.set(`interaction ${first.id} ${second.id}`, {
        kind: 'interaction',
        parents: [first.id, second.id],
        message: `The effect of ${first.id} seems to depend on ${second.id}: ask about the two together.`,
      });
    }
  }
  return [...suggestions.values()];
}
