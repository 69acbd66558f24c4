import { isTrueFirstBoolean, trueStateIndex } from '../../../common/document/booleanStates';
import type { Network, Node } from '../../../common/document/documentTypes';
import { stateCount } from '../../../common/document/nodePredicates';
import { isDiscreteNode, isNumericNodeType } from '../../../common/document/nodeTypeClasses';
import { nodeParents, type ParentEntry } from '../../../common/document/parentCombinations';
import type { ConditionTree, DecisionRulesSpec } from '../../../common/document/tableTypes';
import { laggedParentText, latestEarlierSteps } from '../dynamic/lagRules';
import { type ParentInfo, ruleConditionGroup, type TrueStates } from './conditionTrees';

// What rules may test, and edits of a condition. A path names a part of it: the positions from the root down.

/** The parents whose states rules may test. */
export function discreteParents(network: Network, node: Node): ParentEntry[] {
  return discreteParentNodes(network, node).map(({ id, name, configuration }) => ({
    id,
    name,
    states: configuration.states!,
  }));
}

/** The parents that rules may compare with numbers; `text` is how an expression reads them. */
export function numericParents(network: Network, node: Node): { id: string; name: string; text: string }[] {
  const steps = latestEarlierSteps(network, node.id);
  return nodeParents(network, node)
    .filter(({ configuration }) => isNumericNodeType(configuration.type))
    .map(({ id, name }) => ({ id, name, text: laggedParentText(id, steps.get(id) ?? 0) }));
}

export function discreteParentInfo(network: Network, node: Node): ParentInfo {
  const steps = latestEarlierSteps(network, node.id);
  return new Map(
    discreteParentNodes(network, node).map(({ id, configuration: { type, states } }) => [
      id,
      { id, type, states: states!, lag: steps.get(id) },
    ]),
  );
}

export function booleanParentTrueStates(network: Network, node: Node): TrueStates {
  const parents = [...discreteParentInfo(network, node).values()];
  return new Map(
    parents
      .filter(({ type, states }) => type === 'Boolean' && states.length === 2)
      .map(({ id, states }) => [id, states[trueStateIndex(states)]]),
  );
}

export function trueFirstBooleanParents(network: Network, node: Node): string[] {
  return [...discreteParentInfo(network, node).values()]
    .filter(({ type, states }) => type === 'Boolean' && isTrueFirstBoolean(states))
    .map(({ id }) => id);
}

/** Those of the nodes that the expression compares with "True" or "False". */
export function parentsComparedToBoolean(expression: string | undefined, ids: string[]): string[] {
  const compared = [...(expression ?? '').matchAll(/(?<!\w)(\w+)\s*[=!]=\s*"(?:True|False)"/g)];
  return ids.filter((id) => compared.some(([, found]) => found === id));
}

export function conditionAt(tree: ConditionTree, path: number[]): ConditionTree | undefined {
  const [position, ...rest] = path;
  if (position === undefined) return tree;
  const child = tree.kind === 'group' ? tree.children[position] : undefined;
  return child && conditionAt(child, rest);
}

/** The tree with the part at the path changed; the same tree when there is none. */
export function updateConditionAt(
  tree: ConditionTree,
  path: number[],
  change: (part: ConditionTree) => ConditionTree,
): ConditionTree {
  return path.length ? replaceAt(tree, path, (part) => [change(part)]) : change(tree);
}

export function removeConditionAt(tree: ConditionTree, path: number[]): ConditionTree {
  return replaceAt(tree, path, () => []);
}

export function addConditionAt(tree: ConditionTree, path: number[], child: ConditionTree): ConditionTree {
  return updateConditionAt(tree, path, (part) =>
    part.kind === 'group' ? { ...part, children: [...part.children, child] } : part,
  );
}

/** The tree with the children of a group in the group's place. */
export function ungroupConditionAt(tree: ConditionTree, path: number[]): ConditionTree {
  return replaceAt(tree, path, (part) => (part.kind === 'group' ? part.children : [part]));
}

/** Whether the rules say more than one flat list of tests can. */
export function rulesNeedTree({ rules }: DecisionRulesSpec): boolean {
  return (
    rules.length > 1 ||
    rules.map(ruleConditionGroup).some(({ negate, children }) => {
      return negate || children.some(({ kind }) => kind === 'group');
    })
  );
}

export function rulesHaveDistribution({ rules, otherwise }: DecisionRulesSpec): boolean {
  return [otherwise, ...rules.map(({ outcome }) => outcome)].some(({ kind }) => kind === 'dist');
}

function discreteParentNodes(network: Network, node: Node) {
  return nodeParents(network, node).filter((parent) => isDiscreteNode(parent) && stateCount(parent) > 0);
}

/** The tree with the part at the path replaced in its group; the root, which has none, stays. */
function replaceAt(
  tree: ConditionTree,
  path: number[],
  parts: (part: ConditionTree) => ConditionTree[],
): ConditionTree {
  const [position, ...rest] = path;
  const child = tree.kind === 'group' && position !== undefined ? tree.children[position] : undefined;
  if (tree.kind !== 'group' || !child) return tree;
  const replaced = rest.length ? [replaceAt(child, rest, parts)] : parts(child);
  if (replaced.length === 1 && replaced[0] === child) return tree;
  return { ...tree, children: tree.children.toSpliced(position, 1, ...replaced) };
}
