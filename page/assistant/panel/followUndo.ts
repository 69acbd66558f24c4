import { useModelStore } from '../../model/store/modelStore';
import { type AssistantEntry, useAssistantPanelStore } from '../../model/views/assistantPanelStore';
import { withoutUndoHint } from '../turn/wrapUp';

/** Marks the notice of a change, which is the newest undo step, for as long as the user has taken it back. */
export function followUndo(notice: AssistantEntry): void {
  const { opening, past } = useModelStore.getState();
  const steps = past.length;
  let shown = notice;
  const stop = useModelStore.subscribe((state, before) => {
    if (state.past === before.past) return;
    const byUndoOrRedo = state.historyTick !== before.historyTick;
    const isOver = shown.undone ? !byUndoOrRedo : state.past[steps - 1] !== past[steps - 1] && !byUndoOrRedo;
    const { entries } = useAssistantPanelStore.getState();
    // Another model, an edit in place of the change, a history that forgot it, or a new conversation.
    if (state.opening !== opening || isOver || !entries.includes(shown)) return stop();
    const undone = state.past.length < steps;
    if (undone === !!shown.undone) return;
    const next = { ...notice, undone, ...(undone && { text: withoutUndoHint(notice.text) }) };
    useAssistantPanelStore.setState({ entries: entries.map((each) => (each === shown ? next : each)) });
    shown = next;
  });
}
