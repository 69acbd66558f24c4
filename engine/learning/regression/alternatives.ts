import type { GlmFactor, GlmRow, GlmSpec } from '../../../common/document/learningTypes';
import { DEFAULT_LINKS, LOGITS_PER_PROBIT } from '../../../common/learning/regressionKinds';
import {
  mainFactors,
  nestedLevel,
  parentFactor,
  regressionRows,
} from '../../../common/learning/regressionRows';
import type { Alternative } from '../../../common/routes/learningRouteTypes';
import { DEFAULT_SCALE, normalNumbers } from './priors';

/** What a regression could be instead: other regressors, factors or links on the same outcome, all from the same rows. */
export function regressionAlternatives(given: GlmSpec): Alternative[] {
  const spec = withUsedRows(given);
  const { covariates = [], family } = spec;
  // A column with a blank would leave its row out, and fewer rows are always the likelier ones.
  const leftOut = (spec.leftOut ?? []).filter(({ values }) => values.every(Number.isFinite));
  const leftOutFactors = (spec.leftOutFactors ?? []).filter(({ levels }) =>
    levels.every((level) => String(level ?? '').trim()),
  );
  const main = mainFactors(spec);
  /** The rows are written out only for those that are asked for: there may be hundreds. */
  const version =
    (type: Alternative['type']) =>
    (id: string, label: string, description: string, own: () => GlmSpec): Alternative => ({
      ...{ id, type, label, description },
      get spec() {
        return own();
      },
    });
  const [regressor, factor, asked] = (['regressor', 'factor', 'asked'] as const).map(version);
  // Fixed levels are regressors as well; what is drawn from a population tells how the rows hang together, and stays.
  const fixed = main.filter(({ effect }) => effect === 'fixed').map(({ name }) => name);
  const intercept = () => ({
    ...fixed.reduce(withoutFactor, covariates.reduce(withoutCovariate, spec)),
    intercept: family !== 'ordinal',
  });
  const isLast =
    covariates.length === 1 && !fixed.length && (spec.intercept !== false || family === 'ordinal');
  const link = (spec.link ?? DEFAULT_LINKS[family]) === 'probit' ? 'logit' : 'probit';
  return [
    { ...regressor('current', 'This regression', 'The regressors as they are.', () => given), current: true },
    // Without its last regressor only the intercept is left, and no network stands there twice.
    ...(covariates.length + fixed.length
      ? [
          (isLast ? asked : regressor)(
            'interceptOnly',
            'Intercept only',
            'No regressor has an effect.',
            intercept,
          ),
        ]
      : []),
    ...covariates.map((name) =>
      regressor(`without:${name}`, `Without ${name}`, `${name} has no effect.`, () =>
        withoutCovariate(spec, name),
      ),
    ),
    ...leftOut.map(({ name }) =>
      asked(`with:${name}`, `With ${name}`, `${name} has an effect too.`, () => withCovariate(spec, name)),
    ),
    ...main.flatMap(({ name, effect }) => [
      effect === 'fixed'
        ? factor(
            `random:${name}`,
            `${name} random`,
            `The levels of ${name} are drawn from one population.`,
            () => withEffect(spec, name, 'random'),
          )
        : factor(`fixed:${name}`, `${name} fixed`, `Each level of ${name} has an effect of its own.`, () =>
            withEffect(spec, name, 'fixed'),
          ),
      factor(`withoutFactor:${name}`, `Without ${name}`, `The levels of ${name} don't differ.`, () =>
        withoutFactor(spec, name),
      ),
    ]),
    ...leftOutFactors.map(({ factor: { name } }) =>
      asked(`withFactor:${name}`, `With ${name}`, `The levels of ${name} differ.`, () =>
        withFactor(spec, name),
      ),
    ),
    ...(family === 'bernoulli' || family === 'binomial'
      ? [
          {
            id: link,
            type: 'link' as const,
            label: link === 'logit' ? 'Logit link' : 'Probit link',
            description: link === 'logit' ? 'Effects are odds ratios.' : 'Effects move a normal score.',
            spec: withLink(spec, link),
          },
        ]
      : []),
  ];
}

/** The regression with the other link, whose coefficients have another scale: priors that say the same weigh neither. */
function withLink(spec: GlmSpec, link: 'logit' | 'probit'): GlmSpec {
  const ratio = link === 'logit' ? LOGITS_PER_PROBIT : 1 / LOGITS_PER_PROBIT;
  const scaled = (size: number) => Number((size * ratio).toPrecision(3));
  const { coefPrior, coefPriors, factors, standardise } = spec;
  const typed = coefPrior?.treatment === 'fixed' ? coefPrior.scale : undefined;
  // A scale that nobody typed is one of standardised covariates; laws that were given are in the units that they have now.
  const isUsual = standardise === false && typed === undefined;
  return {
    ...spec,
    link,
    ...(coefPrior?.treatment === 'learned'
      ? { coefPrior: { ...coefPrior, scalePrior: coefPrior.scalePrior || `Uniform(0.0, ${scaled(10)})` } }
      : !(isUsual && coefPriors) && {
          coefPrior: { treatment: 'fixed', scale: scaled(typed ?? DEFAULT_SCALE) },
          standardise: isUsual || standardise,
        }),
    ...(coefPriors && {
      coefPriors: Object.fromEntries(
        Object.entries(coefPriors).map(([id, law]) => [id, timesLaw(law, ratio)]),
      ),
    }),
    ...(factors && {
      factors: factors.map((factor) =>
        factor.effect === 'fixed' || factor.spreadPrior || factor.slopes?.length
          ? factor
          : { ...factor, spreadPrior: `Uniform(0.0, ${scaled(5)})` },
      ),
    }),
  };
}

/** The law of so many times the value. Experts' answers give normal ones; another stays as it is. */
function timesLaw(law: unknown, ratio: number): unknown {
  const normal = typeof law === 'string' && normalNumbers(law);
  if (!normal) return law;
  const [mean, variance] = [normal.mean * ratio, normal.variance * ratio ** 2];
  return `Normal(${Number(mean.toPrecision(4))}, ${Number(variance.toPrecision(4))})`;
}

/** Only the rows that the network learns from, in its own columns and in those that travel along. */
function withUsedRows(spec: GlmSpec): GlmSpec {
  const { rows, positions } = regressionRows(spec);
  if (rows.length === spec.rows?.length) return spec;
  const used = <T>(list: readonly T[]) => positions.map((i) => list[i]);
  return {
    ...spec,
    rows,
    ...(spec.leftOut && { leftOut: spec.leftOut.map((each) => ({ ...each, values: used(each.values) })) }),
    ...(spec.leftOutFactors && {
      leftOutFactors: spec.leftOutFactors.map((each) => ({ ...each, levels: used(each.levels) })),
    }),
  };
}

/** The column's values stay with the spec, so that it can come back. */
function withoutCovariate(spec: GlmSpec, name: string): GlmSpec {
  const at = spec.covariates.indexOf(name);
  const values = spec.rows.map(({ x }) => x[at] ?? null);
  const without = <T>(list: readonly T[]) => list.filter((_, i) => i !== at);
  return {
    ...spec,
    covariates: without(spec.covariates),
    rows: spec.rows.map((row) => ({ ...row, x: without(row.x) })),
    leftOut: [...(spec.leftOut ?? []), { name, values }],
    ...(spec.factors && {
      factors: spec.factors.map((factor) =>
        factor.slopes ? { ...factor, slopes: factor.slopes.filter((slope) => slope !== name) } : factor,
      ),
    }),
    ...(spec.predict && { predict: { ...spec.predict, x: without(spec.predict.x) } }),
  };
}

function withCovariate(spec: GlmSpec, name: string): GlmSpec {
  const column = spec.leftOut!.find((each) => each.name === name)!;
  const known = column.values.filter((value): value is number => value !== null);
  const average = known.reduce((sum, value) => sum + value, 0) / Math.max(1, known.length);
  return {
    ...spec,
    covariates: [...spec.covariates, name],
    rows: spec.rows.map((row, i) => ({ ...row, x: [...row.x, column.values[i] as number] })),
    leftOut: spec.leftOut!.filter((each) => each !== column),
    ...(spec.predict && {
      predict: { ...spec.predict, x: [...spec.predict.x, Number(average.toPrecision(4))] },
    }),
  };
}

function withEffect(spec: GlmSpec, name: string, effect: GlmFactor['effect']): GlmSpec {
  const factors = spec.factors!.map((factor) => {
    if (factor.name !== name) return factor;
    const { slopes, spreadPrior, ...others } = factor;
    return effect === 'random' ? { ...factor, effect } : { ...others, effect };
  });
  return { ...spec, factors };
}

function withoutFactor(spec: GlmSpec, name: string): GlmSpec {
  const main = mainFactors(spec);
  const at = main.findIndex((factor) => factor.name === name);
  const { nestedIn: above } = main[at];
  // Plot 1 of one block stays another plot than plot 1 of the next.
  const isInside = main.map((_, i) => parentFactor(main, i) === at);
  const without = (levels: GlmRow['levels']) =>
    levels
      ?.map((own, i) =>
        isInside[i] && own && levels[at] ? nestedLevel(String(levels[at]), String(own)) : own,
      )
      .filter((_, i) => i !== at);
  const factors = spec
    .factors!.filter((factor) => factor.name !== name && !factor.interaction?.includes(name))
    .map(({ nestedIn, ...factor }) => {
      const parent = nestedIn === name ? above : nestedIn;
      return { ...factor, ...(parent && { nestedIn: parent }) };
    });
  return {
    ...spec,
    factors,
    rows: spec.rows.map((row) => ({ ...row, levels: without(row.levels) })),
    leftOutFactors: [
      ...(spec.leftOutFactors ?? []),
      { factor: main[at], levels: spec.rows.map(({ levels }) => levels?.[at] ?? null) },
    ],
    ...(spec.predict?.levels && { predict: { ...spec.predict, levels: without(spec.predict.levels) } }),
  };
}

function withFactor(spec: GlmSpec, name: string): GlmSpec {
  const entry = spec.leftOutFactors!.find(({ factor }) => factor.name === name)!;
  const main = mainFactors(spec);
  return {
    ...spec,
    factors: [...main, entry.factor, ...(spec.factors ?? []).filter(({ interaction }) => interaction)],
    rows: spec.rows.map((row, i) => ({ ...row, levels: [...(row.levels ?? []), entry.levels[i] ?? ''] })),
    leftOutFactors: spec.leftOutFactors!.filter((each) => each !== entry),
    ...(spec.predict && { predict: { ...spec.predict, levels: [...(spec.predict.levels ?? []), ''] } }),
  };
}
