/*
 * Checks against the real model store which commands can be used in a given state and what running
 * them does. A test builds its state with store actions, reads the usable ids or runs a command by
 * id, and then looks at the store again. The stores are shared by the tests of the file, so the
 * model and the modes are set back before each one, and a test that swaps a store action has to
 * put it back itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useModelStore } from '../model/store/modelStore';
import { useAboutModel } from '../model/views/aboutModelStore';
import { useAssistantPanelStore } from '../model/views/assistantPanelStore';
import { addNetworkToGroup } from './actions/groupActions';
import { conditionsOf } from './commandConditions';
import { commandRows, commandsNow } from './useCommands';

// It looks for a field of the page.
vi.mock('../inspector/node/nodeNaming', () => ({ typeNodeName() {} }));

/**
 * What `getState()` returned earlier is a snapshot: actions taken from it stay usable, but the
 * model has to be read by a new call after each change.
 */
const { getState, setState } = useModelStore;

// Some tests end with `usageMode` at 'use' or `calculating` at true, which would turn commands off
// in the next one.
beforeEach(() => {
  setState({ calculating: false, calcIsAuto: false, appDialog: null, usageMode: 'build' });
  getState().newModel();
});

// The stubbed `navigator` is taken back here, so that it goes even when its test fails halfway.
afterEach(() => vi.unstubAllGlobals());

/**
 * Builds the rows anew at each call, so they follow the store. The four flags after the spread are
 * fixed here and win over a condition of the same name.
 */
const rows = () =>
  commandRows({
    ...conditionsOf(getState()),
    blocked: false,
    hasProblems: false,
    assistantOpen: false,
    canClearConversation: false,
  });
/**
 * Only an explicit `false` turns a command off; one without `enabled` counts as usable.
 */
const usable = () => rows().flatMap(({ id, enabled }) => (enabled === false ? [] : [id]));
/**
 * Does not look at `enabled`, and throws for an id that is not in the list. The result is handed
 * back, so that a test can await a command that takes time.
 */
const run = (id: string) =>
  rows()
    .find((each) => each.id === id)!
    .run();

test('every command has an id of its own, and a key belongs to one thing', () => {
  const ids = rows().map(({ id }) => id);
  // The set drops repeated ids, so a duplicate makes the two lists differ in length.
  expect(ids).toEqual([...new Set(ids)]);
  const keys = new Map<string, Set<string>>();
  // Two rows may share a key as long as they share the label too. A key with two labels stays in
  // the filtered list, and the failure then shows both.
  for (const { keybinding, label } of rows())
    if (keybinding) keys.set(keybinding, (keys.get(keybinding) ?? new Set()).add(label));
  expect([...keys].filter(([, labels]) => labels.size > 1)).toEqual([]);
});

test('commands of a node wait for one, and only copying is left where the model is not built', () => {
  const ofNode = ['edit.copy', 'edit.cut', 'edit.delete', 'node.npt'];
  expect(usable()).not.toEqual(expect.arrayContaining(['edit.copy']));
  // Adding a node is enough to turn its commands on; no selection is made by hand.
  run('node.add');
  expect(usable()).toEqual(expect.arrayContaining(ofNode));
  setState({ usageMode: 'use' });
  // Filtering keeps the order of `ofNode`, and the exact comparison shows that cut, delete and
  // `node.npt` are gone.
  expect(ofNode.filter((id) => usable().includes(id))).toEqual(['edit.copy']);
});

test('a tool that asks for the commands gets them as they are at that moment', () => {
  const enabled = (id: string) => commandsNow().find((command) => command.id === id)!.enabled;
  expect([enabled('node.npt'), enabled('assistant.new')]).toEqual([false, false]);
  run('node.add');
  useAssistantPanelStore.getState().add({ kind: 'user', text: 'Hello' });
  expect([enabled('node.npt'), enabled('assistant.new')]).toEqual([true, true]);
});

test('no command that a running calculation would refuse can be used meanwhile', async () => {
  // The loop below skips commands that are off, so the model first gets nodes, a group and a
  // layout that commands may need.
  run('node.add');
  run('node.add');
  getState().createGroup('Ports', [getState().activeNetworkId]);
  getState().saveLayout();
  vi.stubGlobal('navigator', {});
  const { setWorkspace } = getState();
  // Going to another view is not yet what the command is for.
  setState({ calculating: true, setWorkspace() {} });
  const refused: string[] = [];
  // The rows are taken once, before the loop: which commands are tried does not change with what
  // the earlier ones do.
  for (const { id, run: act } of rows().filter(({ enabled }) => enabled !== false)) {
    // A store puts a new state object in place with each change. If both objects are still the
    // same after the awaited run, the command has changed nothing and counts as refused.
    const before = [getState(), useAboutModel.getState()];
    await act();
    if (getState() === before[0] && useAboutModel.getState() === before[1]) refused.push(id);
  }
  setState({ setWorkspace });
  // Pages and dialogs that keep for themselves whether they are open, and a mode that is on already.
  const library = ['model.library', 'data.library'];
  const dialogs = [...library, 'file.exportParticles', 'file.saveParticleSet', 'file.loadParticleSet'];
  const views = ['view.network', 'view.data', 'view.analyses', 'view.elicitation'];
  // The comparison is exact and in the order of the rows, so a new command that leaves both stores
  // untouched fails here until it is listed.
  expect(refused).toEqual([...dialogs, 'elicitation.list', 'mode.build', ...views, 'assistant.toggle']);
});

test('where data are analysed, no key adds a node to a network that nobody sees', () => {
  getState().setAppMode('analyse');
  // The `$` belongs to the view ids alone: `node.add` also catches longer ids that begin with it,
  // while `view.network` has to match in full.
  expect(
    usable().filter((id) => /^(node\.add|edit\.(cut|delete|paste)|view\.(model|network)$)/.test(id)),
  ).toEqual([]);
});

test('the only other group is taken without a question', async () => {
  const { createGroup, addNetwork, activeNetworkId } = getState();
  const groupId = createGroup('Ports', [addNetwork()]);
  // The id was read before the second network was added, so the first network, which is in no
  // group yet, is the active one again.
  getState().setActiveNetwork(activeNetworkId);
  await addNetworkToGroup();
  expect(getState().appDialog).toBeNull();
  expect(getState().model.groups?.find(({ id }) => id === groupId)?.members).toContain(activeNetworkId);
});

test('groups of nodes take all ringed nodes, which leave them in one step', async () => {
  const { addNode, activeNetworkId: network, createNodeGroup, setSelectedNodeIds, undo } = getState();
  const [a, b, c] = [addNode(), addNode(), addNode()];
  const members = () => getState().model.nodeGroups?.map((group) => group.members);
  createNodeGroup(network, 'Ports', [a]);
  setSelectedNodeIds([a, b], a);
  await run('data.addToNodeGroup');
  expect(members()).toEqual([[a, b]]);
  // Node b moves from Ports to Roads, which leaves [a] and [b, c]. Taking out the selected a and b
  // empties Ports, which vanishes, and leaves [c] in Roads. One undo brings both groups back.
  createNodeGroup(network, 'Roads', [b, c]);
  run('data.removeFromNodeGroup');
  expect(members()).toEqual([[c]]);
  undo();
  expect(members()).toEqual([[a], [b, c]]);
});

test('a network leaves its own group whatever is selected on the map, and a deleted group is not selected', () => {
  const { createGroup, addNetwork, activeNetworkId, setSelectedGroupId, deleteGroup } = getState();
  const other = createGroup('Ports', [addNetwork()]);
  getState().setActiveNetwork(activeNetworkId);
  createGroup('Roads', [activeNetworkId]);
  setSelectedGroupId(other);
  expect(usable()).not.toContain('model.copyNetwork');
  // Roads loses its only member and goes away, so just the group selected on the map is left.
  run('model.removeNetFromGroup');
  expect(getState().model.groups).toMatchObject([{ id: other }]);
  deleteGroup(other);
  expect(usable()).toContain('model.copyNetwork');
});

test('a network becomes another kind by the command that fits what it is', () => {
  const kinds = () =>
    usable().filter((id) => /^network\.(convert|causal\.toStandard)|^construct\.edit$/.test(id));
  expect(kinds()).toEqual(['network.convertToCausal']);
  run('network.convertToCausal');
  expect(kinds()).toEqual(['network.causal.toStandard']);

  const { model, activeNetworkId: network } = getState();
  // Copies the first network without its `kind`; together with the construct that names it, it is
  // offered another way back to a standard network.
  const [{ kind: _, ...learned }] = model.networks;
  const construct = { id: 'c', kind: 'normal' as const, network, group: '', spec: {} };
  setState({ model: { ...model, networks: [learned], constructs: [construct] } });
  expect(kinds()).toEqual(['construct.edit', 'network.convertToStandard']);
  // This conversion asks first, so the test looks for the dialog and not for a changed network.
  run('network.convertToStandard');
  expect(getState().appDialog).toMatchObject({ title: 'Convert to a Bayesian network?' });
});
