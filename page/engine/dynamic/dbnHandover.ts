/*
 * Sorts out what passes between a dynamic network and the ordinary networks that read it. Before a
 * run, the links of the model tell which findings and networks must go along, and which nodes are
 * read at a step or at the end. After it, the engine's answers for the fed networks become node
 * results, and draws that nobody needs are dropped. The functions share no state and leave the
 * model they are given unchanged.
 */
import type { Case, Model, Network, Observation } from '../../../common/document/documentTypes';
import type {
  DownstreamAnswer,
  DownstreamNodeAnswer,
  DownstreamSummary,
} from '../../../common/document/dynamicRunTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import type { DbnResult, NodeResult } from '../../../common/document/resultTypes';
import { groupedBy } from '../../../common/lists/groupedBy';
import { networkById } from '../../model/document/modelLookUps';
import { pointResult } from '../../model/dynamic/numberResults';
import { modelInCase } from '../client/caseConstants';

/** What a dynamic network's run must know of the ordinary networks that it feeds, for one case. */
export interface DbnHandover {
  dbnId: string;
  /**
   * As they stand in the case at hand, and just those that a handed-over link feeds directly.
   */
  networks: Pick<Network, 'id' | 'nodes' | 'links'>[];
  links: HandoverLink[];
  observations: Pick<Observation, 'network' | 'node' | 'entries'>[];
}

interface HandoverLink {
  sourceNetwork: string;
  sourceNode: string;
  targetNetwork: string;
  targetNode: string;
  step?: number;
}

/** Findings on those networks also tell something about the dynamic one; nothing when there are none. */
export function dbnMarginalsHandover(model: Model, dbnId: string, dataSet: Case): DbnHandover | undefined {
  // A link without a type counts as 'Marginals'; links of other types, such as 'Mean', take no
  // part.
  const links = linksIntoOrdinary(model, dbnId).filter(({ type = 'Marginals' }) => type === 'Marginals');
  const fed = new Set(links.map(({ targetNetwork }) => targetNetwork));
  // Findings that name a constant, or no network, are left out, as are those on networks that
  // these links do not feed.
  const observations = dataSet.observations
    .filter(({ network, constantName }) => network && fed.has(network) && !constantName)
    .map(({ network, node, entries }) => ({ network, node, entries }));
  // Without such findings the caller gets undefined rather than an empty handover, before the
  // model is worked out for the case.
  if (!observations.length) return undefined;
  return {
    dbnId,
    networks: modelInCase(model, dataSet)
      .networks.filter(({ id }) => fed.has(id))
      .map(({ id, nodes, links: own }) => ({ id, nodes, links: own })),
    links: links.map(({ sourceNetwork, sourceNode, targetNetwork, targetNode, step }) => ({
      sourceNetwork,
      sourceNode,
      targetNetwork,
      targetNode,
      ...(step !== undefined && { step }),
    })),
    observations,
  };
}

function linksIntoOrdinary({ links = [], networks }: Model, dbnId: string) {
  // Built from the networks that exist, so a link to an unknown network drops out as well as one
  // to a dynamic network.
  const ordinary = new Set(networks.filter((each) => !isDynamicNetwork(each)).map(({ id }) => id));
  return links.filter(
    ({ sourceNetwork, targetNetwork }) => sourceNetwork === dbnId && ordinary.has(targetNetwork),
  );
}

/**
 * A missing step, 0 or NaN is no step. Such a link reads the end of the run, so each link falls
 * under exactly one of the two readings.
 */
function hasStep({ step }: { step?: number }) {
  return Number.isFinite(step) && step! >= 1;
}

/** The nodes whose law at the end of the run other networks read. */
export function endLawOutputs(model: Model, dbnId: string): string[] {
  const links = linksIntoOrdinary(model, dbnId).filter((link) => !hasStep(link));
  return [...new Set(links.map(({ sourceNode }) => sourceNode))];
}

/** The nodes that other networks read at a certain step. */
export function stepLinkedOutputs(model: Model, dbnId: string): string[] {
  const links = linksIntoOrdinary(model, dbnId).filter(hasStep);
  return [...new Set(links.map(({ sourceNode }) => sourceNode))];
}

/** The same by step. */
export function outputsByStep(model: Model, dbnId: string): { nodes: string[]; step: number }[] {
  const links = linksIntoOrdinary(model, dbnId).filter(hasStep);
  // Grouped under the step as text and turned back into a number. Two links from y at step 2 give
  // one entry, { nodes: ['y'], step: 2 }.
  return [...groupedBy(links, ({ step }) => String(step))].map(([step, own]) => ({
    nodes: [...new Set(own.map(({ sourceNode }) => sourceNode))],
    step: Number(step),
  }));
}

/** Drops the long list of draws when the laws at the steps asked for say all that is read. */
export function withoutRedundantPaths(
  result: DbnResult,
  stepLaws: readonly unknown[] | undefined,
  handedOver: boolean,
): DbnResult {
  const laws = Object.values(result.stepLaws ?? []);
  // The paths may go only if laws were asked for, nothing was handed over, and at least one law
  // came back with none marked unavailable. An empty list of laws would pass `every`, hence the
  // check of its length.
  const isRedundant =
    stepLaws?.length && !handedOver && laws.length && laws.every((law) => !law?.unavailable);
  if (!isRedundant || !result.paths) return result;
  const { paths: _, ...rest } = result;
  return rest;
}

/** The answers as results, of the networks answered whole; `declined` says what was missing in the others. */
export function downstreamAnswersToResults(
  model: Model,
  { nodes = {} }: DownstreamAnswer,
): { results: Map<string, NodeResult[]>; declined: string[] } {
  const results = new Map<string, NodeResult[]>();
  const declined: string[] = [];
  for (const [networkId, answers] of Object.entries(nodes)) {
    const network = networkById(model, networkId);
    if (!network) continue;
    // The search ends at the first node that is absent or declined, so `declined` gets one message
    // for each network, not one for each node.
    const missing = network.nodes.find(({ id }) => !entryOf(answers, id) || 'declined' in answers[id]);
    if (missing) {
      const answer = entryOf(answers, missing.id) as { declined: string } | undefined;
      const name = `${network.name}: ${missing.name}`;
      declined.push(answer ? `${name} - ${answer.declined}` : `${name} was not answered`);
    } else
      results.set(
        networkId,
        network.nodes.map(({ id }) => nodeResult(networkId, id, answers[id])),
      );
  }
  return { results, declined };
}

function nodeResult(network: string, node: string, answer: DownstreamNodeAnswer): NodeResult {
  if ('value' in answer) {
    const text = String(answer.value);
    // Number('') is 0, so blank text is made NaN first and stays a label instead of turning into
    // the number zero.
    const value = text.trim() ? Number(text) : Number.NaN;
    return Number.isFinite(value)
      ? { network, ...pointResult(node, value, { mean: value }) }
      : { network, node, resultValues: [{ label: text, value: 1 }] };
  }
  const { mean, sd, var: variance = 0, kind } = answer as DownstreamSummary;
  // A given sd wins over var. A variance below zero counts as 0, since its square root would be
  // NaN.
  const spread = sd ?? Math.sqrt(Math.max(0, variance));
  const exact = kind === 'exact' && { exact: true };
  // Written as a negation so that a NaN spread also ends up here, as a single point at the mean.
  if (!(spread > 0)) return { network, ...pointResult(node, mean, { mean, ...exact }) };
  // The variance is taken from the spread, so the two agree even where the answer gave just an sd.
  const summaryStatistics = { mean, standardDeviation: spread, variance: spread ** 2, ...exact };
  return { network, node, resultValues: [], summaryStatistics };
}
