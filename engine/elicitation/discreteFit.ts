import type {
  ElicitationFitRequest,
  FitAlternative,
  FitTerm,
} from '../../common/routes/elicitationRouteTypes';
import { movedFactors } from './answers';
import {
  type CaseFit,
  constraintConflicts,
  expectedSigns,
  missingEffects,
  openColumns,
  statusOf,
} from './caseFit';
import { betterFit, type CheckedFit, fitWithChecks } from './checkAnswers';
import { chooseDesign } from './chooseDesign';
import { type Column, type Parts, partKey, rowOf } from './design';
import { hasJointAnswers, type JointRuleOf, multiplied, onTheirOwn } from './jointRules';
import { isPinned, openDirections } from './leastSquares';
import { canBeCauses, fitNoisyOr } from './noisyOrFit';
import { effectsAgainst, fitOdds, type OddsRule, oddsShares } from './oddsRegression';
import {
  isNearShares,
  judgeShares,
  readShares,
  type ShareAnswers,
  shareContradictions,
} from './shareAnswers';
import { linkSuggestion, suggestionsFor } from './suggestions';
import { sumText } from './writing';

/** Squared standard errors by which another way of combining the factors fits clearly better. */
const CLEARLY = 8;
/** Below this difference both ways fit about as well. */
const AS_GOOD = 0.5;

type Method = (request: ElicitationFitRequest, read: ShareAnswers) => CaseFit;
type FitBy = (method: Method) => CheckedFit;

/** A node with named states: each factor acts on its own, unless the answers say that each multiplies the odds. */
export function fitDiscrete(request: ElicitationFitRequest, parts?: Parts): CaseFit {
  const { link = 'auto' } = request.model;
  const fitBy: FitBy = (method) =>
    fitWithChecks(request, parts, {
      fitTo: (asked) => method(asked, readShares(asked)),
      judge: (answer, { probabilities }) =>
        judgeShares(readShares({ ...request, answers: [answer] }), () => probabilities)[0],
      isNear: (answer, { probabilities }) => isNearShares(answer, probabilities!),
    });
  const byOdds: Method = (asked, read) => fitByOdds(asked, read, multiplied, parts);
  const odds = fitBy(byOdds);
  const own = ownFit(request, fitBy, byOdds, parts);
  const isDecided = link === 'auto' && hasJointAnswers(request, parts);
  const best = isDecided ? betterFit(own, odds) : link === 'logit' ? odds : own;
  if (!canBeCauses(request, parts)) return best.fit;

  const asCauses = own.fit.link === 'noisyOr';
  const ways = [
    { way: odds, value: 'logit', label: 'Each factor multiplies the odds' },
    asCauses
      ? { way: own, value: 'noisyOr', label: 'Each factor can cause it on its own' }
      : { way: own, value: 'auto', label: 'Each factor acts on its own' },
  ];
  const alternatives = ways
    .filter(({ value, way }) => way === best || value !== link)
    .map(({ value, label, way }): FitAlternative => {
      const chosen = way === best;
      const nearTie = !chosen && way.missed <= best.missed && way.misfit < best.misfit + AS_GOOD;
      return { axis: 'link', value, label, chosen, score: way.misfit, nearTie };
    });
  const suggestions = [...linkSuggestion(alternatives, CLEARLY), ...best.fit.suggestions];
  return { ...best.fit, suggestions, alternatives: [...alternatives, ...best.fit.alternatives] };
}

/** Each factor on its own: as causes of a yes/no node where all of them raise it, else by the odds that each adds. */
function ownFit(request: ElicitationFitRequest, fitBy: FitBy, byOdds: Method, parts?: Parts): CheckedFit {
  const byFactors: Method = (asked, read) => fitByOdds(asked, read, onTheirOwn, parts);
  if (!canBeCauses(request, parts)) return fitBy(byFactors);
  const states = causeStates(request, byOdds);
  const causes = fitBy((asked, read) => fitNoisyOr(asked, read, states, byOdds(asked, read)));
  const allRaise = request.parents.every(({ reference }, i) => states[i] !== reference);
  if (allRaise || request.model.link === 'noisyOr') return causes;
  // A protection scales what the causes do: it is no cause in reverse, unless the answers say so.
  const factors = fitBy(byFactors);
  return causes.missed < factors.missed ? causes : factors;
}

/** For each factor the state in which it is a cause: the one that raises the node, by what was said of it or answered. */
function causeStates(request: ElicitationFitRequest, byOdds: Method): string[] {
  const { parents, constraints = [] } = request;
  const alone = {
    ...request,
    answers: request.answers.filter(({ config }) => movedFactors(config, parents).length < 2),
  };
  const read = readShares(alone);
  const { columns, coefficients } = byOdds(alone, read);
  return parents.map(({ id }) => {
    const said = constraints.find(({ parent }) => parent === id)?.direction;
    if (said) return said === 'increasing' ? 'True' : 'False';
    const at = columns.findIndex(({ parent }) => parent === id);
    const { moved } = columns[at];
    const effect = columns[at].at(moved) * coefficients![0][at];
    const raises = (read.trueState === 0 ? -effect : effect) >= 0;
    return raises === (moved[id] === 'True') ? 'True' : 'False';
  });
}

function fitByOdds(
  request: ElicitationFitRequest,
  read: ShareAnswers,
  jointOf: JointRuleOf,
  parts?: Parts,
): CaseFit {
  const { child, parents, interactions = [] } = request;
  const states = child.states ?? [];
  const { answers, shares, weights } = read;
  const configs = answers.map(({ config }) => config);
  const odds = states.slice(1).map((_, s) => s + 1);
  const usual = jointOf === multiplied ? 0 : usualState(request, read, parts);
  const compared = states.flatMap((_, s) => (s === usual ? [] : [s]));
  const { columns, joint, alternatives, messages } = chooseDesign(
    parents,
    interactions,
    {
      configs,
      values: compared.map((s) => shares.map((share) => Math.log(share[s] / share[usual]))),
      weights: compared.map((s) =>
        shares.map((share, r) => (weights[r] * share[s] * share[usual]) / (share[s] + share[usual])),
      ),
      joint: jointOf,
    },
    parts,
  );
  const rule = { joint, usual };
  const rows = configs.map((config) => rowOf(columns, config));
  const open = openDirections(rows, columns.length);
  const isOpen = openColumns(open, columns);

  // Where the true state stands first, the odds against it fall when it rises.
  const turn = read.trueState === 0 ? -1 : 1;
  const signs = expectedSigns(columns, request);
  const free = odds.map(() => columns.map(() => true));
  const held = new Set<Column>();
  const said = { rows, shares, weights };
  let coefficients = fitOdds(said, free, rule);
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
    coefficients = fitOdds(said, free, rule);
  }

  const figures: CaseFit['figures'] = (config) => {
    const row = rowOf(columns, config);
    return isPinned(row, open) ? { probabilities: oddsShares(coefficients, row, rule) } : undefined;
  };
  const judged = judgeShares(read, ({ config }) => figures(config)?.probabilities);
  const conflicts = [...shareContradictions(read, request), ...constraintConflicts(held, request, judged)];
  const status = statusOf(rows, columns.length, open, conflicts);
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
      return pinned && answers.length ? oddsExpression(coefficients, rule, part) : null;
    },
  };
}

/** The state of most usual cases: effects add up on the odds against it. */
function usualState({ parents }: ElicitationFitRequest, { answers, shares }: ShareAnswers, parts?: Parts) {
  const home = answers.findIndex(
    ({ config }) =>
      !movedFactors(config, parents).some(({ id }) => !parts?.by.includes(id)) &&
      (!parts || partKey(config, parts.by) === parts.home),
  );
  const usual = shares[Math.max(0, home)] ?? [1];
  return usual.indexOf(Math.max(...usual));
}

/** One predictor for each state but the first. */
function oddsExpression(effects: Float64Array[], { joint, usual }: OddsRule, part?: string) {
  const termsOf = (state: number) =>
    state === usual ? [] : joint.terms(effectsAgainst(effects, state, usual), part);
  const first = termsOf(0).map((term) => ({ ...term, factor: -term.factor }));
  const predictors = effects.map((_, s) => sumText([...termsOf(s + 1), ...first]));
  return `MultinomialLogit(${predictors.join(', ')})`;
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
