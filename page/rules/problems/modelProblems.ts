/*
 * Collects the problems of a whole model into one flat list. The function catalogue and the names
 * that links pass are indexed once, then the checks of each network run with them, and the checks
 * that concern the model as a whole come last. Problems found inside a network are stamped with
 * its id and name, so they can be placed once the lists are joined.
 */
import type { Model, Network } from '../../../common/document/documentTypes';
import { resolvedNetworkEngine } from '../../../common/document/engineChoice';
import { nodeKey } from '../../../common/document/ids';
import { dynamicLinkNames } from '../../../common/document/linkedValueNames';
import type { FunctionsMeta } from '../../../common/routes/functionTypes';
import { checkInterventions, checkObservations } from './caseProblems';
import { checkCountedTables } from './countedTables';
import { indexEngineFunctions } from './engineFunctionIndex';
import { checkNetworkLinks, checkOwnLinks } from './linkProblems';
import { networkIndex } from './networkIndex';
import type { PassedValue } from './nodeCheckContext';
import { problemsOfNodes } from './nodeProblems';
import type { ModelProblem, NetworkProblem } from './problemTypes';
import { checkEvidenceBackFlow, checkObservedReaders } from './readerChecks';

export type { ModelProblem, ProblemFix } from './problemTypes';

/** What would stop or silently spoil a calculation of the model. `meta` is the engine's function catalogue. */
export function findModelProblems(model: Model, meta?: FunctionsMeta | null): ModelProblem[] {
  const functions = indexEngineFunctions(meta);
  const linkedNames = dynamicNamesByTarget(model);
  // A link whose step is 0 does not count as feeding its target, so that node still needs an
  // expression of its own. For a fed node only the missing-expression report is dropped; its other
  // table problems stay.
  const fed = new Set(
    model.links?.map(({ targetNetwork, targetNode, step }) =>
      step === 0 ? undefined : nodeKey(targetNetwork, targetNode),
    ),
  );
  const ofNetwork = (network: Network): NetworkProblem[] => {
    // The network's own engine setting wins over the model's, which applies only where the network
    // has none.
    const isChosen = (network.settings?.engine ?? model.settings?.engine) === 'dd';
    // Some networks are calculated by the other engine whatever is chosen.
    const dd = isChosen && resolvedNetworkEngine(model, network, false) === 'dd';
    const context = { model, network, functions, dd, linkedNames: linkedNames.get(network.id) };
    // The node checks run once, but their two result lists go to different places in the order
    // below.
    const ofNodes = problemsOfNodes(context);
    return [
      ...checkEvidenceBackFlow(model, network),
      ...checkObservedReaders(model, network),
      ...ofNodes.flatMap(({ numericReads }) => numericReads),
      ...checkOwnLinks(model, network),
      ...checkCountedTables(model, network),
      // A node that a link feeds takes its value from there.
      ...ofNodes
        .flatMap(({ table }) => table)
        .filter(({ code, nodeId }) => code !== 'npt.no-expression' || !fed.has(nodeKey(network.id, nodeId!))),
    ];
  };
  return [
    ...model.networks.flatMap((network) => {
      const place = { networkId: network.id, networkName: network.name || network.id };
      return ofNetwork(network).map((problem) => ({ ...problem, ...place }));
    }),
    ...checkNetworkLinks(model),
    ...checkObservations(model),
    ...checkInterventions(model),
  ];
}

/** Network id → node id → the names under which the node's expressions may read what links pass to it. */
function dynamicNamesByTarget(model: Model): Map<string, Map<string, Map<string, PassedValue>>> {
  const names = new Map<string, Map<string, Map<string, PassedValue>>>();
  const networks = new Map(model.networks.map((network) => [network.id, network]));
  for (const link of model.links ?? []) {
    const ofNetwork = names.get(link.targetNetwork) ?? new Map<string, Map<string, PassedValue>>();
    names.set(link.targetNetwork, ofNetwork);
    const ofNode = ofNetwork.get(link.targetNode) ?? new Map<string, PassedValue>();
    ofNetwork.set(link.targetNode, ofNode);
    const source = networks.get(link.sourceNetwork);
    // Any other link passes a number.
    const passed =
      link.type === 'MarginalForward' && source && networkIndex(source).readable.get(link.sourceNode);
    // A name is entered even when the link passes a number or its source network is gone. The
    // value is then undefined, but the key still tells the expression checks that the name exists.
    // If two links give the same name to one node, the later link wins.
    for (const name of dynamicLinkNames(model, link)) ofNode.set(name, passed || undefined);
  }
  return names;
}
