import { logChoose } from '../laws/specialFunctions';
import type { MathFunction } from './functionRow';
import { parametersOf } from './functionRow';
import { MATH_FUNCTIONS } from './mathFunctions';
import { RANKED_AGGREGATIONS } from './rankedMeans';

/** A function as a calculation needs it. One of `evaluate` and `evaluateList` is there, unless it `reads`. */
export type FormulaFunction = Pick<MathFunction, 'name' | 'evaluate' | 'evaluateList' | 'reads'> & {
  /** The least and the greatest number of arguments. */
  arity: { min: number; max: number };
  /** The arguments belong together two by two. */
  paired?: boolean;
};

/** The function of that name; nothing for laws, `if`, and names that a formula cannot call. */
export function functionNamed(name: string): FormulaFunction | undefined {
  return FUNCTIONS.get(name);
}

/** Names that the language keeps for itself but that no formula can call, with the reason. */
export function refusedFunction(name: string): string | undefined {
  return Object.hasOwn(REFUSED, name) ? REFUSED[name] : undefined;
}

const COMPLEX = 'Complex numbers cannot be used in formulas';

const REFUSED: Record<string, string> = {
  ...Object.fromEntries(
    ['arg', 'cmod', 'complex', 'conj', 'i', 'im', 'polar', 're'].map((name) => [name, COMPLEX]),
  ),
  rand: 'For a random value use a law as a node of its own, such as Uniform(0, 1)',
  str: 'Formulas give numbers, not texts',
  val: 'Formulas give numbers already',
  vsum: 'For the total of several values use sum(a, b, …)',
  LIST: 'Values are listed as arguments, as in sum(a, b, …)',
  UPlus: 'Write the + sign',
  UMinus: 'Write the − sign',
  UDivide: 'Write the / sign',
  intcont: 'It is reserved for the engine',
  internal_int_contDiscretePoint: 'It is reserved for the engine',
};

const PAIRED = ['XIRR', 'wmean', 'wmin', 'wmax'];

/** Functions that calculate although no list offers them. */
const UNLISTED: FormulaFunction[] = [
  fixed('acosh', Math.acosh),
  fixed('asinh', Math.asinh),
  fixed('atanh', Math.atanh),
  fixed('sec', (x) => 1 / Math.cos(x)),
  fixed('cosec', (x) => 1 / Math.sin(x)),
  fixed('cot', (x) => 1 / Math.tan(x)),
  fixed('rint', halvesToEven),
  fixed('mtbf', (failureRate) => 1 / failureRate),
  { name: 'binom', arity: { min: 2, max: 2 }, evaluate: binomialCoefficient },
  ...RANKED_AGGREGATIONS.map(({ key, evaluateList }) => ({
    name: key,
    arity: { min: key === 'mixminmax' ? 3 : 2, max: Number.POSITIVE_INFINITY },
    evaluateList,
    paired: PAIRED.includes(key),
  })),
];

const FUNCTIONS = new Map(UNLISTED.map((entry) => [entry.name, entry]));

for (const row of MATH_FUNCTIONS) {
  if (row.category === 'Constants') continue;
  const arity = arityOf(row);
  const earlier = FUNCTIONS.get(row.name)?.arity ?? arity;
  FUNCTIONS.set(row.name, {
    name: row.name,
    evaluate: row.evaluate,
    evaluateList: row.evaluateList,
    reads: row.reads,
    paired: PAIRED.includes(row.name),
    arity: { min: Math.min(arity.min, earlier.min), max: Math.max(arity.max, earlier.max) },
  });
}

function fixed(name: string, evaluate: (x: number) => number): FormulaFunction {
  return { name, arity: { min: 1, max: 1 }, evaluate };
}

function arityOf({ sig, reads }: MathFunction) {
  const parameters = parametersOf(sig);
  // The last parameter before the "…" only shows how the list goes on.
  const rest = parameters.indexOf('…');
  if (rest >= 0) return { min: rest - 1, max: Number.POSITIVE_INFINITY };
  if (reads === 'counts') return { min: 2, max: 4 };
  return { min: parameters.filter((parameter) => !parameter.endsWith(']')).length, max: parameters.length };
}

function halvesToEven(x: number) {
  const rounded = Math.round(x);
  return Math.abs(x % 1) === 0.5 && rounded % 2 !== 0 ? rounded - 1 : rounded;
}

function binomialCoefficient(n: number, k: number) {
  if (!Number.isInteger(n) || !Number.isInteger(k) || n < 0) return Number.NaN;
  if (k < 0 || k > n) return 0;
  const least = Math.min(k, n - k);
  if (least > 1000) return Math.exp(logChoose(n, k));
  let result = 1;
  for (let i = 1; i <= least; i++) result = (result * (n - least + i)) / i;
  return result;
}
