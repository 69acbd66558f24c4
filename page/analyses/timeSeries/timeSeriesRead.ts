/*
 * Finds the time-series networks of a model and asks the engine for a report on one of them in one
 * case. The request is made from the network's construct and the values entered for later steps;
 * the threshold and the calculation's id are added to it. Callers get a report without an error,
 * or an exception.
 */
import type { Model } from '../../../common/document/documentTypes';
import type { HypothesisConfig, SeriesConfig } from '../../../common/routes/analysisRouteTypes';
import type { TimeSeriesReport } from '../../../common/routes/seriesReportTypes';
import type { AnalysisRun } from '../../calculation/run/useAnalysisCancel';
import { timeSeriesConditioning } from '../../data/timeTable/seriesConditioning';
import { missingParticleValuesText } from '../../engine/figures/figureTexts';
import { runTimeSeries } from '../../engine/routes/analysisRoutes';
import { networkById } from '../../model/document/modelLookUps';
import { constructOfNetwork } from '../../model/networks/constructLookups';

/** The networks that were learned from a time series. */
export function timeSeriesNetworks(model: Model): { id: string; name: string }[] {
  return model.networks
    .filter(({ id }) => constructOfNetwork(model, id)?.kind === 'timeSeries')
    .map(({ id, name }) => ({ id, name }));
}

/** Nothing for a network that was not learned from a time series. */
function timeSeriesAnalysisRequest(
  model: Model,
  networkId: string,
  caseId: string,
): HypothesisConfig | undefined {
  // A network without a construct leaves `kind` undefined and so ends at the next line.
  const { kind, spec } = constructOfNetwork(model, networkId) ?? {};
  if (kind !== 'timeSeries') return undefined;
  const future = timeSeriesConditioning(model, networkId, caseId);
  // The key `future` is left out altogether when nothing was entered for later steps.
  return {
    networkId,
    dataSet: caseId,
    construct: kind,
    spec,
    analysis: 'timeSeries',
    ...(future && { future }),
  };
}

interface TimeSeriesQuestion {
  networkId: string;
  caseId: string;
  /** Asks for the chance of crossing a value. */
  threshold?: SeriesConfig['threshold'];
}

/** Asks how a learned series runs in a case, and how it goes on. */
export async function readTimeSeries(
  { model, signal, calcId }: AnalysisRun & { model: Model },
  { networkId, caseId, threshold }: TimeSeriesQuestion,
): Promise<TimeSeriesReport> {
  const request = timeSeriesAnalysisRequest(model, networkId, caseId);
  if (!request) throw new Error('Its network is no longer a time series');
  // The threshold may come from a stored report, so just the two fields that make up the question
  // are sent.
  const asked = threshold && { threshold: { value: threshold.value, below: threshold.below } };
  const report = await runTimeSeries(model, { ...request, ...asked, calcId }, { signal });
  // A failure can arrive as a field of the report; it is turned into an exception below, so that
  // callers do not store it as a result.
  if (!report.error) return report;
  const { nodes = [] } = networkById(model, networkId) ?? {};
  // Ids become node names in the text; a node that is gone or has no name keeps its id.
  const missing = missingParticleValuesText(report, (id) => nodes.find((node) => node.id === id)?.name || id);
  throw new Error([report.error, missing].filter(Boolean).join(' '));
}
