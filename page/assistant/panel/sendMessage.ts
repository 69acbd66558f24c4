/*
 * Runs one turn of the assistant from the user's message to the last entry in the conversation.
 * sendMessage marks the panel busy, hands runAssistantTurn the callbacks that ask questions and
 * report tool calls, and then shows the change and the outcome. Everything visible goes through
 * the panel store. The busy flag there and the abort controller here belong to one turn at a time,
 * and stopTurn uses the controller to end it.
 */
import type { AssistantBridge } from '../../../common/bridge/assistantTypes';
import { closePalette } from '../../commands/ribbon/CommandSurface';
import { useModelStore } from '../../model/store/modelStore';
import {
  type AskAnswer,
  type AssistantEntry,
  useAssistantPanelStore,
} from '../../model/views/assistantPanelStore';
import { useCommandRequests } from '../../widgets/commands/commandRequests';
import { newModelTool } from '../tools/editTools';
import { runAssistantTurn, type TurnResult } from '../turn/runAssistantTurn';
import type { PermissionQuestion, ToolReport } from '../turn/runToolCall';
import { assistantStateLine, assistantSystemPrompt } from '../turn/systemPrompt';
import { beginTurn, createToolContext } from '../turn/toolContext';
import type { TurnHolder } from '../turn/toolTypes';
import { wrapUpTurn } from '../turn/wrapUp';
import { followUndo } from './followUndo';

/**
 * Called anew for every use, since getState gives a snapshot: one kept across an await would still
 * show the old history and pending question.
 */
const panel = useAssistantPanelStore.getState;

/**
 * Set only while a turn runs. The busy check in sendMessage keeps a second turn from replacing it.
 */
let running: AbortController | undefined;

/** Sends the user's message, and shows what the assistant does and answers. */
export async function sendMessage(
  bridge: AssistantBridge,
  model: string,
  message: string,
): Promise<TurnResult | undefined> {
  const userText = message.trim();
  if (!userText || panel().busy) return undefined;
  // The search that the last answer opened has served.
  if (useCommandRequests.getState().paletteQuery) closePalette();
  panel().add({ kind: 'user', text: userText });
  panel().setBusy(true);
  panel().setProgress('');
  running = new AbortController();
  const turn = beginTurn();
  try {
    const result = await runAssistantTurn({
      bridge,
      model,
      userText,
      history: panel().history,
      system: `${assistantSystemPrompt}\n\n${stateLine()}`,
      context: createToolContext(turn, running.signal),
      ask: askInPanel,
      onTool: showToolCall,
      stop: running.signal,
    });
    // Looks at the changes before the outcome, so what was changed is also reported when the
    // result says the turn was stopped or ended in an error. Without changes this is 0, and no
    // notice follows.
    const notice = result.changes.length && (await wrapUpTurn(turn, result.changes, result.layout));
    if (notice) showChange({ kind: 'info', text: notice }, turn);
    showOutcome(result);
    return result;
  } catch (error) {
    panel().add({ kind: 'error', text: error instanceof Error ? error.message : String(error) });
    return undefined;
  } finally {
    // Reached on success and on failure alike; if busy stayed set, no further message could be
    // sent.
    running = undefined;
    panel().setBusy(false);
    panel().setProgress('');
  }
}

/** Ends the running turn: an open question counts as refused, and no request and no tool follows. */
export function stopTurn(bridge: AssistantBridge): void {
  // Without an answer the promise from askInPanel would never settle, and a turn waiting for it
  // could not end. Resolving it also removes the card.
  panel().pending?.resolve('deny');
  running?.abort();
  void bridge.cancel();
}

function stateLine() {
  const state = useModelStore.getState();
  // The model is set after the spread so that it overrides the one in the state: behind the
  // welcome screen, the assistant is told of no open model.
  return assistantStateLine({ ...state, model: state.showWelcome ? undefined : state.model });
}

function askInPanel({ tool, ...question }: PermissionQuestion): Promise<AskAnswer> {
  return new Promise((answer) => {
    // Clears the question first, then lets the turn continue. Both the card's buttons and stopTurn
    // call this; a second call cannot change the answer, as a promise settles once.
    const resolve = (given: AskAnswer) => {
      panel().setPending(undefined);
      answer(given);
    };
    panel().setPending({ ...question, canUndo: tool !== newModelTool, resolve });
  });
}

function showToolCall({ summary, ok, error }: ToolReport) {
  panel().add({ kind: 'tool', ok, text: ok ? summary : `${summary}: ${error || 'failed'}` });
}

/**
 * followUndo looks the notice up in the entries by identity, so it gets the very object that was
 * added, and only after it was added.
 */
function showChange(notice: AssistantEntry, { start }: TurnHolder) {
  panel().add(notice);
  // Unless the user's own steps lie between, the whole change is one step.
  if (useModelStore.getState().past.at(-1)?.model === start.model) followUndo(notice);
}

/**
 * The three early returns skip setHistory, so a turn without a key, a stopped one or a failed one
 * leaves the history for the next request as it was. Text that came before an error is still
 * shown, above the error.
 */
function showOutcome({ text, history, model, switchedFrom, noKey, cancelled, error }: TurnResult) {
  const { add, setHistory } = panel();
  if (noKey)
    return add({
      kind: 'info',
      text: 'Connect an OpenRouter key in Application settings, Assistant, to use the assistant.',
    });
  if (cancelled) return add({ kind: 'info', text: 'Stopped.' });
  if (error) {
    if (text) add({ kind: 'assistant', text });
    return add({ kind: 'error', text: error });
  }
  setHistory(history);
  if (switchedFrom) add({ kind: 'info', text: `${switchedFrom} did not answer, so ${model} did.` });
  add({ kind: 'assistant', text: text || '(no answer)' });
}
