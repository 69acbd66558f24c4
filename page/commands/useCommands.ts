import { useMemo } from 'react';
import { useLibraryCommands } from '../library/items/useLibraryCommands';
import { readyToReplaceModel } from '../model/modelEdits/replaceModel';
import { useModelStore } from '../model/store/modelStore';
import type { Command, RibbonSection } from '../widgets/commands/command';
import { type CommandConditions, commandConditionsNow, useCommandConditions } from './commandConditions';
import { analysisRows } from './rows/analysisRows';
import { assistantRows } from './rows/assistantRows';
import { commandKeywords } from './rows/commandKeywords';
import { dataRows } from './rows/dataRows';
import { elicitationRows } from './rows/elicitationRows';
import { fileRows } from './rows/fileRows';
import { modelRows } from './rows/modelRows';
import { networkRows } from './rows/networkRows';
import { helpRows, viewRows } from './rows/viewHelpRows';

/** Every command in its order, as things stand now. */
export function useCommands(): Command[] {
  const now = useCommandConditions();
  const paletteOpen = useModelStore((state) => state.paletteOpen);
  const library = useLibraryCommands(paletteOpen);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the favourites may have changed since it was open last
  const files = useMemo(() => withKeywords(fileRows(library)), [paletteOpen, library]);
  return useMemo(() => [...files, ...withKeywords(waitingRows(now))], [files, now]);
}

/** The same for code outside of views. The items of the library, which only the palette lists, are left out. */
export function commandsNow(): Command[] {
  return [...withKeywords(fileRows()), ...withKeywords(waitingRows(commandConditionsNow()))];
}

/** What these do is seen on networks, on their map or in the panes beside them. */
const SECTIONS_OF_NETWORKS = new Set<RibbonSection>([
  'Clipboard',
  'Node view',
  'Model groups',
  'Explorer',
  'Canvas',
  'Layout',
  'Trace',
  'Panels',
  'Checklist',
  'Selected node',
]);

/** The commands of all tabs but File. Where data are analysed, no network is in view. */
export function commandRows(now: CommandConditions): Command[] {
  const rows = allRows(now);
  if (now.mode !== 'analyse') return rows;
  return rows.map((row) => (SECTIONS_OF_NETWORKS.has(row.section) ? { ...row, enabled: false } : row));
}

function allRows(now: CommandConditions): Command[] {
  return [
    ...networkRows(now),
    ...modelRows(now),
    ...dataRows(now),
    ...analysisRows(now),
    ...elicitationRows(now),
    ...viewRows(now),
    ...helpRows(),
    ...assistantRows(now),
  ];
}

/**
 * Calculations that began by themselves don't show in the commands. One that needs the model, which is locked
 * meanwhile, makes such a calculation give way and then runs.
 */
function waitingRows(now: CommandConditions): Command[] {
  const locked = commandRows({ ...now, idle: false });
  return commandRows(now).map((row, i) => {
    const needsModel = row.enabled !== false && locked[i].enabled === false;
    return needsModel ? { ...row, run: whenFree(row.run) } : row;
  });
}

const whenFree = (run: Command['run']) => async () => {
  if (!useModelStore.getState().calculating || (await readyToReplaceModel())) return run();
};

function withKeywords(rows: Command[]): Command[] {
  return rows.map((row) => ({ ...row, keywords: row.keywords ?? commandKeywords(row.id) }));
}
