// Regressions with many rows and levels: the processor time of the posterior with 1,000 draws and of the classical fit.
// With the folder of another version both run in turns, and the greatest difference of an estimate is told in its errors.
//   node bench/regression/main.mjs [part of a name] [folder of another version]
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { rolldown } from 'rolldown';
import { watPlugin } from '../../scripts/watPlugin.mjs';

/**
 * An empty part is contained in all names, so that without arguments all regressions run.
 */
const [part = '', other] = process.argv.slice(2);
/** Slow ones run once. */
const [TURNS, LONG] = [3, 4000];
const DRAWS = 1000;

const scratch = mkdtempSync(join(tmpdir(), 'regressions-'));
try {
  const versions = [];
  // The present version is the folder the script is started in; the other joins only when it is
  // named.
  for (const [name, folder] of Object.entries({ now: '.', ...(other && { other }) })) {
    const at = (file) => resolve(folder, 'engine', file);
    // Each version is bundled from its own sources into its own folder, so both can be loaded side
    // by side in one process.
    const bundle = await rolldown({
      input: { glm: at('learning/kinds/glm.ts'), random: at('numeric/random.ts') },
      platform: 'node',
      plugins: [watPlugin()],
      logLevel: 'silent',
    });
    await bundle.write({ dir: join(scratch, name), format: 'esm', entryFileNames: '[name].mjs' });
    const load = (file) => import(pathToFileURL(join(scratch, name, `${file}.mjs`)).href);
    versions.push({ name, ...(await load('glm')), ...(await load('random')) });
  }
  const rows = [];
  for (const [name, make] of Object.entries(cases()).filter(([each]) => each.includes(part))) {
    for (const [way, run] of Object.entries({ posterior, classical })) {
      const found = versions.map((version) => ({ version, times: [] }));
      // Within a turn the versions run one after the other, so that a machine that slows down
      // burdens both and not just the later one.
      for (let turn = 0; turn < TURNS; turn++)
        for (const each of found) {
          // In the first turn there is no time yet and the comparison is false, so each version
          // runs at least once.
          if (each.times[0] > LONG) continue;
          // Made anew before the clock starts. The seed is fixed, so the data are equal, and
          // nothing that a run leaves on the object reaches the next.
          const spec = make();
          const started = process.cpuUsage();
          each.figures = run(each.version, spec);
          each.times.push(process.cpuUsage(started).user / 1000);
        }
      // No figures means that this way does not exist for the regression, so it gets no row.
      if (!found[0].figures) continue;
      // The least of the turns is shown, as the one least disturbed by other work.
      const times = found.map(({ version, times: own }) => [
        `${version.name}, ms`,
        Math.round(Math.min(...own)),
      ]);
      rows.push({ regression: name, way, ...Object.fromEntries(times), ...difference(found) });
    }
  }
  console.table(rows);
} finally {
  rmSync(scratch, { recursive: true, force: true });
}

/**
 * Draws 1000 in four runs of 250 with seeds 1 to 4, joins the runs by column and sums up each
 * column by its mean and spread.
 */
function posterior({ glm, randomStream }, spec) {
  const stop = { stopped: false, check() {} };
  const request = { random: randomStream({ seed: 1 }), stop, found: new Map(), inputs: new Map() };
  const found = glm.posterior(spec, request);
  if (!found) return undefined;
  const runs = [1, 2, 3, 4].map((seed) => found.draw(DRAWS / 4, randomStream({ seed })));
  const columns = [...runs[0].columns.keys()].map((id) => [
    id,
    runs.flatMap(({ columns: own }) => [...own.get(id)]),
  ]);
  return new Map(
    columns.map(([id, values]) => {
      const mean = values.reduce((sum, each) => sum + each, 0) / values.length;
      const squares = values.reduce((sum, each) => sum + (each - mean) ** 2, 0);
      // The error is the standard deviation of the draws, not that of their mean, so it is on the
      // scale of a standard error in the classical fit.
      return [id, { estimate: mean, error: Math.sqrt(squares / values.length) }];
    }),
  );
}

/** Nothing for outcomes that have none. */
function classical({ glm }, spec) {
  const isRandom = spec.factors.some(({ effect }) => effect === 'random');
  if (isRandom && spec.family !== 'gaussian') return undefined;
  const { terms } = glm.classical(spec);
  // Where a term has no standard error, the size of the estimate itself serves as the scale, which
  // makes its difference a relative one.
  return new Map(terms.map(({ id, estimate, se }) => [id, { estimate, error: se ?? Math.abs(estimate) }]));
}

/**
 * Tells the estimate that lies furthest apart, in errors of the present version: 0.52 against 0.50
 * with an error of 0.04 gives 0.5. The floor of 1e-9 keeps an error of zero from dividing by zero.
 */
function difference([now, before]) {
  if (!before?.figures) return {};
  const apart = [...now.figures].map(([id, { estimate, error }]) => {
    const own = before.figures.get(id);
    return [id, Math.abs(estimate - own.estimate) / Math.max(error, 1e-9)];
  });
  const [id, most] = apart.reduce((a, b) => (b[1] > a[1] ? b : a));
  return { 'most apart': `${id} ${most.toFixed(4)}` };
}

/** Made-up data: two covariates, and groups of which each has an effect of its own. */
function cases() {
  // The entries are functions, so data are made only for the regressions that run.
  const linear = (rows, groups, more = {}) => regression('gaussian', rows, groups, more);
  return {
    'linear, 10,000 rows, 200 groups': () => linear(10_000, [200]),
    'linear, 600 rows, 150 and 100 crossed groups': () => linear(600, [150, 100]),
    'linear, 1,000 rows, 50 groups with slopes': () => linear(1000, [50], { slopes: ['a'] }),
    'linear, 100,000 rows': () => linear(100_000, []),
    'Poisson, 100,000 rows': () => regression('poisson', 100_000, []),
    'logistic, 100,000 rows': () => regression('bernoulli', 100_000, []),
    'Poisson, 2,000 rows, 50 groups': () => regression('poisson', 2000, [50]),
    'Poisson, 400 rows, 120 and 60 crossed groups': () => regression('poisson', 400, [120, 60]),
    'logistic, 1,000 rows, 60 and 40 crossed groups': () => regression('bernoulli', 1000, [60, 40]),
  };
}

function regression(family, count, groups, more) {
  const { uniform, normal } = numbers(7);
  // One effect for each group, with a standard deviation of 0.6. Rows of the same group share it,
  // which ties them together.
  const effects = groups.map((size) => Array.from({ length: size }, () => 0.6 * normal()));
  const rows = Array.from({ length: count }, () => {
    const x = [normal(), 3 + 2 * normal()];
    const chosen = groups.map((size) => Math.floor(uniform() * size));
    const mean = 0.3 + 0.5 * x[0] - 0.2 * x[1] + chosen.reduce((sum, own, k) => sum + effects[k][own], 0);
    // Levels read g12 or h3. Two letters allow for at most two groupings.
    const levels = chosen.map((own, k) => `${'gh'[k]}${own}`);
    return { x, y: outcome(family, mean, { uniform, normal }), ...(groups.length && { levels }) };
  });
  return {
    ...{ family, outcome: 'y', intercept: true, standardise: true, covariates: ['a', 'c'], rows },
    link: { gaussian: 'identity', poisson: 'log', bernoulli: 'logit' }[family],
    coefPrior: { treatment: 'fixed', scale: 2.5 },
    ...(family === 'gaussian' && { spreadForm: 'precision' }),
    factors: groups.map((_, k) => ({ name: 'gh'[k], effect: 'random', ...more })),
  };
}

/**
 * The mean is on the scale of the link: taken as it is for gaussian, through the logistic curve
 * for bernoulli and through exp for Poisson.
 */
function outcome(family, mean, { uniform, normal }) {
  if (family === 'gaussian') return mean + normal();
  if (family === 'bernoulli') return Number(uniform() < 1 / (1 + Math.exp(-mean)));
  let count = 0;
  // Counts how many uniform numbers can be multiplied before the product falls to exp(-rate). For
  // a mean of 0 the rate is 1 and the start 0.368: draws of 0.8, 0.5 and 0.9 give 0.46, 0.92 and
  // 1.02, so the count is 2.
  for (let rest = Math.exp(-Math.exp(mean)) / uniform(); rest < 1; rest /= uniform()) count++;
  return count;
}

function numbers(seed) {
  let state = seed;
  const uniform = () => {
    // Math.imul keeps the low 32 bits of the product, and the shift by zero makes the state an
    // unsigned whole number again.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    // The half keeps the result strictly between 0 and 1, so the logarithm in normal and the
    // division in outcome do not meet a zero.
    return (state + 0.5) / 2 ** 32;
  };
  // The Box-Muller transform, of which only the cosine half is used, so each normal number takes
  // two uniform ones.
  const normal = () => Math.sqrt(-2 * Math.log(uniform())) * Math.cos(2 * Math.PI * uniform());
  return { uniform, normal };
}
