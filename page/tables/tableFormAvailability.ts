/*
 * Decides which table forms suit a node and words the reason for each that does not. The function
 * obstacles gives every form either a reason or a falsy value, and tableFormAvailability turns
 * that one record into both of its results, so a form is available exactly when it has no reason.
 */
import type { Network, Node } from '../../common/document/documentTypes';
import { isSimulationNode, stateCount } from '../../common/document/nodePredicates';
import { INTERVAL_TYPES, isCategoricalType } from '../../common/document/nodeTypeClasses';
import { partitionableParents } from '../../common/document/parentCombinations';
import type { TableForm } from '../../common/document/tableTypes';
import type { FunctionsMeta } from '../../common/routes/functionTypes';
import { booleanParents } from '../model/tables/booleanFunctions';
import { isRankedWithParents } from '../model/tables/rankedTables';
import { classifyTableForm } from '../model/tables/tableForm';

interface TableFormAvailability {
  available: Record<TableForm, boolean>;
  /** Why a form that is not available doesn't fit the node. */
  why: Partial<Record<TableForm, string>>;
}

/** Which forms the node's table may take. Without the engine's catalogue every expression counts as offered. */
export function tableFormAvailability(
  network: Network | undefined,
  node: Node,
  functionsMeta: FunctionsMeta | null,
): TableFormAvailability {
  const why = obstacles(network, node, functionsMeta);
  // The keys include forms without an obstacle, since their falsy values are still properties;
  // available therefore covers every form, while why keeps only the refused ones.
  const forms = Object.keys(why) as TableForm[];
  return {
    available: Object.fromEntries(forms.map((form) => [form, !why[form]])) as Record<TableForm, boolean>,
    why: Object.fromEntries(forms.flatMap((form) => (why[form] ? [[form, why[form]]] : []))),
  };
}

function obstacles(
  network: Network | undefined,
  node: Node,
  functionsMeta: FunctionsMeta | null,
): Record<TableForm, string | undefined | false> {
  const { type } = node.configuration;
  const simulated = isSimulationNode(node);
  const { simParent } = classifyTableForm(network, node);
  // With a catalogue, a node type that it does not list counts as not offered.
  const offered = (tableType: string) =>
    !functionsMeta || !!functionsMeta.nodeTypes[type]?.tableTypes?.includes(tableType);
  // The node's own simulation is named before a parent's. If neither applies the value is falsy
  // and drops out of the chains below.
  const simulation = simulated
    ? 'it is a simulation node, whose table is always an expression'
    : simParent && 'a parent is a simulation node, so its table has to be an expression';
  const noStates = stateCount(node) === 0 && 'it has no states yet';
  // In each chain of alternatives the first reason that holds is the one shown, so their order
  // sets the wording. A ContinuousInterval node with a simulated parent is told for asymmetric
  // that it is continuous, not that its parent is simulated. Rules look only at the node's own
  // simulation, so a simulated parent does not rule them out.
  return {
    manual: simulation,
    expression: !offered('Expression') && `the engine offers no expression for a ${type} node`,
    partitioned: offered('Partitioned')
      ? !(network && partitionableParents(network, node).length) &&
        'a partitioned expression is split by the states of a discrete parent (Labelled, Boolean, Ranked or Discrete real, not simulated), and this node has none'
      : `the engine offers no partitioned expression for a ${type} node`,
    asymmetric:
      (isRankedWithParents(network, node) && 'a Ranked node with parents is its expression') ||
      ((INTERVAL_TYPES.includes(type) || simulated) && 'it is a continuous node') ||
      simulation ||
      noStates,
    boolean:
      (type !== 'Boolean' && 'only a Boolean node can be a Boolean function') ||
      simulation ||
      (!(network && booleanParents(network, node).length) && 'it needs at least one Boolean parent'),
    rules: isCategoricalType(node)
      ? (simulated && 'it is a simulation node') || noStates
      : 'decision rules are for discrete nodes',
  };
}
