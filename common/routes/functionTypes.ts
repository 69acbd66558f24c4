import type { NodeType } from '../document/documentTypes';

/** One function that the engine knows. */
export interface EngineFunctionInfo {
  /** The name by which expressions call it. */
  token: string;
  /** "continuous" and "discrete" mark laws. */
  category: string;
  parameters: string[];
  /** A lower and an upper bound may follow the parameters. */
  truncatable?: boolean;
}

/** The functions that a node of one type may use. */
export interface NodeTypeFunctions {
  /** Keys of `FunctionsMeta.functions`, in the order to show. */
  functions: string[];
  /** By function key. */
  constraints?: Record<string, { lockedParameters?: Record<string, number | string> }>;
  tableTypes?: string[];
}

/** The engine's function catalogue. */
export interface FunctionsMeta {
  functions: Record<string, EngineFunctionInfo>;
  nodeTypes: Partial<Record<NodeType, NodeTypeFunctions>>;
}
