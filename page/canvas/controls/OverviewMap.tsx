import { makeStyles, mergeClasses } from '@fluentui/react-components';
import {
  type FitViewOptions,
  getNodesBounds,
  MiniMap,
  useNodesStore,
  useReactFlow,
  useViewportStore,
} from '@xyflow/react';
import { useEffect, useMemo, useRef } from 'react';

const useStyles = makeStyles({
  map: {
    '&.react-flow__panel': { margin: '10px' },
    borderRadius: '6px',
    border: '1px solid var(--colorNeutralStroke2)',
    overflow: 'hidden',
    boxShadow: 'var(--shadow2)',
    // Else cards thinner than a pixel are left out.
    '& rect': { shapeRendering: 'auto' },
  },
  // It stays on the page, so that a drag in it goes on.
  needless: { visibility: 'hidden' },
});

const SIZE = { width: 130, height: 96 };

interface OverviewMapProps {
  colorOf(node: unknown): string;
  /** How the canvas shows all its cards. */
  fitOptions(): FitViewOptions;
}

/** The whole drawing in a corner of it; dragging there moves the view. With all cards in view it would only cover some. */
export function OverviewMap({ colorOf, fitOptions }: OverviewMapProps) {
  const styles = useStyles();
  const isNeedless = useAllCardsInView();
  useFitWhenSmaller(isNeedless, fitOptions);
  return (
    <MiniMap
      pannable
      zoomable
      className={mergeClasses(styles.map, isNeedless && styles.needless)}
      style={SIZE}
      bgColor="var(--colorNeutralBackground1)"
      maskColor="color-mix(in srgb, var(--colorNeutralBackground3) 60%, transparent)"
      nodeColor={colorOf}
      nodeStrokeColor="var(--colorNeutralStroke2)"
      nodeStrokeWidth={2}
      nodeBorderRadius={3}
    />
  );
}

function useAllCardsInView(): boolean {
  const nodes = useNodesStore((store) => store.nodes);
  const { x: left, y: top, width, height } = useMemo(() => getNodesBounds(nodes), [nodes]);
  return useViewportStore(({ transform: [x, y, zoom], ...view }) => {
    const isWide = left * zoom + x >= 0 && (left + width) * zoom + x <= view.width;
    return isWide && top * zoom + y >= 0 && (top + height) * zoom + y <= view.height;
  });
}

/** Cards that were all in view stay so when the canvas shrinks, and grow with it again while nobody moves the view. */
function useFitWhenSmaller(isAllInView: boolean, fitOptions: () => FitViewOptions) {
  const flow = useReactFlow();
  const width = useViewportStore((view) => view.width);
  const height = useViewportStore((view) => view.height);
  const before = useRef({ width, height, isAllInView });
  const fitted = useRef('');
  useEffect(() => {
    const last = before.current;
    before.current = { width, height, isAllInView };
    if (width === last.width && height === last.height) return;
    const wasFitted = fitted.current === JSON.stringify(flow.getViewport());
    if (wasFitted || (last.isAllInView && !isAllInView))
      flow.fitView(fitOptions()).then(() => {
        fitted.current = JSON.stringify(flow.getViewport());
      });
  }, [width, height, isAllInView, flow, fitOptions]);
}
