import { normalize } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { missingWindowText, noWindowText } from '../../common/bridge/missingWindow';
import { SidecarError } from '../../common/protocol/errorCodes';
import type { Peer } from './peer';

/** A tool that shows no sign of life for so long has failed; long ones and those that told progress may go on. */
const ANSWER_MS = 60_000;
/** A window that has just opened, or just come over from an older service, offers its tools within this time. */
const OFFER_MS = 5000;
const LOOK_MS = 50;
const INVALID_PARAMS = -32602;

interface OfferedTool {
  name: string;
  long?: boolean;
}

/** What one window offers to AI apps outside. */
interface Offer {
  app: string;
  tools: OfferedTool[];
  openFiles: string[];
  title: string;
  hidden: boolean;
  focused: boolean;
  /** Grows each time a window gets the focus. */
  lastFocus: number;
}

/** The program that calls, as it was identified on the way here. Passed on unchanged. */
export interface AppCaller {
  name: string;
  publisher?: string;
  path: string;
  script?: string;
  runtime?: string;
}

interface ToolCall {
  peer: Peer;
  timer?: NodeJS.Timeout;
  progress?: (value: unknown) => void;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

export interface AppTools {
  /** Replaces everything that this window offered. */
  offer(peer: Peer, params: Record<string, unknown>): void;
  /** Passes a call to the window that it is for. */
  call(
    tool: string,
    args: Record<string, unknown>,
    caller: AppCaller | undefined,
    progress?: (value: unknown) => void,
  ): { result: Promise<unknown>; cancel(): void };
  toolProgress(peer: Peer, params: Record<string, unknown>): void;
  toolResult(peer: Peer, params: Record<string, unknown>): void;
  closed(peer: Peer): void;
}

export function createAppTools(answerMs = ANSWER_MS): AppTools {
  const offers = new Map<Peer, Offer>();
  const calls = new Map<number, ToolCall>();
  let lastCall = 0;
  let focusChanges = 0;

  /** Ends a call: only the window that has it in hand may do so. */
  const take = (callId: unknown, peer?: Peer) => {
    const call = calls.get(callId as number);
    if (!call || (peer && call.peer !== peer)) return undefined;
    clearTimeout(call.timer);
    calls.delete(callId as number);
    return call;
  };

  const isOffered = (tool: string) =>
    [...offers.values()].some(({ tools }) => tools.some(({ name }) => name === tool));

  async function untilOffered(tool: string) {
    for (const deadline = Date.now() + OFFER_MS; !isOffered(tool) && Date.now() < deadline; )
      await pause(LOOK_MS);
  }

  return {
    offer(peer, { app, tools, openFiles, focused, title, hidden }) {
      if (!Array.isArray(tools) || !tools.every((tool) => typeof tool?.name === 'string')) {
        throw new SidecarError('An offer needs a list of tools with names.', INVALID_PARAMS);
      }
      if (tools.length === 0) return void offers.delete(peer);
      offers.set(peer, {
        app: String(app ?? ''),
        tools,
        openFiles: Array.isArray(openFiles) ? openFiles.filter((file) => typeof file === 'string') : [],
        title: String(title ?? ''),
        hidden: hidden === true,
        focused: focused === true,
        lastFocus: focused === true ? ++focusChanges : (offers.get(peer)?.lastFocus ?? 0),
      });
    },

    call(tool, args, caller, progress) {
      if (tool === 'list_windows') return { result: Promise.resolve(windowList(offers)), cancel() {} };
      const callId = ++lastCall;
      let isCancelled = false;
      const passOn = () =>
        new Promise((resolve, reject) => {
          if (isCancelled) throw new SidecarError('Cancelled');
          const peer = windowFor(offers, tool, args);
          const long = offers.get(peer)?.tools.some(({ name, long }) => name === tool && long === true);
          const late = () => {
            take(callId);
            peer.notify('$/app.cancelTool', { callId });
            reject(new SidecarError(`The window did not answer ${tool} within ${answerMs / 1000} s.`));
          };
          const timer = long ? undefined : setTimeout(late, answerMs).unref();
          calls.set(callId, { peer, timer, progress, resolve, reject });
          peer.notify('$/app.callTool', { callId, tool, arguments: args, caller });
        });
      return {
        result: isOffered(tool) ? passOn() : untilOffered(tool).then(passOn),
        cancel() {
          isCancelled = true;
          const call = take(callId);
          call?.peer.notify('$/app.cancelTool', { callId });
          call?.reject(new SidecarError('Cancelled'));
        },
      };
    },

    toolProgress(peer, { callId, value }) {
      const call = calls.get(callId as number);
      if (call?.peer !== peer) return;
      clearTimeout(call.timer);
      call.progress?.(value);
    },

    toolResult(peer, { callId, result, error }) {
      const call = take(callId, peer);
      if (result !== undefined) call?.resolve(result);
      else
        call?.reject(
          new SidecarError((error as Error | undefined)?.message ?? 'The window could not run this.'),
        );
    },

    closed(peer) {
      offers.delete(peer);
      for (const [callId, call] of calls) {
        if (call.peer === peer) {
          take(callId)?.reject(new SidecarError('The window that ran this was closed.'));
        }
      }
    },
  };
}

/**
 * The window that a call is for: the one it names, the one that has its file open, else the one the user has or last
 * had in front. A hidden copy serves only what no visible window offers.
 */
function windowFor(offers: Map<Peer, Offer>, tool: string, args: Record<string, unknown>): Peer {
  const able = [...offers].filter(([, { tools }]) => tools.some(({ name }) => name === tool));
  if (able.length === 0) throw new SidecarError(noWindowText(tool));

  const { window, model_file: file } = args;
  if (window !== undefined) {
    const named = able.find(([peer]) => String(peer.id) === String(window));
    if (!named) throw new SidecarError(missingWindowText(window));
    return named[0];
  }
  const inOrder = able.sort(
    ([, a], [, b]) =>
      Number(hasOpen(b, file)) - Number(hasOpen(a, file)) ||
      Number(a.hidden) - Number(b.hidden) ||
      Number(b.focused) - Number(a.focused) ||
      b.lastFocus - a.lastFocus,
  );
  return inOrder[0][0];
}

function hasOpen({ openFiles }: Offer, file: unknown): boolean {
  return typeof file === 'string' && openFiles.some((open) => plainPath(open) === plainPath(file));
}

function plainPath(path: string): string {
  return process.platform === 'win32' ? normalize(path).toLowerCase() : normalize(path);
}

function windowList(offers: Map<Peer, Offer>) {
  const windows = [...offers].map(([{ id, pid }, { app, title, openFiles, focused, hidden }]) => ({
    window: String(id),
    app,
    title,
    openFiles,
    focused,
    hidden,
    pid,
  }));
  return { text: JSON.stringify(windows), files: [] };
}
