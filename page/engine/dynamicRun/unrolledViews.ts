/*
 * Calculates networks that were written out step by step by sending them, case by case, to the
 * route of the dynamic network they came from. `answerUnrolledViews` only collects a report of
 * answers, refusals and pending writes; `applyUnrolledWrites` later puts the results into the
 * store, checking each write against the model it was asked about. The same report then tells
 * which views need no ordinary calculation and what the user is told. A view the route cannot take
 * is left to the ordinary calculation.
 */
import type { Model, Network, NetworkLink, Observation } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import { particleCountOf, particleSeedOption } from '../../../common/document/particleSettings';
import type { CumulativeShares, NetworkDiagnostics, NodeResult } from '../../../common/document/resultTypes';
import type { DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { hasSameBasis } from '../../model/basis/basis';
import { networkNeedsCalc } from '../../model/cases/caseCalcStatus';
import { caseById } from '../../model/document/modelLookUps';
import { hasNormalLaws, summaryNodeResult } from '../../model/dynamic/dbnNodeResults';
import { jsonKey } from '../../model/dynamic/stepKeys';
import { unrolledViewsOf } from '../../model/dynamic/writeOutNetworks';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { calculateDbnView } from '../routes/dbnRoutes';
import { writeNodeResults } from './downstreamAnswers';
import { plannedStepNow } from './dynamicStepKeys';
import { refusalWithNames } from './refusalNames';

// A dynamic network that was written out step by step is answered by the dynamic network's own route: the same answers,
// in a fraction of the time that ordinary networks of that size take.

interface UnrolledViewRequest {
  /**
   * `unrolledFrom` is left out because it only ties a view to its plan here, on the client.
   */
  networks: Omit<Network, 'unrolledFrom'>[];
  /** Between the view's networks. */
  links: NetworkLink[];
  aliases: Record<string, unknown>;
  observations: Pick<Observation, 'network' | 'node' | 'entries'>[];
}

/** The engine's answer for a view. */
export interface ViewAnswer {
  accepted?: boolean;
  /**
   * Keyed by node id across all views of the request, without the network's id.
   */
  nodes?: Record<string, ViewNodeAnswer>;
  reason?: string;
  exact?: string;
  method?: string;
  route?: string;
}

/** `sampled` false marks an exact answer. */
export type ViewNodeAnswer =
  | { kind: 'discrete'; states: string[]; probabilities: number[]; errors?: number[]; sampled?: boolean }
  | {
      kind: 'continuous';
      /**
       * A number here, 0 included, overrides mean and spread; null counts as not observed.
       */
      observed?: number | null;
      mean?: number;
      sd?: number;
      bands?: number[];
      density?: [number[], number[]];
      cumulative?: CumulativeShares;
      particleSamplingError?: number;
      sampled?: boolean;
    };

interface ViewAnswerReport {
  /**
   * `cases` counts the answers, not the cases of the model; `label` is that of the last one
   * answered.
   */
  answered: { dbn: string; name: string; cases: number; label: string }[];
  /**
   * A network can stand in both lists, when some cases were answered before one was refused.
   */
  declined: { dbn: string; name: string; reason: string }[];
  writes: ViewWrite[];
}

/**
 * An answer waiting to be stored. It keeps the model it was computed from, so that a change made
 * in the meantime can be noticed before writing.
 */
interface ViewWrite {
  /** The model that was asked about. */
  model: Model;
  caseId: string;
  networkIds: string[];
  results: NodeResult[];
}

/**
 * Begins in lower case because it is shown after a colon in the notification.
 */
const ONE_WAY =
  'its networks are linked One-way (each learns only from the steps up to it), which is not the dynamic network’s answer. Unroll it with Combined links to have it answered in seconds.';

/** Has the views that lack results answered, all with `force`. Rejects only when the signal was aborted. */
export async function answerUnrolledViews(
  signal: AbortSignal,
  { force = false, only }: { force?: boolean; only?: ReadonlySet<string> } = {},
): Promise<ViewAnswerReport> {
  const report: ViewAnswerReport = { answered: [], declined: [], writes: [] };
  // This copy fixes which networks and cases are gone through; what is sent for a case is read
  // afresh each time.
  const { model } = useModelStore.getState();
  for (const network of model.networks) {
    const { id } = network;
    // A view is never asked for itself, only through the dynamic network it was written out from.
    const isAsked = isDynamicNetwork(network) && !network.unrolledFrom && (!only || only.has(id));
    if (!isAsked || !unrolledViewsOf(model, id).length) continue;
    const { step } = plannedStepNow(id);
    // Without a plan, with links from outside the views, or with a node that has a series, the
    // network is passed over. It then has no entry in the report, unlike a refusal, which has a
    // reason.
    if (step && !readsOthers(model, id) && !step.nodes.some(({ series }) => series))
      await answerViews(network, step);
  }
  return report;

  async function answerViews(network: Network, step: DbnStepPlan) {
    const { id: dbn, name } = network;
    let cases = 0;
    let label = '';
    for (const { id: caseId } of model.dataSets) {
      // One request at a time: the next case starts only after the answer to this one.
      const answer = await answerCase(dbn, caseId, step);
      // Null means that there was nothing to ask, so the case counts neither as answered nor as
      // declined.
      if (!answer) continue;
      if ('reason' in answer) {
        report.declined.push({ dbn, name, reason: refusalWithNames(answer.reason, network) });
        // The first refusal ends the network's turn and the remaining cases are not tried. Writes
        // already collected stay in the report.
        break;
      }
      report.writes.push(answer.write);
      label = answer.label;
      cases++;
    }
    if (cases) report.answered.push({ dbn, name, cases, label });
  }

  async function answerCase(
    dbn: string,
    caseId: string,
    step: DbnStepPlan,
  ): Promise<{ write: ViewWrite; label: string } | { reason: string } | null> {
    // The store may have changed while an earlier answer was awaited, so the request is built from
    // the model as it is now.
    const { model: now } = useModelStore.getState();
    const views = unrolledViewsOf(now, dbn);
    // The views are answered together, so one view without results is enough to send them all.
    // With `force` they are sent in any case.
    if (!force && !views.some((view) => networkNeedsCalc(view, caseById(now, caseId)))) return null;
    // The plan dates from the start of the network's turn. Views written out anew since then carry
    // another key and give no request.
    const request = unrolledViewRequest(now, dbn, caseId, jsonKey(step));
    if (!request) return null;
    // Checked before the request, so that no engine time is spent on an answer that would not be
    // used.
    if (request.links.some(({ type }) => type === 'MarginalForward')) return { reason: ONE_WAY };
    try {
      const settings = now.settings?.particle;
      const options = { particles: particleCountOf(settings), ...particleSeedOption(settings) };
      const { view } = (await calculateDbnView(step, request, options, signal)) as { view?: ViewAnswer };
      const results = view && viewResults(request, view);
      const networkIds = request.networks.map(({ id }) => id);
      // `now` is stored, not the copy from the start, because the answer holds for exactly this
      // model.
      if (results) return { write: { model: now, caseId, networkIds, results }, label: viewRouteLabel(view) };
      const unanswered = view
        ? 'not every node of the view was answered'
        : 'this engine does not answer unrolled views yet';
      // A reason from the engine comes first; the general ones serve where it gave none.
      return { reason: view?.reason ?? unanswered };
    } catch (error) {
      // An abort ends the whole run, and the report collected so far is lost with it. Other
      // failures become the reason for leaving this network to the ordinary calculation.
      if (signal.aborted) throw error;
      return { reason: (error as Error).message };
    }
  }
}

/** The view has links of its own to what the dynamic network reads. */
function readsOthers(model: Model, dynamicNetworkId: string): boolean {
  // Links between two views or out of a view do not count; one link from another network into a
  // view is enough.
  const views = new Set(unrolledViewsOf(model, dynamicNetworkId).map(({ id }) => id));
  return !!model.links?.some(
    ({ sourceNetwork, targetNetwork }) => views.has(targetNetwork) && !views.has(sourceNetwork),
  );
}

/** What the engine is sent for a case; null when a view was written out from another plan than this key's. */
function unrolledViewRequest(
  model: Model,
  dynamicNetworkId: string,
  caseId: string,
  key: string,
): UnrolledViewRequest | null {
  const views = unrolledViewsOf(model, dynamicNetworkId);
  // One view with another key rules out the whole set, since the views are answered as a unit.
  if (!views.length || views.some(({ unrolledFrom }) => unrolledFrom!.key !== key)) return null;
  const isView = (id: string | undefined) => views.some((view) => view.id === id);
  // Links are kept only if both ends are views. The aliases are taken from the first view alone.
  // Observations that belong to a constant are dropped, as are those of other networks.
  return {
    networks: views.map(({ unrolledFrom: _, ...network }) => network),
    links: (model.links ?? []).filter(
      ({ sourceNetwork, targetNetwork }) => isView(sourceNetwork) && isView(targetNetwork),
    ),
    aliases: views[0].unrolledFrom!.aliases ?? {},
    observations: (caseById(model, caseId)?.observations ?? [])
      .filter(({ network, constantName }) => isView(network) && !constantName)
      .map(({ network, node, entries }) => ({ network, node, entries })),
  };
}

/** The answer as results of every node of the view; null when one is missing. */
function viewResults({ networks }: UnrolledViewRequest, view: ViewAnswer): NodeResult[] | null {
  // An answer without `accepted` is treated as a refusal, even if it holds nodes.
  if (!view.accepted || !view.nodes) return null;
  const results = networks.flatMap(({ id, nodes }) => nodes.map((node) => viewNodeResult(id, node.id, view)));
  // One missing node voids the whole answer, so a view is never stored half filled.
  return results.every((result) => result !== null) ? results : null;
}

/**
 * Looks for an answer under the node's own id first and then without the "_carry" ending, so that
 * `x_0_carry` is served by the answer for `x_0`. Null means that there is none or that no result
 * could be made of it.
 */
function viewNodeResult(
  network: string,
  node: string,
  { nodes: answers = {}, route }: ViewAnswer,
): NodeResult | null {
  // A value that is handed on to a later network is the value itself.
  const answer = entryOf(answers, node) ?? entryOf(answers, node.replace(/_carry$/, ''));
  if (!answer) return null;
  // Only an explicit false counts as exact; an answer that says nothing about sampling does not.
  // When it is false, spreading `exact` adds nothing.
  const exact = answer.sampled === false && { exact: true };
  if (answer.kind === 'discrete') {
    const { states, probabilities, errors } = answer;
    // A state for which the engine sent no share gets 0, so that every state has a value.
    const resultValues = states.map((label, i) => ({ label, value: probabilities[i] ?? 0 }));
    // An exact answer carries no sampling errors, even if some were sent.
    const summaryStatistics = exact || (errors && { stateSamplingErrors: errors });
    return { network, node, resultValues, ...(summaryStatistics && { summaryStatistics }) };
  }
  const normal = !!exact && hasNormalLaws({ route });
  // Tested by type because an observed 0 is a value too. An observed 4 becomes mean 4 with spread
  // 0, whatever else was sent.
  const figures =
    typeof answer.observed === 'number' ? { mean: answer.observed, sd: 0 } : { ...answer, normal };
  const result = summaryNodeResult(node, { ...figures, ...exact });
  return result && { ...result, network };
}

function viewRouteLabel({ exact, method, route }: ViewAnswer): string {
  // The first text that is not empty wins: with `exact` set to "exact", the label ends in "route:
  // exact".
  return `Calculated by its dynamic network’s route: ${exact || method || route || 'its dynamic network’s route'}`;
}

/** Puts the answers into their cases, but for those whose case or networks have changed since. */
export function applyUnrolledWrites({ writes }: ViewAnswerReport): void {
  // Each write is judged by itself: one case that was changed meanwhile loses its answer, while
  // the others are still stored.
  for (const { model, caseId, networkIds, results } of writes)
    if (hasSameBasis(model, useModelStore.getState().model, { networkIds, caseIds: [caseId] }))
      writeNodeResults(caseId, results, viewDiagnostics(model, networkIds, results));
}

/** The route is the particle engine's, whichever engine the model has. */
function viewDiagnostics(model: Model, networkIds: string[], results: NodeResult[]) {
  const particles = particleCountOf(model.settings?.particle);
  // One result that is not exact makes its whole network "fixed"; other networks are not affected
  // by it.
  const isExact = (id: string) =>
    results.every(({ network, summaryStatistics }) => network !== id || summaryStatistics?.exact);
  return Object.fromEntries(
    networkIds.map((id): [string, NetworkDiagnostics] => [
      id,
      { particles, accuracy: isExact(id) ? 'exact' : 'fixed' },
    ]),
  );
}

/** The views that need no other calculation: they were answered in every case that was asked about. */
export function answeredViewNetworks({ answered, declined }: ViewAnswerReport): Set<string> {
  const { model } = useModelStore.getState();
  // A refusal in any case sends all views of that network to the ordinary calculation, including
  // the cases that were answered.
  const whole = answered.filter(({ dbn }) => !declined.some((each) => each.dbn === dbn));
  return new Set(whole.flatMap(({ dbn }) => unrolledViewsOf(model, dbn).map(({ id }) => id)));
}

export function notifyUnrolledViews({ answered, declined }: ViewAnswerReport): void {
  // Both loops use the same id for a network. If it was answered in part and then declined, the
  // reason comes last.
  for (const { dbn, name, label } of answered)
    notify({
      id: `view-${dbn}`,
      intent: 'success',
      timeout: 8000,
      title: `${name} (unrolled) calculated`,
      body: `${label}. The same answers as the dynamic network, step by step.`,
    });
  for (const { dbn, name, reason } of declined)
    notify({
      id: `view-${dbn}`,
      intent: 'info',
      timeout: 12_000,
      title: `${name} (unrolled) is calculated as ordinary networks`,
      body: `Its dynamic network’s route did not take it: ${reason}`,
    });
}
