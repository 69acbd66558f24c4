/*
 * Works out the nodes, links and cases that the canvas draws from the store's state. The hook
 * picks the fields that matter, chooses between the figures of one time step and those of each
 * case, and hands them as lookups to projectNetworkCanvas; the notes are added after the cards.
 * The last drawing and its inputs stay in refs, so that a change in notes alone takes a short path
 * that reuses cards and links.
 */
import { useMemo, useRef } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { Annotation, Model, Network, Position } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { nodeKey } from '../../../common/document/ids';
import type { DbnResultEntry } from '../../../common/document/resultTypes';
import { useModelProblems } from '../../calculation/problems/useModelProblems';
import { networkById } from '../../model/document/modelLookUps';
import { meaningfulName } from '../../model/document/placeholderNames';
import {
  type DbnView,
  inputValueAtStep,
  linkedStepResult,
  nodeResultAtStep,
  observedAtStep,
} from '../../model/dynamic/dbnNodeResults';
import { shownStep } from '../../model/dynamic/shownStep';
import { useModelStore } from '../../model/store/modelStore';
import type { ModelProblem } from '../../rules/problems/problemTypes';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import type { CanvasEdge } from './canvasEdges';
import {
  type CanvasLookups,
  type CanvasNode,
  type NodeProblemSummary,
  projectNetworkCanvas,
  type ShownCase,
} from './canvasProjection';
import { keepUnchanged, keptPerObject } from './keptValues';
import { shownCases } from './shownCases';

export type NoteData = {
  annotation: Annotation;
  scope: 'network' | 'model';
  networkId?: string;
  /**
   * Both linked fields are undefined when the note names no node, or one that the network does not
   * hold.
   */
  linkedName?: string;
  linkedText?: string;
};

/** A note as the canvas and the model map draw it. */
export interface NoteNode {
  id: string;
  type: 'stickyNote';
  position: Position;
  connectable: false;
  selectable: true;
  data: NoteData;
}

export interface DrawnNetwork {
  network?: Network;
  nodes: (CanvasNode | NoteNode)[];
  edges: CanvasEdge[];
  /** The cases whose figures the cards show. */
  cases: ShownCase[];
}

/** The network that the canvas shows, as it is to be drawn, worked out again only when something in it may have changed. */
export function useCanvasProjection(): DrawnNetwork {
  const networkId = useCurrentNetworkId();
  // The fields are compared one by one by identity, so `shown` stays the same object, and the memo
  // below rests, until one of them changes.
  const shown = useModelStore(
    useShallow((state) => ({
      model: state.model,
      networkId,
      activeCaseId: state.activeCaseId,
      shownCaseIds: state.shownCaseIds,
      caseCalcErrors: state.caseCalcErrors,
      showTypes: state.showNodeTypes,
      compact: !state.showNodeCharts,
      remembered: state.remembered,
      run: entryOf(state.dbnResults, networkId) as DbnResultEntry | undefined,
      step: shownStep(state, networkId),
      view: (entryOf(state.dbnView, networkId) ?? 'smoothed') as DbnView,
    })),
  );
  const { byNode } = useModelProblems();
  const last = useRef<DrawnNetwork>({ nodes: [], edges: [], cases: [] });
  // What the last drawing was made from; undefined before the first one, which therefore takes the
  // full path.
  const drawnOf = useRef<{ shown: typeof shown; byNode: typeof byNode }>(undefined);
  return useMemo(() => {
    const { model, networkId, showTypes, compact, run, step, view } = shown;
    const network = networkById(model, networkId);
    const before = drawnOf.current;
    // Set before the paths part, so that the next comparison is with the inputs just before it,
    // whichever path was taken.
    drawnOf.current = { shown, byNode };
    // The problems must be the same too, because the cards show them.
    if (before?.byNode === byNode && differInNotes(before.shown, shown)) {
      // Cards come from the last drawing and only the notes are built anew. Links and cases are
      // carried over by the spread below.
      const cards = last.current.nodes.filter(({ type }) => type === 'bnNode');
      const nodes = keepUnchanged(last.current.nodes, [...cards, ...noteNodes(network)]);
      return (last.current = { ...last.current, network, nodes });
    }
    // What was calculated over time is there for the active case alone.
    const cases = shownCases(model, run ? { ...shown, shownCaseIds: [] } : shown);
    // Figures over time need both a run and its network; otherwise the results of each case are
    // used.
    const lookups =
      run && network
        ? stepLookups(model, network, run, { step, view, cases })
        : resultLookups(networkId, cases);
    // The key joins network and node, so equal node ids in two networks do not mix.
    const problems = (nodeId: string) => {
      const found = byNode.get(nodeKey(networkId, nodeId));
      return found ? problemSummary(found) : null;
    };
    const drawn = projectNetworkCanvas(model, networkId, { ...lookups, problems, showTypes, compact });
    last.current = {
      network,
      nodes: keepUnchanged(last.current.nodes, [...drawn.nodes, ...noteNodes(network)]),
      edges: keepUnchanged(last.current.edges, drawn.edges),
      cases,
    };
    return last.current;
  }, [shown, byNode]);
}

/** Whether nothing but the network's notes changed, as with each letter typed there. */
function differInNotes<Shown extends { model: Model; networkId: string }>(before: Shown, now: Shown) {
  // The test goes down level by level. The inputs may differ in `model` alone, the model in
  // `networks` alone, the other networks must be the same objects in the same places, and the
  // shown one may differ in `annotations` alone. A new `nodes` array in it leads to the full path,
  // and so does a network missing before or now.
  const networks = [before, now].map(({ model, networkId }) => networkById(model, networkId));
  return (
    sameMembers(before, now, 'model') &&
    sameMembers(before.model, now.model, 'networks') &&
    before.model.networks.length === now.model.networks.length &&
    now.model.networks.every((each, i) => each === networks[1] || each === before.model.networks[i]) &&
    !!networks[0] &&
    !!networks[1] &&
    sameMembers(networks[0], networks[1], 'annotations')
  );
}

function sameMembers<T extends object>(a: T, b: T, except: keyof T) {
  // Keys of both objects are taken, so that a member added or removed counts as well. Values are
  // compared by identity, which relies on changes making new objects.
  const keys = new Set([...Object.keys(a), ...Object.keys(b)] as (keyof T)[]);
  return [...keys].every((key) => key === except || a[key] === b[key]);
}

/**
 * A single error makes the whole summary an error. Fixes are keyed by label: labels A, B, A give
 * two fixes, A first, with the object of the last A.
 */
const problemSummary = keptPerObject((problems: ModelProblem[]): NodeProblemSummary => {
  // One fix may settle several problems.
  const fixes = [...new Map(problems.flatMap(({ fix }) => (fix ? [[fix.label, fix]] : []))).values()];
  return {
    severity: problems.some(({ severity }) => severity === 'error') ? 'error' : 'warning',
    messages: problems.map(({ message }) => message),
    ...(fixes.length && { fixes }),
  };
});

function resultLookups(networkId: string, cases: ShownCase[]): CanvasLookups {
  const { nodeResultFor, staleResultFor, observationFor } = useModelStore.getState();
  return {
    cases,
    result: (nodeId, caseId) => nodeResultFor(networkId, nodeId, caseId),
    staleResult: staleResultFor,
    // The store takes the network last here, but first for results.
    observation: (nodeId, caseId) => observationFor(nodeId, caseId, networkId),
  };
}

/** A calculated dynamic network shows the figures of one of its steps. */
function stepLookups(
  model: Model,
  network: Network,
  { result }: DbnResultEntry,
  { step, view, cases }: { step: number; view: DbnView; cases: ShownCase[] },
): CanvasLookups {
  const { nodeResultFor } = useModelStore.getState();
  // Values from linked networks are read for the first case, the only one asked for when there is
  // a run.
  const resultOf = (networkId: string, nodeId: string) => nodeResultFor(networkId, nodeId, cases[0]?.id);
  return {
    cases,
    // The node's own figure at the step comes first; the linked network is asked only when there
    // is none.
    result(nodeId) {
      return (
        nodeResultAtStep(result, nodeId, step, view) ??
        linkedStepResult(model, network.id, nodeId, step, resultOf)
      );
    },
    observation(node) {
      const value = observedAtStep(result, node, step) ?? inputValueAtStep(model, network, node, step);
      // Only null means no observation, so a value of 0 still counts as one.
      return value === null ? null : { network: network.id, node, entries: [{ value }] };
    },
  };
}

function noteNodes(network: Network | undefined): NoteNode[] {
  // Without a network the list is empty and the callback does not run, which is why `network!`
  // holds inside it.
  return (network?.annotations ?? []).map((annotation) => {
    const linked = network!.nodes.find(({ id }) => id === annotation.linkedNodeId);
    return {
      id: annotation.id,
      type: 'stickyNote',
      position: annotation.position,
      connectable: false,
      selectable: true,
      data: {
        annotation,
        scope: 'network',
        networkId: network!.id,
        linkedName: linked?.name,
        linkedText: linked && meaningfulName(linked.description, linked.name),
      },
    };
  });
}
