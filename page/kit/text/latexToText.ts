/*
 * Turns LaTeX into readable plain characters in one pass from left to right. Commands with
 * arguments are looked up in a table filled at load time, and their arguments are converted by
 * recursion before the command writes its result. Fractions are noted by position and bracketed at
 * the end, when the text on both sides is known.
 */
import {
  LATEX_SUBSCRIPTS,
  LATEX_SUPERSCRIPTS,
  LATEX_SYMBOLS,
  readLatexArgument,
  scriptText,
} from './latexTables';

/** Commands with arguments, and what they make of them in plain text. */
const WITH_ARGUMENTS: Record<string, { count: number; write(...args: string[]): string }> = {};
const define = (names: string, count: number, write: (...args: string[]) => string) => {
  for (const name of names.split(' ')) WITH_ARGUMENTS[name] = { count, write };
};
/**
 * A part that matches `bare` needs no brackets: `\frac{a+b}{2}` becomes "(a+b)/2".
 */
const inBrackets = (text: string, bare: RegExp) => (bare.test(text) ? text : `(${text})`);
define('frac dfrac tfrac', 2, (above, below) =>
  [above, below].map((part) => inBrackets(part, /^[A-Za-z0-9_.′]+$/)).join('/'),
);
define('binom dbinom tbinom', 2, (from, take) => `C(${from}, ${take})`);
define('sqrt', 1, (inside) => `√${inBrackets(inside, /^[A-Za-z0-9_.]+$/)}`);
define('text mathit mathrm operatorname textit mathbf', 1, (inside) => inside);

const WITHOUT_TEXT = new Set('left right big Big bigl bigr Bigl Bigr displaystyle !'.split(' '));
const BLANKS = new Set([',', ';', ':', ' ', 'quad', 'qquad']);

/** A formula in plain characters; what has no such form passes through. */
export function latexToText(latex: string): string {
  return convert(latex).replace(/ {2,}/g, ' ');
}

/** What binds a fraction to its neighbours, so that it needs brackets: (a/b)c, ln(a/b). */
const BINDS_BEFORE = /[\p{L}\p{N})]$/u;
const BINDS_AFTER = /^[\p{L}\p{N}(√∏^⁻]/u;

function convert(latex: string): string {
  let text = '';
  let at = 0;
  const fractions: [from: number, to: number][] = [];
  // Reads the next argument and moves `at` behind it, so successive calls yield successive
  // arguments.
  const argument = () => {
    const [read, next] = readLatexArgument(latex, at);
    at = next;
    return convert(read);
  };
  while (at < latex.length) {
    const character = latex[at++];
    if (character === '\\') {
      // A name is a run of letters or else one single character. An escaped brace is therefore
      // kept as text, while bare braces are dropped below.
      const command = /^[A-Za-z]+|^./s.exec(latex.slice(at))?.[0] ?? '';
      at += command.length;
      // The own-property check keeps a command such as `\constructor` from finding something
      // inherited.
      const taking = Object.hasOwn(WITH_ARGUMENTS, command) ? WITH_ARGUMENTS[command] : undefined;
      const from = text.length;
      text += taking ? taking.write(...Array.from({ length: taking.count }, argument)) : commandText(command);
      if (command.endsWith('frac')) fractions.push([from, text.length]);
    } else if (character === '^' || character === '_') {
      const forms = character === '^' ? LATEX_SUPERSCRIPTS : LATEX_SUBSCRIPTS;
      // `x^{2}` becomes "x²", but `x^{ab}` becomes "x^(ab)" because those letters have no raised
      // form in the table.
      text += scriptText(argument(), forms, character);
    } else if (character === '-') text += '−';
    else if (character === "'") text += '′';
    else if (character !== '{' && character !== '}') text += character;
  }
  // Going from last to first keeps the noted positions of earlier fractions valid while brackets
  // are inserted. `\frac12\frac34` is first "1/23/4", then "1/2(3/4)", then "(1/2)(3/4)".
  for (const [from, to] of fractions.reverse()) {
    const [before, fraction, after] = [text.slice(0, from), text.slice(from, to), text.slice(to)];
    if (BINDS_BEFORE.test(before) || BINDS_AFTER.test(after)) text = `${before}(${fraction})${after}`;
  }
  return text;
}

function commandText(command: string) {
  if (WITHOUT_TEXT.has(command)) return '';
  if (BLANKS.has(command)) return ' ';
  // An unknown command leaves its bare name, which suits functions: `\ln` becomes "ln".
  return Object.hasOwn(LATEX_SYMBOLS, command) ? LATEX_SYMBOLS[command] : command;
}
