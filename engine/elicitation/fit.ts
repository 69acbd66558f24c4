/*
 * Turns an expert's answers about one node into a fit, with predictions and a probability table
 * where the request wants them. The request is checked first. Unless every case was answered, each
 * factor then gets the points at which its effect may bend, and the node's type picks the fitter.
 * Whole and partitioned fits come back in the same form: `figures` gives the numbers for a case,
 * or undefined where the answers leave it open, and predictions and table are both read from it.
 */
import { entryOf } from '../../common/document/entryOf';
import type {
  ElicitationCase,
  ElicitationFit,
  ElicitationFitRequest,
  FitAnswer,
  FitFactor,
} from '../../common/routes/elicitationRouteTypes';
import { gridRows } from '../document/grid';
import { Refusal } from '../work/refusal';
import type { Stop } from '../work/stop';
import type { CaseFit } from './caseFit';
import { askedValues, type HungFactor, isDiscrete, type Parts } from './design';
import { fitDiscrete } from './discreteFit';
import { fitEveryCase } from './everyCase';
import { movedFactors } from './expertAnswers';
import { checkCells, expressionTable, QUICK_POINTS } from './expressionTable';
import { fitNumeric } from './numericFit';
import { fitPartitions } from './partitions';
import { fitRanked } from './rankedFit';

/** An expert's answers as a node's expression and table. */
export function fitAnswers(request: ElicitationFitRequest, stop?: Stop): ElicitationFit {
  checkRequest(request);
  // This leaves before predictions and table are added below, so the result of `fitEveryCase` goes
  // out as it is.
  if (request.everyCase) return fitEveryCase(request);
  const { fit, figures, expressions, by } = request.partitionBy?.length
    ? fitPartitions(request, fitCases)
    : wholeFit(fitCases(request));
  // A case that the answers leave open is dropped, so this list can be shorter than `predictAt`;
  // match entries by `config`, not by position.
  const predictions = (request.predictAt ?? []).flatMap((config) => {
    const fitted = figures(config);
    return fitted ? [{ config, fitted }] : [];
  });
  return {
    ...fit,
    ...(request.predictAt && { predictions }),
    ...(request.table &&
      request.child.states?.length && { table: tableOf(request, figures, expressions, by, stop) }),
  };
}

/** One fit of all answers; with `parts`, each has a baseline of its own. */
export function fitCases(asked: ElicitationFitRequest, parts?: Parts): CaseFit {
  // The factors are copied with their knots, so the caller's request stays unchanged.
  const request = { ...asked, parents: asked.parents.map((factor) => bentAtAnswers(factor, asked, parts)) };
  const { type } = request.child;
  if (type === 'ContinuousInterval' || type === 'IntegerInterval') return fitNumeric(request, parts);
  return type === 'Ranked' ? fitRanked(request, parts) : fitDiscrete(request, parts);
}

/**
 * An effect that follows the expert's points bends at each of them, any other where the factor alone was moved. The
 * least answer comes last: lines are told by what they are there, so that they stay above it.
 */
function bentAtAnswers(
  factor: FitFactor,
  { answers, parents }: ElicitationFitRequest,
  parts?: Parts,
): HungFactor {
  if (isDiscrete(factor)) return factor;
  const { id, shape } = factor;
  const usual = Number(factor.reference);
  const isAlone = ({ config }: FitAnswer) =>
    movedFactors(config, parents).every((each) => each.id === id || parts?.by.includes(each.id));
  // `filter` makes a new array, so sorting does not reorder the request's answers. With 10 as
  // usual value and answers at 40 (typical 2) and 20 (typical 5), this gives [20, 40].
  const answered = answers
    .filter((answer) => shape === 'piecewise' || isAlone(answer))
    .sort((a, b) => (b.typical ?? 0) - (a.typical ?? 0))
    .map(({ config }) => Number(entryOf(config, id)))
    .filter((value) => Number.isFinite(value) && value !== usual);
  // A shape other than piecewise falls back on the asked values only if no answer moved the factor
  // alone.
  const asked = shape === 'piecewise' || !answered.length ? askedValues(factor).map(Number) : [];
  const bent = { ...factor, knots: [...new Set([...asked, ...answered])] };
  // An anchor is needed only where no answer has the factor at its usual value.
  if (!answered.length || answers.some(({ config }) => Number(entryOf(config, id)) === usual)) return bent;
  const distance = (value: number) => Math.abs(value - usual);
  // The answered value nearest to the usual one: of 20 and 40 around 10 it is 20. On a tie the
  // earlier one stays, which has the higher typical answer.
  return { ...bent, anchor: answered.reduce((a, b) => (distance(b) < distance(a) ? b : a)) };
}

/**
 * Drops what only the fitter needs and takes the form `fitAnswers` also expects of partitions: one
 * expression, divided by nothing.
 */
function wholeFit({ columns: _, coefficients: __, figures, expression, ...fit }: CaseFit) {
  const text = expression();
  return { fit: { ...fit, expression: text }, figures, expressions: [text], by: [] };
}

/** The whole table; what the answers leave open is null. */
function tableOf(
  { child, parents }: ElicitationFitRequest,
  figures: CaseFit['figures'],
  expressions: (string | null)[],
  by: string[],
  stop?: Stop,
): NonNullable<ElicitationFit['table']> {
  checkCells(child, parents);
  const states = child.states ?? [];
  const written = expressions.filter((text) => text !== null);
  // One missing expression is enough to give up the formulas and fill the table case by case from
  // `figures`.
  if (written.length === expressions.length) {
    return {
      probabilities: gridRows(
        expressionTable(child, parents, written, { by, mostPoints: QUICK_POINTS, stop }),
        states.length,
      ),
      partial: false,
    };
  }
  const columns = tableCases(parents).map((config) => figures(config)?.probabilities);
  // Turns columns, one for each case, into rows, one for each state; an open case becomes null in
  // every row.
  const probabilities = states.map((_, s) => columns.map((column) => column?.[s] ?? null));
  return { probabilities, partial: columns.includes(undefined) };
}

/** Every combination of the factors' states, the last changing fastest. */
export function tableCases(
  parents: Pick<ElicitationFitRequest['parents'][number], 'id' | 'states'>[],
): ElicitationCase[] {
  // Factors with states a, b and x, y give ax, ay, bx, by. No factors give one empty case, and a
  // factor without states leaves no cases at all.
  return parents.reduce<ElicitationCase[]>(
    (cases, { id, states = [] }) =>
      cases.flatMap((config) => states.map((state) => ({ ...config, [id]: state }))),
    [{}],
  );
}

/**
 * Takes a partial request because its fields are not yet known to be there; it throws a Refusal
 * instead of returning a result.
 */
export function checkRequest({ child, model, parents, answers }: Partial<ElicitationFitRequest>): void {
  if (!child?.type || !model || !Array.isArray(parents) || !Array.isArray(answers))
    throw new Refusal(
      'The question to the fitter is incomplete: it needs the node, its factors and the answers.',
    );
  const numeric = child.type === 'ContinuousInterval' || child.type === 'IntegerInterval';
  if (!numeric && (child.states?.length ?? 0) < 2)
    throw new Refusal(`“${child.id}” needs at least two states.`);
}
