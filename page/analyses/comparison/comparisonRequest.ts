import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { engineConstructKind } from '../../../common/learning/learningKinds';
import type { ComparisonCandidate } from '../../../common/routes/learningRouteTypes';
import { isDataDbn } from '../../engine/constructs/comparableNetworks';
import { describeConstructForm } from '../../engine/constructs/constructLabels';
import { stepWithDraws } from '../../engine/dynamicRun/dynamicNetworkRun';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { networkNeedsCalc } from '../../model/cases/caseCalcStatus';
import { caseById, networkById } from '../../model/document/modelLookUps';
import type { PlannedStep } from '../../model/dynamic/stepPlan';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import type { ModelComparisonSettings } from './comparisonSettings';

interface ComparisonConfig {
  config: { candidates: ComparisonCandidate[] };
  caseId: string;
  /** Networks whose evidence is not known in the case. */
  missing: string[];
  /** Networks whose evidence has no known error. */
  noSe: string[];
}

/** The plans of the dynamic networks that are weighed, with what other networks hand to them in the case. */
export async function comparedSteps(
  model: Model,
  { config, caseId }: ComparisonConfig,
  signal?: AbortSignal,
): Promise<Map<string, PlannedStep>> {
  const steps = new Map<string, PlannedStep>();
  // One after the other, as one may have its sources calculated anew.
  for (const { id, construct } of config.candidates)
    if (construct === 'dbn') steps.set(id, await stepWithDraws(id, caseId, model, signal));
  return steps;
}

/**
 * What the engine is asked to weigh, with the evidence that calculations have found already. Dynamic networks go with
 * their `steps`.
 */
export function buildComparisonConfig(
  model: Model,
  { scope, settings }: Pick<Analysis, 'scope' | 'settings'>,
  overrides: ModelComparisonSettings = {},
  steps?: ReadonlyMap<string, PlannedStep>,
): ComparisonConfig {
  const chosen: ModelComparisonSettings = { ...settings, ...overrides };
  const caseId = chosen.dataSetId ?? scope.dataSetId ?? model.dataSets[0]?.id ?? '';
  const networkIds = chosen.networkIds ?? scope.scopeNetworkIds ?? [];
  const labels = distinguishCandidates(model, networkIds);
  const missing: string[] = [];
  const noSe: string[] = [];
  const candidates = networkIds.map((id): ComparisonCandidate => {
    const given = chosen.priorsOn ? chosen.priors?.find(({ network }) => network === id)?.value : undefined;
    const named = { id, label: labels.get(id)!, ...(isFiniteNumber(given) && { prior: given }) };
    const construct = constructOfNetwork(model, id);
    if (!construct && isDataDbn(model, id)) {
      const { step, problems } = steps?.get(id) ?? { step: null, problems: [] };
      const spec = step ? { step } : { step: null, problems };
      return { ...named, construct: 'dbn', spec: spec as ComparisonCandidate['spec'] };
    }
    const evidence = networkEvidence(model, caseId, id);
    if (!evidence) missing.push(id);
    else if (evidence.se === undefined) noSe.push(id);
    return {
      ...named,
      construct: construct ? engineConstructKind(construct.kind) : '',
      spec: construct?.spec,
      ...(evidence && {
        logEvidence: evidence.logEvidence,
        ...(evidence.particles && { particles: evidence.particles }),
        ...(evidence.se !== undefined && { logEvidenceSe: evidence.se }),
        ...(evidence.exact && { evidenceExact: true }),
      }),
    };
  });
  return { config: { candidates }, caseId, missing, noSe };
}

interface NetworkEvidence {
  /** Natural logarithm. */
  logEvidence: number;
  particles?: number;
  se?: number;
  exact: boolean;
}

/** How likely the network makes the case's data, as the particle engine found it. */
export function networkEvidence(
  model: Model,
  caseId: string,
  networkId: string,
): NetworkEvidence | undefined {
  const calculated = caseById(model, caseId);
  const network = networkById(model, networkId);
  // Figures of an earlier calculation may still stand there.
  if (!network || networkNeedsCalc(network, calculated)) return undefined;
  const found = entryOf(calculated?.diagnostics, networkId);
  if (!found || !isFiniteNumber(found.logEvidence)) return undefined;
  const { logEvidence, particles, logEvidenceExact, evidence } = found;
  const exact = !!logEvidenceExact && !evidence?.approximate;
  const se = exact ? 0 : isFiniteNumber(evidence?.se) ? evidence.se : undefined;
  return { logEvidence, particles, se, exact };
}

/** What tells each of the networks from the others; its name where that says nothing. */
export function distinguishCandidates(model: Model, networkIds: readonly string[]): Map<string, string> {
  const forms = networkIds.map((id) =>
    describeConstructForm(constructOfNetwork(model, id)).split(' · ').filter(Boolean),
  );
  const positions = Array.from({ length: Math.max(0, ...forms.map(({ length }) => length)) }, (_, i) => i);
  const differing = positions.filter((i) => new Set(forms.map((parts) => parts[i] ?? '')).size > 1);
  const labels = forms.map((parts) => differing.flatMap((i) => parts[i] ?? []).join(' · '));
  const isOwn = (label: string) => label !== '' && labels.filter((each) => each === label).length === 1;
  return new Map(
    networkIds.map((id, i) => [id, isOwn(labels[i]) ? labels[i] : networkById(model, id)?.name || id]),
  );
}
