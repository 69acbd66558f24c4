/*
 * Runs the service with the test routes and the `worker.mjs` beside it; an unset or zero
 * `ENGINE_IDLE_MS` leaves `idleMs` undefined.
 */
import { runService } from '../service/runService';
import { TEST_ROUTES } from './testRoutes';

void runService({
  program: new URL(import.meta.url),
  workerFile: new URL('worker.mjs', import.meta.url),
  routes: TEST_ROUTES,
  idleMs: Number(process.env.ENGINE_IDLE_MS) || undefined,
});
