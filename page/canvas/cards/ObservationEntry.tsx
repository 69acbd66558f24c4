/*
 * Decides how a node's card lets its value be entered or taken back for one case. An intervention
 * is looked for first, then a stepped network without entries, then a soft observation; what is
 * left gets state buttons or a number field. Those early returns depend on their order, since a
 * later one assumes that the earlier ones did not apply. What is shown comes from the model store,
 * and what is pressed goes back to it with the node, case and network ids. Only the do() switch is
 * local, and it decides whether the controls observe or intervene.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { DismissRegular, WarningRegular } from '@fluentui/react-icons';
import { type ReactNode, type SyntheticEvent, useState } from 'react';
import type { ObservationEntry as Entry, Node } from '../../../common/document/documentTypes';
import { isSteppedNetwork } from '../../engine/planning/plannedNetworks';
import { interventionOn } from '../../inspector/observations/commitObservation';
import { DoSwitch, InterventionBadge } from '../../inspector/observations/DoControls';
import { IgnoredMark } from '../../inspector/observations/IgnoredMark';
import { NumericObservationField } from '../../inspector/observations/NumericObservationField';
import { OBSERVED_OVER_TIME } from '../../inspector/observations/ObservationCell';
import { ObservationPopover } from '../../inspector/observations/ObservationPopover';
import { isSoftObservation } from '../../inspector/observations/rangeLikelihood';
import { IconButton } from '../../kit/controls/IconButton';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import { networkById } from '../../model/document/modelLookUps';
import { nodeOf } from '../../model/networkEdits/editedNodes';
import { useModelStore } from '../../model/store/modelStore';
import { lostEntries, lostEntriesNote } from '../../rules/entries/lostEntries';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';

/**
 * In mergeClasses the later class wins where two set the same property, so the variants must be
 * passed after the plain state class. A chosen state under the do() switch therefore has the
 * marigold colours of doing, but keeps the bold weight of observed.
 */
const useStyles = makeStyles({
  line: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: '4px',
    minWidth: 0,
    cursor: 'default',
  },
  field: { flexWrap: 'nowrap' },
  overTime: { color: 'var(--colorNeutralForeground2)', fontSize: '11px', lineHeight: '15px' },
  state: {
    maxWidth: '100%',
    height: '22px',
    boxSizing: 'border-box',
    padding: '0 7px',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground1)',
    fontFamily: 'inherit',
    fontSize: '11px',
    lineHeight: '15px',
    cursor: 'pointer',
    ':hover': { background: 'var(--colorNeutralBackground1Hover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  observed: {
    border: '1px solid var(--colorStatusSuccessForeground1)',
    background: 'var(--colorStatusSuccessBackground1)',
    color: 'var(--colorStatusSuccessForeground1)',
    fontWeight: 700,
  },
  lost: {
    border: '1px solid var(--colorStatusWarningBorder1)',
    color: 'var(--colorStatusWarningForeground1)',
  },
  doing: {
    border: '1px solid var(--colorPaletteMarigoldBorderActive)',
    background: 'var(--colorPaletteMarigoldBackground1)',
    color: 'var(--colorPaletteMarigoldForeground2)',
  },
});

interface ObservationEntryProps {
  nodeId: string;
  /** The node takes numbers. */
  continuous: boolean;
  /** As they are shown. */
  states: string[];
  /** Absent: the active case. */
  caseId?: string;
  /**
   * Null alone means that nothing is observed. The checks compare with null, so an observed 0
   * still counts as a value.
   */
  observed: string | number | null;
}

/** Observes a node on its card, or in a causal network sets it. */
export function ObservationEntry({ nodeId, continuous, states, caseId, observed }: ObservationEntryProps) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const networkId = useCurrentNetworkId();
  // The look-up of an intervention needs a definite case, so an absent caseId becomes the active
  // one here. The store's own methods below get caseId as it came, absent or not.
  const shownCase = useModelStore((state) => caseId ?? state.activeCaseId);
  const [intervening, setIntervening] = useState(false);
  // Fetched at each render without subscribing. The subscriptions to the model and to the case
  // above are what draw this entry again after a change.
  const { observationFor, clearObservation, clearIntervention } = useModelStore.getState();
  const network = networkById(model, networkId);
  const node = nodeOf(network, nodeId);
  // Returns only after all the hooks have run, because React needs the same hooks in the same
  // order at every render. A node that is no longer in the network then draws nothing.
  if (!node) return null;

  const intervention = interventionOn(model, shownCase, networkId, nodeId);
  // An intervention hides any observation on the same node: neither the entries nor the do()
  // switch appear until it is cleared.
  if (intervention)
    return (
      <EntryLine>
        <InterventionBadge
          node={node}
          intervention={intervention}
          tip="A do() intervention, not an observation: this node is clamped and its incoming causes are cut for this case. Clear it to observe the node instead."
        />
        <IconButton
          tip="Clear intervention"
          icon={<DismissRegular />}
          onClick={() => clearIntervention(nodeId, caseId, networkId)}
        />
      </EntryLine>
    );

  const entries = observationFor(nodeId, caseId, networkId)?.entries ?? [];
  // A stepped network with no entry here shows the observed value, if there is one, beside the
  // fixed text and offers no control. Once it has entries it goes on to the controls below.
  if (isSteppedNetwork(network) && !entries.length)
    return (
      <div className={styles.overTime}>
        {observed !== null && <strong>◆ {observed}</strong>} {OBSERVED_OVER_TIME}
      </div>
    );
  // Tested before the split into states and numbers, so both kinds of node use the popover. A
  // single pressed button or typed number could not show such an observation.
  if (isSoftObservation(node, entries))
    return (
      <EntryLine>
        <ObservationPopover node={node} caseId={caseId} networkId={networkId} />
        <IgnoredMark note={lostEntriesNote(node, entries)} />
      </EntryLine>
    );

  const causal = network?.kind === 'causal';
  // The switch keeps its position in local state, so it counts only together with the causal
  // check. If the network stops being causal while the switch is on, the controls go back to
  // observing.
  const sets = causal && intervening;
  const doSwitch = causal && <DoSwitch intervening={intervening} onChange={setIntervening} />;
  if (!continuous)
    return (
      <EntryLine>
        {doSwitch}
        <StateButtons {...{ node, networkId, states, caseId, observed }} intervening={sets} />
        {lostEntries(node, entries).map((entry) => (
          <LostState
            key={entry.value}
            node={node}
            entry={entry}
            onClear={() => clearObservation(nodeId, caseId, networkId)}
          />
        ))}
      </EntryLine>
    );
  // The number field edits the first entry alone. With no entries this is undefined, so the field
  // gets neither an entry nor a range tip, and the clear button is left out.
  const [entry] = entries;
  return (
    <EntryLine className={styles.field}>
      {doSwitch}
      <NumericObservationField
        node={node}
        caseId={caseId}
        networkId={networkId}
        entry={entry}
        intervening={sets}
        rangeTip={entry?.censoring && censoredText(entry.censoring)}
      />
      {entry && (
        <IconButton
          tip="Clear data"
          icon={<DismissRegular />}
          onClick={() => clearObservation(nodeId, caseId, networkId)}
        />
      )}
    </EntryLine>
  );
}

/** What is pressed or typed here neither drags nor selects the card. */
function EntryLine({ className, children }: { className?: string; children: ReactNode }) {
  const styles = useStyles();
  // Stopping the events in the bubbling phase lets the buttons and fields inside receive them
  // first. The class names nodrag and nopan tell the canvas library to start neither a drag nor a
  // pan here.
  const keep = (event: SyntheticEvent) => event.stopPropagation();
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps events from the canvas
    // biome-ignore lint/a11y/useKeyWithClickEvents: likewise
    <div
      className={`nodrag nopan ${mergeClasses(styles.line, className)}`}
      onPointerDown={keep}
      onMouseDown={keep}
      onClick={keep}
      onDoubleClick={keep}
    >
      {children}
    </div>
  );
}

interface StateButtonsProps extends Pick<ObservationEntryProps, 'states' | 'caseId' | 'observed'> {
  node: Node;
  networkId: string;
  /**
   * Comes from the caller already combined with the causal check, so it is not simply the position
   * of the switch.
   */
  intervening: boolean;
}

function StateButtons({ node, networkId, states, caseId, observed, intervening }: StateButtonsProps) {
  const styles = useStyles();
  const { setIntervention, clearObservation, setObservation } = useModelStore.getState();
  // Labels and stored states are paired by position, so the states passed in must keep the order
  // of the node's configuration. A label without a counterpart serves as its own state.
  return states.map((label, i) => {
    // The card shows interval states in a shorter form; findings name them as they are stored.
    const state = node.configuration.states?.[i] ?? label;
    // The observed value may be in the shown or the stored form, so either one matches. It is
    // compared as text: an observed number 1 chooses the state '1'.
    const chosen = observed !== null && [label, state].includes(String(observed));
    const tip = intervening
      ? `Set do() intervention: ${label}`
      : chosen
        ? `Observed: ${label} — click to clear`
        : `Observe: ${label}`;
    const press = () => {
      // Intervening is asked first. A press on the state already observed then sets the
      // intervention on it instead of clearing the observation.
      if (intervening) setIntervention(node.id, { state }, caseId, networkId);
      else if (chosen) clearObservation(node.id, caseId, networkId);
      else setObservation(node.id, state, caseId, networkId);
    };
    return (
      <DelayedTooltip key={state} content={tip}>
        <button
          type="button"
          aria-pressed={chosen}
          className={mergeClasses(styles.state, chosen && styles.observed, intervening && styles.doing)}
          onClick={press}
        >
          {chosen && '◆ '}
          {label}
        </button>
      </DelayedTooltip>
    );
  });
}

interface LostStateProps {
  node: Node;
  entry: Entry;
  /**
   * Does not say which entry was pressed: the caller clears by node, case and network.
   */
  onClear(): void;
}

/** The observed state when the node no longer has it. */
function LostState({ node, entry, onClear }: LostStateProps) {
  const styles = useStyles();
  return (
    <DelayedTooltip content={`${lostEntriesNote(node, [entry])} Click to clear.`}>
      <button
        type="button"
        aria-pressed
        className={mergeClasses(styles.state, styles.lost)}
        onClick={onClear}
      >
        <WarningRegular /> {entry.value}
      </button>
    </DelayedTooltip>
  );
}

/**
 * Expects at least one bound. The tests are against undefined, so 0 is a real bound: a min of 0
 * alone gives "Censored: at least 0", and 2 with 5 gives "Censored: between 2 and 5".
 */
function censoredText({ min, max }: { min?: number; max?: number }): string {
  if (min !== undefined && max !== undefined) return `Censored: between ${min} and ${max}`;
  return min !== undefined ? `Censored: at least ${min}` : `Censored: at most ${max}`;
}
