/*
 * Gives a table or a list of expressions in which a case takes its column or law from its own
 * answer, not from effects that factors share. Answers, partitions and requested predictions meet
 * through the key that partKey makes from the parents' ids, so all of them must use the same list
 * of ids. For a numeric child, one family is chosen first over the answers together, and then its
 * law is matched to them one at a time. A separate least-squares fit of the parents' effects
 * yields warnings about outlying cases and changes none of the results.
 */
import { entryOf } from '../../common/document/entryOf';
import type {
  ElicitationCase,
  ElicitationFit,
  ElicitationFitRequest,
  FitAnswer,
  FittedAnswer,
  FittedPart,
} from '../../common/routes/elicitationRouteTypes';
import { dot } from '../numeric/linear';
import { Refusal } from '../work/refusal';
import { chooseFamily } from './chooseFamily';
import { designColumns, partKey, rowOf } from './design';
import { caseWords, openShares, weightOf } from './expertAnswers';
import { curveError, PARAMETER_COST, parameterCount } from './familyFit';
import { type FamilyLaw, saysNever } from './familyLaw';
import { leastSquares } from './leastSquares';
import { fixedFigures, partsOf } from './partitions';
import { readShares, shareContradictions } from './shareAnswers';
import { fixedExpression, numberText } from './writing';

/**
 * Inclusive: twelve parents with two states give 4096 cases and pass, thirteen give 8192 and are
 * refused.
 */
const CASE_LIMIT = 4096;
/** So many answers are enough to choose a kind of curve by. */
const ENOUGH = 200;
/** Standard errors from which a case stands apart from the others. */
const APART = 3;

/** Every combination was asked about: each answer is its column as it stands. */
export function fitEveryCase(request: ElicitationFitRequest): ElicitationFit {
  const { child, parents, partitions = {} } = request;
  const by = parents.map(({ id }) => id);
  // Without parents the product stays 1, a single case; a parent without states makes it 0, which
  // the check below refuses.
  const count = parents.reduce((product, { states }) => product * (states?.length ?? 0), 1);
  if (!(count > 0 && count <= CASE_LIMIT))
    throw new Refusal(
      `“${child.id}” has ${count || 'no'} cases; from 1 to ${CASE_LIMIT} can be asked one by one.`,
    );
  const parts = partsOf(request, by);
  const numeric = child.type === 'ContinuousInterval' || child.type === 'IntegerInterval';
  const read = numeric ? numericAnswers(request) : readShares(request).answers;
  // Of two answers with the same key the later one wins.
  const answered = new Map(read.map((answer) => [partKey(answer.config, by), answer]));
  // A partition that is fixed needs no answer, so it is not asked for.
  const missing = parts
    .filter(({ key }) => !entryOf(partitions, key)?.fixed && !answered.has(key))
    .map(({ states }) => ({ message: `No answer yet for ${caseWords(states, parents)}.`, config: states }));
  const fit: ElicitationFit = {
    status: missing.length ? 'underdetermined' : 'exact',
    everyCase: true,
    expression: null,
    terms: [],
    answers: [],
    missing,
    conflicts: numeric ? [] : shareContradictions(readShares(request), request),
    suggestions: [],
    messages: [],
    alternatives: [],
    checks: casesApart(request, read, numeric),
  };
  if (fit.conflicts.length) fit.status = 'infeasible';
  // What caseLaws returns replaces the entries above; it leaves out status and missing unless a
  // case lacks its law, so otherwise those set here stand.
  if (numeric) return { ...fit, ...caseLaws(request, parts, answered) };

  // In the order of parts, which the predictions and the table rely on. A fixed partition goes
  // before an answer, and a case with neither stays undefined and shows as null in the table.
  const columns = parts.map(({ key }) => {
    const fixed = entryOf(partitions, key)?.fixed;
    return fixed ? fixedFigures(fixed, child.states).probabilities : answered.get(key)?.probabilities;
  });
  return {
    ...fit,
    answers: read.map(({ id, probabilities }) => ({
      id,
      fitted: { probabilities },
      outside: false,
      residual: 0,
    })),
    ...(request.predictAt && {
      predictions: request.predictAt.flatMap((config) => {
        // A config that matches no part gives the index -1, hence undefined, and its prediction is
        // left out.
        const probabilities = columns[parts.findIndex(({ key }) => key === partKey(config, by))];
        return probabilities ? [{ config, fitted: { probabilities } }] : [];
      }),
    }),
    ...(request.table && {
      table: {
        probabilities: child.states!.map((_, s) => columns.map((column) => column?.[s] ?? null)),
        partial: columns.includes(undefined),
      },
    }),
  };
}

/**
 * Drops answers whose figure is absent or not finite, so that for a fixed function the value can
 * be written without another check.
 */
function numericAnswers({ answers, model }: ElicitationFitRequest) {
  return answers.filter(({ value, typical }) =>
    Number.isFinite(model.family === 'function' ? value : typical),
  );
}

/** One law for each case, all of one family. */
function caseLaws(
  request: ElicitationFitRequest,
  parts: { key: string; states: FitAnswer['config'] }[],
  answered: Map<string, FitAnswer>,
): Partial<ElicitationFit> {
  const { model, partitions = {}, predictAt, parents } = request;
  const answers = [...answered.values()];
  const { lawOfCase, family, alternatives } =
    model.family === 'function'
      ? { lawOfCase: undefined, family: 'function', alternatives: [] }
      : commonFamily(request, answers);
  const caseOf = (answer: FitAnswer): { expression: string; fitted: FittedAnswer['fitted'] } | undefined => {
    if (!lawOfCase)
      return { expression: `Arithmetic(${numberText(answer.value!)})`, fitted: { value: answer.value } };
    const found = closestLaw(lawOfCase, answer);
    // A spread that was merely assumed is not passed off as the expert's: the case stays open and
    // its spread is asked for, unless saysNever holds for the answer.
    if (!found || (lawOfCase.hasSpread && found.isAssumed && !saysNever(answer))) return undefined;
    return {
      expression: lawOfCase.write([{ factor: found.m, text: '' }], [{ factor: found.logSpread, text: '' }]),
      fitted: lawOfCase.figures(found.given),
    };
  };
  const cases = new Map([...answered].map(([key, answer]) => [key, caseOf(answer)]));
  const by = parents.map(({ id }) => id);
  const caseAt = (config: ElicitationCase) => cases.get(partKey(config, by));
  // Answered cases without a law, be it for want of a spread or because the family could not match
  // them.
  const open = answers.filter(({ config }) => !caseAt(config));
  return {
    family,
    alternatives,
    partitions: parts.map(({ key, states }): FittedPart => {
      const fixed = entryOf(partitions, key)?.fixed;
      const expression = fixed ? fixedExpression(fixed) : (cases.get(key)?.expression ?? null);
      return { key, states, expression, family, status: expression ? 'exact' : 'underdetermined' };
    }),
    answers: answers.flatMap(({ id, config }) => {
      const found = caseAt(config);
      return found ? [{ id, fitted: found.fitted, outside: false, residual: 0 }] : [];
    }),
    ...(predictAt && {
      predictions: predictAt.flatMap((config) => {
        const found = caseAt(config);
        return found ? [{ config, fitted: found.fitted }] : [];
      }),
    }),
    ...(open.length && {
      status: 'underdetermined',
      missing: open.map(({ config }) => ({
        message: `Say how far the values spread for ${caseWords(config, parents)}.`,
        config,
      })),
    }),
  };
}

function commonFamily(request: ElicitationFitRequest, answers: FitAnswer[]) {
  const sample = answers.slice(0, ENOUGH);
  // A family that can't match one of the sampled answers gets an infinite error and is dropped.
  // The spread counts as one parameter however many cases there are, so a law with a spread, one
  // form and no questions costs 0.05 × 1. Without answers the cost alone decides, since a mean
  // over none would be NaN.
  const { row, fit, alternatives } = chooseFamily({ ...request, answers }, (row, law, { knowsEnds }) => {
    const laws = sample.map((answer) => closestLaw(law, answer)?.given);
    const cost = PARAMETER_COST * parameterCount(row, law, 1, knowsEnds);
    const score = cost + (sample.length ? curveError(sample, laws, law) : 0);
    return Number.isFinite(score) ? { law, score } : undefined;
  });
  return { lawOfCase: fit.law, family: row.family, alternatives };
}

/** The law as it meets the answer best, with a spread of 1 where the answer says none. */
function closestLaw(law: FamilyLaw, answer: FitAnswer) {
  const match = law.match(answer);
  if (!match) return undefined;
  // The spread is kept as a logarithm, so 0 here means a spread of 1.
  const isAssumed = !Number.isFinite(match.logSpread);
  const logSpread = isAssumed ? 0 : match.logSpread;
  const given = law.parameters(match.m, Math.exp(logSpread), answer.config);
  return given && { m: match.m, logSpread, isAssumed, given };
}

/** Cases that are further from what the factors do elsewhere than the expert's uncertainty explains. */
function casesApart(
  { parents, child }: ElicitationFitRequest,
  answers: FitAnswer[],
  numeric: boolean,
): ElicitationFit['checks'] {
  const columns = designColumns(parents, [], { shapes: {}, codings: {} });
  // With no more answers than coefficients the fit can usually meet them all, and no distance
  // would be left to judge.
  if (answers.length <= columns.length) return [];
  const rows = answers.map(({ config }) => rowOf(columns, config));
  const apart = new Map<FitAnswer, number>();
  const compare = (values: number[], weights: number[]) => {
    const { coefficients } = leastSquares(rows, values, weights);
    rows.forEach((row, r) => {
      // Weights are inverse variances, so this counts standard errors: a miss of 0.8 with weight
      // 16 gives 0.8 × 4 = 3.2, which is above APART.
      const distance = Math.abs(values[r] - dot(row, coefficients)) * Math.sqrt(weights[r]);
      // Shares are compared once for each state after the first; the greatest distance of an
      // answer is kept.
      if (distance > APART) apart.set(answers[r], Math.max(distance, apart.get(answers[r]) ?? 0));
    });
  };
  if (numeric) {
    const values = answers.map(({ typical, value }) => typical ?? value!);
    const scaled = values.every((value) => value > 0);
    // A low value may be 0 or less though the typical ones are positive; the floor keeps its
    // logarithm finite.
    const place = (value: number) => (scaled ? Math.log(Math.max(value, 1e-300)) : value);
    // The fallback to 1 keeps the assumed spread above 0 when all values are 0.
    const size = scaled ? 1 : Math.max(...values.map(Math.abs)) || 1;
    const weights = answers.map((answer) => {
      const { low10 = Number.NaN, high10 = Number.NaN } = answer;
      const spread = (place(high10) - place(low10)) / 2.563;
      // On the log scale, 10 to 90 gives a spread of 2.197 / 2.563 = 0.857, so medium confidence
      // weighs 40 / 0.735, about 54. Without a range the spread is NaN, the comparison fails and
      // 0.2 of the size is taken.
      return weightOf(answer) / (spread > 0 ? spread : 0.2 * size) ** 2;
    });
    compare(values.map(place), weights);
  } else {
    // The shares are above 0 from here on, which the logarithms and divisions below need.
    const shares = openShares(answers);
    for (let s = 1; s < child.states!.length; s++) {
      compare(
        shares.map((share) => Math.log(share[s] / share[0])),
        shares.map((share, r) => (weightOf(answers[r]) * share[s] * share[0]) / (share[s] + share[0])),
      );
    }
  }
  // The case furthest from the pattern comes first.
  return [...apart]
    .sort(([, a], [, b]) => b - a)
    .map(([{ config }]) => {
      const part = caseWords(config, parents);
      return { message: `${part}: the answer is far from the pattern of the others.`, part, config };
    });
}
