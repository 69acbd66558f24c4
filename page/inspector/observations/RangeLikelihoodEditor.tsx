/*
 * Edits how likely each range of an interval node is, one text per row. Typing changes local texts
 * only; leaving a row writes its weight to the model store as an edit of the whole observation.
 * The texts are then taken again from the stored observation, as they are after a change of place
 * or history.
 */
import { useEffect, useState } from 'react';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useModelStore } from '../../model/store/modelStore';
import type { EntryPlace } from './commitObservation';
import { rangeLikelihoodRows, setEntryWeight } from './rangeLikelihood';
import { areWeights, WeightRows, weightIn } from './WeightRows';

const EARLIER_RANGE = (
  <AppTooltip
    content="The observation was entered over a range the node's states no longer have; it is kept as it was entered."
    relationship="description"
  >
    <span>a range from an earlier state set</span>
  </AppTooltip>
);

/** Weighs the ranges of an interval node, also those that its states no longer have. */
export function RangeLikelihoodEditor({ node, caseId, networkId }: EntryPlace) {
  const observation = useModelStore((state) => state.observationFor(node.id, caseId, networkId));
  const historyTick = useModelStore((state) => state.historyTick);
  const rows = rangeLikelihoodRows(node, observation?.entries);
  // A row without a weight shows an empty text, whereas a weight of 0 shows "0".
  const stored = rows.map(({ weight }) => String(weight ?? ''));
  const [texts, setTexts] = useState(stored);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the texts follow the stored observation
  useEffect(() => setTexts(stored), [node.id, caseId, networkId, observation, historyTick]);
  const commit = (position: number) => {
    const row = rows[position];
    if (!areWeights([texts[position] ?? ''])) return;
    const weight = Math.max(0, weightIn(texts[position] ?? ''));
    // A missing weight equals 0 here, so entering 0 in an empty row writes no edit.
    if (!row || weight === (row.weight ?? 0)) return;
    const { activeCaseId, activeNetworkId, applyObservationEdits } = useModelStore.getState();
    const place = {
      dataSetId: caseId ?? activeCaseId,
      networkId: networkId ?? activeNetworkId,
      nodeId: node.id,
    };
    if (!place.dataSetId || !place.networkId) return;
    const entries = setEntryWeight(observation?.entries, row, weight);
    // When no entry is left, the observation is cleared instead of being stored as an empty list.
    applyObservationEdits([
      entries.length ? { ...place, op: 'set-evidence', entries } : { ...place, op: 'clear-evidence' },
    ]);
  };
  return (
    <WeightRows
      rows={rows.map(({ label, state }) => ({
        label,
        name: `Likelihood of ${label}`,
        note: state === null && EARLIER_RANGE,
      }))}
      texts={texts}
      onType={(row, text) => setTexts(texts.with(row, text))}
      onLeave={commit}
      footer="relative likelihoods of the ranges; only ranges with a likelihood > 0 are observed."
    />
  );
}
