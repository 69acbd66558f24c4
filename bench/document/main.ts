/*
 * How long a large model takes to save, to open and to edit.
 *   node bench/run.mjs bench/document/main.ts [nodes] [cases] [networks]
 */
import type { Network, Node } from '../../common/document/documentTypes';
import { parseModelText } from '../../page/model/document/readModelText';
import { randomModel } from '../../page/model/document/testing/randomModel';
import { modelFileContents, serializeModel } from '../../page/model/document/writeModelText';
import { repairModelAfterOpen } from '../../page/model/files/openRepairs';
import { createModelStore, type ModelStore } from '../../page/model/store/modelStore';

/**
 * Nodes is the total over the networks: 2000 in 40 networks makes 50 in each.
 */
const [nodes = 2000, cases = 20, networks = 40] = process.argv.slice(2).map(Number);
const model = randomModel(1, { networks, nodes: nodes / networks, cases });
// Each network reads the one before, so that an edit spoils the figures of many.
const ordinary = model.networks.slice(0, networks);
// After slice(1), index i in ordinary is the network before the target. 40 networks get 39 links,
// the first of them from network 0 to network 1.
model.links = ordinary.slice(1).map((target, i) => ({
  sourceNetwork: ordinary[i].id,
  sourceNode: 'node_0',
  targetNetwork: target.id,
  targetNode: 'node_0',
  type: 'MarginalForward',
}));
const store = createModelStore();

const text = await timed('save in one go', () => serializeModel(model));
console.log(`${(text.length / 1e6).toFixed(0)} MB`);
const slices = await longestBlock(() => modelFileContents(model));
console.log(
  `save in slices: ${slices.total.toFixed(0)} ms, the longest block ${slices.longest.toFixed(1)} ms`,
);
/**
 * The steps of opening a file, each working on the result of the one before. The edits below run
 * on the model put in place here.
 */
const read = await timed('read', () => parseModelText(text));
const opened = await timed('repair', () => repairModelAfterOpen(read, 'm.cmpx', null));
await timed('put in place', () => store.getState().setModel(opened.model, opened));

/**
 * Every edit gets the same four arguments and picks what it needs. It must leave another model
 * object in the store, or the loop throws; the names, ids and cell values therefore depend on i.
 */
const edits: Record<string, (store: ModelStore, network: Network, node: Node, i: number) => unknown> = {
  'enter a finding': ({ setObservation }, { id }, node) =>
    setObservation(node.id, node.configuration.states![0], undefined, id),
  'write a cell': ({ setNptProbability }, { id }, node, i) =>
    setNptProbability(node.id, 0, 0, (i + 1) / 100, id),
  'remove a link': ({ deleteLink }, { links }) => deleteLink(links[0].parent, links[0].child),
  'rename a node': ({ renameNode }, { id }, node, i) => renameNode(node.id, `Name ${i}`, id),
  'give a node another id': ({ changeNodeId }, { id }, node, i) => changeNodeId(node.id, `other_${i}`, id),
  'add a node': ({ addNode }) => addNode(),
  'redo and undo'({ redo, undo }) {
    // Redo needs an undone step, which the edit before leaves behind, so this entry cannot come
    // first. The undo then restores the state for the next run.
    redo();
    undo();
  },
};
for (const [name, edit] of Object.entries(edits)) {
  const times = Array.from({ length: 20 }, (_, i) => {
    const { model, setActiveNetwork } = store.getState();
    const network = model.networks[i % networks];
    // Findings and table cells need a node with states, so the others are filtered out; ranked
    // nodes are left out as well.
    const discrete = network.nodes.filter(
      ({ configuration }) => configuration.states && configuration.type !== 'Ranked',
    );
    // Done before the clock starts, so that changing networks does not count as part of the edit.
    setActiveNetwork(network.id);
    const started = performance.now();
    // Starts at the sixth node and moves on by one when the networks have been gone through. With
    // 40 networks the 20 runs use index 5 throughout; with 10, runs 10 to 19 use index 6. The
    // remainder keeps the index inside short lists.
    edit(store.getState(), network, discrete[(5 + Math.floor(i / networks)) % discrete.length], i);
    const took = performance.now() - started;
    // Redo and undo end where they began, so the check for a change and the further undo do not
    // apply.
    if (name === 'redo and undo') return took;
    if (store.getState().model === model) throw new Error(`Nothing done: ${name}`);
    // The next edit shall find all figures again.
    store.getState().undo();
    return took;
  }).sort((a, b) => a - b);
  // Of 20 sorted times, index 10 is the upper of the two middle ones and 19 the longest.
  console.log(`${name}: ${times[10].toFixed(1)} ms, the longest ${times[19].toFixed(1)} ms`);
}

/**
 * Measures only what work does before it returns. For a promise, the wait would not be in the
 * printed time.
 */
async function timed<T>(name: string, work: () => T): Promise<T> {
  const started = performance.now();
  const done = work();
  console.log(`${name}: ${(performance.now() - started).toFixed(0)} ms`);
  return done;
}

/** The longest time in which nothing else of the page could run. */
async function longestBlock(work: () => Promise<unknown>) {
  let [longest, last, going] = [0, performance.now(), true];
  const started = last;
  // Runs again whenever the event loop gets a turn, so the gap between two runs is the time in
  // which it was held up. Slices of 30, 12 and 25 ms give a longest block of about 30.
  const watch = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    if (going) setImmediate(watch);
  };
  setImmediate(watch);
  await work();
  going = false;
  // Counts the last gap, after the work has ended. With going false it does not schedule itself
  // again.
  watch();
  return { total: performance.now() - started, longest };
}
