import type { AgentBridge, AgentCall, AppToolAnswer } from '../../../common/bridge/agentTypes';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { useAssistantPanelStore } from '../../model/views/assistantPanelStore';
import { beginTurn, viewDrawn } from '../turn/toolContext';
import { newTurnState } from '../turn/toolTypes';
import { wrapUpTurn } from '../turn/wrapUp';
import { callerDisplayName } from './agentCaller';
import { agentContext } from './agentWindow';
import { type AgentAnswer, type AgentQuestion, runAgentCall } from './runAgentCall';

/** A question that waits for the user. */
export interface OpenAgentQuestion extends AgentQuestion {
  answer(answer: AgentAnswer): void;
}

const WAITING = 'Waiting for the user to answer in the Zorvik modeller window.';
const NOTICE_MS = 12_000;

const store = useModelStore.getState;

/** The path of the open model's file; none before it is saved, and in a browser. */
export function openModelFile({ saveTarget } = store()): string | undefined {
  return saveTarget?.kind === 'desktop' ? saveTarget.path : undefined;
}

/**
 * Answers the calls of AI apps one after another. `show` gets each question for the user, and nothing once it is
 * answered. The answer of this function ends the service.
 */
export function serveAgentCalls(
  bridge: AgentBridge,
  show: (question: OpenAgentQuestion | undefined) => void,
): () => void {
  const running = new Map<number, AbortController>();
  const kept = new Set<string>();
  let asked: OpenAgentQuestion | undefined;
  let last: Promise<unknown> = Promise.resolve();

  /** A call that is given up while the user is asked counts as refused. */
  const ask = (question: AgentQuestion, id: number, signal: AbortSignal) =>
    new Promise<AgentAnswer>((resolve) => {
      if (signal.aborted) return resolve('deny');
      const refuse = () => asked?.answer('deny');
      const answer = (given: AgentAnswer) => {
        signal.removeEventListener('abort', refuse);
        asked = undefined;
        show(undefined);
        resolve(given);
      };
      signal.addEventListener('abort', refuse);
      asked = { ...question, answer };
      show(asked);
      void bridge.reply({ id, progress: { message: WAITING, asking: true } });
    });

  const run = async (call: AgentCall, signal: AbortSignal): Promise<AppToolAnswer> => {
    const turn = beginTurn();
    const state = newTurnState();
    try {
      const options = {
        context: agentContext(bridge, turn, signal),
        async ask(question: AgentQuestion) {
          const given = await ask(question, call.id, signal);
          // By then the field in which the user was typing has the keyboard again.
          await viewDrawn();
          return given;
        },
        kept,
        modelId: () => store().model.id ?? '',
        openFile: openModelFile,
        openName: () => store().fileName ?? undefined,
        assistantBusy: () => useAssistantPanelStore.getState().busy,
        windows: window.desktop?.platform === 'win32',
      };
      return await runAgentCall(options, call, state);
    } finally {
      // A call that failed half-way has changed the model too.
      const changes = await wrapUpTurn(turn, state.changes, [...state.layoutNetworks]);
      const title = `${callerDisplayName(call.caller)} changed the model`;
      // In a list the text is shown whole: every change, and how to take it back.
      const notice = { intent: 'info', title, body: [changes], source: 'AI apps' } as const;
      if (changes) notify({ ...notice, timeout: NOTICE_MS });
    }
  };

  const answer = async (call: AgentCall, { signal }: AbortController) => {
    const { id } = call;
    if (signal.aborted) return;
    const reply = await run(call, signal).then(
      (result) => ({ id, result }),
      (error) => ({ id, error: error instanceof Error ? error.message : String(error) }),
    );
    // Whoever gave the call up has been answered already.
    if (!signal.aborted) await bridge.reply(reply);
  };

  const ends = [
    bridge.onCall((call) => {
      const cancel = new AbortController();
      running.set(call.id, cancel);
      last = last
        .then(() => answer(call, cancel))
        .catch((error) => console.error('[agents] a call could not be answered', error))
        .finally(() => running.delete(call.id));
    }),
    bridge.onCancel(({ id }) => running.get(id)?.abort()),
    useModelStore.subscribe(({ opening }, before) => {
      if (opening !== before.opening) kept.clear();
    }),
    () => asked?.answer('deny'),
  ];
  return () => {
    for (const end of ends) end();
  };
}
