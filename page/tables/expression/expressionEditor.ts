/*
 * Builds a CodeMirror view that behaves as a one-line expression field, with helpers by which the
 * page reads or changes its text and selection. The first document is flattened by hand, and a
 * transaction filter does the same for later changes, whether typed, pasted or dispatched. Text
 * leaves through onCommit, on Enter or on blur. The helpers for names and calls first ask setApart
 * for the blanks that keep a piece from joining its neighbours.
 */
import { acceptCompletion, autocompletion, completionStatus, snippet } from '@codemirror/autocomplete';
import { defaultKeymap, history, historyKeymap } from '@codemirror/commands';
import { bracketMatching } from '@codemirror/language';
import { EditorSelection, EditorState, type Extension, Prec, Transaction } from '@codemirror/state';
import { Decoration, EditorView, keymap, MatchDecorator, placeholder, ViewPlugin } from '@codemirror/view';
import type { ExpressionDiagnostic } from '../../rules/expressions/expressionDiagnostic';
import { completeExpression } from './expressionCompletion';
import { EDITOR_LOOK } from './expressionEditorLook';
import { allowedTokensOf, type ExpressionScope } from './expressionScope';
import { findingMarks } from './findingMarks';
import { setApart } from './setApart';

interface ExpressionEditorOptions {
  parent: HTMLElement;
  text: string;
  placeholder: string;
  autocomplete: boolean;
  /** Asked anew each time, since the editor outlives every drawing of the page. */
  scope(): ExpressionScope;
  lint(text: string): readonly ExpressionDiagnostic[];
  /**
   * Called on Enter and on each blur, even when the text is unchanged, so the receiver must bear
   * getting the same text twice.
   */
  onCommit(text: string): void;
}

/** A line of text that knows the expression language. */
export function createExpressionEditor(options: ExpressionEditorOptions): EditorView {
  const { parent, text, scope, autocomplete, lint, onCommit } = options;
  const commit = (view: EditorView) => onCommit(view.state.doc.toString());
  return new EditorView({
    parent,
    doc: onOneLine(text),
    extensions: [
      Prec.highest(
        keymap.of([
          {
            key: 'Enter',
            // The highest precedence puts this before the default keymap, whose Enter would put a
            // line break into the text. Returning true ends the handling of the key.
            run: (view) => {
              // An open list takes Enter for its chosen option, so accepting a completion doesn't
              // commit a half-written expression.
              if (completionStatus(view.state) === 'active') return acceptCompletion(view);
              commit(view);
              return true;
            },
          },
        ]),
      ),
      EditorView.domEventHandlers({ blur: (_, view) => commit(view) }),
      singleLine,
      history(),
      keymap.of([...defaultKeymap, ...historyKeymap]),
      bracketMatching(),
      EditorView.lineWrapping,
      EditorView.contentAttributes.of({ 'aria-label': 'Expression', 'aria-multiline': 'false' }),
      placeholder(options.placeholder),
      coloured(scope),
      autocomplete
        ? autocompletion({
            override: [(context) => completeExpression(context, scope())],
            icons: false,
            interactionDelay: 0,
            // Ties the type set in expressionCompletions to the theme's selectors: "function"
            // becomes cm-option-function.
            optionClass: ({ type }) => `cm-option-${type}`,
          })
        : [],
      findingMarks(lint),
      EDITOR_LOOK,
    ],
  });
}

/** The text as the editor holds it. */
export function onOneLine(text: string): string {
  // A carriage return takes a following line feed with it, so a Windows line break gives one blank
  // and not two.
  return text.replace(/\r\n?|\n/g, ' ');
}

/** Line breaks become blanks, however a text enters. */
export const singleLine = EditorState.transactionFilter.of((transaction) => {
  // A CodeMirror document has at least one line, so a count of 1 means that no break came in. Such
  // a transaction passes untouched, with its annotations.
  if (!transaction.docChanged || transaction.newDoc.lines === 1) return transaction;
  const changes: { from: number; to: number; insert: string }[] = [];
  // The first two positions belong to the document before the change, as a new change needs. The
  // inserted text writes each break as a single character, so a blank in its place keeps the
  // length and the transaction's selection still fits.
  transaction.changes.iterChanges((from, to, _from, _to, inserted) =>
    changes.push({ from, to, insert: onOneLine(inserted.toString()) }),
  );
  const userEvent = transaction.annotation(Transaction.userEvent);
  // The rebuilt transaction has only what is named here. Without the user event the undo history
  // could no longer tell typing from other changes when it groups them.
  return { changes, selection: transaction.selection, effects: transaction.effects, userEvent };
});

const NAME = String.raw`[A-Za-z_]\w*`;
/**
 * A minus directly before a digit belongs to the number: "3-2" is coloured as 3 and -2.
 */
const NUMBER = String.raw`-?\d+(?:\.\d+)?`;
/**
 * A backslash takes the next character with it, so an escaped quote doesn't end the label. Without
 * a closing quote nothing matches here, and the words after the opening one are coloured as names.
 */
const QUOTED = String.raw`"(?:\\.|[^"\\])*"`;

/** Names, numbers and labels in their colours; an engine function only where it is allowed. */
function coloured(scope: () => ExpressionScope): Extension {
  const mark = (kind: string) => Decoration.mark({ class: `cm-${kind}` });
  const marks = {
    keyword: mark('keyword'),
    name: mark('name'),
    number: mark('number'),
    label: mark('label'),
  };
  // Only names and numbers have a capture group, so a match with neither is a quoted label. The
  // label is matched whole, which keeps the names inside it from being coloured by themselves.
  const decorator = new MatchDecorator({
    regexp: new RegExp(`(${NAME})|(${NUMBER})|${QUOTED}`, 'g'),
    decoration: ([, name, number]) => {
      if (name) return allowedTokensOf(scope()).has(name) ? marks.keyword : marks.name;
      return number ? marks.number : marks.label;
    },
  });
  return ViewPlugin.define(
    (view) => ({
      decorations: decorator.createDeco(view),
      update(update) {
        // Marks on unchanged text are kept and moved along with the edit; matching runs again for
        // text that changed or came into view.
        this.decorations = decorator.updateDeco(update, this.decorations);
      },
    }),
    { decorations: (plugin) => plugin.decorations },
  );
}

export function setEditorText(view: EditorView, text: string): void {
  const wanted = onOneLine(text);
  const { doc } = view.state;
  // An equal text is not dispatched, which leaves the caret and the undo history alone. The
  // comparison needs the flattened text: one with a line break would otherwise differ from the
  // document at every call.
  if (doc.toString() !== wanted) view.dispatch({ changes: { from: 0, to: doc.length, insert: wanted } });
}

export function selectedText({ state }: EditorView): string {
  const { from, to } = state.selection.main;
  return state.sliceDoc(from, to);
}

export function selectAll(view: EditorView): void {
  view.dispatch({ selection: EditorSelection.single(0, view.state.doc.length) });
}

/** Puts a text in place of the selection. */
export function insertText(view: EditorView, text: string): void {
  view.dispatch(view.state.replaceSelection(text), { scrollIntoView: true, userEvent: 'input' });
}

/** Puts a name or a call in place of the selection, apart from the words beside it. */
export function insertPiece(view: EditorView, piece: string): void {
  insertText(view, apartInPlace(view, piece));
}

/** The same for a call with fields, through which Tab then goes. */
export function insertSnippet(view: EditorView, template: string): void {
  const { from, to } = view.state.selection.main;
  // The null stands where a picked completion would, since the template comes from the page and
  // not from the list.
  if (template.includes('${')) snippet(apartInPlace(view, template))(view, null, from, to);
  // Without a field the caret would stay before it.
  else insertPiece(view, template);
}

/**
 * Only the text outside the selection counts, because the selection is about to be replaced.
 * Between "2 * " and "late", the piece "rain" comes back with a blank after it.
 */
function apartInPlace({ state }: EditorView, piece: string) {
  const { from, to } = state.selection.main;
  return setApart(state.sliceDoc(0, from), piece, state.sliceDoc(to));
}
