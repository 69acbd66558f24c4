import {
  type BinaryOperator,
  type Formula,
  type FormulaCall,
  partsOf,
} from '../../common/expressions/formula';
import { withParts } from '../document/changedFormulas';
import { wordsOf } from './sharedTerms';

/*
 * A table over many uncertain values is too large, so what reads them is calculated in steps: a part that reads few of
 * them becomes a variable of its own, which the rest reads in its place.
 */

export interface Steps {
  /** The axes that a formula reads. */
  axesOf(formula: Formula): ReadonlySet<number>;
  /** Bins that an axis has, or will have. */
  sizeOf(axis: number): number;
  /** What formulas read in several places stays out of the steps, if it can: a step forgets of which values it was made. */
  keepsRepeated: boolean;
  /** Makes the part a variable, and gives the name by which formulas read it. */
  add(part: Formula): Formula;
}

/** Two numeric values with as many bins as this, and a few states beside them, make a table. */
export const EXPECTED_BINS = 30;
export const MOST_COLUMNS = 8 * EXPECTED_BINS ** 2;
/** Three of them do where each way to cut would tear apart what is read in several places. */
export const MOST_TOGETHER = EXPECTED_BINS ** 3;

/** The formulas of one table, cut until the table is small; what cannot be cut stays as it is. */
export function cutFormulas(
  formulas: readonly Formula[],
  steps: Steps,
  parents: readonly string[] = [],
): Formula[] {
  const columns = (parts: readonly Formula[]) => {
    const axes = new Set(parts.flatMap((part) => [...steps.axesOf(part)]));
    return [...axes].reduce((product, axis) => product * steps.sizeOf(axis), 1);
  };
  if (columns(formulas) <= MOST_COLUMNS) return [...formulas];
  const order = orderOf(formulas, steps);
  let parts = formulas.map((formula) => spelledOut(formula, parents, order));
  while (columns(parts) > MOST_COLUMNS) {
    const times = timesRead(parts, steps);
    let least = Infinity;
    let best: Formula | undefined;
    const visit = (part: Formula) => {
      partsOf(part).forEach(visit);
      if (!isNumber(part) || steps.axesOf(part).size < 2) return;
      const size = columns([part]);
      if (size > MOST_COLUMNS) return;
      // What is true or false is so for all who read the same values.
      const own = isTruth(part) ? [] : [...timesRead([part], steps)];
      const isApart = own.every(([axis, count]) => times.get(axis) === count);
      const price = isApart ? size : size * MOST_COLUMNS;
      if (price < least) {
        least = price;
        best = part;
      }
    };
    parts.forEach(visit);
    const isTorn = least > MOST_COLUMNS;
    if (!best || (isTorn && columns(parts) <= MOST_TOGETHER)) return parts;
    const [cut, text, read] = [steps.add(best), wordsOf(best), [...steps.axesOf(best)]];
    const replaced = (part: Formula): Formula => {
      const own = steps.axesOf(part);
      if (!read.every((axis) => own.has(axis))) return part;
      return own.size === read.length && wordsOf(part) === text ? cut : withParts(part, replaced);
    };
    parts = parts.map(replaced);
  }
  return parts;
}

/** By axis: in how many places formulas read it. */
function timesRead(formulas: readonly Formula[], { axesOf, keepsRepeated }: Steps): Map<number, number> {
  const times = new Map<number, number>();
  if (!keepsRepeated) return times;
  const visit = (part: Formula) => {
    const parts = partsOf(part);
    if (parts.length) parts.forEach(visit);
    else for (const axis of axesOf(part)) times.set(axis, (times.get(axis) ?? 0) + 1);
  };
  formulas.forEach(visit);
  return times;
}

/** Where an argument stands among others that are joined in pairs. */
type Order = (part: Formula) => number;

/** By the axes, so that formulas have steps in common; what is read in several places comes last. */
function orderOf(formulas: readonly Formula[], steps: Steps): Order {
  const times = timesRead(formulas, steps);
  return (part) => {
    const axes = [...steps.axesOf(part)];
    const isRepeated = axes.some((axis) => times.get(axis)! > 1);
    return isRepeated ? Infinity : axes.length ? Math.min(...axes) : 0;
  };
}

/** Whether the formula is true or false, whatever it reads. */
export function isTruth(formula: Formula): boolean {
  switch (formula.kind) {
    case 'truth':
      return true;
    case 'unary':
      return formula.operator === '!';
    case 'binary':
      return TRUTH_OPERATORS.has(formula.operator);
    case 'call':
      return TRUTH_FUNCTIONS.has(formula.name);
    case 'if':
      return isTruth(formula.whenTrue) && isTruth(formula.whenFalse);
    default:
      return false;
  }
}

const TRUTH_OPERATORS = new Set<BinaryOperator>(['==', '!=', '<', '<=', '>', '>=', '&&', '||']);
const TRUTH_FUNCTIONS = new Set(['and', 'or', 'not', 'nand', 'nor', 'xor', 'xnor', 'mfromn', 'Indicator']);

/** Whether the formula gives whole numbers, as sums of counts do. */
export function isWhole(formula: Formula, isWholeName: (name: string) => boolean): boolean {
  const all = (parts: readonly Formula[]) => parts.every((part) => isWhole(part, isWholeName));
  if (isTruth(formula)) return true;
  switch (formula.kind) {
    case 'number':
      return Number.isInteger(formula.value);
    case 'name':
      return isWholeName(formula.name);
    case 'unary':
      return all([formula.operand]);
    case 'binary':
      return WHOLE_OPERATORS.has(formula.operator) && all([formula.left, formula.right]);
    case 'if':
      return all([formula.whenTrue, formula.whenFalse]);
    case 'call':
      return (
        (ROUNDING.has(formula.name) && formula.args.length === 1) ||
        (WHOLE_FUNCTIONS.has(formula.name) && all(formula.args))
      );
    default:
      return false;
  }
}

const WHOLE_OPERATORS = new Set<BinaryOperator>(['+', '-', '*']);
const ROUNDING = new Set(['round', 'floor', 'ceil', 'signum']);
const WHOLE_FUNCTIONS = new Set(['sum', 'product', 'min', 'max', 'abs']);

/** A choice between names of states gives no number. */
function isNumber(formula: Formula): boolean {
  if (formula.kind === 'text' || formula.kind === 'name') return false;
  if (formula.kind === 'call' && formula.name === 'DecisionUniform') return false;
  if (formula.kind !== 'if') return true;
  return [formula.whenTrue, formula.whenFalse].every((part) => part.kind === 'name' || isNumber(part));
}

/** Functions of long lists as operators between two values each, which can be cut anywhere. */
function spelledOut(formula: Formula, parents: readonly string[], order: Order): Formula {
  const inner = withParts(formula, (part) => spelledOut(part, parents, order));
  if (inner.kind === 'binary') {
    if (inner.operator === '+' || inner.operator === '-') return balanced(inner, '+', '-', order);
    if (inner.operator === '*' || inner.operator === '/') return balanced(inner, '*', '/', order);
  }
  if (inner.kind !== 'call') return inner;
  const ofParents = inner.name.endsWith('Parents');
  const name = ofParents ? inner.name.slice(0, -'Parents'.length) : inner.name;
  const args = ofParents
    ? parents.map((parent): Formula => ({ kind: 'name', name: parent, at: inner.at }))
    : inner.args;
  const spell = Object.hasOwn(SPELLED, name) ? SPELLED[name] : undefined;
  if (!spell || args.length < 3) return inner;
  return SYMMETRIC.has(name) ? inOrder(args, order, (a, b) => spell([a, b], inner)) : spell(args, inner);
}

type Spelling = (args: Formula[], call: FormulaCall) => Formula;

const number = (value: number): Formula => ({ kind: 'number', value, at: 0 });
const binary = (operator: BinaryOperator, left: Formula, right: Formula): Formula => ({
  kind: 'binary',
  operator,
  left,
  right,
  at: left.at,
});
const call = (name: string, ...args: Formula[]): Formula => ({ kind: 'call', name, args, at: args[0].at });
const choice = (condition: Formula, whenTrue: Formula, whenFalse: Formula): Formula => {
  return { kind: 'if', condition, whenTrue, whenFalse, at: condition.at };
};
const not = (operand: Formula): Formula => ({ kind: 'unary', operator: '!', operand, at: operand.at });
const truthOf = (part: Formula): Formula => (isTruth(part) ? part : call('and', part));

const sum: Spelling = (args) => inPairs(args, (a, b) => binary('+', a, b));
const product: Spelling = (args) => inPairs(args, (a, b) => binary('*', a, b));
const pairwise =
  (name: string): Spelling =>
  (args) =>
    inPairs(args, (a, b) => call(name, a, b));

const SPELLED: Record<string, Spelling> = {
  sum,
  product,
  pfd_and: product,
  pfd_or: (args, own) =>
    binary(
      '-',
      number(1),
      product(
        args.map((arg) => binary('-', number(1), arg)),
        own,
      ),
    ),
  avg: (args, own) => binary('/', sum(args, own), number(args.length)),
  min: pairwise('min'),
  max: pairwise('max'),
  orgate: pairwise('min'),
  andgate: pairwise('max'),
  csp: sum,
  // Each must fail after all before it, so the order counts.
  pand: (args) => args.reduce((before, next) => call('pand', before, next)),
  and: pairwise('and'),
  or: pairwise('or'),
  xor: pairwise('xor'),
  nand: (args, own) => not(pairwise('and')(args, own)),
  nor: (args, own) => not(pairwise('or')(args, own)),
  xnor: (args, own) => not(pairwise('xor')(args, own)),
  mfromn: ([least, ...args], own) => binary('>=', sum(args.map(truthOf), own), least),
  compound: (args, own) =>
    binary(
      '-',
      product(
        args.map((arg) => binary('+', arg, number(1))),
        own,
      ),
      number(1),
    ),
  npv: ([rate, ...flows]) =>
    flows.reduceRight((later, flow) => binary('+', flow, binary('/', later, binary('+', number(1), rate)))),
  wmean: (args, own) => {
    const [weights, values] = [0, 1].map((odd) => args.filter((_, i) => i % 2 === odd));
    return binary(
      '/',
      sum(
        weights.map((weight, i) => binary('*', weight, values[i])),
        own,
      ),
      sum(weights, own),
    );
  },
  mixminmax: ([least, greatest, ...args], own) => {
    const [low, high] = [SPELLED.min(args, own), SPELLED.max(args, own)];
    return binary(
      '/',
      binary('+', binary('*', least, low), binary('*', greatest, high)),
      binary('+', least, greatest),
    );
  },
  noisyor: (args, own) => {
    const kept = noisyParts(args, (cause, chance) =>
      choice(truthOf(cause), binary('-', number(1), chance), number(1)),
    );
    return binary('-', number(1), product(kept, own));
  },
  noisyand: (args, own) =>
    product(
      noisyParts(args, (cause, chance) => choice(truthOf(cause), number(1), binary('-', number(1), chance))),
      own,
    ),
};

const SYMMETRIC = new Set(['sum', 'product', 'min', 'max', 'orgate', 'andgate', 'and', 'or', 'xor']);

/** Pairs of a cause and its chance, then the leak. */
function noisyParts(args: Formula[], part: (cause: Formula, chance: Formula) => Formula): Formula[] {
  const pairs = Math.floor(args.length / 2);
  const parts = Array.from({ length: pairs }, (_, i) => part(args[2 * i], args[2 * i + 1]));
  return args.length % 2 ? [...parts, binary('-', number(1), args[args.length - 1])] : parts;
}

/**
 * Joined in pairs of neighbouring places, those that are read elsewhere too after all others. Formulas that read nearly the
 * same values have most of their steps in common so.
 */
function inOrder<T>(parts: readonly T[], placeOf: (part: T) => number, join: (a: T, b: T) => T): T {
  const repeated = parts.filter((part) => placeOf(part) === Infinity);
  let round = parts.flatMap((part) => (placeOf(part) < Infinity ? { part, place: placeOf(part) } : []));
  round.sort((a, b) => a.place - b.place);
  while (round.length > 1) {
    const next: typeof round = [];
    for (const { part, place } of round) {
      const before = next.at(-1);
      const half = Math.floor(place / 2);
      if (before?.place === half) before.part = join(before.part, part);
      else next.push({ part, place: half });
    }
    round = next;
  }
  return round.length ? repeated.reduce(join, round[0].part) : inPairs(repeated, join);
}

/** Joined like a tournament, so that what each step loses is not lost again in all later ones. */
function inPairs<T>(parts: T[], join: (a: T, b: T) => T): T {
  let round = parts;
  while (round.length > 1) {
    const next: T[] = [];
    for (let i = 0; i < round.length; i += 2)
      next.push(i + 1 < round.length ? join(round[i], round[i + 1]) : round[i]);
    round = next;
  }
  return round[0];
}

/** A long sum or product, with the terms that are taken off or divided by marked. */
function balanced(formula: Formula, plus: '+' | '*', minus: '-' | '/', order: Order): Formula {
  type Term = { part: Formula; off: boolean };
  const terms: Term[] = [];
  const collect = (part: Formula, off: boolean) => {
    if (part.kind === 'binary' && (part.operator === plus || part.operator === minus)) {
      collect(part.left, off);
      collect(part.right, part.operator === minus ? !off : off);
    } else terms.push({ part, off });
  };
  collect(formula, false);
  if (terms.length < 3) return formula;
  const joined = inOrder(
    terms,
    ({ part }) => order(part),
    (a, b) => {
      if (a.off === b.off) return { part: binary(plus, a.part, b.part), off: a.off };
      return a.off
        ? { part: binary(minus, b.part, a.part), off: false }
        : { part: binary(minus, a.part, b.part), off: false };
    },
  );
  return joined.off ? binary(minus, number(plus === '+' ? 0 : 1), joined.part) : joined.part;
}
