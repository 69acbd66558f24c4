import type { LawParameters } from '../../common/laws/lawTypes';
import type {
  ElicitationCase,
  ElicitationFitRequest,
  FitAnswer,
} from '../../common/routes/elicitationRouteTypes';
import { dot } from '../numeric/linear';
import { weightOf } from './answers';
import { expectedSigns, openColumns, signedSquares } from './caseFit';
import type { ChosenDesign } from './chooseDesign';
import { type Column, designColumns, rowOf } from './design';
import { type FamilyFacts, type FamilyRow, STATED_WIDTH } from './families';
import { type FamilyLaw, saysNone } from './familyLaw';
import { leastSquares, openDirections } from './leastSquares';

/** One family matched to all answers. */
export interface FamilyFit {
  law: FamilyLaw;
  columns: Column[];
  coefficients: Float64Array;
  open: Float64Array[];
  isOpen: boolean[];
  held: Set<Column>;
  spread: Spread;
  rows: Float64Array[];
  /** Where each answer's typical value stands on the scale on which effects add up, and 1 / variance. */
  places: number[];
  precision: number[];
  /** Lower fits better. */
  score: number;
}

interface Spread {
  /** Its logarithm is linear in these. */
  columns: Column[];
  coefficients: ArrayLike<number>;
  /** The law has a spread, and no answer says one. */
  unsaid: boolean;
  at(config: ElicitationCase): number;
}

/** Cost of a parameter, in mean squared errors of the stated values. */
export const PARAMETER_COST = 0.05;
/** The same of all cases beyond a closed end. */
const BEYOND_COST = 10;
/** What an answer of none says of a spread that others share, beside an answer with a typical value. */
const NONE_SAYS = 0.1;
/** The relative spread while no answer says one. */
const ASSUMED = 0.2;

/** Nothing when the law cannot meet every answer. */
export function fitFamily(
  request: ElicitationFitRequest,
  row: FamilyRow,
  law: FamilyLaw,
  design: ChosenDesign,
  { knowsEnds }: FamilyFacts,
): FamilyFit | undefined {
  const { answers } = request;
  const { columns, joint } = design;
  const matched = answers.map((answer) => law.match(answer));
  if (matched.includes(undefined)) return undefined;
  const spread = spreadOf(
    request,
    law,
    design,
    matched.map((match) => match!.logSpread),
  );
  const places = answers.map((answer) => law.matchTypical(answer, spread.at(answer.config)));
  if (places.includes(undefined)) return undefined;
  const rows = answers.map(({ config }) => rowOf(columns, config));
  const precision = answers.map((answer) => precisionOf(answer, law));
  const signs = expectedSigns(columns, request);
  const { coefficients, held } = signedSquares(rows, places as number[], precision, columns, signs, joint);
  const error = meanError(answers, law, (i) => joint.at(rows[i], coefficients), spread);
  const score =
    error +
    PARAMETER_COST * parameterCount(row, law, spread.columns.length, knowsEnds) +
    Number(impliesSpread(row, law, answers));
  if (!Number.isFinite(score)) return undefined;
  const open = openDirections(rows, columns.length);
  const isOpen = openColumns(open, columns);
  return {
    law,
    columns,
    coefficients,
    open,
    isOpen,
    held,
    spread,
    rows,
    places: places as number[],
    precision,
    score,
  };
}

/** One spread for all cases, or one whose logarithm some of the factors move. */
function spreadOf(
  { answers, parents, model }: ElicitationFitRequest,
  law: FamilyLaw,
  { choice }: ChosenDesign,
  logSpreads: number[],
): Spread {
  const moving =
    model.spread === 'byParents' ? parents.filter(({ id }) => model.spreadParents?.includes(id)) : [];
  const columns = designColumns(moving, [], choice);
  const said = answers.map((_, i) => i).filter((i) => Number.isFinite(logSpreads[i]));
  const coefficients = said.length
    ? leastSquares(
        said.map((i) => rowOf(columns, answers[i].config)),
        said.map((i) => logSpreads[i]),
        said.map((i) => weightOf(answers[i]) * (saysNone(answers[i]) ? NONE_SAYS : 1)),
      ).coefficients
    : new Float64Array(columns.length);
  return {
    columns,
    coefficients,
    unsaid: law.hasSpread && !said.length,
    at: (config) => Math.exp(dot(rowOf(columns, config), coefficients)),
  };
}

/** 1 / variance of an answer's typical value where effects add up. */
export function precisionOf(answer: FitAnswer, law: FamilyLaw): number {
  const width = law.widthOf(answer);
  const spread = width > 0 ? width / STATED_WIDTH : ASSUMED * Math.max(1, Math.abs(law.placeOf(answer)));
  return weightOf(answer) / spread ** 2;
}

/** Mean squared distance between the stated values and the law's, in units of the stated spread. */
function meanError(
  answers: FitAnswer[],
  law: FamilyLaw,
  place: (answer: number) => number,
  spread: Spread,
): number {
  const laws = answers.map((answer, i) => law.parameters(place(i), spread.at(answer.config), answer.config));
  return laws.length ? errorOf(answers, laws, law) : 0;
}

/** The same of laws that are given, one for each answer, and what they have where the node has no values. */
export function errorOf(answers: FitAnswer[], laws: (LawParameters | undefined)[], law: FamilyLaw): number {
  if (laws.includes(undefined)) return Number.POSITIVE_INFINITY;
  const known = laws as LawParameters[];
  const mean = (values: number[]) => values.reduce((a, b) => a + b, 0) / values.length;
  const errors = known.flatMap((given, i) =>
    statedErrors(answers[i], [...law.outline(given), law.tail(given)]),
  );
  return mean(errors) + BEYOND_COST * mean(known.map(law.beyond));
}

/** `fitted`: the law's 10 %, middle, 90 % and 99 % values. */
function statedErrors({ typical = 0, low10, high10, high100 }: FitAnswer, fitted: number[]): number[] {
  const width = (high10 ?? typical) - (low10 ?? typical);
  const unit = width > 0 ? width / STATED_WIDTH : ASSUMED * Math.max(Math.abs(typical), 1e-9);
  return [low10, typical, high10, high100].flatMap((value, q) =>
    value === undefined ? [] : [Math.min(100, ((fitted[q] - value) / unit) ** 2)],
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
