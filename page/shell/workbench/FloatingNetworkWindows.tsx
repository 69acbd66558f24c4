/*
 * Draws a floating window for each network card that the store lists as taken out or pinned.
 * Unpinned windows are keyed by the card and show whichever network is active; pinned ones have
 * their own key and a fixed network id. Both go through NetworkWindow, which looks up the network
 * and the card's row and draws nothing when either is missing. Moves are saved in the store under
 * the window's key and override the starting place.
 */
import { networkCardRow } from '../../inspector/network/NetworkInspector';
import { networkById } from '../../model/document/modelLookUps';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { FloatingWindow, type WindowPlace } from '../../widgets/FloatingWindow';
import { NodeNameWithId } from '../../widgets/pickers/NodeNameWithId';

/** Windows that nobody has moved yet lie like steps, and start again after so many. */
const STEPS = 6;

/** Cards of networks outside the inspector. They follow the active network, or stay with the one they are pinned to. */
export function FloatingNetworkWindows() {
  const activeId = useModelStore((state) => state.activeNetworkId);
  const popups = useModelStore((state) => state.modelPopups);
  // Pinned windows repeat their steps: index 7 has step 1 and starts at x 270, y 180.
  const pinned = useModelStore((state) => state.pinnedModelCards);
  const { closeModelPopup, pinModelCard, unpinModelCard, closeModelCard } = useModelStore.getState();
  return (
    <>
      {popups.map((card, i) => (
        <NetworkWindow
          key={card}
          placeKey={card}
          card={card}
          networkId={activeId}
          at={{ x: 200 + 28 * i, y: 130 + 28 * i }}
          takesKeyboard
          onDock={() => closeModelPopup(card)}
          onTogglePin={() => pinModelCard(card, activeId)}
        />
      ))}
      {pinned.map(({ key, card, networkId }, i) => (
        <NetworkWindow
          key={key}
          placeKey={key}
          card={card}
          networkId={networkId}
          at={{ x: 240 + 30 * (i % STEPS), y: 150 + 30 * (i % STEPS) }}
          pinned
          onTogglePin={() => unpinModelCard(key)}
          onClose={() => closeModelCard(key)}
        />
      ))}
    </>
  );
}

/**
 * Unpinned windows pass onDock and pinned ones onClose; whatever NetworkWindow does not name
 * itself goes on to FloatingWindow unchanged.
 */
interface NetworkWindowProps {
  /** Under which the window's place is kept. */
  placeKey: string;
  card: string;
  networkId: string;
  at: Pick<WindowPlace, 'x' | 'y'>;
  pinned?: boolean;
  takesKeyboard?: boolean;
  onTogglePin(): void;
  onDock?(): void;
  onClose?(): void;
}

function NetworkWindow({ placeKey, card, networkId, at, ...controls }: NetworkWindowProps) {
  const network = useModelStore(({ model }) => networkById(model, networkId));
  const place = useModelStore(({ cardPositions }) => cardPositions[placeKey]);
  const isBuilding = useModelStore((state) => isBuildMode(state.usageMode));
  const row = networkCardRow(card);
  // A card that edits is hidden outside build mode but stays in the store's list, so it returns
  // with build mode. This return must come after the hooks, which have to run in the same order on
  // each render.
  if (!network || !row || (row.edits && !isBuilding)) return null;
  // The 360 by 340 default serves cards without a size, which also fit their content. In initial
  // the later spreads win, so a stored position replaces x and y from at.
  const { title, icon, view: View, size = { w: 360, h: 340 } } = row;
  return (
    <FloatingWindow
      title={
        <span style={{ display: 'flex', gap: 4 }}>
          <span style={{ flexShrink: 0 }}>{title} —</span>
          <NodeNameWithId name={network.name} id={network.id} fontSize={12} />
        </span>
      }
      icon={icon}
      initial={{ ...size, ...at, ...place }}
      fitContent={!row.size}
      pinTitle="Pin to this network — keep it open while you work elsewhere"
      unpinTitle="Unpin — follow the active network again"
      onPosChange={(position) => useModelStore.getState().setCardPosition(placeKey, position)}
      {...controls}
    >
      <div style={{ fontSize: 12, lineHeight: '16px' }}>
        <View networkId={network.id} floating />
      </div>
    </FloatingWindow>
  );
}
