import type { Node } from '../../../common/document/documentTypes';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import { formatIntervalState, intervalBoundaries } from '../../../common/document/stateIntervals';
import type { ElicitationRecord } from '../../../common/document/tableTypes';

/**
 * The state of a number with fixed states that holds all that the expert said: typed tables below, which tell only the
 * states apart, would then know nothing of it. A node that was just made numeric has such states.
 */
export function answersInOneState(node: Node, { answers }: ElicitationRecord): string | undefined {
  const { type, states = [] } = node.configuration;
  const integer = type === 'IntegerInterval';
  if (isSimulationNode(node) || !(integer || type === 'ContinuousInterval')) return undefined;
  const said = answers.flatMap(({ low10, typical, high10 }) => [low10, typical, high10]);
  const values = said.filter((value) => value !== undefined);
  const bounds = intervalBoundaries(states, integer);
  const state = states.findIndex((_, i) =>
    values.every((value) => value >= bounds[i] && value < bounds[i + 1]),
  );
  const differ = new Set(values).size > 1;
  return differ && state >= 0 ? formatIntervalState(states[state], integer) : undefined;
}
