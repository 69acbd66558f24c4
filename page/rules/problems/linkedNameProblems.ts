/*
 * Turns the list of repaired names in expressions into warnings for the user, one for each repair
 * and in the same order.
 */
import type { Model } from '../../../common/document/documentTypes';
import { networkById } from '../../model/document/modelLookUps';
import type { LinkedNameRepair } from '../../model/links/linkedNameRepairs';
import type { ModelProblem } from './modelProblems';

/** Tells what was put right in expressions when the model was opened. */
export function dynamicNameRepairIssues(model: Model, repairs: readonly LinkedNameRepair[]): ModelProblem[] {
  return repairs.map(({ networkId, nodeId, from, to }) => {
    const network = networkById(model, networkId);
    // The network or the node may not be found; their ids then stand in for the names, so that no
    // repair goes untold.
    const node = network?.nodes.find(({ id }) => id === nodeId);
    return {
      code: 'link.dynamic-name-repaired',
      severity: 'warning',
      networkId,
      networkName: network?.name || networkId,
      nodeId,
      nodeName: node?.name || nodeId,
      target: { kind: 'expression', index: 0 },
      message: `Repaired on opening: this node read ${from}, which no link gives it; it now reads ${to}, the value its incoming link passes. Save to keep the repair.`,
    };
  });
}
