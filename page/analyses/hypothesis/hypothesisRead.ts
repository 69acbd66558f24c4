/*
 * Gets the hypothesis tests of a network from the engine and returns the report to store. A
 * dynamic network with static nodes first has its step run with draws, is then tested by
 * `testDbnStatics`, and has its ids replaced by names. Any other network goes through
 * `hypothesisTestRequest` and `runHypothesisFilled`, and its report gets a predictive check.
 * Whatever prevents a test is thrown as an error with a text to show.
 */
import type { Model } from '../../../common/document/documentTypes';
import type { HypothesisReport } from '../../../common/routes/hypothesisRouteTypes';
import type { AnalysisRun } from '../../calculation/run/useAnalysisCancel';
import { stepWithDraws } from '../../engine/dynamicRun/dynamicNetworkRun';
import { answerWithNames } from '../../engine/dynamicRun/refusalNames';
import { missingParticleValuesText } from '../../engine/figures/figureTexts';
import { hypothesisNeedsParticleNote } from '../../engine/figures/hypothesisNetworks';
import { runHypothesisFilled } from '../../engine/routes/analysisRoutes';
import { testDbnStatics } from '../../engine/routes/dbnRoutes';
import { networkById } from '../../model/document/modelLookUps';
import { addPredictiveCheck, type CheckedResult } from '../blocks/predictiveCheck';
import { hypothesisTestRequest, timeSeriesTestRequest } from './hypothesisRequests';
import type { HypothesisSettings } from './hypothesisSettings';

/** The result that the analysis stores. */
export type HypothesisData = HypothesisReport & CheckedResult;

interface TestedPlace {
  networkId: string;
  caseId: string;
}

/** Asks how the parameters of a network lie and compare. */
export async function readHypothesis(
  run: AnalysisRun & { model: Model },
  place: TestedPlace,
  settings: HypothesisSettings,
): Promise<HypothesisData> {
  const { model, signal, calcId } = run;
  const { networkId, caseId } = place;
  const asked = { scope: { networkId, dataSetId: caseId }, settings: { ...settings, networkId } };
  // `||` rather than `??` makes an empty name fall back to the id as well, like an id that no node
  // has.
  const nameOf = (id: string) =>
    networkById(model, networkId)?.nodes.find((node) => node.id === id)?.name || id;
  // Nothing here means that the network has no static nodes to test in this way, and the ordinary
  // path below takes over. Problems mean that it has them but no step could be planned, which ends
  // the run.
  const dynamic = timeSeriesTestRequest(model, asked);
  if (dynamic) {
    if ('problems' in dynamic)
      throw new Error(`The network cannot be calculated yet: ${dynamic.problems.join(' ')}`);
    const { config } = dynamic;
    // The tests read the step that this run returns, so it has to finish first; the planned step
    // is used when none comes back.
    const { step } = await stepWithDraws(networkId, caseId, model, signal);
    const report = await answerWithNames(
      networkById(model, networkId),
      testDbnStatics(step ?? dynamic.step, { ...config, calcId }, signal),
    );
    return withNodeNames(report, nameOf);
  }
  // Comes before the request, so that a network which still needs particles stops with its own
  // message and not with a failed calculation.
  const needed = hypothesisNeedsParticleNote(model, networkId);
  if (needed) throw new Error(needed);
  const request = hypothesisTestRequest(model, asked);
  if (!request) throw new Error('Choose a learning network or a regression to test.');
  const report = await runHypothesisFilled(model, { ...request, calcId }, { signal });
  // An error can arrive inside a report that was returned normally. Throwing it here keeps such a
  // report from being checked further and stored as a result.
  if (report.error)
    throw new Error([report.error, missingParticleValuesText(report, nameOf)].filter(Boolean).join(' '));
  return addPredictiveCheck(run, place, report);
}

/** The tests of a dynamic network, which the engine answers by ids, with the names of its nodes. */
export function withNodeNames(report: HypothesisReport, nameOf: (id: string) => string): HypothesisReport {
  // A list that is missing stays missing, so the report gains no empty sections.
  const named = <Each extends { node: string; label: string }>(items?: Each[]) =>
    items?.map((each) => ({ ...each, label: nameOf(each.node) }));
  // The pattern matches as little as it can, so two marked ids in one line are replaced
  // separately. With the `nameOf` of `readHypothesis`, marked text that is no node's id stays as
  // it was.
  return {
    ...report,
    parameters: named(report.parameters),
    largest: named(report.largest),
    thresholds: named(report.thresholds),
    pairwise: report.pairwise?.map((pair) => ({ ...pair, labelA: nameOf(pair.a), labelB: nameOf(pair.b) })),
    summary: report.summary?.map((line) => ({
      ...line,
      text: line.text.replace(/\*\*(.+?)\*\*/g, (_, id: string) => `**${nameOf(id)}**`),
    })),
  };
}
