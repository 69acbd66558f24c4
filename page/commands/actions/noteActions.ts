/*
 * Adds notes and pictures to a network or to the map of the model. Each command ends in
 * placeOnNetwork or placeOnMap, which show the workspace and store what placed has built. Pictures
 * first wait for the user to choose a file.
 */
import type { Annotation } from '../../../common/document/documentTypes';
import { newUuid } from '../../../common/document/ids';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { showWorkspace } from '../../model/views/workspaceViews';
import { pickPictureFile } from '../../widgets/notes/modelPictures';
import { noteToWrite } from '../../widgets/notes/noteToWrite';

/** Where the first note and picture go, and how far each further one is moved down and to the right. */
const FIRST = { text: 40, picture: 60 };
const STEP = 24;

const store = useModelStore.getState;

export function addNetworkNote() {
  placeOnNetwork(store().activeNetworkId, FIRST.text, {});
}

export function addModelNote() {
  placeOnMap(FIRST.text, {});
}

export async function addNetworkPicture() {
  // Fixed before the file is chosen, so the picture goes to the network on which it was asked for.
  const { activeNetworkId } = store();
  const picture = await chosenPicture();
  if (picture) placeOnNetwork(activeNetworkId, FIRST.picture, picture);
}

export async function addModelPicture() {
  const picture = await chosenPicture();
  if (picture) placeOnMap(FIRST.picture, picture);
}

/** Nothing when the user has chosen none, or has another model open by now. */
async function chosenPicture() {
  const { id } = store().model;
  const picture = await pickPictureFile();
  return picture && store().model.id === id && { image: picture.src, width: picture.width };
}

function placeOnNetwork(networkId: string, first: number, content: Partial<Annotation>) {
  const network = networkById(store().model, networkId);
  // The network may have been deleted while the user was choosing a file.
  if (!network) return;
  showWorkspace('network');
  store().addAnnotation(networkId, placed(network, first, content));
}

function placeOnMap(first: number, content: Partial<Annotation>) {
  showWorkspace('model');
  store().addModelAnnotation(placed(store().model, first, content));
}

function placed(
  { annotations = [] }: { annotations?: Annotation[] },
  first: number,
  content: Partial<Annotation>,
): Annotation {
  // Notes and pictures count together: with two annotations present, a new note goes to 40 + 24 *
  // 2 = 88 on both axes.
  const offset = first + STEP * annotations.length;
  const position = { x: offset, y: offset };
  // Only pictures use content; a text note is built from its position alone.
  return content.image ? { ...content, id: `note-${newUuid()}`, position } : noteToWrite(position);
}
