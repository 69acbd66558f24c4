/** A formula as a tree. `at` is the position in its text that a message about the part points at. */
export type Formula = { at: number } & (
  | { kind: 'number'; value: number }
  | { kind: 'text'; value: string }
  | { kind: 'truth'; value: boolean }
  /** A node, a constant of the node, or a value that is passed in. */
  | { kind: 'name'; name: string }
  | { kind: 'call'; name: string; args: Formula[] }
  | { kind: 'if'; condition: Formula; whenTrue: Formula; whenFalse: Formula }
  | { kind: 'unary'; operator: UnaryOperator; operand: Formula }
  | { kind: 'binary'; operator: BinaryOperator; left: Formula; right: Formula }
);

export type FormulaCall = Extract<Formula, { kind: 'call' }>;
type UnaryOperator = '-' | '!';
export type BinaryOperator = keyof typeof PRECEDENCE | '^';

/** What is wrong with a formula, as a sentence, and where in its text. */
export class FormulaError extends Error {
  constructor(
    message: string,
    readonly position: number,
  ) {
    super(message);
  }
}

/** Operators that are read from the left; the higher number binds more tightly. */
const PRECEDENCE = {
  '||': 1,
  '&&': 2,
  '==': 3,
  '!=': 3,
  '<': 4,
  '<=': 4,
  '>': 4,
  '>=': 4,
  '+': 5,
  '-': 5,
  '*': 6,
  '/': 6,
  '%': 6,
} as const;

const CONSTANTS: Record<string, { kind: 'number'; value: number } | { kind: 'truth'; value: boolean }> = {
  pi: { kind: 'number', value: Math.PI },
  e: { kind: 'number', value: Math.E },
  true: { kind: 'truth', value: true },
  false: { kind: 'truth', value: false },
};

// Whoever walks a tree does so by recursion, and so does the parser: both stay far from the end of the stack.
const DEEPEST_NESTING = 500;
const TALLEST_TREE = 2000;
const LONGEST_TEXT = 1_000_000;

/** Reads a formula, or throws a FormulaError. */
export function parseFormula(text: string): Formula {
  if (text.length > LONGEST_TEXT) {
    throw new FormulaError(`This formula is longer than ${LONGEST_TEXT} characters.`, 0);
  }
  const tokens = formulaTokens(text);
  let next = 0;
  let nesting = 0;

  const formula = binary(1);
  if (tokens[next].kind !== 'end') throw leftOver(tokens[next]);
  if (height(formula) > TALLEST_TREE) {
    throw new FormulaError('This formula chains too many operators. Use sum(a, b, …) or split it.', 0);
  }
  return formula;

  function binary(loosest: number): Formula {
    let left = unary();
    for (;;) {
      const { text: operator, at } = tokens[next];
      if (!isBinaryOperator(operator) || PRECEDENCE[operator] < loosest) return left;
      next++;
      left = { kind: 'binary', operator, left, right: binary(PRECEDENCE[operator] + 1), at };
    }
  }

  function unary(): Formula {
    const { text: operator, at } = tokens[next];
    if (operator === '+') return nested(unary);
    if (operator === '-' || operator === '!') {
      return { kind: 'unary', operator, operand: nested(unary), at };
    }
    const base = primary();
    if (tokens[next].text !== '^') return base;
    return { kind: 'binary', operator: '^', left: base, at: tokens[next].at, right: nested(unary) };
  }

  function primary(): Formula {
    const { kind, text: word, at } = tokens[next];
    if (word === '(') {
      const inside = nested(() => binary(1));
      close(at);
      return inside;
    }
    if (kind === 'sign' || kind === 'end') throw noValue(tokens[next], tokens[next - 1]);
    next++;
    if (kind === 'number') return { kind, value: Number(word), at };
    if (kind === 'text') return { kind, value: word.slice(1, -1).replace(/\\(.)/gs, '$1'), at };
    if (tokens[next].text === '(') return call(word, at);
    return Object.hasOwn(CONSTANTS, word) ? { ...CONSTANTS[word], at } : { kind, name: word, at };
  }

  function call(name: string, at: number): Formula {
    const open = tokens[next].at;
    const args: Formula[] = [];
    if (tokens[next + 1].text === ')') next++;
    else {
      do args.push(nested(() => binary(1)));
      while (tokens[next].text === ',');
    }
    close(open);
    if (name !== 'if') return { kind: 'call', name, args, at };
    if (args.length !== 3) {
      throw new FormulaError('if needs a condition and two values: if(condition, a, b).', at);
    }
    return { kind: 'if', condition: args[0], whenTrue: args[1], whenFalse: args[2], at };
  }

  function close(open: number) {
    if (tokens[next].kind === 'end') throw new FormulaError('Unclosed "(".', open);
    if (tokens[next].text !== ')') throw leftOver(tokens[next]);
    next++;
  }

  /** Steps over the token at hand and reads what follows it, one level deeper. */
  function nested(read: () => Formula): Formula {
    if (++nesting > DEEPEST_NESTING) {
      throw new FormulaError(
        'This formula is nested too deeply. Split it over several nodes.',
        tokens[next].at,
      );
    }
    next++;
    const inside = read();
    nesting--;
    return inside;
  }
}

/** The parts of a formula, directly below it. */
export function partsOf(formula: Formula): Formula[] {
  switch (formula.kind) {
    case 'call':
      return formula.args;
    case 'if':
      return [formula.condition, formula.whenTrue, formula.whenFalse];
    case 'unary':
      return [formula.operand];
    case 'binary':
      return [formula.left, formula.right];
    default:
      return [];
  }
}

/** The names that a formula reads, in order and each once; names of functions are not among them. */
export function formulaNames(formula: Formula): string[] {
  const names = new Set<string>();
  const visit = (part: Formula) => {
    if (part.kind === 'name') names.add(part.name);
    partsOf(part).forEach(visit);
  };
  visit(formula);
  return [...names];
}

interface Token {
  kind: 'number' | 'text' | 'name' | 'sign' | 'end';
  text: string;
  at: number;
}

const TOKEN =
  /\s+|(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?|[a-z_]\w*|"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|\|\||&&|[=!<>]=|[-+*/%^!<>(),]/isy;

function formulaTokens(text: string): Token[] {
  const tokens: Token[] = [];
  let at = 0;
  while (at < text.length) {
    TOKEN.lastIndex = at;
    const word = TOKEN.exec(text)?.[0];
    if (!word) throw unreadable(text, at);
    if (word.trim()) tokens.push({ kind: kindOf(word[0]), text: word, at });
    at += word.length;
  }
  return [...tokens, { kind: 'end', text: '', at }];
}

function kindOf(first: string): Token['kind'] {
  if (/[\d.]/.test(first)) return 'number';
  if (/\w/.test(first)) return 'name';
  return first === '"' || first === "'" ? 'text' : 'sign';
}

/** Characters that people write for an operator, or leave without their partner. */
const HINTS: Record<string, string> = {
  '=': 'Write == to compare two values.',
  '&': 'Write && for "and".',
  '|': 'Write || for "or".',
  '"': 'The quotation mark that closes this text is missing.',
  "'": 'The quotation mark that closes this text is missing.',
};

function unreadable(text: string, at: number) {
  const char = String.fromCodePoint(text.codePointAt(at)!);
  return new FormulaError(HINTS[char] ?? `The character "${char}" cannot stand in a formula.`, at);
}

/** Something else stands where a value was to begin. */
function noValue({ kind, text, at }: Token, before?: Token) {
  if (kind === 'end') return new FormulaError('A value is missing at the end of the formula.', at);
  if (text !== ')' && text !== ',') return new FormulaError(`"${text}" cannot stand here.`, at);
  return new FormulaError(before ? `A value is missing after "${before.text}".` : `Unmatched "${text}".`, at);
}

/** Something follows a value that cannot go on there. */
function leftOver({ kind, text, at }: Token) {
  if (text === ')') return new FormulaError('Unmatched ")".', at);
  if (kind === 'sign' && text !== '(') return new FormulaError(`"${text}" cannot stand here.`, at);
  return new FormulaError(`An operator is missing before ${kind === 'text' ? text : `"${text}"`}.`, at);
}

function isBinaryOperator(text: string): text is keyof typeof PRECEDENCE {
  return Object.hasOwn(PRECEDENCE, text);
}

function height(formula: Formula) {
  let levels = 0;
  for (let level = [formula]; level.length > 0; level = level.flatMap(partsOf)) levels++;
  return levels;
}
