/*
 * Serves the test routes and tasks, which include the engine's own, in a worker.
 */
import { serveWorker } from '../service/serveWorker';
import { TEST_ROUTES, TEST_TASKS } from './testRoutes';

serveWorker(TEST_ROUTES, TEST_TASKS);
