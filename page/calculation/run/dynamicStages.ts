import { entryOf } from '../../../common/document/entryOf';
import { refineTargetOf } from '../../../common/document/particleSettings';
import type { DbnResult } from '../../../common/document/resultTypes';
import type { DbnPrecisionRequest } from '../../../common/routes/dynamicTypes';
import { counted } from '../../../common/text/countTexts';
import type { StageOutcome } from '../../engine/calcRunner';
import { engineModel } from '../../engine/client/engineDocument';
import { chainsInFeedOrder } from '../../engine/commonSources/jointStep';
import { sharedHubGroups } from '../../engine/commonSources/sharedHubs';
import {
  activeDbnRun,
  cancelDynamicNetwork,
  forgetDynamicRunOutcome,
  lastDynamicRunOutcome,
  progressIdsOf,
} from '../../engine/dynamicRun/activeDynamicRun';
import {
  calculateDynamicNetwork,
  calculateDynamicNetworkCases,
} from '../../engine/dynamicRun/dynamicNetworkRun';
import { dbnPrecisionRequest } from '../../engine/figures/precisionLadder';
import { calculationRefusal } from '../../engine/planning/calculationRefusal';
import {
  type DbnStage,
  dynamicNetworksOfStage,
  networksOfStage,
  type PlanStage,
  type SharedStage,
} from '../../engine/planning/planStages';
import { type DbnProgress, dbnProgress } from '../../engine/routes/dbnRoutes';
import { calculateSharedGroup } from '../../engine/sharedHubsCalc';
import { canBePlanned } from '../../model/basis/canBePlanned';
import { hasCurrentAnswer } from '../../model/basis/resultBases';
import { networkById } from '../../model/document/modelLookUps';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import type { RunRequest } from '../../model/store/storeRecords';
import { percentWords } from '../precision/precisionWords';
import { isFullScopeRequest } from './calculationScope';
import { runAsPlanned } from './plannedStage';
import { dbnStageDetail } from './stageTexts';
import { SHORT_STOP_KINDS } from './stopReasonTexts';

type DynamicStage = DbnStage | SharedStage;

/** Calculates the dynamic networks of a stage, together where they read common sources. */
export async function runDynamicStage(stage: DynamicStage, request: RunRequest): Promise<StageOutcome> {
  const { auto } = request;
  // Nobody who is still drawing the network wants to be told so after each change.
  const { model: planned } = useModelStore.getState();
  const isReady = (id: string) => canBePlanned(planned, networkById(planned, id)!);
  if (auto && !dynamicNetworksOfStage(stage).every(isReady)) return 'failed';
  const refusal = calculationRefusal(planned, networksOfStage(stage));
  if (refusal) {
    useModelStore.getState().setCalcError(refusal);
    return 'failed';
  }
  const options = { precision: dynamicPrecision(request) };
  const { caseIds } = stage;
  const alone = (id: string, cases?: string[], where = '') =>
    runAsPlanned(planned, { kind: 'dbn', id, caseIds: cases }, () =>
      runTracked(`Calculating ${nameOf(id)}${where}`, () =>
        cases ? calculateDynamicNetworkCases(id, cases, options) : calculateDynamicNetwork(id, options),
      ),
    );
  if (stage.kind === 'dbn') {
    const count = caseIds?.length;
    return alone(stage.id, caseIds, count ? ` in ${counted(count, 'case')}` : '');
  }
  const { hubIds, dbnIds } = stage;
  const together = async (caseId?: string): Promise<StageOutcome> => {
    const { model } = useModelStore.getState();
    const where = caseId === undefined ? '' : ` in ${caseId}`;
    const group = sharedHubGroups(model, dbnIds).groups.find(({ chains }) =>
      dbnIds.every((id) => chains.includes(id)),
    );
    const before = dbnIds.map((id) => answerOf(id, caseId));
    const outcome = group
      ? await runTracked(`Calculating ${dbnIds.map(nameOf).join(', ')}${where}`, () =>
          calculateSharedGroup(group, options, caseId),
        )
      : 'failed';
    if (outcome !== 'failed') return outcome;
    const cases = caseId === undefined ? undefined : [caseId];
    // Without a common source a current answer needs no new run, and one that others read was just renewed with them.
    const asksAll = hubIds.length > 0 || isFullScopeRequest(request);
    const left = dbnIds.filter(
      (id, i) => !isAnswered(id, caseId) || (asksAll && answerOf(id, caseId) === before[i]),
    );
    return firstNotOk(chainsInFeedOrder(model, left), (id) => alone(id, cases, where));
  };
  return caseIds ? firstNotOk(caseIds, (id) => runAsPlanned(planned, stage, () => together(id))) : together();
}

/** How precise the request wants dynamic networks; nothing unless it is a run to a precision. */
export function dynamicPrecision(request: RunRequest): DbnPrecisionRequest | undefined {
  const { refine, sharpen, maxParticles } = request;
  return refine || sharpen ? dbnPrecisionRequest(settingsAsked(request), maxParticles) : undefined;
}

/** The model's settings, with the precision that the request names in place of theirs. */
function settingsAsked({ refine }: RunRequest) {
  const settings = useModelStore.getState().model.settings?.particle;
  return refine?.target ? { ...settings, refineTarget: refine.target } : settings;
}

/** Whether the dynamic network has a current answer in the case, or in all of them. */
function isAnswered(id: string, caseId: string | undefined) {
  const { model } = useModelStore.getState();
  const network = networkById(model, id);
  // It may have been removed meanwhile.
  if (!network) return false;
  return model.dataSets
    .filter((each) => (caseId === undefined ? !each.derivedFor : each.id === caseId))
    .every((each) => hasCurrentAnswer(model, network, each));
}

/** The stored answer of a dynamic network: of the case, or the one for all cases. */
function answerOf(id: string, caseId: string | undefined) {
  const network = networkById(useModelStore.getState().model, id);
  return (caseId === undefined ? network?.dbnResult : entryOf(network?.dbnCaseResults, caseId))?.result;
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
  forgetDynamicRunOutcome();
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
  // Where cases run side by side, none of them tells how far all are.
  const isOneByOne = answers.filter(({ running }) => running).length === 1;
  const position = run.caseIds && isOneByOne ? { index: place + 1, of: ids.length } : undefined;
  if (calcStage)
    useModelStore.setState({ calcStage: { ...calcStage, detail: dbnStageDetail(answer, position) } });
  if (!Number.isFinite(answer.fraction)) return;
  // The cases before it are done, and others may run beside it.
  const fractions = answers.map(({ running, fraction = 0 }, i) => (i < place ? 1 : running ? fraction : 0));
  const done = Math.round((1000 * fractions.reduce((sum, each) => sum + each, 0)) / ids.length);
  useModelStore.setState(({ calcProgress }) => ({
    calcProgress: { label, current: Math.max(done, calcProgress?.current ?? 0), total: 1000 },
  }));
}

export function dynamicNetworksOf(stages: readonly PlanStage[]) {
  return [...new Set(stages.flatMap(dynamicNetworksOfStage))];
}

export interface DynamicSummary {
  /** "2 dynamic networks calculated" */
  counted: string;
  /** The same with what a run to precision reached. */
  text: string;
  /** How many fell short of the precision asked for. */
  short: number;
}

/** What the user is told of the dynamic networks of a calculation; null when it had none. */
export function dynamicSummary(stages: readonly PlanStage[], request: RunRequest): DynamicSummary | null {
  const { dbnResults, model } = useModelStore.getState();
  // One may have been removed meanwhile.
  const ids = dynamicNetworksOf(stages).filter((id) => networkById(model, id));
  if (!ids.length) return null;
  const calculated = `${counted(ids.length, 'dynamic network')} calculated`;
  if (!request.refine && !request.sharpen) return { counted: calculated, text: `${calculated}.`, short: 0 };
  const short = ids.filter((id) => fellShort(entryOf(dbnResults, id)?.result)).map(nameOf);
  const target = refineTargetOf(settingsAsked(request));
  const reached = short.length
    ? `precision not reached for ${short.join(', ')} - see Messages.`
    : `precision met (${percentWords(target)}).`;
  return { counted: calculated, text: `${calculated}: ${reached}`, short: short.length };
}

function fellShort(result: DbnResult | undefined) {
  const { precision, stopReason } = result?.diagnostics ?? {};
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
