/*
 * Has the engine export a spec as a fitted network once, then hands back a function that
 * calculates that network anew for each set of findings. What it resolves to looks up one node's
 * result, and names and ids work alike in both places. When the engine gives no network or no
 * result, its messages are thrown as the error.
 */
import type { LearningKind } from '../../common/document/learningTypes';
import type { NodeResult } from '../../common/document/resultTypes';
import type { CalcAnswer } from '../../common/routes/calculationTypes';
import type { ExportOptions, FittedForm } from '../../common/routes/learningRouteTypes';
import type { TestClient } from './bundledEngine';

type ExportAnswer = { subgraph?: FittedForm; messages?: string[] };

/** The fitted form of a spec, and what its nodes say once they are calculated as any others. */
export async function exportedNetwork(
  engine: TestClient,
  construct: LearningKind,
  spec: object,
  options: ExportOptions = {},
) {
  const answer = await engine.ask<ExportAnswer>('constructs/export', { construct, spec, options });
  const { subgraph, messages = [] } = answer;
  if (!subgraph) throw new Error(messages.join(' '));
  const { nodes, links, fit } = subgraph;
  // Names are tried first; what matches none passes through unchanged, which is how ids work.
  const idOf = (node: string) => nodes.find(({ name }) => name === node)?.id ?? node;
  /** Results by a node's name or id; `found`: findings by the same. */
  const calculated = async (found: Record<string, string> = {}) => {
    // Without findings this list is empty, and the case is calculated with nothing observed.
    const observations = Object.entries(found).map(([node, value]) => ({
      network: 'net',
      node: idOf(node),
      entries: [{ value, weight: 1 }],
    }));
    const run = await engine.ask<CalcAnswer & { messages?: string[] }>('calculate/stream', {
      model: {
        id: 'fitted',
        networks: [{ id: 'net', name: 'Net', nodes, links }],
        dataSets: [],
        settings: { particle: { count: 20_000 } },
      },
      dataSets: [{ id: 'case', observations, results: [] }],
      particle: true,
    });
    const [result] = run.dataSets ?? [];
    if (!result) throw new Error(run.messages?.join(' '));
    const results = new Map<string, NodeResult>(result.results.map((each) => [each.node, each]));
    // Ask only for nodes that the answer has results for: the assertion checks nothing.
    return (node: string) => results.get(idOf(node))!;
  };
  return { fit, nodes, calculated };
}
