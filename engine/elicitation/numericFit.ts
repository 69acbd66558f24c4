import type {
  ElicitationFitRequest,
  FitAlternative,
  FitAnswer,
  FitSuggestion,
  FitTerm,
  FittedAnswer,
  FittedFigures,
  MissingEffect,
} from '../../common/routes/elicitationRouteTypes';
import { Refusal } from '../work/refusal';
import { contradictions, weightOf } from './answers';
import { type CaseFit, constraintConflicts, missingEffects, statusOf } from './caseFit';
import { betterFit, fitWithChecks } from './checkAnswers';
import { type ChosenDesign, chooseDesign } from './chooseDesign';
import { type Column, type Parts, predictorTerms, rowOf } from './design';
import {
  boundsOf,
  type FamilyFacts,
  type FamilyRow,
  familiesFor,
  familyFacts,
  isAutomatic,
  STATED_WIDTH,
} from './families';
import { type FamilyFit, fitFamily, precisionOf } from './familyFit';
import { DIGITS, type FamilyLaw, familyLaw } from './familyLaw';
import { fitFunction } from './functionFit';
import { hasJointAnswers, type JointRule, type JointRuleOf, multiplied, onTheirOwn } from './jointRules';
import { isPinned } from './leastSquares';
import { suggestionsFor } from './suggestions';

/** How far the fitted 1-in-100 value may be off, as a share of all that was stated. */
const TAIL_TOLERANCE = 0.25;

/** A numeric node: a law whose middle the factors move. */
export function fitNumeric(request: ElicitationFitRequest, parts?: Parts): CaseFit {
  const { model, child } = request;
  const { family = 'auto', link } = model;
  if (family === 'function') return fitFunction(request, parts);
  const asked = { ...request, answers: request.answers.filter(({ typical }) => Number.isFinite(typical)) };
  const fitBy = (jointOf: JointRuleOf) =>
    fitWithChecks(asked, parts, {
      fitTo: (each, like) => fitCurve(each, family, jointOf, parts, like?.family),
      judge: judgeCurve,
      isNear: isNearCurve,
    });
  // Who picks a curve for amounts picks “scales the value” with it; the curves of counts say nothing of this.
  const isPicked = family !== 'auto' && child.type !== 'IntegerInterval';
  if (link === 'logit' || isPicked) return fitBy(multiplied).fit;
  const own = fitBy(onTheirOwn);
  return hasJointAnswers(asked, parts) ? betterFit(own, fitBy(multiplied)).fit : own.fit;
}

/** `like`: a family to keep to where it can have these answers. */
function fitCurve(
  asked: ElicitationFitRequest,
  family: string,
  jointOf: JointRuleOf,
  parts?: Parts,
  like?: string,
): CaseFit {
  const { child, model, parents, answers } = asked;
  const rows = familiesFor(child.type);
  const wanted = rows.find((row) => row.family === family);
  if (family !== 'auto' && !wanted) throw new Refusal(`This node cannot be fitted to “${family}”.`);

  const designs = new Map<string, ChosenDesign>();
  const tried: { row: FamilyRow; automatic: boolean; fit: FamilyFit }[] = [];
  for (const row of rows) {
    const facts = familyFacts(row, model, boundsOf(child, answers), child.closed);
    const problem = typeof facts === 'string' ? facts : unsuited(row, facts, answers);
    if (problem && row === wanted) throw new Refusal(problem);
    if (problem) continue;
    const forms = row.forms.flatMap((form) => {
      const law = familyLaw(row, form, facts as FamilyFacts, child);
      const design = designFor(asked, row, law, designs, jointOf, parts);
      return fitFamily(asked, row, law, design, facts as FamilyFacts) ?? [];
    });
    const automatic = isAutomatic(row, facts as FamilyFacts, child, answers);
    if (forms.length)
      tried.push({ row, automatic, fit: forms.reduce((a, b) => (b.score < a.score ? b : a)) });
  }
  const fits = offered(tried, family);
  const preferred = wanted ?? rows.find((row) => row.family === like);
  const kept = fits.find(({ row }) => row === preferred);
  const likeliest = () => fits.reduce((a, b) => (a.fit.score <= b.fit.score + 1e-9 ? a : b));
  const best = kept || wanted || !fits.length ? kept : likeliest();
  if (!best) throw new Refusal('No distribution can take on these values.');

  const alternatives = fits.map(({ row, fit: { score } }): FitAlternative => {
    const chosen = row === best.row;
    const nearTie = !chosen && score <= best.fit.score * 1.1 + 1e-6;
    return { axis: 'family', value: row.family, label: row.label, chosen, score, nearTie };
  });
  const design = designs.get(designKey(best.row))!;
  const messages: string[] = [];
  if ((model.family ?? 'auto') === 'auto' && parents.length && !best.fit.open.length) {
    const scales = jointOf === multiplied || parents.length < 2;
    messages.push(
      best.row.link === 'identity'
        ? 'Each factor adds to the value.'
        : scales
          ? 'Each factor scales the value.'
          : 'What raises the value adds to it; what lowers it scales it.',
    );
  }
  return {
    ...completeFit(asked, best.row, best.fit, design.joint, parts),
    missing: [
      ...missingEffects(best.fit.isOpen, best.fit.columns, parents),
      ...missingSpread(answers, best.fit),
    ],
    alternatives: [...alternatives, ...design.alternatives],
    messages: [...messages, ...design.messages],
  };
}

/** The families to choose among: the one that was asked for, and those that may be taken unasked, if there are any. */
export function offered<Tried extends { row: FamilyRow; automatic: boolean }>(
  tried: Tried[],
  family: string,
): Tried[] {
  const fits = tried.filter(({ row, automatic }) => automatic || row.family === family);
  return fits.length ? fits : tried;
}

function missingSpread(answers: FitAnswer[], { spread }: FamilyFit): MissingEffect[] {
  if (!spread.unsaid || !answers.length) return [];
  const message = 'Say how far the values spread: those that only 1 in 10 cases fall below and above.';
  return [{ message, config: answers[0].config }];
}

/** Why the family cannot give the answers. */
export function unsuited(
  { label, link, family, kind }: FamilyRow,
  { u, lo, hi, n }: FamilyFacts,
  answers: FitAnswer[],
) {
  const typicals = answers.map(({ typical }) => typical!);
  if (family === 'Geometric' && answers.some(({ typical, low10 }) => Math.min(typical!, low10 ?? 1) < 1))
    return `${label} counts from 1; an answer is below.`;
  if ((kind === 'integer' || kind === 'trials') && typicals.some((typical) => typical < 0))
    return `${label} counts from 0; an answer is below.`;
  if (family === 'Binomial') {
    const beyond = answers.some(
      ({ typical, config }) => typical! > Number(typeof n === 'string' ? config[n] : n),
    );
    return beyond ? `${label}: an answer is above the number that it is out of.` : undefined;
  }
  if (link === 'log' && family !== 'Poisson' && family !== 'NegativeBinomial' && family !== 'Geometric') {
    return typicals.every((typical) => typical > u)
      ? undefined
      : `${label} is for values above ${u}; an answer is not.`;
  }
  if (family === 'TNormal' || link === 'logit') {
    const inside = typicals.every((typical) => typical > lo && typical < hi);
    return inside ? undefined : `${label}: an answer is not between ${lo} and ${hi}.`;
  }
  return undefined;
}

function designKey({ link, family }: FamilyRow) {
  return link === 'identity'
    ? link
    : `${link} ${family === 'GeneralisedPareto' || family === 'Geometric' || family === 'Binomial' ? family : ''}`;
}

/** Families whose effects add up on one scale share the form of the factors' effects. */
function designFor(
  { parents, interactions = [], answers, model }: ElicitationFitRequest,
  row: FamilyRow,
  law: FamilyLaw,
  known: Map<string, ChosenDesign>,
  jointOf: JointRuleOf,
  parts?: Parts,
): ChosenDesign {
  const key = designKey(row);
  let design = known.get(key);
  if (!design) {
    const acting = parents.filter(({ id }) => row.family !== 'Binomial' || id !== model.nParent);
    const places = answers.map((answer) => law.placeOf(answer));
    const usable = answers.map((_, i) => i).filter((i) => Number.isFinite(places[i]));
    design = chooseDesign(
      acting,
      interactions,
      {
        configs: usable.map((i) => answers[i].config),
        values: [usable.map((i) => places[i])],
        weights: [usable.map((i) => precisionOf(answers[i], law))],
        scales: row.link === 'log',
        joint: row.link === 'identity' ? multiplied : jointOf,
      },
      parts,
    );
    known.set(key, design);
  }
  return design;
}

function completeFit(
  request: ElicitationFitRequest,
  { family, link }: FamilyRow,
  fit: FamilyFit,
  joint: JointRule,
  parts?: Parts,
): Omit<CaseFit, 'missing' | 'alternatives' | 'messages'> {
  const { answers, parents } = request;
  const { law, columns, coefficients, open, isOpen, spread, held, precision, places, rows } = fit;
  const figures: CaseFit['figures'] = (config) => {
    const row = rowOf(columns, config);
    if (!isPinned(row, open)) return undefined;
    const given = law.parameters(joint.at(row, coefficients), spread.at(config), config);
    return given && law.figures(given);
  };
  /** Whether a curve of this kind can have its middle there, whatever the other answers are. */
  const isReached = (answer: FitAnswer, i: number) => {
    const given = law.parameters(places[i], spread.at(answer.config), answer.config);
    return !!given && isNearCurve(answer, law.figures(given));
  };
  const judged = answers.flatMap((answer, i): FittedAnswer[] => {
    const fitted = figures(answer.config);
    if (!fitted) return [];
    const residual = (places[i] - joint.at(rows[i], coefficients)) * Math.sqrt(precision[i]);
    const { outside, ...judged } = judgeCurve(answer, fitted);
    return [{ ...judged, outside: outside || !isReached(answer, i), residual }];
  });
  const conflicts = [
    ...contradictions(
      answers,
      parents,
      (a, b) => a.typical !== b.typical || a.low10 !== b.low10 || a.high10 !== b.high10,
    ),
    ...constraintConflicts(held, request, judged),
  ];
  const status = statusOf(rows, columns.length, spread.unsaid ? [...open, spread] : open, conflicts);
  return {
    status,
    family,
    columns,
    coefficients: [coefficients],
    terms: columns.map((column, i) => numericTerm(column, coefficients[i], isOpen[i], link)),
    answers: judged,
    conflicts,
    suggestions: [...suggestionsFor(request, judged, parts), ...missedTails(request, judged)],
    figures,
    expression(part) {
      const ofPart = ({ part: own }: Column) => own === undefined || own === part;
      if (!answers.length || spread.unsaid || columns.some((column, i) => isOpen[i] && ofPart(column)))
        return null;
      const logSpread = predictorTerms(spread.columns, spread.coefficients, part);
      return law.write(joint.terms(coefficients, part, DIGITS), logSpread);
    },
  };
}

/** Whether the curve's middle lies where the expert sees most cases; without a range the curve's own says it. */
function judgeCurve(answer: FitAnswer, fitted: FittedFigures): FittedAnswer {
  const { id, typical = 0, low10, high10 } = answer;
  const unit = (high10 ?? fitted.high10!) - (low10 ?? fitted.low10!) || 1;
  const isBelow = low10 === undefined ? typical > fitted.high10! : fitted.typical! < low10;
  const isAbove = high10 === undefined ? typical < fitted.low10! : fitted.typical! > high10;
  const residual = ((typical - fitted.typical!) / unit) * STATED_WIDTH * Math.sqrt(weightOf(answer));
  return { id, fitted, outside: isBelow || isAbove, residual };
}

/** Whether the curve's middle is about where the expert has it. */
function isNearCurve({ typical = 0, low10, high10 }: FitAnswer, fitted: FittedFigures): boolean {
  const width = (high10 ?? fitted.high10!) - (low10 ?? fitted.low10!);
  return Math.abs(fitted.typical! - typical) <= width / 5;
}

/** Answers whose rare high values the curve doesn't reach, or goes far beyond. */
function missedTails({ answers }: ElicitationFitRequest, judged: FittedAnswer[]): FitSuggestion[] {
  return judged.flatMap(({ id, fitted }) => {
    const { high100, typical = 0, low10 = typical } = answers.find((answer) => answer.id === id)!;
    const reached = fitted.high100!;
    if (high100 === undefined || Math.abs(reached - high100) <= TAIL_TOLERANCE * (high100 - low10)) return [];
    const message =
      reached < high100
        ? 'The curve seldom gets so high; one with a heavier tail would.'
        : 'The curve gets higher; one with a lighter tail would stay below.';
    return [{ kind: 'handOff', message, answer: id }];
  });
}

function numericTerm(
  { key, label, parent, state, intercept, shape }: Column,
  value: number,
  open: boolean,
  link: FamilyRow['link'],
): FitTerm {
  const adds = link === 'identity';
  const kind = adds
    ? 'shift'
    : shape === 'loglog'
      ? 'elasticity'
      : shape === 'log'
        ? 'perDoubling'
        : shape === 'linear'
          ? 'perUnit'
          : link === 'logit'
            ? 'oddsRatio'
            : 'ratio';
  return {
    key,
    label,
    kind: intercept ? 'intercept' : 'effect',
    value,
    ...(!intercept && { effect: { kind, value: adds || kind === 'elasticity' ? value : Math.exp(value) } }),
    ...(parent && { parent }),
    ...(state !== undefined && { state }),
    ...(open && { identified: false }),
  };
}
