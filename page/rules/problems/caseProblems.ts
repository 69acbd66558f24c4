/*
 * Finds the observations and do() settings of each case that no longer fit the model, and words
 * each as a warning with a fix that clears the entry. Both checks walk the cases, settle on a
 * network, look the node up through its index and leave the comparison with the node's present
 * states to lostEntries. An observation is also reported when its network or node is gone, while a
 * do() setting whose node can't be found yields nothing.
 */
import type { Model, Network, Node, Observation } from '../../../common/document/documentTypes';
import { interventionEntry, lostEntries, lostEntryText } from '../entries/lostEntries';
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
        // An observation that names no network belongs to the first one, in model order, that has
        // a node of that id: with "rain" in both the second and third networks, the second is
        // taken.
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
  // The node is passed only where it was found, as there is nothing else to point at. The fix
  // repeats the network as the observation has it, not the one that was looked up, so an unnamed
  // network stays unnamed there.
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
    // Stays empty if the observation names no network, in which case no network has the node.
    const where = networkId ? ` in network "${networkId}"` : '';
    return [problem('case.unknown-network', `"${nodeId}"${where}, which no longer exists`)];
  }
  const node = networkIndex(network).nodeById.get(nodeId);
  if (!node) return [problem('case.unknown-node', `"${nodeId}", which no longer exists`)];
  // Two lost states of one observation give two warnings, with the same fix for the whole
  // observation.
  return lostEntries(node, entries).map((entry) =>
    problem('case.unknown-state', `"${node.name || nodeId}" ${lostEntryText(node, entry)}`, node),
  );
}

/** do() settings at a state that the node no longer has. */
export function checkInterventions(model: Model): ModelProblem[] {
  return model.dataSets.flatMap(({ id: caseId, interventions = [] }) =>
    interventions.flatMap((intervention) => {
      // Both conditions must hold in one network, so a named network without the node counts as
      // not found.
      const network = model.networks.find(
        (each) =>
          (!intervention.network || each.id === intervention.network) &&
          networkIndex(each).nodeById.has(intervention.node),
      );
      const node = network && networkIndex(network).nodeById.get(intervention.node);
      if (!node) return [];
      return lostEntries(node, [interventionEntry(intervention)]).map(
        (entry): ModelProblem => ({
          code: 'case.unknown-do-state',
          severity: 'warning',
          message: `Case "${caseId}" sets "${node.name || node.id}" ${lostEntryText(node, entry)} — the engine ignores that do() setting and calculates without it.`,
          networkId: network.id,
          networkName: network.name || network.id,
          ...onNode(node),
          fix: {
            kind: 'clear-intervention',
            label: 'Remove this do() setting',
            dataSetId: caseId,
            node: node.id,
            network: network.id,
          },
        }),
      );
    }),
  );
}
