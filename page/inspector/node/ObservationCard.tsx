/*
 * Shows what is observed or set by intervention for one node in the active case, and lets the user
 * enter or clear it. The store holds the findings, while the card itself keeps only the choice
 * between one state and weights. An intervention goes before everything: it hides the editors, and
 * the clear button then removes it and not the observation. Otherwise a continuous node, or one
 * closed to findings, gets the general observation cell, and other nodes get a state list or the
 * weights editor according to the mode.
 */
import { Button, Dropdown, makeStyles, Option } from '@fluentui/react-components';
import { EraserRegular } from '@fluentui/react-icons';
import { useEffect, useState } from 'react';
import type { Node } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { findingText } from '../../../common/document/readFinding';
import { isSteppedNetwork } from '../../engine/planning/plannedNetworks';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { lostEntriesNote } from '../../rules/entries/lostEntries';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { interventionOn } from '../observations/commitObservation';
import { InterventionBadge } from '../observations/DoControls';
import { IgnoredMark } from '../observations/IgnoredMark';
import { closedEntry, OBSERVED_OVER_TIME, ObservationCell } from '../observations/ObservationCell';
import { ENTRY_MODES, type EntryMode } from '../observations/ObservationPopover';
import { SoftObservationEditor } from '../observations/SoftEvidenceEditor';
import { useSoftObservationRequest } from '../observations/softObservationRequest';
import { NodeAcrossCases } from './NodeAcrossCases';

const useStyles = makeStyles({
  card: { display: 'flex', flexDirection: 'column', alignItems: 'stretch', gap: '8px' },
  status: {
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: '8px',
    minHeight: '24px',
  },
  observed: { minWidth: 0, overflowWrap: 'anywhere', color: 'var(--colorStatusWarningForeground1)' },
  button: { flexShrink: 0 },
  field: { minWidth: 0 },
});

/** What is known of the node in the active case, and in all others. */
export function ObservationCard({ node }: { node: Node }) {
  const styles = useStyles();
  const networkId = useCurrentNetworkId();
  const caseId = useModelStore((state) => state.activeCaseId);
  const model = useModelStore((state) => state.model);
  // Taken without a subscription: the card renders again through its subscriptions to the case and
  // the model above, and observationFor is then called anew.
  const { observationFor, setObservation, clearObservation, clearIntervention } = useModelStore.getState();
  // The number of entries carries the meaning below: none is no observation, one is a single
  // state, and more than one are weights.
  const entries = observationFor(node.id, caseId, networkId)?.entries ?? [];
  const intervention = interventionOn(model, caseId, networkId, node.id);
  const network = networkById(model, networkId);
  const interval = isContinuousNode(node);
  // A node that takes no findings says why.
  const asCell = interval || (!!network && !!closedEntry(model, network, node, false));
  // The key joins network, node and case, so a change of any of them sets the mode again from the
  // entries that are stored there.
  const [mode, setMode] = useEntryMode(`${networkId} ${node.id} ${caseId}`, entries.length > 1);
  useSoftObservationRequest(networkId, node.id, () => setMode('soft'));
  // Must stay below the hooks, because React needs the same hooks in the same order on each
  // render. A stepped network that does have entries goes on to the full card, where they can be
  // seen and cleared.
  if (isSteppedNetwork(network) && !entries.length) return <MutedText>{OBSERVED_OVER_TIME}</MutedText>;
  // Filled for exactly one entry. With two weighted states it is empty, so the list shows its
  // placeholder even if the user switches to the single state mode, and picking a state then
  // counts as a change.
  const single = entries.length === 1 ? String(entries[0].value) : '';
  return (
    <div className={styles.card}>
      {!intervention && !asCell && (
        <div>
          <SegmentedChoice<EntryMode>
            ariaLabel="Kind of observation"
            value={mode}
            options={ENTRY_MODES}
            onChange={setMode}
          />
        </div>
      )}
      {!intervention && asCell && <ObservationCell node={node} caseId={caseId} networkId={networkId} />}
      {!intervention && !asCell && mode === 'soft' && (
        <SoftObservationEditor node={node} caseId={caseId} networkId={networkId} />
      )}
      {!intervention && !asCell && mode === 'hard' && (
        <Dropdown
          size="small"
          className={styles.field}
          aria-label="Observed state"
          placeholder="No observation — select a state"
          value={single}
          selectedOptions={single ? [single] : []}
          onOptionSelect={(_, { optionValue }) =>
            optionValue && optionValue !== single && setObservation(node.id, optionValue, caseId, networkId)
          }
        >
          {(node.configuration.states ?? []).map((state) => (
            <Option key={state}>{state}</Option>
          ))}
        </Dropdown>
      )}
      <div className={styles.status}>
        {intervention ? (
          <InterventionBadge node={node} intervention={intervention} />
        ) : entries.length ? (
          <span className={styles.observed}>
            Observed: {findingText(entries)}{' '}
            {!interval && <IgnoredMark note={lostEntriesNote(node, entries)} />}
          </span>
        ) : (
          <MutedText>Not observed</MutedText>
        )}
        {(intervention || entries.length > 0) && (
          <Button
            size="small"
            appearance="primary"
            className={styles.button}
            icon={<EraserRegular />}
            onClick={() =>
              intervention
                ? clearIntervention(node.id, caseId, networkId)
                : clearObservation(node.id, caseId, networkId)
            }
          >
            {intervention ? 'Clear do()' : 'Clear'}
          </Button>
        )}
      </div>
      <NodeAcrossCases node={node} />
    </div>
  );
}

/** One state or weights; it follows the observation when another is shown, and after undo and redo. */
function useEntryMode(shown: string, soft: boolean) {
  const historyTick = useModelStore((state) => state.historyTick);
  // The initial value counts only for the first render; later changes come from the user or from
  // the effect below. Say nothing is observed and the user picks "soft": the mode stays soft,
  // though there are no entries yet. When two weights are then stored, the flag turns true without
  // touching the mode. An undo moves the tick, and the mode follows the entries again.
  const [mode, setMode] = useState<EntryMode>(soft ? 'soft' : 'hard');
  // biome-ignore lint/correctness/useExhaustiveDependencies: writing an observation leaves the mode as it is
  useEffect(() => setMode(soft ? 'soft' : 'hard'), [shown, historyTick]);
  return [mode, setMode] as const;
}
