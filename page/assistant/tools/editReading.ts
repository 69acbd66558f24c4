import type { Network, Node } from '../../../common/document/documentTypes';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { textOf } from '../turn/toolArguments';
import { findNodeInNetwork } from './nodeLookup';

// What the operations of an edit share. Each acts on the store, and reads back whether the store did it.

/** What an operation did. */
export interface Edited {
  /** In the past tense; missing when there was nothing to change. */
  done?: string;
  id?: string;
  states?: string[];
  note?: string;
}

/** Why an operation was not done; `help` lists what to choose from. */
export class EditRefusal extends Error {
  constructor(
    message: string,
    readonly help: Record<string, string[]> = {},
  ) {
    super(message);
  }
}

/** Ends the operation with the message unless all is as it must be. */
export function ensure(isSo: unknown, message: string, help?: Record<string, string[]>): asserts isSo {
  if (!isSo) throw new EditRefusal(message, help);
}

export function networkNow(networkId: string): Network {
  const network = networkById(useModelStore.getState().model, networkId);
  ensure(network, 'The network is no longer in the model.');
  return network;
}

export function nodeNow(networkId: string, nodeId: string): Node | undefined {
  return networkNow(networkId).nodes.find(({ id }) => id === nodeId);
}

export function statesOf(node: Node | undefined): string[] {
  return node?.configuration.states ?? [];
}

/**
 * Node id → its states in the order in which the call gives them. In that order it also gives numbers and expressions,
 * though the store may have another one.
 */
export type GivenStates = Map<string, string[]>;

/**
 * The states of a node, or of a parent, in the order that the call means. It has given numbers for others when it could
 * not set its states.
 */
export function statesAsGiven(id: string, states: string[], given: GivenStates): string[] {
  const told = given.get(id);
  if (!told) return states;
  const isSame = told.length === states.length && told.every((state) => states.includes(state));
  ensure(isSame, `This call gives "${id}" other states than it has: ${states.join(', ')}.`);
  return told;
}

/** The node that a field names. */
export function namedNode(networkId: string, reference: unknown, word = 'node'): Node {
  const text = textOf(reference);
  ensure(text, `Say which ${word}.`);
  const found = findNodeInNetwork(networkNow(networkId), text);
  ensure(found, `There is no ${word} called "${text}" in this network.`);
  if ('error' in found) throw new EditRefusal(found.error);
  return found.node;
}
