import type { Model, Network, Node, ParentLink } from '../../../common/document/documentTypes';
import type { ReadableNode } from '../expressions/expressionDiagnostic';
import type { EngineFunctionIndex } from './engineFunctionIndex';

/** What the checks of one network's nodes read beside the node. */
export interface NodeCheckContext {
  model: Model;
  network: Network;
  /** Absent as long as the engine's catalogue is not loaded. */
  functions: EngineFunctionIndex | undefined;
  /** Dynamic discretisation calculates the network. */
  dd: boolean;
  /** Node id → the names under which its expressions may read what links pass to it. */
  linkedNames: ReadonlyMap<string, ReadonlyMap<string, PassedValue>> | undefined;
}

/** The node whose value a link passes; nothing where it passes a number. */
export type PassedValue = ReadableNode | undefined;

/** A node with what its table is built over. */
export interface CheckedNode {
  node: Node;
  /** In the order of the links, each once. */
  parents: readonly Node[];
  links: readonly ParentLink[];
}
