/*
 * Runs the edit operations of one call against the shared model store and gathers what came of
 * them. The model is read before the first operation and again after the last, and the problems
 * found in both are compared. One map of given states is made for each call and handed to every
 * operation, so that a later one can read its numbers in the order that an earlier one stated.
 */
import type { FunctionsMeta } from '../../../common/routes/functionTypes';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { findModelProblems, type ModelProblem } from '../../rules/problems/modelProblems';
import type { EditBatchResult, ToolArguments } from '../turn/toolTypes';
import { applyEditOperation } from './editOperations';
import type { GivenStates } from './editReading';
import { labelOf } from './nodeLookup';

const MOST_PROBLEMS = 10;

/**
 * Does the operations in their order in one network, which becomes the active one. What fails doesn't keep the others
 * from being done. Tells the problems that the network has only since then.
 */
export function applyEditBatch(
  operations: ToolArguments[],
  networkId: string,
  functions?: FunctionsMeta | null,
): EditBatchResult {
  const { model: before, activeNetworkId, setActiveNetwork } = useModelStore.getState();
  if (networkId !== activeNetworkId) setActiveNetwork(networkId);
  const given: GivenStates = new Map();
  const outcomes = operations.map((operation) => applyEditOperation(operation, networkId, given));
  const { model } = useModelStore.getState();
  const known = new Set(findModelProblems(before, functions).map(problemKey));
  const problems = findModelProblems(model, functions)
    .filter((problem) => problem.networkId === networkId && !known.has(problemKey(problem)))
    .slice(0, MOST_PROBLEMS)
    .map(({ severity, nodeName, nodeId, message }) => {
      const node = nodeName || nodeId;
      return { severity, ...(node && { node }), message };
    });
  const network = networkById(model, networkId);
  return { network: network ? labelOf(network) : networkId, outcomes, problems };
}

/**
 * The message is part of the key, so a problem whose wording changed through the edit counts as
 * new; a change of severity alone doesn't.
 */
function problemKey({ code, networkId, nodeId = '', message }: ModelProblem) {
  return [code, networkId, nodeId, message].join('|');
}
