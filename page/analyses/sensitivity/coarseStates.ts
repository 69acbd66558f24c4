/*
 * Writes a sentence for each node whose open-ended state hides what its inputs say of it. The
 * inputs come from the mutual information of the report, so a report without that list gives no
 * notes. The check for open states runs on a copy of the model that holds just the one network.
 */
import type { Model } from '../../../common/document/documentTypes';
import type { SensitivityReport } from '../../../common/routes/sensitivityReportTypes';
import { networkById } from '../../model/document/modelLookUps';
import { reachesWithinStep } from '../../model/dynamic/lagRules';
import { checkOpenStates } from '../../rules/problems/calculationWarnings';

/** Inputs of which a calculation can't tell what they say of the values above them, in sentences. */
export function coarseStatesNotes(model: Model, networkId: string, report: SensitivityReport): string[] {
  const network = networkById(model, networkId);
  if (!network) return [];
  const inputs = (report.mutualInformation ?? []).flatMap(({ sensitivityNode: id }) =>
    network.nodes.filter((node) => node.id === id),
  );
  return checkOpenStates({ ...model, networks: [network] }).flatMap(({ nodeId, nodeName }) => {
    // Keeps the inputs that lie below the node: with rain → level → alarm and an open state in
    // level, alarm counts and rain doesn't.
    const below = inputs.filter(({ id }) => id !== nodeId && reachesWithinStep(network.links, id, nodeId!));
    if (!below.length) return [];
    const names = below.map(({ id, name }) => `“${name || id}”`).join(', ');
    return `The states of “${nodeName}” are too coarse to show what ${names} ${below.length > 1 ? 'tell' : 'tells'} of it: much of its probability lies in a state without an end. Give it states that cover its values.`;
  });
}
