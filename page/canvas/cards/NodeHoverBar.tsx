import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { NoteAddRegular, NoteEditRegular } from '@fluentui/react-icons';
import type { MouseEvent, SyntheticEvent } from 'react';
import { useModelStore } from '../../model/store/modelStore';
import type { FloatingSectionKind } from '../../model/store/storeModelHelpers';
import { IconButton } from '../../shell/display/IconButton';
import { NODE_SECTIONS } from '../../shell/display/nodeSections';
import type { CanvasNodeData } from '../network/canvasProjection';
import { selectOnly, useFlowStore } from '../network/flowElements';

const useStyles = makeStyles({
  bar: {
    position: 'absolute',
    top: '-2px',
    zIndex: 3,
    display: 'flex',
    flexDirection: 'column',
    padding: '2px',
    borderRadius: '6px',
    border: '1px solid var(--colorNeutralStroke2)',
    background: 'var(--colorNeutralBackground1)',
    boxShadow: 'var(--shadow2)',
    cursor: 'default',
    // Carries the pointer over the gap to the card.
    '::before': { content: '""', position: 'absolute', top: 0, bottom: 0, width: '8px' },
  },
  right: { left: 'calc(100% + 6px)', '::before': { right: '100%' } },
  left: { right: 'calc(100% + 6px)', '::before': { left: '100%' } },
  line: { height: '1px', margin: '2px 4px', background: 'var(--colorNeutralStroke2)' },
});

const stop = (event: SyntheticEvent) => event.stopPropagation();

interface NodeHoverBarProps {
  nodeId: string;
  data: CanvasNodeData;
  side: 'left' | 'right';
}

/** Opens the sections of a node from its card. */
export function NodeHoverBar({ nodeId, data, side }: NodeHoverBarProps) {
  const styles = useStyles();
  const flow = useFlowStore();
  const select = () => {
    useModelStore.getState().selectNode(nodeId);
    selectOnly(flow, [nodeId]);
  };
  const openSection = (key: FloatingSectionKind, event: MouseEvent) => {
    select();
    const box = event.currentTarget.closest('.react-flow__node')!.getBoundingClientRect();
    useModelStore.getState().openFloatingSection(key, {
      x: Math.round(Math.max(8, box.left + box.width / 2 - 180)),
      y: Math.round(Math.max(56, box.top)),
    });
  };
  const editNotes = () => {
    select();
    const { activeNetworkId, openNotes } = useModelStore.getState();
    openNotes({ kind: 'node', networkId: activeNetworkId, nodeId });
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the pointer from the canvas
    <div
      className={mergeClasses('nodrag nopan', styles.bar, styles[side])}
      onPointerDown={stop}
      onClick={stop}
      onKeyDown={stop}
      onDoubleClick={stop}
    >
      {NODE_SECTIONS.filter(({ applies }) => applies(data)).map(({ key, label, icon: Icon }) => (
        <IconButton
          key={key}
          tip={label}
          icon={<Icon />}
          onClick={(event: MouseEvent) => openSection(key, event)}
        />
      ))}
      <div className={styles.line} />
      <IconButton
        tip={data.notes ? 'Edit notes' : 'Add notes'}
        icon={data.notes ? <NoteEditRegular /> : <NoteAddRegular />}
        onClick={editNotes}
      />
    </div>
  );
}
