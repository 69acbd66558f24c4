/*
 * Builds the store actions that open sections as windows, pin them to the canvas as cards, do the
 * same for the model view's popups, and run the colour painter. Windows, popups and pinned cards
 * share one record, cardPositions, keyed by section kind, card name or pinned key. Pinning and
 * unpinning copy the position from one key to the other and change the lists and flags in the same
 * update, so that a card turns up where its window stood. The helpers at the end return new arrays
 * and never alter those in the store.
 */
import type { Position } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { networkById } from '../document/modelLookUps';
import { nodeOf } from '../networkEdits/editedNodes';
import { type FieldSetters, fieldSetters } from '../store/fieldSetters';
import type { StoreTools } from '../store/storeActions';
import {
  FLOATING_SECTION_FLAGS,
  type FloatingFlag,
  type FloatingSectionKind,
} from '../store/storeModelHelpers';

/**
 * Setter names with the state field that each one writes; fieldSetters makes the actions from
 * them.
 */
const FIELDS = {
  setEvidenceFloating: 'evidenceFloating',
  setChartFloating: 'chartFloating',
  setExpandedChart: 'expandedChartNodeId',
} as const;

/**
 * Turns a flag's name into that of its action: nptFloating gives toggleNptFloating. The names made
 * in panelActions at run time must follow the same pattern, as a cast hides any difference from
 * the compiler.
 */
type FloatingToggles = { [Flag in FloatingFlag as `toggle${Capitalize<Flag>}`]: () => void };

/** Sections of the inspector as windows, cards pinned to the canvas, and the colour painter. */
export interface PanelActions extends FieldSetters<typeof FIELDS>, FloatingToggles {
  /**
   * Without a position the window keeps the one stored for its kind, if there is one.
   */
  openFloatingSection(kind: FloatingSectionKind, position?: Position): void;
  /** `key`: a section kind, a network card's name or a pinned card's key. */
  setCardPosition(key: string, position: Position): void;
  /** Without a node the window of the selected node becomes the card, in its place. */
  pinSection(kind: FloatingSectionKind, nodeId?: string, networkId?: string): void;
  /** Makes the card a window again. */
  unpinCard(key: string): void;
  /**
   * Takes the card away without opening its window, unlike unpinCard.
   */
  closeCard(key: string): void;
  openModelPopup(card: string): void;
  closeModelPopup(card: string): void;
  pinModelCard(card: string, networkId?: string): void;
  unpinModelCard(key: string): void;
  closeModelCard(key: string): void;
  /** Null stands for no colour. */
  copyNodeColour(colour: string | null): void;
  /** Starts with the selected node's colour, else with the one copied last. */
  toggleFormatPainter(): void;
  setColourPainting(on: boolean, copied?: { color: string | null }): void;
}

export function panelActions({ get, guardedUpdate }: StoreTools): PanelActions {
  /** The positions with that of one card also given to another, when it has one. */
  const positionsWith = (to: string, from: string) => {
    // Must run before the update that uses it, as it reads the positions of that moment. The entry
    // under the old key stays; without such an entry the record comes back unchanged.
    const { cardPositions } = get();
    const position = entryOf(cardPositions, from);
    return position ? { ...cardPositions, [to]: position } : cardPositions;
  };
  const toggles = Object.values(FLOATING_SECTION_FLAGS).map((flag) => [
    `toggle${flag[0].toUpperCase()}${flag.slice(1)}`,
    () => void guardedUpdate({ [flag]: !get()[flag] }),
  ]);

  return {
    ...fieldSetters(FIELDS, guardedUpdate),
    ...(Object.fromEntries(toggles) as FloatingToggles),
    openFloatingSection(kind, position) {
      const { cardPositions } = get();
      guardedUpdate({
        [FLOATING_SECTION_FLAGS[kind]]: true,
        ...(position && { cardPositions: { ...cardPositions, [kind]: position } }),
      });
    },
    setCardPosition: (key, position) =>
      void guardedUpdate({ cardPositions: { ...get().cardPositions, [key]: position } }),
    // With a node given, a card is added beside whatever is open: the window stays and no position
    // is copied. Without one, the selected node is taken, and nothing happens when none is
    // selected.
    pinSection(kind, nodeId, networkId = get().activeNetworkId) {
      const { selectedNodeId, pinnedCards } = get();
      const pinned = nodeId ?? selectedNodeId;
      if (!pinned) return;
      // The key holds kind, network and node, for example npt:weather:rain, so the same section
      // can be pinned once for each node.
      const key = `${kind}:${networkId}:${pinned}`;
      guardedUpdate({
        pinnedCards: withCard(pinnedCards, { key, kind, networkId, nodeId: pinned }),
        ...(!nodeId && {
          cardPositions: positionsWith(key, kind),
          [FLOATING_SECTION_FLAGS[kind]]: false,
        }),
      });
    },
    // Does nothing for an unknown key. The window takes the card's last position, but the card's
    // node does not become the selected one here.
    unpinCard(key) {
      const { pinnedCards } = get();
      const card = pinnedCards.find((each) => each.key === key);
      if (!card) return;
      guardedUpdate({
        cardPositions: positionsWith(card.kind, key),
        pinnedCards: withoutCard(pinnedCards, key),
        [FLOATING_SECTION_FLAGS[card.kind]]: true,
      });
    },
    closeCard: (key) => void guardedUpdate({ pinnedCards: withoutCard(get().pinnedCards, key) }),
    openModelPopup: (card) => void guardedUpdate({ modelPopups: withName(get().modelPopups, card) }),
    closeModelPopup: (card) => void guardedUpdate({ modelPopups: withoutName(get().modelPopups, card) }),
    // The popup closes and its card gets a key such as mc:network:weather, so one card can be
    // pinned for several networks. Without any network there is nothing to pin it to.
    pinModelCard(card, networkId = get().activeNetworkId) {
      if (!networkId) return;
      const { pinnedModelCards, modelPopups } = get();
      const key = `mc:${card}:${networkId}`;
      guardedUpdate({
        cardPositions: positionsWith(key, card),
        pinnedModelCards: withCard(pinnedModelCards, { key, card, networkId }),
        modelPopups: withoutName(modelPopups, card),
      });
    },
    // The popup is known by the card's name alone, so the network the card was pinned for is
    // dropped.
    unpinModelCard(key) {
      const { pinnedModelCards, modelPopups } = get();
      const pinned = pinnedModelCards.find((each) => each.key === key);
      if (!pinned) return;
      guardedUpdate({
        cardPositions: positionsWith(pinned.card, key),
        pinnedModelCards: withoutCard(pinnedModelCards, key),
        modelPopups: withName(modelPopups, pinned.card),
      });
    },
    closeModelCard: (key) =>
      void guardedUpdate({ pinnedModelCards: withoutCard(get().pinnedModelCards, key) }),
    // Null is a colour one can copy, so colourClipboardSet is what tells "no colour copied" from
    // "nothing copied yet".
    copyNodeColour: (colourClipboard) => void guardedUpdate({ colourClipboard, colourClipboardSet: true }),
    toggleFormatPainter() {
      const { model, activeNetworkId, selectedNodeId, colourPainting, colourClipboardSet } = get();
      const selected = nodeOf(networkById(model, activeNetworkId), selectedNodeId ?? '');
      // Switching off comes first and leaves the copied colour, which the next start can then use.
      // With neither a selected node nor a copied colour, nothing changes.
      if (colourPainting) guardedUpdate({ colourPainting: false });
      else if (selected)
        guardedUpdate({
          colourPainting: true,
          colourClipboard: selected.graphics?.appearance?.backgroundColor ?? null,
          colourClipboardSet: true,
        });
      else if (colourClipboardSet) guardedUpdate({ colourPainting: true });
    },
    // A copied colour is taken only when the painter goes on. A `copied` whose color is null still
    // counts, since the object itself is tested.
    setColourPainting: (colourPainting, copied) =>
      void guardedUpdate({
        colourPainting,
        ...(colourPainting && copied && { colourClipboard: copied.color, colourClipboardSet: true }),
      }),
  };
}

/**
 * A card whose key is there already is kept as it is, and the same array is returned.
 */
function withCard<Card extends { key: string }>(cards: Card[], card: Card): Card[] {
  return cards.some(({ key }) => key === card.key) ? cards : [...cards, card];
}

function withoutCard<Card extends { key: string }>(cards: Card[], key: string): Card[] {
  return cards.filter((card) => card.key !== key);
}

/**
 * Keeps each name once, so opening an open popup changes nothing in the list.
 */
function withName(names: string[], name: string) {
  return names.includes(name) ? names : [...names, name];
}

function withoutName(names: string[], name: string) {
  return names.filter((each) => each !== name);
}
