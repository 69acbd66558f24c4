/*
 * Supplies the commands for the model's description, the library, and the notes and pictures of
 * model, network and node. Each of the two exported functions returns rows for two tabs at once,
 * so a caller gets both from one call. Rows that appear under more than one tab are made from a
 * shared object or helper and differ in their ids. The note callbacks written here look up the
 * active network and node when they run.
 */
import {
  BookInformationRegular,
  ImageAddRegular,
  LibraryRegular,
  NoteAddRegular,
  NoteRegular,
} from '@fluentui/react-icons';
import { useModelStore } from '../../model/store/modelStore';
import { useAboutModel } from '../../model/views/aboutModelStore';
import { openLibrary } from '../../model/views/libraryBrowserStore';
import { type Command, type CommandRow, section } from '../../widgets/commands/command';
import { addModelNote, addModelPicture, addNetworkNote, addNetworkPicture } from '../actions/noteActions';
import type { CommandConditions } from '../commandConditions';

const store = useModelStore.getState;

/**
 * Search words shared by the notes rows. Each row spreads them into an array of its own, so its
 * extra words do not reach the others.
 */
const WORDS = ['note', 'notes', 'description', 'comment'];

/** The model's description, in the tabs Model and Analysis. */
export function aboutCommands(): Command[] {
  // The part common to both tabs; each copy adds its own id and keywords. openPanel is picked when
  // the list is built, not when the command runs.
  const about = {
    label: 'About this model',
    icon: BookInformationRegular,
    run: useAboutModel.getState().openPanel,
  };
  return [
    ...section('Model', 'Library', [
      {
        ...about,
        id: 'model.about',
        keywords: ['description', 'story', 'notes', 'readme', 'documentation'],
      },
      {
        id: 'model.library',
        label: 'Model and Data Library',
        icon: LibraryRegular,
        ribbonOnly: true,
        run: () => openLibrary(),
      },
    ]),
    ...section('Analysis', 'About', [
      { ...about, id: 'analysis.about', keywords: ['description', 'story'], ribbonOnly: true },
    ]),
  ];
}

/** Notes and pictures of the model map and of the active network. */
export function noteCommands(now: CommandConditions): Command[] {
  // A function, because the same row stands under Model and Network and needs a different id in
  // each.
  const networkNotes = (id: string): CommandRow => ({
    id,
    label: 'Network notes',
    icon: NoteRegular,
    keywords: [...WORDS, 'network'],
    enabled: now.hasNetwork,
    run: () => store().openNotes({ kind: 'network', networkId: store().activeNetworkId }),
  });
  return [
    ...section('Model', 'Notes', [
      {
        id: 'model.notes',
        label: 'Model notes',
        icon: NoteRegular,
        keywords: [...WORDS, 'annotation', 'documentation'],
        run: () => store().openNotes({ kind: 'model' }),
      },
      networkNotes('model.networkNotes'),
      ...additions('model', now.idle && now.mode !== 'analyse', addModelNote, addModelPicture),
    ]),
    ...section('Network', 'Notes', [
      networkNotes('network.networkNotes'),
      {
        id: 'network.nodeNotes',
        label: 'Node notes',
        icon: NoteRegular,
        keywords: [...WORDS, 'node'],
        enabled: now.hasNode,
        run() {
          const { activeNetworkId: networkId, selectedNodeId: nodeId } = store();
          // The selection may have gone since the row was enabled, so it is tested again; without
          // a node nothing opens.
          if (nodeId) store().openNotes({ kind: 'node', networkId, nodeId });
        },
      },
      ...additions(
        'network',
        now.idle && now.hasNetwork && now.mode !== 'analyse',
        addNetworkNote,
        addNetworkPicture,
      ),
    ]),
  ];
}

/**
 * Both rows share one condition, and the tab becomes the prefix of their ids: 'model' gives
 * 'model.addNote' and 'model.addImage'.
 */
function additions(tab: string, enabled: boolean, addNote: () => void, addPicture: () => void): CommandRow[] {
  return [
    { id: `${tab}.addNote`, label: 'Add note', icon: NoteAddRegular, enabled, run: addNote },
    {
      id: `${tab}.addImage`,
      label: 'Add image',
      icon: ImageAddRegular,
      keywords: ['picture', 'photo', 'image', 'note'],
      enabled,
      run: addPicture,
    },
  ];
}
