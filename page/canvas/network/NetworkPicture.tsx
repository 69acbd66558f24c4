/*
 * Draws one network as a picture that can be panned and zoomed but not edited. The outer component
 * provides the network id and a React Flow store, and the inner one has to render below both,
 * because its hooks depend on them. The projected network becomes the nodes and edges that React
 * Flow starts with, while the level of detail goes down through a context. A ref set by the first
 * movement of a user decides whether a new size fits the view again.
 */
import '@xyflow/react/dist/base.css';
import { makeStyles } from '@fluentui/react-components';
import {
  Background,
  ConnectionMode,
  ReactFlow,
  ReactFlowProvider,
  useReactFlow,
  useViewportStore,
} from '@xyflow/react';
import { useEffect, useRef } from 'react';
import { useModelStore } from '../../model/store/modelStore';
import { NetworkContextProvider } from '../../widgets/NetworkContext';
import { CanvasPanel } from '../controls/CanvasPanel';
import { ZoomButtons } from '../controls/ZoomButtons';
import { DetailContext, useDrawingDetail } from './drawingDetail';
import { FarView } from './FarView';
import { EDGE_TYPES, NODE_TYPES } from './NetworkCanvas';
import { useCanvasProjection } from './useCanvasProjection';
import { CANVAS_FIT_OPTIONS } from './useCanvasViewport';
import { useFlowElements } from './useFlowElements';

const useStyles = makeStyles({
  canvas: { background: 'var(--colorNeutralBackground3)', fontFamily: 'var(--fontFamilyBase)' },
});

/**
 * Serves the first fit, the refits and the zoom buttons, so that all three end at the same frame.
 * The padding stands after the spread and therefore wins over a shared one.
 */
const FIT_OPTIONS = { ...CANVAS_FIT_OPTIONS, padding: '4%' } as const;
const NO_ATTRIBUTION = { hideAttribution: true };

/** The drawing of a network to look at, whichever network is the active one. */
export function NetworkPicture({ networkId }: { networkId: string }) {
  return (
    <NetworkContextProvider networkId={networkId}>
      <ReactFlowProvider>
        <Drawing />
      </ReactFlowProvider>
    </NetworkContextProvider>
  );
}

function Drawing() {
  const styles = useStyles();
  const drawn = useCanvasProjection();
  const detail = useDrawingDetail(false);
  const { first, edges } = useFlowElements(drawn, detail === 'far');
  const theme = useModelStore((state) => state.theme);
  // A ref, since setting it needs no redraw and the effect in useFitToSize has to read the value
  // of that moment.
  const isMoved = useRef(false);
  useFitToSize(isMoved);
  return (
    <DetailContext value={detail}>
      <ReactFlow
        className={styles.canvas}
        defaultNodes={first.nodes}
        defaultEdges={first.edges}
        nodeTypes={NODE_TYPES}
        edgeTypes={EDGE_TYPES}
        forceColorMode={theme}
        // The cards have handles of one kind only.
        connectionMode={ConnectionMode.Loose}
        fitView
        // Only people have events.
        onMoveStart={(event) => {
          // Once true it stays true while this component is mounted; a later fit without an event
          // can't reset it.
          isMoved.current ||= !!event;
        }}
        fitViewOptions={FIT_OPTIONS}
        minZoom={CANVAS_FIT_OPTIONS.minZoom}
        maxZoom={CANVAS_FIT_OPTIONS.maxZoom}
        deleteKeyCode={null}
        zoomOnDoubleClick={false}
        nodesDraggable={false}
        nodesConnectable={false}
        nodesFocusable={false}
        edgesFocusable={false}
        elementsSelectable={false}
        proOptions={NO_ATTRIBUTION}
        onlyRenderVisibleElements
      >
        <Background gap={28} size={2} color="var(--zmGridDot)" bgColor="transparent" />
        <FarView edges={edges} />
        <CanvasPanel position="bottom-left">
          <ZoomButtons fitOptions={() => FIT_OPTIONS} />
        </CanvasPanel>
      </ReactFlow>
    </DetailContext>
  );
}

/** Shows all of the network also when its place gets another size, until somebody has moved it. */
function useFitToSize(isMoved: { readonly current: boolean }) {
  const { fitView } = useReactFlow();
  // One string compares by value: 800 by 600 gives "800 600", and the effect runs again only when
  // either number changes. A new object would differ each time.
  const size = useViewportStore(({ width, height }) => `${width} ${height}`);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the size matters
  useEffect(() => {
    if (!isMoved.current) void fitView(FIT_OPTIONS);
  }, [size]);
}
