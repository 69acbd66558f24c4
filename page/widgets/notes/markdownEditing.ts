import type { KeyboardEvent } from 'react';

/** The new text, and what is selected in it. */
export interface TextEdit {
  text: string;
  start: number;
  end: number;
}

/** Puts the marker around the selection, or takes it away from there. */
export function wrapSelection(
  text: string,
  start: number,
  end: number,
  marker: string,
  placeholder: string,
): TextEdit {
  const [before, selected, after] = cut(text, start, end);
  const { length } = marker;
  if (selected && isWrapped(before, after, marker)) {
    const bare = before.slice(0, -length) + selected + after.slice(length);
    return { text: bare, start: start - length, end: end - length };
  }
  const inner = selected || placeholder;
  const from = start + length;
  return { text: before + marker + inner + marker + after, start: from, end: from + inner.length };
}

/** One star on each side is italic, two are bold, and three are both. */
function isWrapped(before: string, after: string, marker: string) {
  const stars = Math.min(/\**$/.exec(before)![0].length, /^\**/.exec(after)![0].length);
  return marker === '*' ? stars % 2 === 1 : before.endsWith(marker) && after.startsWith(marker);
}

type LinePrefix = 'heading' | 'bullet' | 'numbered';

const PREFIXES: Record<LinePrefix, { found: RegExp; written(line: number): string }> = {
  heading: { found: /^#{1,4}\s+/, written: () => '## ' },
  bullet: { found: /^\s*[-*]\s+/, written: () => '- ' },
  numbered: { found: /^\s*\d+[.)]\s+/, written: (line) => `${line}. ` },
};

/** Makes headings or list items of the selected lines, or plain lines again where all of them are such already. */
export function toggleLinePrefix(text: string, start: number, end: number, kind: LinePrefix): TextEdit {
  const from = text.slice(0, start).lastIndexOf('\n') + 1;
  // A selection up to the start of a line doesn't mean that line.
  const last = end > start && text[end - 1] === '\n' ? end - 1 : end;
  const lineEnd = text.indexOf('\n', last);
  const to = lineEnd < 0 ? text.length : lineEnd;
  const [before, block, after] = cut(text, from, to);

  const { found, written } = PREFIXES[kind];
  const lines = block.split('\n');
  const filled = lines.filter((line) => line.trim());
  const isOn = filled.length > 0 && filled.every((line) => found.test(line));
  let count = 0;
  const changed = lines
    .map((line) => {
      if (!line.trim()) return line;
      return isOn ? line.replace(found, '') : written(++count) + withoutPrefix(line);
    })
    .join('\n');
  return { text: before + changed + after, start: from, end: from + changed.length };
}

function withoutPrefix(line: string) {
  const prefix = Object.values(PREFIXES).find(({ found }) => found.test(line));
  return prefix ? line.replace(prefix.found, '') : line;
}

/** Makes a link of the selection and selects what is still to be typed. */
export function insertLink(text: string, start: number, end: number): TextEdit {
  const [before, selection, after] = cut(text, start, end);
  const selected = selection.trim();
  const isAddress = /^(https?:\/\/|www\.)\S+$/i.test(selected);
  const label = isAddress ? 'link' : selected || 'link';
  const target = isAddress ? selected.replace(/^(?=www\.)/i, 'https://') : 'https://';
  const from = isAddress ? start + 1 : start + label.length + 3;
  return {
    text: `${before}[${label}](${target})${after}`,
    start: from,
    end: from + (isAddress ? label : target).length,
  };
}

/** Puts the block on lines of its own; the caret follows it. */
export function insertBlockAtCursor(text: string, position: number, block: string): TextEdit {
  const [before, , after] = cut(text, position, position);
  const start = before && !before.endsWith('\n') ? `${before}\n` : before;
  const written = `${start}${block}\n`;
  return {
    text: written + (after.startsWith('\n') ? after.slice(1) : after),
    start: written.length,
    end: written.length,
  };
}

type TextArea = HTMLTextAreaElement | null | undefined;

/** What is selected in the text area; the text's end when there is none. */
export function textSelection(area: TextArea, text: string): [start: number, end: number] {
  return [area?.selectionStart ?? text.length, area?.selectionEnd ?? text.length];
}

export function applyTextEdit(area: TextArea, setText: (text: string) => void, edit: TextEdit) {
  if (!area?.isConnected || !isTyped(area, edit.text)) setText(edit.text);
  // The selection holds only once the text area shows the new text.
  requestAnimationFrame(() => {
    area?.focus();
    area?.setSelectionRange(edit.start, edit.end);
  });
}

/** Writes what differs as if it were typed, which alone the text area's own undo takes back. */
function isTyped(area: HTMLTextAreaElement, text: string): boolean {
  const { value } = area;
  if (value === text) return true;
  const shorter = Math.min(value.length, text.length);
  let from = 0;
  while (from < shorter && value[from] === text[from]) from++;
  let alike = 0;
  while (alike < shorter - from && value.at(-1 - alike) === text.at(-1 - alike)) alike++;
  area.focus();
  area.setSelectionRange(from, value.length - alike);
  const typed = text.slice(from, text.length - alike);
  return typed ? document.execCommand('insertText', false, typed) : document.execCommand('delete');
}

/** The edits of the toolbar that have a key. */
export const MARKED_EDITS = {
  b: (text: string, start: number, end: number) => wrapSelection(text, start, end, '**', 'bold'),
  i: (text: string, start: number, end: number) => wrapSelection(text, start, end, '*', 'italic'),
  k: insertLink,
};

/** Ctrl with B, I or K in a text area. */
export function markdownShortcutKey(
  event: KeyboardEvent<HTMLTextAreaElement>,
  text: string,
  setText: (text: string) => void,
): void {
  const key = event.key.toLowerCase();
  if (!(event.ctrlKey || event.metaKey) || event.altKey || event.shiftKey) return;
  if (!Object.hasOwn(MARKED_EDITS, key)) return;
  event.preventDefault();
  // Elsewhere one of them opens the command palette.
  event.stopPropagation();
  const area = event.currentTarget;
  const edit = MARKED_EDITS[key as keyof typeof MARKED_EDITS];
  applyTextEdit(area, setText, edit(text, ...textSelection(area, text)));
}

const cut = (text: string, start: number, end: number) => [
  text.slice(0, start),
  text.slice(start, end),
  text.slice(end),
];
