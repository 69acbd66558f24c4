import { sanitizeIdentifier } from '../../../common/document/identifiers';
import { modelText } from '../turn/modelText';
import { textOf } from '../turn/toolArguments';
import type {
  AssistantTool,
  AssistantTurnState,
  EditOutcome,
  ToolArguments,
  ToolContext,
  ToolStep,
} from '../turn/toolTypes';
import { editOperationSchema } from './editOperationSchema';
import { describeEditOperation, NODE_FIELDS, takesAway } from './editOperations';
import { findNetworkForTool, findNodeInNetwork, nodeForUser } from './nodeLookup';

const MOST_OPERATIONS = 30;
/** So many operations a question names, and all that take something away. */
const NAMED_OPERATIONS = 4;

const REPAIR =
  'These problems are new since the change. Fix them with one more edit_model call, or explain them to the user.';
const NO_MORE_REPAIR =
  'Problems remain. Do not edit again in this answer: tell the user what is wrong, and that one Undo takes back the whole change.';

export const newModelTool: AssistantTool = {
  name: 'new_model',
  description:
    'Start a new, empty model with one network, in place of the open one, to build a model the user describes. Then add its nodes, links and tables with edit_model. The user is asked first.',
  parameters: {
    type: 'object',
    properties: {
      network_name: {
        type: 'string',
        maxLength: 120,
        description: 'The network’s name, e.g. "Supplier delay risk".',
      },
    },
    required: ['network_name'],
  },
  permission: 'edit',
  describe: ({ network_name }) => `start a new model, "${modelText(textOf(network_name))}"`,
  precheck(_, context) {
    if (!context.calculating()) return undefined;
    return { error: 'A calculation is running. Tell the user to wait or stop it.' };
  },
  mustAsk(_, context) {
    if (!context.unsavedChanges()) return undefined;
    return 'The open model has unsaved changes. The new model replaces it, and those changes are lost unless it is saved first.';
  },
  async run({ network_name }, context, turn) {
    const started = await context.newModel(textOf(network_name));
    if ('error' in started) return started;
    const { name } = started;
    turn.changes.push(`started a new model with the network "${name}"`);
    return {
      ok: true,
      network: name,
      note: 'The model is empty. Add the nodes, links and tables with edit_model.',
    };
  },
};

export const editModelTool: AssistantTool = {
  name: 'edit_model',
  description: [
    'Change the open model with a list of operations, applied in order in one network (the active one unless named). The user is asked first; all changes in one answer are one undo step.',
    'Operations: add_node (name, type, optional states, optional simulation), rename_node, delete_node, set_type, set_states (discrete nodes), add_link and remove_link (parent, child), set_expression (node, expression), set_partitioned (node, partition_by, expressions), set_table (node, probabilities), set_description (node, text).',
    'Expressions name other nodes by id (get_node and get_model_summary give ids; add_node returns the new id). Check distribution names and parameter order with lookup_function.',
    'set_partitioned: one expression per combination of the partition parents’ states, the last parent varying fastest. set_table: one row per parent combination in the same order (one row fills every column), each row one number per state; rows are normalised. States stand in the order in which the same call gives them, else in that of get_node.',
    'The result says how each operation went and lists any problems the change introduced. If there are problems, you have one more call to fix them; then tell the user.',
  ].join(' '),
  parameters: {
    type: 'object',
    properties: {
      network: {
        type: 'string',
        maxLength: 200,
        description: 'The network, by name or id. Leave out for the active one.',
      },
      operations: { type: 'array', items: editOperationSchema, maxItems: MOST_OPERATIONS },
    },
    required: ['operations'],
  },
  permission: 'edit',
  describe(args, context) {
    const losses = lossesIn(args, context);
    const steps = stepsOf(args, context, losses);
    const named = steps.slice(0, Math.max(losses.length, NAMED_OPERATIONS));
    const more = steps.length - named.length;
    return `change the model: ${named.map(({ text }) => text).join('; ')}${more ? `; and ${more} more` : ''}`;
  },
  steps: (args, context) => stepsOf(args, context),
  precheck(args, context, turn) {
    const network = textOf(args.network);
    const refusals: [() => boolean, string][] = [
      [() => !context.model(), 'No model is open. Start one with new_model.'],
      [
        () => context.usageMode() === 'use',
        'The model is open for use only, so it cannot be changed. The user can switch to Build at the top.',
      ],
      [
        () => context.usageMode() === 'analyse',
        'The model is shown as a data analysis, where the user would not see its networks change. They can switch to Build at the top.',
      ],
      [
        () => context.calculating(),
        'A calculation is running; the model cannot change until it ends. Tell the user to wait or stop it.',
      ],
      [
        () => turn.editBlocked,
        'Problems remained after the repair attempt. Do not edit again in this answer: tell the user what is wrong.',
      ],
      [() => !findNetworkForTool(context, network), `There is no network called "${network}".`],
      [() => !operationsOf(args).length, 'Give at least one operation.'],
    ];
    const refusal = refusals.find(([applies]) => applies());
    return refusal && { error: refusal[1] };
  },
  run(args, context, turn) {
    const network = findNetworkForTool(context, args.network)!;
    const { outcomes, problems, ...edited } = context.applyEdits(operationsOf(args), network.id);
    const succeeded = outcomes.filter(({ ok }) => ok);
    turn.changes.push(...succeeded.flatMap(({ done }: EditOutcome) => (done as string | undefined) ?? []));
    if (succeeded.some(({ op }) => op === 'add_node')) turn.layoutNetworks.add(network.id);
    return {
      network: edited.network,
      applied: succeeded.length,
      failed: outcomes.length - succeeded.length,
      operations: outcomes,
      problems: problems.length ? problems : 'none',
      ...(problems.length && { note: repairNote(turn) }),
    };
  },
};

/** The language model may mend once in an answer what its edit made wrong. */
function repairNote(turn: AssistantTurnState): string {
  if (turn.repairUsed) turn.editBlocked = true;
  turn.repairUsed = true;
  return turn.editBlocked ? NO_MORE_REPAIR : REPAIR;
}

function operationsOf({ operations }: ToolArguments): ToolArguments[] {
  return operations as ToolArguments[];
}

/** First what takes something away, so that nothing hides it. */
function stepsOf(args: ToolArguments, context: ToolContext, losses = lossesIn(args, context)): ToolStep[] {
  const others = operationsOf(args).filter((each) => !losses.includes(each));
  const network = findNetworkForTool(context, args.network);
  return [...losses, ...others].map((operation) => ({
    op: String(operation.op),
    text: describeEditOperation(operation, (reference) => nodeForUser(context, reference, network)),
  }));
}

/** The operations that take something from what was there before. A node that the same call adds has nothing to lose. */
function lossesIn(args: ToolArguments, context: ToolContext): ToolArguments[] {
  const operations = operationsOf(args);
  const network = findNetworkForTool(context, args.network);
  const namesGivenBy = (op: string) =>
    operations.filter((each) => each.op === op).map(({ name }) => idOfName(name));
  const added = namesGivenBy('add_node');
  const renamed = namesGivenBy('rename_node');
  const isNew = (reference: unknown) => {
    const id = idOfName(reference);
    const isOld = renamed.includes(id) || (network && findNodeInNetwork(network, textOf(reference)));
    return added.includes(id) && !isOld;
  };
  return operations.filter(
    (each) => takesAway(each) && !NODE_FIELDS.some((field) => each[field] && isNew(each[field])),
  );
}

/** A new node may be named by the id that it will have. */
const idOfName = (name: unknown) => sanitizeIdentifier(textOf(name), 'n_').toLowerCase();
