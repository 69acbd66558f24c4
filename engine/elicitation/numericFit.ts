import type {
  ElicitationFitRequest,
  FitAnswer,
  FitSuggestion,
  FittedAnswer,
  MissingEffect,
} from '../../common/routes/elicitationRouteTypes';
import { type CaseFit, directionConflicts, isKnown, missingEffects, statusOf } from './caseFit';
import { type ActedOn, type ChosenDesign, chooseDesign } from './chooseDesign';
import { chooseFamily } from './chooseFamily';
import { isDiscrete, type Parts, referenceCase, rowOf } from './design';
import { AS_GOOD, type EffectFit, residualOf } from './effectFit';
import { effectTerm } from './effectTerm';
import { contradictions, errorOf, HELD, nameOf } from './expertAnswers';
import type { FamilyRow } from './families';
import { type FamilyFit, fitFamily, quantityOf } from './familyFit';
import { DIGITS, type FamilyLaw, type StatedValue, saysNone } from './familyLaw';
import { fitFunction } from './functionFit';
import { multiplied, numbersAdded, raisesAdded } from './jointRules';
import { isPinned } from './leastSquares';
import { suggestionsFor } from './suggestions';

/** How far the fitted 1-in-100 value may be off, as a share of all that was stated. */
const TAIL_TOLERANCE = 0.25;
/** By how much the odds of a case below the typical value may be off where a curve is placed there, in logarithms. */
const REACHED = 1;

/** A range in the table is at most so many times as wide as it was said, and at least as narrow. */
const AS_WIDE = 2;
/** The odds of a case within a stated 1-in-10 value, in logarithms. */
const ONE_IN_TEN = Math.log(9);

/**
 * Whether the table spreads about as far as the answer does. Few curves lean as far to one side as people do, so the range
 * counts as a whole.
 */
function isAsWide({ low10, typical = 0, high10 }: Partial<Record<StatedValue, number>>) {
  const ends = [low10 ?? typical, high10 ?? typical];
  const sides = Number(low10 !== undefined) + Number(high10 !== undefined);
  const more = ends[1] - ends[0];
  return (
    more >= sides * (ONE_IN_TEN / AS_WIDE - ONE_IN_TEN) && more <= sides * (ONE_IN_TEN * AS_WIDE - ONE_IN_TEN)
  );
}

/** What an effect is on each scale. */
const EFFECTS = { identity: 'shift', log: 'ratio', logit: 'oddsRatio' } as const;

/** A numeric node: a law whose middle the factors move. */
export function fitNumeric(request: ElicitationFitRequest, parts?: Parts): CaseFit {
  const { model, child, parents } = request;
  const { family = 'auto', link } = model;
  if (family === 'function') return fitFunction(request, parts);
  const answers = request.answers.filter(({ typical }) => Number.isFinite(typical));
  const asked = { ...request, answers };
  // Who picks a curve for amounts picks “scales the value” with it; the curves of counts say nothing of this.
  const scales = link === 'logit' || (family !== 'auto' && child.type !== 'IntegerInterval');
  const designs = new Map<string, ChosenDesign>();
  const { row, fit, alternatives } = chooseFamily(asked, (row, law, facts) => {
    const amounts = parents.every(isDiscrete) ? [raisesAdded] : [numbersAdded, raisesAdded];
    const added = { identity: [], log: amounts, logit: [raisesAdded] }[row.link];
    const rules = scales ? [multiplied] : [...added, multiplied];
    const actedOn = row.link !== 'log' ? 'value' : scales ? 'scale' : 'amount';
    const design = designFor(asked, row, law, designs, actedOn, parts);
    return fitFamily(asked, row, law, design, facts, rules, parts);
  });
  const design = designs.get(designKey(row))!;
  return {
    ...completeFit(asked, row, fit, parts),
    missing: [...missingEffects(fit.isOpen, fit.columns, parents), ...missingSpread(answers, fit)],
    alternatives: [...alternatives, ...design.alternatives],
    messages: [...messagesOf(asked, row, fit), ...design.messages],
  };
}

/** What the fit took upon itself. */
function messagesOf(
  { model, parents, answers }: ElicitationFitRequest,
  { link }: FamilyRow,
  { spread, open, ways }: FamilyFit,
): string[] {
  const messages: string[] = [];
  if (model.spread !== 'byParents' && spread.moving.length)
    messages.push(`The spread changes with ${spread.moving.map(nameOf).join(' and ')}.`);
  if ((model.family ?? 'auto') === 'auto' && parents.length && !open.length) {
    const subject = parents.length > 1 ? 'Each factor' : nameOf(parents[0]);
    const isScaled = parents.length < 2 || !ways[0].rule.canHide;
    messages.push(
      link === 'identity'
        ? `${subject} adds to the value.`
        : isScaled
          ? `${subject} scales the value.`
          : 'What raises the value adds to it; what lowers it scales it.',
    );
  }
  if (model.hurdle && answers.length && !answers.some(saysNone))
    messages.push(
      'No answer says how many cases have none at all, so the curve is fitted without a share for them.',
    );
  return messages;
}

function missingSpread(answers: FitAnswer[], { spread }: FamilyFit): MissingEffect[] {
  if (!spread.unsaid || !answers.length) return [];
  const message = 'Say how far the values spread: those that only 1 in 10 cases fall below and above.';
  return [{ message, config: answers[0].config }];
}

function designKey({ link, family }: FamilyRow) {
  return link === 'identity'
    ? link
    : `${link} ${family === 'GeneralisedPareto' || family === 'Geometric' || family === 'Binomial' ? family : ''}`;
}

/** Families whose effects add up on one scale share the form of the factors' effects. */
function designFor(
  request: ElicitationFitRequest,
  row: FamilyRow,
  law: FamilyLaw,
  known: Map<string, ChosenDesign>,
  actedOn: ActedOn,
  parts?: Parts,
): ChosenDesign {
  const key = designKey(row);
  let design = known.get(key);
  if (!design) {
    const { answers, parents, model } = request;
    const places = answers.map((answer) => law.placeOf(answer));
    const usable = answers.filter((_, i) => Number.isFinite(places[i]));
    const quantity = quantityOf(usable, law, places.filter(Number.isFinite), 0);
    const acting = parents.filter(({ id }) => row.family !== 'Binomial' || id !== model.nParent);
    design = chooseDesign({ ...request, answers: usable, parents: acting }, [quantity], parts, actedOn);
    known.set(key, design);
  }
  return design;
}

function completeFit(
  request: ElicitationFitRequest,
  { family, link }: FamilyRow,
  { law, columns, ways, open, isOpen, spread, rows, quantity }: FamilyFit,
  parts?: Parts,
): Omit<CaseFit, 'missing' | 'alternatives' | 'messages'> {
  const { answers, parents } = request;
  const { values, errors } = quantity;
  const figuresBy =
    ({ rule, effects }: EffectFit): CaseFit['figures'] =>
    (config) => {
      const row = rowOf(columns, config);
      if (!isPinned(row, open)) return undefined;
      const given = law.parameters(rule.at(row, effects[0]), spread.at(config), config);
      return given && law.figures(given);
    };
  const [best, ...others] = ways;
  const { rule, effects } = best;
  const judged = answers.flatMap((answer, i): FittedAnswer[] => {
    const { id, config } = answer;
    const fitted = figuresBy(best)(config);
    if (!fitted) return [];
    const place = rule.at(rows[i], effects[0]);
    const missesAt = (m: number) => law.misses(answer, law.parameters(m, spread.at(config), config)!);
    const { high100: _, ...misses } = missesAt(place);
    const isHeld = Object.values(misses).every((miss) => Math.abs(miss) <= HELD) && isAsWide(misses);
    // A curve of this kind may not have its middle there, whatever the other answers are.
    const isReached = Math.abs(missesAt(values[i]).typical!) < REACHED;
    return [{ id, fitted, outside: !isHeld || !isReached, residual: residualOf(quantity, i, place) }];
  });
  const conflicts = [
    ...contradictions(
      answers,
      parents,
      (a, b) => a.typical !== b.typical || a.low10 !== b.low10 || a.high10 !== b.high10,
    ),
    // Numbers vary by themselves: only what lies two standard deviations off says the opposite.
    ...directionConflicts(
      request,
      values,
      errors.map((error, i) => error / errorOf(answers[i])),
      parts,
    ),
  ];
  const status = statusOf(rows, columns.length, spread.unsaid ? [...open, spread] : open, conflicts);
  return {
    status,
    family,
    columns,
    coefficients: effects,
    terms: columns.map((column, i) => {
      // A baseline is told by its typical value, whatever the scale on which effects add up.
      const usual = column.intercept && figuresBy(best)({ ...referenceCase(parents), ...column.moved });
      return effectTerm(column, usual ? usual.typical! : effects[0][i], isOpen[i], EFFECTS[link]);
    }),
    answers: judged,
    conflicts,
    suggestions: [...suggestionsFor(request, judged, parts), ...missedTails(request, judged)],
    figures: figuresBy(best),
    place: (config) => rule.at(rowOf(columns, config), effects[0]),
    others: others.filter(({ score }) => score < best.score + AS_GOOD).map(figuresBy),
    expression(part) {
      if (!answers.length || spread.unsaid || !isKnown(columns, isOpen, part)) return null;
      const logSpread = spread.rule.terms(spread.effects, part, DIGITS);
      return law.write(rule.terms(effects[0], part, DIGITS), logSpread);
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
        ? 'The curve seldom gets so high; one with a heavier tail would.'
        : 'The curve gets higher; one with a lighter tail would stay below.';
    return [{ kind: 'handOff', message, answer: id }];
  });
}
