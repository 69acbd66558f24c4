/*
 * Asks the engine for analyses, tables and draws of a model. Most functions read results that the
 * engine already holds: they add the bases to read, ask a route, and unpack one member of the
 * reply. Sensitivity on other engines than "tpx" and the probability tables send a model document
 * instead. Failures mostly become thrown errors with a text for the user, while the readers of
 * draws and joint laws at the end give null, so that their callers can do without.
 */
import type { Model, NodeRef } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import type { ResultValue } from '../../../common/document/resultTypes';
import type {
  AcrossConfig,
  AnalysisConfig,
  FitCheckConfig,
  HypothesisConfig,
  NodeSamples,
} from '../../../common/routes/analysisRouteTypes';
import type { AcrossReport, HypothesisReport } from '../../../common/routes/hypothesisRouteTypes';
import type { JointLaw, JointLawsConfig } from '../../../common/routes/jointLawTypes';
import type { FitCheckReport } from '../../../common/routes/learningRouteTypes';
import type {
  BivariateReport,
  DependencyEstimate,
  DependencyReport,
} from '../../../common/routes/pairReportTypes';
import type { RiskAnswer } from '../../../common/routes/riskReportTypes';
import type { SensitivityReport } from '../../../common/routes/sensitivityReportTypes';
import type { TimeSeriesReport } from '../../../common/routes/seriesReportTypes';
import type { ResponseSurfaceReport } from '../../../common/routes/surfaceReportTypes';
import { apiRoot } from '../../model/bridge/engineAddress';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { oneStepNetwork } from '../../model/dynamic/oneStepNetwork';
import { modelInCase } from '../client/caseConstants';
import { engineModel, modelForAnalysis, modelForEngine } from '../client/engineDocument';
import { basesToRead } from '../client/heldBases';
import { modelOrTokenBody, tokenForModelId } from '../client/modelToken';
import { requireCalculable } from '../planning/calculationRefusal';
import {
  answerMember,
  askHeld,
  askRoute,
  askWithDocument,
  goodAnswer,
  type HeldResults,
  markedError,
  type RouteOptions,
  type RouteReply,
  requireNetworks,
} from './routeClient';

/** Reads what the engine holds of the model's last calculation. */
type ModelAnalysis<Config, Report> = (
  model: Model,
  config: Config,
  options?: RouteOptions,
) => Promise<Report>;

/**
 * Built once when the module loads; the requests are made by the function that comes back.
 */
export const runBivariate = modelAnalysis<AnalysisConfig, BivariateReport>(
  'tools/bivariate',
  'Bivariate failed',
);
export const runRisk = modelAnalysis<AnalysisConfig, RiskAnswer>('tools/risk', 'Tail & risk failed');
const runHypothesis = modelAnalysis<HypothesisConfig, HypothesisReport>(
  'tools/hypothesis',
  'Hypothesis tests failed',
);
/** The same route with `analysis` "timeSeries". */
export const runTimeSeries = modelAnalysis<HypothesisConfig, TimeSeriesReport>(
  'tools/hypothesis',
  'Hypothesis tests failed',
);
export const runResponseSurface = modelAnalysis<AnalysisConfig, ResponseSurfaceReport>(
  'tools/response-surface',
  'Response surface failed',
);
export const runDependency = modelAnalysis<AnalysisConfig, DependencyReport | DependencyEstimate>(
  'tools/dependency',
  'Dependency matrix failed',
  'Dependency matrix cancelled',
);

/**
 * Makes one analysis function for a route. The type arguments are the caller's word for the shape
 * of config and report; nothing here checks the reply against them. Leave out `cancelled` and a
 * cancelled run is handled like any other reply by `goodAnswer`.
 */
function modelAnalysis<Config extends object, Report extends object>(
  route: string,
  failure: string,
  cancelled?: string,
): ModelAnalysis<Config, Report> {
  return async (model, config, options) => {
    requireNetworks(model);
    // The cast only lets `dataSet` be read from a config of unknown type.
    const { dataSet } = config as AnalysisConfig;
    // The bases are spread last, so where both have a member of the same name, that of
    // `basesToRead` wins.
    const asked = { config: { ...config, ...basesToRead(model, { dataSet }, 'particle') } };
    const reply = await askHeld(route, { model }, asked, options);
    return resultsOf(reply, failure, cancelled);
  };
}

/**
 * Takes the `results` out of a reply, for the analyses and the tables alike.
 */
function resultsOf<T extends object>(reply: RouteReply, failure: string, cancelled?: string): T {
  // Must come before `goodAnswer`, so that a run the user stopped carries the `cancelled` mark and
  // the caller can tell it from a failure.
  if (cancelled && reply.answer?.reason === 'cancelled') throw markedError(cancelled, { cancelled: true });
  // A good answer without results gives an empty object, so members of the report can be undefined
  // whatever its type says.
  return (goodAnswer(reply, failure).results ?? {}) as T;
}

/** With `engine` "tpx" it reads the last calculation, else the engine calculates anew by discretisation. */
export async function runSensitivity(
  model: Model,
  config: AnalysisConfig,
  options: RouteOptions = {},
): Promise<SensitivityReport> {
  requireNetworks(model);
  const failure = 'Sensitivity analysis failed';
  // This way sends no model document of its own making and needs no check that the model can be
  // calculated, since it only reads what is held.
  if (config.engine === 'tpx') {
    const asked = { config: { ...config, ...basesToRead(model, { dataSet: config.dataSet }, 'particle') } };
    return resultsOf(await askHeld('tools/sensitivity', { model }, asked, options), failure);
  }
  // Throwing here spares a request. Null stands in when the config names no network.
  requireCalculable(model, config.network ? [config.network] : null, 'dd');
  // An unknown case id falls back to the model's first case.
  const asked = modelInCase(model, caseById(model, config.dataSet) ?? model.dataSets[0]);
  // The document is made from the model with the case's constants put in, not from the model as
  // passed.
  const body = { model: await modelForAnalysis(asked), config };
  const reply = await askRoute('tools/sensitivity', body, options);
  return resultsOf(reply, failure, 'Sensitivity analysis cancelled');
}

/** The tests; where the engine has no joint law and offers to sample one, by sampling. */
export async function runHypothesisFilled(
  model: Model,
  config: HypothesisConfig,
  options?: RouteOptions,
): Promise<HypothesisReport> {
  const first = await runHypothesis(model, config, options);
  // Asks again only if all three hold: no exact joint, an offer to sample, and a config that
  // didn't already ask for samples. So there are at most two requests, and a caller who set
  // `sample` gets the first report as it came.
  if (!first.noExactJoint || first.offer !== 'sampled' || config.sample) return first;
  const second = await runHypothesis(model, { ...config, sample: true }, options);
  return withSampledComparisons(first, second);
}

/**
 * The sampled report wins as a whole. `noExactJoint` is turned off because there are now figures
 * to show, and `sampledNoExactJoint` keeps the fact that they come from draws. The first report's
 * message, which tells why, replaces the second's unless it is empty.
 */
function withSampledComparisons(first: HypothesisReport, second: HypothesisReport): HypothesisReport {
  const { noExactJointMessage } = first;
  return {
    ...second,
    noExactJoint: false,
    sampledNoExactJoint: true,
    ...(noExactJointMessage && { noExactJointMessage }),
  };
}

/** Compares a quantity across networks. */
export async function runAcross(
  config: AcrossConfig,
  { modelId, ...options }: RouteOptions & { modelId: string | undefined },
): Promise<AcrossReport> {
  // Only the model's id is at hand here, not the model, so no bases are added and no networks are
  // checked.
  const reply = await askHeld('tools/across', { modelId }, { config }, options);
  // Tested before the reply is unpacked, so that a missing route gets its own advice and not the
  // general failure text.
  if (reply.status === 404)
    throw new Error(
      'The engine running is older than this analysis: restart the engine with the current build to compare across networks.',
    );
  return resultsOf(reply, 'Compare across networks failed');
}

/** Whether a network that was fitted to data could have made them. */
export async function runFitCheck(
  model: Model,
  request: FitCheckConfig,
  options?: RouteOptions,
): Promise<FitCheckReport> {
  requireNetworks(model);
  // Here the bases lie directly beside the request's own fields, not under `config` as in the
  // analyses above.
  const asked = { ...request, ...basesToRead(model, { dataSet: request.dataSet }, 'particle') };
  const reply = await askHeld('tools/fitcheck', { model }, asked, options);
  return answerMember(reply, 'fit', 'The fit check failed') as FitCheckReport;
}

/** The probability grid that a node's expression means; null when the engine gave none. */
export async function generateNpt(
  model: Model,
  { node, network }: { node: string; network?: string },
  options: RouteOptions = {},
): Promise<number[][] | null> {
  requireNetworks(model);
  // Catches an empty node id before any request is made.
  if (!node) throw new Error('No node to generate');
  const reply = await askForTable(model, { node, network }, options);
  // Null comes from the way that sends the whole model; a refusal of that kind has no reply to
  // take a message from.
  if (!reply) throw new Error('NPT generation failed: the engine did not accept the model');
  const tables = resultsOf<Record<string, { probabilities?: number[][] }>>(reply, 'NPT generation failed');
  // The results are keyed by node id. A node that is absent, or has no probabilities, gives null
  // and not an error.
  return tables[node]?.probabilities ?? null;
}

/**
 * Chooses what document the engine sees. A node in a dynamic network goes alone, in a one-step
 * network made for it; any other goes with the model's whole document.
 */
async function askForTable(
  model: Model,
  asked: { node: string; network?: string },
  options: RouteOptions,
): Promise<RouteReply | null> {
  const home = networkById(model, asked.network);
  const node = home?.nodes.find(({ id }) => id === asked.node);
  // An unknown network or node also takes the whole-model way, which leaves it to the engine to
  // answer for it.
  if (!home || !node || !isDynamicNetwork(home)) {
    const { json } = await engineModel(model, { server: options.server });
    return askWithDocument('tools/npt', model, json, asked, options);
  }
  // The model's document has no dynamic networks, and its token stays the one that the page remembers.
  const alone = modelForEngine({ networks: [oneStepNetwork(home, node)], links: [], dataSets: [] });
  // Null for the token, because this small document is not the one that a remembered token stands
  // for.
  return askRoute('tools/npt', modelOrTokenBody(alone, null, asked), options);
}

interface NodeRequest {
  node: string;
  network?: string;
  /** The case. */
  dataSet?: string;
}

/** Every distinct value of a node's result, ungrouped. */
export async function fetchFullMarginal(
  model: Model,
  request: NodeRequest,
  options?: RouteOptions,
): Promise<ResultValue[]> {
  // No engine is named here, unlike the analyses, which ask for the bases of 'particle'.
  const asked = { ...request, ...basesToRead(model, request) };
  const reply = await askHeld('tools/marginal', { model }, asked, options, {
    notCalculated: 'The full marginal needs the calculated case loaded in the engine: calculate, then copy.',
    noLongerLoaded: 'The results for this case are no longer loaded: calculate, then copy.',
  });
  // As in `runAcross`, this must precede the unpacking to keep its own message.
  if (reply.status === 404)
    throw new Error(
      'The engine running is older than this: restart it with the current build to copy every value.',
    );
  return answerMember(reply, 'results', 'Could not read the full marginal') as ResultValue[];
}

/**
 * Serves for both ways of having nothing held, since the user's next step is the same.
 */
const NO_PARTICLES = 'No particles available — recalculate with the particle engine, then copy particles.';

/** All draws of a node. */
export async function fetchNodeSamples(
  model: Model,
  { node, network, dataSet }: NodeRequest,
  options?: RouteOptions,
): Promise<NodeSamples> {
  requireNetworks(model);
  if (!node) throw new Error('No node');
  const held: HeldResults = { model };
  const texts = { notCalculated: NO_PARTICLES, noLongerLoaded: NO_PARTICLES };
  const asked = { node, network, dataSet, ...basesToRead(model, { network, dataSet }) };
  const reply = await askHeld('tools/samples', held, asked, options, texts);
  const samples = answerMember(reply, 'samples', 'Copy particles failed');
  // The member may be present and still be no list. A reply with status 200 and an object there
  // ends as "Copy particles failed (200)".
  if (!Array.isArray(samples)) throw new Error(`Copy particles failed (${reply.status})`);
  // These two lie beside the samples in the answer, so they are read from the answer itself.
  const { type, count } = reply.answer as NodeSamples;
  return { type, count, samples };
}

export interface ValueSampleOptions extends RouteOptions {
  /** Of the calculation to read; by default that of the model. */
  token?: string;
  /** The model that the draws must have been made from. */
  model?: Model;
  max?: number;
}

/** The draws of a node with numbers; null when there are none to be had. */
export async function fetchNodeValueSamples(
  ...asked: Parameters<typeof fetchJointSamples>
): Promise<number[] | null> {
  // The empty object stands in for null, so that `type` is undefined and the test below gives
  // null.
  const { type, samples } = (await fetchJointSamples(...asked)) ?? {};
  // Anything that isn't a finite number is dropped: [1.5, null, 2] becomes [1.5, 2]. Positions
  // then no longer match those of other nodes, so use `fetchJointSamples` to pair draws.
  return type === 'value'
    ? samples!.filter((value): value is number => typeof value === 'number' && Number.isFinite(value))
    : null;
}

/** Its draws in the order that all nodes of the case share. */
export async function fetchJointSamples(
  node: string,
  network: string | undefined,
  dataSet: string | undefined,
  { token, model, max, ...options }: ValueSampleOptions = {},
): Promise<Pick<NodeSamples, 'type' | 'samples'> | null> {
  // A token that the caller gives goes before the one remembered for the model's id on this
  // server.
  const held = token ?? tokenForModelId(options.server ?? apiRoot(), model?.id);
  // Without a token there is no calculation to point at, so no request is made.
  if (!held) return null;
  // Without a model this is undefined, and spreading it below adds nothing.
  const bases = model && basesToRead(model, { network, dataSet });
  const body = modelOrTokenBody(null, held, { node, network, dataSet, max, ...bases });
  // A failed request counts as having no draws. That includes an aborted one, so callers can't
  // tell the two apart.
  const reply = await askRoute('tools/samples', body, options).catch(() => null);
  const answer = reply?.ok ? (reply.answer as Partial<NodeSamples> | null) : null;
  // Both the type and a list are required; half an answer gives null. An empty list passes.
  return answer?.type && Array.isArray(answer.samples)
    ? { type: answer.type, samples: answer.samples }
    : null;
}

/** How the nodes go together in the case, as far as it is known without draws; null when the engine can't tell. */
export async function fetchJointLaws(
  nodes: NodeRef[],
  dataSet: string,
  { model, token, ...options }: RouteOptions & { model: Model; token?: string },
): Promise<JointLaw[] | null> {
  const held = token ?? tokenForModelId(options.server ?? apiRoot(), model.id);
  if (!held) return null;
  // The bases are those of the whole case, since the nodes may lie in several networks.
  const config: JointLawsConfig = { nodes, dataSet, ...basesToRead(model, { dataSet }) };
  const reply = await askRoute('tools/joint', modelOrTokenBody(null, held, { config }), options).catch(
    () => null,
  );
  // Null means no answer, while an empty list is an answer and is passed on.
  return reply?.ok ? ((reply.answer as { results?: JointLaw[] } | null)?.results ?? null) : null;
}
