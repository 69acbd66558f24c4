/*
 * Draws the bar of buttons beside a hovered card, from which a node's sections and notes are
 * opened. Each action selects the node first and then asks the model store to open the section or
 * the notes. The section buttons come from NODE_SECTIONS, filtered by what applies to this card's
 * contents.
 */
import { makeStyles } from '@fluentui/react-components';
import { NoteAddRegular, NoteEditRegular } from '@fluentui/react-icons';
import type { MouseEvent } from 'react';
import { NODE_SECTIONS } from '../../inspector/nodeSections';
import { IconButton } from '../../kit/controls/IconButton';
import { useModelStore } from '../../model/store/modelStore';
import type { FloatingSectionKind } from '../../model/store/storeModelHelpers';
import { HoverBar } from '../controls/HoverBar';
import type { CardContents } from '../network/flowElements';
import { useCardContents } from './useCardContents';

const useStyles = makeStyles({
  line: { height: '1px', margin: '2px 4px', background: 'var(--colorNeutralStroke2)' },
});

interface NodeHoverBarProps {
  nodeId: string;
  contents: CardContents;
  side: 'left' | 'right';
  onLeave(): void;
}

/** Opens the sections of a node from its card. */
export function NodeHoverBar({ nodeId, contents, side, onLeave }: NodeHoverBarProps) {
  const styles = useStyles();
  const data = useCardContents(contents);
  const select = () => useModelStore.getState().selectNode(nodeId);
  const openSection = (key: FloatingSectionKind, event: MouseEvent) => {
    select();
    // Finds the card by climbing from the clicked button to React Flow's node element, so the bar
    // has to be rendered inside that element.
    const box = event.currentTarget.closest('.react-flow__node')!.getBoundingClientRect();
    // Centres a 360 pixel span on the card, held at least 8 from the left and 56 from the top of
    // the viewport. A card at left 20 with width 200 gives -60, which becomes 8.
    useModelStore.getState().openFloatingSection(key, {
      x: Math.round(Math.max(8, box.left + box.width / 2 - 180)),
      y: Math.round(Math.max(56, box.top)),
    });
  };
  const editNotes = () => {
    select();
    // The node is taken to belong to the network that is active at the moment of the click.
    const { activeNetworkId, openNotes } = useModelStore.getState();
    openNotes({ kind: 'node', networkId: activeNetworkId, nodeId });
  };
  return (
    <HoverBar side={side} onLeave={onLeave}>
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
    </HoverBar>
  );
}
