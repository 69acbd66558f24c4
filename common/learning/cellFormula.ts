/** A cell of a state-space matrix: arithmetic over parameters, the gap `dt` and the row's number `t`. */
export type CellFormula =
  | { kind: 'number'; value: number }
  | { kind: 'name'; name: string }
  | { kind: 'call'; name: string; args: CellFormula[] }
  | { kind: 'negation'; operand: CellFormula }
  | { kind: 'binary'; operator: CellOperator; left: CellFormula; right: CellFormula };

type CellOperator = '+' | '-' | '*' | '/' | '^';

/**
 * `op` covers brackets and commas as well as the five operators.
 */
interface Token {
  kind: 'num' | 'id' | 'op';
  text: string;
}

/** Names with a value of their own in every cell; they are never parameters. */
export const CELL_VARIABLES: readonly string[] = ['dt', 't'];

/**
 * The keys also make up the list in the error for an unknown function. Lookups go through
 * Object.hasOwn, so an inherited name such as `constructor` is not taken for a function.
 */
const CELL_FUNCTIONS: Record<string, (...values: number[]) => number> = {
  pow: (base, exponent) => base ** exponent,
  exp: Math.exp,
  ln: Math.log,
  sqrt: Math.sqrt,
  sin: Math.sin,
  cos: Math.cos,
  tan: Math.tan,
  abs: Math.abs,
  min: Math.min,
  max: Math.max,
};

/** Fewest and most values; one where absent. */
const CELL_FUNCTION_ARITY: Record<string, [least: number, most: number]> = {
  pow: [2, 2],
  min: [2, 9],
  max: [2, 9],
};

/**
 * Each match starts where the last one ended, and the final group takes any other visible
 * character, so nothing is skipped silently. A sign is never part of a number, except in its
 * exponent.
 */
const TOKENS = /\s*(?:((?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?)|([A-Za-z_]\w*)|([-+*/^(),])|(\S))/guy;

function tokenizeCellFormula(text: string): Token[] {
  // The whole text is split before parsing starts, so a foreign character is reported ahead of any
  // grammar error.
  return [...text.trim().matchAll(TOKENS)].map(([, number, name, operator, other]) => {
    if (other !== undefined) throw new Error(`“${other}” is not part of a formula`);
    if (number !== undefined) return { kind: 'num', text: number };
    return name === undefined ? { kind: 'op', text: operator } : { kind: 'id', text: name };
  });
}

/** Throws an error whose message tells the user what is wrong. */
export function parseCellFormula(text: string): CellFormula {
  const tokens = tokenizeCellFormula(text);
  if (!tokens.length) throw new Error('the cell is empty (write 0)');
  let next = 0;
  // The arrow puts off reading `product`, which is declared on the next line and can't be read
  // yet.
  const sum = chainOf(['+', '-'], () => product());
  const product = chainOf(['*', '/'], () => unary());
  const whole = sum();
  // In `2x` the sum ends after 2, and x is left over.
  if (next < tokens.length) throw misplaced(tokens[next]);
  return whole;

  // Moves on only when the next token is the wanted operator; past the end nothing matches.
  function takes(operator: string) {
    const { kind, text: found } = tokens[next] ?? {};
    if (kind !== 'op' || found !== operator) return false;
    next++;
    return true;
  }

  // Builds one level of operators that group from the left: 8 - 3 - 4 becomes (8 - 3) - 4.
  function chainOf(operators: CellOperator[], part: () => CellFormula) {
    return () => {
      let left = part();
      for (;;) {
        const operator = operators.find(takes);
        if (!operator) return left;
        left = { kind: 'binary', operator, left, right: part() };
      }
    };
  }

  // The sign is read before the power, so -2^2 is −(2^2) = −4. The exponent comes back through
  // here, which allows 2^-1 and makes 2^3^2 equal 2^(3^2) = 512.
  function unary(): CellFormula {
    if (takes('-')) return { kind: 'negation', operand: unary() };
    if (takes('+')) return unary();
    const base = primary();
    return takes('^') ? { kind: 'binary', operator: '^', left: base, right: unary() } : base;
  }

  function primary(): CellFormula {
    const token = tokens[next++];
    if (!token) throw new Error('the formula ends too soon');
    if (token.kind === 'num') return { kind: 'number', value: Number(token.text) };
    if (token.kind === 'id') return takes('(') ? call(token.text) : named(token.text);
    if (token.text !== '(') throw misplaced(token);
    // Brackets leave no node: the shape of the tree holds the grouping, and cellFormulaText puts
    // back those it needs.
    const inner = sum();
    close();
    return inner;
  }

  function named(name: string): CellFormula {
    if (Object.hasOwn(CELL_FUNCTIONS, name)) throw new Error(`“${name}” is a function: write ${name}(…)`);
    return { kind: 'name', name };
  }

  function call(name: string): CellFormula {
    if (!Object.hasOwn(CELL_FUNCTIONS, name)) {
      const known = Object.keys(CELL_FUNCTIONS).join(', ');
      throw new Error(`“${name}” is not a function (use ${known})`);
    }
    const args: CellFormula[] = [];
    // An empty list gets through here and fails the count below, since each function takes at
    // least one value.
    if (!takes(')')) {
      do args.push(sum());
      while (takes(','));
      close();
    }
    const [least, most] = CELL_FUNCTION_ARITY[name] ?? [1, 1];
    if (args.length < least || args.length > most) {
      const count = most > least ? `${least} or more` : least;
      throw new Error(`${name} takes ${count} value${most === 1 ? '' : 's'}`);
    }
    return { kind: 'call', name, args };
  }

  function close() {
    if (!takes(')')) throw new Error('a bracket is not closed');
  }
}

/** The parser's message for a cell that does not parse. */
export function cellFormulaError(text: string): string | undefined {
  try {
    // The tree is dropped; a cell that parses yields undefined.
    parseCellFormula(text);
  } catch (error) {
    return (error as Error).message;
  }
}

/** A name without a value counts as 1. */
export function evaluateCellFormula(
  formula: CellFormula,
  values: Readonly<Record<string, number>> = {},
): number {
  // Walks the tree with ordinary number arithmetic: dividing by 0 gives an infinity or NaN, not an
  // error.
  const value = (part: CellFormula): number => {
    switch (part.kind) {
      case 'number':
        return part.value;
      case 'name':
        // This goes for dt and t too when the caller leaves them out.
        return Object.hasOwn(values, part.name) ? values[part.name] : 1;
      case 'call':
        return CELL_FUNCTIONS[part.name](...part.args.map(value));
      case 'negation':
        return -value(part.operand);
      case 'binary':
        return OPERATORS[part.operator](value(part.left), value(part.right));
    }
  };
  return value(formula);
}

const OPERATORS: Record<CellOperator, (a: number, b: number) => number> = {
  '+': (a, b) => a + b,
  '-': (a, b) => a - b,
  '*': (a, b) => a * b,
  '/': (a, b) => a / b,
  '^': (a, b) => a ** b,
};

/** The names that a formula reads, `dt` and `t` excepted. */
export function cellFormulaNames(formula: CellFormula): string[] {
  switch (formula.kind) {
    case 'number':
      return [];
    case 'name':
      return CELL_VARIABLES.includes(formula.name) ? [] : [formula.name];
    case 'call':
      return formula.args.flatMap(cellFormulaNames);
    case 'negation':
      return cellFormulaNames(formula.operand);
    case 'binary':
      // Names come from left to right and with repeats: q + q gives q twice.
      return [...cellFormulaNames(formula.left), ...cellFormulaNames(formula.right)];
  }
}

const BINDING: Record<CellOperator, number> = { '+': 1, '-': 1, '*': 2, '/': 2, '^': 4 };

/** The formula as text with as few brackets as it needs, its names written as `nameOf` says. */
export function cellFormulaText(formula: CellFormula, nameOf: (name: string) => string = (name) => name) {
  // `least` is the weakest binding that may stand at this place without brackets.
  const text = (part: CellFormula, least = 0): string => {
    switch (part.kind) {
      case 'number':
        return String(part.value);
      case 'name':
        return nameOf(part.name);
      case 'call':
        return `${part.name}(${part.args.map((each) => text(each)).join(', ')})`;
      case 'negation':
        // A negation gets brackets wherever it is an operand. Its own operand must bind as tightly
        // as a power, so -2^2 stays bare while a sum is bracketed, as in (-(q - 3)) * 2.
        return bracketed(`-${text(part.operand, 4)}`, least > 0);
      case 'binary': {
        const { operator, left, right } = part;
        const own = BINDING[operator];
        const power = operator === '^';
        // The right side must bind tighter than the operator, which keeps the brackets in 8 - (3 -
        // 2). For a power the left side must too, so both (2^3)^2 and 2^(3^2) show theirs.
        const written = `${text(left, own + Number(power))} ${operator} ${text(right, own + 1)}`;
        return bracketed(power ? written.replaceAll(' ^ ', '^') : written, own < least);
      }
    }
  };
  return text(formula);
}

function bracketed(text: string, isNeeded: boolean) {
  return isNeeded ? `(${text})` : text;
}

function misplaced({ text }: Token) {
  return new Error(`“${text}” is out of place`);
}
