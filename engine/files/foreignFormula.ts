/*
 * Turns a formula written for another tool into one of our laws, and writes formulas back out as
 * text. translatedFormula swaps the signs, parses, and hands the tree to translatedLaw, which
 * picks the law and leaves the parts inside to translated and translatedCall. Names of nodes pass
 * through unchanged; formulaText replaces them later through `rename`. A FormulaError thrown at
 * any depth ends the whole translation and comes back as its message.
 */
import { entryOf } from '../../common/document/entryOf';
import { type Formula, FormulaError, parseFormula } from '../../common/expressions/formula';
import { functionNamed } from '../../common/functions/functionLookup';

/** What the second parameter of a normal law means to the other tool. */
export type Spread = 'variance' | 'deviation';

/**
 * With the order [0, 2, 1], Triangular(1, 2, 5) becomes Triangle(1, 5, 2): the entry at index i
 * says which foreign argument becomes our argument i.
 */
interface ForeignLaw {
  name: string;
  /** Our parameters as positions among the other tool's. */
  order: number[];
}

/** By the names of other tools, in lower case. */
const LAWS: Record<string, ForeignLaw> = {
  normal: { name: 'Normal', order: [0, 1] },
  uniform: { name: 'Uniform', order: [0, 1] },
  exponential: { name: 'Exponential', order: [0] },
  lognormal: { name: 'LogNormal', order: [0, 1] },
  triangular: { name: 'Triangle', order: [0, 2, 1] },
  weibull: { name: 'Weibull', order: [1, 0] },
  gamma: { name: 'Gamma', order: [0, 1] },
  beta: { name: 'Beta', order: [0, 1] },
};

/** Functions whose names differ by more than letter case. */
const FUNCTIONS: Record<string, string> = { log: 'ln', log10: 'log', power: 'pow', ceiling: 'ceil' };

/** The formula of another tool in our language, or a sentence's end that says why it has none. */
export function translatedFormula(text: string, spread: Spread): Formula | string {
  try {
    return translatedLaw(parseFormula(withOurSigns(text)), spread);
  } catch (error) {
    // Just a FormulaError speaks about the text itself; other errors go on to the caller.
    if (error instanceof FormulaError) return error.message;
    throw error;
  }
}

/** `=` compares and `<>` tells apart; texts in quotes stay as they are. */
function withOurSigns(text: string) {
  // Quoted texts and two-character signs come before the single `=` in the pattern, so the `=` in
  // `<=` or in "a=b" is not matched alone and doubled. What the small table lacks is put back as
  // found.
  return text.replace(/"[^"]*"|<>|[<>=!]=|=/g, (found) => ({ '<>': '!=', '=': '==' })[found] ?? found);
}

/** A law, or a value; a normal error that is added to a value makes it a normal law. */
function translatedLaw(formula: Formula, spread: Spread): Formula {
  const { at } = formula;
  if (formula.kind === 'binary' && (formula.operator === '+' || formula.operator === '-')) {
    const { left, right, operator } = formula;
    // With `+` the error may stand on either side. With `-` it must be on the right: `x -
    // Normal(m, w)` has the mean `x - m` and keeps its width.
    const [value, error] = isNormal(left) && operator === '+' ? [right, left] : [left, right];
    if (isNormal(error)) {
      const [mean, width] = error.args;
      const centred = mean.kind === 'number' && mean.value === 0;
      // A mean of 0 is dropped, so `Normal(0, 3) + x` gives Normal(x, 3) and not Normal(x + 0, 3).
      const sum: Formula = centred ? value : { kind: 'binary', operator, left: value, right: mean, at };
      // The second pass gets a call, so it skips this branch and goes on to the reordering and
      // squaring below.
      return translatedLaw({ ...error, args: [sum, width] }, spread);
    }
  }
  const law = formula.kind === 'call' ? entryOf(LAWS, formula.name.toLowerCase()) : undefined;
  // A law with the wrong number of arguments is handled as a plain value too; translatedCall then
  // decides whether a function of that name exists.
  if (formula.kind !== 'call' || !law || formula.args.length !== law.order.length) {
    return { kind: 'call', name: 'Arithmetic', args: [translated(formula)], at };
  }
  const args = law.order.map((position) => translated(formula.args[position]));
  // Our Normal takes a variance, so a deviation of 3 becomes 9. This must follow the reordering,
  // because index 1 counts our parameters.
  if (law.name === 'Normal' && spread === 'deviation') args[1] = squared(args[1]);
  return { kind: 'call', name: law.name, args, at };
}

function isNormal(formula: Formula): formula is Extract<Formula, { kind: 'call' }> {
  return formula.kind === 'call' && formula.name.toLowerCase() === 'normal' && formula.args.length === 2;
}

function squared(formula: Formula): Formula {
  const { at } = formula;
  // A plain number is squared at once, which gives `9` in the text instead of `3 ^ 2`.
  if (formula.kind === 'number') return { kind: 'number', value: formula.value ** 2, at };
  return { kind: 'binary', operator: '^', left: formula, right: { kind: 'number', value: 2, at }, at };
}

/**
 * Works from the leaves up: arguments are translated before translatedCall sees their call.
 * Numbers, truths, texts and names come back as the same objects.
 */
function translated(formula: Formula): Formula {
  switch (formula.kind) {
    case 'unary':
      return { ...formula, operand: translated(formula.operand) };
    case 'binary':
      return { ...formula, left: translated(formula.left), right: translated(formula.right) };
    case 'if':
      return {
        ...formula,
        condition: translated(formula.condition),
        whenTrue: translated(formula.whenTrue),
        whenFalse: translated(formula.whenFalse),
      };
    case 'call':
      return translatedCall(formula.name, formula.args.map(translated), formula.at);
    default:
      return formula;
  }
}

function translatedCall(foreign: string, args: Formula[], at: number): Formula {
  const lowerCased = foreign.toLowerCase();
  // A condition that was parsed as a call, such as `If(A = "yes", 2, 3)`, becomes our own kind of
  // node before functions are looked up.
  if (lowerCased === 'if' && args.length === 3) {
    const [condition, whenTrue, whenFalse] = args;
    return { kind: 'if', condition, whenTrue, whenFalse, at };
  }
  // One lookup, not a chain: `log10` becomes `log` and stops there, while a foreign `log` becomes
  // `ln`.
  const name = entryOf(FUNCTIONS, lowerCased) ?? lowerCased;
  const known = functionNamed(name);
  if (!known || args.length < known.arity.min || args.length > known.arity.max) {
    throw new FormulaError(`“${foreign}” has no counterpart`, at);
  }
  return { kind: 'call', name, args, at };
}

/** The formula as text, every name replaced by what `rename` gives for it. */
export function formulaText(formula: Formula, rename: (name: string) => string): string {
  const write = (part: Formula) => formulaText(part, rename);
  // Binary and unary operands get brackets whatever their precedence, so `1 + 2 * X` is written `1
  // + (2 * X)` and keeps its structure. Arguments need none, as commas part them.
  const operand = (part: Formula) =>
    part.kind === 'binary' || part.kind === 'unary' || (part.kind === 'number' && part.value < 0)
      ? `(${write(part)})`
      : write(part);
  switch (formula.kind) {
    case 'number':
    case 'truth':
      return String(formula.value);
    case 'text':
      return JSON.stringify(formula.value);
    case 'name':
      return rename(formula.name);
    case 'unary':
      return formula.operator + operand(formula.operand);
    case 'binary':
      return `${operand(formula.left)} ${formula.operator} ${operand(formula.right)}`;
    case 'if':
      return `if(${[formula.condition, formula.whenTrue, formula.whenFalse].map(write).join(', ')})`;
    case 'call':
      return `${formula.name}(${formula.args.map(write).join(', ')})`;
  }
}
