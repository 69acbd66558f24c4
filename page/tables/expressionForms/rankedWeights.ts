import { entryOf } from '../../../common/document/entryOf';
import { joinCall, parseExpressionCall } from '../../../common/expressions/expressionCall';
import { RANKED_AGGREGATIONS, type RankedAggregation } from '../../../common/functions/rankedMeans';
import { numberIn } from '../../model/tables/choiceModels';

/** A mean of ranked parents; all weights are texts. */
export interface RankedWeights {
  agg: RankedAggregation;
  /** By parent. */
  weights: Record<string, string>;
  /** The parents that take part. */
  ids: string[];
  /** The weights of the least and the greatest value; only a mixture has them. */
  mix: MixWeights | null;
}

interface MixWeights {
  min: string;
  max: string;
}

type Bounds = readonly [least: number, most: number];

/** What the weights of the engine's means may be. */
const WEIGHT_BOUNDS: Readonly<Record<RankedAggregation, Bounds>> = {
  wmean: [0.5, 5],
  wmin: [1, 5],
  wmax: [1, 5],
  mixminmax: [0, 5],
};

/** Reads a mean back; null for any other text. */
export function parseRankedWeights(text: string, parents: readonly { id: string }[]): RankedWeights | null {
  const call = parseExpressionCall(text);
  const agg = RANKED_AGGREGATIONS.find(({ key }) => key === call?.token)?.key;
  if (!call || !agg) return null;
  const isParent = (id: string) => parents.some((parent) => parent.id === id);
  const pieces = call.args.filter(Boolean);
  if (agg === 'mixminmax') {
    const [min = '1', max = '1', ...ids] = pieces;
    return { agg, weights: {}, ids: ids.filter(isParent), mix: { min, max } };
  }
  const pairs = pieces.flatMap((id, i) => (i % 2 && isParent(id) ? [[id, pieces[i - 1]] as const] : []));
  return pairs.length
    ? { agg, weights: Object.fromEntries(pairs), ids: pairs.map(([id]) => id), mix: null }
    : null;
}

/** The mean as an expression. `read` is what the form started from: a formula for a weight stays as it was there. */
export function rankedWeightsExpression(
  { agg, weights, ids, mix }: RankedWeights,
  read: RankedWeights | null,
): string {
  const written = (weight?: string, before?: string) => writtenWeight(agg, weight, before);
  if (agg === 'mixminmax')
    return joinCall(agg, [written(mix?.min, read?.mix?.min), written(mix?.max, read?.mix?.max), ...ids]);
  return joinCall(
    agg,
    ids.flatMap((id) => [written(entryOf(weights, id), entryOf(read?.weights, id)), id]),
  );
}

/** The weight as the expression has it: within the bounds of the mean. */
export function writtenWeight(agg: RankedAggregation, weight = '', before?: string): string {
  if (weight === before && numberIn(weight) === undefined) return weight;
  const [least, most] = WEIGHT_BOUNDS[agg];
  return String(Math.min(most, Math.max(least, numberIn(weight) ?? least)));
}
