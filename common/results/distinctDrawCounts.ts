import type { Model } from '../document/documentTypes';
import type { NodeResult } from '../document/resultTypes';
import type { ParticlePrior } from '../routes/calculationTypes';

// Draws that come from a dynamic network are few, may repeat values, and have its run's own error. The nodes that they
// reach are then less certain than the number of particles says.

/** "<network>|<node>" → how many different draws reach it. */
export type DrawCounts = ReadonlyMap<string, number>;

/** `model`: with ordinary networks in the places of the dynamic ones, whose nodes the draws are of. */
export function distinctDrawCounts(model: Model, priors: readonly ParticlePrior[]): DrawCounts {
  const counts = new Map<string, number>();
  if (!priors.length) return counts;
  const next = successors(model);
  for (const { network, nodes, values, law, independent } of priors) {
    const distinct = law ? 0 : (independent ?? new Set(values.map((draw) => JSON.stringify(draw))).size);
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

/** The result with the sampling error that so few different draws leave. */
export function widenedResult(result: NodeResult, distinct: number | undefined): NodeResult {
  const statistics = result.summaryStatistics;
  const sd = statistics?.standardDeviation;
  if (!distinct || !statistics || statistics.exact || typeof sd !== 'number' || !Number.isFinite(sd))
    return result;
  const particleSamplingError = Math.max(statistics.particleSamplingError ?? 0, sd / Math.sqrt(distinct));
  if (particleSamplingError === statistics.particleSamplingError && statistics.distinctDraws === distinct)
    return result;
  return { ...result, summaryStatistics: { ...statistics, particleSamplingError, distinctDraws: distinct } };
}
