import { nodeKey } from '../../../common/document/ids';
import { networkById } from '../../model/document/modelLookUps';
import { nodeOf } from '../../model/networkEdits/editedNodes';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import type { ModelProblem, ProblemFix } from '../../rules/problems/modelProblems';
import { modelProblemsNow } from './useModelProblems';

/** Applies the change that a problem offers. */
export function applyFix(fix: ProblemFix): void {
  const store = useModelStore.getState();
  // Links within a network and tables are edited in the active one.
  const isElsewhere = 'networkId' in fix && fix.networkId !== store.activeNetworkId;
  // Going to a network, also to the same one, leaves the chosen node.
  if (isElsewhere && fix.kind !== 'use-dynamic-name') store.setActiveNetwork(fix.networkId);
  switch (fix.kind) {
    case 'add-link':
      if (fix.lags) store.setLinkLags(fix.parent, fix.child, fix.lags, fix.networkId);
      else store.addLink(fix.parent, fix.child);
      break;
    case 'remove-link':
      store.deleteLink(fix.parent, fix.child);
      break;
    case 'rebuild-partitions':
      rebuildPartitions(fix);
      break;
    case 'to-expression':
      store.setTableType(fix.nodeId, 'Expression', fix.networkId);
      break;
    case 'normalise':
      store.normalizeNptColumn(fix.nodeId, fix.columns, fix.networkId);
      break;
    case 'remove-cross-link':
      store.removeCrossLink(fix.link);
      break;
    case 'unify-cross-links':
      for (const link of fix.links) store.setCrossLinkType(link, fix.type);
      break;
    case 'clear-observation':
      store.clearObservation(fix.node, fix.dataSetId, fix.network);
      break;
    case 'clear-intervention':
      store.clearIntervention(fix.node, fix.dataSetId, fix.network);
      break;
    case 'use-particles':
      store.setNetworkSettings({ engine: 'particle' }, fix.networkId);
      break;
    case 'use-dynamic-name':
      store.applyDynamicName(fix.networkId, fix.nodeId);
  }
}

function rebuildPartitions({
  networkId,
  nodeId,
  partitions,
}: Extract<ProblemFix, { kind: 'rebuild-partitions' }>): void {
  const { setPartitions } = useModelStore.getState();
  const nodeNow = () => nodeOf(networkById(useModelStore.getState().model, networkId), nodeId);
  const before = nodeNow()?.configuration.table?.partitions ?? [];
  setPartitions(nodeId, partitions, undefined, networkId);
  const node = nodeNow();
  const isOpen = node?.configuration.table?.expressions?.some((text) => !text);
  if (!isOpen || partitions.length > before.length) return;
  notify({
    id: 'kept-grids',
    intent: 'warning',
    timeout: 10_000,
    title: `“${node!.name || nodeId}” waits for an expression`,
    body: 'It had several, for states that are gone, and nobody knows which one holds now. Undo brings them back.',
  });
}

/** Whether all that was typed or drawn is still there after the problem's fix, but for what names nothing any more. */
export function keepsAll({ code, nodeId, fix }: ModelProblem): boolean {
  switch (fix?.kind) {
    case 'add-link':
    case 'to-expression':
    case 'use-particles':
      return true;
    case 'remove-link':
    case 'remove-cross-link':
      return code === 'link.dangling';
    case 'rebuild-partitions':
      return code === 'expr.unused-discrete-parent';
    case 'clear-observation':
      return !nodeId;
    default:
      return false;
  }
}

/**
 * Applies all changes after which nothing is gone that somebody typed or drew, in one undo step. After a fix of a node its
 * others are asked for anew: they build on what it says now.
 */
export function applyProblemFixes(): void {
  const { model, past, clearObservations, squashUndoSince } = useModelStore.getState();
  const tried = new Set<string>();
  for (let isDone = false; !isDone; ) {
    const settled = new Set<string>();
    const findings: Extract<ProblemFix, { kind: 'clear-observation' }>[] = [];
    for (const { fix, networkId, nodeId = '' } of modelProblemsNow().diagnostics.filter(keepsAll)) {
      const [text, node] = [JSON.stringify(fix), nodeKey(networkId, nodeId)];
      if (tried.has(text) || (nodeId && settled.has(node))) continue;
      tried.add(text);
      settled.add(node);
      if (fix!.kind === 'clear-observation') findings.push(fix!);
      else applyFix(fix!);
    }
    if (findings.length) clearObservations(findings);
    isDone = !settled.size;
  }
  squashUndoSince(model, past);
}
