import { DIALOG_STYLES } from './dialogStyles';

/** One dialog's content, and how it behaves. */
interface DialogContent<Answer> {
  /** Its name for a screen reader. */
  label: string;
  className?: string;
  children: Node[];
  /** The element that has the focus first. */
  focus: HTMLElement;
  /** Characters selected in it, when it is a field. */
  selected?: number;
  /** What Escape answers. */
  cancelled: Answer;
  onKey?(event: KeyboardEvent): void;
}

export interface DialogLayer {
  /** Shows a dialog above all that is open; settles when `close` is called with the answer. */
  show<Answer>(build: (close: (answer: Answer) => void) => DialogContent<Answer>): Promise<Answer>;
  setTheme(theme: string): void;
}

/** Events that a page handles for its whole document, so that a press meant for a dialog would act on the page too. */
const GUARDED = ['keydown', 'keyup', 'keypress', 'copy', 'cut', 'paste', 'contextmenu'] as const;

/** Where dialogs are drawn: beside the page, in a tree that its scripts and styles cannot reach. */
export function dialogLayer(): DialogLayer {
  const host = document.createElement('modeller-dialogs');
  const root = host.attachShadow({ mode: 'closed' });
  const styles = new CSSStyleSheet();
  styles.replaceSync(DIALOG_STYLES);
  root.adoptedStyleSheets = [styles];
  const open: { element: HTMLDialogElement; content: DialogContent<never> }[] = [];

  for (const type of GUARDED) {
    window.addEventListener(
      type,
      (event) => {
        const top = open.at(-1);
        if (!top) return;
        event.stopImmediatePropagation();
        if (!event.isTrusted) return event.preventDefault();
        if (event.type === 'keydown') top.content.onKey?.(event as KeyboardEvent);
        if (event.type === 'contextmenu' && !isField(root.activeElement)) event.preventDefault();
      },
      true,
    );
  }

  return {
    show<Answer>(build: (close: (answer: Answer) => void) => DialogContent<Answer>) {
      return new Promise<Answer>((settle) => {
        const element = document.createElement('dialog');
        const close = (answer: Answer) => {
          const at = open.findIndex((each) => each.element === element);
          if (at < 0) return;
          open.splice(at, 1);
          element.close();
          element.remove();
          settle(answer);
        };
        const content = build(close);
        element.className = content.className ?? '';
        element.setAttribute('aria-label', content.label);
        element.append(...content.children);
        element.addEventListener('cancel', () => close(content.cancelled));
        element.addEventListener('close', () => close(content.cancelled));

        // Moving it would close the dialogs in it.
        if (!host.isConnected) document.documentElement.append(host);
        root.append(element);
        element.showModal();
        content.focus.focus();
        if (content.focus instanceof HTMLInputElement)
          content.focus.setSelectionRange(0, content.selected ?? 0);
        open.push({ element, content: content as DialogContent<never> });
      });
    },
    setTheme: (theme) => host.setAttribute('data-theme', theme),
  };
}

const isField = (element: Element | null) => element instanceof HTMLInputElement;

type Child = Node | string | undefined;

/** An element with its attributes, handlers (`onclick` and so on) and children. */
export function element<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  properties: Partial<Omit<HTMLElementTagNameMap[Name], 'style'>> & { aria?: Record<string, string> } = {},
  ...children: Child[]
): HTMLElementTagNameMap[Name] {
  const { aria = {}, ...rest } = properties;
  const made = Object.assign(document.createElement(name), rest);
  for (const [key, value] of Object.entries(aria)) made.setAttribute(`aria-${key}`, value);
  made.append(...children.filter((child) => child !== undefined));
  return made as HTMLElementTagNameMap[Name];
}
