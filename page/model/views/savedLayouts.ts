/*
 * Moves networks, groups, notes and nodes, and saves and restores their layouts. The actions hand
 * position records to `placed`, which finds each item's position through a Place, and `withLists`
 * puts the resulting lists into the model or network. Both return the very object they were given
 * when nothing moves, and the actions compare by identity to skip the update, so a move to the
 * same spot adds no undo step. Saving a layout does not go through this check.
 */
import type { Annotation, Network, Node, Position, Viewport } from '../../../common/document/documentTypes';
import { networkById, withNetwork } from '../document/modelLookUps';
import { withMembers } from '../networkEdits/editedNodes';
import type { StoreTools } from '../store/storeActions';

/** By the id of what is placed. */
export type Positions = Record<string, Position>;

/** Where things stand on the model map and on the active network's canvas. */
export interface LayoutActions {
  setNetworkMapPosition(networkId: string, position: Position): void;
  /** One undo step for networks, network groups and notes. */
  setMapPositions(networks: Positions, groups?: Positions, notes?: Positions): void;
  /** Puts cards that have just come where there is room. Nobody did that, so it is no step and needs no save. */
  placeNewNetworks(networks: Positions, groups?: Positions): void;
  /** Without a viewport the one saved before stays. */
  saveModelLayout(viewport?: Viewport): void;
  restoreModelLayout(): void;
  setNodePositions(nodes: Positions): void;
  /**
   * Nodes and notes of the active network, moved in one update.
   */
  setCanvasPositions(nodes: Positions, notes?: Positions): void;
  saveLayout(viewport?: Viewport): void;
  restoreLayout(): void;
}

export function layoutActions({ get, guardedUpdate, silentUpdate }: StoreTools): LayoutActions {
  // Ids that are in none of the lists are ignored, since `placed` walks the items and not the
  // positions.
  const setMapPositions: LayoutActions['setMapPositions'] = (networks, groups = {}, notes = {}) => {
    const { model } = get();
    const changed = withLists(model, {
      networks: placed(model.networks, networks, MAP_PLACE),
      groups: placed(model.groups, groups, MAP_PLACE),
      annotations: placed(model.annotations, notes, NOTE_PLACE),
    });
    if (changed !== model) guardedUpdate({ model: changed });
  };
  // Relies on `change` returning the same network when there is nothing to do; a fresh copy would
  // count as an edit.
  const editActiveNetwork = (change: (network: Network) => Network) => {
    const { model, activeNetworkId } = get();
    const changed = withNetwork(model, activeNetworkId, change);
    if (changed !== model) guardedUpdate({ model: changed });
  };
  const setCanvasPositions: LayoutActions['setCanvasPositions'] = (nodes, notes = {}) =>
    editActiveNetwork((network) =>
      withLists(network, {
        nodes: placed(network.nodes, nodes, CANVAS_PLACE),
        annotations: placed(network.annotations, notes, NOTE_PLACE),
      }),
    );

  return {
    setNetworkMapPosition: (networkId, position) => setMapPositions({ [networkId]: position }),
    setMapPositions,
    // The same placing as in setMapPositions, without notes.
    placeNewNetworks(networks, groups = {}) {
      const { model } = get();
      const changed = withLists(model, {
        networks: placed(model.networks, networks, MAP_PLACE),
        groups: placed(model.groups, groups, MAP_PLACE),
      });
      if (changed !== model) silentUpdate({ model: changed }, { dirty: 'asBefore' });
    },
    saveModelLayout(viewport) {
      const { model } = get();
      // A network without a place is left out rather than saved at 0, 0, so restoring will not
      // move it. Groups and notes are not part of the saved layout.
      const mapSavedLayout = Object.fromEntries(
        model.networks.flatMap(({ id, mapPosition }) => (mapPosition ? [[id, { ...mapPosition }]] : [])),
      );
      const mapSavedViewport = viewport ?? model.mapSavedViewport;
      guardedUpdate({ model: withMembers(model, { mapSavedLayout, mapSavedViewport }) });
    },
    // Networks that came after saving are not named in the layout and stay where they are. With no
    // saved layout the record is empty and nothing moves.
    restoreModelLayout: () => setMapPositions(get().model.mapSavedLayout ?? {}),
    setNodePositions: (nodes) => setCanvasPositions(nodes),
    setCanvasPositions,
    // Unlike on the map, each node gets an entry: 0, 0 comes first and is overwritten by the
    // node's own position, if it has one. Notes are not saved.
    saveLayout: (viewport) =>
      editActiveNetwork((network) =>
        withMembers(network, {
          savedLayout: Object.fromEntries(
            network.nodes.map((node) => [node.id, { x: 0, y: 0, ...CANVAS_PLACE.of(node) }]),
          ),
          savedViewport: viewport ?? network.savedViewport,
        }),
      ),
    // Goes through setCanvasPositions, so it is one step that can be undone, or none when all
    // nodes are in place.
    restoreLayout() {
      const { model, activeNetworkId } = get();
      setCanvasPositions(networkById(model, activeNetworkId)?.savedLayout ?? {});
    },
  };
}

/** Where an item keeps its position. */
interface Place<Item> {
  /**
   * Undefined for an item that has not been placed yet.
   */
  of(item: Item): Position | undefined;
  move(item: Item, position: Position): Item;
}

/**
 * Left without a Place type so that it fits both networks and groups, which keep their map
 * position in the same field.
 */
const MAP_PLACE = {
  of: ({ mapPosition }: { mapPosition?: Position }) => mapPosition,
  move: <Item>(item: Item, mapPosition: Position): Item => ({ ...item, mapPosition }),
};

const NOTE_PLACE: Place<Annotation> = {
  of: ({ position }) => position,
  move: (note, position) => ({ ...note, position }),
};

/**
 * Copies each level down to the position, so the other graphics settings survive and the old node,
 * which the history may still hold, is not altered.
 */
const CANVAS_PLACE: Place<Node> = {
  of: ({ graphics }) => graphics?.graph?.position,
  move: (node, position) => ({
    ...node,
    graphics: { ...node.graphics, graph: { ...node.graphics?.graph, position } },
  }),
};

/** The list with the items that the positions name in their place; the same list when none moves. */
function placed<Item extends { id: string }>(
  items: Item[] | undefined,
  positions: Positions,
  { of, move }: Place<NoInfer<Item>>,
): Item[] | undefined {
  const changed = items?.map((item) => {
    // Own keys only, so an id such as "constructor" does not pick up an inherited member.
    if (!Object.hasOwn(positions, item.id)) return item;
    const { x, y } = positions[item.id];
    const before = of(item);
    // Compares the numbers, not the objects: a node at 7, 0 that is given a new { x: 7, y: 0 }
    // stays the same item. One without a position is moved even to 0, 0.
    return before?.x === x && before.y === y ? item : move(item, { x, y });
  });
  // The map above makes a new array in any case, so the old one is handed back unless an item
  // differs.
  return changed?.some((item, i) => item !== items![i]) ? changed : items;
}

/** The record with changed lists; the same record when all are the same. */
function withLists<T extends object>(record: T, lists: Partial<T>): T {
  // Only the lists passed in are compared. A list missing from the record comes back from `placed`
  // as undefined and so counts as unchanged.
  const keys = Object.keys(lists) as (keyof T)[];
  return keys.every((key) => lists[key] === record[key]) ? record : withMembers(record, lists);
}
