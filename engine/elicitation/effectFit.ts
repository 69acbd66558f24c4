import type { ElicitationFitRequest, FitAnswer } from '../../common/routes/elicitationRouteTypes';
import { expectedSigns } from './caseFit';
import { type Column, type Parts, rowOf } from './design';
import { saysNone } from './familyLaw';
import { type ActingGroups, actingGroups, actingIn, type JointRule } from './jointRules';
import { jointSquares } from './leastSquares';

/** What the answers say of one quantity that the factors move, on the scale on which single effects add up. */
export interface Quantity {
  /** One for each answer. */
  values: number[];
  /** Standard errors. */
  errors: number[];
  /** Answers that there is nothing at all. */
  none: boolean[];
  /** The same for amounts, where whatever is less is none too. */
  atMost?: boolean[];
  /** -1 where it falls when the node rises. */
  turn: number;
  /** Equal values of whole numbers may come from rounding. */
  isRounded?: boolean;
}

export interface EffectFit {
  rule: JointRule;
  /** One list for each quantity. */
  effects: Float64Array[];
  /** Squared standard errors of the answers that it follows, and the price of the others. Lower fits better. */
  score: number;
  /** Answers that it doesn't follow, by position. */
  leftOut: number[];
}

/** What a check that is left out costs: two standard errors. */
const PRICE = 4;
/** The same where the expert is sure of it. */
const SURE_PRICE = 100;
/** A rule whose score is higher by less fits about as well. */
export const AS_GOOD = 2;
/** Scores of rules that differ by rounding only. */
const ROUNDING = 1e-9;

/** The fits of all answers by each rule, the best first; ties keep the order of the rules. */
export function fitEffects(
  request: ElicitationFitRequest,
  columns: Column[],
  quantities: Quantity[],
  rules: JointRule[],
  parts?: Parts,
): EffectFit[] {
  const groups = actingGroups(columns, parts);
  const rows = request.answers.map(({ config }) => rowOf(columns, config));
  const said = quantities.map((quantity) => saidOf(request, columns, rows, groups, quantity, quantities));
  const fits = rules.map((rule) => fitByRule(request.answers, rows, said, groups, rule));
  const usual = request.answers.find((_, r) => !actingIn(rows[r], groups).length);
  // Nothing can be taken away from none.
  const isPossible = ({ rule, effects }: EffectFit) =>
    !rule.isPossible || (usual && saysNone(usual)) || effects.every((own) => rule.isPossible!(rows, own));
  const usable = fits.filter((fit) => Number.isFinite(fit.score) && isPossible(fit));
  return usable.sort((a, b) => (Math.abs(a.score - b.score) <= ROUNDING ? 0 : a.score - b.score));
}

/**
 * All answers together; then, as long as it pays, without the check that is missed most. Averaged with the others, a
 * contradiction would change every column a little and show in none.
 */
function fitByRule(
  answers: FitAnswer[],
  rows: Float64Array[],
  said: SaidQuantity[],
  groups: ActingGroups,
  rule: JointRule,
): EffectFit {
  const checks = rows.flatMap((row, r) => (actingIn(row, groups).length > 1 ? [r] : []));
  const priceOf = (r: number) => (isSure(answers[r]) ? SURE_PRICE : PRICE);
  const fitWithout = (leftOut: number[]): EffectFit => {
    const kept = rows.flatMap((_, r) => (leftOut.includes(r) ? [] : [r]));
    const fits = said.map((each) => fitQuantity(each, rows, kept, rule, rule.canHide ? each.hidden : []));
    const paid = leftOut.reduce((sum, r) => sum + priceOf(r), 0);
    const score = fits.reduce((sum, { misfit }) => sum + misfit, paid);
    return { rule, effects: fits.map(({ coefficients }) => coefficients), score, leftOut };
  };
  const gainWithout = ({ effects, leftOut }: EffectFit, r: number) =>
    said.reduce(
      (sum, quantity, q) => sum + residualOf(quantity, r, rule.at(rows[r], effects[q])) ** 2,
      leftOut.includes(r) ? Number.NEGATIVE_INFINITY : -priceOf(r),
    );
  let best = fitWithout([]);
  // No fit costs less than what it leaves out.
  while (best.leftOut.length < checks.length && best.score > PRICE * (best.leftOut.length + 1)) {
    const gains = checks.map((r) => gainWithout(best, r));
    const next = fitWithout([...best.leftOut, checks[gains.indexOf(Math.max(...gains))]]);
    if (!(next.score < best.score)) break;
    best = next;
  }
  return best;
}

/** How far an answer is from what the fit has for it, in standard errors. */
export function residualOf({ values, errors, atMost }: Quantity, r: number, fitted: number): number {
  const residual = (values[r] - fitted) / errors[r];
  return atMost?.[r] ? Math.min(0, residual) : residual;
}

/** A range so narrow, of a probability, says that the others are to give way. */
const SURE = 0.05;

function isSure({ confidence, range }: FitAnswer) {
  return confidence === 'high' || (!!range && range[1] - range[0] <= SURE);
}

/** A quantity with what was said of each column's effect by itself. */
interface SaidQuantity extends Quantity {
  /** Columns whose effect is not none. */
  free: boolean[];
  /** Columns that may lower what others bring about, and the answers that could not show it. */
  hidden: { column: number; answers: number[] }[];
}

/**
 * What was said to be the same is the same, and no fit may give it an effect. Only where there is nothing that could be
 * lowered, such an answer leaves open whether the factor lowers what others bring about.
 */
function saidOf(
  { parents, constraints, answers }: ElicitationFitRequest,
  columns: Column[],
  rows: Float64Array[],
  groups: ActingGroups,
  quantity: Quantity,
  all: Quantity[],
): SaidQuantity {
  const { values, errors, none, turn, isRounded } = quantity;
  const signs = expectedSigns(columns, { parents, constraints });
  const acting = rows.map((row) => actingIn(row, groups));
  const usual = acting.findIndex((found) => !found.length);
  const free = columns.map(() => true);
  const hidden: SaidQuantity['hidden'] = [];
  groups.all.slice(1).forEach((group) => {
    for (const column of group) {
      const alone = answers.flatMap((_, r) =>
        acting[r].length === 1 && acting[r][0] === group && rows[r][column] !== 0 ? [r] : [],
      );
      const isSame = (r: number) =>
        (none[r] && none[usual]) || (!isRounded && Math.abs(values[r] - values[usual]) < 1e-6 * errors[r]);
      const isLower = (r: number) =>
        all.some((each) => !each.none[usual] && each.values[r] < each.values[usual]);
      if (usual < 0 || !alone.length || !alone.every(isSame)) continue;
      free[column] = false;
      const sign = signs[column] * turn;
      const isShown =
        sign < 0 ||
        alone.some(isLower) ||
        acting.some((found, r) => found.length === 2 && rows[r][column] !== 0);
      if (none[usual] && sign <= 0 && isShown) hidden.push({ column, answers: alone });
    }
  });
  return { ...quantity, free, hidden };
}

/** How much an answer says that could not show an effect, and how far it starts on the side that lowers. */
const HIDDEN = { weight: 0.001, lower: 0.001 };

function fitQuantity(
  said: SaidQuantity,
  rows: Float64Array[],
  kept: number[],
  rule: JointRule,
  hidden: SaidQuantity['hidden'],
): ReturnType<typeof jointSquares> {
  const { values, errors, atMost } = said;
  const isHidden = new Set(hidden.flatMap(({ answers }) => answers));
  const found = jointSquares(
    kept.map((r) => rows[r]),
    kept.map((r) => values[r] - (isHidden.has(r) ? HIDDEN.lower : 0)),
    kept.map((r) => (isHidden.has(r) ? HIDDEN.weight : 1) / errors[r] ** 2),
    rule,
    said.free.map((isFree, i) => isFree || hidden.some(({ column }) => column === i)),
    atMost && kept.map((r) => atMost[r]),
  );
  const lowering = hidden.filter(({ column }) => found.coefficients[column] < -2 * HIDDEN.lower);
  return lowering.length < hidden.length ? fitQuantity(said, rows, kept, rule, lowering) : found;
}
