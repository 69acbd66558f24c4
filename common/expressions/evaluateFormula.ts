import { type FormulaFunction, functionNamed, refusedFunction } from '../functions/functionLookup';
import { negated, truthOf } from '../functions/truthGates';
import { type BinaryOperator, type Formula, type FormulaCall, FormulaError } from './formula';
import { DISTRIBUTION_NAMES, RESERVED_NAMES } from './reservedNames';

/** A number (truth is 1 or 0, no value is NaN) or the label of a state. */
export type FormulaValue = number | string;

/** The value of a formula whose names have the values of `scope`. Throws a FormulaError for what has none. */
export function evaluateFormula(
  formula: Formula,
  scope: Readonly<Record<string, FormulaValue>> = {},
): FormulaValue {
  return value(formula);

  function value(part: Formula): FormulaValue {
    switch (part.kind) {
      case 'number':
      case 'text':
        return part.value;
      case 'truth':
        return Number(part.value);
      case 'name':
        if (Object.hasOwn(scope, part.name)) return scope[part.name];
        throw new FormulaError(`The name "${part.name}" is not known here.`, part.at);
      case 'if': {
        const condition = number(part.condition);
        return Number.isNaN(condition) ? Number.NaN : value(condition ? part.whenTrue : part.whenFalse);
      }
      case 'unary':
        return part.operator === '-' ? -number(part.operand) : negated(number(part.operand));
      case 'binary':
        return binary(part.operator, part.left, part.right);
      case 'call':
        return called(part);
    }
  }

  function binary(operator: BinaryOperator, left: Formula, right: Formula) {
    if (operator === '==' || operator === '!=') {
      const [a, b] = [value(left), value(right)];
      if (typeof a === 'string' || typeof b === 'string') return Number((a === b) === (operator === '=='));
    }
    return OPERATORS[operator](number(left), number(right));
  }

  function called(call: FormulaCall) {
    const { name, reads, evaluate, evaluateList } = calledFunction(call);
    if (name === 'Indicator') return Number(value(call.args[0]) === value(call.args[1]));
    if (reads) throw new FormulaError(onlyInCalculations(name), call.at);
    const numbers = call.args.map(number);
    return evaluate ? evaluate(...numbers) : evaluateList!(numbers);
  }

  function number(part: Formula): number {
    const result = value(part);
    if (typeof result === 'number') return result;
    throw new FormulaError(`“${result}” is a text, and a number is needed here.`, part.at);
  }
}

/** What each operator computes from numbers; NaN where an argument has no value. */
const OPERATORS: Record<BinaryOperator, (a: number, b: number) => number> = {
  // The first argument may settle the answer alone, as in x > 0 && ln(x) > 1.
  '||': (a, b) => (Number.isNaN(a) ? a : a ? 1 : truthOf(b)),
  '&&': (a, b) => (Number.isNaN(a) ? a : a ? truthOf(b) : 0),
  '==': (a, b) => known(a, b, a === b),
  '!=': (a, b) => known(a, b, a !== b),
  '<': (a, b) => known(a, b, a < b),
  '<=': (a, b) => known(a, b, a <= b),
  '>': (a, b) => known(a, b, a > b),
  '>=': (a, b) => known(a, b, a >= b),
  '+': (a, b) => a + b,
  '-': (a, b) => a - b,
  '*': (a, b) => a * b,
  '/': quotient,
  '%': (a, b) => a % b,
  '^': power,
};

/** Division by zero has no value: an infinite one would go into means, charts and all that reads it. */
export function quotient(a: number, b: number): number {
  return b === 0 ? Number.NaN : a / b;
}

export function power(a: number, b: number): number {
  return a === 0 && b < 0 ? Number.NaN : a ** b;
}

function known(a: number, b: number, truth: boolean) {
  return Number.isNaN(a) || Number.isNaN(b) ? Number.NaN : Number(truth);
}

/** The function that a call names, with its arguments counted. Throws a FormulaError for any other name. */
export function calledFunction({ name, args, at }: FormulaCall): FormulaFunction {
  const found = functionNamed(name);
  if (!found) throw new FormulaError(whyNoFunction(name), at);
  const { min, max } = found.arity;
  if (args.length < min || args.length > max) {
    const wanted =
      max === min ? min : max === Number.POSITIVE_INFINITY ? `at least ${min}` : `${min} to ${max}`;
    const noun = min === 1 && max !== 2 ? 'argument' : 'arguments';
    throw new FormulaError(`${name} takes ${wanted} ${noun}, not ${args.length}.`, at);
  }
  if (found.paired && args.length % 2) {
    throw new FormulaError(`${name} takes its arguments in pairs, and the last one stands alone.`, at);
  }
  return found;
}

function whyNoFunction(name: string) {
  const reason = refusedFunction(name);
  if (reason) return `"${name}" cannot be used in a formula. ${reason}.`;
  if (DISTRIBUTION_NAMES.includes(name)) {
    return `${name}(…) is a distribution: make it the whole expression of a node of its own, then use that node here.`;
  }
  if (RESERVED_NAMES.has(name) || name === 'Previous') return onlyInCalculations(name);
  return `Unknown function "${name}".`;
}

function onlyInCalculations(name: string) {
  return `${name}(…) has a value only while its model is calculated.`;
}
