/*
 * Adds a smooth curve to particle results that have neither a curve, a curve shape nor a picture.
 * Each such result becomes a task. It first looks for a curve that can be had without draws, and
 * only failing that fetches draws from the engine and estimates a density. A few workers share the
 * tasks, and what they find gathers in one map. The model is rebuilt from that map at the end, so
 * the model passed in is never changed.
 */
import type { Case, Model, Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import type { NodeResult } from '../../../common/document/resultTypes';
import { canSmoothResult, sampleDensityCurve } from '../../../common/results/densityCurves';
import { exactOrEngineCurve } from '../../../common/results/resultCurves';
import { nodeInCase } from '../../model/cases/constantsInCase';
import { figureExactness } from '../../model/cases/figureExactness';
import { pausesEvery } from '../../model/document/pageTurns';
import { structuralEntryBounds } from '../../rules/entries/valueBounds';
import { fetchNodeValueSamples, type ValueSampleOptions } from '../routes/analysisRoutes';

/** Enough for a curve, and few enough to leave the engine free for the user. */
const SAMPLE_FETCH_LIMITS = { values: 4000, requests: 4 } as const;

interface SmoothOptions extends Pick<ValueSampleOptions, 'server' | 'token'> {
  /** Which results get theirs; all without it. Asked when it is their turn. */
  isWanted?(caseId: string, result: NodeResult): boolean;
}

/**
 * The model with smooth curves over the sampled results of engines that don't tell what these look like; the same one when
 * there was nothing to add.
 */
export async function addSmoothCurves(
  model: Model,
  { isWanted = () => true, ...options }: SmoothOptions = {},
): Promise<Model> {
  // Keyed by the result object itself, so the rebuild below finds a replacement only while the
  // model still holds that same object.
  const found = new Map<NodeResult, NodeResult>();
  const smooth = async (dataSet: Case, result: NodeResult) => {
    const place = isWanted(dataSet.id, result) && placeOf(model, result);
    if (!place) return;
    // Tried first because it costs no request for draws.
    const smoothCurve = knownCurve(model, dataSet, result, place);
    const curves = smoothCurve
      ? { smoothCurve }
      : canSmoothResult(result, isInteger(place.node)) &&
        (await sampledCurves(model, dataSet, result, place, options));
    // A null or false here leaves the result as it was.
    if (curves) found.set(result, { ...result, ...curves });
  };
  // These are functions, not running promises: nothing is asked of the engine until a worker calls
  // one, which is what keeps the request limit.
  const tasks = model.dataSets
    .filter(({ engine }) => engine === 'particle')
    .flatMap((dataSet) =>
      dataSet.results
        .filter(
          ({ smoothCurve, curveShape, summaryStatistics }) =>
            !summaryStatistics?.picture && !smoothCurve && curveShape === undefined,
        )
        .map((result) => () => smooth(dataSet, result)),
    );
  await runLimited(tasks, SAMPLE_FETCH_LIMITS.requests);
  if (!found.size) return model;
  const dataSets = model.dataSets.map((each) =>
    each.results.some((result) => found.has(result))
      ? { ...each, results: each.results.map((result) => found.get(result) ?? result) }
      : each,
  );
  return { ...model, dataSets };
}

interface Place {
  node: Node;
  network: Network;
}

/** The numeric node that a result belongs to. */
function placeOf({ networks }: Model, { network: networkId, node: nodeId }: NodeResult): Place | undefined {
  // The result's own network is searched first, then all of them, so a result without a network id
  // still finds its node. The first node with the id decides: if it isn't continuous, the search
  // ends there.
  const own = networks.filter(({ id }) => id === networkId);
  for (const network of [...own, ...networks]) {
    const node = network.nodes.find(({ id }) => id === nodeId);
    if (node) return isContinuousNode(node) ? { node, network } : undefined;
  }
  return undefined;
}

function isInteger({ configuration }: Node) {
  return configuration.type === 'IntegerInterval';
}

function knownCurve(model: Model, dataSet: Case, result: NodeResult, { node, network }: Place) {
  // Null sends whole-number nodes on to the sampled way.
  if (isInteger(node)) return null;
  const { state } = figureExactness(model, dataSet, network.id, node.id, result.summaryStatistics);
  return exactOrEngineCurve(result, state === 'unverified');
}

async function sampledCurves(
  model: Model,
  dataSet: Case,
  result: NodeResult,
  { node, network }: Place,
  options: SmoothOptions,
) {
  const { id: caseId, diagnostics, ess } = dataSet;
  const samples = await fetchNodeValueSamples(node.id, result.network, caseId, {
    ...options,
    max: SAMPLE_FETCH_LIMITS.values,
    model,
  });
  // The network's own figure goes before that of the whole case.
  const effective = entryOf(diagnostics, result.network ?? '')?.ess ?? ess;
  const bounds = structuralEntryBounds(nodeInCase(network, node, dataSet));
  return samples && sampleDensityCurve(node, result, samples, effective, bounds);
}

/** Runs the tasks, so many at a time. One that fails stops no other. */
async function runLimited(tasks: readonly (() => Promise<unknown>)[], limit: number): Promise<void> {
  // Shared by all workers. It is read and raised before the first await, so no two take the same
  // task.
  let next = 0;
  const pause = pausesEvery(8);
  const work = async () => {
    while (next < tasks.length) {
      await tasks[next++]().catch(() => {});
      await pause();
    }
  };
  // With 2 tasks and a limit of 4, only 2 workers start.
  await Promise.all(Array.from({ length: Math.min(limit, tasks.length) }, work));
}
