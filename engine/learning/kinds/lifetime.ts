/*
 * Models lives of units as nodes of a network and reads the same model back as prior texts, closed
 * laws, classical estimates and alternatives. The table FAMILIES supplies the parameter, the shape
 * and the text of a law, and familyOf picks the entry, so the methods agree on the law in use.
 * Exponential lives can be written in two layouts, one count of failures per group or one node per
 * life; isSummed decides between them. Units that still work enter the single-life layout as lower
 * bounds. Ids built in one method, such as the parameter's and those of the lives, are built again
 * in others and must stay equal.
 */
import type { LifetimeSpec } from '../../../common/document/learningTypes';
import type { ExactForm } from '../../../common/document/resultTypes';
import { logFactorial } from '../../../common/laws/specialFunctions';
import { lifeFigures } from '../../../common/learning/dataFigures';
import { withDefaultPriors, withTypedPriors } from '../../../common/learning/defaultPriors';
import { isHeld } from '../../../common/learning/heldRows';
import { LIFETIME_LAWS } from '../../../common/learning/lifetimeLaws';
import type { Alternative, ClassicalFitRecord, PriorSlot } from '../../../common/routes/learningRouteTypes';
import { Refusal } from '../../work/refusal';
import { lawLikelihood, maximumFit } from '../maximumLikelihood';
import type { NetworkWriter } from '../networkWriter';
import { priorLaw } from '../priorLaws';
import { groupParameters, parameterOf, rateFit } from './eventRate';
import { heldPosterior, heldToken } from './heldValues';
import type { KindRules } from './kindRules';
import { rateModel, ratePriorOf, rateSlots } from './ratePriors';
import {
  fittedIds,
  groupLabel,
  groupsOf,
  isLearned,
  isShared,
  poolingAlternatives,
  positive,
  predictedParameter,
  sum,
} from './rowGroups';

type Family = LifetimeSpec['family'];

/** Times to failure, some only known to be longer than what was seen. */
export const lifetime: KindRules<LifetimeSpec> = {
  // Rows are checked before anything is written. The shape's node comes next, because the prior of
  // a gamma rate and every later law text name it; then come the parameters, the data and, if
  // asked for, the new case.
  build(spec, network) {
    const groups = groupsOf(spec);
    for (const { group, time, statusText } of spec.rows) {
      // A missing or empty status passes, since whether the unit failed is read from `survived`;
      // other text left here could not be understood and stops the build.
      if (statusText !== undefined && statusText !== '')
        throw new Refusal(
          `The status “${statusText}” says neither that the unit failed nor that it still works.`,
        );
      positive(time, group ? `Each time of “${group}”` : 'Each time');
    }
    const family = familyOf(spec);
    const { id, name, shape, law } = FAMILIES[family];
    // Stays undefined for the exponential law, which has no shape; the later `form ?? ''` relies
    // on its law ignoring that argument.
    const form = shape && shapeOf(spec, network, shape);
    const prior = shape?.lives ? lifePriorOf(spec, network) : ratePriorOf(spec, network, form);
    const { nodes, fresh } = groupParameters(network, spec, groups, { name, id, law: prior });
    // The mean of an exponential life is one over its rate, so a rate of 0.02 shows as a mean life
    // of 50. Group names are added only where there is more than one rate.
    if (family === 'exponential') {
      nodes.forEach((rate, i) => {
        const group = nodes.length > 1 ? groups[i] : undefined;
        network.numeric(
          {
            id: network.id(['life', group?.id].filter(Boolean).join('_')),
            name: groupLabel('Mean life', group?.name ?? ''),
          },
          `Arithmetic(1 / ${rate})`,
          { role: 'parameter' },
        );
      });
    }
    groups.forEach((group, i) => {
      const parameter = parameterOf(nodes, i);
      // With a constant rate, failures and total time hold all the data say about it. Times 3, 5
      // and 10 with the last unit still working become 2 failures from Poisson(rate * 18). The
      // survivor adds time but no failure.
      if (isSummed(spec)) {
        const failed = group.rows.filter(({ survived }) => !survived).length;
        network.data(
          { id: network.id(`x_${group.id}`), name: groupLabel('Failures', group.name) },
          `Poisson(${parameter} * ${sum(group.rows.map(({ time }) => time))})`,
          failed,
          'IntegerInterval',
        );
        return;
      }
      // A unit that still works gives `{ min: time }` instead of a value: its life is known to be
      // longer, not how long. The closing bracket is added here because `law` leaves it open.
      network.values(
        `t_${group.id}`,
        (row) => groupLabel(`Life ${row + 1}`, group.name),
        `${law(parameter, form ?? '')})`,
        group.rows.map(({ time, survived }) => (survived ? { min: time } : time)),
        { many: isHeld(spec) },
      );
    });
    network.holder({ id: 'all_lives', name: 'All lives' }, () => heldToken('lifetime', spec));
    if (!spec.predict) return;
    const [parameter] = predictedParameter(network, spec.predict, groups, [{ name, id, nodes, fresh }]);
    const { age = 0, inputs } = spec.predict;
    // A given input wins over the age, and a negative age counts as 0.
    const reached = network.input(
      { id: network.id('age_pred'), name: 'Age reached (new case)' },
      inputs?.age_pred ?? Math.max(0, age),
    );
    // The open bracket takes a window, so the new life is drawn from the law above the age
    // reached, as in Weibull(k, eta, 100, 1e30) with the nodes' names in place.
    const life = network.numeric(
      { id: network.id('life_pred'), name: 'Life (new case)' },
      `${law(parameter, form ?? '')}, ${reached}, 1e30)`,
      { role: 'prediction' },
    );
    // That the unit has come so far changes nothing of what was learned: it may be one of the data.
    if (age > 0 || inputs?.age_pred)
      network.numeric(
        { id: network.id('remaining_pred'), name: 'Remaining life (new case)' },
        `Arithmetic(${life} - ${reached})`,
        { role: 'prediction' },
      );
  },

  priors(spec) {
    const { text, shape } = FAMILIES[familyOf(spec)];
    // Names the shape's node with the prior as typed in the spec; the exponential law adds no such
    // line.
    const form = shape ? [`${shape.id} ~ ${spec[shape.key]}`] : [];
    // Laws of rates share their slots with other rates. For the gamma law a guess of the shape
    // goes along, one over the squared log spread but at least 0.2: a log spread of 0.5 gives 4,
    // one of 3 gives 0.2.
    if (!shape?.lives)
      return {
        model: [text, ...rateModel(spec, shape?.id), ...form],
        slots: rateSlots(spec, !shape, shape && Math.max(0.2, 1 / lifeFigures(spec).logSpread ** 2)),
      };
    const learned = isLearned(spec);
    // Where groups learn from each other, the priors lie on m and s, so there is no slot for a
    // life's own prior.
    const own = learned
      ? ['ln life_g ~ Normal(m, s²)', `m ~ ${spec.logLifePrior ?? ''}`, `s ~ ${spec.spreadPrior ?? ''}`]
      : [`${FAMILIES[familyOf(spec)].id} ~ ${spec.lifePrior || defaultLifePrior(spec)}`];
    return { model: [text, ...own, ...form], slots: learned ? [] : [lifeSlot(spec)] };
  },

  checks: ({ rows = [] }) =>
    rows.length && rows.every(({ survived }) => survived)
      ? ['No unit has failed, so the data only say that lives are long; how long, the prior decides.']
      : [],

  data: ({ rows = [] }) => rows.map(({ group, time, survived }) => [group, time, !!survived]),

  layoutTerm(spec) {
    // The difference between the two layouts' log likelihoods; single lives need no correction.
    if (!isSummed(spec) || !spec.rows?.length) return 0;
    return sum(
      groupsOf(spec).map(({ rows }) => {
        const failed = rows.filter(({ survived }) => !survived).length;
        // The Poisson count has d·ln(T) − ln(d!) more than the single lives' density, and this
        // term takes it off. For 2 failures in a total time of 18 it is ln 2 − 2·ln 18, about
        // −5.09. A group without failures adds 0.
        return logFactorial(failed) - failed * Math.log(sum(rows.map(({ time }) => time)));
      }),
    );
  },

  closedLaws(spec, seenAt, leastOf) {
    // Together with units that still work, single lives are sampled; a rate's law is known all the same.
    const { mean, strength } = spec;
    // The Gamma law below holds only for an exponential rate under the standard prior; a typed
    // prior or learned groups give no closed law here.
    if (familyOf(spec) !== 'exponential' || isSummed(spec) || isLearned(spec) || spec.ratePrior)
      return new Map();
    const groups = groupsOf(spec).map(({ id, rows }) => {
      // Must give the same ids as the nodes of the single lives, with rows counted from 1.
      const nodes = rows.map((_, row) => `t_${id}_${row + 1}`);
      // An observed life counts as a failure and adds its time; one with only a lower bound adds
      // that bound. A life with neither becomes NaN, which spoils the group's total, and with a
      // shared rate the total of all, so that no law is given.
      const times = nodes.map((node) => seenAt(node) ?? leastOf(node) ?? Number.NaN);
      return { failed: nodes.filter((node) => seenAt(node) !== undefined).length, time: sum(times) };
    });
    const all = {
      failed: sum(groups.map(({ failed }) => failed)),
      time: sum(groups.map(({ time }) => time)),
    };
    const { ids } = fittedIds(spec, 'rate');
    return new Map(
      (isShared(spec) ? [all] : groups).flatMap(({ failed, time }, i): [string, ExactForm][] => {
        if (Number.isNaN(time)) return [];
        // Gamma takes shape and scale. The prior acts like `strength` failures seen in a time of
        // strength / mean. With strength 2, mean 0.1, 3 failures and a time of 80, the shape is 5
        // and the scale 1 / (20 + 80) = 0.01, so the expected rate falls to 0.05.
        const params = [strength! + failed, 1 / (strength! / mean! + time)];
        return [[ids[i], { kind: 'mixture', components: [{ family: 'Gamma', params, weight: 1 }] }]];
      }),
    );
  },

  hasPosterior: (spec) => isHeld(spec) && !isSummed(spec),
  posterior: (spec, { stop }) => heldPosterior(spec, lifetime, stop),

  classical(spec) {
    const family = familyOf(spec);
    if (family !== 'exponential') return lawFit(spec, family);
    // A shared rate is treated as one group with an empty id, which the filter below drops,
    // leaving plain `rate` as the id.
    const groups = isShared(spec) ? [{ id: '', rows: spec.rows ?? [] }] : groupsOf(spec);
    return rateFit(
      groups.map(({ id, rows }) => ({
        id: ['rate', id].filter(Boolean).join('_'),
        events: rows.filter(({ survived }) => !survived).length,
        exposure: sum(rows.map(({ time }) => time)),
      })),
    );
  },

  fittedLaws(spec, estimate) {
    const { id, shape, law } = FAMILIES[familyOf(spec)];
    // The ids take the fitted parameters' order, and the laws are listed in that same order.
    const { ids, ...groups } = fittedIds(spec, id);
    const form = shape ? `${estimate(shape.id)}` : '';
    return [
      { id: 'life', name: 'Life', ...groups, laws: ids.map((own) => `${law(`${estimate(own)}`, form)})`) },
    ];
  },

  alternatives: (spec) => [
    ...poolingAlternatives('lifetime', spec),
    ...LIFETIME_LAWS.filter(({ value }) => value !== familyOf(spec)).map(
      ({ value, label, what }): Alternative => ({
        ...{ id: `family:${value}`, type: 'family', label, description: what },
        spec: withFamily(spec, value),
      }),
    ),
  ],
};

/**
 * The second parameter of a law, which all groups share; `key` is the field of the spec that holds
 * its prior.
 */
interface Shape {
  id: string;
  name: string;
  key: 'shapePrior' | 'sigmaPrior';
  /** The groups' parameters are lives, not rates. */
  lives: boolean;
}

/** `law` leaves its bracket open, so that a window can follow. */
const FAMILIES: Record<
  Family,
  { id: string; name: string; text: string; shape?: Shape; law(parameter: string, shape: string): string }
> = {
  exponential: {
    id: 'rate',
    name: 'Failure rate',
    text: 't ~ Exponential(rate)',
    law: (rate) => `Exponential(${rate}`,
  },
  weibull: {
    id: 'eta',
    name: 'Characteristic life (η)',
    text: 't ~ Weibull(k, η)',
    shape: { id: 'k', name: 'Shape (k)', key: 'shapePrior', lives: true },
    // Weibull takes the shape first, so the arguments change places.
    law: (eta, k) => `Weibull(${k}, ${eta}`,
  },
  lognormal: {
    id: 'life',
    name: 'Median life',
    text: 'ln t ~ Normal(ln life, σ²)',
    shape: {
      id: 'sigma',
      name: 'Spread of log life (σ)',
      key: 'sigmaPrior',
      lives: true,
    },
    // LogNormal takes the mean of the log life, whose exponential is the median, hence the
    // logarithm.
    law: (life, sigma) => `LogNormal(ln(${life}), ${sigma}`,
  },
  gamma: {
    id: 'rate',
    name: 'Rate',
    text: 't ~ Gamma(k, 1/rate)',
    shape: { id: 'k', name: 'Shape (k)', key: 'shapePrior', lives: false },
    // Gamma takes a scale, so the rate is turned over.
    law: (rate, k) => `Gamma(${k}, 1 / ${rate}`,
  },
};

function familyOf({ family }: LifetimeSpec): Family {
  // An unknown or missing family falls back to the exponential law. Asking for own keys keeps
  // inherited names such as `toString` from passing as a family.
  return Object.hasOwn(FAMILIES, family) ? family : 'exponential';
}

/** Each group's own parameter and the shape that all share. */
function lawFit(spec: LifetimeSpec, family: Family): ClassicalFitRecord {
  const { id, shape, law } = FAMILIES[family];
  const groups = isShared(spec) ? [{ id: '', rows: spec.rows }] : groupsOf(spec);
  // With survivors alone the likelihood keeps rising as the life grows, so it has no peak; one
  // such group is enough to refuse the fit.
  if (groups.some(({ rows }) => rows.every(({ survived }) => survived)))
    throw new Refusal('There is no estimate of a life where no unit has failed.');
  const { logSpread } = lifeFigures(spec);
  // Starting shapes from the spread of the log lives, which for a Weibull law is about 1.28 / k
  // and for a gamma law roughly 1 / √k. A spread of 0.5 starts them at 2.56 and 4.
  const form = { exponential: 1, weibull: 1.28 / logSpread, lognormal: logSpread, gamma: 1 / logSpread ** 2 }[
    family
  ];
  const sought = groups.map((group) => {
    const life = sum(group.rows.map(({ time }) => time)) / group.rows.length;
    // A gamma law's mean is k / rate, so a shape of 4 and a mean time of 200 start the rate at
    // 0.02. The mean includes the times of units still working.
    const start = family === 'gamma' ? form / life : life;
    const step = 0.05 * Math.min(1, logSpread);
    return { id: [id, group.id].filter(Boolean).join('_'), support: 'positive' as const, start, step };
  });
  const data = groups.map(({ rows }) => ({
    values: rows.filter(({ survived }) => !survived).map(({ time }) => time),
    above: rows.filter(({ survived }) => survived).map(({ time }) => time),
  }));
  // `own` and `shape` are names filled in at each trial. The shape is sought last, after one
  // parameter per group in the groups' order, and the indexes below depend on that.
  const text = `${law('own', 'shape')})`;
  return maximumFit(
    [...sought, { id: shape!.id, support: 'positive', start: form }],
    (values) =>
      sum(
        data.map((each, i) =>
          lawLikelihood(text, { own: values[i], shape: values[values.length - 1] }, each),
        ),
      ),
    spec.rows.length,
  );
}

/** A group's failures over its total time say as much as each life. */
function isSummed(spec: LifetimeSpec) {
  // An absent `compact` means summed; only an explicit false asks for single lives.
  return familyOf(spec) === 'exponential' && spec.compact !== false;
}

function shapeOf(spec: LifetimeSpec, network: NetworkWriter, { id, name, key }: Shape): string {
  return network.numeric({ id: network.id(id), name }, priorLaw(spec[key], name, 'positive').text, {
    role: 'parameter',
  });
}

function lifePriorOf(spec: LifetimeSpec, network: NetworkWriter): string {
  // Without learning between groups, the typed prior, or else the standard one, applies as it is.
  // Otherwise m and s must be written first, because the returned law names them. m may be
  // negative, as the log of a life below 1 is.
  if (!isLearned(spec))
    return priorLaw(spec.lifePrior || defaultLifePrior(spec), 'the life', 'positive').text;
  const m = network.numeric(
    { id: network.id('m'), name: 'Population log life (m)' },
    priorLaw(spec.logLifePrior, 'the log life').text,
    { role: 'hyperparameter' },
  );
  const s = network.numeric(
    { id: network.id('s'), name: 'Spread between groups (s)' },
    priorLaw(spec.spreadPrior, 'the spread between groups', 'positive').text,
    { role: 'hyperparameter' },
  );
  return `LogNormal(${m}, ${s})`;
}

function defaultLifePrior({ typicalLife, lifeSpread }: LifetimeSpec): string {
  // The typical life becomes the median and the spread is on the log scale: 1000 and 0.5 give
  // LogNormal(6.90776, 0.5).
  const life = Math.log(positive(typicalLife, 'The typical life'));
  return `LogNormal(${Number(life.toPrecision(6))}, ${positive(lifeSpread, 'The spread of lives')})`;
}

function lifeSlot(spec: LifetimeSpec): PriorSlot {
  const standard = defaultLifePrior(spec);
  const { id, name } = FAMILIES[familyOf(spec)];
  return {
    key: 'lifePrior',
    node: id,
    label: `${name} prior, above 0`,
    default: standard,
    value: spec.lifePrior || standard,
    form: 'conjugate',
    exact: false,
  };
}

/** Another law of the same lives. Of what was typed it takes the typical life, and what both laws know. */
function withFamily(spec: LifetimeSpec, family: Family): LifetimeSpec {
  // Priors of a shape or a rate belong to the law they were typed for and are dropped. A life's
  // prior is set aside and comes back below only if the new law also has lives.
  const {
    shapePrior: _,
    sigmaPrior: __,
    ratePrior: ___,
    lifePrior,
    ...typed
  } = withTypedPriors('lifetime', spec);
  const { typicalLife = typed.mean && 1 / typed.mean } = typed;
  // A life known to within a factor, and a rate by so many failures, say about the same.
  const known = FAMILIES[familyOf(spec)].shape?.lives ? 1 / spec.lifeSpread! ** 2 : spec.strength;
  // Later spreads overwrite what was typed, so their order matters. A life spread of 0.5 becomes a
  // strength of 4, and a strength of 2 a spread of 0.707. Single lives are asked for, so an
  // exponential alternative is written life by life like the other laws.
  return withDefaultPriors('lifetime', {
    ...typed,
    ...{ family, compact: false },
    ...(typicalLife && { typicalLife, mean: 1 / typicalLife }),
    ...(known &&
      !isLearned(spec) && { strength: known, lifeSpread: Number((1 / Math.sqrt(known)).toPrecision(3)) }),
    ...(lifePrior && FAMILIES[family].shape?.lives && { lifePrior }),
  });
}
