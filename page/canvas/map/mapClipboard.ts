/*
 * Turns the chosen cards of the model map into copy, cut, duplicate and paste calls on the model
 * store. `networksOfCards` sorts card ids into whole groups and loose networks, and its result is
 * what copying and cutting take. These and duplicating hand over the positions from the canvas
 * store as they are at that moment. Pasting goes the other way: it asks for the latest copy first
 * and tells the user when that holds no networks.
 */
import type { Model, Position } from '../../../common/document/documentTypes';
import { latestCopy } from '../../model/clipboard/latestCopy';
import { useModelStore } from '../../model/store/modelStore';
import { groupIdOf, isGroupRef } from '../../model/views/mapCards';
import { selectionToSvg } from '../export/canvasToSvg';
import { copyPictureToClipboard, copyPngToClipboard } from '../export/pictureClipboard';
import { type MapFlow, mapNodes, positionsOf, selectedNodes } from './mapFlow';

const store = useModelStore.getState;

/** Whole groups, and networks beside them. */
export interface ChosenNetworks {
  groups: string[];
  loose: string[];
  /** The members of the groups and the loose networks. */
  all: string[];
}

/** What some cards stand for. A group whose networks are all among them goes as a whole. */
export function networksOfCards(
  { groups = [] }: Pick<Model, 'groups'>,
  cards: readonly string[],
): ChosenNetworks {
  const chosen = new Set(cards);
  // `every` is true for an empty list, so without the check of the length an empty group would go
  // along with any selection. Such a group is taken when its own card is chosen.
  const whole = groups.filter(
    ({ id, members }) =>
      cards.some((card) => isGroupRef(card) && groupIdOf(card) === id) ||
      (members.length > 0 && members.every((member) => chosen.has(member))),
  );
  const members = whole.flatMap((group) => group.members);
  // The reference of a group that the model does not know is dropped here, as it matched no group
  // above either.
  const loose = cards.filter((card) => !isGroupRef(card) && !members.includes(card));
  return { groups: whole.map(({ id }) => id), loose, all: [...members, ...loose] };
}

export function selectedCards(flow: MapFlow): string[] {
  return selectedNodes(flow).flatMap(({ id, type }) => (type === 'networkCard' ? [id] : []));
}

/** Copies them for this and other windows, with a picture for other programs. */
export function copyNetworks(flow: MapFlow, { groups, loose }: ChosenNetworks) {
  const positions = positionsOf(mapNodes(flow));
  const text = groups.length
    ? store().copyGroups(groups, loose, positions)
    : store().copyNetworks(loose, positions);
  // The picture shows what is selected on the canvas, even if other networks were passed in. No
  // text means no picture.
  if (text) copyPictureToClipboard(text, pictureOfSelection(flow));
}

export function cutNetworks(flow: MapFlow, { groups, loose }: ChosenNetworks) {
  const positions = positionsOf(mapNodes(flow));
  if (groups.length) store().cutGroups(groups, loose, positions);
  else store().cutNetworks(loose, positions);
}

export function duplicateNetworks(flow: MapFlow, networkIds: string[]) {
  store().duplicateNetworks(networkIds, positionsOf(mapNodes(flow)));
}

export function copySelectionAsPicture(flow: MapFlow) {
  copyPngToClipboard(pictureOfSelection(flow));
}

function pictureOfSelection(flow: MapFlow) {
  const selected = selectedNodes(flow).map(({ id }) => id);
  const { edges } = flow.edgesStore.getState();
  // The canvas must be mounted, as the library has no `domNode` before that.
  return selectionToSvg(selected, mapNodes(flow), edges, flow.optionsStore.getState().domNode!);
}

/** Pastes the networks that were copied last, from whichever window they come. */
export async function pasteNetworks(at?: Position) {
  const copy = await latestCopy();
  if (copy?.kind === 'networks') {
    if (copy.text) store().pasteNetworkText(copy.text, at);
    else store().pasteNetwork(at);
  } else if (copy)
    store().showNotice(
      'Open a network to paste nodes',
      'The clipboard holds copied nodes, not networks. Open a network (double-click one) and paste there — this Model view pastes whole networks / groups.',
    );
  else store().showNotice('Nothing to paste', 'No copied networks or groups were found.');
}
