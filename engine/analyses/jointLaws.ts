/*
 * Finds which of the asked nodes depend on one another in a calculated case and gives each
 * dependent group its exact joint law where there is one. The nodes are first looked up in the
 * calculated networks, then checked to come from one and the same calculation. Only then are they
 * split into groups and the laws asked for.
 */
import type { NodeRef } from '../../common/document/documentTypes';
import type { JointLaw, JointLawsConfig } from '../../common/routes/jointLawTypes';
import { type AnalysisRequest, calculatedCase, settingsOf } from '../calculation/caseForAnalyses';
import { heldAddress } from '../calculation/populations';
import { records } from '../document/foreignRecords';
import type { ModelNode } from '../document/networkModel';
import { isNumber } from '../document/states';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { type ExactJoints, exactJoints } from './exactJoints';

interface AskedNode {
  ref: NodeRef;
  model: ModelNode;
}

/** How the nodes of a calculated case go together, where that is known without draws. */
export async function jointLaws(
  request: AnalysisRequest<JointLawsConfig>,
  context: RouteContext,
): Promise<JointLaw[]> {
  const calculated = await calculatedCase(request, context);
  const { model, modelId, id, networks } = calculated;
  const nodes = records(settingsOf(request).nodes).map((ref): AskedNode => {
    const network = model.networks.find((each) => each.id === ref.network);
    // An unknown node becomes index -1, which reads as undefined and leads to the refusal below.
    const node = network?.nodes[network.positions.get(ref.node) ?? -1];
    if (!node || !networks.has(network!.id))
      throw new Refusal(
        `The last calculation did not include “${ref.node}” in this case: calculate it first.`,
      );
    return { ref, model: node };
  });
  const addresses = await Promise.all(
    nodes.map(({ ref }) => heldAddress(context.held, modelId, id, ref.network)),
  );
  const [first] = addresses;
  const isOneCalculation = addresses.every(
    (address) => address && address.token === first!.token && address.place === first!.place,
  );
  // `apart` is claimed only when every address is known and they differ; with an address missing,
  // the nodes come back together without a law or that mark.
  if (!isOneCalculation)
    return [{ nodes: nodes.map(({ ref }) => ref), ...(addresses.every(Boolean) && { apart: true }) }];
  const exact = await exactJoints(calculated, first, context);
  return dependentNodes(nodes, exact).map((own) => {
    // A node on its own has no joint law to report, so only its reference is returned.
    const law = own.length > 1 ? lawOfNodes(own, exact) : undefined;
    return { nodes: own.map(({ ref }) => ref), ...(law && { law }) };
  });
}

/** The nodes in groups that have nothing to do with one another. */
function dependentNodes(nodes: readonly AskedNode[], { independent }: ExactJoints): AskedNode[][] {
  let groups: AskedNode[][] = [];
  // A node tied to several groups merges them. If A and B are independent but C depends on both,
  // the groups [A] and [B] become [A, B, C], so ties reach through other nodes.
  for (const node of nodes) {
    const isTied = (group: AskedNode[]) => group.some((other) => !independent(other, node));
    const tied = groups.filter(isTied);
    groups = [...groups.filter((group) => !tied.includes(group)), [...tied.flat(), node]];
  }
  return groups;
}

function lawOfNodes(nodes: readonly AskedNode[], exact: ExactJoints): JointLaw['law'] {
  // A table of shares needs named states on every node; a single numeric node sends the whole
  // group to the linear form, which counts only if it is normal.
  if (nodes.every(({ model }) => model.states && !isNumber(model))) {
    const shares = exact.joint(nodes);
    return shares && { states: nodes.map(({ model }) => model.states!.labels), shares: Array.from(shares) };
  }
  const linear = exact.linear(nodes);
  return linear?.normal ? { means: linear.means, covariance: linear.covariance } : undefined;
}
