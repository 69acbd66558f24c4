/*
 * Joins the parts of the map editor: it projects the model onto nodes and edges, hands them to
 * React Flow, and lays toolbars, menus, panels and dialogs over them. The hooks at the top run in
 * the order in which they need each other, the drawn map first, as most of the others take it. The
 * link that is open for editing is shared state: choosing a tool closes it, and the pointer and
 * link drawing hooks can set it. Two contexts carry the geometry and the state of connecting down
 * to the cards and edges.
 */
import '@xyflow/react/dist/base.css';
import { Button, makeStyles, mergeClasses, Spinner } from '@fluentui/react-components';
import { Background, Panel, ReactFlow, SelectionMode } from '@xyflow/react';
import { type CSSProperties, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { NetworkLink, Viewport } from '../../../common/document/documentTypes';
import { unlinkedInputsAndOutputs } from '../../model/links/networkLinkRules';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { useInk } from '../../widgets/charts/useInk';
import { useModelLocked } from '../../widgets/useModelLocked';
import { StickyNote } from '../cards/StickyNote';
import { CANVAS_AREA } from '../controls/CanvasPanel';
import { ADDING_KEYS, onFocusedKey, useCanvasFocus } from '../controls/cardKeys';
import { clickThroughBox } from '../controls/clickThroughBox';
import { keepTextUnselected } from '../controls/keepTextUnselected';
import { OverviewMap } from '../controls/OverviewMap';
import { type CanvasTool, useConnectKeys } from '../controls/useConnectKeys';
import { AddNetworkLinkDialog } from './links/AddNetworkLinkDialog';
import { LinkEditorPopover } from './links/LinkEditorPopover';
import { LinkKindLegend } from './links/LinkKindLegend';
import { unmarkedEnds } from './links/linkDraft';
import { ModelLinkEdge } from './links/ModelLinkEdge';
import { MapMenus } from './MapMenus';
import { MapToolbars } from './MapToolbars';
import { MAP_FIT_OPTIONS, useMapActions } from './mapActions';
import type { MapNode } from './mapFlow';
import { MapConnectingContext, MapGeometryContext } from './mapGeometry';
import { NetworkCard } from './NetworkCard';
import { AUDIT_WIDTH, UnconnectedIoPanel } from './UnconnectedIoPanel';
import { useLinkDrawing } from './useLinkDrawing';
import { useMapKeys } from './useMapKeys';
import { useMapPointer } from './useMapPointer';
import { type DrawnMap, useMapGeometry, useMapNodes, useMapProjection } from './useMapProjection';
import { useFirstFit, useFocusRequests, useGroupPlaces, useModelActionRequests } from './useMapRequests';

/**
 * Kept outside the component, as React Flow expects these tables to be the same object in each
 * render. The keys are the types that nodes and edges carry; MapOverview tests for networkCard
 * too.
 */
const MAP_NODE_TYPES = { networkCard: NetworkCard, stickyNote: StickyNote };
const MAP_EDGE_TYPES = { modelLink: ModelLinkEdge };
/**
 * React Flow holds the nodes itself and starts with none, whereas the edges are passed in afresh
 * from the drawn map.
 */
const NO_NODES: MapNode[] = [];
const NO_ATTRIBUTION = { hideAttribution: true };
const CONNECTION_LINE: CSSProperties = { stroke: 'var(--colorBrandStroke1)', strokeWidth: 2 };

/**
 * The layers build on each other: names of links at 1000, a hovered card at 1001, the line being
 * drawn at 1002, and the cover over all of them at 2000. The running dashes move by 11, the length
 * of one dash and gap (6 + 5), so each round ends where the next begins and no jump is seen. The
 * cover stays transparent during its delay of 400 ms because its fill mode also applies before the
 * start: a layout done in 300 ms never shows it.
 */
const useStyles = makeStyles({
  map: {
    outline: 'none',
    containerType: 'inline-size',
    containerName: CANVAS_AREA,
    background: 'var(--colorNeutralBackground3)',
    fontFamily: 'var(--fontFamilyBase)',
    // The buttons beside a card reach over its neighbours.
    '& .react-flow__node:hover': { zIndex: '1001 !important' },
    '& .react-flow__node:focus-visible': {
      outline: '2px solid var(--colorStrokeFocus2)',
      outlineOffset: '3px',
      borderRadius: '8px',
    },
    // Also over the card that it goes to.
    '& .react-flow__connectionline': { zIndex: 1002 },
    // Names of links reach over the cards between which there is no room for them, and lie on the lines of selected ones.
    '& .react-flow__edgelabel-renderer': { zIndex: 1000 },
    '& .react-flow__edge:focus-visible': { outline: 'none' },
    '& .react-flow__edge:focus-visible .react-flow__edge-path': {
      stroke: 'var(--colorStrokeFocus2) !important',
    },
    '& .react-flow__selection, & .react-flow__nodesselection-rect': {
      background: 'var(--zmRing)',
      border: '1px dashed var(--colorBrandStroke1)',
    },
    // While the user waits for figures they seem to run along the links.
    '&.zm-calc-flow .react-flow__edge-path': {
      strokeDasharray: '6 5 !important',
      animationName: { to: { strokeDashoffset: -11 } },
      animationDuration: '0.5s',
      animationTimingFunction: 'linear',
      animationIterationCount: 'infinite',
      '@media (prefers-reduced-motion: reduce)': { animationName: 'none' },
    },
  },
  cover: {
    position: 'absolute',
    inset: 0,
    zIndex: 2000,
    display: 'grid',
    placeItems: 'center',
    background: 'var(--colorNeutralBackground3)',
    // Most layouts are done before anyone could read it.
    animationName: { from: { opacity: 0 }, to: { opacity: 1 } },
    animationDuration: '1ms',
    animationDelay: '400ms',
    animationFillMode: 'both',
  },
  bar: {
    // Under the tools.
    '&.react-flow__panel': { margin: '52px 12px 12px' },
    display: 'flex',
    alignItems: 'center',
    gap: '10px',
    padding: '4px 6px 4px 12px',
    borderRadius: '6px',
    border: '1px solid var(--colorBrandStroke1)',
    background: 'var(--colorNeutralBackground1)',
    fontSize: '12px',
    boxShadow: 'var(--shadow8)',
  },
  refusal: {
    '&.react-flow__panel': { margin: '96px 0 0', zIndex: 7 },
    maxWidth: '380px',
    padding: '6px 12px',
    borderRadius: '6px',
    border: '1px solid var(--colorStatusDangerBorder1)',
    background: 'var(--colorStatusDangerBackground1)',
    color: 'var(--colorStatusDangerForeground1)',
    fontSize: '12px',
    lineHeight: '16px',
    boxShadow: 'var(--shadow8)',
  },
});

/** The map on which networks are arranged and linked. */
export function ModelMapEditor() {
  const styles = useStyles();
  // The link in the editor popover, or null when it is closed. The projection gets it as well, so
  // the drawn map can depend on it.
  const [openLink, setOpenLink] = useState<NetworkLink | null>(null);
  // Comes first because linksCards is needed for the geometry below. It gets the setter, so that a
  // change of tool can close the open link.
  const { tool, chooseTool, isFree, linksCards } = useMapTool(setOpenLink);
  const drawn = useMapProjection(openLink);
  useMapNodes(drawn);
  const geometry = useMapGeometry(drawn, linksCards);
  const actions = useMapActions(drawn);
  const audit = useAudit(drawn);
  const pointer = useMapPointer(setOpenLink);
  // A refusal from here is shown only while no link is open, so it does not compete with the
  // popover.
  const drawing = useLinkDrawing(setOpenLink);
  useFirstFit(drawn, actions);
  useGroupPlaces(drawn);
  // While the audit list is open, its width is handed over as space that the list takes from the
  // map; otherwise nothing is taken.
  useFocusRequests(drawn, audit.isOpen ? AUDIT_WIDTH : 0);
  // Requests from elsewhere get the same audit toggle as the toolbar button and the panel's close
  // button, so list and highlight change together whichever way is used.
  useModelActionRequests(drawn, actions, audit.toggle);
  useMapKeys();
  useNeedsCalcHighlight(drawn);
  // The same element is given to React Flow and to the focus hook. A tabIndex of -1 lets code
  // focus it without making it a stop for the Tab key.
  const area = useRef<HTMLDivElement>(null);
  useCanvasFocus(area);

  const theme = useModelStore((state) => state.theme);
  const showGrid = useModelStore((state) => state.showGrid);
  const interactive = useModelStore((state) => state.modelInteractive);
  const isBuilding = useModelStore(({ usageMode }) => isBuildMode(usageMode));
  const isLocked = useModelLocked();
  // Hidden in one case only: the shell is the ribbon and the canvas toolbars are switched off. In
  // other shells that setting has no effect.
  const showsTools = useModelStore((state) => state.showCanvasToolbars || state.shell !== 'ribbon');
  // Read once, when the map is mounted. keepViewport writes this value after each move, and
  // subscribing to it would redraw the editor each time for something that only matters at the
  // start. Null becomes undefined, which leaves React Flow its own default.
  const [startViewport] = useState(() => useModelStore.getState().modelViewport ?? undefined);
  // Dragging cards needs the select tool, while connecting is possible with either tool as long as
  // the map is free. Selecting depends on the canvas lock alone, so it also works outside build
  // mode. React Flow's own delete key is off, because it would take nodes from the flow without
  // telling the model. A movement under 4 pixels remains a click. The pointer and drawing handlers
  // are spread last and would replace props of the same name above.
  return (
    <MapGeometryContext value={geometry}>
      <MapConnectingContext value={drawing.isConnecting}>
        <ReactFlow
          ref={area}
          tabIndex={-1}
          className={mergeClasses(styles.map, isLocked && 'zm-calc-flow')}
          defaultNodes={NO_NODES}
          edges={drawn.edges}
          nodeTypes={MAP_NODE_TYPES}
          edgeTypes={MAP_EDGE_TYPES}
          defaultViewport={startViewport}
          minZoom={0.1}
          maxZoom={1}
          forceColorMode={theme}
          connectionRadius={40}
          connectOnClick={false}
          connectionLineStyle={CONNECTION_LINE}
          selectionMode={SelectionMode.Partial}
          multiSelectionKeyCode={ADDING_KEYS}
          deleteKeyCode={null}
          zoomOnDoubleClick={false}
          nodeDragThreshold={4}
          nodesDraggable={isFree && tool === 'select'}
          nodesConnectable={isFree}
          elementsSelectable={interactive}
          proOptions={NO_ATTRIBUTION}
          onMoveEnd={keepViewport}
          onKeyDown={onFocusedKey}
          onMouseDown={keepTextUnselected}
          onClick={clickThroughBox}
          {...pointer.handlers}
          {...drawing.handlers}
        >
          {showGrid && <Background gap={28} size={2} color="var(--zmGridDot)" bgColor="transparent" />}
          <MapOverview />
          <LinkKindLegend />
          {showsTools && (
            <MapToolbars
              tool={tool}
              onTool={chooseTool}
              actions={actions}
              wantsCompact={drawn.wantsCompact}
              unconnected={audit.entries.length}
              auditOpen={audit.isOpen}
              onAudit={audit.toggle}
            />
          )}
          {tool === 'connect' && isBuilding && <ConnectBar />}
          {openLink && <LinkEditorPopover link={openLink} onClose={() => setOpenLink(null)} />}
          {audit.isOpen && <UnconnectedIoPanel entries={audit.entries} onClose={audit.toggle} />}
          {drawing.refusal && !openLink && (
            <Panel position="top-center" className={styles.refusal} role="alert">
              {drawing.refusal}
            </Panel>
          )}
          {pointer.menu && <MapMenus request={pointer.menu} drawn={drawn} onClose={pointer.closeMenu} />}
        </ReactFlow>
        {drawn.isLayingOut && (
          <div className={styles.cover}>
            <Spinner label="Laying out the model…" />
          </div>
        )}
      </MapConnectingContext>
    </MapGeometryContext>
  );
}

/**
 * Holds the chosen tool and works out what it permits at the moment. The parameter accepts null
 * only, as this hook closes links and never opens one.
 */
function useMapTool(openLink: (link: null) => void) {
  const [tool, setTool] = useState<CanvasTool>('select');
  const isLocked = useModelLocked();
  // Free means build mode, a canvas the user has not locked, and a model that is not locked; if
  // one of them is missing, nothing can be moved or connected.
  const isFree = useModelStore(
    ({ usageMode, modelInteractive }) => isBuildMode(usageMode) && modelInteractive && !isLocked,
  );
  // Used by the toolbar and by the keys alike, so an open link editor closes whichever way the
  // tool is chosen.
  const chooseTool = (chosen: CanvasTool) => {
    setTool(chosen);
    openLink(null);
  };
  useConnectKeys(tool, isFree, chooseTool);
  // The tool stays 'connect' when the map stops being free, so linksCards checks both: it goes off
  // during a lock and comes back after it without the tool being chosen again.
  return { tool, chooseTool, isFree, linksCards: isFree && tool === 'connect' };
}

/**
 * Called when a pan or zoom has ended and not during it, so the store is written once for each
 * movement.
 */
function keepViewport(_: unknown, viewport: Viewport) {
  useModelStore.getState().setModelViewport(viewport);
}

/** Networks that need calculating stay lit, and go out when they are calculated. */
function useNeedsCalcHighlight({ model }: DrawnMap) {
  // What needs calculating depends on the model and on the active case, so a change of either
  // works the highlight out again, as does mounting the map.
  const caseId = useModelStore((state) => state.activeCaseId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is told again when one of them changes
  useEffect(() => useModelStore.getState().recomputeNeedsCalcHighlight(), [model, caseId]);
}

/** The inputs and outputs that no link serves; while they are listed, their networks are lit. */
function useAudit({ model }: DrawnMap) {
  const [isOpen, setOpen] = useState(false);
  // Worked out even while the list is closed, since the toolbar shows the number. Searching again
  // only for a new model keeps pans and selections from repeating it.
  const entries = useMemo(() => unlinkedInputsAndOutputs(model), [model]);
  // Highlight and list change in one step: opening lights the networks, closing clears the
  // highlight. It has to be made anew when the entries change, or it would light networks from an
  // earlier state of the model.
  const toggle = useCallback(() => {
    const { setHighlight, clearHighlight } = useModelStore.getState();
    if (isOpen) clearHighlight();
    else setHighlight([...new Set(entries.map(({ netId }) => netId))], [], null);
    // Entries are inputs and outputs, so a network with three unlinked ones occurs three times;
    // the set passes its id once.
    setOpen(!isOpen);
  }, [isOpen, entries]);
  return { isOpen, entries, toggle };
}

/**
 * Defined outside the component, so that the overview gets the same function in each render.
 */
const mapFit = () => MAP_FIT_OPTIONS;

function MapOverview() {
  const ink = useInk();
  // Returns the colouring function itself, which is made anew only when the ink changes and thus
  // stays the same prop between renders.
  const colorOf = useMemo(
    () => (node: unknown) => {
      // The overview passes nodes untyped. Checking the type first matters, because only the data
      // of a network card is asked for a colour; notes get a neutral one.
      const { type, data } = node as MapNode;
      const color =
        type === 'networkCard' ? ink(data.groupColor ?? data.color) : 'var(--colorNeutralStroke1)';
      // Mixing half and half with transparent leaves the hue and halves the opacity, so a solid
      // colour ends at 50%. The colour of a group goes before that of the network.
      return `color-mix(in srgb, ${color} 50%, transparent)`;
    },
    [ink],
  );
  return <OverviewMap colorOf={colorOf} fitOptions={mapFit} />;
}

/**
 * Shown only in build mode with the connect tool. The state of the dialog lives here, so leaving
 * the tool takes an open dialog away together with the bar.
 */
function ConnectBar() {
  const { bar } = useStyles();
  // Chooses between the two hints: when unmarkedEnds finds nothing, the user is told to drag from
  // node to node, otherwise from card to card.
  const isMarked = useModelStore(({ model }) => !unmarkedEnds(model));
  const [choosing, setChoosing] = useState(false);
  return (
    <Panel position="top-center" className={mergeClasses('zm-canvas-tools', bar)}>
      {isMarked
        ? 'Drag an output node onto an input node to connect'
        : 'Drag from card to card to choose nodes'}
      <Button size="small" appearance="primary" onClick={() => setChoosing(true)}>
        Add link…
      </Button>
      {choosing && <AddNetworkLinkDialog onClose={() => setChoosing(false)} />}
    </Panel>
  );
}
