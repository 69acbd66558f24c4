import { createHash } from 'node:crypto';
import type { Case, Model, Network, Node } from '../../common/document/documentTypes';

/**
 * Changes with everything that decides a case's answer, and with nothing else: names, places on the canvas, notes and
 * the order of members don't count. Saved particles are found by it.
 */
export function calculationSignature(
  model: Model,
  data: Pick<Case, 'observations' | 'interventions'>,
): string {
  const { particle, sampleSizeRanked } = model.settings ?? {};
  const known = {
    networks: model.networks.map(networkPart),
    links: inOrder(model.links ?? []),
    dataTables: model.dataTables,
    settings: { particle, sampleSizeRanked },
    observations: inOrder(data.observations ?? []),
    interventions: inOrder(data.interventions ?? []),
  };
  return createHash('sha256').update(sortedText(known)).digest('hex');
}

function networkPart({ id, nodes, links, settings }: Network) {
  return {
    id,
    nodes: nodes.map(nodePart),
    links: links.map(({ parent, child, lag }) => ({ parent, child, lag })),
    settings,
  };
}

function nodePart({ id, configuration }: Node) {
  const { type, states, simulated, simulationConvergence, variables, table } = configuration;
  // Tables keep other forms of themselves for the editors.
  const used = table && {
    type: table.type,
    ...(table.type === 'Expression' || table.type === 'Partitioned'
      ? { expressions: table.expressions }
      : { probabilities: table.probabilities }),
    ...(table.type === 'Partitioned' && { partitions: table.partitions }),
  };
  return { id, type, states, simulated, simulationConvergence, variables, table: used };
}

function inOrder(records: readonly object[]): string[] {
  return records.map(sortedText).sort();
}

/** JSON text whose members stand in alphabetical order. */
function sortedText(value: unknown): string {
  return JSON.stringify(value, (_, inner) =>
    inner && typeof inner === 'object' && !Array.isArray(inner)
      ? Object.fromEntries(Object.entries(inner).sort(([a], [b]) => (a < b ? -1 : 1)))
      : inner,
  );
}
