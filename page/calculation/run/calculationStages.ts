import type { PlanStage } from '../../engine/planning/planStages';
import type { CalcStageProgress } from '../../model/store/storeRecords';

/** Milliseconds that a stage took, by `stageKey`. */
type StageDurations = Map<string, number>;

/** What is known of the running stage of a calculation. */
export interface StageProgress extends CalcStageProgress {
  stages: PlanStage[];
  lastMs: StageDurations;
  /** See `workSignature`. */
  work: string;
}

const durations = new Map<string, StageDurations>();

/** How long the model's stages took, as long as the page lives. */
export function stageDurationsFor(modelId = ''): StageDurations {
  let known = durations.get(modelId);
  if (!known) durations.set(modelId, (known = new Map()));
  return known;
}

/** Stages with the same key take about as long. */
export function stageKey(stage: PlanStage, work?: string): string {
  const sorted = (ids: readonly string[]) => [...ids].sort().join('+');
  const cases = stage.kind === 'cases' ? sorted(stage.caseIds) : (stage.caseIds ?? []).join('+');
  const networks =
    stage.kind === 'cases'
      ? sorted(stage.networkIds)
      : stage.kind === 'dbn'
        ? stage.id
        : sorted(stage.dbnIds);
  return `${stage.kind}:${networks}@${cases}${work ? `|${work}` : ''}`;
}

interface Work {
  /** Particles. */
  count: number;
  refine?: unknown;
  sharpen?: unknown;
  maxParticles?: number;
}

let climbs = 0;

/** How much work a stage is, beside its networks and cases. Nobody knows how far a run to precision must climb. */
export function workSignature({ count, refine, sharpen, maxParticles }: Work): string {
  return refine || sharpen ? `climb:${Date.now()}:${++climbs}` : `count:${maxParticles || count}`;
}

/** How much of all stages is done; `fraction` is that of the running one. */
export function sequenceFraction(index: number, total: number, fraction?: number | null): number {
  if (!(total > 0)) return 0;
  const done = Number.isFinite(fraction) ? Math.min(1, Math.max(0, fraction!)) : 0;
  return Math.min(1, (index - 1 + done) / total);
}

/** Seconds until the last stage ends; null when one of the remaining stages has never run before. */
export function remainingSeconds(
  { stages, index, lastMs, work }: Pick<StageProgress, 'stages' | 'index' | 'lastMs' | 'work'>,
  elapsedSeconds: number,
): number | null {
  let left = 0;
  for (const [i, stage] of stages.slice(index - 1).entries()) {
    const ms = lastMs.get(stageKey(stage, work));
    if (ms === undefined) return null;
    left += i ? ms : Math.max(0, ms - 1000 * elapsedSeconds);
  }
  return Math.round(left / 1000);
}
