/*
 * Lays out the buttons in the corners of the map: tools at the top left, layout and display at the
 * top right, zoom and lock at the bottom left. The chosen tool and the state of the audit belong
 * to the parent and come in as props with callbacks; grid, direction, compactness and the canvas
 * lock are in the model store. Whatever touches the drawn map goes through the given actions.
 */
import {
  AddSquareRegular,
  CopyRegular,
  CursorRegular,
  FlowRegular,
  GridDotsRegular,
  ImageRegular,
  LockClosedRegular,
  LockOpenRegular,
  PlugDisconnectedRegular,
  SquareMultipleRegular,
} from '@fluentui/react-icons';
import { useNodesStore, useReactFlow } from '@xyflow/react';
import { CanvasMenu, ChoiceItem } from '../../kit/controls/CanvasMenu';
import { IconButton } from '../../kit/controls/IconButton';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { useModelLocked } from '../../widgets/useModelLocked';
import { ArrangeMenu } from '../controls/ArrangeMenu';
import { CanvasPanel, PanelLine } from '../controls/CanvasPanel';
import { EdgeStyleMenu } from '../controls/EdgeStyleMenu';
import { LayoutButtons } from '../controls/LayoutButtons';
import { LayoutMenu } from '../controls/LayoutMenu';
import type { CanvasTool } from '../controls/useConnectKeys';
import { CanvasControlButton, ZoomButtons } from '../controls/ZoomButtons';
import { copyDiagnostics, MAP_FIT_OPTIONS, type MapActions } from './mapActions';
import { pasteNetworks } from './mapClipboard';

/**
 * The tool and its callback go to the panel at the top left, all the rest is spread into the
 * toolbar at the top right.
 */
interface MapToolbarsProps {
  tool: CanvasTool;
  onTool(tool: CanvasTool): void;
  actions: MapActions;
  wantsCompact: boolean;
  /** How many inputs and outputs no link serves. */
  unconnected: number;
  auditOpen: boolean;
  onAudit(): void;
}

/** The buttons in the corners of the map. */
export function MapToolbars({ tool, onTool, ...props }: MapToolbarsProps) {
  // The user's own lock of the canvas. It decides the icon and tip of the button here, which name
  // what a press will do, while the icon shows the present state.
  const interactive = useModelStore((state) => state.modelInteractive);
  return (
    <>
      <ToolPanel tool={tool} onTool={onTool} />
      <MapToolbar {...props} />
      <CanvasPanel position="bottom-left">
        <ZoomButtons fitOptions={() => MAP_FIT_OPTIONS} />
        <CanvasControlButton
          tip={interactive ? 'Lock canvas (disable dragging & selection)' : 'Unlock canvas'}
          icon={interactive ? <LockOpenRegular /> : <LockClosedRegular />}
          onClick={useModelStore.getState().toggleModelInteractive}
        />
      </CanvasPanel>
    </>
  );
}

/**
 * Selecting is offered in each mode, connecting and adding in build mode only. Pressing Connect
 * while it is chosen goes back to Select, so one of the two tools is chosen at all times.
 */
function ToolPanel({ tool, onTool }: Pick<MapToolbarsProps, 'tool' | 'onTool'>) {
  const isBuilding = useModelStore((state) => isBuildMode(state.usageMode));
  // Not the same as the lock button of the canvas, which toggles modelInteractive: this one
  // disables connecting and adding, but leaves Select free to be chosen.
  const isLocked = useModelLocked();
  return (
    <CanvasPanel position="top-left" vertical>
      <IconButton
        tip="Move & select — drag to pan, Shift+drag to select an area"
        name="Move & select tool"
        pressed={tool === 'select'}
        icon={<CursorRegular />}
        onClick={() => onTool('select')}
      />
      {isBuilding && (
        <>
          <IconButton
            tip="Connect networks — drag from an output node onto an input node"
            name="Connect tool"
            pressed={tool === 'connect'}
            icon={<FlowRegular />}
            disabledFocusable={isLocked}
            onClick={() => onTool(tool === 'connect' ? 'select' : 'connect')}
          />
          <PanelLine vertical />
          <CanvasMenu name="Add network" tip="Add a network" icon={<AddSquareRegular />} disabled={isLocked}>
            <ChoiceItem onClick={() => useModelStore.getState().openGallery()}>Add network…</ChoiceItem>
            <ChoiceItem onClick={() => pasteNetworks()}>Paste network</ChoiceItem>
          </CanvasMenu>
        </>
      )}
    </CanvasPanel>
  );
}

/**
 * The right-hand toolbar keeps no state; its pressed buttons mirror the store or the props. Laying
 * out, arranging and exporting are left to the actions, as they concern the map as drawn.
 */
function MapToolbar({
  actions,
  wantsCompact,
  unconnected,
  auditOpen,
  onAudit,
}: Omit<MapToolbarsProps, 'tool' | 'onTool'>) {
  // Counts what is both selected and visible: with three selected nodes of which one is hidden, it
  // is 2. Counting inside the selector yields a number, so moving a node does not redraw the
  // toolbar as long as the count stays.
  const selected = useNodesStore(({ nodes }) =>
    nodes.reduce((sum, node) => sum + (node.selected && !node.hidden ? 1 : 0), 0),
  );
  const direction = useModelStore((state) => state.modelDirection);
  const showGrid = useModelStore((state) => state.showGrid);
  // Actions are taken without subscribing, unlike the two values above, which have to redraw the
  // buttons when they change.
  const { toggleGrid, setModelCompact } = useModelStore.getState();
  return (
    <CanvasPanel position="top-right">
      <LayoutMenu
        direction={direction}
        tip={(label) => `Auto-layout: ${label} — arrange the whole map`}
        onLayout={actions.layout}
        onTidy={actions.tidy}
      />
      <ArrangeMenu selected={selected} boxes="cards" onArrange={actions.arrange} />
      <PanelLine />
      <SavedLayoutButtons actions={actions} />
      <PanelLine />
      <IconButton
        tip={showGrid ? 'Hide background grid' : 'Show background grid'}
        name="Toggle background grid"
        pressed={showGrid}
        icon={<GridDotsRegular />}
        onClick={toggleGrid}
      />
      <EdgeStyleMenu />
      <IconButton
        tip={
          wantsCompact
            ? 'Compact cards (dots only; zoom in for detail) — click for full'
            : 'Full cards (named ports) — click for compact'
        }
        name="Toggle compact cards"
        pressed={wantsCompact}
        icon={<SquareMultipleRegular />}
        onClick={() => setModelCompact(wantsCompact ? 'full' : 'compact')}
      />
      <PanelLine />
      <IconButton
        tip={
          unconnected
            ? `${unconnected} unconnected input/output node(s) — click to list`
            : 'Check for unconnected input/output nodes'
        }
        name="Find unconnected input/output nodes"
        pressed={auditOpen}
        icon={<PlugDisconnectedRegular />}
        onClick={onAudit}
      />
      <PanelLine />
      <IconButton
        tip="Copy calculation diagnostics for ALL networks (tab-separated — paste into a spreadsheet). DD and TRAVEX, with ± sampling error."
        name="Copy calculation diagnostics for all networks"
        icon={<CopyRegular />}
        onClick={copyDiagnostics}
      />
      <CanvasMenu name="Export model as image" tip="Export the Model as an image" icon={<ImageRegular />}>
        <ChoiceItem onClick={() => actions.savePicture('svg')}>SVG (vector)</ChoiceItem>
        <ChoiceItem onClick={() => actions.savePicture('png')}>PNG (image)</ChoiceItem>
      </CanvasMenu>
    </CanvasPanel>
  );
}

/**
 * A component of its own, so that the flow instance and the check for a saved layout are used only
 * where they are needed. useReactFlow works only below a ReactFlowProvider.
 */
function SavedLayoutButtons({ actions }: { actions: MapActions }) {
  const view = useReactFlow();
  // A model without a saved layout and one whose saved layout is empty are treated alike: there is
  // nothing to restore.
  const hasLayout = useModelStore(({ model }) => Object.keys(model.mapSavedLayout ?? {}).length > 0);
  const restore = () => {
    useModelStore.getState().restoreModelLayout();
    // The state is fetched again after restoring, because the object that getState gave before is
    // a snapshot and would not show what the action changed.
    const { mapSavedViewport } = useModelStore.getState().model;
    // Positions and viewport are saved separately, so the viewport can be missing. Then the whole
    // map is shown; otherwise the view glides to the saved place in 300 ms.
    if (mapSavedViewport) view.setViewport(mapSavedViewport, { duration: 300 });
    else actions.showAll();
  };
  return <LayoutButtons what="card" hasLayout={hasLayout} onSave={actions.saveLayout} onRestore={restore} />;
}
