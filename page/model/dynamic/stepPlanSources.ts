/*
 * Plans the nodes whose value comes from another network. sourcesNeedingDraws names the sources
 * whose draws must be fetched beforehand; linkedStepNode then picks a form for one link. For a
 * node that isn't discrete it prefers an exact law, then draws, then a histogram, and last a
 * Normal with the source's mean and variance. Both functions test for known nodes and for values
 * read together, so a change to these tests in one needs a look at the other. Where no form fits,
 * the answer is a problem text for the user.
 */
import { isStatisticLink } from '../../../common/document/crossNetworkPlan';
import type { Model, NetworkLink, Node, NodeRef } from '../../../common/document/documentTypes';
import { isDiscreteNode } from '../../../common/document/nodeTypeClasses';
import type { NodeResult } from '../../../common/document/resultTypes';
import { linksReadTogether } from '../../../common/document/valuesReadTogether';
import { joinCall, parseExpressionCall } from '../../../common/expressions/expressionCall';
import { isComputed } from '../../../common/results/isComputed';
import type { LawBins, StepNode } from '../../../common/routes/dynamicTypes';
import { networkById } from '../document/modelLookUps';
import { isStepLink } from '../links/stepLinks';
import { type NodeResultSource, sourceResult } from './dbnNodeResults';
import type { JointNodes } from './jointNodes';
import { numbersDrawn } from './numbersRead';
import {
  exactBins,
  exactNormalMixture,
  exactSingleLaw,
  momentsOf,
  rangeHistogram,
  stateProbabilities,
} from './sourceLaws';
import { nameOfNode, type Planned, statesOf, stepNumberText } from './stepPlanNodes';

/** Particle draws of a node of another network, in the order that all its nodes share; states by their labels. */
type DrawSource = (networkId: string, nodeId: string) => Draws | null | undefined;
type Draws = readonly (number | string | null)[];

/** "preview": a source's mean stands for its draws. */
export type PlanDraws = DrawSource | 'preview';

export interface LinkedNode {
  node: StepNode;
  /** The draws that feed it; a state by its place. */
  draws?: readonly number[];
}

/** The sources whose draws a run fetches before it makes its plan; `joint` has the nodes that need none. */
export function sourcesNeedingDraws(model: Model, networkId: string, joint?: JointNodes): NodeRef[] {
  const sources = (model.links ?? []).flatMap((link) => {
    if (link.targetNetwork !== networkId || isStepLink(link) || isStatisticLink(link)) return [];
    const target = nodeOf(model, networkId, link.targetNode);
    const source = nodeOf(model, link.sourceNetwork, link.sourceNode);
    const known = joint?.get(link.targetNode);
    const isTogether = !known && linksReadTogether(model).has(link);
    // A discrete target gets by with state probabilities unless its values are read together with
    // others. Any other target wants draws when nothing is known of it or when it is marked
    // 'alone'.
    const isDrawn = target && (isTogether || (!isDiscreteNode(target) && (!known || known === 'alone')));
    const drawn = isDrawn && !target.perStepLink && source && !startsSeries(source);
    // The key is the source, so two links that read the same node lead to one fetch.
    return drawn ? [[`${link.sourceNetwork} ${link.sourceNode}`, link] as const] : [];
  });
  return [...new Map(sources).values()].map(({ sourceNetwork, sourceNode }) => ({
    network: sourceNetwork,
    node: sourceNode,
  }));
}

const APPROXIMATION =
  "approximated as Normal: the source's law has no form a dynamic network takes, so its mean and variance stand for it";

/** A node that has one value for the whole run, from another network. */
export function linkedStepNode(
  model: Model,
  node: Node,
  link: NetworkLink,
  resultOf: NodeResultSource | undefined,
  draws: PlanDraws | undefined,
  known?: StepNode | 'alone',
): Planned<LinkedNode> {
  const { id } = node;
  const source = nodeOf(model, link.sourceNetwork, link.sourceNode);
  // A series goes on from the source's own data, so this case is settled before any result is
  // looked up and needs no calculated source.
  const series = source && parseTimeSeriesCall(source.configuration.table?.expressions?.[0]);
  if (series) return continuedSeries(model, node, link, source, series);

  const result = sourceResult(model, link, resultOf);
  // The more telling reason goes first: a calculated source that has no fitting number isn't
  // helped by calculating it again.
  const uncalculated = {
    problem: unfitNumber(model, node, link, result) ?? calculateFirst(model, node, link.sourceNetwork),
  };
  // 'alone' is a mark and no plan node, so it goes on through the forms below. As it is truthy, it
  // also keeps `isJoint` false.
  if (known && known !== 'alone' && result) return { value: { node: known } };
  // Laws don't tell how values go together that come from one place. A preview has no draws to tell it either.
  const isJoint = !known && draws !== 'preview' && linksReadTogether(model).has(link);
  const joint = isJoint ? draws : undefined;
  if (isDiscreteNode(node)) {
    const states = node.configuration.states ?? [];
    const shares = stateProbabilities(result, node);
    if (!shares) return uncalculated;
    // Draws come as labels but are passed on as places: with states a and b, the draws b, a become
    // 1, 0.
    const places = joint?.(link.sourceNetwork, link.sourceNode)?.map((label) =>
      states.indexOf(String(label)),
    );
    // One label that is no state of this node gives -1 and rules out all the draws; the
    // probabilities below then stand in for them.
    if (places?.length && !places.includes(-1))
      return { value: { node: { id, role: 'static', fromPrior: true, ...statesOf(node) }, draws: places } };
    // A node without parents has a table of one column, so the shares 0.25 and 0.75 become
    // [[0.25], [0.75]].
    const probabilities = shares.map((share) => [share]);
    return { value: { node: { id, role: 'link', ...statesOf(node), probabilities } } };
  }

  const mixture = exactNormalMixture(result);
  // May be called only where `mixture` is known to be set, as both callers check.
  const ofMixture = () => {
    const { mean, variance, law } = mixture!;
    // String keeps every digit here, whereas stepNumberText would cut an exact mean or variance to
    // 12.
    const linked = normalNode(id, String(mean), variance === 0 ? '0' : String(variance));
    return { value: { node: { ...linked, ...(law && linked.role === 'link' && { law }) } } };
  };
  // Where values are read together, a law with spread would lose how they vary with each other, so
  // draws are tried first. A mixture without variance is a constant and has nothing to lose.
  if (mixture && !(joint && mixture.variance > 0)) return ofMixture();
  const exact = joint || !isComputed(result?.summaryStatistics) ? null : lawExpression(result);
  if (exact) return { value: { node: { id, role: 'static', expression: exact } } };
  const numbers = source && draws && drawsOf(model, link, result, draws);
  // Rounding leaves NaN as it is, so the count below still finds draws without a number.
  const drawn = node.configuration.type === 'IntegerInterval' ? numbers?.map(Math.round) : numbers;
  // A single draw without a number refuses the node, because dropping it would shift the order
  // that all nodes share.
  const missing = drawn?.filter(Number.isNaN).length;
  if (missing) return { problem: drawsWithoutNumber(model, node, link, `${missing} of ${drawn!.length}`) };
  // In a preview the list holds the mean alone. An empty list falls through to the forms below.
  if (drawn?.length) return { value: { node: { id, role: 'static', fromPrior: true }, draws: drawn } };
  // Reached when the mixture was put off in favour of draws and there were none.
  if (mixture) return ofMixture();

  const expression = lawExpression(result);
  if (expression) return { value: { node: { id, role: 'link', expression } } };
  const moments = momentsOf(result);
  if (!moments) return uncalculated;
  const normal = normalNode(id, stepNumberText(moments.mean), stepNumberText(moments.variance));
  // The note belongs to the Normal only; a variance of 0 has made the node a constant, which has
  // role 'static'.
  return {
    value: { node: { ...normal, ...(normal.role === 'link' && { approximation: APPROXIMATION }) } },
  };
}

function calculateFirst(model: Model, node: Node, sourceNetwork: string): string {
  const source = networkName(model, sourceNetwork);
  return `${nameOfNode(node)} takes its value from ${source}: calculate ${source} first.`;
}

/** Why the node can't take the one number that the link passes of a calculated source. */
export function unfitNumber(
  model: Model,
  node: Node,
  link: NetworkLink,
  result: NodeResult | null | undefined,
): string | undefined {
  // Without a result the reason is another one, and linkedStepNode falls back on asking for the
  // calculation.
  if (!result || !isStatisticLink(link)) return undefined;
  const source = networkName(model, link.sourceNetwork);
  const [value] = result.resultValues;
  return value
    ? `${nameOfNode(node)} takes the value ${value.label} from ${source}, but none of its states holds it.`
    : `${nameOfNode(node)} takes one number from ${source}, whose distribution has no such number.`;
}

export function networkName(model: Model, networkId: string): string {
  return networkById(model, networkId)?.name || networkId;
}

export function nodeOf(model: Model, networkId: string, nodeId: string): Node | undefined {
  return networkById(model, networkId)?.nodes.find(({ id }) => id === nodeId);
}

/** Without variance the node is a constant. */
function normalNode(id: string, mean: string, variance: string): StepNode {
  // Compares texts, so a caller must write a variance of zero as exactly "0".
  return variance === '0'
    ? { id, role: 'static', expression: joinCall('Arithmetic', [mean]) }
    : { id, role: 'link', expression: joinCall('Normal', [mean, variance]) };
}

function drawsOf(
  model: Model,
  { sourceNetwork, sourceNode }: NetworkLink,
  result: NodeResult | null | undefined,
  draws: PlanDraws,
): number[] | undefined {
  if (draws !== 'preview') {
    const drawn = draws(sourceNetwork, sourceNode);
    const network = networkById(model, sourceNetwork)!;
    return drawn ? numbersDrawn(network, nodeOf(model, sourceNetwork, sourceNode)!, drawn) : undefined;
  }
  const mean = result?.summaryStatistics?.mean;
  // A result without a finite mean gives an empty list, which linkedStepNode treats as having no
  // draws.
  return Number.isFinite(mean) ? [mean!] : [];
}

function drawsWithoutNumber(model: Model, node: Node, link: NetworkLink, count: string) {
  const source = nodeOf(model, link.sourceNetwork, link.sourceNode)!;
  return `${nameOfNode(node)} takes its value from ${networkName(model, link.sourceNetwork)}, where ${nameOfNode(source)} has none in ${count} draws.`;
}

/** The result's own law, else its ranges. */
function lawExpression(result: NodeResult | null | undefined): string | null {
  const single = exactSingleLaw(result);
  if (single) return joinCall(single.family, single.params.map(stepNumberText));
  // Exact bins go before a histogram of the ranges; with neither, the answer is null and the
  // caller tries its next form.
  const bins = exactBins(result) ?? rangeHistogram(result);
  return bins && histogramCall(bins);
}

/** The edges, then the probability between each two of them. */
function histogramCall({ edges, probs }: LawBins) {
  // Edges 0, 1, 2 with probabilities 0.4, 0.6 give the arguments 0, 1, 2, 0.4, 0.6: always one
  // more edge than probabilities.
  return joinCall('Histogram', [...edges, ...probs].map(stepNumberText));
}

interface SeriesCall {
  model: string;
  parameters: string[];
}

/** `TimeSeries("<model>", a, b)` as a whole expression. */
function parseTimeSeriesCall(expression: string | undefined): SeriesCall | undefined {
  const call = parseExpressionCall(expression);
  // Any other call leaves the list empty, so `model` is undefined and the match below fails.
  const [model, ...parameters] = call?.token === 'TimeSeries' ? call.args : [];
  const named = /^"([^"]*)"$/.exec(model ?? '')?.[1];
  // Parameters must be plain names, since they are looked up as node ids later; a number such as
  // 0.5 makes the whole call unfit. The name may be empty, hence the test against undefined.
  return named !== undefined && parameters.every((each) => /^[A-Za-z_]\w*$/.test(each))
    ? { model: named, parameters }
    : undefined;
}

export function startsSeries({ configuration }: Node) {
  return /^\s*TimeSeries\s*\(/.test(configuration.table?.expressions?.[0] ?? '');
}

/** The node goes on with a learned series, whose parameters must reach this network too. */
function continuedSeries(
  model: Model,
  node: Node,
  link: NetworkLink,
  source: Node,
  { model: kind, parameters }: SeriesCall,
): Planned<LinkedNode> {
  // Each parameter is the id of a node in the source network. Its link into the same target
  // network tells what it is called there, and the places match those of `parameters`.
  const targets = parameters.map(
    (parameter) =>
      model.links!.find(
        ({ sourceNetwork, sourceNode, targetNetwork }) =>
          sourceNetwork === link.sourceNetwork &&
          sourceNode === parameter &&
          targetNetwork === link.targetNetwork,
      )?.targetNode,
  );
  const missing = parameters.filter((_, i) => targets[i] === undefined);
  if (missing.length) {
    const names = missing.map((id) => nodeOf(model, link.sourceNetwork, id)?.name || id).join(', ');
    return {
      problem: `${nameOfNode(node)} continues the series in ${networkName(model, link.sourceNetwork)}: link its parameters (${names}) into this network too.`,
    };
  }
  const data = (source.configuration.variables ?? []).map(({ value }) => Number(value));
  // The cast holds because a parameter without a target has already returned a problem above.
  const series = { model: kind, data, parameters: targets as string[], perDraw: true as const };
  return { value: { node: { id: node.id, role: 'link', series } } };
}
