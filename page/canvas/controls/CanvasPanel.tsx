import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { Panel, type PanelPosition } from '@xyflow/react';
import type { ReactNode } from 'react';

/** The container of what lies over the network or the map. */
export const CANVAS_AREA = 'zm-canvas-area';

const useStyles = makeStyles({
  panel: {
    '&.react-flow__panel': { margin: '10px' },
    display: 'flex',
    alignItems: 'center',
    padding: '2px',
    borderRadius: '6px',
    border: '1px solid var(--colorNeutralStroke2)',
    background: 'var(--colorNeutralBackground1)',
    boxShadow: 'var(--shadow2)',
  },
  vertical: {
    flexDirection: 'column',
    // The tools in the other corner reach as far as here.
    [`@container ${CANVAS_AREA} (width < 345px)`]: { '&.react-flow__panel': { marginTop: '52px' } },
  },
  line: {
    alignSelf: 'stretch',
    flexShrink: 0,
    width: '1px',
    margin: '4px 3px',
    background: 'var(--colorNeutralStroke2)',
  },
  lineVertical: { width: 'auto', height: '1px', margin: '3px 4px' },
});

interface CanvasPanelProps {
  position: PanelPosition;
  vertical?: boolean;
  children: ReactNode;
}

/** Buttons that lie in a corner of the canvas or the model map. */
export function CanvasPanel({ position, vertical, children }: CanvasPanelProps) {
  const styles = useStyles();
  return (
    <Panel
      position={position}
      className={mergeClasses('nokey zm-canvas-tools', styles.panel, vertical && styles.vertical)}
    >
      {children}
    </Panel>
  );
}

export function PanelLine({ vertical }: { vertical?: boolean }) {
  const styles = useStyles();
  return <span className={mergeClasses(styles.line, vertical && styles.lineVertical)} />;
}
