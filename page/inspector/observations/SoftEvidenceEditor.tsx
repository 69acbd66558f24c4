/*
 * Chooses between two weight editors and runs the one for plain states. Nodes whose states are
 * intervals go to the range editor; for other nodes the weights are kept as local texts, handed to
 * the rows, and stored when a field is left. The store stays the source: a change made there
 * replaces the local texts, unless it is the write that this editor has just made itself.
 */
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
  const observation = useModelStore((state) => state.observationFor(node.id, caseId, networkId));
  const { observationFor, setSoftObservation } = useModelStore.getState();
  const states = node.configuration.states ?? [];
  // A state without an entry gets an empty text rather than 0, so the field shows its placeholder.
  // Entry values are compared as strings, since an entry may hold a number.
  const stored = states.map((state) =>
    String(observation?.entries.find(({ value }) => String(value) === state)?.weight ?? ''),
  );
  const [texts, setTexts] = useState(stored);
  // The texts last loaded or stored; leaving a field without a change is measured against these.
  const sent = useRef(texts);
  /** The observation as it was written here: its texts stay as they were typed. */
  const written = useRef<typeof observation>(undefined);
  const reload = () => {
    written.current = undefined;
    sent.current = stored;
    setTexts(stored);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: another observation is shown
  useEffect(reload, [node.id, caseId, networkId, historyTick]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it was changed or cleared elsewhere
  useEffect(() => {
    // Compared by identity: the object read back after the editor's own write is the same one, so
    // "0.50" isn't turned into "0.5" under the user's hands.
    if (observation !== written.current) reload();
  }, [observation]);
  const commit = () => {
    // The cheap comparison comes first, so that merely passing through an unchanged field neither
    // writes nor reports an unreadable text again.
    if (texts.every((text, i) => text === sent.current[i]) || !areWeights(texts)) return;
    sent.current = texts;
    setSoftObservation(node.id, texts.map(weightIn), caseId, networkId);
    // Has to follow the write directly, before the effect on the observation runs, or the editor
    // would take its own change for one from elsewhere and reload.
    written.current = observationFor(node.id, caseId, networkId);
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
