/** One block of a written text, in the order in which they are drawn. */
export type MarkdownBlock =
  | { kind: 'h'; level: number; text: string }
  | { kind: 'p' | 'quote' | 'math' | 'code'; text: string }
  | { kind: 'ul'; items: string[] }
  | { kind: 'ol'; items: string[]; start?: number }
  | { kind: 'img'; alt: string; src: string }
  | { kind: 'table'; head: string[]; rows: string[][] };

const CODE = /^```/;
/**
 * One to four signs and a space are required, so "##### Five" and "#one" are ordinary text.
 */
const HEADING = /^(#{1,4})\s+(.*)$/;
/**
 * Matches a picture alone on its line; one among words stays in its paragraph.
 */
const PICTURE = /^\s*!\[([^\]]*)\]\(([^\s)]+)\)\s*$/;
const TABLE_ROW = /^\s*\|/;
const TABLE_RULE = /^\s*\|?\s*:?-{2,}/;
const QUOTE = /^\s*>/;
const BULLET = /^\s*[-*]\s+/;
const NUMBER = /^\s*(\d+)[.)]\s+/;
/** A line that ends the paragraph before it. */
const STARTS_BLOCK = [HEADING, CODE, /^\s*\$\$/, TABLE_ROW, QUOTE, BULLET, NUMBER, PICTURE];

/**
 * Blank lines separate blocks and are dropped. Each call of readBlock must take at least one line,
 * or this loop would not end.
 */
export function parseMarkdownBlocks(text: string): MarkdownBlock[] {
  const lines = new Lines(text);
  const blocks: MarkdownBlock[] = [];
  while (lines.more()) {
    if (!lines.now().trim()) lines.take();
    else blocks.push(readBlock(lines));
  }
  return blocks;
}

/**
 * A cursor over the lines, shared by all the readers: `now` and `next` look without moving, `take`
 * moves on. Beyond the end they give an empty string.
 */
class Lines {
  private readonly lines: string[];
  private at = 0;

  constructor(text: string) {
    this.lines = text.replace(/\r\n?/g, '\n').split('\n');
  }

  more() {
    return this.at < this.lines.length;
  }

  now() {
    return this.lines[this.at] ?? '';
  }

  next() {
    return this.lines[this.at + 1] ?? '';
  }

  take() {
    return this.lines[this.at++] ?? '';
  }

  takeWhile(fits: (line: string) => boolean) {
    const taken: string[] = [];
    while (this.more() && fits(this.now())) taken.push(this.take());
    return taken;
  }
}

function readBlock(lines: Lines): MarkdownBlock {
  const line = lines.now();
  if (CODE.test(line)) return readCode(lines);
  if (line.trim().startsWith('$$')) return readMath(lines);
  const picture = PICTURE.exec(line);
  if (picture) {
    lines.take();
    return { kind: 'img', alt: picture[1], src: picture[2] };
  }
  const heading = HEADING.exec(line);
  if (heading) {
    lines.take();
    return { kind: 'h', level: heading[1].length, text: heading[2] };
  }
  // A bar alone doesn't make a table: the line below must be a rule such as "|:--|--:|".
  if (TABLE_ROW.test(line) && TABLE_RULE.test(lines.next())) return readTable(lines);
  if (QUOTE.test(line)) {
    const quoted = lines.takeWhile((each) => QUOTE.test(each));
    return { kind: 'quote', text: quoted.map((each) => each.replace(/^\s*> ?/, '')).join(' ') };
  }
  if (BULLET.test(line)) return { kind: 'ul', items: readItems(lines, BULLET) };
  if (NUMBER.test(line)) return readNumbered(lines);
  const paragraph = lines.takeWhile(
    (each) => !!each.trim() && !STARTS_BLOCK.some((start) => start.test(each)),
  );
  // The list is empty when the first line looks like a block but was refused above, as "| no
  // table" without a rule. That line is then taken alone, which also keeps the parser moving.
  return {
    kind: 'p',
    text: (paragraph.length ? paragraph : [lines.take()]).map((each) => each.trim()).join(' '),
  };
}

function readCode(lines: Lines): MarkdownBlock {
  lines.take();
  const text = lines.takeWhile((line) => !CODE.test(line)).join('\n');
  // Takes the closing fence. A block that is not closed runs to the end of the text.
  lines.take();
  return { kind: 'code', text };
}

function readMath(lines: Lines): MarkdownBlock {
  // The opening signs are cut off first, so that they can't pass for the closing ones. "$$ a +"
  // and "b $$" are joined and trimmed to "a + b".
  const pieces = [lines.take().trim().slice(2)];
  while (lines.more() && !/\$\$\s*$/.test(pieces.at(-1)!)) pieces.push(lines.take().trim());
  return {
    kind: 'math',
    text: pieces
      .join(' ')
      .replace(/\$\$\s*$/, '')
      .trim(),
  };
}

function readTable(lines: Lines): MarkdownBlock {
  const head = splitTableRow(lines.take());
  // Skips the rule; its alignment colons are not kept.
  lines.take();
  return { kind: 'table', head, rows: lines.takeWhile((line) => TABLE_ROW.test(line)).map(splitTableRow) };
}

function readNumbered(lines: Lines): MarkdownBlock {
  // The match can't be null, since readBlock has just tested this same line.
  const start = Number(NUMBER.exec(lines.now())![1]);
  const items = readItems(lines, NUMBER);
  return start === 1 ? { kind: 'ol', items } : { kind: 'ol', items, start };
}

/** Items with one kind of marker; an indented line without it goes on with the item above. */
function readItems(lines: Lines, marker: RegExp) {
  // Callers have checked that the first line bears the marker, so there is an item to pop when a
  // continuation follows.
  const items: string[] = [];
  while (lines.more() && lines.now().trim()) {
    const line = lines.now();
    // The marker is tested before the indent, so an indented "- b" becomes an item of the same
    // flat list rather than a continuation.
    if (marker.test(line)) items.push(line.replace(marker, '').trim());
    else if (/^\s/.test(line)) items.push(`${items.pop()} ${line.trim()}`);
    else break;
    lines.take();
  }
  return items;
}

/** The cells of a table's line; "\|" is a bar in a cell. */
function splitTableRow(line: string): string[] {
  // The lookbehinds spare escaped bars: "| a \| b | c |" loses its outer bars, splits into "a \|
  // b" and "c", and ends as "a | b" and "c".
  return line
    .trim()
    .replace(/^\|/, '')
    .replace(/(?<!\\)\|$/, '')
    .split(/(?<!\\)\|/)
    .map((cell) => cell.trim().replaceAll('\\|', '|'));
}

/** A heading written in capitals is a label, not a title. */
export function isAllCaps(text: string): boolean {
  return !/\p{Ll}/u.test(text) && (text.match(/\p{Lu}/gu)?.length ?? 0) >= 4;
}
