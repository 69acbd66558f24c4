import type { ElicitationFitRequest, FitAlternative } from '../../common/routes/elicitationRouteTypes';
import { type CaseFit, directionConflicts, isKnown, missingEffects, openColumns, statusOf } from './caseFit';
import { chooseDesign } from './chooseDesign';
import { type Parts, partKey, rowOf } from './design';
import { AS_GOOD, type EffectFit, fitEffects, type Quantity } from './effectFit';
import { oddsTerms } from './effectTerm';
import { logit, movedFactors } from './expertAnswers';
import { canBeCauses, causesExpression, causeTerm, independentCauses } from './independentCauses';
import { causesAdded, mirrored, multiplied, usualCauses } from './jointRules';
import { isPinned, openDirections } from './leastSquares';
import { judgeShares, readShares, type ShareAnswers, shareContradictions } from './shareAnswers';
import { linkSuggestion, suggestionsFor } from './suggestions';
import { sumText } from './writing';

/** A node with named states: the factors act on the odds of each against the usual one, by the rule that fits best. */
export function fitDiscrete(request: ElicitationFitRequest, parts?: Parts): CaseFit {
  const { child, parents, model } = request;
  const states = child.states ?? [];
  const read = readShares(request);
  const { answers, shares, errors, trueState } = read;
  const asked = { ...request, answers };
  const isYesNo = canBeCauses(request, parts);
  const usual = usualState(request, read, parts);
  const others = states.flatMap((_, s) => (s === usual ? [] : [s]));
  const quantities = others.map((s) => quantityOf(read, s, usual));
  const { columns, alternatives, messages } = chooseDesign(asked, quantities, parts);
  const rows = answers.map(({ config }) => rowOf(columns, config));
  const open = openDirections(rows, columns.length);
  const isOpen = openColumns(open, columns);

  const { link = 'auto' } = model;
  const [own, odds] = [causesAdded, multiplied].map((ruleOf) => ruleOf(columns, parts));
  const happening = (usual === trueState ? mirrored(usualCauses) : usualCauses)(columns);
  const alone = !isYesNo ? [own] : link === 'noisyOr' ? [happening, own] : [own, happening];
  /** What the fit says as independent causes, if it does: where all factors raise what is rare, both rules say the same. */
  const causesOf = ({ rule, effects: [effects] }: EffectFit) => {
    const isRaised = usual !== trueState && effects.every((effect, i) => i === 0 || effect >= 0);
    if (!isYesNo || rule === odds || (rule === own && !isRaised)) return undefined;
    return independentCauses(parents, usual === trueState ? effects.map((effect) => -effect) : effects);
  };
  const fits = fitEffects(asked, columns, quantities, [...alone, odds], parts).filter(
    (fit) => fit.rule !== happening || causesOf(fit),
  );
  const best = fits.find(({ rule }) => link === 'auto' || (rule === odds) === (link === 'logit'))!;
  const causes = causesOf(best);

  const figuresBy =
    ({ rule, effects }: EffectFit): CaseFit['figures'] =>
    (config) => {
      const row = rowOf(columns, config);
      const scores = states.map((_, s) => (s === usual ? 0 : rule.at(row, effects[others.indexOf(s)])));
      return isPinned(row, open) ? { probabilities: sharesOf(scores) } : undefined;
    };
  const figures = figuresBy(best);
  const judged = judgeShares(read, ({ config }) => figures(config)?.probabilities);
  const places = shares.map((share) => placeOf(share, trueState));
  const conflicts = [
    ...shareContradictions(read, request),
    ...directionConflicts(asked, places, errors, parts),
  ];
  const multiplying = fits.find(({ rule }) => rule === odds)!;
  const byItself = best === multiplying ? fits.find((fit) => fit !== best)! : best;
  const links = isYesNo ? linksOf(best, multiplying, byItself, !!causesOf(byItself), link) : [];
  const coefficients = againstFirst(best.effects, usual);
  return {
    status: statusOf(rows, columns.length, open, conflicts),
    link: causes ? 'noisyOr' : 'logit',
    columns,
    coefficients,
    terms:
      causes?.map((cause, i) => causeTerm(cause, isOpen[i])) ??
      oddsTerms(columns, coefficients, isOpen, trueState, states),
    answers: judged,
    missing: missingEffects(isOpen, columns, parents),
    conflicts,
    suggestions: [...linkSuggestion(links, AS_GOOD), ...suggestionsFor(request, judged, parts)],
    messages,
    alternatives: [...links, ...alternatives],
    figures,
    others: fits.filter((fit) => fit !== best && fit.score < best.score + AS_GOOD).map(figuresBy),
    expression(part) {
      if (!answers.length || !isKnown(columns, isOpen, part)) return null;
      return causes ? causesExpression(causes) : oddsExpression(best, usual, part);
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

/** The log-odds of a state against the usual one; none of it is as little in all cases, however frequent the usual one is. */
function quantityOf(
  { answers, shares, errors, trueState }: ShareAnswers,
  state: number,
  usual: number,
): Quantity {
  const none = answers.map(({ probabilities }) => !probabilities![state]);
  const least = Math.min(...shares.flat());
  return {
    values: shares.map((share, r) => Math.log(none[r] ? least : share[state] / share[usual])),
    errors,
    none,
    turn: Math.sign(state - usual) * (trueState === 0 ? -1 : 1),
  };
}

/** How high a case stands among the states, as log-odds. */
function placeOf(shares: number[], trueState: number) {
  const place = shares.reduce((sum, share, s) => sum + (share * s) / (shares.length - 1), 0);
  return logit(trueState === 0 ? 1 - place : place);
}

/** Probabilities from the logarithms of their proportions. */
export function sharesOf(scores: number[]): number[] {
  const highest = Math.max(...scores);
  const powers = scores.map((each) => Math.exp(each - highest));
  const sum = powers.reduce((a, b) => a + b, 0);
  return powers.map((power) => power / sum);
}

/** The effects on the log-odds of each state but the first against the first, from those against the usual state. */
function againstFirst(effects: Float64Array[], usual: number): Float64Array[] {
  const [first, ...others] = effects.toSpliced(usual, 0, new Float64Array(effects[0].length));
  return others.map((own) => own.map((effect, i) => effect - first[i]));
}

/** The ways of combining yes/no factors that the expert may choose from; `own`: each by itself. */
function linksOf(best: EffectFit, odds: EffectFit, own: EffectFit, areCauses: boolean, link: string) {
  return [
    { fit: odds, value: 'logit', label: 'Each factor multiplies the odds' },
    areCauses
      ? { fit: own, value: 'noisyOr', label: 'Each factor can cause it on its own' }
      : { fit: own, value: 'auto', label: 'Each factor acts on its own' },
  ]
    .filter(({ fit, value }) => fit === best || value !== link)
    .map(({ fit, value, label }): FitAlternative => {
      const chosen = fit === best;
      const nearTie = !chosen && fit.score < best.score + AS_GOOD;
      return { axis: 'link', value, label, chosen, score: fit.score, nearTie };
    });
}

/** One predictor for each state but the first. */
function oddsExpression({ rule, effects }: EffectFit, usual: number, part?: string) {
  const terms = effects.map((own) => rule.terms(own, part)).toSpliced(usual, 0, []);
  const first = terms[0].map((term) => ({ ...term, factor: -term.factor }));
  return `MultinomialLogit(${terms
    .slice(1)
    .map((own) => sumText([...own, ...first]))
    .join(', ')})`;
}
