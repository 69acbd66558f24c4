import type { Model } from '../document/documentTypes';
import type { NodeResult, SummaryStatistics } from '../document/resultTypes';
import type { ParticlePrior } from '../routes/calculationTypes';
import { percentileGrid } from './percentileGrid';
import { gridValueAt } from './percentileReading';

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
  if (!distinct || !statistics || statistics.exact) return result;
  const sd = statistics.standardDeviation;
  if (typeof sd !== 'number') return withStateErrors(result, distinct);
  if (!Number.isFinite(sd)) return result;
  const particleSamplingError = Math.max(statistics.particleSamplingError ?? 0, sd / Math.sqrt(distinct));
  if (particleSamplingError === statistics.particleSamplingError && statistics.distinctDraws === distinct)
    return result;
  return {
    ...result,
    summaryStatistics: {
      ...statistics,
      particleSamplingError,
      ...(statistics.percentileSamplingErrors && {
        percentileSamplingErrors: withPercentileErrors(statistics, distinct),
      }),
      distinctDraws: distinct,
    },
  };
}

/** So many draws may have their percentile at places that are really a little below or above it. */
function withPercentileErrors(statistics: SummaryStatistics, distinct: number): Record<string, number> {
  const grid = percentileGrid(statistics);
  return Object.fromEntries(
    Object.entries(statistics.percentileSamplingErrors!).map(([percent, error]) => {
      const at = Number(percent);
      const way = Math.sqrt((at * (100 - at)) / distinct);
      const value = gridValueAt(grid, at);
      const below = value - gridValueAt(grid, at - way);
      const above = gridValueAt(grid, at + way) - value;
      return [percent, Math.max(error, below, above)];
    }),
  );
}

function withStateErrors(result: NodeResult, distinct: number): NodeResult {
  const { resultValues, summaryStatistics: statistics = {} } = result;
  if (statistics.distinctDraws === distinct) return result;
  const shares = resultValues.map(({ value }) => value);
  const stateSamplingErrors = shares.map((share, state) =>
    Math.max(statistics.stateSamplingErrors?.[state] ?? 0, Math.sqrt((share * (1 - share)) / distinct)),
  );
  const particleRelativeError = Math.max(
    statistics.particleRelativeError ?? 0,
    relativeStateError(shares, distinct),
  );
  return {
    ...result,
    summaryStatistics: {
      ...statistics,
      stateSamplingErrors,
      particleRelativeError,
      distinctDraws: distinct,
    },
  };
}

/** The largest error of the states' probabilities against their size, as so many different draws leave it. */
export function relativeStateError(shares: readonly number[], distinct: number): number {
  const spreads = shares.map((share) => Math.sqrt(Math.max(0, share * (1 - share))));
  return (
    Math.max(0, ...spreads.map((spread, state) => spread && spread / Math.max(shares[state], spread))) /
    Math.sqrt(distinct)
  );
}
