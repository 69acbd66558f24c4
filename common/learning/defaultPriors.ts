import { entryOf } from '../document/entryOf';
import type {
  BetaBinomialSpec,
  DistributionFitSpec,
  EventRateSpec,
  GlmSpec,
  LearningKind,
  LearningSpec,
  LifetimeSpec,
  NormalSpec,
  ReliabilityGrowthSpec,
} from '../document/learningTypes';
import { keptFor } from '../lists/keptFor';
import {
  cautious,
  centerAndSpread,
  eventRates,
  groupSpreads,
  growthFigures,
  lifeFigures,
  rarerOutcome,
  roundedMiddle,
  spreadOf,
} from './dataFigures';

/*
 * The priors that hold until someone types others. Each is a fixed law of something without a unit, and the data only
 * say how large that unit is; it is so wide that using the data twice does not matter. A prior that reads as the default
 * for the data of its spec was not typed, and follows when other data take their place.
 */

const DEFAULTS: Partial<Record<LearningKind, (spec: never) => LearningSpec>> = {
  betaBinomial,
  normal,
  eventRate,
  lifetime,
  distributionFit,
  reliabilityGrowth,
  glm,
};

/** The default priors of all that a spec leaves open or has typed. */
export function defaultPriors(kind: LearningKind, spec: LearningSpec): LearningSpec {
  return DEFAULTS[kind]?.(spec as never) ?? {};
}

/** The spec with the default of each prior that it lacks; the same one where it lacks none. */
export function withDefaultPriors<Spec extends LearningSpec>(kind: LearningKind, spec: Spec): Spec {
  return merged(defaultPriors(kind, spec), spec) as Spec;
}

/** The spec with what was typed of its priors alone. */
export function withTypedPriors<Spec extends LearningSpec>(kind: LearningKind, spec: Spec): Spec {
  return without(spec, defaultPriors(kind, spec)) as Spec;
}

/** Whether somebody said what he knew before the data. */
export function hasTypedPriors(kind: LearningKind, spec: LearningSpec): boolean {
  // Of proportions each category counts as seen once.
  if (Array.isArray(spec.alpha)) return spec.alpha.some((count) => count !== 1);
  const usual = defaultPriors(kind, spec);
  const isPrior = (key: string) => key.endsWith('Prior') || (key !== 'predict' && Object.hasOwn(usual, key));
  return Object.entries(withTypedPriors(kind, spec)).some(([key, value]) => isPrior(key) && !!value);
}

type Members = Record<string, unknown>;

const isRecord = (value: unknown): value is Members =>
  typeof value === 'object' && !!value && !Array.isArray(value);

function merged(usual: Members, typed: Members): Members {
  const added = Object.entries(usual).flatMap(([key, value]) => {
    const own = typed[key];
    const whole = isRecord(value) && isRecord(own) ? merged(value, own) : (own ?? value);
    return whole === own ? [] : [[key, whole]];
  });
  return added.length ? { ...typed, ...Object.fromEntries(added) } : typed;
}

function without(typed: Members, usual: Members): Members {
  return Object.fromEntries(
    Object.entries(typed).flatMap(([key, value]) => {
      const own = entryOf(usual, key);
      if (isRecord(value) && isRecord(own)) {
        const rest = without(value, own);
        // A prediction is asked for, also with nothing typed.
        return Object.keys(rest).length || key === 'predict' ? [[key, rest]] : [];
      }
      return own !== undefined && readsAs(value) === readsAs(own) ? [] : [[key, value]];
    }),
  );
}

/** Laws are the same whether they say "0" or "0.0". */
function readsAs(value: unknown): unknown {
  return typeof value === 'string' ? value.replace(/\s+/g, '').replace(/\.0+(?!\d)/g, '') : value;
}

/** Priors need few digits. */
function short(value: number): number {
  return Number(value.toPrecision(3));
}

function lawText(name: string, ...parameters: number[]): string {
  const texts = parameters.map((value) => (/^-?\d+$/.test(`${value}`) ? `${value}.0` : `${value}`));
  return `${name}(${texts.join(', ')})`;
}

const uniform = (from: number, to: number) => lawText('Uniform', from, to);

/** Below that share the usual laws of a population would outweigh the data. */
const RARE = 0.1;

function betaBinomial(spec: BetaBinomialSpec): Partial<BetaBinomialSpec> {
  const { priorParam = 'ab', priorTreatment, preset, rows = [] } = spec;
  if (priorTreatment !== 'learned') {
    const seen = preset === 'failureOnDemand' ? 0.5 : 1;
    return {
      ab: { alpha: seen, beta: seen },
      meanConc: { mean: 0.5, concentration: 2 },
      meanSpread: { mean: 0.5, spread: 0.5 },
    }[priorParam];
  }
  if (priorParam === 'ab') return { alphaPrior: uniform(0, 999), betaPrior: uniform(0, 999) };
  const { share, isSuccess } = rarerOutcome(rows);
  const most = short(10 * share);
  const meanPrior =
    share >= RARE
      ? uniform(0, 1)
      : isSuccess
        ? uniform(0, most)
        : uniform(Number((1 - most).toPrecision(15)), 1);
  if (priorParam === 'meanConc') return { meanPrior, concentrationPrior: uniform(1, 100) };
  const root = Math.sqrt(share);
  return {
    meanPrior,
    spreadPrior: share >= RARE ? uniform(0.02, 0.95) : uniform(short(0.05 * root), short(3 * root)),
  };
}

function normal(spec: NormalSpec): Partial<NormalSpec> {
  const { withinVar = 'known', priorTreatment, spreadForm = 'sd', rows = [] } = spec;
  const { all, between, within, withinEach } = groupSpreads(rows);
  const middle = roundedMiddle(all);
  const wide = 10 * cautious(all);
  const typical = (size: number) => ({ typical: short(size), weight: 1 });
  const isTypical = spreadForm === 'precision';
  return {
    ...(priorTreatment === 'learned'
      ? {
          meanPrior: lawText('Normal', middle, short(wide ** 2)),
          ...(isTypical ? { betweenSpread: typical(between) } : { betweenSdPrior: uniform(0, short(wide)) }),
        }
      : { mean: middle, betweenSd: short(wide) }),
    ...(withinVar !== 'known' &&
      (isTypical
        ? { sigmaSpread: typical(withinVar === 'perGroup' ? withinEach : within) }
        : { sigmaPrior: uniform(0, short(wide)) })),
  };
}

function eventRate(spec: EventRateSpec): Partial<EventRateSpec> {
  const { pooled, highest } = eventRates(spec.rows ?? []);
  // Centred on the data's own rate, the upper end of the interval would lie below the truth too often. Groups with
  // little exposure may have rates far above the common one.
  const usual = spec.pooling === 'perGroup' ? highest : pooled;
  if (spec.priorTreatment !== 'learned') return { mean: short(10 * usual), strength: 1 };
  return {
    meanPrior: uniform(0, short(10 * highest)),
    ...(!spec.strengthPrior && { spreadPrior: uniform(0.05, 3) }),
  };
}

function lifetime(spec: LifetimeSpec): Partial<LifetimeSpec> {
  const { typical, soon, logSpread } = lifeFigures(spec);
  const rate = 1 / (spec.pooling === 'perGroup' ? soon : typical);
  const isLearned = spec.priorTreatment === 'learned';
  // Each allows for spreads about as far beyond the likely one: between families the data decide, not these.
  const narrow = Math.min(1, logSpread);
  const shapes: Record<LifetimeSpec['family'], Partial<LifetimeSpec>> = {
    exponential: {},
    gamma: { shapePrior: uniform(0.2, Math.max(10, short(5 / logSpread ** 2))) },
    weibull: { shapePrior: uniform(0.2, Math.max(5, short(3.2 / logSpread))) },
    lognormal: { sigmaPrior: uniform(short(0.05 * narrow), short(5 * narrow)) },
  };
  const hasLife = spec.family === 'weibull' || spec.family === 'lognormal';
  return {
    ...shapes[spec.family],
    ...(hasLife && { typicalLife: typical }),
    ...(isLearned
      ? {
          ...(hasLife
            ? { logLifePrior: lawText('Normal', short(Math.log(typical)), 4) }
            : { meanPrior: uniform(0, short(5 * rate)) }),
          spreadPrior: uniform(0.05, 3),
        }
      : hasLife
        ? { lifeSpread: 2 }
        : { mean: rate, strength: 1 }),
  };
}

const valuesOf = keptFor((rows: DistributionFitSpec['rows']) =>
  centerAndSpread(rows.map(({ value }) => value)),
);

function distributionFit({ rows = [] }: DistributionFitSpec): Partial<DistributionFitSpec> {
  return valuesOf(rows);
}

function reliabilityGrowth({ systems = [], predict }: ReliabilityGrowthSpec): Partial<ReliabilityGrowthSpec> {
  return {
    betaPrior: uniform(0.05, Math.max(3, short(2.5 * growthFigures(systems).shape))),
    ...(predict && { predict: { more: furtherTestTime(systems) } }),
  };
}

/** What else a regression leaves open follows from its terms together, which only the engine fits. */
function glm({ family = 'gaussian', spreadForm, rows = [] }: GlmSpec): Partial<GlmSpec> {
  if (family !== 'gaussian' || spreadForm !== 'sd') return {};
  return { sigmaPrior: `Uniform(0.0, ${Number((10 * outcomeSpread(rows)).toPrecision(6))})` };
}

const outcomeSpread = keptFor((rows: GlmSpec['rows']) => spreadOf(rows.map(({ y }) => Number(y))).deviation);

/** Over which failures are predicted until someone says otherwise. */
export function furtherTestTime(systems: ReliabilityGrowthSpec['systems'] = []): number {
  return Number((growthFigures(systems).longest / 4).toPrecision(2)) || 500;
}
