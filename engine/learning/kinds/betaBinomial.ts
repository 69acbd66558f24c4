/*
 * Turns rows of counts into a network in which the counts are binomial given a probability with a
 * Beta prior, and supplies the model texts, checks, estimates and rival models for the same spec.
 * Building goes from populations to a prior for each, then to the probabilities, then to the data
 * nodes. That order is needed because every law is a text that names nodes written before it. A
 * prior is either two fixed shapes or two hyperparameter nodes, and one table of parametrisations
 * serves both the network and the displayed model. The classical estimate works on the summed
 * counts alone and uses neither network nor prior.
 */
import type { BetaBinomialSpec, CountBound } from '../../../common/document/learningTypes';
import { betaQuantile } from '../../../common/laws/inverseFunctions';
import { logChoose } from '../../../common/laws/specialFunctions';
import { groupIds, groupsIn, splitRows } from '../../../common/learning/groupIds';
import type { ClassicalFitRecord, ClassicalTerm } from '../../../common/routes/learningRouteTypes';
import { Refusal } from '../../work/refusal';
import type { NetworkWriter } from '../networkWriter';
import { priorLaw } from '../priorLaws';
import type { KindRules } from './kindRules';
import {
  finite,
  fittedIds,
  groupLabel,
  groupsOf,
  isLearned,
  isShared,
  poolingAlternatives,
  predictedParameter,
  sum,
} from './rowGroups';

/**
 * One row holds the trials n and the successes x of a group; either may instead be known only
 * within a bound.
 */
type Row = BetaBinomialSpec['rows'][number];

/** Successes among trials: each group's probability has a Beta prior, which may be a population that is learned. */
export const betaBinomial: KindRules<BetaBinomialSpec> = {
  // Each population gets its own prior and its own probabilities, so nothing is shared between
  // populations. Within one, the groups meet only in the prior, or in a single probability where
  // the spec is shared.
  build(spec, network) {
    const name = spec.parameter?.trim() || 'p';
    const words = countWords(spec);
    const populations = populationsOf(spec);
    const groups = groupsOf(spec);
    const shared = isShared(spec);
    const dataIds = dataIdsOf(spec);
    // The ids are made from all rows before the split, so that rows of different populations are
    // numbered together. The map is keyed by the row objects themselves: a split that handed on
    // copies would find no id here.
    const ids = new Map(spec.rows.map((row, i) => [row, dataIds[i]]));
    for (const { label, suffix, rows, labelIds } of populations) {
      const prior = priorOf(spec, network, label, suffix);
      const own = groupsOf({ rows, labelIds });
      const parameter = (group: string, id: string) =>
        network.numeric(
          {
            id: network.id([name, suffix, id].filter(Boolean).join('_')),
            name: groupLabel(name, [label, group].filter(Boolean).join(', ')),
          },
          prior,
          { role: 'parameter' },
        );
      // Both parts are blank for a shared probability, and the filter on its id then leaves only
      // the name and the population's suffix. Without sharing, the falsy value lets the next line
      // make one node for each group.
      const one = shared ? parameter('', '') : '';
      const nodes = own.map((group) => one || parameter(group.name, group.id));
      own.forEach((group, i) => {
        for (const row of group.rows)
          addData(network, spec, row, {
            group: [label, group.name].filter(Boolean).join(', '),
            parameter: nodes[i],
            id: ids.get(row)!,
          });
      });
      // A new case has to belong to a known population, so a prediction is made only where there
      // is just one.
      if (spec.predict && populations.length === 1) {
        // Where groups differ, the new case may come from a group not seen yet: that one gets a
        // probability of its own from the same prior, which no data touch.
        const fresh = shared ? undefined : parameter('a new group', 'new');
        const [p] = predictedParameter(network, spec.predict, groups, [{ name, id: name, nodes, fresh }]);
        // A given input is passed on as it stands; otherwise the number is rounded and kept at 1
        // or more, so 0.4 becomes 1 and a missing one becomes 20.
        const n = network.input(
          { id: network.id('n_pred'), name: groupLabel(words.trials, 'new case') },
          spec.predict.input ?? Math.max(1, Math.round(spec.predict.n ?? 20)),
          'IntegerInterval',
        );
        network.numeric(
          { id: network.id('x_pred'), name: groupLabel(words.successes, 'new case') },
          `Binomial(${n}, ${p})`,
          { role: 'prediction' },
          'IntegerInterval',
        );
      }
    }
    if (spec.predict && populations.length > 1)
      network.note('Several populations are learned side by side, so there is no prediction for a new case.');
  },

  // Describes the same model as build in words. The hyperparameters' names come from the same
  // table, so a change to a parametrisation has to be made both there and in the κ texts here.
  priors(spec) {
    const learned = isLearned(spec);
    const [a, b] = learned ? ['α', 'β'] : shapesOf(spec).map((shape) => shape.toPrecision(4));
    const { first, second } = HYPERS[spec.priorParam] ?? HYPERS.ab;
    return {
      model: [
        isShared(spec) ? 'x ~ Binomial(n, p)' : 'x_g ~ Binomial(n_g, p_g)',
        learned && spec.priorParam !== 'ab'
          ? `p ~ Beta(μκ, (1 − μ)κ)${spec.priorParam === 'meanSpread' ? ', κ = 1/s² − 1' : ''}`
          : `p ~ Beta(${a}, ${b})`,
        ...(learned ? [first, second].map(({ id, key }) => `${id} ~ ${spec[key] ?? ''}`) : []),
      ],
      slots: [],
    };
  },

  checks(spec) {
    const rows = spec.rows ?? [];
    // Counts within a range have no single figure to add up, so they are left out of these totals.
    const known = rows.filter(({ nBound, xBound }) => !nBound && !xBound);
    if (!known.length) return [];
    // The tests for n > 0 below matter: with no trials at all, x equals both 0 and n, and both
    // warnings would appear at once.
    const [n, x] = [sum(known.map((row) => row.n)), sum(known.map((row) => row.x))];
    const { trial, success, successes } = countWords(spec);
    return [
      ...(n > 0 && x === 0
        ? [
            `There are no ${successes.toLowerCase()} in the data, so the prior decides how low the probability is.`,
          ]
        : []),
      ...(n > 0 && x === n
        ? [
            `Every ${trial.toLowerCase()} was a ${success.toLowerCase()}, so the prior decides how high the probability is.`,
          ]
        : []),
    ];
  },

  data: ({ rows = [] }) => rows.map(({ group, n, x, nBound, xBound }) => [group, n, x, nBound, xBound]),

  // The binomial law of a count includes the number of orders in which the successes could fall;
  // trials entered one by one do not. Taking its logarithm off puts both layouts on the same
  // footing: 3 of 10 has 120 orders, so the term is −4.79. Rows already laid out as trials need no
  // correction.
  layoutTerm(spec) {
    return -sum(
      (spec.rows ?? [])
        .filter((row) => !inTrials(spec, row) && !row.nBound && !row.xBound)
        .map(({ n, x }) => logChoose(n, x)),
    );
  },

  classical(spec): ClassicalFitRecord {
    const name = spec.parameter?.trim() || 'p';
    // A shared probability is estimated from all rows pooled. Its blank id makes the term's id the
    // bare parameter name, while groups add theirs to it.
    const groups = isShared(spec) ? [{ name: '', id: '', rows: spec.rows ?? [] }] : groupsOf(spec);
    if ((spec.rows ?? []).some(({ nBound, xBound }) => nBound || xBound) || (spec.splitBy?.length ?? 0) > 0)
      throw new Refusal(
        'There is no classical estimate for counts that are only known within a range, or that are split.',
      );
    const terms = groups.map(({ id, rows }): ClassicalTerm => {
      // Several rows of one group are added up first: 2 of 10 and 4 of 10 count as 6 of 20.
      const [n, x] = [sum(rows.map((row) => row.n)), sum(rows.map((row) => row.x))];
      const node = [name, id].filter(Boolean).join('_');
      // With no successes the estimate and its standard error are both 0, which is why the
      // intervals below do not rest on that error.
      const estimate = x / n;
      return {
        id: node,
        node,
        estimate,
        se: Math.sqrt((estimate * (1 - estimate)) / n),
        ci95: [
          x === 0 ? 0 : betaQuantile(x, n - x + 1, 0.025),
          x === n ? 1 : betaQuantile(x + 1, n - x, 0.975),
        ],
        ciMethod: 'Clopper–Pearson',
        wilson95: wilson(x, n),
      };
    });
    return { method: 'maximum likelihood', failures: [], terms };
  },

  fittedLaws(spec, estimate) {
    const { ids, ...groups } = fittedIds(spec, 'p', ({ n }) => n);
    const { trials, successes } = countWords(spec);
    // The same word is the input's id and the name used inside the law's text; they must agree for
    // the law to find its number of trials.
    const size = trials.toLowerCase();
    return [
      {
        id: successes.toLowerCase(),
        name: successes,
        type: 'IntegerInterval',
        inputs: [{ id: size, name: trials, value: spec.predict?.n ?? 20, type: 'IntegerInterval' }],
        ...groups,
        laws: ids.map((id) => `Binomial(${size}, ${estimate(id)})`),
      },
    ];
  },

  // The way the prior is given changes only when a rival goes from a fixed prior to a learned one
  // or back; otherwise it stays as in the spec.
  alternatives: (spec) =>
    poolingAlternatives('betaBinomial', spec, (other) => ({
      ...other,
      // Two shapes without a bound are hard to learn: a mean and a spread say the same.
      ...(isLearned(other) !== isLearned(spec) && { priorParam: isLearned(other) ? 'meanSpread' : 'ab' }),
    })),
};

/** The two figures of a learned population, by how the prior is given. */
const HYPERS = {
  ab: {
    first: { id: 'alpha', key: 'alphaPrior', name: 'Successes already seen (α)', support: 'positive' },
    second: { id: 'beta', key: 'betaPrior', name: 'Failures already seen (β)', support: 'positive' },
    shapes: (a: string, b: string) => `${a}, ${b}`,
  },
  meanConc: {
    first: { id: 'mu', key: 'meanPrior', name: 'Population mean (μ)', support: 'unit' },
    second: { id: 'kappa', key: 'concentrationPrior', name: 'Notional sample size (κ)', support: 'positive' },
    // The arguments are names of nodes, not numbers. A mean of 0.3 with κ = 10 gives the shapes 3
    // and 7.
    shapes: (mu: string, kappa: string) => `${mu} * ${kappa}, (1 - ${mu}) * ${kappa}`,
  },
  meanSpread: {
    first: { id: 'mu', key: 'meanPrior', name: 'Population mean (μ)', support: 'unit' },
    second: { id: 's', key: 'spreadPrior', name: 'Spread between groups (s)', support: 'unit' },
    // The spread s is the standard deviation as a share of the largest that the mean allows, so it
    // lies between 0 and 1. With s = 0.5 the notional sample size is 1 / 0.25 − 1 = 3, and a mean
    // of 0.3 gives the shapes 0.9 and 2.1.
    shapes: (mu: string, s: string) => `${mu} * (1 / ${s}^2 - 1), (1 - ${mu}) * (1 / ${s}^2 - 1)`,
  },
} as const;

/**
 * Returns the prior as a text. For a learned population it first writes the two hyperparameters
 * into the network, so it must be called once for each population and before the probabilities
 * that use it.
 */
function priorOf(spec: BetaBinomialSpec, network: NetworkWriter, label: string, suffix: string): string {
  if (!isLearned(spec)) {
    const [a, b] = shapesOf(spec);
    // Written as a negation so that NaN is refused too. A mean of 0 or 1, or a spread of 1, leaves
    // a shape at 0 and ends here.
    if (!(a > 0 && b > 0 && Number.isFinite(a + b)))
      throw new Refusal('The prior of the probability needs a mean between 0 and 1 and a weight above 0.');
    return `Beta(${a}, ${b}, 0, 1)`;
  }
  // A parametrisation that is not in the table is read as two shapes, just as shapesOf does for a
  // fixed prior.
  const { first, second, shapes } = HYPERS[spec.priorParam] ?? HYPERS.ab;
  const [one, other] = [first, second].map(({ id, key, name, support }) =>
    network.numeric(
      { id: network.id([id, suffix].filter(Boolean).join('_')), name: groupLabel(name, label) },
      priorLaw(spec[key], name, support).text,
      { role: 'hyperparameter' },
    ),
  );
  return `Beta(${shapes(one, other)}, 0, 1)`;
}

/**
 * Brings each way of giving a fixed prior to the two Beta shapes. Left at their defaults, both the
 * shapes and the mean with its concentration give Beta(1, 1), which is flat; the mean with its
 * spread gives Beta(1.5, 1.5).
 */
function shapesOf({
  priorParam,
  alpha = 1,
  beta = 1,
  mean = 0.5,
  concentration = 2,
  spread = 0.5,
}: BetaBinomialSpec) {
  if (priorParam === 'meanConc') return [mean * concentration, (1 - mean) * concentration];
  if (priorParam !== 'meanSpread') return [alpha, beta];
  const weight = 1 / spread ** 2 - 1;
  return [mean * weight, (1 - mean) * weight];
}

interface Population extends Pick<BetaBinomialSpec, 'rows' | 'labelIds'> {
  label: string;
  suffix: string;
}

function populationsOf(spec: BetaBinomialSpec): Population[] {
  const { rows, splitBy = [], labelIds = {} } = spec;
  if (!rows?.length) groupsOf(spec);
  if (!splitBy.length) return [{ label: '', suffix: '', rows, labelIds }];
  const populations = splitRows(spec);
  // The ids follow the order of the map's keys, and the index below relies on that to pair each
  // population with its own.
  const ids = groupIds([...populations.keys()], labelIds.population);
  return [...populations].map(([label, own], i) => ({
    label,
    suffix: ids[i],
    rows: own,
    labelIds: { group: labelIds[groupsIn(ids[i])] },
  }));
}

/** The part of the data nodes' ids that stands for each row. */
export function dataIdsOf({ rows = [], labelIds }: BetaBinomialSpec): string[] {
  return groupIds(
    rows.map(({ group }) => String(group ?? '').trim()),
    labelIds?.group,
  );
}

/** What is counted: failures among demands are learned like successes among trials. */
function countWords({ preset }: Pick<BetaBinomialSpec, 'preset'>) {
  return preset === 'failureOnDemand'
    ? { trial: 'Demand', trials: 'Demands', success: 'Failure', successes: 'Failures' }
    : { trial: 'Trial', trials: 'Trials', success: 'Success', successes: 'Successes' };
}

/** Whether each trial of the row is a node of its own. */
function inTrials({ compact }: BetaBinomialSpec, { nBound, xBound }: Row) {
  // Only an explicit false splits a row; leaving the setting out keeps counts. A count known
  // within a range cannot be split, since it is not settled how many trials there are or which
  // succeeded.
  return compact === false && !nBound && !xBound;
}

function addData(
  network: NetworkWriter,
  spec: BetaBinomialSpec,
  row: Row,
  { group, parameter, id }: { group: string; parameter: string; id: string },
) {
  const whose = group ? `“${group}”` : 'the data';
  const { nBound, xBound } = row;
  const words = countWords(spec);
  const [trialsWord, successesWord] = [words.trials.toLowerCase(), words.successes.toLowerCase()];
  const n = finite(row.n, `The ${trialsWord} of ${whose}`);
  const x = finite(row.x, `The ${successesWord} of ${whose}`);
  // A bounded figure skips this test and the ones below it, because its range and not the figure
  // itself goes into the network.
  if (!nBound && !(Number.isInteger(n) && n >= 0))
    throw new Refusal(`The ${trialsWord} of ${whose} must be a whole number.`);
  if (!xBound && !(Number.isInteger(x) && x >= 0))
    throw new Refusal(`The ${successesWord} of ${whose} must be a whole number.`);
  if (!nBound && !xBound && x > n)
    throw new Refusal(`There are more ${successesWord} than ${trialsWord} in ${whose}: ${x} of ${n}.`);
  if (inTrials(spec, row)) {
    // The first x trials are successes and the others are not: 2 of 5 becomes 1, 1, 0, 0, 0. The
    // order is arbitrary and changes nothing, as all trials share one probability. Zero trials
    // write no node.
    for (let i = 1; i <= n; i++) {
      const text = { id: network.id(`y_${id}_${i}`), name: groupLabel(`${words.trial} ${i}`, group) };
      network.data(text, `Binomial(1, ${parameter})`, Number(i <= x), 'IntegerInterval');
    }
    return;
  }
  const trials = { id: network.id(`n_${id}`), name: groupLabel(words.trials, group) };
  if (nBound) {
    const { min, max } = trialRange(nBound, x, xBound);
    // With a range of trials, the successes need only fit under its upper end.
    if (!xBound && x > max)
      throw new Refusal(`There are more ${successesWord} than ${trialsWord} in ${whose}: ${x} of ${max}.`);
    const role = { role: 'likelihood', working: true };
    // The number of trials is itself unknown here, so it is a node to be inferred and not data,
    // with each number in the range equally likely beforehand.
    network.numeric(trials, `Uniform(${min}, ${max})`, role, 'IntegerInterval');
  } else {
    // The law only has to contain the observed n; it does not involve the probability and so
    // teaches nothing about it. The floor of 1 keeps the range from collapsing to a point when n
    // is 0.
    network.data(trials, `Uniform(0, ${Math.max(1, 2 * n)})`, n, 'IntegerInterval');
  }
  // A range is passed on with its upper end only if it has one, so that an open range stays open.
  network.data(
    { id: network.id(`x_${id}`), name: groupLabel(words.successes, group) },
    `Binomial(${trials.id}, ${parameter})`,
    xBound ? { min: xBound.min, ...(xBound.max !== undefined && { max: xBound.max }) } : x,
    'IntegerInterval',
  );
}

/** An open range ends far above what is known. */
function trialRange({ min, max }: CountBound, x: number, xBound: CountBound | undefined) {
  const least = Math.max(0, Math.round(min));
  // Without an upper end the range goes to ten times the largest figure known: at least 3 trials
  // and 5 successes give 50. The 1 keeps it above 0 when all of them are 0.
  const most = max ?? 10 * Math.max(1, least, x, xBound?.min ?? 0);
  if (!(most >= least)) throw new Refusal('A range of trials must not end before it begins.');
  return { min: least, max: Math.round(most) };
}

/** Wilson's interval. */
function wilson(x: number, n: number): [number, number] {
  const z = 1.959963984540054;
  const centre = (x + z ** 2 / 2) / (n + z ** 2);
  // Unlike the simple standard error, this does not vanish at the ends: 0 of 10 has centre and
  // half-width both near 0.139, so the interval runs from 0 to about 0.28.
  const half = (z * Math.sqrt((x * (n - x)) / n + z ** 2 / 4)) / (n + z ** 2);
  // The ends are mathematically within 0 and 1; the limits catch what rounding leaves outside.
  return [Math.max(0, centre - half), Math.min(1, centre + half)];
}
