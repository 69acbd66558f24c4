/*
 * Calculates one case of a document and writes the answer as bytes for the client. The planned
 * places are solved with a number of draws, node results are read from them, and a climb, where
 * there is one, says whether another pass with a new count follows. Each finished pass replaces
 * the solved groups, results and widths of the one before; the last of them gives the diagnostics,
 * retained counts and warnings. Results and draws are then handed over to be held for later
 * requests, and a run on part of the networks also drops held ones whose basis has changed.
 */
import type { Case, Model } from '../../common/document/documentTypes';
import type { NetworkDiagnostics, NodeResult } from '../../common/document/resultTypes';
import { distinctDrawCounts, widenedResult } from '../../common/results/distinctDrawCounts';
import type { CaseAnswer } from '../../common/routes/calculationTypes';
import { climbOf, type NetworkWidth, networkWidths } from '../calculation/climb';
import { networkDiagnostics, precisionOf, replicatesBehind } from '../calculation/diagnostics';
import { withReadErrors } from '../calculation/doubts';
import { warningOfFew, widenedByFew } from '../calculation/enoughDraws';
import { basisOf } from '../calculation/heldBasis';
import {
  type CaseRun,
  dropNetwork,
  heldBasis,
  heldNetworkIds,
  holdDraws,
  holdNetwork,
  holdRun,
} from '../calculation/populations';
import type { Solved } from '../calculation/solveInStages';
import {
  type CaseRequest,
  type CaseState,
  type Plan,
  planWithHeld,
  type SolvedGroups,
  solvePlaces,
  wholeWorkOf,
  workOf,
} from '../calculation/solvePlaces';
import { networkContrasts } from '../causal/networkContrasts';
import { engineModelOf } from '../document/engineModel';
import { readCase } from '../document/findings';
import type { SolverContext } from '../document/groupAnswer';
import { type EngineModel, nodeKey } from '../document/networkModel';
import { isStandIn } from '../dynamic/standIns';
import { withDrawnOutside } from '../expressions/drawnOutside';
import { calculatedNodes } from '../results/calculatedNode';
import { spreadNodeResults } from '../results/nodeResult';
import { withPercentile } from '../results/precision';
import { isTooLarge } from '../work/refusal';
import type { TaskContext } from '../work/taskContext';
import { jsonBytes } from '../work/writtenList';

export interface CaseInput extends CaseRequest {
  data: Case;
}

/** A case's answer as the client gets it, and what the whole answer says of all cases. */
export interface WrittenCase {
  text: Uint8Array<ArrayBuffer>;
  /** The smallest effective sample size; infinite where nothing was sampled. */
  ess: number;
  warnings: string[];
}

/** A case's answer, and what is to be told of it. */
interface CalculatedOn extends CaseAnswer {
  /** Networks that could not be calculated, or only roughly, a sentence for each. */
  warnings?: string[];
}

/** Calculates one case on any worker. */
export async function calculateCase(input: CaseInput, context: TaskContext): Promise<WrittenCase> {
  const { model } = await context.documents.read(input.token);
  return writtenCase(await calculateOn(model, input, context));
}

export function writtenCase({ warnings = [], ...answer }: CalculatedOn): WrittenCase {
  // A network without an `ess` counts as infinite, so sizes of 800 and none give 800. With no
  // diagnostics at all the minimum of nothing is Infinity too. The warnings were split off above
  // and are not in the bytes; the caller gets them apart.
  const sizes = Object.values(answer.diagnostics ?? {}).map(({ ess }) => ess ?? Infinity);
  return { text: jsonBytes(answer), ess: Math.min(...sizes), warnings };
}

/** The same for a document at hand. `workers` in the context: they may take pieces of it. */
export async function calculateOn(
  document: Model,
  { data, ...request }: CaseInput,
  context: TaskContext & Pick<SolverContext, 'workers'>,
): Promise<CalculatedOn> {
  const started = performance.now();
  const model = engineModelOf(document, request.particle);
  const setting = readCase(model, data);
  const run: CaseState = { document, model, request, data, setting, solved: new Map() };
  const plan = await planWithHeld(run, String(document.id ?? ''), context);
  const onParticles = new Set(
    model.networks.filter(({ engine }) => engine === 'particle').map(({ id }) => id),
  );
  // Without a climb, as where the request has `evidence`, there is one pass at the count of the
  // settings: `climb?.next` then gives undefined, which ends the loop.
  const climb = request.evidence ? undefined : climbOf(model, data.id);
  let count: number | undefined = climb?.first ?? model.settings.particle.count;
  let results: NodeResult[] = [];
  let widths: NetworkWidth[] = [];
  const lasting = distinctDrawCounts(document, request.particlePrior ?? []);
  // One network that cannot be calculated leaves the others their results.
  const left = new Map<number, string>();
  while (count !== undefined) {
    try {
      // Assigned only once the solve has finished. If a later pass runs out of memory, the groups,
      // results and widths at hand still belong together, to the pass before.
      run.solved = await solvePlaces(run, plan.places, count, context, left);
    } catch (error) {
      if (!climb?.attempts.length || !isTooLarge(error)) throw error;
      // The attempt before is good, only not as precise as asked.
      climb.outOfMemory((error as Error).message);
      break;
    }
    const found = request.logPeOnly ? [] : await resultsOf(model, plan, run.solved, context);
    // Changes `found` in place, so it must come before the steps below that widen the results: the
    // added percentile then goes through them with the others.
    tellSharpenedPercentile(model, found, run.solved);
    const told = widenedByFew(
      document,
      withReadErrors(model, found, run.solved.values()),
      run.solved.values(),
    );
    results = told.map((each) => widenedResult(each, lasting.get(`${each.network}|${each.node}`)));
    // A group may solve several networks together; each of them gets the same value, that of its
    // group.
    const replicates = new Map(
      [...run.solved.values()].flatMap((done) =>
        done.task.group.group.networks.map(
          (index) => [model.networks[index].id, replicatesBehind(done)] as const,
        ),
      ),
    );
    const sampled = results.filter(({ network }) => onParticles.has(network!) && !isStandIn(network!));
    widths = networkWidths(model, setting, sampled, lasting, count, replicates);
    count = climb?.next(widths, sampled, replicates);
    // A further pass solves the planned places again, so its work is announced before it starts.
    // After the last pass nothing is added.
    if (count !== undefined) context.run.expect(wholeWorkOf(model, plan.places, request));
  }

  const solved = plan.places.flatMap((place) => run.solved.get(place) ?? []);
  const diagnostics: Record<string, NetworkDiagnostics> = {};
  const retained: NonNullable<CaseAnswer['retained']> = {};
  for (const done of solved) {
    const dd = done.answer.mode === 'dd';
    for (const network of done.task.group.group.networks.map((index) => model.networks[index])) {
      if (!plan.told.has(network.id)) continue;
      if (!dd || request.evidence) {
        const width = widths.find((each) => each.network === network.id);
        const source = document.networks.find(({ id }) => id === network.id);
        const contrasts = source?.derivedFrom && networkContrasts(source, network, done);
        diagnostics[network.id] = {
          ...networkDiagnostics(done, network, request.particlePrior),
          ...precisionOf(model, network.id, width, climb),
          ...(contrasts && { contrasts }),
        };
      }
      // Not told for `dd`, nor for an answer without variables. The count is that of the solved
      // task: after a pass that ran out of memory it is the count of the pass before, not the one
      // attempted.
      if (!dd && done.answer.variables.length) retained[network.id] = { count: done.task.count };
    }
  }
  const warnings = [...left.values(), ...solved.flatMap(warningOfFew)];
  // With `logPeOnly` the results were left empty, so `keep` is passed over and doesn't replace
  // what is held from earlier runs.
  if (!request.logPeOnly) {
    const { observations, interventions } = data;
    const set = { observations, interventions };
    const ran = { ms: performance.now() - started, widths, diagnostics, data: set };
    const { token, networkIds } = request;
    await keep(document, data, { solved, results, ran, token, partial: !!networkIds }, context);
  }
  return {
    id: data.id,
    results,
    diagnostics,
    ...(Object.keys(retained).length && { retained }),
    ...(climb?.stop && { runStopReason: climb.stop }),
    ...(climb?.sharpen && { sharpen: climb.sharpen }),
    ...(warnings.length && { warnings }),
  };
}

/** Results hold some percentiles; a run that sharpens another one adds it. */
function tellSharpenedPercentile(
  { settings, networks }: EngineModel,
  results: NodeResult[],
  solved: SolvedGroups,
) {
  const { sharpen } = settings.particle;
  if (sharpen?.statistic !== 'percentile' || sharpen.percentile === undefined) return;
  const at = results.findIndex(({ network, node }) => network === sharpen.network && node === sharpen.node);
  const home = networks.find(({ id }) => id === sharpen.network);
  // A position that isn't found becomes −1, and index −1 gives undefined. A network or node that
  // the model doesn't have thus leaves the results as they are.
  const node = home?.nodes[home.positions.get(sharpen.node) ?? -1];
  if (at < 0 || !node) return;
  // Only a group whose positions hold the node's key changes the entry; the others give no
  // variable.
  for (const { task, answer } of solved.values()) {
    const variable = task.group.variables[task.group.positions.get(nodeKey(node)) ?? -1];
    if (variable) results[at] = withPercentile(results[at], sharpen.percentile, variable, answer);
  }
}

async function resultsOf(
  model: EngineModel,
  { places, told }: Plan,
  solved: SolvedGroups,
  context: TaskContext & SolverContext,
): Promise<NodeResult[]> {
  const results: NodeResult[] = [];
  for (const place of places) {
    const done = solved.get(place);
    if (!done) continue;
    const { task, answer } = done;
    const { networks } = task.group.model;
    const asked = task.group.group.networks.some((network) => told.has(networks[network].id));
    // The work of a solved place is accounted for once: handed on with the reading of its results,
    // or marked as done here where there is nothing to read.
    const work = workOf(model, [place]);
    if (asked && answer.variables.length) {
      const all = await spreadNodeResults(task, withDrawnOutside(task, answer), context, work);
      // One network that is to be told is enough for a group to be read, so the results of the
      // others solved with it are taken out here.
      results.push(...all.filter(({ network }) => told.has(network!)));
    } else context.run.done(work);
  }
  return results;
}

/**
 * Holds results and draws for later requests. They are sent before this one's answer, so what is asked next finds them;
 * only a partial run waits, as it must look at what is held already.
 */
async function keep(
  document: Model,
  data: Case,
  {
    solved,
    results,
    ran,
    token,
    partial,
  }: { solved: Solved[]; results: NodeResult[]; ran: CaseRun; token: string; partial: boolean },
  { held }: TaskContext,
) {
  const modelId = String(document.id ?? '');
  const byNetwork = new Map<string, Map<string, NodeResult>>();
  for (const result of results) {
    const own = byNetwork.get(result.network!) ?? new Map<string, NodeResult>();
    byNetwork.set(result.network!, own.set(result.node, result));
  }
  const sent: Promise<unknown>[] = [holdRun(held, modelId, data.id, ran)];
  for (const { task, answer } of solved) {
    const { group, model } = task.group;
    if (!answer.variables.length) continue;
    for (const network of group.networks) {
      const { id } = model.networks[network];
      const own = byNetwork.get(id);
      if (!own) continue;
      const basis = basisOf(data, id, token);
      const nodes = calculatedNodes(task, answer, network, own);
      const found = { basis, engine: group.engine, nodes };
      sent.push(holdNetwork(held, modelId, data.id, id, found));
    }
    // What was only solved for its readers leaves the draws that go with the results held.
    if (group.networks.some((network) => byNetwork.has(model.networks[network].id)))
      sent.push(...holdDraws(held, modelId, data.id, task, answer));
  }
  const all = Promise.all(sent);
  // A whole run goes on without waiting, and the empty catch keeps a failed hold from becoming an
  // unhandled rejection. A partial run awaits the same promise, so there a failure reaches the
  // caller.
  if (!partial) return void all.catch(() => {});
  await all;
  // Of the networks that this run left alone, those stay that are still what they were.
  for (const id of await heldNetworkIds(held, modelId, data.id)) {
    // Say a run for A finds A, B and C held. A was just written and is passed over; B stays if its
    // basis equals the one made from this case and token; C is dropped if its basis differs.
    if (byNetwork.has(id)) continue;
    if ((await heldBasis(held, modelId, data.id, id)) !== basisOf(data, id, token))
      await dropNetwork(held, modelId, data.id, id);
  }
}
