import { test, vi } from 'vitest';
import type { Network, Node } from '../../../common/document/documentTypes';
import { parseModelText } from '../document/readModelText';
import { serializeModel } from '../document/writeModelText';
import { linkedModel, storeWith, yesNoNode } from '../store/testing/storeFixture';
import { statePositions, parentStates } from '../../../common/document/parentCombinations';

function rnd(seed: number) { let s = seed * 7919 + 13; return () => { s = (s * 1103515245 + 12345) % 2147483648; return (s >>> 8) / 8388608; }; }
/** columns by (parent,lag) states */
function meaning(network: Network, node: Node) {
  const links = network.links.filter((l) => l.child === node.id);
  const ps = parentStates(network, node);
  const g = node.configuration.table?.probabilities ?? [];
  const out: Record<string, string> = {};
  (g[0] ?? []).forEach((_, c) => {
    const pos = statePositions(c, ps);
    const key = links.map((l, i) => `${l.parent}@${l.lag ?? 0}=${ps[i].states[pos[i]]}`).sort().join();
    out[key] = g.map((r) => r[c].toFixed(4)).join('/');
  });
  return JSON.stringify(Object.entries(out).sort());
}
test('search', () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const faults: Record<string, number> = {}; const ex: Record<string, string> = {};
  const hit = (k: string, e: string) => { faults[k] = (faults[k] ?? 0) + 1; ex[k] ??= e; };
  for (let seed = 1; seed < 1500; seed++) {
    const next = rnd(seed); const below = (n: number) => Math.floor(next() * n); const one = <T,>(a: T[]) => a[below(a.length)];
    const nodes = ['a', 'b', 'c'].map((id) => yesNoNode(id, id, 0));
    nodes[1].configuration.states = ['x', 'y', 'z']; nodes[1].configuration.type = 'Labelled';
    nodes[1].configuration.table!.probabilities = [[0.2], [0.3], [0.5]];
    const kind = one(['manual', 'rules', 'asymmetric', 'boolean', 'elicited']);
    nodes[2].configuration = { type: 'Labelled', states: ['L', 'M', 'H'], table: { type: 'Manual', probabilities: [[0.2], [0.3], [0.5]] } };
    const net: Network = { id: 'n', name: 'n', kind: 'dynamic', nodes, links: [] };
    const store = storeWith({ ...linkedModel(), networks: [net], links: [], dataSets: [{ id: 'Case 1', observations: [], results: [] }] });
    const S = () => store.getState(); const N = () => S().model.networks[0]; const C = () => N().nodes[2];
    S().addLink('a', 'c'); S().addLink('b', 'c');
    S().setLinkLags('a', 'c', one([[0, 1], [1, 2], [0, 1, 2]])); if (below(2)) S().setLinkLags('b', 'c', [0, 1]);
    const width = C().configuration.table!.probabilities![0].length;
    if (kind === 'manual' || kind === 'elicited') for (let r = 0; r < 3; r++) for (let c = 0; c < width; c++) S().setNptProbability('c', r, c, below(1000) / 1000);
    const dist = () => ({ kind: 'dist' as const, probs: [next(), next(), next()] });
    if (kind === 'rules') S().setDecisionRules('c', { rules: [
      { id: '1', condition: { kind: 'discrete', parentId: 'a', state: 'Yes' }, outcome: dist() },
      { id: '2', condition: { kind: 'discrete', parentId: 'b', state: 'y' }, outcome: dist() }], otherwise: dist() } as never);
    if (kind === 'asymmetric') S().setAsymmetricNpt('c', { fragments: [1, 2, 3].map((i) => ({ id: `f${i}`, name: '', probs: [next(), next(), next()] })),
      rules: [{ id: 'r', conditions: [{ parentId: 'a', state: 'Yes' }, { parentId: 'b', state: 'y' }], fragmentId: 'f1' }, { id: 's', conditions: [{ parentId: 'b', state: 'x' }], fragmentId: 'f2' }], defaultFragmentId: 'f3' });
    if (kind === 'boolean') { S().setBooleanNpt('c', { fn: 'noisyor', parentIds: ['a'], probs: { a: '0.3' }, leak: '0.1' }); }
    const done: string[] = [kind, JSON.stringify(N().links)];
    for (let i = 0; i < 5; i++) {
      const old = meaning(N(), C());
      const act = one(['reorder', 'setorder', 'lags', 'rename', 'state']);
      const links = N().links.filter((l) => l.child === 'c');
      if (act === 'reorder') S().reorderParent('c', below(links.length), one([-1, 1]));
      if (act === 'setorder') S().setParentOrder('c', [one(['a', 'b'])]);
      if (act === 'lags') { const p = one(['a', 'b']); S().setLinkLags(p, 'c', links.filter((l) => l.parent === p).map((l) => l.lag ?? 0)); }
      if (act === 'rename') S().renameNode('a', `n${i}`);
      if (act === 'state') { const s = C().configuration.states!; S().setNodeStates('c', [...s.slice(0, 2), `H${i}`]); }
      done.push(act);
      const now = meaning(N(), C());
      if (now !== old) { hit(`${kind} ${act}`, done.join(' ')); break; }
      const again = parseModelText(serializeModel(S().model));
      const n2 = again.networks[0];
      if (JSON.stringify(n2.links) !== JSON.stringify(N().links)) { hit(`${kind} links reopen`, done.join(' ')); break; }
      if (meaning(n2, n2.nodes[2]) !== now) { hit(`${kind} reopen`, done.join(' ')); break; }
    }
  }
  console.info(JSON.stringify(faults, null, 1), JSON.stringify(ex, null, 1));
});
