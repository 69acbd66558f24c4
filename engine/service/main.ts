/*
 * Starts the service with its program address, worker file and route table.
 */
import '../../common/document/everyKey';
import { ROUTES } from '../routes/routeTable';
import { runService } from './runService';

void runService({
  program: new URL(import.meta.url),
  workerFile: new URL('worker.mjs', import.meta.url),
  routes: ROUTES,
});
