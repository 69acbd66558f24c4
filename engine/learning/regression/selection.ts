import type { GlmSpec } from '../../../common/document/learningTypes';
import { newtonMaximum } from '../../numeric/optimise';
import type { RandomStream } from '../../numeric/random';
import { Refusal } from '../../work/refusal';
import type { Stop } from '../../work/stop';
import type { KindPosterior } from '../kinds/kindRules';
import { logDeterminantOf, lowerOf } from '../multivariate/wishart';
import { gaussianModel } from './gaussianModel';
import { learnedRegression } from './learnedCoefficients';
import { modeFinder } from './modeFinder';
import { coefficientPrior, residualPrior } from './priors';
import type { Design } from './regressionDesign';
import { countTerm, likelihoodModel, rowsOf } from './regressionLikelihoods';
import type { RegressionModel } from './regressionModel';
import { regressionPosterior } from './regressionPosterior';

/** Every combination of so many regressors is weighed; fewer where an outcome has several equations. */
const MOST = { one: 12, several: 5 };
/** Combinations that are drawn from: the likeliest ones that hold nearly all. */
const [KEPT, KEPT_SHARE] = [48, 0.998];

interface Combination {
  design: Design;
  /** Of the evidence times the prior probability. */
  logWeight: number;
}

/** Refuses in words what would take too long. */
export function checkSelection(
  { covariates = [], factors = [] }: GlmSpec,
  { categories, spreads }: Design,
): void {
  const most = categories.length ? MOST.several : MOST.one;
  if (covariates.length > most)
    throw new Refusal(
      `This engine learns which of up to ${most} regressors belong here. Choose a shortlist first.`,
    );
  if (spreads.length || factors.some(({ effect }) => effect !== 'fixed'))
    throw new Refusal(
      'This engine learns which regressors belong only beside fixed effects and a fixed prior.',
    );
}

/**
 * A regression that does not know which regressors belong: all combinations, each as likely as the data find it (Bayesian
 * model averaging).
 */
export function selectionPosterior(
  given: GlmSpec,
  design: Design,
  random: RandomStream,
  stop: Stop,
): KindPosterior | undefined {
  checkSelection(given, design);
  // The residual spread has one prior, whatever is left out.
  const spec = design.family === 'gaussian' ? { ...given, ...residualPrior(given, design) } : given;
  const all = combinationsOf(spec, design, stop).sort((a, b) => b.logWeight - a.logWeight);
  const [{ logWeight: highest }] = all;
  const total = all.reduce((sum, each) => sum + Math.exp(each.logWeight - highest), 0);
  const kept: { posterior: KindPosterior; weight: number }[] = [];
  const logAll = highest + Math.log(total) + countTerm(design);
  let held = 0;
  for (const { design: own, logWeight } of all) {
    const share = Math.exp(logWeight - highest) / total;
    const posterior = regressionPosterior(spec, own, random, stop);
    if (posterior) kept.push({ posterior, weight: share });
    held += share;
    if (held > KEPT_SHARE || kept.length === KEPT) break;
  }
  if (!kept.length) return undefined;
  const sum = kept.reduce((before, { weight }) => before + weight, 0);
  const ids = design.terms.map(({ id }) => id);
  return {
    rows: design.rows.length,
    forms: new Map(),
    learned: (drawn) => ({
      ...learnedRegression(design, drawn),
      method: `${all.length.toLocaleString('en')} combinations of regressors, weighed by their evidence`,
    }),
    draw(count, stream) {
      const columns = new Map<string, Float64Array>();
      const order = shuffled(count, stream);
      const start = stream.uniform();
      let variance = 0;
      let from = 0;
      let reached = 0;
      for (const [i, { posterior, weight }] of kept.entries()) {
        reached += weight / sum;
        const to =
          i === kept.length - 1
            ? count
            : Math.min(count, Math.max(from, Math.floor(reached * count + start)));
        if (to === from) continue;
        const { columns: own, effective = to - from } = posterior.draw(to - from, stream);
        variance += ((to - from) / count) ** 2 / effective;
        // A regressor that is left out has no effect.
        for (const id of new Set([...ids, ...own.keys()])) {
          if (!columns.has(id)) columns.set(id, new Float64Array(count));
          const values = own.get(id);
          if (values) for (let k = from; k < to; k++) columns.get(id)![order[k]] = values[k - from];
        }
        from = to;
      }
      return { columns, logEvidence: logAll, effective: 1 / variance };
    },
  };
}

/** How likely each regressor belongs before the data. */
export function inclusionPrior({ inclusionPrior: given = 0.5 }: GlmSpec): number {
  return Math.min(0.999, Math.max(0.001, given));
}

function combinationsOf(spec: GlmSpec, design: Design, stop: Stop): Combination[] {
  const slopes = design.terms.filter(({ kind }) => kind === 'slope');
  const chance = inclusionPrior(spec);
  return Array.from({ length: 2 ** slopes.length }, (_, mask) => {
    stop.check();
    const out = new Set(slopes.filter((__, k) => !((mask >> k) & 1)));
    const own = { ...design, terms: design.terms.filter((term) => !out.has(term)) };
    const prior = (slopes.length - out.size) * Math.log(chance) + out.size * Math.log(1 - chance);
    return { design: own, logWeight: prior + evidenceAround(spec, own, stop) };
  });
}

/** The evidence as a normal law around the highest place has it. */
function evidenceAround(spec: GlmSpec, design: Design, stop: Stop): number {
  if (design.family === 'gaussian') return peakEvidence(gaussianModel(spec, design, stop), stop);
  if (design.categories.length) return peakEvidence(likelihoodModel(spec, design, stop), stop);
  const priors = design.terms.map((term) => {
    const prior = coefficientPrior(spec, design, term);
    return prior.kind === 'normal' ? prior : { mean: 0, sd: 2.5 };
  });
  const rows = rowsOf(design);
  const offsets = rows.map((row) =>
    row.terms.reduce((sum, term, k) => sum + row.values[k] * priors[term].mean, 0),
  );
  const units = priors.map(({ sd }) => sd);
  const flat = new Array<number>(units.length).fill(1);
  return modeFinder(design, rows, offsets, units, { stop }).mode(new Float64Array(units.length), flat)
    .logWeight;
}

function peakEvidence({ dimensions, likelihood }: RegressionModel, stop: Stop): number {
  const { value, curvature } = newtonMaximum(
    (places, count) => {
      const values = likelihood(places, count);
      for (const column of places) for (let i = 0; i < count; i++) values[i] -= 0.5 * column[i] ** 2;
      return values;
    },
    new Float64Array(dimensions),
    new Float64Array(dimensions).fill(0.05),
    stop,
  );
  return value - 0.5 * logDeterminantOf(lowerOf(curvature, dimensions), dimensions);
}

function shuffled(count: number, { uniform }: RandomStream): Int32Array {
  const order = Int32Array.from({ length: count }, (_, i) => i);
  for (let i = count - 1; i > 0; i--) {
    const j = Math.floor(uniform() * (i + 1));
    [order[i], order[j]] = [order[j], order[i]];
  }
  return order;
}
