/*
 * Compares networks by the probability they give to a set of observed facts. The facts are mapped
 * to each network, the engine plans the cases this needs, each network's cases are calculated in
 * turn, and the evidence found goes back to the engine to be weighed. Observations on networks
 * that are merely read along are held in each case and their own evidence is taken out again. The
 * last functions read a stored report: which engine it stands for, whether it is of this kind, and
 * whether it still answers the question.
 */
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Case, Model } from '../../../common/document/documentTypes';
import { modelDefaultEngine, resolvedNetworkEngine } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import type { AnalysisEngine } from '../../../common/routes/analysisRouteTypes';
import type {
  FactCandidate,
  FactComparison,
  FactEvidence,
  FactMap,
  PlannedCase,
  StateShares,
} from '../../../common/routes/comparisonRouteTypes';
import type { AnalysisRun } from '../../calculation/run/useAnalysisCancel';
import { calculatePerCase } from '../../engine/client/calculatePerCase';
import { throwIfCancelled } from '../../engine/client/calculateStream';
import { requireCalculable } from '../../engine/planning/calculationRefusal';
import { planEvidenceComparison, runEvidenceComparison } from '../../engine/routes/constructRoutes';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { type FactQuestion, factMap, obstacleOf } from './factQuestion';
import { evidenceGiven, findingsBeside } from './findingsBeside';

/**
 * The engine's `id` is stored as `network`, as is done for the other kind of comparison.
 */
export interface ComparedByFacts extends Omit<FactCandidate, 'id'> {
  /** Its id. */
  network: string;
}

/** The result that the analysis stores. */
export interface FactReport extends Omit<FactComparison, 'error' | 'candidates' | 'best'> {
  candidates?: ComparedByFacts[];
  bestNetwork?: string;
  /** Network id → the engine that calculated it. */
  engines?: Record<string, string>;
  /** What was compared. Older results lack it. */
  asked?: FactMap;
  /** Network id → the node whose answer was averaged. */
  averaged?: Record<string, string>;
}

interface FactRun extends AnalysisRun {
  model: Model;
}

/** Weighs networks by how well each explains the facts. The model stays as it is. */
export async function compareByFacts(run: FactRun, question: FactQuestion): Promise<FactReport> {
  const { model, signal } = run;
  // What can be refused from the question and the model alone is refused before the engine is
  // asked for a plan.
  const obstacle = obstacleOf(question);
  if (obstacle) throw new Error(obstacle);
  requireCalculable(model, question.networkIds);
  const map = factMap(model, question);
  const { error, dataSets = [] } = await planEvidenceComparison(map, { signal });
  if (error) throw new Error(error);

  await calculationEnded();
  const { setCalcProgress } = useModelStore.getState();
  // Keyed by case id, not by network: a network has several cases, with different facts left out.
  const evidence: FactEvidence['evidence'] = {};
  const queries: Record<string, StateShares> = {};
  const engines: Record<string, string> = {};
  const { networks } = map;
  try {
    for (const [current, { id, label }] of networks.entries()) {
      setCalcProgress({
        label: `Calculating ${label} (${current + 1} of ${networks.length})…`,
        current,
        total: networks.length,
      });
      const planned = dataSets.filter(({ network }) => network === id);
      const results = await calculatePlanned(run, question, id, planned);
      const evidenceOf = (caseId: string) =>
        entryOf(results.find((each) => each.id === caseId)?.diagnostics, id)?.evidence;
      // Undefined when nothing is held beside the facts, as that case is then not calculated; the
      // evidence found is used as it is.
      const known = evidenceOf(KNOWN_BESIDE);
      for (const result of results) {
        // The base case is no part of the engine's plan, so it must not reach `evidence`.
        if (result.id === KNOWN_BESIDE) continue;
        engines[id] = result.engine;
        const found = evidenceOf(result.id);
        // The evidence found covers the facts together with what is held beside them. In a network
        // that reads a rain of probability 0.3, seen as true, wet at 0.8 gives 0.24 together;
        // given the rain it is 0.8 again. A case without evidence is left out.
        if (found) evidence[result.id] = known ? evidenceGiven(found, known) : found;
        // Just the case with all the facts, such as `mc:reader:full`, has the answer to average.
        if (result.id !== `mc:${id}:full`) continue;
        const answer = result.results.find(
          ({ network, node }) => network === id && node === entryOf(question.average, id),
        );
        if (answer)
          queries[id] = {
            labels: answer.resultValues.map(({ label: state }) => String(state)),
            probabilities: answer.resultValues.map(({ value }) => value),
          };
      }
    }
    // An average needs an answer from each network. If one has no chosen node or no result for it,
    // the queries are left out for all, and the facts are still weighed.
    const isAnswered = networks.every(({ id }) => entryOf(queries, id));
    const asked = { map, evidence, ...(isAnswered && { queries }) };
    const { candidates, best, error: failure, ...report } = await runEvidenceComparison(asked, { signal });
    if (failure) throw new Error(failure);
    return {
      ...report,
      ...(candidates && { candidates: candidates.map(({ id, ...each }) => ({ ...each, network: id })) }),
      ...(best && { bestNetwork: best }),
      engines,
      asked: map,
      averaged: question.average,
    };
  } finally {
    // Cleared after success and after a failure alike; after a cancellation the progress is left
    // untouched.
    if (!signal.aborted) setCalcProgress(null);
  }
}

/** The case without any of the facts, for networks that are calculated as one with others. */
const KNOWN_BESIDE = 'mc:known';

/** Cases that leave facts out only tell their evidence. */
const isLeaveOut = ({ id }: PlannedCase) => id === KNOWN_BESIDE || /:k\d+$/.test(id);

/**
 * Calculates the planned cases of one network, and the base case where it is needed. The results
 * come back in one list and are found by case id, so their order does not matter.
 */
async function calculatePlanned(
  { model, signal, calcId }: FactRun,
  question: FactQuestion,
  networkId: string,
  planned: readonly PlannedCase[],
) {
  const particle =
    resolvedNetworkEngine(model, networkById(model, networkId), modelDefaultEngine(model) === 'particle') ===
    'particle';
  const { observations = [], interventions } = caseById(model, question.dataSetId) ?? {};
  // Other observations of the case are dropped here: the planned cases bring the facts themselves,
  // and a leave-out case would be wrong if the fact came back in from the case.
  const beside = findingsBeside(model, question, networkId);
  // They hold in the case whatever is observed there.
  const known = [...observations.filter(({ constantName }) => constantName), ...beside];
  // Its own observations are empty, so its evidence is that of `known` alone.
  const all = beside.length
    ? [...planned, { id: KNOWN_BESIDE, network: networkId, observations: [] }]
    : planned;
  const results = [];
  // Full cases and leave-out cases run apart, because `logPeOnly` holds for a whole run. The full
  // ones come first; a group without cases is skipped.
  for (const logPeOnly of [false, true]) {
    const cases = all.filter((each) => isLeaveOut(each) === logPeOnly);
    if (!cases.length) continue;
    throwIfCancelled(signal);
    // These cases replace those of the model in a copy, so the caller's model keeps its own.
    const dataSets = cases.map(
      ({ id, observations: own }): Case => ({
        ...{ id, observations: [...known, ...own], results: [] },
        ...(interventions && { interventions }),
      }),
    );
    results.push(
      ...(await calculatePerCase(
        { ...model, dataSets },
        {
          ...{ signal, calcId, particle, logPeOnly },
          networkIds: [networkId],
          flags: ['CALCULATE_LOGPE'],
          source: 'Model comparison',
          forAnalysis: true,
          ownModel: true,
        },
      )),
    );
  }
  return results;
}

/** The engine of the analysis: particles when all networks were sampled. */
export function factEngineMode({ engines = {} }: FactReport): AnalysisEngine {
  // A single network on another engine makes it "dd". So does an empty list, for which `every`
  // alone would be true.
  const used = Object.values(engines);
  return used.length && used.every((engine) => engine === 'particle') ? 'tpx' : 'dd';
}

/** The analysis's result, when it has one of this kind. */
export function factReportOf({ data }: Pick<Analysis, 'data'>): FactReport | undefined {
  // `chain` on the first candidate marks a report of this kind; no data or no candidates gives
  // undefined.
  const report = (data ?? {}) as FactReport;
  return report.candidates?.[0]?.chain ? report : undefined;
}

/** Whether the report answers the question; names do not count. */
export function isSameQuestion(
  model: Model,
  question: FactQuestion,
  { asked, averaged }: FactReport,
): boolean {
  // Without a stored question there is nothing to hold against the report, so it counts as
  // matching.
  if (!asked) return true;
  // Leaves out both kinds of label at any depth, so renaming changes nothing. The order of lists
  // does count.
  const text = (map: FactMap) =>
    JSON.stringify(map, (key, value) => (key === 'label' || key === 'averageLabel' ? undefined : value));
  // Averaged nodes are compared for the networks in question alone; entries left over for others
  // make no difference.
  return (
    text(asked) === text(factMap(model, question)) &&
    question.networkIds.every((id) => entryOf(averaged, id) === entryOf(question.average, id))
  );
}
