import { modelText } from '../turn/modelText';
import { textOf } from '../turn/toolArguments';
import type { EditOutcome, ToolArguments } from '../turn/toolTypes';
import { addLink, removeLink } from './editLinkOperations';
import { addNode, deleteNode, renameNode, setDescription, setStates, setType } from './editNodeOperations';
import { type Edited, EditRefusal, ensure, type GivenStates } from './editReading';
import { setExpression, setPartitioned, setTable } from './editTableOperations';

interface EditOperation {
  apply(operation: ToolArguments, networkId: string, given: GivenStates): Edited;
  /** Before it runs, for the user. */
  describe(field: (name: string) => string): string;
  /** What the node or the network had is gone afterwards. */
  takesAway?: true;
}

/** These name a node that is there. */
export const NODE_FIELDS = ['node', 'parent', 'child'];

/** What an edit may consist of, in the order in which the language model is told of it. */
export const EDIT_OPERATIONS: Readonly<Record<string, EditOperation>> = {
  add_node: { apply: addNode, describe: (field) => `add node ${field('name')}` },
  rename_node: { apply: renameNode, describe: (field) => `rename ${field('node')} to ${field('name')}` },
  delete_node: { apply: deleteNode, describe: (field) => `delete node ${field('node')}`, takesAway: true },
  set_type: {
    apply: setType,
    describe: (field) => `make ${field('node')} ${field('type')}`,
    takesAway: true,
  },
  set_states: {
    apply: setStates,
    describe: (field) => `set the states of ${field('node')}`,
    takesAway: true,
  },
  add_link: { apply: addLink, describe: (field) => `link ${field('parent')} → ${field('child')}` },
  remove_link: {
    apply: removeLink,
    describe: (field) => `remove the link ${field('parent')} → ${field('child')}`,
    takesAway: true,
  },
  set_expression: { apply: setExpression, describe: (field) => `set the expression of ${field('node')}` },
  set_partitioned: { apply: setPartitioned, describe: (field) => `partition ${field('node')}` },
  set_table: {
    apply: setTable,
    describe: (field) => `fill the table of ${field('node')}`,
    takesAway: true,
  },
  set_description: { apply: setDescription, describe: (field) => `describe ${field('node')}` },
};

/**
 * Does one operation in the active network. A refusal is an outcome for the language model, as is any failure. `given`
 * goes from one operation of a call to the next.
 */
export function applyEditOperation(
  operation: ToolArguments,
  networkId: string,
  given: GivenStates,
): EditOutcome {
  const op = String(operation.op);
  try {
    const kind = kindOf(operation);
    ensure(kind, `There is no operation "${op}".`);
    return { op, ok: true, ...kind.apply(operation, networkId, given) };
  } catch (failure) {
    const { message } = failure as Error;
    return { op, ok: false, error: message, ...(failure instanceof EditRefusal && failure.help) };
  }
}

/** `nodeName` gives a node that an operation names the name that the user knows. */
export function describeEditOperation(
  operation: ToolArguments,
  nodeName: (reference: unknown) => string,
): string {
  const field = (name: string) =>
    NODE_FIELDS.includes(name) ? nodeName(operation[name]) : modelText(textOf(operation[name]));
  return kindOf(operation)?.describe(field) ?? String(operation.op);
}

export function takesAway(operation: ToolArguments): boolean {
  return !!kindOf(operation)?.takesAway;
}

function kindOf({ op }: ToolArguments): EditOperation | undefined {
  return Object.hasOwn(EDIT_OPERATIONS, String(op)) ? EDIT_OPERATIONS[String(op)] : undefined;
}
