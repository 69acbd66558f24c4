import type { ModeFinder, Peak } from './modeFinder';
import type { Design } from './regressionDesign';
import { rowLikelihood, type SparseRow } from './regressionLikelihoods';

/** Where a level's law is measured, in standard deviations around the normal law that fits it; beyond it falls steadily. */
const [REACH, PIECES] = [5, 15];
const LEAST_FALL = 0.5;
/** Heights this near count as the same. */
const FLAT = 1e-5;

/** Inverse counts of all levels together, up to which normal laws do. */
const MILD = 4;

/**
 * The coefficients of the factor with the most levels drawn from a population: no two of them meet in a row. None where
 * so much is known of each that its law is as good as normal.
 */
export function levelsApart({ terms, spreads, ...design }: Design): number[] {
  const all = spreads
    .filter(({ factor }) => factor !== undefined)
    .map(({ id }) => terms.flatMap(({ spread }, i) => (spread === id ? [i] : [])));
  const most = all.reduce((longest, own) => (own.length > longest.length ? own : longest), []);
  const skewness = most.reduce((sum, level) => sum + 1 / (1 + countOf(design, terms[level].values)), 0);
  return skewness > MILD ? most : [];
}

/** How often the rarer outcome came in the rows of a level. */
function countOf({ family, outcome, trials }: Omit<Design, 'terms' | 'spreads'>, values: Float64Array) {
  let [rows, events, tried] = [0, 0, 0];
  for (let row = 0; row < values.length; row++) {
    if (!values[row]) continue;
    rows++;
    events += outcome[row];
    tried += trials[row];
  }
  if (family === 'categorical' || family === 'ordinal') return rows / 2;
  return family === 'poisson' ? events : Math.min(events, tried - events);
}

/**
 * Draws each of these levels by its own law when all else is known, near the peak that it has. Gives the logarithm of the
 * density of all, against standard normal ones without their exponents.
 */
export function levelDraws(
  design: Design,
  rows: SparseRow[],
  levels: number[],
  { predict, cutsAt, pattern }: ModeFinder,
) {
  const ranks = new Map(levels.map((level, i) => [level, i]));
  const members = levels.map((): number[] => []);
  const values = new Float64Array(rows.length);
  for (const [row, { terms, values: own }] of rows.entries())
    for (const [k, term] of terms.entries()) {
      const rank = ranks.get(term);
      if (rank === undefined) continue;
      members[rank].push(row);
      values[row] = own[k];
    }
  const places = new Map(Array.from(pattern.order, (column, place) => [column, place]));
  const heights = new Float64Array(PIECES + 1);
  const { add, end } = rowsAlong(design, heights);

  return (
    all: Float64Array,
    { factor }: Pick<Peak, 'factor'>,
    spread: number,
    uniform: () => number,
  ): number => {
    const cuts = cutsAt(all);
    let density = 0;
    for (const [i, level] of levels.entries()) {
      const deviation = 1 / factor.roots[places.get(level)!];
      const lower = all[level] - REACH * deviation;
      const width = (2 * REACH * deviation) / PIECES;
      for (let k = 0; k <= PIECES; k++) heights[k] = -0.5 * ((lower + k * width) / spread) ** 2;
      for (const row of members[i]) {
        const predictors = predict(row, all);
        predictors[0] += values[row] * (lower - all[level]);
        add(predictors, values[row] * width, rows[row], cuts);
      }
      end();
      const drawn = drawnFrom(heights, width, uniform());
      all[level] = lower + drawn.place;
      density += drawn.density + 0.5 * Math.log(2 * Math.PI);
    }
    return density;
  };
}

/** Sums up what rows say at each height, where their predictors rise from one to the next by even steps. */
function rowsAlong(design: Design, heights: Float64Array) {
  const likelihood = rowLikelihood(design);
  const { family, link } = design;
  const isCount = family === 'poisson';
  const isLogit = (family === 'bernoulli' || family === 'binomial') && link !== 'probit';
  // One logarithm serves many rows.
  const products = new Float64Array(heights.length).fill(1);
  // Rows with the same step are summed before they are spread over the heights.
  let step = 0;
  let height = 0;
  let rise = 0;
  let mass = 0;
  const end = () => {
    // Exponentials of even steps follow from one another.
    const growth = Math.exp(step);
    let power = mass;
    for (let k = 0; k < heights.length; k++) {
      heights[k] += height + k * rise - power - Math.log(products[k]);
      power *= growth;
    }
    products.fill(1);
    height = rise = mass = 0;
  };
  const add = (predictors: Float64Array, own: number, row: SparseRow, cuts: Float64Array) => {
    const first = predictors[0];
    if (!isLogit && !isCount) {
      for (let k = 0; k < heights.length; k++) {
        predictors[0] = first + k * own;
        heights[k] += likelihood(predictors, row, cuts);
      }
      return;
    }
    if (own !== step) {
      end();
      step = own;
    }
    height += row.outcome * first;
    rise += row.outcome * own;
    let power = Math.exp(first);
    if (isCount) {
      mass += row.exposure * power;
      return;
    }
    const growth = Math.exp(own);
    for (let k = 0; k < products.length; k++) {
      if (row.trials === 1) products[k] *= 1 + power;
      else heights[k] -= row.trials * Math.log(1 + power);
      power *= growth;
    }
    if (products[0] > 1e100 || products[products.length - 1] > 1e100) end();
  };
  return { add, end };
}

const areas = new Float64Array(PIECES);

/** The place at a share of the law whose logarithm goes straight from height to height, the first one at 0. */
function drawnFrom(heights: Float64Array, width: number, share: number) {
  const last = heights.length - 1;
  let highest = heights[0];
  for (let k = 1; k <= last; k++) if (heights[k] > highest) highest = heights[k];
  for (let k = 0; k <= last; k++) heights[k] = Math.max(-500, heights[k] - highest);
  const fallBefore = Math.max(heights[1] - heights[0], LEAST_FALL) / width;
  const fallAfter = Math.max(heights[last - 1] - heights[last], LEAST_FALL) / width;
  let before = Math.exp(heights[0]);
  const tail = before / fallBefore;
  let sum = tail;
  for (let k = 0; k < last; k++) {
    const after = Math.exp(heights[k + 1]);
    const rise = heights[k + 1] - heights[k];
    areas[k] = width * (Math.abs(rise) < FLAT ? (before + after) / 2 : (after - before) / rise);
    sum += areas[k];
    before = after;
  }
  sum += before / fallAfter;
  const found = (place: number, height: number) => ({ place, density: height - Math.log(sum) });
  let rest = share * sum;
  if (rest < tail) {
    const beyond = -Math.log(rest / tail);
    return found(-beyond / fallBefore, heights[0] - beyond);
  }
  rest -= tail;
  for (let k = 0; k < last; k++) {
    if (rest < areas[k]) {
      const rise = heights[k + 1] - heights[k];
      const part = rest / areas[k];
      const way = Math.abs(rise) < FLAT ? part : Math.log1p(part * Math.expm1(rise)) / rise;
      return found((k + way) * width, heights[k] + way * rise);
    }
    rest -= areas[k];
  }
  const beyond = -Math.log(Math.max(1e-300, 1 - (rest * fallAfter) / before));
  return found(last * width + beyond / fallAfter, heights[last] - beyond);
}
