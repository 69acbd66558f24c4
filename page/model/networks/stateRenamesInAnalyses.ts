import type { Analysis } from '../../../common/document/analysisTypes';
import { changePlaces, isRecord, mapEntries } from '../document/changePlaces';
import { ANALYSIS_KEY_SEPARATOR } from './idRenames';

/** Where a record says to what its node is set, or of which of its states it speaks. */
const STATE_PLACES = ['state', 'value', 'treated', 'control', 'event'];

/** The analysis with a node's renamed states in its questions, and in the answers that repeat them. */
export function renameStatesInAnalysis(
  analysis: Analysis,
  networkId: string,
  nodeId: string,
  renames: ReadonlyMap<string, string>,
): Analysis {
  const scope = analysis.scope.networkId;
  const isNode = (id: unknown, network: unknown = scope) =>
    id === networkId + ANALYSIS_KEY_SEPARATOR + nodeId || (id === nodeId && network === networkId);
  const renamed = (label: unknown) => renames.get(label as string) ?? label;
  const inValue = (value: unknown): unknown => {
    const inner = mapEntries(value, (entry) => inValue(entry));
    if (!isRecord(inner)) return inner;
    if (isNode(inner.node, inner.network)) return changePlaces(inner, STATE_PLACES, renamed);
    if (isNode(inner.outcomeNode)) return changePlaces(inner, ['event'], renamed);
    // How likely each state is, under each policy in each case.
    return isNode(inner.outcome) ? changePlaces(inner, ['byCase.*.*.*.label'], renamed) : inner;
  };
  return changePlaces(analysis, ['settings', 'data'], inValue);
}
