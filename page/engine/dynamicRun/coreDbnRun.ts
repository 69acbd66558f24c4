import type { Model } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import type { DbnResult } from '../../../common/document/resultTypes';
import type { CalcStage } from '../../../common/routes/calculationTypes';
import type { DbnPrecisionRequest } from '../../../common/routes/dynamicTypes';
import { canBePlanned } from '../../model/basis/canBePlanned';
import { downstreamNetworks, upstreamNetworks } from '../../model/networks/networkOrder';
import { networkById } from '../../model/store/storeModelHelpers';
import { dynamicNetworksOfStage, networksOfStage, type PlanStage } from '../planning/planStages';
import { modeOption } from '../routes/dbnRoutes';
import type { engineCapsNow } from '../routes/engineCaps';
import { type PreparedRun, preparedRun, storeAnswers } from './dynamicNetworkRun';

// An engine that can calculates the dynamic networks inside one ordinary calculation. Their answers are collected as the
// cases arrive, and stored before the results of the networks that read them.

/** How the last calculation answered its dynamic networks: in one calculation, stage by stage, or it had none. */
interface DbnPath {
  path: 'core' | 'vedodive' | 'none';
  /** Why the engine sent the run back to go stage by stage. */
  fallbacks: string[];
}

/** Case id → dynamic network id → answer. */
type CoreDbnAnswers = Map<string, Record<string, DbnResult>>;

let collected: CoreDbnAnswers = new Map();
let lastPath: DbnPath = { path: 'none', fallbacks: [] };

export function noteDbnPath(path: DbnPath['path'], reason?: string): void {
  lastPath = { path, fallbacks: reason ? [reason] : [] };
}

export function lastDbnPath(): DbnPath {
  return lastPath;
}

/** Whether the plan's dynamic networks should run inside one calculation. */
export function coreRunsDbns(
  model: Model,
  stages: readonly PlanStage[],
  { caps }: { caps: ReturnType<typeof engineCapsNow> },
): boolean {
  if (!caps.dbnPlan) return false;
  const views = new Set(model.networks.filter(({ unrolledFrom }) => unrolledFrom).map(({ id }) => id));
  const holdsSteps = stages.some(
    (stage) => stage.kind !== 'cases' || stage.networkIds.some((id) => views.has(id)),
  );
  return holdsSteps && structureNotCovered(model) === null;
}

/** Why the engine cannot calculate the model's dynamic networks in one calculation; null when it can. */
export function structureNotCovered(model: Model): string | null {
  const dynamic = new Set(model.networks.filter(isDynamicNetwork).map(({ id }) => id));
  if (!dynamic.size) return 'no dynamic network';
  const fed = new Set([...dynamic].flatMap((id) => downstreamNetworks(model, id)));
  for (const { sourceNetwork, targetNetwork, step } of model.links ?? []) {
    if (sourceNetwork === targetNetwork || !dynamic.has(targetNetwork)) continue;
    const hasStep = !['', null, undefined].includes(step as string | null | undefined);
    if (dynamic.has(sourceNetwork) && !hasStep) return 'two dynamic networks linked not step by step';
    if (!dynamic.has(sourceNetwork) && fed.has(sourceNetwork))
      return 'a dynamic network reading a network a dynamic network feeds';
  }
  return null;
}

export interface CoreRun {
  /** As the engine is asked for them. */
  stages: CalcStage[];
  /** What the answers of the dynamic networks are stored with. */
  runs: PreparedRun[];
}

/** The plan's stages for one calculation. A dynamic network that reads others of the plan has no plan of its own yet. */
export async function coreRun(
  model: Model,
  stages: readonly PlanStage[],
  precision: DbnPrecisionRequest | undefined,
): Promise<CoreRun> {
  const open = new Set(stages.flatMap(networksOfStage));
  const isReady = (stage: PlanStage) =>
    stage.kind === 'cases' ||
    (stage.kind === 'dbn' &&
      canBePlanned(model, networkById(model, stage.id)!) &&
      !upstreamNetworks(model, stage.id).some((id) => open.has(id)));
  const areReady = stages.every(isReady);
  const runs: PreparedRun[] = [];
  const asked: CalcStage[] = [];
  for (const stage of stages) {
    if (stage.kind === 'cases') asked.push({ networkIds: stage.networkIds, caseIds: stage.caseIds });
    else if (!areReady) asked.push(...dynamicNetworksOfStage(stage).map((network) => ({ network })));
    else {
      const [network] = dynamicNetworksOfStage(stage);
      const run = await preparedRun(model, network, { caseIds: stage.caseIds, precision, runId: '' });
      const { isPerCase, options } = run;
      const cases = run.cases.map(({ key: _, ...each }) => each);
      runs.push(run);
      asked.push({ network, cases, isPerCase, options, ...modeOption() });
    }
  }
  return { stages: asked, runs };
}

/** Collects what one case of the calculation said of the dynamic networks. */
export function noteCoreDbnAnswers(
  caseId: string,
  answers: Record<string, DbnResult> | null | undefined,
): void {
  if (answers && Object.keys(answers).length) collected.set(caseId, { ...collected.get(caseId), ...answers });
}

/** Hands over what was collected and begins anew. */
export function takeCoreDbnAnswers(): CoreDbnAnswers {
  const taken = collected;
  collected = new Map();
  return taken;
}

/** Writes the collected answers into the open model. Answers the networks that lack one in some case; they keep theirs. */
export async function applyCoreDbnAnswers(runs: readonly PreparedRun[]): Promise<{ missing: string[] }> {
  const answers = takeCoreDbnAnswers();
  const missing: string[] = [];
  for (const run of runs) {
    const own = run.cases.flatMap(({ id }) => {
      const results = answers.get(id)?.[run.networkId];
      return results ? [[id, { results }] as const] : [];
    });
    if (own.length < run.cases.length) missing.push(run.networkId);
    else await storeAnswers(run, new Map(own), { controller: new AbortController(), cancelled: false });
  }
  return { missing };
}
