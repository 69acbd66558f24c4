import type { ArcStrength } from '../../common/document/resultTypes';
import type { CalculatedCase } from '../calculation/calculatedCase';
import {
  type DrawnNode,
  drawsOf,
  type HeldDraws,
  heldAddress,
  heldNetwork,
} from '../calculation/populations';
import type { ModelNetwork, ModelNode } from '../document/networkModel';
import { type Information, tableInformation } from '../numeric/information';
import { effectiveSize } from '../results/errors';
import type { RouteContext } from '../work/routeContext';
import { categoriesOf, countedTable, drawnOnLine } from './columns';
import { type ExactJoints, exactJoints } from './exactJoints';
import { normalTable } from './normalPairs';

/** Parts into which nodes on the number line are cut. */
const BINS = 20;

/** How much each parent tells of its child, for every link inside the calculated networks. */
export async function arcStrengths(
  calculated: CalculatedCase,
  context: RouteContext,
): Promise<ArcStrength[]> {
  const { model, modelId, id, networks } = calculated;
  const rows: ArcStrength[] = [];
  const exact = new Map<string, ExactJoints>();
  for (const network of model.networks) {
    if (!networks.has(network.id)) continue;
    const address = await heldAddress(context.held, modelId, id, network.id);
    const key = address ? `${address.token} ${address.place}` : '';
    if (!exact.has(key)) exact.set(key, await exactJoints(calculated, address, context));
    rows.push(...(await networkArcs(calculated, network, exact.get(key)!, context)));
  }
  return rows;
}

interface Arc {
  parent: ModelNode;
  child: ModelNode;
}

async function networkArcs(
  { modelId, id, sample }: CalculatedCase,
  network: ModelNetwork,
  exact: ExactJoints,
  context: RouteContext,
): Promise<ArcStrength[]> {
  const arcs = network.nodes.flatMap((child) =>
    [...new Set(child.parents)].map((parent): Arc => ({ parent: network.nodes[parent], child })),
  );
  if (!arcs.length) return [];
  const found = new Map<Arc, Strength>();
  for (const parent of new Set(arcs.map((arc) => arc.parent))) {
    context.stop.check();
    const own = arcs.filter((arc) => arc.parent === parent);
    const children = own.map(({ child }) => ({ model: child }));
    const tables = parent.states ? exact.tables({ model: parent }, children) : [];
    own.forEach((arc, i) => {
      const table = exact.moves({ model: parent }, children[i]) ? undefined : tables[i];
      const strength = exactStrength(arc, table, exact);
      if (strength) found.set(arc, strength);
    });
  }
  const told = ({ parent, child }: Arc) => ({ network: network.id, parent: parent.id, child: child.id });
  if (found.size < arcs.length) {
    const known = await heldNetwork(context.held, modelId, id, network.id);
    if (known?.engine !== 'particle') {
      const refused = `“${network.name}” was not calculated with particles.`;
      return arcs.map((arc) => ({ ...told(arc), refused }));
    }
    const sampled = sampledStrengths(await drawsOf(context, modelId, id, network.id), context);
    const isExact = ({ id: node }: ModelNode) => known.nodes.get(node)?.result.summaryStatistics?.exact;
    for (const arc of arcs) {
      if (found.has(arc)) continue;
      const fromLaw = sample && isExact(arc.parent) && isExact(arc.child);
      found.set(arc, { ...sampled(arc), ...(fromLaw && { sampledFromExactLaw: true }) });
    }
  }
  return arcs.map((arc) => ({ ...told(arc), ...found.get(arc)! }));
}

type Strength = Pick<ArcStrength, 'mi' | 'normalisedMi' | 'exact' | 'refused' | 'sampledFromExactLaw'>;

function strengthOf({ bits, entropies: [, child] }: Information): Strength {
  return { mi: bits, normalisedMi: child > 0 ? Math.min(1, bits / child) : 0 };
}

function exactStrength(
  { parent, child }: Arc,
  table: Float64Array | undefined,
  exact: ExactJoints,
): Strength | undefined {
  if (table) return { ...strengthOf(tableInformation(table, child.states!.labels.length)), exact: true };
  if (exact.independent({ model: parent }, { model: child })) return { mi: 0, normalisedMi: 0, exact: true };
  const law = exact.linear([{ model: parent }, { model: child }]);
  if (!law?.normal) return undefined;
  const [[own, both], [, other]] = law.covariance;
  if (!(own > 0 && other > 0)) return { mi: 0, normalisedMi: 0, exact: true };
  const correlation = both / Math.sqrt(own * other);
  return { ...strengthOf(tableInformation(normalTable(correlation, BINS), BINS)), exact: true };
}

function sampledStrengths({ nodes, ...draws }: HeldDraws, { stop }: RouteContext) {
  const block = { ...draws, key: '', effective: effectiveSize(draws) };
  const cut = new Map<ModelNode, ReturnType<typeof categoriesOf>>();
  const partsOf = (node: ModelNode, drawn: DrawnNode) => {
    const onLine = { drawn: drawnOnLine({ drawn }), type: node.type, block };
    if (!cut.has(node)) cut.set(node, categoriesOf(onLine, { bins: BINS }));
    return cut.get(node)!;
  };
  return ({ parent, child }: Arc): Strength => {
    stop.check();
    const [from, to] = [nodes.get(parent.id), nodes.get(child.id)];
    if (!from || !to) return { refused: `There are no particles of “${(from ? child : parent).name}”.` };
    const [rows, columns] = [partsOf(parent, from), partsOf(child, to)];
    return strengthOf(
      tableInformation(countedTable(rows, columns, block.weights), columns.parts.length, block.effective),
    );
  };
}
