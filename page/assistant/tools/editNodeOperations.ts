/*
 * Carries out the edits that act on a node itself: adding, renaming and deleting it, and setting
 * its type, states and description. An existing node is looked up first, then the store is called,
 * and then the network is read again to see whether the change is there. State names go through
 * `writeStates`, which also records in `given` the order that the call used. The table operations
 * of the same call read that map, so an edit that makes an entry outdated has to remove it.
 */
import { booleanStatesOrder, reservedBooleanStatesProblem } from '../../../common/document/booleanStates';
import type { NodeType } from '../../../common/document/documentTypes';
import { isReservedName, sanitizeIdentifier, uniqueIdentifier } from '../../../common/document/identifiers';
import { NODE_TYPES, STATE_PRESETS } from '../../model/document/nodeTypes';
import { useModelStore } from '../../model/store/modelStore';
import { textOf, textsOf } from '../turn/toolArguments';
import type { ToolArguments } from '../turn/toolTypes';
import {
  type Edited,
  EditRefusal,
  ensure,
  type GivenStates,
  namedNode,
  networkNow,
  nodeNow,
  statesOf,
} from './editReading';
import { findNodeInNetwork, labelOf } from './nodeLookup';

export function addNode(operation: ToolArguments, networkId: string, given: GivenStates): Edited {
  const name = textOf(operation.name);
  ensure(name, 'A new node needs a name.');
  // A lookup that answers with an error counts as found too, so the name is refused then as well.
  ensure(!findNodeInNetwork(networkNow(networkId), name), `There is already a node called "${name}".`);
  const type = typeOf(operation.type ?? 'Labelled');
  const { canSimulate, discrete } = NODE_TYPES[type];
  // Without the field the type decides: a ContinuousInterval node becomes a simulation node, and
  // with `false` it doesn't. A Labelled node with `true` is refused below, before anything is
  // added.
  const simulated = operation.simulation ?? canSimulate;
  ensure(
    canSimulate || !simulated,
    `A ${type} node cannot be a simulation node; only ContinuousInterval and IntegerInterval can.`,
  );

  const store = useModelStore.getState();
  const added = simulated ? store.addSimulationNode({ name }) : store.addNode({ name });
  ensure(added, 'Nodes cannot be added to this network (it is generated, or locked).');
  // From here on only this id may be used, since the one that `added` holds may be gone.
  const id = withIdOfName(added, name, networkId);
  store.changeNodeType(id, type, networkId);
  // No list of functions opens for a node that nobody is drawing.
  store.markExprNodeChosen(id);

  const states = textsOf(operation.states);
  const noteOfStates = () =>
    discrete
      ? statesNote(id, states, networkId, given)
      : 'States were not set: a numeric node takes its states from its range.';
  // Making the note is what writes the states, so the node must be read after this line and not
  // before.
  const note = states.length ? noteOfStates() : undefined;
  const node = nodeNow(networkId, id);
  return {
    done: `added node "${name}" (${node?.configuration.type}${simulated ? ', simulation' : ''})`,
    id,
    ...(!simulated && { states: statesOf(node) }),
    ...(note && { note }),
  };
}

export function renameNode(operation: ToolArguments, networkId: string): Edited {
  const node = namedNode(networkId, operation.node);
  const name = textOf(operation.name);
  ensure(name, 'Give the new name.');
  useModelStore.getState().renameNode(node.id, name, networkId);
  ensure(nodeNow(networkId, node.id)?.name === name, 'The node was not renamed.');
  return { done: `renamed "${labelOf(node)}" to "${name}"`, id: node.id };
}

export function deleteNode(operation: ToolArguments, networkId: string, given: GivenStates): Edited {
  const node = namedNode(networkId, operation.node);
  useModelStore.getState().deleteNodes([node.id]);
  ensure(!nodeNow(networkId, node.id), 'The node was not deleted (this network is generated, or locked).');
  // A node added later in the same call may take the freed id, and must not inherit these states.
  given.delete(node.id);
  return { done: `deleted node "${labelOf(node)}"` };
}

export function setType(operation: ToolArguments, networkId: string, given: GivenStates): Edited {
  const node = namedNode(networkId, operation.node);
  const type = typeOf(operation.type);
  const label = labelOf(node);
  if (node.configuration.type === type)
    return { states: statesOf(node), note: `"${label}" already is ${type}. Nothing was changed.` };
  useModelStore.getState().changeNodeType(node.id, type, networkId);
  const changed = nodeNow(networkId, node.id);
  ensure(changed?.configuration.type === type, 'The type was not changed.');
  // The states that the call gave belonged to the former type. Left here, they would make a later
  // `set_table` of this call be refused or read in an outdated order.
  given.delete(node.id);
  // `node` was looked up before the change, so this asks whether its old table had kept something
  // for the new type.
  const isBack = !!node.configuration.table?.formerTypes?.[type];
  return {
    done: `made "${label}" ${type}`,
    states: statesOf(changed),
    note: isBack
      ? 'It has the states and the table again that it had as that type.'
      : 'Its states and table were reset to the type’s defaults.',
  };
}

export function setStates(operation: ToolArguments, networkId: string, given: GivenStates): Edited {
  const node = namedNode(networkId, operation.node);
  const label = labelOf(node);
  const { type } = node.configuration;
  ensure(NODE_TYPES[type].discrete, `"${label}" is ${type}: only discrete nodes take named states here.`);
  const note = writeStates(node.id, textsOf(operation.states), networkId, given);
  return {
    done: `set the states of "${label}"`,
    states: statesOf(nodeNow(networkId, node.id)),
    ...(note && { note }),
  };
}

export function setDescription(operation: ToolArguments, networkId: string): Edited {
  const node = namedNode(networkId, operation.node);
  const text = textOf(operation.text);
  useModelStore.getState().setNodeNotes(networkId, node.id, text);
  // A missing description equals an empty text, so clearing one passes.
  ensure((nodeNow(networkId, node.id)?.description ?? '') === text, 'The description was not set.');
  return { done: `described "${labelOf(node)}"` };
}

function typeOf(value: unknown): NodeType {
  const type = textOf(value);
  // An own key is asked for, so that an inherited name such as "toString" is no type.
  ensure(Object.hasOwn(NODE_TYPES, type), `There is no node type "${type}".`);
  return type as NodeType;
}

/** Gives a new node an id that says its name, and answers the id that it has then. */
function withIdOfName(id: string, name: string, networkId: string): string {
  // Expressions can't read a reserved name; the id that the store chose serves as well.
  if (isReservedName(sanitizeIdentifier(name, 'n_'))) return id;
  // The node itself is left out, or its own present id would count as taken and force a different
  // one.
  const others = networkNow(networkId).nodes.filter((node) => node.id !== id);
  const wanted = uniqueIdentifier(name, new Set(others.map((node) => node.id)), 'n_');
  useModelStore.getState().changeNodeId(id, wanted, networkId);
  return nodeNow(networkId, wanted) ? wanted : id;
}

/** A new node is there also when it can't have the states that were given; the note then says why. */
function statesNote(
  nodeId: string,
  states: string[],
  networkId: string,
  given: GivenStates,
): string | undefined {
  try {
    return writeStates(nodeId, states, networkId, given);
  } catch (refusal) {
    // Only a refusal becomes a note. Any other failure goes on up and makes the whole operation
    // fail, though the node has been added by then.
    if (refusal instanceof EditRefusal) return `The states were not set. ${refusal.message}`;
    throw refusal;
  }
}

/**
 * Takes over the spelling of a Boolean preset, but keeps the order given: if a preset has the
 * labels No and Yes, "yes", "NO" becomes "Yes", "No". A name that the preset lacks drops out of
 * the list, so an equal length means that all names were found; otherwise the names stay as typed.
 */
function spelledAsPreset(names: string[]): string[] {
  const spelled = Object.values(STATE_PRESETS.Boolean).map((labels) =>
    names.flatMap((name) => labels.find((label) => label.toLowerCase() === name.toLowerCase()) ?? []),
  );
  return spelled.find(({ length }) => length === names.length) ?? names;
}

/** Answers a note when the states stand in another order than they were given. */
function writeStates(
  nodeId: string,
  states: string[],
  networkId: string,
  given: GivenStates,
): string | undefined {
  const isBoolean = nodeNow(networkId, nodeId)?.configuration.type === 'Boolean';
  const typed = states.filter((each) => each);
  const names = isBoolean ? spelledAsPreset(typed) : typed;
  // Recorded before the checks on purpose. When the states are refused, a later table of the same
  // call finds here names that the node doesn't have, and `statesAsGiven` refuses it instead of
  // filling numbers under the wrong states.
  given.set(nodeId, names);
  ensure(names.length > 1, 'Give at least two states.');
  // Case doesn't tell states apart: "High" and "high" are refused.
  ensure(new Set(names.map((each) => each.toLowerCase())).size === names.length, 'State names must differ.');
  ensure(!isBoolean || names.length === 2, 'A Boolean node has exactly two states.');
  const ordered = isBoolean ? booleanStatesOrder(names) : names;
  const isPreset = Object.values(STATE_PRESETS.Boolean).some((labels) => labels.join() === ordered.join());
  const refusal =
    isBoolean && !isPreset && reservedBooleanStatesProblem(ordered, statesOf(nodeNow(networkId, nodeId)));
  // The message is evaluated even when there is no refusal, hence the empty text.
  ensure(!refusal, refusal || '');
  // The store gets the names in the order of the call and is expected to arrive at `ordered` by
  // itself; the comparison below, which minds the order, fails if it doesn't.
  useModelStore.getState().setNodeStates(nodeId, names, networkId);
  const written = statesOf(nodeNow(networkId, nodeId));
  ensure(
    written.join('\n') === ordered.join('\n'),
    'The states were not set (this network is generated, or locked).',
  );
  if (isBoolean && !isPreset) return `Of its two states "${ordered[1]}" counts as true.`;
  // For a type other than Boolean `ordered` is the very same array, so no note is given.
  return ordered === names
    ? undefined
    : `Its states stand in the order ${ordered.join(', ')}. This call may still give its numbers in the order in which it gave the states.`;
}
