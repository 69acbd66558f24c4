/*
 * Turns a choice offered by the fit into a changed copy of the record; the record passed in is not
 * written to here, and comes back as it is when the choice lacks a field that it needs.
 */
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import type { FitAlternative, FitSuggestion } from '../../../common/routes/elicitationRouteTypes';
import { withPartitionBy } from '../../model/elicitation/partitionFactors';
import { withFactor } from '../setup/setupChanges';

/** The record as the fit suggests it. */
export function applyFitSuggestion(
  record: ElicitationRecord,
  { kind, parents, parent, to }: FitSuggestion,
): ElicitationRecord {
  if (kind === 'interaction' && parents?.length === 2) {
    const [first, second] = parents;
    // Matches in either order: a stored pair of wet and worn also covers a suggestion of worn and
    // wet, so the pair is not added twice.
    const isKnown = record.interactions.some((pair) => pair.includes(first) && pair.includes(second));
    return isKnown ? record : { ...record, interactions: [...record.interactions, [first, second]] };
  }
  if (kind === 'coding' && parent && to) return withFactor(record, parent, { coding: to });
  if (kind === 'partition' && parent) return withPartitionBy(record, [parent]);
  if (kind === 'link' && to) return { ...record, model: { ...record.model, link: to } };
  return record;
}

/** The record with another of the models that the answers support. */
export function applyFitAlternative(
  record: ElicitationRecord,
  { axis, value, parent }: Pick<FitAlternative, 'axis' | 'value' | 'parent'>,
): ElicitationRecord {
  // These two axes belong to the model as a whole; any other axis is a setting of one parent.
  if (axis === 'link' || axis === 'family') return { ...record, model: { ...record.model, [axis]: value } };
  return parent ? withFactor(record, parent, { [axis]: value }) : record;
}
