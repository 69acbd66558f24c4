import type {
  ElicitationCase,
  ElicitationFitRequest,
  FitAlternative,
  FitAnswer,
  FitSuggestion,
  FitTerm,
  FittedAnswer,
} from '../../common/routes/elicitationRouteTypes';
import { Refusal } from '../work/refusal';
import { contradictions, weightOf } from './answers';
import {
  type CaseFit,
  constraintConflicts,
  expectedSigns,
  missingEffects,
  openColumns,
  statusOf,
} from './caseFit';
import { type ChosenDesign, chooseDesign } from './chooseDesign';
import { type Column, designColumns, type Parts, predictorTerms, rowOf } from './design';
import { type FamilyFacts, type FamilyRow, familiesFor, familyFacts } from './families';
import { type FamilyLaw, familyLaw } from './familyLaw';
import { fitFunction } from './functionFit';
import { dot, isPinned, leastSquares, openDirections } from './leastSquares';
import { suggestionsFor } from './suggestions';

/** Cost of a parameter, in mean squared errors of the stated values. */
const PARAMETER_COST = 0.05;
/** Between the 10 % and the 90 % value of a normal law lie so many standard deviations. */
const STATED_WIDTH = 2.563;
/** How far the fitted 1-in-100 value may be off, as a share of all that was stated. */
const TAIL_TOLERANCE = 0.25;
/** The relative spread while no answer says one. */
const UNSAID = 0.2;

/** A numeric node: a law whose middle the factors move. */
export function fitNumeric(request: ElicitationFitRequest, parts?: Parts): CaseFit {
  const { child, model, parents } = request;
  const { family = 'auto' } = model;
  if (family === 'function') return fitFunction(request, parts);
  const answers = request.answers.filter(({ typical }) => Number.isFinite(typical));
  const asked = { ...request, answers };
  const rows = familiesFor(child.type);
  const wanted = rows.find((row) => row.family === family);
  if (family !== 'auto' && !wanted) throw new Refusal(`This node cannot be fitted to “${family}”.`);

  const designs = new Map<string, ChosenDesign>();
  const fits: { row: FamilyRow; fit: FamilyFit }[] = [];
  for (const row of rows) {
    const facts = familyFacts(row, model, child.bounds);
    const problem = typeof facts === 'string' ? facts : unsuited(row, facts, answers);
    if (problem && row === wanted) throw new Refusal(problem);
    if (problem) continue;
    const tried = row.forms.flatMap((form) => {
      const law = familyLaw(row, form, facts as FamilyFacts);
      const design = designFor(asked, row, law, designs, parts);
      return fitFamily(asked, row, law, design) ?? [];
    });
    if (tried.length) fits.push({ row, fit: tried.reduce((a, b) => (b.score < a.score ? b : a)) });
  }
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
  const messages = model.hurdle
    ? ['The fitted distribution has no separate chance of none: cases with none are part of the same curve.']
    : [];
  if (family === 'auto' && parents.length) {
    messages.push(
      best.row.link === 'identity' ? 'Each factor adds to the value.' : 'Each factor scales the value.',
    );
  }
  const design = designs.get(designKey(best.row))!;
  return {
    ...completeFit(asked, best.row, best.fit, parts),
    missing: missingEffects(best.fit.isOpen, best.fit.columns, parents),
    alternatives: [...alternatives, ...design.alternatives],
    messages: [...messages, ...design.messages, ...best.fit.messages],
  };
}

/** Why the family cannot give the answers. */
export function unsuited(
  { label, link, family }: FamilyRow,
  { u, lo, hi, n }: FamilyFacts,
  answers: FitAnswer[],
) {
  const typicals = answers.map(({ typical }) => typical!);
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

interface FamilyFit {
  law: FamilyLaw;
  columns: Column[];
  coefficients: Float64Array;
  open: Float64Array[];
  isOpen: boolean[];
  spreadColumns: Column[];
  spreadCoefficients: ArrayLike<number>;
  held: Set<Column>;
  /** 1 / variance of each answer's place. */
  precision: number[];
  places: number[];
  rows: Float64Array[];
  messages: string[];
  score: number;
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
    const placed = answers.map((answer) => {
      const place = law.linked(answer.typical!, answer.config);
      return Number.isFinite(place) ? place : law.linked(answer.typical! + 0.3, answer.config);
    });
    const usable = answers.map((_, i) => i).filter((i) => Number.isFinite(placed[i]));
    design = chooseDesign(
      acting,
      interactions,
      {
        configs: usable.map((i) => answers[i].config),
        values: [usable.map((i) => placed[i])],
        weights: [usable.map((i) => precisionOf(answers[i], law))],
        scales: row.link === 'log',
      },
      parts,
    );
    known.set(key, design);
  }
  return design;
}

/** 1 / variance of an answer's typical value where effects add up. */
function precisionOf(answer: FitAnswer, law: FamilyLaw): number {
  const { typical = 0, low10 = typical, high10 = typical, config } = answer;
  const ends = [low10, high10].map((end) => law.linked(end, config));
  const stated = Math.abs(ends[1] - ends[0]);
  const spread =
    Number.isFinite(stated) && stated > 0
      ? stated / STATED_WIDTH
      : UNSAID * Math.max(1, Math.abs(law.linked(typical, config)) || 1);
  return weightOf(answer) / spread ** 2;
}

function fitFamily(
  request: ElicitationFitRequest,
  { forms }: FamilyRow,
  law: FamilyLaw,
  { columns, choice }: ChosenDesign,
): FamilyFit | undefined {
  const { answers, parents, model } = request;
  const matched = answers.map((answer) => law.match(answer));
  if (matched.some((match) => !match)) return undefined;
  const messages: string[] = [];

  // The spread: one for all, or its logarithm moved by some of the factors.
  const byParents =
    model.spread === 'byParents' ? parents.filter(({ id }) => model.spreadParents?.includes(id)) : [];
  const spreadColumns = designColumns(byParents, [], choice);
  const said = answers.map((_, i) => i).filter((i) => Number.isFinite(matched[i]!.logSpread));
  const spreadCoefficients = leastSquares(
    said.map((i) => rowOf(spreadColumns, answers[i].config)),
    said.map((i) => matched[i]!.logSpread),
    said.map((i) => weightOf(answers[i])),
  ).coefficients;
  const spreads = spreadCoefficients.length ? spreadCoefficients : new Float64Array(spreadColumns.length);
  if (law.hasSpread && !said.length && answers.length) {
    messages.push(
      'No answer says how far the values spread: give the values that 1 in 10 cases fall below and above.',
    );
  }

  const spreadAt = (config: ElicitationCase) => Math.exp(dot(rowOf(spreadColumns, config), spreads));
  const places = answers.map((answer) => law.matchTypical(answer, spreadAt(answer.config)));
  if (places.some((place) => place === undefined)) return undefined;
  const rows = answers.map(({ config }) => rowOf(columns, config));
  const precision = answers.map((answer) => precisionOf(answer, law));
  const open = openDirections(rows, columns.length);
  const signs = expectedSigns(columns, request);
  const free = columns.map(() => true);
  const held = new Set<Column>();
  let { coefficients } = leastSquares(rows, places as number[], precision, free);
  for (let round = 0; round < columns.length; round++) {
    const against = columns.flatMap((_, i) => (free[i] && coefficients[i] * signs[i] < -1e-6 ? [i] : []));
    if (!against.length) break;
    for (const i of against) {
      free[i] = false;
      held.add(columns[i]);
    }
    coefficients = leastSquares(rows, places as number[], precision, free).coefficients;
  }
  if (!coefficients.length) coefficients = new Float64Array(columns.length);

  let error = 0;
  let stated = 0;
  for (const [i, answer] of answers.entries()) {
    const given = law.parameters(dot(rows[i], coefficients), spreadAt(answer.config), answer.config);
    if (!given) return undefined;
    const { typical = 0, low10, high10, high100 } = answer;
    const unit = (high10 ?? typical) - (low10 ?? typical);
    const scale = unit > 0 ? unit / STATED_WIDTH : UNSAID * Math.max(Math.abs(typical), 1e-9);
    const fitted = [...law.outline(given), law.tail(given)];
    [low10, typical, high10, high100].forEach((value, q) => {
      if (value === undefined) return;
      error += Math.min(100, ((fitted[q] - value) / scale) ** 2);
      stated++;
    });
  }
  const parameters = (law.hasSpread ? spreadColumns.length : 0) + Number(forms.length > 1);
  const score = (stated ? error / stated : 0) + PARAMETER_COST * parameters;
  if (!Number.isFinite(score)) return undefined;
  return {
    law,
    columns,
    coefficients,
    open,
    isOpen: openColumns(open, columns),
    spreadColumns,
    spreadCoefficients: spreads,
    held,
    precision,
    places: places as number[],
    rows,
    messages,
    score,
  };
}

function completeFit(
  request: ElicitationFitRequest,
  { family, link }: FamilyRow,
  fit: FamilyFit,
  parts?: Parts,
): Omit<CaseFit, 'missing' | 'alternatives' | 'messages'> {
  const { answers, parents } = request;
  const {
    law,
    columns,
    coefficients,
    open,
    isOpen,
    spreadColumns,
    spreadCoefficients,
    held,
    precision,
    places,
    rows,
  } = fit;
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
    const spread = Math.exp(dot(rowOf(spreadColumns, config), spreadCoefficients));
    const given = law.parameters(dot(row, coefficients), spread, config);
    return given && law.figures(given);
  };
  const judged = answers.flatMap((answer, i): FittedAnswer[] => {
    const fitted = figures(answer.config);
    if (!fitted) return [];
    const { low10 = Number.NEGATIVE_INFINITY, high10 = Number.POSITIVE_INFINITY } = answer;
    const outside = fitted.typical! < low10 || fitted.typical! > high10;
    return [
      {
        id: answer.id,
        fitted,
        outside,
        residual: (places[i] - dot(rows[i], coefficients)) * Math.sqrt(precision[i]),
      },
    ];
  });
  const spreadOpen = law.hasSpread && fit.messages.length > 0;
  const status = statusOf(rows, columns.length, spreadOpen ? [...open, 0] : open, conflicts);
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
      if (!answers.length || spreadOpen || columns.some((column, i) => isOpen[i] && ofPart(column)))
        return null;
      const spread = predictorTerms(spreadColumns, spreadCoefficients, part);
      return law.write(predictorTerms(columns, coefficients, part), spread);
    },
  };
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

export function numericTerm(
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
