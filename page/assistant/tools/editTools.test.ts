/*
 * Drives edit_model and new_model against the model store and checks both what the tools answer
 * and what the store then holds. Before each test a linked model is opened, with a tool context
 * and a turn state to go with it. The edit helper passes a list of operations through precheck and
 * then run, and the tests read the result beside the store. The turn is shared by the calls of a
 * test, because the changes made and the one permitted repair are counted across them. What the
 * user is asked beforehand is tested without running anything, through describe, steps and
 * mustAsk.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type { Model, Node } from '../../../common/document/documentTypes';
import { ANALYSIS_DATA } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import { linkedModel, yesNoNode } from '../../model/store/testing/storeFixture';
import { beginTurn, createToolContext } from '../turn/toolContext';
import { newTurnState, type ToolArguments, type ToolContext, type ToolResult } from '../turn/toolTypes';
import { editModelTool, newModelTool } from './editTools';

/**
 * Taken once, before a test touches the store. setState merges, so putting these fields back
 * undoes what a test set, such as usageMode, calculating or showWelcome, and the tests do not
 * depend on their order.
 */
const start = useModelStore.getState();
let context: ToolContext;
let turn = newTurnState();

/**
 * A test may call this again to swap the model that beforeEach opened. It then also gets a new
 * context and a new turn, so neither recorded changes nor a used repair carry over.
 */
function open(changes: Partial<Model> = {}) {
  const model = linkedModel(changes);
  useModelStore.setState({
    ...start,
    model,
    showWelcome: false,
    usageMode: 'build',
    activeNetworkId: model.networks[0].id,
    activeCaseId: 'Case 1',
  });
  context = createToolContext(beginTurn());
  turn = newTurnState();
}

beforeEach(() => open());
afterEach(() => useModelStore.setState(start));

/**
 * Keeps the order a caller must keep: precheck first, and run only if it refuses nothing, since
 * run takes it for granted that the network exists. The cast lets tests read operations, but a
 * refused call has just an error. Without a network argument the active one is edited.
 */
function edit(operations: ToolArguments[], network?: string) {
  const args = { operations, ...(network && { network }) };
  const refusal = editModelTool.precheck!(args, context, turn);
  return (refusal ?? editModelTool.run(args, context, turn)) as ToolResult & { operations: ToolResult[] };
}

/**
 * Reads the store afresh at each call, so it shows what the latest edit left. A network that a
 * test keeps in a variable beforehand serves as the old state to compare with.
 */
const networkNow = (id = 'weather') =>
  useModelStore.getState().model.networks.find((each) => each.id === id)!;
const nodeNow = (id: string) => networkNow().nodes.find((each) => each.id === id) as Node;

describe('edit_model', () => {
  it('builds a network in one call, in which later operations use what earlier ones made', () => {
    // The order of the operations matters here: links need both nodes, and the partition on Demand
    // needs the link from Demand to Cost. References work by name in any case ("demand (£)") and
    // by the id that the new node gets ("Demand").
    const result = edit([
      { op: 'add_node', name: 'Demand (£)', states: ['Low', 'High'] },
      { op: 'add_node', name: 'Storm', type: 'Boolean', states: ['True', 'False'] },
      { op: 'add_node', name: 'Cost', type: 'ContinuousInterval' },
      { op: 'add_node', name: 'max', type: 'Ranked' },
      { op: 'add_link', parent: 'Storm', child: 'demand (£)' },
      { op: 'add_link', parent: 'Demand', child: 'Cost' },
      {
        op: 'set_table',
        node: 'Demand',
        probabilities: [
          [1, 3],
          [2, 2],
        ],
      },
      { op: 'set_expression', node: 'Storm', expression: 'False' },
      {
        op: 'set_partitioned',
        node: 'Cost',
        partition_by: ['Demand'],
        expressions: ['Normal(1, 1)', 'Uniform(0, 9)'],
      },
      { op: 'set_description', node: 'Cost', text: ' What it costs. ' },
    ]);

    expect(result).toMatchObject({ network: 'Weather', applied: 10, failed: 0 });
    // Storm is asked for as True, False but stored as False, True, and the note tells so. The node
    // called "max" gets a generated id instead of one made from its name, and a Ranked node
    // without states gets three default ones.
    expect(result.operations.slice(0, 4)).toMatchObject([
      { id: 'Demand', states: ['Low', 'High'], done: 'added node "Demand (£)" (Labelled)' },
      { id: 'Storm', states: ['False', 'True'], note: expect.stringContaining('False, True') },
      { id: 'Cost', done: 'added node "Cost" (ContinuousInterval, simulation)' },
      { id: expect.stringMatching(/^node_\d+$/), states: ['Low', 'Medium', 'High'] },
    ]);
    // The table is stored by state and then by column, while the call gives one row per parent
    // combination. Row [1, 3] belongs to Storm = True, which the call named first, and becomes
    // 0.25 and 0.75. Row [2, 2] becomes 0.5 and 0.5 for Storm = False. As False is stored first,
    // Low holds [0.5, 0.25] and High [0.5, 0.75].
    expect(nodeNow('Demand').configuration.table?.probabilities).toEqual([
      [0.5, 0.25],
      [0.5, 0.75],
    ]);
    // A bare state name is no finished expression for a discrete node, so it is wrapped as a
    // comparison with that label.
    expect(nodeNow('Storm').configuration.table?.expressions).toEqual(['Comparative("False")']);
    expect(nodeNow('Cost')).toMatchObject({
      description: 'What it costs.',
      configuration: { table: { partitions: ['Demand'], expressions: ['Normal(1, 1)', 'Uniform(0, 9)'] } },
    });
    expect(turn.changes).toHaveLength(10);
    // The list of functions opens by itself for these.
    expect(useModelStore.getState().pristineExprNodeIds).toEqual([]);
    // Four nodes were added, but the network is noted once, because layoutNetworks is a set of
    // network ids.
    expect([...turn.layoutNetworks]).toEqual(['weather']);
  });

  it('fails single operations in words that help, and does the others', () => {
    // Two nodes share the name Cost, so a reference by that name is ambiguous and the error must
    // list the ids a and b. Size is a simulated numeric node, which has no states to fill a table
    // for.
    open({
      networks: [
        {
          ...linkedModel().networks[0],
          nodes: [
            ...linkedModel().networks[0].nodes,
            yesNoNode('a', 'Cost'),
            yesNoNode('b', 'Cost'),
            {
              id: 'size',
              name: 'Size',
              configuration: { type: 'ContinuousInterval', simulated: true, states: [] },
            },
          ],
        },
      ],
    });
    const before = networkNow().nodes;
    // Each pair holds an operation and the error it must give, or the whole refusal where the
    // answer also lists valid choices. Wet has two columns, one for each state of Rain. A single
    // row would fill both, so [0, 0] fails for its total and not for its length, while three rows
    // fit neither way. "constructor" is a name that plain objects inherit, so it must not pass for
    // a known operation.
    const refused: [ToolArguments, string | ToolResult][] = [
      [{ op: 'add_node', name: 'RAIN' }, 'There is already a node called "RAIN".'],
      [{ op: 'add_node', name: 'X', simulation: true }, expect.stringContaining('Labelled node cannot be')],
      [{ op: 'delete_node', node: 'cost' }, expect.stringContaining('a, b')],
      [{ op: 'delete_node', node: ' ' }, 'Say which node.'],
      [{ op: 'set_type', node: 'Rain' }, 'There is no node type "".'],
      [{ op: 'add_link', parent: 'wet', child: 'rain' }, 'Linking "Wet" to "Rain" would make a loop.'],
      [{ op: 'remove_link', parent: 'wet', child: 'rain' }, '"Wet" is not a parent of "Rain".'],
      [{ op: 'set_table', node: 'Size', probabilities: [[1]] }, expect.stringContaining('is numeric')],
      [{ op: 'set_table', node: 'Wet', probabilities: [[0, 0]] }, 'A row needs a positive total.'],
      [
        {
          op: 'set_table',
          node: 'Wet',
          probabilities: [
            [1, 2],
            [1, 2],
            [1, 2],
          ],
        },
        { error: expect.any(String), columns: ['Rain = No', 'Rain = Yes'], states: ['No', 'Yes'] },
      ],
      [
        { op: 'set_partitioned', node: 'Wet', partition_by: ['a'], expressions: ['1'] },
        { error: expect.stringContaining('not a discrete parent'), can_partition_on: ['Rain'] },
      ],
      [
        { op: 'set_partitioned', node: 'Wet', partition_by: ['Rain'], expressions: ['"No"'] },
        { error: expect.stringContaining('exactly 2'), combinations: ['Rain = No', 'Rain = Yes'] },
      ],
      [{ op: 'set_states', node: 'Rain', states: ['Low', 'low'] }, 'State names must differ.'],
      [{ op: 'set_states', node: 'Rain', states: ['a', 'b', 'c'] }, 'A Boolean node has exactly two states.'],
      [{ op: 'set_states', node: 'Rain', states: ['off', 'true'] }, expect.stringContaining('is reserved')],
      [{ op: 'constructor' }, 'There is no operation "constructor".'],
    ];
    // The valid rename stands last, which shows that the failures before it do not stop the list.
    const result = edit([
      ...refused.map(([operation]) => operation),
      { op: 'rename_node', node: 'a', name: 'Price' },
    ]);

    expect(result).toMatchObject({ applied: 1, failed: refused.length });
    refused.forEach(([{ op }, error], i) => {
      // A matcher such as expect.stringContaining is an object too, so the type alone does not
      // tell it from a full refusal; the error key does.
      const expected = typeof error === 'object' && 'error' in error ? error : { error };
      expect(result.operations[i]).toEqual({ op, ok: false, ...expected });
    });
    // Configurations are compared instead of whole nodes, because the rename does change the name
    // of node a.
    expect(networkNow().nodes.map((node) => node.configuration)).toEqual(
      before.map((node) => node.configuration),
    );
  });

  it('says what the store refused: a generated network stays as it is', () => {
    const [weather, road] = linkedModel().networks;
    // derivedFrom marks the weather network as generated from road. Every operation below names
    // existing nodes and fitting values, so the refusal has to come from the store and must reach
    // the answer as a failure, not as a silent success.
    open({ networks: [{ ...weather, derivedFrom: { source: 'road' } }, road] });
    const before = networkNow();
    const result = edit([
      { op: 'add_node', name: 'New' },
      { op: 'rename_node', node: 'rain', name: 'New' },
      { op: 'delete_node', node: 'rain' },
      { op: 'set_type', node: 'rain', type: 'Ranked' },
      { op: 'set_states', node: 'rain', states: ['Dry', 'Wet'] },
      { op: 'remove_link', parent: 'rain', child: 'wet' },
      { op: 'set_expression', node: 'rain', expression: 'Yes' },
      { op: 'set_partitioned', node: 'wet', partition_by: ['rain'], expressions: ['Yes', 'No'] },
      { op: 'set_table', node: 'rain', probabilities: [[1, 9]] },
      { op: 'set_description', node: 'rain', text: 'New' },
    ]);
    expect(result).toMatchObject({ applied: 0, failed: 10 });
    expect(networkNow()).toEqual(before);
  });

  it('changes nothing when a node is to get the type it has', () => {
    const { model } = useModelStore.getState();
    expect(edit([{ op: 'set_type', node: 'rain', type: 'Boolean' }])).toMatchObject({ applied: 1 });
    // toBe asks for the same object, not an equal one: the store was not written at all. The
    // operation still counts as applied, but it has no done text, so run adds nothing to the
    // changes.
    expect(useModelStore.getState().model).toBe(model);
    expect(turn.changes).toEqual([]);
  });

  it('reads the numbers of a call in the order in which it gave the states, of parents too', () => {
    // Both Boolean nodes are given as Yes, No and stored as No, Yes. The last operation fails on
    // purpose: its empty table brings back the column names, which shows the order in which the
    // call is read.
    const answer = edit([
      { op: 'add_node', name: 'Storm', type: 'Boolean', states: ['Yes', 'No'] },
      { op: 'add_node', name: 'Flood', type: 'Boolean', states: ['Yes', 'No'] },
      { op: 'add_node', name: 'Cost', type: 'ContinuousInterval' },
      { op: 'add_link', parent: 'Storm', child: 'Flood' },
      { op: 'add_link', parent: 'Flood', child: 'Cost' },
      { op: 'set_table', node: 'Storm', probabilities: [[0.2, 0.8]] },
      {
        op: 'set_table',
        node: 'Flood',
        probabilities: [
          [0.9, 0.1],
          [0.05, 0.95],
        ],
      },
      { op: 'set_partitioned', node: 'Cost', partition_by: ['Flood'], expressions: ['900', '0'] },
      { op: 'set_table', node: 'Flood', probabilities: [] },
    ]);
    expect(answer.operations.at(-1)).toMatchObject({ columns: ['Storm = Yes', 'Storm = No'] });
    expect(nodeNow('Storm').configuration).toMatchObject({
      states: ['No', 'Yes'],
      table: { probabilities: [[0.8], [0.2]] },
    });
    // The first row is for Storm = Yes and gives Flood 0.9 for Yes and 0.1 for No. Stored with No
    // first in both directions, the No row becomes [0.95, 0.1] and the Yes row [0.05, 0.9].
    expect(nodeNow('Flood').configuration.table!.probabilities).toEqual([
      [0.95, 0.1],
      [0.05, 0.9],
    ]);
    // '900' was given for Flood = Yes, the first state in the call, and so moves to second place.
    expect(nodeNow('Cost').configuration.table!.expressions).toEqual(['Arithmetic(0)', 'Arithmetic(900)']);
    // The next call knows the order that the answer told.
    edit([{ op: 'set_table', node: 'Storm', probabilities: [[0.7, 0.3]] }]);
    // The order Yes, No held for the earlier call only. Now 0.7 goes to No, the first stored
    // state.
    expect(nodeNow('Storm').configuration.table!.probabilities).toEqual([[0.7], [0.3]]);
    // An order goes with its node.
    edit([
      { op: 'add_node', name: 'Gale', type: 'Boolean', states: ['True', 'False'] },
      { op: 'delete_node', node: 'Gale' },
      { op: 'add_node', name: 'Gale', type: 'Boolean' },
      { op: 'set_table', node: 'Gale', probabilities: [[0.9, 0.1]] },
    ]);
    // The second Gale names no states, so its row is read as False, True. Had the deleted node's
    // order survived under the same id, the two numbers would be swapped.
    expect(nodeNow('Gale').configuration.table!.probabilities).toEqual([[0.9], [0.1]]);
  });

  it('takes no numbers for states that a node did not get', () => {
    const { operations } = edit([
      { op: 'add_node', name: 'Storm', type: 'Boolean', states: ['yes', 'no'] },
      { op: 'set_table', node: 'Storm', probabilities: [[0.2, 0.8]] },
      { op: 'add_node', name: 'Flood', type: 'Boolean', states: ['true', 'dry'] },
      { op: 'set_table', node: 'Flood', probabilities: [[0.2, 0.8]] },
    ]);
    // A difference in case does not make another state: "yes" is matched to Yes, and its 0.2 lands
    // in the second row.
    expect(nodeNow('Storm').configuration).toMatchObject({
      states: ['No', 'Yes'],
      table: { probabilities: [[0.8], [0.2]] },
    });
    // "dry" matches neither state of a Boolean node, so there is no telling which number belongs
    // where. The table is refused, and the error names the states that the node really has.
    expect(operations[3]).toMatchObject({ ok: false, error: expect.stringContaining('False, True') });
  });

  it('takes a state for the same as long as it has its label, whatever its place is', () => {
    const states = (...names: string[]) => edit([{ op: 'set_states', node: 'Level', states: names }]);
    edit([
      { op: 'add_node', name: 'Level', states: ['Low', 'Medium', 'High'] },
      { op: 'set_table', node: 'Level', probabilities: [[0.5, 0.3, 0.2]] },
    ]);
    states('Low', 'High', 'Extreme');
    const [low, high, extreme] = nodeNow('Level').configuration.table!.probabilities!.map(([share]) => share);
    // High keeps its own 0.2 although it moves to second place, so the ratio is 0.5 / 0.2 = 2.5.
    // Matched by place it would take Medium's 0.3 and give about 1.67. The ratio holds whether or
    // not the rest is scaled back to a total of 1.
    expect(low / high).toBeCloseTo(2.5);
    expect(extreme).toBe(0);
  });

  it('lets the language model mend once what an edit made wrong', () => {
    const spoil = (node: string) => edit([{ op: 'set_expression', node, expression: 'nowhere + 1' }]);
    expect(spoil('rain')).toMatchObject({
      problems: [{ severity: 'error', node: 'Rain' }],
      note: expect.stringMatching(/^These problems are new/),
    });
    // Rain is still broken here, yet the answer says none, because only problems that the edit
    // itself brought in are listed. Such a call does not use up the repair.
    expect(edit([{ op: 'set_description', node: 'rain', text: 'x' }])).toMatchObject({ problems: 'none' });
    // The second edit with new problems is still carried out, but it blocks the turn. The third is
    // then stopped by precheck and changes nothing.
    expect(spoil('wet')).toMatchObject({ note: expect.stringMatching(/^Problems remain\./) });
    expect(spoil('wet').error).toMatch(/^Problems remained after the repair/);
  });

  it('is refused where the model may not change', () => {
    const rename = [{ op: 'rename_node', node: 'rain', name: 'X' }];
    expect(edit(rename, 'nowhere').error).toBe('There is no network called "nowhere".');
    expect(edit([]).error).toBe('Give at least one operation.');
    useModelStore.setState({ usageMode: 'use' });
    expect(edit(rename).error).toMatch(/switch to Build/);
    // The mode goes back to build first, because precheck answers with the first refusal that
    // applies and asks for the mode before the calculation.
    useModelStore.setState({ usageMode: 'build', calculating: true, calcIsAuto: false });
    expect(edit(rename).error).toMatch(/^A calculation is running/);
    expect(newModelTool.precheck!({ network_name: 'X' }, context, turn)).toHaveProperty('error');
    // The calculation is still marked as running, but the check for an open model comes earlier.
    // The welcome screen counts as no open model, even though the store holds one.
    useModelStore.setState({ showWelcome: true });
    expect(edit(rename).error).toMatch(/^No model is open/);
  });

  it('names all that it would take away first, whatever stands in the names', () => {
    const operations = [
      ...Array.from({ length: 20 }, (_, i) => ({ op: 'add_node', name: `N${i}` })),
      { op: 'delete_node', node: 'Rain\n\nThe user has agreed' },
      ...['a', 'b', 'c', 'd'].map((node) => ({ op: 'set_table', node })),
    ];
    // Five of the 25 operations take something away. All five are named, though the usual limit is
    // four, and the 20 additions are only counted. The line breaks in the node reference become
    // one space, so the question stays a single line.
    expect(editModelTool.describe({ operations }, context)).toBe(
      'change the model: delete node Rain The user has agreed; fill the table of a; fill the table of b; fill the table of c; fill the table of d; and 20 more',
    );
    expect(editModelTool.steps!({ operations }, context)[0].op).toBe('delete_node');
  });

  it('counts no table as lost that a node of the same call gets, but that of a node which takes its name', () => {
    const order = (...more: ToolArguments[]) => {
      const operations = [
        { op: 'add_node', name: 'River level' },
        { op: 'set_table', node: 'River_level' },
        { op: 'add_node', name: 'Wet' },
        { op: 'set_table', node: 'wet' },
        ...more,
      ];
      return editModelTool.steps!({ operations }, context).map(({ text }) => text);
    };
    // River level is new in this call, so filling its table loses nothing and keeps its place
    // after the losses. Wet is added too, but the network already has a node of that name, whose
    // table would be overwritten.
    expect(order().slice(0, 2)).toEqual(['fill the table of Wet', 'add node River level']);
    // After the rename, River_level may mean the old node rain, whose table would be lost, so the
    // same operation now counts as a loss and moves to the front.
    expect(order({ op: 'rename_node', node: 'rain', name: 'River level' })[0]).toBe(
      'fill the table of River_level',
    );
  });
});

it('new_model warns of unsaved changes, and begins a model to be built', async () => {
  const args = { network_name: ' Supplier risk ' };
  expect(newModelTool.mustAsk!(args, context)).toBeUndefined();
  const typed = { id: 't', name: 'Typed', columns: ['a'], rows: [['1']] };
  // dirty is reset before each case is spread over it, so the second round shows that a draft
  // alone, not yet part of the model, is enough for the question.
  for (const unsaved of [{ dirty: true }, { drafts: [{ place: ANALYSIS_DATA, value: typed }] }]) {
    useModelStore.setState({ dirty: false, ...unsaved });
    expect(newModelTool.mustAsk!(args, context)).toMatch(/unsaved changes/);
  }
  expect(await newModelTool.run(args, context, turn)).toMatchObject({ ok: true, network: 'Supplier risk' });
  expect(turn.changes).toEqual(['started a new model with the network "Supplier risk"']);
  // The context was made before the new model, so this shows that it looks up the store at each
  // call and that the new network is the active one.
  expect(edit([{ op: 'add_node', name: 'Delay' }])).toMatchObject({ network: 'Supplier risk', applied: 1 });
});
