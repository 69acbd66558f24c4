/*
 * Writes series models out as parts of a dynamic network, each with an id and an expression that
 * refers to other parts by their ids. learnedParts supplies the parameters, the text that
 * regressors add and the lookup of ids; the functions here add what evolves from step to step and
 * the law of the measured value. Previous(x) reaches back one step, so a part that uses it also
 * has a `first` expression for the step that has none before it.
 */
import { entryOf } from '../../../common/document/entryOf';
import type { SeriesSpec } from '../../../common/document/learningTypes';
import { counts, proportions } from './countPaths';
import { hiddenMarkov, regimeSwitching } from './regimes';
import { changePoint, changeRate } from './segments';
import type { SeriesData } from './seriesData';
import { placed, short } from './seriesModel';
import { learnedParts, measured, type StepPart } from './trendStep';
import { garch, stochasticVolatility } from './volatility';

/*
 * Series whose values are no sums of what was before: dynamic networks sample them.
 */

/** The variance of each step from the last surprise and the last variance. */
export function garchStep(spec: SeriesSpec): StepPart[] {
  const { data, learned, effects, idOf } = learnedParts(spec, garch);
  const [mu, omega, alpha, beta] = ['mu', 'omega', 'alpha', 'beta'].map(idOf);
  // The two shares leave something over, or the variance would have no end.
  const laws: Record<string, string> = {
    [alpha]: 'Beta(1, 2, 0, 1)',
    [beta]: `Uniform(0.0, 1 - ${alpha})`,
  };
  // The two laws make the pair equally likely wherever alpha and beta sum to less than 1: the
  // densities 2 * (1 - alpha) and 1 / (1 - alpha) multiply to 2. The surprise comes after the
  // measured value because it is computed from it, and the next variance reads it.
  return [
    ...learned.map((part) => (entryOf(laws, part.id) ? { ...part, expression: laws[part.id] } : part)),
    {
      ...dynamic(
        'variance',
        'Variance',
        `Arithmetic(${omega} + ${alpha} * Previous(surprise)^2 + ${beta} * Previous(variance))`,
      ),
      first: `Arithmetic(${short(data.deviation ** 2)})`,
    },
    measured(spec, `Normal(${mu}${effects}, variance)`),
    dynamic('surprise', 'Surprise', `Arithmetic(y - (${mu}${effects}))`),
  ];
}

/** The logarithm of the variance wanders around its mean. */
export function volatilityStep(spec: SeriesSpec): StepPart[] {
  const { data, learned, effects, idOf } = learnedParts(spec, stochasticVolatility);
  const [mu, phi, sigma] = ['mu', 'phi', 'sigma'].map(idOf);
  // The first step takes the law that the recursion keeps: with phi 0.9 and sigma 0.3 its variance
  // is 0.09 / 0.19 = 0.47, and 0.81 * 0.47 + 0.09 is 0.47 again.
  return [
    ...learned,
    {
      ...dynamic(
        'log_variance',
        'Log variance',
        `Normal(${mu} + ${phi} * (Previous(log_variance) - ${mu}), ${sigma}^2)`,
      ),
      first: `Normal(${mu}, ${sigma}^2 / (1 - ${phi}^2))`,
    },
    measured(spec, `Normal(${placed(data.mean, data.deviation)}${effects}, exp(log_variance))`),
  ];
}

/** Counts whose rate wanders on a log scale, or successes whose odds do. */
export function wanderingCountStep(spec: SeriesSpec): StepPart[] {
  const isShare = spec.model === 'proportions';
  const { data, learned, effects, idOf } = learnedParts(spec, isShare ? proportions : counts);
  const { exposure, parts } = exposureOf(spec, data);
  // The walk starts where `counts` and `proportions` start theirs, with the same variance of 25.
  const first = firstLevel(data, isShare);
  const wandering: StepPart = {
    ...dynamic('level', isShare ? 'Log odds' : 'Log rate', `Normal(Previous(level), ${idOf('sw')}^2)`),
    first: `Normal(${short(first)}, 25)`,
  };
  if (!isShare)
    return [
      ...[...learned, ...parts, wandering],
      { ...measured(spec, `Poisson(${exposure}exp(level${effects}))`), whole: true },
    ];
  const share = `Arithmetic(1 / (1 + exp(-(level${effects}))))`;
  // The test's ids are written out here and must match those that `proportions` gives its
  // parameters.
  const seen = spec.test ? 'sensitivity * share + (1 - specificity) * (1 - share)' : 'share';
  return [
    ...[...learned, ...parts, wandering, dynamic('share', 'Share', share)],
    { ...measured(spec, `Binomial(${parts.length ? 'exposure' : '1'}, ${seen})`), whole: true },
  ];
}

function firstLevel({ values: [series], trials }: SeriesData, isShare: boolean): number {
  // Half a success, and for shares one trial more, keep the logarithm finite: 0 of 9 gives log(0.5
  // / 9.5), about -2.94.
  let [hits, all] = [0.5, isShare ? 1 : 0];
  series.forEach((value, row) => {
    if (Number.isNaN(value)) return;
    hits += value;
    all += trials[row];
  });
  return Math.log(isShare ? hits / (all - hits) : hits / all);
}

/** What was tested, or over what events were counted, is known of each step. */
function exposureOf({ series, trialsName }: SeriesSpec, { trials }: SeriesData) {
  // Without any n the factor vanishes from the rate, and the Binomial falls back on 1 trial.
  if (!series.some(({ n }) => n !== undefined)) return { exposure: '', parts: [] };
  const input: StepPart = {
    ...{ id: 'exposure', name: trialsName || 'Exposure', role: 'input', expression: 'Arithmetic(0)' },
    column: ({ n }) => n ?? trials[trials.length - 1],
  };
  return { exposure: 'exposure * ', parts: [input] };
}

/** What changes all at once a few times: the rows are counted, and each stretch has parameters of its own. */
export function changingStep(spec: SeriesSpec): StepPart[] {
  const isRate = spec.model === 'changeRate';
  const { data, learned, effects, idOf } = learnedParts(spec, isRate ? changeRate : changePoint);
  const rows = data.values[0].length;
  const changes = learned.filter(({ id }) => /^(?:mu|sigma|rate)_\d$/.test(id));
  // The last digit numbers the stretch, so mu_1 to mu_3 mean 2 changes, however many kinds of
  // parameter change.
  const count = new Set(changes.map(({ id }) => id.slice(-1))).size - 1;
  const places = Array.from({ length: count }, (_, k): StepPart => {
    // As likely anywhere, in their order.
    const [from, left] = [k ? `change_${k}` : '0.5', count - k];
    return {
      ...{ id: `change_${k + 1}`, name: `Change ${k + 1}: rows before it`, role: 'static' },
      expression: left > 1 ? `Beta(1, ${left}, ${from}, ${rows - 0.5})` : `Uniform(${from}, ${rows - 0.5})`,
    };
  });
  // The last id is the innermost else: three levels give if(row < change_1 + 0.5, mu_1, if(row <
  // change_2 + 0.5, mu_2, mu_3)). The half rounds a place, so 7.3 puts 7 rows before the change
  // and 7.6 puts 8. Without numbered ids the result is undefined, and the caller takes what the
  // stretches share.
  const inStretch = (word: string): string | undefined => {
    const own = changes.filter(({ id }) => id.startsWith(`${word}_`)).map(({ id }) => id);
    return own.length
      ? own.reduceRight((later, id, k) => `if(row < change_${k + 1} + 0.5, ${id}, ${later})`)
      : undefined;
  };
  const { exposure, parts } = exposureOf(spec, data);
  const row: StepPart = { ...dynamic('row', 'Row', 'Arithmetic(Previous(row) + 1)'), first: 'Arithmetic(1)' };
  // `effects` begins with an operator, so the 0 gives it something to be added to.
  const seen = isRate
    ? `Poisson(${exposure}${inStretch('rate')}${effects && ` * exp(0${effects})`})`
    : `Normal(${inStretch('mu') ?? placed(data.mean, data.deviation)}${effects}, (${inStretch('sigma') ?? idOf('sigma')})^2)`;
  return [...learned, ...places, ...parts, row, { ...measured(spec, seen), ...(isRate && { whole: true }) }];
}

/** Regimes that last for a while. They are numbered, as their chances are learned. */
export function regimeStep(spec: SeriesSpec): StepPart[] {
  const isSwitching = spec.model === 'regimeSwitching';
  const { learned, idOf } = learnedParts(spec, isSwitching ? regimeSwitching : hiddenMarkov);
  const idsOf = (word: string) =>
    learned.map(({ id }) => id).filter((id) => new RegExp(`^${word}_\\d$`).test(id));
  const [stays, rates, sigmas] = ['stay', 'rate', 'sigma'].map(idsOf);
  const levels = rates.length ? rates : idsOf('mu');
  const count = stays.length;
  // Regimes count from 1 and the bounds lie halfway: of three, the first is below 1.5, the second
  // below 2.5 and the third is what is left.
  const inRegime = (ids: string[], regime: string) =>
    ids.reduceRight((later, id, k) => `if(${regime} < ${k + 1.5}, ${id}, ${later})`);
  // Those in order are sought by how much each lies above the one before.
  const ordered = new Set((spec.orderBy === 'spread' && sigmas.length ? sigmas : levels).slice(1));
  // The learned law moves to a part for the step, and the parameter keeps its id as a sum, such as
  // mu_3 = mu_2 + step_mu_3, so that other expressions can go on naming it.
  const parameters = learned.flatMap((part): StepPart[] => {
    if (!ordered.has(part.id)) return [part];
    const before = part.id.replace(/\d$/, (k) => `${Number(k) - 1}`);
    const step = `step_${part.id}`;
    return [
      { ...part, id: step, name: `${part.name}: above the one before` },
      { ...part, expression: `Arithmetic(${before} + ${step})` },
    ];
  });
  const stay = inRegime(stays, 'Previous(regime)');
  // The chance that is left tells which of the others comes next.
  const place = `1 + floor(min(${count - 2}, ${count - 1} * (chance - stay) / (1 - stay)))`;
  // With three regimes, stay 0.7, chance 0.9 and regime 2 before, 2 * 0.2 / 0.3 = 1.33 is capped
  // at 1 and the place is 2. As that is not below 2 it moves up to 3, which skips the regime just
  // left.
  const another = count === 2 ? '3 - Previous(regime)' : `${place} + if(${place} < Previous(regime), 0, 1)`;
  // The first regime does not use `stay`; the chance is cut into equal parts instead, so 0.5 among
  // three gives 1 + floor(1.5) = 2.
  const regimes = [
    dynamic('chance', 'Chance', 'Uniform(0, 1)'),
    { ...dynamic('stay', 'Chance to stay', `Arithmetic(${stay})`), first: 'Arithmetic(0)' },
    {
      ...dynamic('regime', 'Regime', `Arithmetic(if(chance < stay, Previous(regime), ${another}))`),
      first: `Arithmetic(1 + floor(min(${count - 1}, ${count} * chance)))`,
    },
    dynamic('level', 'Level', `Arithmetic(${inRegime(levels, 'regime')})`),
  ];
  if (rates.length) return [...parameters, ...regimes, { ...measured(spec, 'Poisson(level)'), whole: true }];
  const sigma = sigmas.length ? inRegime(sigmas, 'regime') : idOf('sigma');
  // What persists is the distance from the level of the regime before, not the value itself. The
  // first step has no such distance and drops the term.
  const rest = isSwitching ? ` + ${idOf('phi')} * (Previous(y) - Previous(level))` : '';
  return [
    ...[...parameters, ...regimes],
    {
      ...measured(spec, `Normal(level${rest}, (${sigma})^2)`),
      ...(isSwitching && { first: `Normal(level, (${sigma})^2)` }),
    },
  ];
}

function dynamic(id: string, name: string, expression: string): StepPart {
  return { id, name, role: 'dynamic', expression };
}
