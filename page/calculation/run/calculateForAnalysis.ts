import type { EngineName, Model } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import type { CaseCalcResult } from '../../../common/routes/calculationTypes';
import { applyResults } from '../../engine/client/applyResults';
import { calculatePerCase } from '../../engine/client/calculatePerCase';
import { throwIfCancelled } from '../../engine/client/calculateStream';
import { commonSourceIds, sharedHubGroups } from '../../engine/commonSources/sharedHubs';
import { planNow } from '../../engine/planNow';
import { calculationRefusal, requireCalculable } from '../../engine/planning/calculationRefusal';
import type { PlanStage } from '../../engine/planning/planStages';
import { engineCaps } from '../../engine/routes/engineCaps';
import { asCalculatedBy, basesIn, hasSameBasis, MODEL_CHANGED_MEANWHILE } from '../../model/basis/basis';
import { networkHasResults } from '../../model/cases/caseCalcStatus';
import { linkedFilesRead } from '../../model/dataTables/linkedFiles';
import { caseById } from '../../model/document/modelLookUps';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import { upstreamNetworks } from '../../model/networks/networkOrder';
import { useModelStore } from '../../model/store/modelStore';
import { calculateCommand } from './calculateCommand';
import { networksIn, smoothCurves } from './engineRun';
import type { AnalysisRun } from './useAnalysisCancel';

interface AnalysisCalculation extends AnalysisRun {
  /** For the run history. */
  source: string;
  /** All networks when absent. */
  networkIds?: readonly string[];
  /** What the analysis reads. It is calculated alone when other networks have problems. */
  read?: readonly string[];
  /** With the particle engine, else by discretisation. */
  particle?: boolean;
  /** What the progress shows. */
  label?: string;
}

/**
 * Calculates the cases that an analysis reads, all when none is named, so that the engine holds them. Answers the model
 * with all results. The open model takes those of networks that have none in a case: what it shows may be more precise.
 */
export async function calculateForAnalysis(
  dataSetIds: readonly string[],
  {
    networkIds: asked,
    read,
    source,
    signal,
    calcId,
    particle = true,
    label = `Calculating (${particle ? 'TRAVEX' : 'DD'})…`,
  }: AnalysisCalculation,
): Promise<Model> {
  if (!(await linkedFilesRead())) throw new Error(MODEL_CHANGED_MEANWHILE);
  await calculationEnded();
  throwIfCancelled(signal);
  const engine = particle ? 'particle' : 'dd';
  const networkIds = asked ?? calculableNetworks(useModelStore.getState().model, read, engine);
  requireCalculable(useModelStore.getState().model, networkIds, engine);
  await calculateWhatIsShared(networkIds);
  const { model, setCalcProgress } = useModelStore.getState();
  const cases = dataSetIds.length || model.dataSets.length;
  try {
    const results = await calculatePerCase(model, {
      ...(particle && { particle }),
      forAnalysis: true,
      source,
      signal,
      calcId,
      ...(dataSetIds.length && { dataSetIds: [...dataSetIds] }),
      ...analysedNetworks(model, networkIds),
      onProgress: (current, total, message) => setCalcProgress({ label, current, total, message, cases }),
    });
    await calculationEnded();
    throwIfCancelled(signal);
    const { model: open, ...store } = useModelStore.getState();
    const caseIds = results.map(({ id }) => id);
    if (!hasSameBasis(model, open, { caseIds, networkIds: networksIn(results) }))
      throw new Error(MODEL_CHANGED_MEANWHILE);
    store.applyCaseCalcOutcome(caseIds, {});
    if (!store.setModel(applyResults(open, missingIn(open, results, engine), { merge: true })))
      throw new Error(MODEL_CHANGED_MEANWHILE);
    void smoothCurves();
    return applyResults(open, results, { merge: true });
  } finally {
    if (!signal.aborted) setCalcProgress(null);
  }
}

/** The results of networks that have none in a case, where they are figures of the engine that the model shows. */
function missingIn(model: Model, answer: readonly CaseCalcResult[], engine: EngineName): CaseCalcResult[] {
  return answer.flatMap((given) => {
    const each = caseById(model, given.id);
    if (!each) return [];
    const [shown, own] = [model, asCalculatedBy(model, engine)].map((one) => basesIn(one, each));
    const others = model.networks
      .filter(
        (network) =>
          networkHasResults(network, each) || entryOf(shown, network.id) !== entryOf(own, network.id),
      )
      .map(({ id }) => id);
    const results = given.results.filter(({ network = '' }) => !others.includes(network));
    const diagnostics = Object.entries(given.diagnostics ?? {}).filter(([id]) => !others.includes(id));
    return results.length ? [{ ...given, results, diagnostics: Object.fromEntries(diagnostics) }] : [];
  });
}

/** Nothing, which stands for all networks; those read with their sources, when others cannot be calculated. */
export function calculableNetworks(
  model: Model,
  read: readonly string[] = [],
  engine?: EngineName,
): string[] | undefined {
  if (!read.length || !calculationRefusal(model, null, engine)) return undefined;
  return [...new Set(read.flatMap((id) => [...upstreamNetworks(model, id), id]))];
}

/** Common sources have what the dynamic networks told them, which no calculation by themselves can give. */
export function analysedNetworks(model: Model, networkIds: readonly string[] = []) {
  const together = commonSourceIds(model);
  if (!together.length) return networkIds.length ? { networkIds: [...new Set(networkIds)] } : {};
  const asked = networkIds.length ? networkIds : model.networks.map(({ id }) => id);
  return {
    networkIds: [...new Set(asked)].filter((id) => !together.includes(id)),
    storedOnly: together,
    keepResults: true,
  };
}

/** Where the networks read dynamic ones, or are read by them step by step, all of these are calculated first. */
export async function calculateWhatIsShared(networkIds: readonly string[] = []): Promise<void> {
  const { model } = useModelStore.getState();
  const isDynamic = ({ kind }: PlanStage) => kind !== 'cases';
  if (!model.networks.some(isDynamicNetwork)) return;
  await engineCaps();
  const waits = () => planNow({ targets: networkIds, auto: true }).stages.some(isDynamic);
  if (!waits()) return;
  await calculateCommand(networkIds.length ? { only: calculatedTogether(model, networkIds) } : {});
  if (waits())
    throw new Error(
      useModelStore.getState().calcError ?? 'The dynamic networks that it reads were not calculated.',
    );
}

/** The networks, what they read, and those with which any of these is calculated as one. */
function calculatedTogether(model: Model, networkIds: readonly string[]): string[] {
  const dynamic = model.networks.filter(isDynamicNetwork).map(({ id }) => id);
  const groups = sharedHubGroups(model, dynamic).groups.map(({ hubs, chains }) => [...hubs, ...chains]);
  const found = new Set(networkIds);
  // A set also goes through what is added to it on the way.
  for (const id of found)
    for (const other of [upstreamNetworks(model, id), ...groups.filter((group) => group.includes(id))].flat())
      found.add(other);
  return [...found];
}
