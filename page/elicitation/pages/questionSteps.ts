import type { ElicitationRecord } from '../../../common/document/tableTypes';
import type { ElicitationCase } from '../../../common/routes/elicitationRouteTypes';
import type { StateCounts } from '../answers/pastedAnswer';
import { unbalancedSum } from './questionNavigation';

/** Where the expert is on the page of a node's questions. */
export interface QuestionSteps {
  view: 'warmup' | 'question' | 'review';
  /** Questions that were left, the last at the end: "Previous" leads back through them. */
  visited: string[];
  /** Numbers being typed that are no answer yet. */
  typed?: { key: string; shares: StateCounts };
  /** Where the expert wants to go while the numbers typed do not add up. */
  held?: Move;
}

interface QuestionMove {
  to: 'question';
  key: string;
  /** The case, where it may not be in the plan yet. */
  config?: ElicitationCase;
  /** Going back, the questions left before this one. */
  visited?: string[];
}

export type Move = QuestionMove | { to: 'warmup' | 'review' };

export type StepEvent =
  | { type: 'typed'; shares: StateCounts | undefined }
  /** Waits for an answer that does not add up. */
  | { type: 'go'; move: Move }
  /** Drops what was typed, and goes on. */
  | { type: 'settle' }
  | { type: 'stay' };

export function firstStep({ parents, warmedUp, answers }: ElicitationRecord): QuestionSteps {
  const warmsUp = parents.length > 0 && !warmedUp && !answers.length;
  return { view: warmsUp ? 'warmup' : 'question', visited: [] };
}

/** What is typed for the question, and its sum when that is not 1. */
export function typedShares({ typed }: QuestionSteps, current: string) {
  const shares = typed?.key === current ? typed.shares : undefined;
  return { shares, sum: unbalancedSum(shares) };
}

/** The steps after the event, and the question to turn to, if any. */
export function nextStep(
  steps: QuestionSteps,
  event: StepEvent,
  current: string,
): [steps: QuestionSteps, question?: QuestionMove] {
  switch (event.type) {
    case 'typed':
      return [{ ...steps, typed: event.shares && { key: current, shares: event.shares } }];
    case 'stay':
      return [{ ...steps, held: undefined }];
    case 'settle': {
      const settled = { ...steps, typed: undefined, held: undefined };
      return steps.held ? moved(settled, steps.held, current) : [settled];
    }
    case 'go':
      if (typedShares(steps, current).sum !== undefined) return [{ ...steps, held: event.move }];
      return moved(steps, event.move, current);
  }
}

function moved(steps: QuestionSteps, move: Move, current: string): [QuestionSteps, QuestionMove?] {
  const next = { ...steps, view: move.to, held: undefined };
  if (move.to !== 'question') return [next];
  const visited = move.key === current ? steps.visited : [...steps.visited, current];
  return [{ ...next, visited: move.visited ?? visited }, move];
}
