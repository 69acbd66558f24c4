/*
 * Turns pasted or dropped pictures into Markdown lines in a text area. The handlers collect the
 * image files during the event and claim it only if there are some, so other pastes keep the
 * browser's behaviour. Each file is then stored in the model, and the references go in as one edit
 * once all are done.
 */
import type { ClipboardEvent, DragEvent } from 'react';
import { applyTextEdit, type TextEdit, textSelection } from './markdownEditing';
import { imageMarkdown, storeNotePicture } from './modelPictures';

type TextArea = HTMLTextAreaElement;

/** What a Markdown text area does with pictures that are pasted or dropped: they go into the model. */
export function pictureDropHandlers(readText: () => string, writeText: (text: string) => void) {
  async function insert(area: TextArea, files: File[]) {
    const before = { text: readText(), selection: textSelection(area, readText()) };
    const lines: string[] = [];
    // One after another, so the lines keep the order of the files; a picture that was refused
    // leaves no line.
    for (const file of files) {
      const id = await storeNotePicture(file);
      if (id) lines.push(imageMarkdown(id));
    }
    if (!lines.length) return;
    const text = readText();
    const [start, end] = textSelection(area, text);
    // The pictures took a while. They replace only what was selected for them.
    const isSame = text === before.text && `${[start, end]}` === `${before.selection}`;
    // If text or selection changed meanwhile, the range shrinks to the selection's end and nothing
    // is overwritten.
    applyTextEdit(area, writeText, insertLines(text, isSame ? start : end, end, lines.join('\n')));
  }
  return {
    onPaste(event: ClipboardEvent<TextArea>) {
      const files = pictureFiles(event.clipboardData.items);
      if (!files.length) return;
      event.preventDefault();
      void insert(event.currentTarget, files);
    },
    onDragOver(event: DragEvent<TextArea>) {
      // While dragging, the browser reveals only kind and type, not the files; without
      // preventDefault it would allow no drop here.
      const isPicture = ({ kind, type }: DataTransferItem) => kind === 'file' && type.startsWith('image/');
      if (![...event.dataTransfer.items].some(isPicture)) return;
      event.preventDefault();
      event.stopPropagation();
    },
    onDrop(event: DragEvent<TextArea>) {
      const files = pictureFiles(event.dataTransfer.files);
      if (!files.length) return;
      event.preventDefault();
      event.stopPropagation();
      void insert(event.currentTarget, files);
    },
  };
}

/**
 * A paste brings items and a drop brings files. Both must be read before the first await, as the
 * browser empties the transfer after the event.
 */
function pictureFiles(entries: DataTransferItemList | FileList): File[] {
  return [...entries]
    .flatMap(
      (entry) => (entry instanceof File ? entry : entry.kind === 'file' ? entry.getAsFile() : null) ?? [],
    )
    .filter(({ type }) => type.startsWith('image/'));
}

/** Replaces the range by lines of their own; what is typed next begins another one. */
export function insertLines(text: string, start: number, end: number, lines: string): TextEdit {
  const [before, after] = [text.slice(0, start), text.slice(end)];
  // Inserting X at 1 in "ab" gives a, X and b on three lines, with the caret at 4, before the b.
  const written = `${before}${before && !before.endsWith('\n') ? '\n' : ''}${lines}\n`;
  return {
    text: `${written}${after.replace(/^\n/, '')}`,
    start: written.length,
    end: written.length,
  };
}
