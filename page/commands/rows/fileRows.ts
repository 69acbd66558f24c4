/*
 * Lists what can be done with files, models, libraries and the application itself. It takes no
 * conditions, so none of its own rows sets `enabled`. Most rows hand straight over to an action
 * from another module; saving a version is wrapped here so that its outcome is reported.
 * Favourites are read from storage while the list is being built, so a changed favourite appears
 * only after the rows are built again.
 */
import {
  BeakerAddRegular,
  BeakerRegular,
  BookAddRegular,
  BookStarRegular,
  DismissRegular,
  DocumentAddRegular,
  DocumentTableRegular,
  FolderOpenRegular,
  HistoryRegular,
  LibraryRegular,
  SaveCopyRegular,
  SaveEditRegular,
  SaveRegular,
  SettingsRegular,
  SignOutRegular,
  StarRegular,
} from '@fluentui/react-icons';
import {
  closeModel,
  exitApplication,
  openAnalysisFile,
  openExample,
  openFavourite,
  openModelFile,
  startAnalysis,
  startModel,
} from '../../files/fileActions';
import { openDataFile } from '../../files/openDataFile';
import { saveOpenModel, saveOpenModelAs } from '../../files/saveOpenModel';
import { saveVersion } from '../../files/versions/versionHistory';
import { openSaveToLibrary } from '../../library/items/SaveToLibraryHost';
import { readFavorites, recentKey } from '../../model/storage/recentModels';
import { useModelStore } from '../../model/store/modelStore';
import { openLibrary } from '../../model/views/libraryBrowserStore';
import { type Command, section } from '../../widgets/commands/command';

/** The commands of the File tab, which is the page "Home". `library`: those that open an item of the library. */
export function fileRows(library: Command[] = []): Command[] {
  // The 'Model' section is given twice on purpose of order: the library's commands come after the
  // first part, and "Close model" follows them. Merging the two would move closing ahead of the
  // library items. Without an argument the library part is empty.
  return [
    ...section('File', 'Model', [
      { id: 'file.new', label: 'New model', icon: DocumentAddRegular, run: startModel },
      { id: 'file.newAnalysis', label: 'New data analysis', icon: BeakerAddRegular, run: startAnalysis },
      {
        id: 'file.open',
        label: 'Open model',
        icon: FolderOpenRegular,
        keybinding: 'Ctrl+O',
        run: openModelFile,
      },
      { id: 'file.openAnalysis', label: 'Open data analysis', icon: BeakerRegular, run: openAnalysisFile },
      { id: 'file.openData', label: 'Open data file', icon: DocumentTableRegular, run: openDataFile },
      {
        id: 'file.save',
        label: 'Save model',
        icon: SaveRegular,
        keybinding: 'Ctrl+S',
        overDialogs: true,
        run: saveOpenModel,
      },
      {
        id: 'file.saveAs',
        label: 'Save model as',
        icon: SaveEditRegular,
        keybinding: 'Ctrl+Shift+S',
        overDialogs: true,
        run: saveOpenModelAs,
      },
      {
        id: 'file.saveVersion',
        label: 'Save version',
        icon: SaveCopyRegular,
        keywords: ['snapshot', 'checkpoint', 'archive', 'history', 'configuration'],
        run: keepVersion,
      },
      {
        id: 'file.versions',
        label: 'Version history',
        icon: HistoryRegular,
        keywords: [
          'versions',
          'snapshots',
          'archive',
          'restore',
          'diff',
          'compare',
          'configuration',
          'history',
        ],
        // Only opens the history; taking a snapshot is the separate row before it.
        run: () => useModelStore.getState().setVersionsOpen(true),
      },
      {
        id: 'file.exampleLibrary',
        label: 'Model and Data Library',
        icon: LibraryRegular,
        // The arrow makes sure that openLibrary gets no argument, whatever `run` may be called
        // with, since an argument such as 'user' selects what is opened.
        run: () => openLibrary(),
      },
      {
        id: 'file.saveToLibrary',
        label: 'Save to My Library…',
        icon: BookAddRegular,
        run: openSaveToLibrary,
      },
      {
        id: 'file.yourLibrary',
        label: 'My Library',
        icon: BookStarRegular,
        run: () => openLibrary('user'),
      },
      {
        id: 'file.exampleFolder',
        label: 'Open from the example folder',
        icon: LibraryRegular,
        run: openExample,
      },
    ]),
    ...library,
    ...section('File', 'Model', [
      { id: 'file.close', label: 'Close model', icon: DismissRegular, run: closeModel },
    ]),
    ...section('File', 'Favourites', favouriteCommands()),
    ...section('File', 'Application', [
      {
        id: 'file.settings',
        label: 'Application settings',
        icon: SettingsRegular,
        // The setter takes the name of the settings to show, here 'app', and not a boolean.
        run: () => useModelStore.getState().setSettingsOpen('app'),
      },
      { id: 'file.exit', label: 'Exit', icon: SignOutRegular, run: exitApplication },
    ]),
  ];
}

/**
 * Saves a version and tells the user how it went. Errors are caught here, so a failed save ends in
 * a notice and not in a rejected promise for the caller of `run`.
 */
async function keepVersion() {
  const { showNotice } = useModelStore.getState();
  try {
    // The await matters: without it the success notice would appear before the save had finished,
    // and a later rejection would miss the catch.
    await saveVersion();
    showNotice('Version saved', 'A snapshot was added to the version history.');
  } catch (error) {
    // The cast treats what was thrown as an Error, whose message becomes the text of the notice.
    showNotice('Could not save the version', (error as Error).message);
  }
}

function favouriteCommands() {
  // One row for each favourite, none when the list is empty. Name and path both go into the key
  // that completes the id, while the label shows the name alone.
  return readFavorites().map((favourite) => ({
    id: `file.favorite.${recentKey(favourite.name, favourite.path)}`,
    label: favourite.name,
    icon: StarRegular,
    keywords: ['favourite', 'favorite', 'pinned', 'open', 'recent'],
    // Opens the entry as it was read when the row was built; storage is not consulted again.
    run: () => openFavourite(favourite),
  }));
}
