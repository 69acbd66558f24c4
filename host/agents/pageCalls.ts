import type { AgentCall, AgentReply, AppToolAnswer } from '../../common/bridge/agentTypes';
import type { PageLoad, Platform } from '../platform/index';
import type { ToolCall } from './appToolHost';

interface PageCallOptions {
  platform: Pick<Platform, 'push' | 'window'>;
  log(line: string): void;
  /** Why the caller may not use the tools; undefined when it may. */
  refusal(caller: ToolCall['caller']): Promise<string | undefined>;
  /** A call began or ended. */
  onChange(): void;
}

interface OpenCall {
  page: PageLoad;
  caller: ToolCall['caller'];
  progress: ToolCall['progress'];
  /** Ends the call: only the first time counts. */
  answer(result: AppToolAnswer): void;
  fail(message: string, outcome?: string): void;
}

interface PageCalls {
  readonly count: number;
  /** Hands a call to the page that offered the tools; settles with its answer. */
  run(call: ToolCall, page: PageLoad): Promise<AppToolAnswer>;
  reply(reply: AgentReply): void;
  /** Ends the calls of programs that the user no longer allows. */
  endRefused(): Promise<void>;
  /** Fails the calls in flight, or only those that fit. */
  failAll(message: string, fits?: (page: PageLoad) => boolean): void;
}

/** The calls that the page has in hand. */
export function createPageCalls({ platform, log, refusal, onChange }: PageCallOptions): PageCalls {
  const open = new Map<number, OpenCall>();
  let lastId = 0;

  function record({ tool, caller, progress }: ToolCall, page: PageLoad) {
    const id = ++lastId;
    const started = Date.now();
    const answer = new Promise<AppToolAnswer>((resolve, reject) => {
      const settle = (outcome: string) => {
        if (!open.delete(id)) return false;
        log(`[agents] call ${id} (${tool}): ${outcome} in ${Date.now() - started} ms`);
        onChange();
        return true;
      };
      open.set(id, {
        page,
        caller,
        progress,
        answer: (result) => void (settle('answered') && resolve(result)),
        fail: (message, outcome = `failed: ${message}`) =>
          void (settle(outcome) && reject(new Error(message))),
      });
    });
    log(`[agents] call ${id}${caller?.name ? ` from ${caller.name}` : ''}: ${tool}`);
    onChange();
    return { id, answer };
  }

  /** The list is read again for each call: a change of mind counts at once, and nobody passes by the question. */
  async function handOver(id: number, { tool, arguments: args, caller, signal }: ToolCall, page: PageLoad) {
    const refused = await refusal(caller).catch((error: Error) => error.message);
    const call = open.get(id);
    if (!call) return;
    if (refused) return call.fail(refused);
    signal.addEventListener('abort', () => platform.push('agent:cancel', { id }));
    const message: AgentCall = { id, tool, arguments: args, caller: caller ?? null };
    // A page whose connection broke for a moment counts as another load.
    platform.push('agent:call', message, page.gone.aborted ? undefined : page);
  }

  return {
    get count() {
      return open.size;
    },
    async run(call, page) {
      if (!platform.window) throw new Error('The modeller has no window open.');
      const { id, answer } = record(call, page);
      call.signal.addEventListener('abort', () => open.get(id)?.fail('Cancelled', 'cancelled'));
      void handOver(id, call, page);
      return answer;
    },
    reply(reply) {
      const call = open.get(reply.id);
      if (!call) return;
      if ('progress' in reply) {
        const { message, asking } = reply.progress;
        call.progress({ message });
        if (asking && !platform.window?.focused) platform.window?.flash();
      } else if ('result' in reply) {
        call.answer(answerOf(reply.result));
      } else {
        call.fail(reply.error || 'The modeller could not run this.');
      }
    },
    async endRefused() {
      for (const [id, { caller, fail }] of [...open]) {
        const refused = await refusal(caller).catch(() => undefined);
        if (!refused || !open.has(id)) continue;
        platform.push('agent:cancel', { id });
        fail(refused);
      }
    },
    failAll(message, fits = () => true) {
      for (const call of [...open.values()]) if (fits(call.page)) call.fail(message);
    },
  };
}

function answerOf({ text, files, figures }: AppToolAnswer): AppToolAnswer {
  return { text: String(text ?? ''), files: files ?? [], ...(figures != null && { figures }) };
}
