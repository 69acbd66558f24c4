/*
 * How good the elimination orders are: their clique cells beside those of the best of 1000 searches by chance.
 *   node bench/run.mjs bench/exact/order.ts <folder of .bif or .bif.gz files> [names]
 */
import { eliminationOrder } from '../../engine/exact/order';
import { networksIn } from './readNetwork';

const SEARCHES = 1000;

const rows = networksIn(process.argv[2], process.argv[3]).map(({ name, network: { sizes, factors } }) => {
  const domains = factors.map(({ variables }) => variables);
  const started = performance.now();
  const usual = eliminationOrder(sizes, domains);
  const ms = performance.now() - started;
  const best = eliminationOrder(sizes, domains, { tries: SEARCHES, share: Infinity, seed: 2 });
  return {
    network: name,
    'over the best': Number((usual.cells / best.cells).toFixed(3)),
    searches: usual.tries,
    ms: Math.round(ms),
    'million cells': Number((usual.cells / 1e6).toPrecision(3)),
  };
});
console.table(rows);
console.log('Goal: at most 1.1 times the cells of the best.');
