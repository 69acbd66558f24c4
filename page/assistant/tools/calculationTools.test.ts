/*
 * Tests the calculation tools in two ways. The first test takes a model through the tools from
 * creation to results, with one context and one turn shared by all calls, so each step builds on
 * the one before. The others use a ready-made linked model: one checks when the user is asked
 * first, the last what run_analysis answers to a stubbed sensitivity run.
 */
import { beforeAll, describe, expect, it } from 'vitest';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { loadFunctionsMeta } from '../../model/bridge/functionsCatalogue';
import { useModelStore } from '../../model/store/modelStore';
import { linkedModel } from '../../model/store/testing/storeFixture';
import { beginTurn, createToolContext } from '../turn/toolContext';
import { newTurnState, type ToolContext } from '../turn/toolTypes';
import { calculateTool, calculationAskReason, runAnalysisTool } from './calculationTools';
import { editModelTool, newModelTool } from './editTools';
import { setEvidenceTool } from './evidenceTools';
import { readResultsTool } from './resultsTool';

engineForTests();
beforeAll(() => loadFunctionsMeta());

it('builds a model, enters evidence, calculates and reads what follows from it', async () => {
  const context = createToolContext(beginTurn());
  const turn = newTurnState();
  useModelStore.setState({ showWelcome: false });
  await newModelTool.run({ network_name: 'Weather' }, context, turn);
  // Applied in order, which matters for Road: its expression would make Wet certain, and the table
  // that follows must replace it.
  const operations = [
    { op: 'add_node', name: 'Rain', type: 'Boolean' },
    { op: 'add_node', name: 'Road', states: ['Dry', 'Wet'] },
    { op: 'add_node', name: 'Brakes', states: ['Good', 'Bad'] },
    { op: 'add_link', parent: 'Rain', child: 'Road' },
    { op: 'set_expression', node: 'Brakes', expression: 'Bad' },
    { op: 'add_node', name: 'Drive', type: 'Boolean' },
    { op: 'add_link', parent: 'Rain', child: 'Drive' },
    { op: 'set_expression', node: 'Drive', expression: 'if(Rain == "True", "False", "True")' },
    { op: 'set_expression', node: 'Road', expression: 'Wet' },
    // Numbers take the place of an expression.
    {
      op: 'set_table',
      node: 'Road',
      probabilities: [
        [9, 1],
        [2, 6],
      ],
    },
  ];
  expect(await editModelTool.run({ operations }, context, turn)).toMatchObject({
    failed: 0,
    problems: 'none',
  });
  expect(await setEvidenceTool.run({ node: 'Rain', value: 'true' }, context, turn)).toHaveProperty(
    'ok',
    true,
  );
  expect(await calculateTool.run({}, context, turn)).toMatchObject({ ok: true });
  // With Rain true, the second row of Road's table counts: 2 and 6 are weights that sum to 8,
  // giving Dry 0.25 and Wet 0.75. The likeliest state comes first, though Dry was declared first.
  // Brakes is fixed by its expression, and Drive is the opposite of Rain.
  expect(await readResultsTool.run({ nodes: ['Road', 'Brakes', 'Drive'] }, context, turn)).toMatchObject({
    results: [
      {
        node: 'Road',
        states: [
          { state: 'Wet', probability: 0.75 },
          { state: 'Dry', probability: 0.25 },
        ],
      },
      { node: 'Brakes', states: [{ state: 'Bad', probability: 1 }, { state: 'Good' }] },
      { node: 'Drive', states: [{ state: 'False', probability: 1 }, { state: 'True' }] },
    ],
  });
}, 60_000);

// A measured time outweighs the estimate: 1500 ms passes even with 1e9 particles, while 2400 ms
// asks even with one. Without a measurement the particle count decides, and the reason quotes the
// estimated work.
it.each<[number | undefined, number, RegExp | undefined]>([
  [1500, 1e9, undefined],
  [2400, 1, /took about 2 seconds/],
  [undefined, 1, undefined],
  [undefined, 1e7, /estimated work [\d,]+,\d{3}\)/],
])('asks before long calculations: %s ms, %s particles', (ms, count, reason) => {
  const model = linkedModel({ settings: { engine: 'particle', particle: { count } } });
  const asked = calculationAskReason(model, ms);
  if (reason) expect(asked).toMatch(reason);
  else expect(asked).toBeUndefined();
});

describe('run_analysis', () => {
  const model = linkedModel();
  // Holds just the functions this tool needs here, hence the cast. Fields of `answer` are laid
  // over the stubbed title.
  const context = (answer: object) =>
    ({
      model: () => model,
      activeNetworkId: () => 'weather',
      activeCaseId: () => 'Case 1',
      runSensitivity: async () => ({ title: 'Sensitivity of Wet', ...answer }),
    }) as Partial<ToolContext> as ToolContext;
  // Runs the precheck first and the tool only if that finds nothing to object to, so a refused
  // target never reaches the stubbed analysis.
  const run = (target: string, answer: object = {}) => {
    const args = { kind: 'sensitivity', target };
    const turn = newTurnState();
    return (
      runAnalysisTool.precheck!(args, context(answer), turn) ??
      runAnalysisTool.run(args, context(answer), turn)
    );
  };

  it('tells whether it ran, and which nodes could not vary', async () => {
    expect(await run('Wet', { ok: true, target: 'Wet', tables: 2, sampled: false })).toEqual({
      ok: true,
      analysis: 'Sensitivity of Wet',
      target: 'Wet',
      note: expect.stringMatching(/^Done/),
      held_fixed: ['Rain'],
      held_fixed_note: expect.any(String),
    });
    expect(await run('Wet', { ok: true, tables: 0 })).toHaveProperty(
      'note',
      expect.stringMatching(/^It ran, but/),
    );
    expect(await run('Wet', { ok: false, error: 'No.' })).toEqual({
      ok: false,
      analysis: 'Sensitivity of Wet',
      error: 'No.',
    });
    expect(await run('Rain')).toEqual({ error: expect.stringMatching(/^Rain has evidence/) });
    // Changes the model that all the checks share, so it has to come last: from here on the second
    // network has values over time.
    model.networks[1] = { ...model.networks[1], kind: 'dynamic' };
    expect(await run('Slip')).toEqual({ error: expect.stringContaining('has values at every step') });
  });
});
