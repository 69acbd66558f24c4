/*
 * Shows one link of the map with its ends, how its value is passed and, if there is one, a note
 * for the active case. The link handed in only tells which link is meant; what is displayed is
 * looked up in the store's model on every render. In build mode the kind and step can be changed
 * and the link deleted, each time by a store action that gets the link handed in. There is no
 * draft, so a change comes back through the store and redraws the panel.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { Panel } from '@xyflow/react';
import type { NetworkLink } from '../../../../common/document/documentTypes';
import { linkMechanismSentence } from '../../../calculation/architecture/linkKindTexts';
import { DbnLinkStepPicker } from '../../../calculation/dynamicReport/DbnLinkStepPicker';
import { LinkKindChooser } from '../../../inspector/network/LinkKindChooser';
import { AppTooltip } from '../../../kit/controls/Tooltips';
import { caseById, networkById } from '../../../model/document/modelLookUps';
import { summaryOfLink } from '../../../model/links/linkStatistics';
import { isBuildMode } from '../../../model/storage/appSettings';
import { useModelStore } from '../../../model/store/modelStore';
import { sameNetworkLink } from '../../../model/store/storeModelHelpers';
import { linkRoutingNote } from '../../../rules/links/linkWords';
import { unlessCalculating } from '../../controls/unlessCalculating';
import { mapModelOf } from '../mapModel';
import { useKeyboardPanel } from '../useKeyboardPanel';

/**
 * The 64px taken off the height are the two vertical margins. Here the whole box scrolls, buttons
 * included. The automatic margin of last keeps Done at the right even when there is no delete
 * button beside it.
 */
const useStyles = makeStyles({
  box: {
    // Under the tools.
    '&.react-flow__panel': { margin: '52px 12px 12px' },
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    boxSizing: 'border-box',
    width: '300px',
    maxHeight: 'calc(100% - 64px)',
    overflowY: 'auto',
    padding: '12px',
    borderRadius: '8px',
    border: '1px solid var(--colorNeutralStroke1)',
    background: 'var(--colorNeutralBackground1)',
    boxShadow: 'var(--shadow16)',
    fontSize: '12px',
    lineHeight: '16px',
  },
  title: { fontSize: '12.5px', fontWeight: 700 },
  muted: { fontSize: '11.5px', color: 'var(--colorNeutralForeground3)', overflowWrap: 'anywhere' },
  note: { color: 'var(--colorStatusWarningForeground1)' },
  buttons: { display: 'flex', gap: '6px' },
  half: { flex: 1, minWidth: 0 },
  danger: { color: 'var(--colorStatusDangerForeground1)' },
  last: { marginLeft: 'auto' },
});

interface LinkEditorPopoverProps {
  /** Its ends alone: the step may change while the editor is open. */
  link: NetworkLink;
  /**
   * Called by Done, after an end was opened and after deletion, and also handed to the keyboard
   * hook.
   */
  onClose(): void;
}

/** What a link of the map passes, and when. Every change counts at once. */
export function LinkEditorPopover({ link, onClose }: LinkEditorPopoverProps) {
  const styles = useStyles();
  // Both the link and the names of its ends are looked up in the map's form of the model, not in
  // state.model itself.
  const model = useModelStore((state) => mapModelOf(state.model));
  const particle = useModelStore((state) => state.particle);
  const caseId = useModelStore((state) => state.activeCaseId);
  const isBuilding = useModelStore((state) => isBuildMode(state.usageMode));
  // This has to stay above the early return below, because React needs the same hooks in the same
  // order on every render.
  const keyboard = useKeyboardPanel(onClose);
  const stored = model.links?.find((each) => sameNetworkLink(each, link));
  // The link can vanish from the model while the editor is open. Nothing is drawn then, but
  // onClose is not called, so the owner still counts the editor as open.
  if (!stored) return null;
  // Read from the stored link, since the one handed in may hold an outdated type or step.
  const { sourceNetwork, sourceNode, targetNetwork, targetNode, type, percentile, passState, step } = stored;
  // An end whose network or node is not found, or has an empty name, is shown by its id, so the
  // texts and tooltips below are never left blank for lack of a name.
  const namesOf = (networkId: string, nodeId: string) => {
    const network = networkById(model, networkId);
    const node = network?.nodes.find(({ id }) => id === nodeId);
    return { network: network?.name || networkId, node: node?.name || nodeId };
  };
  const source = namesOf(sourceNetwork, sourceNode);
  const target = namesOf(targetNetwork, targetNode);
  const note = linkRoutingNote(caseById(model, caseId), stored);
  // Taken without a subscription, as only the actions are needed; changes of data arrive through
  // the selectors above.
  const { goToNode, setCrossLinkType, setCrossLinkSummary, setCrossLinkStep, removeCrossLink } =
    useModelStore.getState();
  // Called while rendering to make the click handler for one end. The jump itself happens on the
  // click, and the editor closes after it.
  const openEnd = (networkId: string, nodeId: string) => () => {
    goToNode(networkId, nodeId);
    onClose();
  };
  return (
    <Panel {...keyboard} position="top-center" className={styles.box} aria-label="Link">
      <div className={styles.title}>Link</div>
      <div className={styles.muted}>
        {source.network} · {source.node} → {target.network} · {target.node}
      </div>
      <div>{linkMechanismSentence(stored, model, particle)}</div>
      {note && <div className={styles.note}>{note}</div>}
      <div className={styles.buttons}>
        <AppTooltip content={`Open “${source.node}” in “${source.network}”`} relationship="description">
          <Button size="small" className={styles.half} onClick={openEnd(sourceNetwork, sourceNode)}>
            Open source
          </Button>
        </AppTooltip>
        <AppTooltip content={`Open “${target.node}” in “${target.network}”`} relationship="description">
          <Button size="small" className={styles.half} onClick={openEnd(targetNetwork, targetNode)}>
            Open target
          </Button>
        </AppTooltip>
      </div>
      {isBuilding && (
        <>
          <LinkKindChooser
            model={model}
            sourceNetwork={sourceNetwork}
            sourceNode={sourceNode}
            targetNetwork={targetNetwork}
            step={step}
            type={type}
            summaryStat={summaryOfLink(stored)}
            percentile={percentile}
            passState={passState}
            onType={unlessCalculating((...passed) => setCrossLinkType(link, ...passed))}
            onSummary={unlessCalculating((...passed) => setCrossLinkSummary(link, ...passed))}
          />
          <DbnLinkStepPicker
            model={model}
            sourceNetwork={sourceNetwork}
            targetNetwork={targetNetwork}
            step={step}
            link={stored}
            onStep={unlessCalculating((chosen) => setCrossLinkStep(link, chosen))}
          />
        </>
      )}
      <div className={styles.buttons}>
        {isBuilding && (
          <Button
            size="small"
            appearance="subtle"
            className={styles.danger}
            onClick={unlessCalculating(() => {
              // Once the link is removed the look-up above finds nothing and the panel draws
              // nothing, so closing is what tells the owner.
              removeCrossLink(link);
              onClose();
            })}
          >
            Delete link
          </Button>
        )}
        <Button size="small" appearance="primary" className={styles.last} onClick={onClose}>
          Done
        </Button>
      </div>
    </Panel>
  );
}
