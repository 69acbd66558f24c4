const REVIEW_MARKER = /<review\s*\/?>/gi;
const THINK_OPEN = /<\s*(?:think|thinking|reasoning|thought)\s*>/i;
const THINK_CLOSE = /<\/\s*(?:think|thinking|reasoning|thought)\s*>/i;
const BRIEF_OPEN = /<\s*[a-z]*brief[a-z]*\s*>/i;
const BRIEF_CLOSE = /<\/\s*[a-z]*brief[a-z]*\s*>/i;
const OBJECT_START = /\{\s*"/g;
const LAST_CHARACTER = /[.!?)\]"'”’…]$/;
const LIST_ITEM = /^\s*(?:[-*•|]|\d+[.)])\s*\S/;

interface EmbeddedTurn {
  start: number;
  turn: { message?: unknown; brief?: unknown };
}

/**
 * Whether a reply stops in the middle, judged by its text alone. When the provider says that it `endedNormally`, only
 * something left open counts: many whole answers end in a digit or a letter.
 */
export function replyLooksCutOff(content: string, { endedNormally = false } = {}): boolean {
  const text = withoutMarkers(content);
  if (endedNormally) return thinkingIsOpen(text) || briefIsOpen(text) || unclosedJsonStart(text) >= 0;
  if (!text) return true;

  const brief = BRIEF_OPEN.exec(text);
  const embedded = brief ? undefined : embeddedTurn(text);
  if (embedded) {
    const { message } = embedded.turn;
    return typeof message === 'string' && message !== '' && !looksFinished(withoutMarkers(message));
  }
  if (thinkingIsOpen(text)) return true;
  if (brief) {
    const after = text.slice(brief.index + brief[0].length);
    const close = BRIEF_CLOSE.exec(after);
    if (!close) return true;
    const prose = (text.slice(0, brief.index) + after.slice(close.index + close[0].length)).trim();
    return prose !== '' && !looksFinished(prose);
  }
  if (unclosedJsonStart(text) >= 0) return true;
  return !text.endsWith('}') && !looksFinished(text);
}

/** Whether prose ends as a finished text does: with a mark that ends a sentence, a code fence or a list. */
function looksFinished(prose: string): boolean {
  if (LAST_CHARACTER.test(prose.trimEnd())) return true;
  const lines = prose.split('\n').filter((line) => line.trim());
  const last = lines.at(-1) ?? '';
  if (last.trimStart().startsWith('```')) return true;
  return LIST_ITEM.test(last) && lines.filter((line) => LIST_ITEM.test(line)).length >= 2;
}

/** The position of the brace that closes the object opening at `start`, or -1. */
function closingBrace(text: string, start: number): number {
  let depth = 0;
  let quoted = false;
  for (let at = start; at < text.length; at++) {
    const character = text[at];
    if (quoted) {
      if (character === '\\') at++;
      else if (character === '"') quoted = false;
    } else if (character === '"') quoted = true;
    else if (character === '{') depth++;
    else if (character === '}' && --depth === 0) return at;
  }
  return -1;
}

/** The position of the first JSON object that is never closed, or -1. */
function unclosedJsonStart(text: string): number {
  for (const { index } of text.matchAll(OBJECT_START)) if (closingBrace(text, index) < 0) return index;
  return -1;
}

/** The first JSON object in the text that holds a whole turn: a brief, or a message with what to do next. */
function embeddedTurn(text: string): EmbeddedTurn | undefined {
  for (const { index: start } of text.matchAll(OBJECT_START)) {
    const end = closingBrace(text, start);
    const turn = end < 0 ? undefined : parsedObject(text.slice(start, end + 1));
    if (turn && isTurn(turn)) return { start, turn };
  }
}

const withoutMarkers = (text: string) => text.replace(REVIEW_MARKER, '').trim();
const thinkingIsOpen = (text: string) => THINK_OPEN.test(text.split(THINK_CLOSE).at(-1)!);

function briefIsOpen(text: string) {
  const open = BRIEF_OPEN.exec(text);
  return open !== null && !BRIEF_CLOSE.test(text.slice(open.index));
}

function parsedObject(text: string): Record<string, unknown> | undefined {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function isTurn({ brief, message, ...rest }: Record<string, unknown>) {
  if (brief && typeof brief === 'object' && !Array.isArray(brief)) return true;
  return typeof message === 'string' && ('reviewModel' in rest || 'runDeepProfile' in rest);
}
