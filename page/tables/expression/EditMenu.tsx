/*
 * Replaces the browser's context menu over a text field with Cut, Copy, Paste and Select all. The
 * menu works only through the small adapter that its owner hands in, so the same menu serves a
 * plain input and a CodeMirror editor. A right click stores the pointer's position, which opens
 * the menu there, and closing clears it. Each item then calls the adapter and gives the focus back
 * to the field.
 */
import { MenuItem } from '@fluentui/react-components';
import { ClipboardPasteRegular, CopyRegular, CutRegular, SelectAllOnRegular } from '@fluentui/react-icons';
import { type MouseEvent, type ReactNode, useState } from 'react';
import { ContextMenuFrame } from '../../kit/controls/ContextMenuFrame';
import { copyToClipboard } from '../../kit/text/clipboardText';

/** A text field as the menu works on it. */
interface EditedText {
  selected(): string;
  /** The caret is then behind the text. */
  replaceSelection(text: string): void;
  selectAll(): void;
  /**
   * Also handed on as a bare function, to a promise and to an animation frame, so an
   * implementation must not depend on "this" and must ignore arguments.
   */
  focus(): void;
}

interface EditMenuProps {
  text: EditedText;
  className?: string;
  children: ReactNode;
}

/** The context menu of a field for expressions. */
export function EditMenu({ text, className, children }: EditMenuProps) {
  // Undefined while the menu is closed.
  const [place, setPlace] = useState<{ x: number; y: number }>();
  const open = (event: MouseEvent) => {
    event.preventDefault();
    setPlace({ x: event.clientX, y: event.clientY });
  };
  const copy = async () => {
    // Read before waiting for the clipboard, so that a later change of the selection doesn't alter
    // what is copied.
    const selected = text.selected();
    // Without a selection the clipboard stays as it was and the result is false.
    const copied = !!selected && (await copyToClipboard(selected));
    return copied;
  };
  const cut = async () => {
    if (!text.selected()) return;
    // The text goes only after it was copied, so a clipboard that refuses costs nothing.
    if (await copy()) text.replaceSelection('');
    text.focus();
  };
  const paste = async () => {
    // The clipboard may refuse.
    const pasted = await navigator.clipboard.readText().catch(() => '');
    // An empty or refused clipboard leaves the selection in place.
    if (pasted) text.replaceSelection(pasted);
    text.focus();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the field inside has the focus
    <div className={className} onContextMenu={open}>
      {children}
      {place && (
        <ContextMenuFrame {...place} name="Edit" onClose={() => setPlace(undefined)}>
          <MenuItem icon={<CutRegular />} onClick={cut}>
            Cut
          </MenuItem>
          <MenuItem icon={<CopyRegular />} onClick={() => copy().then(text.focus)}>
            Copy
          </MenuItem>
          <MenuItem icon={<ClipboardPasteRegular />} onClick={paste}>
            Paste
          </MenuItem>
          <MenuItem
            icon={<SelectAllOnRegular />}
            onClick={() => {
              text.selectAll();
              // One frame later, when the closing menu no longer takes the focus.
              requestAnimationFrame(text.focus);
            }}
          >
            Select all
          </MenuItem>
        </ContextMenuFrame>
      )}
    </div>
  );
}
