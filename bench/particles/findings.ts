/*
 * What findings cost where draws have to be led to them, and how far off the figures then are: sharp measurements in a
 * model of normal laws, written so that nothing has a closed form, beside the same model solved exactly.
 *   node bench/run.mjs bench/particles/findings.ts [draws]
 */
import { type SmallModel, solveSmall } from '../../engine/particles/testing/smallModels';

const COUNT = Number(process.argv[2] ?? 1000);
const SEEDS = 2;

/** Each node hangs on up to three before it; some of the last are measured. */
function model(size: number, findings: number, exact: boolean): SmallModel {
  const nodes: SmallModel['nodes'] = {};
  const links: string[] = [];
  const hidden = (formula: string) => (exact ? formula : `max(${formula}, -1000)`);
  for (let i = 0; i < size; i++) {
    const parents = i < size / 8 ? [] : [...new Set([1, 3 + (i % 5), 8 + (i % 11)].map((back) => i - back))];
    const causes = parents.filter((parent) => parent >= 0);
    const sum = causes.map((parent, k) => `${(2 + k) / 10} * n${parent}`).join(' + ') || '0';
    nodes[`n${i}`] = `Normal(${hidden(sum)}, ${0.3 + (i % 7) / 7})`;
    links.push(...causes.map((parent) => `n${parent} n${i}`));
  }
  const found = Array.from({ length: findings }, (_, k) => [`m${k}`, k % 2 ? -0.5 : 1] as const);
  found.forEach(([id], k) => {
    const measured = `n${size - 1 - 7 * k}`;
    nodes[id] = `Normal(${hidden(measured)}, 0.01)`;
    links.push(`${measured} ${id}`);
  });
  return { nodes, links: links.join(' '), findings: Object.fromEntries(found) };
}

for (const [size, findings] of [
  [100, 0],
  [100, 1],
  [100, 3],
  [200, 1],
  [200, 2],
]) {
  const { results: right } = await solveSmall(model(size, findings, true));
  let [time, squares, figures] = [0, 0, 0];
  for (let seed = 1; seed <= SEEDS; seed++) {
    const settings = { count: COUNT, seed, calculationMode: 'sampled' } as const;
    const before = process.cpuUsage();
    const { results } = await solveSmall({ ...model(size, findings, false), settings });
    const { user, system } = process.cpuUsage(before);
    time += (user + system) / 1000 / SEEDS;
    for (const [id, { summaryStatistics: own }] of results) {
      const { mean, standardDeviation } = right.get(id)!.summaryStatistics!;
      if (!standardDeviation) continue;
      squares += ((own!.mean! - mean!) / standardDeviation) ** 2;
      figures++;
    }
  }
  const error = Math.sqrt(squares / figures).toFixed(3);
  console.log(`${size} nodes, ${findings} findings: ${time.toFixed(0)} ms, means off by ${error} SD`);
}
