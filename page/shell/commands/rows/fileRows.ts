/*
 * Builds the command list of the File tab: the model commands, one command for each stored
 * favourite, and the exit. None of them sets enabled, so unlike the Data commands they do not
 * depend on conditions passed in.
 */
import {
  DismissRegular,
  DocumentAddRegular,
  FolderOpenRegular,
  SaveEditRegular,
  SaveRegular,
  SignOutRegular,
  StarRegular,
} from '@fluentui/react-icons';
import { readFavorites, recentKey } from '../../../model/storage/recentModels';
import {
  closeModel,
  exitApplication,
  openFavourite,
  openModelFile,
  saveOpenModel,
  saveOpenModelAs,
  startModel,
} from '../actions/fileActions';
import type { Command } from '../command';

/** The commands of the File tab. */
export function fileRows(): Command[] {
  // The constants used here are declared further down, which works because they are read when the
  // function is called, after the module has loaded. Exit is written out in full as it belongs to
  // another section.
  return [
    model({
      id: 'file.new',
      label: 'New model',
      icon: DocumentAddRegular,
      keywords: ['create', 'blank', 'start'],
      run: startModel,
    }),
    model({
      id: 'file.open',
      label: 'Open model',
      icon: FolderOpenRegular,
      keywords: OPEN_WORDS,
      keybinding: 'Ctrl+O',
      run: openModelFile,
    }),
    model({
      id: 'file.save',
      label: 'Save model',
      icon: SaveRegular,
      keybinding: 'Ctrl+S',
      run: saveOpenModel,
    }),
    model({
      id: 'file.saveAs',
      label: 'Save model as',
      icon: SaveEditRegular,
      keybinding: 'Ctrl+Shift+S',
      run: saveOpenModelAs,
    }),
    model({ id: 'file.close', label: 'Close model', icon: DismissRegular, run: closeModel }),
    ...favouriteCommands(),
    {
      id: 'file.exit',
      label: 'Exit',
      group: 'File',
      section: 'Application',
      icon: SignOutRegular,
      run: exitApplication,
    },
  ];
}

/** File formats and the tools that write them. */
const OPEN_WORDS = 'load cmpx json ast cmp hugin genie netica bif xmlbif net xdsl dne import'.split(' ');

/**
 * Group and section come after the spread, so they hold for each row, and the type keeps a row
 * from naming its own.
 */
const model = (row: Omit<Command, 'group' | 'section'>): Command => ({
  ...row,
  group: 'File',
  section: 'Model',
});

function favouriteCommands(): Command[] {
  // Favourites are read from storage on each call, so a newly pinned model appears once the list
  // is built again. The id is made from name and path together, not from the label alone.
  return readFavorites().map((favourite) => ({
    id: `file.favorite.${recentKey(favourite.name, favourite.path)}`,
    label: favourite.name,
    group: 'File',
    section: 'Favourites',
    icon: StarRegular,
    keywords: ['favourite', 'favorite', 'pinned', 'open', 'recent'],
    // Each command keeps its own favourite and passes it on whole.
    run: () => openFavourite(favourite),
  }));
}
