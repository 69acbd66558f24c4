import type { ConstructSubgraph, LearningSpec } from '../../../common/document/learningTypes';
import { specForEngine } from '../client/engineDocument';
import { answerMember, askRoute, markedError, type RouteOptions } from './routeClient';

/** A request about a learned part of a network. */
export interface ConstructRequest {
  construct?: string;
  spec?: LearningSpec;
  [key: string]: unknown;
}

type Answer = Record<string, unknown>;

function lean({ spec, ...request }: ConstructRequest): ConstructRequest {
  return { ...request, ...(spec && { spec: specForEngine(spec) }) };
}

/** The nodes that a specification stands for. */
export async function buildConstructSubgraph(
  request: ConstructRequest,
  options?: RouteOptions,
): Promise<ConstructSubgraph> {
  const reply = await askRoute('constructs/build', lean(request), options);
  return withBooleanStates(answerMember(reply, 'subgraph', 'The engine could not build the network'));
}

/** What was learned, as nodes that learn no more. */
export async function exportFittedForm(
  request: ConstructRequest,
  options?: RouteOptions,
): Promise<ConstructSubgraph> {
  const reply = await askRoute('constructs/export', lean(request), options);
  if (reply.status === 404)
    throw new Error(
      'This engine cannot export a fitted model: it is older than the export route. Update the engine.',
    );
  return withBooleanStates(answerMember(reply, 'subgraph', 'The engine could not export the fitted model'));
}

function withBooleanStates(subgraph: ConstructSubgraph): ConstructSubgraph {
  const nodes = subgraph.nodes.map((node) => {
    const { type, states } = node.configuration;
    if (type !== 'Boolean' || states?.length) return node;
    return { ...node, configuration: { ...node.configuration, states: ['False', 'True'] } };
  });
  return { ...subgraph, nodes };
}

export function describeConstruct<T = Answer>(
  construct: string,
  spec: LearningSpec,
  options?: RouteOptions,
): Promise<T> {
  const request = { construct, spec: specForEngine(spec), alternativeSpecs: false };
  return ask('constructs/describe', request, 'describe', 'describe the settings', options);
}

/** The same with the specifications that the model could have had instead. */
export function describeAlternatives<T = Answer>(
  construct: string,
  spec: LearningSpec,
  alternativeSpecs = true,
  options?: RouteOptions,
): Promise<T> {
  const request = { construct, spec, alternativeSpecs };
  return ask('constructs/describe', request, 'describe', 'describe the settings', options);
}

export function importConstructData<T = Answer>(request: object, options?: RouteOptions): Promise<T> {
  return ask('constructs/data', request, 'data', 'read the data', options);
}

export function readConstruct<T = Answer>(request: object, options?: RouteOptions): Promise<T> {
  return ask('constructs/read', request, 'read', 'read the network back', options);
}

export function runCompare<T = Answer>(request: object, options?: RouteOptions): Promise<T> {
  return ask('constructs/compare', request, 'compare', 'describe the settings', options);
}

export function planEvidenceComparison<T = Answer>(request: object, options?: RouteOptions): Promise<T> {
  return ask('compare/plan', request, 'plan', 'compare the networks', options);
}

export function runEvidenceComparison<T = Answer>(request: object, options?: RouteOptions): Promise<T> {
  return ask('compare/evidence', request, 'compare', 'compare the networks', options);
}

async function ask<T>(route: string, request: object, member: string, words: string, options?: RouteOptions) {
  return answerMember<T>(await askRoute(route, request, options), member, `The engine could not ${words}`);
}

/** The textbook's answer beside the learned one. */
export async function classicalFit<T = Answer>(
  construct: string,
  spec: LearningSpec,
  options?: RouteOptions,
): Promise<T> {
  const reply = await askRoute('constructs/classical', { construct, spec: specForEngine(spec) }, options);
  if (reply.status === 404)
    throw markedError('This engine has no classical fit: it is older than the route. Update the engine.', {
      classicalRouteMissing: true,
    });
  return answerMember(reply, 'classical', 'The engine could not give the classical fit');
}

export function isClassicalRouteMissing(error: unknown): boolean {
  return !!(error as { classicalRouteMissing?: true } | null)?.classicalRouteMissing;
}

export async function fetchPairwise<T = Answer>(
  construct: string,
  spec: LearningSpec,
  options?: RouteOptions,
): Promise<T> {
  const reply = await askRoute('constructs/pairwise', { construct, spec }, options);
  return answerMember(reply, 'pairwise', 'The pairwise plots failed');
}
