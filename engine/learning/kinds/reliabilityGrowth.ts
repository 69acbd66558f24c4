/*
 * Learns from failure times in tests whether a repaired and improved system gets better, by a
 * model in which the expected failures grow as m·(t/T)^β, with β below 1 for improvement. The
 * methods that need the data as numbers go through `systemsOf`, which checks them and reduces each
 * system to its test time T, its failure count and the sum of ln(T/t). `build` writes these as a
 * Poisson count and a Gamma sum that share one β over all systems, while m, intensity and
 * prediction are each system's own. `classical` finds β in closed form from the same sums, and
 * `fittedLaws` turns estimates into a forecast law. The node ids in `classical` and `fittedLaws`
 * must stay equal to those that `build` writes.
 */
import type { ReliabilityGrowthSpec } from '../../../common/document/learningTypes';
import { gammaQuantile } from '../../../common/laws/inverseFunctions';
import { logGamma } from '../../../common/laws/specialFunctions';
import { furtherTestTime } from '../../../common/learning/defaultPriors';
import { groupIds } from '../../../common/learning/groupIds';
import type { Alternative, ClassicalTerm } from '../../../common/routes/learningRouteTypes';
import { Refusal } from '../../work/refusal';
import { digits } from '../normalChain';
import { priorLaw } from '../priorLaws';
import type { KindRules } from './kindRules';
import { groupLabel, positive, sum } from './rowGroups';

type Spec = ReliabilityGrowthSpec;

/** So wide that the expected failures of a system are learned from its own count alone. */
const EXPECTED_PRIOR = 'Gamma(0.5, 1000000)';

/**
 * Failures of systems that are repaired and improved while they are tested: their expected number grows with a power of
 * the test time. Given how many there were, the logarithms of T/t are exponential, so their sum says all about β.
 */
export const reliabilityGrowth: KindRules<Spec> = {
  build(spec, network) {
    // Checks the data before any node is written, so refused data leave the network untouched.
    const systems = systemsOf(spec);
    const beta = network.numeric(
      { id: network.id('beta'), name: 'Growth shape (β)' },
      spec.noGrowth ? 'Arithmetic(1)' : priorLaw(spec.betaPrior, 'the growth shape β', 'positive').text,
      { role: 'parameter' },
    );
    const several = systems.length > 1;
    // An input of the prediction goes in as it stands; only a plain figure is checked to be above
    // 0. Without a prediction this is undefined, `time` becomes false and no prediction node is
    // written.
    const more = spec.predict && (spec.predict.input ?? positive(spec.predict.more, 'The further test time'));
    const time =
      more !== undefined && network.input({ id: network.id('more_time'), name: 'Further test time' }, more);
    for (const { id, group, testTime, failures, logs } of systems) {
      // Ids get a suffix only from two systems on. `classical` and `fittedLaws` look for
      // `intensity` or `intensity_…` by the same rule.
      const own = (text: string) => network.id(several ? `${text}_${id}` : text);
      const called = (text: string) => groupLabel(text, several ? group : '');
      const expected = network.numeric(
        { id: own('m'), name: called('Expected failures in the test') },
        EXPECTED_PRIOR,
        { role: 'transform', working: true },
      );
      network.data(
        { id: own('n'), name: called('Failures') },
        `Poisson(${expected})`,
        failures.length,
        'IntegerInterval',
      );
      // A system without failures, or with all of them at the very end of its test, has a sum of
      // 0. A Gamma law with shape 0 does not exist and the sum would say nothing usable of β, so
      // the node is left out.
      if (logs > 0 && !spec.noGrowth) {
        network.data(
          { id: own('logs'), name: called('Sum of ln(T/t)') },
          `Gamma(${failures.length}, 1 / ${beta})`,
          logs,
        );
      }
      // The slope of m·(t/T)^β at t = T. With m = 10, β = 0.5 and T = 100 it is 0.05 failures per
      // unit of time, so the mean time between failures is 20.
      const intensity = network.numeric(
        { id: own('intensity'), name: called('Failure intensity now') },
        `Arithmetic(${expected} * ${beta} / ${testTime})`,
        { role: 'parameter' },
      );
      network.numeric(
        { id: own('mtbf'), name: called('Mean time between failures now') },
        `Arithmetic(1 / ${intensity})`,
        {
          role: 'parameter',
        },
      );
      if (time) {
        // Expected failures up to T + s less those up to T. With m = 10, β = 0.5, T = 100 and s =
        // 100 that is 10·(√2 − 1), about 4.14, where no growth would give 10.
        network.numeric(
          { id: own('failures_pred'), name: called('Failures in further testing') },
          `Poisson(${expected} * ((1 + ${time} / ${testTime})^${beta} - 1))`,
          { role: 'prediction' },
          'IntegerInterval',
        );
      }
    }
  },

  // The line for m follows from `EXPECTED_PRIOR`: n failures raise the shape from ½ to n + ½, and
  // the very wide scale shrinks to almost 1. Change both together.
  priors: (spec) => ({
    model: [
      'E[failures by t] = m·(t/T)^β',
      spec.noGrowth ? 'β = 1' : `beta ~ ${spec.betaPrior}`,
      'm ~ Gamma(n + ½, 1) given n failures',
    ],
    slots: [],
  }),

  checks: ({ systems = [] }) =>
    sum(systems.map(({ failures }) => failures.length)) < 3
      ? ['With fewer than 3 failures the prior of β decides most of what is learned about growth.']
      : [],

  data: ({ systems = [] }) => systems.map(({ group, testTime, failures }) => [group, testTime, failures]),

  // The log density of the ordered failure times themselves, less what the nodes of `build`
  // already count. It is free of β and m, so it matters for comparing models, not for the
  // parameters.
  layoutTerm(spec) {
    return sum(
      systemsOf(spec).map(({ failures, testTime, logs }) => {
        const n = failures.length;
        // Minus the sum of ln t, which is the part of the change from times to ln(T/t) that the
        // Gamma node lacks.
        const times = -sum(failures.map(Math.log));
        // Without growth the times are even over the test, and no node holds them.
        if (spec.noGrowth || !(logs > 0)) return logGamma(n + 1) - n * Math.log(testTime);
        // n!·Γ(n) / (Πt · S^(n−1)), with S the sum of logs: the density of the times divided by
        // the Gamma density of S, in which β cancels.
        return logGamma(n + 1) + times + logGamma(n) - (n - 1) * Math.log(logs);
      }),
    );
  },

  classical(spec) {
    const systems = systemsOf(spec);
    const n = sum(systems.map(({ failures }) => failures.length));
    const logs = sum(systems.map((system) => system.logs));
    // Both n and the sum are divisors below or stand in a root, so neither may be 0.
    if (!n || !(logs > 0))
      throw new Refusal('There are no failures before the end of a test, so there is no estimate of β.');
    // The systems share β, so counts and sums are pooled first: 10 failures with a sum of 5 give β
    // = 2 and a standard error of 2/√10, about 0.63.
    const beta = n / logs;
    const terms: ClassicalTerm[] = [
      {
        id: 'beta',
        node: 'beta',
        estimate: beta,
        se: beta / Math.sqrt(n),
        ci95: [gammaQuantile(n, 0.025) / logs, gammaQuantile(n, 0.975) / logs],
        ciMethod: 'exact, by χ²',
      },
      ...systems.map(({ id, failures, testTime }): ClassicalTerm => {
        const node = systems.length > 1 ? `intensity_${id}` : 'intensity';
        return { id: node, node, estimate: (failures.length * beta) / testTime };
      }),
    ];
    return { method: 'maximum likelihood', failures: [], terms };
  },

  fittedLaws(spec, estimate) {
    const systems = systemsOf(spec);
    const beta = estimate('beta');
    const growth = spec.noGrowth ? 1 : beta;
    return [
      {
        id: 'failures',
        name: 'Failures in further testing',
        type: 'IntegerInterval',
        inputs: [
          {
            id: 'more_time',
            name: 'Further test time',
            value: spec.predict?.more ?? furtherTestTime(spec.systems),
          },
        ],
        groups: systems.map(({ group }) => group),
        chances: systems.map(() => 1 / systems.length),
        laws: systems.map(({ id, testTime }) => {
          const intensity = estimate(systems.length > 1 ? `intensity_${id}` : 'intensity');
          // Takes β out of the intensity again, which leaves the expected failures so far: 0.05 ·
          // 100 / 0.5 = 10.
          const soFar = digits((intensity * testTime) / beta);
          return `Poisson(${soFar} * ((1 + more_time / ${testTime})^${growth} - 1))`;
        }),
      },
    ];
  },

  alternatives: (spec): Alternative[] => [
    {
      id: 'own',
      type: 'pooling',
      label: 'Growth',
      description: 'The failure intensity changes with a power of the test time.',
      spec: { ...spec, noGrowth: undefined },
      ...(!spec.noGrowth && { current: true }),
    },
    {
      id: 'noGrowth',
      type: 'pooling',
      label: 'No growth',
      description: 'The failure intensity stays the same (β = 1).',
      spec: { ...spec, noGrowth: true },
      ...(spec.noGrowth && { current: true }),
    },
  ],
};

function systemsOf({ systems, labelIds }: Spec) {
  if (!systems?.length) throw new Refusal('There are no data to learn from yet: add at least one failure.');
  const ids = groupIds(
    systems.map(({ group }) => group),
    labelIds?.group,
  );
  return systems.map(({ group, testTime, failures }, i) => {
    const whose = group ? `“${group}”` : 'the test';
    const end = positive(testTime, `The test time of ${whose}`);
    for (const time of failures) positive(time, `Each failure time of ${whose}`);
    // A failure at the very end is allowed and adds ln 1 = 0. A later one would add a negative
    // logarithm, which the Gamma law of the sum does not admit.
    if (failures.some((time) => time > end))
      throw new Refusal(`A failure of ${whose} lies after the end of its test.`);
    // With T = 100, failures at 50 and 100 give ln 2 + 0 = 0.693. Early failures weigh most and
    // pull β down.
    const logs = sum(failures.map((time) => Math.log(end / time)));
    return { id: ids[i], group, testTime: end, failures, logs };
  });
}
