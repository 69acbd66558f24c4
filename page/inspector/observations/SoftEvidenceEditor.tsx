import { useEffect, useRef, useState } from 'react';
import { useModelStore } from '../../model/store/modelStore';
import type { EntryPlace } from './commitObservation';
import { RangeLikelihoodEditor } from './RangeLikelihoodEditor';
import { isIntervalNodeWithStates } from './rangeLikelihood';
import { areWeights, WeightRows, weightIn } from './WeightRows';

/** Weighs the states of a node, or its ranges. */
export function SoftObservationEditor(props: EntryPlace) {
  return isIntervalNodeWithStates(props.node) ? (
    <RangeLikelihoodEditor {...props} />
  ) : (
    <SoftEvidenceEditor {...props} />
  );
}

function SoftEvidenceEditor({ node, caseId, networkId }: EntryPlace) {
  const historyTick = useModelStore((state) => state.historyTick);
  const { observationFor, setSoftObservation } = useModelStore.getState();
  const states = node.configuration.states ?? [];
  const stored = () => {
    const entries = observationFor(node.id, caseId, networkId)?.entries ?? [];
    return states.map((state) => String(entries.find(({ value }) => String(value) === state)?.weight ?? ''));
  };
  const [texts, setTexts] = useState(stored);
  const sent = useRef(texts);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is typed stays while the observation changes
  useEffect(() => {
    sent.current = stored();
    setTexts(sent.current);
  }, [node.id, caseId, networkId, historyTick]);
  const commit = () => {
    if (texts.every((text, i) => text === sent.current[i]) || !areWeights(texts)) return;
    sent.current = texts;
    setSoftObservation(node.id, texts.map(weightIn), caseId, networkId);
  };
  return (
    <WeightRows
      rows={states.map((label) => ({ label, name: `Weight of ${label}` }))}
      texts={texts}
      onType={(row, text) => setTexts(texts.with(row, text))}
      onLeave={commit}
      footer="relative weights: how likely what was seen is in each state. Only states with weight > 0 are observed."
    />
  );
}
