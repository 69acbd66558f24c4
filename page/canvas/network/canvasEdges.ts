/*
 * Turns the links of a network into the edges that the canvas draws. bridgeHiddenNodes first
 * reduces the links to one bridge for each directed pair of visible nodes, and interventionValues
 * collects what a case sets; networkEdges takes both and adds dashes, lags and the marks of common
 * causes. The bridges must come from the same network, because networkEdges looks up the target's
 * configuration without a check. Links, paths and lags of a pair meet under the id that edgeId
 * gives it.
 */
import type { Case, Network, NodeConfiguration, ParentLink } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { expressionNodeReferences } from '../../../common/expressions/nodeReferences';
import { keptFor } from '../../../common/lists/keptFor';
import { lagOf } from '../../model/dynamic/lagRules';

interface EdgeArrow {
  type: 'arrowclosed';
  width: number;
  height: number;
  color: string;
}

export type FloatingEdgeData = {
  label?: string;
  /** The edge stands for a path through hidden nodes. */
  passThrough: boolean;
  /** The child reads the parent's distribution, not its value. */
  marginalReference: boolean;
  /** The child is set by a do() in the first shown case. */
  severed: boolean;
  /**
   * These three are set together, and only in a dynamic network; lag is the largest of lags.
   */
  dynamic?: boolean;
  lag?: number;
  lags?: number[];
  /** How much the parent tells about the child, 0 to 1. */
  arcStrength?: number;
  /** In bits. */
  arcStrengthMi?: number;
  arcStrengthTip?: string;
};

export type ConfounderEdgeData = { confounder: true; note?: string };

interface EdgeBase<Type, Data> {
  id: string;
  source: string;
  target: string;
  type: Type;
  data: Data;
  markerEnd: EdgeArrow;
  ariaLabel: string;
  /**
   * networkEdges leaves this and zIndex out; decorateEdges adds them to copies.
   */
  selected?: boolean;
  zIndex?: number;
}

type FloatingCanvasEdge = EdgeBase<'floating', FloatingEdgeData> & {
  style: { strokeWidth: number; strokeDasharray?: string };
};
type ConfounderCanvasEdge = EdgeBase<'confounder', ConfounderEdgeData> & {
  markerStart: EdgeArrow;
  selectable: true;
  deletable: true;
  focusable: true;
};
/**
 * Checking type tells the two apart and narrows data with it.
 */
export type CanvasEdge = FloatingCanvasEdge | ConfounderCanvasEdge;

const FLOATING_ARROW: EdgeArrow = {
  type: 'arrowclosed',
  width: 15,
  height: 15,
  color: 'var(--colorNeutralStrokeAccessible)',
};
const CONFOUNDER_ARROW: EdgeArrow = {
  type: 'arrowclosed',
  width: 14,
  height: 14,
  color: 'var(--colorPaletteMarigoldBorderActive)',
};

/** The links between visible nodes, then the marks of unmeasured common causes. */
export function networkEdges(
  network: Network,
  bridges: Bridge[],
  intervened: ReadonlyMap<string, unknown>,
): CanvasEdge[] {
  const { nodes, links = [], confounders = [] } = network;
  const configurations = new Map(nodes.map(({ id, configuration }) => [id, configuration]));
  // Undefined for a network that is not dynamic, which keeps the lag fields out of the data and
  // the lag dash off the line.
  const lagsOf = isDynamicNetwork(network) ? lagsByPair(links) : undefined;
  const names = new Map(nodes.map(({ id, name }) => [id, name]));
  const nameOf = (id: string) => names.get(id) || id;
  // Only an explicit false hides a node, so one without graphics counts as shown; an id that no
  // node has does not.
  const isShown = (id: string) => nodes.some((node) => node.id === id && node.graphics?.visible !== false);
  return [
    ...bridges.map((bridge): FloatingCanvasEdge => {
      const { source, target, label, passThrough } = bridge;
      const id = edgeId(source, target);
      // A path through hidden nodes counts as lag 0, whatever the lags of the links along it.
      const lags = lagsOf && ((!passThrough && lagsOf.get(id)) || [0]);
      const marginalReference = !passThrough && nodesRead(configurations.get(target)!).has(source);
      return {
        id,
        source,
        target,
        type: 'floating',
        data: {
          ...(label && { label }),
          passThrough,
          marginalReference,
          severed: intervened.has(target),
          ...(lags && { dynamic: true, lag: Math.max(...lags), lags }),
        },
        markerEnd: FLOATING_ARROW,
        ariaLabel: `Link from ${nameOf(source)} to ${nameOf(target)}`,
        style: { strokeWidth: 1.75, strokeDasharray: edgeDash(passThrough, lags, marginalReference) },
      };
    }),
    ...confounders
      .filter(({ a, b }) => a !== b && isShown(a) && isShown(b))
      .map(
        ({ a, b, note }): ConfounderCanvasEdge => ({
          id: `confounder:${a}|${b}`,
          source: a,
          target: b,
          type: 'confounder',
          data: { confounder: true, ...(note && { note }) },
          markerStart: CONFOUNDER_ARROW,
          markerEnd: CONFOUNDER_ARROW,
          ariaLabel: `Common cause of ${nameOf(a)} and ${nameOf(b)}`,
          selectable: true,
          deletable: true,
          focusable: true,
        }),
      ),
  ];
}

/**
 * The direction is part of the id: a->b and b->a are two edges.
 */
function edgeId(source: string, target: string): string {
  return `${source}->${target}`;
}

/**
 * The first case that fits wins: a path, then a pair with no link of lag 0, then a marginal
 * reference. Lags [1, 2] give '6 3', while [0, 1, 2] fall through to the last line.
 */
function edgeDash(passThrough: boolean, lags: number[] | undefined, marginalReference: boolean) {
  if (passThrough) return '7 4';
  if (lags && !lags.includes(0)) return '6 3';
  return marginalReference ? '2 4' : undefined;
}

function lagsByPair(links: ParentLink[]): Map<string, number[]> {
  const lags = new Map<string, Set<number>>();
  for (const link of links) {
    const id = edgeId(link.parent, link.child);
    // add returns the set itself, so a new set is stored with its first lag in it; equal lags of a
    // pair merge.
    lags.set(id, (lags.get(id) ?? new Set()).add(lagOf(link)));
  }
  // Without the comparison the lags would sort as text, with 10 before 2.
  return new Map([...lags].map(([id, each]) => [id, [...each].sort((a, b) => a - b)]));
}

/** The nodes whose distribution the expressions read, those put aside for the partitioned form too. */
const nodesRead = keptFor(({ table }: NodeConfiguration): Set<string> => {
  const { expressions = [], partitionStash } = table ?? {};
  return new Set([...expressions, ...(partitionStash?.expressions ?? [])].flatMap(expressionNodeReferences));
});

/** A link between two visible nodes, or a path between them through hidden ones. */
export interface Bridge {
  source: string;
  target: string;
  label?: string;
  passThrough: boolean;
}

/** A direct link wins over a path through hidden nodes. */
export function bridgeHiddenNodes(
  visibleIds: string[],
  links: ParentLink[],
  isHidden: (id: string) => boolean,
): Bridge[] {
  const linksFrom = new Map<string, ParentLink[]>();
  for (const link of links) {
    const known = linksFrom.get(link.parent);
    if (known) known.push(link);
    else linksFrom.set(link.parent, [link]);
  }
  const visible = new Set(visibleIds);
  const bridges = new Map<string, Bridge>();
  for (const source of visibleIds) {
    // Keeps hidden nodes that link in a circle from being walked forever. It starts afresh for
    // each source, since several sources may lead through the same hidden node.
    const passed = new Set<string>();
    const open = (linksFrom.get(source) ?? []).map(({ child, label }) => ({ child, label, direct: true }));
    while (open.length) {
      // The last entry is taken first, so of two direct links between the same pair the label of
      // the later one stays.
      const { child: target, label, direct } = open.pop()!;
      if (isHidden(target)) {
        if (passed.has(target)) continue;
        passed.add(target);
        // A label belongs to a single link, so it is dropped once the walk goes on through a
        // hidden node.
        for (const { child } of linksFrom.get(target) ?? [])
          open.push({ child, label: undefined, direct: false });
      } else if (visible.has(target)) {
        const id = edgeId(source, target);
        const known = bridges.get(id);
        // Makes the outcome independent of which is met first: a direct link replaces a path, but
        // a path never replaces a direct link.
        if (!known || (known.passThrough && direct))
          bridges.set(id, { source, target, label, passThrough: !direct });
      }
    }
  }
  return [...bridges.values()];
}

/** Node id → the state or value that a do() of the case gives it in the network. */
export function interventionValues(each: Case | undefined, networkId: string): Map<string, string | number> {
  const values = new Map<string, string | number>();
  // An intervention that names no network counts for the one asked about.
  for (const { node, network = networkId, state, value } of each?.interventions ?? []) {
    const set = state ?? value;
    // Compared with undefined and null so that a value of 0 still counts. A later intervention on
    // the same node replaces an earlier one.
    if (network === networkId && set !== undefined && set !== null) values.set(node, set);
  }
  return values;
}
