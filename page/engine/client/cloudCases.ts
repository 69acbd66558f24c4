import type { Case, Observation, ObservationEntry } from '../../../common/document/documentTypes';

/** An observation as callers may give it: with all its entries, or with one value. */
export interface GivenObservation {
  network?: string;
  node?: string;
  entries?: ObservationEntry[];
  entry?: string | number;
}

/** A case for the calculation service; what is no whole observation is dropped. */
export function createDataset({
  id = 'Scenario 1',
  observations = [],
}: {
  id?: string;
  observations?: GivenObservation[];
}): Case {
  const whole = observations.flatMap(({ network, node, entry, entries }): Observation[] => {
    const given = entries ?? (entry === undefined ? undefined : [{ value: entry, weight: 1 }]);
    return network && node && given ? [{ network, node, entries: given }] : [];
  });
  return { id, displayable: true, active: true, observations: whole, results: [] };
}
