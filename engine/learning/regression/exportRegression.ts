import { safeIdentifier } from '../../../common/document/identifiers';
import type { GlmSpec, LearningSpec } from '../../../common/document/learningTypes';
import { quoteState } from '../../../common/expressions/quotedStates';
import type { ExportOptions } from '../../../common/routes/learningRouteTypes';
import { deviationOf, meanOf } from '../../numeric/moments';
import { Refusal } from '../../work/refusal';
import type { FittedNetwork } from '../exportFitted';
import { lawLikelihood, maximumFit } from '../maximumLikelihood';
import { type NetworkWriter, networkWriter } from '../networkWriter';
import { digits } from '../normalChain';
import { classicalRegression, predicted, solveSquares } from './classical';
import { type Design, designOf } from './design';
import { suffixesOf } from './equations';

/** The regression as ordinary nodes: its covariates, and the outcome with the estimates written in. */
export function exportRegression(given: LearningSpec, options: ExportOptions, label: string): FittedNetwork {
  const spec = given as GlmSpec;
  const design = designOf(spec);
  const { terms, method, failures } = classicalRegression(spec, design);
  const estimates = new Map(terms.map(({ id, estimate }) => [id, Number(estimate.toPrecision(8))]));
  const network = networkWriter();
  const covariates = writeCovariates(spec, design, options, network);
  const factors = new Map(
    [...design.levels].map(([name, levels]) => {
      const shares = levels.map((level) =>
        design.terms.find((term) => term.factor === name && term.level === level),
      );
      const counts = shares.map((term) => term?.values.reduce((sum, each) => sum + each, 0) ?? 0);
      // The first level of a fixed factor has no column of its own.
      const rest = design.rows.length - counts.reduce((sum, each) => sum + each, 0);
      const all = counts.map((count, i) => (shares[i] ? count : rest));
      const node = network.labelled(
        { id: network.id(safeIdentifier(name)), name },
        levels,
        all.map((count) => count / design.rows.length),
        { role: 'input' },
      );
      return [name, node];
    }),
  );
  const predictors = suffixesOf(design).map((suffix) => {
    const parts = design.terms.flatMap(({ id, kind, covariate, factor, level, slopeOf }) => {
      const value = estimates.get(`${id}${suffix}`);
      if (!value || slopeOf !== undefined) return [];
      if (kind === 'intercept') return [`${value}`];
      if (kind === 'slope') return [`${value} * ${covariates.nodes[covariate!]}`];
      const crossed = spec.factors?.find((each) => each.name === factor)?.interaction ?? [factor!];
      const levels = crossed.length > 1 ? level!.split(' × ') : [level!];
      return [
        [
          `${value}`,
          ...crossed.map((name, k) => `Indicator(${factors.get(name)}, ${quoteState(levels[k])})`),
        ].join(' * '),
      ];
    });
    return parts.join(' + ').replaceAll('+ -', '- ') || '0';
  });
  writeOutcome(spec, design, { network, predictors, estimates });
  const highest = !failures.length || method !== `posterior mode - ${failures[0]}`;
  return {
    ...network.finish(label),
    fit: {
      estimate: highest ? 'maximum likelihood' : 'posterior mode',
      ...(!highest && { reason: failures[0] }),
      family: design.family,
      n: design.rows.length,
      method,
      failures,
    },
    ...(covariates.families.length && { inputFamilies: covariates.families }),
    ...(covariates.dropped && { droppedDependence: covariates.dropped }),
  };
}

interface Outcome {
  network: NetworkWriter;
  predictors: string[];
  estimates: ReadonlyMap<string, number>;
}

function writeOutcome(spec: GlmSpec, design: Design, { network, predictors, estimates }: Outcome) {
  const { family, link, categories, outcomeStates } = design;
  const name = spec.outcome || 'Outcome';
  const text = { id: network.id(safeIdentifier(name)), name };
  const role = { role: 'prediction' };
  const [predictor] = predictors;
  const input = (id: string, own: string, value: number) =>
    network.numeric({ id: network.id(id), name: own }, `Arithmetic(${value})`, { role: 'input' });
  if (family === 'gaussian') {
    if (!estimates.get('sigma'))
      throw new Refusal(
        'The terms foretell every value of the outcome, which leaves no spread for a node. A learning copy keeps what was learned.',
      );
    network.numeric(text, `Normal(${predictor}, ${digits(estimates.get('sigma')! ** 2)})`, role);
    return;
  }
  if (family === 'poisson') {
    const exposure = design.offset.some(Boolean) ? `${input('exposure', 'Exposure', 1)} * ` : '';
    network.numeric(text, `Poisson(${exposure}exp(${predictor}))`, role, 'IntegerInterval');
    return;
  }
  if (family === 'binomial') {
    const trials = input('trials', 'Trials', Math.round(meanOf(design.trials)));
    network.numeric(
      text,
      `Binomial(${trials}, ${link === 'probit' ? 'phi' : 'expit'}(${predictor}))`,
      role,
      'IntegerInterval',
    );
    return;
  }
  const scores = predictors.map((formula, k) =>
    network.numeric(
      {
        id: network.id(`score${predictors.length > 1 ? `_${k + 1}` : ''}`),
        name: `Score of ${categories.length > 2 && predictors.length > 1 ? categories[k + 1] : name}`,
      },
      `Arithmetic(${formula})`,
      { role: 'transform' },
    ),
  );
  if (family === 'bernoulli') {
    const labels = Object.entries(outcomeStates ?? {});
    const stateOf = (state: string) => labels.find(([, each]) => each === state)?.[0] ?? state;
    const law = link === 'probit' ? `Probit(${scores[0]}, 1, 0)` : `MultinomialLogit(${scores[0]})`;
    network.states(text, 'Boolean', [stateOf('False'), stateOf('True')], law, role);
    return;
  }
  const cuts = categories.slice(1).map((_, k) => estimates.get(`cut_${k + 1}`));
  const law =
    family === 'ordinal'
      ? `Probit(${scores[0]}, 1, ${cuts.join(', ')})`
      : `MultinomialLogit(${scores.join(', ')})`;
  network.states(text, 'Labelled', categories, law, role);
}

function writeCovariates(spec: GlmSpec, design: Design, options: ExportOptions, network: NetworkWriter) {
  const { covariates = [] } = spec;
  const families: NonNullable<FittedNetwork['inputFamilies']> = [];
  const columns = covariates.map((_, k) => design.rows.map(({ x }) => x[k]));
  const isCategorical = (name: string) => options.categorical?.includes(name) ?? false;
  const continuous = covariates.flatMap((name, k) => (isCategorical(name) ? [] : [k]));
  const together = options.covariates !== 'inputs' && !!options.dependence;
  const joined = together && continuous.length > 1 && design.rows.length > continuous.length + 2;
  const before: number[] = [];
  const nodes: string[] = [];
  covariates.forEach((name, k) => {
    const text = { id: network.id(safeIdentifier(name)), name };
    nodes.push(text.id);
    const role = { role: 'input' };
    if (options.covariates === 'inputs') {
      network.numeric(text, `Arithmetic(${short(meanOf(columns[k]))})`, role);
    } else if (isCategorical(name)) {
      const values = [...new Set(columns[k])].sort((a, b) => a - b);
      const shares = values.map(
        (value) => columns[k].filter((each) => each === value).length / columns[k].length,
      );
      network.discrete(text, values, shares, role);
    } else if (joined) {
      network.numeric(text, givenOthers(columns, k, before, nodes), role);
      before.push(k);
    } else {
      const found = fittedFamilies(columns[k]);
      families.push({ node: text.id, chosen: found[0].family, families: found });
      network.numeric(
        text,
        found[0].expression,
        role,
        found[0].family === 'Poisson' ? 'IntegerInterval' : undefined,
      );
    }
  });
  return {
    nodes,
    families,
    dropped:
      together && !joined
        ? 'The dependence was left out: it needs two continuous covariates and enough rows.'
        : undefined,
  };
}

/** One after another, each normal around a line over those before it: together the multivariate normal of the data. */
function givenOthers(columns: number[][], own: number, before: number[], nodes: string[]): string {
  const rows = columns[own].length;
  const term = (values: number[]) => ({ values: Float64Array.from(values) });
  const terms = [term(new Array<number>(rows).fill(1)), ...before.map((k) => term(columns[k]))];
  const { estimates } = solveSquares(terms, columns[own]);
  const squares = columns[own].reduce(
    (sum, value, row) => sum + (value - predicted(terms, estimates, row)) ** 2,
    0,
  );
  const line = [short(estimates[0]), ...before.map((k, i) => `${short(estimates[i + 1])} * ${nodes[k]}`)];
  return `Normal(${line.join(' + ').replaceAll('+ -', '- ')}, ${short(Math.max(squares / rows, 1e-12))})`;
}

/** Laws that the values can have, the one with the lowest AIC first. */
function fittedFamilies(values: number[]) {
  const [mean, sd] = [meanOf(values), deviationOf(values) || 1e-6];
  const [low, high] = [values.reduce((a, b) => Math.min(a, b)), values.reduce((a, b) => Math.max(a, b))];
  const found = (family: string, parameters: number[]) => {
    const expression = `${family}(${parameters.map(short).join(', ')})`;
    return { family, aic: 2 * parameters.length - 2 * lawLikelihood(expression, {}, { values }), expression };
  };
  const searched = (family: string) => {
    const sought = ['a', 'b'].map((id, i) => ({ id, support: 'positive' as const, start: i ? mean : 1 }));
    const { terms } = maximumFit(
      sought,
      ([a, b]) =>
        lawLikelihood(family === 'Gamma' ? 'Gamma(a, b / a)' : 'Weibull(a, b)', { a, b }, { values }),
      values.length,
    );
    const [a, b] = terms.map(({ estimate }) => estimate);
    return found(family, family === 'Gamma' ? [a, b / a] : [a, b]);
  };
  const spread = Math.max(high - low, 1e-6);
  const logs = low > 0 ? values.map(Math.log) : [];
  const counts = values.every((value) => Number.isInteger(value) && value >= 0) && high > 1;
  return [
    found('Normal', [mean, sd ** 2]),
    // The ends are let out a little, so that rounding leaves no value outside.
    found('Uniform', [low - 1e-3 * spread, high + 1e-3 * spread]),
    ...(low > 0
      ? [
          found('LogNormal', [meanOf(logs), deviationOf(logs) || 1e-6]),
          searched('Gamma'),
          searched('Weibull'),
        ]
      : []),
    ...(low >= 0 && mean > 0 ? [found('Exponential', [1 / mean])] : []),
    ...(counts ? [found('Poisson', [mean])] : []),
  ]
    .filter(({ aic }) => Number.isFinite(aic))
    .sort((a, b) => a.aic - b.aic);
}

function short(value: number): number {
  return Number(value.toPrecision(6));
}
