/*
 * Runs a particle calculation of two linked networks on a real engine, cancels it once midway,
 * then runs it three more times and prints what came back. One engine serves the whole file, and
 * its list of recorded requests is the state that the test reads to see which routes were called.
 * That list and the notes shown are emptied between the stages, so each printout covers its own
 * stage. Apart from the wait for one request, nothing is asserted: the results are printed for
 * reading.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { Model, Node } from '../../../common/document/documentTypes';
import { type RealEngine, realEngine } from '../../engine/client/testing/realEngine';
import { planNow } from '../../engine/planNow';
import { dismissAllNotes, shownNotes } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { calculateCommand } from './calculateCommand';

let engine: RealEngine;
beforeAll(async () => { engine = await realEngine(); }, 60_000);
afterAll(() => engine.stop());
beforeEach(() => { dismissAllNotes(); engine.requests.length = 0; });
const store = () => useModelStore.getState();
/**
 * Without `init` the key `initialExpressions` is left out altogether. `more` is spread last, so it
 * can add to the node or replace its fields, as `timeRole` does for f.
 */
const num = (id: string, e: string, init?: string, more: Partial<Node> = {}): Node => ({
  id, name: id, configuration: { type: 'ContinuousInterval', simulated: true, table: { type: 'Expression', expressions: [e], ...(init && { initialExpressions: [init] }) } }, ...more,
});
/**
 * Builds new objects on every call. Three links feed x into f, one for each of the steps 1 to 3.
 */
const model = (): Model => ({
  id: 'two',
  networks: [
    { id: 'up', name: 'Up', kind: 'dynamic', nodes: [num('x', 'Normal(Previous(x) + sin(Previous(x)), 1)', 'Normal(10, 1)')], links: [{ parent: 'x', child: 'x', lag: 1 }], dbn: { horizon: 3 } },
    { id: 'down', name: 'Down', kind: 'dynamic', nodes: [num('f', 'Normal(0, 1)', undefined, { timeRole: 'input' }), num('z', 'Normal(Previous(z) * 0.5 + sin(f), 1)', 'Normal(0, 1)')], links: [{ parent: 'z', child: 'z', lag: 1 }, { parent: 'f', child: 'z' }], dbn: { horizon: 3 } },
  ],
  links: [1, 2, 3].map((step) => ({ sourceNetwork: 'up', sourceNode: 'x', targetNetwork: 'down', targetNode: 'f', step })),
  dataSets: [{ id: 'Case 1', observations: [], results: [] }],
  settings: { engine: 'particle', particle: { count: 500, seed: 1 } },
} as unknown as Model);


test('feeds', async () => {
  // The spread replaces `settings` as a whole: the run has 20000 particles and seed 2 rather than
  // 500 and 1.
  store().setModel({ ...model(), settings: { engine: 'particle', particle: { count: 20000, seed: 2 } } } as Model, {});
  const run = calculateCommand();
  // Only the network 'down' has two nodes, f and z, so a length of 2 tells its request from that
  // of 'up'.
  const asked = () => engine.requests.filter(({ route, params }) => route === 'dbn/calculate' && (params.step as any).nodes.length === 2).length;
  await vi.waitFor(() => expect(asked()).toBe(1), { timeout: 30000, interval: 1 });
  // The run was started without awaiting it, so the cancel arrives after the request for 'down'
  // was seen and before `run` is awaited.
  store().calcCancel!();
  console.log('first', await run, engine.requests.map(({ route }) => route).join(), Object.keys(store().dbnResults));
  console.log(shownNotes().map(({ title, body }) => `${title} | ${body}`).join('\n'));
  engine.requests.length = 0; dismissAllNotes();
  for (let i = 0; i < 3; i++) {
    // Arguments are evaluated from left to right, so the routes are joined only after the awaited
    // run has ended.
    console.log('again', await calculateCommand(), engine.requests.map(({ route }) => route).join(), JSON.stringify(planNow().stages));
    engine.requests.length = 0;
  }
  console.log(shownNotes().map(({ title, body }) => `${title} | ${body}`).join('\n'));
}, 60000);
