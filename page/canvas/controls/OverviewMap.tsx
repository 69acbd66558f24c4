import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { getNodesBounds, MiniMap, useNodesStore, useViewportStore } from '@xyflow/react';
import { useMemo } from 'react';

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

/** The whole drawing in a corner of it; dragging there moves the view. With all cards in view it would only cover some. */
export function OverviewMap({ colorOf }: { colorOf(node: unknown): string }) {
  const styles = useStyles();
  const isNeedless = useAllCardsInView();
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
