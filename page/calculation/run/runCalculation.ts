import type { DataTable, Model, ParticleSettings } from '../../../common/document/documentTypes';
import { ddLinkedToParticleOnly } from '../../../common/document/engineChoice';
import { particleCountOf, particleSeedOption, refineMaxOf } from '../../../common/document/particleSettings';
import { NOT_PORTED_YET } from '../../engine/calcRunner';
import { calculatePerCase } from '../../engine/client/calculatePerCase';
import type { CalculateOptions } from '../../engine/client/calculateStream';
import {
  afterCoreRun,
  type CoreDbnAnswers,
  noteDbnPath,
  readyRuns,
  withCoreDbnAnswers,
} from '../../engine/dynamicRun/coreDbnRun';
import {
  answeredViewNetworks,
  answerUnrolledViews,
  applyUnrolledWrites,
  notifyUnrolledViews,
} from '../../engine/dynamicRun/unrolledViews';
import {
  refineParticleSettings,
  sharpenParticleSettings,
  sharpenTarget,
} from '../../engine/figures/precisionLadder';
import { problemRefusal } from '../../engine/planning/calculationRefusal';
import { AUTO_CALC_LIMIT_MS } from '../../engine/planning/workEstimate';
import { sampledResultCounts } from '../../model/cases/figureExactness';
import { tableReaders } from '../../model/dataTables/tableReaders';
import { caseById } from '../../model/document/modelLookUps';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import type { RunRequest } from '../../model/store/storeRecords';
import { combineAllRefusal } from '../../rules/problems/engineProblems';
import {
  type ArchivedCases,
  archiveCaseParticles,
  openModelName,
  planParticleArchive,
  tellArchived,
} from '../particleSets/particleArchive';
import { calculateScopeWithAncestors } from './ancestorScope';
import { type CalculationScope, ddNetworksAmong, scopeOfRequest } from './calculationScope';
import { type EngineRunEnd, runInEngine } from './engineRun';
import type { RunOutcome } from './runOutcome';

/**
 * Calculates what the request covers, in one go. Whatever happens ends in the store; the answer says how.
 * `quiet`: says nothing when there is nothing to do.
 */
export async function runCalculation(given: RunRequest = {}, quiet = false): Promise<RunOutcome> {
  const answered = given.coreDbn ? new Set<string>() : await answerViewsFirst(given);
  if (!answered) return 'cancelled';
  const request = withoutNetworks(given, answered);
  const { model, particle, setCalcError } = useModelStore.getState();
  const refined = withStartCount(model, request);
  const sent = refined ? withParticleSettings(model, settingsFor(model, refined)) : model;
  const refusal = refusalOf(sent, particle, given.only);
  if (refusal) {
    setCalcError(refusal);
    return 'failed';
  }
  const scope = scopeOfRequest(model, request);
  if (!scope) {
    if (!request.auto && !quiet && !answered.size) tellUpToDate(model);
    return 'nothing';
  }
  const { auto, takeOffered, takeOffers, coreDbn, dbnPrecision } = request;
  const dbnAnswers: CoreDbnAnswers = new Map();
  const archived: ArchivedCases = { ok: [], failed: [] };
  // A set is known by what it was made from, and with dynamic networks that is not known yet.
  const archives = !scope.networkIds && !coreDbn && particle && !auto && model.settings?.keepParticleSets;
  const asked: CalculateOptions = {
    ...(takeOffered && { takeOffered }),
    ...(takeOffers?.length && { takeOffers }),
    ...(coreDbn && {
      coreDbn: readyRuns(model, coreDbn, dbnPrecision),
      dbnPrecision,
      onDbnResults: (caseId, results) => dbnAnswers.set(caseId, results),
    }),
  };
  const end = await runInEngine({
    ...scope,
    model,
    sent,
    auto,
    log: '[calculate]',
    label: labelOf(model, scope),
    ddNetworks: ddNetworksAmong(model, particle ? null : scope.networkIds, particle),
    ...(coreDbn && {
      dynamic: {
        networkIds: coreDbn.map(({ id }) => id),
        withAnswers: (each) => withCoreDbnAnswers(each, coreDbn, dbnAnswers, dbnPrecision),
        takesRefusal(message) {
          const isRefused = NOT_PORTED_YET.test(message);
          if (isRefused) noteDbnPath('vedodive', message);
          return isRefused;
        },
      },
    }),
    async calculate(options) {
      const onCasesCalculated = archives ? await archiveInto(archived, model) : undefined;
      const results = await calculateScope(sent, scope, { ...options, ...asked, onCasesCalculated });
      // Where dynamic networks alone were calculated, nothing is new of the cases.
      return coreDbn ? results.filter((each) => each.results.length) : results;
    },
  });
  if (end.outcome === 'ok' || end.outcome === 'discarded') tellArchived(archived);
  if (end.outcome === 'ok') {
    afterCalculation(request, refined, end);
    if (coreDbn) afterCoreRun(model, coreDbn);
  }
  return end.outcome;
}

/**
 * Has the views of dynamic networks answered by those (by all, or by `only` these), which is quicker than as ordinary
 * networks. Answers the networks that are done; null when the user cancelled.
 */
export async function answerViewsFirst(
  { refine, sharpen, force }: RunRequest,
  only?: ReadonlySet<string>,
): Promise<ReadonlySet<string> | null> {
  const { model, notifyCalcCancelled } = useModelStore.getState();
  if (refine || sharpen || !model.networks.some(({ unrolledFrom }) => unrolledFrom)) return new Set();
  const controller = new AbortController();
  const calcCancel = () => {
    if (controller.signal.aborted) return;
    controller.abort();
    notifyCalcCancelled();
  };
  useModelStore.setState({ calculating: true, calcCancel });
  const report = await answerUnrolledViews(controller.signal, { force, only }).catch(() => null);
  useModelStore.setState({ calculating: false, calcCancel: null });
  if (controller.signal.aborted) return null;
  if (!report) return new Set();
  applyUnrolledWrites(report);
  notifyUnrolledViews(report);
  return answeredViewNetworks(report);
}

function withoutNetworks(request: RunRequest, answered: ReadonlySet<string>): RunRequest {
  if (!answered.size) return request;
  const { networks } = useModelStore.getState().model;
  const only = (request.only ?? networks.map(({ id }) => id)).filter((id) => !answered.has(id));
  return { ...request, only };
}

/** Why no ordinary network can be calculated, for the user. */
export function refusalOf(model: Model, particle: boolean, only?: readonly string[]): string | undefined {
  const problems = problemRefusal(model, only);
  if (problems) return problems;
  return ddLinkedToParticleOnly(model, particle) ?? combineAllRefusal(model, particle);
}

type PrecisionRequest = RunRequest & { refine: { startCount: number; target?: number } };

/** The request of a run to precision with the particles that it begins with; null for any other. */
function withStartCount(model: Model, request: RunRequest): PrecisionRequest | null {
  const { refine, sharpen } = request;
  if (!refine && !sharpen) return null;
  const used = model.dataSets.flatMap(({ diagnostics = {} }) =>
    Object.values(diagnostics).map(({ particles = 0 }) => particles),
  );
  const count = particleCountOf(model.settings?.particle);
  // One figure is brought further from where the whole model stands.
  const startCount = refine?.startCount ?? (sharpen ? Math.max(count, ...used) : count);
  return { ...request, refine: { ...refine, startCount } };
}

function settingsFor(
  { settings }: Model,
  { sharpen, refine, maxParticles }: PrecisionRequest,
): ParticleSettings {
  return sharpen
    ? sharpenParticleSettings(settings?.particle, sharpen, refine.startCount, maxParticles)
    : refineParticleSettings(settings?.particle, refine.startCount, maxParticles, refine.target);
}

function withParticleSettings(model: Model, particle: ParticleSettings): Model {
  return { ...model, settings: { ...model.settings, particle } };
}

function tellUpToDate(model: Model) {
  const tighten = model.dataSets.some(({ engine }) => engine === 'particle')
    ? ' To tighten a figure, use Run to precision on the Calculate menu.'
    : '';
  const unsaved = tablesBeingEdited(model);
  // Data that are being edited look as if the figures were theirs.
  const state = unsaved.length
    ? `The figures are those of the saved data: ${unsaved.map(({ name }) => `“${name}”`).join(', ')} ${unsaved.length > 1 ? 'have' : 'has'} unsaved changes.`
    : 'Every case is already up to date — nothing to recompute.';
  notify({
    id: 'calc-up-to-date',
    intent: 'info',
    timeout: 6000,
    title: 'Already calculated',
    body: state + tighten,
  });
}

function tablesBeingEdited(model: Model): DataTable[] {
  const { drafts } = useModelStore.getState();
  return (model.dataTables ?? []).filter(
    ({ id }) => drafts.some(({ place }) => place.table === id) && tableReaders(model, id).length,
  );
}

/** "Calculating 2 networks · 1/3 cases…" */
function labelOf({ dataSets }: Model, { networkIds, caseIds }: CalculationScope) {
  const count = networkIds?.length;
  const networks = count ? `${count} network${count > 1 ? 's' : ''}` : 'all networks';
  return `Calculating ${networks}${casesPart(caseIds, dataSets)}…`;
}

export function casesPart(caseIds: readonly string[], all: readonly unknown[]): string {
  return caseIds.length < all.length ? ` · ${caseIds.length}/${all.length} cases` : '';
}

async function calculateScope(
  model: Model,
  { networkIds, caseIds }: CalculationScope,
  options: CalculateOptions,
) {
  if (!networkIds) return calculatePerCase(model, { ...options, dataSetIds: caseIds, flags: [] });
  const { results, scope, reused } = await calculateScopeWithAncestors(model, {
    ...options,
    targetIds: networkIds,
    dataSetIds: caseIds,
  });
  logReused('[calculate]', scope, reused);
  return results;
}

/** Keeps the particles of each case as soon as it is calculated. */
async function archiveInto(archived: ArchivedCases, model: Model) {
  const plan = await planParticleArchive(model, openModelName());
  return async (caseIds: string[], token: string) => {
    const { ok, failed } = await archiveCaseParticles(model, caseIds, token, plan);
    archived.ok.push(...ok);
    archived.failed.push(...failed);
  };
}

export function logReused(log: string, scope: readonly string[], reused: readonly string[]): void {
  if (!reused.length) return;
  console.info(
    `${log} %d network(s) calculated; %d already-calculated ancestor(s) reused rather than recomputed`,
    scope.length,
    reused.length,
  );
}

/** The results are in the model: notes the run, and tells of it when it took long. */
function afterCalculation(
  { auto, stage }: RunRequest,
  precision: PrecisionRequest | null,
  { engineMs, totalMs }: EngineRunEnd,
) {
  const store = useModelStore.getState();
  store.setLastFullCalcMs(totalMs);
  if (precision) notePrecisionRun(precision, engineMs, !stage);
  else if (!auto && !stage) tellCalculated(engineMs);
  if (totalMs <= AUTO_CALC_LIMIT_MS || !store.autoCalculate) return;
  store.setAutoCalculate(false);
  console.info(
    '[calculate] auto-calc turned off — full calc took %d ms (over the %d ms auto-calc limit)',
    Math.round(totalMs),
    AUTO_CALC_LIMIT_MS,
  );
}

function notePrecisionRun(
  { refine, sharpen, maxParticles }: PrecisionRequest,
  elapsedMs: number,
  opens: boolean,
) {
  const { model, activeCaseId, setLastAccuracyRun, setAccuracyRunOpen } = useModelStore.getState();
  const settings = model.settings?.particle;
  setLastAccuracyRun({
    at: Date.now(),
    dataSetId: activeCaseId,
    target: sharpenTarget(sharpen, refine.target, settings),
    max: maxParticles || refineMaxOf(settings),
    startCount: refine.startCount,
    ...particleSeedOption(settings),
    elapsedMs,
    ...(sharpen && { sharpen }),
  });
  if (opens) setAccuracyRunOpen(true);
}

/** Quicker calculations speak for themselves. */
const TELL_FROM_MS = 5000;

/** Tells of a calculation that took long and left sampling errors; false when there was nothing to tell. */
export function tellCalculated(ms: number, more = ''): boolean {
  const { model, activeCaseId } = useModelStore.getState();
  const shown = caseById(model, activeCaseId) ?? model.dataSets[0];
  if (ms < TELL_FROM_MS || shown?.engine !== 'particle' || !sampledResultCounts(model, shown).sampled)
    return false;
  notify({
    id: 'calc-done',
    intent: 'success',
    timeout: 5000,
    title: `Calculated in ${(ms / 1000).toFixed(ms < 10_000 ? 1 : 0)} s${more}`,
    body: 'Precision is shown beside each statistic. To tighten a figure, use Run to precision on the Calculate menu.',
  });
  return true;
}
