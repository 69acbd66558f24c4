import { useEffect } from 'react';
import { useAssistantPanelStore } from '../../model/views/assistantPanelStore';
import { usePaneLayout } from './paneLayout';

/** A window narrower than this has no room for the canvas between the side panes and the assistant. */
const ROOM_FOR_ALL = 1120;

/** In a narrow window the assistant takes the place of the properties. They come back when it closes. */
export function useRoomForAssistant(): void {
  const isOpen = useAssistantPanelStore((state) => state.open);
  useEffect(() => {
    const { open, setOpen } = usePaneLayout.getState();
    if (!isOpen || !open.right || window.innerWidth >= ROOM_FOR_ALL) return;
    setOpen('right', false);
    return () => setOpen('right', true);
  }, [isOpen]);
}
