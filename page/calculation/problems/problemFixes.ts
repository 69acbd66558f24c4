import { useModelStore } from '../../model/store/modelStore';
import type { ModelProblem, ProblemFix } from '../../rules/problems/modelProblems';

/** Applies the change that a problem offers; for a view, always the same function. */
export function useApplyFix(): typeof applyFix {
  return applyFix;
}

/** The same for the changes of several problems. */
export function useApplyProblemFixes(): typeof applyProblemFixes {
  return applyProblemFixes;
}

function applyFix(fix: ProblemFix): void {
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
      store.setPartitions(fix.nodeId, fix.partitions, undefined, fix.networkId);
      break;
    case 'set-formula':
      store.setNodeExpression(fix.nodeId, [fix.expression], fix.networkId);
      break;
    case 'to-expression':
      store.setTableType(fix.nodeId, 'Expression', fix.networkId);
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

function applyProblemFixes(problems: readonly ModelProblem[]): void {
  const fixes = problems.flatMap(({ fix }) => fix ?? []);
  const findings = fixes.filter((fix) => fix.kind === 'clear-observation');
  if (findings.length) useModelStore.getState().clearObservations(findings);
  for (const fix of fixes) if (fix.kind !== 'clear-observation') applyFix(fix);
}
