/*
 * Draws one card of the model map and handles the pointer on it. Port placements come from the
 * shared map geometry: `portEntries` settles the side and position of each port, `CardPorts` draws
 * the handles from that, and `sideNames` turns the same entries into boxes that the thumbnail
 * keeps its nodes clear of. The store decides the outline and whether hover buttons may appear.
 * Double clicks, port jumps and port hovers go back out through store actions and `tracePort`.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { Handle, Position } from '@xyflow/react';
import { type CSSProperties, type MouseEvent, memo, useContext, useMemo, useState } from 'react';
import { counted } from '../../../common/text/countTexts';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import type { StoreState } from '../../model/store/storeState';
import { groupIdOf, isGroupRef } from '../../model/views/mapCards';
import { useInk } from '../../widgets/charts/useInk';
import { toolAreas } from '../controls/toolAreas';
import { WHOLE_CARD_HANDLE } from '../controls/wholeCardHandle';
import type { Box, Side } from '../edges/edgeGeometry';
import type { SizedBox } from '../layout/boxPlacement';
import { isAggregatePortId } from './groupCollapse';
import { GroupHoverBar, NetworkHoverBar } from './MapHoverBars';
import { edgePortLabelWidth, HIDDEN_PORTS_BAR_HEIGHT, NO_PORTS_LINE, sideLabelRoom } from './mapCardSizes';
import { useMapFlow } from './mapFlow';
import { MapConnectingContext, type MapGeometry, MapGeometryContext } from './mapGeometry';
import {
  CARD_HEADER_HEIGHT,
  type Port,
  type PortPlacement,
  type PortRole,
  portKey,
  portPoint,
} from './mapPorts';
import { tracePort } from './mapTrace';
import type { NetworkCardData } from './modelMapProjection';
import { NetworkCardHeader } from './NetworkCardHeader';
import { NetworkThumbnail } from './NetworkThumbnail';
import { PORT_NAME, PortHandle } from './PortHandle';
import { WHOLE_CARD } from './useLinkDrawing';

/**
 * `danger`, `brand` and `trace` are also the values that `outlineOf` returns, so a rename must
 * happen in both places. They set only `outline`, while `emphasised` sets border and shadow, so a
 * selected card can show a highlight as well. `--zmAccent` is set inline on the card's element,
 * and the header inherits it from there.
 */
const useStyles = makeStyles({
  card: {
    position: 'relative',
    boxSizing: 'border-box',
    borderRadius: '8px',
    border: '1.5px solid var(--colorNeutralStrokeAccessible)',
    background: 'color-mix(in srgb, var(--zmAccent) 5%, var(--colorNeutralBackground1))',
    boxShadow: 'inset 4px 0 0 var(--zmAccent), var(--shadow2)',
    outlineOffset: '2px',
    textAlign: 'left',
  },
  emphasised: {
    border: '2px solid var(--colorBrandStroke1)',
    boxShadow: 'inset 4px 0 0 var(--zmAccent), 0 0 0 3px var(--zmRing), var(--shadow8)',
  },
  danger: { outline: '3.5px solid var(--colorStatusDangerBorderActive)' },
  brand: { outline: '3.5px solid var(--colorBrandStroke1)' },
  trace: { outline: '2.5px dashed var(--colorBrandStroke1)' },
  empty: {
    position: 'absolute',
    left: '14px',
    right: '10px',
    top: `${CARD_HEADER_HEIGHT + 6}px`,
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    fontSize: '11px',
    lineHeight: '15px',
    fontStyle: 'italic',
    color: 'var(--colorNeutralForeground3)',
  },
  more: {
    position: 'absolute',
    inset: 'auto 0 0',
    boxSizing: 'border-box',
    height: `${HIDDEN_PORTS_BAR_HEIGHT}px`,
    borderTop: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '0 0 6px 6px',
    background: 'color-mix(in srgb, var(--zmAccent) 6%, var(--colorNeutralBackground1))',
    boxShadow: 'inset 4px 0 0 var(--zmAccent)',
    fontSize: '10.5px',
    lineHeight: '19px',
    fontWeight: 600,
    textAlign: 'center',
    color: 'var(--colorNeutralForeground3)',
  },
  // Lies over the card, unseen, and under its ports.
  wholeCard: {
    '&.react-flow__handle.react-flow__handle': {
      ...WHOLE_CARD_HANDLE,
      borderRadius: '8px',
      pointerEvents: 'all',
      cursor: 'crosshair',
      zIndex: 2,
    },
  },
});

interface NetworkCardProps {
  id: string;
  data: NetworkCardData;
  selected?: boolean;
  isConnectable?: boolean;
}

/** A network on the model map, or a collapsed group of networks. */
export const NetworkCard = memo(
  function NetworkCard({ id, data, selected = false, isConnectable = true }: NetworkCardProps) {
    const styles = useStyles();
    const ink = useInk();
    // The comparison given to `memo` covers props only. A new geometry, a change of the connecting
    // state or a new store result still renders the card again, because these arrive through
    // hooks.
    const geometry = useContext(MapGeometryContext);
    const flow = useMapFlow();
    const isConnecting = useContext(MapConnectingContext);
    // The selector yields a plain string or undefined, so a highlight elsewhere on the map leaves
    // this card's value equal to what it was.
    const outline = useModelStore((state) => outlineOf(state, id));
    // The buttons need build mode in every case. In the ribbon shell `showHoverActions` must be on
    // too; in other shells it makes no difference.
    const hasHoverBar = useModelStore(
      ({ showHoverActions, shell, usageMode }) =>
        (showHoverActions || shell !== 'ribbon') && isBuildMode(usageMode),
    );
    // Null while the pointer is off the card. The side is worked out once on entry and kept until
    // the pointer leaves, so the buttons do not change sides under the pointer.
    const [hoverSide, setHoverSide] = useState<'left' | 'right' | null>(null);
    const { isGroup, w, h, compact, hiddenIo, thumb } = data;
    // Keeping the same array between renders matters: the thumbnail is memoised and lists `names`
    // among its dependencies, so a fresh array would lay out its nodes again on every hover.
    const names = useMemo(() => sideNames(id, data, geometry), [id, data, geometry]);
    // Looks at the listed ports only. A network can be empty here and still have `hiddenIo` above
    // zero, which is why the line of text tells "no linked I/O" from "no I/O".
    const isEmpty = !data.inputs.length && !data.outputs.length;
    const HoverButtons = isGroup ? GroupHoverBar : NetworkHoverBar;
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: the map makes the card a control
      <div
        className={mergeClasses(
          styles.card,
          selected && styles.emphasised,
          outline && !(outline === 'trace' && selected) && styles[outline],
        )}
        data-emphasised={selected || undefined}
        style={{ width: w, height: h, '--zmAccent': ink(data.groupColor ?? data.color) } as CSSProperties}
        onMouseEnter={() => setHoverSide(freeSide(geometry, id, toolAreas(flow)))}
        onMouseLeave={() => setHoverSide(null)}
        onDoubleClick={(event) => openCard(event, id, !!isGroup)}
      >
        {!compact && thumb && (
          <NetworkThumbnail
            data={thumb}
            width={w}
            height={Math.max(0, h - CARD_HEADER_HEIGHT)}
            top={isEmpty ? NO_PORTS_LINE : 0}
            names={names}
          />
        )}
        <NetworkCardHeader data={data} />
        {isEmpty && (
          <div className={styles.empty}>
            {isGroup
              ? counted(data.memberCount ?? 0, 'network')
              : `${counted(data.nodeCount, 'node')} · ${hiddenIo ? 'no linked I/O' : 'no I/O'}`}
          </div>
        )}
        {geometry.linksCards && (
          <Handle id={WHOLE_CARD} type="source" position={Position.Right} className={styles.wholeCard} />
        )}
        <CardPorts id={id} data={data} geometry={geometry} connectable={isConnectable} />
        {!compact && hiddenIo > 0 && (
          <div
            className={styles.more}
            title={`${hiddenIo} more input/output ${hiddenIo > 1 ? 'nodes' : 'node'} not shown — open the network to see them all`}
          >
            +{hiddenIo} more I/O
          </div>
        )}
        {hoverSide && hasHoverBar && !isConnecting && <HoverButtons id={id} side={hoverSide} />}
      </div>
    );
  },
  (before, now) =>
    before.data === now.data &&
    before.selected === now.selected &&
    before.isConnectable === now.isConnectable,
);

/** How a highlight, a traced d-connection or the trace of a port marks the card. */
function outlineOf({ highlight, dcReach, mapTrace, model }: StoreState, id: string) {
  // Runs for each card's selector, so the usual case without any mark leaves before the search
  // through the groups.
  if (!highlight && !dcReach && !mapTrace) return undefined;
  // The card of a collapsed group shows how its networks are marked.
  const members = isGroupRef(id) && model.groups?.find((group) => group.id === groupIdOf(id))?.members;
  // `members` is false or undefined for a plain network, which then matches by its own id alone. A
  // collapsed group with members a and b is marked when the list holds b. A missing list counts as
  // empty, and null entries match nothing.
  const marks = (ids: readonly (string | null | undefined)[] = []) =>
    ids.some((marked) => marked === id || (members && !!marked && members.includes(marked)));
  const isLit = marks(highlight?.nodes);
  // The strongest mark wins. The focus of a highlight or of a d-connection is always danger; other
  // highlighted cards are danger only if the highlight is red, else brand. A trace shows only
  // where neither applies.
  if (marks([highlight?.focus, dcReach?.focus]) || (isLit && highlight?.red)) return 'danger';
  if (isLit || marks(dcReach?.networks)) return 'brand';
  return marks(mapTrace?.cards) ? 'trace' : undefined;
}

/** Room that the buttons beside a card take. */
const HOVER_BAR_ROOM = 40;

/** The right side, unless something lies there and nothing on the left. The tools would cover the buttons. */
function freeSide({ rects }: MapGeometry, id: string, tools: SizedBox[]): 'left' | 'right' {
  // Without a known box there is nothing to compare with, so the default side is used.
  const box = rects.get(id);
  if (!box) return 'right';
  const others = [...rects].flatMap(([other, rect]) => (other === id ? [] : rect));
  // Tool areas come as corner and size, and are turned into edges so that one overlap test serves
  // both them and the cards.
  const covers = tools.map(({ x, y, w, h }) => ({ minX: x, minY: y, maxX: x + w, maxY: y + h }));
  // Tests a strip 40 wide and as high as the card. The comparisons are strict, so touching does
  // not count: for a card ending at 300 the strip is 300 to 340, and a neighbour starting at 340
  // leaves it free while one at 339 takes it.
  const isTaken = (from: number, by: Box[]) =>
    by.some(
      ({ minX, minY, maxX, maxY }) =>
        minX < from + HOVER_BAR_ROOM && maxX > from && minY < box.maxY && maxY > box.minY,
    );
  const left = box.minX - HOVER_BAR_ROOM;
  // Tools on the left rule that side out first, even if the right is covered too. After that,
  // tools on the right force the left, whereas cards on the right do so only when no card lies on
  // the left.
  if (isTaken(left, covers)) return 'right';
  return isTaken(box.maxX, covers) || (isTaken(box.maxX, others) && !isTaken(left, others))
    ? 'left'
    : 'right';
}

/**
 * A group's card expands in place; a network's card becomes the active network before the
 * workspace switches to it. The id of a group's card is a reference, so `groupIdOf` has to turn it
 * into the id that the store action takes.
 */
function openCard(event: MouseEvent, id: string, isGroup: boolean) {
  event.stopPropagation();
  const { setGroupCollapsed, setActiveNetwork, setWorkspace } = useModelStore.getState();
  if (isGroup) return setGroupCollapsed(groupIdOf(id), false);
  setActiveNetwork(id);
  setWorkspace('network');
}

interface PortEntry {
  port: Port;
  role: PortRole;
  placement: PortPlacement;
}

/**
 * Inputs default to the left and outputs to the right. A port without a placement in the geometry
 * is spread evenly: three on a side sit at 0.25, 0.5 and 0.75, never on a corner. The role is part
 * of the lookup key, which keeps an input and an output with the same id apart.
 */
function portEntries(id: string, { inputs, outputs }: NetworkCardData, { ports }: MapGeometry): PortEntry[] {
  const entries = (list: Port[], role: PortRole, side: Side) =>
    list.map((port, i) => ({
      port,
      role,
      placement: ports.get(portKey(id, port.id, role)) ?? { side, frac: (i + 1) / (list.length + 1) },
    }));
  return [...entries(inputs, 'in', 'left'), ...entries(outputs, 'out', 'right')];
}

/** Where the names of the ports at the left and right lie, below the card's header. */
function sideNames(id: string, data: NetworkCardData, geometry: MapGeometry): Box[] {
  const entries = portEntries(id, data, geometry);
  return entries.flatMap(({ port: { name }, placement }) => {
    const { side } = placement;
    if (side === 'top' || side === 'bottom') return [];
    const width = sideLabelRoom([name]);
    // The drawing starts below the header, so the header's height comes off the y measured on the
    // whole card.
    const y = portPoint(data.w, data.h, placement)[1] - CARD_HEADER_HEIGHT;
    // Names at the left start at the inset and names at the right end at it. With a card 200 wide,
    // an inset of 10 and a name 60 wide, the boxes span 10 to 70 and 130 to 190.
    const x = side === 'left' ? PORT_NAME.inset : data.w - PORT_NAME.inset - width;
    return [{ minX: x, maxX: x + width, minY: y - PORT_NAME.height / 2, maxY: y + PORT_NAME.height / 2 }];
  });
}

interface CardPortsProps {
  id: string;
  data: NetworkCardData;
  geometry: MapGeometry;
  connectable: boolean;
}

function CardPorts({ id, data, geometry, connectable }: CardPortsProps) {
  const entries = portEntries(id, data, geometry);
  const onSide = (side: Side) => entries.filter(({ placement }) => placement.side === side);
  // Left and right labels share the room worked out from all names on their side. Along the top
  // and bottom the width is divided: 200 among 3 ports gives 66 - 8 = 58, and among 10 the floor
  // of 24 applies. The division is never by zero, since it is asked only for the side of an
  // existing port.
  const labelRoom = (side: Side) => {
    if (data.compact) return 0;
    if (side === 'left' || side === 'right') return sideLabelRoom(onSide(side).map(({ port }) => port.name));
    return Math.max(24, Math.floor(data.w / onSide(side).length) - 8);
  };
  return entries.map(({ port, role, placement }) => {
    const { side } = placement;
    const room = labelRoom(side);
    // Only here is the port's id also a node's id, which jumping and tracing both need. Other
    // ports get neither handler.
    const isNode = !data.isGroup && !isAggregatePortId(port.id);
    return (
      <PortHandle
        key={`${role} ${port.id}`}
        role={role}
        port={port}
        placement={placement}
        card={data}
        labelWidth={room}
        full={side === 'left' || side === 'right' || edgePortLabelWidth(port.name) <= room}
        connectable={connectable}
        onJump={isNode ? () => openPort(id, port.id) : undefined}
        onHover={isNode ? (over) => tracePort(over ? { networkId: id, nodeId: port.id } : null) : undefined}
      />
    );
  });
}

/**
 * The hover trace is cleared first, because React sends no mouse leave for a card that is removed
 * under the pointer, and the trace would then stay set.
 */
function openPort(networkId: string, nodeId: string) {
  tracePort(null);
  useModelStore.getState().goToNode(networkId, nodeId);
}
