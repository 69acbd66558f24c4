import type { AppCaller } from '../service/appTools';
import { runService } from '../service/runService';
import type { Method } from '../service/server';
import { TEST_ROUTES } from './testRoutes';

/** Stands in for the program that brings calls of AI apps. Normal builds have no such method: it asks nobody. */
const callTool: Method = ({ tool, arguments: args, caller }, call, { appTools }) => {
  const { result, cancel } = appTools.call(
    String(tool),
    (args ?? {}) as Record<string, unknown>,
    caller as AppCaller | undefined,
    (value) => call.peer.notify('$/progress', { token: call.id, value }),
  );
  call.onCancel = cancel;
  return result;
};

void runService({
  program: new URL(import.meta.url),
  workerFile: new URL('worker.mjs', import.meta.url),
  routes: TEST_ROUTES,
  methods: { 'app.call': callTool },
  idleMs: Number(process.env.ENGINE_IDLE_MS) || undefined,
});
