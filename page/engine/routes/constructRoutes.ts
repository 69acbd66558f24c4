/*
 * Sends learning specs, data and comparisons to the engine's construct and compare routes, and
 * unpacks the one member of each reply that holds the answer. Requests are independent of each
 * other and share no state here. Subgraphs that come back get the states of their Boolean nodes
 * filled in before the page sees them. Where an older engine may lack a route, a 404 is turned
 * into its own error before the reply is unpacked.
 */
import type { ConstructSubgraph, LearningSpec } from '../../../common/document/learningTypes';
import type {
  FactComparison,
  FactEvidence,
  FactMap,
  FactPlan,
} from '../../../common/routes/comparisonRouteTypes';
import type {
  ClassicalFitRecord,
  ComparisonCandidate,
  ConstructDescription,
  ConstructRequest,
  DataRequest,
  DescribeRequest,
  EvidenceComparison,
  ExportRequest,
  FittedForm,
  ImportedData,
  NetworkReadBack,
  PairwiseDataReport,
  ReadRequest,
} from '../../../common/routes/learningRouteTypes';
import { pageTurn } from '../../model/document/pageTurns';
import { specForEngine } from '../../model/learning/specForEngine';
import { answerMember, askRoute, markedError, type RouteOptions } from './routeClient';

/**
 * Puts the spec through `specForEngine` and passes the other fields on unchanged. A request
 * without a spec gets no `spec` key at all.
 */
function lean<Request extends ConstructRequest>({ spec, ...request }: Request) {
  return { ...request, ...(spec && { spec: specForEngine(spec) }) };
}

/** The nodes that a spec stands for. */
export async function buildConstructSubgraph(
  request: ConstructRequest,
  options?: RouteOptions,
): Promise<ConstructSubgraph> {
  // Large data took their time to read, and take it again to be written.
  await pageTurn();
  // The yield comes before `lean`, so the page gets its turn before the spec is prepared and the
  // request written.
  const reply = await askRoute('constructs/build', lean(request), options);
  return withBooleanStates(answerMember(reply, 'subgraph', 'The engine could not build the network'));
}

/** What was learned, as nodes that learn no more. */
export async function exportFittedForm(request: ExportRequest, options?: RouteOptions): Promise<FittedForm> {
  const reply = await askRoute('constructs/export', lean(request), options);
  // Has to come before `answerMember`, or the user would get the general failure and not the
  // advice to update.
  if (reply.status === 404)
    throw new Error(
      'This engine cannot export a fitted model: it is older than the export route. Update the engine.',
    );
  return withBooleanStates(
    answerMember(reply, 'subgraph', 'The engine could not export the fitted model') as FittedForm,
  );
}

/**
 * Gives Boolean nodes without states the pair False, True, in that order. It returns a new
 * subgraph, but nodes that need nothing are the same objects as before. Other members of the
 * subgraph, such as those that a fitted form adds, are carried over.
 */
function withBooleanStates<Subgraph extends ConstructSubgraph>(subgraph: Subgraph): Subgraph {
  const nodes = subgraph.nodes.map((node) => {
    const { type, states } = node.configuration;
    // Missing and empty states are treated alike; states that the engine did send are kept, with
    // their own names and order.
    if (type !== 'Boolean' || states?.length) return node;
    return { ...node, configuration: { ...node.configuration, states: ['False', 'True'] } };
  });
  return { ...subgraph, nodes };
}

export async function describeConstruct(
  construct: string,
  spec: LearningSpec,
  options?: RouteOptions,
): Promise<ConstructDescription> {
  // False asks for the description alone; `describeAlternatives` asks the same route for more.
  const request: DescribeRequest = { construct, spec: specForEngine(spec), alternativeSpecs: false };
  return answerMember(await askRoute('constructs/describe', request, options), 'describe', NO_DESCRIPTION);
}

/** The same with the specs that the model could have had instead: all, or those of some types or ids. */
export async function describeAlternatives(
  construct: string,
  spec: LearningSpec,
  alternativeSpecs: DescribeRequest['alternativeSpecs'] = true,
  options?: RouteOptions,
): Promise<ConstructDescription> {
  // The spec goes as the caller gave it, not through `specForEngine`.
  const request: DescribeRequest = { construct, spec, alternativeSpecs };
  return answerMember(await askRoute('constructs/describe', request, options), 'describe', NO_DESCRIPTION);
}

/**
 * Declared below the functions that use it, which works because they read it only when called,
 * after the module has loaded.
 */
const NO_DESCRIPTION = 'The engine could not describe the settings';

export async function importConstructData(
  request: DataRequest,
  options?: RouteOptions,
): Promise<ImportedData> {
  const reply = await askRoute('constructs/data', request, options);
  return answerMember(reply, 'data', 'The engine could not read the data');
}

export async function readConstruct(request: ReadRequest, options?: RouteOptions): Promise<NetworkReadBack> {
  const reply = await askRoute('constructs/read', request, options);
  return answerMember(reply, 'read', 'The engine could not read the network back');
}

/** Which of several networks the data favour. */
export async function runCompare(
  request: { candidates: ComparisonCandidate[] },
  options?: RouteOptions,
): Promise<EvidenceComparison> {
  const reply = await askRoute('constructs/compare', request, options);
  return answerMember(reply, 'compare', NO_DESCRIPTION) as EvidenceComparison;
}

const NO_COMPARISON = 'The engine could not compare the networks';

/** What to calculate so that networks can be compared by the facts that they explain. */
export async function planEvidenceComparison(request: FactMap, options?: RouteOptions): Promise<FactPlan> {
  // Only plans: the networks are compared by `runEvidenceComparison`, on another route.
  return answerMember(await askRoute('compare/plan', request, options), 'plan', NO_COMPARISON);
}

export async function runEvidenceComparison(
  request: FactEvidence,
  options?: RouteOptions,
): Promise<FactComparison> {
  // The reply's member is `compare`, though the route is `compare/evidence`; the plan's is `plan`.
  const reply = await askRoute('compare/evidence', request, options);
  return answerMember(reply, 'compare', NO_COMPARISON) as FactComparison;
}

/** The textbook's answer beside the learned one. */
export async function classicalFit(
  construct: string,
  spec: LearningSpec,
  options?: RouteOptions,
): Promise<ClassicalFitRecord> {
  const reply = await askRoute('constructs/classical', { construct, spec: specForEngine(spec) }, options);
  // The mark lets a caller tell an engine without this route from a fit that failed, without
  // reading the text. `isClassicalRouteMissing` looks for it.
  if (reply.status === 404)
    throw markedError('This engine has no classical fit: it is older than the route. Update the engine.', {
      classicalRouteMissing: true,
    });
  return answerMember(reply, 'classical', 'The engine could not give the classical fit');
}

/**
 * Takes whatever was thrown, null and undefined included, and says false for anything without the
 * mark.
 */
export function isClassicalRouteMissing(error: unknown): boolean {
  return !!(error as { classicalRouteMissing?: true } | null)?.classicalRouteMissing;
}

/** A regression's data pair by pair. */
export async function fetchPairwise(
  construct: string,
  spec: LearningSpec,
  options?: RouteOptions,
): Promise<PairwiseDataReport> {
  // The spec is sent whole here, without `specForEngine`.
  const reply = await askRoute('constructs/pairwise', { construct, spec }, options);
  return answerMember(reply, 'pairwise', 'The pairwise plots failed');
}
