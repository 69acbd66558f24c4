/*
 * Puts the editable drawing of the active network on screen, with its tools, menus, panels and
 * overview map. NetworkGraphEditor is where it comes together: hooks turn the projected network
 * into flow elements, a viewport, actions and handler sets, and one ReactFlow element takes them.
 * The order of the hooks matters, since later ones take what earlier ones return. React Flow holds
 * its own nodes and edges after the first render, while tool, theme and focus come from the model
 * store. Smaller components subscribe to that store themselves.
 */
import '@xyflow/react/dist/base.css';
import { Button, makeStyles, mergeClasses, shorthands } from '@fluentui/react-components';
import { LockClosedRegular, LockOpenRegular } from '@fluentui/react-icons';
import {
  Background,
  ConnectionLineType,
  ConnectionMode,
  Panel,
  ReactFlow,
  ReactFlowProvider,
  SelectionMode,
  useReactFlow,
} from '@xyflow/react';
import { type CSSProperties, useEffect, useMemo, useRef, useState } from 'react';
import type { Network } from '../../../common/document/documentTypes';
import { DynamicNetworkPanel } from '../../dynamic/panel/DynamicNetworkPanel';
import { AnalysisNetworkFooter } from '../../dynamic/series/AnalysisNetworkFooter';
import { SeriesOverTimePanel } from '../../dynamic/series/SeriesOverTimePanel';
import { BRAND_BLUE } from '../../kit/charts/displayColours';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import { GeneratedNetworkCard } from '../../learning/compare/GeneratedNetworkCard';
import { useModelStore } from '../../model/store/modelStore';
import { useInk } from '../../widgets/charts/useInk';
import { NodeNameWithId, nameWithId } from '../../widgets/pickers/NodeNameWithId';
import { NodeCard } from '../cards/NodeCard';
import { StickyNote } from '../cards/StickyNote';
import { CANVAS_AREA, CanvasPanel } from '../controls/CanvasPanel';
import { ADDING_KEYS, isMoveKey, onFocusedKey, useCanvasFocus } from '../controls/cardKeys';
import { clickThroughBox } from '../controls/clickThroughBox';
import { keepTextUnselected } from '../controls/keepTextUnselected';
import { OverviewMap } from '../controls/OverviewMap';
import { CanvasControlButton, ZoomButtons } from '../controls/ZoomButtons';
import { ConfounderEdge } from '../edges/ConfounderEdge';
import { FloatingEdge } from '../edges/FloatingEdge';
import { useCanvasPictures } from '../export/useCanvasPictures';
import { AddLinkDialog } from './AddLinkDialog';
import { CanvasToolbar } from './CanvasToolbar';
import { CanvasToolPanel } from './CanvasToolPanel';
import { CausalToolbar } from './CausalToolbar';
import { CreateNodeMenu } from './CreateNodeMenu';
import { useCanvasActions, useGraphActionRequests } from './canvasActions';
import { DetailContext, useDrawingDetail } from './drawingDetail';
import { EmptyCanvas } from './EmptyCanvas';
import { FarView } from './FarView';
import type { FlowNode } from './flowElements';
import { InfluenceLegend } from './InfluenceLegend';
import { NodeMenu } from './NodeMenu';
import { PaneMenu } from './PaneMenu';
import { ShownCasesLegend } from './ShownCasesLegend';
import { useArcInfluence } from './useArcInfluence';
import { useCanvasKeys } from './useCanvasKeys';
import { useCanvasMenus } from './useCanvasMenus';
import { type DrawnNetwork, useCanvasProjection } from './useCanvasProjection';
import { useCanvasSelection } from './useCanvasSelection';
import { CANVAS_FIT_OPTIONS, openNetworkFit, useCanvasViewport } from './useCanvasViewport';
import { useConnectTool } from './useConnectTool';
import { useEditGates } from './useEditGates';
import { useFlowElements } from './useFlowElements';

/**
 * The keys are the type values that flow elements carry; FarView and NetworkOverview test for some
 * of the same names. Both maps stand outside the component because React Flow warns when it gets a
 * new object on a render.
 */
export const NODE_TYPES = { bnNode: NodeCard, stickyNote: StickyNote };
export const EDGE_TYPES = { floating: FloatingEdge, confounder: ConfounderEdge };
/**
 * Fixed objects, so that these props stay the same from render to render.
 */
const NO_ATTRIBUTION = { hideAttribution: true };
const CONNECTION_LINE: CSSProperties = { stroke: 'var(--colorBrandStroke1)', strokeWidth: 2 };

/** Where a narrow canvas leaves no room between the tools. */
const UNDER_TOOLS = { marginTop: '36px', '::after': { minWidth: '42px' } };

const useStyles = makeStyles({
  canvas: {
    containerType: 'inline-size',
    containerName: CANVAS_AREA,
    outline: 'none',
    background: 'var(--colorNeutralBackground3)',
    fontFamily: 'var(--fontFamilyBase)',
    // The hover bar and the problem badge of a card reach over its neighbours.
    '& .react-flow__node:hover': { zIndex: '1001 !important' },
    // The mark of a common cause runs straight across cards, and would take their clicks when one end is selected.
    '& .react-flow__edges > svg:has(> .react-flow__edge-confounder)': { zIndex: '0 !important' },
    '& .react-flow__node:focus-visible': {
      outline: '2px solid var(--colorStrokeFocus2)',
      outlineOffset: '3px',
      borderRadius: '6px',
    },
    '& .react-flow__edge:focus-visible': { outline: 'none' },
    '& .react-flow__edge:focus-visible path:first-of-type': {
      stroke: 'var(--colorStrokeFocus2) !important',
      strokeWidth: '4px !important',
    },
    '& .react-flow__selection, & .react-flow__nodesselection-rect': {
      background: 'var(--zmRing)',
      border: '1px dashed var(--colorBrandStroke1)',
    },
    // While the view is dragged nothing below the pointer is looked for.
    '& .react-flow__pane.dragging::after': { content: '""', position: 'absolute', inset: 0, zIndex: 2000 },
    // The connect tool draws from anywhere on a card to anywhere on another.
    '&.zm-connecting .react-flow__handle.zm-whole-card': {
      pointerEvents: 'all',
      cursor: 'crosshair',
      zIndex: 2,
    },
    '&.zm-connecting .zm-card:hover': { boxShadow: '0 0 0 2px var(--colorBrandStroke1)' },
    // Where the link may not end.
    '&.zm-connecting .zm-whole-card.connectingto:not(.valid, .connectingfrom)': {
      cursor: 'not-allowed',
      borderRadius: '6px',
      boxShadow: '0 0 0 4px var(--colorStatusDangerForeground1)',
    },
    // It would lie over the cards that the line goes to.
    '&.zm-connecting .zm-hover-bar': { display: 'none' },
    // From far away the cards only take the pointer.
    '&.zm-far .zm-card': { boxShadow: 'none', background: 'none', ...shorthands.borderColor('transparent') },
    '&.zm-far .zm-card > *:not(.react-flow__handle)': { display: 'none' },
    '&.zm-colour-paint .react-flow__node-bnNode': { cursor: 'copy' },
  },
  header: {
    // The kit's own centring leaves only half the width.
    '&.react-flow__panel': {
      left: 0,
      right: 0,
      margin: '10px 15px',
      transform: 'none',
      pointerEvents: 'none',
    },
    containerType: 'inline-size',
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'center',
    gap: '4px',
    '& > *': { pointerEvents: 'auto' },
  },
  // The name stands in the middle, and a long one further left: the tools lie at both sides.
  nameLine: {
    display: 'flex',
    width: '100%',
    // What follows keeps clear of the tools too.
    paddingBottom: '4px',
    '&&': { pointerEvents: 'none' },
    '::before': { content: '""', flex: '1 0 0', minWidth: '42px' },
    '::after': { content: '""', flex: '1 0 0', minWidth: '290px' },
    '@container (width <= 460px)': UNDER_TOOLS,
  },
  // Hidden nodes have a menu there too.
  besideMoreTools: {
    '::after': { minWidth: '376px' },
    '@container (width <= 540px)': UNDER_TOOLS,
  },
  // Wider than most names.
  withBanner: { '@container (width <= 760px)': UNDER_TOOLS },
  name: {
    minWidth: 0,
    maxWidth: '440px',
    pointerEvents: 'auto',
    // As high as the tools beside it.
    padding: '6px 10px',
    borderRadius: '6px',
    border: '1px solid var(--colorNeutralStroke2)',
    background: 'var(--colorNeutralBackground1)',
    boxShadow: 'var(--shadow2)',
    fontWeight: 600,
  },
  note: { padding: '4px 10px', fontSize: '12px', fontWeight: 400, maxWidth: '100%' },
  banner: {
    flexShrink: 0,
    // A card below it can still be dragged from.
    pointerEvents: 'none',
    '& > button': { pointerEvents: 'auto' },
    display: 'flex',
    alignItems: 'center',
    gap: '10px',
    padding: '4px 6px 4px 12px',
    borderRadius: '6px',
    border: '1px solid var(--colorBrandStroke1)',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground1)',
    fontSize: '12px',
    boxShadow: 'var(--shadow8)',
  },
});

/** The drawing of the active network, on which it is edited. */
export function NetworkCanvas({ id }: { id?: string }) {
  // The editor calls useReactFlow next to the ReactFlow element, not inside it, so the provider
  // has to stand one component higher.
  return (
    <ReactFlowProvider>
      <NetworkGraphEditor id={id} />
    </ReactFlowProvider>
  );
}

function NetworkGraphEditor({ id }: { id?: string }) {
  const styles = useStyles();
  const drawn = useCanvasProjection();
  // isWhole goes into the choice of detail and also switches off onlyRenderVisibleElements below,
  // so that cards outside the view are rendered too.
  const { pictures, isWhole } = useCanvasPictures(drawn.cases);
  const detail = useDrawingDetail(isWhole);
  const influence = useArcInfluence(drawn.edges.length > 0);
  // first goes in as defaultNodes and defaultEdges, which React Flow takes as a starting state;
  // later changes have to reach it by another way than these props. edges is the list that the
  // actions and the far view work with.
  const { first, edges } = useFlowElements(drawn, detail === 'far', influence.edges);
  const { startViewport, requestFit, keepViewport } = useCanvasViewport(drawn);
  const actions = useCanvasActions(edges, requestFit);
  useGraphActionRequests(actions, pictures);
  const connecting = useConnectTool();
  // Needs endConnecting, so the connect tool has to be set up before it.
  const selection = useCanvasSelection(drawn, connecting.endConnecting);
  // screenToFlowPosition takes pan and zoom into account: at zoom 2 with no pan, a point 100 px
  // from the canvas edge lies at 50 in the drawing.
  const menu = useCanvasMenus(useReactFlow().screenToFlowPosition);
  useCanvasKeys(!!(connecting.createNode || menu.request), pictures);
  // One ref serves the size watch, the focus hook and the ReactFlow element, so all three mean the
  // same div.
  const area = useCanvasSize();
  useCanvasFocus(area);
  useConnectionTrace();

  const theme = useModelStore((state) => state.theme);
  const showGrid = useModelStore((state) => state.showGrid);
  const tool = useModelStore((state) => state.graphTool);
  const painting = useModelStore((state) => state.colourPainting);
  // Hidden only in the ribbon shell with the toolbars turned off; in another shell they show
  // whatever that setting says.
  const showsTools = useModelStore((state) => state.showCanvasToolbars || state.shell !== 'ribbon');
  // These gates differ in reach: canEditStructure decides on the lock button and isLocked stops
  // dragging. calculating holds cards still without touching nodesDraggable, by an endless drag
  // threshold and by stopping move keys in the capture phase, before a focused card can hear them.
  const { canEditStructure, isLocked, calculating } = useEditGates();
  // The handler sets are spread last, so a handler of the same name in one of them would replace
  // the one written above it, and a later set an earlier one. With deleteKeyCode null React Flow
  // deletes nothing by key itself. The panels keyed by network id are built anew when another
  // network opens, so their local state does not pass over; the word series keeps the keys of the
  // two neighbours apart. A menu request with a nodeId opens the node menu, one without it the
  // pane menu.
  return (
    <DetailContext value={detail}>
      <ReactFlow
        id={id}
        ref={area}
        tabIndex={-1}
        className={mergeClasses(
          styles.canvas,
          tool === 'connect' && 'zm-connecting',
          painting && 'zm-colour-paint',
          selection.isBoxDragged && 'zm-selection-drag',
          calculating && 'zm-calc-flow',
          detail === 'far' && 'zm-far',
        )}
        defaultNodes={first.nodes}
        defaultEdges={first.edges}
        nodeTypes={NODE_TYPES}
        edgeTypes={EDGE_TYPES}
        defaultViewport={startViewport}
        minZoom={CANVAS_FIT_OPTIONS.minZoom}
        maxZoom={CANVAS_FIT_OPTIONS.maxZoom}
        forceColorMode={theme}
        connectionMode={ConnectionMode.Loose}
        // A mere press on a card links it to nothing, not to itself either.
        connectionDragThreshold={8}
        connectionLineStyle={CONNECTION_LINE}
        connectionLineType={ConnectionLineType.Straight}
        selectionMode={SelectionMode.Partial}
        multiSelectionKeyCode={ADDING_KEYS}
        deleteKeyCode={null}
        zoomOnDoubleClick={false}
        // They are raised already, to just below a selected card and what hangs on it.
        elevateEdgesOnSelect={false}
        nodesDraggable={!isLocked && tool === 'select'}
        // With the settings for it each card would be drawn anew when a calculation begins, and when it ends.
        nodeDragThreshold={calculating ? Number.POSITIVE_INFINITY : 1}
        onKeyDownCapture={(event) => calculating && isMoveKey(event) && event.stopPropagation()}
        proOptions={NO_ATTRIBUTION}
        onlyRenderVisibleElements={!isWhole}
        onMoveEnd={keepViewport}
        onKeyDown={onFocusedKey}
        onMouseDown={keepTextUnselected}
        onClick={clickThroughBox}
        {...menu.handlers}
        {...connecting.handlers}
        {...selection.handlers}
      >
        {showGrid && <Background gap={28} size={2} color="var(--zmGridDot)" bgColor="transparent" />}
        <FarView edges={edges} />
        <NetworkOverview />
        <ShownCasesLegend cases={drawn.cases} />
        <EmptyCanvas />
        <InfluenceLegend influence={influence} />
        <Panel position="top-center" className={styles.header}>
          {drawn.network && <HeaderLine network={drawn.network} />}
          <OtherCaseNote cases={drawn.cases} />
          {drawn.network && <GeneratedNetworkCard networkId={drawn.network.id} />}
          {drawn.network?.kind === 'causal' && <CausalToolbar networkId={drawn.network.id} />}
          {drawn.network?.kind === 'dynamic' && (
            <DynamicNetworkPanel key={drawn.network.id} networkId={drawn.network.id} />
          )}
          {drawn.network && (
            <SeriesOverTimePanel key={`series ${drawn.network.id}`} networkId={drawn.network.id} />
          )}
          {drawn.network?.derivedFrom && <AnalysisNetworkFooter networkId={drawn.network.id} />}
        </Panel>
        {showsTools && (
          <>
            <CanvasToolPanel />
            <CanvasToolbar actions={actions} pictures={pictures} requestFit={requestFit} />
            <CanvasPanel position="bottom-left">
              <ZoomButtons fitOptions={openNetworkFit} />
              {canEditStructure && <LockButton />}
            </CanvasPanel>
          </>
        )}
        {menu.request &&
          ('nodeId' in menu.request ? (
            <NodeMenu {...menu.request} pictures={pictures} onClose={menu.close} />
          ) : (
            <PaneMenu {...menu.request} onClose={menu.close} />
          ))}
        {connecting.createNode && (
          <CreateNodeMenu
            request={connecting.createNode}
            onClose={connecting.closeCreateNode}
            onCreated={connecting.endConnecting}
          />
        )}
      </ReactFlow>
    </DetailContext>
  );
}

/** Tells the store how large the view is: it places new nodes in its middle. */
function useCanvasSize() {
  const area = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const observer = new ResizeObserver(([{ contentRect }]) => {
      const { width, height } = contentRect;
      // A canvas that is not displayed measures 0 by 0; the last real size then stays in the
      // store.
      if (width > 0 && height > 0) useModelStore.getState().setNetCanvasSize({ width, height });
    });
    // The effect runs after the first commit, when the ref is filled, and its empty dependency
    // list watches that one div until unmounting. The element with this ref therefore has to be
    // rendered from the start.
    observer.observe(area.current!);
    return () => observer.disconnect();
  }, []);
  return area;
}

/** What is d-connected with a node changes with the network and the findings. */
function useConnectionTrace() {
  const model = useModelStore((state) => state.model);
  const caseId = useModelStore((state) => state.activeCaseId);
  const focus = useModelStore((state) => state.dcFocus);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is told again when one of them changes
  useEffect(() => {
    // Without a focus node there is nothing to trace. The recomputation must leave model,
    // activeCaseId and dcFocus as they are, or the effect would set itself off again.
    if (focus) useModelStore.getState().recomputeDConnected();
  }, [model, caseId, focus]);
}

function NetworkOverview() {
  const ink = useInk();
  // Keeps one function until ink changes, so that the map gets an equal prop on the renders in
  // between.
  const colorOf = useMemo(
    () => (node: unknown) => {
      const { data, type } = node as FlowNode;
      // A card's own colour comes before its chart colour; nodes of another type have none here
      // and get the brand blue.
      const own = type === 'bnNode' ? data.color || data.chartColor : undefined;
      return `color-mix(in srgb, ${ink(own ?? BRAND_BLUE)} 50%, transparent)`;
    },
    [ink],
  );
  return <OverviewMap colorOf={colorOf} fitOptions={openNetworkFit} />;
}

/** Between the tools: the network's name, or what the connect tool waits for. */
function HeaderLine({ network }: { network: Network }) {
  const styles = useStyles();
  const isConnecting = useModelStore((state) => state.graphTool === 'connect');
  // Only an explicit false counts as hidden; a missing graphics record or flag means visible. One
  // hidden node is enough to widen the room kept on the right from 290 to 376 px.
  const hasHidden = network.nodes.some(({ graphics }) => graphics?.visible === false);
  return (
    <div
      className={mergeClasses(
        styles.nameLine,
        hasHidden && styles.besideMoreTools,
        isConnecting && styles.withBanner,
      )}
    >
      {isConnecting ? <ConnectBanner /> : <NetworkName network={network} />}
    </div>
  );
}

function NetworkName({ network: { name, id } }: { network: Network }) {
  return (
    <DelayedTooltip content={nameWithId({ name, id })}>
      <div className={useStyles().name}>
        <NodeNameWithId name={name} id={id} />
      </div>
    </DelayedTooltip>
  );
}

/** The user can leave the active case out; its name in the toolbar would then stand for the figures of another. */
function OtherCaseNote({ cases }: Pick<DrawnNetwork, 'cases'>) {
  const styles = useStyles();
  const activeCaseId = useModelStore((state) => state.activeCaseId);
  // Silent without shown cases too, since there are then no figures to mistake. With cards for A
  // and B while C is active, it reads "The cards show A, B, not the active case".
  if (!cases.length || cases.some(({ id }) => id === activeCaseId)) return null;
  return (
    <div className={mergeClasses(styles.name, styles.note)}>
      The cards show {cases.map(({ id }) => id).join(', ')}, not the active case
    </div>
  );
}

function LockButton() {
  // The icon shows the present state and the tip what a click will do: while interactive, an open
  // lock and the offer to lock.
  const interactive = useModelStore((state) => state.graphInteractive);
  return (
    <CanvasControlButton
      tip={interactive ? 'Lock canvas (disable dragging)' : 'Unlock canvas'}
      icon={interactive ? <LockOpenRegular /> : <LockClosedRegular />}
      onClick={useModelStore.getState().toggleGraphInteractive}
    />
  );
}

function ConnectBanner() {
  const { banner } = useStyles();
  // Lives in the banner, so leaving the connect tool removes an open dialog along with it. The
  // dialog is mounted anew on each opening and so starts with fresh local state.
  const [choosing, setChoosing] = useState(false);
  return (
    <div className={mergeClasses('zm-canvas-tools zm-connect-bar', banner)}>
      Drag from a parent node onto a child to connect
      <Button size="small" appearance="primary" onClick={() => setChoosing(true)}>
        Add link
      </Button>
      {choosing && <AddLinkDialog onClose={() => setChoosing(false)} />}
    </div>
  );
}
