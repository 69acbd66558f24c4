import type { NodeType } from '../../../common/document/documentTypes';
import type { Span } from './expressionScan';

/** What is wrong with a piece of an expression. */
export interface ExpressionDiagnostic extends Span {
  /** "expr.unknown-fn" */
  code: `expr.${string}`;
  severity: 'error' | 'warning';
  message: string;
  /** The name concerned, where a fix needs it. */
  token?: string;
}

/** A node that the expression may read. */
export interface ReadableNode {
  type: NodeType;
  states: readonly string[];
}

/** What is known of the node whose expression is checked. */
export interface ExpressionCheckContext {
  /** The functions that its type may use; empty turns this check off. */
  allowedTokens: ReadonlySet<string>;
  /** Every function that the engine lists. */
  allTokens: ReadonlySet<string>;
  parentIds: ReadonlySet<string>;
  partitionParentIds: ReadonlySet<string>;
  numericPartitionParentIds: ReadonlySet<string>;
  /** Every node of the network. */
  nodeIds: Pick<ReadonlySet<string>, 'has'>;
  /** Names of nodes with their ids, for who writes the one in place of the other. */
  idsByName?: ReadonlyMap<string, string>;
  /** The node's constants and the values that links pass to it. */
  constantNames: ReadonlySet<string>;
  /** The node's type takes mathematical functions. */
  mathAllowed: boolean;
  /** Dynamic discretisation calculates the network. */
  dd: boolean;
  /** The node's own states, when its expression yields one. */
  stateLabels?: readonly string[];
  /** The type of the node, by which other texts can mean one of them. */
  stateType?: NodeType;
  /** Quoted texts must be among `stateLabels`. */
  checkQuotedStates: boolean;
  nodeStates: ReadonlyMap<string, ReadableNode>;
  /** For a node of a dynamic network. */
  dynamic?: {
    /** Parent → the farthest step back at which it is linked. */
    lagged: ReadonlyMap<string, number>;
    /** Parent → every lag of its links, rising; 0 within the step. */
    lags: ReadonlyMap<string, readonly number[]>;
    /** The expression is for the first step, which has none before it. */
    isFirstStep?: boolean;
  };
}

export function expressionError(
  code: ExpressionDiagnostic['code'],
  message: string,
  { from, to }: Span,
  token?: string,
): ExpressionDiagnostic {
  return { code, severity: 'error', message, from, to, ...(token !== undefined && { token }) };
}

export function expressionWarning(...args: Parameters<typeof expressionError>): ExpressionDiagnostic {
  return { ...expressionError(...args), severity: 'warning' };
}
