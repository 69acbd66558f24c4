import type { TaskInput, TaskName, TaskOutput } from '../service/tasks';
import type { RouteContext } from './routeContext';

/**
 * Runs a task once for each input, side by side as far as workers are free, and gives the outputs in the order of
 * the inputs. The first failure fails the whole; the rest is stopped when the request has been answered.
 */
export function spread<Name extends TaskName>(
  context: RouteContext,
  task: Name,
  inputs: readonly TaskInput<Name>[],
): Promise<TaskOutput<Name>[]> {
  return Promise.all(inputs.map((input) => context.start(task, input) as Promise<TaskOutput<Name>>));
}
