/*
 * Builds the toolbar for the drawing as a whole: layout, arranging, saved layouts, display
 * switches, image export and hidden nodes. Layout, arranging and pictures are carried out by
 * callbacks of the caller, while the display switches read and change the model store directly.
 * What is selected comes from the flow store of the canvas. The influence toggle and the menu of
 * hidden nodes bring their own dividing line, so that no stray line is left when they draw
 * nothing.
 */
import { MenuDivider } from '@fluentui/react-components';
import {
  DataAreaRegular,
  EyeOffRegular,
  GridDotsRegular,
  ImageRegular,
  LineThicknessRegular,
  OptionsRegular,
} from '@fluentui/react-icons';
import { useNodesStore, useReactFlow } from '@xyflow/react';
import { CanvasMenu, ChoiceItem } from '../../kit/controls/CanvasMenu';
import { IconButton } from '../../kit/controls/IconButton';
import { revealWorkingNodes } from '../../learning/compare/revealAndConvert';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { ArrangeMenu } from '../controls/ArrangeMenu';
import { CanvasPanel, PanelLine } from '../controls/CanvasPanel';
import { EdgeStyleMenu } from '../controls/EdgeStyleMenu';
import { LayoutButtons } from '../controls/LayoutButtons';
import { LayoutMenu } from '../controls/LayoutMenu';
import type { CanvasPictures } from '../export/useCanvasPictures';
import type { CanvasActions } from './canvasActions';
import { selectedIds, useFlowStore } from './flowElements';
import { influenceNote, isInfluenceShown, toggleInfluence } from './influenceOverlay';
import { useEditGates } from './useEditGates';

interface CanvasToolbarProps {
  actions: CanvasActions;
  pictures: CanvasPictures;
  /**
   * Used when a layout is restored that has no saved viewport.
   */
  requestFit(): void;
}

/** What concerns the whole drawing. */
export function CanvasToolbar({ actions, pictures, requestFit }: CanvasToolbarProps) {
  // The store itself is held, so that the node view button can read the selected ids at the moment
  // of the click. Rendering needs no more than their count.
  const store = useFlowStore();
  const { isLocked } = useEditGates();
  // Reduced to a number, so that moving a node gives the same result as before and calls for no
  // new render.
  const selected = useNodesStore(({ nodes }) =>
    nodes.reduce((sum, node) => sum + (node.selected ? 1 : 0), 0),
  );
  const direction = useModelStore((state) => state.graphDirection);
  const showCharts = useModelStore((state) => state.showNodeCharts);
  const showGrid = useModelStore((state) => state.showGrid);
  const { cycleNodeView, toggleGrid } = useModelStore.getState();
  return (
    <CanvasPanel position="top-right">
      <LayoutMenu
        direction={direction}
        onLayout={actions.layout}
        onTidy={actions.tidy}
        onTimeGrid={actions.timeGrid}
      />
      <ArrangeMenu selected={selected} disabled={isLocked} onArrange={actions.arrange} />
      <PanelLine />
      <SavedLayoutButtons requestFit={requestFit} />
      <PanelLine />
      <IconButton
        tip={`Node view — cycle ${selected ? 'selection' : 'all nodes'}: chart → data → name only`}
        name="Node view — toggle all charts, or cycle the selected node's view"
        pressed={showCharts}
        icon={<DataAreaRegular />}
        onClick={() => cycleNodeView(selectedIds(store))}
      />
      <DisplayMenu />
      <InfluenceToggle />
      <IconButton
        tip={showGrid ? 'Hide background grid' : 'Show background grid'}
        name="Toggle background grid"
        pressed={showGrid}
        icon={<GridDotsRegular />}
        onClick={toggleGrid}
      />
      <EdgeStyleMenu />
      <PanelLine />
      <CanvasMenu name="Export network as image" tip="Export the network as an image" icon={<ImageRegular />}>
        <ChoiceItem onClick={() => pictures.save('svg')}>SVG (vector)</ChoiceItem>
        <ChoiceItem onClick={() => pictures.save('png')}>PNG (image)</ChoiceItem>
      </CanvasMenu>
      <HiddenNodesMenu />
    </CanvasPanel>
  );
}

/**
 * Ties a saved layout to the part of the canvas that was in view. Saving hands the current
 * viewport of the flow to the store, and restoring puts the saved one back here, after the store
 * has restored the layout.
 */
function SavedLayoutButtons({ requestFit }: { requestFit(): void }) {
  const flow = useReactFlow();
  const network = useModelStore(({ model, activeNetworkId }) => networkById(model, activeNetworkId));
  // No network, no saved layout and an empty one all count as having none.
  const hasLayout = Object.keys(network?.savedLayout ?? {}).length > 0;
  const { saveLayout, restoreLayout } = useModelStore.getState();
  const restore = () => {
    restoreLayout();
    // Without a saved viewport the restored nodes may lie out of view, so the caller is asked to
    // fit them.
    if (network?.savedViewport) flow.setViewport(network.savedViewport, { duration: 300 });
    else requestFit();
  };
  return (
    <LayoutButtons
      what="node"
      hasLayout={hasLayout}
      onSave={() => saveLayout(flow.getViewport())}
      onRestore={restore}
    />
  );
}

function DisplayMenu() {
  // Each flag has a selector of its own. One selector that built an object of all three would
  // return a new reference at each call.
  const types = useModelStore((state) => state.showNodeTypes);
  const exact = useModelStore((state) => state.showExactMarkers);
  const expressions = useModelStore((state) => state.showExpressions);
  const { toggleNodeTypes, toggleExactMarkers, toggleExpressions } = useModelStore.getState();
  return (
    <CanvasMenu
      name="Display options"
      tip="Display options — node type chips, exact markers, expressions"
      icon={<OptionsRegular />}
    >
      <ChoiceItem chosen={types} onClick={toggleNodeTypes}>
        Node type chips
      </ChoiceItem>
      <ChoiceItem chosen={exact} onClick={toggleExactMarkers}>
        Exact markers
      </ChoiceItem>
      <ChoiceItem chosen={expressions} onClick={toggleExpressions}>
        Expressions
      </ChoiceItem>
    </CanvasMenu>
  );
}

function InfluenceToggle() {
  const particle = useModelStore((state) => state.particle);
  // A note takes the place of the usual tip and disables the button, so the tip can tell why the
  // overlay is not to be had.
  const note = useModelStore(influenceNote);
  const isShown = useModelStore(isInfluenceShown);
  // This return must stay below the hooks, since React needs the same hooks in the same order at
  // each render.
  if (!particle) return null;
  return (
    <>
      <PanelLine />
      <IconButton
        tip={
          note ??
          (isShown
            ? 'Influence overlay: on — edge thickness = mutual information (parent → child) from the particle swarm. Click to hide.'
            : 'Influence overlay — thicken each edge by how strongly the parent drives the child (mutual information from the particle swarm)')
        }
        name="Influence overlay — edge thickness by mutual information"
        pressed={isShown}
        disabledFocusable={!!note}
        icon={<LineThicknessRegular />}
        onClick={toggleInfluence}
      />
    </>
  );
}

/**
 * Hidden nodes that get a row of their own. With 42 hidden, 30 are listed and a disabled row reads
 * "and 12 more", while the label of the menu still says 42.
 */
const MOST_LISTED = 30;
/** Of more hidden nodes the user is asked how many to show. */
const SHOWN_AT_ONCE = 60;

function HiddenNodesMenu() {
  const network = useModelStore(({ model, activeNetworkId }) => networkById(model, activeNetworkId));
  // Only an explicit false hides a node. One without graphics, or without the flag, counts as
  // shown.
  const hidden = network?.nodes.filter(({ graphics }) => graphics?.visible === false) ?? [];
  // Without a network the list is empty anyway; the check of network is there for the type of
  // network.id further down.
  if (!network || !hidden.length) return null;
  // The count also picks the wording of the last row: 60 hidden nodes give "Show all", 61 give
  // "Show all 61…". Both make the same call.
  const { length: count } = hidden;
  return (
    <>
      <PanelLine />
      <CanvasMenu
        name={`Hidden nodes: ${count}`}
        tip="Hidden nodes — click to show one, or show all"
        icon={<EyeOffRegular />}
        label={String(count)}
      >
        {hidden.slice(0, MOST_LISTED).map(({ id, name }) => (
          <ChoiceItem key={id} onClick={() => useModelStore.getState().setNodeVisible(id, true)}>
            {name || id}
          </ChoiceItem>
        ))}
        {count > MOST_LISTED && <ChoiceItem disabled>and {count - MOST_LISTED} more</ChoiceItem>}
        <MenuDivider />
        <ChoiceItem onClick={() => revealWorkingNodes(network.id, 'all')}>
          {count > SHOWN_AT_ONCE ? `Show all ${count}…` : 'Show all'}
        </ChoiceItem>
      </CanvasMenu>
    </>
  );
}
