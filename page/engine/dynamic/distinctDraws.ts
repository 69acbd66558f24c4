import type { Case, Model } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import type { NodeResult } from '../../../common/document/resultTypes';
import type { DbnStandIns } from './dbnStandIns';

// Draws that come from a dynamic network may repeat a few values, and the nodes that they reach are then less
// certain than the number of particles says.

/** "<network>|<node>" → how many different draws reach it. */
type DrawCounts = ReadonlyMap<string, number>;

/** By case id, as of the case's last calculation. */
const registered = new Map<string, DrawCounts>();

export function registerDistinctDraws(caseIds: string[], standIns: DbnStandIns): void {
  const counts = standIns.particlePriors.length ? distinctDrawCounts(standIns) : null;
  for (const id of caseIds) {
    if (counts) registered.set(id, counts);
    else registered.delete(id);
  }
}

export function distinctDrawCounts({ model, particlePriors }: DbnStandIns): DrawCounts {
  const next = successors(model);
  const counts = new Map<string, number>();
  for (const { network, nodes, values, law } of particlePriors) {
    const distinct = law ? 0 : new Set(values.map((draw) => JSON.stringify(draw))).size;
    if (!distinct) continue;
    // A set also goes through what is added to it on the way.
    const reached = new Set(nodes.map((node) => `${network}|${node}`));
    for (const key of reached) {
      counts.set(key, Math.min(distinct, counts.get(key) ?? distinct));
      for (const child of next.get(key) ?? []) reached.add(child);
    }
  }
  return counts;
}

function successors({ networks, links = [] }: Model) {
  const pairs = [
    ...networks.flatMap((network) =>
      network.links.map(({ parent, child }) => [`${network.id}|${parent}`, `${network.id}|${child}`]),
    ),
    ...links.map(({ sourceNetwork, sourceNode, targetNetwork, targetNode }) => [
      `${sourceNetwork}|${sourceNode}`,
      `${targetNetwork}|${targetNode}`,
    ]),
  ];
  const next = new Map<string, string[]>();
  for (const [from, to] of pairs) {
    const found = next.get(from);
    if (found) found.push(to);
    else next.set(from, [to]);
  }
  return next;
}

/** The model with the sampling errors that so few different draws leave. */
export function widenErrorsByDistinctDraws(model: Model): Model {
  if (!model.networks.some(isDynamicNetwork)) return model;
  const dataSets = model.dataSets.map((each) => widenedCase(each, registered.get(each.id)));
  return dataSets.every((each, i) => each === model.dataSets[i]) ? model : { ...model, dataSets };
}

function widenedCase(each: Case, counts: DrawCounts | undefined): Case {
  if (!counts?.size) return each;
  const results = each.results.map((result) =>
    widenedResult(result, counts.get(`${result.network}|${result.node}`)),
  );
  return results.every((result, i) => result === each.results[i]) ? each : { ...each, results };
}

function widenedResult(result: NodeResult, distinct: number | undefined): NodeResult {
  const ss = result.summaryStatistics;
  const sd = ss?.standardDeviation;
  if (!distinct || !ss || ss.exact || typeof sd !== 'number' || !Number.isFinite(sd)) return result;
  const particleSamplingError = Math.max(ss.particleSamplingError ?? 0, sd / Math.sqrt(distinct));
  if (particleSamplingError === ss.particleSamplingError && ss.distinctDraws === distinct) return result;
  return { ...result, summaryStatistics: { ...ss, particleSamplingError, distinctDraws: distinct } };
}
