import type { ElicitationFitRequest, FitTerm } from '../../common/routes/elicitationRouteTypes';
import {
  type CaseFit,
  constraintConflicts,
  expectedSigns,
  missingEffects,
  openColumns,
  statusOf,
} from './caseFit';
import { fitWithChecks } from './checkAnswers';
import { chooseDesign } from './chooseDesign';
import { type Column, type Parts, predictorTerms, rowOf } from './design';
import { isPinned, openDirections } from './leastSquares';
import { fitNoisyOr, noisyOrBlocker } from './noisyOrFit';
import { fitOdds, oddsShares } from './oddsRegression';
import { judgeShares, readShares, type ShareAnswers, shareContradictions } from './shareAnswers';
import { linkSuggestion, suggestionsFor } from './suggestions';
import { sumText } from './writing';

/** Squared standard errors by which another way of combining the factors fits clearly better. */
const CLEARLY = 8;
/** Below this difference both ways fit about as well. */
const AS_GOOD = 0.5;
/** Two ways that both meet every answer differ by no more. */
const ROUNDING = 1e-6;

/** A node with named states: by odds that each factor multiplies, or by causes that can each bring it about. */
export function fitDiscrete(request: ElicitationFitRequest, parts?: Parts): CaseFit {
  const { link = 'auto' } = request.model;
  const blocker = noisyOrBlocker(request, parts);
  const fitBy = (method: (asked: ElicitationFitRequest, read: ShareAnswers, parts?: Parts) => CaseFit) =>
    fitWithChecks(request, parts, {
      fitTo: (asked) => method(asked, readShares(asked), parts),
      judge: (answer, { probabilities }) =>
        judgeShares(readShares({ ...request, answers: [answer] }), () => probabilities)[0],
    });
  const odds = fitBy(fitByOdds);
  if (link === 'noisyOr' && blocker) return { ...odds, messages: [...odds.messages, blocker] };
  if (blocker) return odds;
  const causes = fitBy(fitNoisyOr);
  const fits = [
    { value: 'logit', label: 'Each factor multiplies the odds', fit: odds, score: misfitOf(odds) },
    { value: 'noisyOr', label: 'Each factor can cause it on its own', fit: causes, score: misfitOf(causes) },
  ];
  const best =
    fits.find(({ value }) => value === link) ??
    (fits[1].score < fits[0].score - ROUNDING ? fits[1] : fits[0]);
  const alternatives = fits.map(({ value, label, score }) => {
    const chosen = value === best.value;
    return {
      axis: 'link' as const,
      value,
      label,
      chosen,
      score,
      nearTie: !chosen && score < best.score + AS_GOOD,
    };
  });
  const suggestions = [...linkSuggestion(alternatives, CLEARLY), ...best.fit.suggestions];
  return { ...best.fit, suggestions, alternatives: [...alternatives, ...best.fit.alternatives] };
}

function misfitOf({ answers }: CaseFit) {
  return answers.reduce((sum, { residual }) => sum + residual * residual, 0);
}

function fitByOdds(request: ElicitationFitRequest, read: ShareAnswers, parts?: Parts): CaseFit {
  const { child, parents, interactions = [] } = request;
  const states = child.states ?? [];
  const { answers, shares, weights } = read;
  const configs = answers.map(({ config }) => config);
  const odds = states.slice(1).map((_, s) => s + 1);
  const { columns, alternatives, messages } = chooseDesign(
    parents,
    interactions,
    {
      configs,
      values: odds.map((s) => shares.map((share) => Math.log(share[s] / share[0]))),
      weights: odds.map((s) =>
        shares.map((share, r) => (weights[r] * share[s] * share[0]) / (share[s] + share[0])),
      ),
    },
    parts,
  );
  const rows = configs.map((config) => rowOf(columns, config));
  const open = openDirections(rows, columns.length);
  const isOpen = openColumns(open, columns);

  // Where the true state stands first, the odds against it fall when it rises.
  const turn = read.trueState === 0 ? -1 : 1;
  const signs = expectedSigns(columns, request);
  const free = odds.map(() => columns.map(() => true));
  const held = new Set<Column>();
  let coefficients = fitOdds(rows, shares, weights, free);
  for (let round = 0; round < columns.length; round++) {
    let changed = false;
    coefficients.forEach((each, s) => {
      each.forEach((b, i) => {
        if (!free[s][i] || b * signs[i] * turn >= -1e-6) return;
        free[s][i] = false;
        held.add(columns[i]);
        changed = true;
      });
    });
    if (!changed) break;
    coefficients = fitOdds(rows, shares, weights, free);
  }

  const conflicts = [...shareContradictions(read, request), ...constraintConflicts(held, request)];
  const status = statusOf(rows, columns.length, open, conflicts);
  const figures: CaseFit['figures'] = (config) => {
    const row = rowOf(columns, config);
    return isPinned(row, open) ? { probabilities: oddsShares(coefficients, row) } : undefined;
  };
  const judged = judgeShares(read, ({ config }) => figures(config)?.probabilities);
  return {
    status,
    link: 'logit',
    columns,
    coefficients,
    terms: odds.flatMap((s) =>
      columns.map((column, i) =>
        oddsTerm(column, coefficients[s - 1][i], isOpen[i], s, read.trueState, states),
      ),
    ),
    answers: judged,
    missing: missingEffects(isOpen, columns, parents),
    conflicts,
    suggestions: suggestionsFor(request, judged, parts),
    messages,
    alternatives,
    figures,
    expression(part) {
      const pinned = columns.every(
        (column, i) => !isOpen[i] || (column.part !== undefined && column.part !== part),
      );
      if (!pinned || !answers.length) return null;
      const predictors = coefficients.map((each) => sumText(predictorTerms(columns, each, part)));
      return `MultinomialLogit(${predictors.join(', ')})`;
    },
  };
}

/** `odds`: the state whose odds against the first the term moves. */
export function oddsTerm(
  { key, label, parent, state, intercept, shape }: Column,
  value: number,
  open: boolean,
  odds: number,
  trueState: number,
  states: string[],
): FitTerm {
  const kind =
    shape === 'log'
      ? 'perDoubling'
      : shape === 'linear'
        ? 'perUnit'
        : shape === 'loglog'
          ? 'elasticity'
          : 'oddsRatio';
  // With two states the odds need no name, unless they are those against the state that is asked about.
  const named = states.length > 2 || trueState !== 1;
  return {
    key: named ? `${key}@${states[odds]}` : key,
    label,
    kind: intercept ? 'intercept' : 'effect',
    value,
    ...(!intercept && { effect: { kind, value: kind === 'elasticity' ? value : Math.exp(value) } }),
    ...(parent && { parent }),
    ...(state !== undefined && { state }),
    ...(open && { identified: false }),
  };
}
