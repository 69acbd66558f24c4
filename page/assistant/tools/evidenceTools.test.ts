/*
 * Checks how evidence is entered and cleared through the two tools, against a model with one node
 * for each way of reading a value. The call helper runs precheck, if the tool has one, and then
 * the tool, and the tests compare the answer with the observations in the store. Evidence belongs
 * to the active case, so the tests pick the data set that goes with the case they activate.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { Node, NodeConfiguration } from '../../../common/document/documentTypes';
import { useModelStore } from '../../model/store/modelStore';
import { linkedModel, yesNoNode } from '../../model/store/testing/storeFixture';
import { beginTurn, createToolContext } from '../turn/toolContext';
import { type AssistantTool, newTurnState, type ToolArguments, type ToolContext } from '../turn/toolTypes';
import { clearEvidenceTool, setEvidenceTool } from './evidenceTools';

const start = useModelStore.getState();
let context: ToolContext;

const node = (id: string, configuration: NodeConfiguration): Node => ({ id, name: id, configuration });

beforeEach(() => {
  const model = linkedModel();
  const nodes = [
    ...model.networks[0].nodes,
    node('Level', { type: 'Ranked', states: ['Low', 'High'] }),
    node('Size', { type: 'DiscreteReal', states: ['1', '2.50', '5'] }),
    node('Cost', {
      type: 'ContinuousInterval',
      simulated: true,
      states: [],
      table: { type: 'Expression', expressions: ['Uniform(0, 2000)'] },
    }),
    node('Bins', { type: 'ContinuousInterval', states: ['0 - 10', '10 - 20'] }),
    { ...yesNoNode('fed', 'Fed'), configuration: { type: 'Boolean' as const, input: true } },
  ];
  // The active network is road, while most of the nodes stand in weather and Tide in sea. A node
  // must therefore be found outside the active network as well.
  useModelStore.setState({
    model: {
      ...model,
      networks: [
        { ...model.networks[0], nodes },
        model.networks[1],
        { id: 'sea', name: 'Sea', kind: 'dynamic', nodes: [yesNoNode('tide', 'Tide')], links: [] },
      ],
    },
    showWelcome: false,
    activeNetworkId: 'road',
    activeCaseId: 'Case 2',
  });
  context = createToolContext(beginTurn());
});
afterEach(() => useModelStore.setState(start));

async function call(tool: AssistantTool, args: ToolArguments) {
  const turn = newTurnState();
  return tool.precheck?.(args, context, turn) ?? (await tool.run(args, context, turn));
}

// An expected string or number is the value to be stored; an object is the refusal. States match
// in any case and by numeric value, so "2.5" finds "2.50". Bins takes a number or a bin's label. A
// decimal comma is no number, and empty text needs its own check, as Number('') is 0 in
// JavaScript. 3000 falls outside the range of Uniform(0, 2000).
it.each<[string, string, unknown]>([
  ['level', 'high', 'High'],
  ['Size', '2.5', '2.50'],
  ['Cost', '1e3', 1000],
  ['Bins', '12.5', 12.5],
  ['Bins', '0 - 10', '0 - 10'],
  ['Level', 'Hgh', { error: 'Level has no state "Hgh".', states: ['Low', 'High'] }],
  ['Size', '3', { error: 'Size has no state "3".', states: ['1', '2.50', '5'] }],
  ['Bins', '12,5', expect.objectContaining({ error: 'Bins has no state "12,5".' })],
  ['Cost', '12,5', { error: 'Cost is numeric: give a number.' }],
  ['Cost', '', { error: 'Cost is numeric: give a number.' }],
  ['Cost', '3000', { error: expect.stringContaining('0 – 2000') }],
  ['Fed', 'Yes', { error: expect.stringMatching(/^Fed is an input node/) }],
  ['Tide', 'Yes', { error: expect.stringContaining('its time table holds what was observed') }],
  ['nowhere', '1', { error: 'There is no node called "nowhere".' }],
])('enters evidence on %s: "%s"', async (name, value, expected) => {
  const answer = await call(setEvidenceTool, { node: name, value });
  const { observations } = useModelStore.getState().model.dataSets[1];
  if (typeof expected === 'object') {
    expect(answer).toEqual(expected);
    // A refusal must leave the case untouched, not just report an error.
    expect(observations).toEqual([]);
  } else {
    expect(answer).toMatchObject({ ok: true, value: expected, case: 'Case 2' });
    expect(observations).toMatchObject([{ network: 'weather', entries: [{ value: expected }] }]);
  }
});

it('clears the evidence of the active case only', async () => {
  // Case 2 is active and has nothing on Rain. The evidence that the fixture keeps in Case 1 must
  // not be found from here.
  expect(await call(clearEvidenceTool, { node: 'Rain' })).toEqual({
    error: 'Rain has no evidence in this case.',
  });
  useModelStore.setState({ activeCaseId: 'Case 1' });
  expect(await call(clearEvidenceTool, { node: 'Rain' })).toEqual({ ok: true, node: 'Rain' });
  // The entry for the network goes along with its last piece of evidence, so no empty group stays
  // behind.
  expect(useModelStore.getState().model.dataSets[0].observations).toEqual([]);
});
