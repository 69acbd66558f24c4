import { BOOLEAN_STATE_NAMES } from '../../../common/document/booleanStates';
import type { Model, Network, Node, Observation } from '../../../common/document/documentTypes';
import { isContinuousNode, isSimulationNode } from '../../../common/document/nodePredicates';
import { intervalBoundaries } from '../../../common/document/stateIntervals';
import { networkIndex } from './networkIndex';
import { type ModelProblem, onNode } from './problemTypes';

const IGNORED = 'the engine ignores that observation and calculates without it.';

/** Findings on something that is no longer there. */
export function checkObservations(model: Model): ModelProblem[] {
  const networkById = new Map(model.networks.map((network) => [network.id, network]));
  return model.dataSets.flatMap(({ id: caseId, observations }) =>
    observations
      .filter(({ constantName }) => !constantName)
      .flatMap((observation) => {
        const network = observation.network
          ? networkById.get(observation.network)
          : model.networks.find((each) => networkIndex(each).nodeById.has(observation.node));
        return checkObservation(caseId, observation, network);
      }),
  );
}

function checkObservation(
  caseId: string,
  { network: networkId, node: nodeId, entries }: Observation,
  network: Network | undefined,
): ModelProblem[] {
  const problem = (code: string, what: string, node?: Node): ModelProblem => ({
    code,
    severity: 'warning',
    message: `Case "${caseId}" observes ${what} — ${IGNORED}`,
    networkId: network?.id ?? networkId ?? '',
    networkName: network?.name || (network?.id ?? networkId ?? ''),
    ...(node && onNode(node)),
    fix: {
      kind: 'clear-observation',
      label: 'Remove this observation',
      dataSetId: caseId,
      node: nodeId,
      ...(networkId && { network: networkId }),
    },
  });
  if (!network) {
    const where = networkId ? ` in network "${networkId}"` : '';
    return [problem('case.unknown-network', `"${nodeId}"${where}, which no longer exists`)];
  }
  const node = networkIndex(network).nodeById.get(nodeId);
  if (!node) return [problem('case.unknown-node', `"${nodeId}", which no longer exists`)];
  const { states = [] } = node.configuration;
  if (isSimulationNode(node) || !states.length) return [];
  const isKnown = isContinuousNode(node) ? isInRange(node) : isState(node);
  const named = isContinuousNode(node) ? 'in none of its ranges' : 'not one of its states';
  return entries
    .filter(({ value }) => !isKnown(value))
    .map(({ value }) =>
      problem(
        'case.unknown-state',
        `"${node.name || nodeId}" at "${value}", which is ${named} (${states.join(', ')})`,
        node,
      ),
    );
}

function isState({ configuration: { states = [], type } }: Node) {
  const accepted = (type === 'Boolean' ? [...states, ...BOOLEAN_STATE_NAMES] : states).map((each) =>
    each.trim(),
  );
  // "5" and "5.0" are the same value.
  const isValue = (value: unknown) => type === 'DiscreteReal' && states.map(Number).includes(Number(value));
  return (value: unknown) => accepted.includes(String(value).trim()) || isValue(value);
}

/** A text that is no number is refused by the engine, and the user told then. */
function isInRange({ configuration: { states = [] } }: Node) {
  const bounds = intervalBoundaries(states, false);
  const [lower, upper] = [Math.min(...bounds), Math.max(...bounds)];
  return (value: unknown) =>
    String(value ?? '').trim() === '' || !(Number(value) < lower || Number(value) > upper);
}
