/*
 * Compares networks by their evidence for one case and returns the report to store. The request is
 * built from the model, refused if observations make it unfair, and sent to the engine; networks
 * whose evidence or error is still unknown may then be calculated and the request sent once more.
 * Each rebuilt request reads the evidence from the model it is given, so the calculated model has
 * to replace the first one from then on.
 */
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { resolvedNetworkEngine } from '../../../common/document/engineChoice';
import { calculateForAnalysis } from '../../calculation/run/calculateForAnalysis';
import type { AnalysisRun } from '../../calculation/run/useAnalysisCancel';
import { runCompare } from '../../engine/routes/constructRoutes';
import { networkById } from '../../model/document/modelLookUps';
import { describeUnfairEvidence } from './comparisonNotices';
import { type ComparisonReport, comparisonReport } from './comparisonReport';
import { buildComparisonConfig, comparedSteps } from './comparisonRequest';
import type { ModelComparisonSettings } from './comparisonSettings';
import { dataSignatures } from './dataSignatures';

type Compared = Pick<Analysis, 'scope' | 'settings'>;

interface ComparisonRun extends AnalysisRun {
  model: Model;
  /** Networks without evidence are calculated first; else they are an error. */
  calculates: boolean;
}

/** Weighs networks by how well each explains the same data. */
export async function compareNetworks(
  { model, signal, calcId, calculates }: ComparisonRun,
  analysis: Compared,
  overrides?: ModelComparisonSettings,
): Promise<ComparisonReport> {
  // This first request has no plans for dynamic networks yet; it settles the case and the
  // candidates, which the fairness check and the planning need.
  let asked = buildComparisonConfig(model, analysis, overrides);
  const { caseId } = asked;
  const networkIds = asked.config.candidates.map(({ id }) => id);
  const [unfair] = describeUnfairEvidence(model, caseId, networkIds);
  if (unfair) throw new Error(unfair);

  const steps = await comparedSteps(model, asked, signal);
  asked = buildComparisonConfig(model, analysis, overrides, steps);
  let answer = await runCompare(asked.config, { signal });
  // The engine has some evidence in closed form.
  const unknown = [...asked.missing, ...asked.noSe].filter((id) => !answer.exactCandidates.includes(id));
  let calculated = model;
  // An error in the first answer is not thrown yet, as the second answer may replace it.
  if (unknown.length && calculates) {
    calculated = await calculateForAnalysis([caseId], {
      ...{ signal, calcId, networkIds: unknown },
      source: 'Model comparison',
    });
    // The plans made before are used again; only the evidence is read anew.
    asked = buildComparisonConfig(calculated, analysis, overrides, steps);
    // A network that still lacks just its error passes; one without evidence does not. Those the
    // engine solved in closed form may be missing here too and are no failure.
    const without = asked.missing.filter((id) => unknown.includes(id));
    if (without.length) throw new Error(noEvidenceText(model, without));
    answer = await runCompare(asked.config, { signal });
  }
  if (answer.error) throw new Error(answer.error);
  // The report looks up particle counts in the model, which the first one would lack for networks
  // calculated just now.
  return comparisonReport(calculated, caseId, answer, await dataSignatures(calculated, networkIds));
}

/**
 * Names all networks without evidence, but adds the advice only for those among them that resolve
 * to DD.
 */
function noEvidenceText(model: Model, networkIds: readonly string[]): string {
  const nameOf = (id: string) => networkById(model, id)?.name || id;
  // Learning and dynamic networks are calculated with particles whatever engine is chosen for them.
  const onDd = networkIds.filter((id) => resolvedNetworkEngine(model, networkById(model, id), true) === 'dd');
  const help = onDd.length
    ? ` Model comparison uses the particle engine’s results: choose TRAVEX for ${onDd.map((id) => `“${nameOf(id)}”`).join(', ')}, which ${onDd.length === 1 ? 'calculates' : 'calculate'} with DD.`
    : '';
  return `The calculation gave no evidence for ${networkIds.map(nameOf).join(', ')}.${help}`;
}
