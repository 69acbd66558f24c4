import type { Model, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { NetworkDiagnostics, NodeResult } from '../../../common/document/resultTypes';
import { type Distribution, storedDistribution } from '../../../common/results/distribution';
import { buildMarginalBins, type MarginalBins, numberBins } from '../../../common/results/marginalBins';
import { percentileGrid } from '../../../common/results/percentileGrid';
import { gridValueAt } from '../../../common/results/percentileReading';
import type { RiskNodeFigures } from '../../../common/routes/riskReportTypes';
import { INTERVAL_Z, intervalHalfWidth } from '../../engine/figures/figureAccuracy';
import { caseById, networkById } from '../../model/document/modelLookUps';
import type { NodeRef } from '../blocks/nodeRefs';
import { DD_PERCENTILE_GRID, RISK_LEVELS } from './riskLevels';

const CURVE_POINTS = 48;

/** The tails of results of which the engine holds no draws, as those of discretisation. */
export function ddRiskFigures(model: Model, caseId: string, refs: readonly NodeRef[]): RiskNodeFigures[] {
  return refs.flatMap((ref) => {
    const found = caseMarginal(model, caseId, ref);
    const law = found && storedDistribution(found.result, found.node.configuration);
    if (!law) return [];
    const { id, name } = found.node;
    const byLevel = (read: (share: number) => number) =>
      Object.fromEntries(RISK_LEVELS.map((level) => [String(level), read(level / 100)]));
    return {
      node: id,
      network: ref.network,
      name,
      n: 0,
      mean: Number.isFinite(law.mean) ? law.mean : null,
      min: law.lower,
      max: law.upper,
      median: law.quantile(0.5),
      var: byLevel(law.quantile),
      cvar: byLevel(law.tailMean),
      percentiles: DD_PERCENTILE_GRID.map((percent): [number, number] => [
        percent,
        law.quantile(percent / 100),
      ]),
      exceedance: exceedanceOf(law),
      ...samplingOf(found.result, entryOf(caseById(model, caseId)?.diagnostics, ref.network ?? '')),
    };
  });
}

/** So finely a tail is looked at. */
const TAIL_PLACES = 40;

/** Where the result itself rests on draws: how many, and how far the figures may be off. */
function samplingOf(
  { summaryStatistics = {} }: NodeResult,
  { particles, ess = particles, replicates }: NetworkDiagnostics = {},
): Partial<RiskNodeFigures> {
  const errors = percentileGrid({ percentiles: summaryStatistics.percentileSamplingErrors });
  if (!errors.length || !particles) return {};
  const byLevel = (read: (level: number) => number) =>
    Object.fromEntries(RISK_LEVELS.map((level) => [String(level), read(level)]));
  // As on the node's card, whose errors make an interval by the number of runs.
  const errorAt = (percent: number) =>
    intervalHalfWidth(gridValueAt(errors, percent), replicates, particles) / INTERVAL_Z;
  return {
    n: particles,
    varSe: byLevel(errorAt),
    // All that lies beyond may be off the same way.
    cvarSe: byLevel((level) => {
      const places = Array.from(
        { length: TAIL_PLACES },
        (_, i) => 100 - ((100 - level) * (i + 0.5)) / TAIL_PLACES,
      );
      return places.reduce((sum, percent) => sum + errorAt(percent), 0) / TAIL_PLACES;
    }),
    beyond: byLevel((level) => ess! * (1 - level / 100)),
  };
}

function exceedanceOf({ lower, upper, above }: Distribution): [number, number][] {
  if (!(upper > lower)) return [];
  return Array.from({ length: CURVE_POINTS }, (_, i) => {
    const x = lower + ((upper - lower) * i) / (CURVE_POINTS - 1);
    return [x, above(x)];
  });
}

interface CaseMarginal {
  node: Node;
  result: NodeResult;
  marginal: MarginalBins;
}

/** A node's numeric result in a case; undefined when it has none. */
export function caseMarginal(model: Model, caseId: string, ref: NodeRef): CaseMarginal | undefined {
  const node = networkById(model, ref.network)?.nodes.find(({ id }) => id === ref.node);
  const result = nodeResultIn(model, caseId, ref);
  const marginal = node && numberBins(result, node.configuration.type === 'IntegerInterval');
  return marginal && result ? { node, result, marginal } : undefined;
}

/** What the figures themselves tell of the distribution, when the case's result is another one by now. */
export function storedMarginal({ percentiles = [], min, max }: RiskNodeFigures): MarginalBins | null {
  const inner = percentiles.filter(([percent]) => percent > 0 && percent < 100);
  const ends = [
    ...(min === undefined ? [] : [[0, min]]),
    ...inner,
    ...(max === undefined ? [] : [[100, max]]),
  ];
  // Equal percentiles are one value that holds all that lies between them.
  const steps = ends.filter(([, value], i) => value !== ends[i - 1]?.[1] || value !== ends[i + 1]?.[1]);
  const ranges = steps.slice(1).map(([percent, high], i) => ({
    label: `${steps[i][1]} - ${high}`,
    value: (percent - steps[i][0]) / 100,
  }));
  return buildMarginalBins(ranges, false);
}

/** By network and node, else the only result of a node with this id. */
function nodeResultIn(model: Model, caseId: string, { node, network }: NodeRef): NodeResult | undefined {
  const sameId = caseById(model, caseId)?.results?.filter((result) => result.node === node) ?? [];
  return sameId.find((result) => result.network === network) ?? (sameId.length === 1 ? sameId[0] : undefined);
}
