import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { newUuid } from '../../../common/document/ids';
import { calculateForAnalysis } from '../../calculation/run/calculateForAnalysis';
import type { AnalysisRun } from '../../calculation/run/useAnalysisCancel';
import { cancelCalculation } from '../../engine/client/calculatePerCase';
import { hypothesisNeedsParticleNote } from '../../engine/figures/hypothesisNetworks';
import { requestClassicalFit, requestConstructDescription } from '../../learning/results/constructAnswers';
import { hasSameBasis, MODEL_CHANGED_MEANWHILE } from '../../model/basis/basis';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { upstreamNetworks } from '../../model/networks/networkOrder';
import { dismissNote, notify } from '../../model/notices/notifications';
import { analysisNeedsRecompute } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { openOrCreateAnalysis } from '../../model/views/analysisOpeners';
import type { AnalysisDefinition } from '../catalogue/analysisDefinition';
import { analysisDefinition } from '../catalogue/analysisKinds';
import { closingNotice, recomputeAnalyses } from './recomputeBatch';
import { storeRecomputed } from './storeRecomputed';

const store = useModelStore.getState;

/** The analyses that hang off a learned network, and what is said while each is computed. */
const DEPENDENT_KINDS: Record<string, string> = {
  dataFit: 'Checks: the fit against the data…',
  hypothesis: 'Tests: comparing groups…',
  timeSeries: 'Forecast: the series ahead…',
};

/** Tells what the last run could not compute. */
const NOTE = 'learned-run';

/** The kinds of analyses that a learned network takes, of those that are computed with it. */
function dependentAnalysisKinds(model: Model, networkId: string): AnalysisDefinition[] {
  return Object.keys(DEPENDENT_KINDS).flatMap((kind) => {
    const definition = analysisDefinition(kind);
    const isFor = definition?.networks?.list(model).some(({ id }) => id === networkId);
    const isHeld = kind === 'hypothesis' && hypothesisNeedsParticleNote(model, networkId);
    return definition?.recompute && isFor && !isHeld ? [definition] : [];
  });
}

/** Whether an analysis that hangs off the network has no result yet, or in the case one that no longer holds. */
export function hasDependentWork(model: Model, networkId: string, caseId: string): boolean {
  return dependentAnalysisKinds(model, networkId).some(({ kind }) => {
    const analyses = (model.analyses ?? []).filter(
      (each) => each.kind === kind && !each.locked && analysedNetwork(each) === networkId,
    );
    const own = analyses.find(({ scope }) => (scope.dataSetId ?? '') === caseId);
    return own ? !own.data || analysisNeedsRecompute(model, own) : !analyses.some(({ data }) => data);
  });
}

function analysedNetwork({ settings, scope }: Analysis) {
  return settings?.networkId ?? scope.networkId;
}

/**
 * What follows on the calculation of a learned network: its classical fit and description, so that its page finds
 * them, and the analyses that hang off it. They come by themselves, as its results do. The application's Stop ends it.
 */
export async function refreshNetworkWithCancel(networkId: string, isCancelled: () => boolean): Promise<void> {
  const controller = new AbortController();
  const { signal } = controller;
  const run = { signal, calcId: newUuid() };
  const aborted = new Promise<void>((resolve) => signal.addEventListener('abort', () => resolve()));
  const stop = () => {
    if (signal.aborted) return;
    controller.abort();
    cancelCalculation(run.calcId);
    store().notifyCalcCancelled();
  };
  store().setCalcCancel(stop);
  dismissNote(NOTE);
  try {
    await Promise.race([aborted, refresh(networkId, run, () => signal.aborted || isCancelled())]);
  } finally {
    store().setCalcProgress(null);
    if (store().calcCancel === stop) store().setCalcCancel(null);
  }
}

async function refresh(networkId: string, run: AnalysisRun, isCancelled: () => boolean): Promise<void> {
  const construct = constructOfNetwork(store().model, networkId);
  const show = (label: string) => {
    if (!isCancelled()) store().setCalcProgress({ label, current: 0, total: 0 });
  };
  const answers = [
    ['the classical fit', requestClassicalFit],
    ['the model’s description', requestConstructDescription],
  ] as const;
  for (const [what, request] of answers) {
    if (!construct || isCancelled()) return;
    show(`Calculating ${what}…`);
    await request(construct);
  }
  const kinds = dependentAnalysisKinds(store().model, networkId);
  if (!kinds.length || isCancelled()) return;
  const ids = kinds.map((definition) => openOrCreateAnalysis(definition, networkId, true));
  const { model: asked, activeCaseId: caseId } = store();
  const compute = (wanted: readonly string[]) => {
    const { model } = store();
    const analyses = (model.analyses ?? []).filter(({ id }) => wanted.includes(id));
    return recomputeAnalyses(model, analyses, {
      ...run,
      isCancelled,
      calculate: async (calculated) => calculated,
      setResult: (analysis, result) =>
        storeRecomputed(analysis, result, { from: model, signal: run.signal, byItself: true }),
      onProgress({ current }) {
        const kind = analyses.find(({ title }) => title === current)?.kind ?? '';
        if (current) show(DEPENDENT_KINDS[kind] ?? `Calculating ${current}…`);
      },
    });
  };
  let end = await compute(ids);
  // The engine has no draws for results that a file or Undo brought back.
  const waiting = end.failed.filter(({ needsParticles }) => needsParticles);
  if (waiting.length && !isCancelled()) {
    const networkIds = [...upstreamNetworks(store().model, networkId), networkId];
    await calculateForAnalysis([caseId], { ...run, source: 'Recompute analyses', networkIds });
    const { ok, failed } = await compute(waiting.map(({ id }) => id));
    const others = end.failed.filter((each) => !waiting.includes(each));
    end = { ...end, ok: end.ok + ok, failed: [...others, ...failed] };
  }
  // Who has undone what was analysed misses nothing.
  if (isCancelled() || !end.failed.length || !hasDependentWork(store().model, networkId, caseId)) return;
  const isSame = hasSameBasis(asked, store().model, { networkIds: [networkId], caseIds: [caseId] });
  const [title, body] = isSame ? closingNotice(end) : ['Results not applied', MODEL_CHANGED_MEANWHILE];
  notify({ id: NOTE, intent: 'warning', timeout: 0, title, body });
}
