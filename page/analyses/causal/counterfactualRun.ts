import type { Analysis, AnalysisOf, AnalysisProvenance } from '../../../common/document/analysisTypes';
import type { Model, Node } from '../../../common/document/documentTypes';
import { modelDefaultEngine } from '../../../common/document/engineChoice';
import type { RoutingRecord } from '../../../common/document/resultTypes';
import { sampleDensityCurve } from '../../../common/results/densityCurves';
import type {
  CausalSampling,
  CounterfactualConfig,
  CounterfactualReport,
  GeneratedNetwork,
  IndividualEffect,
  LawRecord,
  NecessityReport,
} from '../../../common/routes/causalRouteTypes';
import { calculateForAnalysis } from '../../calculation/run/calculateForAnalysis';
import { throwIfCancelled } from '../../engine/client/calculateStream';
import { addSmoothCurves } from '../../engine/results/addSmoothCurves';
import { causalCounterfactual, causalGenerate } from '../../engine/routes/causalRoutes';
import { nodeInCase } from '../../model/cases/constantsInCase';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { generationSiblings } from '../../model/networks/generatedNetworks';
import { upstreamNetworks } from '../../model/networks/networkOrder';
import { useModelStore } from '../../model/store/modelStore';
import { structuralEntryBounds } from '../../rules/entries/valueBounds';
import { caseDataOf } from './causalCases';
import type { StoredIntervention } from './causalRequests';
import { type CounterfactualRead, counterfactualRead } from './counterfactualEffects';
import {
  type CounterfactualQuestion,
  counterfactualConfig,
  counterfactualQuestion,
  forcedByKey,
} from './counterfactualQuery';
import { caseLabel, withEngineProgress } from './engineProgress';
import { putGeneratedCausalNetwork, restoreCausalNetwork } from './generatedCausalNetworks';
import {
  caseResultOf,
  drawnLawOf,
  individualEffect,
  isExactLaw,
  type OutcomeLaw,
  twinDiagnostics,
} from './outcomeLaws';
import { storeCaseData } from './storeCaseData';
import type { CaseRun } from './useCaseRuns';

/** What the analysis keeps of one case. */
export interface CounterfactualCaseData {
  caseId: string;
  /** What was forced, under the nodes' keys. */
  interventions?: StoredIntervention[];
  read?: CounterfactualRead;
  twin?: TwinFigures;
  /** The network from which the figures are. */
  generated?: TwinNetwork;
  necessity?: {
    caseId: string;
    config: CounterfactualConfig;
    results: NecessityReport;
    /** It is asked by itself, so it may be older or newer than the rest. */
    provenance?: AnalysisProvenance;
  };
}

interface TwinNetwork {
  networkId: string;
  /** The outcome's key. */
  outcome: string;
  read?: GeneratedNetwork['read'];
}

export interface TwinFigures {
  sampling?: CausalSampling;
  routing?: { ite?: Pick<RoutingRecord, 'components'> };
  ite?: (IndividualEffect & { exact?: boolean }) | null;
}

/** Answers the analysis's question in one case, and keeps the answer in the analysis. */
export async function calculateCounterfactual(
  run: CaseRun,
  analysis: AnalysisOf<'counterfactual'>,
): Promise<void> {
  const { scope, settings } = analysis;
  const question = counterfactualQuestion(run.model, scope.networkId, settings, run.caseId);
  const answer = await runCounterfactual(run, question, analysis);
  await storeCaseData<CounterfactualCaseData>(run, analysis.id, (before) => ({
    ...answer,
    ...(before?.necessity && { necessity: before.necessity }),
  }));
}

/**
 * Answers the question in a case. Where the engine can write it as a network, that is put into the model, calculated and
 * read; otherwise the engine answers by itself.
 */
async function runCounterfactual(
  run: CaseRun,
  question: CounterfactualQuestion,
  analysis: Pick<Analysis, 'id' | 'title'>,
): Promise<CounterfactualCaseData> {
  const { model, signal, caseId } = run;
  const config = counterfactualConfig(model, question);
  const outcome = question.scope.refOf(question.outcome!);
  const generated = await causalGenerate(model, config, { signal });
  throwIfCancelled(signal);
  if (!generated?.counterfactual) return askCounterfactual(run, question);
  const source = networkById(model, outcome.network)!;
  const networkId = await putGeneratedCausalNetwork(generated.counterfactual, {
    ...{ analysis, source, caseId, signal },
    part: 'counterfactual',
    outcome: outcome.node,
  });
  await calculateGenerated(run, networkId);
  const { read } = generated.counterfactual;
  const twin = { networkId, outcome: question.outcome!, read };
  const smooth = await smoothLaws(useModelStore.getState().model, caseId, twin);
  const figures = twinFigures(smooth, caseId, twin);
  if (!figures) throw new Error('The counterfactual network was calculated, but has no result.');
  return {
    ...recordOf(question),
    ...figures,
    generated: twin,
  };
}

/** What the analysis holds of a case. In some files its figures are in the results of the generated network alone. */
export function counterfactualRecord(
  model: Model,
  analysis: Pick<Analysis, 'data'>,
  caseId: string,
): CounterfactualCaseData | undefined {
  const record = caseDataOf<CounterfactualCaseData>(analysis, caseId);
  if (!record?.generated || record.read) return record;
  return { ...record, ...twinFigures(model, caseId, record.generated) };
}

/** The same from the engine alone: the model gets no network. */
async function askCounterfactual(
  run: CaseRun,
  question: CounterfactualQuestion,
): Promise<CounterfactualCaseData> {
  const { model, signal, calcId } = run;
  const config = counterfactualConfig(model, question);
  const outcome = question.outcome!;
  const reference = question.scope.refOf(outcome);
  const node = nodeInCase(
    { id: reference.network },
    question.scope.node(outcome)!,
    caseById(model, question.caseId),
  );
  const report = await withEngineProgress(
    run,
    causalCounterfactual<CounterfactualReport>(model, config, { signal, calcId }),
  );
  throwIfCancelled(signal);
  const { factualOutcome, counterfactualOutcome, sampling, ite } = report;
  if (!factualOutcome || !counterfactualOutcome)
    throw new Error(
      `No counterfactual to show for ${question.scope.nameOf(outcome)}: the engine returned no outcome laws for it.`,
    );
  const laws = [factualOutcome, counterfactualOutcome].map((law) => keptLaw(law, node));
  return {
    ...recordOf(question),
    read: counterfactualRead(outcome, laws[0], laws[1], node),
    twin: { sampling, ite },
  };
}

function recordOf(question: CounterfactualQuestion) {
  return { caseId: question.caseId, interventions: forcedByKey(question) };
}

/** Calculates a generated network in the run's case, with all that it reads. Without figures it does not stay. */
export async function calculateGenerated(run: CaseRun, networkId: string): Promise<void> {
  const { caseId, signal, calcId } = run;
  const { model } = useModelStore.getState();
  try {
    await calculateForAnalysis([caseId], {
      ...{ signal, calcId },
      source: networkById(model, networkId)!.name,
      label: caseLabel(caseId),
      networkIds: [
        ...new Set(
          generationSiblings(model, networkId).flatMap((id) => [...upstreamNetworks(model, id), id]),
        ),
      ],
      particle: modelDefaultEngine(model) === 'particle',
    });
  } catch (error) {
    await restoreCausalNetwork(networkId, run);
    throw error;
  }
}

/** The figures of a twin network, as its calculation left them in the case. */
function twinFigures(
  model: Model,
  caseId: string,
  { networkId, outcome, read }: TwinNetwork,
): Pick<CounterfactualCaseData, 'read' | 'twin'> | undefined {
  const [before, after, effect] = figureNodes(read).map((id) => caseResultOf(model, caseId, networkId, id));
  const node = networkById(model, networkId)?.nodes.find(({ id }) => id === before?.node);
  if (!node || !before || !after) return undefined;
  const laws = [before, after].map(({ network, node: id, ...law }): OutcomeLaw => law);
  const { sampling, routing } = twinDiagnostics(model, caseId, networkId);
  return {
    read: counterfactualRead(outcome, laws[0], laws[1], node),
    twin: {
      // Drawn only where some figure is not exact.
      ...(sampling && { sampling: laws.every(isExactLaw) ? { ...sampling, exact: true } : sampling }),
      ...(routing && { routing: { ite: { components: routing.components } } }),
      ite: individualEffect(effect),
    },
  };
}

/** The outcome in the real world and in the other one, and the effect on the individual. */
function figureNodes(read: TwinNetwork['read']): (string | undefined)[] {
  return [read?.factualOutcome, read?.counterfactualOutcome, read?.effect].map((ids) => [ids].flat()[0]);
}

/** The model with smooth curves over what was drawn of the outcome. */
function smoothLaws(model: Model, caseId: string, { networkId, read }: TwinNetwork): Promise<Model> {
  const [before, after] = figureNodes(read);
  return addSmoothCurves(model, {
    isWanted: (id, { network, node }) =>
      id === caseId && network === networkId && (node === before || node === after),
  });
}

/** A law without its samples, which are not needed once it is known what they look like. */
function keptLaw({ samples, ...law }: LawRecord, node: Node): OutcomeLaw {
  const curve =
    !law.summaryStatistics?.picture &&
    samples?.samples.length &&
    sampleDensityCurve(
      node,
      { node: node.id, ...drawnLawOf(law)! },
      samples.samples,
      undefined,
      structuralEntryBounds(node),
    );
  return { ...law, ...(curve || {}) };
}
