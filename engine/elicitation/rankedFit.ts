import { BOOLEAN_STATE_NAMES } from '../../common/document/booleanStates';
import { entryOf } from '../../common/document/entryOf';
import { RANKED_AGGREGATIONS, type RankedAggregation } from '../../common/functions/rankedMeans';
import type {
  ElicitationFitRequest,
  FitAlternative,
  FitFactor,
  FitSuggestion,
  FitTerm,
} from '../../common/routes/elicitationRouteTypes';
import { type CaseFit, isKnown, missingEffects, openColumns, statusOf } from './caseFit';
import { designColumns, type Parts, partKey, rowOf, statePosition } from './design';
import { caseWords, nameOf, weightOf } from './expertAnswers';
import { isPinned, leastSquares, openDirections } from './leastSquares';
import {
  closestCurve,
  curveExpression,
  curveShares,
  type RankedCurve,
  type RankedParent,
  withBestVariance,
} from './rankedCurve';
import { judgeShares, readShares, type ShareAnswers, shareContradictions } from './shareAnswers';
import { linkSuggestion } from './suggestions';

/** An answer that stays so far off is not followed at all. */
const FAR = 0.1;
/** Mean divergence by which another function follows the answers clearly better. */
const CLEARLY = 0.03;

/** A ranked node: one normal curve, moved by a mean of the parents. */
export function fitRanked(request: ElicitationFitRequest, parts?: Parts): CaseFit {
  const { child, model } = request;
  const parents = request.parents.filter(({ id }) => !parts?.by.includes(id));
  const states = child.states ?? [];
  const read = readShares(request);
  const { answers, shares } = read;
  const weights = answers.map(weightOf);
  const steps = Object.fromEntries(parents.map(({ id }) => [id, 'equalSteps' as const]));
  const columns = designColumns(parents, [], { shapes: {}, codings: steps }, parts);
  const rows = answers.map(({ config }) => rowOf(columns, config));
  const open = openDirections(rows, columns.length);
  const isOpen = openColumns(open, columns);
  const positionsOf = (config: Record<string, string | number>) =>
    parents.map((factor) => Math.max(0, statePosition(factor, entryOf(config, factor.id))));
  const partOf = (config: Record<string, string | number>) =>
    parts ? parts.parts.findIndex(({ key }) => key === partKey(config, parts.by)) : 0;
  const samples = answers.map(({ config }, i) => ({
    positions: positionsOf(config),
    part: partOf(config),
    shares: shares[i],
    weight: weights[i],
  }));

  const intercepts = columns.length - parents.length;
  const slopes = leastSquares(rows, shares.map(centreOf), weights).coefficients;
  const ranked = parents.map((factor, i) =>
    rankedParent(factor, slopes[intercepts + i], isReversed(request, factor)),
  );
  const tried = RANKED_AGGREGATIONS.map(({ key, label }) => {
    const { curve, divergence } = closestCurve(key, ranked, samples, intercepts);
    return { key, label, curve, score: divergence };
  });
  const best =
    tried.find(({ key }) => key === model.link) ?? tried.reduce((a, b) => (b.score < a.score - 1e-4 ? b : a));
  const alternatives = tried.map(({ key, label, score }): FitAlternative => {
    const chosen = key === best.key;
    return {
      axis: 'link',
      value: key,
      label,
      chosen,
      score,
      nearTie: !chosen && score < best.score * 1.1 + 1e-3,
    };
  });
  const curve = samples.length ? withBestVariance(best.curve, ranked, samples) : best.curve;
  const conflicts = shareContradictions(read, request);
  const figures: CaseFit['figures'] = (config) =>
    isPinned(rowOf(columns, config), open)
      ? {
          probabilities: [...curveShares(curve, ranked, positionsOf(config), states.length, partOf(config))],
        }
      : undefined;
  const judged = judgeShares(
    read,
    ({ config }) => figures(config)?.probabilities,
    (said, fitted) => said.every((share, s) => Math.abs(share - fitted[s]) <= FAR),
  );
  return {
    status: statusOf(rows, columns.length, open, conflicts),
    family: 'TNormal',
    link: best.key,
    columns,
    terms: termsOf(curve, parents, isOpen.slice(intercepts)),
    answers: judged,
    missing: missingEffects(isOpen, columns, request.parents),
    conflicts,
    suggestions: [...linkSuggestion(alternatives, CLEARLY), ...handOffs(judged, read, request)],
    messages: ranked
      .filter(({ reversed }) => reversed)
      .map(
        ({ id }) =>
          `${nameOf(parents.find((factor) => factor.id === id)!)} counts the other way round: more of it means less of the node.`,
      ),
    alternatives,
    figures,
    expression(part) {
      const place = parts ? parts.parts.findIndex(({ key }) => key === part) : 0;
      return answers.length && isKnown(columns, isOpen, part) ? curveExpression(curve, ranked, place) : null;
    },
  };
}

/** `slope`: how far a step of the parent moves the node. */
export function rankedParent(
  { id, type, states = [] }: Pick<FitFactor, 'id' | 'type' | 'states'>,
  slope: number,
  reversed = slope < -1e-3,
): RankedParent {
  // Formulas name the states of a yes/no parent by position.
  const named = type === 'Boolean' ? [...BOOLEAN_STATE_NAMES] : states;
  // Rounding would lead searches from equal pulls different ways.
  const pull = Number((Math.abs(slope) * states.length).toPrecision(6));
  return { id, states: named, ranked: type === 'Ranked', reversed, pull };
}

/** The mean place of a column on the scale from 0 to 1. */
export function centreOf(shares: ArrayLike<number>): number {
  let sum = 0;
  for (let i = 0; i < shares.length; i++) sum += (shares[i] * (i + 0.5)) / shares.length;
  return sum;
}

/** What the expert said about the factor goes before what the answers look like. */
function isReversed({ constraints = [] }: ElicitationFitRequest, { id }: FitFactor) {
  const direction = constraints.find(({ parent }) => parent === id)?.direction;
  return direction && direction === 'decreasing';
}

function termsOf(
  { aggregation, weights, variance }: RankedCurve,
  parents: FitFactor[],
  isOpen: boolean[],
): FitTerm[] {
  const weight = (key: string, label: string, value: number): FitTerm => ({
    key,
    label,
    kind: 'weight',
    value,
    effect: { kind: 'weight', value },
  });
  const mixture = (name: RankedAggregation, label: string, i: number) =>
    weight(`mixminmax:${name}`, label, weights[i]);
  return [
    ...(aggregation === 'mixminmax'
      ? [mixture('wmin', 'The weakest factor', 0), mixture('wmax', 'The strongest factor', 1)]
      : parents.map(({ id }, i) => ({
          ...weight(id, id, weights[i]),
          parent: id,
          ...(isOpen[i] && { identified: false }),
        }))),
    { key: 'variance', label: 'Spread', kind: 'variance', value: variance },
  ];
}

function handOffs(
  judged: CaseFit['answers'],
  { answers, shares }: ShareAnswers,
  { parents }: ElicitationFitRequest,
): FitSuggestion[] {
  return judged.flatMap(({ id, fitted }) => {
    const at = answers.findIndex((answer) => answer.id === id);
    const far = Math.max(...shares[at].map((share, s) => Math.abs(share - fitted.probabilities![s])));
    if (far <= FAR) return [];
    const message = `No ranked function comes near the answer for ${caseWords(answers[at].config, parents)}: it is ${Math.round(far * 100)} in 100 off.`;
    return [{ kind: 'handOff' as const, message, answer: id }];
  });
}
