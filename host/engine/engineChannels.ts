/*
 * Connects the pages' channels with the engine service, its status board and the stored settings.
 * A request is completed with its repeated lists, sent to the service and kept in a map until it
 * ends, so that a cancel message or the end of the page load can stop it. Its progress goes back
 * to the asking page under the request's id, and its failure comes back as an ordinary answer.
 * Settings go through changeEngineConfig, which stores them and publishes them for the service's
 * next start. A restart replaces the service and then watches the board until it is ready, down or
 * out of time.
 */
import { mkdtempSync } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { tmpdir, totalmem } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import {
  ENGINE_FILE_ROUTES,
  type EngineBridgeRequest,
  type EngineBridgeResult,
  type EngineMemoryInfo,
  type EngineProgress,
  type EngineRestartResult,
} from '../../common/bridge/bridgeTypes';
import { listKeeper } from '../../common/bridge/repeatedLists';
import { errorSentence } from '../../common/files/systemErrors';
import { defaultHeapGiB } from '../../common/protocol/engineMemory';
import { METHOD_NOT_FOUND, REQUEST_CANCELLED, SidecarError } from '../../common/protocol/errorCodes';
import type { EngineCall, EngineService } from '../engineSidecar';
import type { PageLoad, Platform } from '../platform/index';
import type { SidecarStart } from '../sidecarStart';
import { changeEngineConfig, chosen, type EngineConfig, readEngineConfig } from './engineConfig';
import type { EngineRun } from './engineTypes';
import type { HostEngine } from './hostEngine';

/**
 * The time for becoming ready counts from the end of service.replace(), not from the page's
 * request.
 */
const RESTART_MS = 60_000;
const LOOK_MS = 200;

/** Answers the pages' requests to the engine service, about its status and for its settings. */
export function registerEngineChannels(
  platform: Pick<Platform, 'onRequest' | 'onMessage' | 'push'>,
  run: EngineRun,
  { service, board }: HostEngine,
): void {
  /** By page load and request id: every load of a page counts its requests from 1. */
  const running = new Map<string, EngineCall>();
  // Request 1 of page loads 2 and 3 gives "2:1" and "3:1", so neither can cancel or overwrite the
  // other.
  const keyOf = (page: PageLoad, id: number) => `${page.id}:${id}`;
  // One keeper for each page load, held by its signal: a reload starts with a fresh one, and the
  // old one can be collected together with the signal.
  const keepers = new WeakMap<AbortSignal, ReturnType<typeof listKeeper>>();
  const wholeParams = ({ params, lists = [] }: EngineBridgeRequest, { gone }: PageLoad) => {
    let keeper = keepers.get(gone);
    if (!keeper) keepers.set(gone, (keeper = listKeeper()));
    return keeper(params, lists);
  };

  platform.onRequest<EngineBridgeRequest>('engine:request', async (asked, page) => {
    const params = wholeParams(asked, page);
    // The page then sends them again.
    if (!params) return null;
    const request = { ...asked, params };
    const key = keyOf(page, request.id);
    const push = (progress: EngineProgress) => platform.push('engine:progress', progress, page);
    // Looks the call up when it runs, so it does nothing once the request has been removed from
    // the map.
    const stop = () => running.get(key)?.cancel();
    try {
      return await answerRequest(service, request, push, (call) => {
        // Must come before the check below, because stop finds the call through this map. An
        // already aborted signal fires no further event, hence the direct call.
        running.set(key, call);
        // Nobody waits for the answer once the page was reloaded or closed.
        if (page.gone.aborted) stop();
        else page.gone.addEventListener('abort', stop);
      });
    } finally {
      // The signal lives as long as the page load, so every finished request would otherwise leave
      // a listener behind.
      page.gone.removeEventListener('abort', stop);
      running.delete(key);
    }
  });
  platform.onMessage<number>('engine:cancel', (id, page) => running.get(keyOf(page, id))?.cancel());

  platform.onRequest('engine:status', () => board.status);
  platform.onRequest('engine:failure', () => board.failure);
  platform.onRequest('engine:memoryInfo', () => memoryInfo(run));
  platform.onRequest('engine:restart', () => restartEngine(run, { service, board }));

  // Tells the page whether the setting was stored. A start file that could not be written is only
  // logged by publishStart, so the answer is then still true.
  const store = async (patch: EngineConfig, field: keyof SidecarStart, what: string) => {
    try {
      await changeEngineConfig(run, patch, field);
      return true;
    } catch (error) {
      run.log(`[engine] failed to persist ${what}: ${error}`);
      return false;
    }
  };
  // The value comes from a page unchecked: 4 is stored as 4, while 3.5, -1 or a text become 0,
  // which means automatic.
  platform.onRequest('engine:setThreads', (n) =>
    store({ threads: chosen(n) ?? 0 }, 'threads', 'thread count'),
  );
  platform.onRequest('engine:setMemory', (giB) =>
    store({ memoryGiB: chosen(giB) ?? 0 }, 'heapGb', 'heap size'),
  );
  platform.onRequest('engine:setEngineArgs', (text) =>
    store({ engineArgs: typeof text === 'string' ? text.trim() : '' }, 'engineOptions', 'engine options'),
  );
}

/** Finds or starts the engine service at the app's start; the pages learn the outcome from the status. */
export async function startEngine({ log }: EngineRun, { service }: HostEngine): Promise<void> {
  try {
    await service.connect();
  } catch (error) {
    log(`[engine] the engine service is unavailable: ${(error as Error).message}`);
  }
}

/** One route of the engine for a page. Every failure is an answer, cancellation included. */
async function answerRequest(
  service: EngineService,
  { id, route, params }: EngineBridgeRequest,
  push: (progress: EngineProgress) => void,
  onSent: (call: EngineCall) => void,
): Promise<EngineBridgeResult> {
  // Set only when the file is made here; reading it back and removing it both depend on that, so a
  // file named by the page is left alone.
  let ownFile: string | undefined;
  try {
    // A copy, so that the added out does not show up in the caller's params.
    const body = { ...params };
    if (ENGINE_FILE_ROUTES.includes(route) && !body.out) {
      // A folder of its own, which no other user of the machine can look into.
      ownFile = join(mkdtempSync(join(tmpdir(), 'zorvik-modeller-')), 'answer.out');
      body.out = ownFile;
    }
    const call = service.request(route, body, (value) => push({ id, value }));
    // Handed over before the wait, or the request could not be cancelled while it runs.
    onSent(call);
    const answer = (await call.promise) as { status?: unknown; path?: unknown } | null;
    // The bytes are read only when the engine reports success for exactly this file. The read is
    // awaited here because the finally block removes the folder.
    if (ownFile && answer?.status === 'success' && answer.path === ownFile) {
      return { answer, bytes: await readFile(ownFile) };
    }
    return { answer };
  } catch (error) {
    // Other errors can carry codes of their own, such as the text ENOENT; those become null and
    // only their message is passed on.
    const code = error instanceof SidecarError ? (error.code ?? null) : null;
    const message = errorSentence(error);
    return {
      error: { code, message, cancelled: code === REQUEST_CANCELLED, missing: code === METHOD_NOT_FOUND },
    };
  } finally {
    // Not awaited, so the answer does not wait for it, and a failed removal does not turn a good
    // answer into an error.
    if (ownFile) rm(dirname(ownFile), { recursive: true, force: true }).catch(() => {});
  }
}

async function memoryInfo(run: EngineRun): Promise<EngineMemoryInfo> {
  // Rounded down to whole GiB: 15.8 gives a total of 15 and a maximum of 14. The maximum does not
  // fall below 1, and currentGiB is null while the setting is automatic.
  const totalGiB = Math.floor(totalmem() / 2 ** 30);
  const { memoryGiB } = await readEngineConfig(run);
  return {
    totalGiB,
    autoGiB: defaultHeapGiB(totalmem()),
    maxGiB: Math.max(1, totalGiB - 1),
    currentGiB: chosen(memoryGiB),
  };
}

async function restartEngine(
  { log }: EngineRun,
  { service, board }: HostEngine,
): Promise<EngineRestartResult> {
  // Clears the earlier failure first, so that it is not taken for the outcome of this attempt.
  board.setFailure(null);
  try {
    await service.replace();
  } catch (error) {
    log(`[engine] the engine service could not restart: ${(error as Error).message}`);
    // The old service serves on: that is no restart.
    if (board.status === 'ready') return { ok: false, status: 'ready' };
  }
  const deadline = Date.now() + RESTART_MS;
  // The status is looked at before the first pause, so ready or down is answered at once. A failed
  // replacement that left the board in another state also waits here, as the service may still
  // come up.
  while (board.status !== 'ready') {
    if (board.status === 'down' || Date.now() > deadline) return { ok: false, status: board.status };
    await pause(LOOK_MS);
  }
  return { ok: true };
}
