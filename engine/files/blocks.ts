import { type Reading, refuseAt } from './fileNetwork';
import { nextToken, type Token, tokenText } from './tokens';

/** `head { key = value; inner { … } }`. Keys are in lower case. */
export interface Block {
  /** The words before the brace, brackets among them. */
  head: string[];
  at: number;
  values: Map<string, Value>;
  blocks: Block[];
}

/** A value is read only when it is asked for: this is where it stands. */
export interface Value {
  at: number;
  end: number;
}

const DEEPEST_NESTING = 60;

/** The whole text as the inside of one block. */
export function readBlocks(reading: Reading): Block {
  const file = emptyBlock([], 0);
  readInside(reading, file, 0, 0);
  return file;
}

/** The words and quoted texts of a value; brackets and commas only part them. */
export function* wordsOf(reading: Reading, value: Value | undefined): Generator<string> {
  if (!value) return;
  for (
    let token = nextToken(reading, value.at);
    token.at < value.end;
    token = nextToken(reading, token.end)
  ) {
    if (token.kind !== 'sign') yield tokenText(reading, token);
  }
}

/** A value as one text: "Visit to Asia". */
export function textOf(reading: Reading, value: Value | undefined): string | undefined {
  return [...wordsOf(reading, value)].join(' ') || undefined;
}

/** The numbers of a short list, such as a position; none when one of them cannot be read. */
export function numbersOf(reading: Reading, value: Value | undefined): number[] {
  const numbers = [...wordsOf(reading, value)].map(Number);
  return numbers.every(Number.isFinite) ? numbers : [];
}

export function inner(block: Block | undefined, name: string): Block | undefined {
  return block?.blocks.find(({ head }) => head[0]?.toLowerCase() === name);
}

function emptyBlock(head: string[], at: number): Block {
  return { head, at, values: new Map(), blocks: [] };
}

/** Reads up to the brace that closes the block and gives the place behind it. */
function readInside(reading: Reading, block: Block, from: number, depth: number): number {
  if (depth > DEEPEST_NESTING) refuseAt(reading, block.at, 'the blocks are nested too deeply.');
  let at = from;
  for (;;) {
    const first = nextToken(reading, at);
    const sign = signOf(reading, first);
    if (first.kind === 'end') return depth ? refuseAt(reading, first.at, '“}” expected.') : first.at;
    if (sign === '}') return depth ? first.end : refuseAt(reading, first.at, '“}” closes nothing.');
    if (sign === ';') {
      at = first.end;
      continue;
    }
    const { words, last } = readHead(reading, first);
    const opening = signOf(reading, last) === '=' ? nextToken(reading, last.end) : last;
    if (signOf(reading, opening) === '{') {
      const child = emptyBlock(words, first.at);
      block.blocks.push(child);
      at = readInside(reading, child, opening.end, depth + 1);
    } else if (last !== opening) {
      at = endOfValue(reading, opening);
      block.values.set(words.join(' ').toLowerCase(), { at: opening.at, end: at });
    } else at = last.end;
  }
}

/** The words up to the "=", "{" or ";" that follows them outside brackets. */
function readHead(reading: Reading, first: Token): { words: string[]; last: Token } {
  const words: string[] = [];
  let brackets = 0;
  for (let token = first; ; token = nextToken(reading, token.end)) {
    const sign = signOf(reading, token);
    if (token.kind === 'end' || (sign === '}' && !brackets)) {
      refuseAt(reading, token.at, `“=” or “{” expected after “${words.slice(0, 5).join(' ')}”.`);
    }
    if (!brackets && (sign === '=' || sign === '{' || sign === ';')) return { words, last: token };
    if (sign === '(') brackets++;
    if (sign === ')') brackets--;
    words.push(tokenText(reading, token));
  }
}

/** The place of the ";" that ends a value, outside its brackets and braces. */
function endOfValue(reading: Reading, first: Token): number {
  let depth = 0;
  for (let token = first; ; token = nextToken(reading, token.end)) {
    const sign = signOf(reading, token);
    if (depth <= 0 && (sign === ';' || sign === '}')) return token.at;
    if (token.kind === 'end' || (depth <= 0 && sign === '=')) {
      refuseAt(reading, first.at, `“;” expected after this value.`);
    }
    if (sign === '(' || sign === '{') depth++;
    if (sign === ')' || sign === '}') depth--;
  }
}

function signOf(reading: Reading, token: Token) {
  return token.kind === 'sign' ? reading.text[token.at] : '';
}
