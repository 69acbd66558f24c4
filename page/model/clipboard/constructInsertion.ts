import type { Model, Network } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type {
  ConstructSubgraph,
  LearningConstruct,
  LearningKind,
  LearningSpec,
} from '../../../common/document/learningTypes';
import { caseById, networkById, withNetwork } from '../document/modelLookUps';
import { layOutLearningNetwork } from '../learning/learningLayout';
import { workingLikelihoodNodes, workingNodeIds } from '../learning/workingNodes';
import { memberNodeId } from '../networks/constructLookups';
import { pasteNodeClipboard } from './nodeCopies';

const OFFSET = { x: 40, y: 40 };
/** Nodes of these roles are of no use to other networks. */
const INNER_ROLES = ['switch', 'hyperparameter', 'input', 'regression'];

/**
 * Puts the nodes of a learning construct into a network. With `own` the network belongs to the construct: its
 * working nodes are hidden, the others can be linked from, and it is laid out. Answers "" as the id when the
 * network is missing.
 */
export function insertConstructNodes(
  model: Model,
  networkId: string,
  caseId: string,
  subgraph: ConstructSubgraph,
  kind: LearningKind,
  spec: LearningSpec,
  { own = false, id = freeConstructId(model) }: { own?: boolean; id?: string } = {},
): { model: Model; id: string } {
  if (!networkById(model, networkId)) return { model, id: '' };
  const { nodes, links, nodeGroups, observations = [], nodeRoles, notes } = subgraph;
  const { model: pasted, newIds } = pasteNodeClipboard(
    model,
    networkId,
    { network: '', nodes, links, nodeGroups, data: { [caseId]: observations } },
    OFFSET,
  );
  const isNew = new Set(newIds);
  const group = pasted.nodeGroups?.find(
    ({ network, members }) => network === networkId && members.some((key) => isNew.has(memberNodeId(key))),
  );
  const names = new Map(networkById(pasted, networkId)!.nodes.map((node) => [node.id, node.name]));
  const roles = Object.fromEntries(
    nodes.flatMap(({ id: builtId }, i) => {
      const role = entryOf(nodeRoles, builtId);
      // Nobody gives another name to a node that is hidden.
      return role ? [[newIds[i], role.working ? role : { ...role, name: names.get(newIds[i]) }]] : [];
    }),
  );
  const construct: LearningConstruct = {
    id,
    kind,
    ...(own && { network: networkId }),
    group: group?.id ?? '',
    spec: withOutcomeStates(spec, subgraph.outcomeStates),
    ...(Object.keys(roles).length && { roles }),
    ...(notes?.length && { buildNotes: notes }),
  };
  if (own) construct.data = dataOf(pasted, networkId, caseId, construct);
  const inserted = { ...pasted, constructs: [...(pasted.constructs ?? []), construct] };
  return {
    id,
    model: own
      ? withNetwork(inserted, networkId, (network) =>
          layOutLearningNetwork(withOutputs(network, construct), construct, newIds),
        )
      : inserted,
  };
}

/** The engine says which state of its yes/no nodes stands for which label of the outcome. */
function withOutcomeStates(spec: LearningSpec, states: ConstructSubgraph['outcomeStates']): LearningSpec {
  if (states && Object.keys(states).length) return { ...spec, outcomeStates: states };
  if (!spec?.outcomeStates) return spec;
  const { outcomeStates: _old, ...rest } = spec;
  return rest;
}

function freeConstructId({ constructs = [] }: Model) {
  let n = 1;
  while (constructs.some(({ id }) => id === `construct${n}`)) n++;
  return `construct${n}`;
}

function dataOf(model: Model, networkId: string, caseId: string, construct: LearningConstruct) {
  const dataNodes = workingLikelihoodNodes(construct);
  return (caseById(model, caseId)?.observations ?? [])
    .filter(
      ({ network = networkId, node, constantName }) =>
        network === networkId && !constantName && dataNodes.has(node),
    )
    .map((observation) => ({ ...observation, network: networkId }));
}

function withOutputs(network: Network, construct: LearningConstruct): Network {
  const working = new Set(workingNodeIds(construct));
  return {
    ...network,
    nodes: network.nodes.map((node) => {
      if (working.has(node.id)) return { ...node, graphics: { ...node.graphics, visible: false } };
      const { role } = entryOf(construct.roles, node.id) ?? {};
      if (!role || INNER_ROLES.includes(role) || node.configuration.output) return node;
      return { ...node, configuration: { ...node.configuration, output: true } };
    }),
  };
}
