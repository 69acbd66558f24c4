/*
 * Describes to the language model what one edit operation may look like. All operations share one
 * flat object in which only `op` is required; whether the other fields fit is checked by the
 * operation that reads them. The names of the operations are taken from the table that runs them,
 * so an entry added there is offered here too. The limit on expressions and rows is the constant
 * that the table operations check against.
 */
import { NODE_TYPE_ORDER } from '../../model/document/nodeTypes';
import type { ToolSchema } from '../turn/toolTypes';
import { EDIT_OPERATIONS } from './editOperations';
import { MOST_COLUMNS } from './editTableOperations';

/**
 * A text field for a name or an id. The description may be missing, as for the items of
 * `partition_by`, where the list itself carries it.
 */
const name = (description?: string): ToolSchema => ({ type: 'string', maxLength: 200, description });

/** One operation of an edit. Which of the fields it reads, their descriptions say. */
export const editOperationSchema: ToolSchema = {
  type: 'object',
  properties: {
    op: { type: 'string', enum: Object.keys(EDIT_OPERATIONS) },
    node: name('The node acted on, by name or id.'),
    name: name('add_node, rename_node: the name.'),
    type: { type: 'string', enum: NODE_TYPE_ORDER, description: 'add_node, set_type.' },
    simulation: {
      type: 'boolean',
      description:
        'add_node: ContinuousInterval and IntegerInterval nodes are simulation nodes (the engine sets their ranges) unless this is false.',
    },
    states: {
      type: 'array',
      items: { type: 'string', maxLength: 120 },
      maxItems: 40,
      description: 'add_node, set_states: state names, for discrete nodes.',
    },
    parent: name('add_link, remove_link.'),
    child: name('add_link, remove_link.'),
    expression: { type: 'string', description: 'set_expression.' },
    partition_by: {
      type: 'array',
      items: name(),
      maxItems: 4,
      description: 'set_partitioned: the discrete parents to partition on.',
    },
    expressions: {
      type: 'array',
      items: { type: 'string' },
      maxItems: MOST_COLUMNS,
      description: 'set_partitioned: one expression per combination of the partition parents’ states.',
    },
    probabilities: {
      type: 'array',
      items: { type: 'array', items: { type: 'number', minimum: 0 }, maxItems: 40 },
      maxItems: MOST_COLUMNS,
      description: 'set_table: one row per column of the table, each row one number per state.',
    },
    text: {
      type: 'string',
      maxLength: 1000,
      description: 'set_description: what the node means, in a sentence or two.',
    },
  },
  required: ['op'],
};
