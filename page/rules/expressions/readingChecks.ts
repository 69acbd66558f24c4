import { calledFunction, evaluateFormula } from '../../../common/expressions/evaluateFormula';
import {
  type Formula,
  type FormulaCall,
  FormulaError,
  parseFormula,
  partsOf,
} from '../../../common/expressions/formula';
import { functionNamed, refusedFunction } from '../../../common/functions/functionLookup';
import { lawOf, lawParameters, parameterCounts } from '../../../common/laws/lawTable';
import { EXPRESSION_TEXTS } from './expressionCheckTexts';
import { type ExpressionDiagnostic, expressionError, expressionWarning } from './expressionDiagnostic';
import { argumentsByCall, withoutQuotedText } from './expressionScan';

/**
 * What the engine would refuse: a missing operator or value, a function with too few or too many arguments, numbers
 * that a law or a function cannot take. And what it reads otherwise than a spreadsheet's user means it.
 */
export function checkReading(expression: string): ExpressionDiagnostic[] {
  if (!expression.trim()) return [];
  const text = withoutQuotedText(expression);
  const misread = percentages(text);
  const visit = (part: Formula) => {
    if (part.kind === 'call') checkCalled(part);
    if (isComparisonChain(part, text))
      misread.push(
        expressionWarning('expr.comparison-chain', EXPRESSION_TEXTS.comparisonChain, spanAt(part.at)),
      );
    partsOf(part).forEach(visit);
  };
  try {
    const whole = parseFormula(expression);
    visit(whole);
    if (whole.kind === 'call') checkWhole(whole, expression);
    return misread;
  } catch (error) {
    if (!(error instanceof FormulaError)) throw error;
    const from = Math.min(error.position, expression.length - 1);
    const [name] = /^\w*/.exec(expression.slice(from))!;
    return [expressionError('expr.unreadable', error.message, { from, to: from + Math.max(1, name.length) })];
  }
}

const spanAt = (from: number) => ({ from, to: from + 1 });

/** "3% + 5", which is 3 % (+5). */
function percentages(text: string): ExpressionDiagnostic[] {
  return [...text.matchAll(/(?<![\w.])(\d+(?:\.\d+)?)%\s*[+-]/g)].map(({ 1: number, index }) =>
    expressionWarning(
      'expr.percent-sign',
      EXPRESSION_TEXTS.percentSign(number),
      spanAt(index + number.length),
    ),
  );
}

const ORDER = ['<', '<=', '>', '>='];

/** "1 < x < 5", but not "(1 < x) < 5". */
function isComparisonChain(part: Formula, text: string): boolean {
  if (part.kind !== 'binary' || !ORDER.includes(part.operator)) return false;
  const { left, at } = part;
  if (left.kind !== 'binary' || !ORDER.includes(left.operator)) return false;
  let depth = 0;
  for (const character of text.slice(left.at, at)) {
    if (character === '(') depth++;
    else if (character === ')' && depth-- === 0) return false;
  }
  return true;
}

/** Function → the whole of which its second argument is a share. */
const SHARE_OF: Readonly<Record<string, number>> = {
  percentile: 100,
  valueAtRisk: 1,
  condValueAtRisk: 1,
  noisyor: 1,
  noisyand: 1,
};

function checkCalled(call: FormulaCall) {
  const { name, args, at } = call;
  if (functionNamed(name) || refusedFunction(name)) calledFunction(call);
  if (!Object.hasOwn(SHARE_OF, name)) return;
  const whole = SHARE_OF[name];
  // A noisy gate has a probability behind each parent, and the leak at the end.
  const isShare = (i: number) =>
    i === 1 || (name.startsWith('noisy') && (i % 2 === 1 || i === args.length - 1));
  const wrong = args
    .filter((_, i) => isShare(i))
    .map(plainNumber)
    .find((share) => share < 0 || share > whole);
  if (wrong !== undefined) throw new FormulaError(EXPRESSION_TEXTS.noShare(name, wrong, whole), at);
}

function checkWhole({ name, args, at }: FormulaCall, expression: string) {
  if (name === 'Arithmetic' || name === 'Comparative') {
    if (args.length < 2) return;
    const [, second] = argumentsByCall(expression).get(expression.indexOf('('))!;
    throw new FormulaError(EXPRESSION_TEXTS.strayComma, second.from - 1);
  }
  if (name === 'Probit') {
    const cutpoints = args.slice(2).map(plainNumber);
    const place = cutpoints.findIndex((cutpoint, i) => cutpoint < cutpoints[i - 1]);
    if (place > 0)
      throw new FormulaError(EXPRESSION_TEXTS.cutpointOrder(cutpoints[place - 1], cutpoints[place]), at);
  }
  const law = lawOf(name);
  // The order of a Triangle's numbers has a check of its own.
  if (!law || name === 'Triangle') return;
  const [least, most] = parameterCounts(law);
  const given = args.slice(0, most).map(plainNumber);
  const problem =
    given.length < least || given.some(Number.isNaN) ? null : law.check(...lawParameters(law, given));
  if (problem) throw new FormulaError(problem, at);
}

/** NaN for what has no value before the calculation. */
function plainNumber(formula: Formula): number {
  // Most formulas read names, and an error for each would take longer than all other checks.
  if (needsName(formula)) return Number.NaN;
  try {
    return Number(evaluateFormula(formula));
  } catch (error) {
    if (error instanceof FormulaError) return Number.NaN;
    throw error;
  }
}

/** Without the values of its names the formula has none either. */
function needsName(part: Formula): boolean {
  if (part.kind === 'name') return true;
  return part.kind === 'if' ? needsName(part.condition) : partsOf(part).some(needsName);
}
