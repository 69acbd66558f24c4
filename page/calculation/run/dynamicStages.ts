import type { Model } from '../../../common/document/documentTypes';
import { refineTargetOf } from '../../../common/document/particleSettings';
import type { DbnResult } from '../../../common/document/resultTypes';
import type { StageOutcome } from '../../engine/calcRunner';
import { engineModel } from '../../engine/client/engineDocument';
import { sharedHubGroups } from '../../engine/commonSources/sharedHubs';
import {
  activeDbnRun,
  cancelDynamicNetwork,
  lastDynamicRunOutcome,
  progressIdsOf,
} from '../../engine/dynamicRun/activeDynamicRun';
import {
  calculateDynamicNetwork,
  calculateDynamicNetworkCases,
} from '../../engine/dynamicRun/dynamicNetworkRun';
import { dbnStepKeyNow, plannedStepNow, RUN_AGAIN } from '../../engine/dynamicRun/dynamicStepKeys';
import { dbnPrecisionRequest } from '../../engine/figures/precisionLadder';
import {
  type DbnStage,
  networksOfStage,
  type PlanStage,
  type SharedStage,
} from '../../engine/planning/planStages';
import { type DbnProgress, dbnProgress } from '../../engine/routes/dbnRoutes';
import { calculateSharedGroup } from '../../engine/sharedHubsCalc';
import { timeTableOf } from '../../model/document/timeTable';
import { notify } from '../../model/notices/notifications';
import { networkFingerprint } from '../../model/store/fingerprints';
import { useModelStore } from '../../model/store/modelStore';
import { networkById } from '../../model/store/storeModelHelpers';
import type { RunRequest } from '../../model/store/storeRecords';
import { dbnStageDetail } from './stageTexts';
import { SHORT_STOP_KINDS } from './stopReasonTexts';

type DynamicStage = DbnStage | SharedStage;

/** Calculates the dynamic networks of a stage, together where they read common sources. */
export async function runDynamicStage(stage: DynamicStage, request: RunRequest): Promise<StageOutcome> {
  const { refine, sharpen, maxParticles, auto } = request;
  // Nobody who is still drawing the network wants to be told so after each change.
  const isReady = (id: string) => !!plannedStepNow(id, stage.caseIds?.[0]).step;
  if (auto && !networksOfStage(stage).every(isReady)) return 'failed';
  const settings = useModelStore.getState().model.settings?.particle;
  const options = refine || sharpen ? { precision: dbnPrecisionRequest(settings, maxParticles) } : {};
  const { caseIds } = stage;
  const alone = (id: string, cases?: string[], where = '') =>
    runTracked(`Calculating ${nameOf(id)}${where}`, () =>
      cases ? calculateDynamicNetworkCases(id, cases, options) : calculateDynamicNetwork(id, options),
    );
  if (stage.kind === 'dbn') {
    const count = caseIds?.length;
    return alone(stage.id, caseIds, count ? ` in ${count} case${count === 1 ? '' : 's'}` : '');
  }
  const { dbnIds } = stage;
  const together = async (caseId?: string): Promise<StageOutcome> => {
    const { model, activeCaseId } = useModelStore.getState();
    const where = caseId === undefined ? '' : ` in ${caseId}`;
    const group = sharedHubGroups(model, dbnIds, caseId ?? activeCaseId).groups.find(({ chains }) =>
      dbnIds.every((id) => chains.includes(id)),
    );
    const outcome = group
      ? await runTracked(`Calculating ${dbnIds.map(nameOf).join(', ')}${where}`, () =>
          calculateSharedGroup(group, options, caseId),
        )
      : 'failed';
    if (outcome !== 'failed') return outcome;
    const cases = caseId === undefined ? undefined : [caseId];
    return firstNotOk(dbnIds, (id) => alone(id, cases, where));
  };
  return caseIds ? firstNotOk(caseIds, together) : together();
}

async function firstNotOk<T>(items: readonly T[], run: (item: T) => Promise<StageOutcome>) {
  for (const item of items) {
    const outcome = await run(item);
    if (outcome !== 'ok') return outcome;
  }
  return 'ok';
}

function nameOf(id: string) {
  return networkById(useModelStore.getState().model, id)?.name || id;
}

/** How often the engine is asked how far it is. */
const ASK_EVERY_MS = 1000;

/** Shows a run's progress and lets the user cancel it. */
async function runTracked(label: string, work: () => Promise<boolean>): Promise<StageOutcome> {
  let cancelled = false;
  const calcCancel = () => {
    cancelled = true;
    void cancelDynamicNetwork();
  };
  useModelStore.setState({ calcProgress: { label, current: 0, total: 0 }, calcCancel });
  const timer = setInterval(() => void showProgress(label), ASK_EVERY_MS);
  try {
    const done = await work();
    if (cancelled) return 'cancelled';
    return done ? 'ok' : lastDynamicRunOutcome() === 'ok' ? 'failed' : lastDynamicRunOutcome();
  } finally {
    clearInterval(timer);
    useModelStore.setState({ calcProgress: null, calcCancel: null });
  }
}

async function showProgress(label: string) {
  const run = activeDbnRun();
  if (!run) return;
  const ids = progressIdsOf(run);
  const answers = await Promise.all(ids.map((id) => dbnProgress(id).catch((): DbnProgress => ({}))));
  const place = answers.findIndex(({ running }) => running);
  // It may have ended while the engine was asked.
  if (place < 0 || activeDbnRun() !== run) return;
  const answer = answers[place];
  const { calcStage } = useModelStore.getState();
  const position = run.caseIds && { index: place + 1, of: ids.length };
  if (calcStage)
    useModelStore.setState({ calcStage: { ...calcStage, detail: dbnStageDetail(answer, position) } });
  if (Number.isFinite(answer.fraction))
    useModelStore.setState({
      calcProgress: { label, current: Math.round(1000 * answer.fraction!), total: 1000 },
    });
}

/** What the user may change of the dynamic networks while they run, as text by network id. */
export function dynamicDefinitions(stages: readonly PlanStage[]): Map<string, string> {
  const { model } = useModelStore.getState();
  return new Map(dynamicNetworksOf(stages).map((id) => [id, definitionOf(model, id)]));
}

function definitionOf(model: Model, id: string) {
  const network = networkById(model, id);
  return network
    ? JSON.stringify([networkFingerprint(network), network.dbn, timeTableOf(model, network)?.rows])
    : '';
}

function dynamicNetworksOf(stages: readonly PlanStage[]) {
  return [...new Set(stages.flatMap((stage) => (stage.kind === 'cases' ? [] : networksOfStage(stage))))];
}

/**
 * Marks the answers of a whole calculation as current: the results of what a dynamic network reads may have changed
 * since its run, though nothing was edited. What the user has changed since `before` stays outdated.
 */
export function keepAnswersCurrent(stages: readonly PlanStage[], before: ReadonlyMap<string, string>): void {
  const { model, rekeyDbnAnswers } = useModelStore.getState();
  const usable = (key: string | null) => (key && !key.startsWith(RUN_AGAIN) ? key : undefined);
  const keys = stages.flatMap((stage) => {
    if (stage.kind === 'cases') return [];
    return networksOfStage(stage)
      .filter((id) => before.get(id) === definitionOf(model, id))
      .map((id) => {
        if (!stage.caseIds) return [id, { key: usable(dbnStepKeyNow(id)) }] as const;
        const byCase = stage.caseIds.flatMap((caseId) => {
          const key = usable(dbnStepKeyNow(id, caseId));
          return key ? [[caseId, key] as const] : [];
        });
        return [id, { byCase: Object.fromEntries(byCase) }] as const;
      });
  });
  if (keys.length) rekeyDbnAnswers(Object.fromEntries(keys));
}

export interface DynamicSummary {
  /** "2 dynamic networks calculated" */
  counted: string;
  /** The same with what a run to precision reached. */
  text: string;
  /** Some network fell short of the precision asked for. */
  isShort: boolean;
}

/** What the user is told of the dynamic networks of a calculation; null when it had none. */
export function dynamicSummary(
  stages: readonly PlanStage[],
  { refine, sharpen }: RunRequest,
): DynamicSummary | null {
  const { model, dbnResults } = useModelStore.getState();
  const ids = dynamicNetworksOf(stages);
  if (!ids.length) return null;
  const counted = `${ids.length} dynamic network${ids.length === 1 ? '' : 's'} calculated`;
  if (!refine && !sharpen) return { counted, text: `${counted}.`, isShort: false };
  const short = ids.filter((id) => fellShort(dbnResults[id]?.result)).map(nameOf);
  const target = Math.round(100 * refineTargetOf(model.settings?.particle));
  const reached = short.length
    ? `precision not reached for ${short.join(', ')} - see Messages.`
    : `precision met (±${target}%).`;
  return { counted, text: `${counted}: ${reached}`, isShort: short.length > 0 };
}

function fellShort(result: DbnResult | undefined) {
  const { precision, stopReason } = (result?.diagnostics ?? {}) as {
    precision?: string | { precision?: string };
    stopReason?: { kind?: string };
  };
  const reached = typeof precision === 'object' ? precision?.precision : precision;
  return reached === 'not reached' || SHORT_STOP_KINDS.has(stopReason?.kind ?? '');
}

/** Logs how the engine served the links out of dynamic networks. */
export async function noteStandIns(): Promise<void> {
  const notes = await engineModel(useModelStore.getState().model).then(
    ({ standIns }) => standIns.notes,
    () => [],
  );
  if (!notes.length) return;
  notify({
    id: 'dbn-end-laws',
    intent: 'info',
    timeout: 12_000,
    logOnly: true,
    title: 'Links out of a dynamic network',
    body: notes.join(' '),
  });
}
