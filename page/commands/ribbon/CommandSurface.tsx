import { useEffect } from 'react';
import { useModelStore } from '../../model/store/modelStore';
import { useCommandRequests } from '../../widgets/commands/commandRequests';
import { useCommandKeys } from '../../widgets/commands/useCommandKeys';
import { useCommands } from '../useCommands';
import { CommandPalette } from './CommandPalette';
import { Ribbon } from './Ribbon';

/** All ways to the commands: the ribbon, the palette and the keys. `only` names the tabs of the ribbon. */
export function CommandSurface({ only }: { only?: string[] }) {
  const commands = useCommands();
  const shell = useModelStore((state) => state.shell);
  const paletteOpen = useModelStore((state) => state.paletteOpen);
  const request = useCommandRequests((state) => state.paletteQuery);
  useCommandKeys(commands);
  useEffect(() => {
    if (request) useModelStore.getState().setPaletteOpen(true);
  }, [request]);
  // However it is closed, it opens without that query the next time.
  useEffect(() => (paletteOpen ? forgetQuery : undefined), [paletteOpen]);
  return (
    <>
      {shell === 'ribbon' && <Ribbon commands={commands} only={only} />}
      {paletteOpen && (
        <CommandPalette
          key={request?.nonce}
          commands={commands}
          initialQuery={request?.query}
          onClose={closePalette}
        />
      )}
    </>
  );
}

export function closePalette() {
  useModelStore.getState().setPaletteOpen(false);
  forgetQuery();
}

const forgetQuery = () => useCommandRequests.setState({ paletteQuery: null });
