import type { EngineVersionInfo } from '../../../common/routes/analysisRouteTypes';
import { askRoute, type RouteOptions } from './routeClient';

/** What the engine says of itself; null when it doesn't answer. */
export function getEngineVersion(options: RouteOptions = {}): Promise<EngineVersionInfo | null> {
  return answerOrNull('version', undefined, options);
}

/** Sets how many threads the engine calculates on; 0 leaves it to the engine. */
export function setEngineCalcThreads(
  threads: number,
  options: RouteOptions = {},
): Promise<{ threads: number; processors: number } | null> {
  return answerOrNull('threads', { threads }, options);
}

/** What the engine's `java` is: an engine that runs on something else names that there, such as "Node.js 20.1". */
export const runtimeLabel = (java = '?') => (/^[\d?]/.test(java) ? 'Java' : 'Runtime');

/** "Java 21" or "Node.js 20.1" */
export const runtimeText = (java = '?') => (runtimeLabel(java) === 'Java' ? `Java ${java}` : java);

async function answerOrNull<T>(route: string, body: object | undefined, options: RouteOptions) {
  const reply = await askRoute(route, body, options).catch(() => null);
  return reply?.ok ? (reply.answer as T | null) : null;
}
