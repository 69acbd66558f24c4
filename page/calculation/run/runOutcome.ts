import type { Model } from '../../../common/document/documentTypes';
import type { RunRecord } from '../../../common/document/resultTypes';
import type { CaseCalcResult, RefusedObservation } from '../../../common/routes/calculationTypes';
import type { FailureReason } from '../../../common/routes/failureReasons';
import { takeRunResources } from '../../engine/client/runResources';
import { engineThatRan, foldRunResources, runActionField } from '../../engine/records/runRecords';
import { findFindingEntry } from '../../model/cases/observationIndex';
import { caseById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import type { CalcProgress, RefusedFinding } from '../../model/store/storeRecords';

/** "discarded": the engine answered, but the model had changed meanwhile. "nothing": all was up to date. */
export type RunOutcome = 'ok' | 'failed' | 'cancelled' | 'discarded' | 'nothing';

/** Shorter calculations show no progress. */
const PROGRESS_DELAY_MS = 400;

/** Shows the progress of a calculation that lasts, and lets it only grow. */
export function calcProgressThrottle(
  publish: (progress: CalcProgress | null) => void,
  what: Pick<CalcProgress, 'label' | 'networkIds' | 'cases'>,
) {
  let held: CalcProgress = { ...what, current: 0, total: 0 };
  let shown = false;
  const timer = setTimeout(() => {
    shown = true;
    publish(held);
  }, PROGRESS_DELAY_MS);
  return {
    onProgress(current: number, total: number, message?: string) {
      const reached = held.total ? held.current / held.total : 0;
      if (total > 0 && current / total >= reached) held = { ...held, current, total };
      if (message) held = { ...held, message };
      if (shown) publish(held);
    },
    end() {
      clearTimeout(timer);
      if (shown) publish(null);
      shown = false;
    },
  };
}

interface RunFacts {
  ms: number;
  /** Null for every network. */
  networks: number | null;
  cases: number;
  source?: string;
}

/** The entry of the run history. It takes what the engine's answers said of their work. */
export function calcRunRecord(
  results: readonly CaseCalcResult[],
  { ms, networks, cases, source = 'Calculate' }: RunFacts,
): RunRecord {
  const engine = engineThatRan(results.map((each) => each.engine));
  const particles = useModelStore.getState().model.settings?.particle?.count;
  return {
    at: new Date().toISOString(),
    source,
    engine,
    ...(networks === null ? { scope: 'all' } : { scope: 'some', networks }),
    ...(engine !== 'dd' && particles && { particles }),
    cases,
    ms: Math.round(ms),
    ...foldRunResources(takeRunResources()),
    ...runActionField(),
  };
}

/** Notes how long the engine and the page took; the page's part ends with the second frame from now. */
export function recordCalcTiming(engineMs: number, applyMs: number): void {
  const { setLastCalcMs, setLastCalcPhases } = useModelStore.getState();
  setLastCalcMs(engineMs);
  const applied = performance.now();
  if (typeof requestAnimationFrame !== 'function') setLastCalcPhases({ engineMs, applyMs, refreshMs: 0 });
  else
    requestAnimationFrame(() =>
      requestAnimationFrame(() =>
        setLastCalcPhases({ engineMs, applyMs, refreshMs: performance.now() - applied }),
      ),
    );
}

/** Marks the cases that failed: those known to have, else all that were to be calculated. */
export function recordCaseFailures(
  message: string,
  caseIds: string[],
  { failing = {}, reason }: { failing?: Record<string, string>; reason?: FailureReason } = {},
): void {
  const { applyCaseCalcOutcome } = useModelStore.getState();
  // Then it is the networks that do not fit together, whatever the case.
  if (reason === 'networks_do_not_join') applyCaseCalcOutcome(caseIds, {});
  else if (Object.keys(failing).length) applyCaseCalcOutcome(caseIds, failing);
  else applyCaseCalcOutcome(caseIds, Object.fromEntries(caseIds.map((id) => [id, message])));
}

/** The finding that the engine refused, as it was then; null when the engine does not say which it was. */
export function refusedFindingRecord(
  model: Model,
  { dataSet, network, node }: RefusedObservation,
  message: string,
): RefusedFinding | null {
  if (!dataSet || !network || !node) return null;
  return { dataSet, network, node, message, snapshot: findingText(model, { dataSet, network, node }) };
}

/** Whether the finding still is the one that was refused. */
export function refusedFindingStillCurrent(model: Model, refused: RefusedFinding): boolean {
  return refused.snapshot === findingText(model, refused);
}

function findingText(
  model: Model,
  { dataSet, network, node }: Pick<RefusedFinding, 'dataSet' | 'network' | 'node'>,
): string {
  const finding = findFindingEntry(caseById(model, dataSet)?.observations, network, node);
  return finding ? JSON.stringify(finding) : '';
}
