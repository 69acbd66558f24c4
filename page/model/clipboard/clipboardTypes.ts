import type {
  Case,
  DataTable,
  Intervention,
  Model,
  Network,
  NetworkGroup,
  NetworkLink,
  Node,
  NodeGroup,
  Observation,
  ParentLink,
} from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import type { NodeTable } from '../../../common/document/tableTypes';

/** Copied or cut nodes of one network. */
export interface NodeClipboard {
  /** When they were copied. First in the text, where `latestCopy` looks for it. */
  at?: number;
  /** Tells the open model that they come from. Nowhere else do its ids say anything: a copy of a file has the same. */
  opening?: string;
  network: string;
  nodes: Node[];
  links: ParentLink[];
  /** The nodes were cut: their outgoing links and their children's tables come back with them. */
  restoreOutgoing?: boolean;
  /**
   * `parents`: the child's parents when it was cut off, in the order of its links; without them its table is refitted.
   * `left`: what the cut made of the table. One that was changed since then stays.
   */
  childTables?: { id: string; table: NodeTable; parents?: string[]; left?: NodeTable }[];
  /** What the grids of the nodes, and of those children, stood for: the nodes around them, with the links into both. */
  around?: Pick<Network, 'nodes' | 'links'>;
  /** What else went with nodes that were cut: it comes back with them. */
  taken?: {
    /** Those between networks. */
    links?: NetworkLink[];
    confounders?: Network['confounders'];
    /** Case id → the nodes' do() settings. */
    interventions: Record<string, Intervention[]>;
  };
  /** Case id → the nodes' observations. */
  data?: Record<string, Omit<Observation, 'network'>[]>;
  nodeGroups?: (Pick<NodeGroup, 'label' | 'color'> & { memberKeys: string[] })[];
  /** The tables that their expressions name, and the pictures that their notes show, for another model. */
  dataTables?: DataTable[];
  images?: Model['images'];
}

/** Copied or cut networks, with what belongs to them. */
export interface NetworkClipboard {
  /** As for nodes. */
  at?: number;
  opening?: string;
  networks: Network[];
  links: NetworkLink[];
  /** By case id, as are the next five. */
  data?: Record<string, Observation[]>;
  interventions?: Record<string, Intervention[]>;
  results?: Record<string, NodeResult[]>;
  /** What the results were calculated from, without which they are not pasted. */
  bases?: Record<string, NonNullable<Case['bases']>>;
  diagnostics?: Record<string, NonNullable<Case['diagnostics']>>;
  nodeGroups?: NodeGroup[];
  constructs?: LearningConstruct[];
  groups?: CopiedGroup[];
  /** Where networks that were cut stood in the open model. */
  taken?: {
    /** Network id → its position among all. */
    places: Record<string, number>;
    /** The groups that stayed there, with those of their members that were cut. */
    groups: NetworkGroup[];
  };
  /** Older form of `groups`: one group of all copied networks. */
  group?: Omit<CopiedGroup, 'members'>;
  /** The tables that the networks run over, name or learn from, for another model. */
  dataTables?: DataTable[];
  /** The pictures that their notes show. */
  images?: Model['images'];
}

interface CopiedGroup {
  label: string;
  color?: string;
  collapsed?: boolean;
  members: string[];
}
