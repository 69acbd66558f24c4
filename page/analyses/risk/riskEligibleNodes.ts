/*
 * Sorts the numeric nodes in scope into those with a tail to measure and those without, each of
 * the latter with its reason. A single case in which a node is unobserved and its result spreads
 * is enough. Nodes that are not continuous are dropped from both lists.
 */
import type { Model } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { isConstantNode, type ParticleScope, type ScopeEntry } from '../particles/particleScope';
import { caseMarginal } from './ddRiskFigures';

export interface NotShownNode extends ScopeEntry {
  reason: string;
}

/** The numeric nodes that have a tail in at least one of the cases, and why the others have none. */
export function riskEligibleNodes(
  model: Model,
  scope: ParticleScope,
  caseIds: readonly string[],
): { eligible: ScopeEntry[]; notShown: NotShownNode[] } {
  const cases = caseIds.map((id) => ({ id, observed: scope.observedKeys(id, true) }));
  // With no case chosen there is nothing to rule a node out, so it counts as varying.
  const varies = (entry: ScopeEntry) =>
    !cases.length ||
    cases.some(
      ({ id, observed }) => !observed.has(scope.entryKey(entry)) && resultHasSpread(model, id, entry),
    );
  const eligible: ScopeEntry[] = [];
  const notShown: NotShownNode[] = [];
  for (const entry of scope.entriesFor(model.networks.map(({ id }) => id))) {
    if (!isContinuousNode(entry.n)) continue;
    if (isConstantNode(entry.n) && !entry.n.configuration.input)
      notShown.push({ ...entry, reason: 'is a constant (single value)' });
    else if (varies(entry)) eligible.push(entry);
    else
      notShown.push({
        ...entry,
        reason: 'fixed or single-valued in every selected case — no spread, so no tail to measure',
      });
  }
  return { eligible, notShown };
}

/** A node without a result may still have a spread. */
function resultHasSpread(model: Model, caseId: string, { n, netId }: ScopeEntry) {
  const found = caseMarginal(model, caseId, { node: n.id, network: netId });
  if (!found) return true;
  const { vmin, vmax } = found.marginal;
  // The margin grows with the value, so that rounding is not taken for spread: at a vmax of 1e6
  // the ends must differ by more than 0.001.
  return vmax > vmin + Math.max(1e-9, 1e-9 * Math.abs(vmax));
}
