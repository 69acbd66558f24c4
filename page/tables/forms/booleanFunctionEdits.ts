import type { Network, Node } from '../../../common/document/documentTypes';
import type { BooleanFunctionName, BooleanFunctionSpec } from '../../../common/document/tableTypes';
import {
  FIRST_STRENGTH,
  functionOfParents,
  isUnaryBooleanFunction,
  parseBooleanFunction,
} from '../../model/tables/booleanFunctions';
import { classifyTableForm } from '../../model/tables/tableForm';

/** The function that the node's table is, or was chosen to be, of the parents that the node has. */
export function booleanFunctionOf(network: Network, node: Node): BooleanFunctionSpec {
  const stored = classifyTableForm(network, node).liveBooleanStash;
  if (stored) return functionOfParents(network, node, stored);
  const [expression = ''] = node.configuration.table?.expressions ?? [];
  return parseBooleanFunction(network, node, expression) ?? { fn: 'or', parentIds: [] };
}

export function isNoisy(fn: BooleanFunctionName): boolean {
  return fn === 'noisyor' || fn === 'noisyand';
}

export function withFunction(spec: BooleanFunctionSpec, fn: BooleanFunctionName): BooleanFunctionSpec {
  const parentIds = isUnaryBooleanFunction(fn) ? spec.parentIds.slice(0, 1) : spec.parentIds;
  const next = { ...spec, fn, parentIds };
  if (fn === 'mfromn') return { ...next, m: spec.m ?? withinParents(2, parentIds.length) };
  if (!isNoisy(fn)) return next;
  return { ...next, leak: spec.leak ?? '0', probs: withStrengths(spec.probs, parentIds) };
}

/** `order`: the ids of all parents that may be selected; the function reads them in this order. */
export function withParent(
  spec: BooleanFunctionSpec,
  id: string,
  selected: boolean,
  order: readonly string[],
): BooleanFunctionSpec {
  if (isUnaryBooleanFunction(spec.fn)) return { ...spec, parentIds: selected ? [id] : [] };
  const parentIds = order.filter((each) => (each === id ? selected : spec.parentIds.includes(each)));
  if (!selected || !isNoisy(spec.fn)) return { ...spec, parentIds };
  return { ...spec, parentIds, probs: withStrengths(spec.probs, [id]) };
}

/** The least number of true parents, from what was typed. `most`: how many are selected. */
export function withLeastTrue(spec: BooleanFunctionSpec, text: string, most: number): BooleanFunctionSpec {
  return { ...spec, m: withinParents(Math.round(Number(text)) || 1, most) };
}

function withinParents(count: number, most: number) {
  return Math.max(1, Math.min(count, most));
}

function withStrengths(probs: BooleanFunctionSpec['probs'], ids: readonly string[]) {
  return { ...Object.fromEntries(ids.map((id) => [id, FIRST_STRENGTH])), ...probs };
}
