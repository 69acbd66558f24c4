import { networksOfStage, type PlanStage } from './planning/planStages';

/** "discarded": calculated, but the model had changed meanwhile. */
export type StageOutcome = 'ok' | 'failed' | 'cancelled' | 'discarded';

const STOP_REASONS: Record<Exclude<StageOutcome, 'ok'>, string> = {
  failed: 'its calculation failed',
  cancelled: 'its calculation was cancelled',
  discarded: 'the model changed meanwhile',
};

/** How the engine's words end when it calculates the networks only one after another. */
export const NOT_PORTED_YET = /in one calculation by this engine yet\./;

export interface StageRunResult {
  /** How many stages ended well. */
  completed: number;
  /** The stage at which the run ended early. */
  stopped: { stage: PlanStage; outcome: Exclude<StageOutcome, 'ok'> } | null;
  /** The networks that were not reached. */
  waiting: string[];
}

/** Runs the stages one after another, up to the first that does not end well. */
export async function runStages(
  stages: readonly PlanStage[],
  run: (stage: PlanStage) => Promise<StageOutcome>,
): Promise<StageRunResult> {
  for (const [completed, stage] of stages.entries()) {
    const outcome = await run(stage);
    if (outcome === 'ok') continue;
    const later = new Set(stages.slice(completed + 1).flatMap(networksOfStage));
    // Ordinary networks can come again in a later stage, for other cases.
    if (stage.kind !== 'cases') for (const id of networksOfStage(stage)) later.delete(id);
    return { completed, stopped: { stage, outcome }, waiting: [...later] };
  }
  return { completed: stages.length, stopped: null, waiting: [] };
}

/** Tells the user what was left out and why; null when nothing was. */
export function waitingText(
  { stopped, waiting }: StageRunResult,
  nameOf: (networkId: string) => string,
): string | null {
  if (!stopped || !waiting.length) return null;
  const names = (ids: string[]) => ids.map(nameOf).join(', ');
  const verb = waiting.length === 1 ? 'is' : 'are';
  return `${names(waiting)} ${verb} waiting on ${names(networksOfStage(stopped.stage))}: ${STOP_REASONS[stopped.outcome]}. Nothing was calculated from its old answer.`;
}
