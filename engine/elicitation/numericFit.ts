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
import { dot } from '../numeric/linear';
import { Refusal } from '../work/refusal';
import { contradictions, weightOf } from './answers';
import { type CaseFit, constraintConflicts, missingEffects, statusOf } from './caseFit';
import { fitWithChecks } from './checkAnswers';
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
import { type FamilyLaw, familyLaw } from './familyLaw';
import { fitFunction } from './functionFit';
import { isPinned } from './leastSquares';
import { suggestionsFor } from './suggestions';

/** How far the fitted 1-in-100 value may be off, as a share of all that was stated. */
const TAIL_TOLERANCE = 0.25;

/** A numeric node: a law whose middle the factors move. */
export function fitNumeric(request: ElicitationFitRequest, parts?: Parts): CaseFit {
  const { model } = request;
  if (model.family === 'function') return fitFunction(request, parts);
  const answers = request.answers.filter(({ typical }) => Number.isFinite(typical));
  return fitWithChecks({ ...request, answers }, parts, {
    fitTo: (asked, like) => fitCurve(asked, like?.family ?? model.family, parts),
    judge: judgeCurve,
  });
}

function fitCurve(asked: ElicitationFitRequest, family = 'auto', parts?: Parts): CaseFit {
  const { child, model, parents, answers } = asked;
  const rows = familiesFor(child.type);
  const wanted = rows.find((row) => row.family === family);
  if (family !== 'auto' && !wanted) throw new Refusal(`This node cannot be fitted to “${family}”.`);

  const designs = new Map<string, ChosenDesign>();
  const tried: { row: FamilyRow; automatic: boolean; fit: FamilyFit }[] = [];
  for (const row of rows) {
    const facts = familyFacts(row, model, boundsOf(child, answers));
    const problem = typeof facts === 'string' ? facts : unsuited(row, facts, answers);
    if (problem && row === wanted) throw new Refusal(problem);
    if (problem) continue;
    const forms = row.forms.flatMap((form) => {
      const law = familyLaw(row, form, facts as FamilyFacts, child);
      const design = designFor(asked, row, law, designs, parts);
      return fitFamily(asked, row, law, design) ?? [];
    });
    const automatic = isAutomatic(row, facts as FamilyFacts, child, answers);
    if (forms.length)
      tried.push({ row, automatic, fit: forms.reduce((a, b) => (b.score < a.score ? b : a)) });
  }
  const fits = offered(tried, family);
  const best = fits.reduce<(typeof fits)[number] | undefined>((a, b) => {
    if (wanted) return b.row === wanted ? b : a;
    return a && a.fit.score <= b.fit.score + 1e-9 ? a : b;
  }, undefined);
  if (!best) throw new Refusal('No distribution can take on these values.');

  const alternatives = fits.map(({ row, fit: { score } }): FitAlternative => {
    const chosen = row === best.row;
    const nearTie = !chosen && score <= best.fit.score * 1.1 + 1e-6;
    return { axis: 'family', value: row.family, label: row.label, chosen, score, nearTie };
  });
  const messages: string[] = [];
  if ((model.family ?? 'auto') === 'auto' && parents.length && !best.fit.open.length) {
    messages.push(
      best.row.link === 'identity' ? 'Each factor adds to the value.' : 'Each factor scales the value.',
    );
  }
  const design = designs.get(designKey(best.row))!;
  return {
    ...completeFit(asked, best.row, best.fit, parts),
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
  parts?: Parts,
): Omit<CaseFit, 'missing' | 'alternatives' | 'messages'> {
  const { answers, parents } = request;
  const { law, columns, coefficients, open, isOpen, spread, held, precision, places, rows } = fit;
  const conflicts = [
    ...contradictions(
      answers,
      parents,
      (a, b) => a.typical !== b.typical || a.low10 !== b.low10 || a.high10 !== b.high10,
    ),
    ...constraintConflicts(held, request),
  ];
  const figures: CaseFit['figures'] = (config) => {
    const row = rowOf(columns, config);
    if (!isPinned(row, open)) return undefined;
    const given = law.parameters(dot(row, coefficients), spread.at(config), config);
    return given && law.figures(given);
  };
  const judged = answers.flatMap((answer, i): FittedAnswer[] => {
    const fitted = figures(answer.config);
    if (!fitted) return [];
    const residual = (places[i] - dot(rows[i], coefficients)) * Math.sqrt(precision[i]);
    return [{ ...judgeCurve(answer, fitted), residual }];
  });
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
      return law.write(predictorTerms(columns, coefficients, part), logSpread);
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

/** Answers whose rare high values the curve doesn't reach, or goes far beyond. */
function missedTails({ answers }: ElicitationFitRequest, judged: FittedAnswer[]): FitSuggestion[] {
  return judged.flatMap(({ id, fitted }) => {
    const { high100, typical = 0, low10 = typical } = answers.find((answer) => answer.id === id)!;
    const reached = fitted.high100!;
    if (high100 === undefined || Math.abs(reached - high100) <= TAIL_TOLERANCE * (high100 - low10)) return [];
    const message =
      reached < high100
        ? 'the curve seldom gets so high; one with a heavier tail would'
        : 'the curve gets higher; one with a lighter tail would stay below';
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
