import type { NetworkLink, NetworkLinkType, Node } from '../../../common/document/documentTypes';
import type { TableForm } from '../../../common/document/tableTypes';

/** Something in the model that would stop or silently spoil a calculation. */
export interface ModelProblem {
  /** An area and a name: "npt.no-expression". */
  code: string;
  /** Only errors block a calculation. */
  severity: 'error' | 'warning';
  /** For the user. */
  message: string;
  networkId: string;
  networkName: string;
  nodeId?: string;
  nodeName?: string;
  /** Where the node's editor shows it; `index` is the position of an expression, `form` the form to open. */
  target?: { kind: 'link' | 'config' | 'npt' | 'expression' | 'partition'; index?: number; form?: TableForm };
  fix?: ProblemFix;
}

/** What tells one link between networks from the others. */
type LinkEnds = Pick<NetworkLink, 'sourceNetwork' | 'sourceNode' | 'targetNetwork' | 'targetNode'>;

/**
 * A change that settles the problem, offered as a button with the label. `lags`: the steps back that the child reads,
 * where that is not the step itself.
 */
export type ProblemFix = { label: string } & (
  | { kind: 'add-link'; networkId: string; parent: string; child: string; lags?: number[] }
  | { kind: 'remove-link'; networkId: string; parent: string; child: string }
  | { kind: 'remove-cross-link'; link: LinkEnds }
  | { kind: 'unify-cross-links'; type: NetworkLinkType; links: LinkEnds[] }
  | { kind: 'rebuild-partitions'; networkId: string; nodeId: string; partitions: string[] }
  | { kind: 'to-expression'; networkId: string; nodeId: string }
  | { kind: 'normalise'; networkId: string; nodeId: string; columns: number[] }
  | { kind: 'use-dynamic-name'; networkId: string; nodeId: string }
  | { kind: 'use-particles'; networkId: string }
  | { kind: 'clear-observation'; dataSetId: string; node: string; network?: string }
  | { kind: 'clear-intervention'; dataSetId: string; node: string; network: string }
);

/** A problem as a check of one network finds it. */
export type NetworkProblem = Omit<ModelProblem, 'networkId' | 'networkName'>;

/** The fields of a problem of a node. */
export function onNode({ id, name }: Pick<Node, 'id' | 'name'>): Pick<ModelProblem, 'nodeId' | 'nodeName'> {
  return { nodeId: id, nodeName: name || id };
}
