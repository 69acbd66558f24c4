import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, vi } from 'vitest';
import {
  ENGINE_FILE_ROUTES,
  type EngineBridge,
  type EngineBridgeResult,
} from '../../../../common/bridge/bridgeTypes';
import {
  METHOD_NOT_FOUND,
  REQUEST_CANCELLED,
  type SidecarError,
} from '../../../../common/protocol/errorCodes';
import { startEngine } from '../../../../engine/testing/bundledEngine';

interface RealEngine {
  /** What the page has asked, the newest last. */
  requests: { route: string; params: Record<string, unknown> }[];
  /** Ends the service at once, as a crash does. */
  kill(): void;
  stop(): Promise<void>;
}

/**
 * Starts an engine service of its own and puts it behind `window.desktop.engine`, as the desktop host does.
 * `stop` it when the tests are done.
 */
export async function realEngine(): Promise<RealEngine> {
  const engine = await startEngine();
  const files = mkdtempSync(join(tmpdir(), 'engine-files-'));
  const requests: RealEngine['requests'] = [];
  const bridge: EngineBridge = {
    request(route, params = {}, onProgress) {
      // The host gets a copy, so nothing of the page's may hang on it.
      const body = structuredClone(params);
      requests.push({ route, params: body });
      const out = ENGINE_FILE_ROUTES.includes(route) ? join(files, `${requests.length}.out`) : undefined;
      const call = engine.ask(route, { ...body, ...(out && { out }) }, onProgress);
      const promise = call.then(
        (answer): EngineBridgeResult =>
          out && answer.path === out ? { answer, bytes: readFileSync(out) } : { answer },
        ({ code, message }: SidecarError): EngineBridgeResult => ({
          error: {
            code: code ?? null,
            message,
            cancelled: code === REQUEST_CANCELLED,
            missing: code === METHOD_NOT_FOUND,
          },
        }),
      );
      return { id: call.id, promise };
    },
    cancel: (id) => engine.cancel(id),
  };
  vi.stubGlobal('window', { desktop: { engine: bridge } });
  return {
    requests,
    kill: () => void engine.process.kill('SIGKILL'),
    async stop() {
      vi.unstubAllGlobals();
      rmSync(files, { recursive: true, force: true });
      await engine.stop();
    },
  };
}

/** One for all tests of a file: starts before the first of them and ends after the last. */
export function engineForTests(): Pick<RealEngine, 'requests' | 'kill'> {
  let engine: RealEngine;
  beforeAll(async () => {
    engine = await realEngine();
  }, 60_000);
  afterAll(() => engine.stop());
  return {
    get requests() {
      return engine.requests;
    },
    kill: () => engine.kill(),
  };
}

/** Puts answers in the engine's place: what a route answers, by its name. Any other route is missing. */
export function answeringEngine(answers: Record<string, (params: never) => unknown>): RealEngine['requests'] {
  const requests: RealEngine['requests'] = [];
  const request: EngineBridge['request'] = (route, params = {}) => {
    requests.push({ route, params });
    const answer = answers[route];
    const missing = { code: METHOD_NOT_FOUND, message: 'Not served', cancelled: false, missing: true };
    const result: EngineBridgeResult = answer ? { answer: answer(params as never) } : { error: missing };
    return { id: requests.length, promise: Promise.resolve(result) };
  };
  vi.stubGlobal('window', { desktop: { engine: { request, cancel: () => {} } } });
  return requests;
}
