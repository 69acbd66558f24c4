/*
 * Turns loosely typed notes into Markdown and splits off a title. The text is read once, line by
 * line, and the first form that fits a line decides what is written. Several forms also look at
 * the line written last, to tell whether a list goes on or a new block begins, so the order of the
 * branches matters.
 */
import { isAllCaps } from '../../kit/text/markdownBlocks';

const BULLET_LINE = /^\s*[•·▪◦‣●]\s+/;
const NUMBERED_REFERENCE_LINE = /^\s*\[(\d+)\]\s+/;
const LIST_ITEM = /^(\s*(?:[-*]|\d+[.)])\s+)(.*)$/;
const MARKDOWN_HEADING = /^#{1,4}\s/;
const LONGEST_HEADING = 80;

/** A note as people type it, with its headings in capitals, bullets and references turned into Markdown. */
export function normaliseNoteMarkdown(text: string): string {
  const lines: string[] = [];
  const last = () => lines[lines.length - 1] ?? '';
  // Adds a blank line only after a line with text, so the start of the note and existing gaps get
  // none.
  const separate = () => {
    if (last().trim()) lines.push('');
  };
  let fenced = false;
  for (const line of text.replace(/\r\n?/g, '\n').split('\n')) {
    const trimmed = line.trim();
    const isFence = trimmed.startsWith('```');
    const item = LIST_ITEM.exec(line);
    const reference = NUMBERED_REFERENCE_LINE.exec(line);
    // Switched before the test below; a closing fence is still copied unchanged because isFence is
    // checked too.
    if (isFence) fenced = !fenced;
    if (fenced || isFence) lines.push(line);
    else if (!trimmed) lines.push('');
    else if (isHeadingLine(trimmed)) {
      separate();
      lines.push(`### ${trimmed.replace(/:$/, '')}`, '');
    } else if (BULLET_LINE.test(line)) {
      // Only the first bullet of a run is set apart, so the list stays in one piece.
      if (!/^\s*[-*]\s/.test(last())) separate();
      lines.push(`- ${boldLeadIn(line.replace(BULLET_LINE, ''))}`);
    } else if (reference) {
      if (!/^\s*\d+[.)]\s/.test(last())) separate();
      // The typed number is kept: "[3] Smith" becomes "3. Smith".
      lines.push(`${reference[1]}. ${line.slice(reference[0].length)}`);
    } else if (item) lines.push(item[1] + boldLeadIn(item[2]));
    else if (/^[|>]/.test(trimmed)) lines.push(line);
    else if (MARKDOWN_HEADING.test(trimmed)) {
      separate();
      lines.push(line);
    } else if (/^\s/.test(line) && LIST_ITEM.test(last())) lines.push(line);
    else {
      separate();
      lines.push(trimmed);
    }
  }
  return lines.join('\n');
}

/** A short line of its own in capitals. */
function isHeadingLine(line: string): boolean {
  // These forms have branches of their own, which come later and would never see a line taken as a
  // heading.
  const isOther = [/^#/, /^[|>]/, LIST_ITEM, BULLET_LINE, NUMBERED_REFERENCE_LINE].some((form) =>
    form.test(line),
  );
  return line.length <= LONGEST_HEADING && !/[.!?]$/.test(line) && !isOther && isAllCaps(line);
}

/** "WARNING: wet floor" begins in bold. */
function boldLeadIn(text: string): string {
  const [leadIn] = /^[\p{Lu}\d'’()/&,-]+(?:\s+[\p{Lu}\d'’()/&,-]+)*[.:](?=\s|$)/u.exec(text) ?? [];
  // The length includes the closing colon or full stop.
  if (!leadIn || leadIn.length < 6 || !isAllCaps(leadIn)) return text;
  return `**${leadIn}**${text.slice(leadIn.length)}`;
}

/** A heading in the first line is the note's title. */
export function splitNoteTitle(text: string): { title?: string; body: string } {
  // Without the m flag only the start of the note matches, though blank lines may come before the
  // heading.
  const found = /^\s*#{1,4}[^\S\n]+([^\n]+)(?:\n|$)/.exec(text);
  return found ? { title: found[1].trimEnd(), body: text.slice(found[0].length) } : { body: text };
}
