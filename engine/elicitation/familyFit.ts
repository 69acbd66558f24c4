import type { LawParameters } from '../../common/laws/lawTypes';
import type {
  ElicitationCase,
  ElicitationFitRequest,
  FitAnswer,
  FitFactor,
} from '../../common/routes/elicitationRouteTypes';
import { openColumns } from './caseFit';
import type { ChosenDesign } from './chooseDesign';
import { type Column, designColumns, type Parts, rowOf } from './design';
import { type EffectFit, fitEffects, type Quantity } from './effectFit';
import { errorOf, movedFactors, weightOf } from './expertAnswers';
import { type FamilyFacts, type FamilyRow, STATED_WIDTH } from './families';
import { type FamilyLaw, saysNever, saysNone } from './familyLaw';
import { type JointRule, type JointRuleOf, widest } from './jointRules';
import { jointSquares, openDirections } from './leastSquares';

/** One family matched to all answers. */
export interface FamilyFit {
  law: FamilyLaw;
  columns: Column[];
  /** The effects by each rule, the best first. */
  ways: EffectFit[];
  open: Float64Array[];
  isOpen: boolean[];
  spread: Spread;
  rows: Float64Array[];
  quantity: Quantity;
  /** Lower fits better. */
  score: number;
}

interface Spread {
  /** What its logarithm comes from. */
  rule: JointRule;
  effects: ArrayLike<number>;
  /** The factors that move it. */
  moving: FitFactor[];
  /** The law has a spread, and no answer says one. */
  unsaid: boolean;
  at(config: ElicitationCase): number;
}

/** Cost of a parameter, in mean squares of the odds of the stated values. */
export const PARAMETER_COST = 0.05;
/** The same of all cases beyond a closed end. */
const BEYOND_COST = 10;
/** What an answer of none says of a spread that others share, beside an answer with a typical value. */
const NONE_SAYS = 0.1;
/** The relative spread while no answer says one. */
const ASSUMED = 0.2;

/** The family with one spread for all cases, or with one that the factors change; nothing when it can't meet every answer. */
export function fitFamily(
  request: ElicitationFitRequest,
  row: FamilyRow,
  law: FamilyLaw,
  design: ChosenDesign,
  facts: FamilyFacts,
  rulesOf: JointRuleOf[],
  parts?: Parts,
): FamilyFit | undefined {
  const { parents, model } = request;
  const matched = request.answers.map((answer) => law.match(answer));
  if (matched.includes(undefined)) return undefined;
  const logSpreads = matched.map((match) => match!.logSpread);
  const changing = widening(request, law);
  const tried =
    model.spread === 'byParents'
      ? [parents.filter(({ id }) => model.spreadParents?.includes(id))]
      : law.hasSpread && changing.length
        ? [[], changing]
        : [[]];
  const fits = tried.flatMap((moving) => {
    const spread = spreadOf(request, law, design, logSpreads, moving);
    return fitWithSpread(request, row, law, design, facts, rulesOf, spread, parts) ?? [];
  });
  return fits.length ? fits.reduce((a, b) => (b.score < a.score ? b : a)) : undefined;
}

function fitWithSpread(
  request: ElicitationFitRequest,
  row: FamilyRow,
  law: FamilyLaw,
  { columns }: ChosenDesign,
  { knowsEnds }: FamilyFacts,
  rulesOf: JointRuleOf[],
  spread: Spread,
  parts?: Parts,
): FamilyFit | undefined {
  const { answers } = request;
  const places = answers.map((answer) => law.matchTypical(answer, spread.at(answer.config)));
  if (places.includes(undefined)) return undefined;
  const quantity = quantityOf(answers, law, places as number[]);
  const rows = answers.map(({ config }) => rowOf(columns, config));
  const rules = rulesOf.map((ruleOf) => ruleOf(columns, parts));
  const ways = fitEffects(request, columns, [quantity], rules, parts);
  if (!ways.length) return undefined;
  const [{ rule, effects, leftOut }] = ways;
  const laws = answers.map(({ config }, i) =>
    law.parameters(rule.at(rows[i], effects[0]), spread.at(config), config),
  );
  const score =
    (answers.length ? curveError(answers, laws, law, leftOut) : 0) +
    PARAMETER_COST * parameterCount(row, law, 1 + spread.moving.length, knowsEnds) +
    Number(impliesSpread(row, law, answers));
  if (!Number.isFinite(score)) return undefined;
  const open = openDirections(rows, columns.length);
  return { law, columns, ways, open, isOpen: openColumns(open, columns), spread, rows, quantity, score };
}

/**
 * What the answers say of the middle, where effects add up. An answer without a range varies like the others.
 * `leastError`: so well an answer is known at most.
 */
export function quantityOf(
  answers: FitAnswer[],
  law: FamilyLaw,
  values: number[],
  leastError = law.leastError,
): Quantity {
  const widths = answers.map((answer) => law.widthOf(answer));
  const stated = widths.filter((width) => width > 0).map(Math.log);
  const usual = stated.length
    ? Math.exp(stated.reduce((a, b) => a + b, 0) / stated.length)
    : STATED_WIDTH * ASSUMED * law.sizeOf(answers);
  const none = answers.map(saysNever);
  return {
    values,
    errors: answers.map((answer, i) => {
      const width = widths[i] > 0 ? widths[i] : usual;
      return Math.max(leastError, (errorOf(answer) * width) / STATED_WIDTH);
    }),
    none,
    ...(law.isAmount && { atMost: none }),
    turn: 1,
    isRounded: law.isWhole,
  };
}

/** From here on a factor that makes the values spread further, or less far, may have a say in it. */
const SPREADS_OTHERWISE = Math.log(1.4);

/** The factors that by themselves change how far the values spread. */
function widening({ parents, answers }: ElicitationFitRequest, law: FamilyLaw): FitFactor[] {
  const widths = answers.map((answer) => law.widthOf(answer));
  const moved = answers.map(({ config }) => movedFactors(config, parents));
  const usual = moved.findIndex((factors, i) => !factors.length && widths[i] > 0);
  const width = widths[usual] ?? widths.find((each) => each > 0);
  return parents.filter((factor) =>
    moved.some(
      (factors, i) =>
        factors.length === 1 &&
        factors[0] === factor &&
        Math.abs(Math.log(widths[i] / width!)) > SPREADS_OTHERWISE,
    ),
  );
}

/** One spread for all cases, or one whose logarithm some of the factors move. */
function spreadOf(
  { answers }: ElicitationFitRequest,
  law: FamilyLaw,
  { choice }: ChosenDesign,
  logSpreads: number[],
  moving: FitFactor[],
): Spread {
  const columns = designColumns(moving, [], choice);
  const rule = widest(columns);
  const said = logSpreads.flatMap((spread, i) => (Number.isFinite(spread) ? [i] : []));
  const effects = said.length
    ? jointSquares(
        said.map((i) => rowOf(columns, answers[i].config)),
        said.map((i) => logSpreads[i]),
        said.map((i) => weightOf(answers[i]) * (saysNone(answers[i]) ? NONE_SAYS : 1)),
        rule,
      ).coefficients
    : Float64Array.from(columns, ({ intercept }) => (intercept ? Math.log(law.sizeOf(answers)) : 0));
  return {
    rule,
    effects,
    moving,
    unsaid: law.hasSpread && !said.length && !answers.every(saysNever),
    at: (config) => Math.exp(rule.at(rowOf(columns, config), effects)),
  };
}

/** Of a stated value whose odds are hopelessly off, and of an answer that is left out. */
const LOST = 4;

/** Mean square by which the odds of the stated values are off, and the price of what a curve should not have. */
export function curveError(
  answers: FitAnswer[],
  laws: (LawParameters | undefined)[],
  law: FamilyLaw,
  leftOut: number[] = [],
): number {
  if (laws.includes(undefined)) return Number.POSITIVE_INFINITY;
  const known = laws as LawParameters[];
  const mean = (values: number[]) => values.reduce((a, b) => a + b, 0) / values.length;
  const errors = known.flatMap((given, i) =>
    Object.entries(law.misses(answers[i], given)).map(([key, miss]) => {
      const error = leftOut.includes(i) ? LOST : Math.min(LOST, miss ** 2);
      return key === 'high100' ? error / 2 : error;
    }),
  );
  return (
    mean(errors) +
    mean(known.map((given) => BEYOND_COST * law.beyond(given) + Number(law.hasWildMean(given))))
  );
}

/** Beside the effects: the spread, a shape, and what had to be asked about the values; ends that are known are free. */
export function parameterCount(
  { forms, kind, questions = [] }: FamilyRow,
  { hasSpread }: FamilyLaw,
  spreads: number,
  knowsEnds: boolean,
) {
  const isFree = kind === 'bounded' && knowsEnds;
  const asked = isFree ? 0 : questions.filter((question) => question.kind === 'number').length;
  return (hasSpread ? spreads : 0) + Number(forms.length > 1) + asked;
}

/** A curve whose spread follows from its middle is no finding while nobody has said how far the values spread. */
function impliesSpread({ kind }: FamilyRow, { hasSpread }: FamilyLaw, answers: FitAnswer[]) {
  const counts = kind === 'integer' || kind === 'trials';
  return (
    !hasSpread && !counts && !answers.some(({ low10, high10 }) => low10 !== undefined || high10 !== undefined)
  );
}
