/*
 * Builds the rows of small icon buttons beside the cards of the map, one kind for networks and one
 * for collapsed groups. The bars keep no state of their own: a press calls an action of the model
 * store, and the only thing subscribed to is whether a network has notes.
 */
import {
  ArrowExpandAllRegular,
  InfoRegular,
  NoteAddRegular,
  NoteEditRegular,
  PlugConnectedRegular,
  PulseRegular,
  TagRegular,
} from '@fluentui/react-icons';
import type { MouseEvent, ReactElement } from 'react';
import { networkCardRow } from '../../inspector/network/NetworkInspector';
import { IconButton } from '../../kit/controls/IconButton';
import { networkById } from '../../model/document/modelLookUps';
import { meaningfulName } from '../../model/document/placeholderNames';
import { useModelStore } from '../../model/store/modelStore';
import { groupIdOf } from '../../model/views/mapCards';
import { HoverBar } from '../controls/HoverBar';

interface MapHoverBarProps {
  /** Of the card. */
  id: string;
  side: 'left' | 'right';
}

/**
 * Each card value is used twice, to ask networkCardRow whether the button is shown and to tell
 * openModelPopup what to open, so it has to be known to both.
 */
const NETWORK_WINDOWS = [
  { card: 'network', title: 'Network details', icon: <InfoRegular /> },
  { card: 'io', title: 'Input / output nodes', icon: <TagRegular /> },
  { card: 'connections', title: 'Connection editor', icon: <PlugConnectedRegular /> },
  { card: 'diagnostics', title: 'Calculation settings & diagnostics', icon: <PulseRegular /> },
];

/** Opens the windows of a network from its card. */
export function NetworkHoverBar({ id, side }: MapHoverBarProps) {
  // Gives a boolean, so the bar is drawn again when notes appear or vanish and not at each change
  // of their text. An id that the model does not know counts as having none.
  const hasNotes = useModelStore(({ model }) => {
    const network = networkById(model, id);
    return !!network && meaningfulName(network.description, network.name) !== '';
  });
  const { setActiveNetwork, openModelPopup, openNotes } = useModelStore.getState();
  return (
    <HoverBar side={side}>
      {NETWORK_WINDOWS.filter(({ card }) => networkCardRow(card)).map(({ card, title, icon }) => (
        <HoverActionButton
          key={card}
          title={title}
          icon={icon}
          onClick={() => {
            // openModelPopup is told the card but no network, so the network is made the active
            // one first.
            setActiveNetwork(id);
            openModelPopup(card);
          }}
        />
      ))}
      <HoverActionButton
        title={hasNotes ? 'Edit notes' : 'Add notes'}
        icon={hasNotes ? <NoteEditRegular /> : <NoteAddRegular />}
        onClick={() => openNotes({ kind: 'network', networkId: id })}
      />
    </HoverBar>
  );
}

/**
 * Takes the id of the card, which groupIdOf turns into the id of the group that the store expects.
 */
export function GroupHoverBar({ id, side }: MapHoverBarProps) {
  return (
    <HoverBar side={side}>
      <HoverActionButton
        title="Expand group"
        icon={<ArrowExpandAllRegular />}
        onClick={() => useModelStore.getState().setGroupCollapsed(groupIdOf(id), false)}
      />
    </HoverBar>
  );
}

interface HoverActionButtonProps {
  title: string;
  icon: ReactElement;
  onClick(event: MouseEvent): void;
}

/**
 * The minimum is set along with the width, because in CSS a larger minimum would win over it.
 */
const SMALL = { minWidth: 22, width: 22, height: 22 };

function HoverActionButton({ title, icon, onClick }: HoverActionButtonProps) {
  return <IconButton tip={title} icon={icon} style={SMALL} onClick={onClick} />;
}
