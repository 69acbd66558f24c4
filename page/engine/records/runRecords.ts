/*
 * Records what each calculation took and under which user action it ran. An action id lives in
 * module state while its work is under way, and records made in that time pick it up. Figures from
 * several engine answers are folded into one set before the record is queued in the model store.
 */
import type { EngineName, Model } from '../../../common/document/documentTypes';
import type { RunRecord, RunResources } from '../../../common/document/resultTypes';
import { engineModeOf } from '../../model/store/engineModes';
import { useModelStore } from '../../model/store/modelStore';
import type { EngineRun } from '../client/runResources';

/** Older runs drop out of the history. */
const KEPT_RUNS = 50;

/**
 * Shared by the whole module: until the first action settles, any further `withRunAction` call
 * joins it.
 */
let currentAction: string | null = null;
/**
 * Keeps ids apart that start within the same millisecond.
 */
let actionCount = 0;

/** Runs everything that belongs to one action of the user under one id; an action inside another belongs to it. */
export async function withRunAction<T>(kind: string, run: (action: string) => T | Promise<T>): Promise<T> {
  if (currentAction) return run(currentAction);
  currentAction = `${kind}:${Date.now()}-${++actionCount}`;
  try {
    // Without `await` here, `finally` would clear the id as soon as the promise was returned,
    // before the work had ended.
    return await run(currentAction);
  } finally {
    currentAction = null;
  }
}

/** The member of a record that names the action under way. */
export function runActionField(): Pick<RunRecord, 'action'> {
  return currentAction ? { action: currentAction } : {};
}

export function appendRunRecord(model: Model, record: RunRecord): Model {
  return { ...model, runHistory: [...(model.runHistory ?? []), record].slice(-KEPT_RUNS) };
}

/**
 * Unknown engines are ignored; when none is known the answer is 'dd'.
 */
export function engineThatRan(
  engines: readonly (EngineName | null | undefined)[],
): NonNullable<RunRecord['engine']> {
  const used = new Set(engines.filter(Boolean));
  if (used.size > 1) return 'mixed';
  return used.has('particle') ? 'particle' : 'dd';
}

type FoldedResources = Pick<
  RunRecord,
  'calls' | 'engineMs' | 'cpuMs' | 'peakHeapBytes' | 'threads' | 'machine'
>;

/** What several answers of the engine took together. */
export function foldRunResources(parts: readonly RunResources[]): FoldedResources {
  // No answers give no fields at all, not `calls: 0`.
  if (!parts.length) return {};
  const machine = parts.findLast((part) => part.machine)?.machine;
  return knownFields({
    calls: parts.length,
    engineMs: sumOf(parts.map(({ wallMs }) => wallMs)),
    cpuMs: sumOf(parts.map(({ cpuMs }) => cpuMs)),
    peakHeapBytes: largestOf(parts.map(({ peakHeapBytes }) => peakHeapBytes)),
    threads: largestOf(parts.map(({ threads }) => threads)),
    machine,
  });
}

/** Only when all are known. */
export function sumOf(values: readonly (number | undefined)[]): number | undefined {
  // Once a value is unknown the sum stays undefined to the end. An empty list gives 0.
  return values.reduce<number | undefined>(
    (sum, value) => (sum === undefined || !Number.isFinite(value) ? undefined : sum + value!),
    0,
  );
}

export function largestOf(values: readonly (number | undefined)[]): number | undefined {
  // Unlike `sumOf`, this skips unknown values. The check for an empty list matters because
  // `Math.max()` of nothing is -Infinity.
  const known = values.filter((value) => Number.isFinite(value)) as number[];
  return known.length ? Math.max(...known) : undefined;
}

/**
 * Drops only undefined; null, 0 and empty text stay.
 */
export function knownFields<T extends object>(fields: T): T {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as T;
}

/** Writes a calculation that no command recorded into the run history. */
export function recordCalcRun({ ms, parts, dataSets, networks, source, particles }: EngineRun): void {
  const engine = engineThatRan(dataSets.map((each) => each.engine));
  const { queueRun, model, particle } = useModelStore.getState();
  queueRun({
    at: new Date().toISOString(),
    source,
    engine,
    ...(networks === null ? { scope: 'all' } : { scope: 'some', networks }),
    cases: dataSets.length,
    ms: Math.round(ms),
    ...(particles && { particles }),
    ...foldRunResources(parts),
    ...runActionField(),
  });
  // A mixed run counts as a particle run only if the store's `particle` is set.
  const onParticles = engine === 'particle' || (engine === 'mixed' && particle);
  const mode = engineModeOf(model, onParticles);
  // Replaces the time of this mode and keeps those of the others.
  useModelStore.setState(({ engineCalcMs }) => ({
    lastCalcMs: ms,
    engineCalcMs: { ...engineCalcMs, [mode]: ms },
  }));
}
