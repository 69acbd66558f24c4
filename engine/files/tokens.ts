/*
 * Cuts a text into words, quoted texts, signs and an end mark, one token per call. Nothing is
 * remembered between calls: to read on, a caller passes the end of one token as the next starting
 * place. Tokens hold only places in the text; their characters are cut out, and escapes resolved,
 * when asked for.
 */
import { type Reading, refuseAt } from './fileNetwork';

export interface Token {
  kind: 'word' | 'text' | 'sign' | 'end';
  at: number;
  end: number;
}

const SIGNS = '{}()=;,|';
const QUOTE = 34;
const BACKSLASH = 92;

/** Characters that end a word: blanks, signs and quotation marks. */
const BREAKS = new Uint8Array(128);
for (const char of `${SIGNS}"`) BREAKS[char.charCodeAt(0)] = 1;
// Codes 0 to 32. Codes from 128 on lie outside the table and read as undefined, so accented
// letters stay in words.
BREAKS.fill(1, 0, 33);

/** The next word, quoted text or sign from a place on. */
export function nextToken(reading: Reading, from: number): Token {
  const { text } = reading;
  const at = skipBlanks(reading, from);
  if (at >= text.length) return { kind: 'end', at, end: at };
  if (text.charCodeAt(at) === QUOTE) return { kind: 'text', at, end: endOfQuoted(reading, at) };
  if (SIGNS.includes(text[at])) return { kind: 'sign', at, end: at + 1 };
  // The first character is taken unchecked, so a word is never empty and reading always moves on.
  let end = at + 1;
  while (end < text.length && !BREAKS[text.charCodeAt(end)] && !isComment(reading, end)) end++;
  return { kind: 'word', at, end };
}

export function tokenText({ text }: Reading, { kind, at, end }: Token): string {
  if (kind !== 'text') return text.slice(at, end);
  // Needs `??`: an escaped line break becomes an empty text, which `||` would turn back into the
  // break.
  return text.slice(at + 1, end - 1).replace(/\\(\r?\n|.)/gs, (_, char: string) => ESCAPED[char] ?? char);
}

const ESCAPED: Record<string, string> = { n: '\n', t: '\t', '\n': '', '\r\n': '' };

/** The next place that is neither blank nor in a comment. */
export function skipBlanks(reading: Reading, from: number): number {
  const { text, comments } = reading;
  let at = from;
  for (;;) {
    while (at < text.length && isBlank(text.charCodeAt(at))) at++;
    if (!isComment(reading, at)) return at;
    const block = comments === '//' && text[at + 1] === '*';
    const end = text.indexOf(block ? '*/' : '\n', at + (block ? 2 : 0));
    if (end < 0 && block) refuseAt(reading, at, 'the comment that begins here has no end.');
    at = end < 0 ? text.length : end + (block ? 2 : 1);
  }
}

export function isComment({ text, comments }: Reading, at: number): boolean {
  if (comments === '%') return text[at] === '%';
  return text[at] === '/' && (text[at + 1] === '/' || text[at + 1] === '*');
}

/** Also the no-break space and the byte-order mark. */
function isBlank(code: number) {
  return code <= 32 || code === 0xa0 || code === 0xfeff;
}

export function endOfQuoted(reading: Reading, at: number): number {
  const { text } = reading;
  for (let end = at + 1; end < text.length; end++) {
    const code = text.charCodeAt(end);
    if (code === QUOTE) return end + 1;
    // Steps over the escaped character: in `"a\"b"` the quotation mark at 3 is passed and the one
    // at 5 closes, giving 6.
    if (code === BACKSLASH) end++;
  }
  return refuseAt(reading, at, 'the quotation mark that closes this text is missing.');
}
