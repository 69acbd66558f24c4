/*
 * Answers requests about nodes that were calculated earlier: their distinct values, their samples,
 * and figures of a law, of statistics or of such a node. What concerns a node goes through
 * `placeOf`, which settles network and case and finds the held result; `drawnNode` adds the draws
 * where they are needed. What cannot be found ends in a `Refusal`.
 */
import type { Model } from '../../common/document/documentTypes';
import { entryOf } from '../../common/document/entryOf';
import type { ResultValue, SummaryStatistics } from '../../common/document/resultTypes';
import type { Distribution } from '../../common/results/distribution';
import type { EvaluationRequests } from '../../common/routes/analysisRouteTypes';
import { type DrawnNode, drawsOf, type HeldDraws, heldBasis, heldNetwork } from '../calculation/populations';
import { lawOf } from '../results/calculatedNode';
import { distinctValues } from '../results/drawnRanges';
import { evaluateRequests, type LawSpec, lawOfSpec, lawOfStatistics, lawOfText } from '../results/evaluate';
import { sortDraws } from '../results/sortedDraws';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';

interface NodeOfCase {
  model?: Model;
  modelToken?: string;
  node: string;
  /** Absent: the first network that has the node. */
  network?: string;
  /** Absent: the first case. */
  dataSet?: string;
  /** Network id → what it must have been calculated from. */
  bases?: Record<string, string>;
}

/** What a request on a calculated node is about. */
async function placeOf(body: NodeOfCase, { documents, held }: RouteContext) {
  const { model } = await documents.of(body);
  const modelId = String(model.id ?? '');
  // A network that is named is taken without a look at its nodes; if the node is not in it, the
  // next lookup comes back empty and the same refusal follows.
  const network = model.networks.find(({ id, nodes }) =>
    body.network ? id === body.network : nodes.some((node) => node.id === body.node),
  );
  const node = network?.nodes.find(({ id }) => id === body.node);
  if (!network || !node) throw new Refusal(`The model has no node “${body.node}”.`);
  // Only an absent `dataSet` falls back to the first case: an empty string counts as a case id.
  const caseId = body.dataSet ?? (await firstCase(modelId, network.id, held));
  const wanted = entryOf(body.bases, network.id);
  // Without an entry in `bases` any held result will do. With one, say “b2” while “b1” is held,
  // the result counts as not calculated.
  const isOther = wanted && (await heldBasis(held, modelId, caseId, network.id)) !== wanted;
  const calculated = !isOther && (await heldNetwork(held, modelId, caseId, network.id))?.nodes.get(node.id);
  if (!calculated)
    throw new Refusal(
      `The last calculation did not include “${node.name}” in this case: calculate it first.`,
    );
  return { modelId, caseId, network: network.id, node, ...calculated };
}

/**
 * Case and network are read from the key itself: `network ["case 1","n2"]` gives “case 1” for the
 * network “n2”. The first match in the order of the keys wins.
 */
async function firstCase(modelId: string, network: string, held: RouteContext['held']) {
  const keys = await held.keys(modelId);
  for (const key of keys) {
    // Must come before the parsing, which would throw on a key whose rest is not JSON.
    if (!key.startsWith('network ')) continue;
    const [caseId, id] = JSON.parse(key.slice('network '.length)) as [string, string];
    if (id === network) return caseId;
  }
  return '';
}

async function drawnNode(
  body: NodeOfCase,
  context: RouteContext,
): Promise<{ draws: HeldDraws; drawn: DrawnNode }> {
  const { modelId, caseId, network, node } = await placeOf(body, context);
  const draws = await drawsOf(context, modelId, caseId, network);
  const drawn = draws.nodes.get(node.id);
  if (!drawn) throw new Refusal(`There are no samples of “${node.name}” in this case.`);
  return { draws, drawn };
}

/** Every distinct value of a node with its probability, before any grouping. */
export async function nodeMarginal(body: NodeOfCase, context: RouteContext) {
  const { result, known } = await placeOf(body, context);
  if (known.kind !== 'draws') return { results: result.resultValues };
  const { draws, drawn } = await drawnNode(body, context);
  // The column of such a node holds positions in `states`, which would come out as labels if they
  // were counted as values.
  if (drawn.states) return { results: result.resultValues };
  const { values, shares } = distinctValues(sortDraws(drawn.column, draws.weights))!;
  return { results: values.map((value, i): ResultValue => ({ label: String(value), value: shares[i] })) };
}

/** Draws that weigh alike: numbers, or states where a node has no numbers. Position i is the same joint draw for every node. */
export async function nodeSamples({ max, ...body }: NodeOfCase & { max?: number }, context: RouteContext) {
  const { draws, drawn } = await drawnNode(body, context);
  // A `max` of 0 or less sets no limit. Fractions are cut: 250.9 gives at most 250 samples, and
  // 0.5 gives none.
  const count = Math.min(draws.count, max !== undefined && max > 0 ? Math.floor(max) : Infinity);
  const column = drawn.numbers ?? drawn.column;
  const states = drawn.numbers ? undefined : drawn.states;
  const samples = Array.from({ length: count }, (_, i) => {
    // Where there is an index, it names the row to read: with [4, 4, 9], samples 0 and 1 both come
    // from row 4. Reading rows directly would ignore these repeats.
    const value = column[draws.index ? draws.index[i] : i];
    return states ? (states[value] ?? null) : value;
  });
  return { type: states ? 'state' : 'value', count, samples };
}

type Subject = Partial<NodeOfCase> & {
  summaryStatistics?: SummaryStatistics;
  expression?: string;
  law?: LawSpec;
};

/** Figures and curves of a law, of stored statistics, or of a node that was calculated. */
export async function evaluate(body: Subject & EvaluationRequests, context: RouteContext) {
  const { summaryStatistics, expression, law } = body;
  // The first one given wins, in this order. An empty expression still counts as given, so it goes
  // to `lawOfText` and not on to the node.
  const subject = law
    ? lawOfSpec(law)
    : expression !== undefined
      ? lawOfText(expression)
      : summaryStatistics
        ? lawOfStatistics(summaryStatistics)
        : await calculatedNode(body as NodeOfCase, context);
  return { results: evaluateRequests(subject, body) };
}

async function calculatedNode(body: NodeOfCase, context: RouteContext): Promise<Distribution> {
  // `evaluate` casts its body, so `node` can still be absent here.
  if (!body.node)
    throw new Refusal('There is nothing to evaluate: give a law, an expression, statistics or a node.');
  const { node, result, known } = await placeOf(body, context);
  if (known.kind === 'states')
    throw new Refusal(`“${node.name}” has named states, so it has no such figures.`);
  // For other kinds both stay undefined, and the law rests on `result` and `known` alone.
  const { drawn, draws } = known.kind === 'draws' ? await drawnNode(body, context) : {};
  return lawOf({ result, known, type: node.configuration.type, drawn, block: draws });
}
