import type { Model } from '../../../common/document/documentTypes';
import type { RunResources } from '../../../common/document/resultTypes';
import type { CaseCalcResult } from '../../../common/routes/calculationTypes';

/** One calculation as the observer learns of it. */
export interface EngineRun {
  ms: number;
  /** What its answers said of the engine's work. */
  parts: RunResources[];
  dataSets: Pick<CaseCalcResult, 'id' | 'engine'>[];
  /** How many networks were asked for; null for all. */
  networks: number | null;
  source: string;
  modelId?: string;
  particles?: number;
}

interface RunRecordOptions {
  /** What asked for the calculation, for the run history. */
  source?: string;
  networkIds?: string[];
}

let collected: RunResources[] | null = null;
let recorder: ((run: EngineRun) => void) | undefined;

/** Collects what the engine's answers say of their work until `takeRunResources`. */
export function beginRunResources(): void {
  collected = [];
}

export function addRunResources(run: RunResources | null | undefined): void {
  if (run) collected?.push(run);
}

export function takeRunResources(): RunResources[] {
  const taken = collected ?? [];
  collected = null;
  return taken;
}

/** Who learns of every calculation that has no record of its caller's own. */
export function setEngineRunRecorder(callback: ((run: EngineRun) => void) | undefined): void {
  recorder = callback;
}

/**
 * Runs a calculation and tells the observer of it. One inside another counts as part of that; a caller that
 * collects the resources itself writes its own record.
 */
export async function withRunRecord<T extends Pick<CaseCalcResult, 'id'>[]>(
  model: Model,
  { source = 'Calculation', networkIds }: RunRecordOptions,
  calculation: () => Promise<T>,
): Promise<T> {
  if (collected) return calculation();
  beginRunResources();
  const started = performance.now();
  try {
    const dataSets = await calculation();
    const particles = model.settings?.particle?.count;
    recorder?.({
      ms: performance.now() - started,
      parts: takeRunResources(),
      dataSets: dataSets as EngineRun['dataSets'],
      networks: networkIds?.length ?? null,
      source,
      modelId: model.id,
      ...(particles && { particles }),
    });
    return dataSets;
  } finally {
    takeRunResources();
  }
}
