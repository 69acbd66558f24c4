import type { NodeType } from '../../../common/document/documentTypes';
import { LEARNING_FUNCTIONS } from '../../../common/learning/learningFunctionNames';
import type { EngineFunctionInfo, FunctionsMeta } from '../../../common/routes/functionTypes';

/** The engine's function catalogue by the names that expressions use. */
export interface EngineFunctionIndex {
  allTokens: ReadonlySet<string>;
  /** Key in the catalogue → the name in expressions. */
  tokenOf: ReadonlyMap<string, string>;
  distParamCount: ReadonlyMap<string, number>;
  distParamNames: ReadonlyMap<string, readonly string[]>;
  allowedByType: ReadonlyMap<string, ReadonlySet<string>>;
  /** Node type → the keys of functions of which some parameters are fixed for that type. */
  lockedByType: ReadonlyMap<string, ReadonlySet<string>>;
  truncatableTokens: ReadonlySet<string>;
}

const known = new WeakMap<FunctionsMeta, EngineFunctionIndex>();

/** Made once for each catalogue. */
export function indexEngineFunctions(
  meta: FunctionsMeta | null | undefined,
): EngineFunctionIndex | undefined {
  if (!meta) return undefined;
  let index = known.get(meta);
  if (!index) known.set(meta, (index = indexOf(meta)));
  return index;
}

function indexOf({ functions, nodeTypes }: FunctionsMeta): EngineFunctionIndex {
  const all = Object.values(functions);
  const laws = all.filter(isLaw);
  const types = Object.entries(nodeTypes);
  return {
    allTokens: new Set(all.map(({ token }) => token)),
    tokenOf: new Map(Object.entries(functions).map(([key, { token }]) => [key, token])),
    distParamCount: new Map(laws.map(({ token, parameters }) => [token, parameters.length])),
    distParamNames: new Map(laws.map(({ token, parameters }) => [token, parameters])),
    allowedByType: new Map(
      types.map(([type, { functions: keys }]) => [
        type,
        new Set(keys.flatMap((key) => functions[key]?.token ?? [])),
      ]),
    ),
    lockedByType: new Map(
      types.map(([type, { constraints = {} }]) => [
        type,
        new Set(Object.keys(constraints).filter((key) => constraints[key].lockedParameters)),
      ]),
    ),
    truncatableTokens: new Set(all.filter(({ truncatable }) => truncatable).map(({ token }) => token)),
  };
}

function isLaw({ category, token }: EngineFunctionInfo) {
  return (category === 'continuous' || category === 'discrete') && !LEARNING_FUNCTIONS.has(token);
}

/** Whether parameters of the function are fixed for nodes of the type, so that fewer are written. */
export function isLockedFor({ tokenOf, lockedByType }: EngineFunctionIndex, token: string, type: NodeType) {
  const key = [...tokenOf].find(([, each]) => each === token)?.[0];
  return key !== undefined && !!lockedByType.get(type)?.has(key);
}
