/*
 * Rates the links of a case by the information between parent and child. Each calculated network
 * is handled by itself: its links are listed, the nodes at their ends are read once, and the pairs
 * are computed by the function that also serves the dependency matrix. A link whose nodes cannot
 * be read keeps its row and carries a reason in place of figures, so the number of rows does not
 * depend on what was readable.
 */
import type { ArcStrength } from '../../common/document/resultTypes';
import { type CalculatedCase, type ReadNode, readNodes } from '../calculation/caseForAnalyses';
import type { ModelNetwork, ModelNode } from '../document/networkModel';
import { entropy, normalisedInformation } from '../numeric/information';
import { unlessRefused } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { pairCells } from './dependency';

/** How much each parent tells of its child, for every link inside the calculated networks. */
export async function arcStrengths(
  calculated: CalculatedCase,
  context: RouteContext,
): Promise<ArcStrength[]> {
  const rows: ArcStrength[] = [];
  for (const network of calculated.model.networks)
    if (calculated.networks.has(network.id)) rows.push(...(await networkArcs(calculated, network, context)));
  return rows;
}

async function networkArcs(
  calculated: CalculatedCase,
  network: ModelNetwork,
  context: RouteContext,
): Promise<ArcStrength[]> {
  // Parents are stored as positions in the network's node list. The set keeps a parent that occurs
  // twice from giving two rows for one link.
  const arcs = network.nodes.flatMap((child) =>
    [...new Set(child.parents)].map((parent) => ({ parent: network.nodes[parent], child })),
  );
  if (!arcs.length) return [];
  const told = ({ parent, child }: (typeof arcs)[number]) => ({
    network: network.id,
    parent: parent.id,
    child: child.id,
  });
  const linked = new Set(arcs.flatMap(({ parent, child }) => [parent.id, child.id]));
  const names = [...linked].map((node) => ({ node, network: network.id }));
  // A refusal here concerns one network only. It is turned into a reason on each of its links, so
  // the other networks still get their figures.
  const read = await unlessRefused(() => readNodes(calculated, names, context));
  if (!read) {
    const refused = `“${network.name}” was not calculated with particles.`;
    return arcs.map((arc) => ({ ...told(arc), refused }));
  }
  const placeOf = ({ id }: ModelNode) => read.nodes.findIndex(({ node }) => node === id);
  const readable = arcs.filter(({ parent, child }) => placeOf(parent) >= 0 && placeOf(child) >= 0);
  // The child is always b, since the normalisation below takes its node from that side of the
  // cell.
  const pairs = readable.map(({ parent, child }) => ({ a: placeOf(parent), b: placeOf(child) }));
  const cells = await pairCells(calculated, read.nodes, pairs, context);
  return arcs.map((arc) => {
    // Cells are matched to pairs by position. For a link that was not readable indexOf gives -1,
    // and the cell is undefined.
    const cell = cells[readable.indexOf(arc)];
    // Names the parent if it is the one missing, otherwise the child. If both are missing, only
    // the parent is named.
    const without = placeOf(arc.parent) < 0 ? arc.parent : arc.child;
    if (!cell) return { ...told(arc), refused: `There are no particles of “${without.name}”.` };
    const { mi = 0, exact, sampledFromExactLaw } = cell;
    const normalisedMi = explained(mi, read.nodes[cell.b]);
    return {
      ...told(arc),
      ...{ mi, normalisedMi },
      ...(exact && { exact }),
      ...(sampledFromExactLaw && { sampledFromExactLaw }),
    };
  });
}

/** How much of what there is to know of a node these bits are, from 0 to 1. */
function explained(bits: number, { drawn, result }: ReadNode) {
  const isNumber = !drawn.states || !!drawn.numbers;
  // The entropy of a node with labels sets the scale: shares of 0.7 and 0.3 give 0.88 bits. A
  // number has no such limit, hence Infinity. It is passed for both sides, so the parent's entropy
  // plays no part.
  const own = isNumber ? Infinity : entropy(result.resultValues.map(({ value }) => value));
  return normalisedInformation({ bits, error: 0, entropies: [own, own] }, isNumber);
}
