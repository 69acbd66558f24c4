/*
 * Runs a checker over an editor's text once typing has paused, and keeps what it finds as marks in
 * the editor's state. The view plugin owns the timer and dispatches an effect with a fresh set of
 * marks when it fires. The state field stores that set and shifts it along with edits until the
 * next check. The hover tip reads its messages back from the same field, so tip and underline
 * agree.
 */
import { type Extension, RangeSet, StateEffect, StateField } from '@codemirror/state';
import { Decoration, type DecorationSet, EditorView, hoverTooltip, ViewPlugin } from '@codemirror/view';

/** Something to say about a piece of the text. */
interface Finding {
  from: number;
  to: number;
  severity: 'error' | 'warning';
  message: string;
}

/** A text is looked at when nobody has typed for so long. */
const LOOK_AFTER_MS = 750;

/** What the text may say has changed. */
export const lookAgain = StateEffect.define<null>();

/** Underlines what `look` finds, and tells it under the pointer. */
export function findingMarks(look: (text: string) => readonly Finding[]): Extension {
  const found = StateEffect.define<DecorationSet>();
  const marks = StateField.define<DecorationSet>({
    create: () => Decoration.none,
    // A new result replaces the old marks whole. Without one they follow the edit: three
    // characters typed at the start move a mark at 4–6 to 7–9.
    update: (shown, transaction) =>
      transaction.effects.find((effect) => effect.is(found))?.value ?? shown.map(transaction.changes),
    provide: (field) => EditorView.decorations.from(field),
  });
  const watcher = ViewPlugin.define((view) => {
    let timer: ReturnType<typeof setTimeout>;
    const lookLater = () => {
      clearTimeout(timer);
      timer = setTimeout(() => {
        const { doc } = view.state;
        view.dispatch({ effects: found.of(markedFindings(look(doc.toString()), doc.length)) });
      }, LOOK_AFTER_MS);
    };
    // The text that is there at the start gets its check too, as no change would announce it.
    lookLater();
    return {
      update: ({ docChanged, transactions }) => {
        // The dispatch of a result changes no text and carries no `lookAgain`, so it doesn't start
        // the timer again.
        const isAsked = transactions.some(({ effects }) => effects.some((effect) => effect.is(lookAgain)));
        if (docChanged || isAsked) lookLater();
      },
      // A timer left running would dispatch to a view that is gone.
      destroy: () => clearTimeout(timer),
    };
  });
  const tips = hoverTooltip(({ state }, position, side) => {
    const here: { from: number; to: number; message: string }[] = [];
    // At the edge of a mark the pointer's side decides: at position 6, a mark at 4–6 is told for
    // side −1 but not for side 1.
    state.field(marks).between(position, position, (from, to, { spec }) => {
      if ((from < position || side > 0) && (to > position || side < 0))
        here.push({ from, to, message: spec.message });
    });
    if (!here.length) return null;
    return {
      pos: Math.min(...here.map(({ from }) => from)),
      end: Math.max(...here.map(({ to }) => to)),
      above: true,
      create: () => ({ dom: messageList(here.map(({ message }) => message)) }),
    };
  });
  return [marks, watcher, tips, LOOK];
}

function markedFindings(findings: readonly Finding[], length: number): DecorationSet {
  const ranges = findings.flatMap(({ from, to, severity, message }) => {
    // A place without width is shown on the character behind it, or before it at the end.
    const start = from === to && to === length ? from - 1 : from;
    // At least one character wide: 2–2 becomes 2–3, and 5–5 at the end of a text of length 5
    // becomes 4–5.
    const end = Math.max(to, start + 1);
    // In an empty text there is no character to mark: 0–0 gives a start of −1 and is dropped.
    if (start < 0) return [];
    return Decoration.mark({ class: `cm-finding cm-finding-${severity}`, message }).range(start, end);
  });
  // `true` has the ranges sorted, so the checker may return its findings in any order.
  return RangeSet.of(ranges, true);
}

function messageList(messages: string[]) {
  const list = document.createElement('div');
  list.className = 'cm-finding-tip';
  for (const message of new Set(messages)) {
    const line = document.createElement('div');
    line.textContent = message;
    list.append(line);
  }
  return list;
}

const underline = (color: string) => ({ textDecorationColor: `var(${color})` });

const LOOK = EditorView.baseTheme({
  '.cm-finding': {
    textDecorationLine: 'underline',
    textDecorationStyle: 'solid',
    textDecorationThickness: '2px',
    textUnderlineOffset: '2px',
    textDecorationSkipInk: 'none',
  },
  '.cm-finding-warning': underline('--colorStatusWarningForeground1'),
  '.cm-finding-error': underline('--colorStatusDangerForeground1'),
  '.cm-finding-tip': {
    display: 'flex',
    flexDirection: 'column',
    gap: '6px',
    maxWidth: '320px',
    boxSizing: 'border-box',
    padding: '6px 10px',
  },
});
