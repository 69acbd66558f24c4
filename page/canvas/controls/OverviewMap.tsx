import { makeStyles } from '@fluentui/react-components';
import { MiniMap } from '@xyflow/react';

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
});

const SIZE = { width: 130, height: 96 };

/** The whole drawing in a corner of it; dragging there moves the view. */
export function OverviewMap({ colorOf }: { colorOf(node: unknown): string }) {
  const styles = useStyles();
  return (
    <MiniMap
      pannable
      zoomable
      className={styles.map}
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
