import { newUuid } from '../../../../common/document/ids';
import { useModelStore } from '../../../model/store/modelStore';
import { networkById } from '../../../model/store/storeModelHelpers';
import { showWorkspace } from '../../requests/workspaceViews';

/** Where the first note goes, and how far each further one is moved down and to the right. */
const FIRST = 40;
const STEP = 24;

export function addNetworkNote() {
  const { model, activeNetworkId, addAnnotation } = useModelStore.getState();
  const notes = networkById(model, activeNetworkId)?.annotations?.length ?? 0;
  showWorkspace('network');
  addAnnotation(activeNetworkId, { id: `note-${newUuid()}`, position: place(notes), text: '' });
}

function place(notes: number) {
  const offset = FIRST + STEP * notes;
  return { x: offset, y: offset };
}
