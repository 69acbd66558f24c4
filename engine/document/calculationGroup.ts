import { Refusal } from '../work/refusal';
import { passesDistribution } from './links';
import type {
  CalculationGroup,
  EngineModel,
  ModelGroup,
  ModelNode,
  NodeStates,
  Variable,
} from './networkModel';
import { nodeKey } from './networkModel';
import { lawNodesOf } from './nodeExpression';

/** The variables of a group, parents first. Refuses a group with a table that cannot be read, and a circle. */
export function calculationGroup(model: EngineModel, group: ModelGroup): CalculationGroup {
  const nodes = group.networks.flatMap((network) => model.networks[network].nodes);
  const joins = joinsOf(model, nodes);
  const homes = new Map(nodes.map((node) => [node, homeOf(joins, node)]));
  const sourcesOf = (node: ModelNode) => {
    const copied = joins.get(node);
    return (copied ? [copied] : readBy(model, node).parents).map((parent) => homes.get(parent)!);
  };
  const heads = parentsFirst([...new Set(homes.values())], sourcesOf);
  const indexOf = new Map(heads.map((node, index) => [node, index]));
  const at = (node: ModelNode) => indexOf.get(homes.get(node)!)!;
  const positions = new Map(nodes.map((node) => [nodeKey(node), at(node)]));

  const variables = heads.map((node, index): Variable => {
    const copied = joins.get(node);
    if (copied) {
      return { index, node, as: [node], parents: [at(copied)], names: new Map(), children: [], copies: true };
    }
    if (node.table.kind === 'unreadable' && node.fedBy === undefined) throw new Refusal(node.table.problem);
    const { parents, names } = readBy(model, node);
    return { index, node, as: [node], parents: parents.map(at), names, children: [] };
  });
  for (const [node, home] of homes) if (node !== home) variables[indexOf.get(home)!].as.push(node);
  for (const { index, parents } of variables) {
    for (const parent of new Set(parents)) variables[parent].children.push(index);
  }
  return { model, group, variables, positions };
}

/** A node as a variable among those of its network, whatever is wrong with the others. */
export function variableAlone(
  model: EngineModel,
  node: ModelNode,
): { group: CalculationGroup; variable: Variable } {
  const { nodes, index: network, engine } = model.networks[node.network];
  const variables = nodes.map((each, index): Variable => {
    const names = new Map(each.parents.map((parent, position) => [nodes[parent].id, position]));
    return { index, node: each, as: [each], parents: each.parents, names, children: [] };
  });
  const positions = new Map(nodes.map((each, index) => [nodeKey(each), index]));
  const group = { model, group: { networks: [network], engine, after: [] }, variables, positions };
  return { group, variable: variables[node.index] };
}

/** The parents of a node with the names by which its expressions read them. */
function readBy(model: EngineModel, node: ModelNode) {
  const { nodes } = model.networks[node.network];
  const parents = node.parents.map((parent) => nodes[parent]);
  const names = new Map<string, number>();
  parents.forEach(({ id }, position) => {
    if (!names.has(id)) names.set(id, position);
  });
  for (const [name, position] of node.passed) {
    const link = model.links[position];
    if (!link.inside || !passesDistribution(link)) continue;
    const source = model.networks[link.sourceNetwork].nodes[link.sourceNode];
    if (!parents.includes(source)) parents.push(source);
    names.set(name, parents.indexOf(source));
  }
  // Builders draw from the laws of other nodes, which must then be known before.
  for (const id of node.table.kind === 'expressions' ? node.table.expressions.flatMap(lawNodesOf) : []) {
    const position = model.networks[node.network].positions.get(id);
    if (names.has(id) || position === undefined) continue;
    names.set(id, parents.push(nodes[position]) - 1);
  }
  return { parents, names };
}

/** The source of each node that a link joins to it, without the links that would close a circle. */
function joinsOf(model: EngineModel, nodes: ModelNode[]) {
  const joins = new Map<ModelNode, ModelNode>();
  for (const node of nodes) {
    const link = node.fedBy === undefined ? undefined : model.links[node.fedBy];
    if (!link?.inside || !passesDistribution(link)) continue;
    const source = model.networks[link.sourceNetwork].nodes[link.sourceNode];
    let end: ModelNode | undefined = source;
    while (end && end !== node) end = joins.get(end);
    if (!end) joins.set(node, source);
  }
  return joins;
}

/** The node whose variable this one is: itself, or the far end of the links that join it to others. */
function homeOf(joins: ReadonlyMap<ModelNode, ModelNode>, node: ModelNode): ModelNode {
  let home = node;
  for (let source = joins.get(home); source && sameValues(home, source); source = joins.get(home))
    home = source;
  return home;
}

/** Whether both nodes have the same states, or none, so that one variable serves both. */
export function sameValues(a: ModelNode, b: ModelNode) {
  if (a.type !== b.type) return false;
  if (!a.states || !b.states) return !a.states && !b.states;
  const places = namesakes(a.states, b.states);
  if (places) return places.every((place, i) => place === i);
  // The two states of a Boolean node and the levels of a ranked one agree by position when they are called differently.
  const named = a.type === 'Boolean' || a.type === 'Ranked';
  return named && a.states.labels.length === b.states.labels.length;
}

/** The position of each state's namesake, where both nodes have the same labels in any order. */
export function namesakes(a: NodeStates, b: NodeStates): number[] | undefined {
  const [own, others] = [a, b].map(({ labels }) => labels.map((label) => label.trim()));
  const places = own.map((label) => others.indexOf(label));
  const all = own.length === others.length && new Set(places).size === own.length;
  return all && !places.includes(-1) ? places : undefined;
}

/** Parents before children; otherwise the order of the model. */
function parentsFirst(heads: ModelNode[], sourcesOf: (node: ModelNode) => ModelNode[]): ModelNode[] {
  const order: ModelNode[] = [];
  const state = new Map<ModelNode, 'open' | 'done'>();
  for (const head of heads) {
    // A stack of its own: chains of thousands of nodes are usual in written-out series.
    const path = [{ node: head, sources: sourcesOf(head), next: 0 }];
    if (state.has(head)) continue;
    state.set(head, 'open');
    while (path.length) {
      const top = path[path.length - 1];
      const source = top.sources[top.next++];
      if (!source) {
        state.set(top.node, 'done');
        order.push(top.node);
        path.pop();
      } else if (state.get(source) === 'open') {
        const circle = path
          .slice(path.findIndex(({ node }) => node === source))
          .map(({ node }) => `“${node.name}”`);
        throw new Refusal(`The links make a circle, so nothing can be calculated: ${circle.join(', ')}.`);
      } else if (!state.has(source)) {
        state.set(source, 'open');
        path.push({ node: source, sources: sourcesOf(source), next: 0 });
      }
    }
  }
  return order;
}
