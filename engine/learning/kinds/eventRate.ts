/*
 * Writes counts of events over exposures into a network as Poisson observations, and gives the
 * maximum-likelihood fit of the same rows. Rows are first put into groups. Each group, or all of
 * them together, gets a rate node under one prior, and the observations then refer to that node by
 * its position. The network and the classical fit name a rate by the same pattern, the parameter's
 * name followed by the group's id. Nothing is kept between calls.
 */
import type { EventRateSpec } from '../../../common/document/learningTypes';
import { gammaQuantile } from '../../../common/laws/inverseFunctions';
import { logFactorial } from '../../../common/laws/specialFunctions';
import { NEW_GROUP } from '../../../common/learning/groupIds';
import type { ClassicalFitRecord, ClassicalTerm } from '../../../common/routes/learningRouteTypes';
import { Refusal } from '../../work/refusal';
import type { NetworkWriter } from '../networkWriter';
import type { KindRules } from './kindRules';
import { RATE_INTERVAL, rateModel, ratePriorOf, rateSlots } from './ratePriors';
import {
  finite,
  fittedIds,
  groupLabel,
  groupsOf,
  isShared,
  poolingAlternatives,
  positive,
  predictedParameter,
  type RowGroup,
  sum,
} from './rowGroups';

/** Events over an exposure: each group's rate has a Gamma prior, which may be a population that is learned. */
export const eventRate: KindRules<EventRateSpec> = {
  build(spec, network) {
    const name = spec.parameter?.trim() || 'rate';
    const groups = groupsOf(spec);
    const prior = ratePriorOf(spec, network);
    const { nodes, fresh } = groupParameters(network, spec, groups, { name, id: name, law: prior });
    groups.forEach(({ name: group, id, rows }, i) => {
      // Rows are checked one by one before they are summed, since a sum can hide a bad row: -1 and
      // 4 events would add up to a plausible 3.
      for (const { events, exposure } of rows) checkCount(events, exposure, group);
      // Poisson counts with the same rate add up to a Poisson count over the summed exposure, so
      // one node tells as much of the rate as many. Rows of 2 events over 10 and 3 over 20 become
      // 5 events under Poisson(rate * 30).
      const counts =
        spec.compact === false
          ? rows
          : [
              {
                events: sum(rows.map(({ events }) => events)),
                exposure: sum(rows.map(({ exposure }) => exposure)),
              },
            ];
      counts.forEach(({ events, exposure }, row) => {
        const several = counts.length > 1 || spec.compact === false;
        network.data(
          {
            id: network.id(several ? `x_${id}_${row + 1}` : `x_${id}`),
            name: groupLabel(several ? `Events ${row + 1}` : 'Events', group),
          },
          `Poisson(${parameterOf(nodes, i)} * ${exposure})`,
          events,
          'IntegerInterval',
        );
      });
    });
    if (!spec.predict) return;
    const [rate] = predictedParameter(network, spec.predict, groups, [{ name, id: name, nodes, fresh }]);
    const time = network.input(
      { id: network.id('t_pred'), name: 'Exposure (new case)' },
      spec.predict.input ?? positive(spec.predict.exposure ?? 1, 'The exposure to predict over'),
    );
    network.numeric(
      { id: network.id('x_pred'), name: 'Events (new case)' },
      `Poisson(${rate} * ${time})`,
      { role: 'prediction' },
      'IntegerInterval',
    );
  },

  priors: (spec) => ({
    model: [isShared(spec) ? 'x ~ Poisson(rate·t)' : 'x_g ~ Poisson(rate_g·t_g)', ...rateModel(spec)],
    slots: rateSlots(spec, true),
  }),

  // With no events the likelihood is highest at a rate of 0, so the data limit the rate from above
  // only. The test of the length is needed because `every` is true of an empty list.
  checks: ({ rows = [] }) =>
    rows.length && rows.every(({ events }) => events === 0)
      ? ['There are no events in the data, so the prior decides how low the rate is.']
      : [],

  data: ({ rows = [] }) => rows.map(({ group, events, exposure }) => [group, events, exposure]),

  // The part of the Poisson log-likelihood that depends on how rows are laid out but not on the
  // rate, with its sign turned. Added to the log-likelihood, it makes both layouts agree: two rows
  // of 1 event over 1 give 0 apart, and log 2 - 2 log 2 = -0.693 summed.
  layoutTerm(spec) {
    if (!spec.rows?.length) return 0;
    const counts =
      spec.compact === false
        ? spec.rows
        : groupsOf(spec).map(({ rows }) => ({
            events: sum(rows.map(({ events }) => events)),
            exposure: sum(rows.map(({ exposure }) => exposure)),
          }));
    return sum(counts.map(({ events, exposure }) => logFactorial(events) - events * Math.log(exposure)));
  },

  classical(spec) {
    const name = spec.parameter?.trim() || 'rate';
    // The empty id of the shared group is dropped when the id is joined, which leaves `rate`
    // rather than `rate_`.
    const groups = isShared(spec) ? [{ id: '', rows: spec.rows ?? [] }] : groupsOf(spec);
    return rateFit(
      groups.map(({ id, rows }) => ({
        id: [name, id].filter(Boolean).join('_'),
        events: sum(rows.map(({ events }) => events)),
        exposure: sum(rows.map(({ exposure }) => exposure)),
      })),
    );
  },

  fittedLaws(spec, estimate) {
    const { ids, ...groups } = fittedIds(spec, 'rate', ({ exposure }) => exposure);
    return [
      {
        id: 'events',
        name: 'Events',
        type: 'IntegerInterval',
        inputs: [{ id: 'exposure', name: 'Exposure', value: spec.predict?.exposure ?? 1 }],
        ...groups,
        laws: ids.map((id) => `Poisson(${estimate(id)} * exposure)`),
      },
    ];
  },

  alternatives: (spec) => poolingAlternatives('eventRate', spec),
};

/**
 * The estimate is k / t, with the standard error √k / t. The interval takes its ends from Gamma
 * quantiles with shapes k and k + 1. Shape 0 has no quantile, so without events the lower end is
 * set to 0: 0 events over 10 give 0 to 3.689 / 10 = 0.369.
 */
export function rateFit(counts: { id: string; events: number; exposure: number }[]): ClassicalFitRecord {
  const terms = counts.map(
    ({ id, events, exposure }): ClassicalTerm => ({
      id,
      node: id,
      estimate: events / exposure,
      se: Math.sqrt(events) / exposure,
      ci95: [
        events ? gammaQuantile(events, 0.025) / exposure : 0,
        gammaQuantile(events + 1, 0.975) / exposure,
      ],
      ciMethod: RATE_INTERVAL,
    }),
  );
  return { method: 'maximum likelihood', failures: [], terms };
}

function checkCount(events: unknown, exposure: unknown, group: string) {
  const whose = group ? `“${group}”` : 'the data';
  const count = finite(events, `The events of ${whose}`);
  // Zero is a valid count; 2.5 and -1 are refused.
  if (!(Number.isInteger(count) && count >= 0))
    throw new Refusal(`The events of ${whose} must be whole numbers, 0 or more.`);
  positive(exposure, `The exposure of ${whose}`);
}

/** One parameter for all groups, or one for each, and where a new case is predicted one for a new group. */
export function groupParameters(
  network: NetworkWriter,
  spec: { pooling?: 'shared' | 'perGroup'; predict?: unknown },
  groups: readonly RowGroup<unknown>[],
  { name, id, law }: { name: string; id: string; law: string },
): { nodes: string[]; fresh?: string } {
  const add = (own: string, group: string) =>
    network.numeric({ id: network.id(own), name: groupLabel(name, group) }, law, { role: 'parameter' });
  // A shared rate holds for a new case too, so no `fresh` node is made even when the spec
  // predicts.
  if (isShared(spec)) return { nodes: [add(id, '')] };
  const nodes = groups.map((group) => add(`${id}_${group.id}`, group.name));
  return { nodes, fresh: spec.predict ? add(`${id}_new`, NEW_GROUP) : undefined };
}

/** Of the group at that position, or the one for all. */
export function parameterOf(nodes: readonly string[], group: number): string {
  // A list of one node serves whatever position is asked for, which covers the shared rate as well
  // as a single group.
  return nodes.length === 1 ? nodes[0] : nodes[group];
}
