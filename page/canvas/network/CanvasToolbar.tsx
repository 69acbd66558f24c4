import {
  ArrowResetRegular,
  DataAreaRegular,
  GridDotsRegular,
  OptionsRegular,
  SaveRegular,
} from '@fluentui/react-icons';
import { useNodesStore, useReactFlow } from '@xyflow/react';
import { useModelStore } from '../../model/store/modelStore';
import { IconButton } from '../../shell/display/IconButton';
import { EDGE_STYLES, edgeStyleIcon } from '../../shell/requests/edgeStyles';
import { ArrangeMenu } from '../controls/ArrangeMenu';
import { CanvasMenu, ChoiceItem } from '../controls/CanvasMenu';
import { CanvasPanel, PanelLine } from '../controls/CanvasPanel';
import { LayoutMenu } from '../controls/LayoutMenu';
import type { CanvasActions } from './canvasActions';
import { selectedIds, useFlowStore } from './flowElements';
import { useEditGates } from './useEditGates';

interface CanvasToolbarProps {
  actions: CanvasActions;
  requestFit(): void;
}

/** What concerns the whole drawing. */
export function CanvasToolbar({ actions, requestFit }: CanvasToolbarProps) {
  const store = useFlowStore();
  const { isLocked } = useEditGates();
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
      <IconButton
        tip={showGrid ? 'Hide background grid' : 'Show background grid'}
        name="Toggle background grid"
        pressed={showGrid}
        icon={<GridDotsRegular />}
        onClick={toggleGrid}
      />
      <EdgeStyleMenu />
    </CanvasPanel>
  );
}

function SavedLayoutButtons({ requestFit }: { requestFit(): void }) {
  const flow = useReactFlow();
  const network = useModelStore(({ model, activeNetworkId }) =>
    model.networks.find(({ id }) => id === activeNetworkId),
  );
  const hasLayout = Object.keys(network?.savedLayout ?? {}).length > 0;
  const { saveLayout, restoreLayout } = useModelStore.getState();
  const restore = () => {
    restoreLayout();
    if (network?.savedViewport) flow.setViewport(network.savedViewport, { duration: 300 });
    else requestFit();
  };
  return (
    <>
      <IconButton
        tip="Save layout — remember the current node arrangement and zoom"
        name="Save layout"
        icon={<SaveRegular />}
        onClick={() => saveLayout(flow.getViewport())}
      />
      <IconButton
        tip={hasLayout ? 'Restore saved layout' : 'No saved layout yet — use Save layout first'}
        name="Restore layout"
        icon={<ArrowResetRegular />}
        disabledFocusable={!hasLayout}
        onClick={restore}
      />
    </>
  );
}

function DisplayMenu() {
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

function EdgeStyleMenu() {
  const style = useModelStore((state) => state.edgeStyle);
  const Icon = edgeStyleIcon(style);
  return (
    <CanvasMenu name="Edge style" tip="Edge style — straight, orthogonal or organic" icon={<Icon />}>
      {EDGE_STYLES.map(({ value, label }) => (
        <ChoiceItem
          key={value}
          chosen={value === style}
          onClick={() => useModelStore.getState().setEdgeStyle(value)}
        >
          {label}
        </ChoiceItem>
      ))}
    </CanvasMenu>
  );
}
