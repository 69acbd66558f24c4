import type { ExactForm, LawPicture } from '../../../common/document/resultTypes';
import type { Distribution } from '../../../common/results/distribution';
import type { DensityCurve, LawFigures, ParameterFigures } from '../../../common/routes/hypothesisRouteTypes';
import type { ReadNode } from '../../calculation/caseForAnalyses';
import { randomStream } from '../../numeric/random';
import { lawOf } from '../../results/calculatedNode';
import { pictureOfDraws } from '../../results/picture';
import { drawsDistribution, sortDraws } from '../../results/sortedDraws';
import { hasComputedLaw } from '../nodeLaw';

/** A law with draws of equal weight, the same joint ones for all parameters. */
export interface Belief {
  law: Distribution;
  draws: Float64Array;
  /** The exact law, written out. */
  form?: ExactForm;
  /** What it looks like, where a result tells that. */
  picture?: LawPicture;
}

/** A quantity that tests ask about, as the data leave it and as it was before. */
export interface Parameter extends Belief {
  /** How answers name it. */
  node: string;
  label: string;
  exact: boolean;
  /** So many draws of equal weight would tell as much. */
  effective: number;
  /** The error of the mean, where the calculation tells it. */
  meanError?: number;
  prior?: Belief;
}

/** What a calculation says of a node; `draws`: its own, or others of the same law. */
export function parameterOf(
  node: ReadNode,
  named: Pick<Parameter, 'node' | 'label'>,
  draws: (law: Distribution) => Float64Array,
  prior?: Belief,
): Parameter {
  const law = lawOf(node);
  const exact = hasComputedLaw(node);
  return {
    ...named,
    law,
    draws: draws(law),
    exact,
    effective: exact ? Infinity : node.block.effective,
    meanError: node.result.summaryStatistics?.particleSamplingError,
    form: node.known.kind === 'form' ? node.known.form : undefined,
    picture: node.result.summaryStatistics?.picture,
    prior,
  };
}

export function beliefFrom(draws: Float64Array): Belief {
  return { law: drawsDistribution(sortDraws(draws)), draws };
}

/** A law by itself is told by so many even shares of it. */
export const EVEN_DRAWS = 20_000;
/** `purpose` of the random numbers that put them in order. */
const ORDER = 321;

/** Draws that have nothing in common with those of another `order`. */
export function evenDraws({ quantile }: Distribution, order: number): Float64Array {
  const draws = Float64Array.from({ length: EVEN_DRAWS }, (_, i) => quantile((i + 0.5) / EVEN_DRAWS));
  const random = randomStream({ seed: 1, node: order, purpose: ORDER });
  for (let i = EVEN_DRAWS - 1; i > 0; i--) {
    const j = Math.floor(random.uniform() * (i + 1));
    [draws[i], draws[j]] = [draws[j], draws[i]];
  }
  return draws;
}

/** A posterior wider than this share of its prior has learned little. */
const HARDLY_LEARNED = 0.8;

/** The figures of one parameter; its interval leaves out equal tails. */
export function parameterFigures(parameter: Parameter, level: number): ParameterFigures {
  const { node, label, law, exact, effective, meanError, prior } = parameter;
  const sd = Math.sqrt(law.variance);
  const share = prior && sd / Math.sqrt(prior.law.variance);
  return {
    node,
    label,
    ...lawFigures(law, level),
    density: curveOf(parameter, { effective }),
    ...(exact ? { exact } : { meanSe: meanError ?? sd / Math.sqrt(effective) }),
    ...(share !== undefined &&
      Number.isFinite(share) && { sdShareOfPrior: share, notLearned: share > HARDLY_LEARNED }),
  };
}

export function lawFigures(law: Distribution, level: number): LawFigures {
  const { mean, variance, quantile } = law;
  const tail = (1 - level) / 2;
  return {
    mean,
    sd: Math.sqrt(variance),
    lo: quantile(tail),
    hi: quantile(1 - tail),
    q25: quantile(0.25),
    median: quantile(0.5),
    q75: quantile(0.75),
  };
}

/** What a law looks like; without a result's picture, that of its draws, which tell as much as so many of equal weight. */
export function curveOf(
  { picture, draws }: Belief,
  { whole = false, effective = draws.length }: { whole?: boolean; effective?: number } = {},
): DensityCurve | undefined {
  const drawn = picture ?? pictureOfDraws(sortDraws(draws), { whole, effective });
  if (!drawn) return undefined;
  const { points, curve, step } = drawn;
  return {
    x: curve.map(([x]) => x),
    y: curve.map(([, height]) => height),
    ...(points.length && { points }),
    ...(step && { step }),
  };
}
