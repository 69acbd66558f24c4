/*
 * Serves the engine's own routes and tasks in a worker, after loading `everyKey` for its effects.
 */
import '../../common/document/everyKey';
import { ROUTES } from '../routes/routeTable';
import { serveWorker } from './serveWorker';
import { TASKS } from './tasks';

serveWorker(ROUTES, TASKS);
