import { MarkerType, useNodesStore, useUpdateNodeInternals, useViewportStore } from '@xyflow/react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { Case, Model, NetworkLink } from '../../../common/document/documentTypes';
import { networkNeedsCalc } from '../../model/cases/caseCalcStatus';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { meaningfulName } from '../../model/document/placeholderNames';
import { networkGroupColor } from '../../model/networks/groups';
import { useModelStore } from '../../model/store/modelStore';
import { sameNetworkLink } from '../../model/store/storeModelHelpers';
import { chosenCards } from '../../model/views/mapCards';
import { networkDataCount } from '../../rules/networks/networkStatus';
import { useRings } from '../controls/useRings';
import { followed } from '../network/flowElements';
import { keepUnchanged } from '../network/keptValues';
import type { NoteNode } from '../network/useCanvasProjection';
import { type CollapsedModel, collapseNetworkGroups, isAggregateLink } from './groupCollapse';
import { linkKindIn } from './links/linkKinds';
import { type MapNode, mapNodes, useMapFlow } from './mapFlow';
import { type MapGeometry, mapGeometry, placesKey } from './mapGeometry';
import { mapModelOf } from './mapModel';
import {
  type CardNode,
  type LinkEdge,
  type ProjectedMap,
  projectModelMap,
  withCardPositions,
} from './modelMapProjection';

/** With more networks the cards are drawn small, unless the user says otherwise. */
const COMPACT_AUTO_NETWORKS = 24;
/** So near there is room for whole cards again. */
const COMPACT_ZOOM_LIMIT = 0.9;

export interface DrawnMap {
  /** The networks and links of the map before groups are collapsed. */
  model: Model;
  collapsed: CollapsedModel['model'];
  wantsCompact: boolean;
  compact: boolean;
  /** Other networks have come; their cards follow in a moment. */
  isLayingOut: boolean;
  nodes: (CardNode | NoteNode)[];
  edges: LinkEdge[];
}

const NOTHING: ProjectedMap = { nodes: [], edges: [] };

/** The whole map as it is to be drawn. */
export function useMapProjection(openLink: NetworkLink | null): DrawnMap {
  const model = useModelStore((state) => mapModelOf(state.model));
  const wantsCompact = useModelStore(
    ({ modelCompact }) =>
      modelCompact === 'compact' ||
      (modelCompact === 'auto' && model.networks.length > COMPACT_AUTO_NETWORKS),
  );
  const isFar = useViewportStore(({ transform }) => transform[2] < COMPACT_ZOOM_LIMIT);
  const compact = wantsCompact && isFar;
  const collapsed = useCollapsedModel(model, !wantsCompact);
  const isLayingOut = useLayoutPause(model);

  const last = useRef(NOTHING);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the collapsed model changes with the networks
  const projected = useMemo(
    () => (isLayingOut ? last.current : projectModelMap(collapsed.model, compact, model)),
    [isLayingOut, collapsed, compact],
  );
  last.current = projected;
  return {
    model,
    collapsed: collapsed.model,
    wantsCompact,
    compact,
    isLayingOut,
    nodes: useDecoratedNodes(projected, model, collapsed.groupNodes),
    edges: useDecoratedEdges(projected, openLink),
  };
}

function useCollapsedModel(model: Model, areWhole: boolean): CollapsedModel {
  const particle = useModelStore((state) => state.particle);
  const { networks, groups, nodeGroups, links, settings } = model;
  const { crossNetwork, forceFullJoin } = settings?.particle ?? {};
  // biome-ignore lint/correctness/useExhaustiveDependencies: results and findings do not change it
  return useMemo(
    () =>
      collapseNetworkGroups(withCardPositions(model, areWhole), (link) => linkKindIn(model, particle, link)),
    [networks, groups, nodeGroups, links, crossNetwork, forceFullJoin, particle, areWhole],
  );
}

/** True from the moment that other networks are there until the page has been drawn once more: a layout may take a while. */
function useLayoutPause({ id, networks }: Model): boolean {
  const key = networks.length ? [id, ...networks.map((network) => network.id)].join('\0') : '';
  const [laidOut, setLaidOut] = useState('');
  const isWaiting = key !== '' && key !== laidOut;
  useEffect(() => {
    if (!isWaiting) return;
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => setLaidOut(key));
    });
    return () => cancelAnimationFrame(frame);
  }, [isWaiting, key]);
  return isWaiting;
}

function useDecoratedNodes(
  { nodes }: ProjectedMap,
  model: Model,
  groupNodes: CollapsedModel['groupNodes'],
): DrawnMap['nodes'] {
  const activeId = useModelStore((state) => state.activeNetworkId);
  const caseId = useModelStore((state) => state.activeCaseId);
  const cards = useMemo(() => {
    const shown = caseById(model, caseId);
    return nodes.map((card): CardNode => {
      const group = groupNodes.get(card.id);
      const data = {
        ...card.data,
        active: card.id === activeId,
        ...(group ? { isGroup: true, ...group } : memberData(model, card.id)),
        ...statusOf(model, group ? membersOf(model, group.groupId) : [card.id], shown),
      };
      return { ...card, data };
    });
  }, [nodes, groupNodes, model, activeId, caseId]);
  const notes = useMemo(() => noteNodes(model), [model]);
  return useMemo(() => [...cards, ...notes], [cards, notes]);
}

function membersOf({ groups }: Model, groupId: string) {
  return groups?.find(({ id }) => id === groupId)?.members ?? [];
}

/** Of several groups that hold the network the last counts. */
function memberData({ groups = [] }: Model, networkId: string) {
  const index = groups.findLastIndex(({ members }) => members.includes(networkId));
  if (index < 0) return {};
  const { id, members } = groups[index];
  return {
    groupColor: networkGroupColor(groups[index], index),
    memberGroupId: id,
    memberGroupCount: members.length,
  };
}

function statusOf(model: Model, networkIds: readonly string[], shown: Case | undefined) {
  const networks = networkIds.flatMap((id) => networkById(model, id) ?? []);
  return {
    needsCalc: networks.some((network) => networkNeedsCalc(network, shown)),
    dataCount: networks.reduce((sum, network) => sum + networkDataCount(network, shown), 0),
  };
}

function noteNodes(model: Model): NoteNode[] {
  return (model.annotations ?? []).map((annotation) => {
    const linked = annotation.linkedNetworkId ? networkById(model, annotation.linkedNetworkId) : undefined;
    return {
      id: annotation.id,
      type: 'stickyNote',
      position: annotation.position,
      connectable: false,
      selectable: true,
      data: {
        annotation,
        scope: 'model',
        linkedName: linked?.name,
        linkedText: linked && meaningfulName(linked.description, linked.name),
      },
    };
  });
}

/** All arrows are alike, however wide their lines. */
const arrow = (color: string) => ({
  type: MarkerType.ArrowClosed,
  markerUnits: 'userSpaceOnUse',
  width: 30,
  height: 30,
  color,
});
const ARROW = arrow('var(--colorNeutralStrokeAccessible)');
const HOT_ARROW = arrow('var(--colorBrandStroke1)');

/** Marks the links that are open or traced. */
function useDecoratedEdges({ edges }: ProjectedMap, openLink: NetworkLink | null): LinkEdge[] {
  const { highlight, mapTrace, dcReach } = useModelStore(
    useShallow(({ highlight, mapTrace, dcReach }) => ({ highlight, mapTrace, dcReach })),
  );
  const last = useRef<LinkEdge[]>([]);
  return useMemo(() => {
    const traced = new Set([
      ...(highlight?.edges ?? []),
      ...(mapTrace?.edges ?? []),
      ...(dcReach?.links ?? []),
    ]);
    const decorated = edges.map((edge): LinkEdge => {
      const { link } = edge.data;
      const hot = traced.has(edge.id) || (!!openLink && sameNetworkLink(link, openLink));
      const data = { link, hot, aggregated: isAggregateLink(link) };
      return { ...edge, data, markerEnd: hot ? HOT_ARROW : ARROW };
    });
    last.current = keepUnchanged(last.current, decorated);
    return last.current;
  }, [edges, openLink, highlight, mapTrace, dcReach]);
}

/** Hands the cards and notes to the canvas library whenever they changed. */
export function useMapNodes({ nodes, isLayingOut }: DrawnMap) {
  const flow = useMapFlow();
  const opening = useModelStore((state) => state.opening);
  /** The files whose cards and notes are drawn: another one may have some with the same ids. */
  const drawn = useRef<{ cards?: object; notes?: object }>({});
  useEffect(() => {
    const present = mapNodes(flow);
    const { cards, notes } = drawn.current;
    const isSame = ({ type }: MapNode) => (type === 'stickyNote' ? notes : cards) === opening;
    const known = new Map(present.filter(isSame).map((node) => [node.id, node]));
    // While new cards are laid out, the map holds those of the file before, or none.
    drawn.current = { cards: isLayingOut ? cards : opening, notes: opening };
    const next = nodes.map((node): MapNode => {
      const old = known.get(node.id);
      return old?.type === node.type ? withSizeOf(node, followed(old, node)) : node;
    });
    if (next.length !== present.length || next.some((node, i) => node !== present[i]))
      flow.optionsStore.getState().setNodes(next);
  }, [nodes, isLayingOut, opening, flow]);
  useRings(flow, nodes, chosenCards, 'networkCard');
}

function withSizeOf(card: MapNode, node: MapNode): MapNode {
  const { width, height } = card;
  return node.width === width && node.height === height ? node : ({ ...node, width, height } as MapNode);
}

/** Where everything lies. While something is dragged that stays as it was. */
export function useMapGeometry({ collapsed, compact }: DrawnMap, linksCards: boolean): MapGeometry {
  const flow = useMapFlow();
  const kept = useRef('');
  const places = useNodesStore(({ nodes }) => {
    if (!nodes.some(({ dragging }) => dragging)) kept.current = placesKey(nodes);
    return kept.current;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the places say when the nodes are to be read
  const geometry = useMemo(
    () => ({ ...mapGeometry(mapNodes(flow), collapsed, compact), linksCards }),
    [flow, places, collapsed, compact, linksCards],
  );
  // The canvas library looks for the handles of the cards only when it is told that they have changed.
  const measureAgain = useUpdateNodeInternals();
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is another function each time
  useEffect(() => measureAgain([...geometry.rects.keys()]), [geometry]);
  return geometry;
}
