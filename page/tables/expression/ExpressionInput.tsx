import type { EditorView } from '@codemirror/view';
import { useEffect, useLayoutEffect, useRef } from 'react';
import { resolvedNetworkEngine } from '../../../common/document/engineChoice';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { EditMenu } from './EditMenu';
import { ExpressionToolbar } from './ExpressionToolbar';
import {
  createExpressionEditor,
  insertPiece,
  insertSnippet,
  insertText,
  onOneLine,
  selectAll,
  selectedText,
  setEditorText,
} from './expressionEditor';
import { lintExpression } from './expressionLint';
import { type ExpressionScope, readLagsOf } from './expressionScope';
import { lookAgain } from './findingMarks';

interface ExpressionInputProps extends ExpressionScope {
  /** The committed expression. */
  value: string;
  /** Called on Enter and whenever the editor is left, also when the text is the same. */
  onCommit(text: string): void;
  placeholder?: string;
  autocomplete?: boolean;
  noTimePicker?: boolean;
}

/** One line for an expression, with its colours, its completion and what is wrong with it. */
export function ExpressionInput({
  value,
  onCommit,
  placeholder,
  autocomplete = true,
  noTimePicker = false,
  ...scope
}: ExpressionInputProps) {
  const place = useRef<HTMLDivElement>(null);
  const editor = useRef<EditorView>(null);
  const dd = useCalculatesByDd();
  const latest = useRef({ value, onCommit, scope, dd });
  useLayoutEffect(() => {
    latest.current = { value, onCommit, scope, dd };
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: it is made once and reads what is latest
  useLayoutEffect(() => {
    let closed = false;
    const view = createExpressionEditor({
      parent: place.current!,
      text: latest.current.value,
      placeholder: placeholder ?? usualPlaceholder(autocomplete),
      autocomplete,
      scope: () => latest.current.scope,
      lint: (text) => lintExpression(text, latest.current.scope, latest.current.dd),
      onCommit: (text) => {
        const { value, onCommit } = latest.current;
        // Going away takes the focus too, but the text may belong to what is no longer shown.
        if (!closed) onCommit(text === onOneLine(value) ? value : text);
      },
    });
    editor.current = view;
    return () => {
      closed = true;
      view.destroy();
    };
  }, []);
  useEffect(() => setEditorText(editor.current!, value), [value]);

  const names = [scope.parents.map(({ id }) => id), scope.variables, [...readLagsOf(scope)], dd].join(' ');
  // biome-ignore lint/correctness/useExhaustiveDependencies: a link or constant may be what was missing
  useEffect(() => editor.current!.dispatch({ effects: lookAgain.of(null) }), [names]);

  const focus = () => editor.current?.focus();
  /** A closing menu gives the focus back to its button, so the editor takes it afterwards. */
  const inserting = (insert: typeof insertPiece) => (text: string) => {
    insert(editor.current!, text);
    requestAnimationFrame(focus);
  };
  return (
    <div>
      <ExpressionToolbar
        scope={scope}
        noTimePicker={noTimePicker}
        onText={inserting(insertPiece)}
        onSnippet={inserting(insertSnippet)}
      />
      <EditMenu
        text={{
          selected: () => selectedText(editor.current!),
          replaceSelection: (text) => insertText(editor.current!, text),
          selectAll: () => selectAll(editor.current!),
          focus,
        }}
      >
        <div ref={place} />
      </EditMenu>
    </div>
  );
}

function usualPlaceholder(autocomplete: boolean) {
  return autocomplete
    ? 'pick a function (Ctrl+Space) or insert a parent'
    : 'type an expression, or use the fx picker / parent buttons';
}

/** Whether dynamic discretisation calculates the network that is edited. */
export function useCalculatesByDd(): boolean {
  const networkId = useCurrentNetworkId();
  return useModelStore(
    ({ model, particle }) => resolvedNetworkEngine(model, networkById(model, networkId), particle) === 'dd',
  );
}
