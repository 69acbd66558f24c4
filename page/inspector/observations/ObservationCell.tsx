/*
 * Shows in one line what is known of a node in a case and picks the control that can change it.
 * The checks run from the strongest reason to the weakest: a node that takes no findings, an
 * intervention, a soft observation, a bounded trial count, and last the plain number field or
 * state list. The first that fits decides what is drawn, so their order matters. Values are read
 * from and written to the model store; the cell itself remembers only whether the next entry is to
 * set the node or to observe it.
 */
import { Dropdown, makeStyles, mergeClasses, Option } from '@fluentui/react-components';
import { useState } from 'react';
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { isContinuousNode, isSummaryNode } from '../../../common/document/nodePredicates';
import { uniformBounds } from '../../../common/document/stateIntervals';
import { expressionNodeReferences } from '../../../common/expressions/nodeReferences';
import { isSteppedNetwork } from '../../engine/planning/plannedNetworks';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { networkById } from '../../model/document/modelLookUps';
import { constructOfNode } from '../../model/networks/constructLookups';
import { useModelStore } from '../../model/store/modelStore';
import { lostEntriesNote } from '../../rules/entries/lostEntries';
import { incomingLinkText } from '../../rules/links/linkWords';
import { type EntryPlace, interventionOn } from './commitObservation';
import { DoSwitch, InterventionBadge, interventionText } from './DoControls';
import { IgnoredMark } from './IgnoredMark';
import { NumericObservationField } from './NumericObservationField';
import { ObservationPopover } from './ObservationPopover';
import { isSoftObservation } from './rangeLikelihood';

const useStyles = makeStyles({
  line: { display: 'flex', alignItems: 'center', gap: '4px', minWidth: 0 },
  dropdown: { flex: 1, minWidth: 0 },
  chip: {
    display: 'inline-block',
    padding: '0 6px',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '4px',
    color: 'var(--colorNeutralForeground3)',
    lineHeight: '20px',
    fontVariantNumeric: 'tabular-nums',
  },
  computed: { border: '1px dashed var(--colorNeutralStroke1)', fontStyle: 'italic' },
});

/**
 * Stands for the "— none" option. It must not be empty, because the dropdown passes on only a
 * non-empty option value.
 */
const NONE = '__none__';

interface ObservationCellProps extends EntryPlace {
  /** What the fields are called for, where those of several cases stand together; by default the node. */
  title?: string;
}

/** What is known of a node in a case, to read and to change in one line. */
export function ObservationCell({ node, caseId, networkId, title = node.name }: ObservationCellProps) {
  const model = useModelStore((state) => state.model);
  const activeNetworkId = useModelStore((state) => state.activeNetworkId);
  const activeCaseId = useModelStore((state) => state.activeCaseId);
  const particle = useModelStore((state) => state.particle);
  const [intervening, setIntervening] = useState(false);
  const styles = useStyles();
  const place = { node, caseId, networkId };
  // Reading through getState subscribes to nothing. The cell still keeps up with changes because
  // it subscribes to the model above. All hooks have to stay above the early returns that follow,
  // or their order would differ between renders.
  const { observationFor, clearIntervention } = useModelStore.getState();
  const network = networkById(model, networkId ?? activeNetworkId);
  const closed = network && closedEntry(model, network, node, particle);
  if (closed) return <ReadOnlyChip {...closed} />;

  // This comes before the entries are read, so a node that is set shows its badge even if an
  // observation is stored for it as well.
  const intervention = interventionOn(model, caseId ?? activeCaseId, network?.id ?? '', node.id);
  if (intervention)
    return (
      <InterventionBadge
        node={node}
        intervention={intervention}
        tip="do() intervention — this node is clamped (its incoming causes cut) for this case. Click to clear it and observe the node instead."
        onClear={() => clearIntervention(node.id, caseId, network?.id)}
      />
    );

  // A missing observation becomes an empty list, and entries[0] is then undefined, which the
  // fields below take as nothing entered.
  const entries = observationFor(node.id, caseId, network?.id)?.entries ?? [];
  if (isSoftObservation(node, entries))
    return (
      <div className={styles.line}>
        <ObservationPopover {...place} />
        <IgnoredMark note={lostEntriesNote(node, entries)} />
      </div>
    );
  // The chip appears only while nothing is entered, so an entered count keeps its editable field.
  // Bounds of 10 and 50 read "10–50".
  const trials = !entries.length && boundedTrials(model, node);
  if (trials)
    return (
      <ReadOnlyChip
        text={`${trials.min}–${trials.max}`}
        tip="Bounded trial count — a hidden node inferred from the successes. Edit the range through the learning network’s Edit."
      />
    );

  const causal = network?.kind === 'causal';
  // The state of the switch outlasts a change of network while the cell stays mounted. Outside a
  // causal network there is no switch to turn it back, so it must not count there.
  const sets = causal && intervening;
  return (
    <div className={styles.line}>
      {causal && <DoSwitch intervening={intervening} onChange={setIntervening} />}
      {isContinuousNode(node) ? (
        <NumericObservationField {...place} title={title} entry={entries[0]} intervening={sets} />
      ) : (
        <>
          <StateDropdown {...place} title={title} value={entries[0]?.value} intervening={sets} />
          <IgnoredMark note={lostEntriesNote(node, entries)} />
        </>
      )}
    </div>
  );
}

function ReadOnlyChip({ text, tip, computed }: { text: string; tip: string; computed?: boolean }) {
  const styles = useStyles();
  return (
    <AppTooltip content={tip} relationship="description">
      <span className={mergeClasses(styles.chip, computed && styles.computed)}>{text}</span>
    </AppTooltip>
  );
}

export const OBSERVED_OVER_TIME =
  'This network runs over time: its time table holds what was observed at each step.';

/** Why the node takes no findings, if it takes none. */
export function closedEntry(model: Model, network: Network, node: Node, particle: boolean) {
  if (isSteppedNetwork(network)) {
    return { text: 'in the time table', tip: OBSERVED_OVER_TIME, computed: false };
  }
  if (node.configuration.input) {
    const source = incomingLinkText(model, particle, network.id, node.id);
    // The link text is either a phrase that begins with "combined with", which continues a
    // sentence about the node, or a source that can follow "Fed by". The prefix decides which
    // sentence it is put into.
    const fed = source?.startsWith('combined with') ? `This node is ${source}` : `Fed by ${source}`;
    const tip = source
      ? `${fed} — observe the source, not here.`
      : 'This input node is fed by its source network — observe the source, not here.';
    return { text: 'fed by source', tip, computed: true };
  }
  if (!isSummaryNode(network, node)) return null;
  // The set names a node once however many expressions read it: expressions that read A, then A
  // and B give 'A', 'B'. An id that the network does not hold is shown as it is.
  const read = new Set((node.configuration.table?.expressions ?? []).flatMap(expressionNodeReferences));
  const names = [...read].map((id) => `'${network.nodes.find((each) => each.id === id)?.name ?? id}'`);
  const tip = names.length
    ? `A one-way summary of ${names.join(', ')}; it can't be observed. Observe the source node instead.`
    : "A one-way summary of another node's distribution; it can't be observed. Observe the source node instead.";
  return { text: 'computed one-way', tip, computed: true };
}

/** The range of a learning network's number of trials, which nobody enters. */
export function boundedTrials(model: Model, node: Node) {
  // Only the first expression is looked at, and a node without a table yields an empty one. The
  // type and the construct are tested before it is parsed, so an ordinary integer node gets
  // undefined and keeps its field.
  const [expression = ''] = node.configuration.table?.expressions ?? [];
  if (node.configuration.type !== 'IntegerInterval' || !constructOfNode(model, node.id)) return undefined;
  return uniformBounds(expression);
}

interface StateDropdownProps extends EntryPlace {
  title: string;
  value?: string | number;
  intervening: boolean;
}

function StateDropdown({ node, caseId, networkId, title, value, intervening }: StateDropdownProps) {
  const styles = useStyles();
  // The active network is read without a subscription; the cell around this list subscribes to it
  // and renders the list again when it changes.
  const { activeNetworkId, clearObservation, setObservation, setIntervention } = useModelStore.getState();
  // What was observed is not set.
  const chosen = value === undefined || intervening ? '' : String(value);
  // While intervening, "none" does nothing, since an existing intervention is cleared through its
  // badge. While observing, "none" clears the entry, and choosing the state already shown writes
  // nothing. The value was made a string above so that a stored 2 equals the option "2".
  const choose = (state: string) => {
    if (intervening) {
      if (state !== NONE) setIntervention(node.id, { state }, caseId, networkId ?? activeNetworkId);
    } else if (state === NONE) clearObservation(node.id, caseId, networkId);
    else if (state !== chosen) setObservation(node.id, state, caseId, networkId);
  };
  // An empty array, not undefined, is passed when nothing is chosen: the selection then stays
  // controlled by the stored value instead of passing to the dropdown.
  return (
    <Dropdown
      size="small"
      className={styles.dropdown}
      aria-label={`State of ${title}`}
      placeholder={intervening ? 'set do()…' : '—'}
      value={chosen}
      selectedOptions={chosen ? [chosen] : []}
      onOptionSelect={(_, { optionValue }) => optionValue && choose(optionValue)}
    >
      <Option value={NONE}>— none</Option>
      {(node.configuration.states ?? []).map((state) => (
        <Option key={state} value={state}>
          {intervening ? interventionText(node, { state }) : state}
        </Option>
      ))}
    </Dropdown>
  );
}
