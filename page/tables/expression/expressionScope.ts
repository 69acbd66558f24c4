import type { NodeType } from '../../../common/document/documentTypes';
import type { EngineFunctionInfo } from '../../../common/routes/functionTypes';
import type { ExpressionParent } from '../functions/parentInsertion';
import type { ReadLags } from '../functions/timeFunctions';

/** What an expression may name, and where it stands. */
export interface ExpressionScope {
  /** The engine functions allowed here, by key. */
  functions: Readonly<Record<string, EngineFunctionInfo>>;
  /** The name of every engine function. */
  allTokens: ReadonlySet<string>;
  parents: readonly ExpressionParent[];
  /** Parents that have one expression for each of their states. */
  partitionParentIds?: readonly string[];
  /** Those of them whose value a formula may still use. */
  numericPartitionParentIds?: readonly string[];
  /** Every node of the network. */
  nodeIds?: readonly string[];
  /** Names of nodes that may be written in place of their ids. */
  idsByName?: ReadonlyMap<string, string>;
  /** Names of the node's constants. */
  variables: readonly string[];
  /** The catalogue's mathematical functions may be called. */
  mathFunctions?: boolean;
  /** The node's own states. */
  states?: readonly string[];
  stateType?: NodeType;
  /** The expression yields a state. */
  comparative?: boolean;
  /** The call around a text that is no call of its own: "Arithmetic" or "Comparative". */
  wrapToken?: string;
  /** Parent id → the farthest step back at which it is read; only in a dynamic network. */
  lagged?: ReadonlyMap<string, number>;
  lags?: ReadLags;
  /** For the first step of a dynamic node: all that it may read, whatever the links are. */
  firstStepReads?: readonly string[];
}

export function allowedTokensOf({ functions }: ExpressionScope): Set<string> {
  return new Set(Object.values(functions).map(({ token }) => token));
}

/** Every lag at which each parent is read, as far as it is known. */
export function readLagsOf({ lags, lagged }: Pick<ExpressionScope, 'lags' | 'lagged'>): ReadLags {
  return lags ?? new Map([...(lagged ?? [])].map(([id, lag]) => [id, [lag]]));
}
