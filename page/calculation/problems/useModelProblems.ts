import { useSyncExternalStore } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import { nodeKey } from '../../../common/document/ids';
import type { FunctionsMeta } from '../../../common/routes/functionTypes';
import { functionsMeta, loadFunctionsMeta } from '../../model/bridge/functionsCatalogue';
import { caseById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { checkAskedValues } from '../../rules/problems/askedValues';
import { checkBlockedFindings } from '../../rules/problems/blockedFindings';
import {
  checkDdConvergence,
  checkDdCorrelationBreak,
  checkDynamicNetworks,
  checkMixedJoinPass,
  checkOpenStates,
  checkOutsideStates,
} from '../../rules/problems/calculationWarnings';
import { checkDdDependence } from '../../rules/problems/ddDependence';
import { checkEngines } from '../../rules/problems/engineProblems';
import { dynamicNameRepairIssues } from '../../rules/problems/linkedNameProblems';
import { findModelProblems, type ModelProblem } from '../../rules/problems/modelProblems';
import { checkRefusedTexts } from '../../rules/problems/refusedTextProblems';
import { architectureProblems } from './architectureProblems';

interface ModelProblems {
  diagnostics: ModelProblem[];
  /** By `nodeKey`; the node part is empty for a problem of the whole network. */
  byNode: ReadonlyMap<string, ModelProblem[]>;
  /** One of them is an error. */
  blocking: boolean;
  counts: { errors: number; warnings: number };
}

/** The model is checked when it has not changed for so long. */
const SETTLE_MS = 200;

/** What would stop or spoil a calculation of the open model. All views share one check. */
export function useModelProblems(): ModelProblems {
  return useSyncExternalStore(subscribe, modelProblems);
}

/** How many of them block a calculation; for views that need no more, and are drawn again only when it changes. */
export function useModelErrorCount(): number {
  return useSyncExternalStore(subscribe, () => modelProblems().counts.errors);
}

/** The problems of the model as it stands, for code outside of views. */
export function modelProblemsNow(): ModelProblems {
  settle();
  // While nobody watches, other changes than the model's go unnoticed.
  if (!listeners.size) found = null;
  return modelProblems();
}

let settled = useModelStore.getState().model;
let found: ModelProblems | null = null;
const listeners = new Set<() => void>();
let stopWatching = () => {};

function subscribe(listener: () => void) {
  if (!listeners.size) stopWatching = watchModel();
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
    if (!listeners.size) stopWatching();
  };
}

function watchModel() {
  let timer: ReturnType<typeof setTimeout> | undefined;
  settle();
  if (!functionsMeta())
    loadFunctionsMeta().then(recheck, (error) => console.warn('[functionsMeta] unavailable', error));
  const stop = useModelStore.subscribe((state, before) => {
    if (state.model !== before.model) {
      clearTimeout(timer);
      // Another model has nothing to do with the problems of the last one.
      if (state.model.id === before.model.id) timer = setTimeout(settle, SETTLE_MS);
      else settle();
    }
    const isOtherView =
      state.particle !== before.particle ||
      state.activeCaseId !== before.activeCaseId ||
      state.usageMode !== before.usageMode ||
      state.openRepairs !== before.openRepairs ||
      state.drafts !== before.drafts;
    if (isOtherView) recheck();
  });
  return () => {
    clearTimeout(timer);
    stop();
    found = null;
  };
}

function settle() {
  const { model } = useModelStore.getState();
  if (model === settled) return;
  settled = model;
  recheck();
}

function recheck() {
  found = null;
  for (const listener of [...listeners]) listener();
}

function modelProblems(): ModelProblems {
  found ??= checkModel();
  return found;
}

let ofModel: { model: Model; functions: FunctionsMeta | null; problems: ModelProblem[] } | undefined;

/** Those that stay the same when another case or engine is chosen: all nodes are read for them. */
function problemsOfModel(): ModelProblem[] {
  const functions = functionsMeta();
  if (ofModel?.model !== settled || ofModel.functions !== functions) {
    const found = findModelProblems(settled, functions);
    const problems = [
      ...found,
      ...checkDynamicNetworks(settled, found),
      ...checkOpenStates(settled),
      ...checkOutsideStates(settled),
      ...checkAskedValues(settled),
      ...checkDdConvergence(settled),
    ];
    ofModel = { model: settled, functions, problems };
  }
  return ofModel.problems;
}

/** Whoever uses a model takes back findings, and leaves the rest as it was built. */
function withFindingFix(problem: ModelProblem): ModelProblem {
  const isOfFinding = problem.fix?.kind === 'clear-observation' || problem.fix?.kind === 'clear-intervention';
  return isOfFinding ? problem : { ...problem, fix: undefined };
}

function checkModel(): ModelProblems {
  const { particle, openRepairs, activeCaseId, usageMode, drafts } = useModelStore.getState();
  const diagnostics = [
    ...checkRefusedTexts(settled, drafts),
    ...problemsOfModel(),
    ...checkEngines(settled, particle),
    ...checkMixedJoinPass(settled, particle),
    ...checkBlockedFindings(settled, particle),
    ...checkDdCorrelationBreak(settled, particle),
    ...checkDdDependence(settled, particle),
    ...architectureProblems(settled, particle, caseById(settled, activeCaseId)),
    ...dynamicNameRepairIssues(settled, openRepairs),
  ].map((problem) => (usageMode === 'use' ? withFindingFix(problem) : problem));
  const byNode = new Map<string, ModelProblem[]>();
  for (const problem of diagnostics) {
    const key = nodeKey(problem.networkId, problem.nodeId ?? '');
    const own = byNode.get(key);
    if (own) own.push(problem);
    else byNode.set(key, [problem]);
  }
  const errors = diagnostics.filter(({ severity }) => severity === 'error').length;
  return {
    diagnostics,
    byNode,
    blocking: errors > 0,
    counts: { errors, warnings: diagnostics.length - errors },
  };
}
