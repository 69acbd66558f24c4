/*
 * Draws node section editors in floating windows of two sorts. One following window per section
 * kind is always mounted and shows itself when its store flag is on and the selected node has an
 * editor of that kind; pinned windows keep their own network and node ids. Both find their node
 * with useShownNode, ask floatingSectionEditor for the content and render nothing when it gives
 * none. Positions live in the store, by kind for following windows and by card key for pinned
 * ones.
 */
import { type ReactNode, useEffect, useRef } from 'react';
import type { Node } from '../../../common/document/documentTypes';
import { toggleFloating } from '../../inspector/nodeCards';
import { NODE_SECTION_ICONS, NODE_SECTION_LABELS } from '../../inspector/nodeSections';
import { networkById } from '../../model/document/modelLookUps';
import { nodeOf } from '../../model/networkEdits/editedNodes';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { FLOATING_SECTION_FLAGS, type FloatingSectionKind } from '../../model/store/storeModelHelpers';
import type { PinnedCard } from '../../model/store/storeRecords';
import { FloatingWindow, type WindowPlace } from '../../widgets/FloatingWindow';
import { NetworkContextProvider } from '../../widgets/NetworkContext';
import { NodeNameWithId } from '../../widgets/pickers/NodeNameWithId';
import { FLOATING_SECTIONS, floatingSectionEditor } from './floatingSections';

/** Cards that the user took out of the inspector. They follow the selection, or stay with the node they are pinned to. */
export function FloatingNodeWindows() {
  const pinnedCards = useModelStore((state) => state.pinnedCards);
  return (
    <>
      {(Object.keys(FLOATING_SECTIONS) as FloatingSectionKind[]).map((kind) => (
        <FollowingWindow key={kind} kind={kind} />
      ))}
      {pinnedCards.map((card, i) => (
        <PinnedWindow key={card.key} card={card} position={i} />
      ))}
    </>
  );
}

/** The node, read only while a window shows it. */
function useShownNode(shown: boolean, networkId: string, nodeId: string | null): Node | undefined {
  // While the window is hidden or no node is selected the selector returns undefined, so model
  // edits do not concern it.
  return useModelStore(({ model }) =>
    shown && nodeId ? nodeOf(networkById(model, networkId), nodeId) : undefined,
  );
}

/**
 * A stored position is spread last, so it wins over the usual place field by field; with nothing
 * stored, the usual place stands.
 */
function usePlace(key: string, usual: WindowPlace): WindowPlace {
  const position = useModelStore(({ cardPositions }) => cardPositions[key]);
  return { ...usual, ...position };
}

function FollowingWindow({ kind }: { kind: FloatingSectionKind }) {
  const shown = useModelStore((state) => state[FLOATING_SECTION_FLAGS[kind]]);
  const networkId = useModelStore((state) => state.activeNetworkId);
  const selected = useModelStore((state) => state.selectedNodeId);
  const builds = useModelStore((state) => isBuildMode(state.usageMode));
  const node = useShownNode(shown, networkId, selected);
  const { title, place, fits } = FLOATING_SECTIONS[kind];
  const initial = usePlace(kind, place);
  // Follows the flag, not whether an editor is drawn: when the selection changes under an open
  // window, the window may reappear but does not take the keyboard again.
  const takesKeyboard = useIsNew(shown);
  // Stays undefined without a node, so an empty selection hides the window while its flag remains
  // on.
  const editor = node && floatingSectionEditor(kind, node, builds);
  if (!editor) return null;
  const { pinSection, setCardPosition } = useModelStore.getState();
  const Icon = NODE_SECTION_ICONS[kind];
  return (
    <FloatingWindow
      title={<WindowTitle node={node}>{title}</WindowTitle>}
      icon={<Icon />}
      initial={initial}
      fitContent={fits}
      takesKeyboard={takesKeyboard}
      onDock={() => toggleFloating(kind)}
      onTogglePin={() => pinSection(kind)}
      onPosChange={(position) => setCardPosition(kind, position)}
    >
      {editor}
    </FloatingWindow>
  );
}

/** Whether it is shown since just now: a window that is open comes and goes with the selection. */
function useIsNew(shown: boolean): boolean {
  // Holds shown from the previous render. Starting with the current value means that a window
  // already open at mounting does not count as new.
  const before = useRef(shown);
  // Without a dependency list this runs after every render. When shown goes from false to true,
  // that render returns true, then the ref is updated and the next render returns false.
  useEffect(() => {
    before.current = shown;
  });
  return shown && !before.current;
}

/** Windows that nobody has moved yet lie like steps, and start again after so many. */
const STEPS = 6;

function PinnedWindow({ card, position }: { card: PinnedCard; position: number }) {
  // The ids come from the card and not from the selection, so the editor is wrapped in a provider
  // for that network, which may differ from the active one.
  const { key, kind, networkId, nodeId } = card;
  const node = useShownNode(true, networkId, nodeId);
  const builds = useModelStore((state) => isBuildMode(state.usageMode));
  // The eighth card has position 7, so step is 30 and it starts at x 330, y 190.
  const step = (position % STEPS) * 30;
  const initial = usePlace(key, { x: 300 + step, y: 160 + step, w: 380, h: 340 });
  const editor = node && floatingSectionEditor(kind, node, builds);
  if (!editor) return null;
  const { unpinCard, closeCard, setCardPosition } = useModelStore.getState();
  const Icon = NODE_SECTION_ICONS[kind];
  return (
    <FloatingWindow
      title={<WindowTitle node={node}>{NODE_SECTION_LABELS[kind]}</WindowTitle>}
      icon={<Icon />}
      initial={initial}
      fitContent={FLOATING_SECTIONS[kind].fits}
      pinned
      onTogglePin={() => unpinCard(key)}
      onClose={() => closeCard(key)}
      onPosChange={(place) => setCardPosition(key, place)}
    >
      <NetworkContextProvider networkId={networkId}>{editor}</NetworkContextProvider>
    </FloatingWindow>
  );
}

function WindowTitle({ node, children }: { node: Node; children: ReactNode }) {
  return (
    <span style={{ display: 'flex', gap: 4 }}>
      <span style={{ flexShrink: 0 }}>{children} —</span>
      <NodeNameWithId name={node.name} id={node.id} fontSize={12} />
    </span>
  );
}
