/*
 * How long a large model takes to save, to open and to edit.
 *   node bench/run.mjs bench/document/main.ts [nodes] [cases] [networks]
 */
import { parseModelText } from '../../page/model/document/readModelText';
import { randomModel } from '../../page/model/document/testing/randomModel';
import { modelFileContents, serializeModel } from '../../page/model/document/writeModelText';
import { repairModelAfterOpen } from '../../page/model/files/openRepairs';
import { createModelStore, type ModelStore } from '../../page/model/store/modelStore';

const [nodes = 2000, cases = 20, networks = 1] = process.argv.slice(2).map(Number);
const model = randomModel(1, { networks, nodes: nodes / networks, cases });
const store = createModelStore();

const text = await timed('save in one go', () => serializeModel(model));
console.log(`${(text.length / 1e6).toFixed(0)} MB`);
const slices = await longestBlock(() => modelFileContents(model));
console.log(
  `save in slices: ${slices.total.toFixed(0)} ms, the longest block ${slices.longest.toFixed(1)} ms`,
);
const read = await timed('read', () => parseModelText(text));
const opened = await timed('repair', () => repairModelAfterOpen(read, 'm.cmpx', null));
await timed('put in place', () => store.getState().setModel(opened.model, opened));

const { nodes: all, links } = store.getState().model.networks[0];
const discrete = all.filter(({ configuration }) => configuration.states && configuration.type !== 'Ranked');
const edits: Record<string, (store: ModelStore, i: number) => unknown> = {
  'enter a finding': ({ setObservation }, i) =>
    setObservation(discrete[i].id, discrete[i].configuration.states![0]),
  'write a cell': ({ setNptProbability }, i) => setNptProbability(discrete[i].id, 0, 0, i / 100),
  'remove a link': ({ deleteLink }, i) => deleteLink(links[i].parent, links[i].child),
  'rename a node': ({ renameNode }, i) => renameNode(discrete[i].id, `Name ${i}`),
  'give a node another id': ({ changeNodeId }, i) => changeNodeId(all[i + 40].id, `other_${i}`),
  'undo and redo'({ undo, redo }) {
    undo();
    redo();
  },
  'add a node': ({ addNode }) => addNode(),
};
for (const [name, edit] of Object.entries(edits)) {
  const times = Array.from({ length: 20 }, (_, i) => {
    const { model } = store.getState();
    const started = performance.now();
    edit(store.getState(), i + 5);
    const took = performance.now() - started;
    if (store.getState().model === model && !name.startsWith('undo'))
      throw new Error(`Nothing done: ${name}`);
    return took;
  }).sort((a, b) => a - b);
  console.log(`${name}: ${times[10].toFixed(1)} ms, the longest ${times[19].toFixed(1)} ms`);
}

console.log(`${store.getState().past.length} steps to undo`);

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
  const watch = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    if (going) setImmediate(watch);
  };
  setImmediate(watch);
  await work();
  going = false;
  watch();
  return { total: performance.now() - started, longest };
}
