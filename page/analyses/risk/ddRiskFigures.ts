import type { Model, Node } from '../../../common/document/documentTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import {
  binsPercentile,
  binsQuantile,
  buildMarginalBins,
  type MarginalBins,
  marginalBins,
} from '../../../common/results/marginalBins';
import { caseById, networkById } from '../../model/store/storeModelHelpers';
import type { NodeRef } from '../blocks/nodeRefs';
import { DD_PERCENTILE_GRID, RISK_LEVELS } from './riskLevels';
import type { RiskNodeFigures } from './riskReport';
import { meanFromBins, tailMeanFromBins } from './tailFigures';

const CURVE_POINTS = 48;

/** The tails of a case that was calculated by discretisation, read from its own results. */
export function ddRiskFigures(model: Model, caseId: string, refs: readonly NodeRef[]): RiskNodeFigures[] {
  return refs.flatMap((ref) => {
    const found = caseMarginal(model, caseId, ref);
    if (!found) return [];
    const { node, result, marginal } = found;
    const { vmin, vmax } = marginal;
    const byLevel = (read: (marginal: MarginalBins, level: number) => number) =>
      Object.fromEntries(RISK_LEVELS.map((level) => [String(level), read(marginal, level)]));
    const mean = result.summaryStatistics?.mean;
    return {
      node: node.id,
      network: ref.network,
      name: node.name,
      n: 0,
      mean: typeof mean === 'number' && Number.isFinite(mean) ? mean : meanFromBins(marginal),
      min: vmin,
      max: vmax,
      median: binsQuantile(marginal, 50),
      var: byLevel(binsQuantile),
      cvar: byLevel(tailMeanFromBins),
      percentiles: DD_PERCENTILE_GRID.map((percent): [number, number] => [
        percent,
        binsQuantile(marginal, percent),
      ]),
      exceedance: exceedanceOf(marginal),
    };
  });
}

function exceedanceOf(marginal: MarginalBins): [number, number][] {
  const { vmin, vmax } = marginal;
  if (!(vmax > vmin)) return [];
  return Array.from({ length: CURVE_POINTS }, (_, i) => {
    const x = vmin + ((vmax - vmin) * i) / (CURVE_POINTS - 1);
    return [x, Math.min(1, Math.max(0, 1 - binsPercentile(marginal, x) / 100))];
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
  const marginal = node && marginalBins(result?.resultValues, node.configuration.type === 'IntegerInterval');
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
