import type { Model, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { NodeResult, ResultValue } from '../../../common/document/resultTypes';
import { type Distribution, storedDistribution } from '../../../common/results/distribution';
import type { CausalSampling, IndividualEffect } from '../../../common/routes/causalRouteTypes';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { caseById } from '../../model/document/modelLookUps';

/** What becomes of an outcome in one world. Older files hold its result values alone. */
export type OutcomeLaw = Pick<
  NodeResult,
  'resultValues' | 'numbers' | 'summaryStatistics' | 'smoothCurve' | 'curveShape'
>;
export type StoredLaw = OutcomeLaw | ResultValue[] | null | undefined;

export function lawOf(stored: StoredLaw): OutcomeLaw | undefined {
  return Array.isArray(stored) ? { resultValues: stored } : (stored ?? undefined);
}

/** The law as it is drawn: that of a number goes by its values, not by its states. */
export function drawnLawOf(stored: StoredLaw): OutcomeLaw | undefined {
  const law = lawOf(stored);
  return law && { ...law, resultValues: law.numbers ?? law.resultValues };
}

/** A law on the number line; nothing for an outcome whose states are names. */
export function distributionOf(stored: StoredLaw, { configuration }: Node): Distribution | undefined {
  const law = lawOf(stored);
  return law && storedDistribution(law, configuration);
}

export function caseResultOf(
  model: Model,
  caseId: string,
  networkId: string,
  nodeId: string | undefined,
): NodeResult | null {
  const results = nodeId ? caseById(model, caseId)?.results : undefined;
  return results?.find(({ network, node }) => node === nodeId && network === networkId) ?? null;
}

/** How a generated network was calculated in a case. */
export function twinDiagnostics(model: Model, caseId: string, networkId: string) {
  const diagnostics = entryOf(caseById(model, caseId)?.diagnostics, networkId);
  if (!diagnostics) return {};
  const { particles, replicates = 0, routing } = diagnostics;
  const { seed = 7 } = model.settings?.particle ?? {};
  const sampling: CausalSampling | undefined =
    particles === undefined ? undefined : { particleCount: particles, replicates, seed };
  return { ...(sampling && { sampling }), ...(routing && { routing }) };
}

/** The effect on the individual, as the node of a twin holds it. */
export function individualEffect(result: NodeResult | null): (IndividualEffect & { exact?: boolean }) | null {
  const statistics = result?.summaryStatistics;
  if (!isFiniteNumber(statistics?.mean)) return null;
  return {
    mean: statistics.mean,
    sd: Math.sqrt(Math.max(0, statistics.variance ?? 0)),
    quantiles: statistics.percentiles ?? {},
    exact: !!statistics.exact,
  };
}

export function isExactLaw(law: StoredLaw): boolean {
  return !!lawOf(law)?.summaryStatistics?.exact;
}
