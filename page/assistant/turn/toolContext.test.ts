/*
 * Runs the tool context of a turn against the real model store and checks what the user is left
 * with: his own changes, an undo for those of the tools, and truthful answers about calculations
 * and commands. `beginTurn` notes the model in a holder, the context updates that same holder with
 * its changes, and `wrapUpTurn` gets it at the end with the texts to sum up. The store is one
 * global object, so its state is put back between tests.
 */
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { useModelStore } from '../../model/store/modelStore';
import { linkedModel } from '../../model/store/testing/storeFixture';
import { useCommandRequests } from '../../widgets/commands/commandRequests';
import { editModelTool } from '../tools/editTools';
import { runCommandTool } from '../tools/runCommandTool';
import { beginTurn, createToolContext } from './toolContext';
import { newTurnState, type ToolContext, type TurnHolder } from './toolTypes';
import { changeSummaryText, wrapUpTurn } from './wrapUp';

// It looks for a field of the page.
vi.mock('../../inspector/node/nodeNaming', () => ({ typeNodeName() {} }));

const store = useModelStore.getState;
/**
 * The state at loading, actions included; `openModel` and `afterEach` both go back to it.
 */
const start = store();
let turn: TurnHolder;
let context: ToolContext;

/**
 * Spreads the start state under the model, so that undo steps or a workspace from an earlier test
 * do not leak in.
 */
function openModel() {
  const model = linkedModel({ id: 'model-1' });
  useModelStore.setState({ ...start, model, showWelcome: false, usageMode: 'build' });
  useModelStore.setState({ activeNetworkId: 'weather', activeCaseId: 'Case 1' });
}

// The model has to be open first: `beginTurn` notes `model`, `past` and `opening` as they are at
// that moment, and the context keeps hold of this very holder.
beforeEach(() => {
  openModel();
  turn = beginTurn();
  context = createToolContext(turn);
});
afterEach(() => useModelStore.setState(start));

const addNode = (name: string, network = 'weather') =>
  context.applyEdits([{ op: 'add_node', name, type: 'Boolean' }], network);
const nodeIds = (network = 'weather') =>
  store()
    .model.networks.find(({ id }) => id === network)!
    .nodes.map(({ id }) => id);

describe('after a turn', () => {
  it('one undo takes all of it back, however many steps there were, and leaves what was before', async () => {
    // A step from before the turn. The first undo must stop at "Rainfall"; only the second brings
    // "Rain" back.
    store().renameNode('rain', 'Rainfall');
    turn = beginTurn();
    context = createToolContext(turn);
    // With the evidence below these are 31 changes, yet the summary names one, since it is built
    // from the texts handed to `wrapUpTurn`.
    for (let n = 0; n < 30; n++) addNode(`Extra ${n}`);
    context.setEvidence('weather', 'wet', 'Yes');
    expect(await wrapUpTurn(turn, ['added the node "Extra"'], [])).toBe(
      'Changed the model: Added the node "Extra". One Undo (Ctrl+Z) takes all of this back.',
    );
    store().undo();
    expect(nodeIds()).toEqual(['rain', 'wet']);
    expect(store().model.networks[0].nodes[0].name).toBe('Rainfall');
    store().undo();
    expect(store().model.networks[0].nodes[0].name).toBe('Rain');
  });

  it('the user keeps what he changed himself meanwhile', async () => {
    addNode('First');
    // Goes straight to the store, so the next `addNode` finds a `past` other than `turn.past` and
    // marks the turn as shared. The first node is needed for that: before any change of the tools,
    // the start would simply be noted anew.
    store().renameNode('rain', 'Rainfall');
    addNode('Second');
    expect(await wrapUpTurn(turn, ['added nodes'], [])).toMatch(/takes it back step by step\.$/);
    store().undo();
    expect(nodeIds()).not.toContain('Second');
    expect(store().model.networks[0].nodes[0].name).toBe('Rainfall');
  });

  it('another model that the user opened is left alone', async () => {
    addNode('First');
    // A copy has the id of its original.
    store().setModel(store().model, {});
    // Gives the newly opened model an undo step of its own, which the wrap-up must leave
    // untouched; `toBe` below compares the very array.
    store().renameNode('rain', 'Rainfall');
    const { past } = store();
    expect(context.otherModelOpened()).toBe(true);
    expect(await wrapUpTurn(turn, ['added a node'], ['weather'])).toBeUndefined();
    expect(store().past).toBe(past);
  });

  it('a new model goes back to empty, and counts as the model of the turn', async () => {
    // The name is trimmed. `newModel` also puts a new start and `opening` into the holder, which
    // is why the next line does not see a foreign model.
    expect(await context.newModel(' Supplier risk ')).toEqual({ id: 'net', name: 'Supplier risk' });
    expect(context.otherModelOpened()).toBe(false);
    expect(store().dirty).toBe(true);
    addNode('Delay', 'net');
    expect(await wrapUpTurn(turn, ['started a new model'], [])).toMatch(
      /takes the new model back to empty\.$/,
    );
    store().undo();
    expect(nodeIds('net')).toEqual([]);
    expect(store().past).toEqual([]);
  });

  it('only a network whose nodes are all new is laid out; the other drawing stays as it was', async () => {
    const asked: string[] = [];
    // Plays the part of the canvas, which is not drawn here: it notes each request and then clears
    // it.
    const stop = useModelStore.subscribe(({ graphActionRequest: request }, before) => {
      // The listener hears every change of the store, so an unchanged request would otherwise be
      // noted again.
      if (!request || request === before.graphActionRequest) return;
      asked.push(request.action);
      queueMicrotask(() => {
        // The layout of the canvas is a step of its own.
        if (request.action === 'layout') store().setNodePositions({ Delay: { x: 500, y: 500 } });
        useModelStore.setState({ graphActionRequest: null });
      });
    });
    addNode('Delay');
    await wrapUpTurn(turn, ['added a node'], ['weather']);
    // "weather" also holds "rain" and "wet", so it is only fitted into view. "net" below holds
    // nothing but "Delay" and is laid out.
    expect(asked).toEqual(['fit']);
    await context.newModel('');
    addNode('Delay', 'net');
    await wrapUpTurn(turn, ['added a node'], ['net']);
    expect(asked).toEqual(['fit', 'layout']);
    // Adding the node and placing it were two steps, now folded into one; the empty name added
    // none.
    expect(store().past).toHaveLength(1);
    stop();
  });

  it('a long list of changes is cut short', () => {
    const changes = Array.from({ length: 10 }, (_, i) => `change ${i}`);
    // Eight of the ten changes are written out and the other two counted.
    expect(changeSummaryText(changes, 'atOnce')).toBe(
      'Changed the model: Change 0. Change 1. Change 2. Change 3. Change 4. Change 5. Change 6. Change 7. And 2 more. One Undo (Ctrl+Z) takes all of this back.',
    );
  });
});

describe('a calculation', () => {
  engineForTests();
  beforeEach(() => {
    for (const level of ['info', 'warn', 'error'] as const)
      vi.spyOn(console, level).mockImplementation(() => {});
  });

  it('counts as done only when it is', async () => {
    context.setEvidence('weather', 'wet', 'No');
    expect(await context.calculate()).toEqual({ ok: true });

    context.setEvidence('weather', 'wet', 'Yes');
    // Not awaited, so that the next call meets a calculation under way and is refused without
    // disturbing it.
    const running = context.calculate();
    expect(await context.calculate()).toEqual({ ok: false, error: 'A calculation is already running.' });
    const stop = useModelStore.subscribe(({ calcCancel }) => calcCancel?.());
    const cancelled = { ok: false, error: expect.stringContaining('cancelled') };
    expect(await running).toMatchObject(cancelled);
    // Left in place, this listener would cancel the later calculations too.
    stop();
    const turnStop = new AbortController();
    const stopped = createToolContext(turn, turnStop.signal).calculate();
    // Aborts while `calculate` is still at its first await, before it listens for the signal. The
    // cancelling then rests on its store subscription, which checks `stop.aborted` at each change.
    turnStop.abort();
    expect(await stopped).toMatchObject(cancelled);
    expect(await context.calculate()).toEqual({ ok: true });
  });
});

test('a command is shown only where commands are offered, and no request is left for later', async () => {
  // These requests live in a store of their own, which `afterEach` does not reset.
  useCommandRequests.setState({ ribbonTab: null, paletteQuery: null });
  const find = (id: string) => context.commands().find((command) => command.id === id)!;
  useModelStore.setState({ usageMode: 'use' });
  expect(await context.pointAt(find('node.npt'))).toMatchObject({
    shown: false,
    text: expect.stringContaining('switch to Build'),
  });
  expect(useCommandRequests.getState()).toMatchObject({ ribbonTab: null, paletteQuery: null });
  // The File group is answered before the working mode is looked at, so it is shown even in "use".
  expect(await context.pointAt(find('file.save'))).toEqual({ shown: true, text: 'opened File (Home)' });

  // Any shell but "ribbon" skips the tabs and leads to the command search.
  useModelStore.setState({ usageMode: 'build', shell: 'workbench', fileBackstageOpen: false });
  expect(await context.pointAt(find('node.npt'))).toMatchObject({ shown: true });
  expect(useCommandRequests.getState().paletteQuery?.query).toBe('Probability table');
  // The search would not find it.
  expect(await context.pointAt(find('network.diagnostics'))).toMatchObject({ shown: false });
});

test('a data analysis shows no networks, so none is gone to, pointed at or changed out of sight', async () => {
  store().setAppMode('analyse');
  store().setWorkspace('data');
  expect(context.goToWorkspace('model')).toBe(false);
  expect(context.goToNetwork('weather')).toBe(false);
  expect(context.goToNode('weather', 'rain')).toBe(false);
  // `goTo` opened the hidden views first and then went back to where the user was.
  expect(store().workspace).toBe('data');
  const command = context.commands().find(({ id }) => id === 'view.network')!;
  expect(await context.pointAt(command)).toMatchObject({ shown: false });
  const operations = [{ op: 'delete_node', node: 'rain' }];
  expect(editModelTool.precheck!({ operations }, context, newTurnState())).toMatchObject({
    error: expect.stringContaining('data analysis'),
  });
  expect(context.goToWorkspace('analyses')).toBe(true);
});

test('every way told to a command is there, and the commands that the assistant may run change nothing', () => {
  const where = Object.fromEntries(context.commands().map((command) => [command.id, command.where]));
  expect(where).toMatchObject({
    'node.npt': 'Network tab > Define node > Probability table',
    'node.nptForm.partitioned': 'Network tab > Define node > Probability table > Partitioned',
    'file.save': 'File (Home) > Model > Save model',
    'network.calculate': 'Top row > Calculate',
    'analysis.sensitivity.tornado': 'Command search (Ctrl+K) > Sensitivity: Tornado',
  });
  // The array makes the id a single key; as a plain string, its dot would be read as a path.
  expect(where).not.toHaveProperty(['assistant.toggle']);

  // Lists the parts by reference, so a change shows as another object at the same index. Results
  // are not among them.
  const structure = () => [
    ...store().model.networks.flatMap(({ links, nodes }) => [
      links,
      ...nodes.map((node) => node.configuration),
    ]),
    ...store().model.dataSets.map(({ observations }) => observations),
  ];
  // Selects a node, for commands that need one.
  context.goToNode('weather', 'rain');
  const displayed = context
    .commands()
    .filter(({ id }) => !runCommandTool.precheck!({ command_id: id }, context, newTurnState()));
  // Keeps the check below from passing merely because hardly any command got through the filter.
  expect(displayed.length).toBeGreaterThan(40);
  const changing = displayed.filter(({ id }) => {
    // Taken anew for each command, so that one which changes something does not incriminate those
    // after it.
    const before = structure();
    runCommandTool.run({ command_id: id }, context, newTurnState());
    return structure().some((part, i) => part !== before[i]);
  });
  expect(changing).toEqual([]);
});
