/*
 * Builds a network from a learning spec through the engine, wraps it in a model of one network,
 * and calculates one data set on it by particles. The observations that come with the built
 * network are the starting point, which the options can replace or add to. If the engine gives no
 * network or no result, its messages become the error thrown.
 */
import type { Model } from '../../common/document/documentTypes';
import type { LearningKind, LearningSpec } from '../../common/document/learningTypes';
import type { NodeResult, SummaryStatistics } from '../../common/document/resultTypes';
import type { CalcAnswer } from '../../common/routes/calculationTypes';
import type { BuiltNetwork } from '../learning/networkWriter';
import type { TestClient } from './bundledEngine';

/** The network that a spec stands for; throws what the engine says against it. */
export async function builtNetwork(
  engine: TestClient,
  construct: string,
  spec: object,
): Promise<BuiltNetwork> {
  const answer = await engine.ask('constructs/build', { construct, spec });
  if (!answer.subgraph) throw new Error(answer.messages?.join(' '));
  return answer.subgraph;
}

interface LearningOptions {
  /** Particles. */
  count?: number;
  /** Other values for data nodes. */
  data?: Record<string, number>;
  /** Findings on further nodes. */
  findings?: Record<string, number>;
  /** Without the record of what the network was built from. */
  converted?: boolean;
  /**
   * Goes into the particle settings as it is; `auto` when left out.
   */
  calculationMode?: string;
}

/** Builds a network, calculates it with its data, and gives the figures by node. */
export async function learnedNetwork(
  engine: TestClient,
  kind: LearningKind,
  spec: object,
  { count = 4000, data = {}, findings = {}, calculationMode = 'auto', converted }: LearningOptions = {},
) {
  const { nodes, links, observations, nodeRoles } = await builtNetwork(engine, kind, spec);
  // `data` replaces values only on nodes that the build observed: `{ x: 0 }` turns all entries of
  // an observed `x` into the single value "0", while a key for another node has no effect here.
  const found = observations.map(({ node, entries }) => ({
    network: 'net',
    node,
    entries: node in data ? [{ value: String(data[node]), weight: 1 }] : entries,
  }));
  // Added without merging, so these should be nodes that have no observation yet.
  for (const [node, value] of Object.entries(findings))
    found.push({ network: 'net', node, entries: [{ value: String(value), weight: 1 }] });
  // The cast turns off type checking for this literal: a change to `Model` will not show up here
  // as a compile error.
  const model = {
    id: `${kind} model`,
    networks: [{ id: 'net', name: 'Net', nodes, links }],
    constructs: converted
      ? []
      : [{ id: 'construct1', kind, network: 'net', group: '', spec: spec as LearningSpec, roles: nodeRoles }],
    dataSets: [],
    settings: { particle: { count, calculationMode } },
  } as unknown as Model;
  const answer = await engine.ask<CalcAnswer & { messages?: string[] }>('calculate/stream', {
    model,
    dataSets: [{ id: 'case', observations: found, results: [] }],
    particle: true,
  });
  const [result] = answer.dataSets ?? [];
  if (!result) throw new Error(answer.messages?.join(' '));
  const byNode = new Map<string, NodeResult>(result.results.map((each) => [each.node, each]));
  // Only for nodes that have summary statistics; read others through `byNode`.
  const figures = (node: string): SummaryStatistics => byNode.get(node)!.summaryStatistics!;
  // `net` is the id given to the network in the model above, and the two must stay the same.
  return { figures, byNode, diagnostics: result.diagnostics!.net, token: answer.modelToken };
}
