/*
 * Turns each network kind of the gallery into a command that is found by searching, and starts it
 * on the model map.
 */
import { AddSquareRegular } from '@fluentui/react-icons';
import { NETWORK_KIND_FAMILIES } from '../../library/gallery/networkKindFamilies';
import { NETWORK_KINDS } from '../../library/gallery/networkKinds';
import { useModelStore } from '../../model/store/modelStore';
import { showWorkspace } from '../../model/views/workspaceViews';
import { type Command, section } from '../../widgets/commands/command';
import type { CommandConditions } from '../commandConditions';

/** Everything that the gallery starts, for those who type its name in the palette. */
export function galleryCommands({ idle, mode }: CommandConditions): Command[] {
  // Keeps the ids of families that have an analysisLabel. In 'analyse' mode kinds of other
  // families are still listed but disabled; in other modes only idle counts.
  const forAnalyses = NETWORK_KIND_FAMILIES.filter(({ analysisLabel }) => analysisLabel).map(({ id }) => id);
  return section(
    'Model',
    'Create network',
    NETWORK_KINDS.map((entry) => ({
      id: `gallery.${entry.id}`,
      label: `Add network: ${entry.label}`,
      icon: AddSquareRegular,
      keywords: [entry.family, ...entry.keywords].map((word) => word.toLowerCase()),
      enabled: idle && (mode !== 'analyse' || forAnalyses.includes(entry.family)),
      paletteOnly: true,
      searchOnly: true,
      run() {
        // The map is shown before the entry starts.
        showWorkspace('model');
        useModelStore.getState().startGalleryEntry(entry);
      },
    })),
  );
}
