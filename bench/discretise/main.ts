/*
 * Dynamic discretisation beside closed forms, and its time on larger networks.
 *   node bench/run.mjs bench/discretise/main.ts [convergence] [part of a name]
 */
import { KNOWN_ANSWERS, solveKnown } from '../../engine/discretise/testing/knownAnswers';
import type { SmallModel } from '../../engine/particles/testing/smallModels';

const [convergence = '0.01', part = ''] = process.argv.slice(2);
/**
 * The same settings go to the known answers and to the larger networks, so their times belong to
 * one convergence.
 */
const settings = { convergence: Number(convergence) };

const rows: Record<string, unknown>[] = [];
for (const known of KNOWN_ANSWERS.filter(({ name }) => name.includes(part))) {
  // The time covers the whole network, so the rows of its nodes repeat the same figure.
  const started = performance.now();
  const { results } = await solveKnown(known, settings);
  const ms = performance.now() - started;
  for (const [node, [mean, deviation]] of Object.entries(known.truth)) {
    // A node without a result shows NaN and 0 bins instead of ending the run.
    const { summaryStatistics, resultValues } = results.get(node) ?? {
      summaryStatistics: {},
      resultValues: [],
    };
    const found = summaryStatistics?.standardDeviation ?? Number.NaN;
    // The error of the mean is taken relative to the mean or the deviation, whichever is larger,
    // so a true mean of 0 does no harm: with deviation 1 and 0.02 found, it is 2.00 %. Where the
    // true deviation is 0, no ratio exists and the deviation found is shown itself.
    rows.push({
      network: known.name,
      node,
      'mean off by': percent(
        ((summaryStatistics?.mean ?? Number.NaN) - mean) / Math.max(Math.abs(mean), deviation),
      ),
      'deviation off by': percent(deviation ? found / deviation - 1 : found),
      bins: resultValues.length,
      'entropy error': summaryStatistics?.entropyError?.toExponential(1),
      ms: Math.round(ms),
    });
  }
}
console.table(rows);

const larger = Object.entries({ 'twenty nodes': twentyNodes(), 'chain of forty': chain(40) }).filter(
  ([name]) => name.includes(part),
);
// The first run also pays for code that is not yet warmed up, so it is shown apart from the best
// of the five.
for (const [name, model] of larger) {
  const times: number[] = [];
  for (let i = 0; i < 5; i++) {
    const started = performance.now();
    await solveKnown(model, settings);
    times.push(performance.now() - started);
  }
  console.log(`${name}: ${Math.round(times[0])} ms first, then ${Math.round(Math.min(...times))} ms`);
}

/** What a small risk model looks like: causes, rates, costs, a total. */
function twentyNodes(): SmallModel {
  const nodes: SmallModel['nodes'] = {};
  const links: string[] = [];
  // Each round adds a group of four nodes that meets the others only in total. The rate has two
  // laws, one for each state of its flag, and feeds both the mean and the second parameter of the
  // loss.
  for (let i = 0; i < 5; i++) {
    nodes[`flag${i}`] = { type: 'Boolean', states: ['No', 'Yes'], grid: [[0.7], [0.3]] };
    nodes[`rate${i}`] = { each: [`Gamma(2, ${i + 1})`, `Gamma(4, ${i + 1})`] };
    nodes[`cost${i}`] = `LogNormal(${i / 5}, 0.5)`;
    nodes[`loss${i}`] = `Normal(rate${i} * cost${i}, 1 + rate${i})`;
    links.push(`flag${i} rate${i}, rate${i} loss${i}, cost${i} loss${i}, loss${i} total`);
  }
  nodes.total = 'Arithmetic(loss0 + loss1 + loss2 + loss3 + loss4)';
  return { nodes, links: links.join(',') };
}

function chain(length: number): SmallModel {
  const nodes: SmallModel['nodes'] = { n0: 'Normal(0, 1)' };
  const links: string[] = [];
  for (let i = 1; i < length; i++) {
    // Read as a variance, 0.19 makes up for what the factor 0.9 takes away: 0.81 + 0.19 = 1, so
    // the spread stays the same along the chain.
    nodes[`n${i}`] = `Normal(0.9 * n${i - 1}, 0.19)`;
    links.push(`n${i - 1} n${i}`);
  }
  // The finding sits on the last node, n39 for a length of 40, so it has to work back through the
  // whole chain to n0.
  return { nodes, links: links.join(','), findings: { [`n${length - 1}`]: 1 } };
}

function percent(share: number) {
  return `${(100 * share).toFixed(2)} %`;
}
