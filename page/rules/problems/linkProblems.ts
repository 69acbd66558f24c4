import type { Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import { unlinkedInputsAndOutputs } from '../../model/links/networkLinkRules';
import { networkIndex } from './networkIndex';
import { type ModelProblem, type NetworkProblem, onNode } from './problemTypes';

/** Links of the network that have lost one end. */
export function checkOwnLinks({ networks }: Model, network: Network): NetworkProblem[] {
  const { nodeById } = networkIndex(network);
  return network.links.flatMap(({ parent, child }) => {
    const [from, to] = [nodeById.get(parent), nodeById.get(child)];
    const end = from ?? to;
    if (!end || (from && to)) return [];
    const missing = from ? child : parent;
    const other = networks.find((each) => each !== network && networkIndex(each).nodeById.has(missing));
    const where = other ? ` (a node with that id exists in "${other.name || other.id}")` : '';
    return {
      code: 'link.dangling',
      severity: 'error',
      message: `Link ${parent} → ${child} refers to "${missing}", which is not a node in this network${where}.`,
      ...onNode(end),
      target: { kind: 'link' },
      fix: {
        kind: 'remove-link',
        label: `Remove link ${parent} → ${child}`,
        networkId: network.id,
        parent,
        child,
      },
    };
  });
}

/** Links between networks that have lost one end, and inputs that no link feeds. */
export function checkNetworkLinks(model: Model): ModelProblem[] {
  const networkById = new Map(model.networks.map((network) => [network.id, network]));
  const unfed = unlinkedInputsAndOutputs(model).filter(({ role }) => role === 'in');
  return [
    ...(model.links ?? []).flatMap((link) => danglingLink(link, networkById)),
    ...unfed.map(
      ({ netId, netName, nodeId, nodeName }): ModelProblem => ({
        code: 'link.io-unconnected',
        severity: 'warning',
        message: 'Input node has no incoming cross-network link.',
        networkId: netId,
        networkName: netName || netId,
        ...onNode({ id: nodeId, name: nodeName }),
        target: { kind: 'link' },
      }),
    ),
  ];
}

function danglingLink(link: NetworkLink, networkById: ReadonlyMap<string, Network>): ModelProblem[] {
  const { sourceNetwork, sourceNode, targetNetwork, targetNode } = link;
  const source = networkById.get(sourceNetwork);
  const target = networkById.get(targetNetwork);
  const sourceEnd = source && networkIndex(source).nodeById.get(sourceNode);
  const targetEnd = target && networkIndex(target).nodeById.get(targetNode);
  if (sourceEnd && targetEnd) return [];
  const missing = [
    !source && `network "${sourceNetwork}"`,
    !sourceEnd && `node "${sourceNode}"`,
    !target && `network "${targetNetwork}"`,
    `node "${targetNode}"`,
  ].find(Boolean);
  const network = target ?? source;
  const node = targetEnd ?? sourceEnd;
  return [
    {
      code: 'link.dangling',
      severity: 'error',
      message: `Cross-network link refers to ${missing}, which no longer exists.`,
      networkId: network?.id ?? targetNetwork,
      networkName: network?.name || (network?.id ?? targetNetwork),
      ...(node && onNode(node)),
      target: { kind: 'link' },
      fix: {
        kind: 'remove-cross-link',
        label: 'Delete this link',
        link: { sourceNetwork, sourceNode, targetNetwork, targetNode },
      },
    },
  ];
}
