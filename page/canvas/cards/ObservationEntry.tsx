import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { DismissRegular } from '@fluentui/react-icons';
import { type ReactNode, type SyntheticEvent, useState } from 'react';
import type { Node } from '../../../common/document/documentTypes';
import { interventionOn } from '../../inspector/observations/commitObservation';
import { DoSwitch, InterventionBadge } from '../../inspector/observations/DoControls';
import { NumericObservationField } from '../../inspector/observations/NumericObservationField';
import { ObservationPopover } from '../../inspector/observations/ObservationPopover';
import { isSoftObservation } from '../../inspector/observations/rangeLikelihood';
import { IconButton } from '../../kit/controls/IconButton';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import { nodeOf } from '../../model/networkEdits/editedNodes';
import { useModelStore } from '../../model/store/modelStore';
import { networkById } from '../../model/store/storeModelHelpers';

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
  observed: string | number | null;
}

/** Observes a node on its card, or in a causal network sets it. */
export function ObservationEntry({ nodeId, continuous, states, caseId, observed }: ObservationEntryProps) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const networkId = useModelStore((state) => state.activeNetworkId);
  const shownCase = useModelStore((state) => caseId ?? state.activeCaseId);
  const [intervening, setIntervening] = useState(false);
  const { observationFor, clearObservation, clearIntervention } = useModelStore.getState();
  const network = networkById(model, networkId);
  const node = nodeOf(network, nodeId);
  if (!node) return null;

  const intervention = interventionOn(model, shownCase, networkId, nodeId);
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
  if (isSoftObservation(node, entries))
    return (
      <EntryLine>
        <ObservationPopover node={node} caseId={caseId} networkId={networkId} />
      </EntryLine>
    );

  const causal = network?.kind === 'causal';
  const sets = causal && intervening;
  const doSwitch = causal && <DoSwitch intervening={intervening} onChange={setIntervening} />;
  if (!continuous)
    return (
      <EntryLine>
        {doSwitch}
        <StateButtons node={node} states={states} caseId={caseId} observed={observed} intervening={sets} />
      </EntryLine>
    );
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
          onClick={() => clearObservation(nodeId, caseId)}
        />
      )}
    </EntryLine>
  );
}

/** What is pressed or typed here neither drags nor selects the card. */
function EntryLine({ className, children }: { className?: string; children: ReactNode }) {
  const styles = useStyles();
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
  intervening: boolean;
}

function StateButtons({ node, states, caseId, observed, intervening }: StateButtonsProps) {
  const styles = useStyles();
  const { activeNetworkId, setIntervention, clearObservation, setObservation } = useModelStore.getState();
  return states.map((label, i) => {
    // The card shows interval states in a shorter form; findings name them as they are stored.
    const state = node.configuration.states?.[i] ?? label;
    const chosen = observed !== null && [label, state].includes(String(observed));
    const tip = intervening
      ? `Set do() intervention: ${label}`
      : chosen
        ? `Observed: ${label} — click to clear`
        : `Observe: ${label}`;
    const press = () => {
      if (intervening) setIntervention(node.id, { state }, caseId, activeNetworkId);
      else if (chosen) clearObservation(node.id, caseId);
      else setObservation(node.id, state, caseId);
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

function censoredText({ min, max }: { min?: number; max?: number }): string {
  if (min !== undefined && max !== undefined) return `Censored: between ${min} and ${max}`;
  return min !== undefined ? `Censored: at least ${min}` : `Censored: at most ${max}`;
}
